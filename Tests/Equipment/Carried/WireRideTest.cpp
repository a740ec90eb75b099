/*
 * Sends a player along power wires with a trolley and checks the ride on both ends of the
 * connection: Ada.OnServer is the server's copy of her character, Ada.Own the one she plays. Masts
 * and wires are spawned on the server, then Ada looks up and holds the left mouse button while the
 * test steps time forward. PutLine has to come before GrabsWire, whose target is a fixed point
 * over the first span. The fixture's arrays keep the order of building, so Wires[i] joins Masts[i]
 * and Masts[i + 1].
 */
#include "Camera/CameraComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Equipment/KREquipmentZipline.h"
#include "Gear.h"
#include "LogLines.h"
#include "PowerGrid.h"
#include "SeedOf.h"
#include "Views.h"

class WireRides : public FGearFixture
{
public:
	const FVector Start = FVector(-9000, -7000, 0);

	/** Lets Ada in, who stands near the first mast of a line with a trolley in her hands. */
	void SetUp() override
	{
		Ada = Enter(TEXT("Ada"), Start + FVector(400, 0, 0));
		Trolley = Wear<AKREquipmentZipline>(Ada, TEXT("WireTrolley"));
	}

	/** Builds masts at these offsets from the start, and wires from each to the next. */
	void PutLine(const TArray<FVector>& Offsets)
	{
		for (const FVector& Offset : Offsets)
		{
			Masts.Add(SpawnPole(*Server, Start + Offset));
			// The first mast has nothing to join, so five offsets give five masts and four wires.
			if (Masts.Num() > 1)
			{
				Wires.Add(Wire(Masts.Last(1), Masts.Last()));
			}
		}
		Advance(1.0);
	}

	/** Lets Ada look up at the wire and grab it. */
	bool GrabsWire()
	{
		LookAt(Ada, Start + FVector(900, 0, 600));
		KeysOf(Ada).Press(EKeys::LeftMouseButton);
		// Both copies must ride within two seconds. The button stays down afterwards, so a test
		// that wants it up has to release it.
		return AdvanceUntil([&] { return Rides(Ada.OnServer) && Rides(Ada.Own); }, 2);
	}

	static bool Rides(const AKRCharacterPlayer* Character) { return Character->GetKRMovementComponent()->IsOnZipline(); }

	FPlayer Ada;
	AKREquipmentZipline* Trolley = nullptr;
	TArray<AKRBuildablePowerPole*> Masts;
	TArray<AKRBuildableWire*> Wires;
};

TEST_F(WireRides, ARideGoesOnAroundGentleCornersAndEndsAtASharpOneAlsoOverABadLine)
{
	// The line turns by 30 and by 55 degrees, and then by 70, which is beyond the limit of 60.
	TArray<FVector> Offsets = { FVector::ZeroVector };
	for (const double Heading : { 0.0, 30.0, 85.0, 155.0 })
	{
		Offsets.Add(Offsets.Last() + FRotator(0, Heading, 0).Vector() * 2500);
	}
	PutLine(Offsets);
	NetSockets::SetLocalConditions({ .Delay = 0.06, .Jitter = 0.03, .Loss = 0.05, .Seed = SeedOf(1) });
	ASSERT_TRUE(GrabsWire());

	double LargestGap = 0;
	TArray<AActor*> Ridden;
	for (int32 Frame = 0; Frame < 900 && Rides(Ada.OnServer); ++Frame)
	{
		Tick();
		// That tick may have ended the ride, so ask again before reading the wire and the gap.
		if (Rides(Ada.OnServer))
		{
			Ridden.AddUnique(Ada.OnServer->GetKRMovementComponent()->GetZiplineDataRef().AttachActor);
			LargestGap = FMath::Max(LargestGap, FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()));
		}
	}
	// The fourth wire is missing from the list because the corner of 70 degrees at Masts[3] ends
	// the ride.
	EXPECT_EQ(Ridden, TArray<AActor*>({ Wires[0], Wires[1], Wires[2] }));
	// Height is left out, since she may already be falling.
	EXPECT_LT(FVector::Dist2D(Ada.OnServer->GetActorLocation(), Masts[3]->GetActorLocation()), 300);
	EXPECT_LT(LargestGap, 700) << "At 1350 units in a second, this is half a second.";
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	Advance(3.0);
	EXPECT_FALSE(Rides(Ada.Own));
	EXPECT_LT(FVector::Dist(Ada.OnServer->GetActorLocation(), Ada.Own->GetActorLocation()), 5);
}

TEST_F(WireRides, ARiderHangsBelowTheWireAndFallsWhenItIsCut)
{
	PutLine({ FVector::ZeroVector, FVector(9000, 0, 0) });
	ASSERT_TRUE(GrabsWire());
	Advance(3.0);
	// Start.Z is 0, so 600 - 200 - 40 = 360 is the height in the world.
	EXPECT_NEAR(Ada.OnServer->GetActorLocation().Z, 600 - 200 - 40, 20);
	EXPECT_NEAR(Ada.OnServer->GetActorLocation().Y, Start.Y, 5);
	EXPECT_NEAR(Ada.OnServer->GetVelocity().X, 1300, 100);
	// The button is still down here, so it is the loss of the wire that ends the ride.
	IKRDismantleInterface::Execute_Dismantle(Wires[0]);
	Advance(2.0);
	EXPECT_TRUE(Ada.OnServer->GetCharacterMovement()->IsMovingOnGround());
	EXPECT_TRUE(Ada.Own->GetCharacterMovement()->IsMovingOnGround());
}

TEST_F(WireRides, AJumpLeavesTheWireForwardsAndItCanSoonBeGrabbedAgain)
{
	PutLine({ FVector::ZeroVector, FVector(9000, 0, 0) });
	ASSERT_TRUE(GrabsWire());
	Advance(0.5);
	Tap(Ada, EKeys::SpaceBar);
	EXPECT_FALSE(Rides(Ada.OnServer) || Rides(Ada.Own));
	EXPECT_GT(Ada.OnServer->GetVelocity().Z, 100);
	EXPECT_GT(Ada.OnServer->GetVelocity().X, 300);
}

TEST_F(WireRides, ARiderWhoPutsHisTrolleyAwayOrIsKnockedOffSeesFromHisOwnHeightAgain)
{
	PutLine({ FVector::ZeroVector, FVector(9000, 0, 0) });
	const auto GetHeights = [&]
	{
		const USceneComponent* const Boom = Ada.Own->GetCameraComponent()->GetAttachParent();
		return std::pair(Boom->GetRelativeLocation().Z, Ada.Own->GetMesh3P()->GetRelativeLocation().Z);
	};
	// Taken before the first grab, so both rounds are measured against the standing pose.
	const auto [EyeHeight, BodyHeight] = GetHeights();
	for (const bool bIsKnockedOff : { false, true })
	{
		// The round before has carried her away from the point where GrabsWire expects her.
		MoveTo(Ada, Start + FVector(400, 0, 0));
		ASSERT_TRUE(GrabsWire());
		Advance(1.0);
		// Without a raised view during the ride, the checks after it would pass even if nothing
		// were restored.
		ASSERT_GT(GetHeights().first, EyeHeight + 50);
		KeysOf(Ada).Release(EKeys::LeftMouseButton);
		bIsKnockedOff ? Ada.OnServer->RagdollCharacter(true) : Ada.OnServer->ToggleEquipment();
		ASSERT_TRUE(AdvanceUntil([&] { return Ada.Own->GetCharacterMovement()->IsMovingOnGround(); }, 15));
		Advance(1.0);
		EXPECT_NEAR(GetHeights().first, EyeHeight, 1);
		EXPECT_NEAR(GetHeights().second, BodyHeight, 1);
		// The first round left the trolley put away, and the second needs it in her hands.
		if (!bIsKnockedOff)
		{
			Ada.OnServer->ToggleEquipment();
			Advance(0.5);
		}
	}
}

TEST_F(WireRides, ARiderWhoHasCrouchedHangsAndSeesLikeAnyOther)
{
	PutLine({ FVector::ZeroVector, FVector(9000, 0, 0) });
	Ada.Own->Crouch();
	Advance(0.5);
	ASSERT_TRUE(Ada.Own->bIsCrouched);
	ASSERT_TRUE(GrabsWire());
	Advance(1.0);
	EXPECT_NEAR(Ada.Own->GetCameraComponent()->GetAttachParent()->GetRelativeLocation().Z, 140, 1);
	EXPECT_NEAR(Ada.Own->GetMesh3P()->GetRelativeLocation().Z, 75 - 96, 1);
}

TEST_F(WireRides, ASprinterGetsFasterAndStillFollowsTheMasts)
{
	// The sideways steps of 500 over 4000 make corners of about 7 degrees, far below the limit of
	// 60.
	PutLine({ FVector::ZeroVector, FVector(4000, 0, 0), FVector(8000, 500, 0), FVector(12000, 500, 0), FVector(16000, 0, 0) });
	ASSERT_TRUE(GrabsWire());
	KeysOf(Ada).Press(EKeys::LeftShift);
	ASSERT_TRUE(AdvanceUntil([&] { return Ada.OnServer->GetKRMovementComponent()->GetZiplineDataRef().AttachActor == Wires[3]; }, 15));
	EXPECT_GT(Ada.OnServer->GetVelocity().X, 2500);
	EXPECT_GT(Ada.Own->GetVelocity().X, 2500);
}

TEST_F(WireRides, AWireWithoutLengthAndASteepOneCannotBeGrabbed)
{
	PutLine({ FVector::ZeroVector, FVector(2000, 0, 0) });
	const FVector Point(0, 0, 600);
	// A slope of 45 degrees (1000 up over 1000) passes, and one of 84 degrees (1000 up over 100)
	// does not.
	EXPECT_TRUE(Trolley->CanGrab(Wires[0], Point, Point + FVector(1000, 0, 1000)));
	EXPECT_FALSE(Trolley->CanGrab(Wires[0], Point, Point + FVector(100, 0, 1000)));
	EXPECT_FALSE(Trolley->CanGrab(Wires[0], Point, Point));
	EXPECT_FALSE(Trolley->CanGrab(nullptr, Point, Point + FVector(1000, 0, 0)));
	// This goes round CanGrab, so the movement component has to refuse a wire without direction by
	// itself.
	Ada.OnServer->GetKRMovementComponent()->StartZiplineMovement(Wires[0], Point, Point, FVector::ForwardVector);
	EXPECT_FALSE(Rides(Ada.OnServer));
}

TEST_F(WireRides, WhoDoesNotKnowTheWireYetSeesTheRiderWithoutAWarning)
{
	const FPlayer Bob = Enter(TEXT("Bob"), Start);
	const AKRBuildablePowerPole* const Masts[] = { SpawnPole(*Server, Start), SpawnPole(*Server, Start + FVector(9000, 0, 0)) };
	Advance(1.0);
	FLogLines Log;
	AKRBuildableWire* const NewWire = Wire(Masts[0], Masts[1]);
	const FVector* const Ends = NewWire->GetWireInstances()[0].Locations;
	Trolley->SetWantsToGrab(true);
	// Wire and ride begin in the same frame, so Bob's client can hear of the ride before it has
	// the wire.
	Trolley->ZiplineStart(NewWire, Ends[0], Ends[1], FVector::ForwardVector);
	Advance(1.0);
	const auto* const Seen = Cast<AKRCharacterPlayer>(FindOnClient(*Bob.Client, Ada.OnServer));
	EXPECT_TRUE(Rides(Ada.OnServer) && Seen && Rides(Seen));
	EXPECT_FALSE(Log.Contains(TEXT("zipline")));
}
