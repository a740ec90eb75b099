#include "Audio/KRAmbientSoundSpline.h"

#include "Components/SplineComponent.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRAmbientSoundSpline)

AKRAmbientSoundSpline::AKRAmbientSoundSpline()
{
	mSpline = CreateDefaultSubobject<USplineComponent>( TEXT( "Spline" ) );
	mSpline->SetMobility( EComponentMobility::Static );
	RootComponent = mSpline;
}
