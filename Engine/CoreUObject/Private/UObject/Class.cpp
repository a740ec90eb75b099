/*
 * Implements the reflection data of structs and classes: metadata lookup, ancestry, construction
 * of instances, function lookup and replication tables. Much of it is flattened ahead of use: a
 * struct copies its ancestors into a table, and a class copies inherited functions and replication
 * records from its parent. A parent must therefore be set up before its children, and later
 * changes to it do not reach them.
 */
#include "UObject/Class.h"

#include "Containers/StringConv.h"
#include "Internationalization/Text.h"
#include "Misc/AssertionMacros.h"
#include "UObject/Package.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

// ---------------------------------------------------------------------------------------------------------------------
// UField

namespace
{
	// Searches linearly and ignores case. The result points into the metadata itself and is null
	// if the key is missing.
	const char* FindMetaDataIn(const ReflectedTypes::FMetaData* MetaData, uint16 NumMetaData, const TCHAR* Key)
	{
		for (uint16 Index = 0; Index < NumMetaData; ++Index)
		{
			if (FString(MetaData[Index].Key).Equals(Key, ESearchCase::IgnoreCase))
			{
				return MetaData[Index].Value;
			}
		}
		return nullptr;
	}

	// A missing key and an empty value both give an empty text; FindMetaData() tells them apart.
	FString ToText(const char* Value) { return Value ? FString(UTF8_TO_TCHAR(Value)) : FString(); }
}

const char* UField::FindMetaData(const TCHAR* Key) const { return FindMetaDataIn(MetaData, NumMetaData, Key); }

FString UField::GetMetaData(const TCHAR* Key) const { return ToText(FindMetaData(Key)); }

UClass* UField::GetOwnerClass() const
{
	// The search starts with this object, so a class is its own owner.
	for (const UObject* Object = this; Object; Object = Object->GetOuter())
	{
		if (Object->IsA(UClass::StaticClass()))
		{
			return static_cast<UClass*>(const_cast<UObject*>(Object));
		}
	}
	return nullptr;
}

UStruct* UField::GetOwnerStruct() const
{
	// Stops at the nearest struct of any kind, which may be this object or lie inside a class.
	for (const UObject* Object = this; Object; Object = Object->GetOuter())
	{
		if (Object->IsA(UStruct::StaticClass()))
		{
			return static_cast<UStruct*>(const_cast<UObject*>(Object));
		}
	}
	return nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// UStruct

UStruct::~UStruct()
{
	while (ChildProperties)
	{
		FField* Property = ChildProperties;
		// The struct owns these properties. Next is read before the delete, because it is part of
		// the deleted object.
		ChildProperties = Property->Next;
		delete Property;
	}
	delete[] Bases;
}

// Fills Bases with the chain from the root to this struct, so each ancestor sits at the index of
// its own depth. For C deriving from B deriving from A, C has depth 2 and the table A, B, C. The
// super struct's table must already be filled.
void UStruct::SetSuperStruct(UStruct* NewSuperStruct)
{
	SuperStruct = NewSuperStruct;
	Depth = SuperStruct ? SuperStruct->Depth + 1 : 0;
	delete[] Bases;
	Bases = new const UStruct*[Depth + 1];
	for (int32 Index = 0; Index < Depth; ++Index)
	{
		Bases[Index] = SuperStruct->Bases[Index];
	}
	Bases[Depth] = this;
}

FTopLevelAssetPath UStruct::GetStructPathNameAsAssetPath() const { return FTopLevelAssetPath(this); }

FProperty* UStruct::FindPropertyByName(FName InName) const
{
	for (FProperty* Property = PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		if (Property->GetFName() == InName)
		{
			return Property;
		}
	}
	return nullptr;
}

FString UStruct::GetAuthoredNameForField(const FField* Field) const { return Field ? Field->GetName() : FString(); }

void UStruct::InitializeStruct(void* Dest, int32 ArrayDim) const
{
	const int32 Size = GetStructureSize();
	// Memory is cleared before the properties initialize their values, so bytes that belong to no
	// property are zero too.
	FMemory::Memzero(Dest, SIZE_T(Size) * ArrayDim);
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		for (FProperty* Property = PropertyLink; Property; Property = Property->PropertyLinkNext)
		{
			Property->InitializeValue_InContainer(static_cast<uint8*>(Dest) + Index * Size);
		}
	}
}

void UStruct::DestroyStruct(void* Dest, int32 ArrayDim) const
{
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		for (FProperty* Property = PropertyLink; Property; Property = Property->PropertyLinkNext)
		{
			Property->DestroyValue_InContainer(static_cast<uint8*>(Dest) + Index * GetStructureSize());
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// UScriptStruct

void UScriptStruct::InitializeStruct(void* Dest, int32 ArrayDim) const
{
	// Uses the size and the constructor of the C++ type instead of going through its properties.
	// If the type has a zero constructor, clearing the memory is already the whole construction.
	const int32 Size = CppStructOps->GetSize();
	FMemory::Memzero(Dest, SIZE_T(Size) * ArrayDim);
	if (!CppStructOps->HasZeroConstructor())
	{
		for (int32 Index = 0; Index < ArrayDim; ++Index)
		{
			CppStructOps->Construct(static_cast<uint8*>(Dest) + Index * Size);
		}
	}
}

void UScriptStruct::DestroyStruct(void* Dest, int32 ArrayDim) const
{
	// Types without a destructor need no work, so the loop is skipped.
	if (CppStructOps->HasDestructor())
	{
		for (int32 Index = 0; Index < ArrayDim; ++Index)
		{
			CppStructOps->Destruct(static_cast<uint8*>(Dest) + Index * CppStructOps->GetSize());
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// UClass

UClass::~UClass() {}

void UClass::FinishDestroy()
{
	if (UClass* Super = GetSuperClass())
	{
		// The superclass keeps a list of its subclasses, and this entry must go before the object
		// does, or the list would hold a dangling pointer.
		Super->Subclasses.Remove(this);
	}
	UStruct::FinishDestroy();
}

const TCHAR* UClass::GetPrefixCPP() const
{
	static const FName ActorName(TEXT("Actor"));
	for (const UClass* Class = this; Class; Class = Class->GetSuperClass())
	{
		// The walk includes this class, so Actor itself and everything derived from it gets "A".
		// The match is by name and not by class pointer.
		if (Class->GetFName() == ActorName)
		{
			return TEXT("A");
		}
	}
	return TEXT("U");
}

// A class named "Light" gives "Default__Light".
FName UClass::GetDefaultObjectName() const { return FName(*(TEXT("Default__") + GetName())); }

UObject* UClass::GetDefaultSubobjectByName(FName ToFind) const
{
	UObject* Defaults = GetDefaultObject();
	return Defaults ? Defaults->GetDefaultSubobjectByName(ToFind) : nullptr;
}

UObject* UClass::FindArchetype(const UClass* ArchetypeClass, FName ArchetypeName) const { return nullptr; }

// Builds a map that holds the class's own functions as well as the inherited ones, so that a
// lookup needs no walk up the hierarchy. The order sets the precedence: own functions first, then
// the superclass, then the interfaces. The maps of all these bases must be complete beforehand.
void UClass::InheritFunctions()
{
	for (UField* Field = Children; Field; Field = Field->Next)
	{
		// The cast relies on Children containing nothing but functions.
		FunctionMap.Add(Field->GetFName(), static_cast<UFunction*>(Field));
	}
	const auto Inherit = [this](const UClass* Base)
	{
		for (const TPair<FName, UFunction*>& Known : Base->FunctionMap)
		{
			if (UFunction* const* Own = FunctionMap.Find(Known.Key))
			{
				// Only functions declared in this class are linked, since inherited ones belong to
				// another class. The first base found is kept, so a superclass's version wins over
				// an interface's.
				if ((*Own)->GetOuter() == this && !(*Own)->SuperFunction)
				{
					(*Own)->SuperFunction = Known.Value;
				}
			}
			else
			{
				FunctionMap.Add(Known.Key, Known.Value);
			}
		}
	};
	if (GetSuperClass())
	{
		Inherit(GetSuperClass());
	}
	for (const FImplementedInterface& Interface : Interfaces)
	{
		Inherit(Interface.Class);
	}
}

UFunction* UClass::FindFunctionByName(FName InName, EIncludeSuperFlag IncludeSuper) const
{
	UFunction* Function = FunctionMap.FindRef(InName);
	// The map also contains inherited functions, so without IncludeSuper the outer must show that
	// this class declares the function.
	return Function && (IncludeSuper == EIncludeSuperFlag::IncludeSuper || Function->GetOuter() == this) ? Function : nullptr;
}

bool UClass::IsFunctionImplementedInScript(FName InFunctionName) const
{
	const UFunction* Function = FindFunctionByName(InFunctionName);
	return Function && Function->IsContentFunction();
}

bool UClass::ImplementsInterface(const UClass* SomeInterface) const
{
	if (!SomeInterface || !SomeInterface->HasAnyClassFlags(CLASS_Interface))
	{
		return false;
	}
	for (const UClass* Class = this; Class; Class = Class->GetSuperClass())
	{
		// Each class in the chain is searched through its own list. IsChildOf() also accepts an
		// interface that derives from the requested one.
		for (const FImplementedInterface& Interface : Class->Interfaces)
		{
			if (Interface.Class->IsChildOf(SomeInterface))
			{
				return true;
			}
		}
	}
	return false;
}

UClass* UClass::FindCommonBase(UClass* InClassA, UClass* InClassB)
{
	UClass* Common = InClassA;
	// Climbs from A until B is a child of the candidate. If Pawn and Light both derive from Actor,
	// Pawn fails and Actor is returned. A null InClassA gives null; InClassB must be valid if
	// InClassA is.
	while (Common && !InClassB->IsChildOf(Common))
	{
		Common = Common->GetSuperClass();
	}
	return Common;
}

void UClass::SetUpRuntimeReplicationData()
{
	UClass* Parent = GetSuperClass();
	// Starting with the parent's records keeps inherited indices identical in every subclass. If
	// the parent has 3 records, FirstOwnedClassRep is 3.
	ClassReps = Parent ? Parent->ClassReps : TArray<FRepRecord>();
	FirstOwnedClassRep = ClassReps.Num();
	NetFields.Empty();
	for (FField* Field = ChildProperties; Field; Field = Field->Next)
	{
		FProperty* Property = static_cast<FProperty*>(Field);
		if (Property->HasAnyPropertyFlags(CPF_Net))
		{
			// RepIndex is the record of the first array element. With 3 records present, a
			// property with ArrayDim 2 gets index 3 and fills records 3 and 4, so the next
			// property gets 5.
			Property->RepIndex = uint16(ClassReps.Num());
			for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
			{
				ClassReps.Add({ Property, Index });
			}
		}
	}
	for (UField* Field = Children; Field; Field = Field->Next)
	{
		UFunction* Function = static_cast<UFunction*>(Field);
		// An override has a super function and is left out, so only the function that starts a
		// chain is listed. The links made by InheritFunctions() must therefore exist by now.
		if (Function->HasAnyFunctionFlags(FUNC_Net) && !Function->GetSuperFunction())
		{
			NetFields.Add(Function);
		}
	}
	// The server and its clients number these fields in the same order, so they are sorted by name.
	NetFields.Sort([](const UField& A, const UField& B) { return A.GetFName().LexicalLess(B.GetFName()); });
}

// ---------------------------------------------------------------------------------------------------------------------
// Functions for headers that only declare UClass

namespace SubclassOfDetail
{
	// Treats inheritance and interfaces alike, so Base may be either. Class must not be null.
	bool IsChildOf(const UClass* Class, const UClass* Base) { return Class->IsChildOf(Base) || Class->ImplementsInterface(Base); }

	UClass* AsChildOf(UObject* Object, const UClass* Base)
	{
		UClass* Class = Cast<UClass>(Object);
		// Anything that is not a class casts to null, which is checked before IsChildOf()
		// dereferences it.
		return Class && IsChildOf(Class, Base) ? Class : nullptr;
	}

	UObject* GetDefaultObject(UClass* Class) { return Class->GetDefaultObject(); }
}

// The condition is constantly false, so the message is reported on every call in builds that have
// checks enabled.
void CastLogError(const UObject* From, const UClass* To) { checkf(false, TEXT("%s is not a %s"), *GetFullNameSafe(From), *To->GetName()); }
