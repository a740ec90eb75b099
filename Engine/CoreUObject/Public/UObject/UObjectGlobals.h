#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "Delegates/Delegate.h"
#include "Templates/Casts.h"
#include "UObject/NameTypes.h"
#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"

class FOutputDevice;
class FObjectInitializer;
class FProperty;
class UClass;
class UObject;
class UPackage;
class UScriptStruct;
class UStruct;
class UWorld;
struct FObjectInstancingGraph;

/** The parameters of StaticConstructObject_Internal. */
struct FStaticConstructObjectParameters
{
	const UClass* Class;
	UObject* Outer = nullptr;
	FName Name; // With None, a unique name is generated.
	EObjectFlags SetFlags = RF_NoFlags;
	EInternalObjectFlags InternalSetFlags = EInternalObjectFlags::None;
	bool bCopyTransientsFromClassDefaults = false;
	UObject* Template = nullptr; // values to start from; the class's default object without one
	FObjectInstancingGraph* InstanceGraph = nullptr;

	explicit FStaticConstructObjectParameters(const UClass* InClass)
		: Class(InClass)
	{}
};

COREUOBJECT_API UObject* StaticConstructObject_Internal(const FStaticConstructObjectParameters& Params);

/** Returns the package for objects that are never saved. */
COREUOBJECT_API UPackage* GetTransientPackage();

template<class T>
T* NewObject(UObject* Outer, const UClass* Class, FName Name = NAME_None, EObjectFlags Flags = RF_NoFlags, UObject* Template = nullptr,
	bool bCopyTransientsFromClassDefaults = false, FObjectInstancingGraph* InInstanceGraph = nullptr)
{
	FStaticConstructObjectParameters Params(Class);
	Params.Outer = Outer;
	Params.Name = Name;
	Params.SetFlags = Flags;
	Params.Template = Template;
	Params.bCopyTransientsFromClassDefaults = bCopyTransientsFromClassDefaults;
	Params.InstanceGraph = InInstanceGraph;
	return static_cast<T*>(StaticConstructObject_Internal(Params));
}

template<class T> T* NewObject(UObject* Outer)
{
	FStaticConstructObjectParameters Params(T::StaticClass());
	Params.Outer = Outer;
	return static_cast<T*>(StaticConstructObject_Internal(Params));
}

template<class T> T* NewObject() { return NewObject<T>(reinterpret_cast<UObject*>(GetTransientPackage())); }

template<class T>
T* NewObject(UObject* Outer, FName Name, EObjectFlags Flags = RF_NoFlags, UObject* Template = nullptr, bool bCopyTransientsFromClassDefaults = false,
	FObjectInstancingGraph* InInstanceGraph = nullptr)
{
	return NewObject<T>(Outer, T::StaticClass(), Name, Flags, Template, bCopyTransientsFromClassDefaults, InInstanceGraph);
}

/** Copies an object and all its subobjects. References among the copied objects point to the copies. */
COREUOBJECT_API UObject* StaticDuplicateObject(
	const UObject* SourceObject, UObject* DestOuter, FName DestName = NAME_None, EObjectFlags FlagMask = RF_AllFlags, UClass* DestClass = nullptr);

template<typename T> T* DuplicateObject(const T* SourceObject, UObject* Outer, const FName Name = NAME_None)
{
	return SourceObject ? static_cast<T*>(StaticDuplicateObject(SourceObject, Outer, Name)) : nullptr;
}

/** Returns a name that no object in the outer has, has had or was restored with. */
COREUOBJECT_API FName MakeUniqueObjectName(UObject* Outer, const UClass* Class, FName BaseName = NAME_None);

// Finding. A path is "/Package/Path.Object:Subobject.Subobject"; a name without a package is looked for in Outer, or anywhere if that is null.

COREUOBJECT_API UObject* StaticFindObject(UClass* Class, UObject* InOuter, const TCHAR* Name, bool ExactClass = false);
/** Finds the object of this name directly in InOuter. Pass a null outer to find a package. */
COREUOBJECT_API UObject* StaticFindObjectFast(UClass* Class, UObject* InOuter, FName Name, bool ExactClass = false, EObjectFlags ExclusiveFlags = RF_NoFlags);
COREUOBJECT_API UObject* StaticFindFirstObject(UClass* Class, const TCHAR* Name, bool ExactClass = false);

/** Finds an object, or loads its package (see FCoreUObjectDelegates). A missing object is remembered and logged only once. */
COREUOBJECT_API UObject* StaticLoadObject(UClass* Class, UObject* InOuter, const TCHAR* Name, const TCHAR* Filename = nullptr, uint32 LoadFlags = LOAD_None);
COREUOBJECT_API UClass* StaticLoadClass(UClass* BaseClass, UObject* InOuter, const TCHAR* Name, const TCHAR* Filename = nullptr, uint32 LoadFlags = LOAD_None);
/** Forgets which objects were found to be missing. Call it after content was added. */
COREUOBJECT_API void ForgetMissingObjects();

COREUOBJECT_API UPackage* FindPackage(UObject* InOuter, const TCHAR* PackageName);
COREUOBJECT_API UPackage* CreatePackage(const TCHAR* PackageName);
COREUOBJECT_API UPackage* LoadPackage(UPackage* InOuter, const TCHAR* InLongPackageName, uint32 LoadFlags = LOAD_None);

template<class T> T* FindObject(UObject* Outer, const TCHAR* Name, bool ExactClass = false)
{
	return static_cast<T*>(StaticFindObject(T::StaticClass(), Outer, Name, ExactClass));
}
template<class T> T* FindObject(UObject* Outer, const FString& Name, bool ExactClass = false) { return FindObject<T>(Outer, *Name, ExactClass); }
template<class T> T* FindObjectFast(UObject* Outer, FName Name, bool ExactClass = false, EObjectFlags ExclusiveFlags = RF_NoFlags)
{
	return static_cast<T*>(StaticFindObjectFast(T::StaticClass(), Outer, Name, ExactClass, ExclusiveFlags));
}
template<class T> T* FindFirstObject(const TCHAR* Name) { return static_cast<T*>(StaticFindFirstObject(T::StaticClass(), Name)); }
template<class T> T* LoadObject(UObject* Outer, const TCHAR* Name, const TCHAR* Filename = nullptr, uint32 LoadFlags = LOAD_None)
{
	return static_cast<T*>(StaticLoadObject(T::StaticClass(), Outer, Name, Filename, LoadFlags));
}
template<class T> T* LoadObject(UObject* Outer, const FString& Name) { return LoadObject<T>(Outer, *Name); }
template<class T> UClass* LoadClass(UObject* Outer, const TCHAR* Name, const TCHAR* Filename = nullptr, uint32 LoadFlags = LOAD_None)
{
	return StaticLoadClass(T::StaticClass(), Outer, Name, Filename, LoadFlags);
}

// Default objects

COREUOBJECT_API UObject* GetClassDefaultObject(const UClass* Class);

template<class T> const T* GetDefault() { return static_cast<const T*>(GetClassDefaultObject(T::StaticClass())); }
template<class T> const T* GetDefault(const UClass* Class) { return static_cast<const T*>(GetClassDefaultObject(Class)); }
template<class T> T* GetMutableDefault() { return static_cast<T*>(GetClassDefaultObject(T::StaticClass())); }
template<class T> T* GetMutableDefault(const UClass* Class) { return static_cast<T*>(GetClassDefaultObject(Class)); }

/**
 * Passed to constructors. It creates the default subobjects of the object under construction, and lets a subclass leave out a subobject of its base
 * class or change its class. When it is destroyed, the object gets its default values, its configuration and its own copies of instanced subobjects.
 */
class COREUOBJECT_API FObjectInitializer
{
public:
	FObjectInitializer(UObject* InObject, UObject* InArchetype, bool bCopyTransients, FObjectInstancingGraph* InInstanceGraph);
	~FObjectInitializer();
	FObjectInitializer(const FObjectInitializer&) = delete;
	FObjectInitializer& operator=(const FObjectInitializer&) = delete;

	/** Returns the initializer of the innermost object under construction on this thread. */
	static FObjectInitializer& Get();

	UObject* GetObj() const { return Object; }
	UObject* GetArchetype() const { return Archetype; }
	UClass* GetClass() const;

	template<class TReturnType> TReturnType* CreateDefaultSubobject(UObject* Outer, FName SubobjectName, bool bTransient = false) const
	{
		return static_cast<TReturnType*>(
			CreateDefaultSubobject(Outer, SubobjectName, TReturnType::StaticClass(), TReturnType::StaticClass(), true, bTransient));
	}
	template<class TReturnType, class TClassToConstructByDefault>
	TReturnType* CreateDefaultSubobject(UObject* Outer, FName SubobjectName, bool bTransient = false) const
	{
		return static_cast<TReturnType*>(
			CreateDefaultSubobject(Outer, SubobjectName, TReturnType::StaticClass(), TClassToConstructByDefault::StaticClass(), true, bTransient));
	}
	template<class TReturnType> TReturnType* CreateOptionalDefaultSubobject(UObject* Outer, FName SubobjectName, bool bTransient = false) const
	{
		return static_cast<TReturnType*>(
			CreateDefaultSubobject(Outer, SubobjectName, TReturnType::StaticClass(), TReturnType::StaticClass(), false, bTransient));
	}
	template<class TReturnType, class TClassToConstructByDefault>
	TReturnType* CreateOptionalDefaultSubobject(UObject* Outer, FName SubobjectName, bool bTransient = false) const
	{
		return static_cast<TReturnType*>(
			CreateDefaultSubobject(Outer, SubobjectName, TReturnType::StaticClass(), TClassToConstructByDefault::StaticClass(), false, bTransient));
	}
	UObject* CreateDefaultSubobject(
		UObject* Outer, FName SubobjectFName, const UClass* ReturnType, const UClass* ClassToCreateByDefault, bool bIsRequired, bool bIsTransient) const;

	/**
	 * Changes the class of a default subobject, as in `Super(ObjectInitializer.SetDefaultSubobjectClass<UMine>(TEXT("Mesh")))`. The most derived
	 * class's choice wins. The name "A.B" means subobject B of subobject A.
	 */
	template<class T> const FObjectInitializer& SetDefaultSubobjectClass(FName SubobjectName) const
	{
		return SetDefaultSubobjectClass(SubobjectName, T::StaticClass());
	}
	const FObjectInitializer& SetDefaultSubobjectClass(FName SubobjectName, const UClass* Class) const;
	const FObjectInitializer& SetNestedDefaultSubobjectClass(FStringView SubobjectName, const UClass* Class) const;
	const FObjectInitializer& SetNestedDefaultSubobjectClass(TArrayView<const FName> SubobjectNames, const UClass* Class) const;
	/** Leaves out a default subobject that the base class creates as optional. */
	const FObjectInitializer& DoNotCreateDefaultSubobject(FName SubobjectName) const { return SetDefaultSubobjectClass(SubobjectName, nullptr); }

	/** Returns whether an object's constructor is running on this thread. */
	static bool IsConstructing();

private:
	struct FOverride
	{
		TArray<FName, TInlineAllocator<2>> Path;
		const UClass* Class; // Null leaves the subobject out.
	};

	UObject* Object;
	UObject* Archetype;
	bool bCopyTransients;
	FObjectInstancingGraph* InstanceGraph;
	FObjectInitializer* Previous; // The initializer of the enclosing construction.
	mutable TArray<FOverride> Overrides;

	void AddOverride(TArrayView<const FName> Path, const UClass* Class) const;
	void Finish();

	friend class FObjectFactory;
};

/** Maps the subobjects of a template to their new instances while an object and its subobjects are created. */
struct COREUOBJECT_API FObjectInstancingGraph
{
	FObjectInstancingGraph() = default;
	explicit FObjectInstancingGraph(UObject* InDestinationRoot, UObject* InSourceRoot = nullptr)
		: SourceRoot(InSourceRoot)
		, DestinationRoot(InDestinationRoot)
	{}

	void AddNewObject(UObject* New, UObject* Source) { Instances.Add(Source, New); }
	/** Returns the instance for a template object: the one created for it, or the one with the same name and outer. Null if there is none. */
	UObject* GetDestinationObject(UObject* Source);
	/** Returns whether Source is inside the template. Only such objects are copied; all others are shared. */
	bool IsPartOfTemplate(const UObject* Source) const;

	UObject* SourceRoot = nullptr;
	UObject* DestinationRoot = nullptr;

private:
	TMap<UObject*, UObject*> Instances;
};

// Garbage collection

/** Destroys all unreachable objects and those marked as garbage. Game thread only, and never inside a constructor. */
COREUOBJECT_API void CollectGarbage(EObjectFlags KeepFlags, bool bPerformFullPurge = true);
#define GARBAGE_COLLECTION_KEEPFLAGS RF_NoFlags

/** Receives the references that are not reflected properties, and passes each to the running garbage collection or search. */
class COREUOBJECT_API FReferenceCollector
{
public:
	virtual ~FReferenceCollector() = default;

	template<class T> void AddReferencedObject(T*& Object, const UObject* ReferencingObject = nullptr, const FProperty* ReferencingProperty = nullptr)
	{
		HandleObjectReference(reinterpret_cast<UObject*&>(const_cast<std::remove_const_t<T>*&>(Object)), ReferencingObject, ReferencingProperty);
	}
	template<class T>
	void AddReferencedObject(TObjectPtr<T>& Object, const UObject* ReferencingObject = nullptr, const FProperty* ReferencingProperty = nullptr)
	{
		HandleObjectReference(reinterpret_cast<UObject*&>(Object), ReferencingObject, ReferencingProperty);
	}

	/** Reports arrays and sets of references, and maps with references as keys or values. */
	template<class T, class Allocator>
	void AddReferencedObjects(TArray<T, Allocator>& Objects, const UObject* ReferencingObject = nullptr, const FProperty* ReferencingProperty = nullptr)
	{
		for (T& Object : Objects)
		{
			AddReferencedObject(Object, ReferencingObject, ReferencingProperty);
		}
	}
	template<class T, class KeyFuncs, class Allocator>
	void AddReferencedObjects(TSet<T, KeyFuncs, Allocator>& Objects, const UObject* ReferencingObject = nullptr, const FProperty* ReferencingProperty = nullptr)
	{
		for (T& Object : Objects)
		{
			AddKeptObject(Object, ReferencingObject);
		}
	}
	template<class Key, class Value, class Allocator, class KeyFuncs>
	void AddReferencedObjects(
		TMap<Key, Value, Allocator, KeyFuncs>& Map, const UObject* ReferencingObject = nullptr, const FProperty* ReferencingProperty = nullptr)
	{
		for (auto& Pair : Map)
		{
			if constexpr (IsReference<Key>)
			{
				AddKeptObject(Pair.Key, ReferencingObject);
			}
			if constexpr (IsReference<Value>)
			{
				AddReferencedObject(Pair.Value, ReferencingObject, ReferencingProperty);
			}
		}
	}
	/** Reports all references in the properties of a struct. */
	void AddPropertyReferencesWithStructARO(const UScriptStruct* Struct, void* Instance, const UObject* ReferencingObject = nullptr);
	void AddPropertyReferences(const UStruct* Struct, void* Instance, const UObject* ReferencingObject = nullptr);

	/** Sets whether references to objects marked as garbage may be set to null. */
	void AllowEliminatingReferences(bool bAllow) { bMayClear = bAllow; }

protected:
	/** Handles one reference. A garbage collection sets it to null if the object is marked as garbage. */
	virtual void HandleObjectReference(UObject*& Object, const UObject* ReferencingObject, const FProperty* ReferencingProperty) = 0;

	bool bMayClear = true;

private:
	template<class T> static constexpr bool IsReference = std::is_pointer_v<T> || TIsTObjectPtr<T>::Value;

	/** Reports a reference without letting it be changed, because a hashed element must not change inside its container. */
	template<class T> void AddKeptObject(const T& Object, const UObject* ReferencingObject)
	{
		T Copy = Object;
		const bool bAllowed = bMayClear;
		bMayClear = false;
		AddReferencedObject(Copy, ReferencingObject);
		bMayClear = bAllowed;
	}
};

/** The global delegates of the object system. */
struct COREUOBJECT_API FCoreUObjectDelegates
{
	DECLARE_MULTICAST_DELEGATE_OneParam(FPreLoadMapDelegate, const FString&);
	static FPreLoadMapDelegate PreLoadMap;
	DECLARE_MULTICAST_DELEGATE_TwoParams(FPreLoadMapWithContextDelegate, const struct FWorldContext&, const FString&);
	static FPreLoadMapWithContextDelegate PreLoadMapWithContext;
	DECLARE_MULTICAST_DELEGATE_OneParam(FPostLoadMapDelegate, UWorld*);
	static FPostLoadMapDelegate PostLoadMapWithWorld;

	static FSimpleMulticastDelegate& GetPreGarbageCollectDelegate();
	static FSimpleMulticastDelegate& GetPostGarbageCollect();
	/** Broadcast when all reachable objects are marked, before any object is destroyed. */
	static FSimpleMulticastDelegate PostReachabilityAnalysis;
	static FSimpleMulticastDelegate PreGarbageCollectConditionalBeginDestroy;
	static FSimpleMulticastDelegate PostGarbageCollectConditionalBeginDestroy;

	/** Loads a package that is not a content file. It is tried before the content files. */
	DECLARE_DELEGATE_RetVal_OneParam(bool, FLoadPackageDelegate, const FString& /*PackageName*/);
	static FLoadPackageDelegate LoadPackage;
};

/** Returns whether the object system is initialised. It initialises itself when the first type is requested. */
COREUOBJECT_API bool UObjectInitialized();
/** Builds the types of the libraries that were loaded since the last call. Lookups call it automatically. */
COREUOBJECT_API void ProcessNewlyLoadedUObjects();
/** Destroys all objects of a script package's classes, and of content classes derived from them, before its library is unloaded. */
COREUOBJECT_API void UnloadScriptPackage(const TCHAR* PackageName);
