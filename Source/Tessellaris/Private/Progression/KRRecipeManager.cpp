#include "Progression/KRRecipeManager.h"

#include "Buildables/KRBuildable.h"
#include "Factory/KRCustomizationRecipe.h"
#include "KRGameState.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRRecipeManager)

AKRRecipeManager* AKRRecipeManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mRecipeManager ); }

AKRRecipeManager* AKRRecipeManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRecipeManager ); }

void AKRRecipeManager::NotifyGameStateReadyOnClient() { UE_LOG( LogSchematics, Verbose, TEXT( "The server tells of no recipes" ) ); }

TSubclassOf<UKRCustomizationRecipe> AKRRecipeManager::GetCustomizationRecipeFromDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> desc ) const
{
	for( const TSubclassOf<UKRCustomizationRecipe>& Recipe : mAvailableCustomizationRecipes )
	{
		if( UKRCustomizationRecipe::GetCustomizationDescriptor( Recipe ) == desc )
		{
			return Recipe;
		}
	}
	return nullptr;
}

bool AKRRecipeManager::IsBuildingAvailable( TSubclassOf<AKRBuildable> buildableClass ) const { return mAvailableBuildings.Contains( buildableClass ); }
