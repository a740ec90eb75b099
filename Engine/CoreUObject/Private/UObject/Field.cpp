/*
 * Implements the run-time classes of fields, and the paths, owners and metadata of the fields
 * themselves. A field belongs either to an object or to another field, so paths and owner lookups
 * climb this chain until they reach an object.
 */
#include "UObject/Field.h"

#include "Misc/AssertionMacros.h"
#include "Containers/StringConv.h"
#include "Misc/CString.h"
#include "UObject/Class.h"

// The flags of all ancestors are merged in, so one bit test can tell whether a class descends from
// another. InSuper must therefore be constructed first.
FFieldClass::FFieldClass(const TCHAR* InName, uint64 InCastFlags, FFieldClass* InSuper)
	: Name(InName)
	, Id(InCastFlags)
	, CastFlags(InCastFlags | (InSuper ? InSuper->CastFlags : 0))
	, Super(InSuper)
{}

FFieldVariant::FFieldVariant(const UField* InObject)
	: Object(const_cast<UField*>(InObject))
{}
FFieldVariant::FFieldVariant(const UStruct* InObject)
	: Object(const_cast<UStruct*>(InObject))
{}

FName FFieldVariant::GetFName() const { return Object ? Object->GetFName() : Field ? Field->GetFName() : FName(); }

FString FFieldVariant::GetName() const { return GetFName().ToString(); }

FFieldClass* FField::StaticClass()
{
	static FFieldClass Class(TEXT("Field"), FIELDCAST_FField, nullptr);
	return &Class;
}

// A property P of "/Script/M.S" gives "/Script/M.S:P", and a field Q inside P gives
// "/Script/M.S:P.Q".
FString FField::GetPathName() const
{
	const FString OwnerPath = Owner.IsUObject() ? Owner.ToUObject()->GetPathName() : Owner.ToField() ? Owner.ToField()->GetPathName() : FString();
	return Owner.IsUObject() ? OwnerPath + TEXT(":") + GetName() : OwnerPath + TEXT(".") + GetName();
}

FString FField::GetFullName() const { return GetClass()->GetName() + TEXT(" ") + GetPathName(); }

UObject* FField::GetOwnerUObject() const
{
	const FField* Field = this;
	while (Field->Owner.ToField())
	{
		Field = Field->Owner.ToField();
	}
	return Field->Owner.ToUObject();
}

UStruct* FField::GetOwnerStruct() const { return Cast<UStruct>(GetOwnerUObject()); }

// Climbs on through the outers, so a parameter leads from its function to the class around it.
// Null if there is no class on the way.
UClass* FField::GetOwnerClass() const
{
	UObject* Object = GetOwnerUObject();
	while (Object && !Object->IsA<UClass>())
	{
		Object = Object->GetOuter();
	}
	return static_cast<UClass*>(Object);
}

const ReflectedTypes::FMetaData* FField::FindMetaDataEntry(const TCHAR* Key) const
{
	for (int32 Index = 0; Index < NumMetaData; ++Index)
	{
		const char* Name = MetaData[Index].Key;
		const TCHAR* Wanted = Key;
		while (*Name && FChar::ToLower(TCHAR(*Name)) == FChar::ToLower(*Wanted))
		{
			++Name;
			++Wanted;
		}
		// Both texts must have ended, or "Tool" would match "ToolTip".
		if (!*Name && !*Wanted)
		{
			return &MetaData[Index];
		}
	}
	return nullptr;
}

FString FField::GetMetaData(const TCHAR* Key) const
{
	const ReflectedTypes::FMetaData* Entry = FindMetaDataEntry(Key);
	return Entry && Entry->Value ? FString(UTF8_TO_TCHAR(Entry->Value)) : FString();
}
