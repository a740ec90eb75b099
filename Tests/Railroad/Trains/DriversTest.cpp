/*
 * Plays random rounds in which two players share a train, and looks for a train that disobeys,
 * rolls alone or shows wrong outlines. PlayRound builds a line with Begin and then alternates
 * between some deeds and FindFaults, until a fault is found or the steps are used up. All choices
 * come from the one random stream, so an added or removed draw changes everything after it in the
 * round. Note records each deed with the server's time, and this story goes into the failure
 * message. Keys pressed by the last check stay down until the next deed.
 */
#include "Buildables/KRDismantleInterface.h"
#include "EngineUtils.h"
#include "Math/RandomStream.h"
#include "Rendering/KROutlineColor.h"
#include "Rounds.h"
#include "Stations.h"
#include "TrainFixture.h"
#include "Views.h"

namespace
{
	/**
	 * Players who share the two engines of a train on a hilly line. They leave the game in their seats and come back, the train drives itself for a while,
	 * gets a wagon or loses it, and the server restarts. The seed decides what happens.
	 */
	class Drivers : public FTrainFixture
	{
	protected:
		struct FPerson
		{
			FString Name;
			/** Null while he has left the game. */
			FTestWorld* Client = nullptr;
			// Set by TryControls and released by DoSomething. It is valid only while Client is
			// set, because LeaveGame resets both together.
			FKey HeldKey;
		};

		/** Plays for a while in a new world. Returns what is wrong after one of the steps, and what has happened until then. */
		FString PlayRound(int32 Seed)
		{
			constexpr int32 NumSteps = 16;
			Random.Initialize(Seed);
			Story.Empty();
			People = { { TEXT("Ada") }, { TEXT("Bob") } };
			Begin();
			FString Faults;
			// Up to 16 steps with one to three deeds each. The first fault ends the round, so the
			// story stops near its cause.
			for (int32 Step = 0; Step < NumSteps && Faults.IsEmpty(); ++Step)
			{
				for (int32 Deed = Random.RandRange(1, 3); Deed > 0; --Deed)
				{
					DoSomething();
					Advance(Random.FRandRange(0.f, 4.f));
				}
				Faults = FindFaults();
			}
			// The clients have to go before the server that they are connected to.
			for (FPerson& Person : People)
			{
				LeaveGame(Person);
			}
			CloseWorld(*Server);
			return Faults.IsEmpty() ? Faults : Faults + TEXT("What happened:\n") + Story;
		}

	private:
		void Begin()
		{
			constexpr int32 NumTracks = 10;
			const FVector Start = Origin + FVector(3000, 0, 0);
			OpenServer();
			TArray<double> Climbs;
			double Height = 0.0;
			for (int32 Index = 1; Index < NumTracks; ++Index)
			{
				const double NextHeight = Random.FRandRange(0.f, 300.f);
				// The line is laid from climbs, not heights. Heights of 120 and then 80 give
				// climbs of 120 and -40, so the line stays between 0 and 300 cm.
				Climbs.Add(NextHeight - Height);
				Height = NextHeight;
			}
			// The last track is level, for the station on it.
			Climbs.Add(0.0);
			AKRBuildableRailroadStation* const East = PlaceStation(LayPoweredLine(Climbs, Start).Last());
			AKRBuildableRailroadStation* const West = PlaceStation(LayTrack(*Server, Start, Origin));
			// Each train has an engine at both ends, the last one turned round, so that both
			// players can find a seat.
			constexpr const TCHAR* Drawings[] = { TEXT("Dd"), TEXT("DHd"), TEXT("DHHd") };
			Train = PlaceTrain(At(Random.FRandRange(8000.f, 35000.f)), Drawings[Random.RandHelper(3)]);
			Schedule(Train, { East, West });
			// The timetable is there from the beginning, but the round starts with a train that is
			// driven by hand. One of the deeds switches this.
			Train->SetSelfDrivingEnabled(false);
			Advance(0.5);
		}

		void DoSomething()
		{
			for (FPerson& Person : People)
			{
				if (Person.HeldKey.IsValid())
				{
					KeysOf(Person).Release(Person.HeldKey);
					Person.HeldKey = FKey();
				}
			}
			// Of ten numbers, one restarts the server, one switches self-driving, two change the
			// wagons and six let a player act.
			const int32 Choice = Random.RandHelper(10);
			if (Choice == 0)
			{
				Note(TEXT("the server restarts"));
				Restart();
			}
			else if (Choice == 1)
			{
				Train->SetSelfDrivingEnabled(!Train->IsSelfDrivingEnabled());
				Note(Train->IsSelfDrivingEnabled() ? TEXT("the train drives itself") : TEXT("the train stops driving itself"));
			}
			else if (Choice < 4)
			{
				ChangeWagons();
			}
			else
			{
				Act(People[Random.RandHelper(People.Num())]);
			}
		}

		void Restart()
		{
			for (FPerson& Person : People)
			{
				LeaveGame(Person);
			}
			RestartServer();
			// The old train went with the old world, and its track has to be powered again.
			Train = Trains()[0];
			PowerTracks(Train->GetFirstVehicle()->GetTrackPosition().GetTrack());
		}

		/** Takes away the wagon behind the last engine, or puts one there. */
		void ChangeWagons()
		{
			AKRRailroadVehicle* const Last = Train->GetLastVehicle();
			// With a wagon at the end, it is taken away if that is allowed, and otherwise nothing
			// happens. The train therefore never has more than one wagon behind its last engine.
			if (!Last->IsA<AKRLocomotive>())
			{
				if (IKRDismantleInterface::Execute_CanDismantle(Last))
				{
					Note(TEXT("the last wagon is taken away"));
					IKRDismantleInterface::Execute_Dismantle(Last);
				}
				return;
			}
			float Moved = 0.f;
			FRailroadTrackPosition Place = Last->GetTrackPosition();
			// The new wagon belongs 1500 cm beyond the free end. A turned engine faces away from
			// its train, so its free end lies forwards and the sign is positive. If the track does
			// not reach that far, no wagon comes.
			if (AKRRailroadSubsystem::MoveTrackPosition(Place, Last->IsOrientationReversed() ? 1500.f : -1500.f, Moved, 750.f))
			{
				Note(TEXT("the train gets a wagon"));
				PlaceRailroadVehicle(Place, TEXT("Railroad/Vehicle_Hopper"), Last);
			}
		}

		void Act(FPerson& Person)
		{
			// A player first joins, then gets in, and once seated gets out in one of three cases
			// or leaves the game in his seat in the other two. The seat is asked from the server
			// each time, so someone who returns into his engine counts as seated at once.
			if (!Person.Client)
			{
				Note(Person.Name + TEXT(" comes into the game"));
				Person.Client = &OpenClient(*Server, TEXT("?Name=") + Person.Name);
			}
			else if (!GetEngine(Person))
			{
				GetIn(Person);
			}
			else if (Random.RandHelper(3) == 0)
			{
				Note(Person.Name + TEXT(" gets out"));
				KeysOf(Person).Tap(EKeys::E);
			}
			else
			{
				Note(Person.Name + TEXT(" leaves the game in his seat"));
				LeaveGame(Person);
			}
		}

		void LeaveGame(FPerson& Person)
		{
			if (Person.Client)
			{
				CloseWorld(*Person.Client);
				// Keeps nothing but the name, which also clears a held key. For somebody who is
				// already out of the game nothing happens, so it can be called for everybody.
				Person = { Person.Name };
			}
		}

		/** Seats a player in one of the engines, after he has looked at it. */
		void GetIn(const FPerson& Person)
		{
			TArray<AKRLocomotive*> Engines;
			for (AKRRailroadVehicle* const Vehicle : Train->GetConsist().Vehicles)
			{
				if (AKRLocomotive* const Engine = Cast<AKRLocomotive>(Vehicle))
				{
					Engines.Add(Engine);
				}
			}
			AKRLocomotive* const Engine = Engines[Random.RandHelper(Engines.Num())];
			AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(GetServerController(*Person.Client)->GetPawn());
			AKRCharacterPlayer* const Own = CastChecked<AKRCharacterPlayer>(Person.Client->GetPlayer()->GetPawn());
			const auto IsLooking = [&]
			{
				// Repeated whenever the condition is asked, because the engine may be moving. The
				// player stands 350 cm beside it and looks back at it with a yaw of -90 degrees.
				Place(Body, Engine->GetActorLocation() + FVector(0, 350, 0));
				Place(Own, Engine->GetActorLocation() + FVector(0, 350, 0));
				Person.Client->GetPlayer()->SetControlRotation(FRotator(0, -90, 0));
				// The first test is needed because both sides could be null, which would count as
				// looking at the engine.
				return Own->GetBestUsableActor() && Own->GetBestUsableActor() == FindOnClient(*Person.Client, Engine);
			};
			const bool bHasLooked = AdvanceUntil(IsLooking, 3.0);
			// Getting in may be refused, for example when the seat is taken. That is no fault and
			// is only noted, just like a look that did not succeed within three seconds.
			const bool bIsIn = Engine->CanDriverEnter(Body) && Engine->DriverEnter(Body);
			Note(FString::Printf(TEXT("%s looks at %s (%d) and gets in (%d)"), *Person.Name, *Engine->GetName(), bHasLooked, bIsIn));
			Tick();
			// A train that drives itself may have its throttle open for its own reasons.
			if (bIsIn && !Train->IsSelfDrivingEnabled())
			{
				EXPECT_EQ(Engine->GetLocomotiveMovementComponent()->GetThrottle(), 0.f) << "He sets off before he does anything.\n" << TCHAR_TO_UTF8(*Story);
			}
		}

		/** Returns the engine in which a player sits, or null. */
		static AKRLocomotive* GetEngine(const FPerson& Person)
		{
			const APlayerController* const Player = Person.Client ? GetServerController(*Person.Client) : nullptr;
			return Player ? Cast<AKRLocomotive>(Player->GetPawn()) : nullptr;
		}

		FTestKeys KeysOf(const FPerson& Person) { return FTestKeys(*this, Person.Client->GetPlayer()); }

		FString FindFaults()
		{
			// A docked train cannot be judged by its controls or its motion, so the checks wait
			// until it has left.
			EXPECT_TRUE(AdvanceUntil([this] { return !Train->IsDocked(); })) << TCHAR_TO_UTF8(*Story);
			FString Faults = FindOutlines();
			TArray<FPerson*> Seated;
			for (FPerson& Person : People)
			{
				if (GetEngine(Person))
				{
					Seated.Add(&Person);
				}
			}
			// Outlines are checked in any case. The controls are tried only when no automatic
			// driving interferes, and the motion only when nobody sits in an engine.
			if (Train->IsSelfDrivingEnabled())
			{
				return Faults;
			}
			if (Seated.IsEmpty())
			{
				return Faults + FindMotion();
			}
			return Faults + TryControls(Seated);
		}

		/** Lets a train without a driver come to rest. */
		FString FindMotion()
		{
			constexpr double WeakestBraking = 40.0;
			// Speed divided by the weakest braking gives the longest time to a stop: 1200 cm/s at
			// 40 cm/s² need 30 seconds. Only after that and one more second are the three seconds
			// measured in which the train must stand.
			const double BrakingTime = FMath::Abs(GetVelocity(Train)) / WeakestBraking;
			Advance(1.0 + BrakingTime);
			const FVector Place = Train->GetFirstVehicle()->GetActorLocation();
			Advance(3.0);
			const double Way = FVector::Dist(Train->GetFirstVehicle()->GetActorLocation(), Place);
			const bool bIsParked = Train->GetTrainStatus() == ETrainStatus::TS_Parked;
			return (Way > 0.1 ? FString::Printf(TEXT("The train rolls %.0f cm without a driver.\n"), Way) : FString())
				+ (bIsParked ? TEXT("") : TEXT("The train without a driver does not count as parked.\n"));
		}

		/** Lets all who sit in an engine brake and set off. The train must obey one of them. */
		FString TryControls(const TArray<FPerson*>& Seated)
		{
			// All seated players do the same, so it does not matter which of them the train obeys.
			// The 0.7 seconds give the input time to reach the engine and move the brake.
			const auto GetBrakeAfter = [&](void (FTestKeys::*Move)(const FKey&) const)
			{
				for (const FPerson* const Person : Seated)
				{
					(KeysOf(*Person).*Move)(EKeys::SpaceBar);
				}
				Advance(0.7);
				return GetLocomotive(Train)->GetLocomotiveMovementComponent()->GetAirBrake();
			};
			const float Pressed = GetBrakeAfter(&FTestKeys::Press);
			const float Released = GetBrakeAfter(&FTestKeys::Release);
			for (FPerson* const Person : Seated)
			{
				// Each player draws his own key, so two of them may pull against each other. The
				// keys stay down, so that the next deed can hit a moving train.
				Person->HeldKey = Random.RandHelper(2) ? EKeys::W : EKeys::S;
				KeysOf(*Person).Press(Person->HeldKey);
			}
			Advance(Random.FRandRange(0.5f, 2.f));
			return Pressed == 1.f && Released == 0.f
				? FString()
				: FString::Printf(TEXT("%s cannot drive: the brake is %g, and %g when it is released.\n"), *Seated[0]->Name, Pressed, Released);
		}

		/** Lists what a player's machine outlines although he does not look at it. */
		FString FindOutlines() const
		{
			FString Faults;
			for (const FPerson& Person : People)
			{
				if (!Person.Client)
				{
					continue;
				}
				const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(Person.Client->GetPlayer()->GetPawn());
				for (const AActor* const Actor : TActorRange<AActor>(Person.Client->Get()))
				{
					const auto IsOutlined = [](const UPrimitiveComponent* Primitive)
					{
						// The player's own body always has a lower value, because it hides the outlines behind it.
						return Primitive->bRenderCustomDepth && Primitive->CustomDepthStencilValue >= int32(EOutlineColor::OC_USABLE);
					};
					// Only the actor that the player could use now may be outlined. While he sits
					// in an engine he has no walking body, so any outline is a fault.
					if (TInlineComponentArray<UPrimitiveComponent*>(Actor).ContainsByPredicate(IsOutlined) && !(Body && Body->GetBestUsableActor() == Actor))
					{
						Faults += Person.Name + TEXT(" sees the outline of ") + Actor->GetName() + TEXT(".\n");
					}
				}
			}
			return Faults;
		}

		void Note(const FString& Text) { Story += FString::Printf(TEXT("%7.2f %s\n"), (*Server)->GetTimeSeconds(), *Text); }

		AKRTrain* Train = nullptr;
		TArray<FPerson> People;
		FRandomStream Random;
		FString Story;
	};
}

TEST_F(Drivers, ATrainObeysWhoeverIsThereAndStandsWithoutADriver)
{
	const FRounds Rounds(6);
	// Ends with the first failing round, whose number and story are printed.
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		const FString Found = PlayRound(SeedOf(Round + 1));
		EXPECT_TRUE(Found.IsEmpty()) << "in round " << Round << "\n" << TCHAR_TO_UTF8(*Found);
	}
}
