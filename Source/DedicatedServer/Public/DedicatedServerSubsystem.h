#pragma once

#include "Server/KRDedicatedServerInterface.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "DedicatedServerSubsystem.generated.h"

/** Takes the server's world to the map of a new session. */
UCLASS()
class DEDICATEDSERVER_API UServerSessionSequence : public USessionMigrationSequence
{
	GENERATED_BODY()

public:
	FCommonSessionCreationSettings Settings;

	void BeginDestroy() override;

protected:
	void Run() override;

private:
	void OnMapLoaded( UWorld* World );
	void OnTravelFailed( UWorld* World, ETravelFailure::Type FailureType, const FString& Error );
	void End( bool HasSucceeded );
};

/** Opens the session of a server process, and new ones when an administrator wants them. */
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
	/** The world is still whole: saves it if the operator wants that. */
	void OnPreExit();

	/** The session that is on its way, kept from the garbage collector. */
	UPROPERTY( Transient )
	TObjectPtr<USessionMigrationSequence> mSessionSequence;
};
