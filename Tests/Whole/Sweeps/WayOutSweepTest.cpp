/*
 * Puts players and creatures in many poses on several kinds of ground, lets a building appear over
 * them, and expects that each can then walk ten metres away. FWayOutFixture has the steps, which
 * build on each other: MakeGround finds the place, Enter puts a body there, TakePose follows once
 * it has come to rest, and WalkAway comes after the building. An FBystander carries the place, the
 * body and the progress through these steps. BuildingsInTheWay goes through the building classes
 * in slices with random offsets. The tests of WayOut take single situations, such as a bad line,
 * the hub, water, vehicles, tubes, a crowded start and the end of the map.
 */
#include "AIController.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Containers/StringConv.h"
#include "Creature/KRCreature.h"
#include "Engine/GameInstance.h"
#include "EngineUtils.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerStart.h"
#include "Hub.h"
#include "Keys.h"
#include "Landscape.h"
#include "LandscapeHeightfieldCollisionComponent.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "PowerGrid.h"
#include "Progression/KRTutorialIntroManager.h"
#include "SweepFixture.h"
#include "TruckPaths.h"
#include "WheeledVehicles/KRVehicle.h"
#include "SeedOf.h"

namespace
{
	/** What somebody does while a building appears over him. */
	enum class EPose
	{
		// The order counts. The hub test takes the poses before Driving by a modulo, the sweep
		// treats those from InTube on as rides, and PoseNames is indexed by the value.
		Standing,
		Crouching,
		Limp,
		Absent,
		Creature,
		Driving,
		InTube,
		OnWire,
		Num,
	};
	constexpr const TCHAR* PoseNames[] = { TEXT("a standing player"), TEXT("a crouching player"), TEXT("a limp player"), TEXT("an absent player"),
		TEXT("a creature"), TEXT("a driver"), TEXT("a player in a tube"), TEXT("a player on a wire") };

	/** What he stands on. */
	enum class EGround
	{
		// GroundNames is indexed by these values, so both lists must keep the same order.
		Meadow,
		Lift,
		Hill,
		Palisade, // beside it
		Num,
	};
	constexpr const TCHAR* GroundNames[] = { TEXT("a meadow"), TEXT("a lift"), TEXT("a hill"), TEXT("the meadow by the palisade") };

	/** Somebody who was where a building has appeared. */
	struct FBystander
	{
		EPose Pose = EPose::Standing;
		EGround Ground = EGround::Meadow;
		// TakePose may raise this for somebody on a wire, so buildings must be placed by the value
		// that it has afterwards.
		FVector Feet = FVector::ZeroVector;
		/** Where the building stands, relative to the feet. */
		FVector Offset = FVector::ZeroVector;
		// Weak, because a body may be destroyed while the world runs. WalkAway then reports him as
		// somebody who did not get away.
		TWeakObjectPtr<ACharacter> Body;

		// WalkAway sets this when the walk begins. A push from the building before that does not
		// count towards the ten metres.
		FVector Start = FVector::ZeroVector;
		FVector LastPlace = FVector::ZeroVector;
		double Yaw = 0.0;
		bool bIsAway = false;
	};
}

/** Lets buildings appear over players and creatures, who must then be able to walk away. */
class FWayOutFixture : public FSweepFixture
{
public:
	/** The largest buildings fill most of the room between two sites. */
	static constexpr double Spacing = 7000.0;
	// MeadowOf counts along a row first. Index 7, for example, is column 2 of row 1, and lies at X
	// -6000 and Y 12000.
	static constexpr int32 NumColumns = 5;
	static constexpr double EndOfMap = 49900.0;

	/** Returns the middle of an empty meadow. */
	static FVector MeadowOf(int32 Index) { return FVector(-20000.0 + Spacing * (Index % NumColumns), 5000.0 + Spacing * (Index / NumColumns), 0.0); }

	/** Makes the ground of a meadow, and returns the place in its middle where somebody can stand. */
	FVector MakeGround(UWorld* World, EGround Ground, const FVector& Meadow)
	{
		// Only the X of the meadow counts here, so two places by the palisade need different
		// columns. Nothing is built, and the ground is taken to be at height zero.
		if (Ground == EGround::Palisade)
		{
			return FVector(Meadow.X, EndOfMap - 50.0, 0.0);
		}
		if (Ground == EGround::Lift)
		{
			Build(World, LoadContentClass(TEXT("Conveyors/Build_LiftCanvas")), Meadow);
		}
		else if (Ground == EGround::Hill)
		{
			// Two ridges with slopes of 20 degrees. What covers the valley between them leaves its ends open.
			constexpr int32 NumPoints = 6;
			FKHeightFieldElem Slopes;
			Slopes.NumX = NumPoints;
			// Six points have five cells between them, so a cell is 1400 wide and the field covers
			// exactly one site.
			Slopes.CellSize = Spacing / (NumPoints - 1);
			Slopes.Origin = FVector(-0.5 * Spacing, -0.5 * Spacing, 0.0);
			for (int32 Point = 0; Point < NumPoints * NumPoints; ++Point)
			{
				const int32 X = Point % NumPoints, Y = Point / NumPoints;
				const bool bIsInside = FMath::Min(X, Y) > 0 && FMath::Max(X, Y) < NumPoints - 1;
				// Inside the rim, the heights along X are 600, 100, 600 and 100, and the rim
				// itself lies at zero. The middle of the meadow is halfway between the valley and
				// the second ridge, so he stands on a slope at a height of about 350.
				Slopes.Heights.Add(bIsInside ? 100.f + 500.f * (X % 2) : 0.f);
			}
			World->SpawnActor<ALandscape>(ALandscape::StaticClass(), FTransform(Meadow))
				->FindComponentByClass<ULandscapeHeightfieldCollisionComponent>()
				->SetHeightField(Slopes);
		}
		FHitResult Top;
		// Looks down from 50 metres above to find the top of what has just been made, so the lift
		// or the hill must exist before this. The trace ends a metre below the meadow to meet flat
		// ground as well.
		World->LineTraceSingleByChannel(Top, Meadow + FVector(0.0, 0.0, 5000.0), Meadow - FVector(0.0, 0.0, 100.0), ECC_Pawn);
		return Top.ImpactPoint;
	}

	/** Returns whether a place is neither below a landscape nor beyond the palisade. */
	static bool IsInWorld(UWorld* World, const FVector& Place)
	{
		for (TActorIterator<ALandscape> It(World); It; ++It)
		{
			FHitResult Ground;
			// The trace goes from high above down to the place. If it meets the landscape on its
			// way, the surface is above him and he is under it. Only the landscape's own component
			// is asked, so a roof over him does not count.
			if (It->FindComponentByClass<ULandscapeHeightfieldCollisionComponent>()->LineTraceComponent(Ground, Place + FVector(0.0, 0.0, 5000.0), Place, {}))
			{
				return false;
			}
		}
		return Place.Z > 0.0 && FMath::Max(FMath::Abs(Place.X), FMath::Abs(Place.Y)) < EndOfMap;
	}

	// Feet must be set before this. The body needs some time afterwards to settle, before
	// TakePose.
	void Enter(UWorld* World, FBystander& Bystander)
	{
		UClass* const Class = LoadContentClass(Bystander.Pose == EPose::Creature ? TEXT("Map/Char_MarshBoar") : TEXT("Character/Char_Player"));
		// The location of a character is the middle of its capsule. Half its height and two
		// centimetres more keep it out of the ground when it spawns.
		const double HalfHeight = GetDefault<ACharacter>(Class)->GetDefaultHalfHeight();
		Bystander.Body = World->SpawnActor<ACharacter>(Class, FTransform(Bystander.Feet + FVector(0.0, 0.0, HalfHeight + 2.0)));
		Control(Bystander);
	}

	/** Gives the body a controller whose moves the world makes itself. */
	static void Control(FBystander& Bystander)
	{
		Bystander.Body->SetCanBeDamaged(false); // A fall from a tall building may hurt.
		Bystander.Body->GetWorld()->SpawnActor<AAIController>()->Possess(Bystander.Body.Get());
		// Chooses the mode by the surroundings: swimming in water, and otherwise the default one
		// for land.
		Bystander.Body->GetCharacterMovement()->SetDefaultMovementMode();
	}

	// Player is null for a body that is no AKRCharacterPlayer, so a creature must end in the
	// default case, which touches nothing.
	void TakePose(FBystander& Bystander)
	{
		UWorld* const World = Bystander.Body->GetWorld();
		AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>(Bystander.Body.Get());
		switch (Bystander.Pose)
		{
		case EPose::Crouching: Player->Crouch(); break;
		case EPose::Limp: Player->RagdollCharacter(true); break;
		case EPose::Absent: Player->GetController()->UnPossess(); break;
		case EPose::Driving:
		{
			auto* const Truck = CastChecked<AKRVehicle>(SpawnVehicle(World, LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), Bystander.Feet));
			EXPECT_TRUE(Truck->DriverEnter(Player));
			break;
		}
		case EPose::InTube:
		{
			// The piece is six metres long and begins two metres before his feet, so its course
			// leads past the place where the building will appear.
			const FVector Entrance = Bystander.Feet + FVector(-200.0, 0.0, 100.0);
			auto* const Tube = CastChecked<AKRBuildablePipeHyper>(Build(World, LoadContentClass(TEXT("Pipes/Build_Tube")), Entrance));
			EXPECT_TRUE(Player->GetKRMovementComponent()->EnterPipeHyperDirect(Tube->GetConnection0(), 1.f));
			break;
		}
		case EPose::OnWire:
		{
			const FVector Reach(1000.0, 0.0, 0.0);
			AKRBuildableWire* const Line = Wire(SpawnPole(World, Bystander.Feet - Reach), SpawnPole(World, Bystander.Feet + Reach));
			const FVector* const Ends = Line->GetWireInstances()[0].Locations;
			// The poles stand 20 metres apart. He hangs 240 below the wire at three tenths of its
			// length, about six metres from one of its ends, with most of the ride before him.
			Player->SetActorLocation(FMath::Lerp(Ends[0], Ends[1], 0.3) - FVector(0.0, 0.0, 240.0));
			Player->GetKRMovementComponent()->StartZiplineMovement(Line, Ends[0], Ends[1], Reach);
			// Lifts the place to the height at which he hangs. A building placed relative to the
			// feet then meets him in the air and not the ground below him.
			Bystander.Feet.Z = Player->GetActorLocation().Z - Player->GetSimpleCollisionHalfHeight();
			break;
		}
		default: break;
		}
	}

	/** Lets everybody walk until he is ten metres away, and turn where he gets no further. Returns one line for each who cannot. */
	FString WalkAway(TArray<FBystander>& Bystanders)
	{
		constexpr double Distance = 1000.0, SecondsPerTurn = 0.5;
		// Forty turns of half a second give everybody 20 seconds of the world's time. They walk at
		// the same time, so more people do not make the walk longer.
		constexpr int32 MaxTurns = 40;
		for (FBystander& Each : Bystanders)
		{
			AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>(Each.Body.Get());
			// Drivers get out before the check for a controller, as Control would otherwise
			// possess a body that still sits in the vehicle.
			if (Player && Player->GetDrivenVehicle())
			{
				Player->GetDrivenVehicle()->DriverLeave();
			}
			if (Each.Body.IsValid())
			{
				// Absent players, and riders whose connection has ended, have no controller and
				// could not walk without one.
				if (!Each.Body->GetController())
				{
					Control(Each);
				}
				// Ends crouching only. Nothing here ends a ragdoll, so a limp player has to get up
				// without help from the test.
				Each.Body->UnCrouch();
				Each.Start = Each.LastPlace = Each.Body->GetActorLocation();
			}
		}
		for (int32 Turn = 0; Turn < MaxTurns; ++Turn)
		{
			TArray<FBystander*> Walkers;
			for (FBystander& Each : Bystanders)
			{
				// The list is made anew for each turn, so whoever has got away stops walking. Once
				// it is empty, the remaining turns take no time.
				if (Each.Body.IsValid() && !Each.bIsAway)
				{
					Walkers.Add(&Each);
				}
			}
			for (double Time = 0.0; Time < SecondsPerTurn && !Walkers.IsEmpty(); Time += DefaultStep)
			{
				for (const FBystander* const Walker : Walkers)
				{
					// Checked again in each step, since the last Tick may have destroyed a body.
					if (Walker->Body.IsValid())
					{
						// Movement uses up the input in each step, so it has to be given again
						// before the next one.
						Walker->Body->AddMovementInput(FRotator(0.0, Walker->Yaw, 0.0).Vector());
					}
				}
				Tick();
			}
			for (FBystander* const Walker : Walkers)
			{
				const FVector Place = Walker->Body.IsValid() ? Walker->Body->GetActorLocation() : FVector::ZeroVector;
				// Distance alone is not enough: somebody who has slipped under a hill or past the
				// palisade has not got away. Only the way along the ground counts, so a fall does
				// not help him.
				Walker->bIsAway = Walker->Body.IsValid() && IsInWorld(Walker->Body->GetWorld(), Place) && FVector::Dist2D(Place, Walker->Start) > Distance;
				// Who has moved less than half a metre in this turn is stuck, and tries another
				// direction: 0, 103, 206, 309 and then 52 degrees. As 103 and 360 have no common
				// divisor, no direction repeats within the forty turns.
				Walker->Yaw += FVector::Dist2D(Place, Walker->LastPlace) < 50.0 ? 103.0 : 0.0;
				Walker->LastPlace = Place;
			}
		}

		FString Lines;
		for (const FBystander& Each : Bystanders)
		{
			if (!Each.bIsAway)
			{
				Lines += FString::Printf(TEXT("%s on %s, with the building at %s, was at %s and is now at %s\n"), PoseNames[int32(Each.Pose)],
					GroundNames[int32(Each.Ground)], *Each.Offset.ToCompactString(), *(Each.Start - Each.Feet).ToCompactString(),
					*(Each.LastPlace - Each.Feet).ToCompactString());
			}
		}
		return Lines;
	}
};

class BuildingsInTheWay : public TSlicedSweep<FWayOutFixture>
{
public:
	/** Lets a building of the class appear at all heights over people who stand on all grounds. */
	TArray<FBystander> BuildOverPeople(UWorld* World, UClass* Class, FRandomStream& Random)
	{
		// One row for each entry, with NumColumns people in it, makes 25 people.
		constexpr EGround Rows[] = { EGround::Meadow, EGround::Meadow, EGround::Lift, EGround::Hill, EGround::Palisade };
		// The random first pose makes poses and grounds meet differently from class to class. If
		// it is 6, the first three people are in a tube, on a wire and standing. With 25 people,
		// each of the eight poses occurs at least three times.
		const int32 FirstPose = Random.RandHelper(int32(EPose::Num));
		TArray<FBystander> Bystanders;
		for (int32 Index = 0; Index < int32(std::size(Rows)) * NumColumns; ++Index)
		{
			FBystander& Each = Bystanders.AddDefaulted_GetRef();
			Each.Pose = EPose((FirstPose + Index) % int32(EPose::Num));
			Each.Ground = Rows[Index / NumColumns];
			Each.Feet = MakeGround(World, Each.Ground, MeadowOf(Index));
			Each.Offset = FVector(Random.RandRange(-300, 300), Random.RandRange(-300, 300), Random.RandRange(-100, 250));
			Enter(World, Each);
		}
		Advance(0.5);
		for (FBystander& Each : Bystanders)
		{
			TakePose(Each);
			// Holds for those in tubes and on wires, about half of whom lose their controller.
			// WalkAway gives them a new one.
			if (Each.Pose >= EPose::InTube && Random.RandHelper(2) == 0)
			{
				Each.Body->GetController()->UnPossess(); // His connection ends during the ride.
			}
		}
		// The rides must be under way, and limp bodies falling, when the buildings appear.
		Advance(0.3);
		for (FBystander& Each : Bystanders)
		{
			Build(World, Class, Each.Feet + Each.Offset);
		}
		return Bystanders;
	}

	/** Lets a mine appear over people beside the resources of the map. */
	TArray<FBystander> BuildOnResources(UWorld* World, UClass* Class, FRandomStream& Random)
	{
		TArray<FBystander> Bystanders;
		for (int32 Pose = 0; Pose < int32(EPose::Num); ++Pose)
		{
			if (const AActor* const Resource = FindResourceFor(World, Class))
			{
				FBystander& Each = Bystanders.AddDefaulted_GetRef();
				Each.Pose = EPose(Pose);
				// The height of the resource is part of the offset, so that the subtraction below
				// puts his feet at height zero, wherever the resource lies.
				Each.Offset = FVector(Random.RandRange(-300, 300), Random.RandRange(-300, 300), Resource->GetActorLocation().Z);
				Each.Feet = Resource->GetActorLocation() - Each.Offset;
				Enter(World, Each);
				Advance(0.5);
				TakePose(Each);
				Advance(0.3);
				Build(World, Class, FVector::ZeroVector);
			}
		}
		return Bystanders;
	}

	/** Builds over the start of the session, wherever that lies, and lets players join. */
	void JoinAtCoveredStart(FTestWorld& World, UClass* Class, FRandomStream& Random, TArray<FBystander>& Bystanders)
	{
		const EGround Ground = EGround(Random.RandHelper(int32(EGround::Num)));
		// Lies one column beyond the grid of BuildOverPeople, at X 15000, so nobody from there is
		// in the way.
		const FVector Start = MakeGround(World, Ground, MeadowOf(NumColumns - 1) + FVector(Spacing, 0.0, 0.0));
		// Read before the old starts are destroyed, and given to the new one, so that a login
		// which asks for this tag is led to the covered place.
		const FName Tag = TActorIterator<APlayerStart>(World)->PlayerStartTag;
		for (TActorIterator<APlayerStart> It(World); It; ++It)
		{
			It->Destroy(); // A HUB over somebody else has brought one, too.
		}
		World->SpawnActor<APlayerStart>(APlayerStart::StaticClass(), FTransform(Start + FVector(0.0, 0.0, 100.0)))->PlayerStartTag = Tag;
		const int32 MaxY = Ground == EGround::Palisade ? 50 : 200; // Nobody can aim at what is behind the palisade.
		const FVector Offset(Random.RandRange(-200, 200), Random.RandRange(-200, MaxY), 10 * Random.RandRange(0, 25));
		Build(World, Class, Start + Offset);
		for (const TCHAR* const Login : { TEXT("?Name=Ada"), TEXT("?Name=Bo"), TEXT("?Name=Cy") })
		{
			APlayerController* const Player = World.Join(Login);
			ASSERT_TRUE(Player && Player->GetCharacter());
			FBystander& Newcomer = Bystanders.AddDefaulted_GetRef();
			Newcomer.Ground = Ground;
			Newcomer.Feet = Start;
			Newcomer.Offset = Offset;
			Newcomer.Body = Player->GetCharacter();
			// WalkAway gives its input on the server, so the player's controller makes way for one
			// whose moves are made there.
			Player->UnPossess();
			Control(Newcomer);
		}
	}
};
// The end of the range is exclusive, so the slices run from 0 to NumSweepSlices - 1.
INSTANTIATE_TEST_SUITE_P(Slice, BuildingsInTheWay, testing::Range(0, NumSweepSlices));

TEST_P(BuildingsInTheWay, LetEverybodyWalkAwayWhoStoodThereOrJoinsThere)
{
	for (UClass* const Class : TakeSlice(BuildingClasses))
	{
		// The seed depends on the place of the class in the whole list and not in the slice. A
		// class thus gets the same numbers when the number of slices changes.
		FRandomStream Random(SeedOf(BuildingClasses.Find(Class)));
		FTestWorld& World = Open(TEXT("?startloc=Meadow"));
		TArray<FBystander> Bystanders;
		if (StandsOnResource(Class))
		{
			Bystanders = BuildOnResources(World, Class, Random);
		}
		else
		{
			Bystanders = BuildOverPeople(World, Class, Random);
			JoinAtCoveredStart(World, Class, Random, Bystanders);
		}
		Advance(1.0);
		EXPECT_EQ(WalkAway(Bystanders), FString()) << TCHAR_TO_UTF8(*Class->GetName());
		CloseWorld(World);
		// Each class opens a world of its own. Collecting the closed one here keeps them from
		// piling up in memory.
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	}
}

class WayOut : public FWayOutFixture
{
public:
	// Resets the line even when an ASSERT has ended the test early, as the conditions do not
	// belong to the fixture.
	~WayOut() override { NetSockets::SetLocalConditions(FNetLineConditions()); }
};

TEST_F(WayOut, AClientOnABadLineSeesHimselfWhereTheServerHasFreedHim)
{
	FTestWorld& Server = Open(TEXT("?startloc=Meadow"));
	FTestWorld& Client = JoinAt(Server, MeadowOf(0) + FVector(0.0, 0.0, 100.0), TEXT("?Name=Ada"));
	NetSockets::SetLocalConditions({ .Delay = 0.08, .Jitter = 0.04, .Loss = 0.1, .Seed = SeedOf(1) });
	int32 Index = 0;
	for (const TCHAR* const Building : { TEXT("Architecture/Build_SolidBlock"), TEXT("Architecture/Build_GreatSlab"), TEXT("Machines/Build_Smelter") })
	{
		// Absent and Creature are left out, because the client must control the body in order to
		// see himself.
		for (const EPose Pose : { EPose::Standing, EPose::Crouching, EPose::Limp, EPose::Driving, EPose::InTube, EPose::OnWire })
		{
			// Each case has a meadow of its own, 18 in all. As there are six poses, a pose meets
			// the same ground with each building: standing is on a meadow, crouching on a hill.
			const EGround Ground = Index % 2 == 0 ? EGround::Meadow : EGround::Hill;
			FBystander Ada;
			Ada.Pose = Pose;
			MakeGround(Client, Ground, MeadowOf(Index)); // A landscape is part of the map, and does not replicate.
			Ada.Feet = MakeGround(Server, Ground, MeadowOf(Index++));
			Ada.Body = CastChecked<ACharacter>(GetServerController(Client)->GetPawn());
			Ada.Body->TeleportTo(Ada.Feet + FVector(0.0, 0.0, 100.0), FRotator::ZeroRotator);
			Advance(1.5);
			if (Pose == EPose::Crouching)
			{
				// The client has to ask for this itself. Its moves tell the server whether it
				// crouches, and would undo a crouch that began on the server.
				CastChecked<ACharacter>(Client.GetPlayer()->GetPawn())->Crouch();
			}
			else
			{
				TakePose(Ada);
			}
			Advance(0.4);
			Build(Server, LoadContentClass(Building), Ada.Feet + FVector(50.0, 30.0, 90.0));
			Advance(3.0);
			if (AKRDriveablePawn* const Truck = CastChecked<AKRCharacterPlayer>(Ada.Body.Get())->GetDrivenVehicle())
			{
				Truck->DriverLeave();
			}
			const bool bIsUp = AdvanceUntil([&] { return Ada.Body->GetCharacterMovement()->IsMovingOnGround(); }, 10.0);
			Advance(1.5);
			ACharacter* const Own = Cast<ACharacter>(Client.GetPlayer()->GetPawn());
			// Without a character on the client, as when it still controls the truck, there would
			// be nothing to compare.
			ASSERT_TRUE(Own);
			// A truck that has toppled against the player may still push him.
			const bool bSeesHimself = AdvanceUntil([&] { return FVector::Dist(Ada.Body->GetActorLocation(), Own->GetActorLocation()) < 5.0; }, 3.0);
			const FVector OnServer = Ada.Body->GetActorLocation();
			EXPECT_TRUE(bIsUp && IsInWorld(Server, OnServer) && bSeesHimself)
				<< TCHAR_TO_UTF8(*FString::Printf(TEXT("%s in %s is at %s, and sees himself at %s"), PoseNames[int32(Pose)], Building,
					   *(OnServer - Ada.Feet).ToCompactString(), *(Own->GetActorLocation() - Ada.Feet).ToCompactString()));
			// Stands him up on the client, where the crouch began, so that the next pose starts
			// upright.
			Own->UnCrouch();
		}
	}
}

TEST_F(WayOut, EveryLevelOfTheHubLeavesRoomForThoseOnItsDeck)
{
	FTestWorld& World = Open(TEXT("?startloc=Meadow"));
	AKRTutorialIntroManager& Tutorial = *AKRTutorialIntroManager::Get(World.Get());
	// Starts from the lowest level, so that the first round of the loop is a real change as well.
	Tutorial.SetTradingPostLevel(0);
	const AKRBuildableTradingPost* const Hub = BuildHub(World);
	Advance(1.0);
	for (int32 Level = 1; Level <= AKRTutorialIntroManager::MaxTradingPostLevel; ++Level)
	{
		TArray<FBystander> Bystanders;
		for (int32 Index = 0; Index < 25; ++Index)
		{
			FBystander& Each = Bystanders.AddDefaulted_GetRef();
			Each.Pose = EPose(Index % int32(EPose::Driving)); // The deck has no room for trucks, tubes and wires.
			// Five rows of five people, 260 apart, reach 520 to each side of the middle. As there
			// are also five poses, each column has one pose.
			Each.Feet = Hub->GetActorLocation() + FVector(260.0 * (Index % 5 - 2), 260.0 * (Index / 5 - 2), 20.0);
			Enter(World, Each);
		}
		Advance(0.5);
		for (FBystander& Each : Bystanders)
		{
			TakePose(Each);
		}
		// The level rises only once people stand, crouch and lie on the deck, as its new parts
		// must appear among them.
		Tutorial.SetTradingPostLevel(Level);
		Advance(1.0);
		EXPECT_EQ(WalkAway(Bystanders), FString()) << Level;
		for (const FBystander& Each : Bystanders)
		{
			// Clears the deck, or the next 25 would spawn inside those who are left.
			Each.Body->Destroy();
		}
	}
}

TEST_F(WayOut, ManyPlayersWhoLandAtAHubGetAwayFromWhatCoversItsDeck)
{
	for (const TCHAR* const Cover : { TEXT("Architecture/Build_SolidBlock"), TEXT("Machines/Build_Smelter") })
	{
		for (const EGround Ground : { EGround::Meadow, EGround::Hill })
		{
			FTestWorld& World = Open(TEXT("?startloc=Meadow"));
			const FVector Place = MakeGround(World, Ground, MeadowOf(0));
			Build(World, LoadContentClass(TEXT("Tutorial/Build_Hub")), Place);
			for (int32 Index = 0; Index < 9; ++Index)
			{
				// Nine buildings, five metres apart, form a square of three by three around the
				// middle of the hub.
				Build(World, LoadContentClass(Cover), Place + FVector(500.0 * (Index % 3 - 1), 500.0 * (Index / 3 - 1), 20.0));
			}
			TArray<FBystander> Players;
			for (int32 Index = 0; Index < 16; ++Index)
			{
				const APlayerController* const Player = World.Join(FString::Printf(TEXT("?Name=Player%d"), Index));
				ASSERT_TRUE(Player && Player->GetCharacter()) << Index;
				FBystander& Each = Players.AddDefaulted_GetRef();
				Each.Ground = Ground;
				Each.Feet = Place;
				Each.Body = Player->GetCharacter();
				EXPECT_LT(FVector::Dist2D(Each.Body->GetActorLocation(), Place), 1500.0) << Index;
			}
			for (FBystander& Each : Players)
			{
				// They keep their controllers until the last has joined. WalkAway then finds
				// bodies without one and gives them its own.
				Each.Body->GetController()->UnPossess();
			}
			Advance(1.0);
			EXPECT_EQ(WalkAway(Players), FString()) << TCHAR_TO_UTF8(Cover);
			CloseWorld(World);
		}
	}
}

TEST_F(WayOut, WhoSwimsWhereABuildingAppearsGetsAwayFromIt)
{
	const FVector Pond(-20000.0, -43000.0, 30.0); // The mill pond of the map, which is two and a half metres deep there.
	for (const TCHAR* const Building : { TEXT("Architecture/Build_Slab"), TEXT("Architecture/Build_SolidBlock"), TEXT("Pipes/Build_Cistern") })
	{
		for (const double Height : { -50.0, 50.0, 150.0 })
		{
			FTestWorld& World = Open();
			TArray<FBystander> Swimmers;
			FBystander& Swimmer = Swimmers.AddDefaulted_GetRef();
			Swimmer.Feet = Pond;
			Swimmer.Offset = FVector(50.0, 30.0, Height);
			Enter(World, Swimmer);
			Advance(0.5);
			// If he stood on the bottom instead, the case would only repeat what the walking tests
			// cover.
			ASSERT_TRUE(Swimmer.Body->GetCharacterMovement()->IsSwimming()) << int32(Swimmer.Body->GetCharacterMovement()->MovementMode);
			Build(World, LoadContentClass(Building), Swimmer.Feet + Swimmer.Offset);
			Advance(1.0);
			EXPECT_EQ(WalkAway(Swimmers), FString()) << TCHAR_TO_UTF8(Building);
			CloseWorld(World);
		}
	}
}

TEST_F(WayOut, WhoLiesWhereAMastAppearsGetsUp)
{
	FTestWorld& World = Open();
	TArray<FBystander> Players;
	for (int32 Index = 0; Index < 20; ++Index)
	{
		FBystander& Player = Players.AddDefaulted_GetRef();
		Player.Pose = EPose::Limp;
		Player.Feet = MeadowOf(Index);
		// The mast moves two centimetres further for each player, from 75 to 113, so that some of
		// the twenty stand right at the edge of the body.
		Player.Offset = FVector(75.0 + 2.0 * Index, 13.0, -11.0); // The mast pins down the head or only touches it.
		Enter(World, Player);
	}
	Advance(0.5);
	for (FBystander& Player : Players)
	{
		TakePose(Player);
	}
	Advance(0.3);
	for (const FBystander& Player : Players)
	{
		Build(World, LoadContentClass(TEXT("Power/Build_LineTower")), Player.Feet + Player.Offset);
	}
	EXPECT_EQ(WalkAway(Players), FString());
}

TEST_F(WayOut, WhoLeavesAVehicleInANewBuildingWalksAway)
{
	// Six pairs at five heights make 30 drivers, who are in the world at the same time.
	FTestWorld& World = Open(TEXT("?startloc=Meadow?MaxPlayers=100"));
	TArray<FBystander> Drivers;
	for (const auto& [Vehicle, Building] : { std::pair(TEXT("Dray"), TEXT("Architecture/Build_Slab")), { TEXT("Dray"), TEXT("Architecture/Build_GreatSlab") },
			 { TEXT("Dray"), TEXT("Architecture/Build_SolidBlock") }, { TEXT("Dray"), TEXT("Architecture/Build_DoubleRamp") },
			 { TEXT("Dray"), TEXT("Machines/Build_Smelter") }, { TEXT("Barrow"), TEXT("Architecture/Build_Stair") } })
	{
		for (const double Height : { -50.0, 0.0, 60.0, 120.0, 180.0 })
		{
			// The reference holds only until the next element is added, as the array may then
			// move. It must not be kept beyond this round.
			FBystander& Driver = Drivers.AddDefaulted_GetRef();
			Driver.Feet = MeadowOf(Drivers.Num());
			Driver.Offset = FVector(-140.0, 0.0, Height);
			AKRVehicle* const Truck = CastChecked<AKRVehicle>(
				SpawnVehicle(World, LoadContentClass(FString(TEXT("WheeledVehicles/Vehicle_")) + Vehicle), Driver.Feet));
			APlayerController* const Player = World.Join(FString::Printf(TEXT("?Name=Driver%d"), Drivers.Num()));
			ASSERT_TRUE(Player && Truck->DriverEnter(CastChecked<AKRCharacterPlayer>(Player->GetPawn())));
			Driver.Body = Truck->GetDriver();
			Advance(0.2);
			Build(World, LoadContentClass(Building), Driver.Feet + Driver.Offset);
		}
	}
	Advance(2.0);
	for (FBystander& Driver : Drivers)
	{
		// He gets out first, because the next line needs the controller to be back at his body.
		CastChecked<AKRCharacterPlayer>(Driver.Body.Get())->GetDrivenVehicle()->DriverLeave();
		Driver.Body->GetController()->UnPossess();
	}
	EXPECT_EQ(WalkAway(Drivers), FString());
}

TEST_F(WayOut, ATruckDrivesOnFromWhereANewBuildingHasMetIt)
{
	const FVector Site = MeadowOf(0);
	for (const TCHAR* const Building : { TEXT("Architecture/Build_Slab"), TEXT("Architecture/Build_GreatSlab"), TEXT("Architecture/Build_SolidBlock"),
			 TEXT("Architecture/Build_Wall"), TEXT("Machines/Build_Smelter") })
	{
		for (const double Height : { 0.0, 60.0, 120.0, 165.0, 195.0 })
		{
			FTestWorld& World = Open(FString(), { NM_Standalone });
			FString Error;
			World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
			Advance(0.5);
			AKRWheeledVehicle* const Truck = SpawnTruck(World, Site);
			ASSERT_TRUE(Truck->DriverEnter(CastChecked<AKRCharacterPlayer>(World.GetPlayer()->GetPawn())));
			Advance(1.0);
			Build(World, LoadContentClass(Building), Site + FVector(0.0, 0.0, Height));
			Advance(2.0);
			// Measured two seconds after the building has come, so that a push from it does not
			// count as driving.
			const FVector Before = Truck->GetActorLocation();
			const FTestKeys Keys(*this, World.GetPlayer());
			Keys.Press(EKeys::W);
			Advance(3.0);
			EXPECT_GT(FVector::Dist2D(Truck->GetActorLocation(), Before), 500.0)
				<< TCHAR_TO_UTF8(*FString::Printf(TEXT("%s at %g, the truck at %s"), Building, Height, *(Before - Site).ToCompactString()));
			CloseWorld(World);
		}
	}
}

TEST_F(WayOut, WhoComesBackInsideATubeWalksAwayFromEveryPlaceAlongIt)
{
	FTestWorld& World = Open();
	const FVector Site(-20000.0, 5000.0, 0.0);
	UClass* const Tube = LoadContentClass(TEXT("Pipes/Build_Tube"));
	// One line lies near the ground, one high above it, and one leads through a hill.
	const FVector Lines[] = { Site + FVector(0.0, 0.0, 100.0), Site + FVector(0.0, 3000.0, 1000.0), Site + FVector(0.0, 8000.0, 100.0) };
	// The hill is centred on the third line, whose tube lies 100 high while the slope in its
	// middle is at about 350. Riders there come out under the ground and must still reach the
	// surface.
	MakeGround(World, EGround::Hill, Site + FVector(1500.0, 8000.0, 0.0));
	for (const FVector& Line : Lines)
	{
		for (int32 Piece = 0; Piece < 5; ++Piece)
		{
			Build(World, Tube, Line + FVector(600.0 * Piece, 0.0, 0.0)); // A piece is six metres long.
		}
	}
	// One after the other, so that they do not meet.
	for (double Along = 20.0; Along < 3000.0; Along += 145.0)
	{
		TArray<FBystander> Riders;
		for (const FVector& Line : Lines)
		{
			FBystander& Rider = Riders.AddDefaulted_GetRef();
			Rider.Feet = Line + FVector(Along, 0.0, 0.0);
			Enter(World, Rider);
			// Enter has put him above the line, as if it were the ground. This brings the middle
			// of his body onto the line itself.
			Rider.Body->SetActorLocation(Rider.Feet);
		}
		Advance(0.5);
		EXPECT_EQ(WalkAway(Riders), FString()) << Along;
		for (const FBystander& Rider : Riders)
		{
			Rider.Body->Destroy();
		}
	}
}

TEST_F(WayOut, TheBodiesOfAnyNumberOfVisitorsLeaveTheStartFree)
{
	FTestWorld* World = &Open(TEXT("?startloc=Meadow"));
	for (int32 Visit = 0; Visit < 50; ++Visit)
	{
		World->Leave(World->Join(FString::Printf(TEXT("?Name=Guest%d"), Visit)));
	}
	for (const bool bIsRestarted : { false, true })
	{
		// Restart returns the world to go on with, so the pointer has to follow it.
		World = bIsRestarted ? &Restart(*World, TEXT("?startloc=Meadow")) : World;
		TArray<FBystander> Players;
		for (const TCHAR* const Name : { TEXT("Newcomer"), TEXT("Guest4") })
		{
			// The first round makes Newcomer0 and Guest40, the second Newcomer1 and Guest41. Both
			// guests are among the 50 earlier visitors, so each round has one new player and one
			// who returns.
			APlayerController* const Player = World->Join(FString::Printf(TEXT("?Name=%s%d"), Name, int32(bIsRestarted)));
			ASSERT_TRUE(Player && Player->GetCharacter());
			EXPECT_LT(Player->GetPawn()->GetActorLocation().Size2D(), 500.0) << "There is room at the start itself.";
			Players.AddDefaulted_GetRef().Body = Player->GetCharacter();
			Player->UnPossess();
		}
		EXPECT_EQ(WalkAway(Players), FString());
	}
}

TEST_F(WayOut, NewcomersFindRoomBesideATruckAtTheStart)
{
	FTestWorld& World = Open(TEXT("?startloc=Meadow"));
	SpawnVehicle(World, LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FVector(60.0, 40.0, 0.0));
	Advance(1.0);
	TArray<FBystander> Players;
	for (const TCHAR* const Login : { TEXT("?Name=Ada"), TEXT("?Name=Bo"), TEXT("?Name=Cy"), TEXT("?Name=Di") })
	{
		Players.AddDefaulted_GetRef().Body = World.Join(Login)->GetCharacter();
		// They come one after the other, so each finds the truck and the earlier ones in his way.
		Advance(0.5);
	}
	for (const FBystander& Each : Players)
	{
		// Makes sure that nobody was put into or under the ground to make room.
		EXPECT_GT(Each.Body->GetActorLocation().Z, 50.0);
		EXPECT_LT(Each.Body->GetActorLocation().Size2D(), 800.0);
		Each.Body->GetController()->UnPossess();
	}
	EXPECT_EQ(WalkAway(Players), FString());
}

TEST_F(WayOut, TheMapHasAnEndThatNobodyWalksOrDrivesOver)
{
	FTestWorld& World = Open();
	const FBox Ground(FVector(-50000.0, -50000.0, 0.0), FVector(50000.0, 50000.0, 5000.0));
	for (const double Yaw : { 0.0, 90.0, 180.0, 270.0 })
	{
		const FVector Outwards = FRotator(0.0, Yaw, 0.0).Vector();
		FBystander Walker;
		Walker.Feet = Outwards * 49000.0;
		Enter(World, Walker);
		AKRVehicle* const Truck = CastChecked<AKRVehicle>(
			SpawnVehicle(World, LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), Outwards * 48000.0 + FVector(Outwards.Y, Outwards.X, 0.0) * 1000.0));
		Advance(1.0);
		for (double Time = 0.0; Time < 5.0; Time += DefaultStep)
		{
			Walker.Body->AddMovementInput(Outwards);
			// Set anew in each step, so friction cannot slow the truck down. At 25 metres a
			// second, it needs less than a second for the 20 metres to the end. Its own vertical
			// speed is kept, so that it can still fall or climb.
			Truck->GetMesh()->SetPhysicsLinearVelocity(Outwards * 2500.0 + FVector(0.0, 0.0, Truck->GetVelocity().Z));
			Tick();
		}
		EXPECT_TRUE(Ground.IsInside(Walker.Body->GetActorLocation())) << Yaw;
		EXPECT_TRUE(Ground.IsInside(Truck->GetActorLocation())) << Yaw;
		// The dot product is his distance from the middle of the map in this direction. Without
		// this check, a walker who never moved would pass as well.
		EXPECT_GT(Walker.Body->GetActorLocation() | Outwards, 49500.0) << "He has come as far as the end.";
	}
}
