/*
 * Ties a local player to his online account, the early loading screen, the view options and the
 * input contexts. PlayerAdded hooks the player to his user info, the settings and two process-wide
 * events, and callbacks drive most of the rest until PlayerRemoved. A map load shows the loading
 * screen, which the arrival of a real controller hides again. A login renews the cached account
 * id, which a later travel writes into the login options. The public address is asked for at
 * construction and arrives later, if at all.
 */
#include "Player/KRLocalPlayer.h"

#include "CommonSessionSubsystem.h"
#include "CommonUserSubsystem.h"
#include "CoreGlobals.h"
#include "Debug/KRCheatManager.h"
#include "Dom/JsonObject.h"
#include "Engine/GameInstance.h"
#include "Engine/GameViewportClient.h"
#include "Engine/World.h"
#include "HAL/PlatformMisc.h"
#include "HAL/PlatformProcess.h"
#include "HttpModule.h"
#include "Input/KRInputLibrary.h"
#include "Input/KRInputMappingContext.h"
#include "Interfaces/IHttpResponse.h"
#include "KRGameInstance.h"
#include "KRLogCategories.h"
#include "LauncherInfo.h"
#include "LocalUserInfo.h"
#include "Misc/DateTime.h"
#include "Online/KRClientIdentity.h"
#include "Online/KROnlineAccounts.h"
#include "OnlineIntegrationBackend.h"
#include "OnlineIntegrationSubsystem.h"
#include "OnlineUserInfo.h"
#include "Player/KRPlayerController.h"
#include "SKRMinimalLoadingScreen.h"
#include "Save/KRSaveSession.h"
#include "Serialization/JsonSerializer.h"
#include "Settings/KRGameUserSettings.h"
#include "SocketSubsystem.h"
#include "TimerManager.h"
#include "UI/KRErrorMessage.h"
#include "UI/KRJoinableGamesViewModel.h"
#include "UserSettings/EnhancedInputUserSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLocalPlayer )

static constexpr const TCHAR* MaintainYAxisOption = TEXT( "KR.MaintainYAxisFOV" );

UKRLocalPlayer::UKRLocalPlayer()
{
	mJoinableGamesModel = CreateDefaultSubobject<UKRJoinableGamesViewModel>( TEXT( "JoinableGamesModel" ) );
	// A server has a default object too, and must not ask a web service for anything.
	if( !HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) )
	{
		RequestPublicPlayerAddress();
	}
}

void UKRLocalPlayer::PlayerAdded( UGameViewportClient* viewportClient, FPlatformUserId platformUserId )
{
	Super::PlayerAdded( viewportClient, platformUserId );

	UCommonUserSubsystem* const Users = GetGameInstance()->GetSubsystem<UCommonUserSubsystem>();
	if( Users )
	{
		FCommonUserInitializeParams Params;
		Params.LocalPlayerIndex = FPlatformMisc::GetUserIndexForPlatformUser( platformUserId );
		Params.PlatformUser = platformUserId;
		Users->TryToInitializeUser( Params );
	}
	// Only the first platform user starts with the account id stored by an earlier session. It
	// fills the cache until a login reports the real id, which OnLoginStatusChanged compares with
	// this one.
	if( platformUserId.GetInternalId() == 0 && GetPlatformBackend() )
	{
		SetCachedUniqueNetId( KRReadLastUsedAccountId( this ) );
	}
	if( Users )
	{
		// The login listener hangs on the user info object, so it can be added only in the
		// callback that hands this object over.
		Users->WhenLocalUserInfoIsCreated_Native(
			platformUserId, UCommonUserSubsystem::FOnLocalUserInfoCreatedNative::CreateUObject( this, &UKRLocalPlayer::OnLocalUserInfoCreated ) );
	}
	SubscribeToOptionUpdates();

	constexpr int32 AboveAllWidgets = 5000;
	mMinimalLoadingScreen = MakeShared<SKRMinimalLoadingScreen>();
	if( viewportClient )
	{
		viewportClient->AddViewportWidgetContent( mMinimalLoadingScreen.ToSharedRef(), AboveAllWidgets );
		// The widget stays in the viewport for the player's whole life and is only shown or
		// collapsed, so a map load need not build it first.
		mMinimalLoadingScreen->SetVisibility( EVisibility::Collapsed );
	}
	// Both events belong to the process, not to this player, so their handlers must compare the
	// world or the user before they act.
	FCoreUObjectDelegates::PostLoadMapWithWorld.AddUObject( this, &UKRLocalPlayer::OnMapLoadedWithWorld );
	FSessionDelegates::OnJustAboutToTravel.AddUObject( this, &UKRLocalPlayer::OnAboutToTravel );
}

void UKRLocalPlayer::PlayerRemoved()
{
	// Takes back what PlayerAdded registered with longer-lived objects. A removed player can live
	// on until garbage collection, and would otherwise still react to map loads, travels and
	// changed options.
	Super::PlayerRemoved();
	if( const UWorld* const World = GetWorld() )
	{
		// UpdatePresence sets this timer anew at each run, so the chain ends only when the pending
		// one is cleared.
		World->GetTimerManager().ClearTimer( mPresenceTimerHandle );
	}
	// The viewport holds its own reference to the widget. It must be taken out there before the
	// pointer is reset, or nothing here could name it any more.
	if( ViewportClient && mMinimalLoadingScreen )
	{
		ViewportClient->RemoveViewportWidgetContent( mMinimalLoadingScreen.ToSharedRef() );
	}
	mMinimalLoadingScreen.Reset();
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll( this );
	FSessionDelegates::OnJustAboutToTravel.RemoveAll( this );
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->UnsubscribeToAllDynamicOptionUpdate( this );
		Settings->mOnUserSettingsInitialized.RemoveAll( this );
	}
}

bool UKRLocalPlayer::Exec( UWorld* inWorld, const TCHAR* cmd, FOutputDevice& ar )
{
	if( Super::Exec( inWorld, cmd, ar ) )
	{
		return true;
	}
	AKRPlayerController* const Controller = Cast<AKRPlayerController>( PlayerController );
	// Commands the engine did not handle are offered to the replicated cheat manager only where
	// the controller lacks authority, which means on a client. Without a controller or a manager
	// the result is false, so the command counts as unhandled.
	UKRCheatManager* const Cheats = Controller && !Controller->HasAuthority() ? Controller->GetReplicatedCheatManager() : nullptr;
	return Cheats && Cheats->ProcessConsoleExec( cmd, ar, Controller );
}

void UKRLocalPlayer::PushErrorAndAutosave( TSubclassOf<UKRErrorMessage> errorClass )
{
	check( errorClass );
	// The save comes before the error, so that it is already asked for when the error begins to
	// act. Without a save session, the error is still pushed.
	if( UKRSaveSession* const Session = UKRSaveSession::Get( GetWorld() ) )
	{
		Session->Autosave();
	}
	UKRGameInstance::PushError( this, errorClass );
}

// ---------------------------------------------------------------------------------------------------------------------
// The view

void UKRLocalPlayer::SubscribeToOptionUpdates()
{
	UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	if( !Settings )
	{
		return;
	}
	TArray<UKRUserSettingApplyType*> Options;
	Settings->GetAllUserSettings( Options );
	// An empty list means that the settings are not ready. This method then registers itself for
	// their initialization event and runs again from the top, so that nothing is bound to an
	// option that does not exist yet.
	if( Options.IsEmpty() )
	{
		Settings->mOnUserSettingsInitialized.AddUObject( this, &UKRLocalPlayer::SubscribeToOptionUpdates );
		return;
	}
	FOptionUpdated Listener;
	Listener.BindDynamic( this, &UKRLocalPlayer::OnMaintainYAxisFOVUpdated );
	Settings->SubscribeToDynamicOptionUpdate( MaintainYAxisOption, Listener );
	// The listener hears only of later changes, so the present value is applied by hand once.
	OnMaintainYAxisFOVUpdated( MaintainYAxisOption );
}

// The parameter is there because a dynamic delegate needs the exact signature. The value is read
// from the settings each time, so the call in SubscribeToOptionUpdates and a real change take the
// same path.
void UKRLocalPlayer::OnMaintainYAxisFOVUpdated( FString updatedCvar )
{
	const bool MaintainsYAxis = UKRGameUserSettings::GetKRGameUserSettings()->GetBoolOptionValue( MaintainYAxisOption );
	AspectRatioAxisConstraint = MaintainsYAxis ? AspectRatio_MaintainYFOV : AspectRatio_MaintainXFOV;
}

void UKRLocalPlayer::OnMapLoadedWithWorld( UWorld* world )
{
	// The event reports the worlds of all game instances in the process, as when the editor plays
	// with several clients, so others are skipped.
	if( world != GetWorld() )
	{
		return;
	}
	if( mMinimalLoadingScreen )
	{
		// The screen goes up first, and the check after it takes it down on the next tick if the
		// controller is already there. If not, SwitchController or ReceivedPlayerController
		// repeats the check later.
		mMinimalLoadingScreen->SetVisibility( EVisibility::All );
	}
	CheckEarlyLoadingScreenVisibility();
}

// Hides the loading screen one tick late, and only for a real controller. While a client waits for
// the server's level, the engine gives the player a temporary controller of exactly the pending
// class, and that one must leave the screen up. The method can be called at any time and more than
// once, since hiding twice changes nothing.
void UKRLocalPlayer::CheckEarlyLoadingScreenVisibility()
{
	if( IsValid( PlayerController ) && PlayerController->GetClass() != PendingLevelPlayerControllerClass && GetGameInstance() )
	{
		GetGameInstance()->GetTimerManager().SetTimerForNextTick( this, &UKRLocalPlayer::ForceHideEarlyLoadingScreen );
	}
}

void UKRLocalPlayer::ForceHideEarlyLoadingScreen()
{
	if( mMinimalLoadingScreen )
	{
		mMinimalLoadingScreen->SetVisibility( EVisibility::Collapsed );
	}
}

void UKRLocalPlayer::SwitchController( APlayerController* controller )
{
	Super::SwitchController( controller );
	CheckEarlyLoadingScreenVisibility();
}

void UKRLocalPlayer::ReceivedPlayerController( APlayerController* controller )
{
	Super::ReceivedPlayerController( controller );
	CheckEarlyLoadingScreenVisibility();
	// In a running world, the controller has begun play without its player, and so could not publish his presence.
	if( controller->HasActorBegunPlay() )
	{
		UpdatePresence();
	}
}

// Hides the screen at once, without looking at the controller as CheckEarlyLoadingScreenVisibility
// does.
void UKRLocalPlayer::CleanupViewState( FStringView midParentPath )
{
	Super::CleanupViewState( midParentPath );
	ForceHideEarlyLoadingScreen();
}

// ---------------------------------------------------------------------------------------------------------------------
// The public address

void UKRLocalPlayer::RequestPublicPlayerAddress()
{
	// The constructor runs before this object gets its configured values.
	const FString& Host = GetDefault<UKRLocalPlayer>()->mPublicAddressHost;
	// An address already known, or no configured host, means that no request is sent. An empty
	// host is thus the way to turn the lookup off.
	if( !mPublicPlayerAddress.IsEmpty() || Host.IsEmpty() )
	{
		return;
	}
	const FHttpRequestRef Request = FHttpModule::Get().CreateRequest();
	// The answer comes in a later frame. The binding holds this object weakly, so a player
	// destroyed in the meantime is not called.
	Request->OnProcessRequestComplete().BindUObject( this, &UKRLocalPlayer::OnPublicPlayerAddressResponse );
	// A configured host that brings its own scheme is used as it is, and one without gets https in
	// front.
	Request->SetURL( ( Host.Contains( TEXT( "://" ) ) ? FString() : FString( TEXT( "https://" ) ) ) + Host + TEXT( "/?format=json" ) );
	Request->SetVerb( TEXT( "GET" ) );
	Request->SetHeader( TEXT( "User-Agent" ), TEXT( "X-UnrealEngine-Agent" ) );
	Request->SetHeader( TEXT( "Content-Type" ), TEXT( "application/json" ) );
	Request->ProcessRequest();
}

void UKRLocalPlayer::OnPublicPlayerAddressResponse( FHttpRequestPtr request, FHttpResponsePtr response, bool bConnectedSuccessfully )
{
	TSharedPtr<FJsonObject> Answer;
	// A failed connection, a missing response or a body that is not a JSON object leaves the old
	// address in place and tells no listener. The order matters: the response may be read only
	// after it was found to be there.
	if( !bConnectedSuccessfully || !response || !FJsonSerializer::Deserialize( TJsonReaderFactory<>::Create( response->GetContentAsString() ), Answer )
		|| !Answer )
	{
		return;
	}
	// An answer without the "ip" field ends with an empty address, yet listeners are told all the
	// same. They must be ready for an empty one.
	mPublicPlayerAddress.Reset();
	Answer->TryGetStringField( TEXT( "ip" ), mPublicPlayerAddress );
	mOnPublicAddressUpdated.Broadcast();
}

void UKRLocalPlayer::GetUserWatermarkInformation( TArray<FString>& OutWatermarkData ) const
{
	// The hardware address and the user name are read once per process, at the first call, because
	// they are not expected to change while it runs. All later calls share the strings.
	static const FString MacAddress = []
	{
		const TArray<uint8> Bytes = FPlatformMisc::GetMacAddress();
		return BytesToHex( Bytes.GetData(), Bytes.Num() );
	}();
	static const FString UserName = FPlatformProcess::UserName( true );

	OutWatermarkData.Reset();
	OutWatermarkData.Add( GLauncherId.ToUpper() );
	OutWatermarkData.Add( GetNickname() );
	// Only an id of the newer kind can be turned into text by this registry. Without one the entry
	// is left out, so the entries after it move up by one, and readers cannot rely on fixed
	// positions.
	if( const FUniqueNetIdRepl Id = GetPreferredUniqueNetId(); Id.IsV2() )
	{
		OutWatermarkData.Add( UE::Online::FOnlineIdRegistryRegistry::Get().ToString( Id.GetV2() ) );
	}
	// Until the public address has arrived, the machine's own address in the local network takes
	// its place. The false leaves out the port.
	if( mPublicPlayerAddress.IsEmpty() )
	{
		bool CanBindAll = false;
		OutWatermarkData.Add( ISocketSubsystem::Get( TEXT( "UNIX" ) )->GetLocalHostAddr( *GLog, CanBindAll )->ToString( false ) );
	}
	else
	{
		OutWatermarkData.Add( mPublicPlayerAddress );
	}
	OutWatermarkData.Add( MacAddress );
	OutWatermarkData.Add( UserName );
	OutWatermarkData.Add( FDateTime::Now().ToString( TEXT( "%Y-%m-%d" ) ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// The online services

ULocalUserInfo* UKRLocalPlayer::GetUserInfo() const
{
	// The game instance or its subsystem can be missing while the player is set up or torn down,
	// so each link is tested and callers must expect null.
	const UCommonUserSubsystem* const Users = GetGameInstance() ? GetGameInstance()->GetSubsystem<UCommonUserSubsystem>() : nullptr;
	return Users ? Users->GetUserInfoForPlatformUser( GetPlatformUserId() ) : nullptr;
}

UOnlineIntegrationBackend* UKRLocalPlayer::GetPlatformBackend() const
{
	const UOnlineIntegrationSubsystem* const Online = GetGameInstance() ? GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>() : nullptr;
	return Online ? Online->GetOnlineIntegrationState()->GetPlatformBackend() : nullptr;
}

FString UKRLocalPlayer::GetNickname() const
{
	const ULocalUserInfo* const User = GetUserInfo();
	const UOnlineUserBackendLink* const Link = User ? User->GetPlatformBackend() : nullptr;
	// The platform's name wins, and the engine's own answer serves as long as there is no user
	// info or no link to the platform.
	return Link ? Link->GetNickname() : Super::GetNickname();
}

void UKRLocalPlayer::OnLocalUserInfoCreated( ULocalUserInfo* userInfo )
{
	// From here on each login change of this user reaches OnLoginStatusChanged, and the view model
	// of joinable games learns whose games to look for.
	userInfo->AddOnLoginStateChangeDelegate( ULocalUserInfo::FOnLoginStateChange::FDelegate::CreateUObject( this, &UKRLocalPlayer::OnLoginStatusChanged ) );
	mJoinableGamesModel->SetLocalUser( userInfo );
}

void UKRLocalPlayer::OnLoginStatusChanged( ULocalUserInfo* userInfo, const UE::Online::FAccountInfo& accountInfo, UOnlineIntegrationBackend* backend )
{
	// Logouts and states in between end here, so the cached id of the last login stays in use
	// after a logout.
	if( accountInfo.LoginStatus != UE::Online::ELoginStatus::LoggedIn )
	{
		return;
	}
	// Several services can report a login for the same user. A null backend must not count as the
	// platform's, even when there is no platform backend and both pointers are null.
	const bool IsPlatformLogin = backend && backend == GetPlatformBackend();
	// An id of the older kind is always replaced.
	if( const FUniqueNetIdRepl CachedId = GetCachedUniqueNetId(); !CachedId.IsV2() || CachedId.GetV2() != accountInfo.AccountId )
	{
		SetCachedUniqueNetId( accountInfo.AccountId );
		// The next start reads the stored id as one of the platform's service, so that of another service would name a stranger.
		if( IsPlatformLogin )
		{
			KRStoreLastUsedAccountId( accountInfo.AccountId, this );
		}
	}
	// This runs even when the cached id was already right, since on a normal start the stored id
	// equals the one now logged in and the block above is skipped.
	RefreshRecentRegisteredSocialAccountID();
	if( IsPlatformLogin )
	{
		GetGameInstance()->GetSubsystem<UCommonUserSubsystem>()->UpdateAllAggregatedStats( accountInfo.AccountId, backend );
	}
}

void UKRLocalPlayer::RefreshRecentRegisteredSocialAccountID()
{
	const ULocalUserInfo* const User = GetUserInfo();
	const UOnlineIntegrationBackend* const Backend = GetPlatformBackend();
	const UOnlineUserBackendLink* const Link = User && Backend ? User->GetPlatformBackend() : nullptr;
	// The link can exist before the platform login is done, and the login of another service also
	// leads here. Only a finished platform login supplies the key.
	if( !Link || User->GetLoginStatus( Backend ) != UE::Online::ELoginStatus::LoggedIn )
	{
		return;
	}
	FString AccountId = UE::Online::FOnlineIdRegistryRegistry::Get().ToString( Link->GetAccountId() );
	if( Backend->OnlineServicesType == UE::Online::EOnlineServices::Epic )
	{
		// The second part names the account in this game only.
		if( int32 SecondPart = INDEX_NONE; AccountId.FindChar( TEXT( '|' ), SecondPart ) )
		{
			AccountId.LeftInline( SecondPart );
		}
	}
	KRMigrateLastLoginKey( AccountId );
}

// Puts the player's identity into the options sent along with a travel. It gathers the machine's
// login id, the cached account id and the accounts of all services logged in at this moment, and
// packs them as hex text, which has no characters that could break an option string.
void UKRLocalPlayer::OnAboutToTravel( ULocalUserInfo* userInfo, TMap<FString, FString>& options )
{
	// The event is one for all games of the process.
	if( !userInfo || userInfo != GetUserInfo() )
	{
		return;
	}
	FClientIdentityInfo Identity;
	Identity.OfflineId = FPlatformMisc::GetLoginId();
	// The cached id is added without asking for a login state, so that an account known from an
	// earlier session is named even while its service is offline.
	if( const FUniqueNetIdRepl CachedId = GetCachedUniqueNetId(); CachedId.IsV2() )
	{
		Identity.AddAccountId( CachedId.GetV2() );
	}
	for( const UOnlineUserBackendLink* const Link : userInfo->GetOnlineUserInfo()->GetUserBackendLinks() )
	{
		if( userInfo->GetLoginStatus( Link->GetOnlineBackend() ) == UE::Online::ELoginStatus::LoggedIn )
		{
			Identity.AddAccountId( Link->GetAccountId() );
		}
	}
	// Adding to the map replaces a value already stored under this key, so a second travel with
	// the same options carries the newer identity.
	options.Add( FClientIdentityInfo::LoginOption, Identity.ToHexString() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Input mapping contexts

void UKRLocalPlayer::PopulateEnhancedInputUserSettingsWithContexts( UEnhancedInputUserSettings* settings )
{
	// The list itself tells whether the search was done. As long as it finds nothing, each call
	// searches again, unlike the search for child contexts, which has a flag of its own.
	if( mAllRebindableMappingContexts.IsEmpty() )
	{
		TArray<UKRInputMappingContext*> Contexts;
		UKRInputLibrary::GetPlayerRebindableMappingContexts( Contexts );
		mAllRebindableMappingContexts.Append( Contexts );
	}
	for( const UKRInputMappingContext* const Context : mAllRebindableMappingContexts )
	{
		// A context can have been destroyed since the list was filled, so each is checked before
		// it is registered.
		if( IsValid( Context ) )
		{
			settings->RegisterInputMappingContext( Context );
		}
	}
}

// Appends the direct children of the parent to the caller's array without emptying it first. The
// map from parents to children is built once for all parents, and the flag keeps an empty result
// from being searched for again.
void UKRLocalPlayer::PopulateChildMappingContexts( UKRInputMappingContext* parent, TArray<UKRInputMappingContext*>& out_children )
{
	if( !mHasFoundChildMappingContexts )
	{
		UKRInputLibrary::FindAllChildMappingContexts( mChildMappingContexts );
		mHasFoundChildMappingContexts = true;
	}

	TArray<TSoftObjectPtr<UKRInputMappingContext>> References;
	// One parent can have several entries in the map, hence MultiFind. The key is a soft reference
	// made from the pointer, so it matches by asset path.
	mChildMappingContexts.MultiFind( TSoftObjectPtr<UKRInputMappingContext>( parent ), References );
	for( const TSoftObjectPtr<UKRInputMappingContext>& Reference : References )
	{
		// The map holds soft references, so a child may have to be loaded here, which blocks until
		// it is done. One that cannot be loaded is skipped.
		if( UKRInputMappingContext* const Child = Reference.LoadSynchronous() )
		{
			out_children.Add( Child );
		}
	}
}
