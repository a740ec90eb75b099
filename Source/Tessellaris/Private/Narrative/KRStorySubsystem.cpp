/*
 * Delivers story messages to players and reports back when they have finished. TryPlayMessages
 * sorts the offered messages, skips those that the world does not allow, notes for each player
 * what he may hear, and records and rewards each message. Only then does it send every player his
 * collected list in a single remote call. On the player's machine the list goes to the game UI,
 * and the end of a message returns to the server through the same class of remote call object,
 * where a delegate announces it.
 */
#include "Narrative/KRStorySubsystem.h"

#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRRestroom.h"
#include "Character/KRCharacterPlayer.h"
#include "Debug/KRCheatManager.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Narrative/KRMessage.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRDependencyTypes.h"
#include "Progression/KRUnlock.h"
#include "Progression/KRUnlockSubsystem.h"
#include "UI/KRGameUI.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStorySubsystem )

namespace
{
	/** Orders messages by descending priority. Messages of one priority, and repeatable messages among themselves, are shuffled anew in each call. */
	void SortForPlayback( TArray<UKRMessage*>& messages )
	{
		if( messages.Num() < 2 )
		{
			return;
		}
		// Drawn once for the whole sort, so that a message keeps its key through all comparisons.
		// A new salt in the next call gives a new order.
		const uint32 Salt = static_cast<uint32>( FMath::Rand() );
		const auto GetRandomKey = [ Salt ]( const UKRMessage& message )
		{
			// The index of the object would differ from one process to the next, and with it the order that a seed gives.
			const uint32 Id = GetTypeHash( message.GetName() );
			// Depends on the name and the salt alone. The arithmetic is unsigned, where an
			// overflow wraps around by definition.
			return static_cast<int32>( Id ^ ( Salt + 0x9E3779B9u + ( Id << 6 ) + ( Id >> 2 ) ) );
		};
		const auto GoesBefore = [ & ]( const UKRMessage& a, const UKRMessage& b )
		{
			// The second case can form a cycle. Take repeatable messages A with priority 1 and C
			// with priority 3, and B with priority 2 that is not repeatable: C goes before B and B
			// before A, yet the keys may put A before C.
			const bool AreShuffled = a.mPriority == b.mPriority || ( a.mCanBeRepeated && b.mCanBeRepeated );
			return AreShuffled ? GetRandomKey( a ) < GetRandomKey( b ) : b < a;
		};

		// This order is not transitive, which a library sort may answer by leaving the array. An insertion sort cannot.
		for( int32 Next = 1; Next < messages.Num(); ++Next )
		{
			// Moves a message forward past each neighbour that it goes before. The index bounds
			// the loop whatever the comparison says, and equal keys cause no swap. The pointers
			// are dereferenced, so null entries have to be gone by now.
			for( int32 Index = Next; Index > 0 && GoesBefore( *messages[ Index ], *messages[ Index - 1 ] ); --Index )
			{
				messages.Swap( Index, Index - 1 );
			}
		}
	}

	void LogOfferedMessages( const TArray<UKRMessage*>& messages, const AKRPlayerState* instigator )
	{
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::TryPlayMessages trying to play messages with instigating player state: %s" ),
			*GetFullNameSafe( instigator ) );
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "==============================" ) );
		for( const UKRMessage* const Message : messages )
		{
			UE_LOG( LogNarrative, VeryVerbose, TEXT( "- %s" ), *GetFullNameSafe( Message ) );
		}
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "==============================" ) );
	}

	bool IsSharedWith( const UKRMessage& message, const AKRPlayerController& player, const AKRPlayerController* instigator )
	{
		// The instigator is served first, so he gets his message under any sharing rule, including
		// the one that never shares.
		if( &player == instigator || message.mMessageSharing == EMessageSharing::EMS_AlwaysShare )
		{
			return true;
		}
		// Without an instigator there is no place to measure from, and everybody counts as near. A
		// player at exactly the sharing distance is out of range.
		return message.mMessageSharing == EMessageSharing::EMS_ShareOnProximity
			&& ( !instigator || FVector::Dist( player.GetPawnLocation(), instigator->GetPawnLocation() ) < message.GetSharingDistance() );
	}

	bool MayHear( const UKRMessage& message, const AKRPlayerState* state )
	{
		// SuppressMessages relies on this test, as it uses the player state without checking it
		// again.
		if( !state )
		{
			return false;
		}
		if( !message.mCanBeRepeated && state->HasMessageBeenPlayed( &message ) )
		{
			UE_LOG( LogNarrative, VeryVerbose, TEXT( "Trying to play message (%s) for playerstate (%s) but it was already played" ), *message.GetFullName(),
				*state->GetFullName() );
			return false;
		}
		if( !message.ArePlayerSpecificConditionssMet( state ) )
		{
			UE_LOG( LogNarrative, VeryVerbose, TEXT( "Trying to play message (%s) for playerstate (%s) but not all player specific conditions were met" ),
				*message.GetFullName(), *state->GetFullName() );
			return false;
		}
		return true;
	}
}

void UKRStorySubsystemRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRStorySubsystemRemoteCallObject, mForceNetField_UKRStorySubsystemRemoteCallObject );
}

void UKRStorySubsystemRemoteCallObject::Client_ForwardMessagesToGameUI_Implementation( const TArray<UKRMessage*>& newMessages )
{
	// The call runs on the server for a player without a connection. His messages are not for the host.
	const AKRPlayerController* const Player = GetOwnerPlayerController();
	if( AKRStorySubsystem* const Story = AKRStorySubsystem::Get( GetWorld() ); Story && Player && Player->IsLocalController() )
	{
		Story->ForwardMessagesToGameUI( newMessages );
	}
}

void UKRStorySubsystemRemoteCallObject::Server_MessageFinishedForPlayer_Implementation( AKRPlayerController* player, UKRMessage* message )
{
	// The object belongs to one player and accepts reports for that player only.
	if( AKRStorySubsystem* const Story = AKRStorySubsystem::Get( GetWorld() ); Story && player == GetOwnerPlayerController() )
	{
		Story->mOnMessageFinishedForPlayerDelegate.Broadcast( player, message );
	}
}

// ---------------------------------------------------------------------------------------------------------------------

AKRStorySubsystem::AKRStorySubsystem() { PrimaryActorTick.bCanEverTick = false; }

AKRStorySubsystem* AKRStorySubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mStorySubsystem ); }

AKRStorySubsystem* AKRStorySubsystem::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mStorySubsystem ); }

void AKRStorySubsystem::BeginPlay()
{
	Super::BeginPlay();
	// The triggers are bound with authority only, so that a message is offered by the server and
	// not a second time by each client.
	if( HasAuthority() )
	{
		SetupDelegates();
	}
	// Filled with or without authority. PlayTriggered and GetPlayableInterruptMessage both search
	// this list.
	for( UKRMessage* const Message : UKRMessage::GetAllMessageAssets() )
	{
		mAllMessages.Add( Message );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Delivery

void AKRStorySubsystem::TryPlayMessages( const TArray<UKRMessage*>& messages, AKRPlayerState* instigatingPlayerState )
{
	TArray<UKRMessage*> Sorted = messages;
	// Remove returns how many entries it took out, and the loop logs one error for each. This has
	// to come before the sort, which dereferences the entries.
	for( int32 NumNull = Sorted.Remove( nullptr ); NumNull > 0; --NumNull )
	{
		UE_LOG( LogNarrative, Error, TEXT( "Trying to play invalid message!" ) );
	}
	SortForPlayback( Sorted );
	LogOfferedMessages( Sorted, instigatingPlayerState );

	const bool HasInstigator = IsValid( instigatingPlayerState );
	// Can be null even for a valid player state. IsSharedWith then treats a proximity message as
	// one for everybody.
	const AKRPlayerController* const InstigatingPlayer = HasInstigator ? instigatingPlayerState->GetOwningController() : nullptr;
	// Collects before sending, so that a player gets one call with his messages in the sorted
	// order.
	TMap<AKRPlayerController*, TArray<UKRMessage*>> MessagesByPlayer;
	for( UKRMessage* const Message : Sorted )
	{
		if( !CanPlayInWorld( *Message, HasInstigator ) )
		{
			continue;
		}
		for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
		{
			AKRPlayerController* const Player = Cast<AKRPlayerController>( It->Get() );
			if( Player && IsSharedWith( *Message, *Player, InstigatingPlayer ) && MayHear( *Message, Player->GetPlayerState<AKRPlayerState>() ) )
			{
				// A message that was offered twice in one call reaches the player once, at its
				// first place in the order.
				MessagesByPlayer.FindOrAdd( Player ).AddUnique( Message );
			}
		}
		// Comes after the recipients are chosen, so its unlocks have no say in who hears this
		// message. The conditions of the messages further down the list are tested after it.
		RecordAndReward( *Message );
	}

	for( const auto& [ Player, Messages ] : MessagesByPlayer )
	{
		if( GCheatNoMessages )
		{
			// The game UI of a client in another process does not know of the switch.
			SuppressMessages( *Player, Messages );
			continue;
		}
		if( auto* const RemoteCalls = Player->GetRemoteCallObjectOfClass<UKRStorySubsystemRemoteCallObject>() )
		{
			RemoteCalls->Client_ForwardMessagesToGameUI( Messages );
		}
	}
}

// Treats the messages as heard without showing them. Reporting them as finished lets listeners
// that wait for the end of a message carry on.
void AKRStorySubsystem::SuppressMessages( AKRPlayerController& player, const TArray<UKRMessage*>& messages )
{
	for( UKRMessage* const Message : messages )
	{
		// Marked first, so that a listener to the broadcast already finds the message played.
		player.GetPlayerState<AKRPlayerState>()->MarkMessageAsPlayed( Message );
		mOnMessageFinishedForPlayerDelegate.Broadcast( &player, Message );
	}
}

bool AKRStorySubsystem::CanPlayInWorld( const UKRMessage& message, bool hasInstigator ) const
{
	if( !message.AreConditionsMet( GetWorld() ) )
	{
		UE_LOG( LogNarrative, VeryVerbose, TEXT( "Trying to play message (%s) but not all conditions were met." ), *message.GetFullName() );
		return false;
	}
	// A message that is never shared is for the instigator alone, so without one it has no
	// recipient.
	if( !hasInstigator && message.mMessageSharing == EMessageSharing::EMS_NeverShare )
	{
		UE_LOG( LogNarrative, Error, TEXT( "Message (%s) is marked as \"Never Share\" but no valid instigator was supplied when trying to play the message." ),
			*message.GetFullName() );
		return false;
	}
	// Only logs. The message still plays, and IsSharedWith lets every player pass.
	UE_CLOG( !hasInstigator && message.mMessageSharing == EMessageSharing::EMS_ShareOnProximity, LogNarrative, VeryVerbose,
		TEXT(
			"Message (%s) is marked as \"Share on Proximity\" but no valid instigator was supplied when trying to play the message. All players will receive this message instead." ),
		*message.GetFullName() );
	return true;
}

void AKRStorySubsystem::RecordAndReward( UKRMessage& message )
{
	// A repeatable message stays a single entry, however often it plays.
	mAllPlayedMessages.AddUnique( &message );

	AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() );
	for( UKRUnlock* const Unlock : message.mUnlocks )
	{
		if( Unlock && UnlockSubsystem )
		{
			Unlock->Apply( UnlockSubsystem );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// On a player's machine

UKRMessage* AKRStorySubsystem::GetPlayableInterruptMessage( const AKRPlayerState* playerState ) const
{
	if( !playerState )
	{
		UE_LOG( LogNarrative, Warning, TEXT( "%s: called with invalid playerstate" ), TEXT( "GetPlayableInterruptMessage" ) );
		return nullptr;
	}
	for( UKRMessage* const Message : mAllMessages )
	{
		// A message without a trigger fails the cast and is skipped. One that this player has
		// already heard is passed over even if it can be repeated.
		if( Cast<UKRMessageInterruptedDependency>( Message->mTrigger ) && !playerState->HasMessageBeenPlayed( Message )
			&& Message->AreConditionsMet( GetWorld() ) )
		{
			// The first match in the order of mAllMessages wins, and priority plays no part.
			return Message;
		}
	}
	return nullptr;
}

void AKRStorySubsystem::ForwardMessagesToGameUI( const TArray<UKRMessage*>& messages )
{
	// Without a game UI, as on a dedicated server, the messages are dropped here.
	if( UKRGameUI* const GameUI = UKRGameUI::GetOfLocalPlayer( GetWorld() ) )
	{
		GameUI->AddPendingMessages( messages );
	}
}

void AKRStorySubsystem::OnLocalPlayerMessageFinished( UKRMessage* message )
{
	AKRPlayerController* const Player = Cast<AKRPlayerController>( GetGameInstance()->GetFirstLocalPlayerController( GetWorld() ) );
	// The engine accepts a server call from a client only through something that the client owns,
	// so the report goes through the player's own object and not through this subsystem.
	if( auto* const RemoteCalls = Player ? Player->GetRemoteCallObjectOfClass<UKRStorySubsystemRemoteCallObject>() : nullptr )
	{
		RemoteCalls->Server_MessageFinishedForPlayer( Player, message );
	}
}

void AKRStorySubsystem::GetStoryDebugData( TArray<FString>& out_lines ) const
{
	if( const UKRGameUI* const GameUI = UKRGameUI::GetOfLocalPlayer( GetWorld() ) )
	{
		out_lines.Add( FString::Printf( TEXT( "Message Cooldown %f" ), GameUI->GetMessageCooldown() ) );
	}
}
