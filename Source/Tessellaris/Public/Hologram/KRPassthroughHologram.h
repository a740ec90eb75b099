#pragma once

#include "Hologram/KRFactoryHologram.h"

#include "KRPassthroughHologram.generated.h"

class AKRBuildablePassthroughBase;

/** The preview of a hole through a floor. It must snap to a foundation, and is as long as the floor is thick there. */
UCLASS()
class TESSELLARIS_API AKRPassthroughHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	/** Moves the hologram into the middle of the hit foundation, or of the stack that it belongs to. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	/** Also measures the floor at the new place. */
	void SetHologramNudgeLocation() override;
	/** Measures the floor again, because the thickness is not for the client to say and the pierced foundations are not sent. */
	void PostConstructMessageDeserialization() override;
	int32 GetBaseCostMultiplier() const override;
	void GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;

protected:
	void LimitConstructMessageValues() override;
	void CheckValidPlacement() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	/** Fits the meshes, the clearance box and the clearance detector to the thickness. */
	virtual void RebuildMeshesAndUpdateClearance();

	UFUNCTION()
	void OnRep_SnappedBuildingThickness();

	/** Appends the foundations that lie a little way from the location in the direction. */
	void OverlapCheckFoundations(
		const FVector& location, const FQuat& rotation, const FVector& direction, TArray<AKRBuildableFoundation*>& out_foundations ) const;

	/**
	 * Walks from the middle of a foundation through those that are stacked on it in the direction, at each level as far as the thickest reaches.
	 * Gives the distance that it has covered beyond the first foundation, and adds those that it meets to the list.
	 */
	void TryExtendInWorldDirection( const FVector& location, const FQuat& rotation, const FVector& direction, const AKRBuildableFoundation* start,
		float& out_thickness, TArray<TObjectPtr<AKRBuildableFoundation>>& foundations ) const;

	/** A floor of this thickness or more is refused. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Passthrough" )
	float mMaxPassthroughLength = 5600.f;

	/** Whether the hole also goes through the foundations that are stacked above and below the one that the player aims at. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Passthrough" )
	bool mAllowMultiFoundationPassThrough = false;

	/** The length of the hole. */
	UPROPERTY( ReplicatedUsing = OnRep_SnappedBuildingThickness, CustomSerialization )
	float mSnappedBuildingThickness = 0.f;

	/** The bottom cap, the middle pieces and the top cap, in this order. */
	UPROPERTY()
	TArray<TObjectPtr<UStaticMeshComponent>> mMeshComponents;

	/** All foundations that the hole goes through. */
	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableFoundation>> mSnappedFoundations;

	FKRClearanceData mOwnClearanceData;

	/** The default object of the build class, from BeginPlay on. */
	UPROPERTY()
	TObjectPtr<AKRBuildablePassthroughBase> mDefaultPassthrough;

private:
	/** Measures the floor at a location on a foundation, whose height does not matter, and places the hologram in the middle of it. */
	void PierceFloor( AKRBuildableFoundation& foundation, const FVector& location, const FQuat& rotation );
	void LeaveFloor();
};

/** The preview of a hole for a pipe. Its two connectors, if the building has them, lie at its ends and join the pipes that end there. */
UCLASS()
class TESSELLARIS_API AKRPassthroughPipeBaseHologram : public AKRPassthroughHologram
{
	GENERATED_BODY()

public:
	AKRPassthroughPipeBaseHologram() { mMaxPassthroughLength = 10000.f; }

protected:
	void RebuildMeshesAndUpdateClearance() override;
	/** Joins the pipes. The connectors that content adds to the building do not exist before its spawn is finished. */
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;
};

/** The preview of a hole for a hypertube. */
UCLASS()
class TESSELLARIS_API AKRPassthroughPipeHyperHologram : public AKRPassthroughPipeBaseHologram
{
	GENERATED_BODY()
};
