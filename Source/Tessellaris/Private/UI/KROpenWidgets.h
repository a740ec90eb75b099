#pragma once

#include "Character/KRCharacterPlayer.h"
#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"

/**
 * Returns whether the player has an open widget that disables an input.
 *
 * @param disables the switch of a widget that disables the input, such as mDisablePlayerActions.
 */
inline bool IsDisabledByOpenWidget( const AKRCharacterPlayer& player, bool UKRInteractWidget::* disables )
{
	const UKRGameUI* const GameUI = player.GetGameUI();
	return GameUI && GameUI->GetOpenInteractWidgets().ContainsByPredicate( [ = ]( const UKRInteractWidget* widget ) { return widget && widget->*disables; } );
}

/** Binds the keys for the player's actions and for changing his tools, unless he has left his body, takes photos, or has a widget open that disables them. */
inline void UpdateActionContexts( AKRCharacterPlayer& player, bool isLocallyPossessed )
{
	const AKRPlayerController* const PlayerController = player.GetKRPlayerController();
	const bool CanAct = isLocallyPossessed && !( PlayerController && PlayerController->GetIsPhotoMode() );
	player.SetMappingContextEnabled( EPlayerMappingContextCategory::Actions, CanAct && !player.IsInteractWidgetOpen() );
	player.SetMappingContextEnabled(
		EPlayerMappingContextCategory::EquipmentHandling, CanAct && !IsDisabledByOpenWidget( player, &UKRInteractWidget::mDisablePlayerEquipmentManagement ) );
}
