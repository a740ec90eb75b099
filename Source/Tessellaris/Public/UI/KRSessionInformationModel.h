#pragma once

#include "CommonSessionTypes.h"
#include "GameplayTagContainer.h"
#include "Misc/DateTime.h"
#include "Templates/SubclassOf.h"
#include "UI/KRGenericListModel.h"
#include "KRSessionInformationModel.generated.h"

class AKRGameState;
class AKRPlayerState;
class APlayerController;
class UKRGamePhase;
class UKRSchematic;
struct FSaveHeader;

/** What a session is doing. The numbers are published. */
UENUM( BlueprintType )
enum class EFactorySessionState : uint8
{
	Loading,
	IntroSequence,
	Running,
	Paused,
};

/** Describes one row of the information about a session. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FReadOnlySessionInfoRowDesc : public FTableRowBase
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Session" )
	TSoftClassPtr<UUserWidget> WidgetClass;

	/** If set, a foreign session shows the row only while it has this attribute. */
	UPROPERTY( EditAnywhere, Category = "Session" )
	FGameplayTag SessionAttribute;
};

/**
 * Describes one online session to the user interface.
 *
 * With a game state, it follows the running game, and on the server each setter publishes its attribute, even if the field is unchanged.
 * Without one, it follows the attributes of a foreign session. A field is notified only when its value changes.
 */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRSessionInformationModel : public UKRGenericListModel
{
	GENERATED_BODY()

public:
	/** Each of these builds the attributes with which a session is created. */
	static TArray<FCustomOnlineSessionSetting> GetInitialSessionSettingsFromSaveHeader( const FSaveHeader& header );
	static TArray<FCustomOnlineSessionSetting> GetInitialSessionSettingsForNewGame( const FString& sessionName, bool isCreativeModeEnabled );

	UFUNCTION( BlueprintCallable, Category = "Session" )
	void SetOnlineSessionInfo( USessionInformation* info );
	USessionInformation* GetOnlineSessionInfo() const { return mOnlineSessionInfo; }

	/** Binds the model to the running game and publishes all attributes. The controller is null on a dedicated server. */
	void InitializeState( APlayerController* playerController, AKRGameState* gameState );

	UFUNCTION()
	void SetSessionName( const FString& sessionName );
	UFUNCTION()
	void SetCurrentGamePhase( UKRGamePhase* gamePhase );
	UFUNCTION()
	void SetActiveSchematic( TSubclassOf<UKRSchematic> schematic );
	void SetCreativeModeEnabled( bool isEnabled );
	/** Sets the state, and the total play time as of now. */
	void SetSessionState( EFactorySessionState state, FTimespan playDuration );

	/** Each of these changes the number of players by one, and the members of the local user's session. */
	void AddPlayerToSession( AKRPlayerState* player );
	void RemovePlayerFromSession( AKRPlayerState* player );

	/** Rebuilds the list and, for a foreign session, reads the fields from its attributes. */
	void RebuildRows();

	const FString& GetSessionName() const { return mSessionName; }
	FDateTime GetLastUpdateUTCTimestamp() const { return mLastUpdateUTCTimestamp; }
	FTimespan GetLastUpdateDuration() const { return mLastUpdateDuration; }
	int32 GetNumSessionMembers() const { return mNumSessionMembers; }
	UKRGamePhase* GetCurrentGamePhase() const { return mCurrentGamePhase; }
	TSubclassOf<UKRSchematic> GetActiveSchematic() const { return mActiveSchematic; }

protected:
	/** Weak, because the model outlives the world. */
	TWeakObjectPtr<AKRGameState> mGameState;
	TWeakObjectPtr<APlayerController> mFirstLocalPlayerController;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Session" )
	TObjectPtr<USessionInformation> mOnlineSessionInfo;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	FString mSessionName;

	/** The time at which mLastUpdateDuration was taken. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	FDateTime mLastUpdateUTCTimestamp;

	/** The total play time of the session. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	FTimespan mLastUpdateDuration;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	EFactorySessionState mSessionState = EFactorySessionState::Loading;

	/** The build version of the host. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	FString mVersionString;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	bool mIsCreativeModeEnabled = false;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	int32 mNumSessionMembers = 0;

	/** Always 0, because no attribute carries the limit. */
	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	int32 mMaxSessionMembers = 0;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	TObjectPtr<UKRGamePhase> mCurrentGamePhase;

	UPROPERTY( BlueprintReadOnly, Category = "Session" )
	TSubclassOf<UKRSchematic> mActiveSchematic;

private:
	UFUNCTION()
	void ReadyToReadFromSubsystems();
	void InitializeStateFromSubsystems();
	void OnSessionAttributesChanged( const TArray<FName>& keys ) { RebuildRows(); }

	void AddAttributeRows();
	void ReadForeignAttributes();
	/** Sends attributes to the online session. Does nothing except on the server. */
	void Publish( const TArray<FCustomOnlineSessionSetting>& attributes ) const;
	void SetNumSessionMembers( int32 numMembers );
	/** Returns the local user's session if the player belongs among its members, or null. */
	USessionInformation* FindSessionForMember( const AKRPlayerState* player ) const;

	FDelegateHandle mAttributesUpdatedHandle;
	FDelegateHandle mAttributesAddedHandle;
	FDelegateHandle mAttributesRemovedHandle;
};
