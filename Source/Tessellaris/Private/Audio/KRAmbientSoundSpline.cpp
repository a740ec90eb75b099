/*
 * Plays sound along a spline only while the actor is significant. BeginPlay derives the range from
 * the reach of the sound and signs up; the significance callbacks then register and start the
 * audio components, or stop and unregister them.
 */
#include "Audio/KRAmbientSoundSpline.h"

#include "AkAudioEvent.h"
#include "Audio/KRSoundSplineComponent.h"
#include "Components/SplineComponent.h"
#include "KRBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmbientSoundSpline )

AKRAmbientSoundSpline::AKRAmbientSoundSpline()
{
	mSpline = CreateDefaultSubobject<USplineComponent>( TEXT( "Spline" ) );
	mSpline->SetMobility( EComponentMobility::Static );
	RootComponent = mSpline;

	mSoundSpline = CreateDefaultSubobject<UKRSoundSplineComponent>( TEXT( "SoundSpline" ) );
	mSoundSpline->SetupAttachment( mSpline );
	// The component stays unregistered until GainedSignificance_Implementation registers it.
	mSoundSpline->bAutoRegister = false;
}

void AKRAmbientSoundSpline::BeginPlay()
{
	Super::BeginPlay();
	if( const UAkAudioEvent* const Event = IsValid( mSoundSpline ) ? mSoundSpline->AkAudioEvent.Get() : nullptr )
	{
		constexpr float Margin = 500.f;
		// A radius of 2000 with a scaling factor of 1.5 gives 3500, so the sound is awake before
		// it can be heard.
		mSignificanceRange = Event->MaxAttenuationRadius * mSoundSpline->AttenuationScalingFactor + Margin;
	}
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRAmbientSoundSpline::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
}

float AKRAmbientSoundSpline::GetSignificanceRange()
{
	FVector Origin, Extent;
	GetActorBounds( false, Origin, Extent );
	// The largest half extent is added so that the range also covers the ends of a long spline.
	return static_cast<float>( Extent.GetMax() ) + mSignificanceRange;
}

void AKRAmbientSoundSpline::GainedSignificance_Implementation()
{
	for( UAkComponent* const Component : TInlineComponentArray<UAkComponent*>( this ) )
	{
		if( !IsValid( Component ) )
		{
			continue;
		}
		if( !Component->IsRegistered() )
		{
			Component->RegisterComponent();
		}
		Component->Activate();
		if( Component->AkAudioEvent )
		{
			Component->PostAssociatedAkEvent();
		}
	}
}

void AKRAmbientSoundSpline::LostSignificance_Implementation()
{
	for( UAkComponent* const Component : TInlineComponentArray<UAkComponent*>( this ) )
	{
		if( IsValid( Component ) && Component->IsRegistered() )
		{
			// The sound is stopped while the component is still registered.
			Component->Stop();
			Component->Deactivate();
			Component->UnregisterComponent();
		}
	}
}
