#pragma once

#include "UObject/NameTypes.h"
#include "UObject/ObjectMacros.h"

class UClass;
class UObject;
class UPackage;

/** The data that every object has: its class, name, outer, flags and index in the object array. */
class COREUOBJECT_API UObjectBase
{
public:
	virtual ~UObjectBase();
	UObjectBase(const UObjectBase&) = delete;
	UObjectBase& operator=(const UObjectBase&) = delete;

	FORCEINLINE UClass* GetClass() const { return ClassPrivate; }
	FORCEINLINE UObject* GetOuter() const { return OuterPrivate; }
	FORCEINLINE FName GetFName() const { return NamePrivate; }
	FORCEINLINE EObjectFlags GetFlags() const { return ObjectFlags; }
	/** Returns the index in the object array. Another object may reuse it after this one is destroyed. */
	FORCEINLINE uint32 GetUniqueID() const { return uint32(InternalIndex); }

protected:
	// The object system fills the members in before the constructor runs.
	UObjectBase() {}

private:
	EObjectFlags ObjectFlags;
	int32 InternalIndex;
	UClass* ClassPrivate;
	union
	{
		FName NamePrivate; // in a union, so that its constructor does not run
	};
	UObject* OuterPrivate;

	friend class FUObjectArray;
	friend class FObjectFactory;
	friend class FGarbageCollector;
	friend class FTypeRegistry;
	friend class UObjectBaseUtility;
	friend class UObject;
};
