/*
 * Holds the game rules of a session and keeps them in step with the advanced game settings and
 * with the managers that carry them out. When a creative game is first set up, the server reads
 * the starting values from the options, applies them and then subscribes to later option changes.
 * A later change runs through a setter, which applies the rule on the server or sends a remote
 * call from a client. Replication brings the server's values to the clients, whose notifies push
 * them into their own settings. Pushes are dropped until mHasInitialized is true.
 */
#include "KRGameRulesSubsystem.h"

#include "Creature/KRCreatureSubsystem.h"
#include "Engine/World.h"
#include "KRConstants.h"
#include "KRGameRulesRemoteCallObject.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameRulesSubsystem )

// Does nothing when the world has no schematic manager. Callers pass true for checkDependencies
// with alternate and resource sink schematics, and false with milestones and research.
static void UnlockSchematicsByRule( UWorld* world, ESchematicType type, bool checkDependencies )
{
	if( AKRSchematicManager* const Schematics = AKRSchematicManager::Get( world ) )
	{
		Schematics->UnlockAllSchematicsOfType( type, checkDependencies );
	}
}

AKRGameRulesSubsystem::AKRGameRulesSubsystem()
	: mHasInitialized( false )
	, mUnlockInstantAltRecipes( false )
	, mUnlockAllMilestoneSchematics( false )
	, mUnlockAllResourceSinkSchematics( false )
	, mUnlockAllResearchSchematics( false )
	, mDisableArachnidCreatures( false )
	, mNoUnlockCost( false )
{}

AKRGameRulesSubsystem* AKRGameRulesSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mGameRulesSubsystem ); }

AKRGameRulesSubsystem* AKRGameRulesSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mGameRulesSubsystem );
}

AKRGameState* AKRGameRulesSubsystem::GetGameState() const { return GetWorld()->GetGameState<AKRGameState>(); }

IKROptionInterface& AKRGameRulesSubsystem::GetOptions() const
{
	UKRAdvancedGameSettings* const Options = GetWorld()->GetSubsystem<UKRAdvancedGameSettings>();
	// Callers get a reference and do not test it, so a missing settings subsystem has to stop the
	// game here.
	check( Options );
	return *Options;
}

UKRGameRulesRemoteCallObject* AKRGameRulesSubsystem::GetRemoteCallsOfClient() const
{
	// Null on the server, which lets the setters use the result as their test for "a client that
	// has to ask". It can also be null on a client, and then the request is not sent.
	return HasAuthority() ? nullptr : UKRGameRulesRemoteCallObject::Get( GetWorld() );
}

// The flag lives in the game state and not in this class. Without a game state the answer is
// false, so callers that must tell "off" from "unknown" test GetGameState() first.
bool AKRGameRulesSubsystem::GetNoPower() const { return GetGameState() && GetGameState()->GetCheatNoPower(); }

int32 AKRGameRulesSubsystem::GetGamePhaseIndex() const
{
	const AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get( GetWorld() );
	// INDEX_NONE (-1) means that there is no phase manager yet, so it must not be pushed as a
	// phase.
	return Phases ? Phases->GetGamePhaseIndexFromGamePhase( Phases->GetCurrentGamePhase() ) : INDEX_NONE;
}

// ---------------------------------------------------------------------------------------------------------------------
// Start

void AKRGameRulesSubsystem::BeginPlay()
{
	Super::BeginPlay();
	// A client only listens to its options. The rules themselves reach it by replication, so it
	// neither reads starting values nor unlocks anything by itself.
	if( !HasAuthority() )
	{
		SetupBindings();
		return;
	}
	SetupGameRules();
	UnlockPreviouslyUnlockedContent();
}

void AKRGameRulesSubsystem::SetupGameRules()
{
	const AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	// Unlocking needs a schematic manager that has begun play, so the whole setup is tried again
	// on each following tick until it has. If there is no manager at all, the setup goes on
	// without one.
	if( Schematics && !Schematics->HasActorBegunPlay() )
	{
		GetWorld()->GetTimerManager().SetTimerForNextTick( this, &AKRGameRulesSubsystem::SetupGameRules );
		return;
	}
	// The order matters. InitializeGameRules sets mHasInitialized, without which the pushes below
	// would be dropped. The arachnid rule is then applied again, because a game that was already
	// initialized skips the options but its creature subsystem still has to be told. The bindings
	// come last, after the options have taken on the values of the rules.
	InitializeGameRules();
	SetArachnidCreaturesDisabled( mDisableArachnidCreatures );
	PushGameRulesToAdvancedGameSettings();
	SetupBindings();
}

void AKRGameRulesSubsystem::InitializeGameRules()
{
	AKRGameState* const GameState = GetGameState();
	// The options are read only once, and not at all when a game state says that creative mode is
	// off. The flag is still set in that case, because it also opens the way for pushes to the
	// settings.
	if( mHasInitialized || ( GameState && !GameState->IsCreativeModeEnabled() ) )
	{
		mHasInitialized = true;
		return;
	}

	const IKROptionInterface& Options = GetOptions();
	// mHasInitialized is still false during this block, so the setters called here do not write to
	// the options while they are being read. SetupGameRules pushes all the results together
	// afterwards.
	if( Options.GetBoolOptionValue( KRGameRules::UnlockAllResourceSinkSchematics ) )
	{
		UnlockAllResourceSinkSchematics();
	}
	if( Options.GetBoolOptionValue( KRGameRules::UnlockAllResearchSchematics ) )
	{
		UnlockAllResearchSchematics();
	}
	if( Options.GetBoolOptionValue( KRGameRules::DisableArachnidCreatures ) )
	{
		SetArachnidCreaturesDisabled( true );
	}
	mStartingTier = Options.GetIntOptionValue( KRGameRules::StartingTier );
	ApplyStartingTier();
	SetGamePhase( Options.GetIntOptionValue( KRGameRules::SetGamePhase ) );
	mNoUnlockCost = Options.GetBoolOptionValue( KRGameRules::NoUnlockCost );
	if( GameState && Options.GetBoolOptionValue( KRGameRules::NoPower ) )
	{
		// Only ever switched on here. An option that is off leaves a flag that is already set in
		// the game state as it is.
		GameState->SetCheatNoPower( true );
	}
	UnlockInstantAltRecipes( Options.GetBoolOptionValue( KRGameRules::UnlockInstantAltRecipes ) );
	mHasInitialized = true;
}

void AKRGameRulesSubsystem::ApplyStartingTier()
{
	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	// A starting tier of 0 or below means that nothing is unlocked in advance.
	if( !Schematics || mStartingTier <= 0 )
	{
		return;
	}
	Schematics->UnlockSchematicsUpToTier( mStartingTier );
	// A tier above the highest available one counts as "all tiers". If the highest is 9, a
	// starting tier of 10 sets the flag, while 9 unlocks the same tiers but leaves it false.
	if( mStartingTier > Schematics->GetHighestAvailableTechTier() )
	{
		mUnlockAllMilestoneSchematics = true;
	}
}

void AKRGameRulesSubsystem::UnlockPreviouslyUnlockedContent()
{
	// Repeats the unlocks for rules that are already on when play begins, so that schematics which
	// were not there at the first unlock are covered too. Rules that are off are skipped, since
	// the unlock methods would turn them on.
	if( mUnlockAllMilestoneSchematics )
	{
		UnlockAllMileStoneSchematics();
	}
	if( mUnlockAllResearchSchematics )
	{
		UnlockAllResearchSchematics();
	}
	if( mUnlockAllResourceSinkSchematics )
	{
		UnlockAllResourceSinkSchematics();
	}
	if( mUnlockInstantAltRecipes )
	{
		UnlockInstantAltRecipes( true );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Setters

void AKRGameRulesSubsystem::SetNoUnlockCost( bool enabled )
{
	// The rule is stored before it is pushed. The handler made by BindRule compares the option
	// with the rule, and with the old value still in place it would take the push for a new change
	// and call this setter again.
	mNoUnlockCost = enabled;
	if( UKRGameRulesRemoteCallObject* const RemoteCalls = GetRemoteCallsOfClient() )
	{
		RemoteCalls->Server_SetNoUnlockCost( enabled );
	}
	PushSwitchedRule( KRGameRules::NoUnlockCost, enabled );
}

void AKRGameRulesSubsystem::SetNoPower( bool enabled )
{
	if( AKRGameState* const GameState = GetGameState() )
	{
		// A client changes its own copy of the flag at once and then asks the server. If the
		// server ends up with another value, OnRep_ConfirmedRules puts the copy right.
		GameState->SetCheatNoPower( enabled );
	}
	if( UKRGameRulesRemoteCallObject* const RemoteCalls = GetRemoteCallsOfClient() )
	{
		RemoteCalls->Server_SetNoPower( enabled );
	}
	PushSwitchedRule( KRGameRules::NoPower, enabled );
}

void AKRGameRulesSubsystem::UnlockInstantAltRecipes( bool enabled )
{
	mUnlockInstantAltRecipes = enabled;
	// Switching the rule off on the server only clears the flag, and schematics that are already
	// unlocked stay so. The else branch then finds no remote call object, because
	// GetRemoteCallsOfClient returns null with authority. A client sends both on and off.
	if( HasAuthority() && enabled )
	{
		UnlockSchematicsByRule( GetWorld(), ESchematicType::EST_Alternate, true );
	}
	else if( UKRGameRulesRemoteCallObject* const RemoteCalls = GetRemoteCallsOfClient() )
	{
		RemoteCalls->Server_UnlockInstantAltRecipes( enabled );
	}
	PushSwitchedRule( KRGameRules::UnlockInstantAltRecipes, enabled );
}

void AKRGameRulesSubsystem::SetArachnidCreaturesDisabled( bool disabled )
{
	mDisableArachnidCreatures = disabled;
	// The creature subsystem is looked up only with authority, so a client always takes the else
	// branch. A server without that subsystem takes neither and just keeps the flag.
	if( AKRCreatureSubsystem* const Creatures = HasAuthority() ? AKRCreatureSubsystem::Get( GetWorld() ) : nullptr )
	{
		Creatures->SetArachnidCreaturesDisabled( disabled, ECreatureReplaceAction::DESTROY );
	}
	else if( UKRGameRulesRemoteCallObject* const RemoteCalls = GetRemoteCallsOfClient() )
	{
		RemoteCalls->Server_SetArachnidCreaturesDisabled( disabled );
	}
	PushSwitchedRule( KRGameRules::DisableArachnidCreatures, disabled );
}

void AKRGameRulesSubsystem::SetGamePhase( int32 gamePhase )
{
	// Unlike the other setters, this one changes nothing on a client and pushes nothing there. The
	// phase belongs to the phase manager, so the client only sends its request. On the server an
	// index that the manager refuses leaves the setting untouched.
	AKRGamePhaseManager* const Phases = HasAuthority() ? AKRGamePhaseManager::Get( GetWorld() ) : nullptr;
	if( Phases && Phases->SetGamePhaseFromGamePhaseIndex( gamePhase ) )
	{
		PushGameRuleToAdvancedGameSettings( KRGameRules::SetGamePhase, FVariant( gamePhase ) );
	}
	else if( UKRGameRulesRemoteCallObject* const RemoteCalls = GetRemoteCallsOfClient() )
	{
		RemoteCalls->Server_SetGamePhase( gamePhase );
	}
}

void AKRGameRulesSubsystem::UnlockAllMileStoneSchematics()
{
	// The unlock is one way, as no method sets the flag back to false. That is why it is pushed
	// directly and not through PushSwitchedRule, whose counter serves the rules that can be
	// switched both ways.
	mUnlockAllMilestoneSchematics = true;
	if( HasAuthority() )
	{
		UnlockSchematicsByRule( GetWorld(), ESchematicType::EST_Milestone, false );
		// With every milestone unlocked, the onboarding is skipped as well. This too happens only
		// on the server.
		if( AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() ) )
		{
			Tutorial->SkipOnboarding();
		}
	}
	else if( UKRGameRulesRemoteCallObject* const RemoteCalls = GetRemoteCallsOfClient() )
	{
		RemoteCalls->Server_UnlockAllMileStoneSchematics();
	}
	PushGameRuleToAdvancedGameSettings( KRGameRules::GiveAllTiers, FVariant( true ) );
}

void AKRGameRulesSubsystem::UnlockAllResearchSchematics()
{
	mUnlockAllResearchSchematics = true;
	if( HasAuthority() )
	{
		// Research has two parts, the trees in the research manager and the schematics in the
		// schematic manager. A missing research manager does not keep the schematics from being
		// unlocked.
		if( AKRResearchManager* const Research = AKRResearchManager::Get( GetWorld() ) )
		{
			Research->UnlockAllResearchTrees();
		}
		UnlockSchematicsByRule( GetWorld(), ESchematicType::EST_Research, false );
	}
	else if( UKRGameRulesRemoteCallObject* const RemoteCalls = GetRemoteCallsOfClient() )
	{
		RemoteCalls->Server_UnlockAllResearchSchematics();
	}
	PushGameRuleToAdvancedGameSettings( KRGameRules::UnlockAllResearchSchematics, FVariant( true ) );
}

void AKRGameRulesSubsystem::UnlockAllResourceSinkSchematics()
{
	mUnlockAllResourceSinkSchematics = true;
	if( HasAuthority() )
	{
		UnlockSchematicsByRule( GetWorld(), ESchematicType::EST_ResourceSink, true );
	}
	else if( UKRGameRulesRemoteCallObject* const RemoteCalls = GetRemoteCallsOfClient() )
	{
		RemoteCalls->Server_UnlockAllResourceSinkSchematics();
	}
	PushGameRuleToAdvancedGameSettings( KRGameRules::UnlockAllResourceSinkSchematics, FVariant( true ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Options

template<class T> void AKRGameRulesSubsystem::BindRule( const TCHAR* key, TFunction<T()> getRule, TFunction<void( T )> onChange )
{
	// A pushed value always equals its rule and is ignored here. Otherwise a client would send every replicated value back to the server.
	const auto OnOptionUpdated = [ getRule, onChange ]( FString, FVariant value )
	{
		// FVariant::GetValue asserts when the stored type differs, so T has to be the type that
		// the option holds: int32 for the game phase and bool for the other rules.
		if( value.GetValue<T>() != getRule() )
		{
			onChange( value.GetValue<T>() );
		}
	};
	// The weak lambda no longer runs once this actor is gone. The getters and handlers passed in
	// depend on that, because they capture a plain this pointer.
	GetOptions().SubscribeToOptionUpdate( key, FOnOptionUpdated::CreateWeakLambda( this, OnOptionUpdated ) );
}

void AKRGameRulesSubsystem::SetupBindings()
{
	// Wraps an unlock method so that switching the option off has no effect. If the rule is true
	// and the option changes to false, the two differ and the handler is called with false, but
	// there is nothing to undo. The inner lambda captures by value because it outlives this
	// function.
	const auto OnlyWhenOn = [ this ]( void ( AKRGameRulesSubsystem::*unlock )() )
	{
		return [ this, unlock ]( bool isOn )
		{
			if( isOn )
			{
				( this->*unlock )();
			}
		};
	};
	// The type is given explicitly because a lambda cannot be deduced as a TFunction.
	BindRule<bool>(
		KRGameRules::GiveAllTiers, [ this ]() -> bool { return mUnlockAllMilestoneSchematics; },
		OnlyWhenOn( &AKRGameRulesSubsystem::UnlockAllMileStoneSchematics ) );
	BindRule<bool>(
		KRGameRules::UnlockAllResourceSinkSchematics, [ this ]() -> bool { return mUnlockAllResourceSinkSchematics; },
		OnlyWhenOn( &AKRGameRulesSubsystem::UnlockAllResourceSinkSchematics ) );
	BindRule<bool>(
		KRGameRules::UnlockAllResearchSchematics, [ this ]() -> bool { return mUnlockAllResearchSchematics; },
		OnlyWhenOn( &AKRGameRulesSubsystem::UnlockAllResearchSchematics ) );
	BindRule<bool>(
		KRGameRules::UnlockInstantAltRecipes, [ this ]() -> bool { return mUnlockInstantAltRecipes; },
		[ this ]( bool isOn ) { UnlockInstantAltRecipes( isOn ); } );
	BindRule<bool>( KRGameRules::NoUnlockCost, [ this ]() -> bool { return mNoUnlockCost; }, [ this ]( bool isOn ) { SetNoUnlockCost( isOn ); } );
	BindRule<bool>( KRGameRules::NoPower, [ this ]() { return GetNoPower(); }, [ this ]( bool isOn ) { SetNoPower( isOn ); } );
	BindRule<bool>(
		KRGameRules::DisableArachnidCreatures, [ this ]() -> bool { return mDisableArachnidCreatures; },
		[ this ]( bool isOn ) { SetArachnidCreaturesDisabled( isOn ); } );
	BindRule<int32>( KRGameRules::SetGamePhase, [ this ]() { return GetGamePhaseIndex(); }, [ this ]( int32 index ) { SetGamePhase( index ); } );
}

void AKRGameRulesSubsystem::PushGameRuleToAdvancedGameSettings( const FString& key, FVariant value )
{
	// Before initialization the fields hold only their defaults, and pushing them would overwrite
	// the starting options that the server has yet to read. On a client the flag arrives by
	// replication.
	if( mHasInitialized )
	{
		GetOptions().ForceSetOptionValue( key, value, this );
	}
}

void AKRGameRulesSubsystem::PushGameRulesToAdvancedGameSettings()
{
	const auto Push = [ this ]( const TCHAR* key, bool value ) { PushGameRuleToAdvancedGameSettings( key, FVariant( value ) ); };
	Push( KRGameRules::UnlockInstantAltRecipes, mUnlockInstantAltRecipes );
	Push( KRGameRules::GiveAllTiers, mUnlockAllMilestoneSchematics );
	Push( KRGameRules::UnlockAllResourceSinkSchematics, mUnlockAllResourceSinkSchematics );
	Push( KRGameRules::UnlockAllResearchSchematics, mUnlockAllResearchSchematics );
	Push( KRGameRules::NoUnlockCost, mNoUnlockCost );
	Push( KRGameRules::DisableArachnidCreatures, mDisableArachnidCreatures );
	// The last two rules are read from other objects, which may not exist yet on a client. Pushing
	// then would put false or -1 into the settings as if they were real values.
	if( GetGameState() )
	{
		Push( KRGameRules::NoPower, GetNoPower() );
	}
	if( AKRGamePhaseManager::Get( GetWorld() ) )
	{
		PushGameRuleToAdvancedGameSettings( KRGameRules::SetGamePhase, FVariant( GetGamePhaseIndex() ) );
	}
}

void AKRGameRulesSubsystem::PushSwitchedRule( const TCHAR* key, bool value )
{
	if( HasAuthority() )
	{
		// The counter makes mConfirmedRules differ even when the rule values end up as they were.
		// Say a client switches a rule on and the server switches it on and off again before the
		// next update: the values match those last sent, but the counter has gone from 4 to 6. The
		// struct is sent, and the client learns that its own "on" no longer holds.
		++mConfirmedRules.NumChanges;
	}
	PushGameRuleToAdvancedGameSettings( key, FVariant( value ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Replication

void AKRGameRulesSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRGameRulesSubsystem, mHasInitialized );
	DOREPLIFETIME( AKRGameRulesSubsystem, mUnlockInstantAltRecipes );
	DOREPLIFETIME( AKRGameRulesSubsystem, mUnlockAllMilestoneSchematics );
	DOREPLIFETIME( AKRGameRulesSubsystem, mUnlockAllResourceSinkSchematics );
	DOREPLIFETIME( AKRGameRulesSubsystem, mUnlockAllResearchSchematics );
	DOREPLIFETIME( AKRGameRulesSubsystem, mDisableArachnidCreatures );
	DOREPLIFETIME( AKRGameRulesSubsystem, mNoUnlockCost );
	DOREPLIFETIME( AKRGameRulesSubsystem, mConfirmedRules );
}

// Runs on the server before the properties are compared for sending, so the struct goes out with
// the values of that moment.
void AKRGameRulesSubsystem::PreReplication( IRepChangedPropertyTracker& ChangedPropertyTracker )
{
	Super::PreReplication( ChangedPropertyTracker );

	// The values are taken here and not in the setters, because a cheat changes the game state's flag directly.
	mConfirmedRules.UnlockInstantAltRecipes = mUnlockInstantAltRecipes;
	mConfirmedRules.DisableArachnidCreatures = mDisableArachnidCreatures;
	mConfirmedRules.NoUnlockCost = mNoUnlockCost;
	mConfirmedRules.NoPower = GetNoPower();
}

void AKRGameRulesSubsystem::OnRep_GameRules() { PushGameRulesToAdvancedGameSettings(); }

void AKRGameRulesSubsystem::OnRep_NoUnlockCost() { PushGameRulesToAdvancedGameSettings(); }

void AKRGameRulesSubsystem::OnRep_ConfirmedRules()
{
	const FKRConfirmedGameRules& Confirmed = mConfirmedRules;
	// The local values can already match, for instance when the server has confirmed a change that
	// this client made itself. The casts to bool put both sides into the same type for the
	// comparison.
	if( Confirmed.UnlockInstantAltRecipes == bool( mUnlockInstantAltRecipes ) && Confirmed.DisableArachnidCreatures == bool( mDisableArachnidCreatures )
		&& Confirmed.NoUnlockCost == bool( mNoUnlockCost ) && Confirmed.NoPower == GetNoPower() )
	{
		return; // A push would discard the changes that the player has not applied yet.
	}
	// The server's values win over the local ones. They are assigned directly, because the setters
	// would send each of them back to the server as a new request.
	mUnlockInstantAltRecipes = Confirmed.UnlockInstantAltRecipes;
	mDisableArachnidCreatures = Confirmed.DisableArachnidCreatures;
	mNoUnlockCost = Confirmed.NoUnlockCost;
	if( AKRGameState* const GameState = GetGameState() )
	{
		// The game state is a separate actor whose own copy of this flag may arrive earlier or
		// later, so it is set here before the push reads it through GetNoPower.
		GameState->SetCheatNoPower( Confirmed.NoPower );
	}
	PushGameRulesToAdvancedGameSettings();
}

// ---------------------------------------------------------------------------------------------------------------------
// Debugging

void AKRGameRulesSubsystem::GetDebugOverlayData( TArray<FString>& out_debugOverlayData ) const
{
	const auto ToText = []( bool isOn ) { return isOn ? TEXT( "True" ) : TEXT( "False" ); };
	out_debugOverlayData.Add( FString::Printf( TEXT( "Game Rules (%s)" ), mHasInitialized ? TEXT( "Initialized" ) : TEXT( "Not Initialized" ) ) );
	out_debugOverlayData.Add( FString::Printf( TEXT( "\tGive All Tiers: %s" ), ToText( mUnlockAllMilestoneSchematics ) ) );
	out_debugOverlayData.Add( FString::Printf( TEXT( "\tGive All Shop Unlocks: %s" ), ToText( mUnlockAllResourceSinkSchematics ) ) );
	out_debugOverlayData.Add( FString::Printf( TEXT( "\tGive All Research: %s" ), ToText( mUnlockAllResearchSchematics ) ) );
	out_debugOverlayData.Add( FString::Printf( TEXT( "\tUnlock Alternative Recipes Instantly: %s" ), ToText( mUnlockInstantAltRecipes ) ) );
	out_debugOverlayData.Add( FString::Printf( TEXT( "\tNo Unlock Cost: %s" ), ToText( mNoUnlockCost ) ) );
	out_debugOverlayData.Add( FString::Printf( TEXT( "\tDisable Arachnid Creatures: %s" ), ToText( mDisableArachnidCreatures ) ) );
	// Without a game state the line is left out, since GetNoPower would report false for a value
	// that is not known.
	if( GetGameState() )
	{
		out_debugOverlayData.Add( FString::Printf( TEXT( "\tNo Power: %s" ), ToText( GetNoPower() ) ) );
	}
}
