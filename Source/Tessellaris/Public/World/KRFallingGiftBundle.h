#pragma once

#include "Character/KRUseableInterface.h"
#include "GameFramework/Actor.h"
#include "Inventory/InventoryStack.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Save/KRSaveInterface.h"
#include "KRFallingGiftBundle.generated.h"

class AKRGiftRainSpawner;
class UAkAudioEvent;
class UKRUnlock;
class UStaticMeshComponent;

/** What a gift may hold. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRRandomGiftReward
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, Category = "Gift" )
	TArray<FInventoryStack> mItemsToGive;

	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Gift" )
	TArray<TObjectPtr<UKRUnlock>> mUnlocks;

	/** How often this reward is drawn in relation to the others; with 0 or less, never. */
	UPROPERTY( EditDefaultsOnly, Category = "Gift" )
	int32 SelectionChanceWeight = 0;
};

/**
 * A gift that floats down from the sky and can be picked up. The server draws the reward when the gift begins play. Clients let the gift fall by
 * themselves, and pull it towards the places that the server sends. It is never saved.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRFallingGiftBundle : public AActor, public IKRUseableInterface, public IKRSaveInterface, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRFallingGiftBundle();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Tick( float deltaTime ) override;
	void PostNetReceiveLocationAndRotation() override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override { Destroy(); }
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return false; }

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override { OnGainedSignificance(); }
	void LostSignificance_Implementation() override { OnLostSignificance(); }
	float GetSignificanceRange() override { return mSignificanceRange; }

	// IKRUseableInterface
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override { PickupByPlayer( byCharacter ); }
	void OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override {}
	bool IsUseable_Implementation() const override { return !mWasPickedUp; }
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override {}
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override {}
	void UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override {}

	/** Draws the reward anew. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Gift" )
	void SelectNewRandomReward();

	/** Lets the gift fall, or stops it. A gift without a falling speed cannot fall. */
	UFUNCTION( BlueprintCallable, Category = "Gift" )
	void SetIsFalling( bool isFalling );

	UFUNCTION( BlueprintPure, Category = "Gift" )
	virtual float GetFallingSpeed() const { return mFallingSpeed; }

	/** Returns whether the character has room for all items of the reward. */
	UFUNCTION( BlueprintPure, Category = "Gift" )
	virtual bool CanBePickedUp( AKRCharacterPlayer* byCharacter ) const;

	/** Returns the reward that the gift holds, or null. */
	const FKRRandomGiftReward* GetSelectedReward() const;

	AKRGiftRainSpawner* GetGiftSpawner() const { return mGiftSpawner; }
	void SetGiftSpawner( AKRGiftRainSpawner* spawner ) { mGiftSpawner = spawner; }

	/** Ends the fall on the ground. */
	virtual void HandleLanding( const FHitResult& hitResult );

	// Events for content.

	UFUNCTION( BlueprintNativeEvent, Category = "Gift" )
	void OnBeginFalling();
	UFUNCTION( BlueprintNativeEvent, Category = "Gift" )
	void OnStopFalling();
	UFUNCTION( BlueprintNativeEvent, Category = "Gift" )
	void OnLanded();
	/** Called on every machine. By default, plays the sound for the player who has picked the gift up. */
	UFUNCTION( BlueprintNativeEvent, Category = "Gift" )
	void OnPickup( AKRCharacterPlayer* player );
	UFUNCTION( BlueprintNativeEvent, Category = "Gift" )
	void OnGainedSignificance();
	UFUNCTION( BlueprintNativeEvent, Category = "Gift" )
	void OnLostSignificance();
	/** Called for a gift that lay on the ground before this machine knew it. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Gift" )
	void RemoveParachute();

private:
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_PickedUpByPlayer( AKRCharacterPlayer* player );

	// The server also calls these two, after each change.
	UFUNCTION()
	void OnRep_IsFalling();
	UFUNCTION()
	void OnRep_WasPickedUp();

	UFUNCTION()
	void OnRep_HasLanded();
	/** Reports a reward that is not in the pool of this machine. */
	UFUNCTION()
	void OnRep_SelectedRandomRewardIndex();

	void PickupByPlayer( AKRCharacterPlayer* player );
	/** Puts the items of the reward into the player's inventory, and grants its unlocks. Returns false if there is no room, and then gives nothing. */
	bool GiveReward( const FKRRandomGiftReward& reward, AKRCharacterPlayer& player );

	/** Finds the ground below the gift. */
	void CacheExpectedLandingZ();
	/** Moves the gift a part of the way to where the server has last seen it. */
	void PullTowardsInterpolationTarget( float deltaTime );
	/** Puts a gift that does not fall where the server has last seen it. */
	void PlaceAtInterpolationTarget();
	void SetMobility( EComponentMobility::Type mobility );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Gift", meta=(AllowPrivateAccess="true") )
	TObjectPtr<UStaticMeshComponent> mMeshComponent;

	UPROPERTY( EditDefaultsOnly, Category = "Gift" )
	FText mGiftBundleName;

	UPROPERTY( EditDefaultsOnly, Category = "Gift" )
	TObjectPtr<UAkAudioEvent> mPickupAudioEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Gift" )
	TArray<FKRRandomGiftReward> mRandomRewardPool;

	/** Units per second. */
	UPROPERTY( EditDefaultsOnly, Category = "Gift" )
	float mFallingSpeed = 0.f;

	/** How fast the gift turns while it falls, in degrees per second. */
	UPROPERTY( EditDefaultsOnly, Category = "Gift" )
	float mFallingRotationSpeed = 0.f;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_IsFalling )
	bool mIsFalling = false;

	/** The height at which the fall ends if nothing else stops the gift. */
	UPROPERTY( SaveGame, Replicated )
	float mCachedExpectedLandingZ = TNumericLimits<float>::Min();

	UPROPERTY( EditDefaultsOnly, Category = "Gift" )
	float mSignificanceRange = 5000.f;

	UPROPERTY()
	TObjectPtr<AKRGiftRainSpawner> mGiftSpawner;

	/** The place of the reward in the pool, or -1. */
	UPROPERTY( ReplicatedUsing = OnRep_SelectedRandomRewardIndex )
	int32 mSelectedRandomRewardIndex = -1;

	// The place that the client has last received from the server.
	FVector mInterpolationTargetLocation = FVector::ZeroVector;
	FRotator mInterpolationTargetRotation = FRotator::ZeroRotator;

	UPROPERTY( ReplicatedUsing = OnRep_WasPickedUp )
	bool mWasPickedUp = false;

	/** Whether the gift turns the other way. */
	UPROPERTY( Replicated )
	bool mFlipRotationDirection = false;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_HasLanded )
	bool mHasLanded = false;
};
