#pragma once

#include "Resources/KRResourceNode.h"
#include "KRResourceDeposit.generated.h"

class UStaticMeshComponent;

/**
 * A small rock that players mine by hand until it is empty for good.
 *
 * The server chooses an entry of the deposit table of UKRResourceSettings when the deposit first begins play. Only the entry's index is saved and
 * replicated; each machine takes the resource and the look from its own table.
 */
UCLASS()
class TESSELLARIS_API AKRResourceDeposit : public AKRResourceNode
{
	GENERATED_BODY()

public:
	AKRResourceDeposit();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Removes a node's collision box, because a deposit collides with its mesh. */
	void PostLoad() override;
	void PostInitializeComponents() override;
	void BeginPlay() override;

	// IKRUseableInterface
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;

	/** Marks the deposit as emptied when this takes its last item. */
	void ExtractResourceAndGiveToPlayer( AKRCharacterPlayer* player, int32 amount ) override;

	/** Returns the MiningAmount of the chosen entry, for content to show. */
	UFUNCTION( BlueprintPure, Category = "Deposit" )
	int32 GetMineAmount() const { return mMineAmount; }
	UFUNCTION( BlueprintPure, Category = "Deposit" )
	bool IsDepositEmpty() const { return mIsEmptied; }

	/** Chooses the entry of mOverrideResourceClass, or a random one if the table has none for it, and draws the count. Server only. */
	void TrySetDesiredResourceType();
	/** Chooses a random entry and draws the count. Server only. */
	void RollResourceType();
	/** Takes the resource, the mesh and the material from the chosen entry. Once that has succeeded, further calls do nothing. */
	void SetupResourceInfo();

protected:
	/** Raised once on the server when the deposit is mined out, and on each client when it learns of that. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Deposit" )
	void PlayDepletedEffect( TSubclassOf<UKRResourceDescriptor> descriptor );

	void InitRadioactivity() override { UpdateRadioactivity(); }
	/** Makes the deposit radiate as much as the items that it still holds. */
	void UpdateRadioactivity() override;

private:
	UFUNCTION()
	void OnRep_ResourceDepositTableIndex() { ApplyChosenEntry(); }
	UFUNCTION()
	void OnRep_ResourceDepositEmptied() { PlayDepletedEffect( mResourceClass ); }

	/** Fills the deposit from mResourceDepositPackage and sends the choice to the clients. */
	void DrawAmounts();
	/** Copies the entry at mResourceDepositTableIndex and sets the deposit up from it. Does nothing if the table has no such entry. */
	void ApplyChosenEntry();
	void SetupMesh();
	/** Returns the resource of the chosen entry without loading it; null if it is not in memory or is no resource. */
	TSubclassOf<UKRResourceDescriptor> ResolveChosenResource() const;

	/** A copy of the chosen entry. */
	UPROPERTY( Transient )
	FResourceDepositPackage mResourceDepositPackage;

	/** The index of the chosen entry, or -1 before the choice. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ResourceDepositTableIndex )
	int32 mResourceDepositTableIndex = INDEX_NONE;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ResourceDepositEmptied )
	bool mIsEmptied = false;

	UPROPERTY( SaveGame, Replicated )
	int32 mMineAmount = 0;

	UPROPERTY( Transient )
	bool mHasInitializedVisuals = false;

	UPROPERTY( VisibleAnywhere, Category = "Deposit" )
	TObjectPtr<UStaticMeshComponent> mDepositMeshComponent;

	/** The resource that this deposit should hold. Without one, the choice is random. */
	UPROPERTY( EditAnywhere, Category = "Deposit" )
	TSubclassOf<UKRResourceDescriptor> mOverrideResourceClass;

	/** Whether the random choice may fall on a radioactive resource. */
	UPROPERTY( EditAnywhere, Category = "Deposit" )
	bool mCanBeRadioactive = true;
};
