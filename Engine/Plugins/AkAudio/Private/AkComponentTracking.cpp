/*
 * Logs the sound components of a world to help find out who creates too many of them or leaves
 * them without a place. Both reports start from FindSoundComponents and only read the components.
 */
#include "AkComponentTracking.h"

#include "AkComponent.h"
#include "GameFramework/Actor.h"
#include "UObject/UObjectIterator.h"

DEFINE_LOG_CATEGORY_STATIC(LogAkTracking, Log, All);

static TArray<const UAkComponent*> FindSoundComponents(const UWorld* World)
{
	TArray<const UAkComponent*> Components;
	for (TObjectIterator<UAkComponent> It; It; ++It)
	{
		// The iterator visits every loaded object of the class, including templates and the
		// components of other worlds.
		if (IsValid(*It) && !It->IsTemplate() && It->GetWorld() == World)
		{
			Components.Add(*It);
		}
	}
	return Components;
}

void FAkComponentTracking::TrackComponents(const UWorld* World, bool bByClass)
{
	struct FCount
	{
		int32 Num = 0;
		int32 NumPlaying = 0;
	};
	const TArray<const UAkComponent*> Components = FindSoundComponents(World);
	TMap<FString, FCount> Counts;
	for (const UAkComponent* Component : Components)
	{
		const AActor* Owner = Component->GetOwner();
		// Components without an owner share the entry "None" in both modes, since GetNameSafe
		// returns that for null.
		FCount& Count = Counts.FindOrAdd(Owner && bByClass ? Owner->GetClass()->GetName() : GetNameSafe(Owner));
		++Count.Num;
		// Adds 1 for a component that plays something and 0 otherwise.
		Count.NumPlaying += Component->HasActiveEvents();
	}
	Counts.ValueSort([](const FCount& A, const FCount& B) { return A.Num > B.Num; });

	UE_LOG(LogAkTracking, Log, TEXT("Sound components by %s: %d"), bByClass ? TEXT("class of owner") : TEXT("owner"), Components.Num());
	for (const TPair<FString, FCount>& Count : Counts)
	{
		UE_LOG(LogAkTracking, Log, TEXT("  %d %s (%d playing)"), Count.Value.Num, *Count.Key, Count.Value.NumPlaying);
	}
}

void FAkComponentTracking::TrackComponentsWithNoPositionOrOwner(const UWorld* World)
{
	TArray<const UAkComponent*> Components = FindSoundComponents(World);
	// Keeps those without an owner, and those that are unattached and exactly at the origin. An
	// attached component counts as placed even at the origin.
	Components.RemoveAll(
		[](const UAkComponent* Component) { return Component->GetOwner() && (Component->GetAttachParent() || !Component->GetComponentLocation().IsZero()); });

	UE_LOG(LogAkTracking, Log, TEXT("Sound components without a position or an owner: %d"), Components.Num());
	for (const UAkComponent* Component : Components)
	{
		UE_LOG(LogAkTracking, Log, TEXT("  %s"), *Component->GetPathName());
	}
}
