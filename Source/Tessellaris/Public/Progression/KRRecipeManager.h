#pragma once

#include "KRSubsystem.h"
#include "KRRecipeManager.generated.h"

class AKRBuildable;
class UKRCustomizationRecipe;
class UKRFactoryCustomizationDescriptor;

/** Knows the recipes that are available in the session. */
UCLASS()
class TESSELLARIS_API AKRRecipeManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRRecipeManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRRecipeManager* Get( const UObject* worldContext );

	/** On a client: the game state knows this manager now. */
	void NotifyGameStateReadyOnClient();

	/** Returns the first available customization recipe that has this descriptor, or null. */
	TSubclassOf<UKRCustomizationRecipe> GetCustomizationRecipeFromDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> desc ) const;

	// TODO(Progression): unlocking a recipe fills this list, which is saved and replicated.
	UPROPERTY()
	TArray<TSubclassOf<UKRCustomizationRecipe>> mAvailableCustomizationRecipes;

	/** Returns whether the players have unlocked a recipe that builds this class. */
	bool IsBuildingAvailable( TSubclassOf<AKRBuildable> buildableClass ) const;

	// TODO(Progression): unlocking the recipe of a building fills this list.
	UPROPERTY()
	TArray<TSubclassOf<AKRBuildable>> mAvailableBuildings;
};
