#pragma once

#include "AssetRegistry/AssetBundleData.h"
#include "CoreMinimal.h"
#include "Styling/SlateBrush.h"
#include "UObject/Object.h"
#include "World/KRSeasonalEvent.h"
#include "KRResearchTree.generated.h"

class UKRAvailabilityDependency;
class UKRSchematic;

/** How far the players of one world have come with a research tree. */
UENUM( BlueprintType )
enum class EResearchTreeStatus : uint8
{
	ERTS_Locked,
	ERTS_Unlocked,
	ERTS_StartedResearch,
	ERTS_FinishedAllResearch,
};

/** One node of a research tree. Content decides where it stands in the tree and which schematic it offers. */
UCLASS( Abstract, Blueprintable, EditInlineNew )
class TESSELLARIS_API UKRResearchTreeNode : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the schematic that is researched at this node, or null. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintPure, Category = "Research" )
	TSubclassOf<UKRSchematic> GetNodeSchematic() const;
};

/**
 * A group of research nodes that is unlocked as a whole.
 *
 * Each tree is a content class and is always referred to by its class; the static functions read the class default object. For a null or invalid
 * class, they log it and return a neutral value.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRResearchTree : public UObject
{
	GENERATED_BODY()

public:
	FPrimaryAssetId GetPrimaryAssetId() const override;

	UFUNCTION( BlueprintPure, Category = "Research" )
	static FText GetPreUnlockDisplayName( TSubclassOf<UKRResearchTree> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static FText GetDisplayName( TSubclassOf<UKRResearchTree> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static FText GetPreUnlockDescription( TSubclassOf<UKRResearchTree> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static FText GetPostUnlockDescription( TSubclassOf<UKRResearchTree> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static FSlateBrush GetResearchTreeIcon( TSubclassOf<UKRResearchTree> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static TArray<UKRAvailabilityDependency*> GetUnlockDependencies( TSubclassOf<UKRResearchTree> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static TArray<UKRResearchTreeNode*> GetNodes( TSubclassOf<UKRResearchTree> inClass );
	UFUNCTION( BlueprintPure, Category = "Research" )
	static TArray<EEvents> GetRelevantEvents( TSubclassOf<UKRResearchTree> inClass );
	/** Returns the tree's status in the context's world. It is locked, without a warning, for an invalid class and without a research manager. */
	UFUNCTION( BlueprintPure, Category = "Research", meta=(WorldContext="worldContext") )
	static EResearchTreeStatus GetResearchTreeStatus( TSubclassOf<UKRResearchTree> inClass, UObject* worldContext );

	/** Replaces the tree's nodes with copies of these, skipping null entries. It is meant for authoring content. */
	UFUNCTION( BlueprintCallable, Category = "Research" )
	static void SetNodes( TSubclassOf<UKRResearchTree> inClass, const TArray<UKRResearchTreeNode*>& nodes );

	bool IsEventTree() const { return mIsEventTree; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	FText mPreUnlockDisplayName;

	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	FText mPreUnlockDescription;

	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	FText mPostUnlockDescription;

	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	FSlateBrush mResearchTreeIcon;

	/** The tree unlocks when all of these are met. */
	UPROPERTY( EditDefaultsOnly, Category = "Research", Instanced )
	TArray<TObjectPtr<UKRAvailabilityDependency>> mUnlockDependencies;

	/** The conditions under which menus show the tree. Only content reads them. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Research", Instanced )
	TArray<TObjectPtr<UKRAvailabilityDependency>> mVisibilityDependencies;

	/** The seasonal events during which the tree exists. A tree without any always exists. */
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	TArray<EEvents> mRelevantEvents;

	UPROPERTY( EditDefaultsOnly, Category = "Research", Instanced )
	TArray<TObjectPtr<UKRResearchTreeNode>> mNodes;

	/** An event tree sends no gameplay event when it is finished, and is not needed to finish all trees. */
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	bool mIsEventTree = false;

	UPROPERTY()
	FAssetBundleData mAssetBundleData;
};
