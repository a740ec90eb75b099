/*
 * Lets people ride trains through random mishaps and checks that they can still get out and use
 * their keys. Begin has to come first: it opens the map, lays a long straight line and lets the
 * players in. The base class runs the rounds, for which Prepare sets up two trains,
 * HappenToVehicle brings about one random event, and Gather and FindLastGoals calm everything
 * down. The last test goes without rounds and repeats one scene with different times away.
 */
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Net/NetSocket.h"
#include "SeatsFixture.h"
#include "SeedOf.h"
#include "Trains.h"

namespace
{
	/** Trains that roll, grow, break apart, derail and run out of sight. */
	class Riders : public FSeatsFixture
	{
	protected:
		static void SetUpTestSuite()
		{
			// The map that Begin opens lies under this path, so it must be known before the first
			// test.
			FPackageName::RegisterMountPoint(TEXT("/VehicleTests/"), FPaths::ProjectDir() + TEXT("Tests/WheeledVehicles/WheeledVehicles/Content/"));
		}

		void Begin(int32 NumPlayers)
		{
			constexpr double Length = 5000.0;
			constexpr int32 NumTracks = 56;
			LongestBustle = 10.f;
			Server = &OpenWorld(TEXT("/VehicleTests/LongMeadow"));
			TArray<FVector> Points;
			// 57 points make 56 tracks, from X = -140000 to 140000. FarAway, at 130000, is still
			// beside the line.
			for (int32 Index = 0; Index <= NumTracks; ++Index)
			{
				Points.Add(FVector((Index - NumTracks / 2) * Length, 0, 0));
			}
			MiddleTrack = LayLine(*Server, Points)[NumTracks / 2];
			PowerTracks(MiddleTrack);
			Tick();
			LetIn(NumPlayers);
		}

		/** Takes a player out of sight of an engine and, after a while, into its seat. Returns whether he can get out again. */
		bool CanLeaveEngineThatComesBack(double SecondsAway)
		{
			FPerson& Ada = People.front();
			AKRVehicle* const Engine = FindVehicles()[0];
			// The client must have seen the engine from nearby before it can lose it.
			PlaceBeside(Ada, *Engine, 0.0);
			Advance(3.0);
			// The loss and the jitter come from a random seed, so the news of the engine and of
			// its driver arrives in a different order from call to call.
			NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.2, .Loss = 0.3, .Seed = Random.RandRange(1, 1000000) });
			PlaceAt(Ada, FVector(FarAway, 0, 0));
			Advance(SecondsAway);
			// The server seats him while his client may have no engine yet, or may be about to
			// drop it.
			EXPECT_TRUE(Engine->DriverEnter(GetBody(Ada)));
			Advance(2.0);
			// The line is good again before the key is pressed. A failure then means a lasting
			// fault and not a lost key.
			NetSockets::SetLocalConditions({});
			Advance(2.0);
			FTestKeys(*this, Ada.Client->GetPlayer()).Tap(EKeys::E);
			Advance(1.0);
			const bool bHasLeft = !Drives(Ada);
			// Empties the seat also when the key did not work, so that the next attempt can enter
			// it.
			Engine->DriverLeave();
			return bHasLeft;
		}

		AKRBuildableRailroadTrack* MiddleTrack = nullptr;

	private:
		static constexpr double FarAway = 130000.0;

		static AKRTrain* GetTrain(const AKRVehicle& Vehicle) { return CastChecked<AKRRailroadVehicle>(&Vehicle)->GetTrain(); }
		TArray<AKRTrain*> FindTrains() const
		{
			TArray<AKRTrain*> Trains;
			AKRRailroadSubsystem::Get(Server->Get())->GetAllTrains(Trains);
			return Trains;
		}

		/** Returns whether no vehicle stands at a place on the tracks. */
		bool IsFree(const FRailroadTrackPosition& Place) const
		{
			// Less than the 1500 at which a new engine is put behind the last vehicle, so that
			// vehicle does not block the place itself.
			constexpr double VehicleLength = 1400.0;
			FVector Location, Direction;
			Place.GetWorldLocationAndDirection(Location, Direction);
			for (const AKRRailroadVehicle* const Vehicle : TActorRange<AKRRailroadVehicle>(Server->Get()))
			{
				if (FVector::Dist(Vehicle->GetActorLocation(), Location) < VehicleLength)
				{
					return false;
				}
			}
			return true;
		}

		void Prepare() override
		{
			for (AKRTrain* const Train : FindTrains())
			{
				// Goes through a copy, because destroying a vehicle changes the list of its train.
				for (AKRRailroadVehicle* const Vehicle : TArray<TObjectPtr<AKRRailroadVehicle>>(Train->GetConsist().Vehicles))
				{
					Vehicle->Destroy();
				}
			}
			constexpr const TCHAR* Drawings[] = { TEXT("D"), TEXT("DHD"), TEXT("Dd"), TEXT("dHHD"), TEXT("DH") };
			for (const float Place : { -4000.f, 4000.f })
			{
				float Moved = 0.f;
				FRailroadTrackPosition Position(MiddleTrack, 0.f, Random.RandHelper(2) ? 1.f : -1.f);
				// The distance counts in the direction of the position, so it is multiplied by
				// that direction. For -4000 and a position that looks backwards, it is 4000 ahead,
				// which is the same place. The trains thus stay apart whichever way they look.
				AKRRailroadSubsystem::MoveTrackPosition(Position, Place * Position.Forward, Moved, 0.f);
				AKRTrain* const Train = PlaceTrain(Position, Drawings[Random.RandHelper(int32(std::size(Drawings)))]);
				Note(Train->GetName() + TEXT(" is ") + DrawTrain(Train));
			}
			Advance(1.5);
			for (AKRTrain* const Train : FindTrains())
			{
				Train->GetSimulationData().Velocity = Random.RandHelper(2) ? Random.FRandRange(-800.f, 800.f) : 0.f;
			}
			ChooseGoals();
			Advance(0.3);
		}

		void HappenToVehicle(FPerson& Person, AKRVehicle& Vehicle) override
		{
			AKRTrain* const Train = GetTrain(Vehicle);
			// May be any vehicle of the train, also the one the person is concerned with.
			AKRRailroadVehicle* const Any = GetVehicle(Train, Random.RandHelper(Train->GetConsist().Vehicles.Num()));
			// The numbers 7 and 8 have no case of their own, so running to the vehicle is twice as
			// likely as each other event.
			switch (Random.RandHelper(9))
			{
			case 0:
				// At least two vehicles remain, so there is something left to ride.
				if (FindVehicles().Num() > 2 && IKRDismantleInterface::Execute_CanDismantle(Any))
				{
					Note(Any->GetName() + TEXT(" is dismantled"));
					IKRDismantleInterface::Execute_Dismantle(Any);
				}
				break;
			case 1:
				Train->GetSimulationData().Velocity = Random.FRandRange(-3300.f, 3300.f);
				Note(FString::Printf(TEXT("%s rolls with %g"), *Train->GetName(), GetVelocity(Train)));
				break;
			case 2:
				if (AKRRailroadVehicle* const Last = Train->GetLastVehicle(); !Train->IsDerailed())
				{
					float Moved = 0.f;
					FRailroadTrackPosition Place = Last->GetTrackPosition();
					// Behind a vehicle that stands the wrong way round is ahead on its track
					// position, so the sign changes.
					const float Distance = Last->IsOrientationReversed() ? 1500.f : -1500.f;
					if (AKRRailroadSubsystem::MoveTrackPosition(Place, Distance, Moved, 0.f) && IsFree(Place))
					{
						Note(Last->GetName() + TEXT(" gets an engine behind it"));
						PlaceRailroadVehicle(Place, TEXT("Railroad/Vehicle_Drover"), Last);
					}
				}
				break;
			case 3:
				// The last vehicle has none behind it and cannot lose its train.
				if (AKRRailroadVehicle* const Next = Any->GetNextVehicle(); Next && !Train->IsDerailed())
				{
					Note(Any->GetName() + TEXT(" loses its train"));
					AKRRailroadSubsystem::Get(Server->Get())->DecoupleTrains(Any, Next, EDecouplingPolicy::KeepFront);
				}
				break;
			case 4:
				Note(Train->GetName() + (Train->IsDerailed() ? TEXT(" is put back") : TEXT(" derails")));
				Train->IsDerailed() ? Train->Rerail() : Train->NetMulticast_OnDerail(GetVelocity(Train));
				break;
			case 5:
				Note(Train->GetName() + TEXT(" switches its autopilot"));
				Train->SetSelfDrivingEnabled(!Train->IsSelfDrivingEnabled());
				break;
			case 6:
				Note(Person.Name + TEXT(" walks far away"));
				// From the nearer places, he still sees the train, but not who sits in it.
				PlaceAt(Person, FVector(Random.FRandRange(45000.f, float(FarAway)) * (Random.RandHelper(2) ? 1.f : -1.f), -2000, 0));
				break;
			default:
				Note(Person.Name + TEXT(" runs to ") + Vehicle.GetName());
				Person.Goal = &Vehicle;
				PlaceBeside(Person, Vehicle, 0.0);
				break;
			}
		}

		void Gather() override
		{
			const TArray<AKRVehicle*> Vehicles = FindVehicles();
			for (AKRTrain* const Train : FindTrains())
			{
				Train->GetSimulationData().Velocity = 0.f;
			}
			Advance(5.0); // A client lets its train roll on for a while.
			double Shift = -500.0;
			for (const FPerson& Person : People)
			{
				Shift += 200.0;
				// Only the X of a vehicle is kept, and the people stand 900 beside the line. For
				// three of them the shifts are -300, -100 and 100, so they do not stand in each
				// other even at the same vehicle.
				PlaceAt(Person, Vehicles[Random.RandHelper(Vehicles.Num())]->GetActorLocation() * FVector(1, 0, 0) + FVector(Shift, 900, 0));
			}
			Advance(3.0);
		}

		TArray<AKRVehicle*> FindLastGoals() override
		{
			for (AKRTrain* const Train : FindTrains())
			{
				// Derailed trains are put back first, so that the last goals are vehicles standing
				// still on the track.
				Train->Rerail();
				Train->GetSimulationData().Velocity = 0.f;
			}
			Advance(1.0);
			return FindVehicles();
		}
	};
}

TEST_F(Riders, NobodyIsStuckAfterRidingTrainsOnBadLines)
{
	Begin(3);
	PlayRounds(6, 3000);
}

TEST_F(Riders, ADriverHasTheKeysOfAnEngineThatHisMachineHadForgotten)
{
	Begin(1);
	PlaceTrain(MiddleTrack, 0.f, TEXT("D"));
	// A fixed start for the random numbers makes a failure repeatable.
	Random.Initialize(SeedOf(1));
	// Small steps move the entry across the time in which the client may forget the engine, as the
	// critical moment is short.
	for (double SecondsAway = 0.6; SecondsAway < 1.0; SecondsAway += 0.05)
	{
		EXPECT_TRUE(CanLeaveEngineThatComesBack(SecondsAway)) << SecondsAway;
	}
}
