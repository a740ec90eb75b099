#pragma once

#include "Inventory/ItemAmount.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRUnlock.h"
#include "Progression/KRUnlockSubsystem.h"
#include "KRUnlockTypes.generated.h"

class APlayerController;
class UTexture2D;

/** Makes recipes available. A purchase also marks them as new for every player. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockRecipe : public UKRUnlock
{
	GENERATED_BODY()

public:
	void Unlock( AKRUnlockSubsystem* unlockSubsystem ) override;

	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<TSubclassOf<UKRRecipe>> GetRecipesToUnlock() const { return mRecipes; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	TArray<TSubclassOf<UKRRecipe>> mRecipes;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override;
};

/** Makes recipes available, and unlocks factory blueprints. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockBlueprints : public UKRUnlockRecipe
{
	GENERATED_BODY()

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override;
};

/** Grants further schematics. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockSchematic : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<TSubclassOf<UKRSchematic>> GetSchematicsToUnlock() const { return mSchematics; }
	void AddSchematics( const TArray<TSubclassOf<UKRSchematic>>& schematics ) { mSchematics.Append( schematics ); }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	TArray<TSubclassOf<UKRSchematic>> mSchematics;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override;
};

/** A reward that is only shown. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockInfoOnly : public UKRUnlock
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Unlocks" )
	FText mUnlockName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Unlocks" )
	FText mUnlockDescription;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Unlocks" )
	TObjectPtr<UTexture2D> mUnlockIconBig;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Unlocks" )
	TObjectPtr<UTexture2D> mUnlockIconSmall;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Unlocks" )
	TObjectPtr<UTexture2D> mUnlockIconCategory;
};

/** Shows the checkmark as a reward. The unlock subsystem records who has earned it. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockCheckmark : public UKRUnlockInfoOnly
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool HasPlayerUnlockedCheckmark( APlayerController* playerController, AKRUnlockSubsystem* unlockSubsystem ) const;
};

/** Names items to give. Whatever grants the reward, such as the shop, hands them out. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockGiveItem : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<FItemAmount> GetItemsToGive() const { return mItemsToGive; }
	void AddItemsToGive( const TArray<FItemAmount>& items ) { mItemsToGive.Append( items ); }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	TArray<FItemAmount> mItemsToGive;
};

/** Adds slots to the inventory of every player. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockInventorySlot : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetNumInventorySlotsToUnlock() const { return mNumInventorySlotsToUnlock; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	int32 mNumInventorySlotsToUnlock = 0;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockInventorySlots( mNumInventorySlotsToUnlock ); }
};

/** Adds slots for the equipment that players hold in their hands. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockArmEquipmentSlot : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetNumArmEquipmentSlotsToUnlock() const { return mNumArmEquipmentSlotsToUnlock; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	int32 mNumArmEquipmentSlotsToUnlock = 0;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockArmEquipmentSlots( mNumArmEquipmentSlotsToUnlock ); }
};

/** Raises the SAM intensity to a value. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockSAMIntensity : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetSAMIntensity() const { return mSAMIntensity; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	int32 mSAMIntensity = 0;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockSAMIntensity( mSAMIntensity, false ); }
};

/** Lets central storage hold more stacks of each item. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockCentralStorageItemLimit : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetItemStackLimitIncrease() const { return mItemStackLimitIncrease; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	int32 mItemStackLimitIncrease = 0;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockCentralStorageItemStackLimit( mItemStackLimitIncrease ); }
};

/** Shortens uploads to central storage by a percentage of the default time. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockCentralStorageUploadSpeed : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	float GetUploadSpeedPercentageDecrease() const { return mUploadSpeedPercentageDecrease; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	float mUploadSpeedPercentageDecrease = 0.f;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockCentralStorageUploadSpeed( mUploadSpeedPercentageDecrease ); }
};

/** Adds slots from which players upload to central storage. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockCentralStorageUploadSlots : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetNumUploadSlotsToUnlock() const { return mNumSlotsToUnlock; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	int32 mNumSlotsToUnlock = 0;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockCentralStorageUploadSlots( mNumSlotsToUnlock ); }
};

/** Unlocks the map. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockMap : public UKRUnlock
{
	GENERATED_BODY()

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockMap(); }
};

/** Unlocks the customizer, which paints buildings. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockCustomizer : public UKRUnlock
{
	GENERATED_BODY()

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockCustomizer(); }
};

/** Lets machines show their efficiency. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockBuildEfficiency : public UKRUnlock
{
	GENERATED_BODY()

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockBuildEfficiency(); }
};

/** Lets machines accept overclock shards. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockBuildOverclock : public UKRUnlock
{
	GENERATED_BODY()

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockBuildOverclock(); }
};

/** Lets machines accept production boost shards. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockBuildProductionBoost : public UKRUnlock
{
	GENERATED_BODY()

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override { unlocks.UnlockBuildProductionBoost(); }
};

/** Unlocks emotes. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockEmote : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<TSubclassOf<UKREmote>> GetEmotesToUnlock() const { return mEmotes; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	TArray<TSubclassOf<UKREmote>> mEmotes;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override;
};

/** Unlocks music tapes. They are listed before the events for content are called. */
UCLASS()
class TESSELLARIS_API UKRUnlockTape : public UKRUnlock
{
	GENERATED_BODY()

public:
	void Unlock( AKRUnlockSubsystem* unlockSubsystem ) override;
	void Apply( AKRUnlockSubsystem* unlockSubsystem ) override;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Unlocks" )
	TArray<TSubclassOf<UKRTapeData>> mTapeUnlocks;

private:
	void UnlockTapes( AKRUnlockSubsystem* unlockSubsystem ) const;
};

/** Unlocks player customizations. They are listed before OnApply is called. */
UCLASS()
class TESSELLARIS_API UKRUnlockCustomization : public UKRUnlock
{
	GENERATED_BODY()

public:
	void Apply( AKRUnlockSubsystem* unlockSubsystem ) override;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Unlocks" )
	TArray<TSubclassOf<UKRPlayerCustomizationDesc>> mCustomizationUnlocks;
};

/** Lets object scanners find items. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockScannableObject : public UKRUnlock
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<FScannableObjectData> GetScannableObjectsToUnlock() const { return mScannableObjects; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	TArray<FScannableObjectData> mScannableObjects;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override;
};

/** Lets the resource scanner find resources. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockScannableResource : public UKRUnlock
{
	GENERATED_BODY()

public:
	void PostLoad() override;

	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<FScannableResourcePair> GetResourcesToAddToScanner() const { return mResourcePairsToAddToScanner; }

	UPROPERTY( EditDefaultsOnly, Category = "Unlocks" )
	TArray<FScannableResourcePair> mResourcePairsToAddToScanner;

	/** The resources of an older asset. PostLoad converts them to pairs. */
	UPROPERTY()
	TArray<TSubclassOf<UKRResourceDescriptor>> mResourcesToAddToScanner;

protected:
	void ApplyEffect( AKRUnlockSubsystem& unlocks ) override;
};
