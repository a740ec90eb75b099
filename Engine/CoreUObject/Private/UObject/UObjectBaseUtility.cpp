/*
 * Answers questions about an object's name, surroundings, type and state. Paths, outers and
 * templates are found by following OuterPrivate upwards, and type questions go through
 * ClassPrivate. The internal flags are kept in the object's item in GUObjectArray, so the root set
 * and garbage functions need an object that has been added to that array.
 */
#include "UObject/UObjectBaseUtility.h"

#include "GarbageCollector.h"
#include "Misc/AssertionMacros.h"
#include "UObject/Class.h"
#include "UObject/Package.h"
#include "UObject/UObjectArray.h"

UObjectBase::~UObjectBase()
{
	// An object that the collector does not destroy is a static one or lies on the stack. Neither is in the object array.
}

void UObjectBaseUtility::MarkAsGarbage()
{
	checkf(!IsRooted(), TEXT("%s is in the root set, so it cannot be marked as garbage"), *GetFullName());
	// The state is kept twice, in the object's own flags and in its array item. Weak pointers test
	// the item, so their plain Get returns null once the second flag is set.
	SetFlags(RF_MirroredGarbage);
	SetInternalFlags(EInternalObjectFlags::Garbage);
	FGarbageCollector::Get().NotifyMarkedAsGarbage();
}

// The root set is a flag and not a count, so a single RemoveFromRoot undoes several calls of
// AddToRoot.
void UObjectBaseUtility::AddToRoot() { SetInternalFlags(EInternalObjectFlags::RootSet); }

void UObjectBaseUtility::RemoveFromRoot() { ClearInternalFlags(EInternalObjectFlags::RootSet); }

bool UObjectBaseUtility::IsRooted() const { return HasAnyInternalFlags(EInternalObjectFlags::RootSet); }

bool UObjectBaseUtility::IsNative() const { return HasAnyInternalFlags(EInternalObjectFlags::Native); }

bool UObjectBaseUtility::HasAnyInternalFlags(EInternalObjectFlags Flags) const { return GUObjectArray.ObjectToObjectItem(this)->HasAnyFlags(Flags); }

void UObjectBaseUtility::SetInternalFlags(EInternalObjectFlags Flags) const { GUObjectArray.ObjectToObjectItem(this)->SetFlags(Flags); }

void UObjectBaseUtility::ClearInternalFlags(EInternalObjectFlags Flags) const { GUObjectArray.ObjectToObjectItem(this)->ClearFlags(Flags); }

FString UObjectBaseUtility::GetFullName(const UObject* StopOuter) const
{
	FString Result = GetClassName();
	Result += TEXT(' ');
	GetPathName(StopOuter, Result);
	return Result;
}

FString UObjectBaseUtility::GetPathName(const UObject* StopOuter) const
{
	FString Result;
	GetPathName(StopOuter, Result);
	return Result;
}

// The outer appends its part before this object adds its own name, and StopOuter is left out. For
// a Part in a Mesh in the asset Ore, the result is /Game/Items/Ore.Ore:Mesh.Part, as only Mesh has
// an outer that lies directly in a package.
void UObjectBaseUtility::GetPathName(const UObject* StopOuter, FString& ResultString) const
{
	if (this == StopOuter)
	{
		ResultString += TEXT("None");
		return;
	}
	if (OuterPrivate && OuterPrivate != StopOuter)
	{
		OuterPrivate->GetPathName(StopOuter, ResultString);
		// The subobjects of an asset are separated from its own path by a colon.
		const bool bInAsset = OuterPrivate->GetClass() != UPackage::StaticClass() && OuterPrivate->OuterPrivate
			&& OuterPrivate->OuterPrivate->GetClass() == UPackage::StaticClass();
		ResultString += bInAsset ? TEXT(':') : TEXT('.');
	}
	NamePrivate.AppendString(ResultString);
}

FString UObjectBaseUtility::GetClassName() const { return ClassPrivate->GetName(); }

// An object without an outer returns itself. The cast relies on the topmost object being a
// package.
UPackage* UObjectBaseUtility::GetOutermost() const
{
	const UObjectBaseUtility* Top = this;
	while (Top->OuterPrivate)
	{
		Top = Top->OuterPrivate;
	}
	return static_cast<UPackage*>(const_cast<UObjectBaseUtility*>(Top));
}

// The search starts at the outer, so the object itself is not considered, and the nearest match
// wins.
UObject* UObjectBaseUtility::GetTypedOuter(const UClass* Target) const
{
	for (UObject* Outer = OuterPrivate; Outer; Outer = Outer->GetOuter())
	{
		if (Outer->IsA(Target))
		{
			return Outer;
		}
	}
	return nullptr;
}

bool UObjectBaseUtility::IsIn(const UObject* SomeOuter) const
{
	for (const UObject* Outer = OuterPrivate; Outer; Outer = Outer->GetOuter())
	{
		if (Outer == SomeOuter)
		{
			return true;
		}
	}
	return false;
}

// Unlike IsIn, this starts with the object itself. A subobject also counts as a template if one of
// its outers has the flags.
bool UObjectBaseUtility::IsTemplate(EObjectFlags TemplateTypes) const
{
	for (const UObjectBaseUtility* Object = this; Object; Object = Object->OuterPrivate)
	{
		if (Object->HasAnyFlags(TemplateTypes))
		{
			return true;
		}
	}
	return false;
}

bool UObjectBaseUtility::IsA(const UClass* SomeBase) const { return ClassPrivate->IsChildOf(SomeBase); }

void* UObjectBaseUtility::GetInterfaceAddress(UClass* InterfaceClass)
{
	if (!InterfaceClass || !InterfaceClass->HasAnyClassFlags(CLASS_Interface))
	{
		return nullptr;
	}
	for (const UClass* Class = ClassPrivate; Class; Class = Class->GetSuperClass())
	{
		for (const FImplementedInterface& Interface : Class->Interfaces)
		{
			// Entries with bImplementedByK2 are skipped, so a class whose only matching entry is
			// such a one gives null.
			if (!Interface.bImplementedByK2 && Interface.Class->IsChildOf(InterfaceClass))
			{
				// The offset counts bytes, hence the cast: an object at 0x1000 with offset 0x40
				// gives 0x1040.
				return reinterpret_cast<uint8*>(this) + Interface.PointerOffset;
			}
		}
	}
	return nullptr;
}

FString GetPathNameSafe(const UObjectBaseUtility* Object) { return Object ? Object->GetPathName() : FString(TEXT("None")); }

FString GetNameSafe(const UObjectBaseUtility* Object) { return Object ? Object->GetName() : FString(TEXT("None")); }

FString GetFullNameSafe(const UObjectBaseUtility* Object) { return Object ? Object->GetFullName() : FString(TEXT("None")); }
