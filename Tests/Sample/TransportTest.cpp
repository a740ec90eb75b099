/*
 * Plays the sample factory for an hour of game time in random slices and disturbs it in between:
 * the server restarts from its own save, or a client joins, leaves, is moved about or takes a
 * vehicle. Watch() steps through a slice and counts stops, while SaveAndRestart() compares the
 * stock before and after. World and Visitor are shared by these steps and change under way, so a
 * pointer into a world does not outlive a restart. At the end the stock must balance and the
 * vehicles must have kept running.
 */
#include "Character/KRCharacterPlayer.h"
#include "Drones/KRDroneVehicle.h"
#include "GameFramework/PlayerController.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrain.h"
#include "SampleFactoryFixture.h"
#include "Walkers.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

/** Watches the trains, the truck and the drone of the sample factory. */
class SampleTransport : public FSampleFactoryFixture
{
protected:
	/** Tells a vehicle and its present stop, which is 0 on the way. */
	template<class TFunction> void ForEachVehicle(TFunction Function) const
	{
		for (const AKRTrain* const Train : TActorRange<AKRTrain>(World->Get()))
		{
			// The index of a stop begins at 0, so one is added: a train docked at its first stop
			// tells 1, and 0 is left for the way.
			Function(TCHAR_TO_UTF8(*Train->GetTrainName().ToString()), PTRINT(Train->IsDocked() ? Train->GetTimeTable()->GetCurrentStop() + 1 : 0));
		}
		for (const AKRWheeledVehicle* const Truck : TActorRange<AKRWheeledVehicle>(World->Get()))
		{
			// The address of the station stands for the stop. It is good for comparison alone, and
			// null becomes 0.
			Function("Truck", PTRINT(Truck->GetInfo()->GetCurrentStation()));
		}
		for (const AKRDroneVehicle* const Drone : TActorRange<AKRDroneVehicle>(World->Get()))
		{
			Function("Drone", PTRINT(Drone->GetDockedStation()));
		}
	}

	/** Plays on, counts the stops of each vehicle, and looks out for accidents. */
	void Watch(double Seconds)
	{
		for (double Left = Seconds; Left > 0.0; Left -= 1.0)
		{
			Advance(1.0, Visitor ? DefaultStep : 0.1f);
			ForEachVehicle(
				[this](const std::string& Name, PTRINT Stop)
				{
					// Counts a vehicle that shows up at another stop than a second ago: 0, 2, 2,
					// 0, 2 makes two stops. A new name begins with 0 in both maps.
					NumStops[Name] += Stop != 0 && Stop != LastStops[Name];
					LastStops[Name] = Stop;
				});
			for (const AKRTrain* const Train : TActorRange<AKRTrain>(World->Get()))
			{
				// The assertion leaves only Watch(); the loop of the test ends because it asks
				// HasFatalFailure().
				ASSERT_FALSE(Train->IsDerailed() || Train->HasPendingCollision()) << "after " << World->Get()->GetTimeSeconds() << " s";
			}
		}
	}

	// While the visitor drives, his controller possesses the vehicle, so his body is found as its
	// driver.
	AKRCharacterPlayer* GetVisitorsBody() const
	{
		const APlayerController* const Controller = World->Get()->GetFirstPlayerController();
		const AKRVehicle* const Vehicle = Cast<AKRVehicle>(Controller->GetPawn());
		return Vehicle ? Cast<AKRCharacterPlayer>(Vehicle->GetDriver()) : Cast<AKRCharacterPlayer>(Controller->GetPawn());
	}

	void LetVisitorGo()
	{
		if (Visitor)
		{
			CloseWorld(*Visitor);
			Visitor = nullptr;
		}
	}

	/** Saves whatever is going on, and starts the server again from the save. */
	void SaveAndRestart()
	{
		Save(*World);
		const FLedger Before = TakeStock(*World);
		// The client goes before its server closes, so a restart also ends the visit.
		LetVisitorGo();
		CloseWorld(*World);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		// This must name the save that Save() writes when it gets no name.
		World = &Open(TEXT("?loadgame=Restart"));
		MeterNodes(*World, false);
		EXPECT_EQ(TakeStock(*World), Before) << "after " << World->Get()->GetTimeSeconds() << " s";
		// Stations are remembered by address, which means nothing in the new world. A vehicle that
		// is docked at the restart is thus counted once more.
		LastStops.clear();
	}

	FTestWorld* World = nullptr;
	// Null while nobody visits, which also selects the step of 0.1 in Watch().
	FTestWorld* Visitor = nullptr;
	std::map<std::string, int32> NumStops;
	std::map<std::string, PTRINT> LastStops;
};

TEST_F(SampleTransport, RunsForAnHourWithRestartsAndAVisitorWithoutLossOrAccident)
{
	const FVector Places[] = { FVector(14000, -9500, 0), FVector(22000, 2000, 0), FVector(31000, -2500, 0), FVector(38000, -9000, 0), FVector(42000, 0, 0),
		FVector(42500, -14500, 0), FVector(-20000, 30000, 0) };
	FRandomStream Random(62 + testing::UnitTest::GetInstance()->random_seed()); // "--gtest_shuffle --gtest_random_seed=7" plays another hour.
	TickOnOneThread();
	World = &OpenFactory();
	MeterNodes(*World, true);
	Tick();
	// A copy of the position, since the actor itself goes with the first restart.
	const FVector Site = TActorIterator<ASampleFactory>(World->Get())->GetActorLocation();

	double Played = 0.0;
	// The last slice may run past the hour: begun at 3599, it can end at 3689.
	while (Played < 3600.0 && !HasFatalFailure())
	{
		const double Seconds = Random.RandRange(5, 90);
		Watch(Seconds);
		Played += Seconds;
		SCOPED_TRACE(Played);
		// Both ends are included, and 3 and 4 fall to the default, so that a visit is twice as
		// likely as any other case.
		switch (Random.RandRange(0, 4))
		{
		case 0: SaveAndRestart(); break;
		case 1: LetVisitorGo(); break;
		case 2:
			// He gets into a vehicle that is nearby, or out of the one in which he sits.
			if (Visitor)
			{
				APawn* const Pawn = World->Get()->GetFirstPlayerController()->GetPawn();
				if (AKRVehicle* const Vehicle = Cast<AKRVehicle>(Pawn))
				{
					Vehicle->DriverLeave();
					break;
				}
				TArray<AKRVehicle*> Seats;
				for (AKRVehicle* const Vehicle : TActorRange<AKRVehicle>(World->Get()))
				{
					if (Vehicle->IsA<AKRLocomotive>() || Vehicle->IsA<AKRWheeledVehicle>())
					{
						Seats.Add(Vehicle);
					}
				}
				Seats[Random.RandRange(0, Seats.Num() - 1)]->DriverEnter(GetVisitorsBody());
			}
			break;
		default:
			if (!Visitor)
			{
				Visitor = &OpenClient(*World, TEXT("?Name=Ada"));
			}
			// A visitor who sits in a vehicle stays there, because his pawn is no character then.
			if (AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(World->Get()->GetFirstPlayerController()->GetPawn()))
			{
				FWalkerFixture::Place(Body, Site + Places[Random.RandRange(0, UE_ARRAY_COUNT(Places) - 1)]);
			}
		}
	}
	ExpectBalanced(TakeStock(*World));
	for (const auto& [Name, Num] : NumStops)
	{
		EXPECT_GT(Num, 30) << Name;
	}
	// The loop above judges only names that were seen. Truck and Drone are two of them, so two
	// trains must have been there as well.
	EXPECT_EQ(NumStops.size(), 4u);
}
