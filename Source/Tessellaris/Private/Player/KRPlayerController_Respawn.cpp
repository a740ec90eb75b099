/*
 * Takes a player from his old body to a new one, with server and client taking turns. StartRespawn
 * saves the items and destroys the old body, and Server_Respawn gets a new one from the game mode.
 * Then first the server and after it the owning client wait, tick by tick, until the world around
 * the player has streamed in. FinishRespawn goes back to the server, which returns the items and
 * clears mIsRespawning. The waiting steps share mRespawnWaitTimerHandle, so a new step replaces
 * the one before.
 */
#include "Player/KRPlayerController.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "HAL/IConsoleManager.h"
#include "KRGameState.h"
#include "Narrative/KRStorySubsystem.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRTutorialIntroManager.h"
#include "TimerManager.h"
#include "UI/KRGameUI.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "WorldPartition/WorldPartition.h"
#include "WorldPartition/WorldPartitionStreamingSource.h"

static TAutoConsoleVariable<float> CVarDebugStallPlayerRespawn( TEXT( "KRPlayerController.DebugStallPlayerRespawn" ), 0.f,
	TEXT( "When set to non-zero, the player respawn will be stalled by the provided amount of seconds" ), ECVF_Cheat );

static TAutoConsoleVariable<bool> CVarDebugSkipWaitForLevelStreaming( TEXT( "KRPlayerController.DebugSkipWaitForLevelStreamingForPlayerRespawn" ), false,
	TEXT(
		"When set to 1, the player controller will not wait for the level streaming to complete before initiating the respawn. This will result in players falling through the ground or, more likely, taking fall damage." ),
	ECVF_Cheat );

// ---------------------------------------------------------------------------------------------------------------------
// Giving up the old body

void AKRPlayerController::StartRespawn()
{
	// A driver keeps his vehicle as his pawn, so he would never get a new body.
	if( mIsRespawning || Cast<AKRDriveablePawn>( GetPawn() ) )
	{
		return;
	}
	if( HasAuthority() )
	{
		SetIsRespawning( true );
	}
	else
	{
		// The client only asks and carries on with its own part below, without waiting for the
		// flag to come back.
		Server_StartRespawn();
	}

	if( AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( GetPawn() ) )
	{
		// A host runs this block and the next. A remote client only hides the body, so it is gone
		// from view before the server's destruction arrives.
		if( IsLocalController() )
		{
			Body->UnEquipAllEquipment();
			Body->SetActorHiddenInGame( true );
		}
		if( AKRPlayerState* const State = GetPlayerState<AKRPlayerState>(); State && HasAuthority() )
		{
			// The order matters: the items must reach the player state, which outlives the body,
			// before the body is destroyed. UnPossess leaves the controller without a pawn, and
			// Server_Respawn refuses to work while there is one.
			Body->EmptyForRespawn( *State );
			UnPossess();
			Body->Destroy();
		}
	}

	if( IsLocalController() )
	{
		SetMappingContextBound( mMappingContextDead, false, MODE_CONTEXT_PRIORITY );
		OnStartRespawn( false );
		if( UKRGameUI* const GameUI = GetGameUI() )
		{
			GameUI->OnReceiveRadiationStop(); // The old body is destroyed before it can end the warning.
		}
		if( IsInTutorialMode() )
		{
			AKRTutorialIntroManager::Get( this )->SetInputGatesFromTutorialLevel( this );
		}
		else
		{
			SetDisabledInputGate( FDisabledInputGate() );
		}
	}
}

void AKRPlayerController::Server_StartRespawn_Implementation() { StartRespawn(); }

void AKRPlayerController::PonderRemoveDeadPawn()
{
	AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( GetPawn() );
	// A world that is ending spawns no crate, so the items stay in the body.
	if( !Body || Body->IsAliveAndWell() || GetWorld()->bIsTearingDown )
	{
		return;
	}
	if( AKRPlayerState* const State = GetPlayerState<AKRPlayerState>() )
	{
		// As in StartRespawn, the items are taken care of before the body is given up. Here the
		// body is abandoned rather than destroyed.
		Body->EmptyForRespawn( *State );
	}
	Body->AbandonDeadBody();
}

// ---------------------------------------------------------------------------------------------------------------------
// Getting the new body, and waiting for the world around it

void AKRPlayerController::Server_Respawn_Implementation()
{
	// A repeated request finds the new pawn and ends here, so nobody gets a second body.
	if( GetPawn() )
	{
		return;
	}
	if( mIsRespawning )
	{
		AGameModeBase* const GameMode = GetWorld()->GetAuthGameMode();
		if( !GameMode || !GameMode->PlayerCanRestart( this ) )
		{
			return;
		}
		// This must be read before mRespawnFromJoin is reset below. A respawn that follows joining
		// leaves mRespawnFromDeath as it was; any other sets it, and it is not cleared here.
		mRespawnFromDeath |= !mRespawnFromJoin;
		mRespawnFromJoin = false;
		GameMode->RestartPlayer( this );
	}
	else
	{
		// The player has just logged in, and the game mode is about to give him a body.
		mRespawnFromJoin = false;
		// No body is requested on this path, but the flag must be set, since FinishRespawn does
		// nothing without it.
		SetIsRespawning( true );
	}
	ContinueRespawnNextTick( &AKRPlayerController::Server_WaitForLevelStreaming );
}

void AKRPlayerController::ContinueRespawnNextTick( void ( AKRPlayerController::*step )() )
{
	// Clearing first keeps a single step pending, even if a respawn is requested again while one
	// is waiting.
	GetWorldTimerManager().ClearTimer( mRespawnWaitTimerHandle );
	mRespawnWaitTimerHandle = GetWorldTimerManager().SetTimerForNextTick( this, step );
}

bool AKRPlayerController::IsLevelStreamingComplete() const
{
	const UWorldPartition* const Partition = GetWorld()->GetWorldPartition();
	// Without world partition there is nothing to wait for.
	if( !Partition || CVarDebugSkipWaitForLevelStreaming.GetValueOnGameThread() )
	{
		return true;
	}
	TArray<FWorldPartitionStreamingSource> Sources;
	// Only the streaming sources of this controller are asked about, so the player does not wait
	// for areas that load around others.
	GetStreamingSources( Sources );
	return Partition->IsStreamingCompleted( &Sources );
}

void AKRPlayerController::Server_WaitForLevelStreaming()
{
	check( HasAuthority() );
	if( IsLevelStreamingComplete() && GetWorld()->HasBegunPlay() )
	{
		Client_WaitForLevelStreaming();
	}
	else
	{
		ContinueRespawnNextTick( &AKRPlayerController::Server_WaitForLevelStreaming );
	}
}

void AKRPlayerController::Client_WaitForLevelStreaming_Implementation()
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	// The call can arrive before the pawn or the game state has replicated, so the client waits
	// for these as well as for its own streaming.
	if( !GetPawn() || !GameState || !GameState->AreClientSubsystemsValid() || !IsLevelStreamingComplete() )
	{
		// The implementation is scheduled directly, since this is already the machine that has to
		// wait.
		ContinueRespawnNextTick( &AKRPlayerController::Client_WaitForLevelStreaming_Implementation );
	}
	else if( const float StallTime = CVarDebugStallPlayerRespawn.GetValueOnGameThread(); StallTime > 0.f )
	{
		GetWorldTimerManager().SetTimer( mRespawnWaitTimerHandle, this, &AKRPlayerController::FinishRespawn, StallTime );
	}
	else
	{
		FinishRespawn();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Ending the respawn

void AKRPlayerController::FinishRespawn()
{
	if( HasAuthority() )
	{
		// The call may come from a client, late or twice. After the first time the flag is down,
		// so the items are not handed back again.
		if( !mIsRespawning || !GetPawn() )
		{
			return;
		}
		// The body gets its items before the flag falls, because clearing the flag also updates
		// its movement mode.
		HandBackKeptItems();
		SetIsRespawning( false );

		AKRStorySubsystem* const Story = AKRStorySubsystem::Get( GetWorld() );
		if( AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( GetPawn() ); Body && Story )
		{
			Story->OnPlayerFinishedSpawning( Body );
		}
	}
	else
	{
		Server_FinishRespawn();
	}
	GetWorldTimerManager().ClearTimer( mRespawnWaitTimerHandle );
	OnFinishRespawn.Broadcast();
}

void AKRPlayerController::Server_FinishRespawn_Implementation() { FinishRespawn(); }

void AKRPlayerController::HandBackKeptItems()
{
	AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	AKRCharacterPlayer* const Body = GetControlledPlayerCharacter();
	if( State && Body )
	{
		FInventoryToRespawnWith& Kept = State->GetInventoryToRespawnWith();
		OnRespawnWithInventory.Broadcast( Kept );
		Body->RestoreKeptItems( Kept );
		// The stock is emptied, or the next respawn would hand out the same items once more.
		Kept = FInventoryToRespawnWith();
	}
}

void AKRPlayerController::SetIsRespawning( bool isRespawning )
{
	mIsRespawning = isRespawning;
	ForceNetUpdate();
	// The engine calls this function only on clients when the value arrives, so the server has to
	// call it by hand.
	OnRep_IsRespawning();
}

void AKRPlayerController::OnRep_IsRespawning()
{
	constexpr float HostGracePeriod = 15.f;
	constexpr float DoneReportDelay = 0.1f;

	AKRCharacterPlayer* const Body = GetControlledPlayerCharacter();
	if( !Body )
	{
		return;
	}
	// A body that has died in the meantime must not start to walk.
	if( !Body->IsRagdolled() )
	{
		Body->UpdateMovementModeOnRespawn( mIsRespawning );
	}
	if( mIsRespawning || !IsLocalController() )
	{
		return;
	}

	if( HasAuthority() )
	{
		// A host has no connection to wait for and gets a fixed 15 seconds. A remote client
		// reports to the server after 0.1 seconds instead, and both ways end in
		// OnClientGracePeriodElapsed.
		mRespawnGracePeriod = true;
		GetWorldTimerManager().SetTimer( mGracePeriodTimerHandle, this, &AKRPlayerController::OnClientGracePeriodElapsed, HostGracePeriod );
	}
	else
	{
		GetWorldTimerManager().SetTimer( mGracePeriodTimerHandle, this, &AKRPlayerController::Server_ClientDoneRespawning, DoneReportDelay );
	}
}

void AKRPlayerController::Server_ClientDoneRespawning_Implementation() { OnClientGracePeriodElapsed(); }

void AKRPlayerController::CountDownRespawnDamageProtection( float deltaSeconds )
{
	// Protection is not used up during the grace period. The last step may go below zero, as from
	// 0.05 to -0.05 with a frame of 0.1 seconds, and then the countdown stops.
	if( !mRespawnGracePeriod && mRespawnDamageProtectionTime > 0.f )
	{
		mRespawnDamageProtectionTime -= deltaSeconds;
	}
}
