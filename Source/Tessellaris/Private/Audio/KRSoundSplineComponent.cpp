/*
 * Plays one sound along a spline by giving it several positions. Activate spreads the emitters
 * evenly over the spline that this component is attached to, and the interval has to be set before
 * that. The positions are not tracked afterwards, as the component does not tick.
 */
#include "Audio/KRSoundSplineComponent.h"

#include "Components/SplineComponent.h"
#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSoundSplineComponent )

UKRSoundSplineComponent::UKRSoundSplineComponent() { PrimaryComponentTick.bCanEverTick = false; }

void UKRSoundSplineComponent::Activate( bool bReset )
{
	Super::Activate( bReset );
	const USplineComponent* const Spline = Cast<USplineComponent>( GetAttachParent() );
	if( !Spline )
	{
		return;
	}
	const float Length = Spline->GetSplineLength();
	// The interval is a wish, and rounding makes the emitters reach both ends exactly. A length of
	// 1000 with an interval of 300 gives 3 intervals, so 4 emitters stand about 333 apart. An
	// interval of 0 or less, or a very short spline, gives 1 interval and so an emitter at each
	// end.
	const int32 NumIntervals = mEmitterInterval > 0.f ? FMath::Max( FMath::RoundToInt( Length / mEmitterInterval ), 1 ) : 1;
	TArray<FVector> Emitters;
	for( int32 Index = 0; Index <= NumIntervals; ++Index )
	{
		const float Distance = Length / static_cast<float>( NumIntervals ) * static_cast<float>( Index );
		Emitters.Add( Spline->GetLocationAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::World ) );
	}
	// MultiDirections treats the positions as one source heard from several sides, so their
	// volumes do not add up.
	SetMultiplePositions( Emitters, AkMultiPositionType::MultiDirections );
}

void UKRSoundSplineComponent::SetAutoActivate( bool bNewAutoActivate )
{
	Super::SetAutoActivate( bNewAutoActivate );
	// A construction script runs before the actor is initialized. There, a change takes effect at once.
	if( GetOwner() && !GetOwner()->IsActorInitialized() && IsActive() )
	{
		// With true this runs Activate again, which also computes the positions anew.
		SetActive( bNewAutoActivate, false );
	}
}

void UKRSoundSplineComponent::SetEmitterInterval( float newEmitterInterval )
{
	// The interval is read in Activate alone, so a new value would not move emitters that are
	// already placed.
	if( IsActive() )
	{
		UE_LOG( LogTemp, Warning, TEXT( "Trying to change emitter interval on a already active component %s::%s, not supported" ),
			GetOwner() ? *GetOwner()->GetFullName() : TEXT( "None" ), *GetName() );
		return;
	}
	mEmitterInterval = newEmitterInterval;
}
