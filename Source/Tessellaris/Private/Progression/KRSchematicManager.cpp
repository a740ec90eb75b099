/*
 * Keeps which schematics are purchased, what has been paid towards them, which milestone is active
 * and when the ship lands. Grants pass through GiveAccessToSchematics, which tests each schematic
 * with WouldGrantSchematic, records it with GrantSchematic and tells the listeners. The purchases,
 * payments, active milestone and landing time are replicated; the OnRep functions tell listeners
 * on clients, and the server calls some of them directly after a change. LaunchShip ties the parts
 * together: a paid milestone sets the landing time and is then granted, and Tick announces the
 * ship's return.
 */
#include "Progression/KRSchematicManager.h"

#include "Algo/AllOf.h"
#include "Character/KRCharacterPlayer.h"
#include "Debug/KRCheatManager.h"
#include "GameFramework/PlayerController.h"
#include "KRGameMode.h"
#include "KRGameplayEventTags.h"
#include "KRTelemetryEvent.h"
#include "LoadAssets.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/ClassLists.h"
#include "Progression/ItemAmounts.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Progression/KRUnlock.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Progression/KRUnlockTypes.h"
#include "ServerTime.h"
#include "Settings/IsGameRuleOn.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSchematicManager )

AKRSchematicManager::AKRSchematicManager()
{
	PrimaryActorTick.bCanEverTick = true;
	// Tick only watches for the landing of the ship, so ten checks a second are enough.
	PrimaryActorTick.TickInterval = 0.1f;
}

AKRSchematicManager* AKRSchematicManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mSchematicManager ); }

AKRSchematicManager* AKRSchematicManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mSchematicManager );
}

void AKRSchematicManager::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRSchematicManager, mPurchasedSchematics );
	DOREPLIFETIME( AKRSchematicManager, mPaidOffSchematic );
	DOREPLIFETIME( AKRSchematicManager, mActiveSchematic );
	DOREPLIFETIME( AKRSchematicManager, mShipLandTimeStamp );
}

// ---------------------------------------------------------------------------------------------------------------------
// Starting, saving and loading

void AKRSchematicManager::PreInitializeComponents()
{
	Super::PreInitializeComponents();

	if( !mHasTechTierLimit )
	{
		// The limit stays open while the list is loaded and is then set to the highest tier found.
		// With tiers 1, 4 and 9 it becomes 9, which still admits each schematic in the list.
		mMaxAllowedTechTier = MAX_int32;
	}
	else if( mMaxAllowedTechTier <= 0 )
	{
		// A limit that is switched on but not set to a positive tier falls back to 3.
		mMaxAllowedTechTier = 3;
	}
	PopulateSchematicsLists();
	if( !mHasTechTierLimit )
	{
		mMaxAllowedTechTier = FindHighestAvailableTechTier();
	}
}

void AKRSchematicManager::PopulateSchematicsLists()
{
	mAllSchematics = LoadPrimaryAssetClasses<UKRSchematic>( TEXT( "schematic" ) );
	mOnSchematicsPopulated.Broadcast( mAllSchematics );
}

int32 AKRSchematicManager::FindHighestAvailableTechTier() const
{
	// Starting at 0 keeps the result from going negative when the list is empty or holds only
	// tiers of -1.
	int32 Highest = 0;
	for( const TSubclassOf<UKRSchematic> Schematic : mAllSchematics )
	{
		Highest = FMath::Max( Highest, UKRSchematic::GetTechTier( Schematic ) );
	}
	return Highest;
}

void AKRSchematicManager::BeginPlay()
{
	Super::BeginPlay();

	if( HasAuthority() )
	{
		// Must come before ApplyPurchasedUnlocks. The tutorial steps are only written into the
		// list here, and the call after it applies their unlocks.
		PurchaseSkippedTutorial();
		ApplyPurchasedUnlocks();
	}
	mOnActiveSchematicChanged.AddUniqueDynamic( this, &AKRSchematicManager::SubmitMilestoneTelemetry );
	// The delegate reports later changes only, so the milestone that is active at the start is
	// sent by hand.
	SubmitMilestoneTelemetry( mActiveSchematic );
}

void AKRSchematicManager::PurchaseSkippedTutorial()
{
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() );
	if( GameMode && ( GameMode->ShouldSkipOnboarding() || ( Tutorial && Tutorial->GetIsTutorialCompleted() ) ) )
	{
		TArray<TSubclassOf<UKRSchematic>> Steps;
		GetAllSchematicsOfType( ESchematicType::EST_Tutorial, Steps );
		for( const TSubclassOf<UKRSchematic> Step : Steps )
		{
			// Writes to the list directly, so the skipped steps cause no purchase broadcasts,
			// statistics or telemetry.
			mPurchasedSchematics.AddUnique( Step );
		}
	}
}

void AKRSchematicManager::ApplyPurchasedUnlocks()
{
	AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() );
	if( !UnlockSubsystem )
	{
		return;
	}
	// An unlock may grant further schematics. The grant applies those, so they must not be visited here.
	const TArray<TSubclassOf<UKRSchematic>> Purchased = mPurchasedSchematics;
	for( const TSubclassOf<UKRSchematic> Schematic : Purchased )
	{
		// A purchased schematic that is out of season, or whose blocking dependencies are no
		// longer met, stays in the list, but its unlocks are not applied in this session.
		if( CanGiveAccessToSchematic( Schematic ) )
		{
			for( UKRUnlock* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlock>( Schematic ) )
			{
				Unlock->Apply( UnlockSubsystem );
			}
		}
	}
}

void AKRSchematicManager::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	SubmitMilestoneTelemetry( mActiveSchematic );
	Super::EndPlay( endPlayReason );
}

// Saves the seconds left instead of the landing time, because the server clock may show another
// time when the game is loaded. Landing at 500, saved at 380, stores 120; loaded at 20, the ship
// lands at 140. A ship that has landed stores a negative number and so counts as landed after
// loading too.
void AKRSchematicManager::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) { mShipLandTimeStampSave = GetTimeUntilShipReturn(); }

void AKRSchematicManager::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	const int32 NumMissing = mPurchasedSchematics.RemoveAllSwap( []( TSubclassOf<UKRSchematic> schematic ) { return !schematic; } );
	KRClassLists::WarnOfMissing( NumMissing, TEXT( "mPurchasedSchematics" ) );
	KRClassLists::RemoveMissing( mAvailableSchematics );
	// Removes payments whose schematic could not be loaded. RemoveSchematicPayOff matches null on
	// purpose, while FindSchematicPayOff does not.
	RemoveSchematicPayOff( nullptr );
	for( FSchematicCost& PayOff : mPaidOffSchematic )
	{
		KRClassLists::RemoveMissing( PayOff.ItemCost );
	}

	mShipLandTimeStamp = static_cast<float>( GetServerTime() + mShipLandTimeStampSave );
	// Without this, Tick could take a ship that had already landed in the save for one that
	// returns just now.
	mIsShipAtTradingPost = IsShipAtTradingPost();
}

// ---------------------------------------------------------------------------------------------------------------------
// Granting

void AKRSchematicManager::GiveAccessToSchematic(
	TSubclassOf<UKRSchematic> schematicClass, AKRCharacterPlayer* accessInstigator, bool blockTelemetry, bool bBypassAccessChecks )
{
	GiveAccessToSchematics( { schematicClass }, accessInstigator, blockTelemetry, bBypassAccessChecks );
}

// Grants what it can: a refused schematic is skipped and the others still go through. Each test
// sees the grants before it, so a later entry may depend on an earlier one. Callers that need all
// or nothing must ask WouldGrantWholeOrder first.
void AKRSchematicManager::GiveAccessToSchematics(
	const TArray<TSubclassOf<UKRSchematic>>& schematicClasses, AKRCharacterPlayer* accessInstigator, bool blockTelemetry, bool bBypassAccessChecks )
{
	if( !HasAuthority() )
	{
		return;
	}
	TArray<TSubclassOf<UKRSchematic>> Granted;
	for( const TSubclassOf<UKRSchematic> Schematic : schematicClasses )
	{
		if( WouldGrantSchematic( Schematic, accessInstigator, bBypassAccessChecks ) )
		{
			GrantSchematic( Schematic, accessInstigator );
			if( !blockTelemetry )
			{
				ReportGrant( Schematic );
			}
			Granted.Add( Schematic );
		}
	}
	// Carries only the schematics that were really granted, and is sent even when there are none.
	PurchasedSchematicsInstigatorDelegate.Broadcast( Granted, accessInstigator );
}

// Decides on a grant without changing anything. GrantSchematic relies on its answer, above all on
// the rule that a player specific schematic needs an instigator with a player state.
bool AKRSchematicManager::WouldGrantSchematic(
	TSubclassOf<UKRSchematic> schematicClass, const AKRCharacterPlayer* accessInstigator, bool bBypassAccessChecks ) const
{
	if( !schematicClass )
	{
		return false;
	}
	if( mPurchasedSchematics.Contains( schematicClass ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "GiveAccessToSchematic() tried to unlock a schematicClass '%s' that was already unlocked." ),
			*schematicClass->GetFullName() );
		return false;
	}
	if( UKRSchematic::GetIsPlayerSpecific( schematicClass ) )
	{
		AKRPlayerState* const PlayerState = accessInstigator ? accessInstigator->GetPlayerState<AKRPlayerState>() : nullptr;
		if( !PlayerState )
		{
			UE_LOG( LogGame, Warning,
				TEXT(
					"GiveAccessToSchematic() tried to unlock a schematicClass '%s' that is player specific and requires an instigator without providing one." ),
				*schematicClass->GetFullName() );
			return false;
		}
		if( PlayerState->IsPlayerSpecificSchematicPurchased( schematicClass ) )
		{
			UE_LOG( LogGame, Warning, TEXT( "GiveAccessToSchematic() tried to unlock a schematicClass '%s' that is already unlocked for instigator '%s'" ),
				*schematicClass->GetFullName(), *accessInstigator->GetFullName() );
			return false;
		}
	}
	// Bypassing skips only the season and the blocking dependencies. The tier limit holds in
	// either case, as do the tests above.
	return ( bBypassAccessChecks || CanGiveAccessToSchematic( schematicClass ) ) && UKRSchematic::GetTechTier( schematicClass ) <= mMaxAllowedTechTier;
}

// Plays the order through in advance. If B depends on A, the order A, B passes, because A already
// counts as purchased when B is tested. If A includes B, the order A, B is refused, since B would
// be paid for although A brings it, while B, A passes.
bool AKRSchematicManager::WouldGrantWholeOrder( const TArray<TSubclassOf<UKRSchematic>>& schematicClasses, const AKRCharacterPlayer& buyer )
{
	// All checks read the purchases, so they hold the planned ones as well until the answer is known.
	const TArray<TSubclassOf<UKRSchematic>> Purchased = mPurchasedSchematics;
	TSet<TSubclassOf<UKRSchematic>> Planned;
	const auto WouldGrantNext = [ & ]( TSubclassOf<UKRSchematic> schematic )
	{
		// The set of planned schematics catches duplicates that the purchases do not show: a
		// player specific schematic is not written to the shared list, so a second copy would
		// otherwise look new.
		if( !schematic || IsSchematicPurchased( schematic, buyer.GetKRPlayerController() ) || !WouldGrantSchematic( schematic, &buyer )
			|| ( Planned.Contains( schematic ) && !UKRSchematic::IsRepeatPurchasesAllowed( schematic ) ) )
		{
			return false;
		}
		Planned.Add( schematic );
		RecordPlannedGrant( schematic );
		return true;
	};
	const bool WouldGrantAll = Algo::AllOf( schematicClasses, WouldGrantNext );
	// Reached on success and refusal alike, so the trial entries do not outlive the call.
	mPurchasedSchematics = Purchased;
	return WouldGrantAll;
}

// Follows the schematics that this one would unlock, at any depth. Writing the schematic down
// before its included ones means that a loop of one-time schematics ends at the test for purchased
// ones.
void AKRSchematicManager::RecordPlannedGrant( TSubclassOf<UKRSchematic> schematicClass )
{
	if( !UKRSchematic::IsRepeatPurchasesAllowed( schematicClass ) && !UKRSchematic::GetIsPlayerSpecific( schematicClass ) )
	{
		mPurchasedSchematics.AddUnique( schematicClass );
	}
	for( const UKRUnlockSchematic* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockSchematic>( schematicClass ) )
	{
		for( const TSubclassOf<UKRSchematic> Included : Unlock->mSchematics )
		{
			// Asks for the purchase first, because WouldGrantSchematic logs a warning for a
			// schematic that is already purchased. Included schematics are tested without an
			// instigator, so player specific ones are left out.
			if( Included && !IsSchematicPurchased( Included ) && WouldGrantSchematic( Included, nullptr ) )
			{
				RecordPlannedGrant( Included );
			}
		}
	}
}

// Expects that WouldGrantSchematic has agreed, and does not test again.
void AKRSchematicManager::GrantSchematic( TSubclassOf<UKRSchematic> schematicClass, AKRCharacterPlayer* accessInstigator )
{
	if( schematicClass == mActiveSchematic )
	{
		SetActiveSchematic( nullptr );
	}
	// What was paid is used up by the grant, so paying for a repeatable schematic starts from
	// nothing again.
	RemoveSchematicPayOff( schematicClass );

	// A repeatable schematic is not recorded anywhere. If it were, the next attempt to grant it
	// would be refused as already unlocked.
	if( !UKRSchematic::IsRepeatPurchasesAllowed( schematicClass ) )
	{
		if( UKRSchematic::GetIsPlayerSpecific( schematicClass ) )
		{
			// Neither the instigator nor the player state is null here, because
			// WouldGrantSchematic refuses a player specific schematic without them.
			accessInstigator->GetPlayerState<AKRPlayerState>()->GiveAccessToPlayerSpecificSchematic( schematicClass );
		}
		else
		{
			mPurchasedSchematics.AddUnique( schematicClass );
		}
	}
	// Broadcast after the record is written, so a listener that asks about a one-time schematic
	// finds it purchased.
	PurchasedSchematicInstigatorDelegate.Broadcast( schematicClass, accessInstigator );
	PurchasedSchematicDelegate.Broadcast( schematicClass );

	// A grant can meet the dependencies of other schematics, so each one may start a new sweep
	// under these game rules.
	TryUnlockNewSchematicsOfType( TEXT( "KR.GameRules.UnlockInstantAltRecipes" ), mUnlockAlternatesTimerHandle, ESchematicType::EST_Alternate );
	TryUnlockNewSchematicsOfType(
		TEXT( "KR.GameRules.UnlockAllResourceSinkSchematics" ), mUnlockResourceSinkSchematicsTimerHandle, ESchematicType::EST_ResourceSink );
}

void AKRSchematicManager::ReportGrant( TSubclassOf<UKRSchematic> schematicClass )
{
	SubmitUnlockSchematicTelemetry( schematicClass );

	if( const FGameplayTag Tag = UKRSchematic::GetStatisticGameplayTag( schematicClass ); Tag.IsValid() )
	{
		KRGameplayEventTags::DispatchForAllPlayers( GetWorld(), Tag, 1 );
	}
}

bool AKRSchematicManager::CanGiveAccessToSchematic( TSubclassOf<UKRSchematic> schematicClass ) const
{
	return UKRSchematic::CanGiveAccessToSchematic( schematicClass, GetWorld() );
}

bool AKRSchematicManager::IsSchematicPurchased( TSubclassOf<UKRSchematic> schematicClass, APlayerController* owningPlayerController ) const
{
	if( !schematicClass )
	{
		return false;
	}
	AKRPlayerState* const PlayerState = owningPlayerController ? owningPlayerController->GetPlayerState<AKRPlayerState>() : nullptr;
	// With a player state, a player specific schematic is looked up with that player. Otherwise
	// the shared list answers, to which GrantSchematic does not add player specific schematics.
	return PlayerState && UKRSchematic::GetIsPlayerSpecific( schematicClass ) ? PlayerState->IsPlayerSpecificSchematicPurchased( schematicClass )
																			  : mPurchasedSchematics.Contains( schematicClass );
}

// Compares with the list before the update, so clients hear once about each new purchase. Null
// entries are passed over. The instigator is not part of the replicated list, so listeners here
// get null.
void AKRSchematicManager::OnRep_PurchasedSchematic( const TArray<TSubclassOf<UKRSchematic>>& lastPurchasedSchematics )
{
	const auto IsNew = [ & ]( TSubclassOf<UKRSchematic> schematic ) { return schematic && !lastPurchasedSchematics.Contains( schematic ); };
	for( const TSubclassOf<UKRSchematic> Schematic : mPurchasedSchematics.FilterByPredicate( IsNew ) )
	{
		PurchasedSchematicDelegate.Broadcast( Schematic );
		PurchasedSchematicInstigatorDelegate.Broadcast( Schematic, nullptr );
	}
}

void AKRSchematicManager::GrantSilently( ESchematicType type, TFunctionRef<bool( TSubclassOf<UKRSchematic> )> filter )
{
	// The guard puts the old value back when the function ends, so cheat messages are held back
	// only during the sweep.
	const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
	for( const TSubclassOf<UKRSchematic> Schematic : mAllSchematics )
	{
		// Each test sees the grants before it, so a schematic follows in the same pass as an earlier one that it depends on.
		if( UKRSchematic::GetType( Schematic ) == type && !IsSchematicPurchased( Schematic ) && filter( Schematic ) )
		{
			// Blocking telemetry also leaves out the statistics that ReportGrant would send to the
			// players.
			GiveAccessToSchematic( Schematic, nullptr, true );
		}
	}
}

void AKRSchematicManager::UnlockAllSchematicsOfType( ESchematicType type, bool checkDependencies )
{
	GrantSilently( type,
		[ & ]( TSubclassOf<UKRSchematic> schematic )
		{
			// GrantSilently passes no instigator, and a player specific schematic would be refused
			// without one, with a warning for each.
			return !UKRSchematic::GetIsPlayerSpecific( schematic )
				&& ( !checkDependencies || UKRSchematic::AreSchematicDependenciesMet( schematic, GetWorld() ) );
		} );
}

void AKRSchematicManager::UnlockSchematicsUpToTier( int32 tier )
{
	// The given tier itself is not included: tier 3 grants milestones of tier 2 and below.
	GrantSilently( ESchematicType::EST_Milestone, [ tier ]( TSubclassOf<UKRSchematic> schematic ) { return UKRSchematic::GetTechTier( schematic ) < tier; } );
}

void AKRSchematicManager::TryUnlockNewSchematicsOfType( const FString& gameRuleName, FTimerHandle& timerHandle, ESchematicType type )
{
	// A timer is active also while it runs, so the grants of a sweep do not schedule another one.
	FTimerManager& Timers = GetWorldTimerManager();
	if( IsGameRuleOn( GetWorld(), gameRuleName ) && !Timers.IsTimerActive( timerHandle ) )
	{
		// The handle stays active until the sweep has run, so many grants in one frame lead to a
		// single sweep in the next tick.
		timerHandle = Timers.SetTimerForNextTick( FTimerDelegate::CreateUObject( this, &AKRSchematicManager::Internal_TryUnlockNewSchematicsOfType, type ) );
	}
}

void AKRSchematicManager::Internal_TryUnlockNewSchematicsOfType( ESchematicType type )
{
	GrantSilently( type, [ this ]( TSubclassOf<UKRSchematic> schematic ) { return UKRSchematic::AreSchematicDependenciesMet( schematic, GetWorld() ); } );
}

// Clears the three places that can name a schematic of this type: purchases, active milestone and
// payments. Unlocks that were already applied are not taken back, and purchases kept in player
// states stay.
void AKRSchematicManager::ResetSchematicsOfType( ESchematicType type )
{
	const auto IsOfType = [ type ]( TSubclassOf<UKRSchematic> schematic ) { return schematic && UKRSchematic::GetType( schematic ) == type; };
	mPurchasedSchematics.RemoveAll( IsOfType );
	if( IsOfType( mActiveSchematic ) )
	{
		SetActiveSchematic( nullptr );
	}
	mPaidOffSchematic.RemoveAll( [ & ]( const FSchematicCost& payOff ) { return IsOfType( payOff.Schematic ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Paying

bool AKRSchematicManager::PayOffOnSchematic( TSubclassOf<UKRSchematic> schematic, const TArray<FItemAmount>& amount )
{
	if( !schematic )
	{
		UE_LOG( LogGame, Warning, TEXT( "PayOffOnSchematic failed, schematic was null." ) );
		return false;
	}
	if( FSchematicCost* const PayOff = FindSchematicPayOff( schematic ) )
	{
		// An empty payment is refused only when an entry exists. The first payment creates the
		// entry even if it is empty.
		if( amount.IsEmpty() )
		{
			return false;
		}
		for( const FItemAmount& Paid : amount )
		{
			// Sums by item, so payments of 20 and 30 of one item leave a single entry of 50.
			// Nothing limits the sum to the cost.
			KRItemAmounts::FindOrAdd( PayOff->ItemCost, Paid.ItemClass ).Amount += Paid.Amount;
		}
	}
	else
	{
		mPaidOffSchematic.Add( { schematic, amount } );
	}
	// The server gets no replication callback for its own change, so it notifies its listeners by
	// calling the function itself.
	OnRep_PaidOffOnSchematic();
	return true;
}

void AKRSchematicManager::OnRep_PaidOffOnSchematic() { PaidOffOnSchematicDelegate.Broadcast( this ); }

TArray<FItemAmount> AKRSchematicManager::GetPaidOffCostFor( TSubclassOf<UKRSchematic> schematic ) const
{
	UE_CLOG( !schematic, LogGame, Warning, TEXT( "GetPaidOffCostFor failed, schematic was null." ) );
	const FSchematicCost* const PayOff = FindSchematicPayOff( schematic );
	return PayOff ? PayOff->ItemCost : TArray<FItemAmount>();
}

// Subtracts the payments from the full cost. Items that are paid in full stay in the list with 0,
// and overpaid ones go negative: a cost of 100 with 120 paid leaves -20. Payments in items that
// are not part of the cost are ignored.
TArray<FItemAmount> AKRSchematicManager::GetRemainingCostFor( TSubclassOf<UKRSchematic> schematic ) const
{
	if( !schematic )
	{
		UE_LOG( LogGame, Warning, TEXT( "GetRemainingCostFor failed, schematic was null." ) );
		return {};
	}
	TArray<FItemAmount> Remaining = GetCostFor( schematic );
	for( const FItemAmount& Paid : GetPaidOffCostFor( schematic ) )
	{
		if( FItemAmount* const Due = KRItemAmounts::Find( Remaining, Paid.ItemClass ) )
		{
			Due->Amount -= Paid.Amount;
		}
	}
	return Remaining;
}

bool AKRSchematicManager::IsSchematicPaidOff( TSubclassOf<UKRSchematic> schematic ) const
{
	UE_CLOG( !schematic, LogGame, Warning, TEXT( "IsSchematicPaidOff failed, schematic was null." ) );
	// Overpaid items count as paid, hence the test for 0 or less. A schematic without a cost is
	// paid off from the start, because AllOf is true for an empty list.
	return schematic && Algo::AllOf( GetRemainingCostFor( schematic ), []( const FItemAmount& due ) { return due.Amount <= 0; } );
}

// The pointer leads into the array of payments, so it must not be kept while entries are added or
// removed.
const FSchematicCost* AKRSchematicManager::FindSchematicPayOff( TSubclassOf<UKRSchematic> schematic ) const
{
	return schematic ? mPaidOffSchematic.FindByPredicate( [ schematic ]( const FSchematicCost& payOff ) { return payOff.Schematic == schematic; } ) : nullptr;
}

void AKRSchematicManager::RemoveSchematicPayOff( TSubclassOf<UKRSchematic> schematic )
{
	mPaidOffSchematic.RemoveAllSwap( [ schematic ]( const FSchematicCost& payOff ) { return payOff.Schematic.Get() == schematic.Get(); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// The active milestone and the ship

bool AKRSchematicManager::CanSetAsActiveSchematic( TSubclassOf<UKRSchematic> inSchematic ) const
{
	if( !inSchematic )
	{
		// Clearing is allowed only while something is active. A needless clear therefore returns
		// false and causes no broadcast.
		return mActiveSchematic != nullptr;
	}
	return inSchematic != mActiveSchematic && !IsSchematicPurchased( inSchematic ) && UKRSchematic::GetTechTier( inSchematic ) <= mMaxAllowedTechTier;
}

bool AKRSchematicManager::SetActiveSchematic( TSubclassOf<UKRSchematic> newActiveSchematic )
{
	if( !CanSetAsActiveSchematic( newActiveSchematic ) )
	{
		return false;
	}
	mActiveSchematic = newActiveSchematic;
	OnRep_ActiveSchematic();
	return true;
}

void AKRSchematicManager::OnRep_ActiveSchematic()
{
	if( mActiveSchematic )
	{
		// Keeps the last real milestone, so it can still be read after the active one has been
		// cleared by a grant.
		mLastActiveSchematic = mActiveSchematic;
	}
	mOnActiveSchematicChanged.Broadcast( mActiveSchematic );
}

void AKRSchematicManager::LaunchShip( AKRCharacterPlayer* accessInstigator )
{
	// Asks whether the grant would succeed before the ship leaves. Otherwise the ship could set
	// off while the milestone is refused.
	if( HasAuthority() && mActiveSchematic && IsSchematicPaidOff( mActiveSchematic ) && WouldGrantSchematic( mActiveSchematic, accessInstigator ) )
	{
		// Must be set before the grant, because GrantSchematic clears the active schematic and
		// with it the source of the flight time. A launch at 200 with a flight of 30 seconds lands
		// at 230.
		mShipLandTimeStamp = static_cast<float>( GetServerTime() + UKRSchematic::GetTimeToComplete( mActiveSchematic ) );
		GiveAccessToSchematic( mActiveSchematic, accessInstigator );
	}
}

double AKRSchematicManager::GetServerTime() const { return GetServerTimeOf( GetWorld() ); }

bool AKRSchematicManager::IsShipAtTradingPost() const
{
	// A negative landing time means that no flight is under way. Without a game state the ship
	// also counts as being at the trading post.
	return mShipLandTimeStamp < 0.f || !GetWorld()->GetGameState() || GetServerTime() >= mShipLandTimeStamp;
}

// Goes negative once the ship has landed, so callers that display it must allow for that.
float AKRSchematicManager::GetTimeUntilShipReturn() const { return static_cast<float>( mShipLandTimeStamp - GetServerTime() ); }

void AKRSchematicManager::Tick( float dt )
{
	Super::Tick( dt );

	if( HasAuthority() )
	{
		// Compares with the state of the last tick, so the return is sent once, at the change from
		// away to landed. The launch itself only turns the stored state to false.
		if( !mIsShipAtTradingPost && IsShipAtTradingPost() )
		{
			Multicast_OnShipReturned();
		}
		mIsShipAtTradingPost = IsShipAtTradingPost();
	}
}

// As the body of a multicast call made by the server, this runs on the server and on the connected
// clients.
void AKRSchematicManager::Multicast_OnShipReturned_Implementation() { OnShipReturned(); }

// ---------------------------------------------------------------------------------------------------------------------
// Telemetry

void AKRSchematicManager::SubmitMilestoneTelemetry( TSubclassOf<UKRSchematic> activeSchematic )
{
	if( UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) )
	{
		Telemetry->SetStateString( TEXT( "milestone" ), activeSchematic ? activeSchematic->GetName() : FString( TEXT( "NULL" ) ) );
		// A tier of -1 marks that no milestone is active, in step with the text NULL sent as its
		// name.
		Telemetry->SetStateInteger( TEXT( "milestone_tier" ), activeSchematic ? UKRSchematic::GetTechTier( activeSchematic ) : -1 );
	}
}

void AKRSchematicManager::SubmitUnlockSchematicTelemetry( TSubclassOf<UKRSchematic> schematic ) const
{
	const ESchematicType Type = UKRSchematic::GetType( schematic );
	// Schematics of other types are granted without this event; shop purchases are reported by the
	// resource sink instead.
	if( Type != ESchematicType::EST_Research && Type != ESchematicType::EST_Milestone )
	{
		return;
	}
	SubmitTelemetryEvent( GetWorld(), TEXT( "tech_unlock" ),
		[ & ]( UDJSONObject& event )
		{
			event.AddStringField( TEXT( "tech_type" ), Type == ESchematicType::EST_Research ? TEXT( "mam" ) : TEXT( "milestone" ) );
			event.AddStringField( TEXT( "tech_id" ), schematic->GetName() );
			event.AddIntegerField( TEXT( "tier" ), UKRSchematic::GetTechTier( schematic ) );
			AddPlayDurationField( event, GetWorld() );
		} );
}
