#pragma once

#include "Engine/DataTable.h"
#include "Engine/DeveloperSettings.h"
#include "Progression/KRSchematic.h"
#include "KRResourceSinkSettings.generated.h"

/** A table row that says what one item is worth. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FResourceSinkPointsData : public FTableRowBase
{
	GENERATED_BODY()

	bool operator==( const FResourceSinkPointsData& other ) const { return ItemClass == other.ItemClass; }

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Resource Sink" )
	TSubclassOf<UKRItemDescriptor> ItemClass;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Resource Sink" )
	int32 Points = 0;

	/** Replaces Points, unless it is 0 or -1. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Resource Sink" )
	int32 OverriddenResourceSinkPoints = 0;
};

/** A table row that stands for NumRepeats levels, each of which takes RequiredPoints more than the one before. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FResourceSinkRewardLevelsData : public FTableRowBase
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Resource Sink" )
	int64 RequiredPoints = 0;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Resource Sink" )
	int32 NumRepeats = 0;
};

/** Names the sink's tables, coupon and rewards. The accessors never load anything: content must hold the tables and the coupon class in memory. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRResourceSinkSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	static UDataTable* GetPointsDataTable() { return GetPointsDataTablePtr().Get(); }
	static UDataTable* GetRewardLevelsDataTable() { return GetRewardLevelsDataTablePtr().Get(); }
	static UDataTable* GetExplorationPointsDataTable() { return GetExplorationPointsDataTablePtr().Get(); }
	static UDataTable* GetExplorationRewardLevelsDataTable() { return GetExplorationRewardLevelsDataTablePtr().Get(); }
	static TSubclassOf<UKRItemDescriptor> GetCouponClass() { return GetDefault<UKRResourceSinkSettings>()->mCouponClass.Get(); }

	static TSoftObjectPtr<UDataTable> GetPointsDataTablePtr() { return GetDefault<UKRResourceSinkSettings>()->mPointsDataTable; }
	static TSoftObjectPtr<UDataTable> GetRewardLevelsDataTablePtr() { return GetDefault<UKRResourceSinkSettings>()->mRewardLevelsDataTable; }
	static TSoftObjectPtr<UDataTable> GetExplorationPointsDataTablePtr() { return GetDefault<UKRResourceSinkSettings>()->mExplorationPointsDataTable; }
	static TSoftObjectPtr<UDataTable> GetExplorationRewardLevelsDataTablePtr()
	{
		return GetDefault<UKRResourceSinkSettings>()->mExplorationRewardLevelsDataTable;
	}

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	TSoftObjectPtr<UDataTable> mPointsDataTable;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	TSoftObjectPtr<UDataTable> mRewardLevelsDataTable;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	TSoftObjectPtr<UDataTable> mExplorationPointsDataTable;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	TSoftObjectPtr<UDataTable> mExplorationRewardLevelsDataTable;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	TSoftClassPtr<UKRItemDescriptor> mCouponClass;

	/** The minutes that the point history covers; at least 1. */
	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	int32 mNumGlobalHistoryPoints = 0;

	/** Granted when a coupon is sunk for the first time. */
	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	TSubclassOf<UKRSchematic> mCyberCouponSchematic;

	/** The schematic that each of these items grants when it is sunk for the first time. */
	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	TMap<TSubclassOf<UKRItemDescriptor>, TSubclassOf<UKRSchematic>> mCustomRewards;

	// The rest is for the tools that write the tables. The game does not read it.
	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	int32 mMaxPointsForItem = 0;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	FString mPointCalculationExpression;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	float mMultiplier = 0.f;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	float mExponent = 0.f;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	int32 mNumLevels = 0;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	int32 mDefaultNumRepeats = 0;

	UPROPERTY( config, EditAnywhere, Category = "Resource Sink" )
	TArray<TSubclassOf<UKRItemDescriptor>> mExcludedDescriptors;
};
