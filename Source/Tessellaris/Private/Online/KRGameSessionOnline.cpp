/*
 * Feeds the session information model from the course of the match. The model is fetched in
 * InitOptions, filled when the match starts and let go when it ends. A flag copied from the
 * tutorial intro manager decides whether the session is first reported as running or as still in
 * its intro.
 */
#include "Online/KRGameSessionOnline.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "KRWhenReady.h"
#include "Online/KRSessionGameSubsystem.h"
#include "Progression/KRTutorialIntroManager.h"
#include "UI/KRSessionInformationModel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameSessionOnline )

void AKRGameSessionOnline::InitOptions( const FString& options )
{
	Super::InitOptions( options );
	if( const UKRSessionGameSubsystem* const Subsystem = GetGameInstance()->GetSubsystem<UKRSessionGameSubsystem>() )
	{
		mSessionInformation = Subsystem->GetSessionInformationModel();
	}
	ListenForIntroSequenceUpdated();
}

void AKRGameSessionOnline::ListenForIntroSequenceUpdated()
{
	UKRWhenReady::Call( this,
		[ this ]( AKRTutorialIntroManager& intro )
		{
			intro.mOnIntroSequenceStateUpdated.AddUniqueDynamic( this, &AKRGameSessionOnline::IntroSequenceUpdated );
			// Called once by hand, because the manager may have changed state before the delegate
			// was bound.
			IntroSequenceUpdated();
		} );
}

void AKRGameSessionOnline::IntroSequenceUpdated()
{
	if( const AKRTutorialIntroManager* const Intro = AKRTutorialIntroManager::Get( GetWorld() ) )
	{
		mIsIntroSequenceDone = Intro->GetIsIntroSequenceDone();
	}
}

void AKRGameSessionOnline::Destroyed()
{
	Super::Destroyed();
	// The manager can be gone already when the world is torn down, hence the null check.
	if( AKRTutorialIntroManager* const Intro = AKRTutorialIntroManager::Get( GetWorld() ) )
	{
		Intro->mOnIntroSequenceStateUpdated.RemoveDynamic( this, &AKRGameSessionOnline::IntroSequenceUpdated );
	}
}

void AKRGameSessionOnline::HandleMatchHasStarted()
{
	Super::HandleMatchHasStarted();
	// The game mode exists only on the server, so a client gets no game state here and leaves the
	// model untouched.
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	AKRGameState* const GameState = GameMode ? GameMode->GetGameState<AKRGameState>() : nullptr;
	if( !IsValid( mSessionInformation ) || !GameState )
	{
		return;
	}
	// The match may start before the first frame, and so before the subscription has found the manager.
	IntroSequenceUpdated();
	// The play duration is taken as seconds: 90 becomes a span of 1 minute 30 seconds.
	mSessionInformation->InitializeState( GetGameInstance()->GetFirstLocalPlayerController( GetWorld() ), GameState );
	mSessionInformation->SetSessionState( mIsIntroSequenceDone ? EFactorySessionState::Running : EFactorySessionState::IntroSequence,
		FTimespan::FromSeconds( GameState->GetTotalPlayDuration() ) );
}

void AKRGameSessionOnline::HandleMatchHasEnded()
{
	// From here on HandleMatchHasStarted returns early, until InitOptions fetches the model again.
	mSessionInformation = nullptr;
	Super::HandleMatchHasEnded();
}
