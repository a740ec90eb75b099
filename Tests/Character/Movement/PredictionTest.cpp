/*
 * Plays one walker on three machines and checks that they agree on where he is, with few or no
 * corrections by the server. Tests steer Walker on his own client, then compare him with AtServer
 * and AtWatcher, the copies of him on the server and on the second client. NetSockets sets delay,
 * jitter and loss for the line. Later tests forge moves or change the client's state, to see what
 * the server accepts. Positions are compared after a pause, since a moving client runs ahead of
 * the server.
 */
#include "Belts.h"
#include "Buildables/KRBuildableLadder.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerState.h"
#include "SeedOf.h"
#include "Views.h"
#include "Walkers.h"

#include <limits>

/** A server, the client that controls the walker, and a client that watches. */
class Prediction : public FWalkerFixture
{
public:
	// The order matters: with a single client connected, connection 0 is surely the walker's. The
	// watcher joins second and becomes connection 1, on which other tests rely.
	void SetUp() override
	{
		Server = &OpenWorld(CourseMap);
		Control(OpenClient(*Server, TEXT("?Name=Ada")));
		AtServer = CastChecked<AKRCharacterPlayer>((*Server)->GetNetDriver()->ClientConnections[0]->PlayerController->GetPawn());
		Place(AtServer, FVector(-500, StepsLane, 0));

		FTestWorld& Watcher = OpenClient(*Server, TEXT("?Name=Bo"));
		Advance(2.0);
		for (TActorIterator<AKRCharacterPlayer> It(Watcher); It; ++It)
		{
			// The watcher's world holds two players. The one it does not control itself is the
			// copy of the walker.
			AtWatcher = It->IsLocallyControlled() ? AtWatcher : *It;
		}
		ASSERT_TRUE(AtWatcher);
		// Joining and being placed may have cost corrections, and these must not count against the
		// test.
		Corrections() = 0;
	}

	// The line conditions are not tied to one world, so they would carry over into the next test.
	void TearDown() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	// Returns a reference into the client's prediction data, so that a test can also set the count
	// back to 0.
	int32& Corrections() { return Movement->GetPredictionData_Client_Character()->NumCorrections; }

	/** Runs a minute of laps: up and down the steps, a sprint, a slide with a jump out of it, and a crouched walk. */
	void RunCourse(float Step)
	{
		for (int32 Lap = 0; Lap < 5; ++Lap)
		{
			Look(0);
			Push(FVector::ForwardVector, 4.0, Step);
			Walker->Jump();
			Push(FVector::ForwardVector, 1.4, Step);

			Look(180);
			Sprint(true);
			Push(-FVector::ForwardVector, 2.0, Step);
			Walker->Crouch();
			Push(-FVector::ForwardVector, 0.4, Step);
			EXPECT_TRUE(Walker->IsSliding());
			Walker->Jump();
			Push(-FVector::ForwardVector, 2.2, Step);
			Sprint(false);
			Push(FVector::ForwardVector, 1.0, Step);
			Walker->UnCrouch();
			Push(FVector::ForwardVector, 1.0, Step);
			// Walks back to X = -500 at 500 cm/s, so that the laps do not drift apart. From X =
			// 250 that is 750 / 500 = 1.5 seconds backwards.
			Push(FVector::ForwardVector * FMath::Sign(-500 - Feet().X), FMath::Abs(-500 - Feet().X) / 500, Step);
		}
		Advance(2.0, Step);
	}

	void ExpectAllAgree()
	{
		EXPECT_LT(FVector::Dist(Walker->GetActorLocation(), AtServer->GetActorLocation()), 2.0);
		EXPECT_LT(FVector::Dist(AtWatcher->GetActorLocation(), AtServer->GetActorLocation()), 2.0);
	}

	/** Sprints over open ground, fast enough for a slide. */
	void TakeRunUp()
	{
		// He is placed on the server, which has the last word on his position; the pause lets his
		// client follow.
		Place(AtServer, FVector(-5000, 0, 0));
		Advance(1.0);
		Sprint(true);
		Push(FVector::ForwardVector, 1.0);
	}

	/** Returns a line on which the moves of two frames may arrive at once, but none overtakes another: one that is overtaken counts as lost. */
	static FNetLineConditions LineInOrder() { return { .Delay = 0.05, .Jitter = 0.9 * DefaultStep, .Seed = SeedOf(1) }; }

	/** Sends a forged move to the server: full input along X. */
	void Forge(double TimeStamp, float DeltaTime, double Acceleration = 2048.0, uint8 Flags = 0)
	{
		// The move is handed straight to the server's character, past the client and the line, so
		// it can hold values that an honest client would not send.
		FCharacterNetworkMoveData Move;
		Move.TimeStamp = TimeStamp;
		Move.DeltaTime = DeltaTime;
		Move.Acceleration = FVector(Acceleration, 0, 0);
		Move.CompressedMoveFlags = Flags;
		AtServer->ServerMove({ Move }, FCharacterMoveResult());
	}

	FTestWorld* Server = nullptr;
	AKRCharacterPlayer* AtServer = nullptr;
	AKRCharacterPlayer* AtWatcher = nullptr;
};

TEST_F(Prediction, WhoTurnsRoundSeesTheOthersWhereTheyAre)
{
	APlayerController* const Watcher = AtWatcher->GetWorld()->GetFirstPlayerController();
	Place(AtServer, Watcher->GetPawn()->GetActorLocation() + FVector(500, 0, 0));
	for (int32 Turn = 0; Turn < 5; ++Turn)
	{
		const FVector Side(0, Turn % 2 ? -1 : 1, 0);
		Watcher->SetControlRotation(FRotator(0, 180, 0));
		Push(Side, 1.0 + 0.1 * Turn);
		Push(-Side, 0.4);
		Watcher->SetControlRotation(FRotator::ZeroRotator);
		Advance(0.2);
		EXPECT_LT(FVector::Dist(AtWatcher->GetActorLocation(), AtServer->GetActorLocation()), 2.0) << Turn;
	}
}

TEST_F(Prediction, WhoLooksAwayHearsAtOnceThatSomebodyFallsOverAndGetsUp)
{
	APlayerController* const Watcher = AtWatcher->GetWorld()->GetFirstPlayerController();
	Place(AtServer, Watcher->GetPawn()->GetActorLocation() + FVector(500, 0, 0));
	Watcher->SetControlRotation(FRotator(0, 180, 0));
	for (const bool bIsLimp : { true, false, true, false })
	{
		// The long pause lets updates for the unseen walker become rare. The fall must not wait
		// for the next of them, but has to arrive within 0.2 seconds.
		Advance(1.1);
		AtServer->RagdollCharacter(bIsLimp);
		Advance(0.2);
		EXPECT_EQ(AtWatcher->IsRagdolled(), bIsLimp);
	}
}

TEST_F(Prediction, APerfectLineNeedsNoCorrection)
{
	RunCourse(DefaultStep);
	ExpectAllAgree();
	EXPECT_EQ(Corrections(), 0);
}

TEST_F(Prediction, CombinedMovesNeedNoCorrection)
{
	// At 150 frames a second the client joins several frames into one move. The jump must not be
	// lost or shifted by that.
	constexpr float Step = 1.f / 150.f;
	Push(FVector::ForwardVector, 4.0, Step);
	Walker->Jump();
	Push(FVector(1, 0.2, 0), 1.5, Step);
	Advance(1.0, Step);
	ExpectAllAgree();
	EXPECT_EQ(Corrections(), 0);
}

TEST_F(Prediction, ALineWithDelayAndLossNeedsFew)
{
	NetSockets::SetLocalConditions({ .Delay = 0.08, .Jitter = 0.04, .Loss = 0.1, .Duplicates = 0.02, .Seed = SeedOf(1) });
	RunCourse(DefaultStep);
	ExpectAllAgree();
	EXPECT_LE(Corrections(), 20);
}

TEST_F(Prediction, AWalkerCrouchesAndRisesOnBothMachinesWhileSomebodyFallsOnHisHead)
{
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.04, .Loss = 0.1, .Seed = SeedOf(1) });
	// Connection 1 is the watcher, so the character dropped onto the walker belongs to a real
	// player.
	ACharacter* const Rider = (*Server)->GetNetDriver()->ClientConnections[1]->PlayerController->GetCharacter();
	FRandomStream Random(SeedOf(1));
	for (int32 Round = 0; Round < 60; ++Round)
	{
		Place(Rider, FVector(AtServer->GetActorLocation().X, StepsLane, Random.FRandRange(100.f, 230.f)));
		Advance(Random.FRandRange(0.f, 0.5f));
		// Up to five changes in quick succession let crouching and rising overtake their own
		// confirmation, with a head room that depends on where the rider is just then.
		for (int32 Change = Random.RandRange(1, 5); Change > 0; --Change)
		{
			Random.RandHelper(2) ? Walker->Crouch() : Walker->UnCrouch();
			Advance(Random.FRandRange(0.f, 0.4f));
		}
		Advance(1.0);
		// Either posture is fine, as the rider may keep him from rising. What counts is that both
		// machines came to the same one.
		EXPECT_EQ(Walker->bIsCrouched, AtServer->bIsCrouched) << "round " << Round;
	}
}

TEST_F(Prediction, AWatcherSeesASmoothSlideInThirdPerson)
{
	// The watcher turns to the walker, because the server rarely sends what is behind a player.
	AtWatcher->GetWorld()->GetFirstPlayerController()->SetControlRotation(FRotator(0, 180, 0));
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.04, .Loss = 0.1, .Seed = SeedOf(1) });
	TakeRunUp();
	int32 NumUnevenSteps = 0;
	for (int32 Frame = 0; Frame < 60; ++Frame)
	{
		const double Before = AtWatcher->GetMesh3P()->GetComponentLocation().X;
		Push(FVector::ForwardVector, DefaultStep);
		// A step between 5 and 55 cm counts as even. A stall or a jump backwards does not.
		NumUnevenSteps += !FMath::IsNearlyEqual(AtWatcher->GetMesh3P()->GetComponentLocation().X - Before, 30, 25);
	}
	EXPECT_LE(NumUnevenSteps, 3); // After several lost updates in a row, the next one sets him back by more than MaxSmoothNetUpdateDist.

	// Without a loss, the feet stay on the ground while the body crouches, slides and rises.
	NetSockets::SetLocalConditions(LineInOrder());
	Push(FVector::ForwardVector, 0.3); // The next update makes up for those that were lost last.
	for (int32 Frame = 0; Frame < 90; ++Frame)
	{
		Frame == 0 ? Walker->Crouch() : Frame == 50 ? Walker->UnCrouch() : void();
		Push(FVector::ForwardVector, DefaultStep);
		// Only frames 30 to 40 must show the slide. Before that the news may still be on its way,
		// and later the slide may already have run out.
		EXPECT_TRUE(AtWatcher->IsSliding() || Frame < 30 || Frame > 40) << "frame " << Frame;
		EXPECT_NEAR(AtWatcher->GetMesh3P()->GetComponentLocation().Z, 2, 5) << "frame " << Frame;
	}

	// The watcher's copy must refuse first person, which is meant for the player's own machine.
	AtWatcher->SetCameraMode(ECameraMode::ECM_FirstPerson);
	EXPECT_EQ(AtWatcher->GetCameraMode(), ECameraMode::ECM_ThirdPerson);
	EXPECT_TRUE(Walker->IsFirstPerson());
}

TEST_F(Prediction, HisFeetStayOnTheGroundForEverybodyHoweverHastilyASliderRisesAndCrouches)
{
	AtWatcher->GetWorld()->GetFirstPlayerController()->SetControlRotation(FRotator(0, 180, 0));
	NetSockets::SetLocalConditions(LineInOrder());
	FRandomStream Random(SeedOf(1));
	for (int32 Round = 0; Round < 10; ++Round)
	{
		// The round before may have ended in a crouch, which would spoil the run-up.
		Walker->UnCrouch();
		TakeRunUp();
		for (int32 Frame = 0; Frame < 30; ++Frame)
		{
			// He crouches in five of six draws, so that short attempts to rise keep interrupting
			// the slide.
			Random.RandHelper(6) ? Walker->Crouch() : Walker->UnCrouch();
			Push(FVector::ForwardVector, DefaultStep);
			EXPECT_NEAR(AtWatcher->GetMesh3P()->GetComponentLocation().Z, 2, 5) << "round " << Round << ", frame " << Frame;
			EXPECT_NEAR(Walker->GetMesh3P()->GetComponentLocation().Z, 2, 5) << "round " << Round << ", frame " << Frame;
		}
	}
}

TEST_F(Prediction, ANewcomerSeesAPlayerWhoCannotRiseFromHisSlideOnTheGround)
{
	Place(AtServer, FVector(0, CeilingLane, 0));
	Advance(1.0);
	Sprint(true);
	Push(FVector::ForwardVector, 0.9);
	Walker->Crouch();
	Push(FVector::ForwardVector, 0.8);
	Advance(1.0);
	// He is out of speed but has a ceiling above him, so he stays low. The newcomer never saw the
	// slide and has to place the mesh from the state alone.
	ASSERT_TRUE(AtServer->IsUnslidePending());
	const FTestWorld& Newcomer = OpenClient(*Server, TEXT("?Name=Cleo"));
	Advance(2.0);
	EXPECT_NEAR(CastChecked<AKRCharacterPlayer>(FindOnClient(Newcomer, AtServer))->GetMesh3P()->GetComponentLocation().Z, 2, 1);
}

TEST_F(Prediction, ALaunchOnTheServerIsReplayedWithoutLosingTheInput)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	Push(-FVector::ForwardVector, 0.5);
	// With both flags false the launch adds to his velocity. The client can't foresee it, so
	// exactly one correction is due, after which it replays its pending moves with their input.
	AtServer->LaunchCharacter(FVector(0, -500, 800), false, false);
	Push(-FVector::ForwardVector, 3.0);
	Advance(1.0);
	ExpectAllAgree();
	EXPECT_LT(Feet().Y, StepsLane - 300);
	EXPECT_EQ(Corrections(), 1);
}

TEST_F(Prediction, ACorrectionFromBeforeASlideLeavesItsCapsuleAndItsViewAlone)
{
	NetSockets::SetLocalConditions({ .Delay = 0.15 });
	TakeRunUp();
	// A shift on the server alone makes a correction certain. Over the delayed line it refers to a
	// move from before the slide, but arrives when he is already sliding.
	AtServer->AddActorWorldOffset(FVector(0, 20, 0));
	Walker->Crouch();
	for (int32 Frame = 0; Frame < 18; ++Frame)
	{
		const double Before = Walker->GetCameraComponentWorldLocation().Z;
		Push(FVector::ForwardVector, DefaultStep);
		// While he goes down the camera may only sink. A rise of more than 1 cm would show that
		// the correction stood him up for a moment.
		EXPECT_LT(Walker->GetCameraComponentWorldLocation().Z, Before + 1.0) << "frame " << Frame;
	}
	ASSERT_TRUE(Walker->IsSliding());
	// The shift of 20 has arrived, so the correction was really applied and the low capsule did
	// not last merely for want of one.
	EXPECT_NEAR(Feet().Y, 20, 1);
	EXPECT_EQ(Walker->GetSimpleCollisionHalfHeight(), 40);
}

TEST_F(Prediction, ACorrectionFromBeforeASlideLeavesHimDownWhoCannotRiseFromIt)
{
	NetSockets::SetLocalConditions({ .Delay = 0.3 });
	Place(AtServer, FVector(0, CeilingLane, 0));
	Advance(2.0);
	Sprint(true);
	// The time is tuned so that the slide starts and ends beneath the ceiling. Replaying the old
	// moves must not raise his capsule there.
	Push(FVector::ForwardVector, 1.23);
	AtServer->AddActorWorldOffset(FVector(0, 20, 0));
	Walker->Crouch();
	Push(FVector::ForwardVector, 4 * DefaultStep);
	Sprint(false);
	Push(FVector::ForwardVector, DefaultStep);
	ASSERT_TRUE(Walker->IsUnslidePending());
	Push(FVector::ForwardVector, 1.0);
	EXPECT_NEAR(Feet().Y, CeilingLane + 20, 1);
	EXPECT_EQ(Walker->GetSimpleCollisionHalfHeight(), 40);
	EXPECT_LE(Corrections(), 4);
}

TEST_F(Prediction, TheSlideOfAClientThatFallsSilentEnds)
{
	TakeRunUp();
	Walker->Crouch();
	Push(FVector::ForwardVector, 0.3);
	ASSERT_TRUE(AtServer->IsSliding());
	// No packet arrives any more, so the server gets no moves that could end the slide and has to
	// end it by itself.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(1.5);
	EXPECT_FALSE(AtServer->IsSliding());
	EXPECT_TRUE(AtServer->GetVelocity().IsZero());
}

TEST_F(Prediction, TheSlideOfAPlayerWhoLeavesEnds)
{
	TakeRunUp();
	Walker->Crouch();
	Push(FVector::ForwardVector, 0.3);
	ASSERT_TRUE(AtServer->IsSliding());
	AtServer->GetController()->UnPossess();
	Advance(1.0);
	EXPECT_FALSE(AtServer->IsSliding());
}

TEST_F(Prediction, CombinedMovesOntoABeltNeedNoCorrection)
{
	constexpr float Step = 1.f / 150.f;
	SpawnBeltRun(*Server, MediumBelt, FVector(-9000, -5000, 100), { 5000.f });
	Place(AtServer, FVector(-8800, -5000, 200));
	Advance(3.0);
	// Being placed and caught by the belt is not part of the test.
	Corrections() = 0;

	// The belt carries only in its middle. These crossings start and end the ride at every phase of combining.
	for (int32 Crossing = 0; Crossing < 6; ++Crossing)
	{
		const double Side = Crossing % 2 ? -1.0 : 1.0;
		// Side makes the distance positive in both directions: at Y = -5050 with Side -1 it is 50.
		// The limit of 600 frames ends the loop if he is stuck.
		for (int32 Frame = 0; Frame < 600 && (Feet().Y + 5000) * Side < 73; ++Frame)
		{
			Push(FVector(0, 0.2 * Side, 0), Step, Step);
		}
		// Each pause is one frame longer than the last, which shifts the next crossing against the
		// rhythm of combining.
		Advance(0.2 + Crossing * Step, Step);
	}
	// He started at -8800, so the belt must have carried him more than 1800; otherwise the lack of
	// corrections would prove little.
	EXPECT_GT(Feet().X, -7000);
	EXPECT_EQ(Corrections(), 0);
}

TEST_F(Prediction, AClientClimbsALadderOverASlowLine)
{
	SpawnBuilding<AKRBuildableLadder>(
		*Server, TEXT("Buildables/Build_Ladder"), FVector(1000, TowerLane, 0), [](AKRBuildableLadder& Built) { Built.SetNumSegments(4); });
	Place(AtServer, FVector(800, TowerLane, 0));
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Loss = 0.05, .Seed = SeedOf(1) });
	Advance(2.0);
	Push(FVector::ForwardVector, 3.0);
	Advance(1.5);
	ExpectAllAgree();
	EXPECT_NEAR(Feet().Z, 402, 1);
}

TEST_F(Prediction, TheServerKnowsTheViewPointButDoesNotBelieveADistantOne)
{
	Walker->ToggleCameraMode();
	Look(90);
	Advance(2.0);
	EXPECT_GT(FVector::Dist(AtServer->GetPawnViewLocation(), AtServer->GetActorLocation()), 250);
	EXPECT_LT(FVector::Dist(AtServer->GetPawnViewLocation(), Walker->GetPawnViewLocation()), 2);

	// The claimed point is thousands of centimetres away, so the server falls back to a view near
	// the character.
	AtServer->GetController<APlayerController>()->ServerUpdateCamera(FVector(9000, 9000, 0), 0);
	EXPECT_LT(FVector::Dist(AtServer->GetPawnViewLocation(), AtServer->GetActorLocation()), 100);
}

TEST_F(Prediction, TheServerSoonKnowsAViewWhoseLastReportWasLost)
{
	Advance(0.5);
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	// The only report of this turn falls into the one frame in which everything is lost. The view
	// then stays still, so the client has to repeat it without a new change.
	Look(90);
	Tick();
	NetSockets::SetLocalConditions({});
	Advance(0.2);

	FVector Location;
	FRotator Rotation;
	AtServer->GetController()->GetPlayerViewPoint(Location, Rotation);
	EXPECT_NEAR(Rotation.Yaw, 90.0, 0.1);
}

TEST_F(Prediction, AClientThatClaimsToBeElsewhereOrFasterIsPutBack)
{
	const FVector Start = AtServer->GetActorLocation();
	Walker->SetActorLocation(Start + FVector(0, -3000, 0));
	Advance(1.0);
	EXPECT_LT(FVector::Dist(Walker->GetActorLocation(), Start), 2);

	Movement->MaxWalkSpeed = 5000.f;
	// The client now walks faster and lets its time run three times as fast. Neither may gain him
	// ground on the server.
	Walker->CustomTimeDilation = 3.f;
	Push(-FVector::ForwardVector, 4.0);
	Walker->CustomTimeDilation = 1.f;
	Advance(1.0);
	ExpectAllAgree();
	// Four seconds at the honest 500 make 2000; the extra half second is the tolerance.
	EXPECT_LT(FVector::Dist(AtServer->GetActorLocation(), Start), 500 * 4.5);
}

TEST_F(Prediction, ForgedMovesGoNoFurtherThanHonestOnes)
{
	constexpr double NaN = std::numeric_limits<double>::quiet_NaN(), Infinity = std::numeric_limits<double>::infinity();
	const FVector Start = AtServer->GetActorLocation();
	// One field is bad at a time: a time stamp that is already old, then ones that are not finite,
	// then the duration and the acceleration. None may move him at all.
	Forge(0.5, 0.1f);
	Forge(NaN, 0.1f);
	Forge(Infinity, 0.1f);
	Forge(1000, float(NaN));
	Forge(1000, -1.f);
	Forge(1000, 0.1f, NaN);
	EXPECT_EQ(AtServer->GetActorLocation(), Start);

	for (int32 Index = 0; Index < 1000; ++Index)
	{
		// The time stamps rise, so the moves count as new, but no time passes on the server
		// between them. All thousand together may bring at most 250 cm.
		Forge(2000 + Index, 1e9f, 1e15);
	}
	EXPECT_NEAR(AtServer->GetActorLocation().X - Start.X, 125, 125);

	// The client's own moves now count as old, so it is as good as silent. That does not let it hang in the air.
	Place(AtServer, FVector(-500, 0, 1000));
	Advance(3.0);
	EXPECT_TRUE(AtServer->GetCharacterMovement()->IsMovingOnGround());
}

TEST_F(Prediction, ForgedSlideJumpsInWaterDoNotAddUp)
{
	Place(AtServer, FVector(1000, 8000, -300));
	Advance(1.0);
	ASSERT_TRUE(AtServer->GetCharacterMovement()->IsSwimming());
	for (int32 Index = 0; Index < 100; ++Index)
	{
		// Each move claims a jump out of a slide. If the server granted the boost every time, a
		// hundred would add up within a tenth of a second of claimed time.
		Forge(1000 + Index, 0.001f, 2048.0, uint8(FSavedMove_Character::FLAG_JumpPressed) | FSavedMove_KRMovement::FLAG_Sliding);
	}
	EXPECT_LT(AtServer->GetVelocity().Size2D(), 500);
}

TEST_F(Prediction, FlightNeedsTheRule)
{
	Walker->Server_CheatFly();
	// The client puts itself into flight. Without the rule the server must bring it down again,
	// although the jump key is held.
	Movement->SetMovementMode(MOVE_Flying);
	Movement->mIsPressingJump = true;
	Advance(1.0);
	EXPECT_TRUE(Movement->IsMovingOnGround());
	EXPECT_LT(AtServer->GetActorLocation().Z, 100);

	AtServer->GetPlayerState<AKRPlayerState>()->SetFlightMode(true);
	Advance(2.0);
	// The jump key is still held from above, so he rises as soon as he flies. After its release he
	// has to hover, not fall.
	Walker->Cheat_ToggleFly();
	Advance(0.5);
	Movement->mIsPressingJump = false;
	Advance(0.5);
	EXPECT_TRUE(Movement->IsFlying());
	EXPECT_GT(Feet().Z, 500);

	// A landing request for somebody else changes nothing.
	AtServer->GetKRMovementComponent()->Server_LandSafelyFromFlyingState(AtWatcher);
	Advance(0.5);
	EXPECT_TRUE(AtServer->GetCharacterMovement()->IsFlying());

	AtServer->GetPlayerState<AKRPlayerState>()->SetFlightMode(false);
	// No frame passes in between: taking the rule away ends the flight at once.
	EXPECT_TRUE(AtServer->GetCharacterMovement()->IsFalling());
}

TEST_F(Prediction, AMissingJunctionIsForgivenButAHookThatIsNotFiniteIsNot)
{
	const UNetDriver* const Driver = (*Server)->GetNetDriver();
	// Null arguments count as an honest mistake, so the connection stays. The finite hook location
	// after it shows that calls still get through.
	Walker->Server_UpdateHyperJunctionOutputConnection(nullptr, nullptr);
	Movement->SetHookLocation(FVector(1, 2, 3));
	Advance(1.0);
	EXPECT_EQ(AtServer->GetKRMovementComponent()->GetHookLocation(), FVector(1, 2, 3));
	EXPECT_EQ(Driver->ClientConnections.Num(), 2);

	Movement->SetHookLocation(FVector(std::numeric_limits<double>::infinity(), 0, 0));
	Advance(1.0);
	// A location that is not finite costs the client its connection; only the watcher remains.
	EXPECT_EQ(Driver->ClientConnections.Num(), 1);
}

TEST_F(Prediction, ABlockThatAppearsOverAWalkerLeavesHimAtOnePlaceOnAllMachinesAndFreeToGo)
{
	const FVector Site(-5000, 0, 0);
	for (const FNetLineConditions& Line : { FNetLineConditions(), FNetLineConditions{ .Delay = 0.08, .Jitter = 0.04, .Loss = 0.1 } })
	{
		NetSockets::SetLocalConditions(Line);
		for (const double Height : { 60.0, 120.0, 180.0, 240.0 })
		{
			SCOPED_TRACE(Height);
			Place(AtServer, Site);
			Advance(1.0);
			// Placing him back at the site is a correction of its own and must not count for the
			// block.
			Corrections() = 0;
			AKRBuildable* const Block = SpawnBuilding(*Server, TEXT("Architecture/Build_SolidBlock"), Site + FVector(60, 40, Height));
			Push(FVector::ForwardVector, 0.3);
			Advance(2.0);
			ExpectAllAgree();
			// He may be pushed aside or onto the block, but not down into the ground.
			EXPECT_GT(AtServer->GetActorLocation().Z, 80.0);
			EXPECT_LE(Corrections(), 10);

			const FVector Before = AtServer->GetActorLocation();
			// Walks straight away from the middle of the block. At 500 cm/s, 2.5 seconds would
			// give 1250, so 900 leaves room for a slow start.
			Push((Before - Block->GetActorLocation()).GetSafeNormal2D(), 2.5);
			Advance(1.5);
			ExpectAllAgree();
			EXPECT_GT(FVector::Dist2D(AtServer->GetActorLocation(), Before), 900.0);
			IKRDismantleInterface::Execute_Dismantle(Block);
			Advance(1.0);
		}
	}
}

TEST_F(Prediction, AWalkerWhoIsOnlyStuckAtHisClientGoesOnStandingThere)
{
	const FVector Site(-5000, 0, 0);
	// Leaves half a centimetre between the capsule and a block that reaches 50 from its centre.
	const double Beside = Walker->GetSimpleCollisionRadius() + 50.5;
	const auto PutWall = [](UWorld* World, const FVector& Center)
	{ World->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(Center + FVector(0, 0, 50))); };
	Place(AtServer, Site);
	Advance(1.0);
	for (UWorld* const World : { Server->Get(), Walker->GetWorld() })
	{
		PutWall(World, Site + FVector(0, Beside, 0));
	}
	PutWall(*Server, Site - FVector(0, Beside, 0));
	// This wall is 1.5 closer than the server's: for such a block the gap of 0.5 becomes an
	// overlap of 1. Only the client is stuck, and it must go on standing there without disagreeing
	// with the server.
	PutWall(Walker->GetWorld(), Site - FVector(0, Beside - 1.5, 0)); // A truck may also lie there a little differently.
	Corrections() = 0;
	Advance(1.0);
	ExpectAllAgree();
	EXPECT_TRUE(Movement->IsMovingOnGround());
	EXPECT_EQ(Corrections(), 0);
}
