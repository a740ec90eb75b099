#pragma once

#include "Engine/LocalPlayer.h"
#include "Engine/TimerHandle.h"
#include "Interfaces/IHttpRequest.h"
#include "Online/Auth.h"
#include "UObject/SoftObjectPtr.h"
#include "KRLocalPlayer.generated.h"

class SKRMinimalLoadingScreen;
class UEnhancedInputUserSettings;
class ULocalUserInfo;
class UOnlineIntegrationBackend;
class UKRErrorMessage;
class UKRInputMappingContext;
class UKRJoinableGamesViewModel;
struct FPlayerPresenceState;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnPublicAddressUpdated );

/** A player at this machine. A dedicated server has none. */
UCLASS( config = Engine )
class TESSELLARIS_API UKRLocalPlayer : public ULocalPlayer
{
	GENERATED_BODY()

public:
	UKRLocalPlayer();

	void PlayerAdded( UGameViewportClient* viewportClient, FPlatformUserId platformUserId ) override;
	void PlayerRemoved() override;
	void SwitchController( APlayerController* controller ) override;
	void ReceivedPlayerController( APlayerController* controller ) override;
	void CleanupViewState( FStringView midParentPath = {} ) override;
	/** Returns the name at the platform's online service, if the player is known there. */
	FString GetNickname() const override;
	/** On a client, a command that nothing else has handled goes to the player's cheat manager. */
	bool Exec( UWorld* inWorld, const TCHAR* cmd, FOutputDevice& ar ) override;

	/** Records the player's logged-in account as the last one used. Only store builds have accounts. */
	void RefreshRecentRegisteredSocialAccountID();

	/** Registers the contexts that the player may rebind. */
	void PopulateEnhancedInputUserSettingsWithContexts( UEnhancedInputUserSettings* settings );
	/** Appends the contexts whose parent is this one. */
	void PopulateChildMappingContexts( UKRInputMappingContext* parent, TArray<UKRInputMappingContext*>& out_children );

	/** Saves the game, and then shows the error. The class must not be null. */
	UFUNCTION( BlueprintCallable, Category = "Error" )
	void PushErrorAndAutosave( TSubclassOf<UKRErrorMessage> errorClass );

	UKRJoinableGamesViewModel* GetJoinableGamesModel() const { return mJoinableGamesModel; }

	// --- The address of this machine as others see it ---

	/** Asks the web service of the settings for the address, unless it is known. Without a service, asks nobody. */
	void RequestPublicPlayerAddress();
	const FString& GetPublicPlayerAddress() const { return mPublicPlayerAddress; }

	/** Broadcast when the web service has answered. */
	UPROPERTY( BlueprintAssignable, Category = "Network" )
	FOnPublicAddressUpdated mOnPublicAddressUpdated;

	/** Lists the launcher, the names, the addresses and the date that a watermark on the player's own screen shows. */
	UFUNCTION( BlueprintCallable, Category = "Watermark" )
	void GetUserWatermarkInformation( TArray<FString>& OutWatermarkData ) const;

	// --- KRLocalPlayer_Presence.cpp: what the player's friends are told ---

	FString GetPresenceString() const;
	void GetPresenceState( FPlayerPresenceState& out_state ) const;
	/** Publishes the presence at the online service, and does so again every 30 seconds. */
	void UpdatePresence();

private:
	void OnPublicPlayerAddressResponse( FHttpRequestPtr request, FHttpResponsePtr response, bool bConnectedSuccessfully );

	/** Keeps the view's constraint in line with a user setting, from the time on at which the settings exist. */
	void SubscribeToOptionUpdates();
	UFUNCTION()
	void OnMaintainYAxisFOVUpdated( FString updatedCvar );

	void OnLocalUserInfoCreated( ULocalUserInfo* userInfo );
	void OnLoginStatusChanged( ULocalUserInfo* userInfo, const UE::Online::FAccountInfo& accountInfo, UOnlineIntegrationBackend* backend );
	/** Adds the identity by which a server recognises the player again to the options of a travel. */
	void OnAboutToTravel( ULocalUserInfo* userInfo, TMap<FString, FString>& options );
	/** Returns null while the player is not known to any online service. */
	ULocalUserInfo* GetUserInfo() const;
	UOnlineIntegrationBackend* GetPlatformBackend() const;

	/** The loading screen is shown from the end of a map's loading until the player has a controller of the game. */
	void OnMapLoadedWithWorld( UWorld* world );
	void CheckEarlyLoadingScreenVisibility();
	void ForceHideEarlyLoadingScreen();

	/** Lists the joinable games and the sessions of friends. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Session", meta = ( AllowPrivateAccess = "true" ) )
	TObjectPtr<UKRJoinableGamesViewModel> mJoinableGamesModel;

	/** Filled on first use, like the map from each parent context to its children. */
	UPROPERTY()
	TArray<TObjectPtr<UKRInputMappingContext>> mAllRebindableMappingContexts;

	/**
	 * The web service that answers a request for "/?format=json" with the caller's address, as the field "ip" of a JSON object. Without a scheme,
	 * it is asked over HTTPS.
	 */
	UPROPERTY( config )
	FString mPublicAddressHost;

	/** Empty until the web service has answered. */
	FString mPublicPlayerAddress;
	TMultiMap<TSoftObjectPtr<UKRInputMappingContext>, TSoftObjectPtr<UKRInputMappingContext>> mChildMappingContexts;
	bool mHasFoundChildMappingContexts = false;
	TSharedPtr<SKRMinimalLoadingScreen> mMinimalLoadingScreen;
	FTimerHandle mPresenceTimerHandle;
};
