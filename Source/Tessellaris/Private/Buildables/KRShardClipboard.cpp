#include "Buildables/KRShardClipboard.h"

#include "Buildables/KRBuildableFactory.h"
#include "Character/KRCharacterPlayer.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRShardClipboard )

static FKRShardRequests MakeShardRequests( const FKRShardRequest& overclock, const FKRShardRequest& productionBoost )
{
	FKRShardRequests Requests;
	Requests.Add( EPowerShardType::PST_Overclock, overclock );
	Requests.Add( EPowerShardType::PST_ProductionBoost, productionBoost );
	return Requests;
}

void UKRShardClipboardSettings::CopyFrom( const AKRBuildableFactory& machine, const TCHAR* familyName )
{
	mTargetPotential = machine.GetPendingPotential();
	mTargetProductionBoost = machine.GetPendingProductionBoost();
	mOverclockingShardDescriptor = machine.GetShardClassInFirstSlot( EPowerShardType::PST_Overclock );
	mProductionBoostShardDescriptor = machine.GetShardClassInFirstSlot( EPowerShardType::PST_ProductionBoost );
	UE_LOG( LogGame, Verbose, TEXT( "%s::CopySettings Target potential %f" ), familyName, mTargetPotential );
}

void UKRShardClipboardSettings::ComputeReachableValues( AKRBuildableFactory& machine, AKRCharacterPlayer* player )
{
	const FKRShardRequests Requests = MakeShardRequests(
		{ mOverclockingShardDescriptor, mTargetPotential }, { mProductionBoostShardDescriptor, mTargetProductionBoost } );
	TMap<EPowerShardType, float> Reachable;
	if( machine.TryFillPotentialInventory( player, Requests, Reachable, true ) )
	{
		mReachablePotential = Reachable.FindRef( EPowerShardType::PST_Overclock );
		mReachableProductionBoost = Reachable.FindRef( EPowerShardType::PST_ProductionBoost );
	}
}

bool UKRShardClipboardRCO::AcceptPaste( const AKRBuildableFactory* machine, const AKRCharacterPlayer* player, float overclock, float productionBoost ) const
{
	if( !IsValid( machine ) || !IsValid( player ) )
	{
		return false;
	}
	if( player != GetOwnerPlayerCharacter() )
	{
		return RefusePaste( *machine, TEXT( "the player is not the caller's own character" ) );
	}
	if( !IsInPlay( machine ) )
	{
		return RefusePaste( *machine, TEXT( "the machine is not in play" ) );
	}
	if( !AreNumbersFinite( overclock, productionBoost ) )
	{
		return RefusePaste( *machine, TEXT( "a value is not finite" ) );
	}
	return true;
}

bool UKRShardClipboardRCO::RefusePaste( const AKRBuildableFactory& machine, const TCHAR* reason )
{
	UE_LOG( LogFactory, Warning, TEXT( "Refused to paste settings onto %s: %s." ), *machine.GetName(), reason );
	return false;
}

void UKRShardClipboardRCO::ApplyPaste( AKRBuildableFactory& machine, AKRCharacterPlayer* player, float overclock, float productionBoost,
	TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard )
{
	machine.ApplyShardRequests( player, MakeShardRequests( { overclockingShard, overclock }, { productionBoostShard, productionBoost } ) );
}
