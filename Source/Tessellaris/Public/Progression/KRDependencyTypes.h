#pragma once

#include "Creature/KRCreature.h"
#include "Narrative/KRMessage.h"
#include "Progression/KRAvailabilityDependency.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KROnboardingStep.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRResearchTree.h"
#include "Progression/KRSchematic.h"
#include "Resources/KRConsumableDescriptor.h"
#include "KRDependencyTypes.generated.h"

// A dependency with a list and a require-all flag asks for all entries if the flag is set, and otherwise for any. An empty list answers with the flag.

/** Which count of buildings is asked for: the most that stood at one time, all that were built, or all that were dismantled. */
UENUM( BlueprintType )
enum class EActorBuiltDependencyType : uint8
{
	ABT_Built,
	ABT_BuiltTotal,
	ABT_DismantledTotal,
};

/** Whether any opened calendar slot counts, or only one that gave a random reward. */
UENUM( BlueprintType )
enum class EUnlockDependencyType : uint8
{
	Any,
	Random,
};

/** Whether any or all of the calendar slots with the listed items must be open. */
UENUM( BlueprintType )
enum class EItemUnlockRequirement : uint8
{
	Any,
	All,
};

/** Met when every class has been built or dismantled often enough. Always met on clients, which have no statistics. */
UCLASS()
class TESSELLARIS_API UKRActorsBuiltDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TMap<TSubclassOf<AActor>, int32> mActorsBuiltCount;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	EActorBuiltDependencyType mType = EActorBuiltDependencyType::ABT_Built;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mIsPlayerSpecific = false;
};

/** Met when enough of every consumable has been consumed. Always met on clients, which have no statistics. */
UCLASS()
class TESSELLARIS_API UKRConsumablesConsumedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TMap<TSubclassOf<UKRConsumableDescriptor>, int32> mConsumablesConsumedCount;
};

/** Met when enough of every creature have been killed. Always met on clients, which have no statistics. */
UCLASS()
class TESSELLARIS_API UKRCreaturesKilledDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TMap<TSubclassOf<AKRCreature>, int32> mCreaturesKilledCount;
};

/** Met when the players together have crafted enough of every item by hand. Always met on clients, which have no statistics. */
UCLASS()
class TESSELLARIS_API UKRItemsManuallyCraftedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TMap<TSubclassOf<UKRItemDescriptor>, int32> mItemsManuallyCraftedCount;
};

/** Met when the items have ever been picked up in this world. The counts matter only to DoesItemAmountMatchDependency. */
UCLASS()
class TESSELLARIS_API UKRItemPickedUpDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;
	/** Returns whether the item is listed and the amount reaches its count. */
	bool DoesItemAmountMatchDependency( const FItemAmount& itemAmount ) const;
	/** Appends to the array. */
	void GetItems( TArray<TSubclassOf<UKRItemDescriptor>>& out_items ) const;
	void GetItemAmounts( TMap<TSubclassOf<UKRItemDescriptor>, int32>& out_items ) const { out_items = mItems; }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TMap<TSubclassOf<UKRItemDescriptor>, int32> mItems;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mRequireAllItemsToBePickedUp = false;
};

/** Met from a game phase on, or only during it. On the server, it is never met before the tutorial is completed or skipped. */
UCLASS()
class TESSELLARIS_API UKRGamePhaseReachedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;
	EGamePhase GetGamePhase() const { return mGamePhase; }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	EGamePhase mGamePhase = EGamePhase::EGP_EarlyGame;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mOnlyAllowInSelectedPhase = false;
};

/** Met when the recipes are available. */
UCLASS()
class TESSELLARIS_API UKRRecipeUnlockedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;
	/** Appends to the array. */
	void GetRecipes( TArray<TSubclassOf<UKRRecipe>>& out_recipes ) const { out_recipes.Append( mRecipes ); }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TArray<TSubclassOf<UKRRecipe>> mRecipes;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mRequireAllRecipesToBeUnlocked = false;
};

/** Met when the world owns the schematics. A repeatable schematic always counts as owned. */
UCLASS()
class TESSELLARIS_API UKRSchematicPurchasedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;
	/** Appends to the array. */
	void GetSchematics( TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const { out_schematics.Append( mSchematics ); }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TArray<TSubclassOf<UKRSchematic>> mSchematics;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mRequireAllSchematicsToBePurchased = false;
};

/** Met when the world does not own the schematics. A repeatable schematic never counts as owned. */
UCLASS()
class TESSELLARIS_API UKRSchematicNotPurchasedDependency : public UKRSchematicPurchasedDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;
};

/** Met with a probability from 0 to 1, drawn anew for each question. */
UCLASS()
class TESSELLARIS_API UKRRandomChanceDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	float mRandomChance = 0.f;
};

/** Met when the research trees have these statuses. */
UCLASS()
class TESSELLARIS_API UKRResearchTreeProgressionDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;
	const TMap<TSubclassOf<UKRResearchTree>, EResearchTreeStatus>& GetResearchTreeData() const { return mResearchTrees; }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TMap<TSubclassOf<UKRResearchTree>, EResearchTreeStatus> mResearchTrees;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mRequireAllTreesToBeMatched = false;
};

/** Met from a step of the tutorial on. */
UCLASS()
class TESSELLARIS_API UKRCurrentOnboardingStepDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;
	UKROnboardingStep* GetOnboardingStep() const { return mOnboardingStep; }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TObjectPtr<UKROnboardingStep> mOnboardingStep;
};

/** Met when a player has opened the calendar of the running event. */
UCLASS()
class TESSELLARIS_API UKRCalendarOpenedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mFirstTimeOnly = false;
};

/** Met when slots of the running event's calendar are open. mSlot counts from 0; -1 stands for no particular slot. */
UCLASS()
class TESSELLARIS_API UKRCalendarSlotUnlockedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	/** Without a stored calendar, the dependency is met. */
	bool AreDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	int32 mSlot = -1;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	EUnlockDependencyType mUnlockType = EUnlockDependencyType::Any;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	EItemUnlockRequirement mUnlockedItemClassesRequirement = EItemUnlockRequirement::Any;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TArray<TSubclassOf<UKRItemDescriptor>> mUnlockedItemClasses;
};

/** Met when one of the events would run by the date, but the server has switched seasonal events off. */
UCLASS()
class TESSELLARIS_API UKREventDisabledDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TArray<EEvents> mEvents;
};

/** Met for a player who has heard the messages. */
UCLASS()
class TESSELLARIS_API UKRMessagePlayedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool ArePlayerSpecificDependenciesMet( const AKRPlayerState* playerState ) const override;
	/** Appends to the array. */
	void GetMessages( TArray<UKRMessage*>& out_messages ) const { out_messages.Append( mMessages ); }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TArray<TObjectPtr<UKRMessage>> mMessages;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mRequireAllMessagesToBePlayed = false;
};

/** Met for a player who has not heard the messages. */
UCLASS()
class TESSELLARIS_API UKRMessageNotPlayedDependency : public UKRMessagePlayedDependency
{
	GENERATED_BODY()

public:
	bool ArePlayerSpecificDependenciesMet( const AKRPlayerState* playerState ) const override;
};

/** Met unless this machine has shown a message from the folder of the owning message within the last mTimeInterval seconds. */
UCLASS()
class TESSELLARIS_API UKRSameDirNotPlayedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	bool AreLocalDependenciesMet( UObject* context ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	float mTimeInterval = 0.f;
};

// --- Kinds of triggers. As conditions, they are always met ---

/** Triggers when the last game phase is reached. */
UCLASS()
class TESSELLARIS_API UKRGameCompletedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()
};

/** Triggers when the sink refuses one of the items. */
UCLASS()
class TESSELLARIS_API UKRItemFailedToSinkDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	const TArray<TSubclassOf<UKRItemDescriptor>>& GetItemsFailedToSink() const { return mItemsFailedToSink; }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TArray<TSubclassOf<UKRItemDescriptor>> mItemsFailedToSink;
};

/** Triggers when one of the items is sunk. */
UCLASS()
class TESSELLARIS_API UKRItemSinkDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TArray<TSubclassOf<UKRItemDescriptor>> mItemClasses;
};

/** Triggers when the shipment for a phase is sealed. */
UCLASS()
class TESSELLARIS_API UKRLockSpaceElevatorShipmentDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	EGamePhase GetGamePhase() const { return mGamePhase; }

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	EGamePhase mGamePhase = EGamePhase::EGP_EarlyGame;
};

/** Triggers when a message is interrupted. */
UCLASS()
class TESSELLARIS_API UKRMessageInterruptedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()
};

/** Names an item that a player comes near. Only content reads it. */
UCLASS()
class TESSELLARIS_API UKRProximityToItemDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TSubclassOf<UObject> mItemClass;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mItemAsResourceNode = false;
};

/** Triggers when enough schematics of a type are bought within mTimeInterval seconds. */
UCLASS()
class TESSELLARIS_API UKRSchematicSpammedDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	/** Tests a history that holds the world times of the purchases of each type. */
	bool DoesPurchaseHistoryMatchDependency( double now, const TMap<ESchematicType, TArray<double>>& history ) const;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	ESchematicType mSchematicType = ESchematicType::EST_Custom;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	float mTimeInterval = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	int32 mRequiredPurchaseCount = 0;
};

/** Triggers when schematics of a type are bought together. */
UCLASS()
class TESSELLARIS_API UKRSchematicTypeDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	/** Tests the schematics of the type against the flags. With neither flag set, no category and no sub-category may occur twice. */
	bool DoesSchematicsMatchDependency( const TArray<TSubclassOf<UKRSchematic>>& schematics ) const;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	ESchematicType mSchematicType = ESchematicType::EST_Custom;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mShouldCategoryMatch = false;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	bool mShouldSubCategoriesMatch = false;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TSubclassOf<UKRSchematicCategory> mSchematicCategory;

	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TArray<TSubclassOf<UKRSchematicCategory>> mSchematicSubcategories;
};

/** Triggers when the space elevator has been built. */
UCLASS()
class TESSELLARIS_API UKRSpaceElevatorFullyBuiltDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()
};

/** Triggers when an item is flushed away. */
UCLASS()
class TESSELLARIS_API UKRToiletFlushDependency : public UKRAvailabilityDependency
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, Category = "Dependency" )
	TSubclassOf<UKRItemDescriptor> mFlushedItemClass;
};
