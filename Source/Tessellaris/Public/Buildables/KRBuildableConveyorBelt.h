#pragma once

#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRSplineBuildableInterface.h"
#include "KRBuildableConveyorBelt.generated.h"

class UAkAudioEvent;
class UKRSoundSplineComponent;
class UPhysicalMaterial;
class UStaticMeshComponent;

/**
 * A conveyor that follows a spline, from its input at the first point to its output at the last.
 *
 * A belt stands unrotated, and its shape never changes once it has begun play: Split, Merge and Respline replace the actor.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableConveyorBelt : public AKRBuildableConveyorBase, public IKRSplineBuildableInterface
{
	GENERATED_BODY()

public:
	/** The half extent and the offset of the collision boxes along the spline. */
	static const FVector COLLISION_EXTENT;
	static const FVector COLLISION_OFFSET;

	AKRBuildableConveyorBelt();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void PostSerializedFromBlueprint( bool isBlueprintWorld = false ) override;
	bool VerifyDefaults( FString& out_message ) override;

	// --- Shape ---

	UKRConnectionComponent* GetSplineConnection0() const override;
	UKRConnectionComponent* GetSplineConnection1() const override;
	const TArray<FSplinePointData>& GetSplinePointData() const override { return mSplineData; }
	TArray<FSplinePointData>* GetMutableSplinePointData() override { return &mSplineData; }
	float GetMeshLength() const override { return mMeshLength; }
	UStaticMesh* GetSplineMesh() const override { return mMesh; }
	USplineComponent* GetSplineComponent() const override { return mSplineComponent; }

	float FindOffsetClosestToLocation( const FVector& location ) const override;
	void GetLocationAndDirectionAtOffset( float offset, FVector& out_location, FVector& out_direction ) const override;

	/** Gives the two ports their directions and places them at the ends of the spline points. A new belt needs this before it can be linked. */
	void SetupConnections();

	/** Returns the velocity with which the belt carries an actor that stands on it; zero on the belt's edge. */
	FVector GetVelocityForBase( const AActor* basedActor, const UPrimitiveComponent* baseComponent ) const;

	/**
	 * Appends one soft clearance box for each straight stretch of the spline, relative to the transform.
	 * With a maxDistance that is not negative, it stops after the stretch that reaches this distance.
	 */
	static void CreateClearanceData( const USplineComponent* splineComponent, const TArray<FSplinePointData>& splinePoints, const FTransform& transform,
		TArray<FKRClearanceData>& out_clearanceData, float maxDistance = -1.f );

	// --- Replacing belts. Server only. The new belts take over the links and the items, and the old ones are dismantled. ---

	/** Cuts a belt in two and returns the upstream and the downstream half. Returns nothing, and changes nothing, if the offset is not on the belt. */
	UFUNCTION( BlueprintCallable, Category = "Conveyor" )
	static TArray<AKRBuildableConveyorBelt*> Split( AKRBuildableConveyorBelt* conveyor, float offset, bool connectNewConveyors );

	/** Joins two or more belts of one class that are linked in this order, upstream first. Returns null, and changes nothing, if they are not. */
	UFUNCTION( BlueprintCallable, Category = "Conveyor" )
	static AKRBuildableConveyorBelt* Merge( TArray<AKRBuildableConveyorBelt*> conveyors );

	/** Replaces a belt by one of another shape. The items keep their offsets; the customization is not carried over. */
	UFUNCTION( BlueprintCallable, Category = "Conveyor" )
	static AKRBuildableConveyorBelt* Respline( AKRBuildableConveyorBelt* conveyor, const TArray<FSplinePointData>& newSplineData );

	/** Moves the items to the belt that replaces this one. That belt also replaces the slower pieces of the line beside it that attachments and lifts hide. */
	void Upgrade_Implementation( AActor* newActor ) override;

	/** Returns the hidden pieces that are replaced together with this belt, which are those slower than the speed. Their price is part of the upgrade's. */
	TArray<AKRBuildableConveyorBelt*> FindHiddenBelts( float speed ) const;

	// --- Dismantling ---

	FVector GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const override;
	int32 GetDismantleRefundReturnsMultiplier() const override { return GetCostMultiplierForLength( mLength, mMeshLength ); }
	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override;

	// --- Significance and visuals ---

	float GetSignificanceRange() override;
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;

	/** A belt has no instance data of its class: its instances follow from its spline. */
	bool DoesContainLightweightInstances_Native() const override { return mMesh != nullptr; }
	TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const override { return SetupAbstractInstances( mCustomizationData ); }
	void OnSkinCustomizationApplied_Implementation( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin ) override;
	/** A skin is part of each instance, so a new skin replaces the instances. */
	void ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData ) override;

	/** Returns the pieces in which the belt is drawn. Their custom data tells the material how to bend each piece. */
	virtual TArray<FInstanceData> SetupAbstractInstances( const FFactoryCustomizationData& customizationData ) const;

protected:
	void GenerateCachedClearanceData( TArray<FKRClearanceData>& out_data ) const override;

	FTransform GetItemTransform( float offset ) const override;
	const UPrimitiveComponent* GetVisibilityMesh() const override;
	void TickSingleItemTransform( const FConveyorBeltItem& item, FItemInstanceCounts& counts ) override;

	/** The mesh that is repeated along the spline. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	TObjectPtr<UStaticMesh> mMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	TObjectPtr<UStaticMesh> mCollisionProxyMesh;

	/** The length of mMesh. A belt costs its recipe once for each such length. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	float mMeshLength = 0.f;

	/** The shape, in the actor's space. */
	UPROPERTY( SaveGame, Replicated )
	TArray<FSplinePointData> mSplineData;

	/** Built from mSplineData when the belt begins play. */
	UPROPERTY( EditAnywhere, Category = "Conveyor Belt" )
	TObjectPtr<USplineComponent> mSplineComponent;

	/** Created when the belt first becomes significant. */
	UPROPERTY( EditAnywhere, Category = "Audio" )
	TObjectPtr<UKRSoundSplineComponent> mSoundSplineComponent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mSplineAudioEvent;

	UPROPERTY( EditAnywhere, Category = "Conveyor Belt" )
	TObjectPtr<UStaticMeshComponent> mVisibilityMeshComponent;

	/** The surface of the collision boxes. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	TObjectPtr<UPhysicalMaterial> PhysicalMaterial;

private:
	/** What the hidden pieces had cost that were replaced together with this belt. It is refunded with the belt. */
	UPROPERTY()
	TArray<FInventoryStack> mHiddenReturns;

	/** Fits the visibility box around the spline. */
	void UpdateVisibilityMesh();
};
