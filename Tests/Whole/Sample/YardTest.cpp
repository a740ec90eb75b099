/*
 * Dismantles stations, cuts their wires and restarts at random while vehicles are under way, then
 * repairs everything and expects all traffic to move again. OpenYards must come first, since it
 * notes each station's class and place, from which the others find or rebuild it. Between the
 * random actions PlayOn lets time pass and excuses the drones while they have no station to visit.
 * Stations are looked up by place each time, because a restart or a rebuild leaves old pointers
 * useless.
 */
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildablePowerPole.h"
#include "Buildables/KRDismantleInterface.h"
#include "PowerGrid.h"
#include "SampleTraffic.h"
#include "UObject/StrongObjectPtr.h"

namespace
{
	/** Cuts the power of the stations that trucks and drones visit, and dismantles them while the vehicles are on their way or docked. */
	class SampleYards : public SampleTraffic
	{
	protected:
		struct FYard
		{
			// A strong pointer, so that the class is not collected while no station of it stands.
			TStrongObjectPtr<UClass> Class;
			FTransform Place;
			bool bLoads = false;
		};

		void OpenYards()
		{
			TickOnOneThread();
			World = &OpenFactory();
			AddRushHour();
			Ledger.Open(*World);
			for (AKRBuildableDockingStation* const Station : TActorRange<AKRBuildableDockingStation>(World->Get()))
			{
				Yards.Add({ TStrongObjectPtr<UClass>(Station->GetClass()), Station->GetActorTransform(), Station->GetIsInLoadMode() });
			}
			// The drone station has to be added last: PlayOn takes it from Yards.Last(). With the
			// two docking stations it makes three yards.
			const AKRBuildable* const Dovecote = FindBuildableAt(*World, GetSite() + FVector(12500, -11500, 0));
			Yards.Add({ TStrongObjectPtr<UClass>(Dovecote->GetClass()), Dovecote->GetActorTransform() });
			ASSERT_EQ(Yards.Num(), 3);
		}

		AKRBuildable* FindStation(const FYard& Yard) const { return FindBuildableAt(*World, Yard.Place.GetLocation()); }

		void Rebuild(const FYard& Yard)
		{
			AKRBuildable* const Station = SpawnBuilding(*World, Yard.Class.Get(), Yard.Place);
			if (auto* const TruckStation = Cast<AKRBuildableDockingStation>(Station))
			{
				// Mode and fuel belonged to the old station, so the new one gets them again.
				// Pairing concerns drone stations only, hence the return.
				TruckStation->SetIsInLoadMode(Yard.bLoads);
				TruckStation->GetFuelInventory()->AddStack(FInventoryStack(100, LoadContentClass(TEXT("Generators/Desc_Lignite"))));
				return;
			}
			for (AKRBuildableDroneStation* const Home : TActorRange<AKRBuildableDroneStation>(World->Get()))
			{
				if (Home != Station)
				{
					// The other drone stations are paired with the new one, as their old partner
					// has gone.
					Home->GetInfo()->PairStation(CastChecked<AKRBuildableDroneStation>(Station)->GetInfo());
				}
			}
		}

		void Repair()
		{
			for (const FYard& Yard : Yards)
			{
				if (!FindStation(Yard))
				{
					Rebuild(Yard);
				}
				AKRBuildable* const Station = FindStation(Yard);
				// One wire is enough to count as connected; a station without any is wired to the
				// nearest pole.
				if (!GetSocket(Station)->GetWires().IsEmpty())
				{
					continue;
				}
				AKRBuildablePowerPole* Nearest = nullptr;
				for (AKRBuildablePowerPole* const Mast : TActorRange<AKRBuildablePowerPole>(World->Get()))
				{
					if (!Nearest || Mast->GetSquaredDistanceTo(Station) < Nearest->GetSquaredDistanceTo(Station))
					{
						Nearest = Mast;
					}
				}
				Wire(Nearest, Station);
			}
		}

		/** Plays on. The drones have nowhere to go while the station that all of them visit is gone or has no power, and that time does not count. */
		void PlayOn(double Seconds)
		{
			// Steps of one second let the state of the drone station be looked at anew before each
			// of them.
			for (double Left = Seconds; Left > 0.0; Left -= 1.0)
			{
				const AKRBuildable* const Dovecote = FindStation(Yards.Last());
				if (!Dovecote || Dovecote->GetIsDismantled() || GetSocket(Dovecote)->GetWires().IsEmpty())
				{
					for (const AKRDroneVehicle* const Drone : TActorRange<AKRDroneVehicle>(World->Get()))
					{
						// The time of the last change moves along with the second played below:
						// after 20 seconds without the station it is 20 later, and the drone's
						// wait has not grown.
						LastChanges[TCHAR_TO_UTF8(*Drone->GetName())] += 1.0;
					}
				}
				Watch(1.0);
			}
		}

		void Interfere()
		{
			AKRBuildable* const Station = FindStation(Yards[Random.RandRange(0, Yards.Num() - 1)]);
			// Of eight numbers, two dismantle and two repair, so repairs come about as often as
			// losses; the other four have one case each.
			switch (Random.RandRange(0, 7))
			{
			case 0:
			case 1:
				if (Station && IKRDismantleInterface::Execute_CanDismantle(Station))
				{
					IKRDismantleInterface::Execute_Dismantle(Station);
				}
				break;
			case 2:
				// The loop runs over a copy of the list, so that destroying a wire cannot change
				// it on the way. Without a station the list is empty.
				for (AKRBuildableWire* const Line :
					Station ? TArray<TObjectPtr<AKRBuildableWire>>(GetSocket(Station)->GetWires()) : TArray<TObjectPtr<AKRBuildableWire>>())
				{
					Line->Destroy();
				}
				break;
			case 3: SaveAndRestart(); break;
			case 4: LetVisitorAct(); break;
			case 5: LetVisitorGo(); break;
			default: Repair();
			}
		}

		TArray<FYard> Yards;
	};
}

TEST_F(SampleYards, TrucksAndDronesGoOnWhenTheirStationsAndThePowerAreBack)
{
	// With a seed, the test plays a whole hour.
	const double Duration = Seed == 0 ? 600.0 : 3600.0;
	const FLogLines Log;
	OpenYards();
	while (Played < Duration && !HasFatalFailure())
	{
		PlayOn(Random.RandRange(1, 50));
		SCOPED_TRACE(Played);
		Interfere();
	}
	PlayOn(5.0); // What was dismantled last is gone by then.
	Repair();
	for (AKRWheeledVehicle* const Truck : TActorRange<AKRWheeledVehicle>(World->Get()))
	{
		if (Truck->GetDriver())
		{
			Truck->Server_DriverLeave(); // It waits for its driver, even if his player has gone.
		}
	}
	// Counting starts again, so the ten names must all turn up within the last 400 seconds;
	// earlier changes do not help.
	NumChanges.clear();
	Watch(400.0);
	EXPECT_EQ(NumChanges.size(), 10u);
	for (const auto& [Name, Num] : NumChanges)
	{
		EXPECT_GT(Num, 0) << Name;
	}
	EXPECT_EQ(GetWarnings(Log), FString());
}
