#pragma once

#include "Buildables/KRClearanceInterface.h"
#include "Character/KRUseableInterface.h"
#include "GameFramework/Actor.h"
#include "Inventory/InventoryStack.h"
#include "Player/KRPlayerCustomizationDesc.h"
#include "Save/KRSaveInterface.h"
#include "KRPortableMiner.generated.h"

class AKRPlayerState;
class AKRResourceNode;
class UKRInteractWidget;
class UKRInventoryComponent;

/**
 * A small machine that a player sets down on a resource node. It takes one item in each cycle, until its inventory is full or the node is empty.
 *
 * It is not a building: it needs no power, does not occupy its node, and works in its own actor tick on the game thread.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRPortableMiner : public AActor, public IKRUseableInterface, public IKRSaveInterface, public IKRClearanceInterface
{
	GENERATED_BODY()

public:
	AKRPortableMiner();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Tick( float dt ) override;

	// IKRUseableInterface
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	/** Opens the miner's screen, on the machine of the player who uses it. */
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	// IKRClearanceInterface
	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override { out_data.Add( mClearanceData ); }

	/** Returns whether the node has something left, and the inventory has room for one item of it. */
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	bool CanProduce() const;
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	bool IsProducing() const { return mIsProducing; }
	void StartProducing() { mIsProducing = true; }
	void StopProducing() { mIsProducing = false; }

	/** Returns the seconds of a cycle on a node with a speed multiplier of 1. */
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	float GetExtractCycleTime() const { return mExtractCycleTime; }
	/** Returns how far the running cycle has come. It can exceed 1 after a long frame, because a tick completes only one cycle. */
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	float GetExtractionProgress() const { return mCurrentExtractProgress; }
	UFUNCTION( BlueprintPure, Category = "Extraction" )
	UKRInventoryComponent* GetOutputInventory() const { return mOutputInventory; }

	/** Returns the items that a player gets along with the miner when picking it up. */
	UFUNCTION( BlueprintPure, Category = "Dismantle" )
	TArray<FInventoryStack> GetDismantleInventoryReturns() const;

	/** Sets the player whose colours the miner wears. Server only. */
	void SetOwningPlayerState( AKRPlayerState* playerState );
	AKRPlayerState* GetOwningPlayerState() const { return mOwningPlayerState; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	float mExtractCycleTime = 1.f;

public:
	/** The node that is mined. Whoever spawns the miner sets it. */
	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "Extraction" )
	TObjectPtr<AKRResourceNode> mExtractResourceNode;

protected:
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mOutputInventory;

	UPROPERTY( Replicated )
	float mCurrentExtractProgress = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Interaction" )
	TSubclassOf<UKRInteractWidget> mInteractWidgetClass;

	/** The number of slots of the output inventory. */
	UPROPERTY( EditDefaultsOnly, Category = "Extraction" )
	int32 mInventorySize = 1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_OwningPlayerState )
	TObjectPtr<AKRPlayerState> mOwningPlayerState;

	UPROPERTY( Replicated )
	bool mIsProducing = false;

	UPROPERTY( EditDefaultsOnly, Category = "Clearance" )
	FKRClearanceData mClearanceData;

private:
	/** The server calls this too. */
	UFUNCTION()
	void OnRep_OwningPlayerState( AKRPlayerState* previous );

	UFUNCTION()
	void OnPlayerCustomizationDataChanged( const FPlayerCustomizationData& customizationData );
	/** Puts the materials of the owner's skin for this class on the meshes that the skin names. */
	void ApplySkin( const AKRPlayerState& owner );
	/** Gives the miner the suit colours and the skin of its owner, or without an owner the colours of the first colour slot. */
	void UpdateCustomizationData();
	void TickProducing( float dt );

	bool mHasLoggedBadCycleTime = false;
};
