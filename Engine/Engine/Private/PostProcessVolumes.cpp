/*
 * Keeps the world's post process volumes sorted by ascending priority, each listed once.
 */
#include "Engine/World.h"
#include "Interfaces/Interface_PostProcessVolume.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(Interface_PostProcessVolume)
#include UE_INLINE_GENERATED_CPP_BY_NAME(Scene)

void UWorld::InsertPostProcessVolume(IInterface_PostProcessVolume* InVolume)
{
	if (PostProcessVolumes.Contains(InVolume))
	{
		return;
	}
	const float Priority = InVolume->GetProperties().Priority;
	const int32 FirstHigher = PostProcessVolumes.IndexOfByPredicate(
		[Priority](const IInterface_PostProcessVolume* Each) { return Each->GetProperties().Priority > Priority; });
	// Equal priorities keep their order of insertion: a new 1 goes into 0, 1, 2 at index 2.
	PostProcessVolumes.Insert(InVolume, FirstHigher == INDEX_NONE ? PostProcessVolumes.Num() : FirstHigher);
}
