/*
 * Posts a Wwise event from an animation, at a socket of the mesh or attached to it. Inaudible
 * events are dropped before a component is created. If the mesh belongs to a machine's animation
 * instance, the playing ID is handed to it together with an end callback. Derived notifies set up
 * the component in OnBeforePostEvent.
 */
#include "Audio/KRAnimNotify_AutoAkEvent.h"

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "AkRtpc.h"
#include "Buildables/KRBuildableFactory.h"
#include "Buildables/KRFAnimInstanceFactory.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimNotify_AutoAkEvent )

void UKRAnimNotify_AutoAkEvent::Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference )
{
	PostSound( meshComp );
	Super::Notify( meshComp, animation, eventReference );
}

void UKRAnimNotify_AutoAkEvent::PostSound( USkeletalMeshComponent* meshComp )
{
	const FAkAudioDevice* const Device = FAkAudioDevice::Get();
	if( !AudioEvent || !Device )
	{
		return;
	}
	check( meshComp );
	const FVector Location = meshComp->GetSocketLocation( SocketName );
	if( !Device->IsEventAudible( AudioEvent, Location, meshComp->GetWorld() ) )
	{
		return;
	}

	UAkComponent* const Component = GetComponentToPostOn( *meshComp, Location );
	if( !Component )
	{
		return;
	}
	// A machine follows its sounds, so that it can stop them.
	UKRFAnimInstanceFactory* const Machine = Cast<UKRFAnimInstanceFactory>( meshComp->GetAnimInstance() );
	FOnAkPostEventCallback Callback;
	if( Machine )
	{
		Callback.BindDynamic( Machine, &UKRFAnimInstanceFactory::AudioEventCallback );
	}
	// Callback types are bit flags, so this asks for the end of the event alone.
	constexpr int32 EndOfEventMask = 1 << static_cast<int32>( EAkCallbackType::EndOfEvent );

	// The component is removed by itself once its sound is over, so nobody here has to keep it.
	Component->SetAutoDestroy( true );
	// The hook must run before the post, so that the parameters it sets apply from the first
	// moment of the sound.
	OnBeforePostEvent( meshComp, Component );
	const int32 PlayingID = Component->PostAkEvent( AudioEvent, EndOfEventMask, Callback );
	PostNotify( meshComp, Component );
	// Wwise returns the playing ID 0 if the post failed, and then there is nothing to follow.
	if( Machine && PlayingID != 0 )
	{
		Machine->RegisterPlayingAudioEvent( this, { PlayingID, static_cast<float>( meshComp->GetWorld()->GetTimeSeconds() ), Component } );
	}
}

UAkComponent* UKRAnimNotify_AutoAkEvent::GetComponentToPostOn( USkeletalMeshComponent& meshComp, const FVector& location ) const
{
	bool IsNew = false;
	// A following sound uses a component attached to the mesh; any other stays where the socket
	// was at the time of the notify.
	return bFollow ? UAkGameplayStatics::GetAkComponent( &meshComp, IsNew, SocketName )
				   : UAkGameplayStatics::SpawnAkComponentAtLocation( &meshComp, nullptr, location, FRotator::ZeroRotator, false, true );
}

void UKRAnimNotify_AkEventCurrentPotential::OnBeforePostEvent( USkeletalMeshComponent* meshComp, UAkComponent* akComponent )
{
	const AKRBuildableFactory* const Machine = meshComp->GetOwner<AKRBuildableFactory>();
	if( !Machine || ( !mRTPCValue && mRTPC.IsEmpty() ) )
	{
		return;
	}
	const float Potential = Machine->GetCurrentPotential();
	// Turns the potential into three steps: 0.5 gives 0, exactly 1 gives 1 and 2.5 gives 2. The
	// tolerance keeps rounding errors from leaving the middle step.
	const bool IsNormal = FMath::IsNearlyEqual( Potential, 1.f, UE_SMALL_NUMBER );
	akComponent->SetRTPCValue( mRTPCValue, IsNormal ? 1.f : Potential < 1.f ? 0.f : 2.f, mInterpolationTimeMs, mRTPC );
}
