#pragma once

#include "Equipment/KREquipment.h"
#include "World/KRFoliageRemovalTypes.h"
#include "KRChainsaw.generated.h"

class AKRFoliagePickup;
class AKRFoliageRemovalSubsystem;
class UHierarchicalInstancedStaticMeshComponent;
class UKRNoise;
struct FInventoryStack;

UENUM( BlueprintType )
enum class EKRChainsawState : uint8
{
	None,
	SpinningUp,
	Idle,
	/** The chain runs, but cuts nothing. */
	Engaged,
	Sawing,
};

/** What the item of a chainsaw keeps. */
USTRUCT( BlueprintType )
struct FKRChainsawItemState
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Chainsaw" )
	float EnergyStored = 0.f;
};

/** Where an effect of something that was cut down is played. */
USTRUCT()
struct FPickedUpInstance
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UStaticMesh> InstanceMesh;

	UPROPERTY()
	FVector Location = FVector::ZeroVector;
};

/**
 * A hand tool that fells trees, and actors with the chainsawable interface, while the player holds primary fire.
 *
 * The owner's machine decides the state and when a target has been sawn through, and tells the server. The server burns the fuel, removes the target
 * and gives the player its items. In area mode, a felled tree takes the smaller ones around it along.
 */
UCLASS()
class TESSELLARIS_API AKRChainsaw : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRChainsaw();

	/** Returns whether the character's hands show a chainsaw. */
	static bool DoesPlayerHaveChainsawEquipped( const AKRCharacterPlayer* character );

	// AKREquipment
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaSeconds ) override;
	void Equip( AKRCharacterPlayer* character ) override;
	void UnEquip() override;
	void DisableEquipment() override;
	FKRDynamicStruct SaveToItemState_Implementation() const override;
	void LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) override;

	// --- The state ---

	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	EKRChainsawState GetChainsawState() const { return mChainsawState; }
	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	bool IsSawEngaged() const { return mChainsawState == EKRChainsawState::Engaged || IsSawing(); }
	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	bool IsSawing() const { return mChainsawState == EKRChainsawState::Sawing; }
	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	bool IsSpinningUp() const { return mChainsawState == EKRChainsawState::SpinningUp; }
	/** Returns the seconds for which the present target has been sawn. */
	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	float SawProgress() const { return mSawingProgress; }
	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	bool IsAreaModeOn() const { return mIsAOEOn; }

	void StartSawing();
	void StopSawing();
	/** Changes the state. On the owner's machine, tells the server too. */
	void TransitionToNewState( EKRChainsawState newState );

	UFUNCTION( Server, Reliable, WithValidation )
	void Server_StartSawing();
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_StopSawing();
	UFUNCTION( Server, Reliable )
	void Server_TransitionToNewState( EKRChainsawState newState );
	UFUNCTION( Server, Reliable )
	void Server_ToggleAOE( bool on );

	// --- Fuel ---

	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	TSubclassOf<UKRItemDescriptor> GetFuelClass() const { return mFuelClass; }
	float GetEnergyStored() const { return mEnergyStored; }
	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	bool HasAnyFuel() const;
	/** Burns the fuel for a time, and takes a new item of it when the last one is used up. Returns false if there is none. Server only. */
	bool ConsumeFuel( float deltaSeconds );

	// --- KRChainsaw_Felling.cpp: what is sawn ---

	/** Returns whether there is something to saw: an instance of the component, or the component of a chainsawable actor. */
	bool IsValidSawing( const USceneComponent* component, int32 instanceIndex ) const;
	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	static bool IsChainsawableObject( const UObject* object );
	/** Returns the mesh that is shown for a component which can be sawn; null for any other. */
	UFUNCTION( BlueprintPure, Category = "Chainsaw" )
	static UStaticMesh* GetStaticMesh( const USceneComponent* component );

	/**
	 * Fells an instance and gives the player its items. If they do not fit, they are lost. On a client, sends the request to the server, which ignores
	 * it unless the saw is held and can cut the instance.
	 */
	void RemoveFoliageInstance( const FFoliageInstanceStableId& stableId, const FVector& effectLocation, const FTransform& instanceTransform );
	/** Does the same for an actor, whose items may fit in part. */
	void RemoveChainsawableObject( UObject* chainsawable );

	/** The server takes the location of the instance from its own foliage, and not from the transform. */
	UFUNCTION( Server, Reliable )
	void Server_RemoveFoliageInstance( FFoliageInstanceStableId stableId, FVector effectLocation, FTransform instanceTransform );
	UFUNCTION( Server, Reliable )
	void Server_RemoveChainsawableObject( UObject* chainsawable );

	/** Returns whether the area mode is on, the saw can cut the component, and the player has room for the items of all the instances. */
	bool CanPlayerPickupFoliageResourceForSeeds(
		const UHierarchicalInstancedStaticMeshComponent* component, TConstArrayView<uint32> locationHashes, TArray<FInventoryStack>& out_stacks ) const;

	/** Plays the pickup effects. Only the owner has the proxy. */
	UFUNCTION( NetMulticast, Unreliable )
	void BroadcastPickup( const TArray<FPickedUpInstance>& pickups, AKRFoliagePickup* foliagePickupProxy );

protected:
	void AddEquipmentActionBindings() override;
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;

	UFUNCTION( BlueprintNativeEvent, Category = "Chainsaw" )
	void OnChainsawStateTransition( EKRChainsawState oldState );
	/** Returns whether the saw is ready after it was equipped. Content may wait for an animation. */
	UFUNCTION( BlueprintNativeEvent, Category = "Chainsaw" )
	bool IsSpinningUpTransitionFinished() const;
	/** Lets content drop the mesh of a felled instance. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Chainsaw" )
	void CreatePhysicsFromFoliage( UStaticMesh* mesh, FTransform transform );

	UPROPERTY( EditDefaultsOnly, Category = "Chainsaw" )
	TSubclassOf<UKRItemDescriptor> mFuelClass;

	/** The energy that a second of running costs, in megajoules. */
	UPROPERTY( EditDefaultsOnly, Category = "Chainsaw" )
	float mEnergyConsumption = 3.f;

	/** The seconds of sawing that fell one target. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Chainsaw" )
	float mSawDownTreeTime = 2.f;

	/** The radius around a felled instance that the area mode clears. */
	UPROPERTY( EditDefaultsOnly, Category = "Chainsaw" )
	float mCollateralPickupRadius = 200.f;

	/** Whether the area mode is on. */
	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "Chainsaw" )
	bool mIsAOEOn = false;

	/** The noise of sawing, which creatures hear. */
	UPROPERTY( EditDefaultsOnly, Category = "Chainsaw" )
	TSubclassOf<UKRNoise> mChainsawNoise;

private:
	/** What the player looks at, if the saw can cut it. */
	struct FTarget
	{
		USceneComponent* Component = nullptr;
		int32 Instance = INDEX_NONE;
	};

	void Input_Toggle( const FInputActionValue& actionValue );
	UFUNCTION()
	void OnRep_ChainsawState( EKRChainsawState oldState ) { OnChainsawStateTransition( oldState ); }

	/** Finds and outlines the target. */
	FTarget UpdateTarget() const;
	void StartNewSawing( USceneComponent* component, int32 instanceIndex );
	void ForgetTarget();
	/** Saws on at the owner's machine, and fells the target when its time is over. */
	void Saw( float deltaSeconds, const FTarget& target );
	void FellTarget();
	/** Clears the instances around a felled one. Takes a component's instances only if all their items fit. */
	void RemoveCollateralFoliage( AKRFoliageRemovalSubsystem& subsystem, const FVector& location );

	/** What is left of the last fuel item that was burnt. It may fall a little below zero. */
	UPROPERTY( SaveGame, Replicated )
	float mEnergyStored = 0.f;

	/** The seconds for which the target has been sawn. */
	UPROPERTY( Transient )
	float mSawingProgress = 0.f;

	int32 mSawingInstance = INDEX_NONE; // INDEX_NONE for an actor

	UPROPERTY( Transient )
	TObjectPtr<USceneComponent> mSawingComponent;

	UPROPERTY( ReplicatedUsing = OnRep_ChainsawState )
	EKRChainsawState mChainsawState = EKRChainsawState::None;
};
