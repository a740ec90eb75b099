#pragma once

#include "Buildables/KRBuildable.h"
#include "Buildables/KRSplineBuildableInterface.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildablePipeBase.generated.h"

class AKRBuildablePassthrough;
class UInstancedSplineMeshComponent;
class UKRPipeConnectionComponentBase;
class UMaterialInterface;
class UPhysicalMaterial;

/**
 * The shape that pipelines and hypertubes share: a spline between two connections, with its collision, clearance and meshes.
 *
 * Set the spline points before the pipe begins play. A pipe never changes shape afterwards; it is replaced by new pipes.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipeBase : public AKRBuildable, public IKRSignificanceInterface, public IKRSplineBuildableInterface
{
	GENERATED_BODY()

public:
	/** The half extent and the offset of the collision boxes. */
	static const FVector COLLISION_EXTENT;
	static const FVector COLLISION_OFFSET;

	/** How many pieces of the mesh cost the recipe once. */
	static constexpr float PIPE_COST_LENGTH_MULTIPLIER = 2.f;

	AKRBuildablePipeBase();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildable
	void PostSerializedFromBlueprint( bool isBlueprintWorld = false ) override;
	void Upgrade_Implementation( AActor* newActor ) override;
	void Dismantle_Implementation() override;
	int32 GetDismantleRefundReturnsMultiplier() const override { return GetCostMultiplierForLength( mLength, PIPE_COST_LENGTH_MULTIPLIER * mMeshLength ); }
	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override;
	bool ShouldBeConsideredForBase_Implementation() override { return false; }
	bool ShouldBlockGuidelinePathForHologram( const AKRHologram* hologram ) const override { return false; }
	bool DoesContainLightweightInstances_Native() const override { return true; }
	TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const override { return SetupAbstractInstances( mCustomizationData ); }
	void ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData ) override;
	void OnSkinCustomizationApplied_Implementation( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override { mIsSignificant = true; }
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	void SetupForSignificance() override { mCachedBounds = CalculateBounds(); }
	float GetSignificanceRange() override { return static_cast<float>( GetSplineBoundingBox().GetExtent().GetMax() ) + 2500.f; }

	// IKRSplineBuildableInterface
	UKRConnectionComponent* GetSplineConnection0() const override;
	UKRConnectionComponent* GetSplineConnection1() const override;
	const TArray<FSplinePointData>& GetSplinePointData() const override { return mSplineData; }
	TArray<FSplinePointData>* GetMutableSplinePointData() override { return &mSplineData; }
	float GetMeshLength() const override { return mMeshLength; }
	UStaticMesh* GetSplineMesh() const override { return mMesh; }
	USplineComponent* GetSplineComponent() const override { return mSplineComponent; }

	/** Returns the class that tells which kind of pipe this is. */
	UFUNCTION( BlueprintNativeEvent, Category = "Pipe" )
	UClass* GetConnectionType();

	UFUNCTION( BlueprintPure, Category = "Significance" )
	bool GetIsSignificant() const { return mIsSignificant; }

	UMaterialInterface* GetSplineMeshMaterial() const { return mSplineMeshMaterial; }
	/** Returns the length of the spline, once the pipe has begun play. */
	float GetLength() const { return mLength; }
	UKRPipeConnectionComponentBase* GetConnection0() const { return mConnection0; }
	UKRPipeConnectionComponentBase* GetConnection1() const { return mConnection1; }
	UKRPipeConnectionComponentBase* GetConnectionAt( int32 end ) const { return end == 0 ? mConnection0 : mConnection1; }

	/** Returns the floor hole at end 0 or end 1, or null. */
	AKRBuildablePassthrough* GetSnappedPassthrough( int32 end ) const;
	/** Call it before the pipe begins play. The caller also tells the floor hole. */
	void SetSnappedPassthrough( int32 end, AKRBuildablePassthrough* passthrough );

	/** Returns the distance along the pipe that is closest to a world location. */
	virtual float FindOffsetClosestToLocation( const FVector& location ) const { return mSplineComponent->FindDistanceClosestToWorldLocation( location ); }
	/** Gives the world location and the unit direction at a distance along the pipe. */
	virtual void GetLocationAndDirectionAtOffset( float offset, FVector& out_location, FVector& out_direction ) const;

	/** Rebuilds the spline component from the points, caches its length, and chooses an up vector with which the mesh does not twist. */
	void PopulateSplineComponentFromSplinePointsData();
	/** Places both connections at the ends of the spline, or in their floor holes, facing out of the pipe, for either direction of flow. */
	void SetupConnections();
	/** Moves the actor's rotation into the spline points. */
	void UnrotateForBlueprintPlaced();

	/**
	 * Cuts a gap of the given length, centred on the offset, out of the pipe. The pipe is dismantled, and the two pipes that replace it are returned.
	 * Returns nothing and changes nothing if the gap does not lie on the pipe, or leaves too little of it on one side. Server only.
	 */
	static TArray<AKRBuildablePipeBase*> Splice( AKRBuildablePipeBase* pipe, float offset, float length, AActor* instigator );

	/** Appends a soft clearance box for each straight stretch up to maxDistance. A negative maxDistance means the whole spline. */
	static void CreateClearanceData( const USplineComponent* splineComponent, const TArray<FSplinePointData>& splinePoints, const FTransform& transform,
		TArray<FKRClearanceData>& out_clearanceData, float maxDistance = -1.f );

protected:
	FBox CalculateBounds() const override { return GetComponentsBoundingBox( false, false ); }

	/** Returns the mesh instances that draw the pipe with this customization. */
	virtual TArray<FInstanceData> SetupAbstractInstances( const FFactoryCustomizationData& customizationData ) const;
	virtual void GenerateCachedClearanceData( TArray<FKRClearanceData>& out_data ) const;

	// The steps that Splice, Split and Merge share.

	/** Hands the links and the floor holes at the two outer ends of old pipes to the pipes that replace them. The operation names the caller in a warning. */
	static void MoveOuterEnds(
		AKRBuildablePipeBase& oldFirst, AKRBuildablePipeBase& oldLast, AKRBuildablePipeBase& newFirst, AKRBuildablePipeBase& newLast, const TCHAR* operation );
	void DismantleWithChildren();

	/** The material of the mesh, unless a skin replaces it. */
	UPROPERTY( EditDefaultsOnly, Category = "Spline" )
	TObjectPtr<UMaterialInterface> mSplineMeshMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Spline" )
	TObjectPtr<UStaticMesh> mMesh;

	/** The length of one piece of the mesh. Two pieces cost the recipe once. */
	UPROPERTY( EditDefaultsOnly, Category = "Spline" )
	float mMeshLength = 0.f;

	float mLength = 0.f;

	/** The connections at the first and the last point. The subclass creates them. */
	UPROPERTY( VisibleAnywhere, Category = "Pipe" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnection0;
	UPROPERTY( VisibleAnywhere, Category = "Pipe" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnection1;

	/** The points of the spline, in the actor's space. */
	UPROPERTY( SaveGame, Replicated )
	TArray<FSplinePointData> mSplineData;

	UPROPERTY()
	TObjectPtr<USplineComponent> mSplineComponent;

	UPROPERTY()
	TObjectPtr<UInstancedSplineMeshComponent> mInstancedSplineMeshComponent;

	/** The floor holes at the two ends; null for an end without one. A client may learn of them after the pipe has begun play. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_SnappedPassthroughs )
	TArray<TObjectPtr<AKRBuildablePassthrough>> mSnappedPassthroughs;

	UPROPERTY( EditDefaultsOnly, Category = "Pipe" )
	TObjectPtr<UPhysicalMaterial> PhysicalMaterial;

private:
	UFUNCTION()
	void OnRep_SnappedPassthroughs();

	FVector FindSplineUpVector() const;
	void MovePassthroughTo( AKRBuildablePipeBase& newPipe, int32 end, const TCHAR* operation );

	/** Generated when it is first asked for. */
	mutable TArray<FKRClearanceData> mCachedClearanceData;

	bool mIsSignificant = false;
};
