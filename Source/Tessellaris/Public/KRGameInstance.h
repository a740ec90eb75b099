#pragma once

#include "EncryptionComponent.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/GameInstance.h"
#include "GameFramework/OnlineReplStructs.h"
#include "GenericPlatform/InputDeviceType.h"
#include "OnlineSessionSettings.h"
#include "KRGameInstance.generated.h"

class IKRDedicatedServerInterface;
class SWidget;
class UKRDebugOverlayWidget;
class UKRErrorMessage;
class UKRLocalPersistenceStore;
class UKRLocalPlayer;
class UKRMusicManager;
class UKRSaveSystem;
class UNetDriver;
class UZUZedivodav;
struct FFocusEvent;
struct FWeakWidgetPath;
struct FWidgetPath;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKRGameInstanceEvent );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FKRNetworkErrorEvent, TEnumAsByte<ENetworkFailure::Type>, errorType, const FString&, errorMsg );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKRInputDeviceTypeEvent, EInputDeviceType, newDeviceType );
DECLARE_DYNAMIC_DELEGATE_OneParam( FKRInputDeviceTypeChangedDelegate, EInputDeviceType, newDeviceType );

/** A network failure that the player has yet to be told about. */
USTRUCT( BlueprintType )
struct FKRGameNetworkErrorMsg
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Network" )
	TEnumAsByte<ENetworkFailure::Type> errorType = ENetworkFailure::NetDriverAlreadyExists;

	UPROPERTY( BlueprintReadOnly, Category = "Network" )
	FString errorMsg;
};

/** Where a join into an online session stands. */
UENUM( BlueprintType )
enum class EJoinSessionState : uint8
{
	JSS_NotJoiningSession,
	JSS_WaitingForLoginToComplete,
	JSS_QueryingHostsId,
	JSS_DestroyingOldSession,
	JSS_ConnectingToHost,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKRJoinSessionStateEvent, EJoinSessionState, newState );

/** A join into an online session. */
USTRUCT()
struct TESSELLARIS_API FOnJoinSessionData
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UKRLocalPlayer> LocalPlayer;

	FOnlineSessionSearchResult SessionToJoin;
	uint8 IsJoining : 1 = false;
	EJoinSessionState JoinState = EJoinSessionState::JSS_NotJoiningSession;

	/** Tells the listeners if it is a new state. */
	void SetJoinState( EJoinSessionState NewState, const FKRJoinSessionStateEvent& OnStateUpdated );
};

/** What a client will need when the server asks for encryption. */
struct FKRPendingConnectionEncryptionData
{
	FString EncryptionToken;
	FEncryptionData EncryptionData;
};

/** Which devices the player wants to play with. */
UENUM( BlueprintType )
enum class EInputDeviceMode : uint8
{
	InputDeviceMode_MouseAndKeyboardAndGamepad,
	InputDeviceMode_MouseAndKeyboard,
	InputDeviceMode_Gamepad,
};

/** Content that neither the engine nor the game brought. */
USTRUCT( BlueprintType )
struct FKRModPackage
{
	GENERATED_BODY()

	/** Root of its packages: "/Name/". */
	UPROPERTY( BlueprintReadOnly, Category = "Mod" )
	FName ModPath;

	UPROPERTY( BlueprintReadOnly, Category = "Mod" )
	bool HasKRMods = false;

	UPROPERTY( BlueprintReadOnly, Category = "Mod" )
	FString Author;

	UPROPERTY( BlueprintReadOnly, Category = "Mod" )
	FString Version;

	UPROPERTY( BlueprintReadOnly, Category = "Mod" )
	FString Description;
};

/** The one object of the game that lives for the whole process: it owns what must outlive the maps. Game thread only. */
UCLASS()
class TESSELLARIS_API UKRGameInstance : public UGameInstance
{
	GENERATED_BODY()

public:
	// --- Life ---

	void Init() override;
	void Shutdown() override;
	void StartGameInstance() override;
	void LoadComplete( const float LoadTime, const FString& MapName ) override;
	TSubclassOf<UOnlineSession> GetOnlineSessionClass() override;

	/** The dedicated server that the game runs in, or null. */
	IKRDedicatedServerInterface* GetDedicatedServerInterface() const;

	UKRSaveSystem* GetSaveSystem() const { return mSaveSystem; }
	UKRMusicManager* GetMusicManager() const { return mMusicManager; }

	UFUNCTION( BlueprintPure, Category = "Persistence" )
	UKRLocalPersistenceStore* GetLocalPersistenceStore() const { return mLocalPersistenceStore; }

	// --- Errors: kept until the user interface has shown them, through map loads ---

	/** Queues an error once, and sends the player to the main menu or tells the listeners, as the error wants. */
	void PushError( TSubclassOf<UKRErrorMessage> errorMessage );
	/** Takes the newest error off, or gives null. */
	UKRErrorMessage* GetNextError();
	UKRErrorMessage* PeekNextError() const;

	UFUNCTION( BlueprintCallable, Category = "Error", meta=(WorldContext="worldContext") )
	static void PushError( UObject* worldContext, TSubclassOf<UKRErrorMessage> errorMessage );

	UFUNCTION( BlueprintCallable, Category = "Error", meta=(WorldContext="worldContext") )
	static UKRErrorMessage* GetNextError( UObject* worldContext );

	UFUNCTION( BlueprintPure, Category = "Error", meta=(WorldContext="worldContext") )
	static UKRErrorMessage* PeekNextError( UObject* worldContext );

	/** The engine reports a failure. The newest MaxNetworkErrors are kept. */
	void SendRecievedNetworkErrorOnDelegate( UWorld* World, UNetDriver* NetDriver, ENetworkFailure::Type FailureType, const FString& ErrorString );

	/** Reads the oldest failure and leaves it there. */
	UFUNCTION( BlueprintPure, Category = "Network" )
	bool GetLatestNetworkError( FKRGameNetworkErrorMsg& msg );

	/** Drops the oldest failure. @return whether there are more. */
	UFUNCTION( BlueprintCallable, Category = "Network" )
	bool PopLatestNetworkError();

	static constexpr int32 MaxNetworkErrors = 64;

	// --- Sessions and connections ---

	using Super::JoinSession;
	bool JoinSession( ULocalPlayer* LocalPlayer, const FOnlineSessionSearchResult& SearchResult ) override;
	void OnJoinSessionComplete( FName SessionName, EOnJoinSessionCompleteResult::Type Result );

	UFUNCTION( BlueprintPure, Category = "Online" )
	EJoinSessionState GetCurrentJoinSessionState() const { return mJoinSessionData.JoinState; }

	void ReceivedNetworkEncryptionToken( const FString& EncryptionToken, const FOnEncryptionKeyResponse& Delegate ) override;
	void ReceivedNetworkEncryptionAck( const FOnEncryptionKeyResponse& Delegate ) override;
	EEncryptionFailureAction ReceivedNetworkEncryptionFailure( UNetConnection* Connection ) override;
	/** Before a client connects with the token. */
	void SetPendingConnectionEncryptionData( const FKRPendingConnectionEncryptionData& Data ) { mPendingConnectionEncryptionData = Data; }

	// --- Telemetry ---

	void InitGameAnalytics();
	/** Platform and player belong together: both or none. @return whether telemetry runs. */
	bool InitTelemetry( const FString& GameName, const FString& Version, const FString& Platform, const FString& PlayerId );
	void ShutdownTelemetry();
	void ShutdownGameAnalytics() { ShutdownTelemetry(); }
	void SubmitModTelemetry() const;
	UFUNCTION()
	void SubmitNetModeTelemetry( UWorld* world ) const;
	void SubmitGameStartTelemetry() const;

	/** Null when telemetry is off: whoever reports something must accept that. */
	static UZUZedivodav* GetTelemetryInstanceFromWorld( UWorld* World );

	// --- Input devices, focus, overlays ---

	UFUNCTION( BlueprintPure, Category = "Input" )
	EInputDeviceType GetActiveInputDeviceType();
	void OnLastInputDeviceTypeChanged( EInputDeviceType NewType );

	/** Tells the listener the device at once, and every change from now on. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void AddAndCallDeviceTypeChangedCallback( FKRInputDeviceTypeChangedDelegate Delegate );

	void SetInputDeviceMode( EInputDeviceMode Mode );
	EInputDeviceMode GetInputDeviceMode() const { return mInputDeviceMode; }

	/** Does nothing for an unknown variable. */
	static void SetConsoleVariable( const char* Name, bool Value );
	static bool GetConsoleVariableBool( const char* Name );

	/** Listeners hear of the new focus one tick later, when it has settled. */
	void OnFocusChanged( const FFocusEvent& FocusEvent, const FWeakWidgetPath& OldPath, const TSharedPtr<SWidget>& OldWidget, const FWidgetPath& NewPath,
		const TSharedPtr<SWidget>& NewWidget );

	/** Made on the first request; null when the settings name no usable class. */
	UKRDebugOverlayWidget* GetDebugOverlayWidget();

	UFUNCTION( BlueprintPure, Category = "Menu" )
	bool ShouldShowAlphaInfoScreen() const;

	UFUNCTION( BlueprintCallable, Category = "Menu" )
	void SetHasSeenAlphaInfoScreen();

	// --- Mods ---

	/** Lists the content roots that neither the engine nor the game brought. @return whether there are any. */
	UFUNCTION( BlueprintCallable, Category = "Mod" )
	bool FindModPackages();

	/** Looks through the listed packages for classes and maps, and logs where it looked. */
	UFUNCTION( BlueprintCallable, Category = "Mod" )
	void GetKRUGC( UClass* WeaponClass, UClass* EnemyClass, UClass* BossClass, UClass* PlayerPawnClass );

	// --- Events ---

	/** The keyboard focus has moved, one tick ago. */
	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FKRGameInstanceEvent mOnFocusChangedDelegate;

	/** An error waits that does not interrupt the game. */
	UPROPERTY( BlueprintAssignable, Category = "Error" )
	FKRGameInstanceEvent mOnNewError;

	UPROPERTY( BlueprintAssignable, Category = "Network" )
	FKRNetworkErrorEvent mOnNetworkErrorRecieved;

	UPROPERTY( BlueprintAssignable, Category = "Online" )
	FKRJoinSessionStateEvent mOnJoinSessionStateUpdated;

	/** Widgets that show keys draw themselves anew. */
	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FKRGameInstanceEvent mOnKeyHintsChanged;

	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FKRInputDeviceTypeEvent mOnActiveInputDeviceTypeChanged;

protected:
	// The steps of a client's way into a session. A server takes none.
	void JoinSession_Internal() {}
	virtual void OnDestroyOldSessionComplete_JoinSession( FName SessionName, bool WasSuccessful ) {}
	virtual void OnQueryFriendProductIdCompleted_JoinSession( bool WasSuccessful, FString EpicId, const FUniqueNetIdRepl& ProductUserId ) {}
	virtual void PollHostProductUserId_JoinSession() {}

	UPROPERTY( Transient )
	FOnJoinSessionData mJoinSessionData;

	UPROPERTY( BlueprintReadOnly, Category = "Mod" )
	TArray<FKRModPackage> ModPackages;

private:
	void OnPreLoadMap( const FString& MapName );
	void BroadcastFocusChanged() { mOnFocusChangedDelegate.Broadcast(); }

	FDelegateHandle mFocusChangedHandle; // at the Slate application

	UPROPERTY( Transient )
	TObjectPtr<UKRSaveSystem> mSaveSystem;

	TArray<FKRGameNetworkErrorMsg> mNetworkErrorMessages; // oldest first

	UZUZedivodav* mTelemetryInstance = nullptr;

	/** The same object, held for the garbage collector. */
	UPROPERTY( Transient )
	TObjectPtr<UObject> mTelemetryInstanceObject;

	/** Default objects; the newest is the next to be read. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRErrorMessage>> mErrorList;

	FKRPendingConnectionEncryptionData mPendingConnectionEncryptionData;
	EInputDeviceMode mInputDeviceMode = EInputDeviceMode::InputDeviceMode_MouseAndKeyboard;

	UPROPERTY( Transient )
	TObjectPtr<UKRMusicManager> mMusicManager;

	bool mHasSeenAlphaInfoScreen = false; // in this process

	UPROPERTY( Transient )
	TObjectPtr<UKRDebugOverlayWidget> mDebugOverlayWidget;

	UPROPERTY( Transient )
	TObjectPtr<UKRLocalPersistenceStore> mLocalPersistenceStore;
};
