#include "Buildables/KRManufacturerClipboard.h"

#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRShardPaste.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRManufacturerClipboard )

UKRFactoryClipboardSettings* AKRBuildableManufacturer::CopySettings_Implementation()
{
	UKRManufacturerClipboardSettings* const Settings = NewObject<UKRManufacturerClipboardSettings>( GetTransientPackage() );
	Settings->mRecipe = mCurrentRecipe;
	Settings->mTargetPotential = mPendingPotential;
	Settings->mTargetProductionBoost = mPendingProductionBoost;
	Settings->mOverclockingShardDescriptor = GetShardClassInFirstSlot( EPowerShardType::PST_Overclock );
	Settings->mProductionBoostShardDescriptor = GetShardClassInFirstSlot( EPowerShardType::PST_ProductionBoost );
	UE_LOG( LogGame, Verbose, TEXT( "AKRBuildableManufacturer::CopySettings Target potential %f" ), Settings->mTargetPotential );
	return Settings;
}

bool AKRBuildableManufacturer::PasteSettings_Implementation( UKRFactoryClipboardSettings* settings )
{
	UKRManufacturerClipboardSettings* const Settings = Cast<UKRManufacturerClipboardSettings>( settings );
	const AKRPlayerController* const Controller = Cast<AKRPlayerController>( GetWorld()->GetFirstPlayerController() );
	AKRCharacterPlayer* const Player = Controller ? Cast<AKRCharacterPlayer>( Controller->GetPawn() ) : nullptr;
	UKRManufacturerClipboardRCO* const RemoteCalls = Controller ? Controller->GetRemoteCallObjectOfClass<UKRManufacturerClipboardRCO>() : nullptr;
	if( !Settings || !Player || !RemoteCalls )
	{
		return false;
	}

	const FKRShardRequest Overclock = { Settings->mOverclockingShardDescriptor, Settings->mTargetPotential };
	const FKRShardRequest Boost = { Settings->mProductionBoostShardDescriptor, Settings->mTargetProductionBoost };
	TMap<EPowerShardType, float> Reachable;
	if( TryFillPotentialInventory( Player, MakeShardRequests( Overclock, Boost ), Reachable, true ) )
	{
		Settings->mReachablePotential = Reachable.FindRef( EPowerShardType::PST_Overclock );
		Settings->mReachableProductionBoost = Reachable.FindRef( EPowerShardType::PST_ProductionBoost );
	}
	RemoteCalls->Server_PasteSettings( this, Player, Settings->mRecipe, Overclock.Value, Boost.Value, Overclock.ShardClass, Boost.ShardClass );
	return true;
}

void UKRManufacturerClipboardRCO::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRManufacturerClipboardRCO, mForceNetField_UKRManufacturerClipboardRCO );
}

void UKRManufacturerClipboardRCO::Server_PasteSettings_Implementation( AKRBuildableManufacturer* manufacturer, AKRCharacterPlayer* player,
	TSubclassOf<UKRRecipe> recipe, float overclock, float productionBoost, TSubclassOf<UKRPowerShardDescriptor> overclockingShard,
	TSubclassOf<UKRPowerShardDescriptor> productionBoostShard )
{
	if( !IsValid( manufacturer ) || !IsValid( player ) )
	{
		return;
	}
	if( const TCHAR* const Reason = FindReasonToRefuse( *manufacturer, *player, recipe, overclock, productionBoost ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "Refused to paste settings onto %s: %s." ), *manufacturer->GetName(), Reason );
		return;
	}

	if( manufacturer->MoveOrDropInputInventory( player ) && manufacturer->MoveOrDropOutputInventory( player ) )
	{
		manufacturer->SetRecipe( recipe );
	}
	manufacturer->ApplyShardRequests( player, MakeShardRequests( { overclockingShard, overclock }, { productionBoostShard, productionBoost } ) );
}

const TCHAR* UKRManufacturerClipboardRCO::FindReasonToRefuse( const AKRBuildableManufacturer& manufacturer, const AKRCharacterPlayer& player,
	TSubclassOf<UKRRecipe> recipe, float overclock, float productionBoost ) const
{
	if( const TCHAR* const Reason = FindReasonToRefusePaste( *this, manufacturer, player, overclock, productionBoost ) )
	{
		return Reason;
	}
	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	if( recipe && !( Recipes && Recipes->IsRecipeAvailable( recipe ) && UKRRecipe::IsProducedIn( recipe, manufacturer.GetClass() ) ) )
	{
		return TEXT( "the recipe is not available in this machine" );
	}
	return nullptr;
}
