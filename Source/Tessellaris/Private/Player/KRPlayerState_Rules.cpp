/*
 * Keeps the rules and personal settings of a player in step between the server, his own machine
 * and the options. The server takes the first rules from the advanced game settings, and from then
 * on the rules of the player state are pushed into those settings on the machine of the local
 * owner. A changed option comes back through its handler to the matching setter, which sends it to
 * the server where needed. The personal settings take the same way from the user settings of the
 * local player, but are not pushed back.
 */
#include "Player/KRPlayerState.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "KRConstants.h"
#include "Player/KRPlayerController.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "Settings/KRGameUserSettings.h"

/** Subscribes a handler to an option, in place of any earlier subscription of the player state to it. */
static void SubscribePlayerToOption(
	IKROptionInterface& options, const TCHAR* key, AKRPlayerState* player, void ( AKRPlayerState::*handler )( FString, FVariant ) )
{
	const FOnOptionUpdated Delegate = FOnOptionUpdated::CreateUObject( player, handler );
	// Removing the handler first lets the setup methods run repeatedly without one change calling
	// it twice.
	options.UnsubscribeToOptionUpdate( key, Delegate );
	options.SubscribeToOptionUpdate( key, Delegate );
}

// ---------------------------------------------------------------------------------------------------------------------
// The rules of the advanced game settings

void AKRPlayerState::SetupPlayerRules()
{
	UKRAdvancedGameSettings* const Settings = GetWorld()->GetSubsystem<UKRAdvancedGameSettings>();
	check( Settings );
	// PostLoadGame sets the same flag, so the rules of a loaded player are not replaced by the
	// defaults of the game.
	if( HasAuthority() && !mPlayerRules.HasInitialized )
	{
		mPlayerRules.HasInitialized = true;
		mPlayerRules.NoBuildCost = Settings->GetBoolOptionValue( KRPlayerRules::NoBuildCost );
		SetFlightMode( Settings->GetBoolOptionValue( KRPlayerRules::FlightMode ) );
		SetGodMode( Settings->GetBoolOptionValue( KRPlayerRules::GodMode ) );
	}
	if( HasLocalNetOwner() )
	{
		// The rules of the player overrule what the settings hold. Pushing comes before
		// subscribing, so on a first setup this push cannot call the handlers.
		PushPlayerRulesToAdvancedGameSettings();
		SubscribePlayerToOption( *Settings, KRPlayerRules::NoBuildCost, this, &AKRPlayerState::OnNoBuildCostUpdated );
		SubscribePlayerToOption( *Settings, KRPlayerRules::FlightMode, this, &AKRPlayerState::OnFlightModeUpdated );
		SubscribePlayerToOption( *Settings, KRPlayerRules::GodMode, this, &AKRPlayerState::OnGodModeUpdated );
	}
}

void AKRPlayerState::PushPlayerRulesToAdvancedGameSettings()
{
	PushRule( KRPlayerRules::NoBuildCost, mPlayerRules.NoBuildCost );
	PushRule( KRPlayerRules::FlightMode, mPlayerRules.FlightMode );
	PushRule( KRPlayerRules::GodMode, mPlayerRules.GodMode );
}

void AKRPlayerState::PushRule( const TCHAR* key, bool value )
{
	// On the server this is false for a remote player, so his rules do not end up in the settings
	// of the host.
	if( HasLocalNetOwner() )
	{
		// The guard puts the earlier value back when the scope ends, so a push inside another push
		// does not clear the flag too soon.
		const TGuardValue<bool> IsPushing( mIsPushingRules, true );
		GetWorld()->GetSubsystem<UKRAdvancedGameSettings>()->ForceSetOptionValue( key, FVariant( value ), this );
	}
}

void AKRPlayerState::StoreRule( bool& rule, const TCHAR* key, bool value )
{
	// The new value is stored before it is pushed. If the option reports it back, the rule already
	// equals it and the exchange ends here: false to true pushes once, and a returning true does
	// nothing.
	if( rule != value )
	{
		rule = value;
		PushRule( key, value );
	}
}

void AKRPlayerState::SetNoBuildCost( bool noBuildCost )
{
	if( ShouldSendRuleToServer() )
	{
		Server_SetNoBuildCost( noBuildCost );
	}
	mPlayerRules.NoBuildCost = noBuildCost;
}

void AKRPlayerState::Server_SetNoBuildCost_Implementation( bool noBuildCost ) { SetNoBuildCost( noBuildCost ); }

void AKRPlayerState::SetFlightMode( bool flightMode )
{
	// Sending does not end the method: the sender also stores the rule and applies it to his own
	// character without waiting for the server.
	if( ShouldSendRuleToServer() )
	{
		Server_SetFlightMode( flightMode );
	}
	StoreRule( mPlayerRules.FlightMode, KRPlayerRules::FlightMode, flightMode );
	// This runs even if the rule has not changed, so a character that came later can still be
	// given the current mode.
	if( AKRCharacterPlayer* const Character = GetPawn<AKRCharacterPlayer>() )
	{
		Character->SetIsFlyingToggleable( flightMode );
	}
}

void AKRPlayerState::Server_SetFlightMode_Implementation( bool flightMode ) { SetFlightMode( flightMode ); }

void AKRPlayerState::SetGodMode( bool godMode )
{
	if( ShouldSendRuleToServer() )
	{
		Server_SetGodMode( godMode );
	}
	StoreRule( mPlayerRules.GodMode, KRPlayerRules::GodMode, godMode );
}

void AKRPlayerState::Server_SetGodMode_Implementation( bool godMode ) { SetGodMode( godMode ); }

// The variant must hold a bool, since FVariant checks the type it is asked for. The key is not
// needed, because each handler serves one option.
void AKRPlayerState::OnNoBuildCostUpdated( FString key, FVariant value ) { SetNoBuildCost( value.GetValue<bool>() ); }

void AKRPlayerState::OnFlightModeUpdated( FString key, FVariant value ) { SetFlightMode( value.GetValue<bool>() ); }

void AKRPlayerState::OnGodModeUpdated( FString key, FVariant value ) { SetGodMode( value.GetValue<bool>() ); }

// ---------------------------------------------------------------------------------------------------------------------
// The player's own user settings

void AKRPlayerState::SetupPlayerSettings()
{
	const AKRPlayerController* const Controller = GetOwningController();
	UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	// User settings belong to a machine, so the server must not apply its own to a remote player.
	if( !Controller || !Controller->IsLocalController() || !Settings )
	{
		return;
	}
	const EPlayerHostilityMode Hostility = EPlayerHostilityMode( uint8( Settings->GetIntOptionValue( KRPlayerRules::CreatureHostilityMode ) ) );
	if( Hostility != mCreatureHostilityMode )
	{
		SetCreatureHostility( Hostility );
	}
	SubscribePlayerToOption( *Settings, KRPlayerRules::CreatureHostilityMode, this, &AKRPlayerState::OnCreatureHostilityModeUpdated );

	SetKeepInventory( EPlayerKeepInventoryMode( uint8( Settings->GetIntOptionValue( KRPlayerRules::KeepInventory ) ) ) );
	SubscribePlayerToOption( *Settings, KRPlayerRules::KeepInventory, this, &AKRPlayerState::OnKeepInventoryUpdated );
}

void AKRPlayerState::SetCreatureHostility( EPlayerHostilityMode hostility )
{
	if( !HasAuthority() )
	{
		Server_SetCreatureHostility( hostility );
	}
	// A byte can hold more than the enum names, and it may come from a client. A value above the
	// last mode is ignored and the old one stays. A mode added after PHM_Retaliate needs a new
	// limit here.
	if( hostility <= EPlayerHostilityMode::PHM_Retaliate )
	{
		mCreatureHostilityMode = hostility;
	}
}

void AKRPlayerState::Server_SetCreatureHostility_Implementation( EPlayerHostilityMode hostility ) { SetCreatureHostility( hostility ); }

void AKRPlayerState::SetKeepInventory( EPlayerKeepInventoryMode keepInventoryMode )
{
	// Unlike the hostility, this mode is not stored by the client that asks for it. Only the
	// branch with authority writes the field, after the same kind of range test.
	if( !HasAuthority() )
	{
		Server_SetKeepInventory( keepInventoryMode );
	}
	else if( keepInventoryMode <= EPlayerKeepInventoryMode::Keep_Everything )
	{
		mKeepInventoryMode = keepInventoryMode;
	}
}

void AKRPlayerState::Server_SetKeepInventory_Implementation( EPlayerKeepInventoryMode keepInventoryMode ) { SetKeepInventory( keepInventoryMode ); }

void AKRPlayerState::OnCreatureHostilityModeUpdated( FString key, FVariant value )
{
	// The option holds an int32 and must be read as one before it is narrowed to the byte of the
	// enum.
	SetCreatureHostility( EPlayerHostilityMode( uint8( value.GetValue<int32>() ) ) );
}

void AKRPlayerState::OnKeepInventoryUpdated( FString key, FVariant value ) { SetKeepInventory( EPlayerKeepInventoryMode( uint8( value.GetValue<int32>() ) ) ); }
