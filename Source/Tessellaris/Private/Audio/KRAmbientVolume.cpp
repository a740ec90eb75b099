/*
 * Gives an area its ambient sound. The volume enters itself in a list of the world settings while
 * its components are registered, and its audio component is registered only while the volume is
 * significant. The two camera setters receive the listener's position relative to the volume and
 * turn each change into one call on the settings. The flags for close, inside and significant
 * belong to the volume, because the settings are a class default object that several volumes may
 * share.
 */
#include "Audio/KRAmbientVolume.h"

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Audio/KRAmbientSettings.h"
#include "Components/BrushComponent.h"
#include "Engine/CollisionProfile.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmbientVolume )

AKRAmbientVolume::AKRAmbientVolume()
{
	mAudioComponent = CreateDefaultSubobject<UAkComponent>( TEXT( "AudioComponent" ) );
	mAudioComponent->SetupAttachment( RootComponent );
	// Neither registered nor active at first; GainedSignificance_Implementation does both.
	mAudioComponent->bAutoRegister = false;
	mAudioComponent->bAutoActivate = false;

	// Nothing collides with the volume, but the distance to its shape must be known.
	GetBrushComponent()->SetCollisionProfileName( UCollisionProfile::NoCollision_ProfileName );
	GetBrushComponent()->bAlwaysCreatePhysicsState = true;
}

void AKRAmbientVolume::BeginPlay()
{
	Super::BeginPlay();
	// GetSignificanceRange uses these bounds, so a later change of scale has no effect on it until
	// play begins again.
	mCachedBounds = GetBounds();
	// Without an outer event there is no attenuation radius to derive a range from, and the preset
	// one stays.
	if( const UKRAmbientSettings* const Settings = GetAmbientSettings(); Settings && Settings->GetEnterOuterVolumeEvent() )
	{
		constexpr float Margin = 500.f;
		mSignificanceRange = GetCloseDistance() + Margin;
	}
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRAmbientVolume::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( endPlayReason != EEndPlayReason::Quit )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
		// A streamed level may come back with this volume. The volume then has to wake up and to find the listener anew.
		LostSignificance_Native();
		mIsCameraClose = false;
		mIsCameraInside = false;
	}
	Super::EndPlay( endPlayReason );
}

void AKRAmbientVolume::PostRegisterAllComponents()
{
	Super::PostRegisterAllComponents();
	AddVolume();
}

void AKRAmbientVolume::PostUnregisterAllComponents()
{
	Super::PostUnregisterAllComponents();
	RemoveVolume();
}

void AKRAmbientVolume::AddVolume()
{
	if( AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() ) )
	{
		// The components of a spawned volume are registered twice.
		Settings->mAmbientVolumes.AddUnique( this );
	}
}

void AKRAmbientVolume::RemoveVolume()
{
	if( AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() ) )
	{
		Settings->mAmbientVolumes.RemoveSingle( this );
	}
}

const UKRAmbientSettings* AKRAmbientVolume::GetAmbientSettings() const { return mAmbientSettings ? mAmbientSettings.GetDefaultObject() : nullptr; }

// The distance at which the outer sound begins. A radius of 3000, a factor of 1 and an additional
// distance of 500 give 3500. Without settings or an outer event it is 0.
float AKRAmbientVolume::GetCloseDistance() const
{
	const UKRAmbientSettings* const Settings = GetAmbientSettings();
	const UAkAudioEvent* const Event = Settings ? Settings->GetEnterOuterVolumeEvent() : nullptr;
	return Event ? Event->MaxAttenuationRadius * mAudioComponent->AttenuationScalingFactor + mAdditionalAttenuationDistance : 0.f;
}

// May be called on every update, since only a change of the flag posts an event. Without settings
// the flag stays as it is, so it never claims an entry that was not announced.
void AKRAmbientVolume::SetCameraIsClose( bool isClose )
{
	const UKRAmbientSettings* const Settings = GetAmbientSettings();
	if( isClose == mIsCameraClose || !Settings )
	{
		return;
	}
	mIsCameraClose = isClose;
	if( isClose )
	{
		Settings->OnEnterOuterVolume( mAudioComponent );
	}
	else
	{
		Settings->OnExitOuterVolume( mAudioComponent );
	}
}

// Follows the rule of SetCameraIsClose, but with its own flag, so the inner and the outer zone
// change independently.
void AKRAmbientVolume::SetCameraIsInside( bool isInside )
{
	const UKRAmbientSettings* const Settings = GetAmbientSettings();
	if( isInside == mIsCameraInside || !Settings )
	{
		return;
	}
	mIsCameraInside = isInside;
	if( isInside )
	{
		Settings->OnEnterInnerVolume( mAudioComponent );
	}
	else
	{
		Settings->OnExitInnerVolume( mAudioComponent );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Significance

float AKRAmbientVolume::GetSignificanceRange() { return mSignificanceRange + static_cast<float>( mCachedBounds.SphereRadius ); }

// Drops a repeated call. The flag itself is set in the implementation below.
void AKRAmbientVolume::GainedSignificance_Native()
{
	if( !mIsSignificant )
	{
		IKRSignificanceInterface::GainedSignificance_Native();
	}
}

// EndPlay calls this without knowing the state, so a volume that is not significant must come
// through unchanged.
void AKRAmbientVolume::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		IKRSignificanceInterface::LostSignificance_Native();
	}
}

void AKRAmbientVolume::GainedSignificance_Implementation()
{
	mIsSignificant = true;
	if( !mAudioComponent->IsRegistered() )
	{
		// Registration comes before activation, and LostSignificance_Implementation undoes the two
		// in the opposite order.
		mAudioComponent->RegisterComponent();
		mAudioComponent->Activate( true );
	}
}

void AKRAmbientVolume::LostSignificance_Implementation()
{
	mIsSignificant = false;
	if( IsValid( mAudioComponent ) && mAudioComponent->IsRegistered() )
	{
		mAudioComponent->Deactivate();
		mAudioComponent->UnregisterComponent();
	}
}
