/*
 * Connects the game state of the server with those of the clients in both directions. A client's
 * request for creative mode goes up through a Server_ call, while autosave and restart notices
 * come down through Client_ calls. The Broadcast functions of AKRGameState at the end start those
 * notices: they inform the server's own listeners first and then each remote player, whose game
 * state repeats the broadcast locally.
 */
#include "KRGameStateRemoteCallObject.h"

#include "Engine/World.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameStateRemoteCallObject )

void UKRGameStateRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRGameStateRemoteCallObject, mForceNetField_UKRGameStateRemoteCallObject, COND_InitialOnly );
}

UKRGameStateRemoteCallObject* UKRGameStateRemoteCallObject::Get( UWorld* world ) { return GetOfFirstPlayer<UKRGameStateRemoteCallObject>( world ); }

void UKRGameStateRemoteCallObject::Server_SetCreativeModeEnabled_Implementation()
{
	if( AKRGameState* const GameState = GetGameState() )
	{
		// Runs with authority, so SetCreativeModeEnabled changes the flag here instead of sending
		// another request.
		GameState->SetCreativeModeEnabled();
	}
}

void UKRGameStateRemoteCallObject::Client_SendAutoSaveTimeNotification_Implementation( float timeLeft )
{
	if( const AKRGameState* const GameState = GetGameState() )
	{
		// Fires the delegate directly. The Broadcast function of the game state is meant for the
		// server, which has to reach the other players as well.
		GameState->mOnAutoSaveTimeNotification.Broadcast( timeLeft );
	}
}

void UKRGameStateRemoteCallObject::Client_SendAutoSaveFinishedNotification_Implementation()
{
	if( const AKRGameState* const GameState = GetGameState() )
	{
		GameState->mOnAutoSaveFinished.Broadcast();
	}
}

void UKRGameStateRemoteCallObject::Client_SendRestartTimeNotification_Implementation( float timeLeft )
{
	if( const AKRGameState* const GameState = GetGameState() )
	{
		GameState->mOnRestartTimeNotification.Broadcast( timeLeft );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The server's side of the notifications

static void ForEachRemotePlayer( const UWorld* World, TFunctionRef<void( UKRGameStateRemoteCallObject& )> Call )
{
	// A remote call object belongs to one player's controller, so a notice to all players needs
	// one call for each.
	for( FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It )
	{
		const AKRPlayerController* const Controller = Cast<AKRPlayerController>( It->Get() );
		// Local controllers are left out because the callers have already fired the delegate in
		// this process. A player hosting the game would otherwise be notified twice.
		UKRGameStateRemoteCallObject* const RemoteCalls = Controller && !Controller->IsLocalController()
			? Controller->GetRemoteCallObjectOfClass<UKRGameStateRemoteCallObject>()
			: nullptr;
		if( RemoteCalls )
		{
			Call( *RemoteCalls );
		}
	}
}

void AKRGameState::BroadcastAutoSaveTimeNotification( float timeLeft ) const
{
	// This reaches listeners on the server itself, including the interface of a hosting player.
	mOnAutoSaveTimeNotification.Broadcast( timeLeft );
	ForEachRemotePlayer(
		GetWorld(), [ timeLeft ]( UKRGameStateRemoteCallObject& RemoteCalls ) { RemoteCalls.Client_SendAutoSaveTimeNotification( timeLeft ); } );
}

void AKRGameState::BroadcastAutoSaveFinishedNotification() const
{
	mOnAutoSaveFinished.Broadcast();
	ForEachRemotePlayer( GetWorld(), []( UKRGameStateRemoteCallObject& RemoteCalls ) { RemoteCalls.Client_SendAutoSaveFinishedNotification(); } );
}

void AKRGameState::BroadcastServerRestartTimeNotification( float timeLeft ) const
{
	// The remaining time is passed as a plain value, so every call sends the clients a new figure
	// and nothing here counts down between calls.
	mOnRestartTimeNotification.Broadcast( timeLeft );
	ForEachRemotePlayer(
		GetWorld(), [ timeLeft ]( UKRGameStateRemoteCallObject& RemoteCalls ) { RemoteCalls.Client_SendRestartTimeNotification( timeLeft ); } );
}
