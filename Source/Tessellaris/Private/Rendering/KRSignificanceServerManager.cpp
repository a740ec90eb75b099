#include "Rendering/KRSignificanceServerManager.h"

#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Rendering/KRSignificanceManager.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignificanceServerManager )

static TAutoConsoleVariable<float> CVarServerTickrate(
	TEXT( "SigMan.server.tickrate" ), 0.5f, TEXT( "Tick frequency(sec)\n @NOTE Needs session restart to apply." ) );

void UKRSignificanceServerManager::Initialize( FSubsystemCollectionBase& collection )
{
	Super::Initialize( collection );
	mTickRate = CVarServerTickrate.GetValueOnGameThread();
}

ETickableTickType UKRSignificanceServerManager::GetTickableTickType() const { return IsTemplate() ? ETickableTickType::Never : ETickableTickType::Always; }

void UKRSignificanceServerManager::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( GetWorld()->GetNetMode() == NM_Client )
	{
		return; // The game's window updates the manager in each frame.
	}

	mTimeSinceUpdate += deltaTime;
	if( mTimeSinceUpdate > mTickRate )
	{
		if( UKRSignificanceManager* Manager = UKRBlueprintFunctionLibrary::GetSignificanceManager( GetWorld() ) )
		{
			Manager->Update( {} );
		}
		// The time beyond the period counts towards the next update. A period of 0 or less means every frame.
		mTimeSinceUpdate = mTickRate > 0.f ? FMath::Fmod( mTimeSinceUpdate + mTickRate, mTickRate ) : 0.f;
	}
}
