/*
 * Provides latent Blueprint nodes that hold back their output until something is ready, such as
 * the player state, the HUD or a custom condition. Each node hands a test to StartWait, which
 * registers it with the world's latent action manager. The test then answers in each update
 * whether to go on waiting, fire the output or give up. Giving up ends the wait without running
 * the output, so graphs must not count on the node always continuing. A scroll helper at the end
 * uses timers instead.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Components/ScrollBox.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRGenericPendingLatentAction.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "TimerManager.h"
#include "UI/KRHUD.h"

namespace
{
	/** What one update of a wait has found. */
	enum class EWaitOutcome
	{
		KeepWaiting,
		Fire,
		GiveUp,
	};

	// False means not yet. A test must return GiveUp itself when the thing it watches is gone.
	EWaitOutcome FireIf( bool condition ) { return condition ? EWaitOutcome::Fire : EWaitOutcome::KeepWaiting; }

	// A context without a world is logged and gives null, which StartWait accepts.
	UWorld* GetWorldForWait( const UObject* worldContext ) { return GEngine->GetWorldFromContextObject( worldContext, EGetWorldErrorMode::LogAndReturnNull ); }

	/** Registers a wait that calls test in each frame. Does nothing without a world, or while the same script node is still waiting. */
	void StartWait( UWorld* world, const FLatentActionInfo& latentInfo, TFunction<EWaitOutcome()> test )
	{
		// The target and UUID identify one node in one object. A graph that reaches the node again
		// in each tick therefore keeps its first wait instead of piling up new ones.
		if( !world || world->GetLatentActionManager().FindExistingAction<FGenericPendingLatentAction>( latentInfo.CallbackTarget, latentInfo.UUID ) )
		{
			return;
		}
		const auto Update = [ test = MoveTemp( test ) ]( FGenericPendingLatentAction& action, FLatentResponse& response )
		{
			const EWaitOutcome Outcome = test();
			if( Outcome == EWaitOutcome::Fire )
			{
				action.FinishAndTrigger( response );
			}
			else
			{
				// KeepWaiting passes false and leaves the action registered. GiveUp passes true,
				// which removes it without triggering the output link.
				response.DoneIf( Outcome == EWaitOutcome::GiveUp );
			}
		};
		// The manager takes ownership of the action and deletes it once it is done.
		world->GetLatentActionManager().AddNewAction( latentInfo.CallbackTarget, latentInfo.UUID,
			new FGenericPendingLatentAction( latentInfo, FGenericPendingLatentAction::FUpdate::CreateLambda( Update ) ) );
	}

	/** Returns the world's first player controller if it is a local one. A dedicated server has none. */
	const APlayerController* GetFirstControllerIfLocal( const UWorld* world )
	{
		const APlayerController* const Controller = IsValid( world ) ? world->GetFirstPlayerController() : nullptr;
		return IsValid( Controller ) && Controller->IsLocalController() ? Controller : nullptr;
	}
}

void UKRBlueprintFunctionLibrary::WaitForValidSubsystems( const UObject* WorldContextObject, FLatentActionInfo LatentInfo )
{
	UWorld* const World = GetWorldForWait( WorldContextObject );
	const TWeakObjectPtr<AKRGameState> GameState = AKRGameState::Get( World );
	// The game state must already exist at the call; without it no wait is registered.
	if( GameState.IsValid() )
	{
		// The weak pointer is tested again in each update because the game state can be destroyed
		// during the wait, for example on a map change.
		StartWait( World, LatentInfo, [ GameState ] { return GameState.IsValid() ? FireIf( GameState->AreClientSubsystemsValid() ) : EWaitOutcome::GiveUp; } );
	}
}

void UKRBlueprintFunctionLibrary::WaitForPlayerState(
	const UObject* WorldContextObject, AKRPlayerController* PlayerController, FLatentActionInfo LatentInfo, AKRPlayerState*& out_playerState )
{
	if( !PlayerController )
	{
		return;
	}
	// The output is captured by reference and written in a later frame, so it must outlive this
	// call. Blueprint keeps it in the persistent frame of the graph; a C++ caller must not pass a
	// short-lived local. The same holds for the HUD and game UI waits.
	StartWait( GetWorldForWait( WorldContextObject ), LatentInfo,
		[ Controller = TWeakObjectPtr<AKRPlayerController>( PlayerController ), &out_playerState ]
		{
			if( !Controller.IsValid() )
			{
				return EWaitOutcome::GiveUp;
			}
			AKRPlayerState* const PlayerState = Controller->GetPlayerState<AKRPlayerState>();
			// The output is written only on success, so it keeps its old value while waiting.
			if( PlayerState )
			{
				out_playerState = PlayerState;
			}
			return FireIf( PlayerState != nullptr );
		} );
}

void UKRBlueprintFunctionLibrary::WaitForKRHud( const UObject* WorldContextObject, FLatentActionInfo LatentInfo, AKRHUD*& out_HUD )
{
	UWorld* const World = GetWorldForWait( WorldContextObject );
	StartWait( World, LatentInfo,
		[ World, &out_HUD ]
		{
			const APlayerController* const Controller = GetFirstControllerIfLocal( World );
			if( !Controller )
			{
				// On a dedicated server this ends the wait at its first update, as no HUD will
				// come.
				return EWaitOutcome::GiveUp;
			}
			out_HUD = Controller->GetHUD<AKRHUD>();
			return FireIf( out_HUD != nullptr );
		} );
}

void UKRBlueprintFunctionLibrary::WaitForGameUI( const UObject* WorldContextObject, FLatentActionInfo LatentInfo, UKRGameUI*& out_GameUI )
{
	UWorld* const World = GetWorldForWait( WorldContextObject );
	StartWait( World, LatentInfo,
		[ World, &out_GameUI ]
		{
			const APlayerController* const Controller = GetFirstControllerIfLocal( World );
			if( !Controller )
			{
				return EWaitOutcome::GiveUp;
			}
			const AKRHUD* const HUD = Controller->GetHUD<AKRHUD>();
			if( !HUD )
			{
				// A missing HUD may still be created, so this waits, unlike the missing controller
				// above.
				return EWaitOutcome::KeepWaiting;
			}
			out_GameUI = HUD->GetGameUI();
			return FireIf( out_GameUI != nullptr );
		} );
}

void UKRBlueprintFunctionLibrary::WaitForCondition(
	const UObject* WorldContextObject, FLatentActionInfo LatentInfo, const FLatentActionPredicate& Predicate, bool ExecuteOnDedicatedServer )
{
	UWorld* const World = GetWorldForWait( WorldContextObject );
	if( World && Predicate.IsBound() && !( ExecuteOnDedicatedServer && World->GetNetMode() == NM_DedicatedServer ) )
	{
		// The delegate is copied into the test. Its object may die during the wait, and executing
		// an unbound delegate with a return value asserts, so the binding is checked before each
		// call.
		StartWait( World, LatentInfo, [ Predicate ] { return Predicate.IsBound() ? FireIf( Predicate.Execute() ) : EWaitOutcome::GiveUp; } );
	}
}

void UKRBlueprintFunctionLibrary::ScrollToEndAfterTwoTicks( UScrollBox* scrollBox )
{
	if( UWorld* const World = scrollBox ? scrollBox->GetWorld() : nullptr )
	{
		// The second timer is set from inside the first, which moves the scroll to the tick after
		// next. The weak lambda drops the call if the scroll box is gone by then.
		World->GetTimerManager().SetTimerForNextTick( FTimerDelegate::CreateWeakLambda(
			scrollBox, [ World, scrollBox ] { World->GetTimerManager().SetTimerForNextTick( scrollBox, &UScrollBox::ScrollToEnd ); } ) );
	}
}
