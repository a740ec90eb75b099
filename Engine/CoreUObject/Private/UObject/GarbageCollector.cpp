#include "GarbageCollector.h"

#include <chrono>
#include <mutex>
#include <thread>

#include "HAL/ThreadingBase.h"
#include "Logging/LogMacros.h"
#include "Misc/AssertionMacros.h"
#include "Reachability.h"
#include "UObject/GarbageCollection.h"
#include "UObject/GCObject.h"
#include "UObject/ReferenceSchema.h"
#include "UObject/StrongObjectPtr.h"
#include "UObject/UObjectArray.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

DEFINE_LOG_CATEGORY_STATIC(LogGarbage, Log, All);

// ---------------------------------------------------------------------------------------------------------------------
// References that no object holds: those of FGCObject and TStrongObjectPtr

/** Lists all FGCObjects, and the objects that a TStrongObjectPtr refers to. Any thread may change it. */
class FGCObjectList
{
public:
	static FGCObjectList& Get()
	{
		static FGCObjectList& List = *new FGCObjectList; // It is never destroyed, because static objects may remove themselves at exit.
		return List;
	}

	void Add(FGCObject* Object)
	{
		std::lock_guard Guard(Lock);
		Object->Index = Objects.Add(Object);
	}

	void Remove(FGCObject* Object)
	{
		std::lock_guard Guard(Lock);
		Objects.Last()->Index = Object->Index;
		Objects[Object->Index] = Objects.Last();
		Objects.Pop();
	}

	/** Passes all references to the collector. */
	void Report(FReferenceCollector& Collector)
	{
		std::lock_guard Guard(Lock);
		for (FGCObject* Object : Objects)
		{
			Object->AddReferencedObjects(Collector);
		}
		// A TStrongObjectPtr cannot be set to null from here, so it keeps its object even if that is garbage.
		Collector.AllowEliminatingReferences(false);
		for (auto It = StrongReferences.CreateIterator(); It; ++It)
		{
			UObject* Object = const_cast<UObject*>(It->Key);
			Collector.AddReferencedObject(Object);
			if (!Object)
			{
				It.RemoveCurrent(); // The collector destroys the object all the same, because its library is being unloaded.
			}
		}
		Collector.AllowEliminatingReferences(true);
	}

	std::recursive_mutex Lock;
	TArray<FGCObject*> Objects;
	TMap<const UObject*, int32> StrongReferences; // the number of strong pointers to each object
};

FGCObject::FGCObject() { FGCObjectList::Get().Add(this); }

FGCObject::FGCObject(const FGCObject&) { FGCObjectList::Get().Add(this); }

FGCObject::~FGCObject() { FGCObjectList::Get().Remove(this); }

void StrongObjectPtrDetail::AddReference(const UObject* Object)
{
	if (Object)
	{
		FGCObjectList& List = FGCObjectList::Get();
		std::lock_guard Guard(List.Lock);
		++List.StrongReferences.FindOrAdd(Object, 0);
	}
}

void StrongObjectPtrDetail::RemoveReference(const UObject* Object)
{
	if (Object)
	{
		FGCObjectList& List = FGCObjectList::Get();
		std::lock_guard Guard(List.Lock);
		int32* Count = List.StrongReferences.Find(Object);
		if (Count && --*Count == 0)
		{
			List.StrongReferences.Remove(Object);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Collecting

FGarbageCollector& FGarbageCollector::Get()
{
	static FGarbageCollector Collector;
	return Collector;
}

bool FGarbageCollector::IsWorthwhile() const
{
	constexpr int32 SurvivorsForEachChange = 100;
	const int32 NumCreated = GUObjectArray.GetObjectArrayNumMinusAvailable() - NumSurvivors;
	return NumCreated + NumMarkedAsGarbage.load(std::memory_order_relaxed) > NumSurvivors / SurvivorsForEachChange;
}

void FGarbageCollector::Collect(EObjectFlags KeepFlags)
{
	if (!ensureMsgf(!FObjectInitializer::IsConstructing() && !bCollecting, TEXT("Objects cannot be collected while one is being made or ended")))
	{
		return;
	}
	bCollecting = true;
	FCoreUObjectDelegates::GetPreGarbageCollectDelegate().Broadcast();

	NumMarkedAsGarbage = 0;
	TArray<UObject*> Unreachable = FindUnreachableObjects(
		KeepFlags, bForgetKeptGarbage, [](FReferenceCollector& Collector) { FGCObjectList::Get().Report(Collector); });
	FCoreUObjectDelegates::PostReachabilityAnalysis.Broadcast();
	FCoreUObjectDelegates::PreGarbageCollectConditionalBeginDestroy.Broadcast();
	DestroyNow(Unreachable);

	NumSurvivors = GUObjectArray.GetObjectArrayNumMinusAvailable();
	++NumCollections;
	bCollecting = false;
	FCoreUObjectDelegates::GetPostGarbageCollect().Broadcast();
	UE_LOG(LogGarbage, Verbose, TEXT("Collected %d objects, kept %d"), Unreachable.Num(), GUObjectArray.GetObjectArrayNumMinusAvailable());
}

void FGarbageCollector::DestroyNow(TArray<UObject*>& Objects)
{
	constexpr int32 Ahead = 8; // how many objects before its turn the members of an object are prefetched
	const int32 Num = Objects.Num();
	const auto ForEach = [&](auto&& Operation, bool bUsesAllMembers = false)
	{
		for (int32 Index = 0; Index < Num; ++Index)
		{
			if (Index + 2 * Ahead < Num)
			{
				__builtin_prefetch(Objects[Index + 2 * Ahead]); // The class of an object must be in the cache before its members can be prefetched.
			}
			if (bUsesAllMembers && Index + Ahead < Num)
			{
				PrefetchMembers(Objects[Index + Ahead]);
			}
			Operation(Objects[Index]);
		}
	};

	const UClass* const TypeClass = UField::StaticClass();
	ForEach([&](UObject* Object) { Object->ConditionalBeginDestroy(); });
	FCoreUObjectDelegates::PostGarbageCollectConditionalBeginDestroy.Broadcast();
	ForEach(
		[&](UObject* Object)
		{
			while (!Object->IsReadyForFinishDestroy())
			{
				std::this_thread::sleep_for(std::chrono::milliseconds(1)); // Another thread still uses the object.
			}
			Object->ConditionalFinishDestroy();
		});
	{
		std::lock_guard Guard(GUObjectArray.Lock);
		ForEach([&](UObject* Object) { GUObjectArray.Remove(Object); });
	}
	// Types are destroyed last, because the destructors of other objects still use their classes.
	TArray<UObject*> Types;
	ForEach(
		[&](UObject* Object)
		{
			if (Object->GetClass()->IsChildOf(TypeClass))
			{
				Types.Add(Object);
			}
			else
			{
				Object->~UObject();
				FMemory::Free(Object);
			}
		},
		true);
	for (int32 Index = Types.Num() - 1; Index >= 0; --Index)
	{
		Types[Index]->~UObject();
		FMemory::Free(Types[Index]);
	}
}

void FGarbageCollector::DestroyTypes(TArray<UObject*>& Types)
{
	if (Types.Num() == 0)
	{
		return;
	}
	// The collection keeps the types, because native objects are roots. Since they are also garbage, it sets all references to them to null.
	for (UObject* Type : Types)
	{
		Type->SetFlags(RF_MirroredGarbage);
		GUObjectArray.ObjectToObjectItem(Type)->SetFlags(EInternalObjectFlags(int32(EInternalObjectFlags::Garbage) | int32(EInternalObjectFlags::Native)));
	}
	CollectAndForget();
	DestroyNow(Types);
}

void FGarbageCollector::CollectAndForget()
{
	bForgetKeptGarbage = true;
	Collect(RF_NoFlags);
	bForgetKeptGarbage = false;
}

void FGarbageCollector::DestroyObjectsOfClasses(const TSet<UClass*>& Classes)
{
	const auto MarkForDestruction = [](UObject* Object)
	{
		Object->SetFlags(RF_MirroredGarbage);
		FUObjectItem* Item = GUObjectArray.ObjectToObjectItem(Object);
		Item->SetFlags(EInternalObjectFlags::Garbage);
		Item->ClearFlags(EInternalObjectFlags::RootSet);
	};
	bool bAny = false;
	for (int32 Index = 0; Index < GUObjectArray.GetObjectArrayNum(); ++Index)
	{
		UObject* Object = static_cast<UObject*>(GUObjectArray.Item(Index).Object);
		if (!Object)
		{
			continue;
		}
		// Either the object has one of the classes, or it is itself one of them, made by content.
		if (Classes.Contains(Object->GetClass())
			|| (!Object->IsNative() && Object->IsA(UClass::StaticClass()) && Classes.Contains(static_cast<UClass*>(Object))))
		{
			bAny = true;
			MarkForDestruction(Object);
			ForEachObjectWithOuter(Object, MarkForDestruction);
		}
	}
	for (UClass* Class : Classes)
	{
		Class->ClassDefaultObject = nullptr;
		Class->FinishedDefaultObject = nullptr;
	}
	if (bAny)
	{
		CollectAndForget();
	}
}

void CollectGarbage(EObjectFlags KeepFlags, bool bPerformFullPurge)
{
	check(IsInGameThread());
	FGarbageCollector::Get().Collect(KeepFlags);
}

bool IsGarbageCollectionWorthwhile() { return FGarbageCollector::Get().IsWorthwhile(); }

uint32 GetNumGarbageCollections() { return FGarbageCollector::Get().GetNumCollections(); }

// ---------------------------------------------------------------------------------------------------------------------
// Visiting references without a collection

void FReferenceCollector::AddPropertyReferences(const UStruct* Struct, void* Instance, const UObject* ReferencingObject)
{
	struct FVisitor
	{
		FReferenceCollector& Collector;
		const UObject* Referencing;

		void HandleReference(UObject*& Reference, const FProperty* Property)
		{
			if (Reference)
			{
				Collector.HandleObjectReference(Reference, Referencing, Property);
			}
		}
		void HandleKeptReference(UObject*& Reference, const FProperty* Property)
		{
			const bool bAllowed = Collector.bMayClear;
			Collector.bMayClear = false;
			HandleReference(Reference, Property);
			Collector.bMayClear = bAllowed;
		}
		FReferenceCollector& GetCollector() { return Collector; }
	};
	FVisitor Visitor{ *this, ReferencingObject };
	FReferenceSchema::Of(Struct).Visit(Instance, Visitor);
}

void FReferenceCollector::AddPropertyReferencesWithStructARO(const UScriptStruct* Struct, void* Instance, const UObject* ReferencingObject)
{
	AddPropertyReferences(Struct, Instance, ReferencingObject); // The schema of a structure also calls its AddStructReferencedObjects.
}
