#pragma once

#include "Character/KRUseableInterface.h"
#include "GameFramework/Actor.h"
#include "Inventory/ItemAmount.h"
#include "Misc/Guid.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Replication/KRConditionalPropertyReplicator.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "Save/KRSaveInterface.h"
#include "World/KRDropPodSettings.h"
#include "KRDropPod.generated.h"

class AKRBuildableWire;
class AKRCrashSiteDebris;
class AKRItemPickup_Spawnable;
class UKRCircuitConnectionComponent;
class UKRInteractWidget;
class UKRInventoryComponent;
class UKRMaterialEffect_Build;
class UKRPowerConnectionComponent;
class UKRPowerInfoComponent;

/** What a player needs to open a drop pod. */
UENUM( BlueprintType )
enum class EKRDropPodUnlockCostType : uint8
{
	None,
	Item,
	Power,
};

USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDropPodUnlockCost
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Drop Pod" )
	EKRDropPodUnlockCostType CostType = EKRDropPodUnlockCostType::None;

	/** What the player pays, for the cost type Item. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Drop Pod" )
	FItemAmount ItemCost;

	/** The megawatts that the pod must receive, for the cost type Power. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Drop Pod" )
	float PowerConsumption = 0.f;
};

/** A wire to a drop pod, which a save stores with the pod. */
USTRUCT()
struct TESSELLARIS_API FKRCachedConnectedWire
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableWire> mConnectedWire;

	/** The connection at the wire's other end. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRCircuitConnectionComponent> mOtherConnection;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKROnDropPodOpened );

/**
 * A crashed pod. A player opens it with an item or with power, and takes the reward out of it. When the first player comes near, the server scatters
 * random loot over the crash site. The scattered drops are actors of their own; the pod owns them.
 *
 * The pod does not tick. The contents of its inventory and its power figures replicate only to players who have its window open.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRDropPod : public AActor,
								   public IKRUseableInterface,
								   public IKRSaveInterface,
								   public IKRSignificanceInterface,
								   public IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	AKRDropPod();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// --- Opening and looting ---

	/** Returns whether the pod is closed and the player meets its cost. With the cheat for free building, every player does. */
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	bool CanPlayerOpen( AKRCharacterPlayer* player ) const;
	/** Takes the cost and puts the reward into the pod's inventory. Returns false, and changes nothing, if the player cannot open it. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Drop Pod" )
	bool OpenDropPod( AKRCharacterPlayer* player );
	/** Takes the item cost, if there is one, out of the player's inventory. */
	void ConsumeOpenCost( AKRCharacterPlayer* player ) const;

	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	bool HasBeenOpened() const { return mHasBeenOpened; }
	/** Returns whether a player has taken something out of the pod. */
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	bool HasBeenLooted() const { return mHasBeenLooted; }
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	bool GetHasPower() const;
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	UKRInventoryComponent* GetLootInventory() const { return mInventoryComponent; }
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	UKRPowerInfoComponent* GetPowerInfo() const { return mPowerInfoComponent; }
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	FKRDropPodUnlockCost GetUnlockCost() const { return mUnlockCost; }
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	UClass* GetUnlockRewardClass() const { return mUnlockRewardClass; }

	/** Returns the crash site that gets the loot; null while it is not loaded. */
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	AKRCrashSiteDebris* GetCrashSiteDebrisActor() const;
	/** Returns the identifier that the level gives the pod, by which the scannable subsystem knows it. */
	const FGuid& GetDropPodGuid() const { return mDropPodGuid; }
	/** Returns how many living players have the pod's window open. */
	UFUNCTION( BlueprintPure, Category = "Drop Pod" )
	int32 GetNumInteractingPlayers() const;

	/** Broadcast on every machine when the pod is opened. */
	UPROPERTY( BlueprintAssignable, Category = "Drop Pod" )
	FKROnDropPodOpened mOnDropPodOpened;

	// IKRUseableInterface
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	bool IsUseable_Implementation() const override { return !mIsDismantled; }
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;
	void RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;
	void UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override { CacheAndDisconnectWires(); }
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override { ReconnectCachedWires(); }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	// IKRConditionalReplicationInterface. The pod decides for its inventory and its power info; it has no conditional properties of its own.
	bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const override;

protected:
	/** Marks the pod as looted when a player takes something out. */
	UFUNCTION()
	void OnInventoryItemRemoved( TSubclassOf<UKRItemDescriptor> itemClass, int32 numRemoved, UKRInventoryComponent* targetInventory );

	UPROPERTY( SaveGame, VisibleAnywhere, Category = "Drop Pod" )
	TObjectPtr<UKRPowerInfoComponent> mPowerInfoComponent;

	UPROPERTY( SaveGame, VisibleAnywhere, Category = "Drop Pod" )
	TObjectPtr<UKRPowerConnectionComponent> mPowerConnectionComponent;

	/** Holds the reward once the pod is open. */
	UPROPERTY( SaveGame, VisibleAnywhere, Category = "Drop Pod" )
	TObjectPtr<UKRInventoryComponent> mInventoryComponent;

	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 15000.f;

	/** The crash site over which the loot is scattered. */
	UPROPERTY( EditInstanceOnly, Category = "Drop Pod" )
	TSoftObjectPtr<AKRCrashSiteDebris> mLinkedCrashSiteDebris;

	/** For content. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Drop Pod" )
	FText mDisplayName;

	/** The item that the player finds in the pod. */
	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	TObjectPtr<UClass> mUnlockRewardClass;

	/** The index of the loot in the tiers of UKRDropPodSettings. */
	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	int32 mDebrisTier = 0;

	/** The number of items that are drawn from a group, in place of the random one of the settings. */
	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	TMap<EKRDropPodDebrisRarity, int32> mDebrisRarityOverrides;

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	FKRDropPodUnlockCost mUnlockCost;

	/** For content. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Drop Pod" )
	TSoftClassPtr<UKRMaterialEffect_Build> mDismantleBuildEffect;

	/** The window that a use opens. */
	UPROPERTY( EditDefaultsOnly, Category = "Drop Pod" )
	TSoftClassPtr<UKRInteractWidget> mInteractWidgetClass;

	/** Whether the loot was scattered, even if there was none. */
	UPROPERTY( SaveGame )
	bool mSpawnedDebris = false;

	UPROPERTY( Replicated, Transient )
	FKRConditionalPropertyReplicator mPropertyReplicator;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_HasBeenOpened )
	bool mHasBeenOpened = false;

	/** The players who have the pod's window open. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRCharacterPlayer>> mInteractingPlayers;

	UPROPERTY( SaveGame )
	TArray<TObjectPtr<AKRItemPickup_Spawnable>> mSpawnedPickups;

	/** The wires of the power connection, while the pod is not significant and in a save. */
	UPROPERTY( SaveGame )
	TArray<FKRCachedConnectedWire> mCachedConnectedWires;

	/** Set in saves in which the pod is gone. It then removes itself after the load. */
	UPROPERTY( SaveGame )
	bool mIsDismantled = false;

	UPROPERTY( SaveGame )
	bool mHasBeenLooted = false;

	UPROPERTY( EditInstanceOnly, Category = "Drop Pod" )
	FGuid mDropPodGuid;

private:
	UFUNCTION()
	void OnRep_HasBeenOpened() { mOnDropPodOpened.Broadcast(); }

	void SetupPower();
	/** Marks the pod as looted, and tells the scannable subsystem. */
	void ReportLooted();

	/** Draws the loot of the pod's tier, in random order. An item class that is not valid keeps its place. */
	TArray<FItemAmount> DrawDebris() const;
	void DrawDebrisFromGroup( const FKRDropPodDebrisGroup& group, TArray<FItemAmount>& out_items ) const;
	/** Scatters the loot over the crash site. Without a loaded crash site, it waits for the next gain of significance. */
	void SpawnDebrisAroundDropPod();

	/** Remembers the wires, which stay connected. */
	void CacheAndDisconnectWires();
	/** Connects the remembered wires that have lost the pod, and forgets them all. */
	void ReconnectCachedWires();
};
