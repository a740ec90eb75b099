#pragma once

#include "Server/KRDedicatedServerInterface.h"
#include "DedicatedServerGameModeComponent.generated.h"

class UKRSessionInformationModel;

/** Gives one world's session its first attributes, and keeps the published number of players in step with the logins and logouts. */
UCLASS()
class DEDICATEDSERVER_API UDedicatedServerGameModeComponent : public UKRDedicatedServerGameModeComponentInterface
{
	GENERATED_BODY()

public:
	void OnInitGame( const FString& MapName, const FString& Options, FString& ErrorMessage ) override;
	void OnLoginSucceeded( APlayerController* NewPlayerController, const TSharedPtr<void>& LoginDatum ) override;
	void OnLogout( AController* Exiting ) override;

private:
	/** The model of this world's session. The game instance has the next session's model while this world's players are logged out. */
	UPROPERTY( Transient )
	TObjectPtr<UKRSessionInformationModel> mSessionInformation;

	/** The controllers that are counted. One whose login was refused logs out too. */
	TSet<TWeakObjectPtr<AController>> mMembers;
};
