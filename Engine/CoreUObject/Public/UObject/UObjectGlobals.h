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

/** How StaticConstructObject_Internal makes an object. */
struct FStaticConstructObjectParameters
{
	const UClass* Class;
	UObject* Outer = nullptr;
	FName Name; // none: a unique one is made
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

/** The package for what is never saved. */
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

/** Copies an object with everything inside it. References among the copied objects lead to the copies. */
COREUOBJECT_API UObject* StaticDuplicateObject(
	const UObject* SourceObject, UObject* DestOuter, FName DestName = NAME_None, EObjectFlags FlagMask = RF_AllFlags, UClass* DestClass = nullptr);

template<typename T> T* DuplicateObject(const T* SourceObject, UObject* Outer, const FName Name = NAME_None)
{
	return SourceObject ? static_cast<T*>(StaticDuplicateObject(SourceObject, Outer, Name)) : nullptr;
}

/** A name that no object in the outer has, had or was restored with. */
COREUOBJECT_API FName MakeUniqueObjectName(UObject* Outer, const UClass* Class, FName BaseName = NAME_None);
/** Keeps a name that is about to be restored away from generated ones. */
COREUOBJECT_API void ReserveObjectName(FName Name);

// Finding. A path is "/Package/Path.Object:Subobject.Subobject"; a name without a package is looked for in Outer, or anywhere if that is null.

COREUOBJECT_API UObject* StaticFindObject(UClass* Class, UObject* InOuter, const TCHAR* Name, bool ExactClass = false);
COREUOBJECT_API UObject* StaticFindObjectChecked(UClass* Class, UObject* InOuter, const TCHAR* Name, bool ExactClass = false);
COREUOBJECT_API UObject* StaticFindObjectSafe(UClass* Class, UObject* InOuter, const TCHAR* Name, bool ExactClass = false);
/** The object of this name directly in Outer; packages have none. */
COREUOBJECT_API UObject* StaticFindObjectFast(UClass* Class, UObject* InOuter, FName Name, bool ExactClass = false, EObjectFlags ExclusiveFlags = RF_NoFlags);
COREUOBJECT_API UObject* StaticFindFirstObject(UClass* Class, const TCHAR* Name, bool ExactClass = false);

/** Finds, or loads with the loader of the package's kind (see FCoreUObjectDelegates::LoadObject). Missing ones are remembered, and told once. */
COREUOBJECT_API UObject* StaticLoadObject(UClass* Class, UObject* InOuter, const TCHAR* Name, const TCHAR* Filename = nullptr, uint32 LoadFlags = LOAD_None);
COREUOBJECT_API UClass* StaticLoadClass(UClass* BaseClass, UObject* InOuter, const TCHAR* Name, const TCHAR* Filename = nullptr, uint32 LoadFlags = LOAD_None);
/** Forgets which objects were found missing, after content was added. */
COREUOBJECT_API void ForgetMissingObjects();

COREUOBJECT_API UPackage* FindPackage(UObject* InOuter, const TCHAR* PackageName);
COREUOBJECT_API UPackage* CreatePackage(const TCHAR* PackageName);
COREUOBJECT_API UPackage* LoadPackage(UPackage* InOuter, const TCHAR* InLongPackageName, uint32 LoadFlags = LOAD_None);

template<class T> T* FindObject(UObject* Outer, const TCHAR* Name, bool ExactClass = false)
{
	return static_cast<T*>(StaticFindObject(T::StaticClass(), Outer, Name, ExactClass));
}
template<class T> T* FindObject(UObject* Outer, const FString& Name, bool ExactClass = false) { return FindObject<T>(Outer, *Name, ExactClass); }
template<class T> T* FindObjectChecked(UObject* Outer, const TCHAR* Name, bool ExactClass = false)
{
	return static_cast<T*>(StaticFindObjectChecked(T::StaticClass(), Outer, Name, ExactClass));
}
template<class T> T* FindObjectSafe(UObject* Outer, const TCHAR* Name, bool ExactClass = false)
{
	return static_cast<T*>(StaticFindObjectSafe(T::StaticClass(), Outer, Name, ExactClass));
}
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
 * Handed to constructors: makes the parts of the object under construction, and lets a subclass leave out a part of its base, or
 * give it another class. When it ends, the object gets its default values, its configuration and its own copies of instanced parts.
 */
class COREUOBJECT_API FObjectInitializer
{
public:
	FObjectInitializer(UObject* InObject, UObject* InArchetype, bool bCopyTransients, FObjectInstancingGraph* InInstanceGraph);
	~FObjectInitializer();
	FObjectInitializer(const FObjectInitializer&) = delete;
	FObjectInitializer& operator=(const FObjectInitializer&) = delete;

	/** That of the innermost object that is being constructed on this thread. */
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
	template<class TReturnType> TReturnType* CreateEditorOnlyDefaultSubobject(UObject* Outer, FName SubobjectName, bool bTransient = false) const
	{
		return nullptr;
	}
	UObject* CreateDefaultSubobject(
		UObject* Outer, FName SubobjectFName, const UClass* ReturnType, const UClass* ClassToCreateByDefault, bool bIsRequired, bool bIsTransient) const;

	/** For use in `Super(ObjectInitializer.SetDefaultSubobjectClass<UMine>(TEXT("Part")))`. The most derived class has the last word. A name "A.B" means part B of part A. */
	template<class T> const FObjectInitializer& SetDefaultSubobjectClass(FName SubobjectName) const
	{
		return SetDefaultSubobjectClass(SubobjectName, T::StaticClass());
	}
	const FObjectInitializer& SetDefaultSubobjectClass(FName SubobjectName, const UClass* Class) const;
	const FObjectInitializer& SetNestedDefaultSubobjectClass(FStringView SubobjectName, const UClass* Class) const;
	const FObjectInitializer& SetNestedDefaultSubobjectClass(TArrayView<const FName> SubobjectNames, const UClass* Class) const;
	/** Leaves out a part that its base calls optional. */
	const FObjectInitializer& DoNotCreateDefaultSubobject(FName SubobjectName) const { return SetDefaultSubobjectClass(SubobjectName, nullptr); }

	/** Whether a constructor is running on this thread. */
	static bool IsConstructing();

private:
	struct FOverride
	{
		TArray<FName, TInlineAllocator<2>> Path;
		const UClass* Class; // null: leave it out
	};

	UObject* Object;
	UObject* Archetype;
	bool bCopyTransients;
	FObjectInstancingGraph* InstanceGraph;
	FObjectInitializer* Previous; // the one of the object around this
	mutable TArray<FOverride> Overrides;

	void AddOverride(TArrayView<const FName> Path, const UClass* Class) const;
	void Finish();

	friend class FObjectFactory;
};

/** Which new subobject stands for which one of the template, while an object and its parts are made. */
struct COREUOBJECT_API FObjectInstancingGraph
{
	FObjectInstancingGraph() = default;
	explicit FObjectInstancingGraph(UObject* InDestinationRoot, UObject* InSourceRoot = nullptr)
		: SourceRoot(InSourceRoot)
		, DestinationRoot(InDestinationRoot)
	{}

	void AddNewObject(UObject* New, UObject* Source) { Instances.Add(Source, New); }
	/** What stands for an object of the template: the one that was made for it, or that of the same name and place. Null if there is none. */
	UObject* GetDestinationObject(UObject* Source);
	/** Only what lies inside the template is copied; other objects are shared. */
	bool IsPartOfTemplate(const UObject* Source) const;

	UObject* SourceRoot = nullptr;
	UObject* DestinationRoot = nullptr;

private:
	TMap<UObject*, UObject*> Instances;
};

// Collecting

/** Removes all objects that nothing refers to, and those marked as garbage. On the game thread, never inside a constructor. */
COREUOBJECT_API void CollectGarbage(EObjectFlags KeepFlags, bool bPerformFullPurge = true);
COREUOBJECT_API bool TryCollectGarbage(EObjectFlags KeepFlags, bool bPerformFullPurge = true);
COREUOBJECT_API bool IsGarbageCollecting();
COREUOBJECT_API bool IsIncrementalPurgePending();
COREUOBJECT_API void IncrementalPurgeGarbage(bool bUseTimeLimit, double TimeLimit = 0.002);
#define GARBAGE_COLLECTION_KEEPFLAGS RF_NoFlags

/** Takes the references that no property tells of: hands each to the running collection or search. */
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
	template<class T> void AddStableReference(T** Object) { AddReferencedObject(*Object); }
	template<class T> void AddStableReference(TObjectPtr<T>* Object) { AddReferencedObject(*Object); }

	/** Arrays and sets of references, and maps with references as keys or values. */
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
	/** All references of a structure's properties. */
	void AddPropertyReferencesWithStructARO(const UScriptStruct* Struct, void* Instance, const UObject* ReferencingObject = nullptr);
	void AddPropertyReferences(const UStruct* Struct, void* Instance, const UObject* ReferencingObject = nullptr);
	template<typename T> void AddStructReferences(T& Instance, const UObject* ReferencingObject = nullptr)
	{
		AddPropertyReferencesWithStructARO(TBaseStructure<T>::Get(), &Instance, ReferencingObject);
	}

	/** Whether references to garbage may be set to null. */
	void AllowEliminatingReferences(bool bAllow) { bMayClear = bAllow; }
	virtual bool IsIgnoringArchetypeRef() const { return false; }
	virtual bool IsIgnoringTransient() const { return false; }

protected:
	/** A collection sets the reference to null if the object is marked as garbage. */
	virtual void HandleObjectReference(UObject*& Object, const UObject* ReferencingObject, const FProperty* ReferencingProperty) = 0;

	bool bMayClear = true;

private:
	template<class T> static constexpr bool IsReference = std::is_pointer_v<T> || TIsTObjectPtr<T>::Value;

	/** Hashed elements must not change under their container. */
	template<class T> void AddKeptObject(const T& Object, const UObject* ReferencingObject)
	{
		T Copy = Object;
		const bool bAllowed = bMayClear;
		bMayClear = false;
		AddReferencedObject(Copy, ReferencingObject);
		bMayClear = bAllowed;
	}
};

/** Finds the objects that one object refers to, in the order of its properties. */
class COREUOBJECT_API FReferenceFinder : public FReferenceCollector
{
public:
	FReferenceFinder(TArray<UObject*>& InObjectArray, UObject* InOuter = nullptr, bool bInRequireDirectOuter = false, bool bInShouldIgnoreArchetype = false,
		bool bInSerializeRecursively = false, bool bInShouldIgnoreTransient = false);

	void FindReferences(UObject* Object, UObject* ReferencingObject = nullptr, FProperty* ReferencingProperty = nullptr);

protected:
	void HandleObjectReference(UObject*& Object, const UObject* ReferencingObject, const FProperty* ReferencingProperty) override;

private:
	TArray<UObject*>& ObjectArray;
	UObject* LimitOuter;
	bool bRequireDirectOuter;
	bool bSerializeRecursively;
	TSet<const UObject*> Seen;
};

/** Moments of the object system that others wait for. */
struct COREUOBJECT_API FCoreUObjectDelegates
{
	DECLARE_MULTICAST_DELEGATE_OneParam(FPreLoadMapDelegate, const FString&);
	static FPreLoadMapDelegate PreLoadMap;
	DECLARE_MULTICAST_DELEGATE_TwoParams(FPreLoadMapWithContextDelegate, const struct FWorldContext&, const FString&);
	static FPreLoadMapWithContextDelegate PreLoadMapWithContext;
	DECLARE_MULTICAST_DELEGATE_OneParam(FPostLoadMapDelegate, UWorld*);
	static FPostLoadMapDelegate PostLoadMapWithWorld;
	DECLARE_MULTICAST_DELEGATE(FPostDemoPlayDelegate);
	static FPostDemoPlayDelegate PostDemoPlay;

	static FSimpleMulticastDelegate& GetPreGarbageCollectDelegate();
	static FSimpleMulticastDelegate& GetPostGarbageCollect();
	/** Everything reachable is marked; nothing has been destroyed yet. */
	static FSimpleMulticastDelegate PostReachabilityAnalysis;
	static FSimpleMulticastDelegate PreGarbageCollectConditionalBeginDestroy;
	static FSimpleMulticastDelegate PostGarbageCollectConditionalBeginDestroy;

	/** Brings a package into memory that is no content file. Asked first. */
	DECLARE_DELEGATE_RetVal_OneParam(bool, FLoadPackageDelegate, const FString& /*PackageName*/);
	static FLoadPackageDelegate LoadPackage;
};

/** Whether the object system is ready. It starts itself when the first type is asked for. */
COREUOBJECT_API bool UObjectInitialized();
/** Builds the types of libraries that were loaded since the last call. Lookups do so themselves. */
COREUOBJECT_API void ProcessNewlyLoadedUObjects();
/** Destroys all objects of a script package's classes, and of content made on them, while its library is still whole. */
COREUOBJECT_API void UnloadScriptPackage(const TCHAR* PackageName);
