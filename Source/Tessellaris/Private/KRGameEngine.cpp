/*
 * Extends the engine's life cycle by passing its stages on to mEngineCommonImp. The helper is
 * initialised before the base class, so its updater exists while the engine starts, but it starts,
 * ticks and exits after the base class.
 */
#include "KRGameEngine.h"

#include "AkAudioDevice.h"
#include "Misc/App.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/NetworkVersion.h"
#include "Misc/Parse.h"
#include "Tessellaris.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameEngine )

void UKRGameEngine::Init( IEngineLoop* InEngineLoop )
{
	mEngineCommonImp.Init( this, InEngineLoop );
	Super::Init( InEngineLoop );

	// Server and client understand each other only when they come from the same build.
	FNetworkVersion::SetProjectVersion( FApp::GetBuildVersion() );
	GUseLegacyConveyorRenderer = IsLegacyConveyorRendererChosen();
}

bool UKRGameEngine::IsLegacyConveyorRendererChosen()
{
	// The command line wins over the saved setting.
	if( FParse::Param( FCommandLine::Get(), TEXT( "UseLegacyConveyorBelts" ) ) )
	{
		return true;
	}
	// The settings object is not there that early, so the choice is read from its raw text.
	const FString IntValues = GConfig->GetStr( TEXT( "/Script/Tessellaris.KRGameUserSettings" ), TEXT( "mIntValues" ), GGameUserSettingsIni );
	// This is a plain text search, so the quotes, the comma and the single space must match. A
	// stored 1 or a missing entry gives false.
	return IntValues.Contains( TEXT( "\"conveyor.UseExperimental\", 0" ), ESearchCase::IgnoreCase );
}

void UKRGameEngine::Start()
{
	Super::Start();
	mEngineCommonImp.Start();
}

void UKRGameEngine::PreExit()
{
	Super::PreExit();
	mEngineCommonImp.PreExit();
}

bool UKRGameEngine::Exec( UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar )
{
	// The helper is asked first, and a command it handles does not reach the engine.
	return mEngineCommonImp.Exec( InWorld, Cmd, Ar ) || Super::Exec( InWorld, Cmd, Ar );
}

void UKRGameEngine::Tick( float DeltaSeconds, bool bIdleMode )
{
	Super::Tick( DeltaSeconds, bIdleMode );
	mEngineCommonImp.Tick( DeltaSeconds );
}

bool UKRGameEngine::LoadMap( FWorldContext& WorldContext, FURL URL, UPendingNetGame* Pending, FString& Error )
{
	// Sounds are stopped before the base class replaces the world they play in. Without an audio
	// device the map loads all the same.
	if( FAkAudioDevice* AudioDevice = FAkAudioDevice::Get() )
	{
		AudioDevice->StopAllSounds( false );
	}
	return Super::LoadMap( WorldContext, URL, Pending, Error );
}
