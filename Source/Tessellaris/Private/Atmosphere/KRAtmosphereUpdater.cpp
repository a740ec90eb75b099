#include "Atmosphere/KRAtmosphereUpdater.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRAtmosphereUpdater)

static TAutoConsoleVariable<bool> CVarDebugVolumes(
	TEXT( "Atmosphere.DebugVolumes" ), false,
	TEXT( "Controls debugging of atmosphere volume blending" ) );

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
	// No map has sky, fog or atmosphere volumes yet that could be written to.
}

void UKRAtmosphereUpdater::FinishDestroy()
{
	if( AtmosphereUpdaterStatic == this )
	{
		AtmosphereUpdaterStatic = nullptr;
	}
	Super::FinishDestroy();
}
