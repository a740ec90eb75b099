#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Narrative/KRMessage.h"
#include "Narrative/KRStorySubsystem.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "UI/KRGameUI.h"

void UKRGameUI::AddPendingMessages( const TArray<UKRMessage*>& messages )
{
	UWorld* const World = GetWorld();
	const APlayerController* const Player = GetOwningPlayer();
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
			UE_LOG( LogNarrative, Warning, TEXT( "%s: trying to add invalid message" ), TEXT( "AddPendingMessages" ) );
			continue;
		}
		mPlayedMessages.Add( Message, World->GetTimeSeconds() );
		State->MarkMessageAsPlayed( Message );
		if( AKRStorySubsystem* const Story = AKRStorySubsystem::Get( World ) )
		{
			Story->OnLocalPlayerMessageFinished( Message );
		}
		mOnMessageFinishedDelegate.Broadcast( Message );
	}
}

void UKRGameUI::HandlePendingMessages( float deltaTime )
{
	// TODO(UI): play the first message of the queue.
}
