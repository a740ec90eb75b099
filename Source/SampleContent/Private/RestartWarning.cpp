/*
 * Subscribes to the game state's restart notice when play begins, and shows the remaining time to
 * the local player.
 */
#include "RestartWarning.h"

#include "KRGameState.h"
#include "KRWhenReady.h"
#include "UI/KRGameUI.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( RestartWarning )

void URestartWarning::OnWorldBeginPlay( UWorld& world )
{
	UKRWhenReady::Call( this, [ this ]( AKRGameState& gameState ) { gameState.mOnRestartTimeNotification.AddUniqueDynamic( this, &URestartWarning::Show ); } );
}

void URestartWarning::Show( float secondsLeft )
{
	if( UKRGameUI* const GameUI = UKRGameUI::GetOfLocalPlayer( GetWorld() ) )
	{
		// Rounded before it is split, so that 59.7 gives 1:00 and not 0:60. 125 seconds give 2:05.
		const int32 Seconds = FMath::RoundToInt32( secondsLeft );
		const FText TimeLeft = FText::FromString( FString::Printf( TEXT( "%d:%02d" ), Seconds / 60, Seconds % 60 ) );
		const FText Warning = NSLOCTEXT( "Notifications", "Restart", "The server loads the session anew within {0} minutes. You stay in the game." );
		GameUI->ShowTextNotification( FText::Format( Warning, TimeLeft ) );
	}
}
