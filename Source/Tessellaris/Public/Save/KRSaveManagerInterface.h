#pragma once

#include "CommonSessionTypes.h"
#include "Save/KRSaveHeader.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "UObject/Interface.h"
#include "UObject/ScriptDelegates.h"
#include "UObject/ScriptInterface.h"
#include "UObject/SoftObjectPath.h"
#include "KRSaveManagerInterface.generated.h"

class APlayerController;

DECLARE_DYNAMIC_DELEGATE_ThreeParams(
	FOnSaveManagerEnumerateSessionsComplete, bool, Success, const TArray<FSessionSaveStruct>&, Sessions, int32, CurrentSession );
DECLARE_DYNAMIC_DELEGATE_OneParam( FOnSaveMgrInterfaceDeleteSaveGameComplete, bool, Success );
DECLARE_DYNAMIC_DELEGATE_TwoParams( FOnSaveMgrInterfaceSaveGameComplete, bool, Success, const FText&, ErrorMessage );
DECLARE_DYNAMIC_DELEGATE_TwoParams( FOnSaveManagerTransferCompleted, bool, Success, const FText&, ErrorMessage );
DECLARE_DYNAMIC_DELEGATE_TwoParams( FOnSaveManagerTransferProgress, int32, Progress, int32, Total );
DECLARE_DYNAMIC_DELEGATE( FOnSaveManagerRefreshSaves );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnSaveManagerRefreshSavesMulti );

/** Describes how a new session begins. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCreateNewGameParameters
{
	GENERATED_BODY()

	/** The tag of the player starts to use; empty for the map's default. */
	UPROPERTY( BlueprintReadWrite, Category = "Save Manager" )
	FString StartingLocation;

	UPROPERTY( BlueprintReadWrite, Category = "Save Manager" )
	bool bSkipOnboarding = false;

	/** The rules that the session starts with; null for an ordinary game. */
	UPROPERTY( BlueprintReadWrite, Category = "Save Manager" )
	TScriptInterface<IKRAdvancedGameSettingsInterface> AdvancedGameSettings;

	/** Further options of the travel URL. */
	UPROPERTY( BlueprintReadWrite, Category = "Save Manager" )
	TMap<FString, FString> ExtraOptions;

	UPROPERTY( BlueprintReadWrite, Category = "Save Manager" )
	TArray<FCustomOnlineSessionSetting> InitialCustomSessionSettings;
};

/** Describes how a session goes on from a save. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FLoadSaveFileParameters
{
	GENERATED_BODY()

	/** Whether to turn creative mode on in the loaded world. */
	UPROPERTY( BlueprintReadWrite, Category = "Save Manager" )
	bool bEnableAdvancedGameSettings = false;
};

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRSaveManagerInterface : public UInterface
{
	GENERATED_BODY()
};

/** Gives access to saves without the caller having to know where they are stored. All calls are made and completed on the game thread. */
class TESSELLARIS_API IKRSaveManagerInterface
{
	GENERATED_BODY()

public:
	/** Lists the saves grouped by session, newest first, with the index of the session being played, or -1 if there is none. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void EnumerateSessions( const FOnSaveManagerEnumerateSessionsComplete& completeDelegate ) = 0;

	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual bool IsEnumeratingLocalSaves() const = 0;

	/** Deletes the saves of the session, stopping at the first that cannot be deleted. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void DeleteSaveSession( const FSessionSaveStruct& session, FOnSaveMgrInterfaceDeleteSaveGameComplete completeDelegate ) = 0;

	/** Deletes a save. Reports success also when its file is already gone. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void DeleteSaveFile( const FSaveHeader& saveGame, FOnSaveMgrInterfaceDeleteSaveGameComplete completeDelegate ) = 0;

	/** Ends the running session for a new one. Returns the started sequence, or null. Only a dedicated server needs no player. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual USessionMigrationSequence* CreateNewGame( const FString& sessionName, const FSoftObjectPath& mapAssetName,
		const FCreateNewGameParameters& createNewGameParameters, APlayerController* player ) = 0;

	/** Like CreateNewGame, but goes on from a save. Returns null, and leaves the running session alone, if the save has no file. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual USessionMigrationSequence* LoadSaveFile(
		const FSaveHeader& saveGame, const FLoadSaveFileParameters& loadSaveFileParameters, APlayerController* player ) = 0;

	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual bool SupportsOnlineSettings() const = 0;

	/** Saves the running world. In a world without a save session, nothing happens and the delegate is never called. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void SaveGame( const FString& saveName, FOnSaveMgrInterfaceSaveGameComplete completeDelegate ) = 0;

	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual bool IsSaveManagerAvailable() const = 0;

	/** Copy a save to or from the place where this manager keeps its saves. By default, both fail at once. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void UploadSave( const FSaveHeader& save, FOnSaveManagerTransferCompleted completeDelegate, FOnSaveManagerTransferProgress progressDelegate );
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void DownloadSave( const FSaveHeader& saveGame, FOnSaveManagerTransferCompleted completeDelegate, FOnSaveManagerTransferProgress progressDelegate );

	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual bool IsTransferInProgress() const { return false; }

	/** Subscribes to changes of the saves. A delegate that is bound twice is called twice for every change. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void BindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves );

	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void UnbindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves );

protected:
	FOnSaveManagerRefreshSavesMulti mOnSavesChanged;
};
