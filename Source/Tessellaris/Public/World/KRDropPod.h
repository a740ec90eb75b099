#pragma once

#include "GameFramework/Actor.h"
#include "Misc/Guid.h"
#include "Save/KRSaveInterface.h"
#include "KRDropPod.generated.h"

class AKRBuildableWire;
class AKRItemPickup_Spawnable;
class UKRCircuitConnectionComponent;

/** A wire to a drop pod, which a save stores with the pod. */
USTRUCT()
struct TESSELLARIS_API FKRCachedConnectedWire
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableWire> mConnectedWire;

	/** The connection at the wire's other end. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRCircuitConnectionComponent> mOtherConnection;
};

/** A crashed pod with loot around it. It owns the drops that it scatters. */
UCLASS( Abstract )
class TESSELLARIS_API AKRDropPod : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

	// TODO(World): the pod's loot and cost, opening and looting it, and filling the other saved fields.

public:
	void BeginPlay() override;
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns the identifier that the level gives the pod, by which the scannable subsystem knows it. */
	const FGuid& GetDropPodGuid() const { return mDropPodGuid; }
	/** Returns whether a player has taken something out of the pod. */
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	bool HasBeenLooted() const { return mHasBeenLooted; }

protected:
	UPROPERTY( SaveGame )
	bool mSpawnedDebris = false;

	UPROPERTY( SaveGame )
	bool mHasBeenOpened = false;

	UPROPERTY( SaveGame )
	TArray<TObjectPtr<AKRItemPickup_Spawnable>> mSpawnedPickups;

	UPROPERTY( SaveGame )
	TArray<FKRCachedConnectedWire> mCachedConnectedWires;

	UPROPERTY( SaveGame )
	bool mIsDismantled = false;

	UPROPERTY( SaveGame )
	bool mHasBeenLooted = false;

	UPROPERTY( EditInstanceOnly, Category = "Drop Pod" )
	FGuid mDropPodGuid;
};
