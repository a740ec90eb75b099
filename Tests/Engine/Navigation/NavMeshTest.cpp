/*
 * Builds small scenes on the fixture's floor and checks the navigation mesh by asking it for
 * ground, paths, raycasts and random points. A test opens a world, places boxes with Block, and
 * then calls Invoke, which registers an invoker and builds the mesh at once. A change after that
 * reaches the mesh only as the world ticks, so FinishBuilding or Advance must come before the next
 * query. Places are offsets from Site in centimetres and box sizes are in metres. PathLength
 * answers in metres, but a path's own GetLength answers in centimetres.
 */
#include "AI/KRNavArea.h"
#include "DryFeetFilter.h"
#include "NavModifierComponent.h"
#include "NavigationFixture.h"
#include "World/KRWaterVolume.h"
#include "SeedOf.h"

class NavMesh : public FNavigationFixture
{};

TEST_F(NavMesh, TilesExistOnlyNearTheInvokersOfAnAgent)
{
	FTestWorld& World = Open();
	// The floor is there, but no invoker yet, so the count starts from zero.
	EXPECT_EQ(Mesh(World).GetNavMeshTilesCount(), 0);
	// Starts with no agent selected and adds the one of the Default mesh. The check that the
	// Critter mesh stays empty depends on this, since Invoke otherwise passes a selector for all
	// agents.
	FNavAgentSelector OnlyDefault(0);
	OnlyDefault.Set(Navigation(World).GetSupportedAgentIndex(&Mesh(World)));
	AActor* const Invoker = Invoke(World, FVector::ZeroVector, 1500.f, OnlyDefault);

	EXPECT_TRUE(HasGround(World, FVector(1400, 0, 0)));
	// Invoke adds 1000 to the radius for removal, so 2700 lies beyond both the 1500 and the 2500.
	EXPECT_FALSE(HasGround(World, FVector(2700, 0, 0)));
	EXPECT_TRUE(Mesh(World).HasCompleteDataInRadius(Site, 1500.0));
	EXPECT_FALSE(Mesh(World).HasCompleteDataInRadius(Site, 3500.0));
	EXPECT_EQ(Mesh(World, TEXT("Critter")).GetNavMeshTilesCount(), 0);

	// Tiles stay as far as the removal radius, and no farther.
	Invoker->SetActorLocation(Invoker->GetActorLocation() + FVector(900, 0, 0));
	Advance(3.0);
	// The invoker is now at X = 900, so this point is 2300 away: too far for a new tile, but
	// within the 2500 at which tiles are kept.
	EXPECT_TRUE(HasGround(World, FVector(-1400, 0, 0)));
	Invoker->SetActorLocation(Invoker->GetActorLocation() + FVector(1600, 0, 0));
	Advance(3.0);
	// From X = 2500 the point is 3900 away and loses its tile, while the point at 2700 is only 200
	// away and gains one.
	EXPECT_FALSE(HasGround(World, FVector(-1400, 0, 0)));
	EXPECT_TRUE(HasGround(World, FVector(2700, 0, 0)));

	Invoker->Destroy();
	Advance(3.0);
	EXPECT_EQ(Mesh(World).GetNavMeshTilesCount(), 0);
}

TEST_F(NavMesh, InvokersShareTheTilesIfThereAreNotEnough)
{
	FTestWorld& World = Open();
	FRecastNavMeshGenerationProperties Properties = Mesh(World).NavMeshGenerationProperties;
	// The limit must be set before the invokers come, because Invoke builds at once.
	Properties.TilePoolSize = 16;
	Mesh(World).UpdateGenerationProperties(Properties);
	Invoke(World, FVector(-2000, -2000, 0), 2000.f);
	Invoke(World, FVector(2000, 2000, 0), 2000.f);
	// The two centres are about 5660 apart and the radii are 2000, so the circles do not overlap.
	// The pool is used up, yet neither invoker may take it all: both centres must have ground.
	EXPECT_EQ(Mesh(World).GetNavMeshTilesCount(), 16);
	EXPECT_TRUE(HasGround(World, FVector(-2000, -2000, 0)));
	EXPECT_TRUE(HasGround(World, FVector(2000, 2000, 0)));
}

TEST_F(NavMesh, PathsFollowTheWallsThatAreBuiltAndTornDown)
{
	FTestWorld& World = Open();
	Invoke(World);
	const FVector From(-500, 0, 0);
	const FVector To(500, 0, 0);
	EXPECT_NEAR(PathLength(World, From, To), 10.0, 0.2);
	// This path object is kept across the change, to see that building the wall marks it as out of
	// date.
	const FNavPathSharedPtr Straight = FindPath(World, From, To).Path;
	EXPECT_TRUE(Straight->IsUpToDate());

	AActor* const Wall = Block(World, FVector(0, 0, 150), FVector(0.1, 12, 3));
	FinishBuilding(World);
	EXPECT_FALSE(Straight->IsUpToDate());
	// The wall reaches from Y = -600 to 600. Around its end the way is at least 2 * sqrt(500² +
	// 600²) = 1562 cm, or 15.6 m.
	EXPECT_GT(PathLength(World, From, To), 15.5);
	FVector Last;
	EXPECT_TRUE(Mesh(World).Raycast(Site + From, Site + To, Last));
	// The ray ends where the walkable ground ends. That is short of the wall's face at X = -5,
	// because the mesh keeps the agent's radius away from walls.
	EXPECT_NEAR(Last.X, -70, 25);

	Wall->Destroy();
	FinishBuilding(World);
	EXPECT_NEAR(PathLength(World, From, To), 10.0, 0.2);
	EXPECT_FALSE(Mesh(World).Raycast(Site + From, Site + To, Last));
}

TEST_F(NavMesh, EachAgentGoesOnlyWhereItsBodyFits)
{
	FTestWorld& World = Open();
	// Rooms in a row along Y. What leads into each of them differs.
	struct FRoom
	{
		const char* Way;
		double DoorWidth;
		// The height in centimetres at which the beam over the opening begins.
		double DoorHeight;
		// The height of a raised floor that fills the room; 0 leaves the room level with the
		// outside.
		double Step;
		// Whether the Default agent gets in. The next field says the same for Elite.
		bool bSmall;
		bool bLarge;
	};
	const FRoom Rooms[] = {
		{ "a gate", 600, 600, 0, true, true },
		{ "a door", 200, 600, 0, true, false },
		{ "a low gate", 600, 230, 0, true, false },
		{ "a step", 600, 600, 30, true, true },
		{ "a ledge", 600, 600, 90, false, false },
	};
	double Y = -2400;
	for (const FRoom& Room : Rooms)
	{
		// The width of the wall on either side of the opening. A door of 200 leaves 400 on both
		// sides, so the walls span Y - 500 to Y - 100 and Y + 100 to Y + 500.
		const double Side = (1000 - Room.DoorWidth) / 2;
		Block(World, FVector(0, Y - 500 + Side / 2, 500), FVector(0.3, Side / 100, 10));
		Block(World, FVector(0, Y + 500 - Side / 2, 500), FVector(0.3, Side / 100, 10));
		// The beam is 500 high and its centre is 250 above the opening, so its lower edge is
		// exactly at DoorHeight.
		Block(World, FVector(0, Y, Room.DoorHeight + 250), FVector(0.3, 10, 5));
		// Two side walls and a back wall close the room, which leaves the opening at X = 0 as the
		// only way in.
		Block(World, FVector(500, Y + 500, 500), FVector(10, 0.3, 10));
		Block(World, FVector(500, Y - 500, 500), FVector(10, 0.3, 10));
		Block(World, FVector(1000, Y, 500), FVector(0.3, 10, 10));
		if (Room.Step > 0)
		{
			Block(World, FVector(500, Y, Room.Step / 2), FVector(10, 10, Room.Step / 100));
		}
		Y += 1200;
	}
	Invoke(World, FVector::ZeroVector, 4000.f);
	Y = -2400;
	for (const FRoom& Room : Rooms)
	{
		// The goal is on top of the raised floor, not inside it.
		const FVector Inside(500, Y, Room.Step);
		// PathLength refuses partial paths and gives -1 without a full one, so a positive length
		// means that the agent gets in.
		EXPECT_EQ(PathLength(World, FVector(-600, 0, 0), Inside) > 0.0, Room.bSmall) << Room.Way;
		EXPECT_EQ(PathLength(World, FVector(-600, 0, 0), Inside, TEXT("Elite")) > 0.0, Room.bLarge) << Room.Way;
		Y += 1200;
	}
}

TEST_F(NavMesh, RampsAreGroundUpToTheSteepestSlope)
{
	FTestWorld& World = Open();
	for (const auto& [Y, Angle, bIsGround] : { std::tuple(-1000.0, 30.0, true), { 1000.0, 60.0, false } })
	{
		Block(World, FVector(0, Y, 0), FVector(12, 6, 0.2), FRotator(Angle, 0, 0));
	}
	Invoke(World);
	// At 30 degrees the ramp's surface at X = 300 is about 185 high, and at 60 degrees it is about
	// 280 high at X = 150. HasGround searches only 50 up and down, so the flat floor below cannot
	// answer for a ramp.
	EXPECT_TRUE(HasGround(World, FVector(300, -1000, 180)));
	EXPECT_FALSE(HasGround(World, FVector(150, 1000, 270)));
}

TEST_F(NavMesh, AnUnreachableGoalGivesAPartialPathOnlyWhereThatIsAllowed)
{
	FTestWorld& World = Open();
	Block(World, FVector(1000, 0, 200), FVector(6, 6, 4));
	Invoke(World);
	const FVector Roof(1000, 0, 400);
	// The roof must be ground itself. Otherwise the search would fail for lack of a goal and not
	// for lack of a way.
	ASSERT_TRUE(HasGround(World, Roof));

	const FPathFindingResult Partial = FindPath(World, FVector::ZeroVector, Roof);
	ASSERT_TRUE(Partial.IsSuccessful());
	EXPECT_TRUE(Partial.IsPartial());
	// The partial path ends on the floor beside the box, 400 below the goal.
	EXPECT_NEAR(Partial.Path->GetEndLocation().Z, Site.Z, 20);
	EXPECT_EQ(PathLength(World, FVector::ZeroVector, Roof), -1.0);
	EXPECT_FALSE(FindPath(World, FVector::ZeroVector, FVector(9000, 0, 0)).IsSuccessful()) << "There is no ground at the goal.";
}

TEST_F(NavMesh, RandomPointsAreWithinTheRadiusAndReachable)
{
	FTestWorld& World = Open();
	Block(World, FVector(400, 0, 100), FVector(0.3, 60, 2)); // cuts the floor in two
	Invoke(World);
	double Farthest = 0.0;
	for (int32 Try = 0; Try < 200; ++Try)
	{
		FNavLocation Point;
		ASSERT_TRUE(Mesh(World).GetRandomReachablePointInRadius(Site, 800.f, Point));
		EXPECT_LE(FVector::Dist2D(Point.Location, Site), 801.0);
		// Points behind the wall are within the radius too, but no way leads to them.
		EXPECT_LT(Point.Location.X, 400.0);
		Farthest = FMath::Max(Farthest, FVector::Dist2D(Point.Location, Site));
	}
	// Without this, a function that returned the centre each time would pass.
	EXPECT_GT(Farthest, 600.0);
	FNavLocation Nowhere;
	EXPECT_FALSE(Mesh(World).GetRandomReachablePointInRadius(Site + FVector(0, 0, 2000), 800.f, Nowhere));
}

TEST_F(NavMesh, AreasChangeThePathAndFiltersChangeTheAreas)
{
	FTestWorld& World = Open();
	AActor* const Marsh = Block(World, FVector(0, 0, 50), FVector(4, 16, 1));
	// The box must not block, or it would cut a hole into the mesh instead of marking the ground
	// inside it.
	Marsh->FindComponentByClass<UBoxComponent>()->SetCollisionProfileName(TEXT("OverlapAll"));
	UNavModifierComponent* const Modifier = NewObject<UNavModifierComponent>(Marsh);
	Modifier->AreaClass = UNavArea_Obstacle::StaticClass();
	Modifier->RegisterComponent();
	Invoke(World);
	const FVector From(-500, 0, 0);
	const FVector To(500, 0, 0);
	// The marsh spans 400 by 1600, so the way around its corners takes about 21 m against 10 m
	// straight through.
	EXPECT_GT(PathLength(World, From, To), 15.0) << "Nobody wades while there is a way around.";
	// A goal inside the marsh is still reached by the straight way, because the area is costly but
	// not closed.
	EXPECT_NEAR(PathLength(World, From, FVector::ZeroVector), 5.0, 0.2);

	FNavigationQueryFilter Filter = *Mesh(World).GetDefaultQueryFilter();
	const uint8 Area = Mesh(World).GetAreaID(UNavArea_Obstacle::StaticClass());
	// At a cost of 1 the marsh counts by its plain length, and the straight way of 1000 cm wins.
	Filter.SetAreaCost(Area, 1.f);
	const auto FindLength = [&]
	{
		const FPathFindingQuery Query(nullptr, Mesh(World), Site + From, Site + To, MakeShared<FNavigationQueryFilter>(Filter));
		return Navigation(World).FindPathSync(Query).Path->GetLength();
	};
	EXPECT_NEAR(FindLength(), 1000.0, 20.0);

	const auto CanReachMarsh = [&](TSubclassOf<UNavigationQueryFilter> FilterClass)
	{
		const FPathFindingQuery Query(nullptr, Mesh(World), Site + From, Site, UNavigationQueryFilter::GetQueryFilter(Mesh(World), FilterClass));
		return Navigation(World).TestPathSync(Query);
	};
	EXPECT_TRUE(CanReachMarsh(nullptr));
	EXPECT_FALSE(CanReachMarsh(UDryFeetFilter::StaticClass())) << "The goal lies in the marsh.";

	// The null area takes the ground away altogether, where the obstacle area only made it dear.
	Modifier->SetAreaClass(UNavArea_Null::StaticClass());
	FinishBuilding(World);
	EXPECT_FALSE(HasGround(World, FVector::ZeroVector));
	Marsh->Destroy();
	FinishBuilding(World);
	EXPECT_NEAR(PathLength(World, From, To), 10.0, 0.2);
}

TEST_F(NavMesh, TheGroundUnderWaterIsAnAreaOfItsOwn)
{
	FTestWorld& World = Open();
	Invoke(World);
	const auto FindLengthOfDryPath = [&]
	{
		// The volume has just been spawned or destroyed when this is called, so the mesh must
		// catch up before the search.
		FinishBuilding(World);
		FNavigationQueryFilter Filter = *Mesh(World).GetDefaultQueryFilter();
		// A metre of water now costs as much as 100 metres of dry ground, so a detour shows that
		// the ground is marked as water.
		Filter.SetAreaCost(Mesh(World).GetAreaID(UKRNavArea_Water::StaticClass()), 100.f);
		const FPathFindingQuery Query(nullptr, Mesh(World), Site + FVector(-500, 0, 0), Site + FVector(500, 0, 0), MakeShared<FNavigationQueryFilter>(Filter));
		return Navigation(World).FindPathSync(Query).Path->GetLength();
	};
	EXPECT_NEAR(FindLengthOfDryPath(), 1000.0, 20.0);
	AKRWaterVolume* const Ford = World->SpawnActor<AKRWaterVolume>(AKRWaterVolume::StaticClass(), FTransform(FQuat::Identity, Site, FVector(1, 8, 1)));
	EXPECT_GT(FindLengthOfDryPath(), 1500.0);
	Ford->Destroy();
	EXPECT_NEAR(FindLengthOfDryPath(), 1000.0, 20.0);
}

TEST_F(NavMesh, TheMeshDependsOnTheWorldAndNotOnItsHistory)
{
	// The same blocks, spawned in opposite orders, one world at once and the other around a wandering invoker.
	FTestWorld& First = Open();
	FTestWorld& Second = Open();
	FRandomStream Random(SeedOf(7));
	std::vector<std::tuple<FVector, FVector, FRotator>> Blocks;
	for (int32 Index = 0; Index < 60; ++Index)
	{
		Blocks.emplace_back(FVector(Random.FRandRange(-1500.0, 1500.0), Random.FRandRange(-1500.0, 1500.0), Random.FRandRange(0.0, 200.0)),
			FVector(Random.FRandRange(0.5, 4.0), Random.FRandRange(0.5, 4.0), Random.FRandRange(0.2, 3.0)), FRotator(0, Random.FRandRange(0.0, 90.0), 0));
	}
	// This invoker covers only a corner of the field, so the second world builds and rebuilds part
	// of its mesh while the blocks appear.
	AActor* const Wanderer = Invoke(Second, FVector(1500, 1500, 0), 1000.f);
	for (int32 Index = 0; Index < int32(Blocks.size()); ++Index)
	{
		const auto& [Center, Size, Rotation] = Blocks[Index];
		Block(First, Center, Size, Rotation);
		// Counts from the end: while the first world gets block 0, the second gets block 59.
		const auto& [OtherCenter, OtherSize, OtherRotation] = Blocks[Blocks.size() - 1 - Index];
		Block(Second, OtherCenter, OtherSize, OtherRotation);
		Tick();
	}
	Invoke(First, FVector::ZeroVector, 2500.f);
	// Widens the invoker in place. The far corner of the field is 4243 away from it horizontally,
	// so 4500 covers all points that are compared below.
	UNavigationSystemV1::RegisterNavigationInvoker(*Wanderer, 4500.f, 4500.f);
	Tick();
	FinishBuilding(Second);

	int32 NumGround = 0;
	for (int32 Index = 0; Index < 2000; ++Index)
	{
		const FVector Point = Site + FVector(Random.FRandRange(-1500.0, 1500.0), Random.FRandRange(-1500.0, 1500.0), Random.FRandRange(0.0, 400.0));
		FNavLocation Ground[2];
		const bool bFound = Mesh(First).ProjectPoint(Point, Ground[0], FVector(20, 20, 100));
		ASSERT_EQ(bFound, Mesh(Second).ProjectPoint(Point, Ground[1], FVector(20, 20, 100))) << Point.X << " " << Point.Y << " " << Point.Z;
		ASSERT_EQ(Ground[0].Location, Ground[1].Location);
		NumGround += bFound;
	}
	// Two meshes without any ground would agree as well, so enough of the points must hit.
	EXPECT_GT(NumGround, 200);
}
