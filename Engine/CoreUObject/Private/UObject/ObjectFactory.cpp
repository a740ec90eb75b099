/*
 * Creates objects: it picks a name, allocates zeroed memory, runs the class constructor and then
 * copies in the values that the constructor cannot know. An FObjectInitializer on the stack spans
 * the constructor, collects the choices for subobjects and does the copying in its destructor. For
 * objects made from their class's default object, the class keeps a list of the properties to
 * copy, which is found under the same lock that guards the creation of default objects.
 * Duplication creates its objects first and then copies values through a graph that maps the
 * source's objects to their copies.
 */
#include "ObjectFactory.h"

#include <algorithm>
#include <mutex>

#include "Containers/ArrayView.h"
#include "Logging/LogMacros.h"
#include "Misc/AssertionMacros.h"
#include "Misc/DateTime.h"
#include "UObject/ChangedDefaults.h"
#include "UObject/Package.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

DEFINE_LOG_CATEGORY_STATIC(LogUObjectGlobals, Log, All);

// ---------------------------------------------------------------------------------------------------------------------
// Names

namespace
{
	// Generated names never continue from a number above this one, because the numbers would soon run out.
	constexpr uint32 MaxCountedNumber = 0x7fff0000;

	std::mutex NameCounterLock;
	std::atomic<bool> bCountersWrapped = false;

	/**
	 * Returns the first number of generated names. A save may contain objects that were named by an earlier process. So the numbers start at a value
	 * that depends on the time, and which is higher than all earlier ones as long as a process has named less than 16 objects of one class per second.
	 */
	uint32 GetFirstNumber()
	{
		// Each second moves the start on by 16. The mask keeps it below 2^30, which leaves about a
		// billion numbers below MaxCountedNumber. The value is static, so all counters of a
		// process start from the same number.
		static const uint32 First = uint32(int64((FDateTime::UtcNow() - FDateTime(2020, 1, 1)).GetTotalSeconds() * 16) & 0x3fffffff);
		return First;
	}

	// The map holds pointers and not the counters themselves. So a returned reference stays valid
	// when the map grows, and the lock is needed for the lookup only, not for counting.
	std::atomic<uint32>& GetNameCounter(FNameEntryId Name)
	{
		// Never freed, because classes point to the counters, and static objects of libraries may be destroyed later.
		static TMap<uint32, std::atomic<uint32>*>& Counters = *new TMap<uint32, std::atomic<uint32>*>;
		std::lock_guard Guard(NameCounterLock);
		std::atomic<uint32>*& Counter = Counters.FindOrAdd(Name.ToUnstableInt());
		if (!Counter)
		{
			Counter = new std::atomic<uint32>(GetFirstNumber());
		}
		return *Counter;
	}
}

// Raises the counter to a number that was chosen by the caller, so that MakeName continues above
// it. If the counter is at 100 and the name has number 250, the next generated number is 251. Zero
// means that the name has no number, and numbers from MaxCountedNumber on are ignored, as they
// would make the counter start again.
void FObjectFactory::NoteName(FName Name)
{
	const uint32 Number = uint32(Name.GetNumber());
	if (Number != 0 && Number < MaxCountedNumber)
	{
		std::atomic<uint32>& Counter = GetNameCounter(Name.GetComparisonIndex());
		uint32 Last = Counter.load(std::memory_order_relaxed);
		// A failed exchange loads the current count into Last, so the loop also ends when another
		// thread has raised the counter far enough.
		while (Last < Number && !Counter.compare_exchange_weak(Last, Number))
		{
		}
	}
}

// Takes the next number of the counter that belongs to the base name. Names are distinct because a
// counter does not give out a number twice until it wraps, so no lookup of existing objects is
// needed before that.
FName FObjectFactory::MakeName(UObject* Outer, const UClass* Class, FName Base)
{
	std::atomic<uint32>* Counter;
	if (Base.IsNone())
	{
		Base = Class->GetFName();
		// The class caches its counter, which avoids the lock of the map. Two threads may both
		// find the cache empty, but they get the same counter from the map and store the same
		// pointer.
		Counter = Class->NameCounter.load(std::memory_order_acquire);
		if (!Counter)
		{
			Counter = &GetNameCounter(Base.GetComparisonIndex());
			const_cast<UClass*>(Class)->NameCounter.store(Counter, std::memory_order_release);
		}
	}
	else
	{
		Counter = &GetNameCounter(Base.GetComparisonIndex());
	}

	for (;;)
	{
		const uint32 Number = Counter->fetch_add(1, std::memory_order_relaxed) + 1;
		if (Number >= MaxCountedNumber)
		{
			// Numbers start again from 1, and these may be in use. The flag is shared by the
			// counters of all names and stays set, so from now on each generated name is looked up
			// in its outer.
			Counter->store(0, std::memory_order_relaxed);
			bCountersWrapped = true;
			continue;
		}
		const FName Name(Base, int32(Number));
		if (!bCountersWrapped || !StaticFindObjectFast(nullptr, Outer, Name))
		{
			return Name;
		}
	}
}

FName MakeUniqueObjectName(UObject* Outer, const UClass* Class, FName BaseName) { return FObjectFactory::MakeName(Outer, Class, BaseName); }

// The older object gives way: it stays alive under a generated name, so pointers to it remain
// valid. An object that is no longer valid is renamed without a warning.
void FObjectFactory::MakeRoom(UClass* Class, UObject* Outer, FName Name)
{
	if (UObject* Old = StaticFindObjectFast(nullptr, Outer, Name))
	{
		UE_CLOG(IsValid(Old), LogUObjectGlobals, Warning, TEXT("A new %s has the name of %s, which is renamed"), *Class->GetName(), *Old->GetFullName());
		Old->Rename(*MakeName(Outer, Old->GetClass(), FName()).ToString(), nullptr);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Creating objects

UObject* FObjectFactory::Allocate(
	UClass* Class, SIZE_T Size, uint32 Alignment, UObject* Outer, FName Name, EObjectFlags Flags, EInternalObjectFlags InternalFlags)
{
	// Zeroed memory means that a property which the constructor does not set starts as zero or
	// null.
	UObjectBase* Object = static_cast<UObjectBase*>(FMemory::MallocZeroed(Size, Alignment));
	Object->ObjectFlags = Flags;
	Object->ClassPrivate = Class;
	Object->NamePrivate = Name;
	Object->OuterPrivate = Outer;
	// The header is filled in before the object is added, because it can be found through the
	// array from then on. The internal flags have to wait, as they are kept in the item that Add
	// creates.
	GUObjectArray.Add(Object);
	if (InternalFlags != EInternalObjectFlags::None)
	{
		GUObjectArray.ObjectToObjectItem(Object)->SetFlags(InternalFlags);
	}
	return static_cast<UObject*>(Object);
}

UObject* FObjectFactory::Construct(UClass* Class, UObject* Outer, FName Name, EObjectFlags Flags, EInternalObjectFlags InternalFlags, UObject* Archetype,
	bool bCopyTransients, FObjectInstancingGraph* Graph)
{
	UObject* Object = Allocate(Class, Class->PropertiesSize, Class->MinAlignment, Outer, Name, EObjectFlags(Flags | RF_NeedInitialization), InternalFlags);
	if (Graph && Archetype)
	{
		// Done before the constructor runs, so that a reference to the archetype can already be
		// mapped to the new object.
		Graph->AddNewObject(Object, Archetype);
	}
	// The destructor of this local calls Finish after the constructor has returned. So the caller
	// gets an object whose values are copied and whose PostInitProperties has run.
	FObjectInitializer Initializer(Object, Archetype, bCopyTransients, Graph);
	Class->ClassConstructor(Initializer);
	return Object;
}

UObject* StaticConstructObject_Internal(const FStaticConstructObjectParameters& Params)
{
	UClass* Class = const_cast<UClass*>(Params.Class);
	checkf(Class, TEXT("An object needs a class"));
	// Objects without an outer go into the transient package. Only a package itself may have none.
	UObject* Outer = Params.Outer ? Params.Outer : Class == UPackage::StaticClass() ? nullptr : GetTransientPackage();
	if (!ensureMsgf(
			!Class->HasAnyClassFlags(CLASS_Abstract) && Class->ClassConstructor, TEXT("%s is abstract, so it cannot have objects"), *Class->GetPathName()))
	{
		return nullptr;
	}
	// A wrong outer is reported, but the object is still created. The message can use ClassWithin
	// and Outer, because the condition fails only if both are set.
	ensureMsgf(!Class->ClassWithin || !Outer || Outer->IsA(Class->ClassWithin) || Outer->IsTemplate(),
		TEXT("A %s must be created inside a %s, and not inside %s"), *Class->GetName(), *Class->ClassWithin->GetName(), *Outer->GetFullName());

	FName Name = Params.Name;
	if (Name.IsNone())
	{
		Name = FObjectFactory::MakeName(Outer, Class, FName());
	}
	else
	{
		FObjectFactory::MakeRoom(Class, Outer, Name);
		FObjectFactory::NoteName(Name);
	}
	UObject* Archetype = Params.Template ? Params.Template : Class->GetDefaultObject();
	return FObjectFactory::Construct(
		Class, Outer, Name, Params.SetFlags, Params.InternalSetFlags, Archetype, Params.bCopyTransientsFromClassDefaults, Params.InstanceGraph);
}

// ---------------------------------------------------------------------------------------------------------------------
// Values

UObject* FObjectInstancingGraph::GetDestinationObject(UObject* Source)
{
	if (!Source || Source == SourceRoot)
	{
		return Source ? DestinationRoot : nullptr;
	}
	if (UObject* const* Known = Instances.Find(Source))
	{
		return *Known;
	}
	UObject* Outer = GetDestinationObject(Source->GetOuter());
	return Outer ? StaticFindObjectFast(nullptr, Outer, Source->GetFName()) : nullptr;
}

bool FObjectInstancingGraph::IsPartOfTemplate(const UObject* Source) const
{
	for (; Source; Source = Source->GetOuter())
	{
		if (Source == SourceRoot || Instances.Contains(const_cast<UObject*>(Source)))
		{
			return true;
		}
	}
	return false;
}

namespace
{
	// Any thread may request a default object. The lock makes sure that it is created only once.
	std::recursive_mutex DefaultObjectLock;

	// A plain copy leaves references that still point to the parts of Source. The second step
	// hands them to the graph, which can map them to the parts of Dest.
	void CopyValue(const FProperty* Property, UObject* Dest, UObject* Source, FObjectInstancingGraph& Graph)
	{
		Property->CopyCompleteValue_InContainer(Dest, Source);
		if (Property->ContainsObjectReference())
		{
			Property->InstanceSubobjects(Property->ContainerPtrToValuePtr<void>(Dest), Property->ContainerPtrToValuePtr<void>(Source), Dest, &Graph);
		}
	}

	bool IsIdentical(const FProperty* Property, const UObject* A, const UObject* B)
	{
		for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
		{
			if (!Property->Identical_InContainer(A, B, Index))
			{
				return false;
			}
		}
		return true;
	}
}

// Dest and Source may have different classes, so only the properties of their common base are
// copied. Default subobjects are matched by name and handled by recursion, which is why the search
// below takes direct children only.
void FObjectFactory::CopyValues(UObject* Dest, UObject* Source, UObject* TransientSource, FObjectInstancingGraph& Graph)
{
	const UClass* Common = UClass::FindCommonBase(Dest->GetClass(), Source->GetClass());
	for (FProperty* Property = Common->PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		const bool bTransient = TransientSource && Property->HasAnyPropertyFlags(CPF_Transient | CPF_DuplicateTransient | CPF_NonPIEDuplicateTransient);
		CopyValue(Property, Dest, bTransient ? TransientSource : Source, Graph);
	}
	ForEachObjectWithOuter(
		Dest,
		[&](UObject* Part)
		{
			UObject* SourcePart = Part->IsDefaultSubobject() ? StaticFindObjectFast(nullptr, Source, Part->GetFName()) : nullptr;
			if (SourcePart && !SourcePart->GetClass()->IsChildOf(UStruct::StaticClass()))
			{
				CopyValues(Part, SourcePart, nullptr, Graph);
			}
		},
		false);
}

void FollowChangedDefaults(UClass& Class) { FObjectFactory::ForgetCopiedProperties(Class); }

void UClass::FindCopiedProperties()
{
	// Finish reads the flag without the lock, so several threads may arrive here together. The
	// flag is tested again under the lock, and set only when both lists are complete. The lock is
	// recursive because finding the values may create a default object.
	std::lock_guard Guard(DefaultObjectLock);
	if (bCopiedPropertiesKnown)
	{
		return;
	}
	ChangedParts.Empty();
	// For a native class this is the whole list: its constructor gives the other values, while
	// config values are loaded into the default object alone.
	CopiedProperties = ConfigProperties;
	if (!IsNative())
	{
		FindContentValues();
	}
	bCopiedPropertiesKnown.store(true, std::memory_order_release);
}

// Lists what a content class changes. If the native base sets Health to 100, and the content class
// sets it to 150 and adds Speed, both Health and Speed are listed. The class must not be native,
// so that a native base exists above it.
void UClass::FindContentValues()
{
	// The constructor sets the values of the native base class. Only the values that differ from these have to be copied.
	const UClass* NativeBase = GetSuperClass();
	while (!NativeBase->IsNative())
	{
		NativeBase = NativeBase->GetSuperClass();
	}
	const UObject* Defaults = GetDefaultObject();
	const UObject* NativeDefaults = NativeBase->GetDefaultObject();
	for (FProperty* Property = PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		// The native default object has no memory for a property that a content class declares. So
		// this test must come before the comparison.
		const bool bOwn = !NativeBase->IsChildOf(Property->GetOwnerStruct());
		if ((bOwn || !IsIdentical(Property, Defaults, NativeDefaults)) && !ConfigProperties.Contains(Property))
		{
			CopiedProperties.Add(Property);
		}
	}

	ForEachObjectWithOuter(Defaults,
		[&](UObject* Part)
		{
			if (!Part->IsDefaultSubobject())
			{
				return;
			}
			// The native default object has the same subobject, which may be nested in others.
			TArray<FName, TInlineAllocator<4>> Path;
			for (const UObject* Inner = Part; Inner != Defaults; Inner = Inner->GetOuter())
			{
				// Names are added from the inside out, and Pop takes them from the end. For
				// Mesh.Socket the path is {Socket, Mesh}, so the search goes down through Mesh
				// first.
				Path.Add(Inner->GetFName());
			}
			UObject* NativePart = const_cast<UObject*>(NativeDefaults);
			while (NativePart && Path.Num() > 0)
			{
				NativePart = StaticFindObjectFast(nullptr, NativePart, Path.Pop());
			}
			FChangedPart Changed{ Part, {} };
			for (FProperty* Property = Part->GetClass()->PropertyLink; Property; Property = Property->PropertyLinkNext)
			{
				// Without a native counterpart of the same class there is nothing to compare with,
				// so all properties of the part count as changed.
				if (!NativePart || NativePart->GetClass() != Part->GetClass() || !IsIdentical(Property, Part, NativePart))
				{
					Changed.Properties.Add(Property);
				}
			}
			if (Changed.Properties.Num() > 0)
			{
				ChangedParts.Add(MoveTemp(Changed));
			}
		});
}

// ---------------------------------------------------------------------------------------------------------------------
// FObjectInitializer

namespace
{
	// The innermost initializer of this thread. Each one remembers the one before it, so they form
	// a stack and must be destroyed in reverse order, which local variables ensure.
	thread_local FObjectInitializer* CurrentInitializer = nullptr;
}

FObjectInitializer::FObjectInitializer(UObject* InObject, UObject* InArchetype, bool bInCopyTransients, FObjectInstancingGraph* InInstanceGraph)
	: Object(InObject)
	, Archetype(InArchetype)
	, bCopyTransients(bInCopyTransients)
	, InstanceGraph(InInstanceGraph)
	, Previous(CurrentInitializer)
{
	CurrentInitializer = this;
}

FObjectInitializer::~FObjectInitializer()
{
	// Taken off the stack before Finish, so code that runs there, such as PostInitProperties, can
	// no longer create default subobjects through this initializer.
	CurrentInitializer = Previous;
	Finish();
}

FObjectInitializer& FObjectInitializer::Get()
{
	checkf(CurrentInitializer, TEXT("Objects must be created by NewObject and not by new"));
	return *CurrentInitializer;
}

bool FObjectInitializer::IsConstructing() { return CurrentInitializer != nullptr; }

UClass* FObjectInitializer::GetClass() const { return Object->GetClass(); }

void FObjectInitializer::Finish()
{
	UClass* Class = Object->GetClass();
	FObjectInstancingGraph OwnGraph(Object, Archetype);
	// The caller's graph matters only for an archetype other than the default object. For the
	// default object, a private graph with just this pair is enough. A graph that has no root yet
	// takes this object as its root.
	FObjectInstancingGraph& Graph = InstanceGraph && Archetype != Class->ClassDefaultObject ? *InstanceGraph : OwnGraph;
	if (!Graph.SourceRoot)
	{
		Graph.SourceRoot = Archetype;
		Graph.DestinationRoot = Object;
	}

	if (Object->HasAnyFlags(RF_ClassDefaultObject))
	{
		// The constructor only knows the values of native classes. An object of a content class then gets those of its archetype.
		if (!Class->IsNative() && Archetype)
		{
			FObjectFactory::CopyValues(Object, Archetype, nullptr, Graph);
		}
		// Config comes after the values of the archetype, so that it overrides them.
		if (Class->HasAnyClassFlags(CLASS_Config))
		{
			Object->LoadConfig();
		}
	}
	else if (Archetype == Class->ClassDefaultObject)
	{
		if (!Class->bCopiedPropertiesKnown.load(std::memory_order_acquire))
		{
			Class->FindCopiedProperties();
		}
		for (const FProperty* Property : Class->CopiedProperties)
		{
			CopyValue(Property, Object, Archetype, Graph);
		}
		for (const UClass::FChangedPart& Part : Class->ChangedParts)
		{
			// The part is missing if a constructor chose not to create this subobject, and its
			// values are then left out.
			if (UObject* Own = Graph.GetDestinationObject(Part.Template))
			{
				for (const FProperty* Property : Part.Properties)
				{
					CopyValue(Property, Own, Part.Template, Graph);
				}
			}
		}
	}
	else if (Archetype)
	{
		// With bCopyTransients, transient properties get the values of the class defaults and not
		// the current state of the archetype.
		FObjectFactory::CopyValues(Object, Archetype, bCopyTransients ? Class->GetDefaultObject() : nullptr, Graph);
	}

	// Cleared first, so that PostInitProperties sees an initialized object.
	Object->ClearFlags(RF_NeedInitialization);
	Object->PostInitProperties();
}

// The first choice for a path stays. A derived constructor makes its choice before it calls the
// base constructor, so later calls come from base classes. A null class means that the subobject
// should not be created. The path needs at least one name, because CreateDefaultSubobject reads
// the first.
void FObjectInitializer::AddOverride(TArrayView<const FName> Path, const UClass* Class) const
{
	for (const FOverride& Known : Overrides)
	{
		if (Known.Path.Num() == Path.Num() && std::equal(Path.begin(), Path.end(), Known.Path.GetData()))
		{
			return; // a more derived class has already chosen
		}
	}
	FOverride& New = Overrides.AddDefaulted_GetRef();
	New.Path.Append(Path.GetData(), Path.Num());
	New.Class = Class;
}

const FObjectInitializer& FObjectInitializer::SetDefaultSubobjectClass(FName SubobjectName, const UClass* Class) const
{
	AddOverride(MakeArrayView(&SubobjectName, 1), Class);
	return *this;
}

const FObjectInitializer& FObjectInitializer::SetNestedDefaultSubobjectClass(FStringView SubobjectName, const UClass* Class) const
{
	TArray<FString> Parts;
	// "Mesh.Socket" becomes {Mesh, Socket}, which means the subobject Socket inside the subobject
	// Mesh.
	FString(SubobjectName).ParseIntoArray(Parts, TEXT("."));
	TArray<FName> Path;
	for (const FString& Part : Parts)
	{
		Path.Add(FName(*Part));
	}
	AddOverride(Path, Class);
	return *this;
}

const FObjectInitializer& FObjectInitializer::SetNestedDefaultSubobjectClass(TArrayView<const FName> SubobjectNames, const UClass* Class) const
{
	AddOverride(SubobjectNames, Class);
	return *this;
}

// Creates the part at once, inside the constructor of its owner. The part is finished before this
// method returns, so the owner's Finish may later replace its values with those of the owner's
// archetype. Callers must expect null for an optional part that was turned off, and for an
// abstract class.
UObject* FObjectInitializer::CreateDefaultSubobject(
	UObject* Outer, FName SubobjectFName, const UClass* ReturnType, const UClass* ClassToCreateByDefault, bool bIsRequired, bool bIsTransient) const
{
	checkf(CurrentInitializer == this, TEXT("Subobjects must be created in the constructor of their object, and %s is not under construction"),
		*GetPathNameSafe(Object));
	checkf(!SubobjectFName.IsNone(), TEXT("A subobject of %s has no name"), *Object->GetFullName());

	const UClass* Class = ClassToCreateByDefault;
	TArray<FOverride> Inner; // the choices for subobjects of this subobject
	for (const FOverride& Override : Overrides)
	{
		if (Override.Path[0] != SubobjectFName)
		{
			continue;
		}
		// A longer path is passed on without its first name: {Mesh, Socket} becomes {Socket} for
		// the initializer of Mesh.
		if (Override.Path.Num() > 1)
		{
			FOverride& Rest = Inner.AddDefaulted_GetRef();
			Rest.Path.Append(Override.Path.GetData() + 1, Override.Path.Num() - 1);
			Rest.Class = Override.Class;
		}
		else if (!Override.Class)
		{
			if (!bIsRequired)
			{
				return nullptr;
			}
			UE_LOG(LogUObjectGlobals, Error, TEXT("%s must create its subobject %s, because it is not optional"), *Object->GetClass()->GetName(),
				*SubobjectFName.ToString());
		}
		else if (Override.Class->IsChildOf(ReturnType))
		{
			Class = Override.Class;
		}
		else
		{
			UE_LOG(LogUObjectGlobals, Error, TEXT("%s cannot be the class of the subobject %s of %s, because it is not a %s"), *Override.Class->GetName(),
				*SubobjectFName.ToString(), *Object->GetClass()->GetName(), *ReturnType->GetName());
		}
	}
	if (Class->HasAnyClassFlags(CLASS_Abstract))
	{
		// A subclass should choose a class that is not abstract. The default object of the base class does not need the subobject.
		UE_CLOG(bIsRequired && !Object->IsTemplate(), LogUObjectGlobals, Error, TEXT("The subobject %s of %s has the abstract class %s"),
			*SubobjectFName.ToString(), *Object->GetClass()->GetName(), *Class->GetName());
		return nullptr;
	}
	checkf(!StaticFindObjectFast(nullptr, Outer, SubobjectFName), TEXT("%s already has a subobject %s"), *Outer->GetFullName(), *SubobjectFName.ToString());

	EObjectFlags Flags = EObjectFlags(Outer->GetMaskedFlags(RF_PropagateToSubObjects) | RF_DefaultSubObject);
	if (bIsTransient)
	{
		Flags = EObjectFlags(Flags | RF_Transient);
	}

	UClass* PartClass = const_cast<UClass*>(Class);
	UObject* PartArchetype = PartClass->GetDefaultObject();
	UObject* Part = FObjectFactory::Allocate(PartClass, PartClass->PropertiesSize, PartClass->MinAlignment, Outer, SubobjectFName,
		EObjectFlags(Flags | RF_NeedInitialization), EInternalObjectFlags::None);
	FObjectInitializer PartInitializer(Part, PartArchetype, false, nullptr);
	// The choices must be in place before the constructor runs, because it creates the nested
	// subobjects.
	PartInitializer.Overrides = MoveTemp(Inner);
	PartClass->ClassConstructor(PartInitializer);
	return Part;
}

// ---------------------------------------------------------------------------------------------------------------------
// Default objects and copies

UObject* UClass::CreateDefaultObject()
{
	std::lock_guard Guard(DefaultObjectLock);
	// The parent comes first, since its values are the archetype. Creating it may also create this
	// default object, so ClassDefaultObject is tested only afterwards. The same test returns the
	// unfinished object when a constructor asks for it again on this thread.
	UObject* ParentDefaults = GetSuperClass() ? GetSuperClass()->GetDefaultObject() : nullptr;
	if (ClassDefaultObject || !ClassConstructor)
	{
		return ClassDefaultObject;
	}

	// The default object is registered before it is complete, because its constructor may ask for it.
	UObject* Object = FObjectFactory::Allocate(this, PropertiesSize, MinAlignment, GetOuter(), GetDefaultObjectName(),
		EObjectFlags(RF_Public | RF_ClassDefaultObject | RF_ArchetypeObject | RF_NeedInitialization), EInternalObjectFlags::None);
	ClassDefaultObject = Object;
	{
		// The inner scope makes Finish run here, so ApplyContentDefaults works on top of the
		// inherited and config values.
		FObjectInitializer Initializer(Object, ParentDefaults, false, nullptr);
		ClassConstructor(Initializer);
	}
	if (!IsNative())
	{
		if (ApplyContentDefaults)
		{
			ApplyContentDefaults(Object);
		}
		Object->SetFlags(EObjectFlags(RF_WasLoaded | RF_NeedPostLoad));
		// All parts are marked before the first PostLoad runs, and the parts are loaded before the
		// object that contains them.
		ForEachObjectWithOuter(Object, [](UObject* Part) { Part->SetFlags(EObjectFlags(RF_WasLoaded | RF_NeedPostLoad)); });
		ForEachObjectWithOuter(Object, [](UObject* Part) { Part->ConditionalPostLoad(); });
		Object->ConditionalPostLoad();
	}
	Object->PostCDOContruct();
	// Stored last and with release order, so a thread that reads it with acquire order sees a
	// complete default object.
	FinishedDefaultObject.store(Object, std::memory_order_release);
	return Object;
}

UObject* GetClassDefaultObject(const UClass* Class) { return Class ? Class->GetDefaultObject() : nullptr; }

UObject* StaticDuplicateObject(const UObject* SourceObject, UObject* DestOuter, FName DestName, EObjectFlags FlagMask, UClass* DestClass)
{
	UObject* Source = const_cast<UObject*>(SourceObject);
	if (!Source)
	{
		return nullptr;
	}
	// These flags describe the state or role of the source object itself. A copy must not inherit
	// them, whatever FlagMask allows.
	constexpr EObjectFlags NotCopied = EObjectFlags(RF_ClassDefaultObject | RF_ArchetypeObject | RF_MirroredGarbage | RF_Unreachable | RF_BeginDestroyed
		| RF_FinishDestroyed | RF_NeedInitialization | RF_NeedPostLoad | RF_MarkAsRootSet);
	const auto GetCopiedFlags = [&](const UObject* Object) { return EObjectFlags(Object->GetFlags() & FlagMask & ~NotCopied); };

	// All objects are created before any values are copied, so that each reference finds the copy of its target.
	UObject* Copy = NewObject<UObject>(DestOuter, DestClass ? DestClass : Source->GetClass(), DestName, GetCopiedFlags(Source));
	FObjectInstancingGraph Graph(Copy, Source);
	TArray<TPair<UObject*, UObject*>> Copies;
	Copies.Emplace(Source, Copy);
	TArray<UObject*> Parts;
	GetObjectsWithOuter(Source, Parts, true, RF_MirroredGarbage);
	for (UObject* Part : Parts)
	{
		UObject* Outer = Graph.GetDestinationObject(Part->GetOuter());
		if (!Outer || Part->HasAnyFlags(RF_DuplicateTransient))
		{
			continue;
		}
		// The constructor of the copy may already have created this part as a default subobject.
		// It is reused if its class is exactly the same, and otherwise a new part is created under
		// that name.
		UObject* PartCopy = StaticFindObjectFast(Part->GetClass(), Outer, Part->GetFName(), true);
		if (!PartCopy)
		{
			PartCopy = NewObject<UObject>(Outer, Part->GetClass(), Part->GetFName(), GetCopiedFlags(Part));
		}
		Graph.AddNewObject(PartCopy, Part);
		Copies.Emplace(Part, PartCopy);
	}
	for (const TPair<UObject*, UObject*>& Pair : Copies)
	{
		const UClass* Common = UClass::FindCommonBase(Pair.Key->GetClass(), Pair.Value->GetClass());
		for (FProperty* Property = Common->PropertyLink; Property; Property = Property->PropertyLinkNext)
		{
			// Properties that are not duplicated keep the value that the new object got when it
			// was created.
			if (!Property->HasAnyPropertyFlags(CPF_DuplicateTransient | CPF_NonPIEDuplicateTransient))
			{
				CopyValue(Property, Pair.Value, Pair.Key, Graph);
			}
		}
	}
	// Runs after the values of all copies are in place, so PostDuplicate can rely on the other
	// copied objects. The root comes first, then its parts.
	for (const TPair<UObject*, UObject*>& Pair : Copies)
	{
		Pair.Value->PostDuplicate(false);
	}
	return Copy;
}
