/*
 * Keeps received chat messages ordered by server time and works out the name and color to show for
 * each. The multicast passes a message on to AddChatMessageToReceived except on the machine where
 * its author is the local player. Listeners are told after the message is in the list.
 */
#include "Player/KRChatManager.h"

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRGameState.h"
#include "Player/KRPlayerState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRChatManager )

// The sender must not be null. Name and color are copied so that the message can still be shown
// once the sender is gone.
FChatMessageStruct::FChatMessageStruct( const FString& message, AKRPlayerState* sender, float serverTimeStamp )
	: MessageString( message )
	, ServerTimeStamp( serverTimeStamp )
	, Sender( sender )
	, CachedColor( sender->GetPlayerColorData().NametagColor )
{
	const FString PlayerName = sender->GetPlayerName();
	if( !PlayerName.IsEmpty() )
	{
		CachedPlayerName = PlayerName;
	}
}

AKRChatManager* AKRChatManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mChatManager ); }

AKRChatManager* AKRChatManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mChatManager ); }

void AKRChatManager::Multicast_BroadcastChatMessage_Implementation( const FChatMessageStruct& newMessage )
{
	const APlayerController* const Author = newMessage.Sender ? Cast<APlayerController>( newMessage.Sender->GetOwner() ) : nullptr;
	// A message without a sender, or whose sender has no player controller here, counts as not
	// local and is added.
	if( !Author || !Author->IsLocalController() )
	{
		AddChatMessageToReceived( newMessage );
	}
}

void AKRChatManager::AddChatMessageToReceived( const FChatMessageStruct& message )
{
	const UWorld* const World = GetWorld();
	if( !World || World->bIsTearingDown )
	{
		return;
	}
	if( mReceivedMessages.Num() >= mMaxNumMessagesInHistory && !mReceivedMessages.IsEmpty() )
	{
		mReceivedMessages.RemoveAt( 0 );
	}
	// Looks for the last message that is not newer. With stamps 10, 12 and 15, a new 12 goes to
	// index 2, behind its equal. If there is none, INDEX_NONE + 1 gives the front.
	const int32 Previous = mReceivedMessages.FindLastByPredicate(
		[ &message ]( const FChatMessageStruct& Other ) { return Other.ServerTimeStamp <= message.ServerTimeStamp; } );
	mReceivedMessages.Insert( message, Previous + 1 );
	OnChatMessageAdded.Broadcast();
}

FString AKRChatManager::GetChatMessageName( const FChatMessageStruct& inMessage )
{
	switch( inMessage.MessageType )
	{
	case EKRChatMessageType::CMT_IloMessage: return TEXT( "I.L.O." );
	case EKRChatMessageType::CMT_SystemMessage: return TEXT( "SYSTEM" );
	default: return IsValid( inMessage.Sender ) ? inMessage.Sender->GetPlayerName() : inMessage.CachedPlayerName;
	}
}

FLinearColor AKRChatManager::GetChatMessageColor( const FChatMessageStruct& inMessage )
{
	return IsValid( inMessage.Sender ) ? inMessage.Sender->GetNametagColor() : inMessage.CachedColor;
}
