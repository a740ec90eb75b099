#include "Buildables/KRGeneratorClipboard.h"

#include "Buildables/KRBuildableGenerator.h"
#include "Buildables/KRShardPaste.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGeneratorClipboard )

UKRFactoryClipboardSettings* AKRBuildableGenerator::CopySettings_Implementation()
{
	UKRGeneratorClipboardSettings* const Settings = NewObject<UKRGeneratorClipboardSettings>( GetTransientPackage() );
	Settings->mTargetPotential = mPendingPotential;
	Settings->mTargetProductionBoost = mPendingProductionBoost;
	Settings->mOverclockingShardDescriptor = GetShardClassInFirstSlot( EPowerShardType::PST_Overclock );
	Settings->mProductionBoostShardDescriptor = GetShardClassInFirstSlot( EPowerShardType::PST_ProductionBoost );
	UE_LOG( LogGame, Verbose, TEXT( "AKRBuildableGenerator::CopySettings Target potential %f" ), Settings->mTargetPotential );
	return Settings;
}

bool AKRBuildableGenerator::PasteSettings_Implementation( UKRFactoryClipboardSettings* settings )
{
	UKRGeneratorClipboardSettings* const Settings = Cast<UKRGeneratorClipboardSettings>( settings );
	const AKRPlayerController* const Controller = Cast<AKRPlayerController>( GetWorld()->GetFirstPlayerController() );
	AKRCharacterPlayer* const Player = Controller ? Cast<AKRCharacterPlayer>( Controller->GetPawn() ) : nullptr;
	UKRGeneratorClipboardRCO* const RemoteCalls = Controller ? Controller->GetRemoteCallObjectOfClass<UKRGeneratorClipboardRCO>() : nullptr;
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
	RemoteCalls->Server_PasteSettings( this, Player, Overclock.Value, Boost.Value, Overclock.ShardClass, Boost.ShardClass );
	return true;
}

void UKRGeneratorClipboardRCO::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRGeneratorClipboardRCO, mForceNetField_UKRGeneratorClipboardRCO );
}

void UKRGeneratorClipboardRCO::Server_PasteSettings_Implementation( AKRBuildableGenerator* generator, AKRCharacterPlayer* player, float overclock,
	float productionBoost, TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard )
{
	if( !IsValid( generator ) || !IsValid( player ) )
	{
		return;
	}
	if( const TCHAR* const Reason = FindReasonToRefusePaste( *this, *generator, *player, overclock, productionBoost ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "Refused to paste settings onto %s: %s." ), *generator->GetName(), Reason );
		return;
	}

	generator->ApplyShardRequests( player, MakeShardRequests( { overclockingShard, overclock }, { productionBoostShard, productionBoost } ) );
}
