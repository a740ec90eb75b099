#pragma once

#include "Containers/UnrealString.h"
#include "UObject/UObjectBase.h"

/** The functions of every object that deal with its flags, name, outers and class. */
class COREUOBJECT_API UObjectBaseUtility : public UObjectBase
{
public:
	FORCEINLINE void SetFlags(EObjectFlags NewFlags) { ObjectFlags = EObjectFlags(ObjectFlags | NewFlags); }
	FORCEINLINE void ClearFlags(EObjectFlags Flags) { ObjectFlags = EObjectFlags(ObjectFlags & ~Flags); }
	FORCEINLINE bool HasAnyFlags(EObjectFlags Flags) const { return (ObjectFlags & Flags) != 0; }
	FORCEINLINE EObjectFlags GetMaskedFlags(EObjectFlags Mask = RF_AllFlags) const { return EObjectFlags(ObjectFlags & Mask); }

	/** Marks the object to be destroyed by the next garbage collection, even if it is still referenced. It must not be in the root set. */
	void MarkAsGarbage();
	FORCEINLINE bool IsGarbage() const { return HasAnyFlags(RF_MirroredGarbage); }
	bool IsUnreachable() const { return HasAnyFlags(RF_Unreachable); }

	/** Adds the object to the root set. Such objects, and all that they refer to, are never collected. */
	void AddToRoot();
	void RemoveFromRoot();
	bool IsRooted() const;
	bool IsNative() const;

	bool HasAnyInternalFlags(EInternalObjectFlags Flags) const;
	void SetInternalFlags(EInternalObjectFlags Flags) const;
	void ClearInternalFlags(EInternalObjectFlags Flags) const;

	/** Returns the class name and the path, as in "Class Package.Outer:Name". */
	FString GetFullName(const UObject* StopOuter = nullptr) const;
	/** Returns the path, as in "/Game/Map.Map:PersistentLevel.Actor_1.Component"; relative to StopOuter if that is given. */
	FString GetPathName(const UObject* StopOuter = nullptr) const;
	void GetPathName(const UObject* StopOuter, FString& ResultString) const;
	FString GetName() const { return NamePrivate.ToString(); }
	void GetName(FString& ResultString) const { NamePrivate.ToString(ResultString); }
	FString GetClassName() const;

	UPackage* GetOutermost() const;
	/** Returns the nearest outer of the given class, or null. */
	UObject* GetTypedOuter(const UClass* Target) const;
	template<typename T> T* GetTypedOuter() const { return static_cast<T*>(GetTypedOuter(T::StaticClass())); }
	bool IsIn(const UObject* SomeOuter) const;

	/** Returns whether the object is a class default object or another archetype, or is inside one. */
	bool IsTemplate(EObjectFlags TemplateTypes = EObjectFlags(RF_ArchetypeObject | RF_ClassDefaultObject)) const;
	bool IsDefaultSubobject() const { return HasAnyFlags(RF_DefaultSubObject); }

	bool IsA(const UClass* SomeBase) const;
	template<typename T> bool IsA() const { return IsA(T::StaticClass()); }
	/** Returns the object's pointer to a native interface, or null if it does not implement it natively. */
	void* GetInterfaceAddress(UClass* InterfaceClass);
	void* GetNativeInterfaceAddress(UClass* InterfaceClass) { return GetInterfaceAddress(InterfaceClass); }
};

COREUOBJECT_API FString GetPathNameSafe(const UObjectBaseUtility* Object);
COREUOBJECT_API FString GetNameSafe(const UObjectBaseUtility* Object);
COREUOBJECT_API FString GetFullNameSafe(const UObjectBaseUtility* Object);
