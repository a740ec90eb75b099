#include "DedicatedServerSubsystem.h"

#include "CoreGlobals.h"
#include "DedicatedServerSettings.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRGameMode.h"
#include "Misc/CommandLine.h"
#include "Misc/CoreDelegates.h"
#include "Misc/Optional.h"
#include "Misc/PackageName.h"
#include "Misc/Parse.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(DedicatedServerSubsystem)

DEFINE_LOG_CATEGORY_STATIC( LogDedicatedServer, Log, All );

namespace
{
	bool NamesCommandLineAMap()
	{
		TArray<FString> Words, Switches;
		FCommandLine::Parse( FCommandLine::Get(), Words, Switches );
		return Words.ContainsByPredicate( []( const FString& Word ) { return !Word.StartsWith( TEXT( "-" ) ); } );
	}

	/** The save that a server goes on with after a restart. Not that of a server which still runs. */
	TOptional<FSaveHeader> FindNewestSave( UWorld* World, const FString& SessionName )
	{
		TArray<FString> Folders;
		UKRSaveSystem::GetSourceSaveDirectoriesPaths( World, Folders );
		TOptional<FSaveHeader> Newest;
		bool IsAnyPlayed = false;
		for( const FSaveHeader& Save : FKRSavePlatform::FindSaveGamesSync( Folders ) )
		{
			const bool IsOfSession = SessionName.IsEmpty() || Save.SessionName == SessionName;
			if( !IsOfSession || ( Newest && Save.SaveDateTime <= Newest->SaveDateTime ) )
			{
				continue;
			}
			if( UKRSaveSession::IsPlayed( Save.SaveIdentifier ) )
			{
				IsAnyPlayed = true;
				continue;
			}
			Newest = Save;
		}
		UE_CLOG( IsAnyPlayed, LogDedicatedServer, Warning,
			TEXT( "Another server plays a session of the same folder, which is left to it: -saveddir gives each server a folder of its own" ) );
		return Newest;
	}

	FString MakeSessionURL( UWorld* World, const UDedicatedServerSettings& Settings )
	{
		FCommonSessionCreationSettings Session;
		Session.MapAssetPath = Settings.mMap.GetAssetPath();
		const TOptional<FSaveHeader> Save = Settings.mContinueSession ? FindNewestSave( World, Settings.mSessionName ) : TOptional<FSaveHeader>();
		if( Save )
		{
			UE_LOG( LogDedicatedServer, Display, TEXT( "Going on with the save '%s' of the session '%s'" ), *Save->SaveName, *Save->SessionName );
			FString Map = Save->MapName;
			if( GEngine->MakeSureMapNameIsValid( Map ) )
			{
				Session.MapAssetPath = FTopLevelAssetPath( FName( *Map ), FPackageName::GetShortFName( Map ) );
			}
			Session.URLOptions.Add( AKRGameMode::LoadGameOption, Save->SaveName );
			return Session.MakeTravelURL() + Save->MapOptions;
		}
		if( !Settings.mSessionName.IsEmpty() )
		{
			Session.URLOptions.Add( AKRGameMode::SessionNameOption, Settings.mSessionName );
		}
		return Session.MakeTravelURL() + Settings.mMapOptions;
	}
}

void UServerSessionSequence::Run()
{
	FCoreUObjectDelegates::PostLoadMapWithWorld.AddUObject( this, &UServerSessionSequence::OnMapLoaded );
	GEngine->OnTravelFailure().AddUObject( this, &UServerSessionSequence::OnTravelFailed );
	if( !GetWorld()->ServerTravel( Settings.MakeTravelURL(), true ) )
	{
		End( false );
	}
}

void UServerSessionSequence::BeginDestroy()
{
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll( this ); // the process may end on the way to the map
	Super::BeginDestroy();
}

void UServerSessionSequence::OnMapLoaded( UWorld* World )
{
	if( World->GetGameInstance() == GetOuter() )
	{
		End( true );
	}
}

void UServerSessionSequence::OnTravelFailed( UWorld* World, ETravelFailure::Type FailureType, const FString& Error )
{
	End( false ); // the engine has told why
}

void UServerSessionSequence::End( bool HasSucceeded )
{
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll( this );
	GEngine->OnTravelFailure().RemoveAll( this );
	Finish( HasSucceeded );
}

bool UDedicatedServerSubsystem::ShouldCreateSubsystem( UObject* Outer ) const { return CastChecked<UGameInstance>( Outer )->IsDedicatedServerInstance(); }

void UDedicatedServerSubsystem::Initialize( FSubsystemCollectionBase& Collection )
{
	Super::Initialize( Collection );
	FCoreDelegates::OnPreExit.AddUObject( this, &UDedicatedServerSubsystem::OnPreExit );
}

void UDedicatedServerSubsystem::Deinitialize()
{
	FCoreDelegates::OnPreExit.RemoveAll( this );
	Super::Deinitialize();
}

void UDedicatedServerSubsystem::OnPreExit()
{
	const UWorld* const World = GetGameInstance()->GetWorld();
	AKRGameMode* const GameMode = World && World->GetNetDriver() ? World->GetAuthGameMode<AKRGameMode>() : nullptr;
	if( GameMode && GameMode->GetSaveSession() && FParse::Param( FCommandLine::Get(), TEXT( "SaveOnStop" ) ) )
	{
		GameMode->TriggerWorldSave( GameMode->GetSaveSession()->MakeOwnSaveName( GameMode->GetSaveSessionName() + TEXT( "_continue" ) ) );
	}
}

bool UDedicatedServerSubsystem::HandleStartGameInstance()
{
	const UDedicatedServerSettings* Settings = GetDefault<UDedicatedServerSettings>();
	if( NamesCommandLineAMap() || Settings->mMap.IsNull() )
	{
		return false;
	}

	const FString URL = MakeSessionURL( GetGameInstance()->GetWorld(), *Settings );
	FString Error;
	if( GEngine->Browse( *GetGameInstance()->GetWorldContext(), FURL( *URL ), Error ) == EBrowseReturnVal::Failure )
	{
		UE_LOG( LogDedicatedServer, Error, TEXT( "The configured session cannot be opened: %s" ), *Error );
		RequestEngineExit( TEXT( "The configured session cannot be opened" ) );
	}
	return true;
}

UKRDedicatedServerGameModeComponentInterface* UDedicatedServerSubsystem::GetGameModeComponent( AKRGameMode* GameMode )
{
	const TCHAR* const Name = TEXT( "DedicatedServer" );
	UKRDedicatedServerGameModeComponentInterface* const Component = FindObject<UKRDedicatedServerGameModeComponentInterface>( GameMode, Name );
	return Component ? Component : NewObject<UKRDedicatedServerGameModeComponentInterface>( GameMode, Name );
}

USessionMigrationSequence* UDedicatedServerSubsystem::CreateOnlineSession( const FCommonSessionCreationSettings& Settings )
{
	if( mSessionSequence && !mSessionSequence->IsFinished() )
	{
		UE_LOG( LogDedicatedServer, Warning, TEXT( "Another session is being opened: %s has to wait" ), *Settings.MakeTravelURL() );
		return nullptr;
	}
	UServerSessionSequence* Sequence = NewObject<UServerSessionSequence>( GetGameInstance() );
	Sequence->Settings = Settings;
	mSessionSequence = Sequence;
	return Sequence;
}

FEncryptionKeyResponse UDedicatedServerSubsystem::ProcessEncryptionToken( const FString& EncryptionToken )
{
	return FEncryptionKeyResponse( EEncryptionResponse::InvalidToken, TEXT( "This server has given out no such token" ) );
}
