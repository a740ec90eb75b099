/*
 * Compares the math types with values worked out by hand and with each other: one rotation as
 * rotator, quaternion and matrix, products of transforms against applying them in turn, and an
 * octree against a plain search through a map. Random cases are drawn from streams seeded through
 * SeedOf. The octree test finds its elements again through ids that the tree writes into a static
 * map, so that map is emptied before the tree is built.
 */
#include "Containers/UnrealString.h"
#include "Math/GenericOctree.h"
#include "Math/InterpCurve.h"
#include "Math/UnrealMath.h"
#include "SeedOf.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

namespace
{
	struct FRounding
	{
		double Value;
		int64 Rounded;
	};

	// The scale is the same on all axes, because a product of rotations and uneven scales can need
	// a shear, which an FTransform cannot hold. Mirroring negates all three axes.
	FTransform RandomTransform(FRandomStream& Random, bool bMirrored)
	{
		const FVector Scale(Random.FRandRange(0.5f, 2.f), Random.FRandRange(0.5f, 2.f), Random.FRandRange(0.5f, 2.f));
		return FTransform(FQuat(Random.VRand(), Random.FRandRange(-3.f, 3.f)), Random.VRand() * 1000, FVector(bMirrored ? -Scale.X : Scale.X));
	}
}

TEST(Math, RoundsHalvesUpwards)
{
	// Halves go towards positive infinity, as floor(x + 0.5) does: -1.5 gives -1, and -2.51 gives
	// floor(-2.01) = -3.
	for (const FRounding& Case : { FRounding{ 0.5, 1 }, { -0.5, 0 }, { 1.5, 2 }, { 2.5, 3 }, { -1.5, -1 }, { -2.51, -3 }, { 2.49, 2 } })
	{
		EXPECT_EQ(FMath::RoundToInt(Case.Value), Case.Rounded) << Case.Value;
		EXPECT_EQ(FMath::RoundToInt((float)Case.Value), Case.Rounded) << Case.Value;
	}
}

TEST(Math, NormalisesOnlyWhatHasALength)
{
	// The tolerance of 1e-8 applies to the squared length: 0.99e-4 squared is about 0.98e-8 and
	// gives zero, 1.01e-4 squared is about 1.02e-8 and is normalised.
	EXPECT_EQ(FVector(0.99e-4, 0, 0).GetSafeNormal(), FVector::ZeroVector);
	EXPECT_EQ(FVector(1.01e-4, 0, 0).GetSafeNormal(), FVector(1, 0, 0));
	EXPECT_EQ(FVector(0, 1, 0).GetSafeNormal(), FVector(0, 1, 0));
}

TEST(Math, RandomFractionIsTheLowBitsOfTheOneSource)
{
	FMath::RandInit(7);
	std::srand(7);
	const int32 Expected = std::rand();
	// rand() has moved the shared state on, so it is seeded again to let FRand draw the same
	// number. Its low 24 bits divided by 2^24 - 1 give a fraction from 0 to 1, both ends included.
	FMath::RandInit(7);
	EXPECT_EQ(FMath::FRand(), (float)(Expected & 0xFFFFFF) / 16777215.f);

	std::set<int32> Seen;
	for (int32 I = 0; I < 1000; ++I)
	{
		Seen.insert(FMath::RandRange(-2, 2));
	}
	// Both ends belong to the range. With five values, 1000 draws practically cannot miss one.
	EXPECT_EQ(Seen, (std::set<int32>{ -2, -1, 0, 1, 2 }));

	const FRandomStream A(42), B(42);
	// One draw multiplies the seed and adds a constant modulo 2^32; the unsigned literals let the
	// expected value wrap in the same way.
	EXPECT_EQ(A.GetUnsignedInt(), 42u * 196314165u + 907633515u);
	// A has drawn once already, so B must draw too before their next fractions can match.
	B.GetUnsignedInt();
	EXPECT_EQ(A.FRand(), B.FRand());
}

TEST(Math, RotatorQuaternionAndMatrixAgree)
{
	// Yaw turns forward to the right, positive pitch looks up, positive roll lowers the right side.
	EXPECT_TRUE(FRotator(0, 90, 0).RotateVector(FVector(1, 0, 0)).Equals(FVector(0, 1, 0)));
	EXPECT_TRUE(FRotator(90, 0, 0).RotateVector(FVector(1, 0, 0)).Equals(FVector(0, 0, 1)));
	EXPECT_TRUE(FRotator(0, 0, 90).RotateVector(FVector(0, 1, 0)).Equals(FVector(0, 0, -1)));

	FRandomStream Random(SeedOf(1));
	for (int32 I = 0; I < 500; ++I)
	{
		// The ranges stop short of 90 and 180 degrees. At a pitch of 90 yaw and roll describe the
		// same turn, and at 180 the sign can flip, so the angles themselves would not come back.
		const FRotator R(Random.FRandRange(-89.f, 89.f), Random.FRandRange(-179.f, 179.f), Random.FRandRange(-179.f, 179.f));
		const FVector V = Random.VRand();
		EXPECT_TRUE(R.Quaternion().Rotator().Equals(R, 1e-6)) << I;
		EXPECT_TRUE(FRotationMatrix(R).Rotator().Equals(R, 1e-6)) << I;
		EXPECT_TRUE(FVector(FRotationMatrix(R).TransformVector(V)).Equals(R.RotateVector(V), 1e-9)) << I;
		EXPECT_TRUE(R.Quaternion().ToMatrix().ToQuat().Equals(R.Quaternion(), 1e-9)) << I;
		// Both inputs must have unit length, which VRand and Vector provide.
		EXPECT_TRUE(FQuat::FindBetweenNormals(V, R.Vector()).RotateVector(V).Equals(R.Vector(), 1e-6)) << I;
	}
	for (const double Pitch : { 90.0, -90.0 }) // straight up and down: the turn survives, told as yaw
	{
		const FRotator R(Pitch, 30, 0);
		// Compared as rotations and not as angles, since many pairs of yaw and roll mean the same
		// turn here.
		EXPECT_TRUE(R.Quaternion().Rotator().Quaternion().Equals(R.Quaternion(), 1e-5));
	}
}

TEST(Math, RotationFromAxesKeepsTheFirst)
{
	// B is deliberately neither of unit length nor at a right angle to A (0 - 2 + 1.5 = -0.5
	// before A is scaled), so only the first axis can be kept exactly.
	const FVector A = FVector(1, 2, 3).GetSafeNormal(), B(0, -1, 0.5);
	const struct
	{
		FMatrix Matrix;
		EAxis::Type Kept;
		EAxis::Type Side;
	} Cases[] = {
		{ FRotationMatrix::MakeFromXY(A, B), EAxis::X, EAxis::Y },
		{ FRotationMatrix::MakeFromXZ(A, B), EAxis::X, EAxis::Z },
		{ FRotationMatrix::MakeFromYX(A, B), EAxis::Y, EAxis::X },
		{ FRotationMatrix::MakeFromYZ(A, B), EAxis::Y, EAxis::Z },
		{ FRotationMatrix::MakeFromZX(A, B), EAxis::Z, EAxis::X },
		{ FRotationMatrix::MakeFromZY(A, B), EAxis::Z, EAxis::Y },
	};
	for (const auto& Case : Cases)
	{
		EXPECT_TRUE(Case.Matrix.GetScaledAxis(Case.Kept).Equals(A, 1e-9));
		// The second axis is bent to be perpendicular and need only stay on B's side. The
		// determinant of 1 then rules out a mirrored result.
		EXPECT_GT(Case.Matrix.GetScaledAxis(Case.Side) | B, 0);
		EXPECT_NEAR(Case.Matrix.Determinant(), 1, 1e-9);
	}
	EXPECT_TRUE(FRotationMatrix::MakeFromX(FVector(1, 0, 0)).Equals(FMatrix::Identity));
	EXPECT_NEAR(FRotationMatrix::MakeFromXZ(A, A * 2).Determinant(), 1, 1e-9); // parallel axes
}

TEST(Math, TransformProducts)
{
	FRandomStream Random(SeedOf(3));
	for (int32 I = 0; I < 200; ++I)
	{
		const bool bMirrored = I % 2 == 1;
		const FTransform A = RandomTransform(Random, bMirrored), B = RandomTransform(Random, false);
		const FVector P = Random.VRand() * 100;
		// Products read from left to right: A is applied first, then B. Coordinates can grow to
		// 100 * 2 + 1000 = 1200 after A and 3400 after B, so the tolerance is wider than for unit
		// vectors.
		EXPECT_TRUE((A * B).TransformPosition(P).Equals(B.TransformPosition(A.TransformPosition(P)), 1e-4)) << I;
		EXPECT_TRUE((A.GetRelativeTransform(B) * B).TransformPosition(P).Equals(A.TransformPosition(P), 1e-3)) << I;
		EXPECT_TRUE(A.InverseTransformPosition(A.TransformPosition(P)).Equals(P, 1e-6)) << I;
	}

	// A component without scale has no way back: it gives zero, not infinity.
	const FTransform Flat(FQuat::Identity, FVector(1, 2, 3), FVector(2, 0, 1));
	// (5 - 1) / 2 = 2, then 0 for the flat axis, then (9 - 3) / 1 = 6.
	EXPECT_EQ(Flat.InverseTransformPosition(FVector(5, 7, 9)), FVector(2, 0, 6));
	EXPECT_EQ(FTransform(FVector(5, 7, 9)).GetRelativeTransform(Flat).GetScale3D(), FVector(0.5, 0, 1));
	EXPECT_FALSE(Flat.Inverse().ContainsNaN());
}

TEST(Math, ColoursFollowTheStandardCurve)
{
	// Linear 0.5 becomes about 0.735 on the curve, times 255 is 187.5, so 0xBC. Alpha is not
	// curved: 127.5 rounds to 0x80.
	EXPECT_EQ(FLinearColor(0.5f, 0.f, 1.f, 0.5f).ToFColorSRGB(), FColor(0xBC, 0, 0xFF, 0x80));
	EXPECT_NEAR(FLinearColor(FColor(0xBC, 10, 0, 51)).R, 0.5f, 0.003f);
	EXPECT_NEAR(FLinearColor(FColor(0xBC, 10, 0, 51)).A, 0.2f, 1e-6f);
	for (int32 I = 0; I < 256; ++I)
	{
		const FColor C((uint8)I, (uint8)(255 - I), 7, (uint8)I);
		// Every byte value must survive the way to linear and back, with the curve here and
		// without it below.
		EXPECT_EQ(FLinearColor(C).ToFColor(true), C);
		EXPECT_EQ(C.ReinterpretAsLinear().ToFColor(false), C);
	}
	EXPECT_EQ(FColor::FromHex(TEXT("#FF8000")), FColor(255, 128, 0));
	// Short forms double each digit: 0, f, 0, 8 become 00, ff, 00, 88, and 0x88 is 136. Five
	// digits fit no form and give all zeros, alpha included.
	EXPECT_EQ(FColor::FromHex(TEXT("0f08")), FColor(0, 255, 0, 136));
	EXPECT_EQ(FColor::FromHex(TEXT("12345")), FColor(0, 0, 0, 0));
	EXPECT_EQ(FColor(1, 2, 3, 4).ToHex(), TEXT("01020304"));
}

TEST(Math, TextForms)
{
	EXPECT_EQ(FVector(1, 2, -3.5).ToString(), TEXT("X=1.000 Y=2.000 Z=-3.500"));
	EXPECT_EQ(FRotator(1, 2, 3).ToString(), TEXT("P=1.000000 Y=2.000000 R=3.000000"));
	EXPECT_EQ(FLinearColor(1, 0, 0).ToString(), TEXT("(R=1.000000,G=0.000000,B=0.000000,A=1.000000)"));

	FVector V;
	// Order and case of the names are free, and exponents are read.
	EXPECT_TRUE(V.InitFromString(TEXT("(Z=3, x=-1.5,Y=2e1)")));
	EXPECT_EQ(V, FVector(-1.5, 20, 3));
	EXPECT_FALSE(V.InitFromString(TEXT("X=1 Y=2")));
	// The X inside MaxX must not pass for the component X.
	EXPECT_FALSE(V.InitFromString(TEXT("MaxX=1 Y=2 Z=3")));

	FTransform T;
	const FTransform Source(FRotator(10, 20, 30), FVector(1, 2, 3), FVector(2, 2, 2));
	EXPECT_TRUE(T.InitFromString(Source.ToString()));
	EXPECT_TRUE(T.Equals(Source));
	EXPECT_FALSE(T.InitFromString(TEXT("1,2,3|4,5|6,7,8")));
}

TEST(Math, CurvesPassTheirPointsWithoutABend)
{
	FInterpCurveVector Curve;
	for (const FVector& P : { FVector(0, 0, 0), FVector(100, 0, 0), FVector(100, 100, 50), FVector(0, 200, 0) })
	{
		// The key is the number of points so far, giving keys 0, 1, 2 and 3.
		const int32 Index = Curve.AddPoint((float)Curve.Points.Num(), P);
		Curve.Points[Index].InterpMode = CIM_CurveAuto;
	}
	// Automatic tangents depend on the neighbouring points, so they are computed once all points
	// and modes are in place.
	Curve.AutoSetTangents(0.f, false);
	for (const FInterpCurvePoint<FVector>& Point : Curve.Points)
	{
		EXPECT_TRUE(Curve.Eval(Point.InVal).Equals(Point.OutVal, 1e-6));
		// Only inner points have a piece of curve on both sides whose slopes can be compared.
		if (Point.InVal > 0 && Point.InVal < 3)
		{
			EXPECT_TRUE(Curve.EvalDerivative(Point.InVal - 1e-4f).Equals(Curve.EvalDerivative(Point.InVal + 1e-4f), 0.5));
		}
	}
	const float Key = 1.37f;
	float DistanceSq;
	EXPECT_NEAR(Curve.FindNearest(Curve.Eval(Key), DistanceSq), Key, 1e-3f);
	EXPECT_NEAR(DistanceSq, 0, 1e-3f);
	// Central difference: the change over 2e-3 around the key, divided by that width.
	const FVector Numeric = (Curve.Eval(Key + 1e-3f) - Curve.Eval(Key - 1e-3f)) / 2e-3;
	EXPECT_TRUE(Curve.EvalDerivative(Key).Equals(Numeric, 0.1));
}

namespace
{
	struct FItem
	{
		int32 Name;
		FBox Box;
	};

	struct FItemSemantics
	{
		enum
		{
			MaxElementsPerLeaf = 10,
			MinInclusiveElementsPerNode = 7,
			MaxNodeDepth = 12
		};
		using ElementAllocator = FDefaultAllocator;
		static FBoxCenterAndExtent GetBoundingBox(const FItem& Item) { return FBoxCenterAndExtent(Item.Box); }
		static bool AreElementsEqual(const FItem& A, const FItem& B) { return A.Name == B.Name; }
		// The tree calls this whenever an element gets a place or moves to another, so Ids holds
		// the current id, which removal needs.
		static void SetElementId(const FItem& Item, FOctreeElementId2 Id) { Ids[Item.Name] = Id; }
		static inline std::map<int32, FOctreeElementId2> Ids;
	};
}

TEST(Math, OctreeFindsWhatASearchThroughAllFinds)
{
	FItemSemantics::Ids.clear();
	TOctree2<FItem, FItemSemantics> Octree(FVector::ZeroVector, 10000);
	std::map<int32, FItem> All;
	FRandomStream Random(SeedOf(5));
	for (int32 Step = 0; Step < 6000; ++Step)
	{
		// Three of four steps add in the first half and one of four in the second. The tree grows
		// to about 1500 elements and shrinks again, so nodes both split and collapse.
		if (Step < 3000 ? Random.RandRange(0, 3) != 0 : Random.RandRange(0, 3) == 0)
		{
			// Some lie outside the root, some are larger than most cells.
			const FItem Item{ Step,
				FBox::BuildAABB(Random.VRand() * Random.FRandRange(0.f, 12000.f), FVector(Random.FRandRange(1.f, Step % 50 == 0 ? 4000.f : 200.f))) };
			Octree.AddElement(Item);
			All.emplace(Step, Item);
		}
		else if (!All.empty())
		{
			// Takes the first remaining element at or after a random name and wraps to the start
			// when there is none.
			auto It = All.lower_bound(Random.RandRange(0, Step));
			It = It == All.end() ? All.begin() : It;
			ASSERT_TRUE(Octree.IsValidElementId(FItemSemantics::Ids[It->first]));
			ASSERT_EQ(Octree.GetElementById(FItemSemantics::Ids[It->first]).Name, It->first);
			Octree.RemoveElement(FItemSemantics::Ids[It->first]);
			All.erase(It);
		}
		if (Step % 100 == 0)
		{
			const FBox Query = FBox::BuildAABB(Random.VRand() * 8000, FVector(Random.FRandRange(10.f, 5000.f)));
			std::set<int32> Found, Expected;
			// The insertion must succeed each time: an element reported twice would be hidden by
			// the set otherwise.
			Octree.FindElementsWithBoundsTest(FBoxCenterAndExtent(Query), [&](const FItem& Item) { EXPECT_TRUE(Found.insert(Item.Name).second); });
			for (const auto& [Name, Item] : All)
			{
				if (Item.Box.Intersect(Query))
				{
					Expected.insert(Name);
				}
			}
			ASSERT_EQ(Found, Expected) << Step;
		}
	}
	EXPECT_EQ(Octree.GetNumElements(), (int32)All.size());
}

TEST(Math, GeometryByHand)
{
	FVector Hit;
	EXPECT_TRUE(FMath::SegmentPlaneIntersection(FVector(0, 0, 10), FVector(0, 0, -10), FPlane(FVector(0, 0, 5), FVector(0, 0, 1)), Hit));
	EXPECT_EQ(Hit, FVector(0, 0, 5));
	EXPECT_TRUE(FMath::SegmentIntersection2D(FVector(0, 0, 0), FVector(10, 10, 0), FVector(0, 10, 0), FVector(10, 0, 0), Hit));
	EXPECT_TRUE(Hit.Equals(FVector(5, 5, 0)));
	EXPECT_EQ(FMath::PointDistToLine(FVector(3, 4, 0), FVector(1, 0, 0), FVector::ZeroVector), 4);
	FVector Normal;
	float Time;
	// Sweeping a box of extent 1 equals tracing a line against the target grown to -2..2. The line
	// meets x = -2 after 8 of 20 units, so the time is 0.4.
	EXPECT_TRUE(FMath::LineExtentBoxIntersection(FBox(FVector(-1), FVector(1)), FVector(-10, 0, 0), FVector(10, 0, 0), FVector(1), Hit, Normal, Time));
	EXPECT_EQ(Hit, FVector(-2, 0, 0));
	EXPECT_EQ(Normal, FVector(-1, 0, 0));
	EXPECT_FLOAT_EQ(Time, 0.4f);
	// A quarter turn swaps the half sizes 1 and 2, and the centre moves to x = 10. Comparing the
	// text hides tiny rounding errors.
	EXPECT_EQ(FBox(FVector(-1, -2, -3), FVector(1, 2, 3)).TransformBy(FTransform(FRotator(0, 90, 0), FVector(10, 0, 0))).ToString(),
		FBox(FVector(8, -1, -3), FVector(12, 1, 3)).ToString());
	EXPECT_FALSE(FBox(FVector(0), FVector(1)).Overlap(FBox(FVector(2), FVector(3))).IsValid);
	// 200 is the same angle as -160, which is 70 degrees from -90 but 110 from 90.
	EXPECT_EQ(FMath::ClampAngle(200.0, -90.0, 90.0), -90.0);
	// 540 - 360 = 180, and 180 itself stays positive.
	EXPECT_EQ(FMath::UnwindDegrees(540.0), 180.0);
	EXPECT_EQ(FMath::UnwindDegrees(-190.0), 170.0);
	EXPECT_NEAR(FMath::GetMappedRangeValueClamped(FVector2D(0, 10), FVector2D(100, 200), 15.0), 200, 1e-9);
}
