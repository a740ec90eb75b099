#pragma once

#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "KRCrashSiteDebris.generated.h"

class AKRDropPod;

/** The scene around a drop pod. It holds the places over which the pod scatters its loot. */
UCLASS()
class TESSELLARIS_API AKRCrashSiteDebris : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRCrashSiteDebris();

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns the places of the loot, relative to the root component. */
	const TArray<FTransform>& GetItemDropSpawnLocations() const { return mSavedItemDropSpawnLocations; }

protected:
	UPROPERTY( EditInstanceOnly, Category = "Crash Site" )
	TSoftObjectPtr<AKRDropPod> mLinkedDropPod;

	/** The wreckage of this crash site. */
	UPROPERTY( EditInstanceOnly, Category = "Crash Site" )
	TArray<TSoftObjectPtr<AActor>> mSavedSimulatedDebrisActors;

	UPROPERTY( EditInstanceOnly, Category = "Crash Site" )
	TArray<FTransform> mSavedItemDropSpawnLocations;
};
