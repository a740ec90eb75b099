#pragma once

#include "Character/KRInteractActor.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRSaveInterface.h"
#include "KRCrate.generated.h"

class UKRInventoryComponent;

/** Why a crate lies in the world. It decides the crate's icon and text on the map. */
UENUM( BlueprintType )
enum class EKRCrateType : uint8
{
	CT_None,
	CT_DismantleCrate,
	CT_DeathCrate,
};

/**
 * A box on the ground that holds items which had no other place; see AKRItemPickup_Spawnable::SpawnInventoryCrate.
 *
 * Players can only take items out, and the crate destroys itself once it is empty. It is dormant unless a player has it open.
 */
UCLASS()
class TESSELLARIS_API AKRCrate : public AKRInteractActor, public IKRSaveInterface, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	void PostActorCreated() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UFUNCTION( BlueprintPure, Category = "Crate" )
	UKRInventoryComponent* GetInventory() const { return mInventory; }
	UFUNCTION( BlueprintPure, Category = "Crate" )
	EKRCrateType GetCrateType() const { return mCrateType; }

	/** Sets the type. Call it before the spawn is finished: clients get the type only once. */
	void SetCrateType( EKRCrateType newCrateType ) { mCrateType = newCrateType; }
	/** Opens the inventory for new items while the spawner fills it. */
	void SetAllowAddingItems( bool newAllowAddingItems ) { mAllowAddingItems = newAllowAddingItems; }

	bool IsUseable_Implementation() const override;
	void RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;
	void UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player ) override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override { DestroyIfEmpty(); }
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	bool UpdateRepresentation() override { return false; }
	UTexture2D* GetActorRepresentationTexture() override;
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterial; }
	FText GetActorRepresentationText() override;
	FLinearColor GetActorRepresentationColor() override { return GetDefaultRepresentationColor(); }
	ERepresentationType GetActorRepresentationType() override;

	/** Asks content for the colour of the crate's icon. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FLinearColor GetDefaultRepresentationColor();

private:
	bool FilterInventoryClasses( TSubclassOf<UObject> object, int32 idx ) const { return mAllowAddingItems; }
	UFUNCTION()
	void OnInventoryItemRemoved( TSubclassOf<UKRItemDescriptor> itemClass, int32 numRemoved, UKRInventoryComponent* targetInventory );
	void DestroyIfEmpty();

	UPROPERTY( EditAnywhere, Replicated, SaveGame, Category = "Crate" )
	EKRCrateType mCrateType = EKRCrateType::CT_None;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterial;

	/** The text of a crate of the type CT_None. */
	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	FText mMapText;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	FText mDismantleCrateText;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	FText mDeathCrateText;

	/** The icon of a crate of the type CT_None. */
	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mCrateIcon;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mDismantleCrateIcon;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mDeathCrateIcon;

	bool mAllowAddingItems = false;

	/** The server creates it; on a client it is null until it has replicated. */
	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<UKRInventoryComponent> mInventory;

	UPROPERTY()
	TArray<TObjectPtr<AKRCharacterPlayer>> mInteractingPlayers;
};
