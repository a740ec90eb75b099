#pragma once

#include "CoreMinimal.h"

class AActor;
class USplineComponent;
class UWorld;
struct FHologramAStarNode;
struct FSplineBuilder;
struct FSplinePointData;

/**
 * Routes the splines of belts, pipes, tracks and roads, and does the calculations that they share. Nothing here allocates, but for the builder's array.
 *
 * Every Build function continues the route of a started builder from its last point, along that point's leave tangent. An end normal points
 * from the end back along the route, so the route arrives against it. A zero end normal is a free end, where any direction will do.
 * Z is up. A bend turns right when its centre lies on the side of Up ^ normal.
 */
struct TESSELLARIS_API FSplineUtils
{
	/** One bend-straight-bend piece as data, so that it can be judged before any point is added to a route. */
	struct TESSELLARIS_API FSplineSegmentPointData
	{
		/** Stores the inputs. The right vectors are the unit vectors of Up ^ normal. */
		void InitializePoints( FVector startPos, FVector startNormal, FVector startRight, FVector endPos, FVector endNormal, FVector endRight,
			float startRadius, float endRadius );

		void AssignDebugObject( AActor* actor ) { DebugObject = actor; }

		/** Computes the results from the inputs. A piece that is at least minAngle degrees steep gets a vertical run, any other bends horizontally. */
		void CalculateValues( float minAngle );

		/** Returns whether the piece is calculated and neither bend turns by more than MaxAngle. */
		bool IsWithinMaxAngle() const;

		/** Adds up to three points, if the piece is calculated and the builder started. A piece without room for its end bend stops short of EndPos. */
		void AddSegmentsToBuilder( FSplineBuilder& builder );

		float StartRadius = 0.f;
		float EndRadius = 0.f;
		FVector StartPos = FVector::ZeroVector;
		FVector StartNormal = FVector::ZeroVector;
		FVector StartRight = FVector::ZeroVector;
		FVector EndPos = FVector::ZeroVector;
		FVector EndNormal = FVector::ZeroVector;
		FVector EndRight = FVector::ZeroVector;

		/** The directions of the arrive tangents of the three points. */
		FVector StartBendTangentDir = FVector::ZeroVector;
		FVector StraightTangentDir = FVector::ZeroVector;
		FVector EndBendTangentDir = FVector::ZeroVector;

		/** Where the start bend ends, and where the end bend begins. */
		FVector StartTangentPoint = FVector::ZeroVector;
		FVector EndTangentPoint = FVector::ZeroVector;

		float StartBendTangentLength = 0.f;
		float EndBendTangentLength = 0.f;
		float StraightTangentLength = 0.f;

		bool StartBendRight = false;
		bool EndBendRight = false;

		/** +1 for a bend to the right, -1 for one to the left. */
		float StartBendSign = 1.f;
		float EndBendSign = 1.f;

		FVector StartCentre = FVector::ZeroVector;
		FVector EndCentre = FVector::ZeroVector;

		/** How far each bend turns, in degrees. */
		float StartAngle = 0.f;
		float EndAngle = 0.f;

		/** Whether the inputs are set. */
		bool IsValid = false;
		bool IsCalculated = false;

		/** An actor to look at in the debugger. Nothing reads it. */
		AActor* DebugObject = nullptr;

		float MaxAngle = MaxBendAngle;

	private:
		void CalculateHorizontalBends();
		void CalculateVerticalBends( bool isGoingUp );
	};

	/** The largest turn of a horizontal bend, in degrees. */
	static constexpr float MaxBendAngle = 185.f;

	// --- Routes of one segment ---

	/**
	 * Adds a straight segment if, seen from above, both ends follow the line between them with a cosine of at least minDot.
	 * Otherwise adds nothing and returns false. A start without a direction is accepted.
	 */
	static bool BuildStraightSpline2D( FSplineBuilder& builder, const FVector& endPos, const FVector& endNormal, float minDot );

	/** Works like BuildStraightSpline2D, but compares the directions in space and refuses a start without a direction. */
	static bool BuildStraightSpline3D( FSplineBuilder& builder, const FVector& endPos, const FVector& endNormal, float minDot );

	/** Adds a curve with a fixed tangent length, and always returns true. A free end mirrors the start direction. */
	static bool BuildCurveSpline( FSplineBuilder& builder, float ignored, const FVector& endPos, FVector endNormal );

	/** Adds a curve with the given tangent length. Refuses only a start without a direction. The last two arguments have no effect. */
	static bool BuildTangentBasedSpline3D( FSplineBuilder& builder, const FVector& endPos, const FVector& endNormal, float tangentLength,
		UWorld* world = nullptr, FVector debugOffset = FVector::ZeroVector );

	// --- Routes with bends ---

	/**
	 * Adds a horizontal bend, a straight run that carries the difference in height, and another horizontal bend. Parts without room are left out,
	 * and a route to a free end may then stop short. Returns false if a bend exceeds MaxBendAngle or the circles of an S-shape overlap;
	 * the points are added in either case.
	 */
	static bool BuildBendStraightBendSpline2D( FSplineBuilder& builder, float startRadius, float endRadius, const FVector& endPos, const FVector& endNormal );

	/** Routes around a right-angled corner with two bend-straight-bend pieces. Returns whether both are valid; the points are added in either case. */
	static bool Build90DegreeSpline2D( FSplineBuilder& builder, float startRadius, float endRadius, const FVector& endPos, const FVector& endNormal );

	/**
	 * Adds a bend, a straight run and another bend, each bend in a tilted plane of its own. The shape is not judged: the result is false, with
	 * nothing added, only for a short route whose start has no direction or no radius. The last two arguments have no effect.
	 */
	static bool BuildBendStraightBendSpline3D( FSplineBuilder& builder, float startRadius, float endRadius, const FVector& endPos, const FVector& endNormal,
		UWorld* world = nullptr, FVector debugOffset = FVector::ZeroVector );

	/**
	 * Routes at the start's height to a place in front of the target, and from there up or down. The route stops about 200 - bendRadius in front of
	 * the target. If only the second piece is refused, the first stays. Without shouldBuild, adds nothing and returns true.
	 */
	static bool BuildBendHorizontalBendVerticalBendDefinedSpline( FSplineBuilder& builder, float ignoredRadiusA, float bendRadius, float ignoredRadiusB,
		const FVector& targetPos, const FVector& targetNormal, bool shouldBuild, AActor* debugObject );

	/**
	 * Follows a path of the pathing grid up to its last node but one, with straight runs that stop tangentLength short of each corner.
	 * The locations are converted to the actor's space; the directions are not. Returns false for a path of fewer than two nodes.
	 */
	static bool BuildPathDataDefinedSpline( FSplineBuilder& builder, const TArray<FHologramAStarNode>& path, float tangentLength, const FVector& startDirection,
		const FVector& endDirection, const AActor* actor );

	// --- The geometry of two bends ---

	/** Chooses the side of each bend, seen from above. Equal sides give an S-shape, different sides a C-shape. */
	static void CalcBendDirections2D( const FVector& startPos, const FVector& startNormal, float startRadius, const FVector& endPos, const FVector& endNormal,
		float endRadius, bool& out_startBendRight, bool& out_endBendRight );

	/** Works like CalcBendDirections2D, but in the sloping plane that holds the line between the two positions. */
	static void CalcBendDirections3D( const FVector& startPos, const FVector& startNormal, float startRadius, const FVector& endPos, const FVector& endNormal,
		float endRadius, bool& out_startBendRight, bool& out_endBendRight );

	/** Computes the degrees that each bend turns until it meets the common tangent of the circles, seen from above. Almost a full turn counts as none. */
	static void CalcBendAngles2D( const FVector& startCentre, const FVector& startNormal, float startRadius, bool startBendRight, const FVector& endCentre,
		const FVector& endNormal, float endRadius, bool endBendRight, float& out_startAngle, float& out_endAngle );

	/** Works like CalcBendAngles2D, but takes the centres and normals as they are. */
	static void CalcBendAngles3D( const FVector& startCentre, const FVector& startNormal, float startRadius, bool startBendRight, const FVector& endCentre,
		const FVector& endNormal, float endRadius, bool endBendRight, float& out_startAngle, float& out_endAngle );

	// --- Tangents ---

	/** Rewrites the tangents of both points so that, seen from above, they lie on a circular arc that leaves along the start's leave tangent. */
	static void CalcAutoCurveSpline( FSplinePointData& start, FSplinePointData& end );

	/** Returns the tangent length for a straight segment: half its length, at most scale * 600 and, before all, at least 50. */
	static float CalcStraightTangentMagnitude( const FVector& fromPos, const FVector& toPos, float scale = 1.f );

	/**
	 * Returns how far the spline's input key has come through its segment at a distance, from 0 to 1. At or beyond the last point the result is 1.
	 * With tangents multiplied by this ratio, the part of the segment before the distance follows the same curve.
	 */
	static float CalcTangentRatioAtSplit( const USplineComponent* spline, float distance );
};
