#include "Components/CapsuleComponent.h"
#include "HandsFixture.h"
#include "InputMappingContext.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "SeedOf.h"
#include "Trains.h"
#include "ValueOf.h"
#include "Views.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

#include <algorithm>
#include <cstdlib>
#include <list>
#include <map>

namespace
{
	/** Players on bad lines who get into two trucks and an engine and out again, all within moments. The seed decides what they do. */
	class Seats : public FHandsFixture
	{
	protected:
		struct FPerson
		{
			FTestWorld* Client = nullptr;
			FString Name;
			/** What he looks at while he is on foot, on the server. */
			TWeakObjectPtr<AKRVehicle> Goal;
			FKey HeldKey;
			double NextDeed = 0.0;
		};

		virtual ~Seats() override { NetSockets::SetLocalConditions({}); }

		void Begin(int32 NumPlayers)
		{
			Server = &OpenWorld(CourseMap);
			const TArray<AKRBuildableRailroadTrack*> Tracks = LayLine(
				*Server, { Yard + FVector(-15000, 0, 0), Yard + FVector(-5000, 0, 0), Yard + FVector(5000, 0, 0), Yard + FVector(15000, 0, 0) });
			MiddleTrack = Tracks[1];
			PowerTracks(MiddleTrack);
			Tick();
			for (int32 Index = 0; Index < NumPlayers; ++Index)
			{
				FPerson& Person = People.emplace_back();
				Person.Name = FString::Printf(TEXT("Player%d"), Index + 1);
				Person.Client = &OpenClient(*Server, TEXT("?Name=") + Person.Name);
			}
			Advance(1.0);
		}

		/** Plays for some seconds, and returns what is wrong after that. */
		FString PlayRound(int32 Seed)
		{
			Random.Initialize(Seed);
			SetSeed(Seed);
			Story.Empty();
			Faults.Empty();
			Prepare();
			Bustle();
			ComeToRest();
			Compare(TEXT("after the bustle"));
			TryPedals();
			GetOut();
			Compare(TEXT("after all got out"));
			TryFeet();
			TryUseKey();
			return Faults.IsEmpty() ? Faults : Faults + TEXT("What happened:\n") + Story;
		}

	private:
		static inline const FVector Yard{ 0, -12000, 0 };

		static AKRPlayerController& GetOwnPlayer(const FPerson& Person) { return *CastChecked<AKRPlayerController>(Person.Client->GetPlayer()); }
		static AKRPlayerController& GetServerPlayer(const FPerson& Person) { return *CastChecked<AKRPlayerController>(GetServerController(*Person.Client)); }
		static bool IsInGame(const FPerson& Person) { return Person.Client->GetPlayer() && GetServerController(*Person.Client); }
		static AKRCharacterPlayer* GetBody(const FPerson& Person) { return Cast<AKRCharacterPlayer>(GetServerPlayer(Person).GetControlledCharacter()); }
		FTestKeys KeysOfPerson(const FPerson& Person) { return FTestKeys(*this, Person.Client->GetPlayer()); }

		void Note(const FString& Text) { Story += FString::Printf(TEXT("%7.2f %s\n"), (*Server)->GetTimeSeconds(), *Text); }
		void Blame(const FPerson& Person, const FString& Fault) { Faults += Person.Name + TEXT(" ") + Fault + TEXT("\n"); }

		TArray<AKRVehicle*> FindVehicles() const
		{
			TArray<AKRVehicle*> Found;
			for (AKRVehicle* const Vehicle : TActorRange<AKRVehicle>(Server->Get()))
			{
				if (!Vehicle->GetIsDismantled())
				{
					Found.Add(Vehicle);
				}
			}
			return Found;
		}

		void Park(int32 Index)
		{
			const FTransform Transform(FRotator::ZeroRotator, Yard + FVector(0, 600 + Index * 550, 20));
			TWeakObjectPtr<AKRWheeledVehicle>& Truck = Trucks[Index];
			if (Truck.IsValid() && !Truck->GetIsDismantled())
			{
				Truck->SetActorLocationAndRotation(Transform.GetLocation(), Transform.GetRotation(), false, nullptr, ETeleportType::TeleportPhysics);
				return;
			}
			Truck = (*Server)->SpawnActorDeferred<AKRWheeledVehicle>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), Transform);
			Truck->SetBuiltWithRecipe(LoadContentClass(TEXT("WheeledVehicles/Recipe_Dray")));
			Truck->FinishSpawning(Transform);
			Truck->GetFuelInventory()->AddStack(FInventoryStack(100, LoadContentClass(TEXT("Generators/Desc_Peat"))));
		}

		void PlaceBeside(const FPerson& Person, AKRVehicle& Vehicle, double Shift)
		{
			// All stand between two vehicles, and can reach both.
			const FVector Feet = Vehicle.GetActorLocation() * FVector(1, 1, 0) + FVector(Shift, Vehicle.IsA<AKRLocomotive>() ? 320.0 : -240.0, 0);
			PlaceAt(Person, Feet);
		}
		static void PlaceAt(const FPerson& Person, const FVector& Feet)
		{
			Place(GetBody(Person), Feet);
			Place(CastChecked<ACharacter>(Person.Client->GetPlayer()->GetPawn()), Feet);
		}

		void LookAtGoal(const FPerson& Person)
		{
			APlayerController* const Player = Person.Client->GetPlayer();
			const AActor* const Shown = Player && Person.Goal.IsValid() ? Cast<AActor>(FindOnClient(*Person.Client, Person.Goal.Get())) : nullptr;
			if (Shown && Cast<ACharacter>(Player->GetPawn()))
			{
				FVector Eye;
				FRotator Rotation;
				Player->GetPlayerViewPoint(Eye, Rotation);
				Player->SetControlRotation((Shown->GetActorLocation() + FVector(0, 0, 110) - Eye).Rotation());
			}
		}

		void Prepare()
		{
			for (int32 Index = 0; Index < int32(std::size(Trucks)); ++Index)
			{
				Park(Index);
			}
			if (!Train.IsValid() || FMath::Abs(GetVehicle(Train.Get(), 0)->GetActorLocation().X) > 10000.0)
			{
				if (Train.IsValid())
				{
					IKRDismantleInterface::Execute_Dismantle(GetVehicle(Train.Get(), 0));
				}
				Train = PlaceTrain(MiddleTrack, 5000.f, TEXT("D"));
			}
			Advance(1.5);
			const TArray<AKRVehicle*> Vehicles = FindVehicles();
			// Usually, most of them want the same seat.
			AKRVehicle* const Favourite = Vehicles[Random.RandHelper(Vehicles.Num())];
			double Shift = -120.0;
			for (FPerson& Person : People)
			{
				Person.Goal = Random.RandHelper(3) ? Favourite : Vehicles[Random.RandHelper(Vehicles.Num())];
				PlaceBeside(Person, *Person.Goal, Shift);
				Shift += 120.0;
			}
			Advance(0.5);
		}

		void ReleaseKey(FPerson& Person)
		{
			if (Person.HeldKey.IsValid() && Person.Client->GetPlayer())
			{
				KeysOfPerson(Person).Release(Person.HeldKey);
				Person.HeldKey = FKey();
			}
		}

		void Bustle()
		{
			NetSockets::SetLocalConditions({ .Delay = Random.FRandRange(0.f, 0.25f),
				.Jitter = Random.FRandRange(0.f, 0.3f),
				.Loss = Random.FRandRange(0.f, 0.35f),
				.Duplicates = 0.05,
				.Seed = Random.RandRange(1, 1000000) });
			const double Length = Random.FRandRange(1.5f, 5.f);
			double NextIncident = Random.FRandRange(0.f, 4.f);
			for (double Now = 0.0; Now < Length;)
			{
				const float Step = 1.f / float(Random.RandRange(20, 40));
				for (FPerson& Person : People)
				{
					if (!IsInGame(Person))
					{
						continue;
					}
					LookAtGoal(Person);
					Person.NextDeed -= Step;
					if (Person.NextDeed <= 0.0)
					{
						ReleaseKey(Person);
						if (Random.RandHelper(4) == 0)
						{
							const TArray<AKRVehicle*> Vehicles = FindVehicles();
							Person.Goal = Vehicles[Random.RandHelper(Vehicles.Num())];
						}
						Person.NextDeed = Random.FRandRange(0.03f, 0.5f);
						const int32 Choice = Random.RandHelper(20);
						Person.HeldKey = Choice < 11 ? EKeys::E : Choice < 12 ? EKeys::X : Choice < 16 ? EKeys::W : Choice < 17 ? EKeys::SpaceBar : FKey();
						if (Person.HeldKey.IsValid())
						{
							KeysOfPerson(Person).Press(Person.HeldKey);
							Note(Person.Name + TEXT(" presses ") + Person.HeldKey.ToString());
						}
					}
				}
				Tick(Step);
				Now += Step;
				if (Now > NextIncident)
				{
					NextIncident += Random.FRandRange(0.3f, 4.f);
					HappenSomething();
				}
			}
		}

		void HappenSomething()
		{
			const TArray<AKRVehicle*> Vehicles = FindVehicles();
			AKRVehicle* const Vehicle = Vehicles[Random.RandHelper(Vehicles.Num())];
			FPerson& Person = *std::next(People.begin(), Random.RandHelper(int32(People.size())));
			if (!IsInGame(Person))
			{
				return;
			}
			AKRCharacterPlayer* const Body = GetBody(Person);
			AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>(Vehicle);
			switch (Random.RandHelper(9))
			{
			case 0:
				if (Truck)
				{
					Note(Vehicle->GetName() + TEXT(" dies"));
					Vehicle->GetHealthComponent()->Kill();
				}
				break;
			case 1:
				if (Truck && IKRDismantleInterface::Execute_CanDismantle(Vehicle))
				{
					Note(Vehicle->GetName() + TEXT(" is dismantled"));
					IKRDismantleInterface::Execute_Dismantle(Vehicle);
				}
				break;
			case 2:
				Note(Person.Name + TEXT(" dies"));
				if (Body)
				{
					Body->GetHealthComponent()->Kill();
				}
				break;
			case 3:
				Note(Vehicle->GetName() + TEXT(" throws its driver out"));
				Vehicle->KickAllPlayers();
				break;
			case 4:
				if (Truck)
				{
					Note(Vehicle->GetName() + TEXT(" falls into the water"));
					Truck->SetActorLocation(FVector(1000, 8000, -100), false, nullptr, ETeleportType::TeleportPhysics);
				}
				break;
			case 5:
				if (AKRDriveablePawn* const Own = Body ? Body->GetDrivenVehicle() : nullptr)
				{
					Note(Person.Name + TEXT(" changes from ") + Own->GetName() + TEXT(" to ") + Vehicle->GetName());
					Own->DriverLeave();
					Vehicle->DriverEnter(Body);
				}
				break;
			case 6:
				if (Body && Vehicle->GetDriver() != Body && !Body->GetDrivenVehicle())
				{
					Note(Person.Name + TEXT(" takes the seat of ") + Vehicle->GetName());
					if (Vehicle->GetDriver())
					{
						Vehicle->DriverLeave();
					}
					Vehicle->DriverEnter(Body);
				}
				break;
			case 7:
				if (AKRWheeledVehicle* const Own = Cast<AKRWheeledVehicle>(Person.Client->GetPlayer()->GetPawn()))
				{
					Note(Person.Name + TEXT(" switches the autopilot"));
					Own->Server_ToggleAutoPilot();
				}
				break;
			default:
				if (Random.RandHelper(3) == 0)
				{
					Note(Person.Name + TEXT(" leaves the game and comes back"));
					for (FPerson& Each : People)
					{
						ReleaseKey(Each);
					}
					CloseWorld(*Person.Client);
					Tick();
					Person.Client = &OpenClient(*Server, TEXT("?Name=") + Person.Name, { .bWaitForBody = false });
				}
				break;
			}
		}

		void ComeToRest()
		{
			for (FPerson& Person : People)
			{
				ReleaseKey(Person);
			}
			NetSockets::SetLocalConditions({});
			ASSERT_TRUE(AdvanceUntil([this] { return std::ranges::all_of(People, IsInGame); }, 30.0)) << TCHAR_TO_UTF8(*Story);
			Advance(4.0);
			for (FPerson& Person : People)
			{
				if (const AKRCharacterPlayer* const Body = GetBody(Person); !Body || !Body->IsAliveAndWell())
				{
					GetOwnPlayer(Person).StartRespawn();
					if (!AdvanceUntil([&] { return GetBody(Person) && GetBody(Person)->IsAliveAndWell() && !GetServerPlayer(Person).IsRespawning(); }, 20.0))
					{
						Blame(Person, TEXT("gets no new body"));
					}
				}
			}
			Advance(1.0);
		}

		/** Tells how a machine sees a body. Names are those of the server. */
		FString Describe(const AKRCharacterPlayer* Body, TFunctionRef<const UObject*(const UObject*)> FindOriginal)
		{
			if (!Body)
			{
				return TEXT("no body");
			}
			const auto NameOf = [&](const UObject* Object) { return IsValid(Object) ? GetNameSafe(FindOriginal(Object)) : FString(TEXT("nothing")); };
			const UCapsuleComponent& Capsule = *Body->GetCapsuleComponent();
			return FString::Printf(TEXT("drives %s, attached to %s, %s, collision %d, physics %d, %s, moves %d, possessed %d"),
				*NameOf(Body->GetDrivenVehicle()), *NameOf(Body->GetAttachParentActor()), Body->IsHidden() ? TEXT("hidden") : TEXT("visible"),
				int32(Capsule.GetCollisionEnabled()), Capsule.IsPhysicsStateCreated(), Body->IsRagdolled() ? TEXT("limp") : TEXT("upright"),
				Body->GetCharacterMovement()->MovementMode != MOVE_None, Body->IsPossessed());
		}
		FString Describe(const AKRVehicle* Vehicle, TFunctionRef<const UObject*(const UObject*)> FindOriginal)
		{
			if (!Vehicle)
			{
				return TEXT("no vehicle");
			}
			return FString::Printf(TEXT("driver %s, possessed %d, driving %d, self-driving %d"),
				*(IsValid(Vehicle->GetDriver()) ? GetNameSafe(FindOriginal(Vehicle->GetDriver())) : FString(TEXT("nobody"))), Vehicle->IsPossessed(),
				Vehicle->IsDriving(), Vehicle->IsSelfDriving());
		}

		/** Compares who sits where on the player's machine with the server, and looks for driving keys that he should not have. */
		void CompareVehicles(const FPerson& Person, const TCHAR* When)
		{
			const AKRPlayerController& Own = GetOwnPlayer(Person);
			const auto FindOriginal = [&](const UObject* Object) -> const UObject* { return FindOnServer(*Person.Client, Object); };
			const auto Expect = [&](bool bCondition, const FString& Fault)
			{
				if (!bCondition)
				{
					Blame(Person, FString(When) + TEXT(": ") + Fault);
				}
			};
			for (AKRVehicle* const Each : FindVehicles())
			{
				AKRVehicle* const Shown = Cast<AKRVehicle>(FindOnClient(*Person.Client, Each));
				const FString RealSeat = Describe(Each, [](const UObject* Object) { return Object; }), Seen = Describe(Shown, FindOriginal);
				Expect(Seen == RealSeat, TEXT("sees ") + Each->GetName() + TEXT(": ") + Seen + TEXT("; on the server: ") + RealSeat);
				if (Shown)
				{
					const bool bIsOwn = Shown == Own.GetPawn();
					// Vehicles of one class share their keys.
					const auto KeysFor = [](APawn* Pawn) -> const UInputMappingContext*
					{ return Pawn->IsA<AKRDriveablePawn>() ? ValueOf<TObjectPtr<UInputMappingContext>>(Pawn, TEXT("mMappingContext")).Get() : nullptr; };
					const bool bHasKeys = KeysOfPerson(Person).GetSubsystem().HasMappingContext(KeysFor(Shown));
					Expect(bHasKeys == (KeysFor(Shown) == KeysFor(Own.GetPawn())),
						(bHasKeys ? TEXT("still has the keys of ") : TEXT("has no keys for ")) + Each->GetName());
					Expect(!bIsOwn || Shown->InputEnabled(), TEXT("has no input at ") + Each->GetName());
				}
			}
		}

		void Compare(const TCHAR* When)
		{
			const auto Same = [](const UObject* Object) { return Object; };
			for (const FPerson& Person : People)
			{
				const AKRPlayerController& Own = GetOwnPlayer(Person);
				const AKRPlayerController& OnServer = GetServerPlayer(Person);
				AKRCharacterPlayer* const Body = GetBody(Person);
				const auto FindOriginal = [&](const UObject* Object) -> const UObject* { return FindOnServer(*Person.Client, Object); };
				const auto Expect = [&](bool bCondition, const FString& Fault)
				{
					if (!bCondition)
					{
						Blame(Person, FString(When) + TEXT(": ") + Fault);
					}
				};
				Expect(Own.GetPawn() && FindOriginal(Own.GetPawn()) == OnServer.GetPawn(),
					TEXT("controls ") + GetNameSafe(Own.GetPawn()) + TEXT(", on the server ") + GetNameSafe(OnServer.GetPawn()));
				Expect(Own.GetViewTarget() == Own.GetPawn(), TEXT("sees through ") + GetNameSafe(Own.GetViewTarget()));
				Expect(OnServer.GetViewTarget() == OnServer.GetPawn(), TEXT("sees on the server through ") + GetNameSafe(OnServer.GetViewTarget()));
				if (!Body || !Own.GetPawn())
				{
					Expect(false, TEXT("has no body"));
					continue;
				}
				const AKRDriveablePawn* const Vehicle = Body->GetDrivenVehicle();
				Expect(Vehicle ? OnServer.GetPawn() == Vehicle && Vehicle->GetDriver() == Body : OnServer.GetPawn() == Body,
					TEXT("is torn between body and vehicle"));
				const FString Real = Describe(Body, Same);
				const FString Healthy = Vehicle
					? FString::Printf(TEXT("drives %s, attached to %s, hidden, collision 0, physics 0, upright, moves 0, possessed 0"), *Vehicle->GetName(),
						*Vehicle->GetName())
					: FString(TEXT("drives nothing, attached to nothing, visible, collision 3, physics 1, upright, moves 1, possessed 1"));
				Expect(Real == Healthy, TEXT("on the server: ") + Real);
				Expect(Vehicle || Body->GetActorLocation().Z > Body->GetSimpleCollisionHalfHeight() - 10.0 || Body->GetActorLocation().Y > 5900,
					TEXT("is below the ground: ") + Body->GetActorLocation().ToString());
				const AKRCharacterPlayer* const OwnBody = Cast<AKRCharacterPlayer>(Own.GetControlledCharacter());
				Expect(OwnBody && OwnBody->IsFirstPerson() != (Vehicle != nullptr),
					Vehicle ? TEXT("drives in the first person") : TEXT("walks in the third person"));
				Expect(OwnBody && (OwnBody->GetController() != nullptr) == !Vehicle, TEXT("has the wrong keys of his body"));
				Expect(OwnBody && (Vehicle || FVector::Dist(OwnBody->GetActorLocation(), Body->GetActorLocation()) < 100.0), TEXT("sees himself elsewhere"));
				for (const FPerson& Watcher : People)
				{
					const AKRCharacterPlayer* const Shown = Cast<AKRCharacterPlayer>(FindOnClient(*Watcher.Client, Body));
					const FString Seen = Describe(Shown, [&](const UObject* Object) -> const UObject* { return FindOnServer(*Watcher.Client, Object); });
					Expect(Seen == Real, TEXT("for ") + Watcher.Name + TEXT(": ") + Seen + TEXT("; on the server: ") + Real);
				}
				CompareVehicles(Person, When);
			}
			for (const AKRVehicle* const Vehicle : FindVehicles())
			{
				const AKRCharacterPlayer* const Driver = Vehicle->GetDriver();
				if (Driver && (!IsValid(Driver) || Driver->GetDrivenVehicle() != Vehicle))
				{
					Faults += FString(When) + TEXT(": ") + Vehicle->GetName() + TEXT(" is taken by ") + GetNameSafe(Driver) + TEXT(", who is not in it\n");
				}
			}
		}

		void HoldAll(const FKey& Key, double Seconds, TFunctionRef<bool(const FPerson&)> IsMeant)
		{
			for (const FPerson& Person : People)
			{
				if (IsMeant(Person))
				{
					KeysOfPerson(Person).Press(Key);
				}
			}
			Advance(Seconds);
		}
		void ReleaseAll(const FKey& Key)
		{
			for (const FPerson& Person : People)
			{
				KeysOfPerson(Person).Release(Key);
			}
		}
		static bool Drives(const FPerson& Person) { return GetBody(Person) && GetBody(Person)->GetDrivenVehicle(); }

		void TryPedals()
		{
			HoldAll(EKeys::W, 0.7, Drives);
			for (const FPerson& Person : People)
			{
				if (!Drives(Person))
				{
					continue;
				}
				const AKRDriveablePawn* const Vehicle = GetBody(Person)->GetDrivenVehicle();
				const AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>(Vehicle);
				const AKRLocomotive* const Engine = Cast<AKRLocomotive>(Vehicle);
				const float Throttle = Truck ? Truck->GetVehicleMovementComponent()->GetModifiedThrottleInput()
											 : Engine->GetLocomotiveMovementComponent()->GetThrottle();
				if (Throttle < 0.3f)
				{
					Blame(Person, FString::Printf(TEXT("cannot drive: throttle %g"), Throttle));
				}
			}
			ReleaseAll(EKeys::W);
			Advance(0.3);
		}

		void GetOut()
		{
			HoldAll(EKeys::E, 0.1, Drives);
			ReleaseAll(EKeys::E);
			Advance(2.5);
			for (const FPerson& Person : People)
			{
				if (Drives(Person))
				{
					Blame(Person, TEXT("cannot get out"));
					GetBody(Person)->GetDrivenVehicle()->DriverLeave();
				}
			}
			Advance(0.5);
		}

		void TryFeet()
		{
			constexpr int32 NumDirections = 4;
			// The pool has no way out.
			for (const FPerson& Person : People)
			{
				if (GetBody(Person) && GetBody(Person)->GetActorLocation().Y > 5900.0)
				{
					PlaceAt(Person, Yard + FVector(0, 2000, 0));
				}
			}
			const auto HasGun = [](const FPerson& Person) { return GetBody(Person)->IsBuildGunEquipped(); };
			HoldAll(EKeys::X, 0.1, HasGun);
			ReleaseAll(EKeys::X);
			Advance(1.0);
			std::map<FString, double> Ways;
			std::map<FString, FVector> Starts;
			for (const FPerson& Person : People)
			{
				Starts[Person.Name] = GetBody(Person)->GetActorLocation();
			}
			for (int32 Direction = 0; Direction < NumDirections; ++Direction)
			{
				for (const FPerson& Person : People)
				{
					Person.Client->GetPlayer()->SetControlRotation(FRotator(0, 360.0 / NumDirections * Direction, 0));
				}
				HoldAll(EKeys::W, 0.5, [](const FPerson&) { return true; });
				ReleaseAll(EKeys::W);
				Advance(0.2);
				for (const FPerson& Person : People)
				{
					Ways[Person.Name] = FMath::Max(Ways[Person.Name], FVector::Dist2D(GetBody(Person)->GetActorLocation(), Starts[Person.Name]));
				}
			}
			for (const bool bOut : { true, false })
			{
				HoldAll(EKeys::X, 0.1, [](const FPerson&) { return true; });
				ReleaseAll(EKeys::X);
				Advance(1.0);
				for (const FPerson& Person : People)
				{
					if (HasGun(Person) != bOut)
					{
						Blame(Person, bOut ? TEXT("cannot take the build gun") : TEXT("cannot put the build gun away"));
					}
				}
			}
			for (const FPerson& Person : People)
			{
				if (Ways[Person.Name] < 100.0)
				{
					Blame(Person, TEXT("cannot walk"));
				}
			}
		}

		/** Everybody gets in and out once more. */
		void TryUseKey()
		{
			int32 Index = 0;
			AKRVehicle* const All[] = { Trucks[0].Get(), Trucks[1].Get(), Train.IsValid() ? GetVehicle(Train.Get(), 0) : nullptr };
			for (FPerson& Person : People)
			{
				Person.Goal = All[Index++ % std::size(All)];
				if (!Person.Goal.IsValid() || Person.Goal->GetIsDismantled() || Person.Goal->IsSubmergedInWater())
				{
					Person.Goal = nullptr;
					continue;
				}
				PlaceBeside(Person, *Person.Goal, 0.0);
			}
			for (int32 Frame = 0; Frame < 20; ++Frame)
			{
				for (const FPerson& Person : People)
				{
					LookAtGoal(Person);
				}
				Tick();
			}
			HoldAll(EKeys::E, 0.1, [](const FPerson& Person) { return Person.Goal.IsValid(); });
			ReleaseAll(EKeys::E);
			Advance(1.0);
			for (const FPerson& Person : People)
			{
				if (Person.Goal.IsValid() && !Drives(Person))
				{
					Blame(Person, TEXT("cannot get in again: ") + Person.Goal->GetName());
				}
			}
			GetOut();
		}

		std::list<FPerson> People;
		TWeakObjectPtr<AKRWheeledVehicle> Trucks[2];
		TWeakObjectPtr<AKRTrain> Train;
		AKRBuildableRailroadTrack* MiddleTrack = nullptr;
		FRandomStream Random;
		FString Faults, Story;
	};
}

TEST_F(Seats, NobodyIsStuckAfterABustleOnBadLines)
{
	constexpr int32 ShortForm = 9;
	const char* const Wanted = std::getenv("SEAT_ROUNDS");
	const int32 NumRounds = Wanted ? std::atoi(Wanted) : ShortForm;
	Begin(3);
	for (int32 Round = 0; Round < NumRounds && !HasFailure(); ++Round)
	{
		const FString Found = PlayRound(SeedOf(1000 + Round));
		EXPECT_TRUE(Found.IsEmpty()) << "in round " << Round << "\n" << TCHAR_TO_UTF8(*Found);
	}
}
