/*
 * Copies and pastes the settings of manufacturers, including their recipe. PasteSettings passes
 * the recipe along with the common settings, and the server function checks both before it changes
 * anything. It then empties the inventories, sets the recipe and applies the remaining settings,
 * in that order.
 */
#include "Buildables/KRManufacturerClipboard.h"

#include "Buildables/KRBuildableManufacturer.h"
#include "Character/KRCharacterPlayer.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRManufacturerClipboard )

UKRFactoryClipboardSettings* AKRBuildableManufacturer::CopySettings_Implementation()
{
	UKRManufacturerClipboardSettings* const Settings = NewObject<UKRManufacturerClipboardSettings>( GetTransientPackage() );
	Settings->mRecipe = mCurrentRecipe;
	Settings->CopyFrom( *this, TEXT( "AKRBuildableManufacturer" ), UKRManufacturerClipboardRCO::StaticClass() );
	return Settings;
}

bool AKRBuildableManufacturer::PasteSettings_Implementation( UKRFactoryClipboardSettings* settings )
{
	UKRManufacturerClipboardSettings* const Settings = Cast<UKRManufacturerClipboardSettings>( settings );
	return Settings && Settings->PasteOnto<UKRManufacturerClipboardRCO>( *this, Settings->mRecipe );
}

void UKRManufacturerClipboardRCO::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRManufacturerClipboardRCO, mForceNetField_UKRManufacturerClipboardRCO, COND_InitialOnly );
}

void UKRManufacturerClipboardRCO::Server_PasteSettings_Implementation( AKRBuildableManufacturer* manufacturer, AKRCharacterPlayer* player,
	TSubclassOf<UKRRecipe> recipe, float overclock, float productionBoost, TSubclassOf<UKRPowerShardDescriptor> overclockingShard,
	TSubclassOf<UKRPowerShardDescriptor> productionBoostShard )
{
	// AcceptRecipe takes the manufacturer by reference, so it runs only after AcceptPaste has
	// accepted the pointer.
	if( !AcceptPaste( manufacturer, player, overclock, productionBoost ) || !AcceptRecipe( *manufacturer, recipe ) )
	{
		return;
	}
	// The recipe changes only once both inventories have been cleared. If the input cannot be
	// moved, the output is not tried; in either case of failure the old recipe stays, while the
	// overclock and boost are still applied below.
	if( manufacturer->MoveOrDropInputInventory( player ) && manufacturer->MoveOrDropOutputInventory( player ) )
	{
		manufacturer->SetRecipe( recipe );
	}
	ApplyPaste( *manufacturer, player, overclock, productionBoost, overclockingShard, productionBoostShard );
}

bool UKRManufacturerClipboardRCO::AcceptRecipe( const AKRBuildableManufacturer& manufacturer, TSubclassOf<UKRRecipe> recipe ) const
{
	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	// No recipe is acceptable, so a machine without one can be copied too. A given recipe must be
	// both available and made in this class of machine, and is refused if there is no recipe
	// manager.
	if( recipe && !( Recipes && Recipes->IsRecipeAvailable( recipe ) && UKRRecipe::IsProducedIn( recipe, manufacturer.GetClass() ) ) )
	{
		return RefusePaste( manufacturer, TEXT( "the recipe is not available in this machine" ) );
	}
	return true;
}
