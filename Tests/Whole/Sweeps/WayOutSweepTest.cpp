#include "AIController.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Containers/StringConv.h"
#include "Creature/KRCreature.h"
#include "Engine/GameInstance.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/PlayerController.h"
#include "Hub.h"
#include "Math/RandomStream.h"
#include "Progression/KRTutorialIntroManager.h"
#include "SweepFixture.h"
#include "WheeledVehicles/KRVehicle.h"

namespace
{
	/** What somebody does while a building appears over him. */
	enum class EPose
	{
		Standing,
		Crouching,
		Limp,
		Absent,
		Creature,
		Num,
	};
	constexpr const TCHAR* PoseNames[] = { TEXT("a standing player"), TEXT("a crouching player"), TEXT("a limp player"), TEXT("an absent player"),
		TEXT("a creature") };

	/** Parts of the names of building classes that appear over no limp player. */
	const FException ClassesThatSpareTheLimp[] = {
		{ TEXT("PendantLamp"), TEXT("A ragdoll that comes to lie on so small a lamp keeps creeping, and only gets up once it lies still.") },
	};

	/** Somebody who was where a building has appeared. */
	struct FBystander
	{
		EPose Pose = EPose::Standing;
		FVector Feet = FVector::ZeroVector;
		/** Where the building stands, relative to the feet. */
		FVector Offset = FVector::ZeroVector;
		TWeakObjectPtr<ACharacter> Body;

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
	/** Returns the middle of an empty meadow. The largest buildings fill most of one. */
	static FVector MeadowOf(int32 Index)
	{
		constexpr double Spacing = 7000.0;
		constexpr int32 NumColumns = 5;
		return FVector(-20000.0 + Spacing * (Index % NumColumns), 5000.0 + Spacing * (Index / NumColumns), 0.0);
	}

	void Enter(UWorld* World, FBystander& Bystander)
	{
		UClass* const Class = LoadContentClass(Bystander.Pose == EPose::Creature ? TEXT("Map/Char_MarshBoar") : TEXT("Character/Char_Player"));
		const double HalfHeight = GetDefault<ACharacter>(Class)->GetDefaultHalfHeight();
		Bystander.Body = World->SpawnActor<ACharacter>(Class, FTransform(Bystander.Feet + FVector(0.0, 0.0, HalfHeight + 2.0)));
		Control(Bystander);
	}

	/** Gives the body a controller whose moves the world makes itself. */
	static void Control(FBystander& Bystander)
	{
		Bystander.Body->SetCanBeDamaged(false); // A fall from a tall building may hurt.
		Bystander.Body->GetWorld()->SpawnActor<AAIController>()->Possess(Bystander.Body.Get());
		Bystander.Body->GetCharacterMovement()->SetDefaultMovementMode();
	}

	static void TakePose(FBystander& Bystander)
	{
		switch (Bystander.Pose)
		{
		case EPose::Crouching: Bystander.Body->Crouch(); break;
		case EPose::Limp: CastChecked<AKRCharacterPlayer>(Bystander.Body.Get())->RagdollCharacter(true); break;
		case EPose::Absent: Bystander.Body->GetController()->UnPossess(); break;
		default: break;
		}
	}

	/** Lets everybody walk until he is ten metres away, and turn where he gets no further. Returns one line for each who cannot. */
	FString WalkAway(TArray<FBystander>& Bystanders)
	{
		constexpr double Distance = 1000.0, SecondsPerTurn = 0.5;
		constexpr int32 MaxTurns = 40;
		for (FBystander& Each : Bystanders)
		{
			if (Each.Body.IsValid() && !Each.Body->GetController())
			{
				Control(Each);
			}
			if (Each.Body.IsValid())
			{
				Each.Body->UnCrouch();
				Each.Start = Each.LastPlace = Each.Body->GetActorLocation();
			}
		}
		for (int32 Turn = 0; Turn < MaxTurns; ++Turn)
		{
			TArray<FBystander*> Walkers;
			for (FBystander& Each : Bystanders)
			{
				if (Each.Body.IsValid() && !Each.bIsAway)
				{
					Walkers.Add(&Each);
				}
			}
			for (double Time = 0.0; Time < SecondsPerTurn && !Walkers.IsEmpty(); Time += DefaultStep)
			{
				for (const FBystander* const Walker : Walkers)
				{
					if (Walker->Body.IsValid())
					{
						Walker->Body->AddMovementInput(FRotator(0.0, Walker->Yaw, 0.0).Vector());
					}
				}
				Tick();
			}
			for (FBystander* const Walker : Walkers)
			{
				const FVector Place = Walker->Body.IsValid() ? Walker->Body->GetActorLocation() : FVector::ZeroVector;
				Walker->bIsAway = Place.Z > 0.0 && FVector::Dist2D(Place, Walker->Start) > Distance;
				Walker->Yaw += FVector::Dist2D(Place, Walker->LastPlace) < 50.0 ? 103.0 : 0.0;
				Walker->LastPlace = Place;
			}
		}

		FString Lines;
		for (const FBystander& Each : Bystanders)
		{
			if (!Each.bIsAway)
			{
				Lines += FString::Printf(TEXT("%s with the building at %s is now at %s\n"), PoseNames[int32(Each.Pose)], *Each.Offset.ToCompactString(),
					*(Each.LastPlace - Each.Feet).ToCompactString());
			}
		}
		return Lines;
	}
};

class BuildingsInTheWay : public TSlicedSweep<FWayOutFixture>
{
public:
	/** Lets a building of the class appear over people on meadows, at all heights. */
	TArray<FBystander> BuildOnMeadows(UWorld* World, UClass* Class, FRandomStream& Random)
	{
		constexpr int32 NumBystanders = 25;
		TArray<FBystander> Bystanders;
		for (int32 Index = 0; Index < NumBystanders; ++Index)
		{
			FBystander& Each = Bystanders.AddDefaulted_GetRef();
			Each.Pose = EPose(Index % int32(EPose::Num));
			if (Each.Pose == EPose::Limp && IsExcepted(Class->GetName(), ClassesThatSpareTheLimp))
			{
				Each.Pose = EPose::Standing;
			}
			Each.Feet = MeadowOf(Index);
			// No height leaves a crouching player just the room that he needs, where his head would catch on the seams of a ceiling.
			Each.Offset = FVector(Random.RandRange(-300, 300), Random.RandRange(-300, 300), 10 * Random.RandRange(-10, 25) + 5);
			Enter(World, Each);
		}
		Advance(0.5);
		for (FBystander& Each : Bystanders)
		{
			TakePose(Each);
		}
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

	/** Builds over the start of the session, and lets players join. */
	void JoinAtCoveredStart(FTestWorld& World, UClass* Class, FRandomStream& Random, TArray<FBystander>& Bystanders)
	{
		const FVector Offset(Random.RandRange(-200, 200), Random.RandRange(-200, 200), 10 * Random.RandRange(0, 25));
		Build(World, Class, Offset);
		for (const TCHAR* const Login : { TEXT("?Name=Ada"), TEXT("?Name=Bo"), TEXT("?Name=Cy") })
		{
			APlayerController* const Player = World.Join(Login);
			ASSERT_TRUE(Player && Player->GetCharacter());
			FBystander& Newcomer = Bystanders.AddDefaulted_GetRef();
			Newcomer.Offset = Offset;
			Newcomer.Body = Player->GetCharacter();
			Player->UnPossess();
			Control(Newcomer);
		}
	}
};
INSTANTIATE_TEST_SUITE_P(Slice, BuildingsInTheWay, testing::Range(0, NumSweepSlices));

TEST_P(BuildingsInTheWay, LetEverybodyWalkAwayWhoStoodThereOrJoinsThere)
{
	for (UClass* const Class : TakeSlice(BuildingClasses))
	{
		FRandomStream Random(BuildingClasses.Find(Class));
		FTestWorld& World = Open(TEXT("?startloc=Meadow"));
		TArray<FBystander> Bystanders;
		if (StandsOnResource(Class))
		{
			Bystanders = BuildOnResources(World, Class, Random);
		}
		else
		{
			Bystanders = BuildOnMeadows(World, Class, Random);
			JoinAtCoveredStart(World, Class, Random, Bystanders);
		}
		Advance(1.0);
		EXPECT_EQ(WalkAway(Bystanders), FString()) << TCHAR_TO_UTF8(*Class->GetName());
		CloseWorld(World);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	}
}

class WayOut : public FWayOutFixture
{};

TEST_F(WayOut, EveryLevelOfTheHubLeavesRoomForThoseOnItsDeck)
{
	FTestWorld& World = Open(TEXT("?startloc=Meadow"));
	AKRTutorialIntroManager& Tutorial = *AKRTutorialIntroManager::Get(World.Get());
	Tutorial.SetTradingPostLevel(0);
	const AKRBuildableTradingPost* const Hub = BuildHub(World);
	Advance(1.0);
	for (int32 Level = 1; Level <= AKRTutorialIntroManager::MaxTradingPostLevel; ++Level)
	{
		TArray<FBystander> Bystanders;
		for (int32 Index = 0; Index < 25; ++Index)
		{
			FBystander& Each = Bystanders.AddDefaulted_GetRef();
			Each.Pose = EPose(Index % int32(EPose::Num));
			Each.Feet = Hub->GetActorLocation() + FVector(260.0 * (Index % 5 - 2), 260.0 * (Index / 5 - 2), 20.0);
			Enter(World, Each);
		}
		Advance(0.5);
		for (FBystander& Each : Bystanders)
		{
			TakePose(Each);
		}
		Tutorial.SetTradingPostLevel(Level);
		Advance(1.0);
		EXPECT_EQ(WalkAway(Bystanders), FString()) << Level;
		for (const FBystander& Each : Bystanders)
		{
			Each.Body->Destroy();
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
			ASSERT_TRUE(Swimmer.Body->GetCharacterMovement()->IsSwimming()) << int32(Swimmer.Body->GetCharacterMovement()->MovementMode);
			Build(World, LoadContentClass(Building), Swimmer.Feet + Swimmer.Offset);
			Advance(1.0);
			EXPECT_EQ(WalkAway(Swimmers), FString()) << TCHAR_TO_UTF8(Building);
			CloseWorld(World);
		}
	}
}

TEST_F(WayOut, WhoLeavesAVehicleInANewBuildingWalksAway)
{
	FTestWorld& World = Open(TEXT("?startloc=Meadow?MaxPlayers=100"));
	TArray<FBystander> Drivers;
	for (const TCHAR* const Building : { TEXT("Architecture/Build_Slab"), TEXT("Architecture/Build_GreatSlab"), TEXT("Architecture/Build_SolidBlock"),
			 TEXT("Architecture/Build_DoubleRamp"), TEXT("Machines/Build_Smelter") })
	{
		for (const double Height : { -50.0, 0.0, 60.0, 120.0, 180.0 })
		{
			FBystander& Driver = Drivers.AddDefaulted_GetRef();
			Driver.Feet = MeadowOf(Drivers.Num());
			Driver.Offset = FVector(0.0, 0.0, Height);
			AKRVehicle* const Truck = CastChecked<AKRVehicle>(SpawnVehicle(World, LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), Driver.Feet));
			APlayerController* const Player = World.Join(FString::Printf(TEXT("?Name=Driver%d"), Drivers.Num()));
			ASSERT_TRUE(Player && Truck->DriverEnter(CastChecked<AKRCharacterPlayer>(Player->GetPawn())));
			Driver.Body = Truck->GetDriver();
			Advance(0.2);
			Build(World, LoadContentClass(Building), Driver.Feet + Driver.Offset);
		}
	}
	Advance(1.0);
	for (FBystander& Driver : Drivers)
	{
		CastChecked<AKRCharacterPlayer>(Driver.Body.Get())->GetDrivenVehicle()->DriverLeave();
		Driver.Body->GetController()->UnPossess();
	}
	EXPECT_EQ(WalkAway(Drivers), FString());
}

TEST_F(WayOut, WhoComesBackInsideATubeWalksAwayFromEveryPlaceAlongIt)
{
	FTestWorld& World = Open();
	const FVector Site(-20000.0, 5000.0, 0.0);
	UClass* const Tube = LoadContentClass(TEXT("Pipes/Build_Tube"));
	for (int32 Line = 0; Line < 2; ++Line)
	{
		for (int32 Piece = 0; Piece < 5; ++Piece)
		{
			Build(World, Tube, Site + FVector(600.0 * Piece, 3000.0 * Line, Line == 0 ? 100.0 : 1000.0)); // A piece is six metres long.
		}
	}
	// One after the other, so that they do not meet.
	for (double Along = 20.0; Along < 3000.0; Along += 145.0)
	{
		TArray<FBystander> Riders;
		for (int32 Line = 0; Line < 2; ++Line)
		{
			FBystander& Rider = Riders.AddDefaulted_GetRef();
			Rider.Feet = Site + FVector(Along, 3000.0 * Line, 0.0);
			Enter(World, Rider);
			Rider.Body->SetActorLocation(Rider.Feet + FVector(0.0, 0.0, Line == 0 ? 100.0 : 1000.0));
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
		World = bIsRestarted ? &Restart(*World, TEXT("?startloc=Meadow")) : World;
		TArray<FBystander> Players;
		for (const TCHAR* const Name : { TEXT("Newcomer"), TEXT("Guest4") })
		{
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
		Advance(0.5);
	}
	for (const FBystander& Each : Players)
	{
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
			Truck->GetMesh()->SetPhysicsLinearVelocity(Outwards * 2500.0 + FVector(0.0, 0.0, Truck->GetVelocity().Z));
			Tick();
		}
		EXPECT_TRUE(Ground.IsInside(Walker.Body->GetActorLocation())) << Yaw;
		EXPECT_TRUE(Ground.IsInside(Truck->GetActorLocation())) << Yaw;
		EXPECT_GT(Walker.Body->GetActorLocation() | Outwards, 49500.0) << "He has come as far as the end.";
	}
}
