#pragma once

#include "AssetRegistry/AssetBundleData.h"
#include "GameplayTagContainer.h"
#include "Inventory/ItemAmount.h"
#include "Resources/KRCategory.h"
#include "Styling/SlateBrush.h"
#include "World/KRSeasonalEvent.h"
#include "KRSchematic.generated.h"

class UKRAvailabilityDependency;
class UKRUnlock;
class UTexture2D;

/** The kinds of schematics. The numbers are stored, so new kinds go at the end. */
UENUM( BlueprintType )
enum class ESchematicType : uint8
{
	EST_Custom,
	EST_Cheat,
	EST_Tutorial,
	EST_Milestone,
	EST_Alternate,
	EST_Story,
	EST_Research,
	EST_ResourceSink,
	EST_HardDrive,
	EST_Prototype,
	EST_Customization,
};

/** The state of a schematic in one world. */
UENUM( BlueprintType )
enum class ESchematicState : uint8
{
	ESS_Locked,
	ESS_Purchased,
	ESS_Available,
	ESS_Hidden,
};

/** A category or sub-category in the menus of schematics. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSchematicCategory : public UKRCategory
{
	GENERATED_BODY()
};

/**
 * A set of unlocks that the players buy together for one cost: a milestone, a research node, an entry of the shop.
 *
 * Each schematic is a content class and is always referred to by its class; the static functions read the class default object. For a null or invalid
 * class, they log it and return a value that makes the schematic unusable.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSchematic : public UObject
{
	GENERATED_BODY()

public:
	void Serialize( FArchive& ar ) override;
	FPrimaryAssetId GetPrimaryAssetId() const override;

	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static ESchematicType GetType( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static FText GetSchematicDisplayName( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static FText GetSchematicDescription( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static FGameplayTag GetStatisticGameplayTag( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static TSubclassOf<UKRSchematicCategory> GetSchematicCategory( TSubclassOf<UKRSchematic> inClass );
	/** Appends the sub-categories. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static void GetSubCategories( TSubclassOf<UKRSchematic> inClass, TArray<TSubclassOf<UKRSchematicCategory>>& out_subCategories );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static float GetMenuPriority( TSubclassOf<UKRSchematic> inClass );
	/** Returns the tech tier; -1 for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static int32 GetTechTier( TSubclassOf<UKRSchematic> inClass );
	/** Returns the price. It is empty while the first game world of the process plays with the rule that removes unlock costs. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static TArray<FItemAmount> GetCost( TSubclassOf<UKRSchematic> inClass );
	/** Returns the seconds that a purchase takes to complete; -1 for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static float GetTimeToComplete( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static bool GetIsPlayerSpecific( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static TArray<UKRUnlock*> GetUnlocks( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static FSlateBrush GetItemIcon( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static UTexture2D* GetSmallIcon( TSubclassOf<UKRSchematic> inClass );
	/** Appends the dependencies. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static void GetSchematicDependencies( TSubclassOf<UKRSchematic> inClass, TArray<UKRAvailabilityDependency*>& out_schematicDependencies );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static bool GetHiddenUntilDependenciesMet( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static TArray<EEvents> GetRelevantEvents( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static FGameplayTag GetSchematicUnlockTag( TSubclassOf<UKRSchematic> inClass );
	/** Appends the shop entries that are shown together with this one. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static void GetRelevantShopSchematics( TSubclassOf<UKRSchematic> inClass, TArray<TSubclassOf<UKRSchematic>>& out_schematics );
	/** Works like GetRelevantShopSchematics, and then removes from the whole array what the shop does not offer. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static void GetRelevantUnlockedShopSchematics(
		UObject* worldContext, TSubclassOf<UKRSchematic> inClass, TArray<TSubclassOf<UKRSchematic>>& out_schematics );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static bool IsIncludedInBuild( TSubclassOf<UKRSchematic> inClass );

	/** Returns whether the schematic has unlocks and all of them may be granted again. Such a schematic is never recorded as purchased. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static bool IsRepeatPurchasesAllowed( TSubclassOf<UKRSchematic> inClass );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static bool AreSchematicDependenciesMet( TSubclassOf<UKRSchematic> inClass, UObject* worldContext );
	/** Returns whether the schematic is in season and no dependency blocks it. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static bool CanGiveAccessToSchematic( TSubclassOf<UKRSchematic> inClass, UObject* worldContext );
	/** Returns the state that menus show. It ignores seasonal events and the purchases of single players. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static ESchematicState GetSchematicState( TSubclassOf<UKRSchematic> inClass, UObject* worldContext );

	/** Sorts by ascending menu priority. Schematics with equal priorities end up in no particular order. */
	UFUNCTION( BlueprintCallable, Category = "Schematic" )
	static void SortByMenuPriority( UPARAM( ref ) TArray<TSubclassOf<UKRSchematic>>& schematics );

	/** Returns the schematic's unlocks of the class T, in order. */
	template<class T> static TArray<T*> GetUnlocksOfClass( TSubclassOf<UKRSchematic> inClass )
	{
		TArray<T*> Found;
		for( UKRUnlock* const Unlock : GetUnlocks( inClass ) )
		{
			if( T* const Match = Cast<T>( Unlock ) )
			{
				Found.Add( Match );
			}
		}
		return Found;
	}

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	ESchematicType mType = ESchematicType::EST_Custom;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	FText mDescription;

	/** The tag of the gameplay event that reports a purchase. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	FGameplayTag mStatisticGameplayTag;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	TSubclassOf<UKRSchematicCategory> mSchematicCategory;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	TArray<TSubclassOf<UKRSchematicCategory>> mSubCategories;

	/** The sort key in menus; lower values come first. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	float mMenuPriority = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic", AssetRegistrySearchable )
	int32 mTechTier = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	TArray<FItemAmount> mCost;

	/** The seconds for which the ship stays away after a milestone, or that a research node takes. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	float mTimeToComplete = 600.f;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	TArray<TSubclassOf<UKRSchematic>> mRelevantShopSchematics;

	/** Whether each player buys the schematic alone, instead of for the whole world. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	bool mIsPlayerSpecific = false;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic", Instanced )
	TArray<TObjectPtr<UKRUnlock>> mUnlocks;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	FSlateBrush mSchematicIcon;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	TObjectPtr<UTexture2D> mSmallSchematicIcon;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic", Instanced )
	TArray<TObjectPtr<UKRAvailabilityDependency>> mSchematicDependencies;

	/** Whether unmet dependencies also forbid a grant. Otherwise they only keep the schematic from being shown as available. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	bool mDependenciesBlocksSchematicAccess = false;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	bool mHiddenUntilDependenciesMet = false;

	/** The seasonal events that the schematic belongs to. A schematic without any is always in season. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	TArray<EEvents> mRelevantEvents;

	// Older assets state their dependencies in these two. Nothing reads them.
	UPROPERTY()
	TSubclassOf<UKRSchematic> mDependsOnSchematic;

	UPROPERTY()
	TArray<TSubclassOf<UKRSchematic>> mAdditionalSchematicDependencies;

	/** The tag of the gameplay event that the shop sends for the buyer. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	FGameplayTag mSchematicUnlockTag;

	UPROPERTY()
	FAssetBundleData mAssetBundleData;
};
