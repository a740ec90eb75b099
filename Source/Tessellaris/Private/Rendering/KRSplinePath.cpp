/*
 * Builds an actor whose root is a movable spline without collision, so the path can be moved at
 * run time and blocks nothing.
 */
#include "Rendering/KRSplinePath.h"

#include "Components/SplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSplinePath )

AKRSplinePath::AKRSplinePath( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mSpline = CreateDefaultSubobject<USplineComponent>( TEXT( "Spline" ) );
	mSpline->SetMobility( EComponentMobility::Movable );
	mSpline->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	RootComponent = mSpline;
}
