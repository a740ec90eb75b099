#include "Atmosphere/KRAtmosphereUpdater.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRAtmosphereUpdater)

static TAutoConsoleVariable<bool> CVarDebugVolumes( TEXT( "Atmosphere.DebugVolumes" ), false, TEXT( "Controls debugging of atmosphere volume blending" ) );

UKRAtmosphereUpdater* UKRAtmosphereUpdater::AtmosphereUpdaterStatic = nullptr;

void UKRAtmosphereUpdater::Tick( float DeltaSeconds )
{
	for( const FWorldContext& Context : CastChecked<UEngine>( GetOuter() )->GetWorldContexts() )
	{
		if( ShouldUpdateWorld( Context.World() ) )
		{
			UpdateWorld( Context.World() );
		}
	}
}

bool UKRAtmosphereUpdater::ShouldUpdateWorld( const UWorld* World )
{
	return IsValid( World ) && ( World->WorldType == EWorldType::Game || World->WorldType == EWorldType::Editor || World->WorldType == EWorldType::PIE );
}

void UKRAtmosphereUpdater::UpdateWorld( UWorld* World )
{
	const AKRWorldSettings* const Settings = AKRWorldSettings::Get( World );
	const bool HasAtmosphere = Settings
		&& ( !Settings->mExponentialHeightFog.IsNull() || !Settings->mSkyAtmosphere.IsNull() || !Settings->mSkySphere.IsNull() );
	if( HasAtmosphere && !mIsStillnessLogged )
	{
		mIsStillnessLogged = true;
		UE_LOG( LogGame, Log, TEXT( "The fog and the sky of %s stay as they were placed" ), *World->GetMapName() );
	}
}

void UKRAtmosphereUpdater::FinishDestroy()
{
	if( AtmosphereUpdaterStatic == this )
	{
		AtmosphereUpdaterStatic = nullptr;
	}
	Super::FinishDestroy();
}
