/*
 * Puts players on the roof of a truck and checks that they ride along, on the server and in the
 * eyes of a client. FindRoof gives the place, FWalkerFixture::Place puts a body there, and the
 * truck is either driven with the keys of a client or, in a watcher's world, moved by hand. Time
 * has to pass after placing, so that the riders stand on the truck's mesh before it moves. Low
 * blocks serve as bridges that a rider cannot pass while standing.
 */
#include "Components/SkeletalMeshComponent.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "VehicleFixture.h"
#include "Views.h"

TEST_F(Vehicles, APlayerOnTheRoofOfATruckIsNotPutBackWhileItDrives)
{
	OpenCourse();
	FWorker& Ada = Hire();
	FWorker& Bob = Hire(TEXT("Bob"));
	AKRWheeledVehicle* const Truck = Park();
	NetSockets::SetLocalConditions({ .Delay = 0.05 });
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	FWalkerFixture::Place(Bob.ServerCharacter, FindRoof(*Truck));
	Advance(2.0);

	// A reference to the live counter. The next line takes the copy to compare it with.
	const int32& Corrections = Bob.Character->GetCharacterMovement()->GetPredictionData_Client_Character()->NumCorrections;
	const int32 CorrectionsBefore = Corrections;
	const FVector Start = Truck->GetActorLocation();
	Hold(Ada.Keys, EKeys::W, 3.0);
	// Without this, a truck that never moved would pass the test as well.
	EXPECT_GT(FVector::Dist(Truck->GetActorLocation(), Start), 1000.0);
	EXPECT_EQ(Bob.ServerCharacter->GetMovementBase(), Truck->GetMesh());
	EXPECT_EQ(Corrections, CorrectionsBefore);
}

TEST_F(Vehicles, ALimpPlayerStaysOnADrivingTruckAndGetsUpThere)
{
	OpenCourse();
	FWorker& Ada = Hire();
	AKRCharacterPlayer* const Bob = Hire(TEXT("Bob")).ServerCharacter;
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	FWalkerFixture::Place(Bob, FindRoof(*Truck));
	// Holds the truck near a speed of 500: the pedal is down below it and up above it, decided
	// anew in each frame. Bob is thus neither thrown off by a long acceleration nor left on a
	// truck at rest.
	const auto DriveSteadily = [&](double Seconds)
	{
		for (int32 Frame = 0; Frame < Seconds / DefaultStep; ++Frame)
		{
			Truck->GetVelocity().Size() < 500.0 ? Ada.Keys.Press(EKeys::W) : Ada.Keys.Release(EKeys::W);
			Tick();
		}
	};
	DriveSteadily(2.5);
	Bob->RagdollCharacter(true);
	DriveSteadily(2.0);
	// After two seconds he must still be limp. The five seconds that follow are for getting up
	// while the truck drives on.
	EXPECT_TRUE(Bob->IsRagdolled());
	DriveSteadily(5.0);
	EXPECT_GT(Truck->GetVelocity().Size(), 400.0);
	EXPECT_FALSE(Bob->IsRagdolled());
	EXPECT_EQ(Bob->GetMovementBase(), Truck->GetMesh());
}

TEST_F(Vehicles, RidersWhoStandCloseTogetherKeepTheirPlacesWhenAClientCorrectsItsTruck)
{
	OpenCourse();
	const FTestWorld& Watcher = Hire().World;
	AKRWheeledVehicle* const Truck = Park();
	const FVector Roof = FindRoof(*Truck);
	AKRCharacterPlayer* const Riders[] = { Hire(TEXT("Bob")).ServerCharacter, Hire(TEXT("Cleo")).ServerCharacter };
	for (AKRCharacterPlayer* const Rider : Riders)
	{
		FWalkerFixture::Place(Rider, Roof); // The second one finds no room there, and stands beside the first.
	}
	Advance(2.0);
	AActor* const Copy = CastChecked<AActor>(FindOnClient(Watcher, Truck));
	for (const double Way : { 100.0, -100.0 })
	{
		// Only the watcher's copy jumps, about 141 sideways, while the truck on the server stands
		// still. When the copy is put back, the riders have to come back with it, without pushing
		// each other away. The second round goes the opposite way.
		Copy->SetActorLocation(Copy->GetActorLocation() + FVector(Way, Way, 0), false, nullptr, ETeleportType::TeleportPhysics);
		Advance(3.0);
		for (const AKRCharacterPlayer* const Rider : Riders)
		{
			const AActor* const Seen = CastChecked<AActor>(FindOnClient(Watcher, Rider));
			EXPECT_EQ(Rider->GetMovementBase(), Truck->GetMesh());
			EXPECT_LT(FVector::Dist(Seen->GetActorLocation(), Rider->GetActorLocation()), 3.0) << Way;
		}
	}
}

TEST_F(Vehicles, ARiderIsBackInHisPlaceAfterAClientHasMovedItsTruckBelowABridgeAndBack)
{
	OpenCourse();
	const FTestWorld& Watcher = Hire().World;
	AKRCharacterPlayer* const Rider = Hire(TEXT("Bob")).ServerCharacter;
	AKRWheeledVehicle* const Truck = Park();
	const FVector Roof = FindRoof(*Truck);
	FWalkerFixture::Place(Rider, Roof);
	// The block exists only in the watcher's world, so only the copy of the rider can run into it.
	// On the server he stands undisturbed.
	Watcher.Get()->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(Roof + FVector(-200, 0, 170)));
	Advance(2.0);
	AActor* const Copy = CastChecked<AActor>(FindOnClient(Watcher, Truck));
	// Takes the rider's copy to below the block, where it has no room to stand. Once the truck has
	// been corrected, nothing may remain of that push.
	Copy->SetActorLocation(Copy->GetActorLocation() + FVector(-200, 0, 0), false, nullptr, ETeleportType::TeleportPhysics);
	Advance(3.0);
	EXPECT_LT(FVector::Dist(CastChecked<AActor>(FindOnClient(Watcher, Rider))->GetActorLocation(), Rider->GetActorLocation()), 3.0);
}

TEST_F(Vehicles, NobodySeesARiderPassThroughALowBridge)
{
	OpenCourse();
	const FWorker& Ada = Hire();
	const FTestWorld& Watcher = Hire(TEXT("Cleo")).World;
	AKRCharacterPlayer* const Rider = Hire(TEXT("Bob")).ServerCharacter;
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	const FVector Roof = FindRoof(*Truck);
	FWalkerFixture::Place(Rider, Roof);
	const FVector Bridge = Roof + FVector(-1200, 0, 170);
	// The bridge is put up in both worlds, so that the watcher's copy of the rider meets it too
	// and does not depend on the server alone.
	for (UWorld* const World : { Server->Get(), Watcher.Get() })
	{
		AActor* const Block = World->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(Bridge));
		Block->SetActorScale3D(FVector(1, 8, 1));
	}
	Advance(2.0);
	const AActor* const Seen = CastChecked<AActor>(FindOnClient(Watcher, Rider));
	Ada.Keys.Press(EKeys::W);
	for (int32 Frame = 0; Frame < 120; ++Frame)
	{
		Tick();
		// The truck drives towards negative X, so a rider seen beyond the bridge has gone through
		// it. This is checked in each frame, because a short glimpse would be over by the end.
		ASSERT_GT(Seen->GetActorLocation().X, Bridge.X) << "in frame " << Frame;
	}
	// Shows that the truck itself did pass, with 500 to spare.
	EXPECT_LT(Truck->GetActorLocation().X, Bridge.X - 500.0);
}

TEST_F(Vehicles, ALowBridgeSweepsTwoRidersOffTheRoofAndThrowsNeitherOntoItself)
{
	OpenCourse();
	const FWorker& Ada = Hire();
	AKRCharacterPlayer* const Front = Hire(TEXT("Bob")).ServerCharacter;
	AKRCharacterPlayer* const Back = Hire(TEXT("Cleo")).ServerCharacter;
	for (const double Way : { 1200.0, 1208.0, 1216.0, 1224.0 }) // The truck arrives at another moment of a frame each time.
	{
		AKRWheeledVehicle* const Truck = Park();
		ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
		const FVector Roof = FindRoof(*Truck);
		FWalkerFixture::Place(Front, Roof);
		// 90 behind the first one, seen in the direction of travel. The rider in front is pushed
		// into him when he meets the bridge.
		FWalkerFixture::Place(Back, Roof + FVector(90, 0, 0));
		AActor* const Bridge = PutBlock(Roof + FVector(-Way, 0, 170), FVector(1, 8, 1));
		Advance(1.0);
		Hold(Ada.Keys, EKeys::W, 5.0);
		// Lower than the roof means neither still on the truck nor up on the bridge, which is
		// higher.
		EXPECT_LT(Front->GetActorLocation().Z, Roof.Z) << Way;
		EXPECT_LT(Back->GetActorLocation().Z, Roof.Z) << Way;
		// The driver is out before the truck goes, and the next round starts with a new truck and
		// bridge.
		Truck->DriverLeave(false);
		Truck->Destroy();
		Bridge->Destroy();
	}
}

TEST_F(Vehicles, ARiderWhoStandsBehindAnotherOneOnATurningTruckStaysThereAndTurnsWithIt)
{
	OpenCourse();
	const FWorker& Ada = Hire();
	const FWorker& Bob = Hire(TEXT("Bob"));
	const FWorker& Cleo = Hire(TEXT("Cleo"));
	AKRWheeledVehicle* const Truck = Park();
	ASSERT_TRUE(Truck->DriverEnter(Ada.ServerCharacter));
	const FVector Roof = FindRoof(*Truck);
	// The body is placed on the server and on its own client alike. Placing it on one side alone
	// would cause corrections that have nothing to do with the turn.
	for (AKRCharacterPlayer* const Body : { Bob.ServerCharacter, Bob.Character })
	{
		FWalkerFixture::Place(Body, Roof);
	}
	for (AKRCharacterPlayer* const Body : { Cleo.ServerCharacter, Cleo.Character })
	{
		// Two radii and half a unit more: the capsules nearly touch, so the least slip in the turn
		// would make them collide.
		FWalkerFixture::Place(Body, Roof + FVector(-2.0 * Body->GetSimpleCollisionRadius() - 0.5, 0, 0));
	}
	Advance(1.0);
	const AActor* const Seen = CastChecked<AActor>(FindOnClient(Bob.World, Truck));
	// The view relative to the truck as Bob's client sees it. It stays the same if he turns with
	// the truck.
	const auto GetView = [&] { return Bob.World.GetPlayer()->GetControlRotation().Yaw - Seen->GetActorRotation().Yaw; };
	const double View = GetView(), Heading = Truck->GetActorRotation().Yaw;
	const int32& NumCorrections = Bob.Character->GetCharacterMovement()->GetPredictionData_Client_Character()->NumCorrections;
	const int32 NumBefore = NumCorrections;
	Ada.Keys.Press(EKeys::W);
	Advance(1.5);
	// W is still down from before, so the truck drives a curve.
	Hold(Ada.Keys, EKeys::A, 1.5);
	EXPECT_GT(FMath::Abs(FRotator::NormalizeAxis(Truck->GetActorRotation().Yaw - Heading)), 30.0);
	// The difference of two yaws can be off by a full turn, and 358 has to count as -2.
	EXPECT_NEAR(FRotator::NormalizeAxis(GetView() - View), 0.0, 5.0);
	EXPECT_LT(NumCorrections - NumBefore, 5);
}
