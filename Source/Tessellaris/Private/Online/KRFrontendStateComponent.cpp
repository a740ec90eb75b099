/*
 * Signs the first local player in through named authentication sequences and then joins the
 * startup session. When the initial sequence ends, the component subscribes to changes of the
 * online mode and either starts the cross-play sequence or joins at once. Later mode changes start
 * sequences through the same path. One member holds the current sequence, and the finish handler
 * picks the next step by its name. The remaining code settles the online mode selection and
 * reaches the main menu HUD.
 */
#include "Online/KRFrontendStateComponent.h"

#include "CommonSessionSubsystem.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "OnlineAsyncOperation.h"
#include "UI/KRMainMenuHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFrontendStateComponent )

static const FName InitialSequenceName( TEXT( "Initial" ) );
static const FName CrossPlaySequenceName( TEXT( "CrossPlay" ) );
static const FName CrossPlayOffSequenceName( TEXT( "CrossPlayOff" ) );

void UKRFrontendStateComponent::OnOnlineIntegrationModeChanged( EOnlineIntegrationMode mode )
{
	const bool IsCrossPlay = mode == EOnlineIntegrationMode::CrossPlay;
	// Set only by a change of the setting, not by the automatic start in
	// OnInitialSequenceFinished, so a failure can be handled differently for the two. The |= keeps
	// an earlier request alive until a later sequence finishes.
	mCrossPlayRequested |= IsCrossPlay;
	StartAuthenticationSequence( IsCrossPlay ? CrossPlaySequenceName : CrossPlayOffSequenceName );
}

void UKRFrontendStateComponent::StartAuthenticationSequence( FName sequenceName )
{
	const UGameInstance* const GameInstance = GetWorld()->GetGameInstance();
	const ULocalPlayer* const Player = GameInstance->GetFirstGamePlayer();
	// The sequence is created for a controller id, so without a local player nothing starts.
	if( !Player )
	{
		return;
	}
	UCommonUserSubsystem* const Users = GameInstance->GetSubsystem<UCommonUserSubsystem>();
	mAuthenticationSequence = Users->CreateAuthenticationSequence( Player->GetControllerId(), sequenceName );
	// Bound before the enqueue, so that the handler is in place however soon the sequence
	// finishes.
	mAuthenticationSequence->OnFinished.AddUObject( this, &UKRFrontendStateComponent::OnAuthenticationSequenceFinished );
	Users->EnqueueAuthenticationSequence( mAuthenticationSequence );
}

void UKRFrontendStateComponent::OnAuthenticationSequenceFinished( UOnlineAsyncOperation* operation )
{
	if( !operation || !mAuthenticationSequence )
	{
		return;
	}
	// The name is copied and the member cleared before anything else runs.
	// OnInitialSequenceFinished may store the cross-play sequence in the same member, and clearing
	// it afterwards would lose that one.
	const FName SequenceName = mAuthenticationSequence->SequenceName;
	mAuthenticationSequence = nullptr;
	if( SequenceName == InitialSequenceName )
	{
		OnInitialSequenceFinished();
		return;
	}
	// Any sequence after the initial one uses up the request, whatever its outcome, so it cannot
	// affect a later sequence.
	const bool WasRequested = mCrossPlayRequested;
	mCrossPlayRequested = false;
	if( SequenceName != CrossPlaySequenceName )
	{
		return;
	}
	// A failure resets the preference only if a change of the setting had asked for cross-play.
	// After a failed automatic start the preference stays, so cross-play is tried again the next
	// time the initial sequence finishes.
	if( !operation->HasFailed() )
	{
		JoinStartupSession();
	}
	else if( WasRequested )
	{
		UKRGameUserSettings::GetKRGameUserSettings()->SetPreferredOnlineIntegrationMode( EOnlineIntegrationMode::PlatformOnly );
	}
}

void UKRFrontendStateComponent::OnInitialSequenceFinished()
{
	UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	// Subscribing only now keeps a mode change from starting another sequence beside the initial
	// one. The unique add leaves a single binding if the initial sequence runs again.
	Settings->OnOnlineIntegrationModeChangedDelegate.AddUniqueDynamic( this, &UKRFrontendStateComponent::OnOnlineIntegrationModeChanged );
	if( GetPreferredOnlineIntegrationMode() == EOnlineIntegrationMode::CrossPlay )
	{
		// Joining has to wait here: OnAuthenticationSequenceFinished does it once the cross-play
		// sequence has succeeded.
		StartAuthenticationSequence( CrossPlaySequenceName );
	}
	else
	{
		JoinStartupSession();
	}
}

void UKRFrontendStateComponent::JoinStartupSession() const
{
	const UGameInstance* const GameInstance = GetWorld()->GetGameInstance();
	if( UCommonSessionSubsystem* const Sessions = GameInstance->GetSubsystem<UCommonSessionSubsystem>() )
	{
		Sessions->JoinStartupSession( GameInstance->GetSubsystem<UCommonUserSubsystem>()->GetUserInfoForLocalPlayerIndex( 0 ), TEXT( "GameSession" ) );
	}
}

void UKRFrontendStateComponent::OnlineModeSelectionConfirmed( bool popupConfirmed )
{
	if( mOnlineModeSelectionPromise.IsSet() && mOnlineIntegrationModeModel )
	{
		const EOnlineIntegrationMode Mode = mOnlineIntegrationModeModel->mMode;
		// Saved before the promise is fulfilled, so that whoever waits on the promise already
		// finds the new preference in the settings.
		UKRGameUserSettings::GetKRGameUserSettings()->SetPreferredOnlineIntegrationMode( Mode );
		mOnlineModeSelectionPromise->SetValue( Mode );
	}
	// A promise can be fulfilled only once, so it is dropped together with its model, and a
	// repeated call does nothing.
	mOnlineModeSelectionPromise.Reset();
	mOnlineIntegrationModeModel = nullptr;
}

APlayerController* UKRFrontendStateComponent::GetPrimaryPlayerController() const { return GetWorld()->GetGameInstance()->GetFirstLocalPlayerController(); }

// Returns null without a local controller or when its HUD is of another class; ShowMainMenu then
// does nothing.
AKRMainMenuHUD* UKRFrontendStateComponent::GetMainMenuHUD() const
{
	const APlayerController* const Controller = GetPrimaryPlayerController();
	return Controller ? Cast<AKRMainMenuHUD>( Controller->GetHUD() ) : nullptr;
}

void UKRFrontendStateComponent::ShowMainMenu() const
{
	if( AKRMainMenuHUD* const HUD = GetMainMenuHUD() )
	{
		HUD->Native_ShowMainMenu();
	}
}

EOnlineIntegrationMode UKRFrontendStateComponent::GetPreferredOnlineIntegrationMode()
{
	return UKRGameUserSettings::GetKRGameUserSettings()->GetPreferredOnlineIntegrationMode();
}
