/*
 * Drives, wrecks, saves, paints and sinks vehicles in simulated time and compares what follows
 * with expected numbers. A test opens a world first, often with workers who join a server as
 * clients or with one local player, and then parks or builds a vehicle. Input goes through keys or
 * direct calls, and many effects can be read only after time has been advanced, above all on a
 * client, whose copy learns of changes over the network. Pointers into a world end with it, so
 * they are looked up again after a restart.
 */
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Character/KRHealthComponent.h"
#include "Components/BoxComponent.h"
#include "Components/LightComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/DamageEvents.h"
#include "FindActor.h"
#include "GameFramework/PlayerStart.h"
#include "GameFramework/SpringArmComponent.h"
#include "GameplayEventsSubsystem.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRGameplayEventTags.h"
#include "KRGameplayTags.h"
#include "Particles/ParticleSystemComponent.h"
#include "SeedOf.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "SerializeForSave.h"
#include "Tracks.h"
#include "TruckPaths.h"
#include "ValueOf.h"
#include "VehicleFixture.h"
#include "Views.h"
#include "WheeledVehicles/KRUseState_Vehicle.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

TEST_F(Vehicles, AClientBuildsDrivesAndLeavesOverABadLineWhileAnotherWatches)
{
	OpenCourse();
	FWorker& Ada = Hire();
	FWorker& Bob = Hire(TEXT("Bob"));
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.05, .Seed = SeedOf(1) });
	// This is exactly the price of one truck, as nothing may be left after the building. The
	// dismantling test gets the same amounts back.
	Ada.Give({ 10, 40 });
	Ada.Choose(TEXT("WheeledVehicles/Recipe_Dray"));
	LookAt(Ada, FVector(-600, -400, 0));
	Ada.Click();
	Advance(3.0);
	AKRWheeledVehicle* const Truck = FindActor<AKRWheeledVehicle>(*Server);
	AKRWheeledVehicle* const Driven = FindActor<AKRWheeledVehicle>(Ada.World);
	const AKRWheeledVehicle* const Watched = FindActor<AKRWheeledVehicle>(Bob.World);
	ASSERT_TRUE(Truck && Driven && Watched);
	EXPECT_EQ(Ada.Carried(), FGoods());
	EXPECT_EQ(Truck->GetOwningPlayerState(), Ada.ServerCharacter->GetPlayerState());
	for (const AKRWheeledVehicle* const Copy : std::initializer_list<const AKRWheeledVehicle*>{ Driven, Watched })
	{
		const TArray<float> Colors = Copy->GetMesh()->GetCustomPrimitiveData().Data;
		// Two empty arrays would be equal as well, so the colours must first be there.
		EXPECT_TRUE(!Colors.IsEmpty() && Copy->GetInfo()->GetSkeletalMeshComponent()->GetCustomPrimitiveData().Data == Colors) << "from afar, too";
	}
	Truck->SetActorLocationAndRotation(FVector(-500, 0, 10), FRotator(0, 180, 0));
	Truck->GetFuelInventory()->AddStack(FInventoryStack(20, Peat()));

	Ada.Character->UnequipBuildGun();
	Advance(1.0);
	LookAt(Ada, FVector(-300, 0, 120));
	Ada.Keys.Tap(EKeys::E);
	Advance(1.0);
	ASSERT_EQ(Truck->GetDriver(), Ada.ServerCharacter);
	ASSERT_TRUE(Driven->IsLocallyControlled());
	EXPECT_TRUE(Watched->mIsEngineOn);
	EXPECT_FALSE(IsInCompass(Driven));
	EXPECT_TRUE(IsInCompass(Watched));

	Ada.Keys.Press(EKeys::W);
	for (int32 Frame = 0; Frame < 150; ++Frame)
	{
		// The watcher must see steady movement in spite of lost packets, so the copy is checked in
		// each frame and not only at the end.
		const double Before = Watched->GetActorLocation().X;
		Tick();
		ASSERT_LT(FMath::Abs(Watched->GetActorLocation().X - Before), 120.0) << "The copy jumps in frame " << Frame;
		ASSERT_LT(FVector::Dist(Watched->GetActorLocation(), Driven->GetActorLocation()), 500.0);
	}
	Ada.Keys.Release(EKeys::W);
	EXPECT_GT(Driven->GetSpeedInKMH(), 30);
	EXPECT_GE(Driven->GetVehicleMovementComponent()->GetTargetGear(), 2);
	// The tank began with 600 from the 20 items. The drive may take 10 * 5 = 50 of it, so 545 to
	// 555 are accepted.
	EXPECT_NEAR(Truck->GetTotalFuelEnergy(), 600.f - 10.f * 5.f, 5.f);

	Ada.Keys.Press(EKeys::S);
	EXPECT_TRUE(AdvanceUntil([&] { return Driven->GetSpeedInKMH() < -10; }, 8.0));
	Ada.Keys.Release(EKeys::S);
	Hold(Ada.Keys, EKeys::SpaceBar, 2.0);
	EXPECT_EQ(Driven->GetSpeedInKMH(), 0);
	Ada.Keys.Tap(EKeys::L);
	Ada.Keys.Tap(EKeys::E);
	Advance(3.0);

	EXPECT_FALSE(Truck->GetDriver() || Watched->mIsEngineOn);
	EXPECT_TRUE(IsInCompass(Driven));
	EXPECT_FALSE(Watched->FindComponentByClass<ULightComponent>()->IsVisible());
	EXPECT_LT(FVector::Dist(Driven->GetActorLocation(), Truck->GetActorLocation()), 3.0);
	EXPECT_LT(FVector::Dist(Watched->GetActorLocation(), Truck->GetActorLocation()), 3.0);
	ASSERT_EQ(Ada.World.GetPlayer()->GetPawn(), Ada.Character);
	const FVector Exit = Ada.ServerCharacter->GetActorLocation();
	EXPECT_NEAR(FVector::Dist2D(Exit, Truck->GetActorLocation()), 242.0, 10.0);
	// Looking along positive Y, the character has to get more than 200 units away in one second,
	// which fails if it is stuck in the truck.
	Ada.World.GetPlayer()->SetControlRotation(FRotator(0, 90, 0));
	Hold(Ada.Keys, EKeys::W, 1.0);
	EXPECT_GT(FVector::Dist2D(Exit, Ada.ServerCharacter->GetActorLocation()), 200.0);
}

TEST_F(Vehicles, WhoeverUsesAnOverturnedVehiclePutsItBackOnItsWheelsAndCanThenGetIn)
{
	OpenCourse();
	FWorker& Ada = Hire();
	Ada.Character->UnequipBuildGun();
	for (const TCHAR* const Package : { TEXT("WheeledVehicles/Vehicle_Dray"), TEXT("WheeledVehicles/Vehicle_Barrow") })
	{
		AKRWheeledVehicle* const Truck = SpawnTruck(*Server, FVector(-500, 0, 10), 0.0, Package);
		Advance(1.0);
		// A roll of 170 degrees leaves it almost on its roof, with an up vector of about -0.98 in
		// Z. It starts 200 units up so that it drops freely, and the teleport moves the physics
		// body along without giving it speed.
		Truck->SetActorLocationAndRotation(FVector(-500, 0, 200), FRotator(0, 0, 170), false, nullptr, ETeleportType::TeleportPhysics);
		Advance(2.0);
		ASSERT_LT(Truck->GetActorUpVector().Z, 0.0);
		// A standing vehicle has its own location at ground level, so the look goes to the middle
		// of the mesh, which also works upside down.
		LookAt(Ada, Truck->GetMesh()->Bounds.Origin);
		Ada.Keys.Tap(EKeys::E);
		Advance(2.0);
		EXPECT_GT(Truck->GetActorUpVector().Z, 0.99);
		EXPECT_FALSE(Truck->GetDriver());
		LookAt(Ada, Truck->GetMesh()->Bounds.Origin);
		Ada.Keys.Tap(EKeys::E);
		Advance(1.0);
		EXPECT_EQ(Truck->GetDriver(), Ada.ServerCharacter);
		Truck->DriverLeave();
		Truck->Destroy();
	}
}

TEST_F(Vehicles, TheServerDropsBrokenPosesAndBrakesForADriverWhoVanishes)
{
	OpenCourse();
	FWorker& Ada = Hire();
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);
	const FVector Place = Truck->GetActorLocation();
	// One pose has a location that is not a number, one a quaternion of length zero and one an
	// infinite speed. The last two carry a location far away, so the truck would visibly leave its
	// place if the rest of the pose were taken.
	for (const auto& [Location, Rotation, Velocity] :
		std::initializer_list<std::tuple<FVector, FQuat, FVector>>{ { FVector(NAN, 0, 0), FQuat::Identity, FVector::ZeroVector },
			{ FVector(9000), FQuat(0, 0, 0, 0), FVector::ZeroVector }, { FVector(9000), FQuat::Identity, FVector(INFINITY) } })
	{
		Truck->ReplicateMovementClientToServer(Location, Rotation, Velocity);
		Truck->Tick(DefaultStep);
		EXPECT_TRUE(Truck->GetActorLocation().Equals(Place, 2.0));
	}

	Ada.Keys.Press(EKeys::W);
	Advance(2.0);
	ASSERT_GT(Truck->GetSpeedInKMH(), 10);
	// Ada goes with W still pressed, so no release of the key is sent and the server has to brake
	// by itself.
	Server->Leave(Truck->GetController<APlayerController>());
	// Bob's joining keeps a player in the world. Without one the truck would become simulated, as
	// it does in the yard that nobody has joined.
	Server->Join(TEXT("?Name=Bob"));
	Advance(3.0);
	EXPECT_LT(Truck->GetVelocityVector().Size(), 10.0);
}

TEST_F(Vehicles, AParkedTruckComesDownWhenTheTrackUnderItIsTakenAway)
{
	OpenWithLocalPlayer();
	AKRBuildableRailroadTrack* const Track = LayTrack(*Server, FVector(-6000, -1500, 300), FVector(-6000, 1500, 300));
	const AKRWheeledVehicle* const Truck = Park(FVector(-6000, 0, 370), 0);
	Advance(4.0);
	// The truck has to be asleep first, because a sleeping body stays put until something wakes
	// it. If the loss of the track did not wake it, it would hang in the air at 361.
	EXPECT_FALSE(Truck->GetMesh()->RigidBodyIsAwake());
	EXPECT_NEAR(Truck->GetActorLocation().Z, 361.0, 5.0);
	Track->Destroy();
	Advance(3.0);
	EXPECT_NEAR(Truck->GetActorLocation().Z, 0.0, 5.0);
}

TEST_F(Vehicles, AParkedTruckSleepsOnASlopeAndIsSimulatedFarFromPlayers)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AKRWheeledVehicle* const Truck = Park(FVector(2000, FWalkerFixture::GentleSlopeLane, 480), 0);
	Advance(4.0);
	EXPECT_NEAR(Truck->GetActorRotation().Pitch, 20.0, 3.0);
	EXPECT_FALSE(Truck->GetMesh()->RigidBodyIsAwake());
	const FVector Place = Truck->GetActorLocation();
	for (int32 Nudge = 0; Nudge < 20; ++Nudge)
	{
		// Waking makes the physics work on the slope again. Twenty rounds may add up to less than
		// 2 units, or 0.1 for each nudge, so slow creeping shows too.
		Truck->GetMesh()->WakeRigidBody();
		Advance(1.0);
	}
	EXPECT_LT(FVector::Dist(Place, Truck->GetActorLocation()), 2.0);

	// The limits differ by direction. At 20500 units the truck keeps the state it had: not
	// simulated on the way out, still simulated on the way back. It has changed over by 21500 and
	// changed back by 19500, so a player who walks to and fro around one distance does not make it
	// flip.
	for (const auto& [Distance, bSimulated] : { std::pair(20500.0, false), std::pair(21500.0, true), std::pair(20500.0, true), std::pair(19500.0, false) })
	{
		FWalkerFixture::Place(Player, FVector(Place.X - Distance, Place.Y, 0));
		Advance(0.5);
		EXPECT_EQ(Truck->IsSimulated(), bSimulated) << Distance;
		EXPECT_EQ(Truck->GetInfo()->GetSkeletalMeshComponent()->IsVisible(), bSimulated);
	}
	Advance(2.0);
	EXPECT_LT(FVector::Dist(Place, Truck->GetActorLocation()), 5.0);
}

TEST_F(Vehicles, APlayerFarAwaySeesAParkedTruckWhereItStandsAndNotWhereItStood)
{
	OpenYard();
	// FarFromBoth is about 63200 units from either place, so the truck is simulated and its actor
	// is absent on a client there.
	const FVector OldPlace(-30000, -30000, 20), NewPlace(-30000, 10000, 20), FarFromBoth(30000, -10000, 0);
	const auto Send = [](const FWorker& Worker, const FVector& Feet)
	{
		// Both characters are moved, since the server and the client would otherwise correct each
		// other's position.
		FWalkerFixture::Place(Worker.ServerCharacter, Feet);
		FWalkerFixture::Place(Worker.Character, Feet);
	};
	FWorker& Ada = Hire();
	FWorker& Bob = Hire(TEXT("Bob"));
	Send(Bob, FarFromBoth);
	AKRWheeledVehicle* const Truck = Park(OldPlace);
	// The info stays on Ada's client when the vehicle itself goes, so this pointer can be used to
	// the end of the test.
	const AKRWheeledVehicleInfo* const Info = FindActor<AKRWheeledVehicleInfo>(Ada.World);
	const auto IsSeenAt = [Info](const FVector& Place)
	{ return Info->GetSkeletalMeshComponent()->IsVisible() && FVector::Dist(Info->GetActorLocation(), Place) < 200.0; };

	// At 30000 units the truck is already simulated, but Ada's client still has its actor.
	Send(Ada, OldPlace + FVector(30000, 0, 0));
	Advance(2.0);
	ASSERT_TRUE(Truck->IsSimulated() && FindActor<AKRWheeledVehicle>(Ada.World));
	EXPECT_TRUE(IsSeenAt(OldPlace));
	Send(Ada, FarFromBoth);
	ASSERT_TRUE(AdvanceUntil([&] { return !FindActor<AKRWheeledVehicle>(Ada.World); }, 10.0));
	EXPECT_TRUE(IsSeenAt(OldPlace));

	// Bob takes the truck away.
	Send(Bob, OldPlace + FVector(1000, 0, 0));
	Advance(2.0);
	ASSERT_FALSE(Truck->IsSimulated());
	EXPECT_FALSE(Info->GetSkeletalMeshComponent()->IsVisible());
	// Ada's client has no vehicle actor now, so the new place has to reach her through the info.
	Truck->SetActorLocation(NewPlace);
	Send(Bob, NewPlace + FVector(1000, 0, 0));
	Advance(2.0);
	Send(Bob, FarFromBoth);
	Advance(2.0);
	ASSERT_TRUE(Truck->IsSimulated());
	EXPECT_TRUE(IsSeenAt(NewPlace));
}

TEST_F(Vehicles, AClientSeesATruckWhereItStandsAlsoIfItsOwnCopyIsHeldUp)
{
	OpenCourse();
	FWorker& Ada = Hire();
	struct FCase
	{
		const TCHAR* Name;
		FVector Block, Metres, Step;
	};
	// The truck's nose points to negative X. The block spans X from -790 to -750 and reaches up to
	// 100, under the tail, and the first step slides the truck 120 units along it. The post stands
	// at (-1370, 90) near the nose, and the second step goes 150 units forward and 40 away from
	// the post's side.
	for (const FCase& Case : {
			 FCase{ TEXT("its tail lies on a block"), FVector(-770, 0, 50), FVector(0.4, 6, 1), FVector(0, 120, 0) },
			 FCase{ TEXT("a post is at its corner"), FVector(-1370, 90, 90), FVector(0.2, 0.2, 4), FVector(-150, -40, 0) },
		 })
	{
		AKRWheeledVehicle* const Truck = Park();
		const AKRWheeledVehicle* const Copy = FindActor<AKRWheeledVehicle>(Ada.World);
		ASSERT_TRUE(Copy);
		Truck->SetActorLocation(Truck->GetActorLocation() + FVector(0, 0, 100));
		TArray<AActor*> Blocks;
		// The block is spawned in both worlds by hand, so the client's copy meets an obstacle of
		// its own.
		for (UWorld* const World : { Server->Get(), Ada.World.Get() })
		{
			Blocks.Add(World->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(Case.Block)));
			Blocks.Last()->SetActorScale3D(Case.Metres);
		}
		Advance(3.0);
		Truck->SetActorLocation(Truck->GetActorLocation() + Case.Step);
		Advance(3.0);
		EXPECT_LT(FVector::Dist(Truck->GetActorLocation(), Copy->GetActorLocation()), 5.0) << TCHAR_TO_UTF8(Case.Name);
		Truck->Destroy();
		for (AActor* const Block : Blocks)
		{
			Block->Destroy();
		}
		// Gives the client time to remove its copy, as the next round takes the first vehicle it
		// finds there.
		Advance(0.5);
	}
}

TEST_F(Vehicles, AClientSeesWhichWayATruckFacesAlsoIfItHasTurnedOnTheSpot)
{
	OpenCourse();
	FWorker& Ada = Hire();
	AKRWheeledVehicle* const Truck = Park();
	const AKRWheeledVehicle* const Copy = FindActor<AKRWheeledVehicle>(Ada.World);
	ASSERT_TRUE(Copy);
	// The place stays nearly the same, so the client has to learn of the turn from the rotation
	// alone.
	Truck->SetActorRotation(FRotator(0, 90, 0), ETeleportType::TeleportPhysics);
	Advance(4.0);
	EXPECT_NEAR(Truck->GetActorRotation().Yaw, 90.0, 3.0);
	EXPECT_NEAR(Copy->GetActorRotation().Yaw, Truck->GetActorRotation().Yaw, 2.0);
	EXPECT_FALSE(Copy->GetMesh()->RigidBodyIsAwake());
}

TEST_F(Vehicles, GripFollowsTheGroundAndSteeringTurnsTheTruck)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	UPrimitiveComponent* const Ground = FindActor<AActor>(*Server, TEXT("Ground"))->FindComponentByClass<UPrimitiveComponent>();
	AKRWheeledVehicle* const Truck = Park();
	Truck->DriverEnter(Player);
	// Time for the change of pawn to take effect before keys are pressed.
	Advance(0.2);
	// Gets the truck to 35 km/h along negative X, then holds S until it stands and returns the
	// distance that took. Start minus end is positive because X falls. S is let go at zero, before
	// the truck would go backwards.
	const auto MeasureBraking = [&](const TCHAR* Surface)
	{
		Ground->SetPhysMaterialOverride(LoadObject<UPhysicalMaterial>(nullptr, Surface));
		LocalKeys().Press(EKeys::W);
		EXPECT_TRUE(AdvanceUntil([&] { return Truck->GetSpeedInKMH() >= 35; }, 10.0));
		LocalKeys().Release(EKeys::W);
		LocalKeys().Press(EKeys::S);
		const double Start = Truck->GetActorLocation().X;
		EXPECT_TRUE(AdvanceUntil([&] { return Truck->GetSpeedInKMH() <= 0; }, 10.0));
		LocalKeys().Release(EKeys::S);
		return Start - Truck->GetActorLocation().X;
	};
	const double OnSand = MeasureBraking(TEXT("/Game/WheeledVehicles/Surfaces.Ground_Sand"));
	EXPECT_GT(OnSand, 2.0 * MeasureBraking(TEXT("/Game/WheeledVehicles/Surfaces.Ground_Sheet")));

	LocalKeys().Press(EKeys::D);
	Hold(LocalKeys(), EKeys::W, 2.5);
	// Turning right from negative X leads to negative Y. A value of -0.5 stands for a turn of 30
	// degrees, and the limit of 0.95 below allows a tilt of about 18.
	EXPECT_LT(Truck->GetActorForwardVector().Y, -0.5);
	EXPECT_GT(Truck->GetActorUpVector().Z, 0.95);
}

TEST_F(Vehicles, AnEmptyTankStopsTheTruckButNotTheCart)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	for (const auto& [Name, bDrives] : { std::pair(TEXT("Dray"), false), std::pair(TEXT("Barrow"), true) })
	{
		AKRWheeledVehicle* const Vehicle = Park(FVector(-1000, bDrives ? -1000 : 0, 20), 180, Name);
		Vehicle->GetFuelInventory()->Empty();
		// The call returns how many items went in. Clay is no fuel, so the tank stays empty.
		EXPECT_EQ(Vehicle->GetFuelInventory()->AddStack(FInventoryStack(1, Clay())), 0);
		Vehicle->DriverEnter(Player);
		Advance(0.2);
		Hold(LocalKeys(), EKeys::W, 2.0);
		EXPECT_EQ(Vehicle->GetSpeedInKMH() > 5, bDrives);
		EXPECT_EQ(Vehicle->mIsEngineOn, bDrives);
		if (bDrives)
		{
			FUseState State;
			IKRUseableInterface::Execute_UpdateUseState(Vehicle, Player, FVector::ZeroVector, FindComponent<UBoxComponent>(Vehicle, TEXT("BenchBox")), State);
			EXPECT_EQ(State.State, UKRUseState_WorkBench::StaticClass());
		}
		Vehicle->DriverLeave();
	}
}

TEST_F(Vehicles, ASaveKeepsDriverCargoAndOwnerColours)
{
	OpenYard();
	APlayerController* const Ada = Server->Join(TEXT("?Name=Ada"));
	AKRPlayerState* const State = Ada->GetPlayerState<AKRPlayerState>();
	FWalkerFixture::Place(Ada->GetPawn<ACharacter>(), FVector::ZeroVector);
	AKRWheeledVehicle* Truck = Park();
	ASSERT_FALSE(Truck->IsSimulated());
	Truck->SetOwningPlayerState(State);
	Truck->SetMatchCustomizationWithPlayerState(true);
	FPlayerCustomizationData Colours = State->GetPlayerCustomizationData();
	Colours.PrimaryColor = FLinearColor::Green;
	// The colours change after the truck was set to match its owner, so green has to reach it
	// through that link.
	State->SetPlayerCustomizationData(Colours);
	Truck->GetStorageInventory()->AddStack(FInventoryStack(7, Clay()));
	ASSERT_TRUE(Truck->DriverEnter(CastChecked<AKRCharacterPlayer>(Ada->GetPawn())));
	const FVector Place = Truck->GetActorLocation();

	// The restart replaces the world, so Truck must be found again, and Ada and State are not used
	// any more. Place and Colours are plain values and remain good.
	Server = &Restart(*Server);
	Truck = FindActor<AKRWheeledVehicle>(*Server);
	ASSERT_TRUE(Truck && Truck->GetDriver());
	EXPECT_EQ(Truck->GetInfo(), FindActor<AKRWheeledVehicleInfo>(*Server));
	EXPECT_EQ(Truck->GetStorageInventory()->GetNumItems(Clay()), 7);
	EXPECT_EQ(Truck->GetTotalFuelEnergy(), 600.f);
	EXPECT_FALSE(Truck->GetCustomizationData_Native().HasSwatch());
	EXPECT_EQ(Truck->GetCustomizationData_Native().OverrideColorData.PrimaryColor, FLinearColor::Green);

	APlayerController* const Returned = Server->Join(TEXT("?Name=Ada"));
	Advance(1.0);
	EXPECT_EQ(Returned->GetPawn(), Truck);
	EXPECT_FALSE(Truck->IsSimulated());
	EXPECT_LT(FVector::Dist(Truck->GetActorLocation(), Place), 5.0);
	// The link to the owner has to survive the load too: a new colour must arrive at once, with no
	// time advanced.
	Colours.PrimaryColor = FLinearColor::Blue;
	Returned->GetPlayerState<AKRPlayerState>()->SetPlayerCustomizationData(Colours);
	EXPECT_EQ(Truck->GetCustomizationData_Native().OverrideColorData.PrimaryColor, FLinearColor::Blue);
}

TEST_F(Vehicles, TheGunSamplesPaintsAndDismantlesATruckAndRefundsItOnce)
{
	OpenYard();
	AKRRecipeManager::Get(Server->Get())->AddAvailableRecipe(VehicleContent(TEXT("Recipe_Dray")));
	FWorker& Ada = Hire();
	AKRWheeledVehicle* const Truck = Park(FVector(-700, 0, 20), 90);
	Truck->GetStorageInventory()->AddStack(FInventoryStack(7, Clay()));
	const FVector Side(-600, 0, 120);

	LookAt(Ada, Side);
	Ada.Keys.Tap(EKeys::MiddleMouseButton);
	Advance(0.5);
	ASSERT_TRUE(Ada.Hologram());
	EXPECT_EQ(Ada.Hologram()->GetActorClass(), Truck->GetClass());

	Choose(Ada, TEXT("Swatch_Slot3"));
	LookAt(Ada, Side);
	Fire(Ada);
	EXPECT_EQ(FindActor<AKRWheeledVehicle>(Ada.World)->GetCustomizationData_Native().SwatchDesc, Look(TEXT("Swatch_Slot3")));

	Ada.Keys.Tap(EKeys::X);
	APlayerController* const Bob = Server->Join(TEXT("?Name=Bob"));
	AKRCharacterPlayer* const BobsBody = CastChecked<AKRCharacterPlayer>(Bob->GetPawn());
	ASSERT_TRUE(Truck->DriverEnter(BobsBody));
	LookAt(Ada, Side);
	FireToDismantle(Ada);
	EXPECT_FALSE(Truck->GetIsDismantled());

	Truck->DriverLeave();
	FWalkerFixture::Place(BobsBody, FVector(0, 1000, 0));
	LookAt(Ada, Side);
	// The button stays down to the end, also after the truck has been taken apart, so a second
	// refund would show in the counts below.
	Ada.Keys.Press(EKeys::LeftMouseButton);
	ASSERT_TRUE(AdvanceUntil([&] { return Truck->GetIsDismantled(); }, 3.0));
	EXPECT_FALSE(Truck->CanDriverEnter(BobsBody));
	EXPECT_TRUE(Truck->GetStorageInventory()->IsEmpty() && Truck->GetFuelInventory()->IsEmpty());
	Advance(2.5);
	// The price of 10 and 40 comes back, and the 7 Clay from the cargo turn the 10 into 17.
	EXPECT_EQ(Ada.Carried(), (FGoods{ 17, 40 }));
	EXPECT_EQ(Ada.Inventory().GetNumItems(Peat()), 20);
	for (UWorld* const World : { Server->Get(), Ada.World.Get() })
	{
		EXPECT_FALSE(FindActor<AKRWheeledVehicle>(World) || FindActor<AKRWheeledVehicleInfo>(World));
	}
}

TEST_F(Vehicles, ADismantledTruckDoesNotComeBackFromASave)
{
	OpenYard();
	IKRDismantleInterface::Execute_Dismantle(Park());
	// The second truck proves that trucks are saved at all. A count of 0 would mean that none is
	// kept, and 2 that the dismantled one came back.
	Park(FVector(2000, 0, 20));
	Server = &Restart(*Server);
	int32 NumTrucks = 0;
	for (TActorIterator<AKRWheeledVehicle> It(Server->Get()); It; ++It)
	{
		++NumTrucks;
	}
	EXPECT_EQ(NumTrucks, 1);
}

TEST_F(Vehicles, ADeadTruckLetsItsDriverOutAndDropsItsItems)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AKRWheeledVehicle* const Truck = Park();
	Truck->GetStorageInventory()->AddStack(FInventoryStack(7, Clay()));
	Truck->GetStorageInventory()->AddStack(FInventoryStack(3, TinPlate()));
	Truck->DriverEnter(Player);
	Truck->GetHealthComponent()->Kill();

	// The truck is gone as soon as Kill returns, so the driver has to be let out within that call.
	EXPECT_FALSE(IsValid(Truck));
	EXPECT_EQ(Server->GetPlayer()->GetPawn(), Player);
	int32 NumItems = 0;
	for (TActorIterator<AKRItemPickup_Spawnable> It(*Server); It; ++It)
	{
		NumItems += It->GetPickupItems().NumItems;
	}
	// These are 7 Clay, 3 TinPlate and the 20 Peat from the tank.
	EXPECT_EQ(NumItems, 30);
}

TEST_F(Vehicles, ATruckThatFallsOutOfTheWorldLeavesItsItemsWherePlayersCanGetThem)
{
	Server = &OpenWorld(TEXT("/Game/Maps/Start"));
	TArray<FVector> Starts;
	for (TActorIterator<APlayerStart> It(*Server); It; ++It)
	{
		Starts.Add(It->GetActorLocation());
	}
	const FVector AboveGround(-20000, 0, 0);
	// The first fall happens right below the parking place, so the crate has to lie there. The
	// second happens 1e7 units away along Y, and its crate has to lie near one of the player
	// starts, whichever that is.
	for (const auto& [Below, Expected] : { std::pair(AboveGround, TArray{ AboveGround }), std::pair(FVector(0, 1e7, 0), Starts) })
	{
		AKRWheeledVehicle* const Truck = Park(AboveGround + FVector(0, 0, 20));
		Truck->GetStorageInventory()->AddStack(FInventoryStack(7, Clay()));
		Truck->SetActorLocation(Below - FVector(0, 0, 4900), false, nullptr, ETeleportType::TeleportPhysics);
		Truck->FellOutOfWorld(*GetDefault<UDamageType>());
		EXPECT_FALSE(IsValid(Truck));
		TActorIterator<AKRCrate> Crate(*Server);
		ASSERT_TRUE(Crate);
		const FVector Place = Crate->GetActorLocation();
		EXPECT_TRUE(Expected.ContainsByPredicate([&Place](const FVector& Each) { return FVector::Dist(Place, Each) < 300.0; }))
			<< testing::PrintToString(Place.ToString());
		EXPECT_EQ(Crate->GetInventory()->GetNumItems(Clay()), 7);
		EXPECT_EQ(Crate->GetInventory()->GetNumItems(Peat()), 20);
		// The next round takes the first crate it finds, so this one has to go.
		Crate->Destroy();
	}
}

TEST_F(Vehicles, ATruckBreaksABushAndKnocksAPlayerOverOnce)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AKRCharacterPlayer* const Victim = CastChecked<AKRCharacterPlayer>(Server->Join(TEXT("?Name=Bob"))->GetPawn());
	// The truck starts at -1000 and drives toward lower X, so it meets the bush at -2300 before
	// the player at -3500.
	FWalkerFixture::Place(Victim, FVector(-3500, 0, 0));
	const TWeakObjectPtr<AActor> Bush = (*Server)->SpawnActor<AActor>(
		LoadContentClass(TEXT("/Tests/WheeledVehicles/Thornbush")), FTransform(FVector(-2300, 0, 100)));
	AKRWheeledVehicle* const Truck = Park();
	Advance(10.0); // The protection after a login ends.
	Truck->DriverEnter(Player);
	Advance(0.2);

	LocalKeys().Press(EKeys::W);
	ASSERT_TRUE(AdvanceUntil([&] { return Victim->IsRagdolled(); }, 8.0));
	// The speed is read in the frame of the blow, before the truck gets faster or slower. At 45
	// km/h the damage is 45 - 5 = 40, which leaves 60.
	const float Health = 100.f - (Truck->GetSpeedInKMH() - 5);
	// W is still down, so the truck drives on against the fallen player. Neither the health nor
	// the number of events may show a second blow.
	Advance(0.5);
	EXPECT_FALSE(Bush.IsValid());
	EXPECT_NEAR(Victim->GetHealthComponent()->GetCurrentHealth(), Health, 1.f);
	EXPECT_LT(Victim->GetMesh3P()->GetComponentLocation().X, -3600.0);
	const auto IsKnockOver = [](const FGameplayEvent& Event) { return Event.Tag == KRGameplayEventTags::PlayerKnockedOverByVehicle; };
	EXPECT_EQ(Server->GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents().FilterByPredicate(IsKnockOver).Num(), 1);
}

TEST_F(Vehicles, WaterThrowsTheDriverOutAndCarriesTheTruck)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AKRWheeledVehicle* const Truck = Park(FVector(0, 5000, 20), 90);
	Truck->DriverEnter(Player);
	Advance(0.2);
	LocalKeys().Press(EKeys::W);
	ASSERT_TRUE(AdvanceUntil([&] { return Truck->IsSubmergedInWater(); }, 8.0));
	Advance(3.0);

	EXPECT_EQ(Server->GetPlayer()->GetPawn(), Player);
	EXPECT_FALSE(Truck->mIsEngineOn);
	EXPECT_GT(Truck->GetActorLocation().Z, -400.0);
	FUseState State;
	IKRUseableInterface::Execute_UpdateUseState(Truck, Player, FVector::ZeroVector, Truck->GetMesh(), State);
	EXPECT_EQ(IKRUseableInterface::Execute_GetLookAtDecription(Truck, Player, State).ToString(), TEXT("The Dray Truck lies in water"));
}

TEST_F(Vehicles, AClientSeesATruckSinkAsSlowlyAsItDoes)
{
	OpenCourse();
	FWorker& Ada = Hire();
	const AKRWheeledVehicle* const Truck = Park(FVector(1000, 8000, -100));
	ASSERT_TRUE(AdvanceUntil([&] { return FindOnClient(Ada.World, Truck) != nullptr; }, 2.0));
	const AKRWheeledVehicle* const Copy = CastChecked<AKRWheeledVehicle>(FindOnClient(Ada.World, Truck));
	Advance(1.0);
	// Heights are compared in each frame, because a copy that sinks too fast and is pulled back
	// could still end at the right height.
	for (int32 Frame = 0; Frame < 150; ++Frame)
	{
		Tick();
		ASSERT_NEAR(Copy->GetActorLocation().Z, Truck->GetActorLocation().Z, 10.0) << "in frame " << Frame;
	}
	EXPECT_TRUE(Truck->IsSubmergedInWater());
}

TEST_F(Vehicles, DriversWhoMeetHeadOnAreNotThrownBack)
{
	OpenCourse();
	const FWorker& Ada = Hire();
	const FWorker& Bob = Hire(TEXT("Bob"));
	AKRWheeledVehicle* const Truck = Park();
	AKRWheeledVehicle* const Other = Park(FVector(-5000, 0, 20), 0);
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter) && Other->DriverEnter(Bob.ServerCharacter));
	Advance(1.0);
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	// With two trucks in the world, the client's copy is looked up by its counterpart on the
	// server and not by class.
	const AKRWheeledVehicle* const Driven = CastChecked<AKRWheeledVehicle>(FindOnClient(Ada.World, Truck));
	Ada.Keys.Press(EKeys::W);
	Bob.Keys.Press(EKeys::W);
	double Fastest = 0.0, FastestBack = 0.0;
	for (int32 Frame = 0; Frame < 180; ++Frame)
	{
		Tick();
		// Ada drives toward negative X, so her forward speed is -X, and a positive X means that
		// she is thrown back. The limits below are 18 km/h forward and 7.2 km/h back.
		Fastest = FMath::Max(Fastest, -Driven->GetVelocityVector().X);
		FastestBack = FMath::Max(FastestBack, Driven->GetVelocityVector().X);
	}
	EXPECT_GT(Fastest, 500.0);
	EXPECT_LT(FastestBack, 200.0);
	EXPECT_LT(FVector::Dist(Truck->GetActorLocation(), Other->GetActorLocation()), 600.0);
}

TEST_F(Vehicles, TheServerClampsInputsAndSurvivesPosesFarOutsideTheWorld)
{
	OpenCourse();
	FWorker& Ada = Hire();
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);

	UKRWheeledVehicleMovementComponent* const Movement = Truck->GetVehicleMovementComponent();
	// Laid out like the parameters of ServerUpdateState, since ProcessEvent reads them from raw
	// memory. Order and types must match that function.
	struct FInputs
	{
		float Steering, Throttle, Brake, Handbrake;
		int32 Gear;
		float Roll = 0.f, Pitch = 0.f, Yaw = 0.f;
	};
	// The second and the third call are dropped whole, so the first one still holds.
	for (FInputs Inputs : { FInputs{ -7.f, 1e30f, -2.f, 0.f, MAX_int32 }, FInputs{ NAN, 0.f, 1.f, 0.f, 1 }, FInputs{ 0.f, 0.f, 1.f, 0.f, 1, INFINITY } })
	{
		Movement->ProcessEvent(Movement->FindFunctionChecked(TEXT("ServerUpdateState")), &Inputs);
		Movement->TickComponent(DefaultStep, LEVELTICK_All, nullptr);
		// The first call shows the clamping: steering -7 becomes -1, throttle 1e30 becomes 1,
		// brake -2 becomes 0 and the gear ends at 5. The brake of 1 in the other two calls would
		// show here if any part of them were taken.
		EXPECT_EQ(Movement->GetModifiedSteeringInput(), -1.f);
		EXPECT_EQ(Movement->GetModifiedThrottleInput(), 1.f);
		EXPECT_EQ(Movement->GetModifiedBrakeInput(), 0.f);
		EXPECT_EQ(Movement->GetCurrentGear(), 5);
	}

	const FVector Near = Truck->GetActorLocation() + FVector(0, 0, 50);
	// These numbers are finite, so a check for NaN and infinity lets them pass, but 1e300
	// overflows when it is squared or turned into a float. The truck may end up anywhere as long
	// as its transform contains no NaN.
	for (const auto& [Location, Velocity] : { std::pair(Near, FVector(1e300)), std::pair(FVector(1e30), FVector(0)), std::pair(FVector(1e300), FVector(0)) })
	{
		Truck->ReplicateMovementClientToServer(Location, FQuat::Identity, Velocity);
		Truck->Tick(DefaultStep);
		Advance(0.5);
		EXPECT_FALSE(Truck->GetActorTransform().ContainsNaN());
	}
}

TEST_F(Vehicles, ACountOfBodyStatesBeyondTheBytesFailsTheLoad)
{
	OpenYard();
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->IsSimulated()); // Its mesh has no body states, so their count ends the bytes.
	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes, true);
	SerializeForSave(*Truck, Writer);

	for (const int32 Count : { 0, 1, -1, MAX_int32 })
	{
		// Overwrites the last four bytes, which hold the count. With 0 nothing more is expected.
		// The other counts are negative or ask for states that the bytes do not contain, and they
		// have to set the reader's error.
		FMemory::Memcpy(&Bytes[Bytes.Num() - sizeof(Count)], &Count, sizeof(Count));
		FMemoryReader Reader(Bytes, true);
		SerializeForSave(*Truck, Reader);
		EXPECT_EQ(Reader.IsError(), Count != 0) << Count;
	}
}

TEST_F(Vehicles, OnlyListedDamageReachesTheDriverAndTheHornEndsWhenHeLeaves)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AKRWheeledVehicle* const Truck = Park();
	Truck->DriverEnter(Player);
	Advance(0.2);
	// Both types are made to hurt a seated player, so the difference between them comes from what
	// the vehicle passes on.
	for (const auto& [Type, bHurts] : { std::pair(TEXT("DamageTypes/DamageType_Hit"), false), std::pair(TEXT("DamageTypes/DamageType_Gas"), true) })
	{
		ChangeDefaults<UKRDamageType>(LoadContentClass(Type))->mPlayerIsAlwaysVulnerable = true; // The seat protects from all other damage.
		EXPECT_EQ(Truck->TakeDamage(10.f, FDamageEvent(LoadContentClass(Type)), nullptr, nullptr), 0.f);
		EXPECT_EQ(Player->GetHealthComponent()->GetCurrentHealth() < 100.f, bHurts);
		EXPECT_EQ(Truck->GetHealthComponent()->GetCurrentHealth(), 500.f);
	}

	LocalKeys().Press(EKeys::LeftMouseButton);
	Advance(0.2);
	EXPECT_TRUE(ValueOf<bool>(Truck, TEXT("mVehicleHonkOn")));
	// The mouse button is still down when the driver gets out, so the horn has to end without a
	// release.
	LocalKeys().Tap(EKeys::E);
	ASSERT_FALSE(Truck->GetDriver());
	EXPECT_FALSE(ValueOf<bool>(Truck, TEXT("mVehicleHonkOn")));
}

TEST_F(Vehicles, TheCameraStopsFollowingWhenItLooksSteeplyAndLocksBehindTheTruck)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AKRWheeledVehicle* const Truck = Park(FVector(-1000, 0, 20), 90);
	USpringArmComponent* const Arm = Truck->FindComponentByClass<USpringArmComponent>();
	Truck->DriverEnter(Player);
	Advance(0.2);
	const auto LookUp = [&](double Degrees)
	{
		LocalKeys().Inject(FKRGameplayTags::Input.PlayerMovement_LookAxis, FVector2D(0, Degrees));
		Advance(0.1);
	};

	// The yaw counts from the truck while the arm follows it, and from the world otherwise.
	const struct
	{
		double Input, Pitch, Yaw;
		bool bFollows;
	} Steps[] = { { 60, 60, 0, true }, { 10, 70, 90, false }, { -30, 40, 0, true }, { 80, 89.9, 90, false } };
	for (const auto& Step : Steps)
	{
		LookUp(Step.Input);
		EXPECT_EQ(bool(Arm->bInheritYaw), Step.bFollows) << Step.Pitch;
		EXPECT_NEAR(Arm->GetRelativeRotation().Pitch, Step.Pitch, 2.0);
		EXPECT_NEAR(Arm->GetRelativeRotation().Yaw, Step.Yaw, 3.0);
	}

	// Once locked, the arm ignores the 20 degrees of the next look and stays behind the truck at
	// -15.
	LocalKeys().Tap(EKeys::C);
	LookUp(20);
	EXPECT_TRUE(Arm->GetRelativeRotation().Equals(FRotator(-15, 0, 0), 0.01));
	EXPECT_TRUE(Arm->bInheritYaw);
}

TEST_F(Vehicles, SandRaisesDustAndChangesTheSoundOfTheTires)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	UPhysicalMaterial* const Sand = LoadObject<UPhysicalMaterial>(nullptr, TEXT("/Game/WheeledVehicles/Surfaces.Ground_Sand"));
	FindActor<AActor>(*Server, TEXT("Ground"))->FindComponentByClass<UPrimitiveComponent>()->SetPhysMaterialOverride(Sand);
	AKRWheeledVehicle* const Truck = Park();
	Truck->DriverEnter(Player);
	Advance(0.2);
	IKRSignificanceInterface::Execute_GainedSignificance(Truck);
	Tick();
	EXPECT_FALSE(Truck->FindComponentByClass<UParticleSystemComponent>());

	Hold(LocalKeys(), EKeys::W, 3.0);
	const UKRWheeledVehicleMovementComponent* const Movement = Truck->GetVehicleMovementComponent();
	EXPECT_EQ(Movement->GetPrimarySurfaceMaterial(), Sand);
	EXPECT_EQ(TInlineComponentArray<UParticleSystemComponent*>(Truck).Num(), 4);
	EXPECT_GT(Movement->GetEngineAudioComponent()->GetParameters().FindRef(TEXT("RTPC_Vehicles_Engine_RPM")), 900.f);
	TInlineComponentArray<UAkComponent*> Sounds(Truck);
	// With the engine's sound taken out, the one that is left has to be that of the tires.
	Sounds.Remove(Movement->GetEngineAudioComponent());
	ASSERT_EQ(Sounds.Num(), 1);
	EXPECT_EQ(GetNameSafe(Sounds[0]->AkAudioEvent), TEXT("Sound_TiresOnSand"));
	EXPECT_NEAR(Sounds[0]->GetParameters().FindRef(TEXT("RTPC_Vehicle_Tires_Speed")), Truck->GetSpeedInKMH(), 2.f);

	// Losing significance has to remove the dust and all sounds, the engine's included, although a
	// driver still sits in the truck.
	IKRSignificanceInterface::Execute_LostSignificance(Truck);
	EXPECT_FALSE(Truck->FindComponentByClass<UParticleSystemComponent>() || Truck->FindComponentByClass<UAkComponent>());
}
