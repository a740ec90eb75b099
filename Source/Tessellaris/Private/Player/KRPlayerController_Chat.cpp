/*
 * Takes a line of chat from the player, adds it to the chat history on this machine and sends it
 * to the server for everyone else. EnterChatMessage builds the message and lets listeners swallow
 * it before anything is shown or sent. Replies, whether the notice about commands or an answer
 * from the assistant, take the same way through ShowAndSendChatMessage as the player's own line.
 * The server then rebuilds the message with a sender, length and time that it has checked, and
 * multicasts the result.
 */
#include "Player/KRPlayerController.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "Narrative/KRChatAssistant.h"
#include "Player/KRChatManager.h"
#include "Player/KRPlayerState.h"

static constexpr const TCHAR* ChatCommandNotice = TEXT(
	"NOTICE: / commands are not supported.\n\nPlease use the pause menu for actions like unstuck/respawn or similar.\nFor further help, please refer to the online resources." );

void AKRPlayerController::EnterChatMessage( const FString& inMessage )
{
	AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	if( inMessage.IsEmpty() || !State || !GameState )
	{
		return;
	}

	const FChatMessageStruct Message( inMessage.Left( MaxChatMessageLength ), State, static_cast<float>( GameState->GetServerWorldTimeSeconds() ) );
	bool IsHandled = false;
	// A listener that sets IsHandled stops the message here: it is neither shown, sent nor
	// answered.
	mOnChatMessageEntered.Broadcast( Message, IsHandled );
	if( IsHandled )
	{
		return;
	}

	ShowAndSendChatMessage( Message );
	// The text was found non-empty above, so index 0 exists. A line such as "/help" is still shown
	// and sent, but it gets the notice and never reaches the assistant.
	if( inMessage[ 0 ] == TEXT( '/' ) )
	{
		ReplyToChatMessage( Message, ChatCommandNotice, EKRChatMessageType::CMT_SystemMessage );
	}
	else
	{
		testAndProcesIloMessages( Message );
	}
}

void AKRPlayerController::testAndProcesIloMessages( const FChatMessageStruct& message )
{
	UKRChatAssistant* const Assistant = UGameInstance::GetSubsystem<UKRChatAssistant>( GetGameInstance() );
	const FString Answer = Assistant ? Assistant->Answer( message.MessageString, message.Sender->GetPlayerName() ) : FString();
	if( !Answer.IsEmpty() )
	{
		ReplyToChatMessage( message, Answer, EKRChatMessageType::CMT_IloMessage );
	}
}

void AKRPlayerController::ReplyToChatMessage( const FChatMessageStruct& message, const FString& reply, EKRChatMessageType type )
{
	// The copy keeps the sender and time of the question. The server drops messages whose sender
	// is not this player, so a reply must carry the asker as its sender.
	FChatMessageStruct Reply = message;
	Reply.MessageString = reply;
	Reply.MessageType = type;
	ShowAndSendChatMessage( Reply );
}

void AKRPlayerController::ShowAndSendChatMessage( const FChatMessageStruct& message )
{
	if( AKRChatManager* const Chat = AKRChatManager::Get( GetWorld() ) )
	{
		Chat->AddChatMessageToReceived( message );
	}
	Server_SendChatMessage( message );
}

void AKRPlayerController::Server_SendChatMessage_Implementation( const FChatMessageStruct& newMessage )
{
	AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	AKRChatManager* const Chat = AKRChatManager::Get( GetWorld() );
	// A client may only speak for itself. A null sender fails here too, because State is known to
	// be set.
	if( !State || newMessage.Sender != State || !Chat )
	{
		return;
	}

	// A message from the future would stay the newest in every history, and enough of them would push out all later ones.
	const float Now = static_cast<float>( GetWorld()->GetGameState()->GetServerWorldTimeSeconds() );
	// With Now at 100, a stamp of 95 stays 95, 130 becomes 100, and NaN or infinity becomes 100.
	const float TimeStamp = FMath::IsFinite( newMessage.ServerTimeStamp ) ? FMath::Min( newMessage.ServerTimeStamp, Now ) : Now;

	// The cached name is shown once the sender has left, so it comes from the server and not from the sender.
	FChatMessageStruct Relayed( newMessage.MessageString.Left( MaxChatMessageLength ), State, TimeStamp );
	Relayed.MessageType = newMessage.MessageType;
	Chat->Multicast_BroadcastChatMessage( Relayed );
}

void AKRPlayerController::Client_SendChatMessage_Implementation( const FChatMessageStruct& chatMessage )
{
	if( AKRChatManager* const Chat = AKRChatManager::Get( GetWorld() ) )
	{
		Chat->AddChatMessageToReceived( chatMessage );
	}
}
