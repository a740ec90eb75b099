#pragma once

#include "CommonSessionTypes.h"
#include "SessionDefinition.h"
#include "Subsystems/GameInstanceSubsystem.h"
#include "KRSessionSettings.generated.h"

class AKRGameMode;
class APlayerController;
class UKRSessionSettingsModel;
struct FCreateNewGameParameters;
struct FSoftObjectPath;

DECLARE_MULTICAST_DELEGATE_OneParam( FOnSessionDefinitionChanged, USessionDefinition* );

/** Names a profile of a session definition, as "Definition/Profile". */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSessionProfilePath
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	FString Path;
};

/** Decides which kind of session the game hosts, and turns a request for a session into the settings from which the online layer creates it. */
UCLASS( config=GameUserSettings )
class TESSELLARIS_API UKRSessionSettings : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	void Initialize( FSubsystemCollectionBase& collection ) override;
	void Deinitialize() override;

	/** Builds the map, the URL options and the player limit of a session. The host is null on a dedicated server; an empty map means the default map. */
	static FCommonSessionCreationSettings MakeSessionCreationSettings(
		APlayerController* host, const FString& sessionName, const FSoftObjectPath& mapAssetName, const FCreateNewGameParameters& parameters );

	/** Returns the definition that is chosen for the next session. */
	USessionDefinition* GetCurrentSessionDefinition() const { return mCurrentSessionDefinition; }
	/** Returns the definition of the running session, or null. */
	USessionDefinition* GetActiveSessionDefinition() const { return mActiveSessionDefinition; }
	void SetActiveSessionDefinition( USessionDefinition* definition );
	void SetSessionSettingsProfile( FName profileName );

	void AddOnActiveSessionDefinitionChangedDelegate( const FOnSessionDefinitionChanged::FDelegate& delegate ) { mOnActiveDefinitionChanged.Add( delegate ); }
	/** Subscribes to an event that applying a model does not broadcast. */
	void AddOnCurrentSessionDefinitionChangedDelegate( const FOnSessionDefinitionChanged::FDelegate& delegate ) { mOnCurrentDefinitionChanged.Add( delegate ); }

	/** Returns the profile last applied for a definition if it still exists, or else the default one. Returns None for an invalid definition. */
	UFUNCTION( BlueprintPure, Category = "Session" )
	FName GetCurrentProfileForSessionDefinition( USessionDefinition* definition ) const;

	// --- Profile paths. An invalid definition gives an empty path, and a path without a slash gives neither definition nor profile ---

	UFUNCTION( BlueprintPure, Category = "Session" )
	static FSessionProfilePath MakeSessionProfilePathFromDefinitionAndProfileName( USessionDefinition* definition, FName profileName );
	UFUNCTION( BlueprintPure, Category = "Session" )
	static FSessionProfilePath MakeSessionProfilePathFromDefinitionAndProfile( USessionDefinition* definition, const FSessionSettingsProfile& profile );
	UFUNCTION( BlueprintPure, Category = "Session" )
	USessionDefinition* SessionDefinitionFromProfilePath( const FSessionProfilePath& path ) const;
	UFUNCTION( BlueprintPure, Category = "Session" )
	static FName SessionProfileNameFromProfilePath( const FSessionProfilePath& path );
	UFUNCTION( BlueprintPure, Category = "Session" )
	FSessionSettingsProfile SessionProfileFromProfilePath( const FSessionProfilePath& path ) const;

	// --- Editing ---

	/** Creates a model for a settings screen. The game mode is that of the running session, or null in the main menu. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	UKRSessionSettingsModel* MakeSessionSettingsModel( AKRGameMode* gameMode );
	/** Applies and stores a model's pending values. In game, another definition saves the session and, if that succeeds, loads it again. */
	UFUNCTION( BlueprintCallable, Category = "Session" )
	void ApplySettingsModel( UKRSessionSettingsModel* model );

private:
	void PostLoadMap( UWorld* world );
	void ApplyPendingSessionName( UKRSessionSettingsModel& model ) const;
	void RestartSession();
	void ApplyProfileToRunningSession() const;

	UPROPERTY( Transient )
	TObjectPtr<USessionDefinition> mCurrentSessionDefinition;

	UPROPERTY( Transient )
	TObjectPtr<USessionDefinition> mActiveSessionDefinition;

	/** The object name of mCurrentSessionDefinition. */
	UPROPERTY( config )
	FName mSessionDefinitionName;

	UPROPERTY( config )
	FName mSessionSettingsProfile;

	/** Maps the object name of a definition to the name of a profile. */
	UPROPERTY( config )
	TMap<FName, FName> mLastUsedProfilePerSessionDefinition;

	FOnSessionDefinitionChanged mOnActiveDefinitionChanged;
	FOnSessionDefinitionChanged mOnCurrentDefinitionChanged;
};
