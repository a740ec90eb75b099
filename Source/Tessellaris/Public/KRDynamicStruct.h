#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRDynamicStruct.generated.h"

class FReferenceCollector;
class UPackageMap;

/**
 * Holds one value of any reflected structure, together with its type.
 *
 * It travels with every item that moves, also on worker threads: an empty one is two null pointers, and nothing is shared
 * between copies.
 */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDynamicStruct
{
	GENERATED_BODY()

	FKRDynamicStruct() = default;
	FKRDynamicStruct( const FKRDynamicStruct& Other )
	{
		if( Other.ScriptStruct && Other.StructInstance )
		{
			InitializeAsRaw( Other.ScriptStruct, Other.StructInstance );
		}
	}
	FKRDynamicStruct( FKRDynamicStruct&& Other ) noexcept
		: ScriptStruct( Other.ScriptStruct )
		, StructInstance( Other.StructInstance )
	{
		Other.ScriptStruct = nullptr;
		Other.StructInstance = nullptr;
	}
	template<typename T>
		requires( !std::is_base_of_v<FKRDynamicStruct, T> )
	FKRDynamicStruct( const T& Value )
	{
		InitializeAsRaw( TBaseStructure<T>::Get(), &Value );
	}

	~FKRDynamicStruct()
	{
		if( ScriptStruct || StructInstance )
		{
			Destroy();
		}
	}

	FKRDynamicStruct& operator=( const FKRDynamicStruct& Other )
	{
		if( this != &Other && ( ScriptStruct || Other.ScriptStruct ) )
		{
			InitializeAsRaw( Other.ScriptStruct, Other.StructInstance );
		}
		return *this;
	}
	/** The source is left with the old value. */
	FKRDynamicStruct& operator=( FKRDynamicStruct&& Other ) noexcept
	{
		Swap( ScriptStruct, Other.ScriptStruct );
		Swap( StructInstance, Other.StructInstance );
		return *this;
	}

	/** Replaces the value by a copy of Data, or by the type's default value without it. Without a type it is empty. */
	void InitializeAsRaw( UScriptStruct* Struct, const void* Data );
	void Destroy();

	UScriptStruct* GetStruct() const { return ScriptStruct; }
	bool IsValid() const { return ScriptStruct && StructInstance; }

	/** Null unless the value is a T or derived from it. */
	template<typename T> T* GetValueAs() { return Holds( TBaseStructure<T>::Get() ) ? static_cast<T*>( StructInstance ) : nullptr; }
	template<typename T> const T* GetValueAs() const { return Holds( TBaseStructure<T>::Get() ) ? static_cast<const T*>( StructInstance ) : nullptr; }
	const void* GetRawValue() const { return StructInstance; }

	FString ToString() const;
	bool Identical( const FKRDynamicStruct& Other, uint32 PortFlags ) const;

	bool Serialize( FArchive& Ar );
	bool NetSerialize( FArchive& Ar, UPackageMap* Map, bool& bOutSuccess );
	void AddStructReferencedObjects( FReferenceCollector& Collector );

private:
	bool Holds( const UScriptStruct* Struct ) const { return IsValid() && ScriptStruct->IsChildOf( Struct ); }
	bool Load( FArchive& Ar );
	void Save( FArchive& Ar );

	UScriptStruct* ScriptStruct = nullptr;
	void* StructInstance = nullptr; // owned; there whenever a type is
};

template<> struct TStructOpsTypeTraits<FKRDynamicStruct> : public TStructOpsTypeTraitsBase2<FKRDynamicStruct>
{
	enum
	{
		WithSerializer = true,
		WithNetSerializer = true,
		WithCopy = true,
		WithAddStructReferencedObjects = true,
	};
};
