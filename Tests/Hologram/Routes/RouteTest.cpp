/*
 * Checks the spline builder and the route functions that use it: exact points for chosen ends,
 * refusals, and properties that must hold for random, mirrored, turned and degenerate ends. Small
 * adapters give the route functions one signature, so that tables and loops can hand them to
 * FRoute, which runs one from the origin and keeps its points and verdict. An end's normal points
 * back against the arriving route, and a zero vector stands for no direction. The last tests call
 * the bend and curve calculations directly.
 */
#include "Hologram/KRSplineBuilder.h"
#include "Hologram/KRSplineUtils.h"
#include "Math/RandomStream.h"
#include "SeedOf.h"

#include <gtest/gtest.h>

namespace
{
	constexpr float BendRadius = 200.f;
	// An arc of angle a gets tangents of 4 * tan(a / 4) * radius. The same formula gives the 800
	// of a half circle and the 373.05 of a 100-degree arc below.
	constexpr double QuarterTangent = 331.37; // 4 * tan(22.5 degrees) * BendRadius
	const FVector PlusX(1, 0, 0), PlusY(0, 1, 0), PlusZ(0, 0, 1), FreeEnd(0, 0, 0);

	using FRouter = bool (*)(FSplineBuilder&, const FVector& End, const FVector& Normal);

	bool Straight2D(FSplineBuilder& Builder, const FVector& End, const FVector& Normal)
	{
		return FSplineUtils::BuildStraightSpline2D(Builder, End, Normal, 0.999f);
	}
	bool Straight3D(FSplineBuilder& Builder, const FVector& End, const FVector& Normal)
	{
		return FSplineUtils::BuildStraightSpline3D(Builder, End, Normal, 0.998f);
	}
	bool Curve(FSplineBuilder& Builder, const FVector& End, const FVector& Normal) { return FSplineUtils::BuildCurveSpline(Builder, 0.f, End, Normal); }
	bool Noodle(FSplineBuilder& Builder, const FVector& End, const FVector& Normal)
	{
		return FSplineUtils::BuildTangentBasedSpline3D(Builder, End, Normal, 400.f);
	}
	bool Bends2D(FSplineBuilder& Builder, const FVector& End, const FVector& Normal)
	{
		return FSplineUtils::BuildBendStraightBendSpline2D(Builder, BendRadius, BendRadius, End, Normal);
	}
	bool RightAngle(FSplineBuilder& Builder, const FVector& End, const FVector& Normal)
	{
		return FSplineUtils::Build90DegreeSpline2D(Builder, BendRadius, BendRadius, End, Normal);
	}
	bool Bends3D(FSplineBuilder& Builder, const FVector& End, const FVector& Normal)
	{
		return FSplineUtils::BuildBendStraightBendSpline3D(Builder, BendRadius, BendRadius, End, Normal);
	}
	// The expected drop moves by 1 along X, from (800, 0, -100) to (801, 0, -700). The level route
	// keeps the same lengths, which puts its last point at 700 + 100 + 1 + 100 = 901.
	bool Riser(FSplineBuilder& Builder, const FVector& End, const FVector& Normal)
	{
		return FSplineUtils::BuildBendHorizontalBendVerticalBendDefinedSpline(Builder, 0.f, 100.f, 0.f, End, Normal, true, nullptr);
	}

	// Start adds the first point, so Points[0] is the origin, and a route that is refused before
	// it adds anything has exactly one point.
	struct FRoute
	{
		FRoute(FRouter Router, const FVector& Direction, const FVector& End, const FVector& Normal)
		{
			// The builder writes straight into Points, which outlives it and can be read even if
			// the router refuses.
			FSplineBuilder Builder(Points);
			Builder.Start(FVector::ZeroVector, Direction);
			bAccepted = Router(Builder, End, Normal);
		}

		TArray<FSplinePointData> Points;
		bool bAccepted;
	};

	// Compares each component on its own. One that is not a number fails, since no comparison with
	// it holds. The default tolerance covers expected values that are rounded to two decimals.
	testing::AssertionResult IsNear(const FVector& Actual, const FVector& Expected, double Tolerance = 0.05)
	{
		return Actual.Equals(Expected, Tolerance)
			? testing::AssertionSuccess()
			: testing::AssertionFailure() << testing::PrintToString(Actual.ToString() + TEXT(" is not ") + Expected.ToString());
	}

	// Reflects at the XZ plane, which swaps left and right turns.
	FVector Mirror(const FVector& Vector) { return FVector(Vector.X, -Vector.Y, Vector.Z); }
}

// Applies random edits to the builder and to a plain model of locations and arrive tangents. The
// expected leave tangents are derived anew from the model after each edit, which shows whether the
// edit also updated the point before the one it touched.
TEST(SplineBuilder, EveryEditKeepsTheTangentsOfEachSegmentEqual)
{
	FRandomStream Random(SeedOf(6));
	TArray<FSplinePointData> Points, Model;
	FSplineBuilder Builder(Points);
	for (int32 Edit = 0; Edit < 3000; ++Edit)
	{
		const FSplinePointData New(Random.VRand() * 1000.0, Random.VRand() * Random.FRandRange(1.f, 600.f));
		// The array is empty at the first edit, which gives 0. That index goes unused, because
		// edit 0 starts a route.
		const int32 Index = Random.RandHelper(Points.Num());
		const int32 Kind = Random.RandHelper(5);
		if (Edit % 100 == 0)
		{
			Builder.Start(New.Location, New.ArriveTangent);
			// Start drops all earlier points and stores its tangent with length 1.
			Model = { FSplinePointData(New.Location, New.ArriveTangent.GetSafeNormal()) };
		}
		else if (Kind == 0)
		{
			Builder.AddSegment(New.Location, New.ArriveTangent);
			Model.Add(New);
		}
		else if (Kind == 1 || Index == 0)
		{
			// Index 0 ends up here unless a segment is added, so the start is neither modified nor
			// removed. While there is just one point the index is 0, which also keeps
			// ModifySegment without an index away from the start.
			Builder.InsertSegmentAfterIndex(New.Location, New.ArriveTangent, Index);
			Model.Insert(New, Index + 1);
		}
		else if (Kind == 2)
		{
			Builder.ModifySegment(New.Location, New.ArriveTangent);
			Model.Last() = New;
		}
		else if (Kind == 3)
		{
			Builder.ModifySegment(New.Location, New.ArriveTangent, Index);
			Model[Index] = New;
		}
		else
		{
			Builder.RemoveSegment(Index);
			Model.RemoveAt(Index);
		}

		ASSERT_EQ(Points.Num(), Model.Num());
		for (int32 At = 0; At < Model.Num(); ++At)
		{
			// A leave tangent takes its direction from the point's own arrive tangent and its
			// length from the next point's. If a point arrives with (0, 300, 0) and the next
			// tangent is 500 long, it leaves with (0, 500, 0). The last point leaves with length
			// 1.
			const double LeaveLength = Model.IsValidIndex(At + 1) ? Model[At + 1].ArriveTangent.Size() : 1.0;
			ASSERT_TRUE(Points[At].Location == Model[At].Location && Points[At].ArriveTangent == Model[At].ArriveTangent) << Edit;
			ASSERT_TRUE(IsNear(Points[At].LeaveTangent, Model[At].ArriveTangent.GetSafeNormal() * LeaveLength, 1e-3)) << Edit;
		}
	}
}

TEST(Routes, HaveTheExpectedPoints)
{
	constexpr double Q = QuarterTangent;
	// Two quarter bends of radius 200 take up 400 of the width of a U. With 74 left they merge
	// into one half circle, with 76 they stay apart. The S with 50 left keeps both bends but no
	// run: they meet in its middle, at Y = 200 + 25.
	const struct
	{
		const char* Name;
		FRouter Router;
		FVector End, Normal;
		// The tangent of a straight run is half its length, at least 50, and in the plane at most
		// 600. The rising U runs 800 along Y and 600 up, which is 1000 long and gives 500. A flat
		// bend that turns by nothing still adds a point, with a tangent of length 1, while a free
		// end has no end bend and thus no such point.
		TArray<FSplinePointData> Added; // The location and the arrive tangent of each point behind the start, which heads along X.
	} Cases[] = {
		{ "short straight", Straight2D, { 60, 0, 0 }, -PlusX, { { { 60, 0, 0 }, PlusX * 50 } } },
		{ "rising straight stays level at its end", Straight2D, { 2000, 0, 300 }, FreeEnd, { { { 2000, 0, 300 }, PlusX * 600 } } },
		{ "straight in space", Straight3D, { 800, 0, 0 }, FreeEnd, { { { 800, 0, 0 }, PlusX * 400 } } },
		{ "curve to a free end", Curve, { 1000, 1000, 0 }, FreeEnd, { { { 1000, 1000, 0 }, PlusY * 500 } } },
		{ "noodle", Noodle, { 500, 500, 500 }, -PlusZ, { { { 500, 500, 500 }, PlusZ * 400 } } },
		{ "noodle to a free end", Noodle, { 100, 500, 0 }, FreeEnd, { { { 100, 500, 0 }, FreeEnd } } },
		{ "no bends", Bends2D, { 2000, 0, 0 }, -PlusX, { { { 0, 0, 0 }, PlusX }, { { 2000, 0, 0 }, PlusX * 600 }, { { 2000, 0, 0 }, PlusX } } },
		{ "one turn", Bends2D, { 200, 1200, 0 }, -PlusY, { { { 200, 200, 0 }, PlusY * Q }, { { 200, 1200, 0 }, PlusY * 500 }, { { 200, 1200, 0 }, PlusY } } },
		{ "turn to a free end", Bends2D, { 200, -1200, 0 }, FreeEnd, { { { 200, -200, 0 }, -PlusY * Q }, { { 200, -1200, 0 }, -PlusY * 500 } } },
		{ "rising U", Bends2D, { 0, 1200, 600 }, PlusX,
			{ { { 200, 200, 0 }, PlusY * Q }, { { 200, 1000, 600 }, PlusY * 500 }, { { 0, 1200, 600 }, -PlusX * Q } } },
		{ "S", Bends2D, { 400, 1000, 0 }, -PlusX, { { { 200, 200, 0 }, PlusY * Q }, { { 200, 800, 0 }, PlusY * 300 }, { { 400, 1000, 0 }, PlusX * Q } } },
		{ "U with a run of 74 is one bend", Bends2D, { 0, 474, 0 }, PlusX, { { { 0, 474, 0 }, -PlusX * 800 } } },
		{ "U with a run of 76", Bends2D, { 0, 476, 0 }, PlusX,
			{ { { 200, 200, 0 }, PlusY * Q }, { { 200, 276, 0 }, PlusY * 50 }, { { 0, 476, 0 }, -PlusX * Q } } },
		{ "S with a run of 50 keeps both bends", Bends2D, { 400, 450, 0 }, -PlusX, { { { 200, 225, 0 }, PlusY * Q }, { { 400, 450, 0 }, PlusX * Q } } },
		{ "right angle", RightAngle, { 1000, 1000, 0 }, -PlusY,
			{ { { 0, 0, 0 }, PlusX }, { { 800, 0, 0 }, PlusX * 400 }, { { 1000, 200, 0 }, PlusY * Q }, { { 1000, 1000, 0 }, PlusY * 400 },
				{ { 1000, 1000, 0 }, PlusY } } },
		{ "right angle to an end behind the start rises on its first leg", RightAngle, { -1000, 1000, 300 }, PlusX,
			{ { { 200, 200, 0 }, PlusY * Q }, { { 200, 800, 300 }, PlusY * 335.41 }, { { 0, 1000, 300 }, -PlusX * Q }, { { 0, 1000, 300 }, -PlusX },
				{ { -1000, 1000, 300 }, -PlusX * 500 }, { { -1000, 1000, 300 }, -PlusX } } },
		{ "S in space", Bends3D, { 1500, 900, 400 }, { -1, 0, 0 },
			{ { { 115.66, 33.66, 14.96 }, { 100.97, 66.27, 29.45 } }, { { 1384.34, 866.34, 385.04 }, { 634.34, 416.34, 185.04 } },
				{ { 1500, 900, 400 }, { 124.31, 0, 0 } } } },
		{ "both tilted bends turn by more than half a circle", Bends3D, { 250, 230, 400 }, { -1, 0, 0 },
			{ { { -154.69, 162.89, 283.28 }, { 885.88, -151.67, -263.78 } }, { { 404.69, 67.11, 116.72 }, { 279.69, -47.89, -83.28 } },
				{ { 250, 230, 400 }, { 936.68, 0, 0 } } } },
		{ "end bend switches sides in the last estimate", Bends3D, { 250, 230, 60 }, { 0, 1, 0 },
			{ { { 139.09, 157.1, -305.71 }, { 211.43, 257.73, 423.91 } }, { { 338.2, 399.81, 93.49 }, { 99.56, 121.36, 199.6 } },
				{ { 250, 230, 60 }, { 0, -207.31, 0 } } } },
		{ "first estimate runs backwards", Bends3D, { 250, 100, 60 }, { -1, 0, 0 },
			{ { { 164.16, 73.54, 44.13 }, { -160.8, -96.66, -58 } }, { { 85.84, 26.46, 15.87 }, { -40.94, -24.61, -14.77 } },
				{ { 250, 100, 60 }, { 196.38, 0, 0 } } } },
		{ "short route is stretched to reach its end", Bends3D, { -300, 230, 400 }, { 0, -1, 0 }, { { { -300, 230, 400 }, { 0, 1810.17, 0 } } } },
		{ "end bend switches sides in the second estimate", Bends3D, { -300, 230, 60 }, { 1, 0, 0 },
			{ { { -109.43, 355.51, 92.74 }, { -610.93, -687.03, -179.23 } }, { { -195.88, 258.29, 67.38 }, { -43.22, -48.61, -12.68 } },
				{ { -300, 230, 60 }, { -110.2, 0, 0 } } } },
		{ "start bend would pass the end", Bends3D, { 185, 252, 0 }, { 0.4, -0.9, 0 }, { { { 185, 252, 0 }, { -189.48, 426.33, 0 } } } },
		{ "quarter circle upwards without room for a run", Bends3D, { 200, 0, 200 }, -PlusZ, { { { 200, 0, 200 }, PlusZ * Q } } },
		{ "riser", Riser, { 1000, 0, -800 }, -PlusX,
			{ { { 0, 0, 0 }, FreeEnd }, { { 700, 0, 0 }, PlusX * 350 }, { { 700, 0, 0 }, FreeEnd }, { { 800, 0, -100 }, -PlusZ * 100 },
				{ { 801, 0, -700 }, -PlusZ * 100 }, { { 901, 0, -800 }, PlusX * 100 } } },
		{ "level target needs no riser", Riser, { 1000, 0, 0 }, -PlusX,
			{ { { 0, 0, 0 }, FreeEnd }, { { 700, 0, 0 }, PlusX * 350 }, { { 700, 0, 0 }, FreeEnd }, { { 700, 0, 0 }, FreeEnd },
				{ { 901, 0, 0 }, PlusX * 100.5 }, { { 901, 0, 0 }, FreeEnd } } },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.Name);
		const FRoute Route(Case.Router, PlusX, Case.End, Case.Normal);
		EXPECT_TRUE(Route.bAccepted);
		// A wrong count does not stop the test, so the loop takes the smaller count and still
		// compares the points that both have.
		EXPECT_EQ(Route.Points.Num(), Case.Added.Num() + 1);
		for (int32 Index = 0; Index < FMath::Min(Case.Added.Num(), Route.Points.Num() - 1); ++Index)
		{
			EXPECT_TRUE(IsNear(Route.Points[Index + 1].Location, Case.Added[Index].Location)) << Index;
			EXPECT_TRUE(IsNear(Route.Points[Index + 1].ArriveTangent, Case.Added[Index].ArriveTangent)) << Index;
		}
	}
}

// The refused Bends2D rows leave points behind and the other refused rows only the start, so the
// number of points is no substitute for the verdict.
TEST(Routes, OnlyRefusedBendsLeaveTheirPoints)
{
	// The S to (300, 300, 0) has its circles about (0, 200) and (300, 100), which are 316 apart,
	// but a run that crosses from one to the other needs 400. The end at (-200, 200, 0) does lie
	// on the start's circle, but is reached there only after 270 degrees.
	const struct
	{
		const char* Name;
		FRouter Router;
		FVector Direction, End, Normal;
		bool bAccepted, bAddsPoints;
	} Cases[] = {
		{ "end off the line", Straight2D, PlusX, { 1000, 50, 0 }, FreeEnd, false, false },
		{ "end faces away", Straight2D, PlusX, { 1000, 0, 0 }, PlusX, false, false },
		{ "end above the start", Straight2D, PlusX, { 0, 0, 500 }, FreeEnd, false, false },
		{ "flat, without a start direction", Straight2D, FreeEnd, { 0, 500, 0 }, -PlusY, true, true },
		{ "in space, without a start direction", Straight3D, FreeEnd, { 0, 500, 0 }, -PlusY, false, false },
		{ "end above the line", Straight3D, PlusX, { 1000, 0, 100 }, FreeEnd, false, false },
		{ "noodle without a start direction", Noodle, FreeEnd, { 0, 500, 0 }, -PlusY, false, false },
		{ "S whose circles overlap", Bends2D, PlusX, { 300, 300, 0 }, -PlusX, false, true },
		{ "bend of more than 185 degrees", Bends2D, PlusX, { -1000, 0, 0 }, PlusX, false, true },
		{ "three quarters of a circle", Bends2D, PlusX, { -200, 200, 0 }, PlusY, false, true },
		{ "short route without a start direction", Bends3D, FreeEnd, { 1, 0, 0 }, FreeEnd, false, false },
		{ "riser behind the start", Riser, PlusX, { -1000, 0, 800 }, PlusX, false, false },
	};
	for (const auto& Case : Cases)
	{
		const FRoute Route(Case.Router, Case.Direction, Case.End, Case.Normal);
		EXPECT_EQ(Route.bAccepted, Case.bAccepted) << Case.Name;
		EXPECT_EQ(Route.Points.Num() > 1, Case.bAddsPoints) << Case.Name;
	}
}

// The circle of the start has its centre at (0, 200). The end lies 112 from it, within the radius
// of 200, so the route falls back to its two ends.
TEST(Routes, AnEndInsideTheStartCircleIsReachedByOneSegment)
{
	const FRoute Route(Bends2D, PlusX, FVector(50, 300, 0), -PlusY);
	ASSERT_EQ(Route.Points.Num(), 2);
	EXPECT_TRUE(IsNear(Route.Points[1].Location, FVector(50, 300, 0)));
}

// In the first two rows both bends share one circle, so the line between their centres has no
// direction. Turning the ends adds rounding errors, which can give that line a tiny length and an
// arbitrary direction. Each row is therefore tried at 72 angles.
TEST(Routes, EndsOnOneCircleAreJoinedByOneBendHoweverTheyAreTurned)
{
	const struct
	{
		const char* Name;
		FRouter Router;
		FVector End, Normal;
		// The last row has the start, the end of the first bend, the end of the run and the
		// target. Its first leg already arrives there, so the second has no length and must add
		// nothing.
		int32 NumPoints;
		double LastTangentLength;
	} Cases[] = {
		{ "quarter circle", Bends2D, { 200, 200, 0 }, -PlusY, 2, QuarterTangent },
		{ "half circle to the left", Bends2D, { 0, -400, 0 }, PlusX, 2, 800.0 },
		{ "second piece of a right-angled route to an end abreast", RightAngle, { 0, 1000, 0 }, PlusX, 4, QuarterTangent },
	};
	for (const auto& Case : Cases)
	{
		for (int32 Yaw = 0; Yaw < 360; Yaw += 5)
		{
			SCOPED_TRACE(testing::Message() << Case.Name << " at " << Yaw);
			const auto Turn = [Yaw](const FVector& Vector) { return Vector.RotateAngleAxis(Yaw, PlusZ); };
			const FRoute Route(Case.Router, Turn(PlusX), Turn(Case.End), Turn(Case.Normal));
			ASSERT_TRUE(Route.bAccepted);
			ASSERT_EQ(Route.Points.Num(), Case.NumPoints);
			ASSERT_TRUE(IsNear(Route.Points.Last().Location, Turn(Case.End)));
			ASSERT_TRUE(IsNear(Route.Points.Last().ArriveTangent, Turn(Case.Normal) * -Case.LastTangentLength));
		}
	}
}

TEST(Routes, RandomEndsAreReachedAndMirroredEndsGiveTheMirroredRoute)
{
	FRandomStream Random(SeedOf(7));
	for (int32 Pair = 0; Pair < 4000; ++Pair)
	{
		SCOPED_TRACE(Pair);
		// Four pairs in turn are flat and short, in space and short, flat and long, in space and
		// long. Within 600 of the start, circles of radius 200 can overlap, which brings out the
		// refusals and special cases.
		const bool bFlat = Pair % 2 == 0;
		const auto RandomDirection = [&] { return bFlat ? Random.VRand().GetSafeNormal2D() : Random.VRand(); };
		const FVector Direction = RandomDirection(), Normal = RandomDirection();
		const FVector End = RandomDirection() * Random.FRandRange(1.f, Pair % 4 < 2 ? 600.f : 5000.f);

		for (const FRouter Router : bFlat ? TArray<FRouter>{ Bends2D, RightAngle, Bends3D, Curve } : TArray<FRouter>{ Bends3D, Noodle })
		{
			// A router that favours one side, by a sign or in a tie, gives a different verdict,
			// count or point for the mirrored ends.
			const FRoute Route(Router, Direction, End, Normal), Mirrored(Router, Mirror(Direction), Mirror(End), Mirror(Normal));
			ASSERT_EQ(Route.bAccepted, Mirrored.bAccepted);
			if (!Route.bAccepted)
			{
				continue;
			}
			ASSERT_TRUE(Route.Points[0].Location.IsZero() && IsNear(Route.Points[0].ArriveTangent, Direction, 1e-5));
			ASSERT_TRUE(IsNear(Route.Points.Last().Location, End));
			// Scaling the normal by the tangent's own length leaves only the direction to be
			// tested, as the length differs between routers.
			ASSERT_TRUE(IsNear(Route.Points.Last().ArriveTangent, -Normal * Route.Points.Last().ArriveTangent.Size()));
			ASSERT_EQ(Route.Points.Num(), Mirrored.Points.Num());
			for (int32 Index = 0; Index < Route.Points.Num(); ++Index)
			{
				ASSERT_TRUE(IsNear(Mirrored.Points[Index].Location, Mirror(Route.Points[Index].Location)));
				// This covers the direction of the point's arrive tangent and the length of the
				// next one's, since the builder makes the leave tangent from both.
				ASSERT_TRUE(IsNear(Mirrored.Points[Index].LeaveTangent, Mirror(Route.Points[Index].LeaveTangent)));
				ASSERT_FALSE(Route.Points[Index].ArriveTangent.IsZero()) << "A bend that turns backwards has no tangent.";
			}
		}
	}
}

TEST(Routes, EndsOnTheAxesNeverGiveAnUndefinedNumber)
{
	// These ends coincide, lie in line, share a circle or have no direction, which random ends never do.
	const FVector Directions[] = { FreeEnd, PlusX, -PlusX, PlusY, -PlusY, PlusZ, -PlusZ };
	// Verdicts do not matter here, and the points that a refused route leaves are checked as well.
	for (const FRouter Router : { Straight2D, Straight3D, Curve, Noodle, Bends2D, RightAngle, Bends3D, Riser })
	{
		for (int32 Cell = 0; Cell < 125; ++Cell)
		{
			// The cell number is read as three digits in base 5, each shifted to -2 to 2. Cell 62
			// has the digits 2, 2, 2 and puts the end on the start, cell 63 puts it at (200, 0,
			// 0).
			const FVector End = FVector(Cell % 5 - 2, Cell / 5 % 5 - 2, Cell / 25 - 2) * BendRadius;
			// Two digits in base 7 choose the start direction and the normal. Pair 8 takes PlusX
			// for both.
			for (int32 Pair = 0; Pair < 49; ++Pair)
			{
				// The loop binds to a member of the temporary route, which keeps the whole route
				// alive until the loop ends. A getter that returned a reference would not do so.
				for (const FSplinePointData& Point : FRoute(Router, Directions[Pair % 7], End, Directions[Pair / 7]).Points)
				{
					// ContainsNaN also reports infinite components.
					ASSERT_FALSE(Point.Location.ContainsNaN() || Point.ArriveTangent.ContainsNaN() || Point.LeaveTangent.ContainsNaN()) << Cell << " " << Pair;
				}
			}
		}
	}
}

TEST(Routes, TiltedBendsComeCloseToTheExactFlatRoute)
{
	// Rolling the ends about the start direction must roll the route with them.
	for (const FVector& Normal : { PlusX, -PlusX, -PlusY, FreeEnd })
	{
		const FVector End(1500, 2500, 0);
		const FRoute Exact(Bends2D, PlusX, End, Normal);
		// The start heads along the axis of the roll, so only the end and its normal have to be
		// rolled.
		const FRoute Tilted(Bends3D, PlusX, End.RotateAngleAxis(60, PlusX), Normal.RotateAngleAxis(60, PlusX));
		ASSERT_EQ(Tilted.Points.Num(), Exact.Points.Num());
		for (int32 Index = 1; Index < Exact.Points.Num(); ++Index)
		{
			// The route in space is approximated, hence the wide tolerance. Tangents are left out
			// because long runs get at most 600 in the plane but more in space.
			EXPECT_TRUE(IsNear(Tilted.Points[Index].Location, Exact.Points[Index].Location.RotateAngleAxis(60, PlusX), 6.0)) << Index;
		}
	}
}

TEST(Routes, AShortTurnOf200DegreesIsSplitInHalf)
{
	// Gives the point reached after a right turn by Degrees about (0, 200, 0). 90 degrees lead to
	// (200, 200, 0).
	const auto OnCircle = [](double Degrees) { return (PlusY - PlusY.RotateAngleAxis(Degrees, PlusZ)) * BendRadius; };
	const FRoute Route(Bends3D, PlusX, OnCircle(200), -PlusX.RotateAngleAxis(200, PlusZ));
	// The two arcs of 100 degrees meet without a run, so only their shared point lies between the
	// ends.
	ASSERT_EQ(Route.Points.Num(), 3);
	EXPECT_TRUE(IsNear(Route.Points[1].Location, OnCircle(100)));
	EXPECT_TRUE(IsNear(Route.Points[1].ArriveTangent, PlusX.RotateAngleAxis(100, PlusZ) * 373.05));
}

// For a start along X, right is towards +Y. The side of the end is judged along its normal,
// looking back against the route. An S therefore has the same side twice although its turns are
// opposite, and a U has two different sides.
TEST(Bends, SidesFollowTheShapeInThePlaneAndInSpace)
{
	const struct
	{
		FVector Direction, End, Normal;
		bool bStartRight, bEndRight;
	} Cases[] = {
		{ PlusX, { 20, 10, 0 }, -PlusX, true, true }, { PlusX, { 0, 10, 0 }, PlusX, true, false }, { PlusX, { 20, -10, 0 }, FreeEnd, false, true },
		{ FreeEnd, { 20, 10, 0 }, -PlusX, false, true }, { FreeEnd, { 20, 10, 0 }, FreeEnd, false, false },
		{ PlusX, { 20, 1, 0 }, -PlusY, false, false }, // The start swings out to make room for the end's bend.
	};
	for (const auto Calc : { FSplineUtils::CalcBendDirections2D, FSplineUtils::CalcBendDirections3D })
	{
		for (const auto& Case : Cases)
		{
			// Both flags start as true, so an expected false proves that the function wrote it.
			bool bStartRight = true, bEndRight = true;
			Calc(FVector::ZeroVector, Case.Direction, 2.f, Case.End, Case.Normal, 2.f, bStartRight, bEndRight);
			EXPECT_EQ(std::pair(bStartRight, bEndRight), std::pair(Case.bStartRight, Case.bEndRight)) << &Case - Cases;
		}
	}
}

TEST(Bends, AlmostAFullTurnIsNoTurnAndEqualCentresGiveFiniteAngles)
{
	for (const auto Calc : { FSplineUtils::CalcBendAngles2D, FSplineUtils::CalcBendAngles3D })
	{
		float Start, End;
		// Both bends turn the same way with equal radii, so the run is parallel to the line
		// between the centres and the start turns by its bearing. A right turn cannot be negative:
		// -30 becomes 330. Somewhere between 357 and 357.6 degrees the turn starts to count as
		// none.
		for (const auto& [Bearing, Expected] : { std::pair(40.0, 40.0), { -30.0, 330.0 }, { 357.0, 357.0 }, { 357.6, 0.0 } })
		{
			Calc(FVector::ZeroVector, PlusX, 100.f, true, PlusX.RotateAngleAxis(Bearing, PlusZ) * 1000, PlusX, 100.f, false, Start, End);
			EXPECT_NEAR(Start, Expected, 0.01);
		}
		// Both centres are PlusY, so there is no line between them to take a bearing from. The
		// angles must still be numbers, since EXPECT_NEAR fails on any that is not.
		Calc(PlusY, PlusX, 100.f, true, PlusY, -PlusY, 100.f, false, Start, End);
		EXPECT_NEAR(Start, 90.0, 0.01);
		EXPECT_NEAR(End, 270.0, 0.01);
	}
}

TEST(AutoCurve, LaysBothTangentsOnACircle)
{
	const auto CurveTo = [](const FVector& Location)
	{
		// The start's tangent counts only by its level heading, so (5, 0, 2) must become a
		// multiple of PlusX. The end's tangent is replaced altogether, and both get the same
		// length.
		FSplinePointData Start(FVector::ZeroVector, FVector(5, 0, 2)), End(Location, PlusZ);
		FSplineUtils::CalcAutoCurveSpline(Start, End);
		EXPECT_TRUE(Start.ArriveTangent == Start.LeaveTangent && End.ArriveTangent == End.LeaveTangent);
		EXPECT_TRUE(IsNear(Start.LeaveTangent, PlusX * End.ArriveTangent.Size()));
		return End.ArriveTangent;
	};
	// A quarter circle of radius 1000 gives 4 * tan(22.5 degrees) * 1000 = 1656.85, and the height
	// of 300 does not count. Straight ahead the length is the level distance, 700.
	EXPECT_TRUE(IsNear(CurveTo(FVector(1000, 1000, 300)), PlusY * 1656.85));
	EXPECT_TRUE(IsNear(CurveTo(FVector(700, 0, 300)), PlusX * 700));

	// A circle to a point at bearing b turns by 2 * b, here a full 360 degrees, for which the
	// tangent formula would need tan(90 degrees). The test thus asks only for a finite tangent
	// that still points forwards.
	const FVector Behind = CurveTo(FVector(-700, 0, 0));
	EXPECT_TRUE(Behind.X > 0 && !Behind.ContainsNaN());
}
