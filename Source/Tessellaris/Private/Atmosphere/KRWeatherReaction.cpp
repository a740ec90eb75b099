/*
 * Fades a weather effect in and out. Starting and ending only note the state and switch the tick
 * on; Tick then reports the progress to the transition hooks. Fading in ends by switching the tick
 * off, fading out by the end of the actor's life span.
 */
#include "Atmosphere/KRWeatherReaction.h"

#include "Atmosphere/KRSkySphere.h"
#include "Engine/World.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWeatherReaction )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWeatherTypes )

AKRWeatherReaction::AKRWeatherReaction()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = false;
}

void AKRWeatherReaction::StartWeatherState_Implementation( AKRSkySphere* skySphere )
{
	mSkySphere = skySphere;
	mTransitionStartTime = GetWorld()->GetTimeSeconds();
	mIsEnding = false;
	if( TransitionTime > 0.f )
	{
		SetActorTickEnabled( true );
	}
	else
	{
		FinishFadingIn();
	}
}

void AKRWeatherReaction::EndWeatherState_Implementation( AKRSkySphere* skySphere )
{
	mSkySphere = skySphere;
	mIsEnding = true;
	if( TransitionTime > 0.f )
	{
		SetLifeSpan( TransitionTime );
		SetActorTickEnabled( true );
	}
	else
	{
		Destroy(); // A life span of 0 would mean for ever.
	}
}

void AKRWeatherReaction::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( mIsEnding )
	{
		// The remaining life span is the clock of the fade-out: with a transition of 10 seconds
		// and 4 left, the progress is 0.6.
		TransitionEndWeatherState( deltaSeconds, 1.f - GetLifeSpan() / TransitionTime );
		return;
	}

	const float Percentage = static_cast<float>( ( GetWorld()->GetTimeSeconds() - mTransitionStartTime ) / TransitionTime );
	if( Percentage < 1.f )
	{
		TransitionBeginWeatherState( deltaSeconds, Percentage );
	}
	else
	{
		FinishFadingIn();
	}
}

void AKRWeatherReaction::FinishFadingIn()
{
	SetActorTickEnabled( false );
	OnTransitionFinished( false );
}

void AKRWeatherReaction::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// The final notify is left out when the game quits.
	if( endPlayReason != EEndPlayReason::Quit )
	{
		OnTransitionFinished( true );
	}
}
