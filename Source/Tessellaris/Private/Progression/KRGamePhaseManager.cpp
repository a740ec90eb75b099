/*
 * Tracks progress through a sorted list of phase assets on the server and mirrors it to clients by
 * replication. Payments build up against the costs of the target phase, the one after the current;
 * once they are covered, GoToNextGamePhase can move on. Forward moves pass through
 * UpdateCurrentGamePhase, which needs authority and refuses to go back, and then EnterGamePhase,
 * which picks the new target, clears the payments and tells listeners. Old saves that carry an
 * mGamePhase value are converted after loading. The lookups search the cached list, so they need
 * PostInitializeComponents to have run.
 */
#include "Progression/KRGamePhaseManager.h"

#include "Algo/AllOf.h"
#include "Debug/KRCheatManager.h"
#include "EnumName.h"
#include "KRGameInstance.h"
#include "KRGameState.h"
#include "KRGameThread.h"
#include "Misc/ScopeLock.h"
#include "Net/UnrealNetwork.h"
#include "Progression/ClassLists.h"
#include "Progression/ItemAmounts.h"
#include "Progression/KRSchematic.h"
#include "Settings/IsGameRuleOn.h"
#include "ZUZedivodav.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGamePhaseManager )

AKRGamePhaseManager* AKRGamePhaseManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mGamePhaseManager ); }

AKRGamePhaseManager* AKRGamePhaseManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mGamePhaseManager );
}

void AKRGamePhaseManager::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The cached phase list need not be registered, since server and clients each build it from
	// their own assets.
	DOREPLIFETIME( AKRGamePhaseManager, mCurrentGamePhase );
	DOREPLIFETIME( AKRGamePhaseManager, mTargetGamePhase );
	DOREPLIFETIME( AKRGamePhaseManager, mTargetGamePhasePaidOffCosts );
	DOREPLIFETIME( AKRGamePhaseManager, mPALaunchSequenceValues );
	DOREPLIFETIME( AKRGamePhaseManager, mIsGameCompleted );
}

void AKRGamePhaseManager::PostInitializeComponents()
{
	Super::PostInitializeComponents();

	// The position in this list is the order of play: index 0 is where a new game starts, and the
	// next index is the next phase.
	mCachedGamePhases = TArray<TObjectPtr<UKRGamePhase>>( UKRGamePhase::GetAllGamePhaseAssetsSorted() );
	// On a client the call below changes nothing, because UpdateCurrentGamePhase needs authority;
	// its phase arrives by replication.
	if( !mCurrentGamePhase )
	{
		SetGamePhaseFromGamePhaseIndex( 0 );
	}
}

void AKRGamePhaseManager::BeginPlay()
{
	Super::BeginPlay();
	mOnCurrentGamePhaseUpdated.AddUniqueDynamic( this, &AKRGamePhaseManager::SubmitGamePhaseTelemetry );
	// A phase entered before the binding above, as in PostInitializeComponents, was broadcast too
	// early to be heard here, so it is submitted by hand.
	SubmitGamePhaseTelemetry( mCurrentGamePhase );
}

void AKRGamePhaseManager::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	mOnCurrentGamePhaseUpdated.RemoveDynamic( this, &AKRGamePhaseManager::SubmitGamePhaseTelemetry );
	if( UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) )
	{
		// The telemetry object is reached through the game instance and can outlive this actor, so
		// the last phase would otherwise stay set after play ends.
		Telemetry->SetStateString( TEXT( "game_phase" ), TEXT( "NULL" ) );
	}
	Super::EndPlay( endPlayReason );
}

void AKRGamePhaseManager::SubmitGamePhaseTelemetry( UKRGamePhase* phase )
{
	// A null phase skips the lookup and leaves the last submitted string in place.
	if( UZUZedivodav* const Telemetry = phase ? UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) : nullptr )
	{
		Telemetry->SetStateString( TEXT( "game_phase" ), GetEnumName( phase->mGamePhase ) );
	}
}

void AKRGamePhaseManager::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( !HasAuthority() )
	{
		return;
	}
	if( mGamePhase != EGamePhase::EGP_NA )
	{
		ConvertLegacyGamePhase();
	}
	KRClassLists::RemoveMissing( mTargetGamePhasePaidOffCosts );

	// The content may lack a phase that the save names. And a save of the last phase need not mention a target, which leaves the one that was
	// picked before the load.
	if( !mCurrentGamePhase )
	{
		SetGamePhaseFromGamePhaseIndex( 0 );
	}
	else if( !UKRGamePhase::Greater_GamePhaseGamePhase( mTargetGamePhase, mCurrentGamePhase ) )
	{
		mTargetGamePhase = FindPhaseAfterCurrent();
	}
}

// Turns a saved enum value into the matching phase asset and works out what was already paid
// toward the next one. The class defaults hold the full costs and the loaded mGamePhaseCosts the
// amounts still due, so the difference is what was paid: 50 in full with 20 due gives 30.
void AKRGamePhaseManager::ConvertLegacyGamePhase()
{
	const EGamePhase LegacyPhase = mGamePhase;
	// With the old value gone, PostLoadGame no longer takes the conversion path.
	mGamePhase = EGamePhase::EGP_NA;
	// This has to come before the amounts are filled in, since EnterGamePhase empties the paid
	// list. If the update is refused, payments that came with the save survive, and the check
	// below then leaves them alone.
	UpdateCurrentGamePhase( GetGamePhaseFromGamePhaseEnum( LegacyPhase ) );
	if( LegacyPhase > EGamePhase::EGP_FoodCourt || !mTargetGamePhasePaidOffCosts.IsEmpty() )
	{
		return;
	}

	// Cost entries are matched by the phase they lead to, one enum value above the saved one: a
	// saved 2 looks for the entry of 3.
	const auto IsOfNextPhase = [ LegacyPhase ]( const FPhaseCost& entry )
	{ return static_cast<int32>( entry.GamePhase ) == static_cast<int32>( LegacyPhase ) + 1; };
	const FPhaseCost* const Full = GetDefault<AKRGamePhaseManager>( GetClass() )->mGamePhaseCosts.FindByPredicate( IsOfNextPhase );
	const FPhaseCost* const Remaining = mGamePhaseCosts.FindByPredicate( IsOfNextPhase );
	if( !Full || !Remaining )
	{
		return;
	}
	for( const FItemAmount& Due : Remaining->Cost )
	{
		// An item with as much due as the full cost has had nothing paid and gets no entry.
		if( const int32 FullAmount = KRItemAmounts::GetAmount( Full->Cost, Due.ItemClass ); FullAmount > Due.Amount )
		{
			mTargetGamePhasePaidOffCosts.Emplace( Due.ItemClass, FullAmount - Due.Amount );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Moving on

UKRGamePhase* AKRGamePhaseManager::FindPhaseAfterCurrent() const
{
	// Gives null at the end of the list or when the current phase is not cached. With four phases,
	// index 2 leads to index 3, while index 3 asks for index 4, which is not valid.
	const int32 Index = GetGamePhaseIndexFromGamePhase( mCurrentGamePhase );
	return Index != INDEX_NONE && mCachedGamePhases.IsValidIndex( Index + 1 ) ? mCachedGamePhases[ Index + 1 ].Get() : nullptr;
}

// Makes the change without checking direction or authority, so callers must do that. All three
// members are set before the first broadcast, so that listeners already see the new target and an
// empty paid list.
void AKRGamePhaseManager::EnterGamePhase( UKRGamePhase* phase )
{
	mCurrentGamePhase = phase;
	mTargetGamePhase = FindPhaseAfterCurrent();
	mTargetGamePhasePaidOffCosts.Empty();

	mOnGamePhaseChanged.Broadcast( GetGamePhase() );
	// The server gets no replication callback for its own writes, so it calls the handlers itself
	// to reach the same delegates as clients.
	OnRep_CurrentGamePhase();
	OnRep_TargetGamePhase();
}

bool AKRGamePhaseManager::UpdateCurrentGamePhase( UKRGamePhase* phase )
{
	// Only a later phase gets through. Entering the current one again would wipe the payments made
	// toward its successor.
	if( !phase || ( mCurrentGamePhase && *phase <= *mCurrentGamePhase ) || !HasAuthority() )
	{
		return false;
	}
	EnterGamePhase( phase );
	if( IsInLastCachedPhase() )
	{
		SetGameIsCompleted();
	}
	return true;
}

// An index outside the list returns false, which also covers Num() - 1 on an empty list, where the
// index is -1.
bool AKRGamePhaseManager::SetGamePhaseFromGamePhaseIndex( int32 index )
{
	return mCachedGamePhases.IsValidIndex( index ) && UpdateCurrentGamePhase( mCachedGamePhases[ index ] );
}

void AKRGamePhaseManager::UnlockAllGamePhases()
{
	// The guard puts the previous value of the flag back when the function returns. The jump goes
	// straight to the last phase, with no broadcast for the phases in between.
	const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
	SetGamePhaseFromGamePhaseIndex( mCachedGamePhases.Num() - 1 );
}

void AKRGamePhaseManager::ResetGamePhase()
{
	if( HasAuthority() && mCachedGamePhases.Num() >= 3 )
	{
		// UpdateCurrentGamePhase would refuse a step back, so the first phase is entered directly.
		EnterGamePhase( mCachedGamePhases[ 0 ] );
	}
}

void AKRGamePhaseManager::SetGameIsCompleted()
{
	if( HasAuthority() && !mIsGameCompleted )
	{
		// The flag must be set before the phase change. Reaching the last phase makes
		// UpdateCurrentGamePhase call this method again, and the flag is what ends that loop.
		mIsGameCompleted = true;
		OnRep_IsGameCompleted();
		SetGamePhaseFromGamePhaseIndex( mCachedGamePhases.Num() - 1 );
	}
}

// Without a target the answer is false, while a target with an empty cost list is ready at once.
// Paying more than the cost also counts as paid.
bool AKRGamePhaseManager::ReadyToGoToNextGamePhase() const
{
	const auto IsPaid = [ this ]( const FItemAmount& cost ) { return KRItemAmounts::GetAmount( mTargetGamePhasePaidOffCosts, cost.ItemClass ) >= cost.Amount; };
	return mTargetGamePhase && Algo::AllOf( mTargetGamePhase->mCosts, IsPaid );
}

void AKRGamePhaseManager::GoToNextGamePhase()
{
	if( ReadyToGoToNextGamePhase() )
	{
		UpdateCurrentGamePhase( mTargetGamePhase );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Costs

int32 AKRGamePhaseManager::PayOffOnTargetGamePhase( const FItemAmount& payOff )
{
	// Returns how many items were taken, so that the caller knows what to deduct. Without a target
	// or authority, or for an item the target does not ask for, that is 0.
	const FItemAmount* const Cost = mTargetGamePhase && HasAuthority() ? KRItemAmounts::Find( mTargetGamePhase->mCosts, payOff.ItemClass ) : nullptr;
	if( !Cost )
	{
		return 0;
	}
	// Two payments at once could otherwise read the same paid amount and together take more than
	// the cost.
	const FScopeLock Lock( &mPayOffLock );
	FItemAmount& Paid = KRItemAmounts::FindOrAdd( mTargetGamePhasePaidOffCosts, payOff.ItemClass );
	if( Paid.Amount >= Cost->Amount )
	{
		return 0;
	}
	// Never takes more than is still due: with a cost of 100, 70 paid and 50 offered, 30 are taken
	// and the caller keeps 20.
	const int32 NumTaken = FMath::Min( Cost->Amount - Paid.Amount, payOff.Amount );
	if( NumTaken > 0 )
	{
		Paid.Amount += NumTaken;
		const FRemainingPhaseCost Remaining{ payOff.ItemClass, Cost->Amount, Cost->Amount - Paid.Amount };
		// The lambda holds its own copy of the numbers, so listeners hear the state after this
		// payment even if another has followed by the time it runs.
		KRGameThread::Post( this, [ Remaining ]( AKRGamePhaseManager& self ) { self.mOnPayOffOnGamePhase.Broadcast( Remaining ); } );
	}
	return NumTaken;
}

void AKRGamePhaseManager::GetBaseCostForGamePhase( EGamePhase gamePhase, TArray<FItemAmount>& out_cost ) const
{
	const UKRGamePhase* const Phase = GetGamePhaseFromGamePhaseEnum( gamePhase );
	if( Phase && !IsGameRuleOn( GetWorld(), KRGameRules::NoUnlockCost ) )
	{
		// Adds to the caller's array without clearing it, and gives the full cost whatever has
		// been paid.
		out_cost.Append( Phase->mCosts );
	}
}

void AKRGamePhaseManager::GetCostForGamePhase( EGamePhase gamePhase, TArray<FItemAmount>& out_cost ) const
{
	if( IsGameRuleOn( GetWorld(), KRGameRules::NoUnlockCost ) )
	{
		return;
	}
	if( mTargetGamePhase && mTargetGamePhase->mGamePhase != gamePhase )
	{
		out_cost.Append( mTargetGamePhase->mCosts );
	}
	else if( const UKRGamePhase* const Phase = GetGamePhaseFromGamePhaseEnum( gamePhase ) )
	{
		for( const FItemAmount& Cost : Phase->mCosts )
		{
			// What is left to pay, held at 0 for overpaid items: a cost of 100 gives 60 after 40
			// paid, and 0 after 120.
			out_cost.Emplace( Cost.ItemClass, FMath::Max( Cost.Amount - KRItemAmounts::GetAmount( mTargetGamePhasePaidOffCosts, Cost.ItemClass ), 0 ) );
		}
	}
}

void AKRGamePhaseManager::GetRemainingPhaseCosts( TArray<FRemainingPhaseCost>& out_costs ) const
{
	if( mTargetGamePhase )
	{
		for( const FItemAmount& Cost : mTargetGamePhase->mCosts )
		{
			// Items that are fully paid stay in the list with 0 remaining, so the caller gets one
			// entry for each cost of the target.
			out_costs.Add( { Cost.ItemClass, Cost.Amount, Cost.Amount - KRItemAmounts::GetAmount( mTargetGamePhasePaidOffCosts, Cost.ItemClass ) } );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Lookups

int32 AKRGamePhaseManager::GetGamePhaseIndexFromGamePhase( const UKRGamePhase* phase ) const { return mCachedGamePhases.IndexOfByKey( phase ); }

// Finds the first phase that reaches at least the given tier, which relies on the list being
// sorted with rising last tiers. With last tiers 2, 4 and 6, tier 3 gives the second phase and
// tier 7 gives null.
UKRGamePhase* AKRGamePhaseManager::GetGamePhaseFromTechTier( int32 tier ) const
{
	const auto* const Found = mCachedGamePhases.FindByPredicate( [ tier ]( const UKRGamePhase* phase ) { return phase->mLastTierOfPhase >= tier; } );
	return Found ? Found->Get() : nullptr;
}

UKRGamePhase* AKRGamePhaseManager::GetGamePhaseFromSchematic( TSubclassOf<UKRSchematic> schematic ) const
{
	return schematic ? GetGamePhaseFromTechTier( UKRSchematic::GetTechTier( schematic ) ) : nullptr;
}

EGamePhase AKRGamePhaseManager::GetGamePhaseForSchematic( TSubclassOf<UKRSchematic> schematic ) const
{
	return ToGamePhaseEnum( GetGamePhaseFromSchematic( schematic ) );
}

UKRGamePhase* AKRGamePhaseManager::GetGamePhaseFromGamePhaseEnum( EGamePhase gamePhase ) const
{
	const auto* const Found = mCachedGamePhases.FindByPredicate( [ gamePhase ]( const UKRGamePhase* phase ) { return phase->mGamePhase == gamePhase; } );
	return Found ? Found->Get() : nullptr;
}

FText AKRGamePhaseManager::GetGamePhaseName( EGamePhase gamePhase ) const
{
	const UKRGamePhase* const Phase = GetGamePhaseFromGamePhaseEnum( gamePhase );
	return Phase ? Phase->mDisplayName : FText::FromString( TEXT( "INVALID GAME PHASE" ) );
}

// Returns 0 when no cached phase carries the enum value.
int32 AKRGamePhaseManager::GetLastTechTierForGamePhase( EGamePhase gamePhase ) const
{
	const UKRGamePhase* const Phase = GetGamePhaseFromGamePhaseEnum( gamePhase );
	return Phase ? Phase->mLastTierOfPhase : 0;
}

TArray<UKRGamePhase*> AKRGamePhaseManager::GetCurrentAndRemainingGamePhases( UObject* worldContext )
{
	const AKRGamePhaseManager* const Manager = Get( worldContext );
	if( !Manager )
	{
		return UKRGamePhase::GetAllGamePhaseAssetsSorted();
	}
	TArray<UKRGamePhase*> Phases( Manager->mCachedGamePhases );
	// Drops the phases before the current one: at index 2 the first two go. An unknown phase has
	// index -1, which is raised to 0 so that nothing is removed.
	Phases.RemoveAt( 0, FMath::Max( Manager->GetGamePhaseIndexFromGamePhase( Manager->mCurrentGamePhase ), 0 ) );
	return Phases;
}

void AKRGamePhaseManager::StoreProjectAssemblyLaunchSequenceValue( const FProjectAssemblyLaunchSequenceValue& value )
{
	if( HasAuthority() )
	{
		// Keeps one entry per key: a known key is overwritten in place, and a new entry is added
		// only when the search finds none.
		auto* const Stored = mPALaunchSequenceValues.FindByPredicate(
			[ & ]( const FProjectAssemblyLaunchSequenceValue& entry ) { return entry.Key == value.Key; } );
		( Stored ? *Stored : mPALaunchSequenceValues.AddDefaulted_GetRef() ) = value;
	}
}

// When the key is missing, out_value is left as the caller passed it.
bool AKRGamePhaseManager::GetProjectAssemblyLaunchSequenceValue( uint8 key, FProjectAssemblyLaunchSequenceValue& out_value ) const
{
	const auto* const Stored = mPALaunchSequenceValues.FindByPredicate(
		[ key ]( const FProjectAssemblyLaunchSequenceValue& entry ) { return entry.Key == key; } );
	if( Stored )
	{
		out_value = *Stored;
	}
	return Stored != nullptr;
}

void AKRGamePhaseManager::Debug_DumpStateToLog() const
{
	// The rules are 77 characters wide to match the heading line.
	const FString Dashes = FString::ChrN( 77, TEXT( '-' ) );
	UE_LOG( LogGame, Log, TEXT( "========================== Game Phase Manager Dump ==========================" ) );
	UE_LOG( LogGame, Log, TEXT( "%s" ), *GetEnumName( mGamePhase ) );
	UE_LOG( LogGame, Log, TEXT( "%s" ), *Dashes );
	UE_LOG( LogGame, Log, TEXT( "%s" ), *Dashes );
	for( const FPhaseCost& Entry : mGamePhaseCosts )
	{
		UE_LOG( LogGame, Log, TEXT( "GamePhase %s" ), *GetEnumName( Entry.GamePhase ) );
		for( const FItemAmount& Cost : Entry.Cost )
		{
			UE_LOG( LogGame, Log, TEXT( " %d %s" ), Cost.Amount, *GetNameSafe( Cost.ItemClass.Get() ) );
		}
	}
	UE_LOG( LogGame, Log, TEXT( "%s" ), *FString::ChrN( 77, TEXT( '=' ) ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Replication

void AKRGamePhaseManager::OnRep_CurrentGamePhase() { mOnCurrentGamePhaseUpdated.Broadcast( mCurrentGamePhase ); }

void AKRGamePhaseManager::OnRep_TargetGamePhase() { mOnTargetGamePhaseUpdated.Broadcast( mTargetGamePhase ); }

void AKRGamePhaseManager::OnRep_ProjectAssemblyLaunchSequenceValues() { mOnProjectAssemblyLaunchSequenceValuesUpdated.Broadcast( mPALaunchSequenceValues ); }

void AKRGamePhaseManager::OnRep_IsGameCompleted()
{
	// A completed flag that arrives before play has begun, for instance when a client joins a
	// finished game, does not announce the completion again.
	if( mIsGameCompleted && HasActorBegunPlay() )
	{
		mOnGameCompleted.Broadcast();
	}
}

// Gives clients the payment messages that PayOffOnTargetGamePhase sends on the server, by
// comparing the new list with the previous one. With a cost of 100, a change from 40 to 70 reports
// 30 remaining. A list emptied by a phase change reports nothing, since the loop has no entries to
// visit.
void AKRGamePhaseManager::OnRep_TargetGamePhasePaidOffCosts( const TArray<FItemAmount>& previous )
{
	if( !mTargetGamePhase || !mOnPayOffOnGamePhase.IsBound() )
	{
		return;
	}
	for( const FItemAmount& Paid : mTargetGamePhasePaidOffCosts )
	{
		if( Paid.Amount != KRItemAmounts::GetAmount( previous, Paid.ItemClass ) )
		{
			const int32 TotalCost = KRItemAmounts::GetAmount( mTargetGamePhase->mCosts, Paid.ItemClass );
			mOnPayOffOnGamePhase.Broadcast( { Paid.ItemClass, TotalCost, TotalCost - Paid.Amount } );
		}
	}
}
