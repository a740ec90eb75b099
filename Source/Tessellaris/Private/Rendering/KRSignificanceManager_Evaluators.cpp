/*
 * Rates registered objects by their distance to a viewpoint, with one function per type that the
 * manager's constructor hands out as evaluator. Each one picks the point or bounds that suit its
 * type, divides the distance by a range and clamps the result. The ratings fall with the distance,
 * except for particles, where they rise. The engine may run evaluators in parallel, so they keep
 * no state between calls and only read from the objects.
 */
#include "Rendering/KRSignificanceManager.h"

#include "Audio/KRAmbientSoundSpline.h"
#include "Buildables/KRBuildableFactory.h"
#include "Components/SplineComponent.h"
#include "GameFramework/Volume.h"
#include "Railroad/KRTrain.h"
#include "Rendering/KRSignificanceInterface.h"

namespace
{
	double GetSquaredDistanceToViewpoint( UObject* object, const FTransform& viewpoint )
	{
		return FVector::DistSquared( UKRSignificanceManager::GetObjectLocation_Old( object ), viewpoint.GetTranslation() );
	}

	float GetOwnOrDefaultRange( UObject* object )
	{
		IKRSignificanceInterface* Native = Cast<IKRSignificanceInterface>( object );
		// The fallback differs from the manager's own getter, which returns 0, because the result
		// is used as a divisor here.
		return Native ? Native->GetSignificanceRange() : 10000.f;
	}

	/** Turns a distance, given as a fraction of the range, into a significance from 0.99 (near) to 0 (out of range). */
	template<class FloatType> float RateRangeFraction( FloatType fraction )
	{
		// A quarter of the range gives 0.75. A negative fraction, from a viewer inside the bounds,
		// is raised to 0.01 and gives 0.99.
		return static_cast<float>( 1 - FMath::Clamp<FloatType>( fraction, static_cast<FloatType>( 0.01 ), 1 ) );
	}

	/** Rates the distance to the sphere around the object's bounds. */
	float RateDistanceBand( UObject* object, const FTransform& viewpoint, float range )
	{
		FVector Origin = UKRSignificanceManager::GetObjectLocation_Old( object );
		// Stays in use for a component, whose sphere then has a radius of only about 1.7 units.
		FVector Extent = FVector::OneVector;
		if( const AActor* Actor = Cast<AActor>( object ) )
		{
			Actor->GetActorBounds( false, Origin, Extent );
		}

		// This must be computed in float: there 1 - 0.99 lies just below the gain threshold of 0.01, which is what fires the loss.
		const float Distance = static_cast<float>( FVector::Dist( Origin, viewpoint.GetTranslation() ) ) - static_cast<float>( Extent.Size() );
		// With a range of 8000, a viewer 2000 units outside of the sphere gets 0.75. Inside of it
		// the distance is negative and the rating 0.99.
		return 1.f - FMath::Clamp( Distance / range, 0.01f, 0.99f );
	}
}

float UKRSignificanceManager::GenericTickSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	// The square of 10000 units. Comparing squares saves the root but bends the curve: at half the
	// distance the rating is still 0.75.
	constexpr double RangeSquared = 1e8;
	return static_cast<float>( 1.0 - FMath::Clamp( GetSquaredDistanceToViewpoint( info->GetObject(), viewpoint ) / RangeSquared, 0.0, 1.0 ) );
}

float UKRSignificanceManager::ParticleTickSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	// The square of about 56569 units. The rating is 0 at the viewer and reaches 1 at that
	// distance, so a low value means near.
	constexpr double RangeSquared = 3.2e9;
	return static_cast<float>( FMath::Clamp( GetSquaredDistanceToViewpoint( info->GetObject(), viewpoint ) / RangeSquared, 0.0, 1.0 ) );
}

float UKRSignificanceManager::FactorySignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	AKRBuildableFactory* Factory = Cast<AKRBuildableFactory>( info->GetObject() );
	if( !Factory )
	{
		return 0.f;
	}
	const FBox& Bounds = Factory->GetCachedBounds();
	// Measures from the sphere around the cached box, so that large factories are not rated by
	// their centre alone. With a radius of 1000 and a range of 10000, a centre 6000 units away
	// gives 0.5.
	return RateRangeFraction(
		( FVector::Dist( Bounds.GetCenter(), viewpoint.GetTranslation() ) - Bounds.GetExtent().Size() ) / GetOwnOrDefaultRange( Factory ) );
}

float UKRSignificanceManager::LowDistanceSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	// The rating reaches its lowest value at 0.99 of the range, here 7920 units outside of the
	// sphere.
	return RateDistanceBand( info->GetObject(), viewpoint, 8000.f );
}

float UKRSignificanceManager::MidDistanceSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	return RateDistanceBand( info->GetObject(), viewpoint, 16000.f );
}

float UKRSignificanceManager::HighDistanceSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	return RateDistanceBand( info->GetObject(), viewpoint, 24000.f );
}

float UKRSignificanceManager::CustomDistanceSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	// Same curve as the fixed bands, but with the range that the object reports.
	return RateDistanceBand( info->GetObject(), viewpoint, GetOwnOrDefaultRange( info->GetObject() ) );
}

float UKRSignificanceManager::AudioVolumeSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	// A checked cast, so only volumes may be registered under this type.
	AVolume* Volume = CastChecked<AVolume>( info->GetObject() );
	const FBox Box = Volume->GetComponentsBoundingBox( true );
	const FVector Viewer = viewpoint.GetTranslation();
	if( Box.IsInside( Viewer ) )
	{
		// The same rating that a distance of zero gives below.
		return 0.99f;
	}
	// Both sides are squared, so half the range still gives 0.75.
	return RateRangeFraction( FVector::DistSquared( Box.GetClosestPointTo( Viewer ), Viewer ) / FMath::Square<double>( GetOwnOrDefaultRange( Volume ) ) );
}

float UKRSignificanceManager::AmbientSoundSplineSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	AKRAmbientSoundSpline* Sound = CastChecked<AKRAmbientSoundSpline>( info->GetObject() );
	const FVector Viewer = viewpoint.GetTranslation();
	// A long spline can pass close to the viewer while its actor is far away, so the nearest point
	// on the curve counts.
	const FVector Closest = Sound->GetSplineComponent()->FindLocationClosestToWorldLocation( Viewer, ESplineCoordinateSpace::World );
	return RateRangeFraction( FVector::DistSquared( Closest, Viewer ) / FMath::Square<double>( Sound->GetSignificanceRange() ) );
}

float UKRSignificanceManager::TrainSignificance( FManagedObjectInfo* info, const FTransform& viewpoint )
{
	AKRTrain* Train = CastChecked<AKRTrain>( info->GetObject() );
	// The distance is not squared here, so the rating falls evenly: half the range outside of the
	// radius gives 0.5. Within the radius it is 0.99.
	const float Distance = static_cast<float>( FVector::Dist( Train->GetSignificanceLocation(), viewpoint.GetTranslation() ) ) - Train->GetSignificanceRadius();
	return RateRangeFraction( Distance / Train->GetSignificanceRange() );
}
