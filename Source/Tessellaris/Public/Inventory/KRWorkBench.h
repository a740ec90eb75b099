#pragma once

#include "Components/SceneComponent.h"
#include "Progression/KRRecipeProducerInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "KRWorkBench.generated.h"

class AKRCharacterPlayer;
class UKRInventoryComponent;
class UKRItemDescriptor;
class UKRManufacturingButton;
class UKRRecipe;

/**
 * Lets a player craft a recipe by hand, for as long as he holds the manufacturing button. Nothing of it is saved.
 *
 * Produce only counts the progress and raises CraftComplete. Content answers that by calling RemoveIngredientsAndAwardRewards on the server.
 */
UCLASS( Blueprintable, ClassGroup=( Custom ), meta=( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRWorkBench : public USceneComponent, public IKRRecipeProducerInterface
{
	GENERATED_BODY()

public:
	UKRWorkBench();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	TSubclassOf<UKRItemDescriptor> GetRecipeProducerItemDescriptor_Implementation( UObject* worldContext ) const override;

	/** Selects a recipe and resets the progress; null selects none. A recipe that has not exactly one product is refused. */
	UFUNCTION( BlueprintCallable, Category = "Work Bench" )
	void SetRecipe( TSubclassOf<UKRRecipe> recipe );
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	TSubclassOf<UKRRecipe> GetCurrentRecipe() const { return mCurrentRecipe; }

	/** Sets the player at the bench, and resets the progress. */
	UFUNCTION( BlueprintCallable, Category = "Work Bench" )
	void SetWorkBenchUser( AKRCharacterPlayer* newUser );
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	AKRCharacterPlayer* GetWorkBenchUser() const { return mPlayerWorkingAtBench; }
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	AKRCharacterPlayer* GetPlayerWorkingAtBench() const { return mPlayerWorkingAtBench; }

	/** Sets the inventory to craft with; null for that of the user. */
	UFUNCTION( BlueprintCallable, Category = "Work Bench" )
	void SetInventory( UKRInventoryComponent* inventory ) { mInventory = inventory; }
	/** Returns the bench's own inventory, or else the user's, or null. */
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	UKRInventoryComponent* GetInventory() const;
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	UKRInventoryComponent* GetPlayerInventory() const;

	// --- Crafting ---

	/** Returns whether the inventory has room for the product and, together with central storage, holds the ingredients. */
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	bool CanProduce( TSubclassOf<UKRRecipe> recipe, UKRInventoryComponent* inventory ) const;
	/** Advances the current recipe by dt seconds, if it can be produced. */
	UFUNCTION( BlueprintCallable, Category = "Work Bench" )
	void Produce( float dt );
	/** Pays the ingredients of one craft and adds its product, or does neither. Only the server does this. */
	UFUNCTION( BlueprintCallable, Category = "Work Bench" )
	void RemoveIngredientsAndAwardRewards( UKRInventoryComponent* inventory, TSubclassOf<UKRRecipe> recipe );
	/** Tells content that the progress has reached 1. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Work Bench" )
	void CraftComplete();

	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	bool IsProducing() const { return mIsProducing; }
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	float GetManufacturingProgress() const { return mCurrentManufacturingProgress; }
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	float GetManufacturingSpeed() const { return mManufacturingSpeed; }
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	float GetActiveManufacturingTime() const { return mActiveManufacturingTime; }
	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	float GetCurrentDuration() const { return mRecipeDuration * mCurrentFatigue; }

	UFUNCTION( BlueprintPure, Category = "Work Bench" )
	float GetCurrentFatigue() const { return mCurrentFatigue; }
	/** Computes the factor on the progress from the fatigue count, with or without the extra fatigue. */
	UFUNCTION( BlueprintCallable, Category = "Work Bench" )
	void UpdateFatigueMultiplier( bool extraFatigue );

	/** Remembers the button, and gives it the bench's hold time. */
	UFUNCTION( BlueprintCallable, Category = "Work Bench" )
	void SetupManufacturingButton( UKRManufacturingButton* button );

	bool HasAuthority() const;

protected:
	UPROPERTY()
	TSubclassOf<UKRRecipe> mCurrentRecipe;

	/** A craft completes at 1. */
	UPROPERTY()
	float mCurrentManufacturingProgress = 0.f;

	/** Divides the time that a recipe takes by hand. */
	UPROPERTY( EditDefaultsOnly, Category = "Work Bench" )
	float mManufacturingSpeed = 0.8f;

	UPROPERTY( Replicated )
	TObjectPtr<AKRCharacterPlayer> mPlayerWorkingAtBench;

	/** Crafts per second of the current recipe, at a speed of 1. */
	UPROPERTY()
	float mRecipeRate = 0.f;

	UPROPERTY()
	bool mIsProducing = false;

	UPROPERTY()
	TObjectPtr<UKRInventoryComponent> mInventory;

	float mActiveManufacturingTime = 0.f;

	/** The factor on the progress for each count of fatigue. */
	UPROPERTY( EditDefaultsOnly, Category = "Fatigue" )
	float mFatigueMultiplier = 0.2f;

	float mCurrentFatigue = 1.f;

	/** Only content reads this. */
	UPROPERTY( EditDefaultsOnly, Category = "Fatigue" )
	float mFatigueDecreaseSpeedMultiplier = 3.f;

	/** Seconds after which a press of the button counts as holding it. */
	UPROPERTY( EditDefaultsOnly, Category = "Work Bench" )
	float mHoldProduceTime = 0.2f;

	UPROPERTY()
	TObjectPtr<UKRManufacturingButton> mManufacturingButton;

	/** Only content reads this. */
	UPROPERTY( EditDefaultsOnly, Category = "Fatigue" )
	int32 mFatigueUpdaterInterval = 10;

	/** The item that stands for this bench where recipes are shown. */
	UPROPERTY( EditDefaultsOnly, Category = "Work Bench" )
	TSoftClassPtr<UKRItemDescriptor> mRecipeProducerItemDescriptor;

	int32 mFatigueCount = 0;

	/** Seconds that the current recipe takes at this bench. */
	UPROPERTY()
	float mRecipeDuration = 0.f;

	/** Only content reads this. */
	UPROPERTY( EditDefaultsOnly, Category = "Fatigue" )
	float mCooldownDelay = 1.5f;

	/** Only content reads this. */
	UPROPERTY( EditDefaultsOnly, Category = "Fatigue" )
	bool mIsFatigueEnabled = true;

	float mExtraFatigue = 0.f;

private:
	void TickProducing( float dt );
	/** Returns the state of the player at the bench, or null. */
	class AKRPlayerState* GetUserState() const;
};
