/*
 * Plays rounds of random seat-taking over bad connections, then holds what each client shows
 * against the server. PlayRound runs the fixed order: the bustle, the coming to rest, comparisons
 * with and without a newcomer, and trials of pedals, feet and use key. Random decisions come from
 * one stream, so a seed sets a round's choices. Findings gather in Faults and the course of events
 * in Story, and both are emptied when a round begins. World and players carry over from round to
 * round. A person's Client may be null only during the bustle; ComeToRest brings everybody back
 * before the checks dereference it.
 */
#include "SeatsFixture.h"

#include "Blueprint/UserWidget.h"
#include "Camera/CameraComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "InputMappingContext.h"
#include "Net/NetSocket.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "RoughLines.h"
#include "Rounds.h"
#include "Trains.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "ValueOf.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

#include <algorithm>
#include <map>

// The conditions are set without naming a fixture or a world, so those of a bustle cut short could
// otherwise outlast this test.
FSeatsFixture::~FSeatsFixture() { NetSockets::SetLocalConditions({}); }

void FSeatsFixture::LetIn(int32 NumPlayers)
{
	for (int32 Index = 0; Index < NumPlayers; ++Index)
	{
		// People is a std::list, so references to a person stay good while others are added or
		// removed.
		FPerson& Person = People.emplace_back();
		Person.Name = FString::Printf(TEXT("Player%d"), Index + 1);
		Person.Client = &OpenClient(*Server, TEXT("?Name=") + Person.Name);
	}
	Advance(1.0);
}

void FSeatsFixture::PlayRounds(int32 ShortForm, int32 FirstSeed)
{
	const FRounds Rounds(ShortForm);
	// The first failing round ends the run, since the next would start from the same world and
	// players. With FirstSeed 1000, round 3 plays SeedOf(1003).
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		const FString Found = PlayRound(SeedOf(FirstSeed + Round));
		EXPECT_TRUE(Found.IsEmpty()) << "in round " << Round << "\n" << TCHAR_TO_UTF8(*Found);
	}
}

FString FSeatsFixture::PlayRound(int32 Seed)
{
	// Seeding comes before Prepare, because choosing goals already draws from Random.
	Random.Initialize(Seed);
	SetSeed(Seed);
	Story.Empty();
	Faults.Empty();
	Prepare();
	Bustle();
	ComeToRest();
	Gather();
	// The order matters from here on. TryPedals needs the drivers still seated, while TryFeet and
	// TryUseKey need everybody on foot, which GetOut sees to.
	Compare(TEXT("after the bustle"));
	CompareWithNewcomer(TEXT("when somebody has joined"));
	TryPedals();
	GetOut();
	Compare(TEXT("after all got out"));
	TryFeet();
	TryUseKey();
	// An empty text means a round without faults; the story is added only when there is something
	// to explain.
	return Faults.IsEmpty() ? Faults : Faults + TEXT("What happened:\n") + Story;
}

// Callers draw a random index from the result without asking whether it is empty, so a round needs
// at least one vehicle with a seat at all times.
TArray<AKRVehicle*> FSeatsFixture::FindVehicles() const
{
	TArray<AKRVehicle*> Found;
	for (AKRVehicle* const Vehicle : TActorRange<AKRVehicle>(Server->Get()))
	{
		if (!Vehicle->GetIsDismantled() && !Vehicle->IsA<AKRFreightWagon>())
		{
			Found.Add(Vehicle);
		}
	}
	return Found;
}

void FSeatsFixture::ChooseGoals()
{
	const TArray<AKRVehicle*> Vehicles = FindVehicles();
	AKRVehicle* const Favourite = Vehicles[Random.RandHelper(Vehicles.Num())];
	double Shift = -120.0;
	for (FPerson& Person : People)
	{
		// Two draws in three give the favourite, and the rest pick among all vehicles, the
		// favourite included. With three vehicles, that makes 2/3 + 1/9, or 7 in 9, for the same
		// seat.
		Person.Goal = Random.RandHelper(3) ? Favourite : Vehicles[Random.RandHelper(Vehicles.Num())];
		PlaceBeside(Person, *Person.Goal, Shift);
		Shift += 120.0;
	}
}

void FSeatsFixture::PlaceBeside(const FPerson& Person, const AKRVehicle& Vehicle, double Shift)
{
	// Multiplying by (1, 1, 0) drops the vehicle's height, so the feet start from the ground at
	// zero. Locomotives are approached from the side of greater Y, other vehicles from the
	// opposite one.
	PlaceAt(Person, Vehicle.GetActorLocation() * FVector(1, 1, 0) + FVector(Shift, Vehicle.IsA<AKRLocomotive>() ? 320.0 : -240.0, 0));
}

void FSeatsFixture::PlaceAt(const FPerson& Person, const FVector& Feet)
{
	AKRCharacterPlayer* const Body = GetBody(Person);
	ACharacter* const Own = Cast<ACharacter>(Person.Client->GetPlayer()->GetPawn());
	// A client whose pawn is still a vehicle fails the cast to ACharacter. Both copies of the body
	// move together or not at all, so that they do not start out apart.
	if (Body && Own && !Body->GetDrivenVehicle())
	{
		Place(Body, Feet);
		Place(Own, Feet);
	}
}

void FSeatsFixture::LookAtGoal(const FPerson& Person)
{
	APlayerController* const Player = Person.Client->GetPlayer();
	// Aims at the client's own copy of the goal, which may not exist there yet. A seated player's
	// view is left alone, as his pawn is no character.
	const AActor* const Shown = Player && Person.Goal.IsValid() ? Cast<AActor>(FindOnClient(*Person.Client, Person.Goal.Get())) : nullptr;
	if (Shown && Cast<ACharacter>(Player->GetPawn()))
	{
		FVector Eye;
		FRotator Rotation;
		Player->GetPlayerViewPoint(Eye, Rotation);
		Player->SetControlRotation((Shown->GetActorLocation() + FVector(0, 0, 110) - Eye).Rotation());
	}
}

void FSeatsFixture::ReleaseKey(FPerson& Person)
{
	// The key is forgotten only once it has really been released. A person without a client or
	// player keeps HeldKey as it is.
	if (Person.HeldKey.IsValid() && Person.Client && Person.Client->GetPlayer())
	{
		KeysOfPerson(Person).Release(Person.HeldKey);
		Person.HeldKey = FKey();
	}
}

void FSeatsFixture::Bustle()
{
	FRoughLines Lines(Random.RandRange(1, 1000000));
	Lines.SetAll({ .Delay = Random.FRandRange(0.f, 0.25f),
		.Jitter = Random.FRandRange(0.f, 0.3f),
		.Loss = Random.FRandRange(0.f, 0.35f),
		.Duplicates = 0.05,
		.Seed = Random.RandRange(1, 1000000) });
	const double Length = Random.FRandRange(1.5f, LongestBustle);
	const float Calm = Random.FRandRange(0.5f, 4.f);
	double NextIncident = Random.FRandRange(0.f, Calm);
	for (double Now = 0.0; Now < Length;)
	{
		// Frames last between 1/40 and 1/20 of a second, so the timing differs from frame to
		// frame.
		const float Step = 1.f / float(Random.RandRange(20, 40));
		for (FPerson& Person : People)
		{
			// One countdown serves two ends: the next key for a player in the game, and the return
			// of one who has left. It also runs while his line stands still, so he may act as soon
			// as the line moves again.
			Person.NextDeed -= Step;
			if (!Person.Client && Person.NextDeed <= 0.0)
			{
				ComeBack(Person);
			}
			if (Person.Client)
			{
				if (const std::string Trouble = Lines.Tick(*Person.Client, Step); !Trouble.empty())
				{
					// Trouble on the line goes into the story and not into the faults, since bad
					// lines are part of the game here.
					Note(Person.Name + TEXT(": ") + UTF8_TO_TCHAR(Trouble.c_str()));
				}
			}
			if (!IsInGame(Person) || Lines.IsStandingStill(*Person.Client))
			{
				continue;
			}
			LookAtGoal(Person);
			if (Person.NextDeed <= 0.0)
			{
				// The old key goes up before a new one is drawn, so a player holds one key at
				// most.
				ReleaseKey(Person);
				if (Random.RandHelper(4) == 0)
				{
					const TArray<AKRVehicle*> Vehicles = FindVehicles();
					Person.Goal = Vehicles[Random.RandHelper(Vehicles.Num())];
				}
				Person.NextDeed = Random.FRandRange(0.03f, 0.5f);
				const int32 Choice = Random.RandHelper(20);
				// Of 20 draws, 0 to 10 give E, 11 gives X, 12 to 15 give W, 16 gives the space
				// bar, and 17 to 19 give no key, so that he idles until his next deed.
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
			// At least 0.2 seconds are added while a frame lasts 0.05 at most, so incidents cannot
			// pile up in successive frames.
			NextIncident += Random.FRandRange(0.2f, Calm);
			HappenSomething();
		}
	}
	Lines.SetAll({});
}

void FSeatsFixture::ComeBack(FPerson& Person)
{
	Note(Person.Name + TEXT(" comes back"));
	// Does not wait for a body, as the others go on playing meanwhile. Bustle passes over him
	// until IsInGame holds, and ComeToRest waits for that too.
	Person.Client = &OpenClient(*Server, TEXT("?Name=") + Person.Name, { .bWaitForBody = false });
}

void FSeatsFixture::HappenSomething()
{
	const TArray<AKRVehicle*> Vehicles = FindVehicles();
	AKRVehicle* const Vehicle = Vehicles[Random.RandHelper(Vehicles.Num())];
	FPerson& Person = *std::next(People.begin(), Random.RandHelper(int32(People.size())));
	if (!IsInGame(Person))
	{
		return;
	}
	AKRCharacterPlayer* const Body = GetBody(Person);
	// Draws 0 to 6 have cases of their own; 7 to 10, so 4 in 11, go to the derived class through
	// HappenToVehicle.
	switch (Random.RandHelper(11))
	{
	case 0:
		Note(Person.Name + TEXT(" dies"));
		if (Body)
		{
			Body->GetHealthComponent()->Kill();
		}
		break;
	case 1:
		Note(Vehicle->GetName() + TEXT(" throws its driver out"));
		Vehicle->KickAllPlayers();
		break;
	case 2:
		if (AKRDriveablePawn* const Own = Body ? Body->GetDrivenVehicle() : nullptr)
		{
			Note(Person.Name + TEXT(" changes from ") + Own->GetName() + TEXT(" to ") + Vehicle->GetName());
			// Leaving and entering happen within one frame, so clients may learn of both in close
			// succession. The other vehicle may be taken, or even be the one he has just left.
			Own->DriverLeave();
			Vehicle->DriverEnter(Body);
		}
		break;
	case 3:
		if (Body && Vehicle->GetDriver() != Body && !Body->GetDrivenVehicle())
		{
			Note(Person.Name + TEXT(" takes the seat of ") + Vehicle->GetName());
			// The seat is emptied first, so that the newcomer finds it free and the former driver
			// is thrown out in the same frame.
			if (Vehicle->GetDriver())
			{
				Vehicle->DriverLeave();
			}
			Vehicle->DriverEnter(Body);
		}
		break;
	case 4:
		if (Random.RandHelper(3) == 0)
		{
			Note(Person.Name + TEXT(" leaves the game"));
			for (FPerson& Each : People)
			{
				// Keys go up before the world closes, since ReleaseKey skips a person without a
				// client and would leave HeldKey set. Everybody lets go, not just the one who
				// leaves.
				ReleaseKey(Each);
			}
			CloseWorld(*Person.Client);
			Person.Client = nullptr;
			// From now on this counts the time until Bustle calls ComeBack.
			Person.NextDeed = Random.FRandRange(0.f, 4.f);
		}
		break;
	case 5:
		if (Body && !Body->GetDrivenVehicle())
		{
			Note(Person.Name + TEXT(" climbs onto ") + Vehicle->GetName());
			const FBox Bounds = Vehicle->GetComponentsBoundingBox();
			// Puts his feet at the top of the bounds, up to 800 to either side of the centre along
			// X. The case then runs on into the next, so he goes limp up there.
			PlaceAt(Person, FVector(Bounds.GetCenter().X + Random.FRandRange(-800.f, 800.f), Bounds.GetCenter().Y, Bounds.Max.Z));
		}
		[[fallthrough]];
	case 6:
		if (Body)
		{
			Note(Person.Name + TEXT(" falls over"));
			Body->RagdollCharacter(true);
		}
		break;
	default: HappenToVehicle(Person, *Vehicle); break;
	}
}

void FSeatsFixture::ComeToRest()
{
	for (FPerson& Person : People)
	{
		// Must come before ComeBack, because it can only release keys of a person whose client is
		// still there.
		ReleaseKey(Person);
		if (!Person.Client)
		{
			ComeBack(Person);
		}
	}
	NetSockets::SetLocalConditions({});
	ASSERT_TRUE(AdvanceUntil([this] { return std::ranges::all_of(People, IsInGame); }, 30.0)) << TCHAR_TO_UTF8(*Story);
	Advance(4.0);
	for (const FPerson& Person : People)
	{
		// Dead bodies do not count as limp here, as the respawn below deals with them. The body is
		// looked up anew at each poll, since it may be replaced while waiting.
		const auto IsLimp = [&] { return GetBody(Person) && GetBody(Person)->IsAliveAndWell() && GetBody(Person)->IsRagdolled(); };
		if (!AdvanceUntil([&] { return !IsLimp(); }, 10.0))
		{
			Blame(Person, TEXT("never gets up"));
		}
	}
	for (FPerson& Person : People)
	{
		if (const AKRCharacterPlayer* const Body = GetBody(Person); !Body || !Body->IsAliveAndWell())
		{
			// The client asks for the respawn, but the wait looks at the server: a living body
			// must be there and the respawn must be over.
			GetOwnPlayer(Person).StartRespawn();
			if (!AdvanceUntil([&] { return GetBody(Person) && GetBody(Person)->IsAliveAndWell() && !GetServerPlayer(Person).IsRespawning(); }, 20.0))
			{
				Blame(Person, TEXT("gets no new body"));
			}
		}
	}
	Advance(1.0);
	// A wagon opens its window for whoever uses it, or tells him who is already using it.
	for (const FPerson& Person : People)
	{
		const AKRHUD* const HUD = GetOwnPlayer(Person).GetHUD<AKRHUD>();
		const auto HasWindow = [HUD] { return HUD && (!HUD->GetGameUI()->GetInteractWidgetStack().IsEmpty() || HUD->GetGameUI()->GetPopup()); };
		// Two presses at most, each given 0.3 seconds to work, so a popup and a window can both be
		// closed before anybody is blamed.
		for (int32 Press = 0; Press < 2 && HasWindow(); ++Press)
		{
			KeysOfPerson(Person).Tap(EKeys::Escape);
			Advance(0.3);
		}
		if (HasWindow())
		{
			Blame(Person, TEXT("cannot close a window"));
		}
	}
}

// Puts the state into words, so that one string comparison covers all of it and a fault shows both
// sides. Compare spells out the healthy texts by hand, so any change of wording or order here must
// be made there too.
FString FSeatsFixture::Describe(const AKRCharacterPlayer* Body, TFunctionRef<const UObject*(const UObject*)> FindOriginal)
{
	if (!Body)
	{
		return TEXT("no body");
	}
	// An object that has no counterpart on the server comes out as "None", which differs from
	// "nothing" and so shows up as a fault.
	const auto NameOf = [&](const UObject* Object) { return IsValid(Object) ? GetNameSafe(FindOriginal(Object)) : FString(TEXT("nothing")); };
	const UCapsuleComponent& Capsule = *Body->GetCapsuleComponent();
	return FString::Printf(TEXT("drives %s, attached to %s, %s, collision %d, physics %d, %s, moves %d, possessed %d"), *NameOf(Body->GetDrivenVehicle()),
		*NameOf(Body->GetAttachParentActor()), Body->IsHidden() ? TEXT("hidden") : TEXT("visible"), int32(Capsule.GetCollisionEnabled()),
		Capsule.IsPhysicsStateCreated(), Body->IsRagdolled() ? TEXT("limp") : TEXT("upright"), Body->GetCharacterMovement()->MovementMode != MOVE_None,
		Body->IsPossessed());
}

FString FSeatsFixture::Describe(const AKRVehicle* Vehicle, TFunctionRef<const UObject*(const UObject*)> FindOriginal)
{
	if (!Vehicle)
	{
		return TEXT("no vehicle");
	}
	return FString::Printf(TEXT("driver %s, possessed %d, driving %d, self-driving %d, hidden %d, collision %d"),
		*(IsValid(Vehicle->GetDriver()) ? GetNameSafe(FindOriginal(Vehicle->GetDriver())) : FString(TEXT("nobody"))), Vehicle->IsPossessed(),
		Vehicle->IsDriving(), Vehicle->IsSelfDriving(), Vehicle->IsHidden(), Vehicle->GetActorEnableCollision());
}

// Compare calls this only after it has made sure that the player has a pawn on his own machine,
// which KeysFor below dereferences.
void FSeatsFixture::CompareVehicles(const FPerson& Person, const TCHAR* When)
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
		if (!IsInSight(Person, *Each))
		{
			continue;
		}
		AKRVehicle* const Shown = Cast<AKRVehicle>(FindOnClient(*Person.Client, Each));
		// A vehicle in sight that the client does not have is described as "no vehicle", which
		// never equals the server's text, so its absence is a fault as well.
		const FString RealSeat = Describe(Each, [](const UObject* Object) { return Object; }), Seen = Describe(Shown, FindOriginal);
		Expect(Seen == RealSeat, TEXT("sees ") + Each->GetName() + TEXT(": ") + Seen + TEXT("; on the server: ") + RealSeat);
		if (Shown)
		{
			const AKRLocomotive* const Engine = Cast<AKRLocomotive>(Each);
			// The copy of a train that rolls when somebody joins first has to reach its speed.
			const double Allowed = 200.0 + 0.5 * Each->GetVelocity().Size();
			Expect(
				!Engine || FVector::Dist(Shown->GetActorLocation(), Each->GetActorLocation()) < Allowed, TEXT("sees ") + Each->GetName() + TEXT(" elsewhere"));
			const bool bIsOwn = Shown == Own.GetPawn();
			// On a client, GetNetConnection follows the chain of owners and finds a connection
			// only for what belongs to the local player. It must therefore be there exactly when
			// the server names his controller as owner.
			Expect(!Shown->GetNetConnection() == (Each->GetOwner() != &GetServerPlayer(Person)),
				Each->GetName() + (Shown->GetNetConnection() ? TEXT(" still counts as his") : TEXT(" does not count as his")));
			// Vehicles of one class share their keys.
			const auto KeysFor = [](APawn* Pawn) -> const UInputMappingContext*
			{ return Pawn->IsA<AKRDriveablePawn>() ? ValueOf<TObjectPtr<UInputMappingContext>>(Pawn, TEXT("mMappingContext")).Get() : nullptr; };
			const bool bHasKeys = KeysOfPerson(Person).GetSubsystem().HasMappingContext(KeysFor(Shown));
			// Asks for the keys of the pawn he controls, not whether this vehicle is his. Seated
			// in one truck, he rightly has the keys of a second of its class; on foot, KeysFor
			// gives null and no vehicle's keys may be left.
			Expect(bHasKeys == (KeysFor(Shown) == KeysFor(Own.GetPawn())),
				(bHasKeys ? TEXT("still has the keys of ") : TEXT("has no keys for ")) + Each->GetName());
			Expect(!bIsOwn || Shown->InputEnabled(), TEXT("has no input at ") + Each->GetName());
			Expect(Shown->FindComponentByClass<UCameraComponent>()->IsActive() == bIsOwn,
				(bIsOwn ? TEXT("has no camera at ") : TEXT("still has the camera of ")) + Each->GetName());
			// A train has one marker, and one driver at most has the controls.
			const AKRVehicle* const Driven = Engine ? Engine->GetTrain()->GetMultipleUnitMaster() : Each;
			const AActor* const Marked = Engine ? static_cast<AActor*>(Engine->GetTrain()) : CastChecked<AKRWheeledVehicle>(Each)->GetInfo();
			const UKRActorRepresentation* const Marker =
				AKRActorRepresentationManager::Get(Shown->GetWorld())->FindActorRepresentation(Cast<AActor>(FindOnClient(*Person.Client, Marked)));
			// Somebody in another engine of the same train does not count as driving, so the
			// marker must stay in his compass.
			const bool bDrives = Driven && Driven == GetServerPlayer(Person).GetPawn();
			Expect(Marker && Marker->GetShouldShowInCompass() != bDrives,
				(bDrives ? TEXT("has in his compass ") : TEXT("misses in his compass ")) + Each->GetName());
			// The build gun outlines what it aims at, too.
			const AKRCharacterPlayer* const OwnBody = Cast<AKRCharacterPlayer>(Own.GetControlledCharacter());
			const bool bMayBeOutlined = OwnBody && (OwnBody->GetBestUsableActor() == Shown || OwnBody->IsBuildGunEquipped());
			// Checks one direction only: an outline without a reason is a fault, a missing one is
			// not.
			Expect(!Shown->GetMesh()->bRenderCustomDepth || bMayBeOutlined, TEXT("sees the outline of ") + Each->GetName() + TEXT(" without looking at it"));
		}
	}
}

void FSeatsFixture::Compare(const TCHAR* When)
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
		// Everything below needs both the body on the server and a pawn on the client, so a person
		// without them is blamed once and passed over.
		if (!Body || !Own.GetPawn())
		{
			Expect(false, TEXT("has no body"));
			continue;
		}
		const AKRDriveablePawn* const Vehicle = Body->GetDrivenVehicle();
		// Possession and seat must agree in both directions: the controller has the vehicle and
		// the vehicle names this body as driver, or the controller has the body itself.
		Expect(Vehicle ? OnServer.GetPawn() == Vehicle && Vehicle->GetDriver() == Body : OnServer.GetPawn() == Body, TEXT("is torn between body and vehicle"));
		const FString Real = Describe(Body, Same);
		// The numbers are those of ECollisionEnabled: 0 is no collision, 3 is query and physics.
		// The text must match Describe to the letter.
		const FString Healthy = Vehicle ? FString::Printf(TEXT("drives %s, attached to %s, hidden, collision 0, physics 0, upright, moves 0, possessed 0"),
											  *Vehicle->GetName(), *Vehicle->GetName())
										: FString(TEXT("drives nothing, attached to nothing, visible, collision 3, physics 1, upright, moves 1, possessed 1"));
		Expect(Real == Healthy, TEXT("on the server: ") + Real);
		// The ground is at zero and the feet may sink 10 into it: a body with a half height of 90
		// must be above 80. Beyond Y 5900 lies the pool, where being lower is allowed.
		Expect(Vehicle || Body->GetActorLocation().Z > Body->GetSimpleCollisionHalfHeight() - 10.0 || Body->GetActorLocation().Y > 5900,
			TEXT("is below the ground: ") + Body->GetActorLocation().ToString());
		// Goes through the controlled character, because the pawn is the vehicle while he drives.
		const AKRCharacterPlayer* const OwnBody = Cast<AKRCharacterPlayer>(Own.GetControlledCharacter());
		Expect(OwnBody && OwnBody->IsFirstPerson() != (Vehicle != nullptr), Vehicle ? TEXT("drives in the first person") : TEXT("walks in the third person"));
		Expect(OwnBody && (OwnBody->GetController() != nullptr) == !Vehicle, TEXT("has the wrong keys of his body"));
		const UUserWidget* const HUDOfBody = Own.GetHUD<AKRHUD>()->GetPawnHUD();
		Expect((HUDOfBody && HUDOfBody->IsConstructed()) == !Vehicle, Vehicle ? TEXT("has the HUD of his body") : TEXT("has no HUD"));
		Expect(OwnBody && (Vehicle || FVector::Dist(OwnBody->GetActorLocation(), Body->GetActorLocation()) < 100.0), TEXT("sees himself elsewhere"));
		// The player watches himself too, if his body is in sight of his pawn. Watchers are held
		// to the server's actual text, so a body in a bad state is not blamed on them as well.
		for (const FPerson& Watcher : People)
		{
			if (!IsInSight(Watcher, *Body))
			{
				continue;
			}
			const AKRCharacterPlayer* const Shown = Cast<AKRCharacterPlayer>(FindOnClient(*Watcher.Client, Body));
			const FString Seen = Describe(Shown, [&](const UObject* Object) -> const UObject* { return FindOnServer(*Watcher.Client, Object); });
			Expect(Seen == Real, TEXT("for ") + Watcher.Name + TEXT(": ") + Seen + TEXT("; on the server: ") + Real);
		}
		CompareVehicles(Person, When);
	}
	// Looks from the side of the vehicles, which also finds a driver left behind who is no longer
	// anybody's body and whom the loop over the people cannot meet.
	for (const AKRVehicle* const Vehicle : FindVehicles())
	{
		const AKRCharacterPlayer* const Driver = Vehicle->GetDriver();
		if (Driver && (!IsValid(Driver) || Driver->GetDrivenVehicle() != Vehicle))
		{
			Faults += FString(When) + TEXT(": ") + Vehicle->GetName() + TEXT(" is taken by ") + GetNameSafe(Driver) + TEXT(", who is not in it\n");
		}
	}
}

void FSeatsFixture::CompareWithNewcomer(const TCHAR* When)
{
	// He joins the list for the time being, so that Compare treats him as player and as watcher
	// alike. He is the last entry, which lets pop_back remove him again.
	FPerson& Newcomer = People.emplace_back();
	Newcomer.Name = TEXT("Newcomer");
	Newcomer.Client = &OpenClient(*Server, TEXT("?Name=Newcomer"));
	PlaceAt(Newcomer, GetServerPlayer(People.front()).GetPawn()->GetActorLocation() * FVector(1, 1, 0) + FVector(0, 900, 0));
	Advance(3.0);
	Compare(When);
	CloseWorld(*Newcomer.Client);
	People.pop_back();
	Tick();
}

// Leaves the key down when it returns, so that callers can look at the effect before they call
// ReleaseAll.
void FSeatsFixture::HoldAll(const FKey& Key, double Seconds, TFunctionRef<bool(const FPerson&)> IsMeant)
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

// Releases for everybody, since the condition given to HoldAll may have changed through the very
// press: after E, a driver no longer drives.
void FSeatsFixture::ReleaseAll(const FKey& Key)
{
	for (const FPerson& Person : People)
	{
		KeysOfPerson(Person).Release(Key);
	}
}

void FSeatsFixture::TryPedals()
{
	// The first press may only brake a train that still rolls backwards.
	HoldAll(EKeys::W, 0.3, Drives);
	ReleaseAll(EKeys::W);
	Advance(0.3);
	// W stays down until all throttles have been read; released earlier, it would leave nothing to
	// measure.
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
		// Such an engine is not expected to answer the pedals. It is a fault only if its input is
		// on while no player drives the train.
		if (Engine && (!Engine->IsInputEnabled() || Engine->GetMultipleUnitRole() != EMultipleUnitControl::MUC_Master))
		{
			// One driver has the controls of the whole train.
			if (Engine->IsInputEnabled() && !Engine->GetTrain()->IsPlayerDriven())
			{
				Blame(Person, TEXT("sits in a train that nobody drives"));
			}
			continue;
		}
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

void FSeatsFixture::GetOut()
{
	HoldAll(EKeys::E, 0.1, Drives);
	ReleaseAll(EKeys::E);
	Advance(2.5);
	for (const FPerson& Person : People)
	{
		if (Drives(Person))
		{
			Blame(Person, TEXT("cannot get out"));
			// Whoever is stuck is taken out by force after the blame, so that the checks that
			// follow still start on foot.
			GetBody(Person)->GetDrivenVehicle()->DriverLeave();
		}
	}
	Advance(0.5);
}

void FSeatsFixture::TryFeet()
{
	constexpr int32 NumDirections = 4;
	// The pool has no way out.
	for (const FPerson& Person : People)
	{
		if (GetBody(Person) && GetBody(Person)->GetActorLocation().Y > 5900.0)
		{
			PlaceAt(Person, FVector(0, -10000, 0));
		}
	}
	const auto HasGun = [](const FPerson& Person) { return GetBody(Person)->IsBuildGunEquipped(); };
	// If the gun shows its menu, the key first turns to dismantling.
	for (int32 Press = 0; Press < 2; ++Press)
	{
		HoldAll(EKeys::X, 0.1, HasGun);
		ReleaseAll(EKeys::X);
		Advance(1.0);
	}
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
			// Keeps the greatest distance from the start, so one blocked side does no harm. Free
			// legs of 200 form a square with distances 200, 283, 200 and 0, and 283 counts.
			Ways[Person.Name] = FMath::Max(Ways[Person.Name], FVector::Dist2D(GetBody(Person)->GetActorLocation(), Starts[Person.Name]));
		}
	}
	// The key toggles, so the first press must bring the gun out and the second put it away. This
	// relies on all guns being away beforehand.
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

void FSeatsFixture::TryUseKey()
{
	int32 Index = 0;
	const TArray<AKRVehicle*> Goals = FindLastGoals();
	for (FPerson& Person : People)
	{
		// The first player gets the first goal and so on, so nobody competes for a seat. Players
		// beyond the last goal get none.
		Person.Goal = Goals.IsValidIndex(Index) ? Goals[Index] : nullptr;
		++Index;
		if (!Person.Goal.IsValid() || Person.Goal->GetIsDismantled() || Person.Goal->IsSubmergedInWater())
		{
			Person.Goal = nullptr;
			PlaceAt(Person, FVector(0, -5000, 0)); // He must not stand between another player and what that one looks at.
			continue;
		}
		PlaceBeside(Person, *Person.Goal, 0.0);
	}
	for (int32 Frame = 0; Frame < 20; ++Frame)
	{
		for (const FPerson& Person : People)
		{
			// Aims anew before each frame, since the eye and the client's copy of the goal may
			// still move after the placing.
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
	// Tries the way out once more and leaves everybody on foot for the next round.
	GetOut();
}
