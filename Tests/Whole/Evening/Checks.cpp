#include "Character/KRCharacterPlayer.h"
#include "EngineUtils.h"
#include "Equipment/KRBuildGun.h"
#include "Evening.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "HandsFixture.h"
#include "KRActorIndex.h"
#include "Landscape.h"
#include "NetworkAudit.h"
#include "Numbers.h"
#include "Player/KRPlayerController.h"
#include "PlayerReports.h"
#include "Views.h"
#include "WheeledVehicles/KRVehicle.h"
#include "WorldFacts.h"

#include <algorithm>
#include <set>

const std::vector<FCheck> FEvening::Checks = {
	{ "players who are out of place", &FEvening::FindMisplacedPlayers },
	{ "clients that show another world", &FEvening::FindDifferentWorlds },
	{ "clients that show other belongings", &FEvening::FindDifferentBelongings },
	{ "items that were lost or made", &FEvening::FindLostItems },
	{ "networks that do not match their connections", &FEvening::FindWrongNetworks },
	{ "buildings that a load has changed", &FEvening::FindChangedByLoads },
	{ "worlds in which the index finds other actors than a search among all", &FEvening::FindWrongIndexes },
	{ "warnings", &FEvening::FindWarnings },
	{ "numbers that are not finite", &FEvening::FindWrongNumbers },
	{ "keys that do nothing", &FEvening::FindDeadKeys },
};

/** Parts of warnings that tell of what players may do to each other. */
static const TCHAR* const HealthyWarnings[] = {
	TEXT("failed to construct"), // Two players build in the same place, or he has paid with what he no longer has.
	TEXT("Exceeding max launch velocity"), // He stands at the edge of a springboard.
	TEXT("UpdatePathSegment, "), // A driver has left the train rolling, or somebody has changed the tracks. It looks for another way.
	TEXT("A blueprint without buildings is not saved"), // Somebody else has just cleared the designer.
};

static FString ToLines(const FFacts& Facts, const FString& Prefix)
{
	FString Lines;
	for (const std::string& Fact : Facts)
	{
		Lines += Prefix + UTF8_TO_TCHAR(Fact.c_str()) + TEXT("\n");
	}
	return Lines;
}

FString FEvening::FindDifferentWorlds()
{
	constexpr double Reach = 5000.0;
	const double SecondsToArrive = 3.0 + NumTownBuildings / TownBuildingsPerSecond; // A newcomer gets a large town bit by bit.
	const FString Latecomer = TEXT("Eve");
	FTestWorld& NewClient = OpenClient(*Server, TEXT("?Name=") + Latecomer);
	const auto IsIn = [&] { return FindBody(Latecomer) && GetServerController(NewClient); };
	if (!IsIn())
	{
		CloseWorld(NewClient);
		return Latecomer + TEXT(" cannot join\n");
	}
	// Two players know the same if they stand together.
	FPilotedPlayer& Watcher = *std::next(Players.begin(), Random.RandHelper(int32(Players.size())));
	FPilotedPlayer& Visitor = &Watcher == &Players.front() ? Players.back() : Players.front();
	const FVector Meeting = FindBody(Watcher.Name)->GetActorLocation();
	// Nobody can be put back onto a ladder, and from its top he would still be falling afterwards.
	const bool bClimbs = FindBody(Visitor.Name)->GetKRMovementComponent()->GetOnLadder() != nullptr;
	const FVector HomeOfVisitor = bClimbs ? Ladder - FVector(100, 0, 0) : FindBody(Visitor.Name)->GetActorLocation();
	FHandsFixture::Place(FindBody(Latecomer), Meeting);
	FHandsFixture::Place(FindBody(Visitor.Name), Meeting);
	Advance(SecondsToArrive);
	if (!IsIn())
	{
		CloseWorld(NewClient);
		return Latecomer + TEXT(" has been thrown out\n");
	}

	FString Lines;
	const FFacts All = CollectFacts(*Server), Map = CollectMapFacts(*Server);
	const auto Compare = [&](const FString& Name, const FTestWorld& Client)
	{
		// What is far away reaches a client only when he comes near.
		const FBox Surroundings = FBox::BuildAABB(FindBody(Name)->GetActorLocation(), FVector(Reach));
		Lines += ToLines(Without(CollectFacts(*Server, &Surroundings), CollectFacts(Client, &Surroundings)), Name + TEXT(" lacks "));
		Lines += ToLines(Without(CollectFacts(Client), All), Name + TEXT(" still has "));
		Lines += ToLines(Without(Map, CollectMapFacts(Client)), Name + TEXT(" lacks "));
		Lines += ToLines(Without(CollectMapFacts(Client), Map), Name + TEXT(" still has "));
		Lines += DescribeWrongThings(*Server, Client, Surroundings);
	};
	for (const FPilotedPlayer& Player : Players)
	{
		Compare(Player.Name, Player.World);
	}
	Compare(Latecomer, NewClient);
	// Whoever has opened the window of a machine knows more of it.
	const auto IsNear = [&Meeting](AActor& Actor) { return FVector::Dist(Actor.GetActorLocation(), Meeting) < Reach; };
	Lines += DescribeDifferentViews(*this, *Server, Watcher.World, NewClient, IsNear, EViewedValues::WithoutWindows);
	Lines += DescribeDifferentViews(*this, *Server, Watcher.World, Visitor.World, IsNear, EViewedValues::WithoutWindows);
	// By now, the newcomer has caught up with the belts that move.
	Lines += DescribeWrongBelts(*Server, NewClient);
	for (const FPilotedPlayer& Player : Players)
	{
		Lines += DescribeWrongBelts(*Server, Player.World);
	}
	CloseWorld(NewClient);
	FHandsFixture::Place(FindBody(Visitor.Name), HomeOfVisitor);
	Advance(1.0);
	return Lines;
}

FString FEvening::FindDifferentBelongings()
{
	FString Lines;
	for (FPilotedPlayer& Player : Players)
	{
		const FString Real = DescribeBelongings(*FindBody(Player.Name)), Shown = DescribeBelongings(Player.Pilot.GetCharacter());
		Lines += Real == Shown ? FString() : Player.Name + TEXT(" has ") + Real + TEXT(" and sees ") + Shown + TEXT("\n");
	}
	return Lines;
}

FString FEvening::FindLostItems()
{
	// These may become less: he eats, fires and burns what he carries, and a pipe that is dismantled spills.
	static const TCHAR* const Consumables[] = { TEXT("Bogberries"), TEXT("in litres"), TEXT("Slurry"), TEXT("Water"), TEXT("Lamp Oil"), TEXT("Gravel Charge"),
		TEXT("Peat"), TEXT("Memory Reel") };
	const testing::AssertionResult Result = Ledger.Balances(*Server);
	TArray<FString> Faults;
	FString(UTF8_TO_TCHAR(Result.message())).ParseIntoArray(Faults, TEXT(". "));
	Faults.RemoveAll([](const FString& Fault)
		{ return Fault.Contains(TEXT(" off by -")) && std::ranges::any_of(Consumables, [&](const TCHAR* Item) { return Fault.Contains(Item); }); });
	return FString::Join(Faults, TEXT(". "));
}

FString FEvening::FindWrongNetworks()
{
	const testing::AssertionResult Result = NetworksMatchConnections(*Server);
	return UTF8_TO_TCHAR(Result.message());
}

void FEvening::CompareActorIndexes()
{
	// Among the many actors of a town, this takes longer than the game's own frame.
	if (NumTownBuildings > 0 && Played < NextComparison)
	{
		return;
	}
	NextComparison = Played + 1.0;
	const auto Compare = [this](const UWorld* World, const FString& Machine)
	{
		TArray<AActor*> All;
		for (AActor* const Actor : TActorRange<AActor>(World))
		{
			All.Add(Actor);
		}
		const TArray<AActor*> Found = UKRActorIndex::Find<AActor>(World);
		if (!(Found == All) && !WrongIndexes.Contains(Machine))
		{
			const int32 First = int32(std::ranges::mismatch(Found, All).in1 - Found.begin());
			WrongIndexes += FString::Printf(TEXT("%s: %d of %d, and as number %d %s instead of %s\n"), *Machine, Found.Num(), All.Num(), First,
				*GetNameSafe(Found.IsValidIndex(First) ? Found[First] : nullptr), *GetNameSafe(All.IsValidIndex(First) ? All[First] : nullptr));
			Note(TCHAR_TO_UTF8(*(TEXT("wrong index: ") + WrongIndexes)));
		}
	};
	Compare(Server->Get(), TEXT("the server"));
	for (const FPilotedPlayer& Player : Players)
	{
		Compare(Player.World.Get(), Player.Name);
	}
}

void FEvening::GatherWarnings()
{
	for (const FLogLines::FLine& Line : Log.Get())
	{
		const auto IsExpected = [&Line](const TCHAR* Text) { return Line.Text.Contains(Text); };
		if (Line.Verbosity <= ELogVerbosity::Warning && !std::ranges::any_of(HealthyWarnings, IsExpected))
		{
			Warnings += Line.Category.ToString() + TEXT(": ") + Line.Text + TEXT("\n");
			Note(TCHAR_TO_UTF8(*(TEXT("warning: ") + Line.Text)));
		}
	}
	Log.Clear();
}

FString FEvening::FindWarnings()
{
	GatherWarnings();
	return std::exchange(Warnings, FString());
}

/** Returns whether the ground of the world lies above a player's feet. */
static bool IsBelowGround(const ACharacter& Body)
{
	constexpr double EndOfSky = 20000.0, Tolerance = 50.0;
	const FVector Feet = Body.GetActorLocation() - FVector(0.0, 0.0, Body.GetSimpleCollisionHalfHeight());
	for (const ALandscape* const Landscape : TActorRange<ALandscape>(Body.GetWorld()))
	{
		for (UPrimitiveComponent* const Ground : TInlineComponentArray<UPrimitiveComponent*>(Landscape))
		{
			FHitResult Hit;
			if (Ground->LineTraceComponent(Hit, Feet + FVector(0.0, 0.0, EndOfSky), Feet + FVector(0.0, 0.0, Tolerance), FCollisionQueryParams()))
			{
				return true;
			}
		}
	}
	return false;
}

/** Returns how a player's own machine shows his body differently from the server, or nothing. A body that moves may be ahead or behind by some way. */
static FString DescribeOtherBody(const AKRCharacterPlayer& Real, const AKRCharacterPlayer& Shown, double AllowedWay)
{
	constexpr double Tolerance = 10.0;
	const FVector Place = Real.GetActorLocation(), ShownPlace = Shown.GetActorLocation();
	// His machine may see the train itself elsewhere, on whose roof he keeps his place.
	const UPrimitiveComponent *const Base = Real.GetMovementBase(), *const ShownBase = Shown.GetMovementBase();
	const bool bRides = Base && ShownBase && Base->GetOwner()->IsA<AKRVehicle>() && ShownBase->GetOwner()->IsA<AKRVehicle>();
	const double Error = bRides ? FVector::Dist(Base->GetComponentTransform().InverseTransformPositionNoScale(Place),
									  ShownBase->GetComponentTransform().InverseTransformPositionNoScale(ShownPlace))
								: FVector::Dist(Place, ShownPlace);
	if (Place.ContainsNaN() || ShownPlace.ContainsNaN() || Error > Tolerance + AllowedWay)
	{
		return TEXT(" is at ") + Place.ToString() + TEXT(" and sees himself at ") + ShownPlace.ToString();
	}
	if (Real.bIsCrouched != Shown.bIsCrouched)
	{
		return Real.bIsCrouched ? TEXT(" crouches and sees himself upright") : TEXT(" is upright and sees himself crouch");
	}
	const uint8 Mode = Real.GetCharacterMovement()->PackNetworkMovementMode(), ShownMode = Shown.GetCharacterMovement()->PackNetworkMovementMode();
	return Mode == ShownMode ? FString() : FString::Printf(TEXT(" moves in mode %d and sees himself in mode %d"), Mode, ShownMode);
}

FString FEvening::FindMisplacedPlayers()
{
	constexpr int32 FramesOfMoment = int32(0.3 / DefaultStep), FramesOfPeace = int32(1.0 / DefaultStep), MaxFramesAtRest = int32(10.0 / DefaultStep);
	constexpr double LongestPush = 60.0, WayAtRest = 1.0;
	struct FStand
	{
		TArray<FVector> Places;
		int32 NumFramesAtRest = 0;
		int32 NumCorrections = 0;
		int32 NumPeacefulFrames = 0;
		FString LastFault;
	};
	std::map<const FPilotedPlayer*, FStand> Stands;
	// A passing train pushes a player on the two machines at different moments. So each player only needs a second in which they agree and the server
	// does not correct his machine. If something keeps them apart, there is no such second. A train may push him along for a while, so his time only begins
	// where it leaves him.
	const auto HasStoodInPeace = [&](FPilotedPlayer& Player)
	{
		FStand& Stand = Stands[&Player];
		if (Stand.NumPeacefulFrames >= FramesOfPeace)
		{
			return true;
		}
		const AKRCharacterPlayer &Real = *FindBody(Player.Name), &Shown = Player.Pilot.GetCharacter();
		Stand.Places.Add(Real.GetActorLocation());
		const FVector Earlier = Stand.Places[FMath::Max(Stand.Places.Num() - FramesOfMoment, 0)];
		const double Way = FVector::Dist(Real.GetActorLocation(), Earlier);
		Stand.NumFramesAtRest = Way < WayAtRest ? Stand.NumFramesAtRest + 1 : 0;
		FString Fault = DescribeOtherBody(Real, Shown, Way);
		const int32 NumCorrections = Shown.GetCharacterMovement()->GetPredictionData_Client_Character()->NumCorrections;
		if (std::exchange(Stand.NumCorrections, NumCorrections) != NumCorrections && Fault.IsEmpty())
		{
			Fault = TEXT(" is corrected again and again at ") + Real.GetActorLocation().ToString();
		}
		Stand.NumPeacefulFrames = Fault.IsEmpty() ? Stand.NumPeacefulFrames + 1 : 0;
		Stand.LastFault = Fault.IsEmpty() ? Stand.LastFault : Fault;
		return Stand.NumPeacefulFrames >= FramesOfPeace;
	};
	const auto HasHadHisTime = [&](FPilotedPlayer& Player) { return HasStoodInPeace(Player) || Stands[&Player].NumFramesAtRest > MaxFramesAtRest; };
	AdvanceUntil([&] { return std::ranges::count_if(Players, HasHadHisTime) == std::ssize(Players); }, LongestPush);
	FString Lines;
	for (FPilotedPlayer& Player : Players)
	{
		Lines += HasStoodInPeace(Player) ? FString() : Player.Name + Stands[&Player].LastFault + TEXT("\n");
		Lines += IsBelowGround(*FindBody(Player.Name)) ? Player.Name + TEXT(" is below the ground\n") : FString();
	}

	// Through the other checks, a truck would carry him away from the places that they compare.
	double Distance = 100.0;
	for (FPilotedPlayer& Player : Players)
	{
		if (IsOnRoof(*FindBody(Player.Name)) && Bring(Player, Ladder - FVector(Distance, 0, 0)))
		{
			Distance += 100.0;
		}
	}
	return Lines;
}

FString FEvening::FindWrongNumbers()
{
	FString Lines = FindInfiniteNumbers(*Server);
	for (const FPilotedPlayer& Player : Players)
	{
		Lines += FindInfiniteNumbers(Player.World);
	}
	return Lines;
}

FString FEvening::FindDeadKeys()
{
	constexpr int32 NumDirections = 8;
	constexpr double LeastWay = 100.0;
	FString Lines;
	const auto Expect = [&](const TCHAR* Fault, TFunctionRef<bool(FPilotedPlayer&)> Condition)
	{
		for (FPilotedPlayer& Player : Players)
		{
			if (!Condition(Player))
			{
				Lines += Player.Name + Fault + DescribeState(Player) + TEXT(". ") + DescribeView(Player.Pilot.GetCharacter()) + TEXT("\n");
			}
		}
	};
	std::map<FPilotedPlayer*, FVector> Starts;
	for (FPilotedPlayer& Player : Players)
	{
		Starts[&Player] = FindBody(Player.Name)->GetActorLocation();
	}
	// Whoever walks in all directions comes back to where he started.
	std::set<FPilotedPlayer*> Moved;
	const auto HasMoved = [&](FPilotedPlayer& Player)
	{
		if (FVector::Dist2D(FindBody(Player.Name)->GetActorLocation(), Starts[&Player]) > LeastWay)
		{
			Moved.insert(&Player);
		}
		return Moved.contains(&Player);
	};
	for (int32 Direction = 0; Direction < NumDirections && std::ranges::count_if(Players, HasMoved) < std::ssize(Players); ++Direction)
	{
		for (FPilotedPlayer& Player : Players)
		{
			Player.Pilot.GetController().SetControlRotation(FRotator(0.0, 360.0 / NumDirections * Direction, 0.0));
		}
		TryToPlay({ TEXT("press W for 0.7"), TEXT("wait 0.3") });
	}
	Expect(TEXT(" is stuck"), HasMoved);
	const auto IsOnHisFeet = [](const FPilotedPlayer& Player)
	{
		const AKRCharacterPlayer& Body = Player.Pilot.GetCharacter();
		return !Body.GetKRMovementComponent()->IsInHyperPipe() && !Body.IsInPortal() && !Body.IsRagdolled();
	};
	AdvanceUntil([&] { return std::ranges::all_of(Players, IsOnHisFeet); }, 30.0); // He may have walked into a tube, a gate or the way of a truck.
	TryToPlay({ TEXT("press B"), TEXT("wait 0.7") });
	Expect(TEXT(" cannot take the build gun"), [](FPilotedPlayer& Player) { return Player.Pilot.GetCharacter().IsBuildGunEquipped(); });
	TryToPlay({ TEXT("press B"), TEXT("wait 0.7") });
	Expect(TEXT(" cannot put it away"), [](FPilotedPlayer& Player) { return !Player.Pilot.GetCharacter().IsBuildGunEquipped(); });
	TryToPlay({ TEXT("press X"), TEXT("wait 0.7") });
	Expect(
		TEXT(" cannot dismantle"), [](FPilotedPlayer& Player) { return Player.Pilot.GetCharacter().GetBuildGun()->IsInState(EBuildGunState::BGS_DISMANTLE); });
	TryToPlay({ TEXT("press X"), TEXT("wait 0.7") });
	Expect(TEXT(" has keys that are turned off"), [](FPilotedPlayer& Player) { return GetDisabledInputs(Player.Pilot.GetController()).IsEmpty(); });
	// Below a low ceiling, somebody stands on the ground again after a tenth of a second.
	std::set<FPilotedPlayer*> Jumped;
	const auto HasJumped = [&](FPilotedPlayer& Player)
	{
		if (!FindBody(Player.Name)->GetCharacterMovement()->IsMovingOnGround())
		{
			Jumped.insert(&Player);
		}
		return Jumped.contains(&Player);
	};
	for (FPilotedPlayer& Player : Players)
	{
		Player.Pilot.SetKeyDown(EKeys::SpaceBar, true);
	}
	AdvanceUntil([&] { return std::ranges::count_if(Players, HasJumped) == std::ssize(Players); }, 0.5);
	Expect(TEXT(" cannot jump"), HasJumped);
	TryToPlay({ TEXT("release SpaceBar"), TEXT("wait 1") });
	return Lines;
}
