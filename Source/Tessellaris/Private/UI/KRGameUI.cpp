#include "UI/KRGameUI.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Narrative/KRMessage.h"
#include "Narrative/KRStorySubsystem.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGameUI)

UKRGameUI* UKRGameUI::GetOfLocalPlayer( const UWorld* world )
{
	const UGameInstance* const GameInstance = world ? world->GetGameInstance() : nullptr;
	const APlayerController* const Player = GameInstance ? GameInstance->GetFirstLocalPlayerController( world ) : nullptr;
	const AKRHUD* const HUD = Player ? Player->GetHUD<AKRHUD>() : nullptr;
	return HUD ? HUD->GetGameUI() : nullptr;
}

void UKRGameUI::AddPendingMessages( const TArray<UKRMessage*>& messages )
{
	UWorld* const World = GetWorld();
	const APlayerController* const Player = World->GetGameInstance()->GetFirstLocalPlayerController( World );
	AKRPlayerState* const State = Player ? Player->GetPlayerState<AKRPlayerState>() : nullptr;
	if( !State )
	{
		UE_LOG( LogNarrative, Warning, TEXT( "%s: no valid playerstate exists" ), TEXT( "AddPendingMessages" ) );
		return;
	}
	for( UKRMessage* const Message : messages )
	{
		if( !Message )
		{
			UE_LOG( LogNarrative, Warning, TEXT( "%s: skipping a null message" ), TEXT( "AddPendingMessages" ) );
			continue;
		}
		mPlayedMessages.Add( Message, World->GetTimeSeconds() );
		State->MarkMessageAsPlayed( Message );
		if( AKRStorySubsystem* const Story = AKRStorySubsystem::Get( World ) )
		{
			Story->OnLocalPlayerMessageFinished( Message );
		}
	}
}

void UKRGameUI::AddInteractWidget( UKRInteractWidget* widgetToAdd )
{
	if( widgetToAdd )
	{
		mInteractWidgetStack.Add( widgetToAdd );
	}
}

void UKRGameUI::RemoveInteractWidget( UKRInteractWidget* widgetToRemove ) { mInteractWidgetStack.Remove( widgetToRemove ); }

UKRInteractWidget* UKRGameUI::GetInteractWidgetOfClass( TSubclassOf<UKRInteractWidget> interactWidgetClass ) const
{
	for( UKRInteractWidget* const Widget : mInteractWidgetStack )
	{
		if( Widget && interactWidgetClass && Widget->IsA( interactWidgetClass ) )
		{
			return Widget;
		}
	}
	return nullptr;
}
