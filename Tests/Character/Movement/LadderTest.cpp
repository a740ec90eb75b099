/*
 * Walks a character against buildable ladders and checks when he takes hold, where he gets off,
 * and what becomes of him if the ladder goes or a building pushes him. The fixture puts ladders at
 * Foot, and ClimbHalfWay brings the walker onto one, so a ladder has to be built there first. The
 * last test compares a ladder's parts on a client and after a load, as both are rebuilt from the
 * number of segments.
 */
#include "Buildables/KRBuildableLadder.h"
#include "Character/KRLadderComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Walkers.h"

class Ladder : public FWalkerFixture
{
public:
	const FVector Foot = FVector(1000, TowerLane, 0);

	AKRBuildableLadder* Build(UWorld* World, int32 NumSegments)
	{
		return SpawnBuilding<AKRBuildableLadder>(
			World, TEXT("Buildables/Build_Ladder"), Foot, [NumSegments](AKRBuildableLadder& Built) { Built.SetNumSegments(NumSegments); });
	}

	static UKRLadderComponent* BackOf(AActor* Built) { return FindComponent<UKRLadderComponent>(Built, TEXT("Back Ladder Component")); }

	// Walks into the ladder from 60 cm away and then lets go of the input, since a climber without
	// input holds on. A failed ASSERT leaves only this method, and the calling test goes on.
	void ClimbHalfWay()
	{
		Look(0);
		Place(Walker, Foot - FVector(60, 0, 0));
		Push(FVector::ForwardVector, 0.7);
		Advance(0.5);
		ASSERT_TRUE(Walker->GetCurrentLadderComponent());
	}
};

TEST_F(Ladder, IsGrabbedFromBelowByFacingAndPushingAndFromAboveByBackingOff)
{
	FTestWorld& World = OpenCourse();
	const UKRLadderComponent* const Volume = BackOf(Build(World, 4));
	const struct
	{
		double FeetZ, ViewYaw;
		// Unset means that he does not push at all, which differs from pushing at an angle of 0.
		TOptional<double> InputYaw;
		bool bGrabs;
	} Cases[] = {
		{ 0, 0, 0.0, true },
		{ 0, 18, -18.0, true },
		{ 0, 22, 0.0, false },
		{ 0, 0, 22.0, false },
		{ 0, 0, {}, false },
		{ 0, 0, 180.0, false },
		{ 200, 0, 0.0, true },
		{ 200, 0, 180.0, false },
		{ 350, 0, 180.0, true },
		{ 350, 0, 155.0, false },
		{ 350, 180, 180.0, false },
		{ 350, 0, 0.0, false },
	};
	for (const auto& Case : Cases)
	{
		// Takes him off the ladder of the case before; otherwise he might still be holding on when
		// the next one starts.
		Place(Walker, FVector::ZeroVector);
		Look(Case.ViewYaw);
		Advance(0.2);
		Place(Walker, Foot + FVector(-45, 0, Case.FeetZ));
		Push(Case.InputYaw ? FRotator(0, *Case.InputYaw, 0).Vector() : FVector::ZeroVector, 0.1);
		EXPECT_EQ(Walker->GetCurrentLadderComponent() == Volume, Case.bGrabs) << "case " << &Case - Cases;
	}
}

TEST_F(Ladder, LeadsOntoTheRoofAndBackToTheGround)
{
	FTestWorld& World = OpenCourse();
	Build(World, 4);
	ClimbHalfWay();
	Push(-FVector::ForwardVector, 1.0);
	EXPECT_TRUE(Movement->IsMovingOnGround());

	ClimbHalfWay();
	Push(FVector::ForwardVector, 2.0);
	EXPECT_TRUE(Movement->IsMovingOnGround());
	EXPECT_NEAR(Feet().Z, 402, 1);
}

TEST_F(Ladder, AClimberChangesOntoTheLadderThatIsStackedOnTop)
{
	FTestWorld& World = OpenCourse();
	Build(World, 4);
	// Four segments reach 400 high, so this ladder begins where the lower one ends.
	AKRBuildableLadder* const Upper = SpawnBuilding<AKRBuildableLadder>(
		World, TEXT("Buildables/Build_Ladder"), Foot + FVector(0, 0, 400), [](AKRBuildableLadder& Built) { Built.SetNumSegments(10); });
	ClimbHalfWay();
	Push(FVector::ForwardVector, 1.5);
	EXPECT_EQ(Walker->GetCurrentLadderComponent(), BackOf(Upper));
	EXPECT_NEAR(Walker->GetVelocity().Z, 500, 1);
	Push(-FVector::ForwardVector, 3.0);
	EXPECT_TRUE(Movement->IsMovingOnGround());
}

// Either the view or the input towards the ladder is enough to hold on; only when both are turned
// by 90 degrees does he let go.
TEST_F(Ladder, IsLeftByAJumpOrByTurningBothViewAndInputAway)
{
	FTestWorld& World = OpenCourse();
	Build(World, 10);
	for (const auto& [ViewYaw, InputYaw, bHolds] : { std::tuple(90.0, 0.0, true), { 0.0, 90.0, true }, { 90.0, 90.0, false } })
	{
		ClimbHalfWay();
		Look(ViewYaw);
		Push(FRotator(0, InputYaw, 0).Vector(), 0.1);
		EXPECT_EQ(Walker->GetCurrentLadderComponent() != nullptr, bHolds) << ViewYaw << " " << InputYaw;
		Place(Walker, FVector::ZeroVector);
		Advance(0.2);
	}

	ClimbHalfWay();
	Walker->Jump();
	Tick();
	EXPECT_TRUE(Movement->IsFalling());
	// The jump leads away from the ladder at 300 and up at 300, less the gravity of the one frame
	// that has passed.
	EXPECT_TRUE(Walker->GetVelocity().Equals(FVector(-300, 0, 300 - 980 * DefaultStep), 1.0));
}

TEST_F(Ladder, DropsItsClimberWhenItIsDismantledOrDestroyed)
{
	FTestWorld& World = OpenCourse();
	// The last entry leaves the rest of the ladder standing at Foot, so a further case belongs
	// before it.
	const TFunction<void(AKRBuildableLadder*)> Removals[] = {
		[](AKRBuildableLadder* Built) { IKRDismantleInterface::Execute_Dismantle(Built); },
		[](AKRBuildableLadder* Built) { Built->Destroy(); },
		[](AKRBuildableLadder* Built) { BackOf(Built)->DestroyComponent(); },
	};
	for (const auto& Remove : Removals)
	{
		AKRBuildableLadder* const Built = Build(World, 10);
		ClimbHalfWay();
		Remove(Built);
		Advance(2.0);
		EXPECT_FALSE(Walker->GetCurrentLadderComponent());
		EXPECT_LT(Feet().Z, 3);
	}
}

TEST_F(Ladder, DoesNotThrowAClimberWhoIsPushedOutOfANewBuilding)
{
	FTestWorld& World = OpenCourse();
	Build(World, 10);
	for (const double Side : { 0.0, 60.0, -60.0 })
	{
		ClimbHalfWay();
		AKRBuildable* const Built = SpawnBuilding(World, TEXT("Architecture/Build_SolidBlock"), Walker->GetActorLocation() + FVector(-300, Side, -200));
		// The peak is taken over all frames, because a throw of a single frame could have faded by
		// the end.
		double HighestSpeed = 0;
		for (int32 Frame = 0; Frame < 60; ++Frame)
		{
			Tick();
			HighestSpeed = FMath::Max(HighestSpeed, Walker->GetVelocity().Size());
		}
		EXPECT_LT(HighestSpeed, 1000.0) << Side;
		Built->Destroy();
		Place(Walker, FVector::ZeroVector);
		Advance(0.5);
	}
}

TEST_F(Ladder, IsRebuiltFromItsNumberOfSegmentsOnAClientAndAfterALoad)
{
	FTestWorld& Server = Open();
	AKRBuildableLadder* const Built = Build(Server, 50);
	// Of the 50 segments asked for, 20 are granted.
	EXPECT_EQ(Built->GetNumSegments(), 20);
	Built->SetNumSegments(4);

	const auto ExpectFourSegments = [this](UWorld* World)
	{
		AKRBuildableLadder* const Found = FindBuildingAt<AKRBuildableLadder>(World, Foot);
		ASSERT_TRUE(Found);
		EXPECT_EQ(Found->GetDismantleRefundReturnsMultiplier(), 4);
		EXPECT_EQ(TInlineComponentArray<UStaticMeshComponent*>(Found).Num(), 4);
		// Extents are half sizes: 200 stands for the 400 of four segments, which is also why the
		// centre lies 200 up.
		EXPECT_EQ(BackOf(Found)->GetUnscaledBoxExtent(), FVector(20, 30, 200));
		EXPECT_TRUE(BackOf(Found)->GetComponentLocation().Equals(Foot + FVector(-20, 0, 200)));
		TArray<FKRClearanceData> Clearance;
		Found->GetClearanceData_Implementation(Clearance);
		EXPECT_TRUE(Clearance.Last().ClearanceBox.Min.Equals(FVector(-5, -27, 50)) && Clearance.Last().ClearanceBox.Max.Equals(FVector(5, 27, 450)));
	};
	FTestWorld& Client = OpenClient(Server);
	Advance(2.0);
	ExpectFourSegments(Client);
	CloseWorld(Client);
	ExpectFourSegments(Restart(Server));
}
