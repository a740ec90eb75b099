/*
 * Asks an FSpatialScene for line traces, sweeps and overlaps and compares the answers with results
 * worked out by hand, with a simple model, or with the scene's own answers under another order of
 * adding or on several threads. Bodies are built from single collision elements through One and
 * labelled through Info. Tests mostly recognise a hit by its OwnerId, because body numbers depend
 * on the order of adding and are used again after a removal. Random input comes from seeded
 * streams, so a failure can be repeated.
 */
#include "Containers/UnrealString.h"
#include "SpatialScene.h"
#include "SeedOf.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace
{
	// Object types, also used as channels and as bit positions in a mask of types: 1u << Dynamic
	// is 2.
	constexpr uint8 Static = 0, Dynamic = 1, Pawn = 2;

	FSpatialBodyInfo Info(uint32 Owner, uint8 ObjectType = Static, ESpatialResponse Response = ESpatialResponse::Block)
	{
		FSpatialBodyInfo Result;
		Result.OwnerId = Owner;
		// Differs from the owner's number, so that a filter by component cannot be mistaken for
		// one by owner: component 40 belongs to owner 4.
		Result.ComponentId = Owner * 10;
		Result.ObjectType = ObjectType;
		Result.Responses = FSpatialResponses::All(Response);
		return Result;
	}

	TSharedPtr<const FCollisionGeometry> One(const FCollisionElement& Element) { return FCollisionGeometry::Make(TArray<FCollisionElement>{ Element }); }

	TSharedPtr<const FConvexHull> BoxHull(const FVector& Extent)
	{
		TArray<FVector> Points{ FVector::ZeroVector }; // one point inside, to be left out
		for (int32 I = 0; I < 8; ++I)
		{
			Points.Add(FVector(I & 1 ? Extent.X : -Extent.X, I & 2 ? Extent.Y : -Extent.Y, I & 4 ? Extent.Z : -Extent.Z));
		}
		return FConvexHull::Make(Points);
	}

	// One query against one body, with its expected answer. An empty Shape makes it a line, any
	// other a sweep. A zero Point or Normal is not compared, while bInside and Depth are compared
	// for each expected hit.
	struct FCase
	{
		const char* Name;
		FCollisionElement Body;
		FTransform Place;
		FCollisionShape Shape;
		FVector Start, End;
		double Distance; // negative: no hit
		FVector Point, Normal, SurfaceNormal;
		bool bInside = false;
		double Depth = 0;
	};
}

TEST(Space, AnswersByHand)
{
	const FCollisionElement Box = FCollisionElement::Box(FVector(100)), Sphere = FCollisionElement::Sphere(50), Capsule = FCollisionElement::Capsule(40, 90);
	const FCollisionElement Hull = FCollisionElement::Convex(BoxHull(FVector(50)));
	const FCollisionElement Ground = FCollisionElement::Ground(
		FHeightField::Make(3, 3, TArray<float>{ 0, 0, 0, 0, 0, 0, 1, 1, 1 })); // flat, then rising with Y
	const FVector Up(0, 0, 1), Down(0, 0, -1), Back(-1, 0, 0), None(0, 0, 0);
	// Big stretches the hull of half size 50 to a height of 200, so a line from 500 meets it after
	// 300. Cells spreads the 2 x 2 cells over -100 to 100 and turns the height 1 into 100, which
	// makes a slope of 45 degrees.
	const FTransform Here, Turned(FRotator(0, 45, 0)), Big(FQuat::Identity, None, FVector(2, 2, 4)),
		Cells(FQuat::Identity, FVector(-100, -100, 0), FVector(100, 100, 100));
	// Mirror flips X, so a box turned by 45 degrees lies along the other diagonal. Flat takes all
	// height from a body and leaves a face that can be hit from above but not from the side.
	const FTransform Mirror(FQuat::Identity, None, FVector(-1, 1, 1)), Flat(FQuat::Identity, None, FVector(1, 1, 0));
	const double Slope = std::sqrt(0.5);
	// Two distances worked out: the ball at the edge has its middle 30 * Slope = 21.2 above the
	// upper side, so it touches when it is also 21.2 before the face, after 400 - 21.2. The
	// capsule's lower ball has its middle 50 below the capsule's own, and touches the slope when
	// it is 30 * sqrt(2) = 42.4 straight above it, so the way is 500 - 50 - 50 - 42.4 = 357.6. Of
	// several ways out of a body the shortest counts: the two capsules part by 60 sideways, not by
	// 150 upwards.
	const FCase Cases[] = {
		{ "line, box", Box, Here, {}, { -500, 10, 0 }, { 500, 10, 0 }, 400, { -100, 10, 0 }, Back, Back },
		{ "line past a box", Box, Here, {}, { -500, 100.5, 0 }, { 500, 100.5, 0 }, -1, None, None, None },
		{ "line ends before the box", Box, Here, {}, { -500, 0, 0 }, { -101, 0, 0 }, -1, None, None, None },
		{ "line from inside", Box, Here, {}, { 0, 0, 0 }, { 500, 0, 0 }, 0, None, Back, Back, true },
		{ "line, turned box", Box, Turned, {}, { -500, 0, 0 }, { 500, 0, 0 }, 500 - 100 * std::sqrt(2.0), { -100 * std::sqrt(2.0), 0, 0 }, None, None },
		{ "line, sphere", Sphere, Here, {}, { 0, 0, 500 }, { 0, 0, -500 }, 450, { 0, 0, 50 }, Up, Up },
		{ "line, capsule's end", Capsule, Here, {}, { 0, 0, 500 }, { 0, 0, -500 }, 410, { 0, 0, 90 }, Up, Up },
		{ "line, capsule's side", Capsule, Here, {}, { -500, 0, 20 }, { 500, 0, 20 }, 460, { -40, 0, 20 }, Back, Back },
		{ "line, scaled hull", Hull, Big, {}, { 0, 0, 500 }, { 0, 0, -500 }, 300, { 0, 0, 200 }, Up, Up },
		{ "line, ground", Ground, Cells, {}, { -50, -50, 500 }, { -50, -50, -500 }, 500, { -50, -50, 0 }, Up, Up },
		{ "line, slope", Ground, Cells, {}, { 50, 50, 500 }, { 50, 50, -500 }, 450, { 50, 50, 50 }, FVector(0, -Slope, Slope), FVector(0, -Slope, Slope) },
		{ "line beside the ground", Ground, Cells, {}, { 101, 0, 500 }, { 101, 0, -500 }, -1, None, None, None },
		{ "line, plane", FCollisionElement::Plane(), Here, {}, { 1e6, 0, 100 }, { 1e6, 0, -100 }, 100, { 1e6, 0, 0 }, Up, Up },
		{ "sphere, box", Box, Here, FCollisionShape::MakeSphere(30), { -500, 0, 0 }, { 500, 0, 0 }, 370, { -100, 0, 0 }, Back, Back },
		{ "sphere on the edge of a box", Box, Here, FCollisionShape::MakeSphere(30), { -500, 0, 100 + 30 * Slope }, { 500, 0, 100 + 30 * Slope },
			400 - 30 * Slope, { -100, 0, 100 }, FVector(-Slope, 0, Slope), Back },
		{ "sphere over the box", Box, Here, FCollisionShape::MakeSphere(30), { -500, 0, 131 }, { 500, 0, 131 }, -1, None, None, None },
		{ "sphere gliding on the box", Box, Here, FCollisionShape::MakeSphere(30), { -50, 0, 130 }, { 50, 0, 130 }, -1, None, None, None },
		{ "sphere on the box, pressed down", Box, Here, FCollisionShape::MakeSphere(30), { 0, 0, 130 }, { 0, 0, 30 }, 0, { 0, 0, 100 }, Up, Up },
		{ "sphere stuck in the box", Box, Here, FCollisionShape::MakeSphere(30), { 0, 0, 120 }, { 0, 0, 500 }, 0, None, Up, Up, true, 10 },
		{ "sphere's middle in the box", Box, Here, FCollisionShape::MakeSphere(30), { 0, 95, 0 }, { 500, 0, 0 }, 0, None, FVector(0, 1, 0), FVector(0, 1, 0),
			true, 35 },
		{ "box, box", Box, Here, FCollisionShape::MakeBox(FVector(10)), { 0, 0, 500 }, { 0, 0, -500 }, 390, None, Up, Up },
		{ "box stuck in a box", Box, Here, FCollisionShape::MakeBox(FVector(10)), { 0, -107, 0 }, { 0, 0, 500 }, 0, None, FVector(0, -1, 0), FVector(0, -1, 0),
			true, 3 },
		{ "capsule, sphere", Sphere, Here, FCollisionShape::MakeCapsule(30, 80), { -500, 0, 0 }, { 500, 0, 0 }, 420, { -50, 0, 0 }, Back, Back },
		{ "capsule down to the slope", Ground, Cells, FCollisionShape::MakeCapsule(30, 80), { 50, 50, 500 }, { 50, 50, -500 },
			500 - 80 - (50 + 30 * (std::sqrt(2.0) - 1)), None, FVector(0, -Slope, Slope), FVector(0, -Slope, Slope) },
		{ "capsule, plane", FCollisionElement::Plane(), Here, FCollisionShape::MakeCapsule(30, 80), { 0, 0, 500 }, { 0, 0, -500 }, 420, { 0, 0, 0 }, Up, Up },
		{ "box stands on its corner", FCollisionElement::Plane(), Here, FCollisionShape::MakeBox(FVector(10)), { 0, 0, 5 }, { 0, 0, 500 }, 0, None, Up, Up,
			true, 5 },
		{ "two people at one place part to the side", FCollisionElement::Capsule(30, 80), Here, FCollisionShape::MakeCapsule(30, 80), { 0, 0, 10 },
			{ 500, 0, 10 }, 0, None, None, None, true, 60 },
		{ "line, turned box in a mirror", FCollisionElement::Box(FVector(100, 10, 10), None, FRotator(0, 45, 0).Quaternion()), Mirror, {}, { -50, 50, 500 },
			{ -50, 50, -500 }, 490, None, Up, Up },
		{ "line, hull pressed flat", Hull, Flat, {}, { 0, 0, 500 }, { 0, 0, -500 }, 500, None, Up, Up },
		{ "line beside a hull pressed flat", Hull, Flat, {}, { -500, 0, 10 }, { 500, 0, 10 }, -1, None, None, None },
		{ "line, sphere without a size", FCollisionElement::Sphere(0), Here, {}, { -500, 0, 0 }, { 500, 0, 0 }, 500, None, Back, Back },
	};
	// The same answers far from the middle of the world.
	for (const FVector& Shift : { FVector(0, 0, 0), FVector(400000, -400000, 30000) })
	{
		for (const FCase& Case : Cases)
		{
			const std::string Trace = std::string(Case.Name) + (Shift.IsZero() ? "" : ", far away");
			SCOPED_TRACE(Trace);
			FSpatialScene Scene;
			FTransform Place = Case.Place;
			// Body and query are shifted alike, so the expected distances and normals stay the
			// same and only rounding can differ.
			Place.AddToTranslation(Shift);
			Scene.AddBody(One(Case.Body), Place, Info(1));
			FSpatialHit Hit;
			const bool bHit = Case.Shape.IsLine()
				? Scene.LineTraceSingle(Hit, Case.Start + Shift, Case.End + Shift, {})
				: Scene.SweepSingle(Hit, *FCollisionGeometry::Make(Case.Shape), Case.Start + Shift, Case.End + Shift, FQuat::Identity, FVector::OneVector, {});
			EXPECT_EQ(bHit, Case.Distance >= 0);
			// Without a hit on both sides there is nothing further to compare.
			if (!bHit || Case.Distance < 0)
			{
				continue;
			}
			// Time is the share of the way, so 0.4 on a way of 1000 is a distance of 400.
			EXPECT_NEAR(Hit.Time * (Case.End - Case.Start).Size(), Case.Distance, 1e-3);
			// Location is the middle of the moving shape when it touches, not the point of
			// contact.
			EXPECT_TRUE((Case.Start + (Case.End - Case.Start) * Hit.Time + Shift).Equals(Hit.Location, 1e-6));
			EXPECT_EQ(Hit.bStartPenetrating, Case.bInside);
			EXPECT_NEAR(Hit.PenetrationDepth, Case.Depth, 1e-6);
			if (!Case.Point.IsZero())
			{
				EXPECT_TRUE(Hit.ImpactPoint.Equals(Case.Point + Shift, 1e-3)) << testing::PrintToString(Hit.ImpactPoint.ToString());
			}
			if (!Case.Normal.IsZero())
			{
				EXPECT_TRUE(Hit.Normal.Equals(Case.Normal, 1e-5)) << testing::PrintToString(Hit.Normal.ToString());
				// Normal belongs to the contact and ImpactNormal to the surface. They differ where
				// a ball meets an edge: one points diagonally, the other straight out of the face.
				EXPECT_TRUE(Hit.ImpactNormal.Equals(Case.SurfaceNormal, 1e-5)) << testing::PrintToString(Hit.ImpactNormal.ToString());
			}
		}
	}
}

// The slab is 40000 long, 40 wide and only 0.02 thick, proportions at which rounding could easily
// make a small box slip through.
TEST(Space, ThinAndLongBodiesStopSmallOnes)
{
	const FRandomStream Random(SeedOf(3));
	for (int32 Try = 0; Try < 3000; ++Try)
	{
		FSpatialScene Scene;
		Scene.AddBody(One(FCollisionElement::Box(FVector(20000, 20, 0.01))), FTransform(FQuat(FVector(0, 0, 1), Random.FRandRange(-3.f, 3.f))), Info(1));
		const FQuat Turn(Random.VRand(), Random.FRandRange(-3.f, 3.f));
		// With half sizes up to 10 no corner lies further than 17.4 from the middle, so the lowest
		// one comes down within the slab's half width of 20.
		const FVector Size(Random.FRandRange(0.01f, 10.f), Random.FRandRange(0.01f, 10.f), Random.FRandRange(0.01f, 10.f));
		// How far the turned box reaches below its middle: each half size counts by the vertical
		// part of its axis.
		const double Lowest = std::fabs(Turn.GetAxisX().Z) * Size.X + std::fabs(Turn.GetAxisY().Z) * Size.Y + std::fabs(Turn.GetAxisZ().Z) * Size.Z;
		FSpatialHit Hit;
		ASSERT_TRUE(Scene.SweepSingle(Hit, *One(FCollisionElement::Box(Size)), FVector(0, 0, 500), FVector(0, 0, -500), Turn, FVector::OneVector, {})) << Try;
		// The way is 1000 long and the slab's upper side is at 0.01. A box that reaches down by 7
		// stops after 492.99.
		ASSERT_NEAR(Hit.Time * 1000, 500 - 0.01 - Lowest, 1e-3) << Try;
	}
}

TEST(Space, ChannelsTypesAndIgnoreLists)
{
	// Along X: 1 overlaps pawns only, 2 overlaps all, 3 blocks, 4 stands behind it.
	FSpatialScene Scene;
	const auto Box = One(FCollisionElement::Box(FVector(10)));
	FSpatialBodyInfo First = Info(1, Dynamic, ESpatialResponse::Ignore);
	First.Responses.Set(Pawn, ESpatialResponse::Overlap);
	Scene.AddBody(Box, FTransform(FVector(100, 0, 0)), First);
	Scene.AddBody(Box, FTransform(FVector(200, 0, 0)), Info(2, Dynamic, ESpatialResponse::Overlap));
	Scene.AddBody(Box, FTransform(FVector(300, 0, 0)), Info(3));
	Scene.AddBody(Box, FTransform(FVector(400, 0, 0)), Info(4));
	const FVector Start(0, 0, 0), End(1000, 0, 0);
	// Returns the owners in the order of the hits and checks on the way whether the trace reports
	// a block.
	const auto Owners = [&](const FSpatialFilter& Filter, bool bExpectBlock)
	{
		TArray<FSpatialHit> Hits;
		EXPECT_EQ(Scene.LineTraceMulti(Hits, Start, End, Filter), bExpectBlock);
		std::vector<uint32> Result;
		for (const FSpatialHit& Hit : Hits)
		{
			Result.push_back(Scene.GetInfo(Hit.Body).OwnerId);
		}
		return Result;
	};
	using FOwners = std::vector<uint32>;
	FSpatialFilter Filter;
	// Body 1 ignores this channel, and the trace ends with the first block, so 4 behind it is not
	// reported.
	EXPECT_EQ(Owners(Filter, true), (FOwners{ 2, 3 }));
	Filter.Channel = Pawn;
	EXPECT_EQ(Owners(Filter, true), (FOwners{ 1, 2, 3 }));
	Filter.Responses.Set(Static, ESpatialResponse::Overlap); // the weaker of both sides holds
	// Bodies 3 and 4 are static and now only overlap, so nothing ends the trace and it reports no
	// block.
	EXPECT_EQ(Owners(Filter, false), (FOwners{ 1, 2, 3, 4 }));
	const uint32 Three[] = { 3 }, Forty[] = { 40 };
	Filter.IgnoredOwners = Three;
	// Takes out owner 4 by its component, whereas owner 3 is taken out by its own number.
	Filter.IgnoredComponents = Forty;
	EXPECT_EQ(Owners(Filter, false), (FOwners{ 1, 2 }));

	FSpatialFilter Types;
	Types.Kind = FSpatialFilter::ByObjectType;
	Types.ObjectTypes = 1u << Dynamic;
	EXPECT_EQ(Owners(Types, true), (FOwners{ 1, 2 })); // types ask for no responses
	Types.ObjectTypes = 0xFFFFFFFF;
	// By type each match counts as a block, yet the trace goes on and lists all four.
	EXPECT_EQ(Owners(Types, true), (FOwners{ 1, 2, 3, 4 }));

	FSpatialHit Hit;
	FSpatialFilter Single;
	EXPECT_TRUE(Scene.LineTraceSingle(Hit, Start, End, Single));
	EXPECT_EQ(Scene.GetInfo(Hit.Body).OwnerId, 3u);
	// The start lies inside body 3, which is now passed over in favour of the next one.
	Single.bFindInitialOverlaps = false;
	EXPECT_TRUE(Scene.LineTraceSingle(Hit, FVector(300, 0, 0), End, Single));
	EXPECT_EQ(Scene.GetInfo(Hit.Body).OwnerId, 4u);

	// Of a body with two parts, the one around the start is left out alone.
	Scene.AddBody(
		FCollisionGeometry::Make(TArray<FCollisionElement>{ FCollisionElement::Box(FVector(10)), FCollisionElement::Box(FVector(10), FVector(50, 0, 0)) }),
		FTransform(FVector(0, 500, 0)), Info(5));
	ASSERT_TRUE(Scene.LineTraceSingle(Hit, FVector(0, 500, 0), FVector(100, 500, 0), Single));
	// The second part begins at 50 - 10 = 40 on a way of 100.
	EXPECT_NEAR(Hit.Time, 0.4, 1e-9);
	EXPECT_EQ(Hit.Element, 1);
}

TEST(Space, EqualHitsComeInTheSameOrderWhateverTheOrderInWhichTheirBodiesWereAdded)
{
	// Overlapping floors lie with their lower sides on the ground and with their upper sides at one height. Two of different sizes share each place.
	constexpr int32 NumFloors = 60;
	const TSharedPtr<const FCollisionGeometry> Slabs[] = { One(FCollisionElement::Box(FVector(300, 300, 50))),
		One(FCollisionElement::Box(FVector(400, 200, 50))) };
	// Integer division gives each pair of floors one place in 6 columns and 5 rows. Floor 27 has
	// column 13 % 6 = 1 and row 2, so it lies at (-300, 0). The slabs are wider than the spacing
	// of 200, so neighbours overlap and many surfaces are met at the same time.
	const auto GetPlace = [](int32 Floor) { return FTransform(FVector(Floor / 2 % 6 * 200.0 - 500.0, Floor / 12 * 200.0 - 400.0, 50)); };
	const auto Ground = One(FCollisionElement::Ground(FHeightField::Make(3, 3, TArray<float>{ 0, 0, 0, 0, 0, 0, 0, 0, 0 }), FVector(-2000, -2000, 0), 2000));

	// Builds the same scene in an order set by the seed and returns the owners found by a fixed
	// series of queries.
	const auto FindAll = [&](int32 Seed)
	{
		const FRandomStream Shuffle(SeedOf(Seed));
		FSpatialScene Scene;
		TArray<int32> Order;
		// The last index, equal to NumFloors, stands for the ground.
		for (int32 Index = 0; Index <= NumFloors; ++Index)
		{
			// Inserting each index at a random position, the end included, shuffles the list.
			Order.Insert(Index, Shuffle.RandHelper(Order.Num() + 1));
		}
		TArray<int32> Passing; // Others come and go, and change the tree.
		for (const int32 Index : Order)
		{
			const bool bIsGround = Index == NumFloors;
			Passing.Add(Scene.AddBody(One(FCollisionElement::Sphere(30)), FTransform(FVector(Shuffle.FRandRange(-900.f, 900.f), 0, 500)), Info(1000)));
			Scene.AddBody(bIsGround ? Ground : Slabs[Index % 2], bIsGround ? FTransform::Identity : GetPlace(Index), Info(Index + 1));
			if (Passing.Num() > 5)
			{
				Scene.RemoveBody(Passing[0]);
				Passing.RemoveAt(0);
			}
		}
		// The rest of the passing balls must be gone before the queries, or they could appear
		// among the answers.
		for (const int32 Body : Passing)
		{
			Scene.RemoveBody(Body);
		}

		std::vector<std::vector<uint32>> Found;
		// The same seed in each run, so the runs differ in the order of adding and not in the
		// questions.
		const FRandomStream Aims(SeedOf(9));
		const auto Ball = FCollisionGeometry::Make(FCollisionShape::MakeSphere(40));
		FSpatialFilter Through;
		// Lists the bodies behind a block too, so the order of all equal hits is compared and not
		// just the first.
		Through.bThroughBlocks = true;
		for (int32 Try = 0; Try < 400; ++Try)
		{
			// Odd tries aim from below at the common lower sides at 0, even ones from above at the
			// upper sides at 100.
			const FVector Target(Aims.FRandRange(-700.f, 700.f), Aims.FRandRange(-700.f, 700.f), Try % 2 ? 0 : 100);
			// The heights differ, so that rounding errors lead in all directions.
			const FVector Start = Target + FVector(Aims.FRandRange(-300.f, 300.f), Aims.FRandRange(-300.f, 300.f), Try % 2 ? -101 - Try : 101 + Try);
			// The target lies after a third of the way, so the line runs on through the slabs.
			const FVector End = Start + (Target - Start) * 3;
			std::vector<uint32>& Owners = Found.emplace_back();
			FSpatialHit Hit;
			// Owners start at 1, so 0 can stand for no hit.
			Owners.push_back(Scene.LineTraceSingle(Hit, Start, End, {}) ? Scene.GetInfo(Hit.Body).OwnerId : 0);
			Owners.push_back(Scene.SweepSingle(Hit, *Ball, Start, End, FQuat::Identity, FVector::OneVector, {}) ? Scene.GetInfo(Hit.Body).OwnerId : 0);
			TArray<FSpatialHit> Hits;
			Scene.LineTraceMulti(Hits, Start, End, Through);
			for (const FSpatialHit& Each : Hits)
			{
				Owners.push_back(Scene.GetInfo(Each.Body).OwnerId);
			}
			TArray<FSpatialOverlap> Overlaps;
			Scene.OverlapMulti(Overlaps, *Ball, FTransform(Target), {});
			for (const FSpatialOverlap& Each : Overlaps)
			{
				Owners.push_back(Scene.GetInfo(Each.Body).OwnerId);
			}
		}
		return Found;
	};
	const auto Expected = FindAll(1);
	// Only agreement between the orders is asked for. Which of the equal bodies comes first is
	// left to the scene.
	for (int32 Seed = 2; Seed < 8; ++Seed)
	{
		EXPECT_EQ(FindAll(Seed), Expected) << "with the seed " << Seed;
	}
}

TEST(Space, EqualBodiesAtOnePlaceComeInOrderOfAge)
{
	// Many bodies at one place, with removals in between, so that numbers are used again.
	FSpatialScene Scene;
	const auto Box = One(FCollisionElement::Box(FVector(10)));
	TArray<int32> Bodies;
	for (uint32 Owner = 1; Owner <= 40; ++Owner)
	{
		Bodies.Add(Scene.AddBody(Box, FTransform(FVector(100, 0, 0)), Info(Owner, Static, ESpatialResponse::Overlap)));
		if (Owner % 3 == 0)
		{
			// Removes one earlier body for every third added: owner 3 takes away Bodies[1], which
			// is owner 2. Of the 40 bodies 27 remain.
			Scene.RemoveBody(Bodies[Owner / 3]);
		}
	}
	TArray<FSpatialHit> Hits;
	Scene.LineTraceMulti(Hits, FVector(0, 0, 0), FVector(200, 0, 0), {});
	TArray<FSpatialOverlap> Overlaps;
	Scene.OverlapMulti(Overlaps, *One(FCollisionElement::Sphere(5)), FTransform(FVector(100, 0, 0)), {});
	ASSERT_EQ(Hits.Num(), Scene.Num());
	ASSERT_EQ(Overlaps.Num(), Scene.Num());
	for (int32 I = 1; I < Hits.Num(); ++I)
	{
		// Owners are numbered in the order of adding, so rising owners mean rising age order.
		// Sorting by body number would fail here, as later bodies take over freed numbers.
		EXPECT_LT(Scene.GetInfo(Hits[I - 1].Body).OwnerId, Scene.GetInfo(Hits[I].Body).OwnerId);
		EXPECT_LT(Scene.GetInfo(Overlaps[I - 1].Body).OwnerId, Scene.GetInfo(Overlaps[I].Body).OwnerId);
	}
}

namespace
{
	/** The same bodies without a tree and without the general method: every distance has its own formula. */
	struct FModelBody
	{
		int32 Kind; // 0 box, 1 sphere, 2 capsule, 3 hull of a box
		FTransform Place;
		FVector Size;

		// Distance from the point to the surface, in the units of the world. Spheres and capsules
		// give a negative value inside, boxes and hulls give 0.
		double Distance(const FVector& Point) const
		{
			// Only translation and rotation are undone. The scale goes to the size instead, so the
			// result needs no scaling back.
			const FVector P = Place.GetRotation().UnrotateVector(Point - Place.GetTranslation());
			const FVector S = Size * Place.GetScale3D();
			switch (Kind)
			{
			case 1: return P.Size() - S.X;
			// A capsule is all that lies within S.X of its middle line, whose half length is S.Z -
			// S.X. Clamping P.Z finds the nearest point on that line.
			case 2: return (P - FVector(0, 0, FMath::Clamp(P.Z, -(S.Z - S.X), S.Z - S.X))).Size() - S.X;
			// What sticks out beyond each half size, with negative parts set to 0. For half sizes
			// of 10 the point (13, 14, 0) leaves (3, 4, 0), a distance of 5.
			default: return (P.GetAbs() - S).ComponentMax(FVector::ZeroVector).Size();
			}
		}
		FCollisionElement Element() const
		{
			return Kind == 0 ? FCollisionElement::Box(Size)
				: Kind == 1  ? FCollisionElement::Sphere(Size.X)
				: Kind == 2  ? FCollisionElement::Capsule(Size.X, Size.Z)
							 : FCollisionElement::Convex(BoxHull(Size));
		}
		/** Marches by the distance itself: never too far. -1 without a hit. */
		double Sweep(double Radius, const FVector& Start, const FVector& End) const
		{
			// Divided by below, so Start and End must differ. The queries here are at least 1
			// long.
			const double Length = (End - Start).Size();
			for (double Way = 0; Way <= Length;)
			{
				// No part of the body is nearer than Gap, so a step of that length cannot pass it.
				// A ball of 10 heading straight for a sphere of 50, with 100 between the middles,
				// steps 40 and has arrived.
				const double Gap = Distance(Start + (End - Start) * (Way / Length)) - Radius;
				// On a slanted approach the steps shrink without ever reaching 0, so a tiny gap
				// counts as contact.
				if (Gap < 1e-8)
				{
					return Way;
				}
				Way += Gap;
			}
			return -1;
		}
	};

	// A scene and its model side by side. Model[I], Bodies[I] and the owner I + 1 belong together,
	// which is how a hit leads back to its formula.
	struct FRandomWorld
	{
		FSpatialScene Scene;
		std::vector<FModelBody> Model;
		std::vector<int32> Bodies;

		FRandomWorld(int32 Num, double Size, const FVector& Middle)
		{
			FRandomStream Random(SeedOf(11));
			for (int32 I = 0; I < Num; ++I)
			{
				Model.push_back(Draw(Random, I, Size, Middle));
				Bodies.push_back(Scene.AddBody(One(Model.back().Element()), Model.back().Place, Info((uint32)I + 1)));
			}
			for (int32 I = 0; I < Num; I += 3) // some move, some go and come back
			{
				// Draws a whole new body but takes over its place alone. Kind and size stay, so
				// the element in the scene still matches.
				const FModelBody New = Draw(Random, Model[I].Kind, Size, Middle);
				Model[I].Place = New.Place;
				// Number 0 is moved, 3 is removed and added again, 6 is moved, and so on. The
				// returning body keeps its owner but may get another number.
				if (I % 2 == 0)
				{
					Scene.MoveBody(Bodies[I], New.Place);
				}
				else
				{
					Scene.RemoveBody(Bodies[I]);
					Bodies[I] = Scene.AddBody(One(Model[I].Element()), New.Place, Info((uint32)I + 1));
				}
			}
		}
		static FModelBody Draw(FRandomStream& Random, int32 Kind, double Size, const FVector& Middle)
		{
			const double Thick = Random.FRandRange(20.f, 100.f);
			// Capsules get a half height of twice their radius and spheres one size on all axes.
			// Boxes and hulls are uneven.
			const FVector Extent = Kind % 4 == 2 ? FVector(Thick, Thick, Thick * 2)
				: Kind % 4 == 1                  ? FVector(Thick)
												 : FVector(Thick, Random.FRandRange(20.f, 300.f), Random.FRandRange(5.f, 100.f));
			// The scale is the same on all axes, as the model's formulas with a single radius need
			// it.
			return { Kind % 4,
				FTransform(FQuat(Random.VRand(), Random.FRandRange(-3.f, 3.f)),
					Middle + FVector(Random.FRandRange(-Size, Size), Random.FRandRange(-Size, Size), Random.FRandRange(-Size, Size)),
					FVector(Random.FRandRange(0.5f, 2.f))),
				Extent };
		}
	};
}

TEST(Space, RandomQueriesAgreeWithTheModel)
{
	for (const FVector& Middle : { FVector(0, 0, 0), FVector(400000, 400000, 0) })
	{
		FRandomWorld World(600, 3000, Middle);
		FRandomStream Random(SeedOf(12));
		int32 NumHits = 0, NumOverlaps = 0;
		for (int32 Query = 0; Query < 3000; ++Query)
		{
			const FVector Start = Middle + Random.VRand() * Random.FRandRange(0.f, 3000.f), End = Start + Random.VRand() * Random.FRandRange(1.f, 4000.f);
			// Even queries are lines, odd ones balls.
			const double Radius = Query % 2 == 0 ? 0 : Random.FRandRange(1.f, 80.f);
			double Nearest = -1;
			TArray<uint32> Around;
			for (size_t I = 0; I < World.Model.size(); ++I)
			{
				// Asks every body in turn, without a tree. The scene has to find the same nearest
				// one.
				const double Way = World.Model[I].Sweep(Radius, Start, End);
				if (Way >= 0 && (Nearest < 0 || Way < Nearest))
				{
					Nearest = Way;
				}
				if (World.Model[I].Distance(Start) <= Radius)
				{
					Around.Add((uint32)I + 1);
				}
			}
			// A ball without a radius turns the overlap below into the question of which bodies
			// contain the start.
			const auto Ball = One(FCollisionElement::Sphere(Radius));
			FSpatialHit Hit;
			const bool bHit = Radius == 0 ? World.Scene.LineTraceSingle(Hit, Start, End, {})
										  : World.Scene.SweepSingle(Hit, *Ball, Start, End, FQuat::Identity, FVector::OneVector, {});
			ASSERT_EQ(bHit, Nearest >= 0) << Query;
			if (bHit)
			{
				++NumHits;
				ASSERT_NEAR(Hit.Time * (End - Start).Size(), Nearest, 0.01) << Query;
				const FModelBody& Body = World.Model[World.Scene.GetInfo(Hit.Body).OwnerId - 1];
				// On contact the ball's middle is Radius away from the body. A ball that began
				// inside has not moved, so its distance is still that at the start.
				ASSERT_NEAR(Body.Distance(Hit.Location), Hit.bStartPenetrating ? Body.Distance(Start) : Radius, 0.01) << Query;
				if (!Hit.bStartPenetrating)
				{
					ASSERT_NEAR(Body.Distance(Hit.ImpactPoint), 0, 0.01) << Query;
					// A ball that only grazes the body touches it a little beside the point.
					ASSERT_TRUE((Hit.ImpactPoint + Hit.Normal * Radius).Equals(Hit.Location, 0.1)) << Query;
					// The surface must face against the movement; the small allowance is for
					// rounding.
					ASSERT_LE(Hit.Normal | (End - Start), 1e-6) << Query;
				}
				else if (Radius > 0)
				{
					// Pushed out by the depth, it is free, and no shorter way is.
					ASSERT_GT(Body.Distance(Start + Hit.Normal * (Hit.PenetrationDepth + 0.01)), Radius) << Query;
					ASSERT_LT(Body.Distance(Start + Hit.Normal * (Hit.PenetrationDepth - 0.01)), Radius) << Query;
				}
			}
			TArray<FSpatialOverlap> Overlaps;
			World.Scene.OverlapMulti(Overlaps, *Ball, FTransform(Start), {});
			TArray<uint32> Found;
			for (const FSpatialOverlap& Overlap : Overlaps)
			{
				Found.Add(World.Scene.GetInfo(Overlap.Body).OwnerId);
			}
			Found.Sort();
			// Around was filled with rising owners, so sorting Found makes the two comparable.
			ASSERT_EQ(Found, Around) << Query;
			NumOverlaps += Found.Num();
		}
		// Keeps the comparison from succeeding on queries that hardly ever meet anything.
		EXPECT_GT(NumHits, 500);
		EXPECT_GT(NumOverlaps, 10);
	}
}

TEST(Space, BoxesMeetAsTheirAxesTell)
{
	// Two boxes are apart where one of fifteen axes tells them apart.
	const auto Apart = [](const FTransform& A, const FVector& SizeA, const FTransform& B, const FVector& SizeB)
	{
		FVector Axes[15];
		for (int32 I = 0; I < 3; ++I)
		{
			// EAxis counts from X = 1.
			Axes[I] = A.GetUnitAxis((EAxis::Type)(I + 1));
			Axes[3 + I] = B.GetUnitAxis((EAxis::Type)(I + 1));
		}
		for (int32 I = 0; I < 9; ++I)
		{
			// Unit length makes gaps on different axes comparable. Parallel edges give a zero
			// vector, which the loop below skips.
			Axes[6 + I] = (Axes[I / 3] ^ Axes[3 + I % 3]).GetSafeNormal();
		}
		double Gap = -1e9;
		for (const FVector& Axis : Axes)
		{
			if (!Axis.IsZero())
			{
				double Reach = 0;
				for (int32 I = 0; I < 3; ++I)
				{
					// Adds up how far both boxes reach along the axis. With middles 150 apart,
					// reaches of 100 and 40 leave a gap of 10, while 100 and 70 give -20.
					Reach += std::fabs(Axes[I] | Axis) * SizeA[I] + std::fabs(Axes[3 + I] | Axis) * SizeB[I];
				}
				Gap = FMath::Max(Gap, std::fabs((A.GetTranslation() - B.GetTranslation()) | Axis) - Reach);
			}
		}
		return Gap;
	};
	FRandomStream Random(SeedOf(8));
	int32 Meetings = 0;
	for (int32 I = 0; I < 5000; ++I)
	{
		const FVector SizeA(Random.FRandRange(0.f, 100.f), Random.FRandRange(1.f, 100.f), Random.FRandRange(1.f, 300.f)), SizeB(Random.FRandRange(1.f, 100.f));
		const FTransform A(FQuat(Random.VRand(), Random.FRandRange(-3.f, 3.f))),
			B(FQuat(Random.VRand(), Random.FRandRange(-3.f, 3.f)), Random.VRand() * Random.FRandRange(0.f, 400.f));
		FSpatialScene Scene;
		// Odd rounds use a box, which may be almost flat. The hull gets at least 1 on each side,
		// because points in one plane make no hull.
		Scene.AddBody(One(I % 2 ? FCollisionElement::Box(SizeA) : FCollisionElement::Convex(BoxHull(SizeA.ComponentMax(FVector(1))))), A, Info(1));
		const double Gap = Apart(A, I % 2 ? SizeA : SizeA.ComponentMax(FVector(1)), B, SizeB);
		const bool bMeet = Scene.OverlapAny(*One(FCollisionElement::Box(SizeB)), B, {}, true);
		ASSERT_EQ(bMeet, Gap <= 0) << I << " " << Gap;
		Meetings += bMeet;

		FSpatialHit Hit;
		// The sweep is there for its depth, which the overlap does not tell. It starts at B's own
		// place, so a penetrating start describes the very overlap measured by Gap.
		if (bMeet
			&& Scene.SweepSingle(
				Hit, *One(FCollisionElement::Box(SizeB)), B.GetTranslation(), B.GetTranslation() + FVector(1, 0, 0), B.GetRotation(), FVector::OneVector, {})
			&& Hit.bStartPenetrating)
		{
			ASSERT_NEAR(Hit.PenetrationDepth, -Gap, 1e-6) << I;
		}
	}
	// Both outcomes must be frequent, or a constant answer could go unnoticed.
	EXPECT_GT(Meetings, 500);
	EXPECT_LT(Meetings, 4500);
}

TEST(Space, EightThreadsGetTheAnswersOfOne)
{
	// Constant, so the threads share it through const queries alone and need no lock.
	const FRandomWorld World(3000, 5000, FVector::ZeroVector);
	const auto Ask = [&World](int32 Query)
	{
		// A stream of its own, seeded by the query's number, makes the answer independent of the
		// thread and of what was asked before.
		FRandomStream Random(SeedOf(Query));
		const FVector Start = Random.VRand() * 5000, End = Random.VRand() * 5000;
		std::vector<double> Answer;
		TArray<FSpatialHit> Hits;
		FSpatialFilter Filter;
		Filter.Kind = FSpatialFilter::ByObjectType;
		// Bit 0 selects the type Static, which Info gives to all bodies of this world.
		Filter.ObjectTypes = 1;
		World.Scene.LineTraceMulti(Hits, Start, End, Filter);
		FSpatialHit Hit;
		World.Scene.SweepSingle(Hit, *One(FCollisionElement::Capsule(40, 90)), Start, End, FQuat::Identity, FVector::OneVector, {});
		Hits.Add(Hit);
		for (const FSpatialHit& Each : Hits)
		{
			Answer.push_back(Each.Body);
			Answer.push_back(Each.Time);
		}
		TArray<FSpatialOverlap> Overlaps;
		World.Scene.OverlapMulti(Overlaps, *One(FCollisionElement::Sphere(500)), FTransform(Start), {});
		for (const FSpatialOverlap& Overlap : Overlaps)
		{
			Answer.push_back(Overlap.Body);
		}
		return Answer;
	};
	constexpr int32 NumQueries = 4000;
	// Sized in advance, so each thread writes to elements of its own and the vectors never
	// reallocate while they run.
	std::vector<std::vector<double>> Alone(NumQueries), Together(NumQueries);
	for (int32 Query = 0; Query < NumQueries; ++Query)
	{
		Alone[Query] = Ask(Query);
	}
	std::vector<std::thread> Threads;
	for (int32 Thread = 0; Thread < 8; ++Thread)
	{
		Threads.emplace_back(
			[&, Thread]
			{
				// Deals the queries out in turn: thread 3 takes 3, 11, 19 and so on.
				for (int32 Query = Thread; Query < NumQueries; Query += 8)
				{
					Together[Query] = Ask(Query);
				}
			});
	}
	for (std::thread& Thread : Threads)
	{
		// All results must be written before they are compared.
		Thread.join();
	}
	// Compared without tolerance: the same calculation has to give the same bits on every thread.
	EXPECT_EQ(Alone, Together);
}

TEST(Space, RefusesWhatIsNoPlace)
{
	FSpatialScene Scene;
	const auto Box = One(FCollisionElement::Box(FVector(10)));
	const double Nan = std::numeric_limits<double>::quiet_NaN();
	// A place that is not a number gets no body at all, which INDEX_NONE tells the caller.
	EXPECT_EQ(Scene.AddBody(Box, FTransform(FVector(Nan, 0, 0)), Info(1)), INDEX_NONE);
	const int32 Body = Scene.AddBody(Box, FTransform(FVector(50, 0, 0)), Info(1));
	// Must leave the body at its old place; the trace along X below still finds it at 50.
	Scene.MoveBody(Body, FTransform(FVector(0, Nan, 0)));
	FSpatialHit Hit;
	EXPECT_FALSE(Scene.LineTraceSingle(Hit, FVector(0, 0, Nan), FVector(100, 0, 0), {}));
	EXPECT_TRUE(Scene.LineTraceSingle(Hit, FVector(0, 0, 0), FVector(100, 0, 0), {}));
	EXPECT_FALSE(Scene.LineTraceSingle(Hit, FVector(0, 0, 0), FVector(0, 0, 0), {}));
	// Four points in one plane enclose no volume, so no hull is made.
	EXPECT_EQ(FConvexHull::Make(TArray<FVector>{ FVector(0, 0, 0), FVector(1, 0, 0), FVector(0, 1, 0), FVector(1, 1, 0) }), nullptr);
}
