#pragma once

#include "Character/KRUseableInterface.h"
#include "Engine/TimerHandle.h"
#include "GameFramework/Actor.h"
#include "World/KRFoliageRemovalTypes.h"
#include "KRFoliagePickup.generated.h"

class AKRCharacterPlayer;
class UHierarchicalInstancedStaticMeshComponent;
class UKRFoliageResourceUserData;
class UStaticMesh;
enum class EOutlineColor : uint8;
struct FInputActionValue;

/** The state of the gesture with which a player switches auto pick-up. */
UENUM( BlueprintType )
enum class EAutoPickupToggleUIState : uint8
{
	Idle,
	TogglingOnPossible,
	TogglingOn,
	TogglingOffPossible,
	TogglingOff,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnAutoPickupToggled, bool, isAutoPickupEnabled );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnAutoPickupToggleUIStateChanged, EAutoPickupToggleUIState, newState );

/**
 * Stands in for the plant that a player looks at, so that the plant can be used. Each player character has one, which only its owner receives.
 *
 * The owner's machine picks: it removes the plant at once and asks the server, which checks the request and gives the items. A refused request is not
 * answered, and the plant stays away on that machine.
 */
UCLASS()
class TESSELLARIS_API AKRFoliagePickup : public AActor, public IKRUseableInterface
{
	GENERATED_BODY()

public:
	AKRFoliagePickup();

	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;

	/** Points the proxy at the foliage instance that its character looks at. The instance must exist. */
	void SetPickupData( UHierarchicalInstancedStaticMeshComponent* component, int32 instanceIndex, AKRCharacterPlayer* byCharacter );
	/** Returns null if the foliage is no longer loaded. */
	UHierarchicalInstancedStaticMeshComponent* GetFoliageComponent() const { return mFoliageComponent.Get(); }
	int32 GetInstanceIndex() const { return mInstanceIndex; }

	// IKRUseableInterface. The use key does not reach the proxy through OnUse, but through its own input, because holding the key picks on and on.
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	UFUNCTION( BlueprintPure, Category = "Foliage" )
	AKRCharacterPlayer* GetOwnerCharacter() const;
	/** Returns whether the owner looks at foliage that he has room for. */
	UFUNCTION( BlueprintPure, Category = "Foliage" )
	bool CanPickUpFoliageCurrently() const;

	void ToggleAutoPickUp();
	bool IsAutoPickUpEnabled() const { return mIsAutoPickupEnabled; }
	EAutoPickupToggleUIState GetAutoPickupToggleUIState() const { return mAutoPickupToggleUIState; }

	// These forward to UKRFoliageLibrary.
	static bool HasPlayerSpaceFor( const AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component, uint32 seed );
	static bool AddToPlayerInventory( AKRCharacterPlayer* player, const UHierarchicalInstancedStaticMeshComponent* component, uint32 seed );

	/** Picks up an instance for the owner. Refuses any other character, and foliage that cannot be picked by hand. */
	UFUNCTION( Server, Reliable )
	void Server_PickUpFoliage( AKRCharacterPlayer* byCharacter, FFoliageInstanceStableId StableId, const FVector& instanceLocation );

	/** Plays the effect of a pickup. Reaches only the owner, as nobody else has the proxy. */
	UFUNCTION( NetMulticast, Unreliable )
	void BroadcastPickup( UStaticMesh* fromStaticMesh, FVector atLocation );

	/** The data may be null. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Foliage" )
	void PlayPickupEffect( const UKRFoliageResourceUserData* foliageUserData, FVector atLocation );

	UPROPERTY( BlueprintAssignable, Category = "Foliage" )
	FKROnAutoPickupToggled mOnAutoPickupToggled;

	UPROPERTY( BlueprintAssignable, Category = "Foliage" )
	FKROnAutoPickupToggleUIStateChanged mOnAutoPickupToggleUIStateChanged;

private:
	void Input_Use( const FInputActionValue& actionValue );
	void Input_ToggleAutoPickup_Started( const FInputActionValue& actionValue );
	void Input_ToggleAutoPickup_Triggered( const FInputActionValue& actionValue );
	void Input_ToggleAutoPickup_Canceled( const FInputActionValue& actionValue );

	void OnAutoPickUpToggleDelayCompleted() { SetAutoPickupToggleUIState( EAutoPickupToggleUIState::TogglingOnPossible ); }
	void SetAutoPickupToggleUIState( EAutoPickupToggleUIState newState );
	/** Picks up the instance, if its turn has come. */
	void PickUpWhenDue();
	void DoPickup();
	/** Outlines the instance for the player at this machine. */
	void OutlineInstance( const AKRCharacterPlayer& character, EOutlineColor color );

	/** The seconds between two pickups while the use key is held or auto pick-up is on. */
	UPROPERTY( EditAnywhere, Category = "Foliage" )
	float mPickupRepeatInterval = 0.5f;

	/** The seconds for which a player with a gamepad must look at foliage before he is offered auto pick-up. */
	UPROPERTY( EditAnywhere, Category = "Foliage" )
	float mAutoPickUpToggleDelay = 0.5f;

	/** The mesh of the instance. */
	UPROPERTY( Transient )
	TObjectPtr<UStaticMesh> mPickupMesh;

	int32 mInstanceIndex = 0;
	TWeakObjectPtr<UHierarchicalInstancedStaticMeshComponent> mFoliageComponent;

	// The rest only changes on the owner's machine.
	bool mIsUseHeld = false;
	float mNextPickupTime = 0.f; // in world time
	EAutoPickupToggleUIState mAutoPickupToggleUIState = EAutoPickupToggleUIState::Idle;
	bool mIsAutoPickupEnabled = false;
	FTimerHandle mAutoPickupToggleDelayTimer;
};
