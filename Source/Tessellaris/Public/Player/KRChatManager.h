#pragma once

#include "KRSubsystem.h"
#include "KRChatManager.generated.h"

class AKRPlayerState;

/** Who speaks in a chat message. */
UENUM( BlueprintType )
enum class EKRChatMessageType : uint8
{
	CMT_PlayerMessage,
	CMT_SystemMessage,
	CMT_IloMessage,
};

/** A message of the chat. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FChatMessageStruct
{
	GENERATED_BODY()

	FChatMessageStruct() = default;
	FChatMessageStruct( const FString& message, AKRPlayerState* sender, float serverTimeStamp );

	UPROPERTY( BlueprintReadWrite, Category = "Chat" )
	FString MessageString;

	/** The server's world time as the sender knew it. Messages are sorted by it. */
	UPROPERTY( BlueprintReadWrite, Category = "Chat" )
	float ServerTimeStamp = 0.f;

	UPROPERTY( BlueprintReadWrite, Category = "Chat" )
	TObjectPtr<AKRPlayerState> Sender;

	// The sender's details are copied into the message, because the sender may have left when it is read.

	UPROPERTY( BlueprintReadWrite, Category = "Chat" )
	FString CachedPlayerName = TEXT( "NONAME" );

	UPROPERTY( BlueprintReadWrite, Category = "Chat" )
	FLinearColor CachedColor = FLinearColor::White;

	UPROPERTY( BlueprintReadWrite, Category = "Chat" )
	EKRChatMessageType MessageType = EKRChatMessageType::CMT_PlayerMessage;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKRChatMessageAdded );

/** Sends chat messages to all players and keeps the most recent ones. */
UCLASS()
class TESSELLARIS_API AKRChatManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRChatManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRChatManager* Get( const UObject* worldContext );

	/** Delivers a message to all players except its sender, who already has it. */
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BroadcastChatMessage( const FChatMessageStruct& newMessage );

	/** Adds a message to the chat history of this machine. */
	void AddChatMessageToReceived( const FChatMessageStruct& message );

	UFUNCTION( BlueprintCallable, Category = "Chat" )
	void GetReceivedChatMessages( TArray<FChatMessageStruct>& out_messages ) const { out_messages.Append( mReceivedMessages ); }

	/** Returns the name to show: that of the assistant or the system, the sender's present one, or the one that he had if he has left. */
	UFUNCTION( BlueprintPure, Category = "Chat" )
	static FString GetChatMessageName( const FChatMessageStruct& inMessage );
	/** Returns the sender's present name tag colour, or the one that he had if he has left. */
	UFUNCTION( BlueprintPure, Category = "Chat" )
	static FLinearColor GetChatMessageColor( const FChatMessageStruct& inMessage );

	UFUNCTION( BlueprintPure, Category = "Chat" )
	int32 GetMaxNumMessagesInHistory() const { return mMaxNumMessagesInHistory; }
	UFUNCTION( BlueprintPure, Category = "Chat" )
	float GetMessageVisibleDuration() const { return mMessageVisibleDuration; }

	UPROPERTY( BlueprintAssignable, Category = "Chat" )
	FKRChatMessageAdded OnChatMessageAdded;

private:
	UPROPERTY( EditDefaultsOnly, Category = "Chat" )
	int32 mMaxNumMessagesInHistory = 50;

	/** The seconds for which the chat overlay shows a new message. */
	UPROPERTY( EditDefaultsOnly, Category = "Chat" )
	float mMessageVisibleDuration = 10.f;

	UPROPERTY()
	TArray<FChatMessageStruct> mReceivedMessages; // Sorted by time stamp.
};
