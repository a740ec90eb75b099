#include "Hologram/KRPipeRoute.h"

namespace
{
	/** Chooses and lays the construction that carries a pipe from one height to another. All lengths in its thresholds are multiples of the bend radius. */
	class FPipeRiser
	{
	public:
		FPipeRiser( FPipeRoute& route, float radius )
			: mRoute( route )
			, mRadius( radius )
			, mFrom( route.GetStartLeadPoint() )
			, mTo( route.GetEndLeadPoint() )
			, mStartDirection( route.StartDirection )
			, mEndDirection( route.EndDirection )
			, mRise( mTo.Z > mFrom.Z ? FVector::UpVector : FVector::DownVector )
			, mAcross( ( mTo - mFrom ).GetSafeNormal2D() )
			, mSpan( FVector::Dist2D( mFrom, mTo ) )
		{}

		bool Lay()
		{
			if( FMath::Abs( mTo.Z - mFrom.Z ) <= 2.55 * mRadius || mSpan <= 1.1 * mRadius )
			{
				return LayPlainBends();
			}
			return mSpan < 2.05 * mRadius ? LayNarrowRiser() : LayWideRiser();
		}

	private:
		// Each construction starts the route anew, so that one that fails half way leaves nothing behind.
		void Restart()
		{
			mRoute.Restart();
			mRoute.AddLeadOut( 0.1f );
		}

		bool BendTo( const FVector& point, const FVector& normal ) { return mRoute.AddBends( static_cast<float>( mRadius ), point, normal ); }
		bool BendToEnd() { return BendTo( mTo, mEndDirection ); }

		bool LayPlainBends()
		{
			Restart();
			return BendToEnd();
		}

		/** Lays bends to a point between the ends, and more bends from there. */
		bool LayThrough( const FVector& point, const FVector& normal )
		{
			Restart();
			return BendTo( point, normal ) && BendToEnd();
		}

		/** Lays bends to the point that lies this far in front of the end, and a straight piece from there. */
		bool LayAlongEndLine( double length )
		{
			Restart();
			return BendTo( mTo + mEndDirection * length, mEndDirection ) && mRoute.AddStraight( mTo, mEndDirection );
		}

		/** Where there is room for only one bend, one of the ends must point along the riser already. */
		bool LayNarrowRiser()
		{
			constexpr double AlongRiser = 0.6;
			constexpr double Level = 0.1;

			if( ( mStartDirection | mRise ) > AlongRiser )
			{
				Restart();
				const FVector RiserTop( mFrom.X, mFrom.Y, mTo.Z - mRadius * mRise.Z );
				return ( FMath::Abs( mEndDirection.Z ) < Level && mRoute.AddStraight( RiserTop, -mRise ) && BendToEnd() ) || LayPlainBends();
			}
			if( ( mEndDirection | mRise ) < -AlongRiser && FMath::Abs( mStartDirection.Z ) < Level )
			{
				// If a piece does not fit, the lead-in closes the gap and the test of the curvature judges the result.
				Restart();
				if( BendTo( FVector( mTo.X, mTo.Y, mFrom.Z + mRadius * mRise.Z ), -mRise ) )
				{
					mRoute.AddStraight( mTo, mEndDirection );
				}
				return true;
			}
			return LayPlainBends();
		}

		bool LayWideRiser()
		{
			constexpr double VerticalStart = 0.9;

			// The side is the normal of the plane in which the pipe runs from the start before it turns towards the end.
			const FVector Towards = FMath::Abs( mStartDirection.Z ) >= VerticalStart ? mTo - mFrom : FVector::UpVector;
			FVector Side = FVector::VectorPlaneProject( Towards, mStartDirection ).GetSafeNormal();
			if( Side.IsZero() )
			{
				return LayPlainBends();
			}
			if( ( Side | ( mTo - mFrom ) ) < 0.0 )
			{
				Side = -Side;
			}
			return TryFollowingEndLine( Side ) || LayStandardRiser() || LayPlainBends();
		}

		/** Tries the constructions for an end whose line passes through the start's plane, in front of the end or behind it. */
		bool TryFollowingEndLine( const FVector& side )
		{
			constexpr double MinSlopeToPlane = 0.18;

			const double Slope = mEndDirection | side;
			if( FMath::Abs( Slope ) <= MinSlopeToPlane )
			{
				return false;
			}
			const double Reach = ( ( mFrom - mTo ) | side ) / Slope;
			const FVector Meeting = mTo + mEndDirection * Reach;
			const double BeforeEnd = mAcross | ( mTo - Meeting );

			const bool IsInReach = Reach > 0.0 && Reach < 1.9 * mSpan + 300.0;
			const bool IsBetweenEnds = BeforeEnd > -( 220.0 + 0.2 * mSpan + 2.0 * mRadius ) && BeforeEnd < 1.1 * mSpan + 220.0;
			if( IsInReach && IsBetweenEnds )
			{
				return TryDirectMeeting( Meeting, Reach );
			}
			return Reach < -mRadius && TryRiserBeyondEnd( side );
		}

		/** The end's own line serves as the riser. The two legs are what remains straight before and after the corner at which the lines meet. */
		bool TryDirectMeeting( const FVector& meeting, double reach )
		{
			const double Corner = ( 1.0 - ( mEndDirection | mStartDirection ) ) * mRadius;
			const double StartLeg = ( mStartDirection | ( meeting - mFrom ) ) - Corner;
			const double EndLeg = reach - Corner;

			const double LongLeg = 2.0 * mRadius;
			if( StartLeg >= LongLeg && EndLeg >= LongLeg )
			{
				return LayLongLegs( meeting, EndLeg );
			}
			if( StartLeg <= 0.0 || EndLeg <= 0.0 || ( StartLeg <= LongLeg && EndLeg <= LongLeg ) )
			{
				return false;
			}

			if( EndLeg <= StartLeg )
			{
				return LayAlongEndLine( EndLeg );
			}
			Restart();
			return mRoute.AddStraight( mFrom + mStartDirection * StartLeg, -mStartDirection ) && BendToEnd();
		}

		bool LayLongLegs( const FVector& meeting, double endLeg )
		{
			constexpr double LevelStart = 0.01;

			const double ToMeetingHeight = FMath::Abs( mStartDirection.Z ) > LevelStart ? ( meeting.Z - mFrom.Z ) / mStartDirection.Z : 0.0;
			const FVector Middle = 0.5 * ( mFrom + mStartDirection * ToMeetingHeight + meeting );

			const double Overshoot = FMath::Max( Middle.Z - FMath::Max( mFrom.Z, mTo.Z ), FMath::Min( mFrom.Z, mTo.Z ) - Middle.Z );
			if( Overshoot > 3.0 * mRadius )
			{
				return LayAlongEndLine( FMath::Min( endLeg, 3.0 * mRadius ) );
			}
			const double Detour = FMath::Abs( ( Middle ^ mAcross ).Z );
			if( Detour < 2.5 * mRadius || endLeg < 3.5 * mRadius )
			{
				return LayAlongEndLine( endLeg );
			}
			return Detour > 0.3 * mSpan ? LayAlongEndLine( 0.2 * mSpan ) : LayThrough( Middle, ( Middle - mTo ).GetSafeNormal() );
		}

		/** The end faces away from the start's plane, so the riser passes it and the pipe turns back into it. */
		bool TryRiserBeyondEnd( const FVector& side )
		{
			constexpr double MinPlaneNormalZ = 0.2;

			FVector Foot = GetRiserFoot( 2.0 * GetEndAlongRiser() * mRadius );
			if( FMath::Abs( side.Z ) > MinPlaneNormalZ )
			{
				const double HeightInPlane = Foot.Z + ( ( mFrom - Foot ) | side ) / side.Z;
				const double Tolerance = 2.0 * mRadius + 0.2 * FVector::Dist( mFrom, mTo );
				if( HeightInPlane >= FMath::Min( mFrom.Z, mTo.Z ) - Tolerance && HeightInPlane <= FMath::Max( mFrom.Z, mTo.Z ) + Tolerance )
				{
					Foot.Z = HeightInPlane;
				}
			}
			const bool IsAhead = ( mStartDirection | ( Foot - mFrom ) ) > 0.0;
			if( !IsAhead || FMath::Abs( Foot.Z - mTo.Z ) <= ( side.Y * mRise.Z + 1.0 - GetEndAlongRiser() ) * mRadius )
			{
				return false;
			}

			const FVector Rise = mTo.Z > Foot.Z ? FVector::UpVector : FVector::DownVector;
			const FVector Point = Foot + Rise * ( FMath::Abs( 1.0 - ( mStartDirection | Rise ) ) * mRadius );
			const double Remaining = FMath::Abs( Point.Z - mTo.Z );
			const bool HasRoomForBend = Remaining > FMath::Min( 1.0, 1.0 - mEndDirection.Z * Rise.Z ) * mRadius + 10.0;
			return HasRoomForBend && ( Rise == mRise || Remaining < 3.5 * mRadius ) && LayThrough( Point, -Rise );
		}

		bool LayStandardRiser()
		{
			constexpr double SlantedEnd = 0.35;

			FVector Foot = GetRiserFoot( 2.0 * mRadius );
			const double Along = GetEndAlongRiser();
			if( Along > SlantedEnd && Along <= EndFacingAway )
			{
				const FVector BesideEnd = mTo + mEndDirection.GetSafeNormal2D() * ( ( Along + 1.0 ) * mRadius );
				Foot = FVector( BesideEnd.X, BesideEnd.Y, Foot.Z );
			}
			return LayThrough( Foot, -mRise );
		}

		/**
		 * Returns the point in front of the end, and one bend from the start's height, at which the riser becomes vertical.
		 * If the pipe must turn over to enter the end, the point lies closer to the start by roomToTurnOver.
		 */
		FVector GetRiserFoot( double roomToTurnOver ) const
		{
			const FVector Foot( mTo.X + mRadius * mEndDirection.X, mTo.Y + mRadius * mEndDirection.Y, mFrom.Z + mRadius * ( mRise.Z + mStartDirection.Z ) );
			return GetEndAlongRiser() > EndFacingAway ? Foot - mAcross * roomToTurnOver : Foot;
		}

		/** Returns 1 for an end that faces the way the riser climbs, so that the pipe must turn over to enter it, and -1 for one that receives the riser. */
		double GetEndAlongRiser() const { return mEndDirection.Z * mRise.Z; }

		static constexpr double EndFacingAway = 0.85;

		FPipeRoute& mRoute;
		const double mRadius;

		/** The two lead points. */
		const FVector mFrom;
		const FVector mTo;

		const FVector mStartDirection;
		const FVector mEndDirection;

		/** Up or down, and the horizontal unit vector towards the end. */
		const FVector mRise;
		const FVector mAcross;

		/** The horizontal distance between the lead points. */
		const double mSpan;
	};
}

bool FPipeRoute::AddLeadOutAndRiser( float radius ) { return FPipeRiser( *this, radius ).Lay(); }
