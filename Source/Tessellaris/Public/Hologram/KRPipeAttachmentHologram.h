#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRPipeAttachmentHologram.generated.h"

class AKRBuildablePipeBase;

UENUM( BlueprintType )
enum class EPipeAttachmentBuildStep : uint8
{
	PABS_PlacementAndDirection,
	PABS_AdjustRotation, // The attachment sits on a pipe, and scrolling turns it around that pipe.
};

/**
 * The preview of a building that sits on a pipe. It also snaps to the connections of attachment targets, to walls and to foundations.
 *
 * A subclass names the kind of pipe and of target, and links the new building in ConfigureComponents. A snapped connection goes before a snapped pipe.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRPipeAttachmentHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	/** The names of the two connections through which the pipe enters and leaves an attachment. */
	static const FName mConnection0;
	static const FName mConnection1;

	AKRPipeAttachmentHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	/** In the first step this also chooses the next own connection to snap with, whichever way the player scrolls. */
	void ScrollRotate( int32 delta, int32 step ) override;
	int32 GetRotationStep() const override;
	float GetHologramHoverHeight() const override { return 175.f; }
	bool CanNudgeHologram() const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;

protected:
	// AKRHologram and AKRBuildableHologram
	bool AreConstructMessageValuesValid() const override;
	void LimitConstructMessageValues() override;
	void PostConstructMessageDeserialization() override;
	bool IsValidHitActor( AActor* hitActor ) const override;
	void CheckValidPlacement() override;
	void CheckBlueprintCommingling() override;
	bool ShouldActorBeConsideredForGuidelines( AActor* actor ) const override;

	/** Returns whether the attachment is joined to an end of this pipe if it is built where it hovers. */
	virtual bool MeetsEndOf( const AKRBuildablePipeBase& pipe ) const { return false; }

	/**
	 * Moves the attachment a little along the snapped pipe, to where its side connections meet pipes that were left there. A player puts it back by eye, and
	 * otherwise it would only look joined to them.
	 */
	virtual void MoveToSidePipes() {}

	/** Forgets everything that the hologram was snapped to. */
	void ClearSnap();

	/** Looks for a free connection near a location, and stores the result. If there is one, the location becomes its own and the direction faces it. */
	void TrySnapToConnection( float radius, FVector& location, FVector& direction );

	/** Returns the rotation along a direction on a pipe, turned by the scroll rotation about mRotationAxis. Only with mayTurnAboutUp does the axis Z count. */
	FRotator GetRotationOnPipe( const FVector& direction, const FVector& up, bool mayTurnAboutUp ) const;

	/** Returns the own connection that snaps; null if the hologram has none. */
	UKRPipeConnectionComponentBase* GetSnapConnection() const;

	/** Links the new building to the snapped connection, unless that is a snap point. */
	void LinkToSnappedConnection( AKRBuildable& building ) const;

	/** Returns whether the building's connection 0 lies further along the snapped pipe than its connection 1. */
	bool FacesAgainstSnappedPipe( const UKRPipeConnectionComponentBase* connection0, const UKRPipeConnectionComponentBase* connection1 ) const;

	/** The kind of pipe that the hologram snaps onto. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	TSubclassOf<AKRBuildablePipeBase> mBasePipeClass;

	/** The interface of the buildings that offer their connections to the hologram. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	TSubclassOf<UInterface> mPipeAttachmentInterfaceClass;

	UPROPERTY()
	EPipeAttachmentBuildStep mBuildStep = EPipeAttachmentBuildStep::PABS_PlacementAndDirection;

	/** The pipe must bend by less than mMaxValidTurnAngle degrees between this far before the attachment and this far after it. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	float mMaxValidTurnOffset = 140.f;

	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	float mMaxValidTurnAngle = 3.f;

	/** What scrolling changes on a pipe: X the pitch, Y the roll and Z the yaw. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	TEnumAsByte<EAxis::Type> mRotationAxis = EAxis::Z;

	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	bool mIncrementSnappedConnectionOnScroll = true;

	/** The offset from a grid point of a wall: X along the wall and Y up its face. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	FVector2D mWallSnapOffset = FVector2D( 0.0, 75.0 );

	UPROPERTY( EditDefaultsOnly, Category = "Pipe Attachment" )
	bool mHasPipeRotationBuildStep = true;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildablePipeBase> mSnappedPipe;

	/** The hologram's own connections. */
	UPROPERTY()
	TArray<TObjectPtr<UKRPipeConnectionComponentBase>> mPipeConnectionComponents;

	/** Which of them snaps. */
	UPROPERTY( Replicated, CustomSerialization )
	int32 mSnapConnectionIndex = 0;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<UKRPipeConnectionComponentBase> mSnappedConnectionComponent;

	/** The distance along the snapped pipe. */
	UPROPERTY( Replicated, CustomSerialization )
	float mSnappedPipeOffset = 0.f;

	/** The hologram's up vector at the start of the rotation step. */
	UPROPERTY()
	FVector mSavedUpVector = FVector::ZeroVector;

private:
	bool IsInRotationStep() const { return mBuildStep == EPipeAttachmentBuildStep::PABS_AdjustRotation; }
	bool IsAttachmentTarget( const AActor* actor ) const;
	/** Returns the pipe of the kind that the hologram snaps onto whose middle runs nearest to the location, within half a metre, or null. */
	AKRBuildablePipeBase* FindPipeThrough( const FVector& location ) const;
	/** Returns the pipe inside which the attachment hovers without being joined to it, or null. */
	AKRBuildablePipeBase* FindUnjoinedPipe() const;
	/** A hologram without connections has none to name, so any index will do for it. */
	bool IsSnapConnectionIndexValid() const { return mPipeConnectionComponents.IsEmpty() || mPipeConnectionComponents.IsValidIndex( mSnapConnectionIndex ); }

	// The ways to snap.
	void SnapToPipe( AKRBuildablePipeBase& pipe, const FVector& aim );
	bool TrySnapToAttachmentTarget( const FVector& aim );
	void SnapAgainstWall( AKRBuildableWall& wall, const FHitResult& hitResult );
	void SnapOntoFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
	void TurnAroundPipe();

	/** Moves the location onto the best guideline, if the player asks for guidelines and there is one. */
	bool TrySnapToGuideline( FVector& location );

	void CheckSnappedPipe();

	/** The pipe that was last reported as one that cannot be cut. */
	TWeakObjectPtr<AKRBuildablePipeBase> mReportedPipe;
};
