#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRDynamicStruct.generated.h"

class FReferenceCollector;
class UPackageMap;

/**
 * Holds one value of any reflected struct, together with its type.
 * 
 * It is copied with every item that moves, also on worker threads. An empty one is just two null pointers, and copies share nothing.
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
	/** Swaps the two values, so Other is left with this struct's old value. */
	FKRDynamicStruct& operator=( FKRDynamicStruct&& Other ) noexcept
	{
		Swap( ScriptStruct, Other.ScriptStruct );
		Swap( StructInstance, Other.StructInstance );
		return *this;
	}

	/** Replaces the value with a copy of Data, or with the type's default value if Data is null. A null Struct leaves it empty. */
	void InitializeAsRaw( UScriptStruct* Struct, const void* Data );
	void Destroy();

	UScriptStruct* GetStruct() const { return ScriptStruct; }
	bool IsValid() const { return ScriptStruct && StructInstance; }

	/** The typed getters return null unless the value is a T or derives from T. */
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
	void* StructInstance = nullptr; // Owned; not null whenever ScriptStruct is set.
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
