/*
 * Implements the properties that refer to objects: strong, class, weak, soft and interface
 * references. FObjectPropertyBase holds the shared comparison, serialization and text code, and
 * works through GetObjectPropertyValue, SetObjectPropertyValue and Accepts, which derived classes
 * replace to suit their storage or class rule. Text goes from ReadObjectPath to FindNamedObject
 * and then to the class check, and an instanced reference may create a new object from a list of
 * members. An unsuitable object from an archive becomes null, while unsuitable text is reported to
 * the reader. Soft references keep a path and import it without loading. Interface references keep
 * an object and an interface pointer, which SetObject changes together.
 */
#include "PropertyPrivate.h"

#include "Misc/PackageName.h"
#include "Serialization/Archive.h"
#include "UObject/CoreNet.h"
#include "UObject/PropertyTag.h"
#include "UObject/ReferenceSchema.h"
#include "UObject/ScriptInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/WeakObjectPtr.h"

IMPLEMENT_FIELD(FObjectPropertyBase, TEXT("ObjectPropertyBase"))
IMPLEMENT_FIELD(FObjectProperty, TEXT("ObjectProperty"))
IMPLEMENT_FIELD(FClassProperty, TEXT("ClassProperty"))
IMPLEMENT_FIELD(FWeakObjectProperty, TEXT("WeakObjectProperty"))
IMPLEMENT_FIELD(FSoftObjectProperty, TEXT("SoftObjectProperty"))
IMPLEMENT_FIELD(FSoftClassProperty, TEXT("SoftClassProperty"))
IMPLEMENT_FIELD(FInterfaceProperty, TEXT("InterfaceProperty"))

namespace
{
	// The terminating zero counts as an end, so a loop that stops here cannot run past the text.
	bool IsWordEnd(TCHAR Char) { return !Char || Char == ',' || Char == ')' || FChar::IsWhitespace(Char); }

	/** Finds the object that property text names, and loads it if necessary. A name without a path is searched for in the owner first. */
	UObject* FindNamedObject(const FString& Path, const FPropertyTextReader& Reader)
	{
		int32 Slash;
		// Only the presence of a slash matters, not its position. A name without one is looked up
		// among objects in memory and never causes a load.
		if (!Path.FindChar('/', Slash))
		{
			// The search goes outwards from the owner, so when a name exists at several levels the
			// nearest one wins.
			for (UObject* Outer = Reader.Owner; Outer; Outer = Outer->GetOuter())
			{
				if (UObject* const Found = StaticFindObject(UObject::StaticClass(), Outer, *Path))
				{
					return Found;
				}
			}
			return StaticFindFirstObject(UObject::StaticClass(), *Path);
		}
		return StaticLoadObject(UObject::StaticClass(), nullptr, *Path, nullptr, LOAD_Quiet); // the reader tells what is missing, and where
	}

	/** Returns whether the package of a path exists, without loading it. Native ones count as existing, because their library may load later. */
	bool DoesPackageExist(const FSoftObjectPath& Path)
	{
		const FString PackageName = Path.GetLongPackageName();
		// FindPackage covers packages that exist in memory but may not be on disk. The look at the
		// disk comes last.
		return FPackageName::IsScriptPackage(PackageName) || FindPackage(nullptr, *PackageName) || FPackageName::DoesPackageExist(PackageName);
	}

	bool IsClassOf(const UObject* Object, const UClass* MetaClass)
	{
		const UClass* const Class = Cast<UClass>(Object);
		// An object that is not a class fails, and without a MetaClass each class passes. An
		// interface is not part of the chain of parent classes, so it is asked for separately.
		return Class && (!MetaClass || Class->IsChildOf(MetaClass) || Class->ImplementsInterface(MetaClass));
	}

	/** Returns a name for an instanced object, which is the same in every process that reads the same content. */
	FName MakeInstancedName(UObject* Outer, const UClass* Class)
	{
		const FName Base = Class->GetFName();
		// Takes the first free number, so the name depends only on what the outer already holds.
		// Objects created in the same order therefore get the same names.
		// NAME_EXTERNAL_TO_INTERNAL adds one, because an internal number of 0 means a name without
		// a number.
		for (int32 Number = 0;; ++Number)
		{
			const FName Name(Base, NAME_EXTERNAL_TO_INTERNAL(Number));
			// The search is not limited to Class, because an object of another class can occupy
			// the name too.
			if (!StaticFindObjectFast(UObject::StaticClass(), Outer, Name))
			{
				return Name;
			}
		}
	}

	/** Reads an object that is written as Class(Member=Value,…), and creates it inside of the owner. */
	const TCHAR* ImportInstance(const TCHAR* Buffer, UClass* Class, UObject*& OutObject, FPropertyTextReader& Reader)
	{
		UObject* const Owner = Reader.Owner ? Reader.Owner : reinterpret_cast<UObject*>(GetTransientPackage());
		UObject* const Object = NewObject<UObject>(Owner, Class, MakeInstancedName(Owner, Class), Owner->GetMaskedFlags(RF_PropagateToSubObjects));
		// Set before the members are read, so the caller receives the object even when a member
		// fails.
		OutObject = Object;

		// The new object is the owner for its members, so nested instances are created inside of
		// it and short names are searched for there first.
		FPropertyTextReader Members = Reader.Inside(Object);
		const TCHAR* const End = ImportMembers(Buffer, Class, Object, Members);
		// Mistakes are collected in the inner reader and would be lost without this.
		Reader.TakeMistakes(Members);
		return End;
	}
}

FObjectPropertyBase::FObjectPropertyBase(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, PropertyClass(Table.Type)
{}

// Null is accepted, and a property without a class takes each object.
bool FObjectPropertyBase::Accepts(const UObject* Object) const { return !Object || !PropertyClass || Object->IsA(PropertyClass); }

FString FObjectPropertyBase::DescribeExpected() const { return TEXT("a ") + (PropertyClass ? PropertyClass->GetName() : FString(TEXT("Object"))); }

bool FObjectPropertyBase::SameType(const FProperty* Other) const
{
	return Super::SameType(Other) && static_cast<const FObjectPropertyBase*>(Other)->PropertyClass.Get() == PropertyClass.Get();
}

bool FObjectPropertyBase::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	UObject* const ObjectA = GetObjectPropertyValue(A);
	// A missing B stands for a null reference.
	UObject* const ObjectB = B ? GetObjectPropertyValue(B) : nullptr;
	if (ObjectA == ObjectB)
	{
		return true;
	}
	// Different objects can still be equal, but only if a deep comparison was asked for and the
	// property owns its object as an instance. Other references are compared by identity.
	if (!ObjectA || !ObjectB || !(PortFlags & (PPF_DeepComparison | PPF_DeepCompareInstances)) || !HasAnyPropertyFlags(CPF_InstancedReference))
	{
		return false;
	}
	// The loop below reads both objects with the property list of one class, so the classes have
	// to be the same.
	if (ObjectA->GetClass() != ObjectB->GetClass())
	{
		return false;
	}
	// Transient properties are left out. PortFlags are passed on, so instanced objects inside of
	// these are compared deeply as well.
	for (const FProperty* Property = ObjectA->GetClass()->PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		for (int32 Index = 0; Index < Property->ArrayDim && !Property->HasAnyPropertyFlags(CPF_Transient); ++Index)
		{
			if (!Property->Identical_InContainer(ObjectA, ObjectB, Index, PortFlags))
			{
				return false;
			}
		}
	}
	return true;
}

uint32 FObjectPropertyBase::GetValueTypeHash(const void* Value) const { return GetTypeHash(TObjectPtr<UObject>(GetObjectPropertyValue(Value))); }

void FObjectPropertyBase::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	UObject* const Before = GetObjectPropertyValue(Value);
	UObject* Object = Before;
	Ar << Object;
	// Saving normally leaves the reference alone, and then nothing is written to the value. An
	// archive that replaces references changes it without loading, which the first condition
	// catches.
	if (Object != Before || Ar.IsLoading())
	{
		// The data may name any object, but only one of the right class is allowed here.
		SetObjectPropertyValue(Value, Accepts(Object) ? Object : nullptr);
	}
}

bool FObjectPropertyBase::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	UObject* Object = GetObjectPropertyValue(Data);
	// The result tells the caller whether the reference could be resolved, so it is passed on even
	// if the value was set to null.
	const bool bResolved = Map->SerializeObject(Ar, PropertyClass, Object);
	if (Ar.IsLoading())
	{
		SetObjectPropertyValue(Data, Accepts(Object) ? Object : nullptr);
	}
	return bResolved;
}

// Reads a path in quotes, in the form Class'Path', or bare. An empty OutPath with a valid result
// means None, and callers rely on this to tell it from a failure.
const TCHAR* FObjectPropertyBase::ReadObjectPath(const TCHAR* Buffer, FString& OutPath, FPropertyTextReader& Reader)
{
	if (*Buffer == '"')
	{
		const TCHAR* const End = FPropertyTextReader::ReadText(Buffer, OutPath);
		if (!End)
		{
			return Reader.Fail(Buffer, TEXT("a closing quote"));
		}
		// The text in quotes may have the form "Class'Path'".
		int32 Quote;
		if (OutPath.EndsWith(TEXT("'")) && OutPath.FindChar('\'', Quote))
		{
			// For C'/G/A.A' the length is 9 and the first quote is at 1, so 9 - 1 - 2 = 6
			// characters are kept from index 2, which is "/G/A.A".
			OutPath = OutPath.Mid(Quote + 1, OutPath.Len() - Quote - 2);
		}
		if (OutPath.Equals(TEXT("None"), ESearchCase::IgnoreCase))
		{
			OutPath.Reset();
		}
		return End;
	}

	const TCHAR* End = Buffer;
	// An opening parenthesis ends the path, because the members of a new instance follow it.
	while (*End && *End != '\'' && *End != '(' && !IsWordEnd(*End))
	{
		++End;
	}
	if (*End == '\'')
	{
		// The class before the quote is not needed, because the path is enough to find the object.
		const TCHAR* const Begin = End + 1;
		// The path may have double quotes inside of the single ones, as in Class'"Path"'.
		const bool bInner = *Begin == '"';
		for (End = Begin; *End && *End != '\''; ++End)
		{
		}
		if (!*End)
		{
			return Reader.Fail(Buffer, TEXT("a closing '"));
		}
		// With inner quotes, '"/G/A"' has 6 characters between the single quotes. Two are taken
		// off and the start moves by one, which leaves the 4 of "/G/A".
		OutPath = FString(int32(End - Begin) - 2 * bInner, Begin + bInner);
		return End + 1;
	}
	OutPath = FString(int32(End - Buffer), Buffer);
	if (OutPath.IsEmpty())
	{
		// Nothing at the very end of the text counts as None. Nothing before a comma or a
		// parenthesis is a mistake.
		return *Buffer ? Reader.Fail(Buffer, TEXT("the path of an object, or None")) : End;
	}
	if (OutPath.Equals(TEXT("None"), ESearchCase::IgnoreCase))
	{
		OutPath.Reset();
	}
	return End;
}

const TCHAR* FObjectPropertyBase::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FString Path;
	const TCHAR* const End = ReadObjectPath(Buffer, Path, Reader);
	if (!End)
	{
		// ReadObjectPath has already reported the mistake.
		return nullptr;
	}
	UObject* Object = nullptr;
	if (!Path.IsEmpty())
	{
		Object = FindNamedObject(Path, Reader);
		if (!Object)
		{
			return Reader.Fail(Buffer, DescribeExpected() + TEXT(" that exists"));
		}
	}
	// A parenthesis after the path asks for a new object, so the path has to name the class to
	// create.
	if (*End == '(')
	{
		UClass* const Class = Cast<UClass>(Object);
		// The null check comes first, since the path may be None or name something other than a
		// class. An abstract class cannot be instantiated, and only an instanced reference may
		// create its object.
		if (!Class || Class->HasAnyClassFlags(CLASS_Abstract) || !Class->IsChildOf(PropertyClass) || !HasAnyPropertyFlags(CPF_InstancedReference))
		{
			return Reader.Fail(
				Buffer, HasAnyPropertyFlags(CPF_InstancedReference) ? TEXT("a class to make ") + DescribeExpected() + TEXT(" of") : DescribeExpected());
		}
		UObject* Instance;
		const TCHAR* const InstanceEnd = ImportInstance(End, Class, Instance, Reader);
		// ImportInstance sets Instance before it can fail, so it is stored in each case. A mistake
		// in a member still reaches the caller through the returned position.
		SetObjectPropertyValue(Value, Instance);
		return InstanceEnd;
	}
	if (!Accepts(Object))
	{
		return Reader.Fail(Buffer, DescribeExpected());
	}
	SetObjectPropertyValue(Value, Object);
	return End;
}

FString FObjectPropertyBase::GetExportPath(const UObject* Object, const UObject* Parent, int32 PortFlags)
{
	if (!Object)
	{
		return TEXT("None");
	}
	// An object inside of the parent is written relative to it, which keeps the text valid for
	// another parent with the same content. The parent itself is left out, because its path
	// relative to itself would be empty.
	if (Parent && Object != Parent && Object->IsIn(Parent))
	{
		return Object->GetPathName(Parent);
	}
	if (PortFlags & PPF_SimpleObjectText)
	{
		return Object->GetPathName();
	}
	// This is the Class'Path' form that ReadObjectPath takes apart again.
	return Object->GetClass()->GetPathName() + TEXT("'") + Object->GetPathName() + TEXT("'");
}

void FObjectPropertyBase::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	UObject* const Object = GetObjectPropertyValue(Value);
	// Default subobjects are written as a path even when instances are asked for, so the text does
	// not ask for a second one to be created.
	if (Object && HasAnyPropertyFlags(CPF_InstancedReference) && !Object->HasAnyFlags(RF_DefaultSubObject) && (PortFlags & PPF_InstanceSubobjects))
	{
		ValueStr += Object->GetClass()->GetPathName();
		// The defaults come from the class default object, which is also what a new instance
		// starts from when ImportInstance creates it.
		ExportMembers(ValueStr, Object->GetClass(), Object, Object->GetClass()->GetDefaultObject(), Object, PortFlags, ExportRootScope);
		return;
	}
	ValueStr += GetExportPath(Object, Parent, PortFlags);
}

// ---------------------------------------------------------------------------------------------------------------------

FString FObjectProperty::GetCPPType() const { return TEXT("TObjectPtr<") + FString(PropertyClass->GetPrefixCPP()) + PropertyClass->GetName() + TEXT(">"); }

void FObjectProperty::AppendReferences(FReferenceSchema& Schema, int32 Offset) const
{
	// Adds one entry for the given offset and does not look at ArrayDim.
	Schema.Add({ .Offset = uint32(Offset), .Kind = FReferenceSchema::EKind::Object, .Property = this });
}

// Redirects references that were copied from a template to objects that belong to the new owner.
// References that the graph does not know, and that do not meet the conditions for a copy, stay as
// they are.
void FObjectProperty::InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const
{
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		void* const Element = static_cast<uint8*>(Data) + Index * ElementSize;
		UObject* const Source = GetObjectPropertyValue(Element);
		if (!Source || !InstanceGraph)
		{
			continue;
		}
		// The object was already copied, perhaps through another property. Using the same copy
		// keeps two references to one object equal.
		if (UObject* const Known = InstanceGraph->GetDestinationObject(Source))
		{
			SetObjectPropertyValue(Element, Known);
		}
		else if (HasAnyPropertyFlags(CPF_InstancedReference) && InstanceGraph->IsPartOfTemplate(Source) && !Source->IsIn(InOwner))
		{
			// Creates a copy inside of the owner, with the same outer and name that the original has in the template.
			UObject* Outer = InstanceGraph->GetDestinationObject(Source->GetOuter());
			// If the outer was copied as well, the copy goes inside of that copy, which keeps the
			// nesting. Otherwise the owner takes it.
			Outer = Outer ? Outer : InOwner;
			UObject* const Existing = StaticFindObjectFast(UObject::StaticClass(), Outer, Source->GetFName());
			// An object with this name may already be there, for instance a subobject that the
			// constructor made. It is used if its class is exactly the same.
			UObject* Copy = Existing && Existing->GetClass() == Source->GetClass() ? Existing : nullptr;
			if (!Copy)
			{
				// The name may be taken by an object of another class. Then a free one is searched
				// for, because two objects in one outer cannot share a name.
				const FName Name = Existing ? MakeInstancedName(Outer, Source->GetClass()) : Source->GetFName();
				const EObjectFlags Flags = Outer->GetMaskedFlags(RF_PropagateToSubObjects) | Source->GetMaskedFlags(RF_DefaultSubObject);
				// The source serves as the template for the values, and the graph is passed on so
				// that subobjects of the copy are handled with the same table of known objects.
				Copy = NewObject<UObject>(Outer, Source->GetClass(), Name, Flags, Source, false, InstanceGraph);
			}
			// Later references to the same source find this copy through GetDestinationObject.
			InstanceGraph->AddNewObject(Copy, Source);
			SetObjectPropertyValue(Element, Copy);
		}
	}
}

bool FObjectProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	// All kinds of strong references are stored in the same way. The class is checked as for any other value.
	if (Tag.Type == FObjectProperty::StaticClass()->GetFName() || Tag.Type == FClassProperty::StaticClass()->GetFName()
		|| Tag.Type == FInterfaceProperty::StaticClass()->GetFName())
	{
		// Uses the virtual SerializeItem and through it Accepts, so an object of the wrong class
		// becomes null.
		SerializeItem(Ar, Value, nullptr);
		return true;
	}
	return false;
}

FClassProperty::FClassProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FObjectProperty(InOwner, Table)
	, MetaClass(Table.Type)
{
	// The value is itself a class, so the object it refers to is a UClass. The type from the
	// table, which the base constructor put into PropertyClass, is the required parent class and
	// is kept in MetaClass.
	PropertyClass = TTypeReference<UClass>([]() -> UField* { return UClass::StaticClass(); });
}

FString FClassProperty::GetCPPType() const
{
	return MetaClass && MetaClass != UObject::StaticClass() ? TEXT("TSubclassOf<") + FString(MetaClass->GetPrefixCPP()) + MetaClass->GetName() + TEXT(">")
															: FString(TEXT("UClass*"));
}

bool FClassProperty::SameType(const FProperty* Other) const
{
	// PropertyClass is UClass for these properties, so the base comparison cannot tell them apart.
	// MetaClass has to be compared too.
	return Super::SameType(Other) && static_cast<const FClassProperty*>(Other)->MetaClass.Get() == MetaClass.Get();
}

// The base class calls this for archives, network data and text, so replacing it is enough to
// apply MetaClass in all three.
bool FClassProperty::Accepts(const UObject* Object) const { return !Object || IsClassOf(Object, MetaClass); }

FString FClassProperty::DescribeExpected() const { return TEXT("a class of ") + (MetaClass ? MetaClass->GetName() : FString(TEXT("Object"))); }

// ---------------------------------------------------------------------------------------------------------------------

FString FWeakObjectProperty::GetCPPType() const
{
	return TEXT("TWeakObjectPtr<") + FString(PropertyClass->GetPrefixCPP()) + PropertyClass->GetName() + TEXT(">");
}

// The memory holds no object yet, so the pointer is constructed in place and not assigned.
void FWeakObjectProperty::InitializeElement(void* Value) const { ::new (Value) FWeakObjectPtr(); }

// Hashes the weak pointer itself, not the object that Get returns as the base class does.
uint32 FWeakObjectProperty::GetValueTypeHash(const void* Value) const { return GetTypeHash(*static_cast<const FWeakObjectPtr*>(Value)); }

void FWeakObjectProperty::CopySingleValue(void* Dest, const void* Src) const { *static_cast<FWeakObjectPtr*>(Dest) = *static_cast<const FWeakObjectPtr*>(Src); }

// Get returns null once the object is gone, so the base class then treats the value like an empty
// reference.
UObject* FWeakObjectProperty::GetObjectPropertyValue(const void* Value) const { return static_cast<const FWeakObjectPtr*>(Value)->Get(); }

void FWeakObjectProperty::SetObjectPropertyValue(void* Value, UObject* Object) const { *static_cast<FWeakObjectPtr*>(Value) = Object; }

// ---------------------------------------------------------------------------------------------------------------------

static_assert(sizeof(TSoftObjectPtr<UObject>) == sizeof(FSoftObjectPtr));

FString FSoftObjectProperty::GetCPPType() const
{
	return TEXT("TSoftObjectPtr<") + FString(PropertyClass->GetPrefixCPP()) + PropertyClass->GetName() + TEXT(">");
}

int32 FSoftObjectProperty::GetMinAlignment() const { return alignof(FSoftObjectPtr); }

void FSoftObjectProperty::InitializeElement(void* Value) const { ::new (Value) FSoftObjectPtr(); }

// The path in a soft pointer has members of its own to release, so the destructor is run by hand.
// The memory belongs to the caller.
void FSoftObjectProperty::DestroyElement(void* Value) const { static_cast<FSoftObjectPtr*>(Value)->~FSoftObjectPtr(); }

// This is an assignment, so Dest must already hold a constructed soft pointer.
void FSoftObjectProperty::CopySingleValue(void* Dest, const void* Src) const { *static_cast<FSoftObjectPtr*>(Dest) = *static_cast<const FSoftObjectPtr*>(Src); }

bool FSoftObjectProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	const FSoftObjectPath& Path = static_cast<const FSoftObjectPtr*>(A)->ToSoftObjectPath();
	// Paths are compared and not objects, so two references to something that is not loaded can
	// still be told apart. A missing B stands for an empty path.
	return B ? Path == static_cast<const FSoftObjectPtr*>(B)->ToSoftObjectPath() : Path.IsNull();
}

// Uses the path like Identical does, so that equal values have equal hashes.
uint32 FSoftObjectProperty::GetValueTypeHash(const void* Value) const { return GetTypeHash(static_cast<const FSoftObjectPtr*>(Value)->ToSoftObjectPath()); }

// Finds the object only if it is in memory, and does not load it.
UObject* FSoftObjectProperty::GetObjectPropertyValue(const void* Value) const { return static_cast<const FSoftObjectPtr*>(Value)->Get(); }

void FSoftObjectProperty::SetObjectPropertyValue(void* Value, UObject* Object) const { *static_cast<FSoftObjectPtr*>(Value) = FSoftObjectPtr(Object); }

void FSoftObjectProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const { Ar << *static_cast<FSoftObjectPtr*>(Value); }

bool FSoftObjectProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	// The path is sent as text and the package map is not used. The receiver therefore needs no
	// loaded object, and the result is never unresolved.
	FString Path = static_cast<FSoftObjectPtr*>(Data)->ToSoftObjectPath().ToString();
	Ar << Path;
	if (Ar.IsLoading())
	{
		*static_cast<FSoftObjectPtr*>(Data) = FSoftObjectPtr(FSoftObjectPath(Path));
	}
	return true;
}

bool FSoftObjectProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	if (Tag.Type == FSoftObjectProperty::StaticClass()->GetFName() || Tag.Type == FSoftClassProperty::StaticClass()->GetFName())
	{
		// Both soft kinds are stored as an FSoftObjectPtr, so the normal code reads either of
		// them.
		SerializeItem(Ar, Value, nullptr);
		return true;
	}
	// The value was saved as a strong reference.
	if (Tag.Type == FObjectProperty::StaticClass()->GetFName() || Tag.Type == FClassProperty::StaticClass()->GetFName())
	{
		// A strong reference was stored as an object, so it has to be read as one before its path
		// can be taken. The class check is possible here because the object is at hand.
		UObject* Object = nullptr;
		Ar << Object;
		SetObjectPropertyValue(Value, Accepts(Object) ? Object : nullptr);
		return true;
	}
	return false;
}

const TCHAR* FSoftObjectProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FString Path;
	const TCHAR* const End = ReadObjectPath(Buffer, Path, Reader);
	if (End)
	{
		const FSoftObjectPath SoftPath(Path);
		*static_cast<FSoftObjectPtr*>(Value) = FSoftObjectPtr(SoftPath);
		// A missing package is only a warning. The path was stored before the check and the import
		// continues, so the reference is kept.
		if (!SoftPath.IsNull() && !DoesPackageExist(SoftPath))
		{
			Reader.Warn(FString::Printf(TEXT("expected %s that exists, found '%s'"), *DescribeExpected(), *Path));
		}
	}
	return End;
}

void FSoftObjectProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	const FSoftObjectPath& Path = static_cast<const FSoftObjectPtr*>(Value)->ToSoftObjectPath();
	if (Path.IsNull())
	{
		ValueStr += TEXT("None");
	}
	else
	{
		// In a delimited list the path is put in quotes, so that characters in it are not taken
		// for separators.
		ValueStr += PortFlags & PPF_Delimited ? FPropertyTextReader::Quote(Path.ToString()) : Path.ToString();
	}
}

FSoftClassProperty::FSoftClassProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FSoftObjectProperty(InOwner, Table)
	, MetaClass(Table.Type)
{
	// As in FClassProperty, the value refers to a UClass, and the type from the table moves to
	// MetaClass.
	PropertyClass = TTypeReference<UClass>([]() -> UField* { return UClass::StaticClass(); });
}

FString FSoftClassProperty::GetCPPType() const { return TEXT("TSoftClassPtr<") + FString(MetaClass->GetPrefixCPP()) + MetaClass->GetName() + TEXT(">"); }

bool FSoftClassProperty::SameType(const FProperty* Other) const
{
	// The base comparison sees UClass on both sides, so MetaClass decides.
	return Super::SameType(Other) && static_cast<const FSoftClassProperty*>(Other)->MetaClass.Get() == MetaClass.Get();
}

bool FSoftClassProperty::Accepts(const UObject* Object) const { return !Object || IsClassOf(Object, MetaClass); }

FString FSoftClassProperty::DescribeExpected() const { return TEXT("a class of ") + (MetaClass ? MetaClass->GetName() : FString(TEXT("Object"))); }

// ---------------------------------------------------------------------------------------------------------------------

FInterfaceProperty::FInterfaceProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, InterfaceClass(Table.Type)
{}

void FInterfaceProperty::SetObject(void* Value, UObject* Object) const
{
	FScriptInterface& Interface = *static_cast<FScriptInterface*>(Value);
	// Without an InterfaceClass each object fits. One that lacks the interface is treated like
	// null.
	const bool bFits = Object && (!InterfaceClass || Object->GetClass()->ImplementsInterface(InterfaceClass));
	Interface.SetObject(bFits ? Object : nullptr);
	// Both pointers are set on each call, so the interface pointer never remains from an earlier
	// object. It can be null beside a valid object, when the object implements the interface
	// without native code.
	Interface.SetInterface(bFits && InterfaceClass ? Object->GetNativeInterfaceAddress(InterfaceClass) : nullptr);
}

FString FInterfaceProperty::GetCPPType() const { return TEXT("TScriptInterface<I") + InterfaceClass->GetName() + TEXT(">"); }

bool FInterfaceProperty::SameType(const FProperty* Other) const
{
	return Super::SameType(Other) && static_cast<const FInterfaceProperty*>(Other)->InterfaceClass.Get() == InterfaceClass.Get();
}

void FInterfaceProperty::InitializeElement(void* Value) const { ::new (Value) FScriptInterface(); }

void FInterfaceProperty::CopySingleValue(void* Dest, const void* Src) const
{
	*static_cast<FScriptInterface*>(Dest) = *static_cast<const FScriptInterface*>(Src);
}

bool FInterfaceProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	// The interface pointer follows from the object, so comparing the objects is enough.
	return static_cast<const FScriptInterface*>(A)->GetObject() == (B ? static_cast<const FScriptInterface*>(B)->GetObject() : nullptr);
}

uint32 FInterfaceProperty::GetValueTypeHash(const void* Value) const
{
	return GetTypeHash(TObjectPtr<UObject>(static_cast<const FScriptInterface*>(Value)->GetObject()));
}

void FInterfaceProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	UObject* const Before = static_cast<FScriptInterface*>(Value)->GetObject();
	UObject* Object = Before;
	Ar << Object;
	// Writes only after a change or when loading, so that normal saving leaves the value alone.
	// SetObject then finds the interface pointer again, since the archive carries just the object.
	if (Object != Before || Ar.IsLoading())
	{
		SetObject(Value, Object);
	}
}

bool FInterfaceProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	UObject* Object = static_cast<FScriptInterface*>(Data)->GetObject();
	const bool bResolved = Map->SerializeObject(Ar, InterfaceClass, Object);
	if (Ar.IsLoading())
	{
		// The map gives only an object, so the interface is checked and its address is looked up
		// here.
		SetObject(Data, Object);
	}
	return bResolved;
}

const TCHAR* FInterfaceProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FString Path;
	// Object properties use the same function, so the accepted spellings are the same. A
	// parenthesis after the path has no meaning here and is left unread.
	const TCHAR* const End = FObjectPropertyBase::ReadObjectPath(Buffer, Path, Reader);
	if (!End)
	{
		return nullptr;
	}
	SetObject(Value, Path.IsEmpty() ? nullptr : FindNamedObject(Path, Reader));
	// SetObject stores null both when nothing was found and when the object lacks the interface,
	// so this one check reports both. An empty path is a valid None.
	if (!Path.IsEmpty() && !static_cast<FScriptInterface*>(Value)->GetObject())
	{
		return Reader.Fail(Buffer, TEXT("an object with the interface ") + InterfaceClass->GetName());
	}
	return End;
}

void FInterfaceProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	// Writes the object alone, which is enough for ImportElement to restore both pointers.
	ValueStr += FObjectPropertyBase::GetExportPath(static_cast<const FScriptInterface*>(Value)->GetObject(), Parent, PortFlags);
}

void FInterfaceProperty::AppendReferences(FReferenceSchema& Schema, int32 Offset) const
{
	Schema.Add({ .Offset = uint32(Offset), .Kind = FReferenceSchema::EKind::Object, .Property = this });
}
