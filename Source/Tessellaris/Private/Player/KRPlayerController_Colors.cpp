#include "Player/KRPlayerController.h"

#include "Engine/World.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Factory/KRSwatchGroup.h"
#include "KRGameState.h"
#include "KRFiniteColors.h"

void AKRPlayerController::AddPlayerColorPreset( FText presetName, FLinearColor color )
{
	if( !HasAuthority() )
	{
		Server_AddPlayerColorPreset( presetName, color );
		return;
	}
	AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	if( GameState && AreColorsFinite( { color } ) && GameState->GetPlayerColorPresets().Num() < MaxColorPresets )
	{
		GameState->AddPlayerColorPreset( presetName, color );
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
		GameState->SetDefaultSwatchForBuildableGroup( swatchGroup, newSwatch );
	}
}

void AKRPlayerController::Server_AddPlayerColorPreset_Implementation( const FText& presetName, FLinearColor color )
{
	AddPlayerColorPreset( presetName, color );
}

void AKRPlayerController::Server_RemovePlayerColorPresetAtIndex_Implementation( int32 index ) { RemovePlayerColorPresetAtIndex( index ); }

void AKRPlayerController::Server_SetDefaultSwatchForBuildableGroup_Implementation(
	TSubclassOf<UKRSwatchGroup> swatchGroup, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> newSwatch )
{
	SetDefaultSwatchForBuildableGroup( swatchGroup, newSwatch );
}
