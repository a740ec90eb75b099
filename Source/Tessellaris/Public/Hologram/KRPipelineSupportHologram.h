#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "Resources/KRPoleDescriptor.h"
#include "KRPipelineSupportHologram.generated.h"

class AKRPipelineHologram;

/**
 * The preview of a pipe support, on its own or under an end of a pipe.
 *
 * The first click fixes its foot. In the second step either the aim sets its length and scrolling tilts its top, or the aim tilts the top and scrolling
 * turns it; the guideline input switches between the two. In the zoop mode, the length of a stackable support stacks copies on it.
 */
UCLASS()
class TESSELLARIS_API AKRPipelineSupportHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	AKRPipelineSupportHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	/** Shows the stacked copies again: a client may receive the builder's gun, which knows the build mode, only after the hologram. */
	void OnRep_Owner() override;

	// AKRHologram
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	void OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode ) override;
	void ReplaceHologram( AKRHologram* hologram, bool snapTransform ) override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	void Scroll( int32 delta ) override;
	bool CanNudgeHologram() const override;
	void GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const override;
	int32 GetBaseCostMultiplier() const override { return 1 + GetNumStackedCopies(); }
	/** The stacked copies are appended to out_children, each with a construction ID of its own. */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;

	/** Tilts and moves the support so that its snap point lies on a connection. The pipeline, which may be null, hands on the building that it is snapped to. */
	void SnapToConnection( UKRPipeConnectionComponentBase* connection, AKRPipelineHologram* pipeline );

	/** Returns to the first step, without length and tilt. */
	void ResetBuildSteps();
	/** Sets the tilt to 0. UpdateSupportLengthRelativeLoc shows it. */
	void ResetVerticalRotation() { mVerticalAngle = 0.f; }

	/** Chooses the height mesh that is closest to the length, and shows the stacked copies. */
	void SetSupportLength( float length );
	/** Shows the chosen height mesh, and fits the clearance box to it. */
	void UpdateSupportMesh();
	/** Moves the top to the height of the chosen mesh, and tilts it. */
	void UpdateSupportLengthRelativeLoc();

	UKRPipeConnectionComponentBase* GetSnapConnection() const { return mSnapConnection; }
	float GetVerticalAngle() const { return mVerticalAngle; }

	/** Returns how many supports are shown, charged and built on top of the first. It is 0 outside the zoop mode. */
	int32 GetNumStackedCopies() const;

protected:
	// AKRHologram and AKRBuildableHologram
	void LimitConstructMessageValues() override;
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;
	void CheckValidPlacement() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	UFUNCTION()
	void OnRep_SupportLength() { SetSupportLength( mSupportLength ); }

	UFUNCTION()
	void OnRep_VerticalAngle() { UpdateSupportLengthRelativeLoc(); }

	UPROPERTY()
	FKRClearanceData mOwnClearanceData;

	UPROPERTY()
	FPoleHeightMesh mSupportMesh;

	/** Whether the second step may tilt the top. */
	UPROPERTY( EditDefaultsOnly, Category = "Support" )
	bool mCanAdjustVerticalAngle = true;

	/** The hologram's own snap point. Every class of support has one. */
	UPROPERTY()
	TObjectPtr<UKRPipeConnectionComponentBase> mSnapConnection;

	/** The pitch of the top, from -90 to 90 degrees. */
	UPROPERTY( ReplicatedUsing=OnRep_VerticalAngle, CustomSerialization )
	float mVerticalAngle = 0.f;

	/** The length that the player asks for. The building gets the height of mSupportMesh. */
	UPROPERTY( ReplicatedUsing=OnRep_SupportLength, CustomSerialization )
	float mSupportLength = 0.f;

	bool mHasMultipleHeightMeshes = false;
	bool mIsInSecondBuildStep = false;

	// These two are copied from the build class.
	bool mSupportCanStack = false;
	float mSupportStackHeight = 200.f;

	/** The post and the top, found by their tags. Either may be missing. */
	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mSupportMeshComponent;

	UPROPERTY()
	TObjectPtr<USceneComponent> mSupportLengthComponent;

	/** The relative height that the build class gives the top. */
	float mSupportLengthComponentBaseHeight = 0.f;

	/** Shows the stacked copies. */
	UPROPERTY()
	TObjectPtr<UInstancedStaticMeshComponent> mInstancedMeshComponent;

	/** The most copies that may stand on top of the first support. */
	UPROPERTY( EditDefaultsOnly, Category = "Support" )
	int32 mMaxZoopAmount = 9;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeZoop;

	/** The half width and half depth of the clearance box. The box reaches from the foot to twice the Z above the top. */
	UPROPERTY( EditDefaultsOnly, Category = "Support" )
	FVector mClearanceExtent = FVector::ZeroVector;

private:
	void FindSupportComponents();
	TSubclassOf<UKRPoleDescriptor> GetPoleDescriptor() const { return GetItemDescriptor().Get(); }
	void ShowSupportMesh();
	void ShowStackedCopies();
	FVector GetOffsetOfCopy( int32 number ) const { return GetActorUpVector() * ( number * mSupportStackHeight ); }

	/** Returns the tilt for an aim that has turned sideways from the foot by this offset. */
	float GetTiltForAim( float sidewaysOffset ) const;

	/** The player's option to tilt by aiming only while the guideline input is held. Without it, holding that input stops the aim from tilting. */
	bool mTiltsOnlyWhileSnapping = false;
};
