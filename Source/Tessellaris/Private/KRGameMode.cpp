/*
 * Runs a session from its URL options to its end and ties it to saves, telemetry and an optional
 * dedicated server component. InitGame reads the options and decides whether a save is to be
 * loaded, InitGameState loads it and settles the session name, and PostActorsInitialized lets the
 * save session finish once the world's actors are ready. The three share mShouldLoadSave, which
 * turns false if loading fails, so that later steps see a new session. Where a server component
 * exists, it hears of the main events and can override some answers.
 */
#include "KRGameMode.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/Engine.h"
#include "Kismet/GameplayStatics.h"
#include "KRConstants.h"
#include "KRGameInstance.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Misc/CoreDelegates.h"
#include "Online/KRGameSessionOnline.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Server/KRDedicatedServerInterface.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRHUD.h"
#include "ZUZedivodav.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameMode )

const FString AKRGameMode::LoadGameOption = TEXT( "loadgame" );
const FString AKRGameMode::SessionNameOption = TEXT( "sessionName" );
const FString AKRGameMode::StartLocationOption = TEXT( "startloc" );
const FString AKRGameMode::AllowPossessAnyOption = TEXT( "allowPossessAny" );
const FString AKRGameMode::EnableAdvancedGameSettingsOption = TEXT( "enableAdvancedGameSettings" );
const FString AKRGameMode::AdvancedGameSettingsOption = TEXT( "advancedGameSettings" );
const FString AKRGameMode::SkipOnboarding = TEXT( "skiponboarding" );
// The set copies the constants above, so it must stay below them: statics of one file are
// initialized in the order of their definitions. Lookups ignore case, as FString keys do, so
// "?LISTEN" is caught too.
const TSet<FString> AKRGameMode::MapOptionsToNeverSave = { TEXT( "listen" ), LoadGameOption, SessionNameOption, StartLocationOption, AdvancedGameSettingsOption,
	EnableAdvancedGameSettingsOption, AllowPossessAnyOption,
	// A save that is made during a gameplay test must not start the test again.
	TEXT( "KRStartupTest" ), TEXT( "KREnableTestManager" ) };

/** Leaves the value alone when the option is missing or empty. */
static void ReadFloatOption( const FString& Options, const TCHAR* Key, float& Value )
{
	const FString Text = UGameplayStatics::ParseOption( Options, Key );
	if( !Text.IsEmpty() )
	{
		Value = FCString::Atof( *Text );
	}
}

AKRGameMode::AKRGameMode()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;

	DefaultPawnClass = AKRCharacterPlayer::StaticClass();
	PlayerControllerClass = AKRPlayerController::StaticClass();
	HUDClass = AKRHUD::StaticClass();
	GameStateClass = AKRGameState::StaticClass();
	PlayerStateClass = AKRPlayerState::StaticClass();
	GameSessionClass = AKRGameSessionOnline::StaticClass();
	bStartPlayersAsSpectators = false;
	bDelayedStart = false;
	// Zero means no expiry: the state of a player who left stays until something removes it, and
	// Serialize can write it into saves.
	InactivePlayerStateLifeSpan = 0.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// Start

UKRDedicatedServerGameModeComponentInterface* AKRGameMode::AskForDedicatedServerComponent()
{
	const UKRGameInstance* const GameInstance = GetWorld()->GetGameInstance<UKRGameInstance>();
	IKRDedicatedServerInterface* const Server = GameInstance ? GameInstance->GetDedicatedServerInterface() : nullptr;
	UKRDedicatedServerGameModeComponentInterface* const Component = Server ? Server->GetGameModeComponent( this ) : nullptr;
	// Null is a legal result just when there is no dedicated server. A server that supplies no
	// component is a setup error and stops here.
	checkf( Component || !Server, TEXT( "mDedicatedServerInterface" ) );
	return Component;
}

void AKRGameMode::InitGame( const FString& MapName, const FString& Options, FString& ErrorMessage )
{
	// This has to come before Super::InitGame, which spawns the game session. A class chosen later
	// would have no effect on it.
	mDedicatedServerInterface = AskForDedicatedServerComponent();
	if( mDedicatedServerInterface )
	{
		// The engine makes the game session from this class.
		GameSessionClass = mDedicatedServerInterface->GetGameSessionClass( GameSessionClass );
	}
	if( !GameStateClass )
	{
		// The engine would make a game state without subsystems.
		UE_LOG( LogGame, Error, TEXT( "%s has no GameStateClass, so it uses the native one" ), *GetClass()->GetName() );
		GameStateClass = AKRGameState::StaticClass();
	}
	DiscoverDefaultRemoteCallObjects();

	// Super also stores the options in OptionsString, from which InitGameState and later methods
	// read them again.
	Super::InitGame( MapName, Options, ErrorMessage );

	// The option can switch this on but never off, so a value of true that was set beforehand
	// survives a URL without it.
	mAllowPossessAny |= UGameplayStatics::HasOption( Options, AllowPossessAnyOption );
	ReadSaveOptions( Options );
	ReadMapOptions( Options );

	if( ShouldSetupSave() )
	{
		// ReadSaveOptions must have run by now, because Init is told whether a save will be
		// loaded.
		mSaveSession = NewObject<UKRSaveSession>( this, TEXT( "TheSaveSystem" ) );
		mSaveSession->Init( mShouldLoadSave, this );
	}

	ReadFloatOption( Options, TEXT( "DayLength" ), mDayLength );
	ReadFloatOption( Options, TEXT( "NightLength" ), mNightLength );
	mIsGameWorld = GetWorld()->WorldType == EWorldType::Game;

	if( UKRGameUserSettings* const UserSettings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		UserSettings->SubscribeToOptionUpdate(
			KRServerRestartTimeSlotKey, TDelegate<void( FString, FVariant )>::CreateUObject( this, &AKRGameMode::OnSessionRestartTimeSlotUpdated ) );
	}
	GEngine->OnTravelFailure().AddUObject( this, &AKRGameMode::OnTravelFailure );
	mSessionStartTime = FDateTime::Now();
	RecalculateSessionRestartTime();

	// Servers count on hearing of it twice: as the one that is there now, and as the one that was there at the start.
	if( UKRDedicatedServerGameModeComponentInterface* const Component = AskForDedicatedServerComponent() )
	{
		Component->OnInitGame( MapName, Options, ErrorMessage );
	}
	if( mDedicatedServerInterface )
	{
		mDedicatedServerInterface->OnInitGame( MapName, Options, ErrorMessage );
	}
}

void AKRGameMode::ReadSaveOptions( const FString& Options )
{
	UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	// This flag is static and outlasts the world, so a value left by an earlier session must not
	// leak into this one.
	UKRSaveSystem::mIsUsingBundledSaves = false;
	mShouldLoadSave = false;

	const AKRWorldSettings* const WorldSettings = AKRWorldSettings::Get( GetWorld() );
	// The URL wins over the default save of the world. Even an empty "?loadgame=" counts as given:
	// it hides the default, leaves the name empty and so begins a new session.
	if( UGameplayStatics::HasOption( Options, LoadGameOption ) )
	{
		mSaveGameToLoad = UGameplayStatics::ParseOption( Options, LoadGameOption );
	}
	else if( WorldSettings && !WorldSettings->mDefaultLoadSave.IsEmpty() )
	{
		UKRSaveSystem::mIsUsingBundledSaves = true;
		mSaveGameToLoad = WorldSettings->mDefaultLoadSave;
	}
	if( !mSaveGameToLoad.IsEmpty() )
	{
		// A missing save is no error. The flag stays false, and the code below reads starting
		// point and session name as for any new session.
		mShouldLoadSave = SaveSystem && SaveSystem->SaveGameExistsSync( mSaveGameToLoad );
		if( !mShouldLoadSave )
		{
			UE_LOG( LogGame, Warning, TEXT( "There is no save '%s': a new session begins" ), *mSaveGameToLoad );
		}
	}

	if( mShouldLoadSave )
	{
		return; // the save knows its session and its starting area
	}
	// Without the option the tag keeps the value it had, unlike in AbandonSave, where it becomes
	// None.
	if( UGameplayStatics::HasOption( Options, StartLocationOption ) )
	{
		mStartingPointTagName = FName( UGameplayStatics::ParseOption( Options, StartLocationOption ) );
	}
	mSaveSessionName = UGameplayStatics::ParseOption( Options, SessionNameOption );
	if( mSaveSessionName.IsEmpty() && SaveSystem ) // sessions without a name would write over each other's saves
	{
		mSaveSessionName = SaveSystem->GenerateNewSessionName( GetWorld() );
	}
}

void AKRGameMode::ReadMapOptions( const FString& Options )
{
	mMapOptions.Reset();
	FString Rest = Options, Pair;
	// GrabOption cuts the first pair off Rest until none is left. From
	// "?listen?DayLength=50?sessionName=A?foo" the result is "?DayLength=50?foo": two keys are in
	// the set, and a key without a value gets no equals sign.
	while( UGameplayStatics::GrabOption( Rest, Pair ) )
	{
		FString Key, Value;
		UGameplayStatics::GetKeyValue( Pair, Key, Value );
		if( !Key.IsEmpty() && !MapOptionsToNeverSave.Contains( Key ) )
		{
			mMapOptions += TEXT( "?" ) + Key;
			if( !Value.IsEmpty() )
			{
				mMapOptions += TEXT( "=" ) + Value;
			}
		}
	}
}

void AKRGameMode::InitGameState()
{
	Super::InitGameState();

	AKRGameState* const State = GetGameState<AKRGameState>();
	if( State )
	{
		State->Init();
	}
	// If loading fails, AbandonSave clears mShouldLoadSave, so the steps below no longer treat the
	// session as a loaded one and the header is not read.
	if( mShouldLoadSave && mSaveSession && !mSaveSession->LoadGame( mSaveGameToLoad ) )
	{
		AbandonSave();
	}
	if( mShouldLoadSave && mSaveSessionName.IsEmpty() )
	{
		// The save holds a game mode that this world could not restore. Its header names the session too.
		FSaveHeader Header;
		UKRSaveSystem::Get( GetWorld() )->LoadSaveGameHeaderSync( mSaveGameToLoad, Header );
		mSaveSessionName = Header.SessionName;
	}
	// The flag has to hold from the check for the file in ReadSaveOptions through the load and the
	// header above. After that, saves are looked up in the normal way again.
	UKRSaveSystem::mIsUsingBundledSaves = false;
	if( FWorldContext* const Context = GEngine->GetWorldContextFromWorld( GetWorld() ) )
	{
		Context->LastURL.RemoveOption( *LoadGameOption ); // A relative travel would inherit it, and return to this save.
		if( mShouldLoadSave )
		{
			Context->LastURL.RemoveOption( *SessionNameOption ); // It goes with the save, and the next session must not get its name.
		}
	}
	// The name is final only here, since loading, the header or AbandonSave may each have changed
	// it.
	if( State )
	{
		State->SetSessionName( mSaveSessionName );
	}
	// The delegate is global, so the handle is kept for EndPlay to unbind it.
	mActorsInitializedHandle = FWorldDelegates::OnWorldInitializedActors.AddUObject( this, &AKRGameMode::PostActorsInitialized );
	if( State && !mIsMainMenu )
	{
		ApplyAdvancedGameSettings();
	}
}

void AKRGameMode::AbandonSave()
{
	UE_LOG( LogGame, Error, TEXT( "The save '%s' cannot be loaded: nothing of it is restored, and nothing is written over it" ), *mSaveGameToLoad );
	mShouldLoadSave = false;
	// 255 stands just before slot 0: GenerateNextAutoSaveId adds one, the uint8 wraps to 0, and
	// the rotation starts afresh.
	mLastAutoSaveId = 255;
	// ReadSaveOptions returned before it read this option, because it still expected the save to
	// supply the starting area. Without the option the name becomes None.
	mStartingPointTagName = FName( UGameplayStatics::ParseOption( OptionsString, StartLocationOption ) );
	if( UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() ) )
	{
		// A newly generated name keeps the saves of this session apart from those of the one that
		// failed to load.
		mSaveSessionName = SaveSystem->GenerateNewSessionName( GetWorld() );
	}
}

void AKRGameMode::ApplyAdvancedGameSettings()
{
	AKRGameState* const State = GetGameState<AKRGameState>();
	// In a loaded session the URL can switch creative mode on, but a settings string in it is
	// ignored. Creative mode that is already on is not set again.
	if( mShouldLoadSave )
	{
		if( UGameplayStatics::HasOption( OptionsString, EnableAdvancedGameSettingsOption ) && !State->IsCreativeModeEnabled() )
		{
			State->SetCreativeModeEnabled();
		}
		return;
	}
	if( UGameplayStatics::HasOption( OptionsString, AdvancedGameSettingsOption ) )
	{
		// Giving a settings string is enough to turn creative mode on. The mode is set before the
		// values are read in.
		State->SetCreativeModeEnabled();
		if( IKRAdvancedGameSettingsInterface* const Settings = GetWorld()->GetSubsystem<UKRAdvancedGameSettings>() )
		{
			Settings->DeserializeSettingsFromString( UGameplayStatics::ParseOption( OptionsString, AdvancedGameSettingsOption ) );
		}
	}
}

void AKRGameMode::PostActorsInitialized( const FWorldDelegates::FActorsInitializedParams& Params )
{
	// The delegate fires for every world in the process, for example a second one in the editor,
	// so others are filtered out. No save session means there is nothing to finish.
	if( Params.World == GetWorld() && mSaveSession )
	{
		mSaveSession->RoutePostLoadGame();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Life

void AKRGameMode::BeginPlay()
{
	Super::BeginPlay();
	if( UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) )
	{
		Telemetry->SetStateString( TEXT( "save_game_id" ), mSaveSession ? mSaveSession->GetSaveGameIdentifier() : FString( KRNullText ) );
		// What is reported as the map is the starting point tag, not the name of the level.
		Telemetry->SetStateString( TEXT( "map" ), mStartingPointTagName.ToString() );
	}
	if( mDedicatedServerInterface )
	{
		mDedicatedServerInterface->OnBeginPlay();
	}
}

void AKRGameMode::EndPlay( const EEndPlayReason::Type EndPlayReason )
{
	Super::EndPlay( EndPlayReason );
	// Without this, the global delegate would keep a binding to a game mode whose world is gone.
	FWorldDelegates::OnWorldInitializedActors.Remove( mActorsInitializedHandle );
	if( mSaveSession )
	{
		mSaveSession->Cleanup();
	}
	if( UZUZedivodav* const Telemetry = UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) )
	{
		// The telemetry instance belongs to the game instance and outlives this world, so its
		// state is reset here, or later events would still carry this session's values.
		Telemetry->SetStateString( TEXT( "save_game_id" ), KRNullText );
		Telemetry->SetStateString( TEXT( "map" ), KRNullText );
	}
	FCoreDelegates::LoadedSaveGameChanged.Broadcast( false );
	if( mDedicatedServerInterface )
	{
		mDedicatedServerInterface->OnEndPlay( EndPlayReason );
	}
}

void AKRGameMode::Tick( float DeltaSeconds )
{
	Super::Tick( DeltaSeconds );
	// mIsGameWorld is false for play in the editor, so the restart timer never runs there.
	if( HasActorBegunPlay() && mIsGameWorld )
	{
		TickSessionRebootTimer();
	}
	if( mDedicatedServerInterface )
	{
		mDedicatedServerInterface->OnTick( DeltaSeconds );
	}
}

bool AKRGameMode::IsPaused() const
{
	const bool IsPaused = Super::IsPaused();
	// The server component has the last word and gets the engine's answer as its input.
	// ShouldSkipOnboarding works the same way.
	return mDedicatedServerInterface ? mDedicatedServerInterface->FilterIsPaused( IsPaused ) : IsPaused;
}

bool AKRGameMode::ShouldSkipOnboarding() const
{
	const bool ShouldSkip = !mIsMainMenu && UGameplayStatics::HasOption( OptionsString, SkipOnboarding );
	return mDedicatedServerInterface ? mDedicatedServerInterface->FilterShouldSkipOnboarding( ShouldSkip ) : ShouldSkip;
}

void AKRGameMode::SetSaveSessionName( const FString& name )
{
	mSaveSessionName = name;
	// There may be no game state yet. The stored name is enough then, because InitGameState passes
	// it on.
	if( AKRGameState* const State = GetGameState<AKRGameState>() )
	{
		State->SetSessionName( mSaveSessionName );
	}
	AKRGameSessionOnline* const Session = Cast<AKRGameSessionOnline>( GameSession );
	if( IsValid( Session ) )
	{
		// This comes last, so that the online session is updated when the new name is already in
		// place.
		Session->UpdateGameSession();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Saves

void AKRGameMode::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) { checkNoEntry(); }

void AKRGameMode::Serialize( FArchive& Ar )
{
	Super::Serialize( Ar );
	Ar.UsingCustomVersion( FSaveCustomVersion::GUID );
	// Just save games carry the list below. Other archives must leave before it, in both
	// directions, or reading and writing would no longer match.
	if( !Ar.IsSaveGame() )
	{
		return;
	}

	// Players who left can come back after a restart.
	TArray<UObject*> PlayerStates;
	if( Ar.IsSaving() )
	{
		for( APlayerState* PlayerState : InactivePlayerArray )
		{
			if( IsValid( PlayerState ) )
			{
				PlayerStates.AddUnique( PlayerState );
			}
		}
	}
	// The same line writes and reads: when saving, the array was filled above, and when loading,
	// it is filled here. Null and pending-kill states were left out before, so they don't reach
	// the save.
	Ar << PlayerStates;
	if( Ar.IsLoading() )
	{
		// The loaded list replaces the current one instead of adding to it. Entries that come back
		// null or with another class are dropped by the cast.
		InactivePlayerArray.Empty();
		for( UObject* Object : PlayerStates )
		{
			if( APlayerState* const PlayerState = Cast<APlayerState>( Object ) )
			{
				InactivePlayerArray.AddUnique( PlayerState );
			}
		}
	}
}

void AKRGameMode::TriggerWorldSave( const FString& saveGameName )
{
	// There is no save session if ShouldSetupSave said no in InitGame. Such a request is logged
	// and dropped.
	if( !mSaveSession )
	{
		UE_LOG( LogGame, Warning, TEXT( "Couldn't save world as no SaveSession" ) );
		return;
	}
	mSaveSession->SaveWorldImplementation( saveGameName );
}

void AKRGameMode::TriggerBundledWorldSave( const FString& saveGameName )
{
	if( !mSaveSession )
	{
		UE_LOG( LogGame, Warning, TEXT( "Couldn't do bundled save world as no SaveSession" ) );
		return;
	}
	mSaveSession->BundledSaveWorldImplementation( saveGameName );
}

uint8 AKRGameMode::GenerateNextAutoSaveId()
{
	check( mSaveSession );
	// The lower bound of 1 prevents a division by zero in the next step, and the upper one keeps
	// the count within a uint8.
	const uint8 NumSlots = uint8( FMath::Clamp<int32>( mSaveSession->GetNumRotatingAutosaves(), 1, MAX_uint8 ) );
	// With 3 slots the ids run 0, 1, 2, 0. If the number of slots shrinks from 5 to 3 after id 4,
	// the next id is 5 % 3 = 2, which is in range again.
	mLastAutoSaveId = uint8( mLastAutoSaveId + 1 ) % NumSlots;
	return mLastAutoSaveId;
}

// ---------------------------------------------------------------------------------------------------------------------
// Options

FName UKRGameModeStatics::GetStartingAreaNameFromOptions( const TMap<FString, FString>& options )
{
	// These helpers take options that are already split into a map, so they work without a running
	// game mode. A missing key gives None.
	const FString* const Name = options.Find( AKRGameMode::StartLocationOption );
	return Name ? FName( *Name ) : NAME_None;
}

bool UKRGameModeStatics::HasSkipOnboardingOption( const TMap<FString, FString>& options ) { return options.Contains( AKRGameMode::SkipOnboarding ); }

bool UKRGameModeStatics::HasAdvancedGameSettings( const TMap<FString, FString>& options )
{
	// Either key is enough, and the values are not looked at.
	return options.Contains( AKRGameMode::EnableAdvancedGameSettingsOption ) || options.Contains( AKRGameMode::AdvancedGameSettingsOption );
}
