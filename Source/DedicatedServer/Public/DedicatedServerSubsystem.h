#pragma once

#include "Server/KRDedicatedServerInterface.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "DedicatedServerSubsystem.generated.h"

/** Opens the first session of a server process, and new sessions when an administrator asks for them. */
UCLASS()
class DEDICATEDSERVER_API UDedicatedServerSubsystem : public UGameInstanceSubsystem, public IKRDedicatedServerInterface
{
	GENERATED_BODY()

public:
	bool ShouldCreateSubsystem( UObject* Outer ) const override;
	void Initialize( FSubsystemCollectionBase& Collection ) override;
	void Deinitialize() override;

	bool HandleStartGameInstance() override;
	UKRDedicatedServerGameModeComponentInterface* GetGameModeComponent( AKRGameMode* GameMode ) override;
	USessionMigrationSequence* CreateOnlineSession( const FCommonSessionCreationSettings& Settings ) override;
	FEncryptionKeyResponse ProcessEncryptionToken( const FString& EncryptionToken ) override;
	EEncryptionFailureAction GetEncryptionFailureAction() override { return EEncryptionFailureAction::RejectConnection; }

private:
	USessionCreationSequence* MakeSessionSequence( const FCommonSessionCreationSettings& Settings ) const;
	/** Tells the operator which session was opened, and whether it comes from a save. */
	void OnMapLoaded( UWorld* World );
	/** Saves the world before the process exits, if the operator has turned that on. */
	void OnPreExit();

	/** The engine's frame counter when the server started. */
	uint64 mStartFrame = 0;
	/** True while the starting server opens one save after the other, until one loads. */
	bool mIsTryingSaves = false;

	/** The sequence of the session that is being opened, referenced here so that it is not garbage collected. */
	UPROPERTY( Transient )
	TObjectPtr<USessionMigrationSequence> mSessionSequence;
};
