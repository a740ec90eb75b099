/*
 * Turns static tables into live class, struct, enum and function objects, and destroys these when
 * their library goes. Registrations push themselves onto the Announced list; BuildAnnounced moves
 * them to Loaded and calls their getters, which end in one of the Build overloads. Building is
 * recursive and on demand, so a getter may also run before its registration is processed. Built
 * maps the address of a table to its object, the recursive Lock guards this state, and FBuildScope
 * completes the member flags when the outermost build ends. On removal, instances are destroyed
 * before their types.
 */
#include "TypeRegistry.h"

#include <cstdlib>

#include "GarbageCollector.h"
#include "Math/UnrealMathUtility.h"
#include "Modules/ModuleManager.h"
#include "ObjectFactory.h"
#include "UObject/Interface.h"
#include "UObject/Package.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

using ReflectedTypes::EEnumForm;
using ReflectedTypes::FClass;
using ReflectedTypes::FEnum;
using ReflectedTypes::FEnumerator;
using ReflectedTypes::FFunction;
using ReflectedTypes::FRegistration;
using ReflectedTypes::FStruct;
using ReflectedTypes::FTypeGetter;

// Constant initialisation matters here: registrations in other source files push to this list from
// their own static constructors, whose order across files is not defined.
constinit std::atomic<FRegistration*> FTypeRegistry::Announced = nullptr;

namespace
{
	// The root set keeps native types alive without references. AddTypeReferences relies on this
	// when it skips the base class and the fields of native types.
	constexpr EInternalObjectFlags NativeType = EInternalObjectFlags(int32(EInternalObjectFlags::Native) | int32(EInternalObjectFlags::RootSet));

	// Set when the process ends. Types need not be destroyed then, and many static objects of the libraries no longer exist.
	std::atomic<bool> bProcessExits = false;

	/** Registers an exit handler. It runs before the static objects of all loaded libraries are destroyed, because exit handlers run in reverse order. */
	void WatchExit()
	{
		// BuildAnnounced calls this again for each batch of registrations, so that libraries which
		// are loaded later also have a handler that is newer than their static objects.
		std::atexit([] { bProcessExits = true; });
	}

	template<typename T> void ConstructType(const FObjectInitializer& Initializer)
	{
		new (static_cast<void*>(Initializer.GetObj())) T; // without (), because value-initialisation would clear the class and the name
	}

	/** Keeps all assets of a package alive while one of them is. */
	void AddPackageReferences(UObject* Object, FReferenceCollector& Collector)
	{
		const UPackage* Package = static_cast<const UPackage*>(Object);
		// Native packages need no references from here, because their types are in the root set. A
		// package that is still loading does not hold its assets yet.
		if (Package->IsFullyLoaded() && !Package->IsNative())
		{
			ForEachObjectWithOuter(
				Package,
				[&Collector](UObject* Asset)
				{
					if (Asset->HasAnyFlags(RF_Standalone))
					{
						Collector.AddReferencedObject(Asset);
					}
				},
				false);
		}
	}

	/** Content classes are collected like other objects. While one is alive, so are its functions and templates. */
	void AddTypeReferences(UObject* Object, FReferenceCollector& Collector)
	{
		if (UClass* Class = Cast<UClass>(Object))
		{
			// The default object is reported for native classes too, because only the class itself
			// is in the root set.
			Collector.AddReferencedObject(Class->ClassDefaultObject);
		}
		if (UStruct* Type = Object->IsNative() ? nullptr : Cast<UStruct>(Object))
		{
			UStruct* Super = Type->GetSuperStruct();
			Collector.AddReferencedObject(Super);
			// Functions are fields in this list. The collector gets a local copy of each pointer,
			// so the links of the list are not handed out for it to change.
			for (UField* Field = Type->Children; Field; Field = Field->Next)
			{
				UField* Kept = Field;
				Collector.AddReferencedObject(Kept);
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The types that describe other types have no generated tables, so they are described here.

#define BUILT_IN_TYPE(TClass, ClassName, SuperGetter, ClassFlags) \
	UField* Z_##TClass(); \
	static const FClass TClass##Table = { .Name = ClassName, \
		.Package = "/Script/CoreUObject", \
		.Size = sizeof(TClass), \
		.Alignment = alignof(TClass), \
		.Flags = CLASS_Native | CLASS_Intrinsic | ClassFlags, \
		.Super = SuperGetter, \
		.Construct = ConstructType<TClass>, \
		.AddReferencedObjects = AddTypeReferences }; \
	UField* Z_##TClass() \
	{ \
		static UField* Type; \
		return Type ? Type : Type = ReflectedTypes::Build(TClass##Table); \
	} \
	UClass* TClass::StaticClass() { return static_cast<UClass*>(Z_##TClass()); }

UField* Z_UObject();
// Object is written out because it has no base class and sets a config name. LinkClass hands that
// name down: Field has none of its own, so it gets "Engine" as well.
static const FClass UObjectTable = { .Name = "Object",
	.Package = "/Script/CoreUObject",
	.Size = sizeof(UObject),
	.Alignment = alignof(UObject),
	.Flags = CLASS_Native | CLASS_Intrinsic | CLASS_Abstract,
	.ConfigName = "Engine",
	.Construct = ConstructType<UObject> };
UField* Z_UObject()
{
	// The pointer is only set when Build returns. A nested call during the build therefore enters
	// Build again, which finds the unfinished type in Built and returns it.
	static UField* Type;
	return Type ? Type : Type = ReflectedTypes::Build(UObjectTable);
}
UClass* UObject::StaticClass() { return static_cast<UClass*>(Z_UObject()); }

// The order of these lines does not matter, because a getter builds its base first: Z_UClass asks
// for Struct, which asks for Field, which asks for Object.
BUILT_IN_TYPE(UField, "Field", Z_UObject, CLASS_Abstract)
BUILT_IN_TYPE(UStruct, "Struct", Z_UField, CLASS_None)
BUILT_IN_TYPE(UScriptStruct, "ScriptStruct", Z_UStruct, CLASS_None)
BUILT_IN_TYPE(UEnum, "Enum", Z_UField, CLASS_None)
BUILT_IN_TYPE(UFunction, "Function", Z_UStruct, CLASS_None)
BUILT_IN_TYPE(UClass, "Class", Z_UStruct, CLASS_None)

#undef BUILT_IN_TYPE
#define BUILT_IN_CLASS(TClass, ClassName, ClassFlags, References) \
	UField* Z_##TClass(); \
	static const FClass TClass##Table = { .Name = ClassName, \
		.Package = "/Script/CoreUObject", \
		.Size = sizeof(TClass), \
		.Alignment = alignof(TClass), \
		.Flags = CLASS_Native | CLASS_Intrinsic | ClassFlags, \
		.Super = Z_UObject, \
		.Construct = ConstructType<TClass>, \
		.AddReferencedObjects = References }; \
	UField* Z_##TClass() \
	{ \
		static UField* Type; \
		return Type ? Type : Type = ReflectedTypes::Build(TClass##Table); \
	} \
	UClass* TClass::StaticClass() { return static_cast<UClass*>(Z_##TClass()); }

BUILT_IN_CLASS(UPackage, "Package", CLASS_None, AddPackageReferences)
BUILT_IN_CLASS(UInterface, "Interface", CLASS_Abstract | CLASS_Interface, nullptr)

static const FTypeGetter BuiltInTypes[] = { Z_UObject, Z_UField, Z_UStruct, Z_UScriptStruct, Z_UEnum, Z_UFunction, Z_UClass, Z_UPackage, Z_UInterface };
// This only announces the types. They are built by BuildAnnounced, or earlier if one of their
// getters is called.
static FRegistration BuiltInRegistration("/Script/CoreUObject", BuiltInTypes, UE_ARRAY_COUNT(BuiltInTypes));

// The interface is not derived from UObject, so this casts across the complete object. The result
// is null if the implementing class is not a UObject.
UObject* IInterface::_getUObject() const { return dynamic_cast<UObject*>(const_cast<IInterface*>(this)); }

// ---------------------------------------------------------------------------------------------------------------------
// Building

struct FTypeRegistry::FBuildScope
{
	// The lock is taken in the initialiser list, so the depth and the first start are already
	// protected by it. It is recursive, because building one type builds others on the same
	// thread.
	explicit FBuildScope(FTypeRegistry& InRegistry)
		: Registry(InRegistry)
		, Guard(InRegistry.Lock)
	{
		++Registry.BuildDepth;
		Registry.Start();
	}

	~FBuildScope()
	{
		// The types of the members are only built when the requested types are complete. They are added to the list in turn.
		if (Registry.BuildDepth == 1)
		{
			// Marking can build further structs, which append themselves to Unfinished. So the
			// loop uses an index and asks for the count each time, as an iterator would not
			// survive the growth. The depth is still 1 here, so scopes of these nested builds
			// reach 2 and leave the list alone.
			for (int32 Index = 0; Index < Registry.Unfinished.Num(); ++Index)
			{
				Registry.MarkInstancedMembers(Registry.Unfinished[Index]);
			}
			// This needs a second pass: whether a property contains instanced objects depends on
			// the flags of nested members, and these are complete only after the first loop has
			// reached its end.
			for (int32 Index = 0; Index < Registry.Unfinished.Num(); ++Index)
			{
				for (FProperty* Property = Registry.Unfinished[Index]->PropertyLink; Property; Property = Property->PropertyLinkNext)
				{
					if (Property->ContainsInstancedObjectProperty())
					{
						Property->SetPropertyFlags(CPF_ContainsInstancedReference);
					}
				}
			}
			Registry.Unfinished.Empty();
		}
		--Registry.BuildDepth;
	}

	FTypeRegistry& Registry;
	std::lock_guard<std::recursive_mutex> Guard;
};

FTypeRegistry& FTypeRegistry::Get()
{
	static FTypeRegistry& Registry = []() -> FTypeRegistry&
	{
		// The objects of a module are destroyed before its library is unloaded, because their destructors may use other parts of it.
		FModuleManager::Get().OnModulesChanged().AddLambda(
			[](FName Module, EModuleChangeReason Reason)
			{
				if (Reason == EModuleChangeReason::ModuleUnloaded)
				{
					// Only the instances go here. The types follow when the static registrations
					// of the library are destroyed and call Remove.
					UnloadScriptPackage(*(TEXT("/Script/") + Module.ToString()));
				}
			});
		return *new FTypeRegistry; // never destroyed, because static objects of any library may need it
	}();
	return Registry;
}

namespace
{
	// Each object needs a class, and each class needs a package. The first package and the first class are created without them.
	UPackage* CorePackage;
	UClass* ClassOfClasses;
	UClass* ClassOfPackages;
}

void FTypeRegistry::Start()
{
	// CorePackage is set before any getter is called, so the scopes that are opened by Z_UClass
	// and Z_UPackage return from here at once instead of starting again.
	if (!CorePackage)
	{
		const FName CoreName(TEXT("/Script/CoreUObject"));
		CorePackage = new (FObjectFactory::Allocate(nullptr, sizeof(UPackage), alignof(UPackage), nullptr, CoreName, RF_Public, NativeType)) UPackage;
		// The class of classes is its own class, so it is allocated with none and gets the pointer
		// below. The package also has to wait, because its class needs ClassOfClasses first.
		ClassOfClasses = new (FObjectFactory::Allocate(nullptr, sizeof(UClass), alignof(UClass), CorePackage, FName(TEXT("Class")), RF_Public, NativeType))
			UClass;
		ClassOfPackages = new (
			FObjectFactory::Allocate(ClassOfClasses, sizeof(UClass), alignof(UClass), CorePackage, FName(TEXT("Package")), RF_Public, NativeType)) UClass;
		static_cast<UObjectBase*>(ClassOfClasses)->ClassPrivate = ClassOfClasses;
		static_cast<UObjectBase*>(CorePackage)->ClassPrivate = ClassOfPackages;
		// The two class objects are still empty. Build recognises their tables and fills these
		// objects instead of making new ones.
		Z_UClass();
		Z_UPackage();
	}
}

UPackage* FTypeRegistry::FindOrMakePackage(FName Name)
{
	// Several tables name the same package, so only the first of them creates it. Packages have no
	// outer, hence the null.
	UObject* Package = StaticFindObjectFast(nullptr, nullptr, Name);
	if (!Package)
	{
		Package = new (FObjectFactory::Allocate(ClassOfPackages, sizeof(UPackage), alignof(UPackage), nullptr, Name, RF_Public, NativeType)) UPackage;
	}
	UPackage* Result = static_cast<UPackage*>(Package);
	Result->SetPackageFlags(PKG_CompiledIn);
	Result->MarkAsFullyLoaded();
	return Result;
}

template<typename T> T* FTypeRegistry::MakeType(const char* Name, UObject* Outer, EInternalObjectFlags InternalFlags)
{
	UClass* Class = ClassOfClasses;
	// For UClass itself, StaticClass would ask for the type that may just be under construction,
	// so the pointer from Start is used. Other kinds build their class here if this is their first
	// object.
	if constexpr (!std::is_same_v<T, UClass>)
	{
		Class = T::StaticClass();
	}
	return new (FObjectFactory::Allocate(Class, sizeof(T), alignof(T), Outer, FName(Name), RF_Public, InternalFlags)) T;
}

UField* FTypeRegistry::Build(const FClass& Table)
{
	FBuildScope Scope(*this);
	// The key is the address of the table, not the name, so a table yields one object however
	// often its getter is called.
	if (UField* const* Known = Built.Find(&Table))
	{
		return *Known;
	}
	UPackage* Package = FindOrMakePackage(FName(Table.Package));
	UClass* Super = Table.Super ? static_cast<UClass*>(Table.Super()) : nullptr;
	if (UField* const* Known = Built.Find(&Table))
	{
		return *Known; // building the base class has already built this one
	}

	UClass* Class = &Table == &UClassTable ? ClassOfClasses : &Table == &UPackageTable ? ClassOfPackages : MakeType<UClass>(Table.Name, Package, NativeType);
	// The class is entered before its properties, functions, outer class and interfaces are made.
	// If one of them refers back to this class, the nested Build returns the unfinished object
	// instead of recursing without end.
	Built.Add(&Table, Class);
	Class->SetSuperStruct(Super);
	Class->PropertiesSize = int32(Table.Size);
	Class->MinAlignment = int32(Table.Alignment);
	Class->ClassFlags = EClassFlags(Table.Flags | CLASS_Native);
	Class->ClassConstructor = Table.Construct;
	Class->ClassAddReferencedObjects = Table.AddReferencedObjects;
	Class->ClassConfigName = Table.ConfigName ? FName(Table.ConfigName) : FName();
	Class->MetaData = Table.Meta;
	Class->NumMetaData = Table.NumMeta;
	CreateProperties(Class, Table.Properties, Table.NumProperties);

	// Next points to the link that has to be filled, which keeps the order of the table without a
	// special case: the first function goes into Children, the second into the Next of the first.
	UField** Next = &Class->Children;
	for (uint16 Index = 0; Index < Table.NumFunctions; ++Index)
	{
		*Next = MakeFunction(Table.Functions[Index], Class, NativeType);
		Next = &(*Next)->Next;
	}
	// A null is not final: LinkClass replaces it by the value of the base class, so this has to be
	// set before that call.
	Class->ClassWithin = Table.Within ? static_cast<UClass*>(Table.Within()) : nullptr;
	for (uint16 Index = 0; Index < Table.NumInterfaces; ++Index)
	{
		Class->Interfaces.Add({ static_cast<UClass*>(Table.Interfaces[Index].Type()), Table.Interfaces[Index].Offset, false });
	}
	LinkClass(Class);
	Unfinished.Add(Class);
	return Class;
}

// Fills what the table leaves open from the base class. Values of the class itself win, and only
// the flags are combined. The values are copied, so a later change to the base class does not
// reach this one.
void FTypeRegistry::LinkClass(UClass* Class)
{
	if (UClass* Super = Class->GetSuperClass())
	{
		Class->ClassFlags = EClassFlags(Class->ClassFlags | (Super->ClassFlags & CLASS_Inherit));
		Class->ClassConstructor = Class->ClassConstructor ? Class->ClassConstructor : Super->ClassConstructor;
		Class->ClassAddReferencedObjects = Class->ClassAddReferencedObjects ? Class->ClassAddReferencedObjects : Super->ClassAddReferencedObjects;
		Class->ClassWithin = Class->ClassWithin ? Class->ClassWithin : Super->ClassWithin;
		Class->ClassConfigName = Class->ClassConfigName.IsNone() ? Super->ClassConfigName : Class->ClassConfigName;
		// The inherited list is copied first and the own properties are appended below, so those
		// of base classes come first.
		Class->ConfigProperties = Super->ConfigProperties;
		// DestroyInstances follows these links to find derived classes, including those of other
		// packages.
		Super->Subclasses.Add(Class);
	}
	for (FField* Field = Class->ChildProperties; Field; Field = Field->Next)
	{
		FProperty* Property = static_cast<FProperty*>(Field);
		if (Property->HasAnyPropertyFlags(CPF_Config | CPF_GlobalConfig))
		{
			Class->ConfigProperties.Add(Property);
		}
	}
	Class->InheritFunctions();
	Class->SetUpRuntimeReplicationData();
}

// Makes a function object for a class or a delegate signature. It does not enter the object into
// Built; the caller links it into its class or adds it.
UFunction* FTypeRegistry::MakeFunction(const FFunction& Table, UObject* Outer, EInternalObjectFlags InternalFlags)
{
	UFunction* Function = MakeType<UFunction>(Table.Name, Outer, InternalFlags);
	Function->SetSuperStruct(nullptr);
	Function->Table = &Table;
	Function->FunctionFlags = EFunctionFlags(Table.Flags);
	Function->PropertiesSize = int32(Table.ParmsSize);
	Function->ParmsSize = uint16(Table.ParmsSize);
	Function->NumParms = uint8(Table.NumParms);
	Function->NativeBody = Table.Invoke;
	Function->Validate = Table.Validate;
	Function->MetaData = Table.Meta;
	Function->NumMetaData = Table.NumMeta;
	CreateProperties(Function, Table.Parms, Table.NumParms);
	for (FField* Field = Function->ChildProperties; Field; Field = Field->Next)
	{
		const FProperty* Property = static_cast<const FProperty*>(Field);
		// The parameters share one block of memory, so the block needs the strictest alignment
		// among them: an int32 and a double raise it to at least 8.
		Function->MinAlignment = FMath::Max(Function->MinAlignment, Property->GetMinAlignment());
		if (Property->HasAnyPropertyFlags(CPF_ReturnParm))
		{
			Function->ReturnValueOffset = uint16(Property->GetOffset_ForUFunction());
		}
	}
	return Function;
}

// The table of a signature does not name a package, so the caller passes one. The function lies
// directly in the package, while the functions of a class have that class as their outer.
UField* FTypeRegistry::Build(const FFunction& Table, const char* Package)
{
	FBuildScope Scope(*this);
	if (UField* const* Known = Built.Find(&Table))
	{
		return *Known;
	}
	UFunction* Function = MakeFunction(Table, FindOrMakePackage(FName(Package)), NativeType);
	Built.Add(&Table, Function);
	return Function;
}

UField* FTypeRegistry::Build(const FStruct& Table)
{
	FBuildScope Scope(*this);
	if (UField* const* Known = Built.Find(&Table))
	{
		return *Known;
	}
	UScriptStruct* Super = Table.Super ? static_cast<UScriptStruct*>(Table.Super()) : nullptr;
	UScriptStruct* Struct = MakeType<UScriptStruct>(Table.Name, FindOrMakePackage(FName(Table.Package)), NativeType);
	// From here on, a nested request for this struct gets the same object.
	Built.Add(&Table, Struct);
	Struct->SetSuperStruct(Super);
	Struct->PropertiesSize = int32(Table.Size);
	Struct->MinAlignment = int32(Table.Alignment);
	Struct->CppStructOps = Table.Ops();
	Struct->MetaData = Table.Meta;
	Struct->NumMetaData = Table.NumMeta;

	uint32 Flags = Table.Flags | STRUCT_Native;
	if (Super)
	{
		// Only the flags in STRUCT_Inherit pass from the base struct. The capabilities below come
		// from the operations of this struct alone.
		Flags |= Super->StructFlags & STRUCT_Inherit;
	}
	const ICppStructOps::FCapabilities& Can = Struct->CppStructOps->GetCapabilities();
	const auto Add = [&Flags](bool bCan, EStructFlags Flag) { Flags |= bCan ? uint32(Flag) : 0; };
	Add(Can.HasZeroConstructor, STRUCT_ZeroConstructor);
	// This is the one capability that is inverted: the flag says that no destructor has to run.
	Add(!Can.HasDestructor, STRUCT_NoDestructor);
	Add(Can.HasCopy, STRUCT_CopyNative);
	Add(Can.HasIdentical, STRUCT_IdenticalNative);
	Add(Can.HasExportTextItem, STRUCT_ExportTextItemNative);
	Add(Can.HasImportTextItem, STRUCT_ImportTextItemNative);
	Add(Can.HasAddStructReferencedObjects, STRUCT_AddStructReferencedObjects);
	Add(Can.HasSerializer, STRUCT_SerializeNative);
	Add(Can.HasPostSerialize, STRUCT_PostSerializeNative);
	Add(Can.HasNetSerializer, STRUCT_NetSerializeNative);
	Add(Can.HasNetDeltaSerializer, STRUCT_NetDeltaSerializeNative);
	Add(Can.HasNetSharedSerialization, STRUCT_NetSharedSerialization);
	Add(Can.HasSerializeFromMismatchedTag, STRUCT_SerializeFromMismatchedTag);
	Add(Can.IsPlainOldData, STRUCT_IsPlainOldData);
	Struct->StructFlags = EStructFlags(Flags);

	CreateProperties(Struct, Table.Properties, Table.NumProperties);
	// The destructor of the outermost scope marks the instanced members of this struct later, when
	// the types that refer to each other exist.
	Unfinished.Add(Struct);
	return Struct;
}

// Builds an enum and gives it a final MAX entry if it has none. The names are stored twice, short
// and full, at the same index, so both lists must grow together.
UField* FTypeRegistry::Build(const FEnum& Table)
{
	FBuildScope Scope(*this);
	if (UField* const* Known = Built.Find(&Table))
	{
		return *Known;
	}
	UEnum* Enum = MakeType<UEnum>(Table.Name, FindOrMakePackage(FName(Table.Package)), NativeType);
	Built.Add(&Table, Enum);
	Enum->CppType = Table.CppType;
	Enum->CppForm = Table.Form == EEnumForm::Scoped ? UEnum::ECppForm::EnumClass
		: Table.Form == EEnumForm::Namespaced       ? UEnum::ECppForm::Namespaced
													: UEnum::ECppForm::Regular;
	Enum->bIsFlags = Table.IsFlags;
	Enum->Enumerators = Table.Enumerators;
	Enum->NumEnumerators = Table.NumEnumerators;
	Enum->MetaData = Table.Meta;
	Enum->NumMetaData = Table.NumMeta;

	// The largest value counts, not the number of entries: flags of 1, 2 and 4 lead to a MAX of 5.
	// Starting at -1 gives an enum without entries a MAX of 0.
	int64 Max = -1;
	for (uint16 Index = 0; Index < Table.NumEnumerators; ++Index)
	{
		const FEnumerator& Enumerator = Table.Enumerators[Index];
		const FString Short(Enumerator.Name);
		Enum->ShortNames.Add(Short);
		Enum->Names.Emplace(FName(*Enum->GenerateFullEnumName(*Short)), Enumerator.Value);
		Max = FMath::Max(Max, Enumerator.Value);
		// Only the last entry can be the enum's own MAX. An entry with such a name in the middle
		// does not prevent the additional one.
		Enum->bHasOwnMax |= Index == Table.NumEnumerators - 1 && (Short.EndsWith(TEXT("MAX"), ESearchCase::IgnoreCase));
	}
	if (!Enum->bHasOwnMax)
	{
		// The last entry of "MODE_Fast, MODE_Loud" is MODE_MAX, and that of "EMode::Fast" is EMode::EMode_MAX.
		const FString& First = Enum->ShortNames.Num() > 0 ? Enum->ShortNames[0] : Enum->CppType;
		// In "MODE_Fast" the underscore is at index 4, so the four characters before it, "MODE",
		// become the prefix. Without an underscore, or for the other forms, the name of the enum
		// is used.
		const int32 Underscore = First.Find(TEXT("_"));
		const bool bPrefixed = Enum->CppForm == UEnum::ECppForm::Regular && Underscore != INDEX_NONE;
		const FString Short = (bPrefixed ? First.Left(Underscore) : Enum->GetName()) + TEXT("_MAX");
		Enum->ShortNames.Add(Short);
		Enum->Names.Emplace(FName(*Enum->GenerateFullEnumName(*Short)), Max + 1);
	}
	return Enum;
}

// Flags the references to objects that belong to their owner, also inside containers. It visits
// only the members that this type adds, because a base type is put into Unfinished by its own
// build.
void FTypeRegistry::MarkInstancedMembers(UStruct* Type)
{
	// A lambda cannot name itself, so it receives itself as Self to descend into containers. An
	// array of maps is followed down to the key and the value.
	const auto Mark = [](const auto& Self, FProperty* Property) -> void
	{
		if (FObjectProperty* Reference = CastField<FObjectProperty>(Property))
		{
			// A class property is an object property too, but it refers to a class and not to an
			// instance, so it is left out.
			if (!Property->IsA<FClassProperty>() && Reference->PropertyClass && Reference->PropertyClass->HasAnyClassFlags(CLASS_DefaultToInstanced))
			{
				Property->SetPropertyFlags(EPropertyFlags(CPF_InstancedReference | CPF_ExportObject));
			}
		}
		else if (FStructProperty* Struct = CastField<FStructProperty>(Property))
		{
			Struct->Struct.Get(); // builds the struct, so that its members are completed before anybody asks what it contains
		}
		else if (FArrayProperty* Array = CastField<FArrayProperty>(Property))
		{
			Self(Self, Array->Inner);
		}
		else if (FSetProperty* Set = CastField<FSetProperty>(Property))
		{
			Self(Self, Set->ElementProp);
		}
		else if (FMapProperty* Map = CastField<FMapProperty>(Property))
		{
			Self(Self, Map->KeyProp);
			Self(Self, Map->ValueProp);
		}
		else if (FOptionalProperty* Optional = CastField<FOptionalProperty>(Property))
		{
			Self(Self, Optional->ValueProperty);
		}
	};
	for (FField* Field = Type->ChildProperties; Field; Field = Field->Next)
	{
		Mark(Mark, static_cast<FProperty*>(Field));
	}
}

namespace ReflectedTypes
{
	UField* Build(const FClass& Class) { return FTypeRegistry::Get().Build(Class); }
	UField* Build(const FStruct& Struct) { return FTypeRegistry::Get().Build(Struct); }
	UField* Build(const FEnum& Enum) { return FTypeRegistry::Get().Build(Enum); }
	UField* Build(const FFunction& DelegateSignature, const char* Package) { return FTypeRegistry::Get().Build(DelegateSignature, Package); }

	FRegistration::FRegistration(const char* InPackage, const FTypeGetter* InTypes, int32 InNumTypes)
		: Package(InPackage)
		, Types(InTypes)
		, NumTypes(InNumTypes)
		, Next(nullptr)
	{
		FTypeRegistry::Add(this);
	}

	FRegistration::~FRegistration() { FTypeRegistry::Remove(this); }
}

// ---------------------------------------------------------------------------------------------------------------------
// Loading and unloading libraries

void FTypeRegistry::Add(FRegistration* Registration)
{
	// Static objects call this before main runs, so it only adds to the list.
	Registration->Next = Announced.load();
	// A failed exchange writes the current head into Next, so the loop only has to try again until
	// no other registration has come in between.
	while (!Announced.compare_exchange_weak(Registration->Next, Registration))
	{
	}
}

void FTypeRegistry::BuildAnnounced()
{
	// Without new registrations this returns before it takes the lock.
	if (!Announced.load(std::memory_order_acquire))
	{
		return;
	}
	FTypeRegistry& Registry = Get();
	FBuildScope Scope(Registry);
	// Takes the whole list in one step. Registrations that arrive during the loop start a new
	// list, which the next call handles.
	FRegistration* Registration = Announced.exchange(nullptr);
	if (Registration)
	{
		WatchExit();
	}
	while (Registration)
	{
		// Next must be read first, because the same field then links the registration into Loaded.
		FRegistration* Next = Registration->Next;
		Registration->Next = Registry.Loaded;
		Registry.Loaded = Registration;
		for (int32 Index = 0; Index < Registration->NumTypes; ++Index)
		{
			// The result is not needed: the getter has stored the type, or it was already built as
			// the base or member of another one.
			Registration->Types[Index]();
		}
		Registration = Next;
	}
}

// Takes a registration out of whichever list holds it and destroys the types of its package. Get
// is called before the lock is taken, since the lock is part of the registry.
void FTypeRegistry::Remove(FRegistration* Registration)
{
	if (bProcessExits)
	{
		return;
	}
	FTypeRegistry& Registry = Get();
	std::lock_guard Guard(Registry.Lock);
	if (!Registry.Loaded)
	{
		// No type has been requested, as in a program that only prints its usage. So there are no types to destroy.
		for (FRegistration* Each = Announced.exchange(nullptr); Each;)
		{
			// Add overwrites the Next of the entry, so it is saved first. The entries come back in
			// reverse order, which is harmless because types build what they need on demand.
			FRegistration* Next = Each->Next;
			if (Each != Registration)
			{
				Add(Each);
			}
			Each = Next;
		}
		return;
	}
	BuildAnnounced(); // all registrations are in one list afterwards
	// Place is the address of the link that leads to the current entry, so the head and later
	// entries are unlinked in the same way.
	FRegistration** Place = &Registry.Loaded;
	while (*Place && *Place != Registration)
	{
		Place = &(*Place)->Next;
	}
	if (*Place)
	{
		*Place = Registration->Next;
	}
	// When the first source file of a library unregisters, all types of the library are destroyed, because they refer to each other.
	const FName Package(Registration->Package);
	// The instances go first, while their classes still exist.
	Registry.DestroyInstances(Package);
	Registry.RemoveTypes(Package);
}

// Destroys the objects of all classes in a package and of everything derived from them, because a
// derived object contains the part of its base class. The types remain. Remove already holds the
// lock when it calls this, which the recursive lock allows.
void FTypeRegistry::DestroyInstances(FName Package)
{
	std::lock_guard Guard(Lock);
	TSet<UClass*> Classes;
	const auto AddWithSubclasses = [&Classes](const auto& Self, UClass* Class) -> void
	{
		// A derived class can be reached through its base and through Built as well; the set keeps
		// it once.
		Classes.Add(Class);
		for (UClass* Subclass : Class->Subclasses)
		{
			Self(Self, Subclass);
		}
	};
	for (const TPair<const void*, UField*>& Type : Built)
	{
		if (Type.Value->GetOutermost()->GetFName() == Package && Type.Value->IsA(UClass::StaticClass()))
		{
			AddWithSubclasses(AddWithSubclasses, static_cast<UClass*>(Type.Value));
		}
	}
	if (Classes.Num() > 0)
	{
		FGarbageCollector::Get().DestroyObjectsOfClasses(Classes);
	}
}

// Removes the types of a package from Built and destroys them together. The entries have to go,
// because their keys are addresses of tables inside the library, which another library may occupy
// later.
void FTypeRegistry::RemoveTypes(FName Package)
{
	TArray<UObject*> Types;
	for (auto It = Built.CreateIterator(); It; ++It)
	{
		UField* Type = It->Value;
		if (Type->GetOutermost()->GetFName() == Package)
		{
			// Functions of classes are not in Built, so they are collected as objects inside their
			// class.
			GetObjectsWithOuter(Type, Types);
			Types.Add(Type);
			It.RemoveCurrent();
		}
	}
	FGarbageCollector::Get().DestroyTypes(Types);
}

void ProcessNewlyLoadedUObjects() { FTypeRegistry::BuildAnnounced(); }

// This becomes true as soon as Start has allocated the core package, before the built-in classes
// are filled.
bool UObjectInitialized() { return CorePackage != nullptr; }

void UnloadScriptPackage(const TCHAR* PackageName) { FTypeRegistry::Get().DestroyInstances(FName(PackageName)); }
