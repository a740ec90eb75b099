#include "World/KRWaterVolume.h"

#include "Components/BrushComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRWorldSettings.h"
#include "Player/KRPlayerController.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRWaterVolume)

AKRWaterVolume::AKRWaterVolume() { bWaterVolume = true; }

void AKRWaterVolume::OnConstruction( const FTransform& transform )
{
	Super::OnConstruction( transform );
	LoadResourceClass();
}

void AKRWaterVolume::PostLoad()
{
	Super::PostLoad();
	// A volume that comes with a map is not constructed in the game.
	LoadResourceClass();
}

void AKRWaterVolume::LoadResourceClass() { mResourceClass = GetDefault<UKRResourceSettings>()->mWaterResourceDescriptor.LoadSynchronous(); }

float AKRWaterVolume::GetExtractionSpeedMultiplier() const { return UKRResourceDescriptor::GetCollectSpeedMultiplier( mResourceClass ); }

FVector AKRWaterVolume::GetPlacementLocation( const FVector& hitLocation ) const
{
	FVector Closest;
	return GetBrushComponent()->GetClosestPointOnCollision( hitLocation, Closest ) > 0.f ? Closest : hitLocation;
}

void AKRWaterVolume::BeginPlay()
{
	Super::BeginPlay();
	mSignificanceRange = static_cast<float>( GetBounds().SphereRadius );
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRWaterVolume::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( endPlayReason != EEndPlayReason::Quit )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
		LostSignificance_Native();
	}
	Super::EndPlay( endPlayReason );
}

void AKRWaterVolume::PostRegisterAllComponents()
{
	Super::PostRegisterAllComponents();
	if( AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() ) )
	{
		Settings->mWaterVolumes.AddUnique( this );
	}
}

void AKRWaterVolume::PostUnregisterAllComponents()
{
	Super::PostUnregisterAllComponents();
	if( AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() ) )
	{
		Settings->mWaterVolumes.RemoveSingle( this );
	}
}

void AKRWaterVolume::GainedSignificance_Native()
{
	if( !mIsSignificant )
	{
		IKRSignificanceInterface::GainedSignificance_Native();
	}
}

void AKRWaterVolume::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		IKRSignificanceInterface::LostSignificance_Native();
	}
}

void AKRWaterVolume::SetCameraIsInside( bool isInside, const FVector& location, AKRPlayerController* playerController )
{
	const UKRWaterAudio* const Audio = GetAudioSettings();
	if( isInside == mCameraIsInside || !Audio )
	{
		return;
	}
	mCameraIsInside = isInside;
	if( isInside )
	{
		Audio->OnCameraEnteredWater( this, location, playerController );
	}
	else
	{
		Audio->OnCameraExitedWater( this, location, playerController );
	}
}
