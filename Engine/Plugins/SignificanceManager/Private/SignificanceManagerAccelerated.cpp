/*
 * Tracks static objects by placing them in a range grid and asking it, in each update, which of
 * them a viewpoint has reached. An update first gathers the ids that may have changed, with their
 * nearest distances, and only then reports significance and tick levels to the subclass.
 * Registration just queues an id in NewIds; the next update reads the object's data and fills the
 * grid. Ids are reused after removal, so bIsInGrid decides whether a listed id still counts.
 */
#include "SignificanceManagerAccelerated.h"

#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(SignificanceManagerAccelerated)

DEFINE_LOG_CATEGORY_STATIC(LogSignificanceManager, Log, All);

void USignificanceManagerAccelerated::RegisterStaticObject(
	UObject* Object, FName Tag, EPostSignificanceType InPostSignificanceType, FManagedObjectPostSignificanceFunction InPostSignificanceFunction)
{
	if (!Object)
	{
		return;
	}

	int32& Id = IdsByObject.FindOrAdd(Object, INDEX_NONE);
	if (Id == INDEX_NONE)
	{
		Id = StaticObjects.Add(FStaticObject());
	}
	// An object that is registered again leaves the grid until its location and range have been
	// read anew. Its bIsSignificant and TickLevel stay, so that only real changes are reported.
	Grid.Remove(Id);
	NewIds.Add(Id);

	FStaticObject& Entry = StaticObjects[Id];
	Entry.Key = Object;
	Entry.bIsInGrid = false;
	Entry.Tag = Tag;
	Entry.PostSignificanceType = InPostSignificanceType;
	Entry.PostSignificanceFunction = MoveTemp(InPostSignificanceFunction);
}

void USignificanceManagerAccelerated::RemoveStaticObject(UObject* Object)
{
	if (const int32* Id = IdsByObject.Find(Object))
	{
		RemoveStaticObjectById(*Id);
	}
}

void USignificanceManagerAccelerated::RemoveStaticObjectById(int32 Id)
{
	Grid.Remove(Id);
	IdsByObject.Remove(StaticObjects[Id].Key);
	StaticObjects.RemoveAt(Id);
}

void USignificanceManagerAccelerated::Update(TArrayView<const FTransform> Viewpoints)
{
	if (bIsUpdating)
	{
		return; // A callback has called this function, while the outer call still uses the lists.
	}
	const TGuardValue<bool> Guard(bIsUpdating, true);

	if (Viewpoints.Num() == 0)
	{
		Viewpoints = GatherPawnViewpoints();
	}
	// Without pawns the list is still empty. The base class then does nothing, but the static
	// objects need the update so that significant ones get their loss.
	Super::Update(Viewpoints);
	UpdateStaticObjects(Viewpoints);
}

TArrayView<const FTransform> USignificanceManagerAccelerated::GatherPawnViewpoints()
{
	PawnViewpoints.Reset();
	for (FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		const APlayerController* Controller = It->Get();
		if (Controller && IsValid(Controller->GetPawn()))
		{
			PawnViewpoints.Add(Controller->GetPawn()->GetActorTransform());
		}
	}
	return PawnViewpoints;
}

void USignificanceManagerAccelerated::UpdateStaticObjects(TArrayView<const FTransform> Viewpoints)
{
	++UpdateNumber;
	IdsToReport.Reset();
	RemoveSomeDestroyedObjects();

	for (const int32 Id : SignificantIds)
	{
		// These are marked even if no viewpoint finds them, or an object that has left every range
		// would never get its loss.
		if (FindInGrid(Id))
		{
			MarkForReport(Id);
		}
	}
	AddNewObjectsToGrid();
	for (const FTransform& Viewpoint : Viewpoints)
	{
		Grid.ForEachContaining(Viewpoint.GetLocation(),
			[this](int32 Id, double DistanceSquared)
			{
				FStaticObject& Entry = MarkForReport(Id);
				// A negative distance means no hit yet, so it must not enter the minimum.
				// Viewpoints 300 and 200 units away give 90000, then 40000.
				Entry.NearestDistanceSquared = Entry.IsInRange() ? FMath::Min(Entry.NearestDistanceSquared, DistanceSquared) : DistanceSquared;
			});
	}

	// No callback runs until all distances are known, because callbacks may change the grid.
	SignificantIds.Reset();
	for (const int32 Id : IdsToReport)
	{
		// Both calls look the id up again, since a callback may have removed the object. An id
		// reused by a callback is not yet in the grid and is skipped.
		ReportSignificance(Id);
		ReportTickLevel(Id);
	}
}

void USignificanceManagerAccelerated::AddNewObjectsToGrid()
{
	for (int32 Index = 0; Index < NewIds.Num(); ++Index)
	{
		const int32 Id = NewIds[Index];
		if (!StaticObjects.IsValidIndex(Id) || StaticObjects[Id].bIsInGrid)
		{
			continue;
		}
		UObject* Object = StaticObjects[Id].Key.ResolveObjectPtr();
		if (!Object)
		{
			RemoveStaticObjectById(Id);
			continue;
		}

		const float Range = GetSignificanceRange(Object);
		const float TickExponent = GetTickExponent(Object);
		// Marking the object even when no viewpoint is near gets its first tick level reported,
		// and also a loss if it was significant before it was registered again.
		FStaticObject& Entry = MarkForReport(Id);
		Entry.Range = Range > 0.f ? Range : DefaultStaticRange;
		Entry.TickExponent = TickExponent > 0.f ? TickExponent : 1.f;
		Entry.NumTickLevels = GetIsTickManaged(Object) ? FMath::Max(GetNumTickLevels(Object), 0) : 0;
		Entry.bIsInGrid = true;
		Grid.Add(Id, GetObjectLocation(Object), Entry.Range);
	}
	NewIds.Reset();
}

void USignificanceManagerAccelerated::RemoveSomeDestroyedObjects()
{
	// An object that was destroyed without being removed would otherwise stay until a viewpoint comes near it.
	constexpr int32 NumPerUpdate = 16;
	const int32 End = FMath::Min(NextIdToSweep + NumPerUpdate, StaticObjects.GetMaxIndex());
	for (int32 Id = NextIdToSweep; Id < End; ++Id)
	{
		if (StaticObjects.IsValidIndex(Id) && !StaticObjects[Id].Key.ResolveObjectPtr())
		{
			RemoveStaticObjectById(Id);
		}
	}
	// With 40 slots the sweeps cover ids 0 to 15, 16 to 31 and 32 to 39, then start again at 0.
	NextIdToSweep = End < StaticObjects.GetMaxIndex() ? End : 0;
}

USignificanceManagerAccelerated::FStaticObject& USignificanceManagerAccelerated::MarkForReport(int32 Id)
{
	FStaticObject& Entry = StaticObjects[Id];
	if (Entry.UpdateNumber != UpdateNumber)
	{
		Entry.UpdateNumber = UpdateNumber;
		Entry.NearestDistanceSquared = -1.0;
		IdsToReport.Add(Id);
	}
	return Entry;
}

USignificanceManagerAccelerated::FStaticObject* USignificanceManagerAccelerated::FindInGrid(int32 Id)
{
	return StaticObjects.IsValidIndex(Id) && StaticObjects[Id].bIsInGrid ? &StaticObjects[Id] : nullptr;
}

void USignificanceManagerAccelerated::ReportSignificance(int32 Id)
{
	FStaticObject* Entry = FindInGrid(Id);
	if (!Entry)
	{
		return;
	}
	const bool bIsSignificant = Entry->IsInRange();
	if (bIsSignificant)
	{
		// Added before the check for a change, since an object that stays significant must be on
		// the list for the next update too.
		SignificantIds.Add(Id);
	}
	if (bIsSignificant == Entry->bIsSignificant)
	{
		return;
	}
	UObject* Object = Entry->Key.ResolveObjectPtr();
	if (!Object)
	{
		RemoveStaticObjectById(Id);
		return;
	}

	Entry->bIsSignificant = bIsSignificant;
	const FStaticObject Copy = *Entry; // The callbacks may move or remove the entry.
	SetIsSignificance(Object, bIsSignificant);
	if (bIsSignificant)
	{
		OnSignificanceGain(Object, Copy.PostSignificanceType);
	}
	else
	{
		OnSignificanceLoss(Object, Copy.PostSignificanceType);
	}
	if (Copy.PostSignificanceType != EPostSignificanceType::None && Copy.PostSignificanceFunction)
	{
		// This info lives only for the call and is not in the base class's lists. Its
		// GetSignificance stays -1; the rating is in the arguments.
		FManagedObjectInfo Info(Object, Copy.Tag, nullptr);
		Copy.PostSignificanceFunction(&Info, bIsSignificant ? 0.f : 1.f, bIsSignificant ? 1.f : 0.f, false);
	}
}

void USignificanceManagerAccelerated::ReportTickLevel(int32 Id)
{
	FStaticObject* Entry = FindInGrid(Id);
	if (!Entry || Entry->NumTickLevels == 0)
	{
		return;
	}
	const int32 TickLevel = Entry->CalculateTickLevel();
	if (Entry->TickLevel.IsSet() && Entry->TickLevel.GetValue() == TickLevel)
	{
		return;
	}
	Entry->TickLevel = TickLevel;
	if (UObject* Object = Entry->Key.ResolveObjectPtr())
	{
		OnSignificanceTickRateUpdate(Object, TickLevel, Entry->NumTickLevels);
	}
}

int32 USignificanceManagerAccelerated::FStaticObject::CalculateTickLevel() const
{
	if (!IsInRange())
	{
		return OutOfRangeTickLevel;
	}
	const float Remoteness = FMath::Pow((float)FMath::Sqrt(NearestDistanceSquared) / Range, TickExponent);
	// With range 10000, 4 levels and exponent 1, a distance of 2600 gives 0.26 * 4, cut to 1, and
	// so level 2. At the edge the result would be -1, which means out of range, so it is raised to
	// 0.
	return FMath::Max(NumTickLevels - 1 - (int32)(FMath::Min(Remoteness, 1.f) * (float)NumTickLevels), 0);
}

void USignificanceManagerAccelerated::DumpSignificanceDebugData() const
{
	UE_LOG(LogSignificanceManager, Log, TEXT("Static objects: %i"), StaticObjects.Num());
	for (const FStaticObject& Entry : StaticObjects)
	{
		// The range reads 0 until an update has first put the object in the grid.
		UE_LOG(LogSignificanceManager, Log, TEXT("%s (%s): range %.0f, %s"), *GetNameSafe(Entry.Key.ResolveObjectPtr()), *Entry.Tag.ToString(), Entry.Range,
			Entry.bIsSignificant ? TEXT("significant") : TEXT("not significant"));
	}
}
