/*
 * Puts two trucks and an engine on a powered track before the players of the fixture. One test
 * plays whole random rounds; the others lead a single player into the first truck and out again,
 * and look at what his own machine shows afterwards. Begin has to come first in each test, as it
 * opens the server's world that everything else uses. Park serves both kinds: it brings a truck
 * back to its place or builds a new one.
 */
#include "Components/SkeletalMeshComponent.h"
#include "InputMappingContext.h"
#include "SeatsFixture.h"
#include "Trains.h"
#include "ValueOf.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

namespace
{
	/** Two trucks and an engine. */
	class Seats : public FSeatsFixture
	{
	protected:
		void Begin(int32 NumPlayers)
		{
			Server = &OpenWorld(CourseMap);
			const TArray<AKRBuildableRailroadTrack*> Tracks = LayLine(
				*Server, { Yard + FVector(-15000, 0, 0), Yard + FVector(-5000, 0, 0), Yard + FVector(5000, 0, 0), Yard + FVector(15000, 0, 0) });
			MiddleTrack = Tracks[1];
			PowerTracks(MiddleTrack);
			Tick();
			LetIn(NumPlayers);
		}

		/** Lets the player into a truck and out again. Returns how high his body has sat on his own machine. */
		double MeasureHeightInSeat()
		{
			const FPerson& Ada = People.front();
			Park(0);
			Advance(0.5);
			EXPECT_TRUE(Trucks[0]->DriverEnter(GetBody(Ada)));
			Advance(1.0);
			const UObject* const Seen = FindOnClient(*Ada.Client, GetBody(Ada));
			// Measured from the truck's own height, so that two results can be compared even if
			// the truck has settled differently. The body is the client's copy, the truck the
			// server's.
			const double Height = CastChecked<AKRCharacterPlayer>(Seen)->GetMesh3P()->GetComponentLocation().Z - Trucks[0]->GetActorLocation().Z;
			Trucks[0]->Server_DriverLeave();
			Advance(1.0);
			return Height;
		}

		/** Lets the player sit in a truck for only a moment. Returns how far his arms and his body are from his feet then, on his own machine. */
		FVector2D MeasureMeshesAfterMomentInSeat(double Seconds)
		{
			const FPerson& Ada = People.front();
			Park(0);
			Advance(0.5);
			EXPECT_TRUE(Trucks[0]->DriverEnter(GetBody(Ada)));
			Advance(Seconds);
			Trucks[0]->Server_DriverLeave();
			Advance(1.0);
			const AKRCharacterPlayer* const Own = CastChecked<AKRCharacterPlayer>(GetOwnPlayer(Ada).GetPawn());
			// The feet lie half a capsule below the body's origin. The half height is read now and
			// not assumed, because it is smaller while he crouches.
			const FVector Feet(0, 0, -Own->GetSimpleCollisionHalfHeight());
			return { FVector::Dist(Own->GetMesh1P()->GetRelativeLocation(), Feet), FVector::Dist(Own->GetMesh3P()->GetRelativeLocation(), Feet) };
		}

		/** Dismantles a truck in which the player sits, while the news of it overtakes that of his own body. Returns whether he still has its keys. */
		bool KeepsKeysOfLostTruck()
		{
			const FPerson& Ada = People.front();
			Park(0);
			Advance(0.5);
			EXPECT_TRUE(Trucks[0]->DriverEnter(GetBody(Ada)));
			Advance(0.5);
			const FTestKeys Keys(*this, Ada.Client->GetPlayer());
			// Fetched while the truck exists, since it is needed again after the truck is gone.
			const auto* const Context = ValueOf<TObjectPtr<UInputMappingContext>>(Trucks[0].Get(), TEXT("mMappingContext")).Get();
			// Without this, a player who never got the keys would pass the test as well.
			EXPECT_TRUE(Keys.GetSubsystem().HasMappingContext(Context));

			APawn* const Seen = Ada.Client->GetPlayer()->GetPawn();
			// Plays the early news on the client by hand: its copy of the truck loses the
			// controller and goes before the server destroys the real one. Passing true lets a
			// client destroy an actor over which it has no authority.
			Seen->Controller = nullptr;
			Seen->OnRep_Controller();
			Seen->Destroy(true);
			Trucks[0]->Destroy();
			Advance(1.0);
			EXPECT_TRUE(Ada.Client->GetPlayer()->GetPawn()->IsA<AKRCharacterPlayer>());
			return Keys.GetSubsystem().HasMappingContext(Context);
		}

	private:
		static inline const FVector Yard{ 0, -12000, 0 };

		void Park(int32 Index)
		{
			// Truck 0 stands at Y -11400 and truck 1 at -10850, both beside the track at -12000.
			const FTransform Transform(FRotator::ZeroRotator, Yard + FVector(0, 600 + Index * 550, 20));
			TWeakObjectPtr<AKRWheeledVehicle>& Truck = Trucks[Index];
			if (Truck.IsValid() && !Truck->GetIsDismantled())
			{
				Truck->SetActorLocationAndRotation(Transform.GetLocation(), Transform.GetRotation(), false, nullptr, ETeleportType::TeleportPhysics);
				return;
			}
			// Spawning is deferred so that the recipe is known before FinishSpawning runs. The
			// fuel is added only after that, and a truck that is merely moved back gets no more of
			// it.
			Truck = (*Server)->SpawnActorDeferred<AKRWheeledVehicle>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), Transform);
			Truck->SetBuiltWithRecipe(LoadContentClass(TEXT("WheeledVehicles/Recipe_Dray")));
			Truck->FinishSpawning(Transform);
			Truck->GetFuelInventory()->AddStack(FInventoryStack(100, LoadContentClass(TEXT("Generators/Desc_Peat"))));
		}

		void Prepare() override
		{
			for (int32 Index = 0; Index < int32(std::size(Trucks)); ++Index)
			{
				Park(Index);
			}
			// The line reaches from X -15000 to 15000. An engine that is more than 10000 from the
			// middle is replaced, so that each round starts with track on both sides.
			if (!Train.IsValid() || FMath::Abs(GetVehicle(Train.Get(), 0)->GetActorLocation().X) > 10000.0)
			{
				if (Train.IsValid())
				{
					IKRDismantleInterface::Execute_Dismantle(GetVehicle(Train.Get(), 0));
				}
				Train = PlaceTrain(MiddleTrack, 5000.f, TEXT("D"));
			}
			// The vehicles get time to settle first, since ChooseGoals places the players by where
			// they stand then.
			Advance(1.5);
			ChooseGoals();
			Advance(0.5);
		}

		void HappenToVehicle(FPerson& Person, AKRVehicle& Vehicle) override
		{
			AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>(&Vehicle);
			// Nothing happens to an engine here, so such a draw passes without an incident.
			if (!Truck)
			{
				return;
			}
			switch (Random.RandHelper(4))
			{
			case 0:
				Note(Truck->GetName() + TEXT(" dies"));
				Truck->GetHealthComponent()->Kill();
				break;
			case 1:
				if (IKRDismantleInterface::Execute_CanDismantle(Truck))
				{
					Note(Truck->GetName() + TEXT(" is dismantled"));
					IKRDismantleInterface::Execute_Dismantle(Truck);
				}
				break;
			case 2:
				Note(Truck->GetName() + TEXT(" falls into the water"));
				// The place has a Y above 5900, where the fixture expects the pool.
				Truck->SetActorLocation(FVector(1000, 8000, -100), false, nullptr, ETeleportType::TeleportPhysics);
				break;
			default:
				// Concerns the truck this player drives on his own machine, not the one drawn. The
				// call goes out from the client, so it has to cross the bad line.
				if (AKRWheeledVehicle* const Own = Cast<AKRWheeledVehicle>(Person.Client->GetPlayer()->GetPawn()))
				{
					Note(Person.Name + TEXT(" switches the autopilot"));
					Own->Server_ToggleAutoPilot();
				}
				break;
			}
		}

		// The order decides who gets what: the third player gets the engine. Entries may be null
		// when a vehicle is gone, and TryUseKey then sends that player away.
		TArray<AKRVehicle*> FindLastGoals() override { return { Trucks[0].Get(), Trucks[1].Get(), Train.IsValid() ? GetVehicle(Train.Get(), 0) : nullptr }; }

		TWeakObjectPtr<AKRWheeledVehicle> Trucks[2];
		TWeakObjectPtr<AKRTrain> Train;
		AKRBuildableRailroadTrack* MiddleTrack = nullptr;
	};
}

TEST_F(Seats, NobodyIsStuckAfterABustleOnBadLines)
{
	Begin(3);
	PlayRounds(5, 1000);
}

TEST_F(Seats, NobodyKeepsTheKeysOfATruckThatIsGone)
{
	Begin(1);
	EXPECT_FALSE(KeepsKeysOfLostTruck());
}

TEST_F(Seats, WhoeverGetsInWhileHeCrouchesSitsAsLowAsOthers)
{
	Begin(1);
	// The first measurement, taken upright, is the standard for the second. Each one ends with the
	// player outside, so the truck can be used again.
	const double Height = MeasureHeightInSeat();
	CastChecked<AKRCharacterPlayer>(GetOwnPlayer(People.front()).GetPawn())->Crouch();
	EXPECT_NEAR(MeasureHeightInSeat(), Height, 1);
}

TEST_F(Seats, WhoeverCrouchesAndSitsForOnlyAMomentHasHisArmsAndBodyWhereTheyWere)
{
	Begin(1);
	for (const double Seconds : { 0.03, 0.07, 0.1, 0.2 })
	{
		// He crouches anew for each duration, on his own machine, before he is put into the seat.
		CastChecked<AKRCharacterPlayer>(GetOwnPlayer(People.front()).GetPawn())->Crouch();
		EXPECT_LT(MeasureMeshesAfterMomentInSeat(Seconds).GetMax(), 1.0) << Seconds;
	}
}
