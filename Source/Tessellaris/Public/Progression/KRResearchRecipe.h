#pragma once

#include "AssetRegistry/AssetBundleData.h"
#include "Progression/KRRecipe.h"
#include "KRResearchRecipe.generated.h"

class UKRResearchRecipe;
class UKRSchematic;

/** What a research recipe yields. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FResearchRecipeReward
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Research" )
	TArray<FItemAmount> Products;

	UPROPERTY( BlueprintReadWrite, Category = "Research" )
	TArray<TSubclassOf<UKRResearchRecipe>> ResearchRecipes;

	UPROPERTY( BlueprintReadWrite, Category = "Research" )
	TArray<TSubclassOf<UKRSchematic>> Schematics;
};

/** A recipe whose outcome is research. Its ingredients name the researched item, and its manufacturing duration is the research time. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRResearchRecipe : public UKRRecipe
{
	GENERATED_BODY()

public:
	void Serialize( FArchive& ar ) override;
	FPrimaryAssetId GetPrimaryAssetId() const override;
	/** Returns the name of the first ingredient, or else "N/A". */
	FText GetDisplayName() const override;

	/** Returns the reward, which is empty if content delivers it as a drop package. Only a repeatable recipe rewards itself, and only once. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	static FResearchRecipeReward GetResearcResults( TSubclassOf<UKRResearchRecipe> inClass );
	/** Returns the seconds that the research takes; -1 for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	static float GetResearchTime( TSubclassOf<UKRResearchRecipe> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static bool IsResearchRepeatable( TSubclassOf<UKRResearchRecipe> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static TArray<TSubclassOf<UKRItemDescriptor>> GetResearchTriggerItems( TSubclassOf<UKRResearchRecipe> inClass );
	/** Returns false: a recipe that can be asked at run time is part of the build. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	static bool IsExcludedFromBuild( TSubclassOf<UKRResearchRecipe> inClass );
	/** Returns whether the reward holds anything. */
	UFUNCTION( BlueprintPure, Category = "Research" )
	static bool IsValidResearchRecipeReward( const FResearchRecipeReward& reward );

	// These return only the classes that are in memory. They never load one.
	TArray<TSubclassOf<UKRResearchRecipe>> GetRewardedResearchRecipes() const;
	TArray<TSubclassOf<UKRSchematic>> GetRewardedSchematics() const;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	TArray<TSubclassOf<UKRItemDescriptor>> mTriggerItems;

	/** Whether the recipe is part of its own reward. */
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	bool mIsRepeatable = false;

	/** Whether content delivers the reward as a drop package. */
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	bool mRewardUsesDropPackage = false;

	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	TArray<TSoftClassPtr<UKRResearchRecipe>> mUnlockedResearch;

	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	TArray<TSoftClassPtr<UKRSchematic>> mUnlockedSchematics;

	// Only content reads these two.
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Research" )
	int32 mDecorPoints = 0;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Research" )
	int32 mStructurePoints = 0;

	/** Older assets state this. Nothing reads it. */
	UPROPERTY()
	bool mExcludeFromBuild = false;

	UPROPERTY()
	FAssetBundleData mAssetBundleData;
};
