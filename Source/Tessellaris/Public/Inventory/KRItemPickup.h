#pragma once

#include "Character/KRUseableInterface.h"
#include "Engine/TimerHandle.h"
#include "GameplayTagContainer.h"
#include "Inventory/InventoryStack.h"
#include "Misc/Guid.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "Save/KRSaveInterface.h"
#include "KRItemPickup.generated.h"

class AKRPlayerController;
class AKRPlayerState;
class UAkAudioEvent;
class UAkComponent;

/** The player has no room for what he looks at. */
UCLASS()
class TESSELLARIS_API UKRUseState_FullInventory : public UKRUseState
{
	GENERATED_BODY()
};

/** Somebody is holding Use to collect the pickup. */
UCLASS()
class TESSELLARIS_API UKRUseState_Collecting : public UKRUseState
{
	GENERATED_BODY()

public:
	UKRUseState_Collecting() { mIsUsableState = true; }
};

/** How far a pickup has grown. */
UENUM( BlueprintType )
enum class EItemState : uint8
{
	ES_SEED,
	ES_NORMAL,
	ES_MAX UMETA( Hidden ),
};

/**
 * A stack of items that lies in the world until a player uses it. What does not fit into his inventory stays.
 *
 * A pickup with a respawn time is refilled by AKRItemRegrowSubsystem. Only the server changes the items and the state.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API AKRItemPickup : public AKRStaticReplicatedActor, public IKRUseableInterface, public IKRSaveInterface, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	void Serialize( FArchive& ar ) override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool ShouldSave_Implementation() const override { return true; }

	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	bool IsUseable_Implementation() const override { return mPickupItems.HasItems(); }
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;

	// --- Queries ---

	UFUNCTION( BlueprintPure, Category = "Pickup" )
	FInventoryStack GetPickupItems() const { return mPickupItems; }
	UFUNCTION( BlueprintPure, Category = "Pickup" )
	int32 GetNumItems() const { return mPickupItems.NumItems; }
	UFUNCTION( BlueprintPure, Category = "Pickup" )
	int32 GetSavedNumItems() const { return mSavedNumItems; }
	UFUNCTION( BlueprintPure, Category = "Pickup" )
	bool GetDestroyOnPickup() const { return mDestroyOnPickup; }
	UFUNCTION( BlueprintPure, Category = "Pickup" )
	EItemState GetItemState() const { return mItemState; }
	UFUNCTION( BlueprintPure, Category = "Pickup" )
	int32 GetRespawnTimeInDays() const { return mRespawnTimeInDays; }
	const FGameplayTag& GetPickupItemTag() const { return mPickupItemTag; }
	/** Returns the identifier that the level gives the pickup, by which the scannable subsystem knows it. */
	const FGuid& GetItemPickupGuid() const { return mItemPickupGuid; }

	UFUNCTION( BlueprintPure, Category = "Pickup" )
	bool IsPickedUp() const { return !mPickupItems.HasItems(); }
	UFUNCTION( BlueprintPure, Category = "Pickup" )
	bool IsEquipment() const;
	/** Returns how much of the collection time has passed, from 0 to 1; 0 while nobody collects. */
	UFUNCTION( BlueprintPure, Category = "Pickup" )
	float GetNormalizedCollectionProgress() const;

	virtual bool CanEverRespawn() const { return mRespawnTimeInDays > 0; }
	/** Returns whether the character has room for at least one of the items. */
	virtual bool CanBePickedUp( AKRCharacterPlayer* character ) const;

	// --- Changes, on the server ---

	/** Gives the items to the character: to matching stacks in its arms first, then to its inventory. Only the character's PickUpItem calls this. */
	void PickUpByCharacter( AKRCharacterPlayer* byCharacter );
	/** Sets the count, and also the count that the pickup respawns with. */
	UFUNCTION( BlueprintCallable, Category = "Pickup" )
	void SetNumItems( int32 numItems );
	/** Removes exactly amount items, or none. Returns the controller of the player who dropped them, if he has a body. */
	UFUNCTION( BlueprintCallable, Category = "Pickup" )
	AKRPlayerController* EatenByCreature( int32 amount );

	/** Empties the pickup and starts its respawn time. */
	UFUNCTION( BlueprintCallable, Category = "Pickup" )
	void ClearPickup();
	/** Empties the pickup and makes it a seed, which needs its growth time and then its respawn time. */
	UFUNCTION( BlueprintCallable, Category = "Pickup" )
	void PlantPickup();
	/** Ends the growth time or the respawn time, if enough days have passed. */
	void Grow();
	/** Refills the pickup with the item of its class. */
	UFUNCTION( BlueprintCallable, Category = "Pickup" )
	void RespawnItems();
	/** Joins the regrowth subsystem, and tries again every tick until that exists. */
	void RegisterToRegrowSystem();

	// --- Events for content ---

	UFUNCTION( BlueprintImplementableEvent, Category = "Pickup" )
	void OnPickup( AKRCharacterPlayer* byCharacter );
	UFUNCTION( BlueprintImplementableEvent, Category = "Pickup" )
	void PlayPickupEffect();
	/** Tells content that the items or the state have changed. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Pickup" )
	void UpdateVisuals();

protected:
	/** Returns whether picking this up counts in the statistics. */
	virtual bool ShouldBeRegisteredForPickup() const { return true; }
	virtual void PlayPickupEffectImpl() { PlayPickupEffect(); }

	UFUNCTION( NetMulticast, Unreliable )
	void Multicast_PlayPickupEffect();

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 5000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	bool bShouldAddToSignificanceManager = false;

	/** Seconds for which Use must be held; 0 or less picks up at once. */
	UPROPERTY( EditDefaultsOnly, Category = "Pickup" )
	float mTimeToPickUp = 0.f;

	/** The character that is holding Use, or null. */
	UPROPERTY( Replicated )
	TObjectPtr<AKRCharacterPlayer> mCollector;

	FTimerHandle mCollectingTimerHandle;

	UPROPERTY( EditAnywhere, SaveGame, ReplicatedUsing=OnRep_PickedUp, Category = "Pickup" )
	FInventoryStack mPickupItems;

	/** Whether the actor is destroyed once it is empty. */
	UPROPERTY( EditDefaultsOnly, Category = "Pickup" )
	bool mDestroyOnPickup = true;

	/** Plays mAudioEvent while the pickup is significant. It is created when first needed. */
	UPROPERTY( EditAnywhere, Category = "Sound" )
	TObjectPtr<UAkComponent> mSoundComponent;

	UPROPERTY( EditDefaultsOnly, Category = "Sound" )
	TObjectPtr<UAkAudioEvent> mAudioEvent;

	/** The gameplay event that the character dispatches when it picks this up. */
	UPROPERTY( EditDefaultsOnly, Category = "Pickup" )
	FGameplayTag mPickupItemTag;

	/** In-game days until the items come back; 0 or less for never. */
	UPROPERTY( EditDefaultsOnly, Category = "Regrowth" )
	int32 mRespawnTimeInDays = -1;

	/** The day on which the current growth or respawn time began; -1 while none runs. */
	UPROPERTY( SaveGame )
	int32 mUpdatedOnDayNr = INDEX_NONE;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_StateUpdated )
	EItemState mItemState = EItemState::ES_NORMAL;

	/** In-game days that a seed needs to become a normal, still empty, pickup. */
	UPROPERTY( EditDefaultsOnly, Category = "Regrowth" )
	int32 mGrowTimeInDays = 3;

	/** The count that the pickup respawns with; -1 for the count of its class. */
	UPROPERTY( SaveGame )
	int32 mSavedNumItems = INDEX_NONE;

	/** How often the items come back; -1 for no limit. */
	UPROPERTY( EditDefaultsOnly, Category = "Regrowth" )
	int32 mMaxRespawns = INDEX_NONE;

	UPROPERTY( SaveGame )
	int32 mNumRespawns = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Pickup" )
	bool mSendTelemetryOnPickup = false;

	/** The player who dropped the items, or null. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRPlayerState> mLastPlayerToHoldThisItem;

	UPROPERTY( EditInstanceOnly, Category = "Pickup" )
	FGuid mItemPickupGuid;

private:
	UFUNCTION()
	void OnRep_PickedUp() { UpdateVisuals(); }
	UFUNCTION()
	void OnRep_StateUpdated() { UpdateVisuals(); }

	void OnCollectTimerComplete();
	void SetCollector( AKRCharacterPlayer* collector );

	/** Lowers the count, and clears the item when none is left. */
	void RemoveItems( int32 num );
	void GiveItemsTo( AKRCharacterPlayer* character );
	/** Shows everybody that items were taken, and lets an emptied pickup disappear. */
	void OnItemsTaken();
	void SubmitPickupTelemetry( TSubclassOf<UKRItemDescriptor> itemClass, int32 numTaken ) const;

	/** Starts the growth or respawn time today. Does nothing without a time-of-day subsystem. */
	void RestartRegrowthTime();
	void UpdateRadioactivity();
	void SetParticlesActive( bool active );
};
