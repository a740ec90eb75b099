/*
 * Turns the player's aim into a pole height and a sideways offset. CalcPoleHeight does the basic
 * geometry from the start and end of the trace, and the other two build on its result.
 */
#include "Engine/HitResult.h"
#include "Hologram/HologramHelpers.h"

// With the eye at (0, 0, 150), the trace end at (2000, 0, 350) and the pole at (1000, 0, 0), the
// aim climbs 100 on its way to the pole, so the height is 250. The result is not limited and can
// be negative.
float FHologramHelpers::CalcPoleHeight( const FHitResult& aimResult, const FVector& poleLocation )
{
	const FVector Eye = aimResult.TraceStart;
	const FVector Aim = aimResult.TraceEnd - Eye;
	const FVector TowardsViewer = ( Eye - poleLocation ).GetSafeNormal2D();
	const double Approach = Aim | TowardsViewer;
	// The aim runs at right angles to the pole's direction, or the eye is straight above or below
	// the pole, so the division below has no answer.
	if( Approach == 0.0 )
	{
		return 0.f;
	}

	// The aim is cut with a vertical plane at the pole's distance in the direction of the aim, so looking past the pole does not change the height.
	const float Distance = static_cast<float>( FVector::Dist2D( poleLocation, Eye ) );
	const FVector ToPlane = Aim.GetSafeNormal().GetSafeNormal2D() * Distance;
	return static_cast<float>( Eye.Z + ( ToPlane | TowardsViewer ) / Approach * Aim.Z - poleLocation.Z );
}

float FHologramHelpers::CalcPoleHeightAndHorisontalOffset( float& out_horisontalOffset, const FHitResult& aimResult, const FVector& poleLocation )
{
	constexpr float OffsetPerRadian = 140.625f;
	constexpr float MinDistance = 1.f;
	const FVector Horizontal( 1.0, 1.0, 0.0 );

	out_horisontalOffset = 0.f;
	const float Height = CalcPoleHeight( aimResult, poleLocation );

	FVector Heading = ( aimResult.TraceEnd - aimResult.TraceStart ) * Horizontal;
	Heading.Normalize();
	if( Heading.IsZero() )
	{
		return Height;
	}

	const FVector ToPole = ( poleLocation - aimResult.TraceStart ) * Horizontal;
	const float Distance = static_cast<float>( ToPole.Size() );
	if( Distance < MinDistance )
	{
		return 0.f;
	}

	const FVector PoleDirection = ToPole * ( 1.f / Distance );
	const float Angle = static_cast<float>( FMath::Acos( FMath::Clamp( Heading | PoleDirection, -1.0, 1.0 ) ) );
	// The offset is positive when the pole lies to the right of the aim. An angle of 0.5 radians
	// gives 70.3125.
	out_horisontalOffset = Angle * ( ( Heading ^ PoleDirection ).Z > 0.0 ? OffsetPerRadian : -OffsetPerRadian );
	return Height;
}

float FHologramHelpers::CalcAimedHeight( const FHitResult& aimResult, const FVector& poleLocation )
{
	const float Height = CalcPoleHeight( aimResult, poleLocation );
	const float SquaredDistanceToTop = static_cast<float>( FVector::DistSquared( aimResult.TraceStart, poleLocation + FVector::UpVector * Height ) );
	// Something is hit nearer than the pole's top would be, so the height follows the hit point
	// instead.
	const bool IsCutShort = aimResult.IsValidBlockingHit() && FMath::Square( aimResult.Distance ) < SquaredDistanceToTop;
	return IsCutShort ? static_cast<float>( aimResult.Location.Z - poleLocation.Z ) : Height;
}
