#pragma once

#include "Inventory/ItemAmount.h"
#include "Resources/KRBuildDescriptor.h"
#include "KRBlueprintDescriptor.generated.h"

struct FBlueprintHeader;
struct FBlueprintRecord;

/**
 * Describes one factory blueprint. Unlike other descriptors it is an instance, one for each file; its display name is the blueprint's name.
 *
 * The blueprint subsystem creates it, and is its outer.
 */
UCLASS()
class TESSELLARIS_API UKRBlueprintDescriptor : public UKRBuildDescriptor
{
	GENERATED_BODY()

public:
	/** The server keeps no longer blueprint name that a client has sent. */
	static constexpr int32 MaxNameLength = 256;

	/** Takes over the name, the description, the icon and the colour. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void InitializeData( const FBlueprintRecord& record );
	/** Does the same for an edit by a player, which is stored and sent to all machines. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void UpdateData( const FBlueprintRecord& record );
	/** Takes over the dimensions and the cost. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void InitializeHeaderInfo( const FBlueprintHeader& header );
	/** Returns the name, the description, the icon and the colour. The record has neither category nor priority. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	FBlueprintRecord GetDescriptorAsRecord() const;

	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	void GetBlueprintCost( TArray<FItemAmount>& out_cost ) const { out_cost = mCost; }
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	FLinearColor GetColorOnInstance() const { return mColor; }
	/** Returns the dimensions of the designer in which the blueprint was made, in cells. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	FIntVector GetDimensionsOnInstance() const { return mDimensions; }
	/** Returns the local icon id. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	int32 GetIconID() const { return mIconID; }

	/** Returns whether the players have all recipes of the blueprint. It can neither be built nor loaded into a designer otherwise. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	bool GetRecipeRequirementsAreMet() const { return mRecipeRequirementsAreMet; }
	void SetRecipeRequirementsAreMet( bool areMet ) { mRecipeRequirementsAreMet = areMet; }

	/** Sets the position in the sub-category. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void SetPriorityOnInstance( float priority ) { mMenuPriority = priority; }

	/** Returns whether this is the blueprint's name, whatever the case of its letters. */
	bool HasName( const FString& name ) const { return mDisplayName.ToString().Equals( name, ESearchCase::IgnoreCase ); }

	/** Returns the descriptor if it can be built. Otherwise, and for null, logs a warning and returns null. */
	static UKRBlueprintDescriptor* RequireBuildable( UKRBlueprintDescriptor* descriptor );

protected:
	/** What building the blueprint once costs. */
	UPROPERTY()
	TArray<FItemAmount> mCost;

	UPROPERTY()
	FLinearColor mColor = FLinearColor::Black;

	/** A local icon id of the icon database. */
	UPROPERTY()
	int32 mIconID = INDEX_NONE;

	UPROPERTY()
	FIntVector mDimensions = FIntVector::ZeroValue;

	UPROPERTY()
	bool mRecipeRequirementsAreMet = false;
};
