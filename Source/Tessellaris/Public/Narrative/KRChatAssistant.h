#pragma once

#include "Subsystems/GameInstanceSubsystem.h"
#include "KRChatAssistant.generated.h"

/**
 * The scripted conversation with the in-world assistant, on the machine of the player who types. It lives with the game instance, so the assistant
 * remembers the player after a travel.
 *
 * Addressing the assistant by name opens the conversation. The next message is read as a question, and the answer closes it again.
 */
UCLASS()
class TESSELLARIS_API UKRChatAssistant : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	/** Returns the answer to a chat message, or an empty string if the assistant stays silent. It draws from the engine's random source. */
	FString Answer( const FString& message, const FString& playerName );

private:
	/** These two take the message in lower case. */
	FString AnswerAddress( const FString& message, const FString& playerName );
	FString AnswerQuestion( const FString& message );

	/** Whether the next message is read as a question. */
	bool bIloConversationOpen = false;
	/** Whether the assistant has introduced itself. */
	bool bIloHasGreeted = false;
};
