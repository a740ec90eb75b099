/*
 * Checks how a truck path keeps its points, times, stops, fuel figures, conflicts and map drawing.
 * The tests lay a ring of points, question the path or the vehicle subsystem, and compare the
 * answers with ones worked out by other means: a plain array, arithmetic on known distances, or a
 * search through all samples. Times, fuel figures and map points are read after CreatePath.
 * Samples and conflicts are read after UpdateTargetList for each path and then one
 * UpdateTargetPoints, because a conflict can join points of different paths.
 */
#include "Algo/AllOf.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildings.h"
#include "Components/SplineComponent.h"
#include "FindActor.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Representation/KRActorRepresentation.h"
#include "Resources/KRItemDescriptor.h"
#include "TruckPaths.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "SeedOf.h"

namespace
{
	class Paths : public FBuildingFixture
	{
	protected:
		// Members are initialised in the order of their declaration, so the world has to stand
		// above the subsystem that is fetched from it.
		FTestWorld& Server = Open();
		AKRVehicleSubsystem& Vehicles = *AKRVehicleSubsystem::Get(Server.Get());
	};

	// Scans the whole array, so that it can serve as a plain reference. For an empty array it
	// returns 1e30, which is more than any sum of vehicle widths here, so a point without samples
	// conflicts with nothing.
	double MinDistance(const TArray<FVector>& A, const FVector& B)
	{
		double Min = 1e30;
		for (const FVector& Each : A)
		{
			Min = FMath::Min(Min, FVector::Dist(Each, B));
		}
		return Min;
	}
}

TEST_F(Paths, EditsAgreeWithAnArray)
{
	AKRDrivingTargetList* const Path = LayPath(Server, {});
	TArray<AKRTargetPoint*> Model;
	FRandomStream Random(SeedOf(7));
	for (int32 Step = 0; Step < 300; ++Step)
	{
		// An empty model forces an insertion, so the removal below has at least one index to draw.
		// As insertions are a little more likely, the list grows by about 0.1 points a step, to
		// some 30 points after 300 steps.
		if (Model.IsEmpty() || Random.FRand() < 0.55f)
		{
			AKRTargetPoint* const Point = Server->SpawnActor<AKRTargetPoint>();
			// The value -1 stands for "after nothing" and is passed as null, which has to append
			// the point at the end. Otherwise 2, for example, puts the new point at index 3. With
			// an empty model the range is -1 to -1.
			const int32 After = Random.RandRange(-1, Model.Num() - 1);
			Path->InsertItem(Point, After < 0 ? nullptr : Model[After]);
			Model.Insert(Point, After < 0 ? Model.Num() : After + 1);
		}
		else
		{
			const int32 Index = Random.RandRange(0, Model.Num() - 1);
			Path->RemoveItem(Model[Index]);
			// Removing a point from its path also destroys the actor. The model still holds the
			// pointer here, so this has to be asked before RemoveAt.
			EXPECT_FALSE(IsValid(Model[Index]));
			Model.RemoveAt(Index);
		}

		const int32 Num = Model.Num();
		// These are assertions because each step builds on the last one: after a first difference,
		// all later ones would tell nothing new.
		ASSERT_EQ(PointsOf(*Path), Model);
		ASSERT_EQ(Path->IsComplete(), Num > 0);
		ASSERT_EQ(Path->GetLast(), Num ? Model.Last() : nullptr);
		const int32 Index = Num ? Random.RandRange(0, Num - 1) : 0;
		ASSERT_EQ(Path->FindTargetByIndex(Index), Num ? Model[Index] : nullptr);
		if (Num)
		{
			ASSERT_EQ(Path->FindTargetIndex(Model[Index]), Index);
			// The path is a ring. With 4 points, the next of index 3 is 4 % 4 = 0, and the
			// previous of index 0 is (0 + 4 - 1) % 4 = 3. Adding Num first keeps the remainder
			// from being negative. A single point is its own neighbour on both sides.
			ASSERT_EQ(Path->GetNextTarget(Model[Index]), Model[(Index + 1) % Num]);
			ASSERT_EQ(Path->FindPreviousTarget(Model[Index]), Model[(Index + Num - 1) % Num]);
		}
	}
	// A point that belongs to no path must survive the attempt to remove it, unlike a member,
	// which is destroyed.
	AKRTargetPoint* const Stranger = Server->SpawnActor<AKRTargetPoint>();
	Path->RemoveItem(Stranger);
	EXPECT_TRUE(IsValid(Stranger));
	EXPECT_EQ(Path->FindTargetIndex(Stranger), INDEX_NONE);
	EXPECT_EQ(Path->FindPreviousTarget(Stranger), nullptr);
}

TEST_F(Paths, TheTimetableFollowsFromDistancesAndSpeeds)
{
	// The segments away from the closing one are straight, so their lengths are known.
	AKRDrivingTargetList* const Path = LayPath(Server,
		{ { FVector(0, 0, 0), 36 }, { FVector(1000, 0, 0), 72 }, { FVector(2000, 0, 0), 0 }, { FVector(3000, 0, 0), 1, 5.f }, { FVector(4000, 0, 0), 36 },
			{ FVector(5000, 0, 0), 36 }, { FVector(6000, 0, 0), 36 } });
	Path->CreatePath();
	ASSERT_TRUE(Path->GetPath());
	// Seven targets give ten spline points. Key 7 is back at the first target, as checked below,
	// so the curve goes on beyond the closed lap.
	EXPECT_EQ(Path->GetPath()->GetNumberOfSplinePoints(), 10);
	const TArray<AKRTargetPoint*> Points = PointsOf(*Path);
	// A speed in km/h divided by 0.036 gives units per second, and half a km/h is added first: 36
	// becomes 36.5 / 0.036, about 1013.9.
	const double Kmh36 = 36.5 / 0.036, Kmh72 = 72.5 / 0.036, Kmh0 = 0.5 / 0.036, Kmh1 = 1.5 / 0.036;
	// The expected speed on a segment is the mean of the speeds at its two ends. Between the
	// points of 0 and 1 km/h that would be about 27.8 units per second, and 500 is expected
	// instead, so that a segment between two slow points does not take half a minute.
	const double Speeds[] = { (Kmh72 + Kmh0) / 2, 500.0, (Kmh1 + Kmh36) / 2 };
	// The segments before the third point are not recomputed. Their time is taken over from the
	// path, and the loop then adds distance / speed for each segment that follows.
	double Time = Points[2]->GetCachedTimeToPrevious();
	for (int32 Index = 2; Index < 5; ++Index)
	{
		EXPECT_NEAR(Points[Index]->GetCachedTargetDistance(), 1000.0, 30.0);
		EXPECT_NEAR(Points[Index]->GetCachedTimeToPrevious(), Time, 1e-3);
		EXPECT_EQ(Points[Index]->GetCachedPreviousKey(), Index - 1.f);
		Time += Points[Index]->GetCachedTargetDistance() / Speeds[Index - 2];
	}
	// The segment that leads to the first point is the closing one, which starts at the seventh
	// point, key 6. It comes last in the timetable, so its start plus its duration is the time of
	// the whole lap.
	EXPECT_EQ(Points[0]->GetCachedPreviousKey(), 6.f);
	EXPECT_NEAR(Points[0]->GetCachedTimeToPrevious() + Points[0]->GetCachedTargetTime(), Path->GetPathTime(), 1e-3);
	// Both ends of the lap have to meet at the first target. The curve runs 130 units above the
	// points.
	for (const float Key : { 0.f, 7.f })
	{
		EXPECT_TRUE(Path->GetPath()->GetLocationAtSplineInputKey(Key, ESplineCoordinateSpace::World).Equals(FVector(0, 0, 130), 0.01)) << Key;
	}

	// The truck burns 10 units per second. A lap has stops of 3 and of 5 seconds.
	UClass* const Peat = LoadContentClass(TEXT("Generators/Desc_Peat"));
	// Fuel burns while the truck drives and not while it waits. The amount therefore comes from
	// the path time alone, whereas the rate spreads it over the path time plus 8 seconds of stops.
	const float Items = 10.f * Path->GetPathTime() / UKRItemDescriptor::GetEnergyValue(Peat);
	EXPECT_NEAR(Path->CalculatePathFuelConsumption(Peat), Items, 1e-3);
	EXPECT_NEAR(Path->CalculateFuelConsumptionRate(Peat), Items / (Path->GetPathTime() + 8.f), 1e-4);
	EXPECT_EQ(Path->CalculatePathFuelConsumption(LoadContentClass(TEXT("Items/Desc_Clay"))), 0.f);

	// A path of one point has no way to cover, so its time is zero, and the rates have to be zero
	// too instead of the result of a division by nothing.
	AKRDrivingTargetList* const Point = LayPath(Server, { { FVector(0, 9000, 0) } });
	Point->CreatePath();
	EXPECT_EQ(Point->GetPathTime(), 0.f);
	EXPECT_EQ(Point->GetPathFuelConsumptionRate(), 0.f);
	EXPECT_EQ(Point->CalculateFuelConsumptionRate(Peat), 0.f);
}

TEST_F(Paths, ANewPointHasTheWaitTimeOfItsClass)
{
	// The mount point maps the package root to the test's own content folder. It must be
	// registered before LoadClass, which resolves the class by that root.
	FPackageName::RegisterMountPoint(TEXT("/TruckPathTests/"), FPaths::ProjectDir() + TEXT("Tests/WheeledVehicles/TruckPaths/Content/"));
	AKRTargetPoint* const Point = Server->SpawnActor<AKRTargetPoint>(LoadClass<AKRTargetPoint>(nullptr, TEXT("/TruckPathTests/SlowWaymark.SlowWaymark_C")));
	EXPECT_EQ(Point->GetWaitTime(), 8.f);
	Point->IncreaseWaitTime();
	EXPECT_EQ(Point->GetWaitTime(), 16.f);
}

TEST_F(Paths, ABestPointToJoinAtLiesAheadAndLeadsAway)
{
	const AKRDrivingTargetList* const Path = LayPath(
		Server, { { FVector(1000, 0, 0) }, { FVector(3000, 0, 0) }, { FVector(3000, 500, 0) }, { FVector(-400, 500, 0) } });
	AActor* const Truck = Server->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform::Identity);
	// The truck stands at the origin and turns only its heading. A limit of -1 means no limit. The
	// first point is 1000 units ahead, so a reach of 900 finds nothing. The last point is the
	// nearest one, at about 640 units and some 51 degrees off a heading of 180.
	const struct
	{
		double Yaw;
		float MaxAngle, MaxDistance;
		int32 Index;
	} Cases[] = {
		{ 0, 45.f, 10000.f, 0 },
		{ 0, 45.f, 900.f, INDEX_NONE },
		{ 180, 45.f, 10000.f, INDEX_NONE }, // The last point lies behind the turn of the path, which leads back towards the truck.
		{ 180, -1.f, 10000.f, 3 },
		{ 180, -1.f, 100.f, INDEX_NONE },
		{ 180, -1.f, -1.f, 3 },
	};
	for (const auto& Case : Cases)
	{
		Truck->SetActorRotation(FRotator(0, Case.Yaw, 0));
		// When no target is found, the lookup of the index has to give INDEX_NONE, so one
		// comparison covers hits and misses.
		EXPECT_EQ(Path->FindTargetIndex(Path->FindBestTarget(Truck, Case.MaxAngle, Case.MaxDistance)), Case.Index) << Case.Yaw << ", " << Case.MaxAngle;
	}
}

TEST_F(Paths, ConflictsAgreeWithAComparisonOfAllSamples)
{
	SpawnTruck(Server, FVector(0, 0, 20));
	SpawnTruck(Server, FVector(0, 1000, 20), 0, TEXT("WheeledVehicles/Vehicle_Barrow"));
	Tick();
	FRandomStream Random(SeedOf(3));
	TArray<AKRDrivingTargetList*> Lists;
	for (int32 Index = 0; Index < 6; ++Index)
	{
		TArray<FPathPoint> Points;
		while (Points.Num() < 25)
		{
			Points.Add({ FVector(Random.FRandRange(-900.f, 900.f), Random.FRandRange(-900.f, 900.f), 0), Random.RandRange(0, 60) });
		}
		Lists.Add(LayPath(Server, Points, Index % 2 ? TEXT("WheeledVehicles/Vehicle_Barrow") : TEXT("WheeledVehicles/Vehicle_Dray")));
		// Half of the paths are shown and half are hidden, since visibility must make no
		// difference to the conflicts.
		Lists.Last()->SetPathVisible(Index < 3);
		Vehicles.UpdateTargetList(Lists.Last());
		EXPECT_EQ(Lists.Last()->GetVehicleHalfWidth(), Index % 2 ? 70.f : 110.f);
	}
	Vehicles.UpdateTargetPoints();

	int32 NumConflicts = 0;
	for (const AKRDrivingTargetList* const List : Lists)
	{
		for (AKRTargetPoint* const Point : PointsOf(*List))
		{
			TSet<const AKRTargetPoint*> Expected, ExpectedAtPoint;
			for (const AKRDrivingTargetList* const Other : Lists)
			{
				// Two points conflict when vehicles centred on their ways could touch, which is
				// when the distance is less than both half widths together: 220 for two wide
				// vehicles, 180 for a mixed pair and 140 for two narrow ones.
				const double Width = List->GetVehicleHalfWidth() + Other->GetVehicleHalfWidth();
				for (const AKRTargetPoint* const OtherPoint : PointsOf(*Other))
				{
					for (const FVector& Sample : Point->GetPathSamples())
					{
						if (OtherPoint != Point && MinDistance(OtherPoint->GetPathSamples(), Sample) < Width)
						{
							// The last sample lies at the point itself, the earlier ones on the
							// way to it. A hit at the last one also counts for the narrow claim.
							// The samples are told apart by address, so Sample has to remain a
							// reference into the array.
							Expected.Add(OtherPoint);
							(&Sample == &Point->GetPathSamples().Last() ? ExpectedAtPoint : Expected).Add(OtherPoint);
						}
					}
				}
			}
			// The followers directly after a point are no conflicts as long as they are unbroken:
			// if the first two are near and the third is not, these two are dropped, while a near
			// fifth one stays. The walk ends after one lap at the latest, because the point itself
			// is not in the set.
			for (const AKRTargetPoint* Next = List->GetNextTarget(Point); ExpectedAtPoint.Remove(Next) > 0; Next = List->GetNextTarget(Next))
			{
				Expected.Remove(Next);
			}

			// Equal size and containment in one direction are enough for equality, as neither set
			// holds duplicates.
			const auto IsSame = [](const AKRTargetPoint::FTargetPointSet& Found, const TSet<const AKRTargetPoint*>& Wanted)
			{ return Found.Num() == Wanted.Num() && Algo::AllOf(Found, [&](const auto& Each) { return Wanted.Contains(Each.Get()); }); };
			EXPECT_TRUE(IsSame(Point->GetConflictingTargets(ETargetClaim::Wide), Expected)) << Expected.Num();
			EXPECT_TRUE(IsSame(Point->GetConflictingTargets(ETargetClaim::Narrow), ExpectedAtPoint)) << ExpectedAtPoint.Num();
			NumConflicts += Expected.Num();
		}
	}
	// Without this the test would also pass if both sides found nothing at all.
	EXPECT_GT(NumConflicts, 100);
}

TEST_F(Paths, ConflictsAreFoundWhereverADamagedSavePutsThePaths)
{
	SpawnTruck(Server, FVector(0, 0, 20));
	Tick();
	// At 1e13 a double still tells apart steps of about 0.002, whereas a float would merge the
	// three points. Even divided by 1000, the value does not fit into 32 bits.
	for (const double X : { 1e13, -1e13 })
	{
		AKRDrivingTargetList* Path = nullptr;
		// Two paths are laid on the same places, so the second point of the later one has to
		// conflict with its twin on the earlier one.
		for (int32 Index = 0; Index < 2; ++Index)
		{
			Path = LayPath(Server, { { FVector(X, 0, 0) }, { FVector(X + 1000, 0, 0) }, { FVector(X, 1000, 0) } });
			Vehicles.UpdateTargetList(Path);
		}
		Vehicles.UpdateTargetPoints();
		EXPECT_GT(PointsOf(*Path)[1]->GetConflictingTargets(ETargetClaim::Wide).Num(), 0) << X;
	}

	// The way to a single far point must not take all memory.
	AKRDrivingTargetList* const Path = LayPath(Server, { { FVector(0, 0, 0) }, { FVector(1000, 0, 0) }, { FVector(1e9, 0, 0) } });
	Vehicles.UpdateTargetList(Path);
	Vehicles.UpdateTargetPoints();
	// At steps of 110 units, a way of 1e9 would need about nine million samples.
	EXPECT_LT(PointsOf(*Path)[2]->GetPathSamples().Num(), 10000);
}

TEST_F(Paths, ALongSegmentIsSampledBeyondItsMargin)
{
	SpawnTruck(Server, FVector(0, 0, 20));
	Tick();
	AKRDrivingTargetList* const Path = LayPath(Server,
		{ { FVector(0, 0, 0) }, { FVector(1000, 0, 0) }, { FVector(2000, 0, 0) }, { FVector(3000, 0, 0) }, { FVector(4000, 0, 0) }, { FVector(4000, 50, 0) },
			{ FVector(4000, 100, 0) }, { FVector(4000, 150, 0) } });
	Vehicles.UpdateTargetList(Path);
	Vehicles.UpdateTargetPoints();

	// With a half width of 110, the margin is 275, and the rest is cut into steps of at most 110.
	const TArray<AKRTargetPoint*> Points = PointsOf(*Path);
	// The way of 1000 units loses its first 275. The other 725 are 6.6 steps of 110, so they are
	// cut into 7 equal ones, which gives 8 samples with both ends, from 1275 to 2000.
	ASSERT_EQ(Points[2]->GetPathSamples().Num(), 8);
	EXPECT_NEAR(Points[2]->GetPathSamples()[0].X, 1275.0, 5.0);
	EXPECT_NEAR(Points[2]->GetPathSamples().Last().X, 2000.0, 0.1);
	// This segment is about 50 units long, less than the margin, and still has to have samples.
	EXPECT_EQ(Points[6]->GetPathSamples().Num(), 3);
	EXPECT_NEAR(Vehicles.CalculateStraightDistanceFromPrevious(Points[1]), 1000.f, 0.1f);
	// The previous of the first point is the last one, at (4000, 150), so the distance is the root
	// of 4000² + 150².
	EXPECT_NEAR(Vehicles.CalculateStraightDistanceFromPrevious(Points[0]), 4002.8f, 0.1f);
	EXPECT_EQ(Vehicles.CalculateStraightDistanceFromPrevious(Server->SpawnActor<AKRTargetPoint>()), 0.f);
}

TEST_F(Paths, EachVisitOfAStationHasOneDockingPoint)
{
	AKRBuildableDockingStation* const Station = SpawnBuilding<AKRBuildableDockingStation>(Server, TEXT("WheeledVehicles/Build_Wainhouse"));
	const struct
	{
		const TCHAR* Before; // The points of the path. A number is a stop of so many seconds in the dock area, and "p" a point there that is passed.
		const TCHAR* After; // What is left, with the docking points as numbers.
	} Cases[] = {
		{ TEXT("....579..."), TEXT("....G...") }, // 21 seconds.
		{ TEXT(".....p...."), TEXT(".....1....") },
		{ TEXT("..2...3....."), TEXT("..5.....") },
		{ TEXT("..2....3...."), TEXT("..2....3....") },
		{ TEXT("2..."), TEXT("2...") },
		{ TEXT(".2."), TEXT(".2.") },
		{ TEXT("234"), TEXT("9") },
		{ TEXT("4........"), TEXT("4........") },
		{ TEXT("........."), TEXT(".........") },
	};
	for (const auto& Case : Cases)
	{
		const FString Before(Case.Before), After(Case.After);
		TArray<FPathPoint> Points;
		for (int32 Index = 0; Index < Before.Len(); ++Index)
		{
			const bool bIsAtStation = Before[Index] != '.';
			// Points at the station advance by 50 units towards negative X through the dock area
			// around the origin. The others stand far outside, at X = 3000.
			const FVector Location = bIsAtStation ? FVector(300 - 50 * Index, 0, 20) : FVector(3000, 1000 * Index, 0);
			Points.Add({ Location, bIsAtStation && Before[Index] != 'p' ? 0 : 30, float(Before[Index] - '0') });
		}
		AKRDrivingTargetList* const Path = LayPath(Server, Points);
		// The first pass has to report docking points whenever the path visits the station, even
		// if their number stays the same. A second pass has nothing left to do.
		EXPECT_EQ(Path->CleanUpDockingTargets(nullptr), !Before.Replace(TEXT("."), TEXT("")).IsEmpty());
		EXPECT_FALSE(Path->CleanUpDockingTargets(Station));

		FString Found;
		for (const AKRTargetPoint* const Point : PointsOf(*Path))
		{
			const int32 WaitTime = FMath::RoundToInt(Point->GetWaitTime());
			// Writes the path in the notation of the table. Waits of ten seconds and more become
			// letters such that 21 is a G.
			Found += !Point->IsDockingTarget() ? TCHAR('.') : WaitTime < 10 ? TCHAR('0' + WaitTime) : TCHAR('G' + WaitTime - 21);
			EXPECT_TRUE(!Point->IsDockingTarget() || (Point->GetActorLocation().Equals(FVector(0, 0, 20), 0.1) && Point->GetTargetSpeed() == 0));
			// A docking point has to face the way the path leads through the station. A path of a
			// single point has no such direction.
			EXPECT_TRUE(!Point->IsDockingTarget() || PointsOf(*Path).Num() == 1 || Point->GetActorForwardVector().X < -0.9);
		}
		EXPECT_EQ(Found, After);
		EXPECT_EQ(Path->GetTargetCount(), After.Len());
		// Looking three points ahead from the first one has to agree with the first three
		// characters of the result.
		EXPECT_EQ(Path->IsNearingStation(Path->GetFirst(), Station, 3), After.Left(3) != TEXT("..."));
		Path->Destroy();
	}
}

TEST_F(Paths, TheMapShowsThePathInTheMiddleOfTheWidget)
{
	const AKRBuildableDockingStation* const Station = SpawnBuilding<AKRBuildableDockingStation>(
		Server, TEXT("WheeledVehicles/Build_Wainhouse"), FVector(8000, 0, 0));
	AKRDrivingTargetList* const Path = LayPath(Server, { { FVector(0, 0, 0) }, { FVector(8000, 0, 0) }, { FVector(8000, 4000, 0) }, { FVector(0, 4000, 0) } });
	FDrivingTargetListMapData Data;
	// Before CreatePath there is no curve to draw, and a request for zero points has to give
	// nothing either.
	Path->GetMapData(500.f, 8, Data);
	EXPECT_TRUE(Data.PathPoints.IsEmpty());
	Path->CreatePath();
	Path->GetMapData(500.f, 0, Data);
	EXPECT_TRUE(Data.PathPoints.IsEmpty() && Data.ArrowTransforms.IsEmpty());
	Path->GetMapData(500.f, 8, Data);
	// Eight steps need nine points, the last of which closes the ring. With four targets there are
	// two steps to a segment, so PathPoints[2] is the second target, where the station stands.
	ASSERT_EQ(Data.PathPoints.Num(), 9);
	EXPECT_TRUE(Data.PathPoints[0].Equals(Data.PathPoints[8], 0.5));

	FBox2D Bounds(Data.PathPoints);
	EXPECT_TRUE(Bounds.GetCenter().Equals(FVector2D(250, 250), 0.5));
	EXPECT_NEAR(Bounds.GetSize().X, 250.0, 0.5);

	// The widget draws the map of 100,000 units with the transform about its own centre.
	const FVector2D OnMap(500.0 * (0.5 + 8000.0 / 100000.0), 500.0 * 0.5);
	const FVector2D Drawn = (OnMap - FVector2D(250, 250)) * Data.MapTransform.Scale + Data.MapTransform.Translation + FVector2D(250, 250);
	EXPECT_TRUE(Drawn.Equals(Data.PathPoints[2], 0.5));
	ASSERT_EQ(Data.Stations.Num(), 1);
	EXPECT_TRUE(Data.Stations[0].Station->GetRealActor() == Station->GetInfo());
	EXPECT_TRUE(Data.Stations[0].DisplayPosition.Equals(Data.PathPoints[2], 0.5));

	// The arrows keep away from the station.
	ASSERT_EQ(Data.ArrowTransforms.Num(), 2);
	EXPECT_FALSE(Data.ArrowTransforms.ContainsByPredicate([&](const FWidgetTransform& Arrow) { return Arrow.Translation.Equals(Data.PathPoints[2], 0.5); }));
	EXPECT_NEAR(FMath::Abs(Data.ArrowTransforms[0].Angle - Data.ArrowTransforms[1].Angle), 180.f, 0.1f);
}

TEST_F(Paths, ALoadedChainIsCutWhereItIsTooLongOrMeetsItself)
{
	// Builds a chain whose last point leads to nothing (-1), to the first point (0) or back into
	// the middle, and returns how many points remain. In the last case the stored end is a point
	// outside the chain, so the walk cannot rely on meeting it.
	const auto Load = [&](int32 NumPoints, int32 NextOfLast)
	{
		AKRDrivingTargetList* const Path = LayRoundPath(Server, FVector::ZeroVector, 5000, NumPoints);
		const TArray<AKRTargetPoint*> Points = PointsOf(*Path);
		Points.Last()->SetNext(NextOfLast >= 0 ? Points[NextOfLast] : nullptr);
		Path->SetLoadedChain(Points[0], NextOfLast > 0 ? Server->SpawnActor<AKRTargetPoint>() : Points.Last());
		EXPECT_TRUE(Path->IsComplete());
		return Path->CountTargets();
	};
	EXPECT_EQ(Load(5, -1), 5);
	EXPECT_EQ(Load(5, 0), 5);
	EXPECT_EQ(Load(5, 2), 5);
	// Counting stops at 2001 points, so a longer chain is cut there.
	EXPECT_EQ(Load(2003, -1), 2001);

	// The last point may be missing too.
	AKRDrivingTargetList* const Ring = LayRoundPath(Server, FVector::ZeroVector, 5000, 5);
	Ring->GetLast()->SetNext(Ring->GetFirst());
	Ring->SetLoadedChain(Ring->GetFirst(), nullptr);
	EXPECT_TRUE(Ring->IsComplete());
}

TEST_F(Paths, ASaveHoldsNoPathOfATruckThatDissolves)
{
	AKRWheeledVehicle* const Truck = SpawnTruck(Server, FVector::ZeroVector);
	// The truck owns a path when it starts to dissolve, and the save is taken straight afterwards,
	// without a tick of the test's own in between.
	Truck->Server_LoadPath(LayRoundPath(Server, FVector::ZeroVector, 1000.0, 4));
	IKRDismantleInterface::Execute_Dismantle(Truck);
	const FTestWorld& Loaded = Restart(Server);
	EXPECT_FALSE(FindActor<AKRDrivingTargetList>(Loaded)) << "Without its truck, nobody could remove it.";
}
