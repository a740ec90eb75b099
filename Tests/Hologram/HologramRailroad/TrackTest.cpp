/*
 * Checks the placing of railroad tracks from Ada's client to the building on the server: limits of
 * length, bend and slope, joints, the levers of switches, blueprint designers, and messages that
 * do not fit the world. Place leads the hologram through its build steps with made-up hits instead
 * of traces. The tests then compare the reasons for a refusal on both machines, build, and look at
 * the connections on the server. DriveEachBranch proves a switch by driving over it, which a count
 * of connections could not. Two tests use random layouts, and check rules instead of fixed
 * results.
 */
#include "Belts.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Components/SplineMeshComponent.h"
#include "Math/RandomStream.h"
#include "RailBuilders.h"
#include "ValueOf.h"
#include "SeedOf.h"

namespace
{
	/** Returns a hit on a surface that rises towards the east by an angle in degrees. */
	FHitResult HitOn(const FVector& Location, double Slope = 0.0)
	{
		FHitResult Hit;
		Hit.bBlockingHit = true;
		Hit.Location = Hit.ImpactPoint = Location;
		// A positive pitch tilts the up vector back towards the west, as the normal of a rising
		// surface must: 24 degrees give about (-0.41, 0, 0.91).
		Hit.Normal = Hit.ImpactNormal = FRotator(Slope, 0, 0).RotateVector(FVector::UpVector);
		Hit.TraceStart = Location + FVector(0, 0, 1000);
		return Hit;
	}

	class Tracks : public FRailBuilders
	{
	public:
		/** Places the track in Ada's hand between two hits, and leaves it at its last step. Returns false if it cannot start there, and so is at its first. */
		bool Place(const FHitResult& From, const FHitResult& To, bool bSnapToGuideLines = false)
		{
			Ada.Restock();
			Ada.Gun->Hold(TrackRecipe)->SetSnapToGuideLines(bSnapToGuideLines);
			// A hologram enters a designer, and a free end takes the length of its tangents, one frame late.
			const auto AimAt = [this](const FHitResult& Hit)
			{
				for (int32 Frame = 0; Frame < 2; ++Frame)
				{
					RunHologramFrame(*Ada.GetHologram(), Hit, Ada.OnServer->GetBuilderInventory());
				}
			};
			AimAt(From);
			// Has to be read before the click, which moves an allowed hologram on to its next
			// step. If the start is refused, the second aim moves the start instead of the end.
			const bool bCanStart = Ada.GetHologram()->CanTakeNextBuildStep();
			EXPECT_FALSE(Ada.Click());
			AimAt(To);
			return bCanStart;
		}

		TArray<AKRBuildableRailroadSwitchControl*> Levers() { return FindStanding<AKRBuildableRailroadSwitchControl>(Server); }

		/** Returns the southernness of the tracks that a train can reach from a switch, by moving its lever through all positions. */
		static TArray<int32> DriveEachBranch(UKRRailroadTrackConnectionComponent* Switch)
		{
			// The switch must have a lever, so callers check the levers first. One toggle for each
			// connection visits all positions, whichever was set at the beginning; sorting makes
			// the result independent of that too.
			TArray<int32> Sides;
			for (int32 Position = 0; Position < Switch->GetNumConnections(); ++Position)
			{
				Switch->GetSwitchControl()->ToggleSwitchPosition();
				FRailroadTrackPosition Train = Switch->GetTrackPosition();
				float Moved = 0.f;
				// A negative distance leads out of the switch's own track and over the joint onto
				// the chosen branch.
				EXPECT_TRUE(AKRRailroadSubsystem::MoveTrackPosition(Train, -4000.f, Moved, 0.f));
				FVector Location, Direction;
				Train.GetWorldLocationAndDirection(Location, Direction);
				// Sideways distance is rounded to steps of 100 before its sign is taken, so a
				// nearly straight branch counts as 0 and not as a side.
				Sides.Add(FMath::Sign(FMath::RoundToInt32((Location.Y - Switch->GetComponentLocation().Y) / 100.0)));
			}
			Sides.Sort();
			return Sides;
		}

		void Dismantle(AActor* Building)
		{
			IKRDismantleInterface::Execute_Dismantle(Building);
			Replicate();
		}
	};
}

TEST_F(Tracks, TheSameLimitsHoldForTheBuilderAndForTheServer)
{
	// Returns the point reached after turning by an angle on a circle that leaves the origin
	// eastwards and has its centre at (0, Radius). A radius of 3090 and 40 degrees give about
	// (1986, 723).
	const auto OnArc = [](double Radius, double Degrees) { return FVector(0, Radius, 0) + FRotator(0, Degrees - 90, 0).Vector() * Radius; };
	const auto OnSlope = [](double Degrees) { return FRotator(Degrees, 0, 0).Vector() * 3000.0; };
	const struct
	{
		FVector End;
		double Slope;
		const TCHAR* Reasons;
		// The expected counts match the length divided by 1200 and rounded: 3120 gives 2.6 and so
		// 3 pieces, 9999 gives 8.3 and so 8.
		int32 NumPieces;
	} Cases[] = {
		{ { 1199, 0, 0 }, 0, TEXT("TrackTooShort"), 1 },
		{ { 1201, 0, 0 }, 0, TEXT(""), 1 },
		{ { 3120, 0, 0 }, 0, TEXT(""), 3 },
		{ { 9999, 0, 0 }, 0, TEXT(""), 8 },
		{ { 10001, 0, 0 }, 0, TEXT("TrackTooLong"), 8 },
		{ OnArc(3090, 40), 0, TEXT("TrackTrunToSharp"), 2 },
		{ OnArc(3110, 40), 0, TEXT(""), 2 },
		{ OnSlope(23.9), 23.9, TEXT(""), 3 },
		{ OnSlope(24.1), 24.1, TEXT("TrackTooSteep"), 3 },
		{ OnSlope(-24.1), -24.1, TEXT("TrackTooSteep"), 3 },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		// Each case has a strip of its own, 10000 from the next, so that no track snaps to that of
		// another case.
		const FVector Start(0, (&Case - Cases) * 10000.0, 20000);
		if (Case.End.Y > 0)
		{
			// Only a track that continues another one bends.
			LayTrack(Server, Start - FVector(2000, 0, 0), Start);
			Replicate();
		}
		Place(HitOn(Start, Case.Slope), HitOn(Start + Case.End, Case.Slope));
		EXPECT_EQ(ReasonsOf(Ada.GetHologram()), Case.Reasons);
		EXPECT_EQ(Ada.Send(), Case.Reasons);
		TArray<USplineMeshComponent*> Pieces;
		Ada.GetHologram()->GetComponents(Pieces);
		EXPECT_EQ(Pieces.Num(), Case.NumPieces);
		EXPECT_EQ(PlatesFor(Ada.GetHologram()), 4 * Case.NumPieces);
	}
}

TEST_F(Tracks, ContinueOthersWithoutAKinkAndWithoutATightBend)
{
	constexpr int32 NumCases = 60;
	FRandomStream Random(SeedOf(5));
	const auto RandomFacing = [&Random](double Yaw) { return FRotator(Random.FRandRange(-5.0, 5.0), Yaw + Random.FRandRange(-70.0, 70.0), 0).Vector(); };
	TArray<AKRBuildableRailroadTrack*> Before, After;
	for (int32 Case = 0; Case < NumCases; ++Case)
	{
		// In every third case the end is free.
		const FVector Start(Case % 5 * 20000.0 - 40000, Case / 5 * 8000.0 - 44000, 20000);
		const FVector End = Start + FVector(Random.FRandRange(3000.0, 9000.0), Random.FRandRange(-2000.0, 2000.0), Random.FRandRange(-500.0, 500.0));
		Before.Add(LayTrack(Server, Start - RandomFacing(0) * 1500, Start));
		// The null entry keeps both arrays in step, so that one index finds both neighbours of a
		// case.
		After.Add(Case % 3 ? LayTrack(Server, End, End + RandomFacing(0) * 1500) : nullptr);
	}
	Replicate();

	int32 NumAccepted = 0;
	for (int32 Case = 0; Case < NumCases; ++Case)
	{
		SCOPED_TRACE(Case);
		const UKRRailroadTrackConnectionComponent* const From = Before[Case]->GetConnection(1);
		const UKRRailroadTrackConnectionComponent* const To = After[Case] ? After[Case]->GetConnection(0) : nullptr;
		const FVector FreeEnd = From->GetComponentLocation() + From->GetForwardVector() * 4000 + From->GetRightVector() * Random.FRandRange(-1500.0, 1500.0);
		Place(HitOn(From->GetComponentLocation() + FVector(50, 80, 0)), HitOn(To ? To->GetComponentLocation() - FVector(50, 80, 0) : FreeEnd));
		// Random ends need not allow a legal track. A refusal is fine if it names a fault of the
		// track.
		if (!Ada.GetHologram()->CanConstruct())
		{
			EXPECT_TRUE(ReasonsOf(Ada.GetHologram()).Contains(TEXT("Track")));
			continue;
		}
		++NumAccepted;
		const AKRBuildableRailroadTrack* const Track = Ada.Build<AKRBuildableRailroadTrack>();
		for (const auto& [Own, Other] : { std::pair(Track->GetConnection(0), From), std::pair(Track->GetConnection(1), To) })
		{
			if (Other)
			{
				EXPECT_EQ(Own->GetConnection(0), Other);
				EXPECT_TRUE(IsNear(Own->GetComponentLocation(), Other->GetComponentLocation()));
				// Joined connections face each other, so their directions are opposite. This bound
				// allows a kink of about 2.6 degrees.
				EXPECT_LT(Own->GetForwardVector() | Other->GetForwardVector(), -0.999);
			}
		}
		for (float Distance = 0.f; Distance + 600.f <= Track->GetLength(); Distance += 50.f)
		{
			FVector Location, Direction, LocationAhead, DirectionAhead;
			Track->GetWorldLocationAndDirectionAtDistance(Distance, Location, Direction);
			Track->GetWorldLocationAndDirectionAtDistance(Distance + 600.f, LocationAhead, DirectionAhead);
			// On a circle the heading turns by length divided by radius, so 600 of track may turn
			// by at most 0.214, or about 12 degrees, which a radius of 2800 would give. That is
			// looser than the builder's own limit, which lies between 3090 and 3110. The Min keeps
			// a dot product that rounding lifts above 1 from making Acos fail.
			EXPECT_LT(FMath::Acos(FMath::Min(Direction.GetSafeNormal2D() | DirectionAhead.GetSafeNormal2D(), 1.0)), 600.0 / 2800.0) << Distance;
		}
	}
	// Without this the test would also pass if all cases were refused.
	EXPECT_GE(NumAccepted, 10);
}

TEST_F(Tracks, AShortSteepRampIsContinuedAtItsFoot)
{
	for (const double Length : { 1250.0, 1750.0, 2250.0 })
	{
		SCOPED_TRACE(Length);
		const FVector Crest(0, 2.0 * Length, 20000);
		// The mean slope is about 15.6 degrees, but the ramp leaves a level track and so has to be
		// steeper farther down. The next track must still find its end there.
		const FVector Foot = Crest + FVector(Length, 0, -0.28 * Length);
		LayTrack(Server, Crest - FVector(2000, 0, 0), Crest);
		Replicate();
		Place(HitOn(Crest), HitOn(Foot));
		const AKRBuildableRailroadTrack* const Ramp = Build<AKRBuildableRailroadTrack>();
		Place(HitOn(Foot), HitOn(Foot + FVector(3000, 0, 0)));
		EXPECT_EQ(Build<AKRBuildableRailroadTrack>()->GetConnection(0)->GetConnection(0), Ramp->GetConnection(1));
	}
}

TEST_F(Tracks, GuideLinesKeepATrackStraightBehindAnother)
{
	LayTrack(Server, Site - FVector(2000, 0, 0), Site);
	Replicate();
	Place(HitOn(Site), HitOn(Site + FVector(4000, 700, 300)), true);
	const TArray<FSplinePointData>& Points = ValueOf<TArray<FSplinePointData>>(Ada.GetHologram(), TEXT("mSplineData"));
	// The spline is relative to the start of the track. The 700 to the side is dropped, while the
	// 300 of height stays.
	EXPECT_TRUE(IsNear(Points[1].Location, FVector(4000, 0, 300)));
}

TEST_F(Tracks, BranchOffAlsoBeforeTheShortestTrack)
{
	const FVector Joint = Site + FVector(3000, 0, 0);
	BuildTrack(Site, Joint);
	BuildTrack(Joint, Joint + FVector(1200, 0, 0));
	const AKRBuildableRailroadTrack* const Branch = BuildTrack(Joint, Joint + FVector(4000, 700, 0));
	EXPECT_TRUE(Branch->GetConnection(0)->IsConnected());
}

TEST_F(Tracks, AJointHasOneLeverWhateverIsDismantledAndBuiltAgain)
{
	const FVector Joint = Site + FVector(2000, 0, 0);
	AKRBuildableRailroadTrack* const Trunk = LayTrack(Server, Site, Joint);
	UKRRailroadTrackConnectionComponent* const Switch = Trunk->GetConnection(1);
	Replicate();
	TMap<int32, AKRBuildableRailroadTrack*> Branches;
	const auto AddBranch = [&](int32 Side) { Branches.Add(Side, BuildTrack(Joint, Joint + FVector(5000, Side * 1500, 0))); };

	AddBranch(0);
	// One track behind another is a plain joint. The lever comes with the second branch.
	EXPECT_EQ(Levers().Num(), 0);
	AddBranch(1);
	ASSERT_EQ(Levers().Num(), 1);
	EXPECT_EQ(Switch->GetSwitchControl(), Levers()[0]);
	AddBranch(-1);
	ASSERT_EQ(Levers().Num(), 1);
	EXPECT_EQ(DriveEachBranch(Switch), TArray<int32>({ -1, 0, 1 }));

	// There is no room for a fourth branch, and none of the three can become a switch as well.
	Ada.Gun->Hold(TrackRecipe);
	// The side of the joint decides which way the new track would leave. East of it, it would be
	// one more branch of the trunk; west of it, it would join the branches, whose ends already
	// meet a switch.
	for (const auto& [Side, Reasons] : { std::pair(20.0, TEXT("TooManySwitchPositions")), std::pair(-20.0, TEXT("InvalidDoubleSwitch")) })
	{
		Ada.Gun->AimAt(Joint + FVector(Side, 0, 0));
		EXPECT_TRUE(ReasonsOf(Ada.GetHologram()).Contains(Reasons));
		EXPECT_TRUE(Ada.Send().Contains(Reasons));
		Ada.GetHologram()->LockHologramPosition(true);
		Ada.Gun->AimAt(Site);
		EXPECT_TRUE(ReasonsOf(Ada.GetHologram()).Contains(Reasons)) << "A locked hologram is not placed anew.";
		Ada.GetHologram()->LockHologramPosition(false);
	}

	Dismantle(Branches[0]);
	AddBranch(0);
	ASSERT_EQ(Levers().Num(), 1);
	EXPECT_EQ(DriveEachBranch(Switch), TArray<int32>({ -1, 0, 1 }));

	Dismantle(Branches[1]);
	Dismantle(Branches[-1]);
	// One branch is left, so the joint is no switch any more and its lever has to go.
	EXPECT_EQ(Levers().Num(), 0);
	AddBranch(1);
	AddBranch(-1);
	ASSERT_EQ(Levers().Num(), 1);

	// Without its trunk the joint is a bundle of free ends. A new trunk gets the lever at its own end.
	Dismantle(Trunk);
	EXPECT_EQ(Levers().Num(), 0);
	const AKRBuildableRailroadTrack* const NewTrunk = BuildTrack(Site, Joint);
	ASSERT_EQ(Levers().Num(), 1);
	// The lever belongs to the end that has several connections, here the end of the new trunk,
	// although the branches were there before it.
	EXPECT_EQ(Levers()[0]->GetControlledConnection(), NewTrunk->GetConnection(1));
	EXPECT_EQ(DriveEachBranch(NewTrunk->GetConnection(1)), TArray<int32>({ -1, 0, 1 }));
	EXPECT_TRUE(IsNear(Levers()[0]->GetActorLocation(), Joint));

	FTestWorld& Loaded = Restart(Server);
	EXPECT_EQ(FindStanding<AKRBuildableRailroadSwitchControl>(Loaded).Num(), 1);
}

TEST_F(Tracks, AnAimBetweenTwoLinesJoinsOnlyOneOfThem)
{
	LayLine(Server, { Site + FVector(-3000, 200, 0), Site + FVector(0, 200, 0), Site + FVector(3000, 200, 0) });
	LayLine(Server, { Site + FVector(-3000, -200, 0), Site + FVector(0, -200, 0), Site + FVector(3000, -200, 0) });
	Replicate();
	Ada.Gun->Hold(TrackRecipe);
	Ada.Gun->AimAt(Site + FVector(100, 0, 0));
	// The aim is equally far from both joints, so either may win, but the hologram must stand on
	// one and not between them.
	EXPECT_NEAR(FMath::Abs(Ada.GetHologram()->GetActorLocation().Y - Site.Y), 200, 0.1);
	EXPECT_FALSE(ReasonsOf(Ada.GetHologram()).Contains(TEXT("InvalidDoubleSwitch")));
}

TEST_F(Tracks, TwoPlayersWhoContinueOneTrackAtOnceMakeASwitch)
{
	const FRemoteBuilder Bo = AddBuilder(TEXT("?Name=Bo"));
	const FVector Joint = Site + FVector(2000, 0, 0);
	const AKRBuildableRailroadTrack* const Trunk = LayTrack(Server, Site, Joint);
	Replicate();
	AimTrack(Ada, Joint, Joint + FVector(5000, 1500, 0));
	AimTrack(Bo, Joint, Joint + FVector(5000, -1500, 0));
	// Both messages are made before either is sent, so Bo's still describes the end of the trunk
	// as free.
	const FConstructHologramMessage First = Ada.Gun->MakeMessage();
	const FConstructHologramMessage Second = Bo.Gun->MakeMessage();
	EXPECT_TRUE(Ada.Request<AKRBuildableRailroadTrack>(First));
	EXPECT_TRUE(Bo.Request<AKRBuildableRailroadTrack>(Second));
	Replicate();
	ASSERT_EQ(Levers().Num(), 1);
	EXPECT_EQ(DriveEachBranch(Trunk->GetConnection(1)), TArray<int32>({ -1, 1 }));
	EXPECT_EQ(Levers()[0]->GetControlledConnection(), Trunk->GetConnection(1)) << "He did not see that he needs a lever.";
}

TEST_F(Tracks, AForgedMessageJoinsNoTrackFarAwayAndNoLeverToIt)
{
	const AKRBuildableRailroadTrack* const Far = LayTrack(Server, Site + FVector(0, 8000, 0), Site + FVector(2000, 8000, 0));
	LayTrack(Server, Site, Site + FVector(2000, 0, 0));
	Replicate();
	const FVector Joint = Site + FVector(2000, 0, 0);
	AimTrack(Ada, Joint, Joint + FVector(3000, 0, 0));
	EXPECT_EQ(Ada.Send(), FString());

	const auto* const FarOnClient = FindBuildingAt<AKRBuildableRailroadTrack>(Ada.GetWorld(), Far->GetActorLocation());
	ASSERT_TRUE(FarOnClient);
	// Replaces the joint that the hologram found by one 8000 away, while the hologram itself stays
	// where it is. The server has to go by the place and not by the name.
	SetValue<TObjectPtr<UKRRailroadTrackConnectionComponent>>(Ada.GetHologram(), TEXT("mSnappedConnectionComponents"), FarOnClient->GetConnection(1));
	EXPECT_EQ(Ada.Send(), FString()) << "The track joins what lies at its end.";
	AKRBuildableRailroadTrack* const Built = Build<AKRBuildableRailroadTrack>();
	EXPECT_FALSE(Far->GetConnection(1)->IsConnected());
	EXPECT_EQ(Built->GetConnection(0)->GetNumConnections(), 1);
}

TEST_F(Tracks, StayWithinTheBlueprintDesignerInWhichTheyBegin)
{
	AKRBuildableBlueprintDesigner* const Designer = Put<AKRBuildableBlueprintDesigner>(TEXT("Blueprints/Build_DraftingHall"), Site);
	Replicate();
	const FVector Floor = Site + FVector(0, 0, Designer->GetFloorHeight());
	const auto PlaceBetween = [&](double From, double To)
	{
		Place(HitOn(Floor + FVector(From, 0, 0)), HitOn(Floor + FVector(To, 0, 0)));
		return Ada.Send();
	};
	EXPECT_TRUE(PlaceBetween(1500, -6000).Contains(TEXT("DesignerWorldCommingling")));
	EXPECT_EQ(PlaceBetween(1500, -1000), TEXT(""));
	EXPECT_EQ(Build<AKRBuildableRailroadTrack>()->GetBlueprintDesigner(), Designer);
	// The start is outside, but the aim is 50 from the end of the track just built inside, so
	// joining it would link the designer with the world.
	EXPECT_TRUE(PlaceBetween(-6000, -1050).Contains(TEXT("DesignerWorldCommingling")));
}

TEST_F(Tracks, ABridgeTakesTwoClicksAndNoSplineOfItsBuilder)
{
	Unlock({ TEXT("Railroad/Recipe_Trestle") });
	Replicate();
	AKRHologram* const Bridge = Ada.Gun->Hold(TEXT("Railroad/Recipe_Trestle"));
	Ada.Gun->AimAt(Site);
	EXPECT_FALSE(Bridge->DoMultiStepPlacement(false));
	EXPECT_TRUE(Bridge->DoMultiStepPlacement(true));

	// Puts a spline of 9000 into a hologram that has no use for one. The server must still read
	// the message, but its own hologram keeps a spline of nearly no length.
	SetValue(Bridge, TEXT("mSplineData"), MakeStraightSpline(FVector(9000, 0, 0)));
	EXPECT_NE(Ada.Send(), TEXT("malformed"));
	EXPECT_LT(Ada.OnServer->GetHologram()->FindComponentByClass<USplineComponent>()->GetSplineLength(), 10.f);
}

TEST_F(Tracks, StayJoinedWithOneLeverForEachSwitchThroughRandomChanges)
{
	constexpr int32 NumSteps = 300;
	FRandomStream Random(SeedOf(2));
	// Nodes lie on a grid of 6000 by 1800. The scatter of 60 is small enough that tracks aimed at
	// the same node can meet there.
	const auto HitNearNode = [&Random](int32 Column, int32 Row)
	{
		const FVector Node(Column * 6000.0, Row * 1800.0, 20000);
		return HitOn(Node + FVector(Random.FRandRange(-60.0, 60.0), Random.FRandRange(-60.0, 60.0), 0));
	};
	int32 NumBuilt = 0, MaxSwitches = 0;
	// Goes on for up to ten times as many steps if no switch has come up yet, and stops at the
	// first failure, so that the trace names the step that broke a rule.
	for (int32 Step = 0; (Step < NumSteps || (MaxSwitches == 0 && Step < 10 * NumSteps)) && !HasFailure(); ++Step)
	{
		SCOPED_TRACE(Step);
		const TArray<AKRBuildableRailroadTrack*> Before = FindStanding<AKRBuildableRailroadTrack>(Server);
		// With more than five tracks, 0 dismantles one, 1 puts a lamp on one, and 2 to 5 lay a new
		// one. With fewer, a track is always laid.
		const int32 Change = Before.Num() > 5 ? Random.RandRange(0, 5) : 5;
		AKRBuildableRailroadTrack* const Changed = Change < 2 ? Before[Random.RandRange(0, Before.Num() - 1)] : nullptr;
		if (Change == 0)
		{
			Dismantle(Changed);
		}
		else
		{
			if (Change == 1)
			{
				FVector Location, Direction;
				Changed->GetWorldLocationAndDirectionAtDistance(Random.FRandRange(0.f, Changed->GetLength()), Location, Direction);
				// This way does not pass through Place and its Restock, so the inventory is filled
				// here, and the client has to learn of it before the aim.
				Ada.OnServer->GetBuilderInventory()->AddStack(FInventoryStack(1, LoadContentClass(TEXT("Items/Desc_TorchReed"))), true);
				Replicate();
				Ada.Gun->Hold(TEXT("Railroad/Recipe_GuardLamp"));
				Ada.Gun->AimAt(Location);
			}
			else
			{
				const int32 Column = Random.RandRange(-2, 1);
				const int32 Row = Random.RandRange(-2, 2);
				const FHitResult West = HitNearNode(Column, Row);
				const FHitResult East = HitNearNode(Column + 1, Row + Random.RandRange(-1, 1));
				const bool bEastwards = Random.RandRange(0, 1) == 0;
				// At its first step the hologram has no end to check, and nothing was built, so
				// the step is dropped.
				if (!Place(bEastwards ? West : East, bEastwards ? East : West))
				{
					continue;
				}
			}
			const FString Reasons = ReasonsOf(Ada.GetHologram());
			const FString ReasonsAtServer = Ada.Send();
			// Whether a track also touches others is a matter of its last digits, in which the two machines differ.
			const auto LeaveOutTouch = [](const FString& Text) { return Text.Replace(TEXT("EncroachingSoftClearance"), TEXT("")).TrimStartAndEnd(); };
			// If both machines find the bend too sharp, their other reasons may differ.
			const bool bIsTooSharp = ReasonsAtServer.Contains(TEXT("TrackTrunToSharp")) && Reasons.Contains(TEXT("TrackTrunToSharp"));
			EXPECT_TRUE(bIsTooSharp || LeaveOutTouch(ReasonsAtServer) == LeaveOutTouch(Reasons))
				<< TCHAR_TO_UTF8(*Reasons) << " at the client, at the server " << TCHAR_TO_UTF8(*ReasonsAtServer);
			if (!Ada.OnServer->GetHologram()->CanConstruct())
			{
				continue;
			}
			Build<AKRBuildable>();
			++NumBuilt;
		}

		int32 NumSwitches = 0;
		for (const AKRBuildableRailroadTrack* const Track : FindStanding<AKRBuildableRailroadTrack>(Server))
		{
			for (const int32 End : { 0, 1 })
			{
				UKRRailroadTrackConnectionComponent* const Own = Track->GetConnection(End);
				for (const UKRRailroadTrackConnectionComponent* const Other : Own->GetConnections())
				{
					EXPECT_TRUE(Other->GetConnections().Contains(Own));
					EXPECT_TRUE(IsNear(Other->GetComponentLocation(), Own->GetComponentLocation()));
					EXPECT_LT(Other->GetForwardVector() | Own->GetForwardVector(), -0.99);
					// Of two joined ends at most one may be a switch, or two levers would rule the
					// same joint.
					EXPECT_FALSE(Own->IsFacingSwitch() && Other->IsFacingSwitch());
				}
				EXPECT_LE(Own->GetNumConnections(), 3);
				// An end has a standing lever exactly when it faces a switch. Together with the
				// equal totals below, this leaves no lever without a switch.
				EXPECT_EQ(Own->IsFacingSwitch(), Levers().Contains(Own->GetSwitchControl()));
				NumSwitches += Own->IsFacingSwitch();
			}
		}
		EXPECT_EQ(Levers().Num(), NumSwitches);
		MaxSwitches = FMath::Max(MaxSwitches, NumSwitches);
	}
	// Both bounds make sure that the random steps really built something and met switches.
	EXPECT_GT(NumBuilt, 40);
	EXPECT_GT(MaxSwitches, 0);
}
