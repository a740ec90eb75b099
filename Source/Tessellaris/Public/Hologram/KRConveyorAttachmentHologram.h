#pragma once

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Hologram/KRFactoryHologram.h"
#include "Math/Interval.h"

#include "KRConveyorAttachmentHologram.generated.h"

class AKRBuildableConveyorAttachment;
class AKRBuildableConveyorBelt;

/**
 * The preview of a splitter or merger. It tries four placements in this order: in the place of another attachment, while the player snaps to
 * guidelines; on a belt, which is cut there; above or below another attachment; and on the free end of a belt or lift. Otherwise it stands freely.
 * Where it would hover inside a belt, it snaps to that.
 */
UCLASS()
class TESSELLARIS_API AKRConveyorAttachmentHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	AKRConveyorAttachmentHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TryUpgrade( const FHitResult& hitResult ) override { return mSnapToGuideLines && SetUpgradeTarget( hitResult.GetActor() ); }
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void PreHologramPlacement( const FHitResult& hitResult ) override;
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	AActor* GetUpgradedActor() const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;
	/** Attachments may overlap, but none is built into the place of another. Where two stand in one place already, each can still be replaced. */
	TSubclassOf<UKRConstructDisqualifier> GetConstructDisqualifierFromClearanceOverlap(
		const EClearanceOverlapResult& overlapResult, AActor* otherActor ) const override;
	float GetHologramHoverHeight() const override { return 100.f; }
	bool CanNudgeHologram() const override;
	int32 GetRotationStep() const override;
	/** On a belt, the place follows from the sent offset and not from the sent location. */
	void PostConstructMessageDeserialization() override;

	// AKRBuildableHologram
	bool ShouldActorBeConsideredForGuidelines( AActor* actor ) const override;

	/** The names of the two ports through which a belt passes. */
	static const FName mInputConnection1;
	static const FName mOutputConnection1;

protected:
	bool TakeUpgradeTargetFromMessage( AActor* target ) override { return SetUpgradeTarget( target ) || !target; }
	void CheckValidPlacement() override;
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;

private:
	/** Takes the actor's place if it is an attachment of another class with as many ports. Returns false, and has no target, if it is not. */
	bool SetUpgradeTarget( AActor* actor );

	/** Returns false near a free end of the belt, which is left to TrySnapToFreeConnection. */
	bool TrySnapToBelt( AKRBuildableConveyorBelt& belt, const FVector& aim );
	/**
	 * Returns the offsets on mSnappedConveyor at which a piece of it remains between the attachment and another attachment or a building behind it. So an
	 * attachment hands its items only to conveyors, as a smart splitter must, and the belt can be joined again when one of two neighbours is dismantled.
	 */
	FFloatInterval GetOffsetsWithinBelt() const;
	/** Stands the hologram on mSnappedConveyor at mSnappedConveyorOffset or the nearest offset that is possible, facing along the belt. */
	void MoveOntoBelt();
	void StackOn( AKRBuildableConveyorAttachment& attachment, const FVector& aim );

	UKRFactoryConnectionComponent* FindFreeConnection( const FHitResult& hitResult ) const;
	bool TrySnapToFreeConnection( const FHitResult& hitResult );
	/** Moves the hologram so that its own port lies on the target and faces it. The aim chooses the side of a snap point. */
	void SnapToConnection( const UKRFactoryConnectionComponent& target, const UKRFactoryConnectionComponent& own, const FVector& aim );

	void ClearSnappedConveyor();
	void ClearSnappedConnection();

	void CheckUpgradeConnections();
	void CheckTurn();
	/** Returns whether the ground or a floor separates the hologram from the attachment below which it is stacked. */
	bool IsStackedIntoFloor() const;
	/** Returns whether the belt or the connection that the hologram has snapped to, if any, can still be joined. */
	bool IsSnapTargetAvailable() const;

	void JoinIntoBelt( AKRBuildable& attachment ) const;

	/** The belt's directions this far before and behind the hologram must differ by less than mMaxValidTurnAngle degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Attachment" )
	float mMaxValidTurnOffset = 240.f;

	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Attachment" )
	float mMaxValidTurnAngle = 3.f;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildableConveyorBelt> mSnappedConveyor;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableConveyorAttachment> mUpgradedConveyorAttachment;

	/** The free end of a belt or lift that the hologram has snapped to. */
	UPROPERTY( CustomSerialization )
	TObjectPtr<UKRFactoryConnectionComponent> mSnappedConnection;

	/** The directions that the building's class gives the hologram's ports, in their order. */
	TArray<EFactoryConnectionDirection> mPortDirections;

	/** The index of the hologram's port that lies on mSnappedConnection, or INDEX_NONE. */
	UPROPERTY( Replicated, CustomSerialization )
	int8 mSnappingConnectionIndex = INDEX_NONE;

	/** The distance along mSnappedConveyor; 0 without a belt. */
	UPROPERTY( Replicated, CustomSerialization )
	float mSnappedConveyorOffset = 0.f;
};
