/*
 * Makes a physics volume behave as water for navigation, resource extraction, the camera's picture
 * and sound. Significance decides whether the volume takes part in post processing, and
 * mIsSignificant keeps gaining and losing it in pairs. Pawns that enter and a camera that crosses
 * the surface are passed on to the audio settings. The world settings list the volume for as long
 * as its components are registered.
 */
#include "World/KRWaterVolume.h"

#include "AI/KRNavArea.h"
#include "AI/Navigation/NavigationRelevantData.h"
#include "AI/NavigationSystemBase.h"
#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Atmosphere/KRSharedPostProcessSettings.h"
#include "Components/BrushComponent.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRWorldSettings.h"
#include "Player/KRPlayerController.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceSettings.h"
#include "WheeledVehicles/KRVehicle.h"
#include "World/KREnteringPawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWaterVolume )

AKRWaterVolume::AKRWaterVolume()
{
	bWaterVolume = true;
	mAreaClass = UKRNavArea_Water::StaticClass();
}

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

// Loads the descriptor at once and waits for it, so mResourceClass is ready when OnConstruction or
// PostLoad returns.
void AKRWaterVolume::LoadResourceClass() { mResourceClass = GetDefault<UKRResourceSettings>()->mWaterResourceDescriptor.LoadSynchronous(); }

float AKRWaterVolume::GetExtractionSpeedMultiplier() const { return UKRResourceDescriptor::GetCollectSpeedMultiplier( mResourceClass ); }

FVector AKRWaterVolume::GetPlacementLocation( const FVector& hitLocation ) const
{
	FVector Closest;
	// The distance is positive only for a point outside the collision, which is then moved to the
	// nearest point on it. A point inside gives 0 and a failed query a negative value, and both
	// keep the hit location.
	return GetBrushComponent()->GetClosestPointOnCollision( hitLocation, Closest ) > 0.f ? Closest : hitLocation;
}

void AKRWaterVolume::BeginPlay()
{
	Super::BeginPlay();
	GetBrushComponent()->OnComponentBeginOverlap.AddUniqueDynamic( this, &AKRWaterVolume::OnPrimitiveComponentEntered );
	GetBrushComponent()->OnComponentEndOverlap.AddUniqueDynamic( this, &AKRWaterVolume::OnPrimitiveComponentExited );
	// Set before the volume is registered for significance, so that its range is already in place.
	mSignificanceRange = static_cast<float>( GetBounds().SphereRadius );
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRWaterVolume::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// When the game quits, the world goes away as a whole and this is skipped. In other cases the
	// volume must leave the post process list before the actor is gone.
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
		// Components can be registered more than once in an actor's life, for example after an
		// edit, so the volume must not be added twice.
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

bool AKRWaterVolume::IsOverlapInVolume( const USceneComponent& testComponent ) const
{
	// A vehicle counts as inside without a further test. Other owners get the ordinary check.
	return Cast<AKRVehicle>( testComponent.GetOwner() ) || Super::IsOverlapInVolume( testComponent );
}

// ---------------------------------------------------------------------------------------------------------------------
// Navigation

void AKRWaterVolume::GetNavigationData( FNavigationRelevantData& data ) const
{
	// The default walkable area would change nothing, so no modifier is made for it.
	if( mAffectNavigation && mAreaClass && mAreaClass != FNavigationSystem::GetDefaultWalkableArea() )
	{
		data.Modifiers.CreateAreaModifiers( GetBrushComponent(), mAreaClass );
	}
}

void AKRWaterVolume::RebuildNavigationData() { FNavigationSystem::UpdateActorData( *this ); }

// ---------------------------------------------------------------------------------------------------------------------
// The picture under water

void AKRWaterVolume::GainedSignificance_Implementation()
{
	mIsSignificant = true;
	GetWorld()->InsertPostProcessVolume( this );
}

void AKRWaterVolume::LostSignificance_Implementation()
{
	mIsSignificant = false;
	GetWorld()->RemovePostProcessVolume( this );

	// From here on, nobody asks any more whether the camera is inside. It may have jumped away from under water.
	AKRPlayerController* const Player = Cast<AKRPlayerController>( GetWorld()->GetFirstPlayerController() );
	// Stands in as the location when there is no player controller to ask.
	FVector Eyes = GetActorLocation();
	FRotator EyeRotation;
	if( Player )
	{
		Player->GetActorEyesViewPoint( Eyes, EyeRotation );
	}
	// Ends the underwater state if it was on. If the camera was already outside, the call returns
	// without effect.
	SetCameraIsInside( false, Eyes, Player );
}

bool AKRWaterVolume::EncompassesPoint( FVector point, float sphereRadius, float* out_distanceToPoint )
{
	return Super::EncompassesPoint( point, sphereRadius, out_distanceToPoint );
}

FPostProcessVolumeProperties AKRWaterVolume::GetProperties() const
{
	// A volume that is not significant passes null instead of its settings.
	return UKRSharedPostProcessSettings::MakeVolumeProperties( mIsSignificant ? mPostProcessSettings : nullptr );
}

void AKRWaterVolume::GainedSignificance_Native()
{
	// A repeated notice must not insert the volume a second time. The flag itself changes in
	// GainedSignificance_Implementation.
	if( !mIsSignificant )
	{
		IKRSignificanceInterface::GainedSignificance_Native();
	}
}

void AKRWaterVolume::LostSignificance_Native()
{
	// EndPlay calls this whether or not the volume is significant, so a loss without a gain before
	// it has to be harmless.
	if( mIsSignificant )
	{
		IKRSignificanceInterface::LostSignificance_Native();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Sounds

UAkAudioEvent* UKRWaterAudio::GetImpactEvent( const APawn* pawn ) const
{
	const float Speed = static_cast<float>( FMath::Abs( pawn->GetVelocity().Z ) );
	UAkAudioEvent* Event = nullptr;
	// The entries must be sorted by rising minimum speed, because the search stops at the first
	// one that is too fast. With minimums of 100, 500 and 1000, a speed of 700 picks the second,
	// and 50 picks none.
	for( const FPawnImpactAudio& Impact : mImpactAudioMap )
	{
		if( Speed < Impact.MinImpactVelocity )
		{
			break;
		}
		Event = Impact.ImpactEvent;
	}
	return Event;
}

void AKRWaterVolume::OnPrimitiveComponentEntered(
	UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex, bool fromSweep, const FHitResult& sweepResult )
{
	if( APawn* const Pawn = GetEnteringPawn( other, otherComp, fromSweep ) )
	{
		OnPawnEntered( Pawn, sweepResult );
	}
}

void AKRWaterVolume::OnPawnEntered( APawn* pawn, const FHitResult& hit )
{
	const UKRWaterAudio* const Audio = GetAudioSettings();
	if( !Audio )
	{
		return;
	}
	// The surface hit is reported for any speed, even when no impact event fits.
	Audio->OnPawnHitSurface( this, pawn, hit.ImpactPoint );
	if( UAkAudioEvent* const Event = Audio->GetImpactEvent( pawn ) )
	{
		UAkGameplayStatics::PostEvent( Event, pawn );
	}
}

void AKRWaterVolume::SetCameraIsInside( bool isInside, const FVector& location, AKRPlayerController* playerController )
{
	const UKRWaterAudio* const Audio = GetAudioSettings();
	// The flag changes only together with a notice, so entering and leaving alternate. Without
	// audio settings it keeps its old value.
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
