/*
 * Keeps the overclock and production boost of a copied machine, with a shard class for each, and
 * applies such values to another machine. CopyFrom first takes what the local machine knows.
 * Without authority those values are provisional, so the remote call object asks the server, and
 * its reply overwrites them. Replies carry no name for the settings they belong to; the order of
 * mIncompleteSettings alone matches them. For a paste, AcceptPaste does the checks and ApplyPaste
 * does none.
 */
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

void UKRShardClipboardSettings::CopyFrom( const AKRBuildableFactory& machine, const TCHAR* familyName, TSubclassOf<UKRShardClipboardRCO> remoteCallsClass )
{
	mTargetPotential = machine.GetPendingPotential();
	mTargetProductionBoost = machine.GetPendingProductionBoost();
	mOverclockingShardDescriptor = machine.GetShardClassInFirstSlot( EPowerShardType::PST_Overclock );
	mProductionBoostShardDescriptor = machine.GetShardClassInFirstSlot( EPowerShardType::PST_ProductionBoost );
	UE_LOG( LogGame, Verbose, TEXT( "%s::CopySettings Target potential %f" ), familyName, mTargetPotential );

	mIsIncomplete = !machine.HasAuthority();
	// Without such a remote call object nothing is requested: the provisional values stay, and so
	// does mIsIncomplete.
	if( auto* const RemoteCalls = Cast<UKRShardClipboardRCO>( UKRRemoteCallObject::GetOfFirstPlayer( machine.GetWorld(), remoteCallsClass ) );
		RemoteCalls && mIsIncomplete )
	{
		RemoteCalls->RequestValues( machine, *this );
	}
}

void UKRShardClipboardSettings::ComputeReachableValues( AKRBuildableFactory& machine, AKRCharacterPlayer* player )
{
	const FKRShardRequests Requests = MakeShardRequests(
		{ mOverclockingShardDescriptor, mTargetPotential }, { mProductionBoostShardDescriptor, mTargetProductionBoost } );
	TMap<EPowerShardType, float> Reachable;
	// If this returns false, both reachable members keep their former values. After a success,
	// FindRef yields 0 for a type that is not in the map.
	if( machine.TryFillPotentialInventory( player, Requests, Reachable, true ) )
	{
		mReachablePotential = Reachable.FindRef( EPowerShardType::PST_Overclock );
		mReachableProductionBoost = Reachable.FindRef( EPowerShardType::PST_ProductionBoost );
	}
}

void UKRShardClipboardRCO::RequestValues( const AKRBuildableFactory& machine, UKRShardClipboardSettings& settings )
{
	// A queue: the oldest request is at index 0. After copying A and then B it holds A, B, and the
	// first reply goes to A. The entry goes in before the call, so that a reply finds it.
	mIncompleteSettings.Add( &settings );
	Server_RequestValues( const_cast<AKRBuildableFactory*>( &machine ) );
}

void UKRShardClipboardRCO::Server_RequestValues_Implementation( AKRBuildableFactory* machine )
{
	if( IsInPlay( machine ) )
	{
		Client_ReceiveValues( true, machine->GetPendingPotential(), machine->GetPendingProductionBoost(),
			machine->GetShardClassInFirstSlot( EPowerShardType::PST_Overclock ), machine->GetShardClassInFirstSlot( EPowerShardType::PST_ProductionBoost ) );
	}
	else
	{
		// The refusal must be sent too. Without it the entry would stay at the front of the
		// client's queue, and the next reply would fill the wrong settings.
		Client_ReceiveValues( false, 0.f, 0.f, nullptr, nullptr );
	}
}

void UKRShardClipboardRCO::Client_ReceiveValues_Implementation( bool isMachineInPlay, float potential, float productionBoost,
	TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard )
{
	if( mIncompleteSettings.IsEmpty() )
	{
		return;
	}
	// The player may have copied something else meanwhile, so that nobody keeps the settings any more.
	UKRShardClipboardSettings* const Settings = mIncompleteSettings[ 0 ].Get();
	// Each reply uses up one entry, even if its settings are gone or the machine was not in play.
	// In the latter case the settings keep their provisional values and stay incomplete.
	mIncompleteSettings.RemoveAt( 0 );
	if( Settings && isMachineInPlay )
	{
		Settings->mTargetPotential = potential;
		Settings->mTargetProductionBoost = productionBoost;
		Settings->mOverclockingShardDescriptor = overclockingShard;
		Settings->mProductionBoostShardDescriptor = productionBoostShard;
		Settings->mIsIncomplete = false;
	}
}

bool UKRShardClipboardRCO::AcceptPaste( const AKRBuildableFactory* machine, const AKRCharacterPlayer* player, float overclock, float productionBoost ) const
{
	// This refusal is silent because RefusePaste needs a machine to name in the log.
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
	// NaN makes every ordered comparison false, so a later range check could miss it.
	if( !AreNumbersFinite( overclock, productionBoost ) )
	{
		return RefusePaste( *machine, TEXT( "a value is not finite" ) );
	}
	return true;
}

// The result is constantly false, so that a caller can log and refuse in one return statement.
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
