/*
 * Lets trucks drive recorded paths on a server, mostly far from players where they are simulated,
 * and checks their timing, mutual avoidance, saving and what clients see. A test lays a path,
 * launches trucks on it and then either follows one truck closely or has Watch sum up the traffic
 * of all. The current server world is held in a pointer, since a restart yields another world;
 * trucks, paths and points from before it must be looked up again. Random choices come from seeds,
 * and the claims of points are compared with a simple model.
 */
#include "Algo/MinElement.h"
#include "Algo/NoneOf.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SplineComponent.h"
#include "EngineUtils.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "LogLines.h"
#include "Net/NetSocket.h"
#include "Ports.h"
#include "TruckPaths.h"
#include "Walkers.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "SeedOf.h"

namespace
{
	/** Far from the players, so that trucks are simulated there. */
	const FVector Wilds(-35000, -30000, 0);

	// Supplies the server world and the helpers that launch, watch and remove trucks. The helpers
	// use the current value of Server, so after a restart they work on the new world as soon as
	// the pointer is assigned.
	class TruckDrives : public FBuildingFixture
	{
	protected:
		// The line conditions are set through a static call and would otherwise outlast the test
		// that worsened them.
		~TruckDrives() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

		AKRVehicleSubsystem& Vehicles() { return *AKRVehicleSubsystem::Get(Server->Get()); }
		UKRSplinePathMovementComponent& MovementOf(const AKRWheeledVehicle& Truck) { return *Truck.GetInfo()->GetSimulationMovement(); }

		/** Puts a truck at a point of the path, and lets it drive on from there. */
		AKRWheeledVehicle& Launch(AKRDrivingTargetList& Path, int32 Index = 0)
		{
			const AKRTargetPoint& Start = *Path.FindTargetByIndex(Index);
			AKRWheeledVehicle* const Truck = SpawnTruck(*Server, Start.GetActorLocation(), Start.GetActorRotation().Yaw);
			Tick();
			DrivePath(*Truck, Path);
			return *Truck;
		}

		/** What trucks that drive by themselves have done in some time. */
		struct FTraffic
		{
			int32 NumTrucks = 0;
			/** The least number of targets that any of them has reached. */
			int32 MinTargets = MAX_int32;
			/** The longest time in seconds for which one of them had the same target. */
			double LongestStay = 0.0;
			/** How long trucks stood in each other. These trucks are 220 wide, and may squeeze past each other. */
			double SecondsTooClose = 0.0;
		};

		/** Lets time pass, and calls the function every ten seconds. */
		FTraffic Watch(double Seconds, TFunctionRef<void()> Disturb = [] {})
		{
			// The count starts at -1 because the first look replaces the null target and adds one.
			// A truck that keeps its first target thus ends with 0, and one that never has a
			// target stays at -1.
			struct FTruck
			{
				const AKRWheeledVehicleInfo* Info;
				const AKRTargetPoint* Target = nullptr;
				int32 NumTargets = -1;
				double Arrival = 0.0;
			};
			TArray<FTruck> Trucks;
			// The trucks are gathered once, as plain pointers, so the disturbance must not destroy
			// any of them.
			for (TActorIterator<AKRWheeledVehicle> It(*Server); It; ++It)
			{
				Trucks.Add({ It->GetInfo() });
			}
			FTraffic Traffic{ .NumTrucks = Trucks.Num() };
			for (double Now = 0.0; Now < Seconds; Now += 0.5)
			{
				// Steps of 0.5 are exact in binary, so the remainder is exactly zero at 0, 10, 20
				// and so on. The first call therefore comes before any time has passed.
				if (FMath::Fmod(Now, 10.0) == 0.0)
				{
					Disturb();
				}
				Advance(0.5);
				for (FTruck& Truck : Trucks)
				{
					if (Truck.Info->GetTarget() != Truck.Target)
					{
						Truck.Target = Truck.Info->GetTarget();
						++Truck.NumTargets;
						Truck.Arrival = Now;
					}
					Traffic.LongestStay = FMath::Max(Traffic.LongestStay, Now - Truck.Arrival);
					// Compares only with trucks earlier in the array, so each pair is measured
					// once per step. Three trucks in one spot are three pairs and add 1.5 seconds
					// for half a second of time.
					for (const FTruck* Other = Trucks.GetData(); Other != &Truck; ++Other)
					{
						const FVector OtherLocation = Other->Info->GetSimulationMovement()->GetSimulatedLocation();
						const double Distance = FVector::Dist(Truck.Info->GetSimulationMovement()->GetSimulatedLocation(), OtherLocation);
						Traffic.SecondsTooClose += Distance > 130.0 ? 0.0 : 0.5;
					}
				}
			}
			for (const FTruck& Truck : Trucks)
			{
				// Without any truck the minimum stays at MAX_int32 and passes every lower limit,
				// which is why tests also check NumTrucks.
				Traffic.MinTargets = FMath::Min(Traffic.MinTargets, Truck.NumTargets);
			}
			return Traffic;
		}

		void DestroyTrucks()
		{
			for (TActorIterator<AKRWheeledVehicle> It(*Server); It; ++It)
			{
				It->Destroy();
			}
		}

		// A pointer rather than a reference, because tests assign the world that Restart returns.
		FTestWorld* Server = &Open();
	};

	/** The timetable of a path, told by its points alone. */
	struct FPlainTimetable
	{
		explicit FPlainTimetable(const AKRDrivingTargetList& InPath)
			: Path(InPath)
			, Points(PointsOf(InPath))
		{}

		/** Returns where a truck is that has left a point some time ago. */
		FVector GetLocation(int32 Point, double Seconds) const
		{
			// Goes from leg to leg and takes driving and waiting times off Seconds until nothing
			// is left. If a leg takes 4 seconds and its end has a wait of 3, then 2 seconds give
			// the middle of the leg, while 6 leave 2 after the drive and -1 after the wait, so the
			// truck stands at the end point. The legs must take some time, or the loop would not
			// end.
			for (;; Point = (Point + 1) % Points.Num())
			{
				const AKRTargetPoint& Next = *Points[(Point + 1) % Points.Num()];
				// The whole part of the key is the point and the fraction is the share of the leg.
				// Clamping to 1 keeps a waiting truck at the end of its leg. On the closing leg
				// the key runs up to the number of points, which is the first point again.
				const double Key = Point + FMath::Clamp(Seconds / Next.GetCachedTargetTime(), 0.0, 1.0);
				Seconds -= Next.GetCachedTargetTime();
				if (Seconds > 0.0)
				{
					// A target speed below 2 marks a stop, and only stops add their waiting time.
					Seconds -= Next.GetTargetSpeed() < 2 ? Next.GetWaitTime() : 0.0;
				}
				if (Seconds <= 0.0)
				{
					return Path.GetPath()->GetLocationAtSplineInputKey(float(Key), ESplineCoordinateSpace::World) - FVector(0, 0, 130);
				}
			}
		}

		const AKRDrivingTargetList& Path;
		// Taken once on construction, so a timetable does not notice points that are added or
		// removed later.
		TArray<AKRTargetPoint*> Points;
	};
}

TEST_F(TruckDrives, ATruckKeepsToTheTimetableAndBurnsTheFuelOfItsLapWhileADelayedClientSeesTheSamePlace)
{
	NetSockets::SetLocalConditions({ .Delay = 0.15, .Loss = 0.02, .Seed = SeedOf(1) });
	FTestWorld& Client = OpenClient(*Server);
	AKRDrivingTargetList& Path = *LayRoundPath(*Server, Wilds, 4000, 20, 40);
	for (const int32 Stop : { 0, 7 })
	{
		PointsOf(Path)[Stop]->SetTargetSpeed(0);
	}
	AKRWheeledVehicle& Truck = Launch(Path);
	UKRSplinePathMovementComponent& Movement = MovementOf(Truck);
	ASSERT_TRUE(Truck.IsSimulated() && Truck.GetInfo()->IsFollowingPath());
	const FPlainTimetable Timetable(Path);

	// The truck joins at a point of its choice, and its pose then blends onto the path.
	AKRTargetPoint* const First = Truck.GetInfo()->GetTarget();
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetInfo()->GetTarget() != First; }));
	Advance(2.0);
	const float Fuel = Truck.GetTotalFuelEnergy();
	const int32 Passed = Path.FindTargetIndex(Movement.GetPreviousTarget());
	// The time since the passed point was left. From here on, the expected place follows from this
	// offset and the elapsed seconds alone, so an error of the truck would add up over the laps
	// instead of being hidden.
	const double Offset = Movement.GetTimeSpentOnRegularPath() - Movement.GetTarget()->GetCachedTimeToPrevious();
	const AKRWheeledVehicleInfo* const Seen = FindActor<AKRWheeledVehicleInfo>(Client);
	ASSERT_TRUE(Seen && Seen->GetSimulationMovement());

	// The six seconds on top of the driving time are for the two stops. With them the loop covers
	// three laps, which the fuel check at the end relies on.
	const double Lap = Path.GetPathTime() + 6.0;
	double SecondsApart = 0.0, MaxSecondsApart = 0.0;
	for (double Seconds = 1.0; Seconds < 3.0 * Lap; Seconds += 1.0)
	{
		// Thirty ticks have to make up the one second by which the outer loop counts.
		for (int32 Frame = 0; Frame < 30; ++Frame)
		{
			Tick();
			const double Error = FVector::Dist(Movement.GetSimulatedLocation(), Seen->GetSimulationMovement()->GetSimulatedLocation());
			// Adds up only an unbroken stretch of being 350 or more apart; one close frame sets it
			// back to zero. The longest such stretch is what must stay under half a second.
			SecondsApart = Error < 350.0 ? 0.0 : SecondsApart + DefaultStep;
			MaxSecondsApart = FMath::Max(MaxSecondsApart, SecondsApart);
		}
		ASSERT_LT(FVector::Dist(Movement.GetSimulatedLocation(), Timetable.GetLocation(Passed, Offset + Seconds)), 250.0) << Seconds;
	}
	EXPECT_LT(MaxSecondsApart, 0.5) << "A lost packet sets the truck back.";
	EXPECT_NEAR(Fuel - Truck.GetTotalFuelEnergy(), 3.f * Path.GetPathFuelConsumption(), 0.05f * Path.GetPathFuelConsumption());
}

TEST_F(TruckDrives, AClientThatMissesAPartOfTheLapSoonSeesTheTruckInItsPlace)
{
	FTestWorld& Client = OpenClient(*Server);
	AKRCharacterPlayer* const Player = FindActor<AKRCharacterPlayer>(*Server);
	// Moves both copies of the character, so that the server and the client agree on where he
	// stands.
	const auto Send = [&](const FVector& Feet)
	{
		FWalkerFixture::Place(Player, Feet);
		FWalkerFixture::Place(CastChecked<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn()), Feet);
	};
	const FVector InSight = Wilds + FVector(30000, 0, 0);
	Send(InSight);
	AKRWheeledVehicle& Truck = Launch(*LayRoundPath(*Server, Wilds, 6000, 20, 70));
	Advance(5.0);
	// With the player right there, the truck has to become a real one. It then drives on for eight
	// seconds, so the client's earlier knowledge of the simulation is out of date.
	Send(Wilds);
	ASSERT_TRUE(AdvanceUntil([&] { return !Truck.IsSimulated(); }));
	Advance(8.0);

	Send(Wilds + FVector(60000, 60000, 0));
	Advance(2.0); // A little later, the client would lose its copy of the truck.
	Send(InSight);
	Advance(3.0);
	// The places are compared only once the truck is simulated again, since the check below reads
	// the simulated location on both sides.
	ASSERT_TRUE(Truck.IsSimulated());
	const AKRWheeledVehicleInfo* const Seen = FindActor<AKRWheeledVehicleInfo>(Client);
	EXPECT_LT(FVector::Dist(Seen->GetSimulationMovement()->GetSimulatedLocation(), MovementOf(Truck).GetSimulatedLocation()), 500.0);
}

TEST_F(TruckDrives, ATruckAndItsClientsFollowChangesOfThePath)
{
	FTestWorld& Client = OpenClient(*Server);
	AKRDrivingTargetList& Path = *LayRoundPath(*Server, Wilds, 4000, 24, 40);
	AKRWheeledVehicle& Truck = Launch(Path);
	Advance(5.0);
	const AKRWheeledVehicleInfo* const Seen = FindActor<AKRWheeledVehicleInfo>(Client);
	const AKRDrivingTargetList* const SeenPath = FindActor<AKRDrivingTargetList>(Client);
	// Expects a new target within five seconds, then gives the client five more before comparing
	// the number of points and the truck's place.
	const auto ExpectToGoOn = [&](const char* Change)
	{
		const AKRTargetPoint* const Target = Truck.GetInfo()->GetTarget();
		EXPECT_TRUE(AdvanceUntil([&] { return Truck.GetInfo()->GetTarget() != Target; }, 5.0)) << Change;
		Advance(5.0);
		EXPECT_EQ(SeenPath->CountTargets(), Path.CountTargets()) << Change;
		EXPECT_LT(FVector::Dist(Seen->GetSimulationMovement()->GetSimulatedLocation(), MovementOf(Truck).GetSimulatedLocation()), 300.0) << Change;
	};

	// Two points beyond the target, so the leg being driven keeps both its ends. The next two
	// removals take away the end of that leg and then its beginning.
	Vehicles().RemoveTargetPoint(Path.GetNextTarget(Path.GetNextTarget(Truck.GetInfo()->GetTarget())), true);
	ExpectToGoOn("A point ahead was removed");
	Vehicles().RemoveTargetPoint(Truck.GetInfo()->GetTarget(), true);
	ExpectToGoOn("The target was removed");
	Vehicles().RemoveTargetPoint(MovementOf(Truck).GetPreviousTarget(), true);
	ExpectToGoOn("The point behind was removed");
	// Measured after the removals, so that only the moved and slowed point can lengthen the lap.
	const double LapTime = Path.GetPathTime();
	// This point lies behind the leg being driven, so the change does not shift the truck at once.
	AKRTargetPoint* const Moved = Path.FindPreviousTarget(MovementOf(Truck).GetPreviousTarget());
	Moved->SetActorLocation(Moved->GetActorLocation() + FVector(1500, 0, 0));
	Moved->SetTargetSpeed(10);
	// The point was changed directly, so the subsystem has to be told that the list is out of
	// date.
	Vehicles().InvalidateTargetList(&Path);
	ExpectToGoOn("A point was moved");
	EXPECT_GT(Path.GetPathTime(), LapTime + 1.0);
	EXPECT_NEAR(SeenPath->GetPathTime(), Path.GetPathTime(), 0.1);

	Path.SetPathVisible(false);
	Advance(1.0);
	for (const AKRTargetPoint* const Point : PointsOf(*SeenPath))
	{
		EXPECT_TRUE(Point->IsHidden() && !Point->GetActorEnableCollision() && Point->GetOwningList() == SeenPath);
	}

	// A truck on its way may get another path, and lose that point by point.
	AKRDrivingTargetList& OtherPath = *LayRoundPath(*Server, Wilds, 5000, 8, 40);
	Truck.Server_LoadPath(&OtherPath);
	const AKRTargetPoint* const Target = Truck.GetInfo()->GetTarget();
	ASSERT_TRUE(Target && Target->GetOwningList() == &OtherPath);
	EXPECT_TRUE(AdvanceUntil([&] { return Truck.GetInfo()->GetTarget() != Target; }, 20.0));
	// Each pass expects the truck to be moving before it takes the next point, down to the last
	// one. Only the empty path stops the truck.
	while (OtherPath.GetFirst())
	{
		EXPECT_TRUE(MovementOf(Truck).IsMoving());
		Vehicles().RemoveTargetPoint(OtherPath.GetFirst(), true);
		Advance(0.3);
	}
	EXPECT_FALSE(Truck.GetInfo()->GetTarget() || MovementOf(Truck).IsMoving());
}

// Performs random claims on real points and repeats each on a plain map from point to holder.
// After every step the holder of each point must be the same in both.
TEST_F(TruckDrives, ClaimsAgreeWithASimpleModel)
{
	TArray<AKRDrivingTargetList*> Lists;
	TArray<AKRWheeledVehicleInfo*> Trucks;
	for (int32 Index = 0; Index < 4; ++Index)
	{
		Trucks.Add(SpawnTruck(*Server, Wilds + FVector(0, 1000 * Index, 0))->GetInfo());
		// The four loops are shifted by less than their size, so points of different lists come
		// close enough to conflict.
		Lists.Add(LayRoundPath(*Server, Wilds + FVector(700 * Index, 300 * Index, 0), 1500, 12));
	}
	Tick();
	TArray<AKRTargetPoint*> Points;
	for (AKRDrivingTargetList* const List : Lists)
	{
		// The lists and then the conflicts between points are brought up to date first, because
		// the model reads its sets from GetConflictingTargets.
		Vehicles().UpdateTargetList(List);
		Points.Append(PointsOf(*List));
	}
	Vehicles().UpdateTargetPoints();

	// A point without an entry is free, which matches the null that GetClaimedBy returns for it.
	TMap<const AKRTargetPoint*, const AKRWheeledVehicleInfo*> Holders;
	FRandomStream Random(SeedOf(11));
	int32 NumClaims = 0, NumRefusals = 0;
	for (int32 Step = 0; Step < 3000; ++Step)
	{
		AKRTargetPoint* const Point = Points[Random.RandRange(0, Points.Num() - 1)];
		AKRWheeledVehicleInfo* const Truck = Trucks[Random.RandRange(0, Trucks.Num() - 1)];
		const ETargetClaim Width = Random.RandRange(0, 1) ? ETargetClaim::Wide : ETargetClaim::Narrow;
		const auto GetSet = [Point](ETargetClaim Width)
		{
			TArray<const AKRTargetPoint*> Set{ Point };
			for (const TWeakObjectPtr<AKRTargetPoint>& Other : Point->GetConflictingTargets(Width))
			{
				Set.Add(Other.Get());
			}
			return Set;
		};
		switch (Random.RandRange(0, 3))
		{
		case 0:
			Point->Unclaim(Truck);
			// Giving up clears the wide set whatever width was drawn, but only where this truck is
			// the holder.
			for (const AKRTargetPoint* const Each : GetSet(ETargetClaim::Wide))
			{
				if (Holders.FindRef(Each) == Truck)
				{
					Holders.Remove(Each);
				}
			}
			break;
		case 1:
			Point->Claim(Truck, Width);
			// A claim does not ask: it also takes points that another truck holds.
			for (const AKRTargetPoint* const Each : GetSet(Width))
			{
				Holders.Add(Each, Truck);
			}
			break;
		// Two of the four draws end here, so about 1500 of the 3000 steps are attempts that can be
		// refused.
		default:
			AKRTargetPoint::FVehicleSet Lockers;
			const TArray<const AKRTargetPoint*> Set = GetSet(Width);
			// Only the first foreign holder in the order of the set counts. If the point itself is
			// free and two conflicting points belong to different trucks, the one listed earlier
			// is the single expected locker.
			const AKRTargetPoint* const* const Locked = Set.FindByPredicate(
				[&](const AKRTargetPoint* Each) { return Holders.Contains(Each) && Holders[Each] != Truck; });
			const AKRWheeledVehicleInfo* const Locker = Locked ? Holders[*Locked] : nullptr;
			ASSERT_EQ(Point->TryClaim(Truck, Lockers, Width), Locker == nullptr);
			ASSERT_EQ(Lockers.Num(), Locker ? 1 : 0);
			ASSERT_TRUE(!Locker || Lockers.Contains(const_cast<AKRWheeledVehicleInfo*>(Locker)));
			++(Locker ? NumRefusals : NumClaims);
			// A refused attempt must leave all claims as they were, so the model then runs over an
			// empty set.
			for (const AKRTargetPoint* const Each : Locker ? TArray<const AKRTargetPoint*>() : Set)
			{
				Holders.Add(Each, Truck);
			}
		}
		for (const AKRTargetPoint* const Each : Points)
		{
			ASSERT_EQ(Each->GetClaimedBy(), Holders.FindRef(Each)) << Step;
		}
	}
	// Makes sure that the random steps led to both outcomes often enough to mean something.
	EXPECT_GT(NumClaims, 200);
	EXPECT_GT(NumRefusals, 200);

	// Who destroys a point ends all links to it.
	AKRTargetPoint* const Doomed = Points.Last();
	Lists.Last()->RemoveItem(Doomed);
	// The removed point stays in the array but is only compared by address.
	for (const AKRTargetPoint* const Each : Points)
	{
		EXPECT_TRUE(
			Each == Doomed || Algo::NoneOf(Each->GetConflictingTargets(ETargetClaim::Wide), [Doomed](const auto& Other) { return Other.Get() == Doomed; }));
	}
}

TEST_F(TruckDrives, TrucksOnCrossingLoopsKeepApartAndGetRoundAlsoAfterARestart)
{
	for (const int32 Seed : { 5, 9, 11, 17, 20, 29, 78, 195 })
	{
		FRandomStream Random(SeedOf(Seed));
		TArray<AKRDrivingTargetList*> Loops;
		for (const FVector& Center : { FVector(2000, 2000, 0), FVector(-2000, 2000, 0), FVector(0, -2000, 0) })
		{
			// The centres are 4000 or about 4472 apart. Even two of the smallest radii add up to
			// 4600, so each loop crosses both others.
			Loops.Add(LayRoundPath(*Server, Wilds + Center, Random.FRandRange(2300.f, 2900.f), Random.RandRange(18, 30), 30));
		}
		for (int32 Index = 0; Index < 12; ++Index)
		{
			// Each loop gets four trucks. On the first they start at points 0, 3, 6 and 9, each
			// moved on by 0 or 1, so no two share a point. The highest index is 12, below the
			// least number of 18 points.
			Launch(*Loops[Index % 3], Index + Random.RandRange(0, 1));
		}
		for (int32 Round = 0; Round < 2; ++Round)
		{
			const FTraffic Traffic = Watch(150.0, [&] { Vehicles().UpdateTargetPoints(); }); // As if a player had recorded a path elsewhere.
			EXPECT_EQ(Traffic.NumTrucks, 12) << Seed;
			EXPECT_GT(Traffic.MinTargets, 30) << Seed;
			EXPECT_LT(Traffic.LongestStay, 30.0) << Seed;
			EXPECT_LT(Traffic.SecondsTooClose, 20.0) << Seed; // In a knot that nothing else opens, one drives through the others.
			// The second round thus begins from a saved game. The loops of the old world are not
			// used after this.
			Server = &Restart(*Server);
		}
		DestroyTrucks();
	}
}

TEST_F(TruckDrives, EveryRingOfBlockedTrucksOpens)
{
	// Lays eight points on each side, in the middle of its eighths: on a side of 5000 at 312.5,
	// 937.5 and so on to 4687.5. With only two corners, the way back therefore uses the very
	// places of the way out.
	const auto LayRoad = [&](const TArray<FVector>& Corners)
	{
		TArray<FPathPoint> Points;
		for (int32 Index = 0; Index < Corners.Num(); ++Index)
		{
			const FVector Side = Corners[(Index + 1) % Corners.Num()] - Corners[Index];
			for (int32 Step = 0; Step < 8; ++Step)
			{
				Points.Add({ Wilds + Corners[Index] + Side * (Step + 0.5) / 8.0, 30 });
			}
		}
		return LayPath(*Server, Points);
	};
	const FVector A(0, 0, 0), B(5000, 0, 0), C(5000, 5000, 0), D(0, 5000, 0);
	const struct
	{
		const char* Name;
		// A function, so that the paths are laid when the case begins, in the world that is the
		// server by then.
		TFunction<TArray<AKRDrivingTargetList*>()> Lay;
		int32 NumTrucks;
	} Cases[] = {
		{ "there and back on one track", [&] { return TArray<AKRDrivingTargetList*>{ LayRoad({ A, B }) }; }, 4 },
		{ "one road in both directions", [&] { return TArray<AKRDrivingTargetList*>{ LayRoad({ A, B, C, D }), LayRoad({ D, C, B, A }) }; }, 6 },
		{ "a truck at every point", [&] { return TArray<AKRDrivingTargetList*>{ LayRoundPath(*Server, Wilds, 1000, 8) }; }, 8 },
		{ "two points", [&] { return TArray<AKRDrivingTargetList*>{ LayPath(*Server, { { Wilds }, { Wilds + FVector(900, 0, 0) } }) }; }, 2 },
		{ "stops at a crossing",
			[&]
			{
				TArray<AKRDrivingTargetList*> Loops{ LayRoundPath(*Server, Wilds, 2000, 20), LayRoundPath(*Server, Wilds + FVector(2000, 0, 0), 2000, 20) };
				// With 20 points there are 18 degrees between neighbours. The loops cross at 60
				// degrees on the first and 120 on the second, so points 3 and 4 there and 6 and 7
				// here enclose the crossing.
				for (const int32 Index : { 3, 4 })
				{
					PointsOf(*Loops[0])[Index]->SetTargetSpeed(0);
					PointsOf(*Loops[1])[Index + 3]->SetTargetSpeed(0);
				}
				return Loops;
			},
			10 },
	};
	for (const auto& Case : Cases)
	{
		const TArray<AKRDrivingTargetList*> Paths = Case.Lay();
		const int32 NumOnPath = Case.NumTrucks / Paths.Num();
		for (int32 Index = 0; Index < Case.NumTrucks; ++Index)
		{
			AKRDrivingTargetList& Path = *Paths[Index % Paths.Num()];
			// Spreads the trucks evenly, in whole numbers from left to right. For six trucks on
			// two roads of 32 points, truck 5 goes to the second road and starts at 5 / 2 * 32 / 3
			// = 21. NumTrucks has to be a multiple of the number of paths.
			Launch(Path, Index / Paths.Num() * Path.CountTargets() / NumOnPath);
		}
		for (int32 Round = 0; Round < 3; ++Round)
		{
			const FTraffic Traffic = Watch(100.0);
			EXPECT_EQ(Traffic.NumTrucks, Case.NumTrucks) << Case.Name;
			EXPECT_GE(Traffic.MinTargets, 5) << Case.Name << ", " << Round;
			Server = &Restart(*Server);
		}
		DestroyTrucks();
	}
}

// There are as many trucks as docks and each starts at a dock of its own, so every truck heads for
// a place that another one occupies. None can go on unless they give way to each other.
TEST_F(TruckDrives, TrucksThatWaitForEachOthersDocksChangePlaces)
{
	const FVector Places[] = { Wilds, Wilds + FVector(4000, 0, 0), Wilds + FVector(2000, 4000, 0) };
	for (const int32 NumStations : { 2, 3 })
	{
		TArray<FPathPoint> Docks;
		TArray<AKRBuildableDockingStation*> Stations;
		for (int32 Index = 0; Index < NumStations; ++Index)
		{
			Docks.Add({ Places[Index], 0 });
			Stations.Add(SpawnBuilding<AKRBuildableDockingStation>(*Server, TEXT("WheeledVehicles/Build_Wainhouse"), Places[Index]));
			GivePower(Stations.Last());
			Stations.Last()->GetFuelInventory()->AddStack(FInventoryStack(100, LoadContentClass(TEXT("Generators/Desc_Peat"))));
		}
		AKRDrivingTargetList& Path = *LayPath(*Server, Docks);
		for (int32 Index = 0; Index < NumStations; ++Index)
		{
			Launch(Path, Index);
		}
		const FTraffic Traffic = Watch(300.0);
		EXPECT_GE(Traffic.MinTargets, 3) << NumStations;
		EXPECT_LT(Traffic.LongestStay, 120.0) << NumStations;
		DestroyTrucks();
		// The next pass builds at the same places, so the stations have to go as well as the
		// trucks.
		for (AKRBuildableDockingStation* const Station : Stations)
		{
			Station->Destroy();
		}
	}
}

TEST_F(TruckDrives, TrucksPassOneWhoseDriverHasLostHisConnectionAndItDrivesOnOnceHeIsBackAndGetsOut)
{
	AKRDrivingTargetList& Path = *LayRoundPath(*Server, Wilds, 4000, 24, 40);
	Launch(Path, 8);
	Launch(Path, 16);
	// A pointer, because a restart replaces the truck and the check below then finds it again by
	// its driver.
	AKRWheeledVehicle* Abandoned = &Launch(Path, 0);
	FTestWorld& Ada = OpenClient(*Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(Abandoned->DriverEnter(CastChecked<AKRCharacterPlayer>((*Server)->GetFirstPlayerController()->GetPawn())));
	Advance(1.0);
	CloseWorld(Ada);

	// The others have to pass in simulation, after a restart, and as real trucks before a player's eyes.
	const auto ExpectOthersToPass = [&](const char* Case)
	{
		UClass* const Fuel = LoadContentClass(TEXT("Generators/Desc_Lignite"));
		TMap<const AKRWheeledVehicle*, TSet<const AKRTargetPoint*>> Reached;
		for (TActorIterator<AKRWheeledVehicle> It(*Server); It; ++It)
		{
			// Fresh fuel for each of the three cases, so that no truck stops for lack of it during
			// the 150 seconds.
			It->GetFuelInventory()->AddStack(FInventoryStack(50, Fuel), true);
		}
		for (int32 Second = 0; Second < 150; ++Second)
		{
			Advance(1.0);
			for (TActorIterator<AKRWheeledVehicle> It(*Server); It; ++It)
			{
				Reached.FindOrAdd(*It).Add(It->GetInfo()->GetTarget());
				Abandoned = It->GetDriver() ? *It : Abandoned;
			}
		}
		ASSERT_EQ(Reached.Num(), 3) << Case;
		for (const auto& [Truck, Targets] : Reached)
		{
			// The abandoned truck keeps one target all the time, while the others must have had
			// each of the 24 points, which takes them past it.
			EXPECT_EQ(Targets.Num(), Truck == Abandoned ? 1 : 24) << Case;
		}
	};
	ExpectOthersToPass("unseen");
	Server = &Restart(*Server);
	ExpectOthersToPass("after a restart");
	APlayerController* const Ben = Server->Join(TEXT("?Name=Ben"));
	// Puts the player in the middle of the loop, so that the trucks around him are real ones.
	Ben->GetPawn()->SetActorLocation(Wilds + FVector(0, 0, 100));
	ExpectOthersToPass("before a player's eyes");

	const APlayerController* const Returned = Server->Join(TEXT("?Name=Ada"));
	// He comes back as the truck itself, because his character is still its driver.
	ASSERT_EQ(Returned->GetPawn(), Abandoned);
	Abandoned->Server_DriverLeave();
	const AKRTargetPoint* const Target = Abandoned->GetInfo()->GetTarget();
	EXPECT_TRUE(AdvanceUntil([&] { return Abandoned->GetInfo()->GetTarget() != Target; }, 30.0));
}

TEST_F(TruckDrives, EverythingGoesOnAfterARestart)
{
	// One truck moves, one waits at a stop, and one is blocked behind it. A fourth one has no fuel.
	AKRDrivingTargetList* Path = LayRoundPath(*Server, Wilds, 4000, 24, 40);
	PointsOf(*Path)[10]->SetTargetSpeed(0);
	PointsOf(*Path)[10]->SetWaitTime(60.f);
	// The truck from point 9 soon waits at point 10, the one from 6 comes up behind it, and the
	// one from 20 has a free road.
	for (const int32 Start : { 20, 9, 6 })
	{
		Launch(*Path, Start);
	}
	AKRWheeledVehicle& Empty = Launch(*LayRoundPath(*Server, Wilds + FVector(0, 15000, 0), 3000, 10));
	Empty.GetFuelInventory()->Empty();
	Advance(20.0);

	// Holds plain values, since the trucks themselves do not outlive the restart they are compared
	// across.
	struct FTruck
	{
		FVector Location;
		int32 Target;
		float WaitTime;
		bool bIsMoving, bIsBlocked;
	};
	const auto Describe = [&]
	{
		TArray<FTruck> Trucks;
		// The descriptions are compared by index, so this relies on the trucks coming in the same
		// order after a restart.
		for (TActorIterator<AKRWheeledVehicle> It(*Server); It; ++It)
		{
			UKRSplinePathMovementComponent& Movement = MovementOf(**It);
			Trucks.Add({ Movement.GetSimulatedLocation(), It->GetInfo()->GetTargetList()->FindTargetIndex(It->GetInfo()->GetTarget()), It->GetTargetWaitTime(),
				Movement.IsMoving(), Movement.IsBlocked() });
		}
		return Trucks;
	};
	for (int32 Round = 0; Round < 4; ++Round)
	{
		const TArray<FTruck> Before = Describe();
		Server = &Restart(*Server);
		if (Round == 1)
		{
			Server = &Restart(*Server); // This save is made before the first frame.
		}
		Advance(0.4);
		const TArray<FTruck> After = Describe();
		ASSERT_EQ(After.Num(), 4);
		for (int32 Index = 0; Index < 4; ++Index)
		{
			EXPECT_EQ(Before[Index].Target, After[Index].Target) << Round << ", " << Index;
			EXPECT_EQ(Before[Index].bIsMoving, After[Index].bIsMoving) << Round << ", " << Index;
			EXPECT_EQ(Before[Index].bIsBlocked, After[Index].bIsBlocked) << Round << ", " << Index;
			EXPECT_NEAR(Before[Index].WaitTime, After[Index].WaitTime, 0.5f) << Round << ", " << Index;
			// Besides any error from saving, the limit has to cover what a moving truck drives in
			// the 0.4 seconds since the restart.
			EXPECT_LT(FVector::Dist(Before[Index].Location, After[Index].Location), 1050.0) << Round << ", " << Index;
		}
		Advance(13.0);
	}
	EXPECT_EQ(FindActor<AKRDrivingTargetList>(*Server)->CountTargets(), 24);

	// With the 20 seconds at the start and four rounds of 13.4, this makes 88.6 seconds. The first
	// wait of 60 is over by then, so a truck that never left its stop would show.
	Advance(15.0);
	for (const FTruck& Truck : Describe())
	{
		// The exception for target 2 is for the truck without fuel, which may stand still for no
		// other reason.
		EXPECT_TRUE(Truck.bIsMoving || Truck.WaitTime > 0.f || Truck.bIsBlocked || Truck.Target == 2);
		EXPECT_FALSE(Truck.Target == 10 && Truck.WaitTime == 0.f && !Truck.bIsMoving && !Truck.bIsBlocked);
	}
}

TEST_F(TruckDrives, AnEmptyPathStaysHiddenAfterARestart)
{
	SpawnTruck(*Server, Wilds)->Server_TogglePathVisibility();
	// Begins before the restart, so that warnings from both saving and loading are counted.
	const FLogLines Log(TEXT("LogSave"));
	Server = &Restart(*Server);
	EXPECT_FALSE(FindActor<AKRWheeledVehicle>(*Server)->GetPathVisibility());
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(TruckDrives, ATruckDrivesOnAfterItsPathWasCutOnLoading)
{
	// Loading keeps 2001 of the 2040 points. A truck at 1990 still has its target but soon comes
	// to the cut, while one at 2010 has lost its target and needs another.
	for (const int32 Start : { 1990, 2010 }) // Before the cut, and on the part that is lost.
	{
		Launch(*LayRoundPath(*Server, Wilds, 15000, 2040, 40), Start);
		Advance(1.0);
		Server = &Restart(*Server);
		AKRWheeledVehicle& Truck = *FindActor<AKRWheeledVehicle>(*Server);
		EXPECT_EQ(Truck.GetInfo()->GetTargetList()->CountTargets(), 2001);
		TSet<AKRTargetPoint*> Targets;
		EXPECT_TRUE(AdvanceUntil(
			[&]
			{
				Targets.Add(Truck.GetInfo()->GetTarget());
				return Targets.Num() > 10;
			},
			120.0))
			<< Start;
		// The next pass looks for the only truck in the world, so this one must be gone.
		Truck.Destroy();
	}
}

TEST_F(TruckDrives, ATargetThatTakesNoTimeIsReachedAtOnce)
{
	// The path has a single point, so the truck's next target is the one it stands on and there is
	// no way to drive.
	AKRWheeledVehicle& Truck = Launch(*LayPath(*Server, { { Wilds, 0, 5.f } }));
	for (int32 Stop = 0; Stop < 3; ++Stop)
	{
		// A wait that has just begun shows more than 4.5 of its 5 seconds. It must begin within a
		// second each time, also after the previous one has run out.
		EXPECT_TRUE(AdvanceUntil([&] { return Truck.GetTargetWaitTime() > 4.5f; }, 1.0));
		Advance(5.0);
	}
}

TEST_F(TruckDrives, PathsAreSavedFoundSharedAndForgotten)
{
	AKRWheeledVehicle& Truck = Launch(*LayRoundPath(*Server, Wilds, 3000, 10));
	AKRWheeledVehicle& Cart = *SpawnTruck(*Server, Wilds, 0, TEXT("WheeledVehicles/Vehicle_Barrow"));
	Tick();
	AKRDrivingTargetList* const Ring = Truck.GetInfo()->GetTargetList();
	const auto GetNames = [&](const TCHAR* Filter, UClass* Type)
	{
		TArray<AKRSavedWheeledVehiclePath*> Found;
		Vehicles().FindSavedWheeledVehiclePaths(Filter, Type, Truck.GetInfo(), Found);
		FString Names;
		for (const AKRSavedWheeledVehiclePath* const Path : Found)
		{
			Names += Path->mPathName + TEXT("; ");
		}
		return Names;
	};

	Vehicles().SaveWheeledVehiclePath(TEXT("Quarry Ring"), Truck.GetInfo());
	Cart.Server_LoadPath(LayPath(*Server, { { Wilds + FVector(9000, 0, 0) }, { Wilds + FVector(9000, 900, 0) } }, TEXT("WheeledVehicles/Vehicle_Barrow")));
	Vehicles().SaveWheeledVehiclePath(TEXT("Äcker"), Cart.GetInfo());
	// Saving the same path again renames it: the old name is free afterwards, and no third entry
	// appears in the searches.
	Vehicles().SaveWheeledVehiclePath(TEXT("Ring of the Quarry"), Truck.GetInfo());
	EXPECT_EQ(GetNames(TEXT(" "), nullptr), TEXT("Ring of the Quarry; Äcker; "));
	// The words may come in another order and case, and with extra blanks between them, but each
	// has to occur in the name.
	EXPECT_EQ(GetNames(TEXT("quarry  RING"), nullptr), TEXT("Ring of the Quarry; "));
	EXPECT_EQ(GetNames(TEXT("äck"), nullptr), TEXT("Äcker; "));
	EXPECT_EQ(GetNames(TEXT(""), Cart.GetClass()), TEXT("Äcker; "));
	// A base class also finds the paths of the classes derived from it, so both appear.
	EXPECT_EQ(GetNames(TEXT(""), AKRWheeledVehicle::StaticClass()), TEXT("Ring of the Quarry; Äcker; "));
	EXPECT_TRUE(Vehicles().IsPathNameTaken(TEXT("RING OF THE QUARRY")));
	EXPECT_TRUE(Vehicles().IsPathNameTaken(TEXT("äCKER")));
	EXPECT_FALSE(Vehicles().IsPathNameTaken(TEXT("Quarry Ring")));
	const AKRSavedWheeledVehiclePath& Saved = *Vehicles().GetSavedPaths()[0];
	EXPECT_TRUE(Saved.mIsInUseByThisVehicle);
	EXPECT_LT(Saved.mDistanceFromVehicle, 1000.f);
	EXPECT_NEAR(Saved.mFuelConsumptionPerTrip, Ring->GetPathFuelConsumption() / 30.f, 0.01f);

	// The list lives as long as a truck or a saved path holds it.
	Cart.Server_LoadPath(Ring);
	EXPECT_EQ(Saved.mUserCount, 2);
	// Held weakly, so that this test does not itself keep the list alive.
	const TWeakObjectPtr<AKRDrivingTargetList> Held = Ring;
	Truck.Destroy();
	Cart.Destroy();
	// Both trucks are gone, and the saved path alone keeps the list.
	EXPECT_TRUE(IsValid(Held.Get()) && !Saved.mIsInUse);
	Vehicles().UnsaveWheeledVehiclePath(nullptr);
	// Saved refers to this entry and must not be read any more after this line.
	Vehicles().UnsaveWheeledVehiclePath(Vehicles().GetSavedPaths()[0]);
	EXPECT_FALSE(IsValid(Held.Get()));
	EXPECT_EQ(Vehicles().GetSavedPaths().Num(), 1);

	AKRWheeledVehicle& Last = Launch(*LayRoundPath(*Server, Wilds, 3000, 10));
	// Nobody saved this path, so its only truck takes it along.
	const TWeakObjectPtr<AKRDrivingTargetList> Unsaved = Last.GetInfo()->GetTargetList();
	Last.Destroy();
	EXPECT_FALSE(IsValid(Unsaved.Get()));
}

TEST_F(TruckDrives, ASunkenTruckIsPutBackOntoTheFreeGround)
{
	const FVector Place = Wilds + FVector(0, 0, -2000);
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Place, 30);
	AActor* const Block = Server->Get()->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(Wilds + FVector(0, 0, 100)));
	Block->SetActorScale3D(FVector(6, 6, 2));
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetActorLocation().Z > -100.0; }, 65.0));
	// The block reaches up to 200, so the truck has to end up on top of it and not at the bare
	// ground beneath. The 50 allow for some settling.
	EXPECT_GE(Truck.GetActorLocation().Z, 200.0 - 50.0);
	EXPECT_LT(Truck.GetActorLocation().Z, 400.0);
	EXPECT_TRUE(Truck.GetActorRotation().Equals(FRotator(0, 30, 0), 0.1));
	const FVector Rescued = Truck.GetActorLocation();
	// Twice the time that the rescue may take, in which a truck that stands well must not be moved
	// again.
	Advance(130.0);
	EXPECT_EQ(Truck.GetActorLocation(), Rescued);
}
