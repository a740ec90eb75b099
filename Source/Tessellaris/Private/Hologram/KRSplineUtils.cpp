#include "Hologram/KRSplineUtils.h"

#include "Components/SplineComponent.h"

float FSplineUtils::CalcStraightTangentMagnitude( const FVector& fromPos, const FVector& toPos, float scale )
{
	constexpr double MinMagnitude = 50.0;
	constexpr double MaxMagnitude = 600.0;
	return static_cast<float>( FMath::Max( FMath::Min( FVector::Dist( fromPos, toPos ) * 0.5, scale * MaxMagnitude ), MinMagnitude ) );
}

float FSplineUtils::CalcTangentRatioAtSplit( const USplineComponent* spline, float distance )
{
	const int32 Point = spline->GetSplinePointAtDistanceAlongSpline( distance );
	if( Point >= spline->GetNumberOfSplinePoints() - 1 )
	{
		return 1.f;
	}
	const float Start = spline->GetDistanceAlongSplineAtSplinePoint( Point );
	const float Length = spline->GetDistanceAlongSplineAtSplinePoint( Point + 1 ) - Start;
	return Length > 0.f ? ( distance - Start ) / Length : 1.f;
}
