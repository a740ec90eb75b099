/*
 * Checks spline components against an independent measure of the same curve, summed from short
 * chords. The first test compares lengths, distances, keys and places over several point layouts,
 * and the others cover transforms, serialization, point editing and reversal. Most splines here
 * are free objects without a world, so their world and local spaces coincide; the test that moves
 * its component builds a world first.
 */
#include "SpaceWorld.h"

#include "Components/SplineComponent.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "UObject/Package.h"

#include <gtest/gtest.h>

namespace
{
	// The default points are cleared before the new ones go in, otherwise they would be mixed into
	// the curve. The clear passes false to put off the update, since adding the points brings the
	// curve up to date.
	USplineComponent* MakeSpline(const TArray<FSplinePoint>& Points)
	{
		USplineComponent* Spline = NewObject<USplineComponent>();
		Spline->ClearSplinePoints(false);
		Spline->AddPoints(Points);
		return Spline;
	}

	/** Many short straight steps, from key to key. */
	double Integrate(const USplineComponent* Spline, double From, double To)
	{
		// Chords cut corners, so the sum comes out slightly short of the true length; this many
		// steps keep that error far below the tolerances used by the tests.
		constexpr int32 Steps = 20000;
		double Length = 0;
		FVector Last = Spline->GetLocationAtSplineInputKey((float)From, ESplineCoordinateSpace::World);
		for (int32 Step = 1; Step <= Steps; ++Step)
		{
			// The key is computed afresh from the step number instead of being added up, so
			// rounding does not accumulate and the last step lands on To.
			const FVector Next = Spline->GetLocationAtSplineInputKey((float)(From + (To - From) * Step / Steps), ESplineCoordinateSpace::World);
			Length += (Next - Last).Size();
			Last = Next;
		}
		return Length;
	}

	/** A belt: two points with tangents, as the build gun sets them. */
	const TArray<FSplinePoint> Belt{
		FSplinePoint(0, FVector(0, 0, 0), FVector(500, 0, 0), FVector(1200, 0, 0)),
		FSplinePoint(1, FVector(1000, 800, 300), FVector(0, 1500, 0), FVector(0, 900, 0)),
		FSplinePoint(2, FVector(1000, 2000, 300), FVector(0, 1200, 0), FVector(0, 500, 0)),
	};
}

TEST(Spline, LengthsAreThoseOfTheLine)
{
	const struct
	{
		const char* Name;
		TArray<FSplinePoint> Points;
		bool bClosed;
	} Cases[] = {
		{ "a belt with tangents", Belt, false },
		{ "a road with automatic tangents",
			{ FSplinePoint(0, FVector(0, 0, 0)), FSplinePoint(1, FVector(1000, 200, 0)), FSplinePoint(2, FVector(1500, 1500, 100)),
				FSplinePoint(3, FVector(0, 2000, -100)) },
			false },
		{ "a closed road", { FSplinePoint(0, FVector(0, 0, 0)), FSplinePoint(1, FVector(1000, 200, 0)), FSplinePoint(2, FVector(1500, 1500, 100)) }, true },
		{ "straight lines",
			{ FSplinePoint(0, FVector(0, 0, 0), ESplinePointType::Linear), FSplinePoint(1, FVector(300, 400, 0), ESplinePointType::Linear),
				FSplinePoint(2, FVector(300, 400, 500), ESplinePointType::Linear) },
			false },
		{ "keys of its own, below zero and uneven",
			{ FSplinePoint(-2, FVector(0, 0, 0)), FSplinePoint(-1, FVector(800, 0, 0)), FSplinePoint(0, FVector(800, 800, 0)),
				FSplinePoint(3, FVector(-400, 800, 0)) },
			false },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.Name);
		USplineComponent* Spline = MakeSpline(Case.Points);
		Spline->SetClosedLoop(Case.bClosed);
		// An open spline has one segment fewer than points, a closed one as many. For the closed
		// road of three points this is 3, one past the last point index, and stands for the return
		// to the start.
		const int32 Last = Spline->GetNumberOfSplineSegments();
		const double First = Spline->GetInputKeyValueAtSplinePoint(0);
		const double Length = Integrate(Spline, First, Spline->GetInputKeyValueAtSplinePoint(Last));
		// The tolerance grows with the curve: a length of 3000 may differ by 3.
		EXPECT_NEAR(Spline->GetSplineLength(), Length, Length * 1e-3);
		for (int32 Point = 0; Point <= Last; ++Point)
		{
			EXPECT_NEAR(
				Spline->GetDistanceAlongSplineAtSplinePoint(Point), Integrate(Spline, First, Spline->GetInputKeyValueAtSplinePoint(Point)), Length * 1e-3);
			// The closing position of a loop has a distance but no point of its own, so the
			// reverse lookup is left out there.
			if (Point < Spline->GetNumberOfSplinePoints())
			{
				EXPECT_EQ(Spline->GetSplinePointAtDistanceAlongSpline(Spline->GetDistanceAlongSplineAtSplinePoint(Point)), Point);
			}
		}
		// Dividing by 37 puts the samples at places that mostly fall between points, where the
		// distance table has to interpolate.
		for (double Distance = 0; Distance <= Length; Distance += Length / 37)
		{
			// To a place and back; and the way there is as long as asked for.
			const float Key = Spline->GetInputKeyAtDistanceAlongSpline((float)Distance);
			// The tolerance is twice that of the point distances, because an interpolated key adds
			// its own error to that of the summed chords.
			EXPECT_NEAR(Integrate(Spline, First, Key), Distance, Length * 2e-3);
			EXPECT_NEAR(Spline->GetDistanceAlongSplineAtSplineInputKey(Key), Distance, Length * 2e-3);
			const FVector Place = Spline->GetLocationAtDistanceAlongSpline((float)Distance, ESplineCoordinateSpace::World);
			EXPECT_TRUE(Spline->FindLocationClosestToWorldLocation(Place, ESplineCoordinateSpace::World).Equals(Place, 0.1));
		}
	}
}

TEST(Spline, FollowsItsComponent)
{
	FSpaceWorld World;
	USplineComponent* Spline = World.Add<USplineComponent>(World.Spawn(TEXT("Belt")), TEXT("Spline"), TEXT("NoCollision"), FVector(0, 0, 0));
	Spline->ClearSplinePoints(false);
	Spline->AddPoints(Belt);
	const float Length = Spline->GetSplineLength();
	// Scale, rotation and a far offset are changed together, so a step applied in the wrong order
	// shows up in the numbers below.
	Spline->SetWorldTransform(FTransform(FRotator(0, 90, 0), FVector(400000, 0, 1000), FVector(2, 2, 2)));
	EXPECT_NEAR(Spline->GetSplineLength(), Length * 2, 0.1);
	// Point 1 is (1000, 800, 300). Doubled it is (2000, 1600, 600), the quarter turn makes it
	// (-1600, 2000, 600), and the offset is added last.
	EXPECT_TRUE(Spline->GetLocationAtSplinePoint(1, ESplineCoordinateSpace::World).Equals(FVector(400000 - 1600, 2000, 1600), 1e-3));
	EXPECT_TRUE(Spline->GetLocationAtSplinePoint(1, ESplineCoordinateSpace::Local).Equals(FVector(1000, 800, 300)));
	// The line leaves point 0 along X, which the quarter turn makes Y. The direction has unit
	// length despite the scale of 2.
	EXPECT_TRUE(Spline->GetDirectionAtSplinePoint(0, ESplineCoordinateSpace::World).Equals(FVector(0, 1, 0), 1e-6));

	// X along the line, Z up as far as it can be; without scale unless asked for.
	const FTransform There = Spline->GetTransformAtDistanceAlongSpline(Length, ESplineCoordinateSpace::World);
	const FVector Direction = Spline->GetDirectionAtDistanceAlongSpline(Length, ESplineCoordinateSpace::World);
	EXPECT_TRUE(There.GetUnitAxis(EAxis::X).Equals(Direction, 1e-5));
	EXPECT_GT(There.GetUnitAxis(EAxis::Z).Z, 0.5);
	// A level Y axis means that the transform has no roll, even where the belt climbs.
	EXPECT_NEAR(There.GetUnitAxis(EAxis::Y).Z, 0, 1e-5);
	EXPECT_TRUE(Spline->Bounds.GetBox().IsInsideOrOn(There.GetLocation()));
}

TEST(Spline, SamePointsGiveSameNumbersAfterEveryLoad)
{
	USplineComponent* Spline = MakeSpline(Belt);
	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes);
	Spline->SplineCurves.Serialize(Writer);
	FSplineCurves Loaded;
	FMemoryReader Reader(Bytes);
	Loaded.Serialize(Reader);
	EXPECT_TRUE(Loaded == Spline->SplineCurves);
	// The distance table is rebuilt from the loaded points with the same number of steps. The
	// comparisons after it are exact, without tolerance, because equal input must give equal bits.
	Loaded.UpdateSpline(false, false, Spline->ReparamStepsPerSegment);
	EXPECT_EQ(Loaded.GetSplineLength(), Spline->GetSplineLength());
	EXPECT_EQ(Loaded.ReparamTable, Spline->SplineCurves.ReparamTable);

	// A copy has the same line.
	USplineComponent* Copy = NewObject<USplineComponent>(GetTransientPackage(), USplineComponent::StaticClass(), NAME_None, RF_NoFlags, Spline);
	EXPECT_EQ(Copy->GetNumberOfSplinePoints(), 3);
	EXPECT_EQ(Copy->GetSplineLength(), Spline->GetSplineLength());
}

TEST(Spline, PointsComeAndGo)
{
	USplineComponent* Spline = NewObject<USplineComponent>();
	// A new component starts with two points, so the insertion at index 1 goes between them.
	EXPECT_EQ(Spline->GetNumberOfSplinePoints(), 2);
	Spline->AddSplinePointAtIndex(FVector(50, 50, 0), 1, ESplineCoordinateSpace::Local);
	// The old second point moves to index 2, and its key is renumbered to match.
	EXPECT_EQ(Spline->GetInputKeyValueAtSplinePoint(2), 2.f);
	Spline->SetTangentsAtSplinePoint(1, FVector(10, 0, 0), FVector(0, 10, 0), ESplineCoordinateSpace::Local);
	// Setting tangents by hand changes the point type, so that automatic tangents do not overwrite
	// them.
	EXPECT_EQ(Spline->GetSplinePointType(1), ESplinePointType::CurveCustomTangent);
	EXPECT_TRUE(Spline->GetArriveTangentAtSplinePoint(1, ESplineCoordinateSpace::Local).Equals(FVector(10, 0, 0)));
	Spline->RemoveSplinePoint(0);
	// Removing the first point shifts the rest down and renumbers their keys from 0.
	EXPECT_EQ(Spline->GetInputKeyValueAtSplinePoint(1), 1.f);
	EXPECT_TRUE(Spline->GetLocationAtSplinePoint(0, ESplineCoordinateSpace::Local).Equals(FVector(50, 50, 0)));
	Spline->ClearSplinePoints();
	EXPECT_EQ(Spline->GetSplineLength(), 0.f);
	// An empty spline answers with zero values, even for a distance beyond its length or a point
	// index that does not exist.
	EXPECT_TRUE(Spline->GetLocationAtDistanceAlongSpline(100, ESplineCoordinateSpace::Local).IsZero());
	EXPECT_EQ(Spline->GetSplinePointAt(3, ESplineCoordinateSpace::Local).InputKey, 0.f);

	EXPECT_TRUE(USplineComponent::IsSegmentStraight(FVector(0, 0, 0), FVector(1, 0, 0), FVector(100, 0, 0), FVector(1, 0, 0)));
	// Tangents that point against the direction of travel still lie on the line, so the segment
	// counts as straight.
	EXPECT_TRUE(USplineComponent::IsSegmentStraight(FVector(100, 0, 0), FVector(1, 0, 0), FVector(0, 0, 0), FVector(1, 0, 0)));
	EXPECT_FALSE(USplineComponent::IsSegmentStraight(FVector(0, 0, 0), FVector(1, 0, 0), FVector(100, 20, 0), FVector(1, 0, 0)));
	// Both ends lie on the X axis here, but the end tangent points up and bends the curve between
	// them.
	EXPECT_FALSE(USplineComponent::IsSegmentStraight(FVector(0, 0, 0), FVector(1, 0, 0), FVector(100, 0, 0), FVector(0, 0, 1)));
}

TEST(Spline, AReversedOneRunsAlongTheSameCurveBackwards)
{
	const USplineComponent* Forward = MakeSpline(Belt);
	USplineComponent* Reversed = MakeSpline(Belt);
	Reversed->ReverseSpline();
	EXPECT_NEAR(Reversed->GetSplineLength(), Forward->GetSplineLength(), 0.1);
	for (const float Key : { 0.1f, 0.7f, 1.2f, 1.9f })
	{
		constexpr ESplineCoordinateSpace::Type Local = ESplineCoordinateSpace::Local;
		// The keys run from 0 to 2, so key 0.7 on the forward curve is met at 1.3 on the reversed
		// one.
		EXPECT_TRUE(Reversed->GetLocationAtSplineInputKey(2 - Key, Local).Equals(Forward->GetLocationAtSplineInputKey(Key, Local), 0.01)) << Key;
		// The place is the same but travel is the other way, so the tangent changes sign and keeps
		// its length.
		EXPECT_TRUE(Reversed->GetTangentAtSplineInputKey(2 - Key, Local).Equals(-Forward->GetTangentAtSplineInputKey(Key, Local), 0.01)) << Key;
	}
}
