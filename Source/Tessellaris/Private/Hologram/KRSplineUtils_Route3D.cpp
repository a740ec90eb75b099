#include "Hologram/KRRouteGeometry.h"
#include "Hologram/KRSplineUtils.h"

namespace
{
	/** A circular bend in a tilted plane. It is measured from its own end of the route, so the end bend runs against the direction of travel. */
	struct FTiltedBend
	{
		FVector Origin;
		FVector Direction;
		float Radius;

		/** The unit vector from Origin towards the centre of the circle. */
		FVector Inward = FVector::ZeroVector;

		/** How far the bend turns, in radians, and the point that it reaches by that. */
		float Angle = 0.f;
		FVector Exit = Origin;

		/** Tilts the bend's plane so that it holds the target. Of the two sides in that plane, the centre goes to the one that preferredSide points to. */
		void TiltTowards( const FVector& target, const FVector& preferredSide )
		{
			constexpr double MinOffset = 0.01;
			constexpr double VerticalCosine = 0.9999;

			FVector Across = FVector::VectorPlaneProject( target - Origin, Direction );
			if( Across.Size() < MinOffset )
			{
				// Every plane holds a target that lies straight ahead.
				Across = FMath::Abs( Direction.Z ) >= VerticalCosine ? FVector::ForwardVector : ( Direction ^ FVector::UpVector ).GetSafeNormal();
			}
			const FVector PlaneNormal = ( Direction ^ Across ).GetSafeNormal();
			const FVector Side = ( PlaneNormal.Z < 0.0 ? -PlaneNormal : PlaneNormal ) ^ Direction;
			Inward = ( Side | preferredSide ) < 0.0 ? -Side : Side;
		}

		void SwitchSide() { Inward = -Inward; }

		/** Returns the turn after which the bend heads along a direction, from -pi to pi. */
		float GetAngleTo( const FVector& heading ) const { return KRRouteGeometry::GetAngleTowards<float>( heading, Direction, Inward ); }

		void TurnBy( float angle )
		{
			Angle = angle;
			Exit = Origin + ( Inward * ( 1.f - FMath::Cos( angle ) ) + Direction * FMath::Sin( angle ) ) * Radius;
		}

		/** Returns the unit direction of the bend at Exit; zero for a bend without a direction or a radius. */
		FVector GetExitDirection() const { return ( ( Inward * FMath::Sin( Angle ) + Direction * FMath::Cos( Angle ) ) * Radius ).GetSafeNormal(); }

		float GetTangentLength( float angle ) const { return FMath::Abs( KRRouteGeometry::GetArcTangentLength( angle, Radius ) ); }
	};

	/**
	 * Two tilted bends and the straight run between them. Each depends on the others, so the angles come from three damped estimates.
	 * The shapes and prices of pipes follow from the factors and from the single precision of the angles.
	 */
	class FTiltedRoute
	{
	public:
		FTiltedRoute( const FTiltedBend& start, const FTiltedBend& end )
			: mStart( start )
			, mEnd( end )
		{}

		/** Runs the estimates. Returns false as soon as one of them leaves no room for a straight run. */
		bool FindStraightRun()
		{
			EstimateFromGuidePoints();
			if( GetRun().Size() < 3.0 )
			{
				return false;
			}

			RefineAlongRun();
			RetiltTowardsExits();
			if( GetRun().Size() < 15.0 )
			{
				return false;
			}

			return SettleAngles() && GetRun().Size() >= 30.0;
		}

		void AddWithStraightRun( FSplineBuilder& builder ) const
		{
			constexpr float NegligibleAngle = 0.1f;
			constexpr double NegligibleDistance = 1.0;
			constexpr float TangentScalePerRadius = 0.05f;

			const FVector RunDirection = GetRun().GetSafeNormal();
			if( mStart.Angle > NegligibleAngle || FVector::Dist( mStart.Exit, mStart.Origin ) > NegligibleDistance )
			{
				builder.AddSegment( mStart.Exit, RunDirection * mStart.GetTangentLength( mStart.Angle ) );
			}

			const float TangentScale = TangentScalePerRadius * ( mStart.Radius + mEnd.Radius );
			builder.AddSegment( mEnd.Exit, RunDirection * FSplineUtils::CalcStraightTangentMagnitude( mStart.Exit, mEnd.Exit, TangentScale ) );
			if( HasEndBend() )
			{
				builder.AddSegment( mEnd.Origin, mEnd.Direction * -mEnd.GetTangentLength( mEnd.Angle ) );
			}
		}

		/** Adds the whole turn as a single bend. Returns false if the start has no circle to turn on. */
		bool AddWithoutStraightRun( FSplineBuilder& builder ) const
		{
			constexpr float MaxTurnOfOneSegment = 3.2986722f; // 189 degrees
			constexpr float ToleratedMiss = 20.f;
			constexpr float StretchPerRadiusMissed = 1.6f;

			FTiltedBend Bend = mStart;
			if( Bend.GetExitDirection().IsZero() )
			{
				return false;
			}
			if( ( Bend.Inward | ( mEnd.Origin - Bend.Origin ) ) < 0.0 )
			{
				Bend.SwitchSide();
			}
			const float SignedTurn = Bend.GetAngleTo( -mEnd.Direction );
			const float Turn = SignedTurn < 0.f ? SignedTurn + UE_TWO_PI : SignedTurn;

			if( Turn >= MaxTurnOfOneSegment )
			{
				Bend.TurnBy( Turn * 0.5f );
				builder.AddSegment( Bend.Exit, Bend.GetExitDirection() * Bend.GetTangentLength( Bend.Angle ) );
				builder.AddSegment( mEnd.Origin, mEnd.Direction * -mEnd.GetTangentLength( Bend.Angle ) );
				return true;
			}

			// The further the circle misses the end, the longer the tangents must be to reach it smoothly.
			Bend.TurnBy( Turn );
			const float Miss = FMath::Max( static_cast<float>( FVector::Dist( mEnd.Origin, Bend.Exit ) ) - ToleratedMiss, 0.f );
			builder.AddSegment( mEnd.Origin, mEnd.Direction * -( Bend.GetTangentLength( Turn ) * ( 1.f + StretchPerRadiusMissed * Miss / Bend.Radius ) ) );
			return true;
		}

	private:
		static constexpr float FirstDamping = 0.8f;
		static constexpr float LaterDamping = 0.99f;

		bool HasEndBend() const { return !mEnd.Direction.IsZero(); }
		FVector GetRun() const { return mEnd.Exit - mStart.Exit; }

		/** Returns the point one radius in front of an end. */
		static FVector GetGuidePoint( const FTiltedBend& bend ) { return bend.Origin + bend.Direction * bend.Radius; }

		/** Aims each bend at the guide point of the other. */
		void EstimateFromGuidePoints()
		{
			const auto Aim = []( FTiltedBend& bend, const FVector& target )
			{
				bend.TiltTowards( target, ( target - GetGuidePoint( bend ) ).GetSafeNormal() );
				bend.TurnBy( FirstDamping * bend.GetAngleTo( ( target - bend.Origin ).GetSafeNormal() ) );
			};
			Aim( mStart, GetGuidePoint( mEnd ) );
			if( HasEndBend() )
			{
				Aim( mEnd, GetGuidePoint( mStart ) );
			}
		}

		/** Aims both bends along the run that the first estimate gave. The end bend switches its side if that brings it nearer to the start bend. */
		void RefineAlongRun()
		{
			const FVector Run = GetRun().GetSafeNormal();
			const FVector Heading = ( Run | ( GetGuidePoint( mEnd ) - mStart.Origin ) ) < 0.0 ? -Run : Run;
			mStart.TurnBy( LaterDamping * mStart.GetAngleTo( Heading ) );
			if( !HasEndBend() )
			{
				return;
			}

			mEnd.TurnBy( LaterDamping * mEnd.GetAngleTo( -Heading ) );
			FTiltedBend Mirrored = mEnd;
			Mirrored.SwitchSide();
			Mirrored.TurnBy( mEnd.Angle );
			if( FVector::DistSquared( Mirrored.Exit, mStart.Exit ) < GetRun().SizeSquared() )
			{
				mEnd.SwitchSide();
				mEnd.TurnBy( LaterDamping * mEnd.GetAngleTo( -GetRun().GetSafeNormal() ) );
			}
		}

		/** Tilts each bend towards the exit of the other. The exits stay where they are. */
		void RetiltTowardsExits()
		{
			mStart.TiltTowards( mEnd.Exit, mStart.Inward );
			if( HasEndBend() )
			{
				mEnd.TiltTowards( mStart.Exit, mEnd.Inward );
			}
		}

		/**
		 * Makes the last estimate, in which a bend may turn by more than half a circle. A bend that would turn backwards switches its side.
		 * Returns false if the start bend has passed the end bend by that, so that the run would lead back.
		 */
		bool SettleAngles()
		{
			// Returns whether the bend has switched its side.
			const auto Settle = []( FTiltedBend& bend, const FVector& heading )
			{
				const float Angle = LaterDamping * bend.GetAngleTo( heading );
				if( Angle < -UE_HALF_PI )
				{
					bend.TurnBy( Angle + UE_TWO_PI );
					return false;
				}
				if( Angle < 0.f )
				{
					bend.SwitchSide();
				}
				bend.TurnBy( FMath::Abs( Angle ) );
				return Angle < 0.f;
			};

			const FVector Heading = GetRun().GetSafeNormal();
			const bool HasStartSwitched = Settle( mStart, Heading );
			if( HasEndBend() )
			{
				Settle( mEnd, -Heading );
			}
			return !HasStartSwitched || ( GetRun() | Heading ) > 0.0;
		}

		FTiltedBend mStart;
		FTiltedBend mEnd;
	};
}

bool FSplineUtils::BuildBendStraightBendSpline3D(
	FSplineBuilder& builder, float startRadius, float endRadius, const FVector& endPos, const FVector& endNormal, UWorld* world, FVector debugOffset )
{
	const KRRouteGeometry::FRouteHead Start = KRRouteGeometry::GetRouteHead( builder );
	FTiltedRoute Route( { Start.Location, Start.Direction, startRadius }, { endPos, endNormal.GetSafeNormal(), endRadius } );
	if( !Route.FindStraightRun() )
	{
		return Route.AddWithoutStraightRun( builder );
	}
	Route.AddWithStraightRun( builder );
	return true;
}
