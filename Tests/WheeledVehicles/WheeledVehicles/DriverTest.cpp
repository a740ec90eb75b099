/*
 * Plays out who sits in which vehicle between a server world and its clients: entering, leaving,
 * changing seats, going limp, logging in again and losing the vehicle. A test opens a world,
 * brings in players, parks a truck and calls DriverEnter or DriverLeave on the server's actors.
 * Then it lets time run with Advance, since a client learns nothing before frames have passed, and
 * compares both sides. In an FWorker, ServerCharacter is the body on the server, and Character is
 * the same body in that client's World, moved by its Keys. Calls with no Advance between them
 * reach the client as one change, and several tests rest on that.
 */
#include "AIController.h"
#include "Camera/PlayerCameraManager.h"
#include "Character/KRHealthComponent.h"
#include "Components/CapsuleComponent.h"
#include "FindActor.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "SetValue.h"
#include "VehicleFixture.h"
#include "Views.h"
#include "WheeledVehicles/KRPassengerSeat.h"

TEST_F(Vehicles, TheServerAlwaysKnowsWhereAPassengerLooks)
{
	OpenCourse();
	FWorker& Ada = Hire();
	AKRPassengerSeat* const Seat = (*Server)->SpawnActor<AKRPassengerSeat>();
	ASSERT_TRUE(Seat->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);
	// Only the client's controller is turned. The server can know the 77 degrees only from what
	// the client sends.
	Ada.World.GetPlayer()->SetControlRotation(FRotator(10, 77, 0));
	Advance(3.0);
	const APlayerController* const Player = Seat->GetController<APlayerController>();
	// Five rounds of 0.2 seconds cover about one second, so they fall at different moments between
	// two repeats of an unchanged view. A server that had to wait for the next repeat would fail
	// in some of them.
	for (int32 Round = 0; Round < 5; ++Round)
	{
		Player->PlayerCameraManager->ForgetClientView();
		Advance(0.2); // A view that does not change is repeated once a second at any rate.
		EXPECT_NEAR(Player->PlayerCameraManager->GetCameraRotation().Yaw, 77.0, 1.0);
	}
}

TEST_F(Vehicles, APlayerSitsInHisTruckAlsoForThoseWhoHearLaterThatHeHasGotUp)
{
	OpenCourse();
	FWorker& Ada = Hire();
	AKRCharacterPlayer* const Bob = Hire(TEXT("Bob")).ServerCharacter;
	AKRWheeledVehicle* const Truck = Park();
	GetUpAndEnter(Bob, Truck);
	Advance(1.0);
	// The checks are made on Bob's copy in Ada's world, because she is the one who has to put
	// together his getting up and his sitting down.
	const AKRCharacterPlayer* const Seen = CastChecked<AKRCharacterPlayer>(FindOnClient(Ada.World, Bob));
	EXPECT_TRUE(Seen->GetDrivenVehicle());
	EXPECT_EQ(Seen->GetCapsuleComponent()->GetCollisionEnabled(), ECollisionEnabled::NoCollision);
	EXPECT_EQ(Seen->GetCharacterMovement()->MovementMode, MOVE_None);
}

TEST_F(Vehicles, ADriverWhoGoesLimpAgainHasNoCapsuleAlsoForThoseWhoHaveNotHeardThatHeGotUp)
{
	OpenCourse();
	FWorker& Ada = Hire();
	AKRCharacterPlayer* const Bob = Hire(TEXT("Bob")).ServerCharacter;
	AKRWheeledVehicle* const Truck = Park();
	GetUpAndEnter(Bob, Truck);
	const AKRCharacterPlayer* const Seen = CastChecked<AKRCharacterPlayer>(FindOnClient(Ada.World, Bob));
	// This stops in the first frame in which Ada's client knows of the truck. The next assertion
	// makes sure that it still takes Bob for limp at that moment, without which the rest would
	// test nothing.
	ASSERT_TRUE(AdvanceUntil([&] { return Seen->GetDrivenVehicle(); }, 1.0));
	ASSERT_TRUE(Seen->IsRagdolled());
	// Both calls come in the same frame. Leaving a seat normally gives the capsule its collision
	// back, and here that must not win over the new limpness.
	Truck->DriverLeave();
	Bob->RagdollCharacter(true);
	Advance(1.0);
	EXPECT_TRUE(Seen->IsRagdolled() && !Seen->GetDrivenVehicle());
	EXPECT_EQ(Seen->GetCapsuleComponent()->GetCollisionEnabled(), ECollisionEnabled::NoCollision);
}

TEST_F(Vehicles, TheDriverLeavesToTheFirstFreePlace)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AKRWheeledVehicle* const Truck = Park(FVector(-1000, 0, 20), 0);
	const double HalfHeight = Player->GetSimpleCollisionHalfHeight();
	// The left side comes first, then the right one, then the roof. A wall of 10 metres closes a
	// side, while one of 1 metre is itself a place to stand on, so { 1, 0 } still leads to the
	// left, at 100 plus half the height of the player.
	const struct
	{
		double LeftWall, RightWall; // The heights of the walls, in metres.
		// A negative Z marks the case with no free side. The player must then stand on the truck,
		// higher than 180 plus half his height.
		double Y, Z;
	} Cases[] = { { 0, 0, -220, 110 }, { 10, 0, 220, 110 }, { 1, 0, -220, 100 + HalfHeight }, { 10, 1, 220, 100 + HalfHeight }, { 10, 10, 0, -1 } };
	for (const auto& Case : Cases)
	{
		// A block scaled by 10 reaches 500 up and down from its centre, so its top is at the
		// height of the wall: 1 gives a centre of -400 and a top of 100. With 0 the top is level
		// with Z = 0 and the side is open.
		AActor* const Left = PutBlock(FVector(-1000, -220, Case.LeftWall * 100 - 500), FVector(10, 1, 10));
		AActor* const Right = PutBlock(FVector(-1000, 220, Case.RightWall * 100 - 500), FVector(10, 1, 10));
		ASSERT_TRUE(Truck->DriverEnter(Player));
		Truck->DriverLeave();
		EXPECT_NEAR(Player->GetActorLocation().Y, Case.Y, 2.0);
		if (Case.Z < 0)
		{
			EXPECT_GT(Player->GetActorLocation().Z, 180 + HalfHeight);
		}
		else
		{
			EXPECT_NEAR(Player->GetActorLocation().Z, Case.Z, 4.0);
		}
		Left->Destroy();
		Right->Destroy();
	}

	// Behind a thin wall there is something to stand on, as where a building reaches over the end of the map.
	PutBlock(FVector(-1000, -160, 500), FVector(10, 0.1, 10));
	// The wall is 10 thick and stands at Y = -160. This block covers Y from -370 to -170 and has
	// its top at 100, so the place at -220 has a floor and room, but the way to it is cut off. The
	// driver has to take the right side.
	PutBlock(FVector(-1000, -270, -400), FVector(10, 2, 10));
	ASSERT_TRUE(Truck->DriverEnter(Player));
	Truck->DriverLeave();
	EXPECT_NEAR(Player->GetActorLocation().Y, 220.0, 2.0);
	EXPECT_FALSE(Truck->CanDriverEnter(nullptr));
}

TEST_F(Vehicles, TheDriverStaysUnderTheRoofOfAGarage)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AKRWheeledVehicle* const Truck = Park(FVector(-1000, 0, 20), 0);
	for (const double Side : { -220.0, 220.0 })
	{
		PutBlock(FVector(-1000, Side, 50), FVector(6, 1, 1));
	}
	// Under the low roof, nobody can stand on the crates at the sides. Under the high one, he can, but not on the truck.
	for (const double RoofHeight : { 260.0, 340.0 })
	{
		// The roof is 20 thick, so its underside is exactly at RoofHeight. The crates end at 100,
		// which leaves 160 above them under the low roof and 240 under the high one. On the truck,
		// whose top the test before takes to be at 180, the high roof leaves only 160.
		AActor* const Roof = PutBlock(FVector(-1000, 0, RoofHeight + 10.0), FVector(20, 20, 0.2));
		ASSERT_TRUE(Truck->DriverEnter(Player));
		Truck->DriverLeave();
		Advance(0.5);
		EXPECT_LT(Player->GetActorLocation().Z, RoofHeight);
		// Being below the roof is not enough: he could also be stuck in a crate, the truck or the
		// roof itself.
		EXPECT_FALSE(Player->GetWorld()->EncroachingBlockingGeometry(Player, Player->GetActorLocation(), FRotator::ZeroRotator));
		Roof->Destroy();
	}
}

TEST_F(Vehicles, AClientWhoLogsInToHisSeatDrivesOn)
{
	OpenYard();
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(Park()->DriverEnter(FindActor<AKRCharacterPlayer>(*Server)));
	Advance(0.5);
	// The client goes before the restart, so that the player has to log in to a seat that comes
	// from the saved game.
	CloseWorld(Client);
	Advance(0.5);
	// The restarted world replaces the old one, and the searches for actors below go through this
	// member.
	Server = &Restart(*Server);

	// The player's pawn is going to be the truck and not his body, so opening the client does not
	// wait for a body.
	FTestWorld& Returned = OpenClient(*Server, TEXT("?Name=Ada"), { .bWaitForBody = false });
	Advance(3.0);
	ASSERT_TRUE(Cast<AKRWheeledVehicle>(Returned.GetPlayer()->GetPawn()));
	Hold(FTestKeys(*this, Returned.GetPlayer()), EKeys::W, 2.0);
	// The position is read on the server, so the keys must have worked all the way from the
	// client. Forward is towards negative X here.
	EXPECT_LT(FindActor<AKRWheeledVehicle>(*Server)->GetActorLocation().X, -1300.0);
}

TEST_F(Vehicles, AClientWhoLogsInToHisSeatDoesNotHaveHisTruckInTheCompass)
{
	OpenCourse();
	FTestWorld& Client = OpenClient(*Server, TEXT("?Name=Ada"));
	ASSERT_TRUE(Park()->DriverEnter(FindActor<AKRCharacterPlayer>(*Server)));
	CloseWorld(Client);
	// The server runs on meanwhile. Unlike in the test above, the player comes back to a truck
	// that has never been saved and loaded.
	Advance(3.0);
	FTestWorld& Returned = OpenClient(*Server, TEXT("?Name=Ada"), { .bWaitForBody = false });
	Advance(1.0);
	const AKRWheeledVehicle* const Driven = Cast<AKRWheeledVehicle>(Returned.GetPlayer()->GetPawn());
	ASSERT_TRUE(Driven);
	EXPECT_FALSE(IsInCompass(Driven));
}

TEST_F(Vehicles, WhoeverSitsInWhatEndsStandsBesideItAtOnce)
{
	AKRCharacterPlayer* const Player = OpenWithLocalPlayer();
	AController* const Controller = Player->GetController();
	// The first checks come before any time passes, so they hold in the very frame in which the
	// vehicle ends. Only finding the ground may take half a second.
	const auto ExpectToBeOut = [&]
	{
		EXPECT_EQ(Controller->GetPawn(), Player);
		EXPECT_FALSE(Player->GetDrivenVehicle() || Player->GetAttachParentActor());
		Advance(0.5);
		EXPECT_TRUE(Player->GetCharacterMovement()->IsMovingOnGround());
	};
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Player));
	IKRDismantleInterface::Execute_Dismantle(Truck);
	ExpectToBeOut();

	AKRPassengerSeat* const Seat = (*Server)->SpawnActor<AKRPassengerSeat>(AKRPassengerSeat::StaticClass(), FTransform(FVector(0, 1000, 100)));
	ASSERT_TRUE(Seat->DriverEnter(Player));
	Seat->Destroy();
	ExpectToBeOut();

	AKRWheeledVehicle* const Left = Park(FVector(2000, 0, 20));
	ASSERT_TRUE(Left->DriverEnter(Player));
	// The body stays in the seat without a controller. It must be let out all the same, and the
	// controller takes it back afterwards only so that the same checks fit.
	Controller->UnPossess(); // He has left the game.
	IKRDismantleInterface::Execute_Dismantle(Left);
	Controller->Possess(Player);
	ExpectToBeOut();
}

TEST_F(Vehicles, ADriverWhoReleasesThePedalWhileHeIsOutForAMomentDoesNotDriveOff)
{
	OpenCourse();
	const FWorker& Ada = Hire();
	AKRWheeledVehicle* const Truck = Park();
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);
	Ada.Keys.Press(EKeys::W);
	Advance(0.5);
	Truck->DriverLeave();
	// This is twice the delay of the line, which gives the client time to hear that he is out. The
	// release of the key then happens on foot, and the throttle from before must not come back
	// with the seat.
	Advance(0.1);
	Ada.Keys.Release(EKeys::W);
	Advance(0.05);
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	Advance(3.0);
	EXPECT_LT(Truck->GetVelocityVector().Size(), 100.0);
}

TEST_F(Vehicles, RemoteDriversWalkAwayAfterAChangeOfSeatsAndAfterTheTruckDies)
{
	OpenCourse();
	FWorker& Ada = Hire();
	FWorker& Bob = Hire(TEXT("Bob"));
	Ada.Character->UnequipBuildGun();
	Bob.Character->UnequipBuildGun();
	// Returns how far a player gets on the server in one second of walking. The wait lets his
	// client take its body back first. He is turned to yaw 90, across the way the trucks drive,
	// and height is left out so that a fall does not count as walking.
	const auto MeasureWalk = [&](FWorker& Walker)
	{
		Advance(1.5);
		EXPECT_EQ(Walker.World.GetPlayer()->GetPawn(), Walker.Character);
		const FVector Exit = Walker.ServerCharacter->GetActorLocation();
		Walker.World.GetPlayer()->SetControlRotation(FRotator(0, 90, 0));
		Hold(Walker.Keys, EKeys::W, 1.0);
		return FVector::Dist2D(Exit, Walker.ServerCharacter->GetActorLocation());
	};
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);

	// No frame lies between the two calls, so a client can see the driver change from Ada to Bob
	// without an empty seat in between.
	Truck->DriverLeave();
	ASSERT_TRUE(Truck->DriverEnter(Bob.ServerCharacter));
	EXPECT_GT(MeasureWalk(Ada), 200.0);
	Hold(Bob.Keys, EKeys::W, 2.0);
	EXPECT_GT(Truck->GetSpeedInKMH(), 5);

	Truck->GetHealthComponent()->Kill();
	EXPECT_GT(MeasureWalk(Bob), 200.0);
}

TEST_F(Vehicles, ADriverKeepsHisKeysIfHisClientHearsLateThatTheSeatWasEmpty)
{
	OpenCourse();
	const FWorker& Ada = Hire();
	FWorker& Bob = Hire(TEXT("Bob"));
	Bob.Character->UnequipBuildGun();
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Bob.ServerCharacter));
	// The driver of the seat and the pawn of the controller are separate pieces of news. Both must
	// have arrived before the late ones are played.
	ASSERT_TRUE(AdvanceUntil([&] { return Bob.Character->GetDrivenVehicle() && Bob.World.GetPlayer()->GetPawn() == Bob.Character->GetDrivenVehicle(); }));
	Advance(0.5);

	AKRDriveablePawn* const Seat = Bob.Character->GetDrivenVehicle();
	// Plays the arrival of a new driver on the client: the value is written first, then the
	// notification runs with the old one, as replication does it.
	const auto Hear = [Seat](AKRCharacterPlayer* PreviousDriver, AKRCharacterPlayer* Driver)
	{
		SetValue(Seat, TEXT("mDriver"), Driver);
		// ProcessEvent takes the address of a block of parameters. The function has a single
		// pointer as parameter, so the address of that pointer will do.
		Seat->ProcessEvent(Seat->FindFunctionChecked(TEXT("OnRep_Driver")), &PreviousDriver);
	};
	// Bob already sits and drives when his client is told that Ada has left the seat empty, and
	// then that he is in it. Neither message may cost him his keys.
	Hear(CastChecked<AKRCharacterPlayer>(FindOnClient(Bob.World, Ada.ServerCharacter)), nullptr);
	Hear(nullptr, Bob.Character);
	Hold(Bob.Keys, EKeys::W, 2.0);
	EXPECT_GT(Truck->GetSpeedInKMH(), 5);
	Bob.Keys.Tap(EKeys::E);
	EXPECT_TRUE(AdvanceUntil([&] { return !Bob.ServerCharacter->GetDrivenVehicle(); }, 3.0));
}

TEST_F(Vehicles, ADriverHasTheKeysOfWhatHeControlsAfterChangesThatReachHisClientTogether)
{
	OpenCourse();
	FWorker& Bob = Hire();
	Bob.Character->UnequipBuildGun();
	AKRWheeledVehicle* const First = Park();
	AKRWheeledVehicle* const Second = Park(FVector(-1000, 600, 20));
	// Checks the client's view and body first and then the speed on the server, so a client that
	// only looks as if it were driving fails too.
	const auto ExpectDrive = [&](AKRWheeledVehicle* Truck)
	{
		Advance(1.0);
		EXPECT_FALSE(Bob.Character->IsFirstPerson());
		EXPECT_EQ(Bob.Character->GetCharacterMovement()->MovementMode, MOVE_None);
		Hold(Bob.Keys, EKeys::W, 2.0);
		EXPECT_GT(Truck->GetSpeedInKMH(), 5);
	};

	// In and out: the client never hears of a driver.
	ASSERT_TRUE(First->DriverEnter(Bob.ServerCharacter) && First->DriverLeave());
	Advance(1.0);
	const FVector Exit = Bob.ServerCharacter->GetActorLocation();
	Hold(Bob.Keys, EKeys::W, 1.0);
	EXPECT_GT(FVector::Dist2D(Exit, Bob.ServerCharacter->GetActorLocation()), 200.0);

	// From one truck into another with the same keys.
	ASSERT_TRUE(First->DriverEnter(Bob.ServerCharacter));
	Advance(1.0);
	ASSERT_TRUE(First->DriverLeave() && Second->DriverEnter(Bob.ServerCharacter));
	ExpectDrive(Second);

	// Out and in again: the client sees him in the same seat all the time.
	ASSERT_TRUE(Second->DriverLeave() && Second->DriverEnter(Bob.ServerCharacter));
	ExpectDrive(Second);
	Bob.Keys.Tap(EKeys::E);
	EXPECT_TRUE(AdvanceUntil([&] { return !Second->GetDriver(); }, 3.0));
}

TEST_F(Vehicles, ADriverWalksAwayAlsoIfHisClientLosesTheTruckFirst)
{
	OpenCourse();
	FWorker& Ada = Hire();
	Ada.Character->UnequipBuildGun();
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	ASSERT_TRUE(AdvanceUntil([&] { return Ada.Character->GetDrivenVehicle() != nullptr; }));
	Advance(0.5);

	// A client may not destroy an actor that belongs to the server unless it is forced to, hence
	// the true. The garbage collection then clears the references to the truck, so the body cannot
	// ask it anything when the news of the exit comes.
	Ada.World->DestroyActor(Ada.Character->GetDrivenVehicle(), true);
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	Truck->Destroy();
	Advance(1.5);
	EXPECT_EQ(Ada.Character->GetCapsuleComponent()->GetCollisionEnabled(), ECollisionEnabled::QueryAndPhysics);
	const FVector Exit = Ada.ServerCharacter->GetActorLocation();
	Hold(Ada.Keys, EKeys::W, 1.0);
	EXPECT_GT(FVector::Dist2D(Exit, Ada.ServerCharacter->GetActorLocation()), 200.0);
	// Walking on the server alone would not do. The client's body must be in the same place, which
	// it is not if one side still takes him for a driver.
	EXPECT_LT(FVector::Dist(Ada.Character->GetActorLocation(), Ada.ServerCharacter->GetActorLocation()), 50.0);
}

TEST_F(Vehicles, WhoGetsOutBeforeHisBodyBeginsPlayOnAClientStaysOutside)
{
	OpenCourse();
	FWorker& Ada = Hire();
	Park();
	auto* const Truck = FindActor<AKRWheeledVehicle>(Ada.World);
	ASSERT_TRUE(Truck);
	// The client may receive a driver and his truck before its game state, without which no actor begins play.
	auto* const Body = Ada.World->SpawnActorDeferred<AKRCharacterPlayer>(Ada.Character->GetClass(), FTransform::Identity);
	Body->SetRole(ROLE_SimulatedProxy);
	Body->StartDriving(Truck);
	Body->StopDriving(Truck);
	Body->FinishSpawning(FTransform::Identity);
	// Makes sure that the body did begin play, which is the step that could put him back into the
	// truck.
	EXPECT_TRUE(Body->HasActorBegunPlay());
	EXPECT_FALSE(Body->GetDrivenVehicle());
}

TEST_F(Vehicles, ALoadedAutopilotKeepsTheTruckUntilAPlayerTakesItAndAfterHeLeaves)
{
	OpenYard();
	// The autopilot is switched on before the restart, so the controller found below has been made
	// for a loaded truck.
	SetValue(Park(), TEXT("mIsAutopilotEnabled"), true);
	Server = &Restart(*Server);
	APlayerController* const Ada = Server->Join(TEXT("?Name=Ada"));
	AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(Ada->GetPawn());
	FWalkerFixture::Place(Body, FVector::ZeroVector);
	Advance(2.0);
	AKRWheeledVehicle* const Truck = FindActor<AKRWheeledVehicle>(*Server);
	AAIController* const Autopilot = Truck->GetController<AAIController>();
	ASSERT_TRUE(Autopilot && Truck->IsSelfDriving());
	EXPECT_FALSE(Truck->HasActiveDriver() || Truck->IsSimulated());

	ASSERT_TRUE(Truck->DriverEnter(Body));
	EXPECT_EQ(Truck->GetController(), Ada);
	// The autopilot loses its pawn but is not destroyed. After the player has left, the very same
	// controller must have the truck again.
	EXPECT_FALSE(Autopilot->GetPawn() || Truck->IsSelfDriving());
	Truck->Server_DriverLeave();
	EXPECT_EQ(Ada->GetPawn(), Body);
	EXPECT_EQ(Truck->GetController(), Autopilot);
	EXPECT_TRUE(Truck->IsDriving() && Truck->IsSelfDriving());
}
