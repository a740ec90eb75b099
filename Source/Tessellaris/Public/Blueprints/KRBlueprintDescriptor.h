#pragma once

#include "Inventory/ItemAmount.h"
#include "Resources/KRBuildDescriptor.h"
#include "KRBlueprintDescriptor.generated.h"

/** Describes one factory blueprint. Unlike other descriptors it is an instance, one for each file; its display name is the blueprint's name. */
UCLASS()
class TESSELLARIS_API UKRBlueprintDescriptor : public UKRBuildDescriptor
{
	GENERATED_BODY()

public:
	/** The server keeps no longer blueprint name that a client has sent. */
	static constexpr int32 MaxNameLength = 256;

	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	void GetBlueprintCost( TArray<FItemAmount>& out_cost ) const { out_cost = mCost; }

	/** Returns whether all recipes of the blueprint are unlocked. It cannot be built otherwise. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	bool GetRecipeRequirementsAreMet() const { return mRecipeRequirementsAreMet; }

	/** Returns the descriptor if it can be built. Otherwise, and for null, logs a warning and returns null. */
	static UKRBlueprintDescriptor* RequireBuildable( UKRBlueprintDescriptor* descriptor );

protected:
	// TODO(Blueprints): filling the descriptor from a blueprint's record and header.

	/** What building the blueprint once costs. */
	UPROPERTY()
	TArray<FItemAmount> mCost;

	UPROPERTY()
	bool mRecipeRequirementsAreMet = false;
};
