/*
 * Answers a player who looks at, paints or uses a building, and tracks the players registered as
 * interacting with it. The look and aim handlers all draw through the outline component of the
 * character concerned. Registration keeps mInteractingPlayers and, if
 * mInteractionRegisterPlayerWithCircuit is set, the connected power circuits informed. When a
 * circuit is replaced, MoveInteractingPlayersFromCircuit carries the players over.
 */
#include "Buildables/KRBuildable.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Rendering/KROutlineComponent.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"

void AKRBuildable::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	out_useState.SetUseState( UKRUseState_Valid::StaticClass() );
}

void AKRBuildable::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// A dismantled building can still exist for a while as it dissolves, but its screen no longer
	// opens.
	if( AKRHUD* const HUD = AKRHUD::GetOfLocalPawn( *byCharacter ); HUD && mInteractWidgetClass && !mIsDismantled )
	{
		HUD->OpenInteractUI( mInteractWidgetClass, this );
	}
}

void AKRBuildable::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( !mIsDismantled && !AKRHUD::IsInTavriMode( *byCharacter ) )
	{
		ShowOutlineFor( byCharacter, EOutlineColor::OC_USABLE );
	}
}

// Unlike the start handlers, the stop handlers do not test mIsDismantled, so an outline drawn
// before the dismantling can still be removed.
void AKRBuildable::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) { HideOutlineFor( byCharacter ); }

void AKRBuildable::StartIsLookedAtForConnection( AKRCharacterPlayer* byCharacter, UKRCircuitConnectionComponent* overlappingConnection )
{
	if( !mIsDismantled )
	{
		ShowOutlineFor( byCharacter, EOutlineColor::OC_HOLOGRAMLINE );
	}
}

void AKRBuildable::StopIsLookedAtForConnection( AKRCharacterPlayer* byCharacter ) { HideOutlineFor( byCharacter ); }

void AKRBuildable::StartIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter, bool isValid )
{
	if( !mIsDismantled && byCharacter && !AKRHUD::IsInTavriMode( *byCharacter ) )
	{
		ShowOutlineFor( byCharacter, isValid ? EOutlineColor::OC_HOLOGRAMLINE : EOutlineColor::OC_RED );
	}
}

void AKRBuildable::StopIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter ) { HideOutlineFor( byCharacter ); }

// Does nothing for a null character or one without an outline component.
void AKRBuildable::ShowOutlineFor( const AKRCharacterPlayer* character, EOutlineColor color )
{
	if( UKROutlineComponent* const Outline = character ? character->GetOutline() : nullptr )
	{
		Outline->ShowOutline( this, color, true, false );
	}
}

void AKRBuildable::HideOutlineFor( const AKRCharacterPlayer* character )
{
	if( UKROutlineComponent* const Outline = character ? character->GetOutline() : nullptr )
	{
		Outline->HideOutline( this );
	}
}

FText AKRBuildable::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	const FText KeyName = KRUseKey::GetName( byCharacter );
	// The arguments are ordered: {0} in the pattern is the key name and {1} the building's name.
	return FText::Format( LOCTABLE( "Buildables_UI", "Buildables/LookAtDescription/DefaultConfigure/Pattern" ), KeyName, mDisplayName );
}

void AKRBuildable::RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	check( player );
	// Returning here also keeps the circuits from being told twice about the same player.
	if( mInteractingPlayers.Contains( player ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s::RegisterInteractingPlayer, '%s' is already registered." ), *GetName(), *player->GetName() );
		return;
	}

	// A player who disconnects with the screen open never unregisters.
	for( int32 Index = mInteractingPlayers.Num() - 1; Index >= 0; --Index )
	{
		if( !IsValid( mInteractingPlayers[ Index ] ) )
		{
			UE_LOG( LogFactory, Warning, TEXT( "%s::RegisterInteractingPlayer, invalid player '%s' found in list, forgot to unregister?" ), *GetName(),
				*GetNameSafe( mInteractingPlayers[ Index ] ) );
			// Walking from the end makes removal safe for the loop: with four entries, removing
			// index 2 moves only index 3, which has been checked already.
			mInteractingPlayers.RemoveAt( Index );
		}
	}

	UE_LOG( LogFactory, Verbose, TEXT( "%s::RegisterInteractingPlayer, register '%s'." ), *GetName(), *player->GetName() );
	mInteractingPlayers.Add( player );
	RegisterInteractingPlayerWithCircuit( player );

	if( mToggleDormancyOnInteraction )
	{
		// An awake actor keeps replicating its changes to the player who has just registered.
		SetNetDormancy( DORM_Awake );
	}
	if( mForceNetUpdateOnRegisterPlayer )
	{
		// Asks for an update soon instead of waiting for the next scheduled one.
		ForceNetUpdate();
	}
}

void AKRBuildable::UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	check( player );
	UE_LOG( LogFactory, Verbose, TEXT( "%s::UnregisterInteractingPlayer, unregister '%s'." ), *GetName(), *player->GetName() );
	const int32 NumRemoved = mInteractingPlayers.Remove( player );
	// The circuits are told even if the player was not in the list; that case only adds a warning
	// below.
	UnregisterInteractingPlayerWithCircuit( player );

	if( NumRemoved == 0 )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s::UnregisterInteractingPlayer, '%s' is not registered." ), *GetName(), *player->GetName() );
	}
	if( mForceNetUpdateOnRegisterPlayer )
	{
		ForceNetUpdate();
	}
}

/** Calls a member function with the player on the circuit of every power connection that has one. */
static void TellPowerCircuitsOfPlayer( const AKRBuildable* buildable, void ( UKRCircuit::*function )( AKRCharacterPlayer* ), AKRCharacterPlayer* player )
{
	// Goes by connection, not by circuit, so a circuit reached through two connections gets the
	// call twice.
	for( const UKRPowerConnectionComponent* Connection : TInlineComponentArray<UKRPowerConnectionComponent*>( buildable ) )
	{
		if( UKRCircuit* const Circuit = Connection->GetPowerCircuit() )
		{
			( Circuit->*function )( player );
		}
	}
}

void AKRBuildable::RegisterInteractingPlayerWithCircuit( AKRCharacterPlayer* player )
{
	if( mInteractionRegisterPlayerWithCircuit )
	{
		TellPowerCircuitsOfPlayer( this, &UKRCircuit::RegisterInteractingPlayer, player );
	}
}

void AKRBuildable::UnregisterInteractingPlayerWithCircuit( AKRCharacterPlayer* player )
{
	if( mInteractionRegisterPlayerWithCircuit )
	{
		TellPowerCircuitsOfPlayer( this, &UKRCircuit::UnregisterInteractingPlayer, player );
	}
}

// Call this once the connections already lead to the new circuit, because registering looks up
// their current circuits. A null former circuit is allowed and only skips the unregistering.
void AKRBuildable::MoveInteractingPlayersFromCircuit( UKRCircuit* formerCircuit )
{
	for( AKRCharacterPlayer* Player : mInteractingPlayers )
	{
		if( formerCircuit && mInteractionRegisterPlayerWithCircuit )
		{
			formerCircuit->UnregisterInteractingPlayer( Player );
		}
		RegisterInteractingPlayerWithCircuit( Player );
	}
}

// Goes through the player controllers known to this world and passes over those without a HUD or
// game UI.
void AKRBuildable::CloseAllInteractUIsWithBuildable() const
{
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		const AKRHUD* const HUD = It->IsValid() ? It->Get()->GetHUD<AKRHUD>() : nullptr;
		UKRGameUI* const GameUI = HUD ? HUD->GetGameUI() : nullptr;
		// Stays empty without a game UI, so the loop below never uses a null GameUI. Collecting
		// the widgets first also means that popping one does not disturb the list being walked.
		TArray<UKRInteractWidget*> Widgets;
		if( GameUI )
		{
			GameUI->GetInteractWidgetsOfInteractObject( this, Widgets );
		}
		for( UKRInteractWidget* const Widget : Widgets )
		{
			GameUI->PopWidget( Widget );
		}
	}
}
