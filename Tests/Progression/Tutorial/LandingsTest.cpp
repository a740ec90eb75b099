// Whatever happens while the first player lands, all machines agree on everybody afterwards, and everybody can walk and look around.

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCameraModifierLimitFOV.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Components/CapsuleComponent.h"
#include "CountItems.h"
#include "Engine/DamageEvents.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "GameFramework/PlayerStart.h"
#include "Keys.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerSettings.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStartingPod.h"
#include "RoughLines.h"
#include "Rounds.h"
#include "TutorialFixture.h"
#include "UI/KRHUD.h"
#include "Views.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include <algorithm>
#include <list>

// Plays random landings that a seed makes repeatable. PlayRound opens a game, Land lets people
// join, leave and get into trouble over bad lines, and ComeToRest brings everyone back into the
// game with a living body. Compare and TryFeet then look for differences between the machines and
// for players who are stuck. Events go to Story and failures to Faults, so that a failed round can
// be read from beginning to end.
class Landings : public FTutorialFixture
{
public:
	struct FPerson
	{
		// Sent with every join, so a person who leaves and returns comes back under the same name.
		FString Name;
		/** Null while he is not in the game. */
		FTestWorld* Client = nullptr;
		// Counts down in Land and matters while Client is null; Leave sets it anew to at most
		// three seconds.
		double SecondsUntilJoining = 0.0;
		/** Where he stood before he tried to walk, and how far he has come from there. */
		FVector Start;
		// The greatest distance from Start at any check, not the length of the path.
		double Way = 0.0;
	};

	// Socket conditions are set outside the fixture's worlds, so they are cleared here even if a
	// test ends while a socket is still deaf.
	~Landings() override { NetSockets::SetLocalConditions({}); }

	// A client world alone is not enough: its player and the matching controller on the server
	// must exist too. The accessors below dereference these unchecked, so this has to hold before
	// they are called.
	static bool IsInGame(const FPerson& Person) { return Person.Client && Person.Client->GetPlayer() && GetServerController(*Person.Client); }
	static AKRPlayerController& GetOwnPlayer(const FPerson& Person) { return PlayerOf(*Person.Client); }
	static AKRPlayerController& GetServerPlayer(const FPerson& Person) { return *CastChecked<AKRPlayerController>(GetServerController(*Person.Client)); }
	// Asks for the controlled character and not for the pawn, because a driver's pawn is the
	// vehicle. The result may be null, for example between death and respawn.
	static AKRCharacterPlayer* GetBody(const FPerson& Person) { return Cast<AKRCharacterPlayer>(GetServerPlayer(Person).GetControlledCharacter()); }

	static bool IsOnFoot(const AKRCharacterPlayer& Body) { return !Body.IsInStartingPod() && !Body.GetDrivenVehicle() && Body.IsAliveAndWell(); }
	/** Returns whether the player's own machine shows him on foot, so that his use key works. */
	static bool IsOnFootAtHome(const FPerson& Person)
	{
		const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(GetOwnPlayer(Person).GetPawn());
		return Body && IsOnFoot(*Body);
	}

	void Note(const FString& Text) { Story += FString::Printf(TEXT("%7.2f %s\n"), (*Server)->GetTimeSeconds(), *Text); }
	// Collects a fault instead of failing at once, so one round can report several. The text is
	// built even when the condition holds, so its expression must cope with null objects as well.
	void Expect(bool bCondition, const FString& Fault) { Faults += bCondition ? FString() : Fault + TEXT("\n"); }

	/** Returns the meadow, the water of a pond, or a slope. From the meadow, nobody sees the other two. */
	FTransform ChoosePlace()
	{
		// The meadow is listed twice and so is chosen half of the time.
		const FTransform Places[] = { FTransform(FVector(0, 0, 100)), FTransform(FVector(0, 0, 100)), FTransform(FVector(-28000, -40000, -100)),
			FTransform(FRotator(0, 70, 0), FVector(-21500, -41500, 400)) };
		return Places[Random.RandHelper(UE_ARRAY_COUNT(Places))];
	}

	/** Moves the place where the first player lands. */
	void MoveLanding(const FTransform& Transform)
	{
		for (TActorIterator<APlayerStart> It(*Server); It; ++It)
		{
			if (It->PlayerStartTag == TEXT("Meadow"))
			{
				It->SetActorTransform(Transform);
			}
		}
		// Remembered so that GetTruck can put the truck beside the landing.
		Place = Transform.GetLocation();
		Note(TEXT("The landing is at ") + Place.ToCompactString());
	}

	void Join(FPerson& Person)
	{
		Note(Person.Name + TEXT(" joins"));
		// Returns before the person has a body, so that incidents can also hit someone who is
		// still connecting. Whoever needs the player must wait until IsInGame holds.
		Person.Client = &OpenClient(*Server, TEXT("?Name=") + Person.Name, { .bWaitForBody = false }, 0.0);
	}

	void Leave(FPerson& Person)
	{
		Note(Person.Name + TEXT(" leaves"));
		CloseWorld(*Person.Client);
		// A null client tells Land to count down and join this person again.
		Person.Client = nullptr;
		Person.SecondsUntilJoining = Random.FRandRange(0.f, 3.f);
	}

	void RestartServer()
	{
		// No vehicle exists this early in a real game, so no driver can be saved.
		GetTruck().KickAllPlayers();
		// The clients are connected to the world that is about to be closed, so they leave first.
		// Land or ComeToRest brings them back.
		for (FPerson& Person : People)
		{
			if (Person.Client)
			{
				Leave(Person);
			}
		}
		Note(TEXT("The server restarts"));
		Server = &Restart(*Server, TEXT("?startloc=Meadow"));
	}

	AKRWheeledVehicle& GetTruck()
	{
		// Looks the truck up by name each time instead of keeping a pointer, since a restart or a
		// travel replaces the world. When it is missing, a new one is spawned 800 units from the
		// landing.
		if (AKRWheeledVehicle* const Truck = FindActor<AKRWheeledVehicle>(*Server, TEXT("Truck")))
		{
			return *Truck;
		}
		FActorSpawnParameters Parameters;
		Parameters.Name = TEXT("Truck");
		return *(*Server)->SpawnActor<AKRWheeledVehicle>(
			LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(Place + FVector(0, 800, 20)), Parameters);
	}

	// Picks one person and one of sixteen numbers; the more case labels an incident has, the more
	// often it happens. Getting into the truck has four and so a chance of 4 in 16. Many incidents
	// do nothing when their conditions are not met, so not every call changes the game.
	void HappenSomething()
	{
		FPerson& Person = *std::next(People.begin(), Random.RandHelper(int32(People.size())));
		AKRStartingPod* const Pod = FindActor<AKRStartingPod>(*Server);
		AKRCharacterPlayer* const Body = IsInGame(Person) ? GetBody(Person) : nullptr;
		switch (Random.RandHelper(16))
		{
		case 0:
			// Asks for a client and not for IsInGame, so a person can also leave while still
			// connecting.
			if (Person.Client)
			{
				Leave(Person);
			}
			break;
		case 1:
			if (Body)
			{
				Note(Person.Name + TEXT(" is hurt"));
				Body->TakeDamage(10000.f, FDamageEvent(), nullptr, nullptr);
				GetServerPlayer(Person).Suicide();
			}
			break;
		case 2:
		case 3:
			if (IsInGame(Person))
			{
				Note(Person.Name + TEXT(" holds the key that skips"));
				// The key stays down after this incident; ComeToRest releases it.
				FTestKeys(*this, Person.Client->GetPlayer()).Press(EKeys::O);
			}
			break;
		case 4:
		case 5:
		case 6:
		case 7:
			// The server and the person's own machine must both show him on foot. On a bad line
			// they can differ for a while, and a real player could not use the truck then.
			if (Body && IsOnFoot(*Body) && IsOnFootAtHome(Person))
			{
				Note(Person.Name + TEXT(" gets into the truck"));
				// The seat has to be empty before the next driver enters.
				GetTruck().KickAllPlayers();
				GetTruck().DriverEnter(Body);
			}
			break;
		case 8:
			Note(TEXT("The truck is empty"));
			GetTruck().KickAllPlayers();
			break;
		case 9:
		case 10:
			if (Pod && IKRDismantleInterface::Execute_CanDismantle(Pod))
			{
				Note(TEXT("The pod is dismantled"));
				IKRDismantleInterface::Execute_Dismantle(Pod);
			}
			break;
		case 11:
			Note(TEXT("The server saves"));
			Save(*Server);
			break;
		case 12:
			// Of four choices, 0 restarts, 1 travels and the others do nothing. A restart
			// therefore has a chance of 1 in 64 per incident.
			if (const int32 Choice = Random.RandHelper(4); Choice == 0)
			{
				RestartServer();
			}
			else if (Choice == 1)
			{
				// The travel goes on over the following ticks while people keep playing, and a
				// second one can be refused while the first is under way.
				const bool bTravels = (*Server)->ServerTravel(FString(StartMap) + TEXT("?startloc=Meadow"));
				Note(bTravels ? TEXT("The server travels") : TEXT("The server is already travelling"));
			}
			break;
		case 13:
		case 14:
			if (Body && IsOnFoot(*Body))
			{
				// Keeps some distance from the landing itself: for the meadow at (0, 0, 100) the
				// goal is (0, -400, 200).
				const FVector Goal = ChoosePlace().GetLocation() + FVector(0, -400, 100);
				Note(Person.Name + TEXT(" is taken to ") + Goal.ToCompactString());
				Body->TeleportTo(Goal, FRotator());
			}
			break;
		default:
			// The last number is drawn after the other conditions have held. Changing their order
			// would change every later random choice of the same seed.
			if (Body && Pod && IsOnFoot(*Body) && Random.RandHelper(2))
			{
				Note(Person.Name + TEXT(" lands in another pod"));
				TutorialOf(*Server).SetupDropPod(Body);
			}
			break;
		}
	}

	/** Lets things happen around the landing, on bad lines. */
	void Land()
	{
		// The landing is short, so the troubles of the lines pass faster.
		constexpr double Haste = 5.0;
		FRoughLines Lines(Random.RandRange(1, 1000000));
		Lines.SetAll({ .Delay = Random.FRandRange(0.f, 0.2f),
			.Jitter = Random.FRandRange(0.f, 0.2f),
			.Loss = Random.FRandRange(0.f, 0.25f),
			.Duplicates = 0.05,
			.Seed = Random.RandRange(1, 1000000) });
		// With a landing of about six seconds, the end falls anywhere from shortly before the
		// landing is over to well after it.
		const double End = Random.FRandRange(5.f, 14.f);
		const float Calm = Random.FRandRange(0.5f, 4.f);
		double NextIncident = Random.FRandRange(0.f, 2.f * Calm);
		for (double Now = 0.0; Now < End;)
		{
			// Frames last between 25 and 50 milliseconds, so that machines do not advance in an
			// even rhythm.
			const float Step = 1.f / float(Random.RandRange(20, 40));
			for (FPerson& Person : People)
			{
				Person.SecondsUntilJoining -= Step;
				if (!Person.Client && Person.SecondsUntilJoining <= 0.0)
				{
					Join(Person);
				}
				// Lines is ticked for people with a client. A frame of 0.04 seconds counts as 0.2
				// seconds for the lines.
				if (const std::string Trouble = Person.Client ? Lines.Tick(*Person.Client, Step * Haste) : std::string(); !Trouble.empty())
				{
					Note(Person.Name + TEXT(": ") + UTF8_TO_TCHAR(Trouble.c_str()));
				}
			}
			Tick(Step);
			Now += Step;
			if (Now > NextIncident)
			{
				// Counts on from the planned time, not from now, and at most one incident happens
				// per frame.
				NextIncident += Random.FRandRange(0.2f, Calm);
				HappenSomething();
			}
		}
		// The lines must be good before anything is compared, otherwise a difference could be mere
		// delay.
		Lines.SetAll({});
		Note(TEXT("The lines are good"));
	}

	// Brings the round into a state in which every machine should agree. The order matters: first
	// everybody must be connected, then the landing must end, and then the dead get new bodies,
	// because each step relies on the players found by the one before.
	void ComeToRest()
	{
		constexpr double LandingTime = 6.0;
		for (FPerson& Person : People)
		{
			if (!Person.Client)
			{
				Join(Person);
			}
		}
		// A travelling server first waits for players with bad lines, and then begins a new game with another landing.
		AdvanceUntil([this] { return (*Server)->NextURL.IsEmpty() && std::ranges::all_of(People, IsInGame); }, 20.0);
		// Bad lines or a travel can cost somebody the connection. He gets a fresh client, and it
		// counts as a fault if that does not bring him in within 30 seconds.
		for (FPerson& Person : People)
		{
			if (!IsInGame(Person))
			{
				Note(Person.Name + TEXT(" has lost his connection"));
				CloseWorld(*Person.Client);
				Join(Person);
				Expect(AdvanceUntil([&] { return IsInGame(Person); }, 30.0), Person.Name + TEXT(" cannot return"));
			}
		}
		for (const FPerson& Person : People)
		{
			// Undoes the key press of the skipping incident, for everybody, as it is not recorded
			// who holds it.
			FTestKeys(*this, Person.Client->GetPlayer()).Release(EKeys::O);
		}
		// Waits eight seconds, enough for somebody who has joined just now to go through a whole
		// landing.
		Advance(LandingTime + 2.0);
		for (const FPerson& Person : People)
		{
			if (const AKRCharacterPlayer* const Body = GetBody(Person); !Body || !Body->IsAliveAndWell())
			{
				// The request comes from the person's own machine as in a real game, while the
				// wait watches the server, where the new body has to appear.
				GetOwnPlayer(Person).StartRespawn();
				Expect(AdvanceUntil([&] { return GetBody(Person) && GetBody(Person)->IsAliveAndWell() && !GetServerPlayer(Person).IsRespawning(); }, 20.0),
					Person.Name + TEXT(" gets no new body"));
			}
		}
		Advance(2.0); // The crate of whoever has died falls for a second, and then pushes aside whoever stands below it.
	}

	// Puts the state of a body into a text, so that two machines can be compared with one string
	// comparison and a fault shows both sides. Location is left out because Compare allows a small
	// tolerance for it.
	static FString Describe(const AKRCharacterPlayer* Body, TFunctionRef<const UObject*(const UObject*)> FindOriginal)
	{
		if (!Body)
		{
			return TEXT("no body");
		}
		// Objects have their own names on each machine, so a client's object is first traced back
		// to its original on the server. An invalid object counts as nothing.
		const auto NameOf = [&](const UObject* Object) { return IsValid(Object) ? GetNameSafe(FindOriginal(Object)) : FString(TEXT("nothing")); };
		const UCapsuleComponent& Capsule = *Body->GetCapsuleComponent();
		return FString::Printf(TEXT("%s, drives %s, attached to %s, %s, collision %d, physics %d, mode %d.%d"),
			Body->IsInStartingPod() ? TEXT("in the pod") : TEXT("free"), *NameOf(Body->GetDrivenVehicle()), *NameOf(Body->GetAttachParentActor()),
			Body->IsHidden() ? TEXT("hidden") : TEXT("visible"), int32(Capsule.GetCollisionEnabled()), Capsule.IsPhysicsStateCreated(),
			int32(Body->GetCharacterMovement()->MovementMode), int32(Body->GetCharacterMovement()->CustomMovementMode));
	}

	// Unlike that of a body, the location of a pod is part of the text, so it has to agree as
	// printed.
	static FString Describe(const AKRStartingPod* Pod)
	{
		if (!Pod)
		{
			return TEXT("no pod");
		}
		return FString::Printf(TEXT("pod at %s, %s, %s, owner %s, can be dismantled %d"), *Pod->GetActorLocation().ToCompactString(),
			*Pod->GetActorRotation().ToCompactString(), Pod->IsIntroSequencePlaying() ? TEXT("landing") : TEXT("landed"), *GetNameSafe(Pod->GetOwner()),
			IKRDismantleInterface::Execute_CanDismantle(Pod));
	}

	// Checks every person on the server, on his own machine and on the machines of those nearby.
	// Everybody must be in the game, since the controllers are dereferenced unchecked.
	void Compare(const TCHAR* When)
	{
		const auto Same = [](const UObject* Object) { return Object; };
		for (const FPerson& Person : People)
		{
			const FString Who = FString(When) + TEXT(": ") + Person.Name + TEXT(" ");
			AKRPlayerController& Own = GetOwnPlayer(Person);
			AKRCharacterPlayer* const Body = GetBody(Person);
			const AKRCharacterPlayer* const OwnBody = Cast<AKRCharacterPlayer>(Own.GetControlledCharacter());
			// Without these bodies the checks below would dereference null, so this is reported
			// and the person is skipped.
			if (!Body || !OwnBody || !Own.GetPawn())
			{
				Expect(false, Who + TEXT("has no body"));
				continue;
			}
			const FString Real = Describe(Body, Same);
			// Being attached to something is right for a driver. For anybody else it means that
			// the pod or vehicle has not let go of him.
			Expect(!Body->IsInStartingPod() && (Body->GetDrivenVehicle() || !Body->GetAttachParentActor()), Who + Real);
			// A driver's capsule must not collide, while a walker's must, or he would fall through
			// the ground.
			Expect(Body->GetCapsuleComponent()->GetCollisionEnabled()
					== (Body->GetDrivenVehicle() ? ECollisionEnabled::NoCollision : ECollisionEnabled::QueryAndPhysics),
				Who + Real);
			Expect(FindOnServer(*Person.Client, Own.GetPawn()) == GetServerPlayer(Person).GetPawn(), Who + TEXT("controls something else"));
			Expect(Own.GetViewTarget() == Own.GetPawn(), Who + TEXT("sees through ") + GetNameSafe(Own.GetViewTarget()));
			Expect(!Own.IsLookInputIgnored() && !Own.IsMoveInputIgnored(), Who + TEXT("cannot turn or walk"));
			Expect(!Own.PlayerCameraManager->FindCameraModifierByClass(LoadContentClass(TEXT("Tutorial/PodView"))), Who + TEXT("has a limited view"));
			const auto* const FOV = Cast<UKRCameraModifierLimitFOV>(
				Own.PlayerCameraManager->FindCameraModifierByClass(UKRCameraModifierLimitFOV::StaticClass()));
			// The modifier may still exist after the landing, as long as it is inactive or already
			// fading out.
			Expect(!FOV || !FOV->mIsLimitActive || FOV->mIsFadingOut, Who + TEXT("has a limited field of view"));
			Expect(!Own.GetHUD<AKRHUD>()->GetPartialTavriMode(), Who + TEXT("has no HUD"));
			Expect(!TutorialOf(*Person.Client).GetCanSkipTutorial(), Who + TEXT("can still skip the landing"));
			Expect(GetServerPlayer(Person).GetPlayerState<AKRPlayerState>()->HasReceivedInitialItems(), Who + TEXT("would get his start items again"));
			Expect(StepOf(*Person.Client) == StepOf(*Server), Who + TEXT("is at ") + StepOf(*Person.Client));
			// The person is among the watchers too, so his own view of his body is compared as
			// well.
			for (const FPerson& Watcher : People)
			{
				const APawn* const Eyes = GetServerPlayer(Watcher).GetPawn();
				// Beyond 200 metres a watcher's machine need not know the body, so nothing is
				// expected of it.
				if (!Eyes || FVector::Dist(Eyes->GetActorLocation(), Body->GetActorLocation()) > 20000.0)
				{
					continue;
				}
				const AKRCharacterPlayer* const Shown = Cast<AKRCharacterPlayer>(FindOnClient(*Watcher.Client, Body));
				const FString Seen = Describe(Shown, [&](const UObject* Object) -> const UObject* { return FindOnServer(*Watcher.Client, Object); });
				Expect(Seen == Real, Who + TEXT("for ") + Watcher.Name + TEXT(": ") + Seen + TEXT("; on the server: ") + Real);
				// Ten centimetres are allowed for what replication rounds or delays. A missing
				// body has been reported by the comparison above.
				Expect(!Shown || FVector::Dist(Shown->GetActorLocation(), Body->GetActorLocation()) < 10.0,
					Who + TEXT("for ") + Watcher.Name + TEXT(" at ") + (Shown ? Shown->GetActorLocation().ToCompactString() : FString())
						+ TEXT("; on the server at ") + Body->GetActorLocation().ToCompactString());
			}
			for (TActorIterator<AKRStartingPod> It(*Server); It; ++It)
			{
				if (FVector::Dist(Body->GetActorLocation(), It->GetActorLocation()) > 10000.0)
				{
					continue;
				}
				const FString RealPod = Describe(*It), Seen = Describe(Cast<AKRStartingPod>(FindOnClient(*Person.Client, *It)));
				Expect(Seen == RealPod, Who + TEXT("sees a ") + Seen + TEXT("; on the server: ") + RealPod);
			}
			// Goes the other way round: the loop above starts from the server's pods and so cannot
			// find one that remains on the client alone.
			for (TActorIterator<AKRStartingPod> It(*Person.Client); It; ++It)
			{
				Expect(FindOnServer(*Person.Client, *It) != nullptr, Who + TEXT("sees a pod that is gone"));
			}
		}
	}

	/** Lets everybody on foot walk a little, and finds those who cannot. */
	void TryFeet()
	{
		// Drivers have to get out first, because the walking keys would otherwise steer the truck.
		GetTruck().KickAllPlayers();
		Advance(1.0);
		for (FPerson& Person : People)
		{
			Person.Start = GetBody(Person)->GetActorLocation();
		}
		// Tries four directions, 90 degrees apart, so that an obstacle on one side does not count
		// as being stuck.
		for (int32 Direction = 0; Direction < 4; ++Direction)
		{
			for (const FPerson& Person : People)
			{
				GetOwnPlayer(Person).SetControlRotation(FRotator(0, 90.0 * Direction, 0));
				FTestKeys(*this, &GetOwnPlayer(Person)).Press(EKeys::W);
			}
			Advance(0.5);
			for (FPerson& Person : People)
			{
				// Measured after each direction, since the four legs can lead back to the start
				// and a single check at the end could find no distance.
				Person.Way = FMath::Max(Person.Way, FVector::Dist(GetBody(Person)->GetActorLocation(), Person.Start));
			}
		}
		for (const FPerson& Person : People)
		{
			FTestKeys(*this, &GetOwnPlayer(Person)).Release(EKeys::W);
			Expect(Person.Way > 60.0, Person.Name + TEXT(" cannot walk"));
		}
		Advance(1.0);
	}

	void CloseAll()
	{
		// Clients are closed before the server, and each person must still have one here.
		for (const FPerson& Person : People)
		{
			CloseWorld(*Person.Client);
		}
		People.clear();
		CloseWorld(*Server);
	}

	/** Finds out whether everybody got his start items once, also those who have died, left or returned after a restart. */
	void CountStartItems()
	{
		for (const TPair<TSoftClassPtr<UKRItemDescriptor>, int32>& Item : GetDefault<UKRPlayerSettings>()->mStartingItems)
		{
			// People who leave stay in the list, so its size is the number of those who ever
			// joined. If an item is given twice per person, four people must have 8; more means
			// that somebody got his items again, fewer that some were lost.
			const int32 Num = CountItems(*Server, Item.Key.LoadSynchronous());
			Expect(
				Num == Item.Value * int32(People.size()), FString::Printf(TEXT("%d people have %d %s"), int32(People.size()), Num, *Item.Key.GetAssetName()));
		}
	}

	FString PlayRound(int32 Seed)
	{
		// Both sources of chance get the seed before the world opens, so the same number leads to
		// the same choices.
		Random.Initialize(Seed);
		SetSeed(Seed);
		Story.Empty();
		Faults.Empty();
		Server = &OpenNewGame();
		MoveLanding(ChoosePlace());
		const int32 NumPeople = Random.RandRange(3, 5);
		for (int32 Index = 0; Index < NumPeople; ++Index)
		{
			// The first person joins at once, and the others arrive up to nine seconds later, some
			// of them after his landing is over.
			People.push_back({ FString::Printf(TEXT("Player%d"), Index + 1), nullptr, Index == 0 ? 0.0 : Random.FRandRange(0.f, 9.f) });
		}
		Land();
		ComeToRest();
		Compare(TEXT("after the landing"));
		CountStartItems();
		TryFeet();
		Compare(TEXT("after a walk"));
		if (Random.RandHelper(3) == 0)
		{
			// He has not seen any of what happened, so his machine has to learn the final state
			// from replication alone.
			FPerson& Newcomer = People.emplace_back(FPerson{ TEXT("Newcomer") });
			Join(Newcomer);
			AdvanceUntil([&] { return IsInGame(Newcomer); }, 30.0);
			Advance(3.0);
			Compare(TEXT("when somebody has joined"));
		}
		CloseAll();
		// An empty text means success; the story is added when there are faults.
		return Faults.IsEmpty() ? Faults : Faults + TEXT("What happened:\n") + Story;
	}

	// Points to another world after each restart, so references to the old one must not be kept
	// across it.
	FTestWorld* Server = nullptr;
	// A list, because references to its people are held while newcomers are added, which would
	// break with an array that moves its elements.
	std::list<FPerson> People;
	FRandomStream Random;
	FString Faults, Story;
	FVector Place;
};

TEST_F(Landings, LeaveEverybodyFreeOnAllMachines)
{
	const FRounds Rounds(5);
	// CountStartItems expects the items from the first round on, so they are enabled before any
	// game opens.
	EnableStartItems();
	for (int32 Round = Rounds.First; Round < Rounds.End; ++Round)
	{
		const FString Found = PlayRound(SeedOf(3000 + Round));
		EXPECT_TRUE(Found.IsEmpty()) << "in round " << Round << "\n" << TCHAR_TO_UTF8(*Found);
	}
}

TEST_F(Landings, APodThatIsDismantledLetsItsPlayerOutAlsoWhereTheLandingStillPlays)
{
	for (const bool bIsLandingOnServer : { true, false })
	{
		SCOPED_TRACE(bIsLandingOnServer);
		Server = &OpenNewGame();
		Join(People.emplace_back(FPerson{ TEXT("Ada") }));
		Advance(4.0);
		Join(People.emplace_back(FPerson{ TEXT("Bo") }));
		Advance(1.0);
		const FTestWorld& Bo = *People.back().Client;
		// Bo's socket stops receiving, so his machine does not hear of the dismantling and keeps
		// playing the landing.
		NetSockets::SetLocalConditions({ .Port = Bo->GetNetDriver()->GetSocket()->GetLocalAddress().Port, .bIsDeaf = true });
		// Ada's landing takes about six seconds. She has been in the game for five, so half a
		// second more leaves her in the pod on the server and two seconds more let her out.
		Advance(bIsLandingOnServer ? 0.5 : 2.0);
		EXPECT_EQ(GetBody(People.front())->IsInStartingPod(), bIsLandingOnServer);
		IKRDismantleInterface::Execute_Dismantle(FindActor<AKRStartingPod>(*Server));
		EXPECT_TRUE(FindActor<AKRStartingPod>(Bo)->IsIntroSequencePlaying());
		// Now the news reaches Bo late, and his machine must free Ada's body although its own
		// landing has not ended.
		NetSockets::SetLocalConditions({});
		Advance(1.5);
		Compare(TEXT("after the landing"));
		EXPECT_TRUE(Faults.IsEmpty()) << TCHAR_TO_UTF8(*Faults);
		CloseAll();
	}
}

TEST_F(Landings, APodThatAClientLosesFromSightLetsItsPlayerOutThere)
{
	Server = &OpenNewGame();
	Join(People.emplace_back(FPerson{ TEXT("Ada") }));
	Advance(2.0);
	Join(People.emplace_back(FPerson{ TEXT("Bo") }));
	Advance(1.0);
	// From here, Bo's machine still shows Ada, but not the pod.
	GetBody(People.back())->TeleportTo(FVector(17000, 0, 300), FRotator());
	// Nine seconds in total are longer than the landing, so Ada is out on the server. Bo, at 17000
	// units, is within the 20000 at which Compare still checks her body on his machine.
	Advance(6.0);
	EXPECT_FALSE(FindActor<AKRStartingPod>(*People.back().Client));
	Compare(TEXT("after the landing"));
	EXPECT_TRUE(Faults.IsEmpty()) << TCHAR_TO_UTF8(*Faults);
}
