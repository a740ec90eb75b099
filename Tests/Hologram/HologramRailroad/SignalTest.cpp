/*
 * Checks where the hologram of a signal lands on a railroad, which way it faces, and what building
 * it does to the tracks, trains and signals already there. The tests lay tracks on the server,
 * replicate them and aim from Ada's client; most then compare the client's hologram with the
 * answer of the server. Places are X offsets from the site, because the lines run east from it.
 * Tracks must be replicated before the aim, as the client snaps to its own copies of them.
 */
#include "RailBuilders.h"
#include "Trains.h"

namespace
{
	constexpr const TCHAR* LampRecipe = TEXT("Railroad/Recipe_GuardLamp");

	class Signals : public FRailBuilders
	{
	public:
		/** Aims at a point of the track that runs east from the site. */
		void AimAtOffset(double Offset)
		{
			const FVector Target = Site + FVector(Offset, -290, 30);
			Ada.Gun->AimAt(Target, Target + FVector(0, -500, 200));
		}

		UKRRailroadTrackConnectionComponent* GetGuarded(const AKRBuildableRailroadSignal* Signal) { return Signal->GetGuardedConnections()[0]; }
	};
}

TEST_F(Signals, StandAtTheEndsOfTracksAndCutThemInTheMiddle)
{
	// Two tracks of 6000 and 2000. The second is too short to cut, so a signal on it goes to the
	// nearer end: 6900 to 6000, and 7100 to 8000.
	LayLine(Server, { Site, Site + FVector(6000, 0, 0), Site + FVector(8000, 0, 0) });
	Replicate();
	// On the long track an aim within 1200 of an end goes to that end, so 1150 gives 0 and 4850
	// gives the joint at 6000. Farther in, the signal stays at the aim, or on a grid of 100 with
	// guide lines: 2649 gives 2600 and 2651 gives 2700. One scroll turns it round, two turn it
	// back.
	const struct
	{
		double Aim;
		bool bSnap;
		int32 Scroll;
		double Place;
		double Facing;
		const TCHAR* Reasons;
	} Cases[] = {
		{ 1150, false, 0, 0, -1, TEXT("SignalCannotBePlaceAtTheEndOfATrack") },
		{ 4850, false, 0, 6000, 1, TEXT("") },
		{ 6900, false, 0, 6000, -1, TEXT("") },
		{ 7100, false, 0, 8000, 1, TEXT("SignalCannotBePlaceAtTheEndOfATrack") },
		{ 2649, false, 0, 2649, 1, TEXT("") },
		{ 2649, true, 0, 2600, 1, TEXT("") },
		{ 2651, true, 1, 2700, -1, TEXT("") },
		{ 2651, true, 2, 2700, 1, TEXT("") },
		{ 1230, true, 0, 1200, 1, TEXT("") },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		AKRHologram* const Lamp = Ada.Gun->Hold(LampRecipe);
		Lamp->SetSnapToGuideLines(Case.bSnap);
		AimAtOffset(Case.Aim);
		for (int32 Turn = 0; Turn < Case.Scroll; ++Turn)
		{
			Lamp->Scroll(1);
			AimAtOffset(Case.Aim);
		}
		EXPECT_NEAR(Lamp->GetActorLocation().X - Site.X, Case.Place, 0.5);
		EXPECT_NEAR(Lamp->GetActorForwardVector().X, Case.Facing, 0.001);
		EXPECT_EQ(ReasonsOf(Lamp), Case.Reasons);
		EXPECT_EQ(Ada.Send(), Case.Reasons);
		EXPECT_TRUE(IsNear(Ada.OnServer->GetHologram()->GetActorLocation(), Lamp->GetActorLocation()));
	}

	// The grid moves this one too near to the end. It is still shown there.
	Ada.Gun->Hold(LampRecipe)->SetSnapToGuideLines(true);
	AimAtOffset(4796);
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("InvalidPlacement"));
	EXPECT_NEAR(Ada.GetHologram()->GetActorLocation().X - Site.X, 4800, 0.5);

	AimAtOffset(2500);
	// Moves the hologram by hand to 1190, less than 1200 from the start, so that the refusal shows
	// that the server checks the place itself.
	Ada.GetHologram()->SetActorLocation(Site + FVector(1190, 0, 0));
	EXPECT_EQ(Ada.Send(), TEXT("InvalidPlacement"));
	Ada.Gun->AimAt(Site + FVector(0, 5000, 0));
	EXPECT_EQ(Ada.Send(), TEXT("MustHaveRailRoadTrack"));
}

TEST_F(Signals, CutATrackUnderARunningTrain)
{
	AKRBuildableRailroadTrack* const Track = LayTrack(Server, Site, Site + FVector(9000, 0, 0));
	LayTrack(Server, Site + FVector(9000, 0, 0), Site + FVector(30000, 0, 0));
	// The engine stands at 5000 and the wagons at 3500 and 2100, so the cut at 3000 falls beneath
	// the first wagon, which reaches from 2800 to 4200.
	AKRTrain* const Train = PlaceTrain(Track, 5000.f, TEXT("DHH"));
	Replicate();
	Train->GetSimulationData().Velocity = 1500.f;

	Ada.Gun->Hold(LampRecipe);
	AimAtOffset(3000);
	const FVector Before = Train->GetFirstVehicle()->GetActorLocation();
	const AKRBuildableRailroadSignal* const Lamp = Ada.Build<AKRBuildableRailroadSignal>();
	ASSERT_TRUE(Lamp);
	EXPECT_NEAR(GetGuarded(Lamp)->GetTrack()->GetLength(), 3000.f, 0.1f);
	EXPECT_TRUE(Track->GetIsDismantled());
	for (int32 Second = 0; Second < 4; ++Second)
	{
		for (int32 Index = 0; Index < 3; ++Index)
		{
			const AKRRailroadVehicle* const Vehicle = GetVehicle(Train, Index);
			ASSERT_FALSE(Vehicle->GetTrackPosition().GetTrack()->GetIsDismantled());
			EXPECT_TRUE(Vehicle->GetTrackPosition().GetTrack()->GetVehicles().Contains(Vehicle));
			EXPECT_NEAR(GetVehicle(Train, 0)->GetActorLocation().X - Vehicle->GetActorLocation().X, Index == 0 ? 0 : Index * 1400 + 100, 20);
		}
		Train->GetSimulationData().Velocity = 1500.f;
		Advance(1);
	}
	// The train started at 5000, so it has also run over the joint at 9000.
	EXPECT_GT(Train->GetFirstVehicle()->GetActorLocation().X, Before.X + 4000);
}

TEST_F(Signals, AreExchangedForTheOtherKindAndStandAloneAtTheirEnd)
{
	LayLine(Server, { Site, Site + FVector(3000, 0, 0), Site + FVector(6000, 0, 0) });
	Replicate();
	Ada.Gun->Hold(LampRecipe);
	AimAtOffset(2500);
	AKRBuildableRailroadSignal* Old = Build<AKRBuildableRailroadSignal>();
	UKRRailroadTrackConnectionComponent* const End = GetGuarded(Old);
	AimAtOffset(2500);
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT("SignalAlreadyPlaced"));
	EXPECT_EQ(Ada.Send(), TEXT("SignalAlreadyPlaced"));
	IKRDismantleInterface::Execute_Dismantle(Old);
	Advance(0.1); // It still dissolves.
	AimAtOffset(2500);
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT(""));
	Old = Build<AKRBuildableRailroadSignal>();
	// The old lamp was still dissolving when this one was aimed, and must not keep or clear the
	// place at the connection.
	EXPECT_EQ(End->GetFacingSignal(), Old);

	// Returns the lamp that the hologram would replace, or null. The same kind gives null, as
	// there is nothing to exchange.
	const auto AimAtLamp = [&](const TCHAR* Recipe)
	{
		Ada.Gun->Hold(Recipe);
		Ada.Gun->AimAt(Site + FVector(3000, 300, 300), Site + FVector(3000, 1000, 300));
		return Ada.GetHologram()->GetUpgradedActor();
	};
	EXPECT_FALSE(AimAtLamp(LampRecipe));
	ASSERT_TRUE(AimAtLamp(TEXT("Railroad/Recipe_RouteLamp")));
	EXPECT_EQ(ReasonsOf(Ada.GetHologram()), TEXT(""));
	AKRBuildableRailroadSignal* const New = Ada.Build<AKRBuildableRailroadSignal>(Old);
	EXPECT_TRUE(New->IsPathSignal());
	EXPECT_EQ(GetGuarded(New), End);
	EXPECT_EQ(End->GetFacingSignal(), New);
	EXPECT_TRUE(Old->GetIsDismantled());
	EXPECT_TRUE(IsNear(New->GetActorLocation(), End->GetComponentLocation()));
}

TEST_F(Signals, ShowTheBlocksWhileAPlayerHoldsOne)
{
	LayLine(Server, { Site, Site + FVector(3000, 0, 0), Site + FVector(6000, 0, 0) });
	Replicate();
	const auto* const Railroad = AKRRailroadSubsystem::Get(Ada.GetWorld());
	EXPECT_FALSE(Railroad->IsBlockVisualizationWanted());
	Ada.Gun->Hold(LampRecipe);
	EXPECT_TRUE(Railroad->IsBlockVisualizationWanted());
	// The wish belongs to the world of the player who holds the signal, so the server's stays
	// unset.
	EXPECT_FALSE(AKRRailroadSubsystem::Get(Server.Get())->IsBlockVisualizationWanted());
	Ada.Gun->Hold(TrackRecipe);
	EXPECT_FALSE(Railroad->IsBlockVisualizationWanted());
}
