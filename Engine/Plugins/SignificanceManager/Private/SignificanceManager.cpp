/*
 * Rates registered objects against a set of viewpoints and tells their post-significance functions
 * the outcome. ManagedObjects owns the infos and ManagedObjectsByTag holds raw pointers to the
 * same ones, so RegisterObject and Forget change both together. Update walks a copy of the keys,
 * passes live objects to Rate and drops destroyed ones through Forget.
 */
#include "SignificanceManager.h"

#include "Engine/World.h"
#include "SignificanceManagerSubsystem.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(SignificanceManager)

USignificanceManager* USignificanceManager::Get(const UWorld* World)
{
	const USignificanceManagerSubsystem* Subsystem = UWorld::GetSubsystem<USignificanceManagerSubsystem>(World);
	return Subsystem ? Subsystem->Manager.Get() : nullptr;
}

UWorld* USignificanceManager::GetWorld() const { return Cast<UWorld>(GetOuter()); }

void USignificanceManager::Update(TArrayView<const FTransform> Viewpoints)
{
	if (Viewpoints.Num() == 0)
	{
		return;
	}

	// The post-significance functions may register and unregister objects, so the map itself cannot be walked.
	ObjectsToRate.Reset();
	for (const auto& Pair : ManagedObjects)
	{
		ObjectsToRate.Add(Pair.Key);
	}
	for (int32 Index = 0; Index < ObjectsToRate.Num(); ++Index)
	{
		const FObjectKey Key = ObjectsToRate[Index];
		// An earlier callback may have unregistered the object, which gives null here. Objects
		// first registered by a callback are not in the list and wait for the next update.
		const TSharedPtr<FManagedObjectInfo> Info = ManagedObjects.FindRef(Key);
		if (Info && Info->GetObject())
		{
			Rate(*Info, Viewpoints);
		}
		else
		{
			Forget(Key);
		}
	}
}

void USignificanceManager::Rate(FManagedObjectInfo& Info, TArrayView<const FTransform> Viewpoints) const
{
	float Best = Info.SignificanceFunction(&Info, Viewpoints[0]);
	for (int32 Index = 1; Index < Viewpoints.Num(); ++Index)
	{
		const float Significance = Info.SignificanceFunction(&Info, Viewpoints[Index]);
		// Ratings of 0.2 and 0.7 give 0.7, or 0.2 when lower values mean more significant.
		Best = bSortSignificanceAscending ? FMath::Min(Best, Significance) : FMath::Max(Best, Significance);
	}

	const float Old = Info.Significance;
	Info.Significance = Best;
	if (Info.PostSignificanceType != EPostSignificanceType::None && Info.PostSignificanceFunction)
	{
		Info.PostSignificanceFunction(&Info, Old, Best, false);
	}
}

void USignificanceManager::RegisterObject(UObject* Object, FName Tag, FManagedObjectSignificanceFunction SignificanceFunction,
	EPostSignificanceType InPostSignificanceType, FManagedObjectPostSignificanceFunction InPostSignificanceFunction)
{
	if (!Object || !SignificanceFunction)
	{
		return;
	}
	// An earlier registration ends silently: its post-significance function gets no last call,
	// unlike in UnregisterObject.
	Forget(Object);

	const TSharedPtr<FManagedObjectInfo> Info = MakeShared<FManagedObjectInfo>(
		Object, Tag, MoveTemp(SignificanceFunction), InPostSignificanceType, MoveTemp(InPostSignificanceFunction));
	ManagedObjects.Add(Object, Info);
	ManagedObjectsByTag.FindOrAdd(Tag).Add(Info.Get());
}

void USignificanceManager::UnregisterObject(UObject* Object)
{
	const TSharedPtr<FManagedObjectInfo> Info = ManagedObjects.FindRef(Object);
	// The entry goes before the last call, so that a registration made by the callback is not
	// lost. Info still holds the data.
	Forget(Object);
	if (Info && Info->PostSignificanceType != EPostSignificanceType::None && Info->PostSignificanceFunction)
	{
		Info->PostSignificanceFunction(Info.Get(), Info->Significance, Info->Significance, true);
	}
}

void USignificanceManager::Forget(FObjectKey Key)
{
	TSharedPtr<FManagedObjectInfo> Info;
	if (ManagedObjects.RemoveAndCopyValue(Key, Info))
	{
		// RemoveSingle keeps the order of the other infos, which GetManagedObjects promises.
		ManagedObjectsByTag.FindChecked(Info->Tag).RemoveSingle(Info.Get());
	}
}

const TArray<USignificanceManager::FManagedObjectInfo*>& USignificanceManager::GetManagedObjects(FName Tag) const
{
	static const TArray<FManagedObjectInfo*> NoObjects;
	const TArray<FManagedObjectInfo*>* Objects = ManagedObjectsByTag.Find(Tag);
	// The caller gets the live list, so registering or unregistering under the tag changes it
	// during a walk.
	return Objects ? *Objects : NoObjects;
}

void USignificanceManager::GetManagedObjects(TArray<FManagedObjectInfo*>& OutManagedObjects) const
{
	for (const auto& Pair : ManagedObjects)
	{
		OutManagedObjects.Add(Pair.Value.Get());
	}
}
