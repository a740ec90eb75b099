#pragma once

#include "Animation/SkeletalMeshActor.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRSaveInterface.h"
#include "WheeledVehicles/KRVehicleStatus.h"
#include "KRWheeledVehicleInfo.generated.h"

class AKRBuildableDockingStation;
class AKRTargetPoint;
class AKRWheeledVehicle;
class UKRSplinePathMovementComponent;
class UStaticMeshComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnVehicleStatusChanged, EVehicleStatus, status );

/**
 * Stands in for a wheeled vehicle on every machine, however far away the vehicle is. It carries the vehicle's pose and its entry on the map, and
 * shows copies of its meshes while the vehicle is simulated.
 */
// TODO(WheeledVehicles): following a path, targets, ghosting, and whether a docked vehicle has to stay.
UCLASS()
class TESSELLARIS_API AKRWheeledVehicleInfo : public ASkeletalMeshActor, public IKRSaveInterface, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AKRWheeledVehicleInfo();

	// ASkeletalMeshActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void OnRep_ReplicatedMesh() override;

	// IKRSaveInterface
	bool ShouldSave_Implementation() const override { return true; }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// IKRActorRepresentationInterface
	bool AddAsRepresentation() override;
	bool UpdateRepresentation() override { return mIsServerProxy && UpdateRepresentation_Local(); }
	bool RemoveAsRepresentation() override { return mIsServerProxy && IKRActorRepresentationInterface::RemoveAsRepresentation(); }
	bool IsActorStatic() override { return false; }
	FVector GetRealActorLocation() override { return GetVehicleLocation(); }
	FRotator GetRealActorRotation() override { return GetVehicleRotation(); }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override { return mMapText; }
	void SetActorRepresentationText( const FText& newText ) override { mMapText = newText; }
	FLinearColor GetActorRepresentationColor() override { return mIsPossessed ? mPlayerNametagColor : mDefaultRepresentationColor; }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Vehicle; }
	float GetActorFogOfWarRevealRadius() override { return 50000.f; }
	/** Refreshes the record on a client too. */
	bool UpdateRepresentation_Local();

	/** Builds the info from its vehicle. Server only. */
	void Init( AKRWheeledVehicle* vehicle );
	/** Finds the wheel radius in the vehicle's physics asset. */
	void InitCollisionData();

	AKRWheeledVehicle* GetVehicle() const { return mVehicle; }
	AKRWheeledVehicle* GetVehicleOnClient_MayReturnNull() const { return mVehicle; }
	/** These two fall back to the authoritative pose where the info does not know its vehicle. */
	FVector GetVehicleLocation() const;
	FRotator GetVehicleRotation() const;
	UKRSplinePathMovementComponent* GetSimulationMovement() const { return mSimulationMovement; }
	EVehicleStatus GetVehicleStatus() const { return mStatus; }
	bool IsFollowingPath() const { return mIsFollowingPath; }
	/** Returns the box around the vehicle, in its own space. */
	FBox GetLocalBounds() const { return FBox( mBoundingBoxOffset - mBoundingBoxExtent, mBoundingBoxOffset + mBoundingBoxExtent ); }
	float GetWheelRadius() const { return mWheelRadius; }

	void SetVehicleStatus( EVehicleStatus status );
	/** Gives the entry on the map the colour of the driver's name tag, or the default colour. */
	void SetIsPossessed( bool isPossessed );
	void SetIsSimulated( bool isSimulated ) { mIsSimulated = isSimulated; }
	void SetSimulationVisible( bool isVisible );
	/** Paints the copies of the meshes like the vehicle. */
	void UpdateCustomizationData( AKRWheeledVehicle* vehicle );

	/** Broadcast on every machine. */
	UPROPERTY( BlueprintAssignable, Category = "Vehicle" )
	FOnVehicleStatusChanged VehicleStatusChangedDelegate;

private:
	friend class AKRWheeledVehicle;

	void CopyMeshes();
	void UpdateNametagColor();
	UFUNCTION()
	void UpdateComponentVisibility();
	UFUNCTION()
	void OnRep_Status() { VehicleStatusChangedDelegate.Broadcast( mStatus ); }

	UPROPERTY()
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	/** Null on clients. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRWheeledVehicle> mVehicle;

	bool mIsServerProxy = false;

	UPROPERTY( Replicated )
	TObjectPtr<AKRWheeledVehicle> mReplicatedVehicle;

	UPROPERTY( ReplicatedUsing=OnRep_Status )
	EVehicleStatus mStatus = EVehicleStatus::VS_Operational;

	UPROPERTY( Replicated )
	bool mIsFollowingPath = false;

	UPROPERTY( Replicated )
	bool mIsPossessed = false;

	/** The current target point on the vehicle's path. */
	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRTargetPoint> mTarget;

	UPROPERTY( Replicated )
	TObjectPtr<UKRSplinePathMovementComponent> mSimulationMovement;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableDockingStation> mCurrentStation;

	UPROPERTY( Replicated )
	bool mIsSimulated = false;

	/** The pose and the velocity on the machine that owns the vehicle's physics. All other machines follow them. */
	UPROPERTY( Replicated )
	FVector mAuthoritativeLocation = FVector::ZeroVector;

	UPROPERTY( Replicated )
	FQuat mAuthoritativeRotation = FQuat::Identity;

	UPROPERTY( Replicated )
	FVector mAuthoritativeLinearVel = FVector::ZeroVector;

	bool mIsSimulationVisible = false;

	/** The fuel that the vehicle burns, or has received last. */
	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRItemDescriptor> mCurrentFuelClass;

	UPROPERTY( Replicated )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( Replicated )
	FText mMapText;

	UPROPERTY( Replicated )
	FLinearColor mDefaultRepresentationColor = FLinearColor::Transparent;

	UPROPERTY( Replicated )
	FLinearColor mPlayerNametagColor = FLinearColor::Transparent;

	UPROPERTY( Replicated )
	FVector mBoundingBoxExtent = FVector::ZeroVector;

	UPROPERTY( Replicated )
	FVector mBoundingBoxOffset = FVector::ZeroVector;

	UPROPERTY( Replicated )
	float mWheelRadius = 0.f;

	UPROPERTY( ReplicatedUsing=UpdateComponentVisibility )
	TArray<TObjectPtr<UStaticMeshComponent>> mStaticMeshComponents;
};
