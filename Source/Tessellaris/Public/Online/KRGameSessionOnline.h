#pragma once

#include "Server/KRGameSession.h"
#include "KRGameSessionOnline.generated.h"

class UKRSessionInformationModel;

/** The game session that starts the session information model, and so the publishing of the session's attributes, when the match starts. */
UCLASS()
class TESSELLARIS_API AKRGameSessionOnline : public AKRGameSession
{
	GENERATED_BODY()

public:
	void InitOptions( const FString& options ) override;
	void Destroyed() override;
	void HandleMatchHasStarted() override;
	void HandleMatchHasEnded() override;

	using AGameSession::UnregisterPlayer;
	/** Does nothing, because player states leave the online session themselves. */
	void UnregisterPlayer( FName sessionName, const FUniqueNetIdRepl& uniqueId ) override {}
	/** Called when the session's name has changed. Does nothing, because the session information model publishes the name. */
	void UpdateGameSession() {}

private:
	/** Subscribes to the tutorial intro manager. Tries again in every frame until the manager exists. */
	UFUNCTION()
	void ListenForIntroSequenceUpdated();
	UFUNCTION()
	void IntroSequenceUpdated();

	/** The game instance's model; null if the world runs in no online session, and after the match. */
	UPROPERTY( Transient )
	TObjectPtr<UKRSessionInformationModel> mSessionInformation;

	bool mIsIntroSequenceDone = false;
};
