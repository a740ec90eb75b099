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

/** The progress of joining an online session. */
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

/** The state of an attempt to join an online session. */
USTRUCT()
struct TESSELLARIS_API FOnJoinSessionData
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UKRLocalPlayer> LocalPlayer;

	FOnlineSessionSearchResult SessionToJoin;
	uint8 IsJoining : 1 = false;
	EJoinSessionState JoinState = EJoinSessionState::JSS_NotJoiningSession;
};

/** The data that a client needs when the server asks it to encrypt the connection. */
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

/** A content root that belongs to neither the engine nor the game. */
USTRUCT( BlueprintType )
struct FKRModPackage
{
	GENERATED_BODY()

	/** The root path of the mod's packages, as in "/Name/". */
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

/** Lives as long as the process and owns everything that must survive map changes. Game thread only. */
UCLASS()
class TESSELLARIS_API UKRGameInstance : public UGameInstance
{
	GENERATED_BODY()

public:
	// --- Lifecycle ---

	void Init() override;
	void Shutdown() override;
	void StartGameInstance() override;
	void LoadComplete( const float LoadTime, const FString& MapName ) override;
	TSubclassOf<UOnlineSession> GetOnlineSessionClass() override;

	/** Returns the dedicated server that the game runs in, or null. */
	IKRDedicatedServerInterface* GetDedicatedServerInterface() const;

	UKRSaveSystem* GetSaveSystem() const { return mSaveSystem; }
	UKRMusicManager* GetMusicManager() const { return mMusicManager; }

	/**
	 * Gives this game its own folder for the blueprints of all sessions. Without it, they lie beside the saves.
	 *
	 * A client needs it if the server runs on the same machine: both would take the same folder, and the client would overwrite the server's files. Call it
	 * before the game joins.
	 */
	void SetBlueprintDirectory( const FString& directory ) { mBlueprintDirectory = directory; }
	const FString& GetBlueprintDirectory() const { return mBlueprintDirectory; }

	UFUNCTION( BlueprintPure, Category = "Persistence" )
	UKRLocalPersistenceStore* GetLocalPersistenceStore() const { return mLocalPersistenceStore; }

	// --- Errors, in KRGameInstance_Errors.cpp. They are kept across map loads until the user interface has shown them ---

	/** Queues an error unless it is already queued. Depending on its response, sends the player to the main menu or broadcasts mOnNewError. */
	void PushError( TSubclassOf<UKRErrorMessage> errorMessage );
	/** Removes and returns the newest error; null if there is none. */
	UKRErrorMessage* GetNextError();
	UKRErrorMessage* PeekNextError() const;

	UFUNCTION( BlueprintCallable, Category = "Error", meta=(WorldContext="worldContext") )
	static void PushError( UObject* worldContext, TSubclassOf<UKRErrorMessage> errorMessage );

	UFUNCTION( BlueprintCallable, Category = "Error", meta=(WorldContext="worldContext") )
	static UKRErrorMessage* GetNextError( UObject* worldContext );

	UFUNCTION( BlueprintPure, Category = "Error", meta=(WorldContext="worldContext") )
	static UKRErrorMessage* PeekNextError( UObject* worldContext );

	/** Records a network failure that the engine reports. Only the newest MaxNetworkErrors are kept. */
	void SendRecievedNetworkErrorOnDelegate( UWorld* World, UNetDriver* NetDriver, ENetworkFailure::Type FailureType, const FString& ErrorString );

	/** Reads the oldest network failure without removing it. */
	UFUNCTION( BlueprintPure, Category = "Network" )
	bool GetLatestNetworkError( FKRGameNetworkErrorMsg& msg );

	/** Removes the oldest network failure. Returns whether more are queued. */
	UFUNCTION( BlueprintCallable, Category = "Network" )
	bool PopLatestNetworkError();

	static constexpr int32 MaxNetworkErrors = 64;

	// --- Sessions and connections, in KRGameInstance_Network.cpp ---

	using Super::JoinSession;
	bool JoinSession( ULocalPlayer* LocalPlayer, const FOnlineSessionSearchResult& SearchResult ) override;
	void OnJoinSessionComplete( FName SessionName, EOnJoinSessionCompleteResult::Type Result );

	UFUNCTION( BlueprintPure, Category = "Online" )
	EJoinSessionState GetCurrentJoinSessionState() const { return mJoinSessionData.JoinState; }

	void ReceivedNetworkEncryptionToken( const FString& EncryptionToken, const FOnEncryptionKeyResponse& Delegate ) override;
	void ReceivedNetworkEncryptionAck( const FOnEncryptionKeyResponse& Delegate ) override;
	EEncryptionFailureAction ReceivedNetworkEncryptionFailure( UNetConnection* Connection ) override;
	/** Stores the encryption data. Call it before the client connects with the token. */
	void SetPendingConnectionEncryptionData( const FKRPendingConnectionEncryptionData& Data ) { mPendingConnectionEncryptionData = Data; }

	// --- Telemetry, in KRGameInstance_Telemetry.cpp ---

	void InitGameAnalytics();
	/** Starts telemetry and returns whether it runs. Platform and PlayerId must be both given or both empty. */
	bool InitTelemetry( const FString& GameName, const FString& Version, const FString& Platform, const FString& PlayerId );
	void ShutdownTelemetry();
	void ShutdownGameAnalytics() { ShutdownTelemetry(); }
	void SubmitModTelemetry() const;
	UFUNCTION()
	void SubmitNetModeTelemetry( UWorld* world ) const;
	void SubmitGameStartTelemetry() const;

	/** Returns the telemetry instance, or null when telemetry is off; callers must handle null. */
	static UZUZedivodav* GetTelemetryInstanceFromWorld( UWorld* World );

	// --- Input devices, focus and overlays, in KRGameInstance_Input.cpp ---

	UFUNCTION( BlueprintPure, Category = "Input" )
	EInputDeviceType GetActiveInputDeviceType();
	void OnLastInputDeviceTypeChanged( EInputDeviceType NewType );

	/** Calls the delegate at once with the current input device type, and again on every change. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void AddAndCallDeviceTypeChangedCallback( FKRInputDeviceTypeChangedDelegate Delegate );

	void SetInputDeviceMode( EInputDeviceMode Mode );
	EInputDeviceMode GetInputDeviceMode() const { return mInputDeviceMode; }

	/** Sets a console variable; does nothing if there is no such variable. */
	static void SetConsoleVariable( const char* Name, bool Value );
	static bool GetConsoleVariableBool( const char* Name );

	/** Broadcasts mOnFocusChangedDelegate one tick later, when the focus has settled. */
	void OnFocusChanged( const FFocusEvent& FocusEvent, const FWeakWidgetPath& OldPath, const TSharedPtr<SWidget>& OldWidget, const FWidgetPath& NewPath,
		const TSharedPtr<SWidget>& NewWidget );

	/** Returns the debug overlay, creating it on the first call; null if the settings name no usable class. */
	UKRDebugOverlayWidget* GetDebugOverlayWidget();

	UFUNCTION( BlueprintPure, Category = "Menu" )
	bool ShouldShowAlphaInfoScreen() const;

	UFUNCTION( BlueprintCallable, Category = "Menu" )
	void SetHasSeenAlphaInfoScreen();

	// --- Mods, in KRGameInstance_Mods.cpp ---

	/** Lists the content roots that belong to neither the engine nor the game. Returns whether there are any. */
	UFUNCTION( BlueprintCallable, Category = "Mod" )
	bool FindModPackages();

	/** Searches the mod packages for classes and maps, and logs the paths that it searched. */
	UFUNCTION( BlueprintCallable, Category = "Mod" )
	void GetKRUGC( UClass* WeaponClass, UClass* EnemyClass, UClass* BossClass, UClass* PlayerPawnClass );

	// --- Events ---

	/** Broadcast one tick after the keyboard focus has moved. */
	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FKRGameInstanceEvent mOnFocusChangedDelegate;

	/** Broadcast when an error that does not interrupt the game was queued. */
	UPROPERTY( BlueprintAssignable, Category = "Error" )
	FKRGameInstanceEvent mOnNewError;

	UPROPERTY( BlueprintAssignable, Category = "Network" )
	FKRNetworkErrorEvent mOnNetworkErrorRecieved;

	UPROPERTY( BlueprintAssignable, Category = "Online" )
	FKRJoinSessionStateEvent mOnJoinSessionStateUpdated;

	/** Broadcast when widgets that show key hints must refresh. */
	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FKRGameInstanceEvent mOnKeyHintsChanged;

	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FKRInputDeviceTypeEvent mOnActiveInputDeviceTypeChanged;

protected:
	// The steps by which a client joins a session. They do nothing on a server.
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

	FDelegateHandle mFocusChangedHandle; // Registered with the Slate application.

	UPROPERTY( Transient )
	TObjectPtr<UKRSaveSystem> mSaveSystem;

	TArray<FKRGameNetworkErrorMsg> mNetworkErrorMessages; // oldest first

	UZUZedivodav* mTelemetryInstance = nullptr;

	/** The telemetry instance again, referenced as a property so that it is not garbage collected. */
	UPROPERTY( Transient )
	TObjectPtr<UObject> mTelemetryInstanceObject;

	/** The default objects of the queued errors; the newest is read first. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRErrorMessage>> mErrorList;

	FString mBlueprintDirectory;

	FKRPendingConnectionEncryptionData mPendingConnectionEncryptionData;
	EInputDeviceMode mInputDeviceMode = EInputDeviceMode::InputDeviceMode_MouseAndKeyboard;

	UPROPERTY( Transient )
	TObjectPtr<UKRMusicManager> mMusicManager;

	bool mHasSeenAlphaInfoScreen = false; // Not saved; lasts until the process ends.

	UPROPERTY( Transient )
	TObjectPtr<UKRDebugOverlayWidget> mDebugOverlayWidget;

	UPROPERTY( Transient )
	TObjectPtr<UKRLocalPersistenceStore> mLocalPersistenceStore;
};
