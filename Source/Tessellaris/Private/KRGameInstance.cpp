/*
 * Sets up what lasts for the whole run of the game, such as saving, music and local persistence,
 * and ties it to engine events. Init subscribes, StartGameInstance picks the server's or the
 * engine's way to start and then begins telemetry, and Shutdown undoes the subscriptions. Several
 * of these delegates are global and outlive this object, so an added subscription needs its
 * removal in Shutdown.
 */
#include "KRGameInstance.h"

#include "Audio/KRMusicManager.h"
#include "CoreGlobals.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "Framework/Application/SlateApplication.h"
#include "KRWorldSettings.h"
#include "MoviePlayer.h"
#include "OnlineIntegrationSession.h"
#include "Player/KRLocalPersistenceStore.h"
#include "PreLoadScreenManager.h"
#include "Save/KRSaveSystem.h"
#include "Server/KRDedicatedServerInterface.h"
#include "SKRMinimalLoadingScreen.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameInstance )

void UKRGameInstance::Init()
{
	Super::Init();

	mSaveSystem = NewObject<UKRSaveSystem>( this );
	mSaveSystem->Init();
	mMusicManager = UKRMusicManager::CreateMusicManager( this );
	mLocalPersistenceStore = NewObject<UKRLocalPersistenceStore>( this );

	FCoreUObjectDelegates::PreLoadMap.AddUObject( this, &UKRGameInstance::OnPreLoadMap );
	GetEngine()->OnNetworkFailure().AddUObject( this, &UKRGameInstance::SendRecievedNetworkErrorOnDelegate );

	// Slate, and with it focus and input devices, may be absent even outside a dedicated server,
	// for instance in a commandlet.
	if( !IsDedicatedServerInstance() && FSlateApplication::IsInitialized() )
	{
		mFocusChangedHandle = FSlateApplication::Get().OnFocusChanging().AddUObject( this, &UKRGameInstance::OnFocusChanged );
		FSlateApplication::Get().OnLastInputDeviceTypeChanged().AddUObject( this, &UKRGameInstance::OnLastInputDeviceTypeChanged );
	}
}

void UKRGameInstance::StartGameInstance()
{
	// When an exit is already requested, neither a map nor telemetry is started.
	if( IsEngineExitRequested() )
	{
		return;
	}

	IKRDedicatedServerInterface* DedicatedServer = GetDedicatedServerInterface();
	// A server subsystem that handles the start replaces the base class call, so the start event
	// is sent by hand.
	if( DedicatedServer && DedicatedServer->HandleStartGameInstance() )
	{
		BroadcastOnStart();
	}
	else
	{
		Super::StartGameInstance();
	}

	InitGameAnalytics();
	SubmitModTelemetry();
	// The world that is present now is reported directly. The delegate is added afterwards and
	// covers maps loaded later.
	SubmitNetModeTelemetry( GetWorld() );
	FCoreUObjectDelegates::PostLoadMapWithWorld.AddUObject( this, &UKRGameInstance::SubmitNetModeTelemetry );
	SubmitGameStartTelemetry();
}

void UKRGameInstance::Shutdown()
{
	const bool HasUserInterface = !IsDedicatedServerInstance() && FSlateApplication::IsInitialized();
	if( HasUserInterface )
	{
		// Hover events may be off because a gamepad was used last. The setting belongs to the
		// Slate application, so it is restored here.
		FSlateApplication::Get().SetMouseHoverEventsEnabled( true );
	}

	ShutdownTelemetry();

	if( HasUserInterface )
	{
		FSlateApplication::Get().OnFocusChanging().Remove( mFocusChangedHandle );
		FSlateApplication::Get().OnLastInputDeviceTypeChanged().RemoveAll( this );
		mFocusChangedHandle.Reset();
	}

	FCoreUObjectDelegates::PreLoadMap.RemoveAll( this );
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll( this );
	GetEngine()->OnNetworkFailure().RemoveAll( this );

	Super::Shutdown();
}

void UKRGameInstance::LoadComplete( const float LoadTime, const FString& MapName )
{
	const UWorld* World = GetWorld();
	// Without a world, or with world settings of another class, there are no bounds to update.
	if( AKRWorldSettings* Settings = World ? Cast<AKRWorldSettings>( World->GetWorldSettings() ) : nullptr )
	{
		Settings->UpdateWorldBounds();
	}
}

TSubclassOf<UOnlineSession> UKRGameInstance::GetOnlineSessionClass() { return UOnlineIntegrationSession::StaticClass(); }

IKRDedicatedServerInterface* UKRGameInstance::GetDedicatedServerInterface() const
{
	// The first subsystem that implements the interface is taken. Null means that there is none,
	// and StartGameInstance then uses the engine's way.
	for( UGameInstanceSubsystem* Subsystem : GetSubsystemArrayCopy<UGameInstanceSubsystem>() )
	{
		if( Subsystem->GetClass()->ImplementsInterface( UKRDedicatedServerInterface::StaticClass() ) )
		{
			// The checked cast needs an implementation in C++, as one made in a Blueprint has no
			// native interface pointer.
			return CastChecked<IKRDedicatedServerInterface>( Subsystem );
		}
	}
	return nullptr;
}

void UKRGameInstance::OnPreLoadMap( const FString& MapName )
{
	if( IsDedicatedServerInstance() )
	{
		return;
	}

	// The engine's own start-up screen stays until it is done.
	const FPreLoadScreenManager* PreLoadScreens = FPreLoadScreenManager::Get();
	if( PreLoadScreens && PreLoadScreens->HasActivePreLoadScreenType() )
	{
		return;
	}

	FLoadingScreenAttributes LoadingScreen;
	LoadingScreen.WidgetLoadingScreen = SNew( SKRMinimalLoadingScreen );
	// A map that loads in one second still shows the screen for three.
	LoadingScreen.MinimumLoadingScreenDisplayTime = 3.f;
	GetMoviePlayer()->SetupLoadingScreen( LoadingScreen );
	GetMoviePlayer()->PlayMovie();
}
