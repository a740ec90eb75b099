/*
 * Sends travellers through hyper tubes and checks their way, speed and exit, first in one world
 * and then across a server and two clients on a bad line. FPlainTraveller repeats the rules of a
 * ride as plain arithmetic along a line, and the random test holds the game against it frame by
 * frame. The other tests build a few tubes, boosters or forks, join their ends by hand, enter at
 * one end and wait for a state in Journey() or for the fall at the exit. Ends must be joined
 * before the ride, since the pieces are placed one by one.
 */
#include "Belts.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildables/KRBuildablePipeHyperBooster.h"
#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Buildables/KRPipeHyperStart.h"
#include "Components/CapsuleComponent.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerState.h"
#include "PowerGrid.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "SetValue.h"
#include "Walkers.h"
#include "SeedOf.h"

namespace
{
	const FVector Start(0, 0, 5000);

	/**
	 * A traveller who knows only the way: straight stretches between corners, whichever way their tubes were built. He follows the rules of a journey in
	 * one distance that grows from the entrance to the far end.
	 */
	struct FPlainTraveller
	{
		// Needs a corner after the current one, so Stretch must stay below the number of corners
		// less one.
		FVector GetDirection() const { return (Corners[Stretch + 1] - Corners[Stretch]).GetSafeNormal(); }

		// Advances by one fixed step. The order matters: the distance grows by the speed from
		// before this step's drag and push, and a corner passed at the end bends the direction
		// only in the next step.
		void Step(double Seconds, const FVector& Input)
		{
			DistanceBefore = Distance;
			const FVector DirectionBefore = Direction;
			const double Pull = Input | Direction;
			// Pulling back counts only against the direction of travel, at more than 60 degrees
			// off sideways. In a step of 0.05 seconds the lower limit then falls by 50.6, so it
			// gets from 300 to -1 in six steps, and only below zero can the traveller turn round.
			if (Pull < -0.5)
			{
				MinSpeed = FMath::Max(-1.0, MinSpeed - 9.2 * 110 * Seconds);
				Speed -= 0.5 * Speed * Seconds;
				Speed -= 3.9 * (110 + 260) * Seconds;
			}
			else
			{
				// Once the pull ends, the limit jumps to 45 and then grows by 6.875 a step,
				// reaching 300 again after 38 steps. The tiny margin keeps a limit that is 45 but
				// for rounding from being set to 45 once more.
				MinSpeed = MinSpeed < 45 - 1e-6 ? 45.0 : FMath::Min(MinSpeed + 1.25 * 110 * Seconds, 300.0);
			}
			Distance += Speed * Seconds;

			// The limit applies before the push is added, so the speed ends at least one push
			// above it. On the level, drag and push balance at 2200, where 5 percent is 110.
			Speed = FMath::Max(Speed - 0.05 * Speed * Seconds, MinSpeed) + 110 * Seconds;
			// Slopes count only from 300 upwards. A climb with Z at 0.4 costs 30 in a step of 0.05
			// seconds, and a descent gains as much.
			if (Speed >= 300)
			{
				Speed = FMath::Max(Speed - Direction.Z * 1500 * Seconds, MinSpeed);
			}

			Direction = GetDirection();
			CurveSeconds -= Seconds;
			Curve = CurveSeconds > 0 ? Curve : 0.0;
			// Sharpness is the change of direction over the distance covered, which is taken as at
			// least 1 so that a standing traveller causes no division by zero. If the cosine of a
			// corner is 0.9 and the step covers 50, the curve is 0.1 / 5 = 0.02 and costs 0.8
			// percent of the speed.
			if (const double NewCurve = (1 - (Direction | DirectionBefore)) / (FMath::Max(Distance - DistanceBefore, 1.0) * 0.1); NewCurve >= Curve)
			{
				Curve = NewCurve;
				CurveSeconds = 0.05;
			}
			// The cap also keeps the limit's factor below positive: 1 - 1.1 * 0.85 = 0.065.
			const double Damping = FMath::Min(Curve * 0.4, 0.85);
			Speed -= Speed * Damping;
			MinSpeed *= 1 - 1.1 * Damping;

			// One step may pass several corners. The last stretch has no end here, so the
			// traveller runs on past the final corner.
			while (Stretch + 2 < Corners.Num() && Distance > Ends[Stretch])
			{
				++Stretch;
			}
		}

		/** A step that ends at a corner within rounding may count as before or behind it: there, the traveller goes by the tube that the game has chosen. */
		void AgreeAtCorner(int32 RiddenTube)
		{
			// The lower of the two numbers names the stretch that ends at the shared corner: for
			// tubes 3 and 4 that is Ends[3].
			if (FMath::Abs(RiddenTube - Stretch) == 1 && FMath::IsNearlyEqual(Distance, Ends[FMath::Min(RiddenTube, Stretch)], 0.05))
			{
				Stretch = RiddenTube;
			}
		}

		// Blends the places before and after the latest step, so what is seen trails the
		// simulation by up to one step. The stretch is searched from the start because Stretch
		// belongs to the end of the step, which may lie past a corner not yet seen.
		FVector GetSeenLocation(double ShareOfStep) const
		{
			const double Seen = FMath::Lerp(DistanceBefore, Distance, ShareOfStep);
			int32 Index = 0;
			while (Index + 2 < Corners.Num() && Seen > Ends[Index])
			{
				++Index;
			}
			// Measured from the end of the stretch, so the offset is negative on the way there.
			// With ends at 1000 and 2000, a seen distance of 1200 lies 800 before the second end.
			return Corners[Index + 1] + (Corners[Index + 1] - Corners[Index]).GetSafeNormal() * (Seen - Ends[Index]);
		}

		TArray<FVector> Corners;
		/** The distance from the entrance to the end of each stretch. */
		TArray<double> Ends;
		int32 Stretch = 0;
		double Distance = 0, DistanceBefore = 0, Speed = 300, MinSpeed = 300, Curve = 0, CurveSeconds = 0;
		FVector Direction = FVector::ZeroVector;
	};
}

class TubeRides : public FWalkerFixture
{
public:
	// The line conditions hold for all sockets. The destructor resets them even when an ASSERT has
	// left a test early.
	~TubeRides() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	/** Builds a straight tube, whose own direction may be the opposite one. */
	static AKRBuildablePipeHyper* PutTube(UWorld* World, const FVector& From, const FVector& To, bool bBackwards = false)
	{
		// A backward tube stands at To and its spline runs to From, so its Connection0 lies at To.
		// Callers that don't know the direction find the right end with EndAt().
		return SpawnBuilding<AKRBuildablePipeHyper>(World, TEXT("Pipes/Build_Tube"), bBackwards ? To : From,
			[&](AKRBuildablePipeHyper& Tube) { *Tube.GetMutableSplinePointData() = MakeStraightSpline(bBackwards ? From - To : To - From); });
	}

	/** Returns the tube's end at a point. */
	static UKRPipeConnectionComponentBase* EndAt(const AKRBuildablePipeHyper* Tube, const FVector& Point)
	{
		const auto GapTo = [&](const USceneComponent* End) { return FVector::DistSquared(End->GetComponentLocation(), Point); };
		return GapTo(Tube->GetConnection0()) < GapTo(Tube->GetConnection1()) ? Tube->GetConnection0() : Tube->GetConnection1();
	}

	FPlayerPipeHyperData& Journey() const { return Movement->GetPipeHyperDataRef(); }
};

TEST_F(TubeRides, RandomWaysAreRiddenByThePlainRulesWhicheverWayTheTubesWereBuilt)
{
	UWorld* const World = OpenCourse();
	FRandomStream Random(SeedOf(4711));
	for (int32 Round = 0; Round < 12; ++Round)
	{
		FPlainTraveller Model;
		Model.Corners = { Start + FVector(0, 0, 10000 + Round * 100) }; // No way down is long enough to end in the ground.
		FVector Direction = FVector::ForwardVector;
		TArray<AKRBuildablePipeHyper*> Tubes;
		for (int32 Index = 0; Index < 10; ++Index)
		{
			// The old slope is subtracted, so each tube gets a fresh one of at most 0.4 before
			// normalising, while the sideways turns add up.
			Direction =
				(Direction + FVector(Random.FRandRange(-0.5, 0.5), Random.FRandRange(-0.5, 0.5), Random.FRandRange(-0.4, 0.4) - Direction.Z)).GetSafeNormal();
			const FVector From = Model.Corners.Last();
			const double Length = Random.FRandRange(700.0, 3000.0);
			Model.Corners.Add(From + Direction * Length);
			Model.Ends.Add((Model.Ends.IsEmpty() ? 0.0 : Model.Ends.Last()) + Length);
			Tubes.Add(PutTube(World, From, Model.Corners.Last(), Random.FRand() < 0.5f));
			if (Index > 0)
			{
				EndAt(Tubes[Index], From)->SetConnection(EndAt(Tubes[Index - 1], From));
			}
		}

		// The last round ended in a fall. The model starts at 300, so no speed may be carried
		// over.
		Movement->StopMovementImmediately();
		ASSERT_TRUE(Movement->EnterPipeHyperDirect(EndAt(Tubes[0], Model.Corners[0]), 1.f));
		Model.Direction = Model.GetDirection();
		double Seconds = 0.016;
		FVector Brake = FVector::ZeroVector;
		for (int32 Frame = 0; Frame < 3000 && !Journey().mIsEjecting && Movement->IsInHyperPipe(); ++Frame)
		{
			if (Frame % 10 == 0)
			{
				// A brake lasts ten frames. The random number is drawn before the speed is looked
				// at, so each such frame uses up one number either way.
				Brake = Random.FRand() < 0.1f && Model.Speed > 1500 ? -Model.Direction.GetSafeNormal2D() : FVector::ZeroVector;
			}
			Push(Brake, DefaultStep);
			// Frame time is saved up and spent in steps of 0.05. What remains tells how far the
			// view has come between the last two steps: 0.02 left over means a share of 0.4.
			for (Seconds += DefaultStep; Seconds >= 0.05; Seconds -= 0.05)
			{
				Model.Step(0.05, Brake);
			}
			Model.AgreeAtCorner(Tubes.IndexOfByKey(Journey().mTravelingPipeHyperReal.Get()));
			if (!Journey().mIsEjecting)
			{
				ASSERT_LT(FVector::Dist(Walker->GetActorLocation(), Model.GetSeenLocation(Seconds / 0.05)), 5) << "round " << Round << ", frame " << Frame;
			}
		}
		Tick();
		Tick();
		// Ten tubes have eleven corners, so this is the last tube's direction; the fall must
		// follow its line beyond the exit.
		const FVector Way = Model.Corners.Last() - Model.Corners[9];
		EXPECT_GT(Walker->GetVelocity().GetSafeNormal() | Way.GetSafeNormal(), 0.9);
		EXPECT_TRUE(AdvanceUntil([&] { return Movement->IsFalling(); }, 5));
		EXPECT_LT(FMath::PointDistToSegment(Walker->GetActorLocation(), Model.Corners.Last(), Model.Corners.Last() + Way), 300);
	}
}

TEST_F(TubeRides, AFastTravellerIsNeverSeenGoingBackInShortTubes)
{
	UWorld* const World = OpenCourse();
	TArray<AKRBuildablePipeHyper*> Tubes;
	FVector From = Start;
	// At a speed of 5000, a step of 0.05 seconds covers 250, which is just the length of both
	// short tubes together.
	for (const double Length : { 1000.0, 120.0, 130.0, 3000.0 })
	{
		const FVector To = From + FVector(Length, 0, 0);
		Tubes.Add(PutTube(World, From, To, Tubes.Num() % 2 == 1));
		if (Tubes.Num() > 1)
		{
			EndAt(Tubes.Last(), From)->SetConnection(EndAt(Tubes.Last(1), From));
		}
		From = To;
	}
	ASSERT_TRUE(Movement->EnterPipeHyperInternal(EndAt(Tubes[0], Start), 5000.f, 0.f, 0.f));
	double Before = Start.X;
	while (Movement->IsInHyperPipe() && Walker->GetActorLocation().X < Start.X + 3000)
	{
		Tick();
		const double Here = Walker->GetActorLocation().X;
		ASSERT_GE(Here, Before - 1);
		// Allows a tenth more than the speed at entry, and 1 for rounding.
		ASSERT_LT(Here - Before, 5500 * DefaultStep + 1);
		Before = Here;
	}
	// The tubes reach to 4250, so the loop must have ended by the distance and not because he fell
	// out.
	EXPECT_TRUE(Movement->IsInHyperPipe());
}

TEST_F(TubeRides, WhatAPieceKeepsOfATravellerIsReadAsItWasWrittenAndOtherTypesAreRefused)
{
	FKRPipeHyperJunctionPipeData Route;
	Route.TravelRouteIndex = 3;
	FKRPipeHyperDynamicPipeData Written;
	Written.Value.InitializeAs<FKRPipeHyperJunctionPipeData>(Route);
	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes);
	Written.Serialize(Writer);
	FKRPipeHyperDynamicPipeData Read;
	FMemoryReader Reader(Bytes);
	Read.Serialize(Reader);
	ASSERT_NE(Read.Value.Cast<FKRPipeHyperJunctionPipeData>(), nullptr);
	EXPECT_EQ(Read.Value.Cast<FKRPipeHyperJunctionPipeData>()->TravelRouteIndex, 3);

	// Only the path of a type is written, with no value behind it. An unknown type and an existing
	// one of the wrong kind both put the reader into error, while the bare name does not. None of
	// them may leave a value in Read, which still holds the junction data in the first round.
	for (const auto& [Path, IsError] : { std::pair(FString(), false), std::pair(FString(TEXT("x")), false), std::pair(FString(TEXT("/Script/No.Type")), true),
			 std::pair(FKRPendingHyperJunctionInfo::StaticStruct()->GetPathName(), true) })
	{
		TArray<uint8> Other;
		FMemoryWriter OtherWriter(Other);
		FString Name = Path;
		OtherWriter << Name;
		FMemoryReader OtherReader(Other);
		Read.Serialize(OtherReader);
		EXPECT_EQ(OtherReader.IsError(), IsError);
		EXPECT_FALSE(Read.Value.IsValid());
	}
}

TEST_F(TubeRides, ATravellerWhoPullsBackComesOutWhereHeWentIn)
{
	UWorld* const World = OpenCourse();
	// Built backwards, so he goes in at Connection1, and the two tubes meet at the Connection0 of
	// both.
	AKRBuildablePipeHyper* const First = PutTube(World, Start, Start + FVector(1000, 0, 0), true);
	AKRBuildablePipeHyper* const Second = PutTube(World, Start + FVector(1000, 0, 0), Start + FVector(5000, 0, 0));
	First->GetConnection0()->SetConnection(Second->GetConnection0());
	ASSERT_TRUE(Movement->EnterPipeHyperDirect(First->GetConnection1(), 1.f));
	EXPECT_TRUE(AdvanceUntil([&] { return Journey().mTravelingPipeHyperReal == Second; }, 10));
	EXPECT_TRUE(AdvanceUntil(
		[&]
		{
			// Input lasts for one frame and has to be given again before each. It stops once he
			// goes back, and he must get out without further pulling.
			Walker->AddMovementInput(-FVector::ForwardVector);
			return Movement->Velocity.X < 0;
		},
		10));
	EXPECT_TRUE(AdvanceUntil([&] { return Movement->IsFalling(); }, 20));
	EXPECT_LT(Walker->GetActorLocation().X, 0);

	// He cannot enter the end that he has just left, but soon after.
	EXPECT_FALSE(Movement->EnterPipeHyperDirect(First->GetConnection1(), 1.f));
	Advance(0.6);
	EXPECT_TRUE(Movement->EnterPipeHyperDirect(First->GetConnection1(), 1.f));
}

TEST_F(TubeRides, AStepWithoutLengthDoesNotStopTheGame)
{
	// A loop that spends frame time in steps of this length would never finish with a step of
	// zero.
	SetConsoleVariable(TEXT("p.PipeHyper.SimulationStepLength"), TEXT("0"));
	const AKRBuildablePipeHyper* const Tube = PutTube(OpenCourse(), Start, Start + FVector(1000, 0, 0));
	ASSERT_TRUE(Movement->EnterPipeHyperDirect(Tube->GetConnection0(), 1.f));
	EXPECT_TRUE(AdvanceUntil([&] { return Movement->IsFalling(); }, 10));
	EXPECT_GT(Walker->GetActorLocation().X, 1000);
}

TEST_F(TubeRides, TheBodyPassesThroughWallsUntilItsTubeIsDismantled)
{
	UWorld* const World = OpenCourse();
	AKRBuildablePipeHyper* const Tube = PutTube(World, Start, Start + FVector(9000, 0, 0));
	ASSERT_TRUE(Movement->EnterPipeHyperDirect(Tube->GetConnection0(), 1.f));
	Advance(0.5);
	EXPECT_FALSE(Walker->GetActorEnableCollision());
	EXPECT_FALSE(Walker->IsFirstPerson());
	// Flying is allowed and switched on during the ride, which must not take him out of the tube.
	Walker->GetPlayerState<AKRPlayerState>()->SetFlightMode(true);
	Walker->Cheat_ToggleFly();
	EXPECT_TRUE(Walker->IsInHyperTube());

	Tube->Destroy();
	Tick();
	EXPECT_FALSE(Movement->IsInHyperPipe());
	EXPECT_TRUE(Walker->IsRagdolled());
	// The fall begins at a height of 5000. He has to land and get up before his view and collision
	// return.
	EXPECT_TRUE(AdvanceUntil([&] { return Walker->IsFirstPerson() && Walker->GetActorEnableCollision(); }, 30));
	EXPECT_LT(Feet().Z, 500);
}

TEST_F(TubeRides, OnlyChoicesForTheJunctionAheadCountAndOldOnesAreForgotten)
{
	UWorld* const World = OpenCourse();
	const auto ConnectionOf = [](AActor* Fork, const TCHAR* Name) { return FindComponent<UKRPipeConnectionComponentBase>(Fork, Name); };
	AKRBuildable* const Fork = SpawnBuilding(World, TEXT("Pipes/Build_TubeFork"), Start + FVector(3150, 0, 0));
	AKRBuildable* const Elsewhere = SpawnBuilding(World, TEXT("Pipes/Build_TubeFork"), Start + FVector(3150, 3000, 0));
	AKRBuildablePipeHyper* const Tube = PutTube(World, Start, Start + FVector(3000, 0, 0));
	UKRPipeConnectionComponentBase* const Entry = ConnectionOf(Fork, TEXT("Connection0"));
	UKRPipeConnectionComponentBase* const Straight = ConnectionOf(Fork, TEXT("Connection1"));
	UKRPipeConnectionComponentBase* const Branch = ConnectionOf(Fork, TEXT("Connection2"));
	Tube->GetConnection1()->SetConnection(Entry);
	const auto Choose = [this](UKRPipeConnectionComponentBase* ChosenEntry, UKRPipeConnectionComponentBase* Exit)
	{
		// The answer is read from the history and not from the call, so a refused choice shows as
		// whatever was there before.
		Walker->Server_UpdateHyperJunctionOutputConnection(ChosenEntry, Exit);
		return Walker->GetHyperTubeJunctionOutputConnectionFromHistory(ChosenEntry);
	};

	EXPECT_FALSE(Choose(Entry, Branch)) << "The player is not in a tube.";
	ASSERT_TRUE(Movement->EnterPipeHyperDirect(Tube->GetConnection0(), 1.f));
	EXPECT_EQ(Walker->GetPendingHyperJunctionInfo().mJunction, Fork);
	EXPECT_EQ(Walker->GetHyperTubeJunctionOutputConnectionFromHistory(Entry), Straight) << "The default is chosen for him.";
	EXPECT_FALSE(Choose(ConnectionOf(Elsewhere, TEXT("Connection0")), ConnectionOf(Elsewhere, TEXT("Connection2"))));
	EXPECT_EQ(Choose(Entry, nullptr), Straight);
	EXPECT_EQ(Choose(Entry, Branch), Branch);
	// The default was the first choice and Branch the second; the refused ones do not count. The
	// choice for Entry is still found after the 63rd and is gone with the 64th.
	for (int32 NumChoices = 3; NumChoices <= 64; ++NumChoices)
	{
		Choose(Straight, Branch);
		EXPECT_EQ(Walker->GetHyperTubeJunctionOutputConnectionFromHistory(Entry) != nullptr, NumChoices < 64) << NumChoices;
	}
	// The earlier choice has just been pushed out, so the branch must be chosen again before he
	// arrives.
	Choose(Entry, Branch);
	EXPECT_TRUE(AdvanceUntil([&] { return Movement->IsFalling(); }, 20));
	EXPECT_GT(Walker->GetActorLocation().Y, 150);
}

TEST_F(TubeRides, EachRideFollowsTheDefaultExitThatTheForkHasByThen)
{
	UWorld* const World = OpenCourse();
	AKRBuildablePipeHyperJunction* const Fork = SpawnBuilding<AKRBuildablePipeHyperJunction>(World, TEXT("Pipes/Build_TubeFork"), Start + FVector(1150, 0, 0));
	AKRBuildablePipeHyper* const Tube = PutTube(World, Start, Start + FVector(1000, 0, 0));
	UKRPipeConnectionComponentBase* const Entry = Fork->mConnection0;
	Tube->GetConnection1()->SetConnection(Entry);
	// The first exit comes back in the third ride, so a default remembered from an earlier ride
	// would be noticed.
	for (const TCHAR* const Exit : { TEXT("Connection1"), TEXT("Connection2"), TEXT("Connection1") })
	{
		// Info is a copy; the fork changes only through UpdateConnectionInfo().
		for (FKRPipeHyperJunctionConnectionInfo Info : Fork->GetConnectionInfoListForConnection(Entry))
		{
			Info.bDefaultRoute = Info.Connection->GetName() == Exit;
			Fork->UpdateConnectionInfo(Info);
		}
		ASSERT_TRUE(Movement->EnterPipeHyperDirect(Tube->GetConnection0(), 1.f));
		ASSERT_TRUE(AdvanceUntil([&] { return Journey().mIsEjecting; }, 10));
		EXPECT_EQ(Journey().mConnectionToEjectThrough->GetName(), Exit);
		ASSERT_TRUE(AdvanceUntil([&] { return Movement->IsFalling(); }, 10));
	}
}

TEST_F(TubeRides, SmallCorrectionsLeaveATravellerOnHisWayThroughAFork)
{
	UWorld* const World = OpenCourse();
	AKRBuildable* const Fork = SpawnBuilding(World, TEXT("Pipes/Build_TubeFork"), Start + FVector(1150, 0, 0));
	for (const TCHAR* const Exit : { TEXT("Connection1"), TEXT("Connection2") })
	{
		AKRBuildablePipeHyper* const Tube = PutTube(World, Start, Start + FVector(1000, 0, 0));
		UKRPipeConnectionComponentBase* const Entry = FindComponent<UKRPipeConnectionComponentBase>(Fork, TEXT("Connection0"));
		UKRPipeConnectionComponentBase* const Chosen = FindComponent<UKRPipeConnectionComponentBase>(Fork, Exit);
		Tube->GetConnection1()->SetConnection(Entry);
		ASSERT_TRUE(Movement->EnterPipeHyperDirect(Tube->GetConnection0(), 1.f));
		Walker->Server_UpdateHyperJunctionOutputConnection(Entry, Chosen);
		ASSERT_TRUE(AdvanceUntil([&] { return Journey().mTravelingPipeHyper == Fork; }, 10));
		while (!Journey().mIsEjecting)
		{
			const FVector Here = Walker->GetActorLocation();
			// Both ways through the fork begin at the same entry, so near it a place alone does
			// not tell which one he is on. A shift of about 3 in each frame must neither move him
			// to the other exit nor make him jump.
			Movement->UpdatePipeMovementDataFromCorrectionResult(Here + FVector(2, 2, 0), Movement->Velocity);
			Tick();
			ASSERT_LT(FVector::Dist(Here, Walker->GetActorLocation()), 60);
		}
		EXPECT_EQ(Journey().mConnectionToEjectThrough, Chosen);
		ASSERT_TRUE(AdvanceUntil([&] { return Movement->IsFalling(); }, 10));
		Tube->Destroy();
		Tick();
	}
}

TEST_F(TubeRides, AClientRidesThroughABoosterAndHisBranchOfAForkOverABadLine)
{
	FTestWorld& Server = OpenWorld(CourseMap);
	Control(OpenClient(Server, TEXT("?Name=Ada")));
	AKRCharacterPlayer* const AtServer = CastChecked<AKRCharacterPlayer>(Server->GetNetDriver()->ClientConnections[0]->PlayerController->GetPawn());
	const FVector Way = FVector::ForwardVector, Site(-9000, -6000, 0), Height(0, 0, 200);

	// A mouth, a tube, a booster, a tube that was built backwards, a fork, and a tube at each exit.
	AKRPipeHyperStart* const Mouth = SpawnBuilding<AKRPipeHyperStart>(Server, TEXT("Pipes/Build_TubeMouth"), Site);
	AKRBuildablePipeHyperBooster* const Booster = SpawnBuilding<AKRBuildablePipeHyperBooster>(
		Server, TEXT("Pipes/Build_TubeBooster"), Site + Height + Way * 2150);
	AKRBuildablePipeHyperJunction* const Fork = SpawnBuilding<AKRBuildablePipeHyperJunction>(Server, TEXT("Pipes/Build_TubeFork"), Site + Height + Way * 6450);
	const FVector BranchStart = Site + Height + Way * 6450 + FVector(0, 150, 0);
	AKRBuildablePipeHyper* const Tubes[] = {
		PutTube(Server, Site + Height, Site + Height + Way * 2000),
		PutTube(Server, Site + Height + Way * 2300, Site + Height + Way * 6300, true),
		PutTube(Server, Site + Height + Way * 6600, Site + Height + Way * 9000),
		PutTube(Server, BranchStart, BranchStart + FVector(0, 4000, 0)),
	};
	UKRPipeConnectionComponentBase* const Branch = FindComponent<UKRPipeConnectionComponentBase>(Fork, TEXT("Connection2"));
	Mouth->mConnection0->SetConnection(Tubes[0]->GetConnection0());
	Tubes[0]->GetConnection1()->SetConnection(Booster->mConnection0);
	// This tube runs from 6300 back to 2300, so its Connection1 is the end at the booster.
	Booster->mConnection1->SetConnection(Tubes[1]->GetConnection1());
	Tubes[1]->GetConnection0()->SetConnection(Fork->mConnection0);
	Fork->mConnection1->SetConnection(Tubes[2]->GetConnection0());
	Branch->SetConnection(Tubes[3]->GetConnection0());
	Wire(SpawnPowerSource(Server, Site + FVector(2150, 500, 0), 100.f), Booster);
	Place(AtServer, Site - Way * 400);

	FTestWorld& Watcher = OpenClient(Server, TEXT("?Name=Bo"));
	Advance(6.0, 0.1f);
	AKRCharacterPlayer* AtWatcher = nullptr;
	for (TActorIterator<AKRCharacterPlayer> It(Watcher); It; ++It)
	{
		// Besides the watcher's own body there is only Ada's, so the one that is not controlled
		// locally is hers.
		AtWatcher = It->IsLocallyControlled() ? AtWatcher : *It;
	}
	ASSERT_TRUE(AtWatcher);
	// The line turns bad only after both clients have joined and settled, so that joining is no
	// part of the test.
	NetSockets::SetLocalConditions({ .Delay = 0.08, .Jitter = 0.04, .Loss = 0.05, .Seed = SeedOf(1) });
	// A reference to the client's own counter, set to zero so that only corrections from the ride
	// count.
	int32& Corrections = Movement->GetPredictionData_Client_Character()->NumCorrections;
	Corrections = 0;

	// The server starts the ride, and the client has to learn of it over the line.
	ASSERT_TRUE(AtServer->GetKRMovementComponent()->EnterPipeHyper(Mouth));
	ASSERT_TRUE(AdvanceUntil([&] { return Movement->IsInHyperPipe(); }, 2));
	double LargestGap = 0, LargestWatchedGap = 0;
	bool bHasChosen = false;
	int32 NumWatchedFrames = 0; // since the watcher has heard of the ride
	for (int32 Frame = 0; Frame < 1000 && AtServer->IsInHyperTube(); ++Frame)
	{
		// The server rarely sends what is behind a player.
		const APawn* const Onlooker = Watcher.GetPlayer()->GetPawn();
		Watcher.GetPlayer()->SetControlRotation((AtWatcher->GetActorLocation() - Onlooker->GetActorLocation()).Rotation());
		Tick();
		// The choice is made on the client as soon as it knows of the fork, and only once. It has
		// to reach the server before the traveller does.
		if (const FKRPendingHyperJunctionInfo Ahead = Walker->GetPendingHyperJunctionInfo(); Ahead.mJunction && !bHasChosen)
		{
			for (const FKRPipeHyperJunctionConnectionInfo& Exit : Ahead.mAvailableOutputConnections)
			{
				if (Exit.Connection->GetName() == TEXT("Connection2"))
				{
					Walker->Server_UpdateHyperJunctionOutputConnection(Ahead.mConnectionEnteredThrough, Exit.Connection);
					bHasChosen = true;
				}
			}
		}
		// The first frames are left out, as the client enters later than the server.
		if (AtServer->IsInHyperTube() && Frame > 30)
		{
			const double Speed = AtServer->GetVelocity().Size();
			// Dividing by the speed turns the gap into seconds: 800 apart at a speed of 2000 is
			// 0.4.
			LargestGap = FMath::Max(LargestGap, FVector::Dist(Walker->GetActorLocation(), AtServer->GetActorLocation()) / Speed);
			if (AtWatcher->IsInHyperTube() && ++NumWatchedFrames > 30)
			{
				LargestWatchedGap = FMath::Max(LargestWatchedGap, FVector::Dist(AtWatcher->GetActorLocation(), AtServer->GetActorLocation()) / Speed);
			}
		}
	}
	EXPECT_TRUE(bHasChosen);
	EXPECT_GT(AtServer->GetActorLocation().Y, BranchStart.Y + 4000);
	EXPECT_GT(AtServer->GetVelocity().Size(), 1300) << "The booster has pushed him.";
	EXPECT_LT(LargestGap, 0.8) << "The two machines are never apart by many more seconds than the line delays.";
	EXPECT_LT(LargestWatchedGap, 0.8);
	EXPECT_LT(Corrections, 20);
	Advance(3.0);
	EXPECT_FALSE(Movement->IsInHyperPipe());
	EXPECT_LT(FVector::Dist(Walker->GetActorLocation(), AtServer->GetActorLocation()), 5);
	EXPECT_LT(FVector::Dist(AtWatcher->GetActorLocation(), AtServer->GetActorLocation()), 5);
}

TEST_F(TubeRides, ARiderWhoLeavesTheGameRidesOnToTheEndAndLetsTheBoosterRest)
{
	FTestWorld& World = OpenWorld(CourseMap);
	const FVector Site(-9000, -6000, 200);
	AKRBuildablePipeHyperBooster* const Booster = SpawnBuilding<AKRBuildablePipeHyperBooster>(
		World, TEXT("Pipes/Build_TubeBooster"), Site + FVector(1150, 0, 0));
	AKRBuildablePipeHyper* const First = PutTube(World, Site, Site + FVector(1000, 0, 0));
	AKRBuildablePipeHyper* const Second = PutTube(World, Site + FVector(1300, 0, 0), Site + FVector(4000, 0, 0));
	First->GetConnection1()->SetConnection(Booster->mConnection0);
	Booster->mConnection1->SetConnection(Second->GetConnection0());
	Wire(SpawnPowerSource(World, Site + FVector(1150, 500, 0), 100.f), Booster);
	APlayerController* const Player = World.Join(TEXT("?Name=Ada"));
	AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(Player->GetPawn());
	Advance(2.0);
	// Read when the booster is wired and nobody rides, as the value it must come back to.
	const float Rest = Booster->GetPowerInfo()->GetTargetConsumption();

	ASSERT_TRUE(Body->GetKRMovementComponent()->EnterPipeHyperDirect(First->GetConnection0(), 1.f));
	// The player goes while his body is in the first tube. The body must stay in the world and
	// ride on, for the booster is released only when it has passed.
	World.Leave(Player);
	ASSERT_TRUE(AdvanceUntil([&] { return Body->GetKRMovementComponent()->GetPipeHyperDataRef().mTravelingPipeHyperReal == Booster; }, 10));
	ASSERT_TRUE(AdvanceUntil([&] { return Body->GetCharacterMovement()->IsMovingOnGround(); }, 20));
	EXPECT_GT(Body->GetActorLocation().X, Site.X + 4000);
	Advance(0.5);
	EXPECT_EQ(Booster->GetPowerInfo()->GetTargetConsumption(), Rest);
}
