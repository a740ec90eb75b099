/*
 * Switches the gamepad-driven cursor on and off for a player. Switching on does nothing while the
 * controller UI is shown, whereas switching off has no such condition.
 */
#include "UI/KRVirtualCursorFunctionLibrary.h"

#include "KRBlueprintFunctionLibrary.h"
#include "UI/KRGamepadCursor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVirtualCursorFunctionLibrary )

void UKRVirtualCursorFunctionLibrary::EnableVirtualCursor( APlayerController* playerController )
{
	if( !UKRBlueprintFunctionLibrary::ShouldShowControllerUI() )
	{
		FKRGamepadCursor::EnableAnalogCursor( playerController, nullptr );
	}
}

void UKRVirtualCursorFunctionLibrary::DisableVirtualCursor( APlayerController* playerController ) { FKRGamepadCursor::DisableAnalogCursor( playerController ); }
