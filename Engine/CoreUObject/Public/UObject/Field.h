#pragma once

#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"
#include "UObject/GeneratedTypes.h"

class FField;
class UClass;
class UField;
class UObject;
class UStruct;

/** The run-time type of a field, which CastField checks. */
class COREUOBJECT_API FFieldClass
{
public:
	FFieldClass(const TCHAR* InName, uint64 InCastFlags, FFieldClass* InSuper);

	const FName& GetFName() const { return Name; }
	FString GetName() const { return Name.ToString(); }
	FFieldClass* GetSuperClass() const { return Super; }
	uint64 GetCastFlags() const { return CastFlags; }
	bool IsChildOf(const FFieldClass* Other) const { return (CastFlags & Other->Id) != 0; }

private:
	FName Name;
	uint64 Id;
	uint64 CastFlags; // The bit of this field class and those of all its bases.
	FFieldClass* Super;
};

/** The owner of a field: another field, or a type. */
class COREUOBJECT_API FFieldVariant
{
public:
	FFieldVariant() = default;
	FFieldVariant(TYPE_OF_NULLPTR) {}
	FFieldVariant(const FField* InField)
		: Field(const_cast<FField*>(InField))
	{}
	FFieldVariant(const UObject* InObject)
		: Object(const_cast<UObject*>(InObject))
	{}
	FFieldVariant(const UField* InObject);
	FFieldVariant(const UStruct* InObject);

	bool IsUObject() const { return Object != nullptr; }
	bool IsValid() const { return Object || Field; }
	explicit operator bool() const { return IsValid(); }
	FField* ToField() const { return Field; }
	UObject* ToUObject() const { return Object; }
	FName GetFName() const;
	FString GetName() const;

	bool operator==(const FFieldVariant& Other) const = default;

private:
	FField* Field = nullptr;
	UObject* Object = nullptr;
};

// One bit for each field class; see FFieldClass.
enum EFieldCastFlags : uint64
{
	FIELDCAST_FField = 1ull << 0,
	FIELDCAST_FProperty = 1ull << 1,
	FIELDCAST_FNumericProperty = 1ull << 2,
	FIELDCAST_FInt8Property = 1ull << 3,
	FIELDCAST_FInt16Property = 1ull << 4,
	FIELDCAST_FIntProperty = 1ull << 5,
	FIELDCAST_FInt64Property = 1ull << 6,
	FIELDCAST_FByteProperty = 1ull << 7,
	FIELDCAST_FUInt16Property = 1ull << 8,
	FIELDCAST_FUInt32Property = 1ull << 9,
	FIELDCAST_FUInt64Property = 1ull << 10,
	FIELDCAST_FFloatProperty = 1ull << 11,
	FIELDCAST_FDoubleProperty = 1ull << 12,
	FIELDCAST_FBoolProperty = 1ull << 13,
	FIELDCAST_FNameProperty = 1ull << 14,
	FIELDCAST_FStrProperty = 1ull << 15,
	FIELDCAST_FTextProperty = 1ull << 16,
	FIELDCAST_FEnumProperty = 1ull << 17,
	FIELDCAST_FObjectPropertyBase = 1ull << 18,
	FIELDCAST_FObjectProperty = 1ull << 19,
	FIELDCAST_FClassProperty = 1ull << 20,
	FIELDCAST_FWeakObjectProperty = 1ull << 21,
	FIELDCAST_FSoftObjectProperty = 1ull << 23,
	FIELDCAST_FSoftClassProperty = 1ull << 24,
	FIELDCAST_FInterfaceProperty = 1ull << 25,
	FIELDCAST_FStructProperty = 1ull << 26,
	FIELDCAST_FArrayProperty = 1ull << 27,
	FIELDCAST_FSetProperty = 1ull << 28,
	FIELDCAST_FMapProperty = 1ull << 29,
	FIELDCAST_FOptionalProperty = 1ull << 30,
	FIELDCAST_FDelegateProperty = 1ull << 31,
	FIELDCAST_FMulticastDelegateProperty = 1ull << 32,
	FIELDCAST_FMulticastInlineDelegateProperty = 1ull << 33,
};

/** A reflected member of a type that is not a UObject itself. In practice, it is always a property. */
class COREUOBJECT_API FField
{
public:
	static constexpr uint64 StaticCastFlag = FIELDCAST_FField;
	static FFieldClass* StaticClass();

	FFieldVariant Owner;
	FField* Next = nullptr; // The next field that the owner declares.
	FName NamePrivate;

	FField(FFieldVariant InOwner, const FName& InName)
		: Owner(InOwner)
		, NamePrivate(InName)
	{}
	virtual ~FField() = default;
	FField(const FField&) = delete;
	FField& operator=(const FField&) = delete;

	virtual FFieldClass* GetClass() const { return StaticClass(); }
	bool IsA(const FFieldClass* Class) const { return GetClass()->IsChildOf(Class); }
	template<class T> bool IsA() const { return (CastFlags & T::StaticCastFlag) != 0; }

	FName GetFName() const { return NamePrivate; }
	FString GetName() const { return NamePrivate.ToString(); }

	/** Returns the owner's path followed by the field's name, as in "/Script/Module.Type:Field". */
	FString GetPathName() const;
	FString GetFullName() const;

	/** Returns the type that owns the field, directly or through a container property. */
	UStruct* GetOwnerStruct() const;
	UClass* GetOwnerClass() const;
	UObject* GetOwnerUObject() const;
	template<class T> T* GetOwner() const;

	bool HasMetaData(const TCHAR* Key) const { return FindMetaDataEntry(Key) != nullptr; }
	bool HasMetaData(const FName& Key) const { return HasMetaData(*Key.ToString()); }
	FString GetMetaData(const TCHAR* Key) const;
	FString GetMetaData(const FName& Key) const { return GetMetaData(*Key.ToString()); }

protected:
	uint64 CastFlags = 0; // A copy of the field class's flags, set when the field is complete.
	const ReflectedTypes::FMetaData* MetaData = nullptr; // the header tool's table
	uint16 NumMetaData = 0;

	const ReflectedTypes::FMetaData* FindMetaDataEntry(const TCHAR* Key) const;
};

template<class T> T* CastField(FField* Field) { return Field && Field->IsA<T>() ? static_cast<T*>(Field) : nullptr; }

template<class T> const T* CastField(const FField* Field) { return Field && Field->IsA<T>() ? static_cast<const T*>(Field) : nullptr; }

template<class T> T* FField::GetOwner() const { return CastField<T>(Owner.ToField()); }
