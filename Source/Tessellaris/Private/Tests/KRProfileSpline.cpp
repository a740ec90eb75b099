/*
 * Logs a warning with the spline's duration and view whenever a frame takes longer than 0.045
 * seconds, which is below about 22 frames per second.
 */
#include "Tests/KRProfileSpline.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProfileSpline )

AKRProfileSpline::AKRProfileSpline() { PrimaryActorTick.bCanEverTick = true; }

void AKRProfileSpline::Tick( float dt )
{
	constexpr float LongestSmoothFrame = 0.045f; // seconds

	Super::Tick( dt );
	if( dt > LongestSmoothFrame )
	{
		UE_LOG( LogTemp, Warning, TEXT( "@@Hitch %f, Spline duration: %f, Location: %s" ), dt, GetCurrentDuration(), *GetCurrentView().ToString() );
	}
}
