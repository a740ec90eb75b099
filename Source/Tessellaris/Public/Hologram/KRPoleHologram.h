#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "Resources/KRPoleDescriptor.h"

#include "KRPoleHologram.generated.h"

/**
 * The preview of a pole. The player places its foot, and may then set its height by aiming higher or lower.
 *
 * The height chooses among the meshes of a pole that has several. In the stacking mode it says how many copies stand on a pole that can stack.
 */
UCLASS()
class TESSELLARIS_API AKRPoleHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	AKRPoleHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	/** Shows the stacked copies again: a client may receive the builder's gun, which knows the build mode, only after the hologram. */
	void OnRep_Owner() override;

	// AKRHologram
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	/** Stands the hologram on top of the hit pole, if both can stack. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	void ReplaceHologram( AKRHologram* hologram, bool snapTransform ) override;
	void OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode ) override;
	/** Appends the stacked copies to out_children, and leaves the hologram at the highest of them. */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;
	int32 GetBaseCostMultiplier() const override { return GetNumStackedCopies() + 1; }
	void GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const override;
	bool CanNudgeHologram() const override;

	/** Returns to placing the foot, with a height of 0. */
	virtual void ResetBuildSteps();

	/** Stores the aimed height, which may be negative, and shows the mesh and the stacked copies for it. */
	void SetPoleHeight( float height );
	/** Returns the height of the chosen mesh, with which the pole is built. */
	float GetActiveMeshHeight() const { return mPoleMesh.Height; }
	bool HasMultipleHeightMeshes() const { return mHasMultipleHeightMeshes; }

	/** Returns how many copies stand on the first pole: from 0 to mMaxZoopAmount in the stacking mode, and otherwise 0. */
	int32 GetNumStackedCopies() const;

protected:
	void CheckValidPlacement() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	/** Shows mPoleMesh, and fits the clearance box to it. */
	void UpdatePoleMesh();
	/** Moves mPoleHeightComponent to the height of the mesh. */
	void UpdatePoleHeightRelativeLoc();

	UFUNCTION()
	void OnRep_PoleHeight() { SetPoleHeight( mPoleHeight ); }

	/** The box around the chosen mesh. A pole with a single mesh has none. */
	FKRClearanceData mPoleClearanceData;

	UPROPERTY()
	FPoleHeightMesh mPoleMesh;

	bool mHasMultipleHeightMeshes = false;

	/** The build step: false while the foot is placed, true while the height is set. */
	bool mIsAdjustingHeight = false;

	/** These two are copied from the building's default object. */
	bool mPoleCanStack = false;
	float mPoleStackHeight = 200.f;

	/** Whether a mesh was chosen before mPoleHeightComponent existed. */
	uint8 mPendingHeightLocationUpdate : 1 = false;

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mPoleMeshComponent;

	/** Marks the top of the pole. */
	UPROPERTY()
	TObjectPtr<USceneComponent> mPoleHeightComponent;

	/** Shows the stacked copies. */
	UPROPERTY( Transient )
	TObjectPtr<UInstancedStaticMeshComponent> mInstancedMeshComponent;

	/** The aimed height above the foot. */
	UPROPERTY( ReplicatedUsing = OnRep_PoleHeight, CustomSerialization )
	float mPoleHeight = 0.f;

	/** The most copies that may stand on the first pole. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Pole" )
	int32 mMaxZoopAmount = 9;

	/** The stacking mode. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeZoop;

	/** Half the size of the clearance box, before the height of the mesh is added. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Pole" )
	FVector mClearanceExtent = FVector::ZeroVector;

private:
	/** Returns the building's mesh that is nearest to the height, or else the descriptor's. */
	FPoleHeightMesh FindHeightMesh( float height ) const;
	void ShowPoleMesh();
	void ShowStackedCopies();
	FVector GetOffsetOfStackedCopy( int32 copy ) const { return GetActorUpVector() * ( copy * mPoleStackHeight ); }
};
