#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Engine/TimerHandle.h"
#include "KRRemoteCallObject.h"
#include "Progression/KRGamePhaseManager.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRBuildableSpaceElevator.generated.h"

class AKRBuildableSpaceElevator;
class AKRPlayerController;
class AKRProjectAssembly;

/** Whether parts are being delivered, the shipment is locked in, or the shipment is on its way. */
UENUM( BlueprintType )
enum class ESpaceElevatorState : uint8
{
	ESES_Load,
	ESES_Seal,
	ESES_Send,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnSpaceElevatorStateUpdated, ESpaceElevatorState, spaceElevatorState );

/** Carries a player's requests to the space elevator. A request without an elevator is ignored. */
UCLASS()
class TESSELLARIS_API UKRBuildableSpaceElevatorRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/** Returns the object of the world's first player controller, or null. */
	static UKRBuildableSpaceElevatorRemoteCallObject* Get( UWorld* world ) { return GetOfFirstPlayer<UKRBuildableSpaceElevatorRemoteCallObject>( world ); }

	/** Ignored for an unknown state, and if instigatingPlayer is not the caller. */
	UFUNCTION( Server, Reliable )
	void Server_SetSpaceElevatorState( AKRBuildableSpaceElevator* elevator, ESpaceElevatorState spaceElevatorState, AKRPlayerController* instigatingPlayer );
	UFUNCTION( Server, Reliable )
	void Server_StartSpaceElevatorUpgradeTimer( AKRBuildableSpaceElevator* elevator, float time );
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_StartSpaceElevatorUpgradeTimer( AKRBuildableSpaceElevator* elevator, float time );
	UFUNCTION( Server, Reliable )
	void Server_StoreProjectAssemblyLaunchSequenceValues( const TArray<FProjectAssemblyLaunchSequenceValue>& PAValues );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRBuildableSpaceElevatorRemoteCallObject = false;
};

/**
 * The building at which the players pay for the next game phase.
 *
 * It consumes what the target phase still needs from its belts and its input inventory; any other item blocks its belt. The players seal and send the
 * shipment, and when the send timer expires, a fully paid phase begins. In the last phase, the belts fill the input inventory instead.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableSpaceElevator : public AKRBuildableFactory, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AKRBuildableSpaceElevator();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Factory_Tick( float dt ) override;
	void Dismantle_Implementation() override;

	// IKRActorRepresentationInterface
	bool UpdateRepresentation() override { return false; }
	FRotator GetRealActorRotation() override { return GetActorRotation(); }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override { return mDisplayName; }
	FLinearColor GetActorRepresentationColor() override { return GetDefaultRepresentationColor(); }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_SpaceElevator; }
	EFogOfWarRevealType GetActorFogOfWarRevealType() override { return EFogOfWarRevealType::FOWRT_Static; }
	float GetActorFogOfWarRevealRadius() override { return 80000.f; }

	// A client may call these three setters too; it forwards them to the server.
	UFUNCTION( BlueprintCallable, Category = "Space Elevator" )
	void SetSpaceElevatorState( ESpaceElevatorState spaceElevatorState, AKRPlayerController* instigatingPlayer );
	/** Starts the send timer for this many seconds, in place of a running one. */
	UFUNCTION( BlueprintCallable, Category = "Space Elevator" )
	void StartSpaceElevatorUpgradeTimer( float time );
	UFUNCTION( BlueprintCallable, Category = "Space Elevator" )
	void StoreProjectAssemblyLaunchSequenceValues( const TArray<FProjectAssemblyLaunchSequenceValue>& PAValues );

	UFUNCTION( BlueprintPure, Category = "Space Elevator" )
	ESpaceElevatorState GetSpaceElevatorState() const { return mSpaceElevatorState; }
	/** Returns the seconds for which the send timer has run; 0 while it does not run. */
	UFUNCTION( BlueprintPure, Category = "Space Elevator" )
	float GetSpaceElevatorUpgradeTimer() const;

	/** Pays as much of the slot's stack as the target phase needs, and removes that much. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Space Elevator" )
	void PayOffFromInventory( UKRInventoryComponent* inventory, int32 inventorySlotIndex );
	/** Appends the full costs of the target phase. */
	UFUNCTION( BlueprintPure, Category = "Space Elevator" )
	void GetNextPhaseCost( TArray<FItemAmount>& out_cost ) const;
	UFUNCTION( BlueprintPure, Category = "Space Elevator" )
	bool IsFullyUpgraded() const;
	UFUNCTION( BlueprintPure, Category = "Space Elevator" )
	bool IsReadyToUpgrade() const;
	/** Moves to the next phase at once, if that is fully paid. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Space Elevator" )
	void UpgradeTowTruck();

	UFUNCTION( BlueprintPure, Category = "Space Elevator" )
	UKRInventoryComponent* GetInputInventory() const { return mInputInventory; }
	UFUNCTION( BlueprintPure, Category = "Space Elevator" )
	AKRGamePhaseManager* GetGamePhaseManager() const { return mGamePhaseManager ? mGamePhaseManager.Get() : AKRGamePhaseManager::Get( GetWorld() ); }

	UPROPERTY( BlueprintAssignable, Category = "Space Elevator" )
	FKROnSpaceElevatorStateUpdated mOnSpaceElevatorStateUpdated;

protected:
	void Factory_CollectInput_Implementation() override;

	UFUNCTION( BlueprintImplementableEvent )
	FLinearColor GetDefaultRepresentationColor();

private:
	friend UKRBuildableSpaceElevatorRemoteCallObject;

	/** Spawns the world's project assembly if there is none, and sends it to its place above this elevator. */
	void SetUpProjectAssembly();
	void ConsumeInputIngredientsIfNecessary();
	/** Sets the send timer on this machine. Without a positive time, it expires in the next tick. */
	void ArmUpgradeTimer( float time );
	void OnUpgradeTimerExpired();

	UFUNCTION()
	void OnRep_SpaceElevatorState( ESpaceElevatorState previous );

	UPROPERTY( EditDefaultsOnly, Category = "Space Elevator" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInputInventory;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_SpaceElevatorState )
	ESpaceElevatorState mSpaceElevatorState = ESpaceElevatorState::ESES_Load;

	UPROPERTY( Transient )
	TObjectPtr<AKRGamePhaseManager> mGamePhaseManager;

	UPROPERTY( EditDefaultsOnly, Category = "Space Elevator" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Space Elevator" )
	TSubclassOf<AKRProjectAssembly> mProjectAssemblyClass;

	FTimerHandle mUpgradeTimer;
	TArray<UKRFactoryConnectionComponent*> mInputConnections;
};
