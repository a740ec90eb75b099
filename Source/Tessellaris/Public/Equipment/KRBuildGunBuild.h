#pragma once

#include "Engine/HitResult.h"
#include "Equipment/KRBuildGun.h"

#include "KRBuildGunBuild.generated.h"

class AKRHologram;
class UBoxComponent;
class UKRBlueprintDescriptor;
class UPrimitiveComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnHologramLockStateChanged, AKRHologram*, hologram, bool, locked );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnHologramNudgeOffsetChanged, AKRHologram*, hologram, const FVector&, offset );

/** The state in which the build gun holds a hologram and builds it. */
UCLASS()
class TESSELLARIS_API UKRBuildGunStateBuild : public UKRBuildGunState
{
	GENERATED_BODY()

public:
	// TODO(Equipment): the hologram and its frame, the construct request, and choosing a blueprint.

	UKRBlueprintDescriptor* GetActiveBlueprintDescriptor() const { return mActiveBlueprintDescriptor; }

	// TODO(Equipment): binding the input of a locked hologram, and sending a client's nudge offset to the server.
	void OnHologramLockStateChanged( AKRHologram* hologram, bool locked ) { OnHologramLockStateChangedDelegate.Broadcast( hologram, locked ); }
	void OnHologramNudgeOffsetChanged( AKRHologram* hologram, const FVector& offset ) { OnHologramNudgeOffsetChangedDelegate.Broadcast( hologram, offset ); }

	// TODO(Equipment): showing how far the row or the beam has grown.
	void OnZoopUpdated( float currentZoop, float maxZoop, const FVector& zoopLocation ) {}

	// TODO(Equipment): showing the clearance boxes, the connections and the attachment points of the buildings in the detector.
	/** Keeps the hologram that owns the detector told of the buildings in it. */
	void OnClearanceDetectorAdded( UBoxComponent* detector );

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnHologramLockStateChanged OnHologramLockStateChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnHologramNudgeOffsetChanged OnHologramNudgeOffsetChangedDelegate;

private:
	UFUNCTION()
	void BeginClearanceDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex,
		bool fromSweep, const FHitResult& sweepResult );

	UFUNCTION()
	void EndClearanceDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex );

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mActiveBlueprintDescriptor;
};
