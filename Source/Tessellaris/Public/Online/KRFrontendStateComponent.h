#pragma once

#include "Async/Future.h"
#include "Components/ActorComponent.h"
#include "MVVMViewModelBase.h"
#include "Settings/KRGameUserSettings.h"
#include "KRFrontendStateComponent.generated.h"

class AKRMainMenuHUD;
class APlayerController;
class UOnlineAsyncOperation;

/** Holds the online mode that the player is choosing. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKROnlineModePreferenceViewModel : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	UPROPERTY( BlueprintReadWrite, Category = "Online" )
	EOnlineIntegrationMode mMode = EOnlineIntegrationMode::Undefined;
};

/** Runs the authentication sequences of the main menu. It tracks one sequence at a time, and does not start the "Initial" one itself. */
UCLASS()
class TESSELLARIS_API UKRFrontendStateComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	/** Starts the sequence that turns cross play on or off. */
	UFUNCTION()
	void OnOnlineIntegrationModeChanged( EOnlineIntegrationMode mode );
	/** Ends the choice of an online mode with the view model's mode, however the popup was closed. */
	UFUNCTION()
	void OnlineModeSelectionConfirmed( bool popupConfirmed );
	void OnAuthenticationSequenceFinished( UOnlineAsyncOperation* operation );

	APlayerController* GetPrimaryPlayerController() const;
	AKRMainMenuHUD* GetMainMenuHUD() const;
	void ShowMainMenu() const;
	static EOnlineIntegrationMode GetPreferredOnlineIntegrationMode();

	/** The sequence in progress, or null. */
	UPROPERTY( Transient )
	TObjectPtr<UOnlineAsyncOperation> mAuthenticationSequence;

	/** Set while the player is asked to choose an online mode. */
	TOptional<TPromise<EOnlineIntegrationMode>> mOnlineModeSelectionPromise;

	/** Whether the sequence in progress was started because the player switched to cross play. */
	bool mCrossPlayRequested = false;

	UPROPERTY( Transient )
	TObjectPtr<UKROnlineModePreferenceViewModel> mOnlineIntegrationModeModel;

private:
	void StartAuthenticationSequence( FName sequenceName );
	void OnInitialSequenceFinished();
	void JoinStartupSession() const;
};
