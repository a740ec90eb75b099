#pragma once

#include "Engine/TimerHandle.h"
#include "Equipment/KREquipment.h"
#include "KRJetPack.generated.h"

class UKRCharacterMovementComponent;
class UKRInventoryComponent;
class UKRItemDescriptor;
class UKRJetPackFuelParameters;
class UKRNoise;
class UKRRecipe;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnFuelAmountChanged, int, newAmount );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBurnPercentChanged, float, newPercent );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnFuelTypeChanged, int, newFuelType );

/** What the item of a jetpack keeps. */
USTRUCT( BlueprintType )
struct FKRJetPackItemState
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Jetpack" )
	float CurrentFuel = 0.f;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Jetpack" )
	int32 CurrentFuelType = 0;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Jetpack" )
	int32 SelectedFuelType = 0;
};

/**
 * Back equipment that burns fuel for thrust during a fall. On the ground it fills itself with fuel items from the wearer's inventory, one charge of
 * mCostToUse at a time.
 *
 * The player selects a type of fuel, and the server chooses the type that is burnt from what he carries. The wearer's machine decides when to thrust.
 */
UCLASS()
class TESSELLARIS_API AKRJetPack : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRJetPack();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaSeconds ) override;

	// AKREquipment
	void Equip( AKRCharacterPlayer* character ) override;
	void UnEquip() override;
	void DisableEquipment() override { mWantsToThrust = false; }
	FKRDynamicStruct SaveToItemState_Implementation() const override;
	void LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) override;
	void GetSupportedConsumableTypes( TArray<TSubclassOf<UKRItemDescriptor>>& out_itemDescriptors ) const override;
	TSubclassOf<UKRItemDescriptor> GetSelectedConsumableType() const override;
	void SetSelectedConsumableType( TSubclassOf<UKRItemDescriptor> selectedConsumableType ) override;

	// --- Thrust ---

	UFUNCTION( BlueprintPure, Category = "Jetpack" )
	bool IsThrusting() const { return mIsThrusting; }
	/** Starts or ends the thrust. On a client, also tells the server, except while old moves are replayed. */
	void SetIsThrusting( bool isThrusting );
	/** Adds the thrust of one move to the velocity, if there is fuel. */
	void CalculateVelocityWhenThrusting( FVector& velocity, float deltaTime ) const;
	/** Returns the air control of a character that wears the jetpack. */
	float BoostAirControl( float deltaTime, float tickAirControl, const FVector& fallAcceleration ) const;

	// --- Fuel. A type is an index into mAllowedFuelTypes, and may be invalid ---

	UFUNCTION( BlueprintPure, Category = "Jetpack" )
	float GetCurrentFuel() const { return mCurrentFuel; }
	UFUNCTION( BlueprintPure, Category = "Jetpack" )
	int32 GetCurrentFuelType() const { return mCurrentFuelType; }
	UFUNCTION( BlueprintPure, Category = "Jetpack" )
	int32 GetSelectedFuelType() const { return mSelectedFuelType; }
	/** Ignores an invalid type. On a client, also tells the server. */
	UFUNCTION( BlueprintCallable, Category = "Jetpack" )
	void SetSelectedFuelType( int32 newSelectedFuelType );

	/** Broadcast with the number of items of the burnt type that the wearer carries. */
	UPROPERTY( BlueprintAssignable, Category = "Jetpack" )
	FOnFuelAmountChanged mOnFuelAmountChanged;

	/** Broadcast with the fuel level. */
	UPROPERTY( BlueprintAssignable, Category = "Jetpack" )
	FOnBurnPercentChanged mOnBurnPercentChanged;

	UPROPERTY( BlueprintAssignable, Category = "Jetpack" )
	FOnFuelTypeChanged mOnFuelTypeChanged;

protected:
	void AddEquipmentActionBindings() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Jetpack" )
	void OnStartThrusting();
	UFUNCTION( BlueprintImplementableEvent, Category = "Jetpack" )
	void OnStopThrusting();

	/** Only content uses these two. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Jetpack" )
	float mDefaultAirControl = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Jetpack" )
	float mRTPCInterval = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Jetpack" )
	TArray<TObjectPtr<UKRJetPackFuelParameters>> mAllowedFuelTypes;

	/** The noise of the thrust, and the seconds between two of them. */
	UPROPERTY( EditDefaultsOnly, Category = "Jetpack" )
	TSubclassOf<UKRNoise> mActiveNoise;

	UPROPERTY( EditDefaultsOnly, Category = "Jetpack" )
	float mActiveNoiseFrequency = 0.2f;

private:
	UFUNCTION( Server, Reliable )
	void Server_SetSelectedFuelType( int32 newSelectedFuelType );
	UFUNCTION( Server, Reliable )
	void Server_SetIsThrusting( bool newIsThrusting );
	UFUNCTION()
	void OnRep_CurrentFuel();
	UFUNCTION()
	void OnRep_IsThrusting();
	/** Also makes the next charge take the new fuel. The server calls it too. */
	UFUNCTION()
	void OnRep_CurrentFuelType();

	void Input_Thrust( const FInputActionValue& actionValue );
	UKRCharacterMovementComponent* GetWearerMovement() const;
	bool CheckCanThrust() const;
	void UpdateThrustNoise();

	/** Returns null for an invalid type. */
	const UKRJetPackFuelParameters* GetFuelParameters( int32 fuelType ) const;
	int32 FindFuelType( const UClass* itemClass ) const;
	bool IsOnGround() const;
	void ConsumeFuel( float deltaTime );
	void RegenerateFuel( float deltaTime );
	void SetCurrentFuel( float newFuel );

	/** Returns whether the wearer carries a whole charge of a fuel. */
	bool HasEnoughFuelInInventory( TSubclassOf<UKRItemDescriptor> fuelClass ) const;
	int32 FindPreferredFuelTypeFromInventory() const;
	/** Burns the preferred type from now on. Server only. */
	void PickPreferredFuelTypeFromInventory();

	void UpdateCurrentFuelAmount();
	void UpdateAvailableFuelTypes();
	void UpdateUnlockedFuelTypes();
	UFUNCTION()
	void OnInventoryChanged( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* targetInventory );
	UFUNCTION()
	void OnRecipeUnlocked( TSubclassOf<UKRRecipe> recipe );
	UFUNCTION()
	void SubscribeToRecipeManager();

	/** The fuel level, from 0 to 1. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CurrentFuel )
	float mCurrentFuel = 0.f;

	UPROPERTY( ReplicatedUsing=OnRep_IsThrusting )
	bool mIsThrusting = false;

	/** The type that the player prefers. */
	UPROPERTY( SaveGame, Replicated )
	int32 mSelectedFuelType = 0;

	/** The type that is burnt. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CurrentFuelType )
	int32 mCurrentFuelType = 0;

	/** The fuel items that a recipe produces which the players have, in the order of their names. */
	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRItemDescriptor>> mUnlockedFuelTypes;

	/** The fuel items that the wearer carries. */
	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRItemDescriptor>> mAvailableFuelTypes;

	/** The fuel level that is paid for and not filled in yet. */
	float mFuelBuffer = 0.f;
	/** The seconds until an empty jetpack can thrust again. */
	float mThrustCooldown = 0.f;
	bool mWantsToThrust = false;
	int32 mCachedFuelAmount = 0;
	FTimerHandle mActiveNoiseTimerHandle;
};
