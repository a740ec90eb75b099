#pragma once

#include "Animation/SkeletalMeshActor.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRSaveInterface.h"
#include "WheeledVehicles/KRVehicleStatus.h"
#include "KRWheeledVehicleInfo.generated.h"

class AKRBuildableDockingStation;
class AKRDrivingTargetList;
class AKRTargetPoint;
class AKRWheeledVehicle;
class UKRSplinePathMovementComponent;
class UStaticMeshComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnVehicleStatusChanged, EVehicleStatus, status );

/**
 * Stands in for a wheeled vehicle on every machine, however far away the vehicle is. It carries the vehicle's pose and its entry on the map, and
 * shows copies of its meshes while the vehicle is simulated.
 */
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
	/** These two return the simulated pose of a vehicle that follows its path. */
	FVector GetRealActorLocation() override;
	FRotator GetRealActorRotation() override;
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override { return mMapText; }
	void SetActorRepresentationText( const FText& newText ) override { mMapText = newText; }
	FLinearColor GetActorRepresentationColor() override { return mIsPossessed ? mPlayerNametagColor : mDefaultRepresentationColor; }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Vehicle; }
	float GetActorFogOfWarRevealRadius() override { return 50000.f; }
	/** Refreshes the representation on a client too. */
	bool UpdateRepresentation_Local();

	/** Builds the info from its vehicle. Server only. */
	void Init( AKRWheeledVehicle* vehicle );
	/** Finds the wheel radius in the vehicle's physics asset. */
	void InitCollisionData();

	AKRWheeledVehicle* GetVehicle() const { return mVehicle; }
	/** Returns the vehicle as this machine knows it. On a client, it is null while the vehicle is not replicated to it. */
	AKRWheeledVehicle* GetVehicleOnClient_MayReturnNull() const { return mReplicatedVehicle; }
	/** These two fall back to the authoritative pose where the info does not know its vehicle. */
	FVector GetVehicleLocation() const;
	FRotator GetVehicleRotation() const;
	/** On a client, it is null until the component has arrived. */
	UKRSplinePathMovementComponent* GetSimulationMovement() const { return mSimulationMovement; }
	/** Returns the path that the vehicle drives, or null. */
	AKRDrivingTargetList* GetTargetList() const;
	EVehicleStatus GetVehicleStatus() const { return mStatus; }
	/** Returns whether the autopilot drives the vehicle along its path. */
	bool IsFollowingPath() const { return mIsFollowingPath; }
	bool IsSimulated() const { return mIsSimulated; }
	/** Returns whether the vehicle passes through what blocks it, although players are near. */
	bool IsGhosting() const { return mIsGhosting; }
	/** Returns the fuel that the vehicle burns, or has received last. */
	TSubclassOf<UKRItemDescriptor> GetCurrentFuelClass() const { return mCurrentFuelClass; }
	/** Returns the box around the vehicle, in its own space. */
	FBox GetLocalBounds() const { return FBox( mBoundingBoxOffset - mBoundingBoxExtent, mBoundingBoxOffset + mBoundingBoxExtent ); }
	float GetWheelRadius() const { return mWheelRadius; }
	/** Returns whether the simulated pose has blended onto the path, after it had started from the pose of the real vehicle. */
	bool IsOnCanonPath() const;

	void SetVehicleStatus( EVehicleStatus status );
	/** Gives the entry on the map the colour of the driver's name tag, or the default colour. */
	void SetIsPossessed( bool isPossessed );
	void SetIsSimulated( bool isSimulated ) { mIsSimulated = isSimulated; }
	/** On the server, following starts the simulation movement too. */
	void SetIsFollowingPath( bool isFollowingPath );
	void SetSimulationVisible( bool isVisible );
	/** Shows a simulated vehicle, and hides a real one, on a client that has no copy of the vehicle because it is far away. */
	void ShowWithoutVehicle();
	/** Gives the copies of the meshes the vehicle's customization. */
	void UpdateCustomizationData( AKRWheeledVehicle* vehicle );
	/** Also outlines the copies of the meshes like a hologram. */
	void SetIsGhosting( bool isGhosting );

	// --- The path, in KRWheeledVehicleInfo_Path.cpp ---

	/** Returns the point that the vehicle heads for, or null. */
	AKRTargetPoint* GetTarget() const { return mTarget; }
	/** On the server, null also resets the target and the claims of the simulation movement. */
	void SetTarget( AKRTargetPoint* target );
	void OnTargetDestroyed( AKRTargetPoint* target );
	void OnSimulationTargetReached( AKRTargetPoint* target );
	/** Starts the simulation movement towards the target, which the vehicle picks if there is none. Only on the server, and while following a path. */
	void TryStartSplinePathMovement();

	/** Returns the station at which the vehicle is docked, or null. */
	AKRBuildableDockingStation* GetCurrentStation() const { return mCurrentStation; }
	void SetCurrentStation( AKRBuildableDockingStation* station ) { mCurrentStation = station; }
	/** Undocks the vehicle from its current station, if it has one. */
	void LeaveCurrentStation();
	/** Returns whether the docked vehicle has to wait: for its unloading, the station's power, the minimum time or its fuel. */
	bool ShouldStayAtDock();

	/** Broadcast on every machine. */
	UPROPERTY( BlueprintAssignable, Category = "Vehicle" )
	FOnVehicleStatusChanged VehicleStatusChangedDelegate;

private:
	friend class AKRWheeledVehicle;

	void CopyMeshes();
	void UpdateNametagColor();
	/** Returns whether the docked vehicle still lacks fuel for a lap. Also brings the station's warning about its fuel up to date. */
	bool ShouldStayForFuel();
	UFUNCTION()
	void UpdateComponentVisibility();
	UFUNCTION()
	void OnRep_ReplicatedVehicle() { UpdateRepresentation_Local(); }
	UFUNCTION()
	void OnRep_Status() { VehicleStatusChangedDelegate.Broadcast( mStatus ); }
	UFUNCTION()
	void OnRep_IsFollowingPath() { IsFollowingPathChanged( mIsFollowingPath ); }
	UFUNCTION()
	void OnRep_IsSimulated();
	UFUNCTION()
	void OnRep_IsGhosting();

	UFUNCTION( BlueprintImplementableEvent, Category = "Vehicle" )
	void IsFollowingPathChanged( bool isFollowingPath );

	UPROPERTY()
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	/** Null on clients. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRWheeledVehicle> mVehicle;

	bool mIsServerProxy = false;

	UPROPERTY( ReplicatedUsing=OnRep_ReplicatedVehicle )
	TObjectPtr<AKRWheeledVehicle> mReplicatedVehicle;

	UPROPERTY( ReplicatedUsing=OnRep_Status )
	EVehicleStatus mStatus = EVehicleStatus::VS_Operational;

	UPROPERTY( ReplicatedUsing=OnRep_IsFollowingPath )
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

	UPROPERTY( ReplicatedUsing=OnRep_IsSimulated )
	bool mIsSimulated = false;

	/** The pose and the velocity on the machine that owns the vehicle's physics. All other machines follow them. */
	UPROPERTY( Replicated )
	FVector mAuthoritativeLocation = FVector::ZeroVector;

	UPROPERTY( Replicated )
	FQuat mAuthoritativeRotation = FQuat::Identity;

	UPROPERTY( Replicated )
	FVector mAuthoritativeLinearVel = FVector::ZeroVector;

	UPROPERTY( ReplicatedUsing=OnRep_IsGhosting )
	bool mIsGhosting = false;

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
