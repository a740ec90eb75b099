/*
 * Turns a start, an end and two radii into spline segments for a bend, a straight run and a second
 * bend. A piece passes through fixed steps: choose the sides and centres of the bends, find the
 * angles, find the tangent points, drop the parts without room, then add segments to the builder.
 * The right-angled route chains two such pieces at a corner, and the riser route chains a level
 * piece and a climbing one in front of the target. Later steps read fields that earlier ones fill,
 * so the order matters. Bend angles are kept in degrees.
 */
#include "Hologram/KRRouteGeometry.h"
#include "Hologram/KRSplineUtils.h"

namespace
{
	using FRoutePiece = FSplineUtils::FSplineSegmentPointData;

	FRoutePiece MakeRoutePiece( const KRRouteGeometry::FRouteHead& start, const FVector& endPos, const FVector& endNormal, float startRadius, float endRadius )
	{
		FRoutePiece Piece;
		Piece.InitializePoints( start.Location, start.Direction, KRRouteGeometry::GetSideVector( start.Direction ), endPos, endNormal,
			KRRouteGeometry::GetSideVector( endNormal ), startRadius, endRadius );
		return Piece;
	}

	// Each side is seen from that end's own normal, and the end normal points back against the
	// direction of arrival. Equal flags therefore mean an S shape, while different flags mean that
	// both bends turn the same way. For example, a right bend at the origin with StartRight (0, 1,
	// 0) and radius 200 has its centre at (0, 200, 0).
	void SetBendSides( FRoutePiece& piece, bool startBendRight, bool endBendRight )
	{
		piece.StartBendRight = startBendRight;
		piece.EndBendRight = endBendRight;
		piece.StartBendSign = startBendRight ? 1.f : -1.f;
		piece.EndBendSign = endBendRight ? 1.f : -1.f;
		piece.StartCentre = piece.StartPos + piece.StartRight * ( piece.StartBendSign * piece.StartRadius );
		piece.EndCentre = piece.EndPos + piece.EndRight * ( piece.EndBendSign * piece.EndRadius );
	}

	/**
	 * Gives the whole turn to the start bend if both ends lie on one circle, and returns whether they do. There is no line between
	 * the two centres then, so the sides and angles of the general case would follow from rounding errors.
	 */
	bool PlaceSharedBendCircle( FRoutePiece& piece )
	{
		constexpr double Tolerance = 0.01;

		const double Aside = ( piece.EndPos - piece.StartPos ) | piece.StartRight;
		// Opposite flags give one turning direction, towards the side on which the end lies. When
		// the function returns false these values are provisional, and PlaceBendCircles overwrites
		// them.
		SetBendSides( piece, Aside > 0.0, Aside <= 0.0 );
		const bool HasEqualBends = piece.StartRadius == piece.EndRadius && !piece.EndRight.IsZero();
		// One circle takes equal radii, an end with a side vector, an end that is not in line with
		// the start, and centres that coincide within the tolerance.
		if( !HasEqualBends || FMath::Abs( Aside ) < Tolerance || FVector::Dist2D( piece.StartCentre, piece.EndCentre ) > Tolerance )
		{
			return false;
		}

		const float Turn = FMath::RadiansToDegrees(
			KRRouteGeometry::GetAngleTowards<float>( -piece.EndNormal, piece.StartNormal.GetSafeNormal2D(), piece.StartRight * piece.StartBendSign ) );
		// The side of the circle fixes the direction of travel, so a negative angle has to become
		// the long way round: -90 degrees turns into 270.
		piece.StartAngle = Turn < 0.f ? Turn + 360.f : Turn;
		piece.EndAngle = 0.f;
		return true;
	}

	/** Chooses the sides of the piece's horizontal bends, and finds their centres and angles. */
	void PlaceBendCircles( FRoutePiece& piece )
	{
		if( PlaceSharedBendCircle( piece ) )
		{
			return;
		}

		bool StartBendRight, EndBendRight;
		FSplineUtils::CalcBendDirections2D(
			piece.StartPos, piece.StartNormal, piece.StartRadius, piece.EndPos, piece.EndNormal, piece.EndRadius, StartBendRight, EndBendRight );
		SetBendSides( piece, StartBendRight, EndBendRight );
		FSplineUtils::CalcBendAngles2D( piece.StartCentre, piece.StartNormal, piece.StartRadius, piece.StartBendRight, piece.EndCentre, piece.EndNormal,
			piece.EndRadius, piece.EndBendRight, piece.StartAngle, piece.EndAngle );
	}

	/** Finds the straight run between the piece's horizontal bends, for a route that leaves along startDirection. */
	void PlaceStraightRun( FRoutePiece& piece, const FVector& startDirection )
	{
		// Positive degrees turn to the right as seen from above, which matches the sign of +1 for
		// a right bend.
		const auto Turn = []( const FVector& direction, float degrees ) { return direction.RotateAngleAxis( degrees, FVector::UpVector ); };

		piece.StraightTangentDir = Turn( startDirection, piece.StartBendSign * piece.StartAngle );
		// Seen from the centre, a point on the circle lies 90 degrees behind the heading at that
		// point. With heading (1, 0, 0), a right bend of 90 degrees and radius 200 around (0, 200,
		// 0), the bend ends at (200, 200, 0). With an angle of 0 it ends where it starts.
		piece.StartTangentPoint = piece.StartCentre + Turn( startDirection, piece.StartBendSign * ( piece.StartAngle - 90.f ) ) * piece.StartRadius;
		// The end bend is measured backwards from the end, along EndNormal. If EndNormal and
		// EndRight are both zero, the offsets vanish and this point is EndPos.
		piece.EndTangentPoint = piece.EndCentre + Turn( piece.EndNormal, piece.EndBendSign * ( piece.EndAngle - 90.f ) ) * piece.EndRadius;
		piece.StraightTangentLength = FSplineUtils::CalcStraightTangentMagnitude( piece.StartTangentPoint, piece.EndTangentPoint );
	}

	/** Which of the parts behind the start bend a piece has room for. */
	struct FRoutePieceParts
	{
		bool HasStraight = true;
		bool HasEndBend = true;
	};

	/** Drops the parts that have no room. A short straight run shrinks to its middle, and two bends that turn the same way may then become one. */
	FRoutePieceParts DropPartsWithoutRoom( FRoutePiece& piece, bool mayDropShortStraight )
	{
		constexpr double MinStraightLength = 75.0;

		FRoutePieceParts Parts;
		if( mayDropShortStraight && FVector::Dist( piece.StartTangentPoint, piece.EndTangentPoint ) < MinStraightLength )
		{
			piece.StartTangentPoint = piece.EndTangentPoint = ( piece.StartTangentPoint + piece.EndTangentPoint ) * 0.5;
			Parts.HasStraight = false;

			const float WholeTurn = piece.StartAngle + piece.EndAngle;
			// Different flags mean the same turning direction, so bends of 40 and 50 degrees can
			// merge into one of 90. An S shape keeps both bends, which then meet at the middle.
			if( piece.StartBendRight != piece.EndBendRight && WholeTurn <= piece.MaxAngle )
			{
				// Both angles take the sum because BuildBendStraightBendSpline2D works out its
				// tangent lengths afterwards, and either end of the merged bend needs the length
				// for the whole turn.
				piece.StartAngle = piece.EndAngle = WholeTurn;
				Parts.HasEndBend = false;
			}
		}

		// An end within the start circle, measured without height, leaves no room behind the start
		// bend. A start radius of 0 can't trigger this.
		const bool IsEndInsideStartCircle = FMath::Square( piece.StartRadius ) > FVector::DistSquared2D( piece.StartCentre, piece.EndPos );
		Parts.HasStraight &= !IsEndInsideStartCircle;
		// The masks can clear a part but not bring back one that was dropped above. Without an end
		// normal there is no heading to bend into.
		Parts.HasEndBend &= !IsEndInsideStartCircle && !piece.EndNormal.IsZero();
		return Parts;
	}

	// Pieces store degrees, whereas the arc formula takes radians.
	float GetBendTangentLength( float degrees, float radius ) { return KRRouteGeometry::GetArcTangentLength( FMath::DegreesToRadians( degrees ), radius ); }

	/** Where the first piece of a right-angled route ends. */
	struct FRouteCorner
	{
		FVector Location;
		// Zero leaves the heading at the corner open. The first piece then has no end bend, and
		// the second one turns the corner with its start bend.
		FVector Normal = FVector::ZeroVector;
		float Radius = 0.f;
	};

	// Weighs two L-shaped ways between guide points that lie one radius in front of each end. Take
	// a start at the origin heading along X, both radii 100, and an end at (1000, 500, 0) with
	// normal (0, -1, 0). The end guide is (1000, 400, 0), the forward leg is 900 and the side leg
	// 400. The route goes ahead first, and its corner is (900, 0, 0), which leaves 100 for the
	// bend towards Y.
	FRouteCorner FindRouteCorner(
		const KRRouteGeometry::FRouteHead& start, float startRadius, float endRadius, const FVector& endPos, const FVector& endNormal )
	{
		const FVector Right = KRRouteGeometry::GetSideVector( start.Direction );
		const FVector StartGuide = start.Location + start.Direction * startRadius;
		const FVector EndGuide = endPos + endNormal * endRadius;
		// The two legs split the way between the guides into a part along the start direction and
		// a part across it.
		const FVector ForwardLeg = ( EndGuide - StartGuide ).ProjectOnToNormal( start.Direction );
		const FVector SideLeg = ( EndGuide - StartGuide ).ProjectOnToNormal( Right );
		const FVector ForwardLegDirection = ForwardLeg.GetSafeNormal2D();

		const float Ahead = static_cast<float>( ( endPos - start.Location ) | start.Direction );
		const float Aside = static_cast<float>( ( endPos - start.Location ) | Right );
		const float MinLeg = 1.f + startRadius;

		// An end that is close to the start in both directions leaves no room for a leg, so the route just moves on by its radius.
		FRouteCorner SidewaysFirst{ StartGuide };
		if( FMath::Abs( Ahead ) > MinLeg )
		{
			// This corner has a normal and a radius, so the first piece arrives already heading
			// along the forward leg. It serves ends that lie behind the start, where the route
			// must first swing aside and turn back.
			SidewaysFirst = { StartGuide + SideLeg + ForwardLegDirection * startRadius, -ForwardLegDirection, startRadius };
		}
		else if( FMath::Abs( Aside ) > MinLeg )
		{
			SidewaysFirst = { EndGuide - ForwardLeg - SideLeg.GetSafeNormal2D() * startRadius };
		}

		// The route goes ahead first wherever there is room for that. With the end exactly abreast, that takes a start radius of 0.
		const FRouteCorner AheadFirst{ EndGuide - SideLeg - ForwardLegDirection * ( Ahead > 0.f ? endRadius : 0.f ) };
		const auto DistanceToEnd = [ &EndGuide ]( const FRouteCorner& corner )
		{ return static_cast<float>( FVector::DistSquared( corner.Location, EndGuide ) ); };
		const bool GoesAheadFirst = Ahead >= startRadius && ( Ahead > 0.f || DistanceToEnd( AheadFirst ) < DistanceToEnd( SidewaysFirst ) );

		// If the first leg is the longer one, it carries the whole difference in height.
		FRouteCorner Corner = GoesAheadFirst ? AheadFirst : SidewaysFirst;
		if( GoesAheadFirst ? FMath::Abs( Ahead ) >= FMath::Abs( Aside ) : FMath::Abs( Aside ) >= FMath::Abs( Ahead ) )
		{
			Corner.Location.Z = EndGuide.Z;
		}
		return Corner;
	}
}

// The result tells whether the shape is within its limits, but it doesn't stop the build: segments
// are added in either case, so a caller can still show an impossible route.
bool FSplineUtils::BuildBendStraightBendSpline2D( FSplineBuilder& builder, float startRadius, float endRadius, const FVector& endPos, const FVector& endNormal )
{
	constexpr float NegligibleAngle = 0.1f;
	constexpr double NegligibleRise = 10.0;
	constexpr float MinTangentLength = 1.f;

	FRoutePiece Piece = MakeRoutePiece( KRRouteGeometry::GetRouteHead( builder ), endPos, endNormal, startRadius, endRadius );
	PlaceBendCircles( Piece );
	// Tiny angles are cleared before PlaceStraightRun, so that the tangent points match the angles
	// that the tangent lengths are based on.
	Piece.StartAngle = Piece.StartAngle <= NegligibleAngle ? 0.f : Piece.StartAngle;
	Piece.EndAngle = Piece.EndAngle <= NegligibleAngle ? 0.f : Piece.EndAngle;

	const bool IsSShape = Piece.StartBendRight == Piece.EndBendRight;
	// The straight run of an S shape crosses between the circles, which takes centres at least
	// both radii apart. Radii of 200 and 200 need a distance of 400.
	const bool CirclesOverlap = startRadius + endRadius > FVector::Dist( Piece.StartCentre, Piece.EndCentre );
	// This judges the two separate bends, so it has to come before DropPartsWithoutRoom, which may
	// replace both angles with their sum.
	const bool IsPossible = Piece.StartAngle <= MaxBendAngle && Piece.EndAngle <= MaxBendAngle && !( IsSShape && CirclesOverlap );

	PlaceStraightRun( Piece, Piece.StartNormal.GetSafeNormal2D() );
	// With a radius of 0 at either end, a short straight run is kept, because there may be no arc
	// that could take its place.
	const FRoutePieceParts Parts = DropPartsWithoutRoom( Piece, startRadius > 0.f && endRadius > 0.f );
	const float StartTangentLength = FMath::Max( GetBendTangentLength( Piece.StartAngle, startRadius ), MinTangentLength );
	// The end normal points out of the end, so its negative is the direction of travel. The
	// minimum length keeps the tangent from vanishing when the bend has no angle or no radius.
	const FVector EndTangent = Piece.EndNormal * -FMath::Max( GetBendTangentLength( Piece.EndAngle, endRadius ), MinTangentLength );

	// With a radius of 0 the start bend ends at the start itself and its segment has no length. It
	// is added then just for a rise of more than 10, where it turns the route into the slope.
	if( startRadius > 0.f || FMath::Abs( Piece.EndPos.Z - Piece.StartPos.Z ) > NegligibleRise )
	{
		builder.AddSegment( Piece.StartTangentPoint, Piece.StraightTangentDir * StartTangentLength );
	}
	if( Parts.HasStraight )
	{
		builder.AddSegment( Piece.EndTangentPoint, Piece.StraightTangentDir * Piece.StraightTangentLength );
	}
	if( Parts.HasEndBend )
	{
		builder.AddSegment( Piece.EndPos, EndTangent );
	}
	else if( !Piece.EndNormal.IsZero() )
	{
		// Without an end bend of its own, the end is written through ModifySegment instead of a
		// further segment, so the position and tangent of the end still count. An end without a
		// normal needs neither call.
		builder.ModifySegment( Piece.EndPos, EndTangent );
	}
	return IsPossible;
}

bool FSplineUtils::Build90DegreeSpline2D( FSplineBuilder& builder, float startRadius, float endRadius, const FVector& endPos, const FVector& endNormal )
{
	const FRouteCorner Corner = FindRouteCorner( KRRouteGeometry::GetRouteHead( builder ), startRadius, endRadius, endPos, endNormal );
	const bool IsFirstPossible = BuildBendStraightBendSpline2D( builder, startRadius, Corner.Radius, Corner.Location, Corner.Normal );
	// This call reads the route head again, so it has to follow the first one and starts where
	// that ended. Both pieces are built before their results are combined.
	const bool IsSecondPossible = BuildBendStraightBendSpline2D( builder, startRadius, endRadius, endPos, endNormal );
	return IsFirstPossible && IsSecondPossible;
}

bool FSplineUtils::BuildBendHorizontalBendVerticalBendDefinedSpline( FSplineBuilder& builder, float ignoredRadiusA, float bendRadius, float ignoredRadiusB,
	const FVector& targetPos, const FVector& targetNormal, bool shouldBuild, AActor* debugObject )
{
	constexpr float RiserDistance = 200.f;
	constexpr float MinRiserSteepness = 35.f;

	const KRRouteGeometry::FRouteHead Start = KRRouteGeometry::GetRouteHead( builder );
	// Without shouldBuild nothing is checked or added, and the answer is true.
	if( !shouldBuild )
	{
		return true;
	}

	// The riser stands about 200 in front of the target. With a bend radius of 100 it starts 300
	// away at the height of the route's start and ends 99 away at the height of the target. Those
	// 201 units hold two quarter bends of 100 each, with 1 to spare.
	FVector RiserStart = targetPos + targetNormal * ( RiserDistance + bendRadius );
	RiserStart.Z = Start.Location.Z;
	const FVector RiserEnd = targetPos + targetNormal * ( RiserDistance - 1.01f * bendRadius );

	FRoutePiece Pieces[] = {
		MakeRoutePiece( Start, RiserStart, targetNormal, bendRadius, bendRadius ),
		MakeRoutePiece( { RiserStart, -targetNormal }, RiserEnd, targetNormal, bendRadius, bendRadius ),
	};
	for( FRoutePiece& Piece : Pieces )
	{
		Piece.AssignDebugObject( debugObject );
		Piece.CalculateValues( MinRiserSteepness );
		// The check needs the calculated angles, so it follows CalculateValues. If the second
		// piece fails, the segments of the first are already in the builder.
		if( !Piece.IsWithinMaxAngle() )
		{
			return false;
		}
		Piece.AddSegmentsToBuilder( builder );
	}
	return true;
}

// Stores the inputs and resets the sides. The signs, centres, angles and tangents have no meaning
// until they are calculated. It also clears the debug object, so AssignDebugObject has to come
// later.
void FSplineUtils::FSplineSegmentPointData::InitializePoints(
	FVector startPos, FVector startNormal, FVector startRight, FVector endPos, FVector endNormal, FVector endRight, float startRadius, float endRadius )
{
	StartPos = startPos;
	StartNormal = startNormal;
	StartRight = startRight;
	EndPos = endPos;
	EndNormal = endNormal;
	EndRight = endRight;
	StartRadius = startRadius;
	EndRadius = endRadius;
	StartBendRight = false;
	EndBendRight = false;
	DebugObject = nullptr;
	IsValid = true;
}

void FSplineUtils::FSplineSegmentPointData::CalculateValues( float minAngle )
{
	if( !IsValid )
	{
		return;
	}

	const FVector Line = ( EndPos - StartPos ).GetSafeNormal();
	// This is the angle between the line and the ground. A vertical line has no horizontal part,
	// so the dot product is 0 and the result 90 degrees. For a riser 201 units deep, the limit of
	// 35 degrees is reached at a rise of about 141; below that the piece is built with horizontal
	// bends.
	const float Steepness = FMath::RadiansToDegrees( FMath::Acos( FMath::Clamp( static_cast<float>( Line | Line.GetSafeNormal2D() ), -1.f, 1.f ) ) );
	if( Steepness < minAngle )
	{
		CalculateHorizontalBends();
	}
	else
	{
		CalculateVerticalBends( Line.Z > 0.0 );
	}
	StartBendTangentDir = StraightTangentDir;
	EndBendTangentDir = -EndNormal;
	IsCalculated = true;
}

void FSplineUtils::FSplineSegmentPointData::CalculateHorizontalBends()
{
	PlaceBendCircles( *this );
	PlaceStraightRun( *this, StartNormal );
	StartBendTangentLength = GetBendTangentLength( StartAngle, StartRadius );
	EndBendTangentLength = GetBendTangentLength( EndAngle, EndRadius );
}

// Builds two quarter turns with a vertical run between them. Going up with radius 100 from (0, 0,
// 0) to (201, 0, 500) and an end normal of (-1, 0, 0), the centres are (0, 0, 100) and (201, 0,
// 400), and the run leads from (100, 0, 100) to (101, 0, 400).
void FSplineUtils::FSplineSegmentPointData::CalculateVerticalBends( bool isGoingUp )
{
	StartBendRight = isGoingUp;
	EndBendRight = !isGoingUp;
	StartBendSign = isGoingUp ? 1.f : -1.f;
	EndBendSign = -StartBendSign;
	StartAngle = EndAngle = 90.f;

	// The piece is taken to start in the direction in which it arrives.
	StraightTangentDir = FVector::UpVector * StartBendSign;
	StartCentre = StartPos + StraightTangentDir * StartRadius;
	EndCentre = EndPos - StraightTangentDir * EndRadius;
	StartTangentPoint = StartCentre - EndNormal * StartRadius;
	EndTangentPoint = EndCentre + EndNormal * EndRadius;

	StartBendTangentLength = StraightTangentLength = StartRadius;
	EndBendTangentLength = EndRadius;
}

// A piece that hasn't been calculated counts as outside the limit.
bool FSplineUtils::FSplineSegmentPointData::IsWithinMaxAngle() const { return IsValid && IsCalculated && StartAngle <= MaxAngle && EndAngle <= MaxAngle; }

void FSplineUtils::FSplineSegmentPointData::AddSegmentsToBuilder( FSplineBuilder& builder )
{
	if( builder.SplineData.IsEmpty() || !IsValid || !IsCalculated )
	{
		return;
	}

	// This may move the tangent points and change the angles of the piece itself, so it comes
	// before the points are read.
	const FRoutePieceParts Parts = DropPartsWithoutRoom( *this, true );
	builder.AddSegment( StartTangentPoint, StartBendTangentDir * StartBendTangentLength );
	if( Parts.HasStraight )
	{
		builder.AddSegment( EndTangentPoint, StraightTangentDir * StraightTangentLength );
	}
	if( Parts.HasEndBend )
	{
		builder.AddSegment( EndPos, EndBendTangentDir * EndBendTangentLength );
	}
}
