/*
 * Keeps the online session's description in step with the game: gives a session without a name its
 * first attributes, and adds and removes players as they come and go. OnInitGame has to run first,
 * because it fetches the model that the other two methods use.
 */
#include "DedicatedServerGameModeComponent.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "Kismet/GameplayStatics.h"
#include "KRGameMode.h"
#include "Online/KRSessionAttributeTags.h"
#include "Online/KRSessionGameSubsystem.h"
#include "Player/KRPlayerState.h"
#include "Save/KRSaveSystem.h"
#include "SessionInformation.h"
#include "UI/KRSessionInformationModel.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( DedicatedServerGameModeComponent )

void UDedicatedServerGameModeComponent::OnInitGame( const FString& MapName, const FString& Options, FString& ErrorMessage )
{
	mSessionInformation = GetWorld()->GetGameInstance()->GetSubsystem<UKRSessionGameSubsystem>()->GetSessionInformationModel();
	USessionInformation* const Session = mSessionInformation ? mSessionInformation->GetOnlineSessionInfo() : nullptr;
	FCustomOnlineSessionSetting Name;
	// Only the presence of the name matters, not its value: a session that has one keeps its
	// attributes.
	if( !Session || Session->GetCustomSetting( FGameplayTag( KRSessionAttributeTags::SaveSessionName ).GetTagName(), Name ) )
	{
		return;
	}

	// A session that the server opened by itself has no attributes yet, and the model publishes only when the first player starts the match.
	const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	FSaveHeader Header;
	// Header is filled only if all of this succeeds; a save that cannot be read gets the
	// attributes of a new game.
	const bool IsLoaded = GetOwnerGameMode()->ShouldLoadSave() && SaveSystem
		&& SaveSystem->LoadSaveGameHeaderSync( UGameplayStatics::ParseOption( Options, AKRGameMode::LoadGameOption ), Header );
	const bool IsNewGameCreative = UGameplayStatics::HasOption( Options, AKRGameMode::AdvancedGameSettingsOption );
	Session->UpdateCustomSettings( nullptr,
		IsLoaded ? UKRSessionInformationModel::GetInitialSessionSettingsFromSaveHeader( Header )
				 : UKRSessionInformationModel::GetInitialSessionSettingsForNewGame( GetOwnerGameMode()->GetSaveSessionName(), IsNewGameCreative ) );
}

void UDedicatedServerGameModeComponent::OnLoginSucceeded( APlayerController* NewPlayerController, const TSharedPtr<void>& LoginDatum )
{
	if( mSessionInformation )
	{
		mMembers.Add( NewPlayerController );
		mSessionInformation->AddPlayerToSession( NewPlayerController->GetPlayerState<AKRPlayerState>() );
	}
}

void UDedicatedServerGameModeComponent::OnLogout( AController* Exiting )
{
	// Only a controller that was added with a model is found here, so the model needs no test, and
	// a second logout does nothing.
	if( mMembers.Remove( Exiting ) > 0 )
	{
		mSessionInformation->RemovePlayerFromSession( Exiting->GetPlayerState<AKRPlayerState>() );
	}
}
