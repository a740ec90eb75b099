/*
 * Lets a player change the color presets and default swatches that the game state holds. Without
 * authority a setter only forwards its arguments to its Server_ counterpart, which calls the same
 * setter again on the server. The change itself is made in the branch with authority, so its
 * checks hold for a host and a remote player alike.
 */
#include "Player/KRPlayerController.h"

#include "Engine/World.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Factory/KRSwatchGroup.h"
#include "KRFiniteNumbers.h"
#include "KRGameState.h"

void AKRPlayerController::AddPlayerColorPreset( FText presetName, FLinearColor color )
{
	// Rebuilding the text from a cut string leaves plain text without localization data. This runs
	// before the authority test, so the server cuts a received name again.
	const FText PlainName = FText::FromString( presetName.ToString().Left( MaxColorPresetNameLength ) );
	if( !HasAuthority() )
	{
		Server_AddPlayerColorPreset( PlainName, color );
		return;
	}
	AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	// A full list refuses the new preset instead of dropping an old one. Colors with a NaN or
	// infinite channel are refused as well.
	if( GameState && AreNumbersFinite( color ) && GameState->GetPlayerColorPresets().Num() < MaxColorPresets )
	{
		GameState->AddPlayerColorPreset( PlainName, color );
	}
}

void AKRPlayerController::RemovePlayerColorPresetAtIndex( int32 index )
{
	if( !HasAuthority() )
	{
		Server_RemovePlayerColorPresetAtIndex( index );
	}
	else if( AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>() )
	{
		GameState->RemovePlayerColorPresetAtIndex( index );
	}
}

void AKRPlayerController::SetDefaultSwatchForBuildableGroup(
	TSubclassOf<UKRSwatchGroup> swatchGroup, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> newSwatch )
{
	if( !HasAuthority() )
	{
		Server_SetDefaultSwatchForBuildableGroup( swatchGroup, newSwatch );
	}
	else if( AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>(); GameState && swatchGroup )
	{
		// Only the group has to be set; a null newSwatch is passed on.
		GameState->SetDefaultSwatchForBuildableGroup( swatchGroup, newSwatch );
	}
}

// A name of any other kind is replaced by an empty one, and the color is still added.
void AKRPlayerController::Server_AddPlayerColorPreset_Implementation( const FText& presetName, FLinearColor color )
{
	// A few hundred bytes of nested format patterns can expand to gigabytes, so such a text must not even be read.
	AddPlayerColorPreset( presetName.IsInitializedFromString() ? presetName : FText::GetEmpty(), color );
}

void AKRPlayerController::Server_RemovePlayerColorPresetAtIndex_Implementation( int32 index ) { RemovePlayerColorPresetAtIndex( index ); }

void AKRPlayerController::Server_SetDefaultSwatchForBuildableGroup_Implementation(
	TSubclassOf<UKRSwatchGroup> swatchGroup, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> newSwatch )
{
	SetDefaultSwatchForBuildableGroup( swatchGroup, newSwatch );
}
