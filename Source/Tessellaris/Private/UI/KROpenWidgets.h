#pragma once

#include "Character/KRCharacterPlayer.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"

/**
 * Returns whether the player has another open widget than this one that disables an input.
 *
 * @param disables the switch of a widget that disables the input, such as mDisablePlayerActions.
 */
inline bool IsDisabledByOtherWidget( const AKRCharacterPlayer& player, const UKRInteractWidget* widget, bool UKRInteractWidget::*disables )
{
	const UKRGameUI* const GameUI = player.GetGameUI();
	return GameUI
		&& GameUI->GetOpenInteractWidgets().ContainsByPredicate(
			[ = ]( const UKRInteractWidget* other ) { return other && other != widget && other->*disables; } );
}
