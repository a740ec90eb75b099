#pragma once

#include "Buildables/KRBuildableConveyorBase.h"
#include "KRBuildableConveyorLift.generated.h"

class AKRBuildablePassthrough;
class UStaticMeshComponent;
struct FRenderTransform;

/** The meshes from which all lifts of one class are put together. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRBuildableConveyorLiftSparseData : public UObject
{
	GENERATED_BODY()

public:
	/** The height of one middle segment. */
	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	float mMeshHeight = 200.f;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mBottomMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mMidMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mHalfMidMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mTopMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mBellowMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mJointMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mShelfMesh;
};

/**
 * A conveyor that carries items straight up or down. Each of its ends either opens sideways or sits in a floor hole.
 *
 * The bottom end is always the actor's own, and the top end the one at mTopTransform, even if that lies lower. Set the shape before it begins play.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableConveyorLift : public AKRBuildableConveyorBase
{
	GENERATED_BODY()

public:
	/** Half the width and half the depth of the clearance. */
	static const FVector2D CLEARANCE_EXTENT_2D;

	// The indices of the two ends.
	static constexpr int32 BottomEnd = 0;
	static constexpr int32 TopEnd = 1;

	AKRBuildableConveyorLift();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void Upgrade_Implementation( AActor* newActor ) override;
	void Dismantle_Implementation() override;
	int32 GetDismantleRefundReturnsMultiplier() const override { return GetCostMultiplierForLength( GetHeight(), mMeshHeight ); }
	bool ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const override;

	bool DoesContainLightweightInstances_Native() const override { return mConveyorLiftSparesDataCDO != nullptr; }
	/** Returns the bellows of the open ends, followed by the segments from the bottom end to the top end. */
	TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const override;

	// --- Shape ---

	const FTransform& GetTopTransform() const { return mTopTransform; }
	void SetTopTransform( const FTransform& topTransform );
	/** Returns the distance between the two ends, which is never negative. */
	float GetHeight() const { return static_cast<float>( FMath::Abs( mTopTransform.GetTranslation().Z ) ); }

	bool GetIsReversed() const { return mIsReversed; }
	void SetIsReversed( bool isReversed ) { mIsReversed = isReversed; }

	/** Returns the floor hole in which an end sits, or null if the end is open. */
	AKRBuildablePassthrough* GetSnappedPassthrough( int32 end ) const;
	void SetSnappedPassthrough( int32 end, AKRBuildablePassthrough* passthrough );
	UKRFactoryConnectionComponent* GetConnectionAtEnd( int32 end ) const { return end == GetInputEnd() ? mConnection0 : mConnection1; }

	/** Gives the two ports their directions and places them at the ends. A new lift needs this before it can be linked. */
	void SetupConnections();

	float FindOffsetClosestToLocation( const FVector& location ) const override;
	void GetLocationAndDirectionAtOffset( float offset, FVector& out_location, FVector& out_direction ) const override;
	/** Measure at the bottom end and at the top end, whichever of them is the input. */
	float GetDistanceBetweenFirstConnection() const override;
	float GetDistanceBetweenLastConnection() const override;

	/** Returns the clearance box of a lift of this signed height, relative to the lift. */
	static FBox FitClearance( float height, float meshHeight, const FVector2D& extent2D, const FVector& extraExtent, bool bottomInPassthrough,
		bool overriddenShift, bool overrideShift );

	// --- Item visuals ---

	/** Also shows a shelf under each item. */
	void BuildStaticItemInstances() override;

	/** Returns the world transform with which the item renderer draws an item at an offset on the lift. */
	FRenderTransform GetItemRenderTransform( float offset ) const;
	/** Returns the direction in which items travel: straight up or straight down. */
	const FVector3f& GetItemRenderDirection() const { return mItemRenderDirection; }

protected:
	// The holograms take their meshes from here.
	friend class AKRBlueprintHologram;
	friend class AKRConveyorLiftHologram;

	FTransform GetItemTransform( float offset ) const override;
	const UPrimitiveComponent* GetVisibilityMesh() const override;
	void TickSingleItemTransform( const FConveyorBeltItem& item, FItemInstanceCounts& counts ) override;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UKRBuildableConveyorLiftSparseData> mConveyorLiftSparesDataCDO;

	/** The height of one segment for cost and clearance. The instances use the height and the meshes of the sparse data. */
	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	float mMeshHeight = 200.f;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mBottomMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mMidMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mHalfMidMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mTopMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mBellowMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mJointMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	TObjectPtr<UStaticMesh> mShelfMesh;

	/** The top end, relative to the actor. Its Z is negative for a lift that runs down from its actor. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_TopTransform )
	FTransform mTopTransform;

	/** Whether items enter at the top end. */
	UPROPERTY( SaveGame, Replicated )
	bool mIsReversed = false;

	/** Whether the middle segments are mirrored when items travel downward. */
	UPROPERTY( EditDefaultsOnly, Category = "Lift" )
	bool mFlipMeshOnReverse = false;

	/** The floor holes at the bottom end and at the top end. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_SnappedPassthroughs )
	TArray<TObjectPtr<AKRBuildablePassthrough>> mSnappedPassthroughs;

	/** For the input and the output, the connector clearance of the linked port; 0 if there is none or it belongs to a conveyor. */
	UPROPERTY( Replicated )
	float mOpposingConnectionClearance[ 2 ] = {};

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mVisibilityComponent;

	/** The frame in which items are drawn: its scaled axes, the world location at which items enter, and their direction of travel. */
	FVector3f mItemRenderRotation[ 3 ];
	FVector3f mItemRenderOrigin;
	FVector3f mItemRenderDirection;

private:
	UFUNCTION()
	void OnRep_TopTransform();
	UFUNCTION()
	void OnRep_SnappedPassthroughs();

	int32 GetInputEnd() const { return mIsReversed ? TopEnd : BottomEnd; }
	int32 GetOutputEnd() const { return mIsReversed ? BottomEnd : TopEnd; }
	/** Returns the transform of an end, relative to the actor. */
	const FTransform& GetEndTransform( int32 end ) const { return end == TopEnd ? mTopTransform : FTransform::Identity; }
	FVector GetEndLocationInWorld( int32 end ) const { return GetActorTransform().TransformPosition( GetEndTransform( end ).GetTranslation() ); }

	/** Returns the direction in which items travel, relative to the actor; zero for a lift without height. */
	FVector GetTravelDirection() const;

	/** Claims the space of the lift, which is shorter above a floor hole. */
	void SetupClearance();
	void SetupConnection( int32 end, const FVector& facingInPassthrough, float& out_opposingClearance );
	void CacheItemRenderFrame();

	void AppendBellow( int32 end, float opposingClearance, TArray<FInstanceData>& out_instances ) const;
	TArray<FInstanceData> MakeSegments() const;
};
