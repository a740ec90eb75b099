/*
 * Drives the placement of pipes, their supports and tanks from the first aim to the standing
 * building. Many tests put two junction ports in the world, let Route fix the start at one and aim
 * at the other, and then look at the spline, the reasons for a refusal or the built pipe. Others
 * start on a support in the open, where the end brings a support of its own as a child hologram.
 * Ada's placements travel to the server as messages, which some tests tamper with first, while
 * Host places directly in the server's world.
 */
#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePipeReservoir.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Components/SplineMeshComponent.h"
#include "FindActor.h"
#include "Hologram/KRPipelineHologram.h"
#include "Hologram/KRPipelineSupportHologram.h"
#include "Lightweights.h"
#include "Math/RandomStream.h"
#include "NetworkAudit.h"
#include "PipeBuilders.h"
#include "Settings/KRGameUserSettings.h"
#include "SeedOf.h"

namespace
{
	constexpr const TCHAR* RiserMode = TEXT("Pipes/BuildMode_Riser");
	// Tests pick modes by their index: 1 is the level mode, 2 the curved one. A new mode must not
	// shift these places.
	constexpr const TCHAR* Modes[] = { TEXT("Pipes/BuildMode_Auto"), TEXT("Pipes/BuildMode_Level"), TEXT("Pipes/BuildMode_Noodle"), RiserMode };

	TArray<FSplinePointData>& PointsOf(AKRHologram* Hologram) { return ValueOf<TArray<FSplinePointData>>(Hologram, TEXT("mSplineData")); }

	/**
	 * Returns the radius of the tightest bend, going by the chords of stretches of 75 units that begin every 5. A route may go back by a few units inside its
	 * own pipe where two of its pieces meet, which the chords leave out.
	 */
	double TightestBend(const USplineComponent& Spline)
	{
		// On an arc, the chords of two neighbouring stretches differ in direction by the stretch
		// divided by the radius, so dividing the stretch by the angle gives the radius. A turn of
		// 0.75 between two chords, in radians, means 75 / 0.75 = 100. Splines shorter than two
		// stretches are not sampled and count as straight.
		constexpr float Stretch = 75.f;
		const auto GetChord = [&Spline](float Distance)
		{
			const auto GetLocation = [&Spline](float At) { return Spline.GetLocationAtDistanceAlongSpline(At, ESplineCoordinateSpace::World); };
			return (GetLocation(Distance + Stretch) - GetLocation(Distance)).GetSafeNormal();
		};
		// Starting just above zero keeps the division below defined for a straight pipe, which
		// then gets a huge radius.
		double Sharpest = UE_SMALL_NUMBER;
		for (float Distance = 0.f; Distance + 2.f * Stretch <= Spline.GetSplineLength(); Distance += 5.f)
		{
			const double Cosine = GetChord(Distance) | GetChord(Distance + Stretch);
			Sharpest = FMath::Max(Sharpest, FMath::Acos(FMath::Clamp(Cosine, -1.0, 1.0)));
		}
		return Stretch / Sharpest;
	}

	class Pipes : public FPipeBuilders
	{
	public:
		// The settings object is shared, so options that a test has changed would otherwise carry
		// over into the next one.
		~Pipes() override { SetOptions(false, false); }

		static void SetOptions(bool bBuildOnRelease, bool bTiltOnlyWhileSnapping)
		{
			UKRGameUserSettings& Settings = *UKRGameUserSettings::GetKRGameUserSettings();
			Settings.ForceSetOptionValue(TEXT("KR.UsingOnReleaseBuilding"), FVariant(bBuildOnRelease), nullptr);
			Settings.ForceSetOptionValue(TEXT("KR.OnlySetVerticalPoleRotationWhileHoldingSnap"), FVariant(bTiltOnlyWhileSnapping), nullptr);
		}

		AKRPipelineSupportHologram* GetEndSupport() const
		{
			return CastChecked<AKRPipelineSupportHologram>(Ada.GetHologram()->FindChildHologramByName(TEXT("Pole1")));
		}

		/** Spawns a junction, and returns its side port, which lies at the location and faces along the rotation. */
		UKRPipeConnectionComponent* PutPort(const FVector& Location, const FRotator& Facing)
		{
			// Port 2 lies 100 units from the junction's middle and faces along its Y axis. The yaw
			// of -90 turns that axis onto X first, and the facing is applied after it. Moving the
			// junction back by 100 along the facing then brings the port to the wanted location.
			const FQuat Rotation = Facing.Quaternion() * FRotator(0, -90, 0).Quaternion();
			return PipePort(Put(TEXT("Pipes/Build_Junction"), Location - Facing.Vector() * 100, Rotation.Rotator()), 2);
		}

		static void AimInto(const FRemoteBuilder& Builder, const USceneComponent* Port)
		{
			Builder.Gun->AimAt(Port->GetComponentLocation(), Port->GetComponentLocation() + Port->GetForwardVector() * 50);
		}

		// Fixes the start with a click but leaves the end merely aimed at, so that callers can
		// read the reasons, tamper with the shape or click for themselves. The mode is set after
		// Hold, because it belongs to the held hologram.
		static AKRHologram* Route(const FRemoteBuilder& Builder, const USceneComponent* From, const USceneComponent* To, const TCHAR* Mode = Modes[0])
		{
			Builder.Gun->Hold(ClayPipeRecipe);
			Builder.SetMode(Mode);
			AimInto(Builder, From);
			EXPECT_FALSE(Builder.Click());
			AimInto(Builder, To);
			return Builder.GetHologram();
		}

		AKRBuildablePassthrough* PutHole(const FVector& Location)
		{
			return SpawnBuilding<AKRBuildablePassthrough>(
				Server, TEXT("Conveyors/Build_PipeHole"), Location, [](AKRBuildablePassthrough& Hole) { Hole.SetSnappedBuildingThickness(200.f); });
		}

		/** Routes Ada's pipe from a port to the side of a hole on which the port lies. */
		void RouteIntoHole(const USceneComponent* Port, const AActor* Hole)
		{
			Ada.Gun->Hold(ClayPipeRecipe);
			AimInto(Ada, Port);
			Ada.Click();
			// The side is chosen by height: a port above the hole gets its upper side, a port
			// below it the lower one.
			const FVector Target = Hole->GetActorLocation() + FVector(0, 0, Port->GetComponentLocation().Z > Hole->GetActorLocation().Z ? 50 : -50);
			Ada.Gun->AimAt(Target, Target + FVector(0, -500, 0));
		}

		/** Fixes the start on a low support at the site. */
		void StartOnSupport()
		{
			// The first click fixes the foot of the support and the second its height, here 200.
			// Both return false because the end of the pipe is still to come, so tests go on from
			// here with an aim for the end.
			Ada.Gun->Hold(ClayPipeRecipe);
			Ada.Gun->AimAt(Site);
			EXPECT_FALSE(Ada.Click());
			Ada.AimAtHeight(Site, 200);
			EXPECT_FALSE(Ada.Click());
		}
	};
}

TEST_F(Pipes, AnAcceptedPipeMeetsItsPortsBendsGentlyAndCarriesWaterInEveryMode)
{
	FRandomStream Random(SeedOf(7));
	TArray<AActor*> Targets;
	for (int32 ModeIndex = 0; ModeIndex < 4; ++ModeIndex)
	{
		int32 NumAccepted = 0;
		for (int32 Case = 0; Case < 40; ++Case)
		{
			SCOPED_TRACE(testing::Message() << "mode " << ModeIndex << ", case " << Case);
			const auto RandomFacing = [&]
			{ return FRotator(ModeIndex == 1 || Case % 2 ? 0 : Random.RandRange(-2, 2) * 45, Random.FRandRange(-180.0, 180.0), 0); };
			const FVector Start(Case * 6000.0, ModeIndex * 6000.0, 20000);
			const FVector Way = FRotator(0, Random.FRandRange(-180.0, 180.0), 0).Vector() * Random.FRandRange(500.0, 2200.0);
			UKRPipeConnectionComponent* const From = PutPort(Start, RandomFacing());
			UKRPipeConnectionComponent* const To = PutPort(Start + Way + FVector(0, 0, Random.FRandRange(-1500.0, 500.0)), RandomFacing());
			if (!Route(Host, From, To, Modes[ModeIndex])->CanConstruct())
			{
				// Random ports may be impossible to join, but the refusal has to name a limit of
				// pipes and not, for example, a missing port.
				EXPECT_TRUE(ReasonsOf(Host.GetHologram()).Contains(TEXT("Pipe")));
				continue;
			}
			++NumAccepted;
			EXPECT_TRUE(Host.Click());
			const int32 Multiplier = Host.GetHologram()->GetBaseCostMultiplier();
			const AKRBuildablePipeline* const Pipe = Host.Build<AKRBuildablePipeline>();
			Host.Restock();

			for (const auto& [End, Port] : { std::pair(Pipe->GetConnection0(), From), std::pair(Pipe->GetConnection1(), To) })
			{
				EXPECT_EQ(End->GetConnection(), Port);
				EXPECT_TRUE(IsNear(End->GetComponentLocation(), Port->GetComponentLocation()));
				EXPECT_LT(End->GetForwardVector() | Port->GetForwardVector(), -0.99);
			}
			EXPECT_GT(TightestBend(*Pipe->GetSplineComponent()), 70);
			// The cost counts one unit for 400 of length, rounded, and at least one: 900 gives 2,
			// and 100 gives 1 instead of 0.
			EXPECT_EQ(Multiplier, FMath::Max(FMath::RoundToInt32(Pipe->GetLength() / 400), 1));

			// Water enters the first junction by port 0 and must cross the new pipe to reach the
			// target, whose content is checked after the loops.
			SpawnFluidSource(Server, From->GetOwner()->GetActorLocation(), Water)->SetConnection(PipePort(From->GetOwner(), 0));
			Targets.Add(To->GetOwner());
		}
		// Without this floor the test would also pass if a mode refused nearly everything, since
		// refused cases skip the checks on shape.
		EXPECT_GE(NumAccepted, 15) << "mode " << ModeIndex;
	}

	Advance(25, 0.1f);
	for (AActor* const Target : Targets)
	{
		EXPECT_GT(Cast<IKRFluidIntegrantInterface>(Target)->GetFluidBox()->Content, 0.f);
	}
}

TEST_F(Pipes, PortsThatFaceEachOtherGetOneStraightPieceWithinTheLimitsOfLength)
{
	const struct
	{
		double Distance;
		const TCHAR* Reasons;
	} Cases[] = { { 99, TEXT("PipeTooShort") }, { 101, TEXT("") }, { 5600, TEXT("") }, { 5601, TEXT("PipeTooLong") } };
	// The length may run from about 100 to 5600, and one unit past either limit is refused. The
	// shape stays one piece with two points even then, whichever mode is set.
	for (const auto& Case : Cases)
	{
		const FVector Start(0, (&Case - Cases) * 2000.0, 20000);
		const USceneComponent* const From = PutPort(Start, FRotator::ZeroRotator);
		const USceneComponent* const To = PutPort(Start + FVector(Case.Distance, 0, 0), FRotator(0, 180, 0));
		for (const TCHAR* Mode : Modes)
		{
			EXPECT_EQ(ReasonsOf(Route(Host, From, To, Mode)), Case.Reasons) << Case.Distance;
			EXPECT_EQ(PointsOf(Host.GetHologram()).Num(), 2);
		}
	}
}

TEST_F(Pipes, TheRiserModeClimbsVerticallyWhereverThereIsRoomForIt)
{
	const struct
	{
		double StartPitch;
		FVector End;
		FRotator EndFacing;
		bool bClimbsVertically;
	} Cases[] = {
		{ 0, { 2000, 0, 1500 }, { 0, 180, 0 }, true }, // The standard riser.
		{ 0, { 2000, 0, 400 }, { 0, 180, 0 }, false }, // Too little height.
		{ 90, { 400, 0, 1500 }, { 0, 180, 0 }, true }, // The start is the riser.
		{ 0, { 480, 0, 1500 }, { -90, 0, 0 }, true }, // The end receives the riser.
		{ 0, { 2000, 0, 1500 }, { -90, 0, 0 }, true }, // The lines of the two ends meet.
		{ 0, { 2000, 0, 1500 }, { 90, 0, 0 }, true }, // The riser passes an end that faces away.
		{ -67, { 196, -618, -1500 }, { 48, 20, 0 }, false }, // The last piece is straight and shorter than a bend.
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FVector Start(0, (&Case - Cases) * 2000.0, 20000);
		AKRHologram* const Hologram = Route(Host, PutPort(Start, FRotator(Case.StartPitch, 0, 0)), PutPort(Start + Case.End, Case.EndFacing), RiserMode);
		EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));

		const USplineComponent* const Spline = Hologram->FindComponentByClass<USplineComponent>();
		float VerticalLength = 0.f;
		for (float Distance = 0.f; Distance < Spline->GetSplineLength(); Distance += 10.f)
		{
			// Samples every 10 units and counts those that rise within about six degrees of
			// vertical. A standard riser over 1500 loses a bend of radius 199 at its foot and its
			// top, which leaves about 1102, well over the 800 asked for below. A climb of 400
			// keeps next to nothing.
			VerticalLength += Spline->GetWorldDirectionAtDistanceAlongSpline(Distance).Z > 0.995 ? 10.f : 0.f;
		}
		EXPECT_EQ(VerticalLength > 800.f, Case.bClimbsVertically) << VerticalLength;
	}
}

TEST_F(Pipes, ARiserThatPassesItsEndKeepsRoomToTurnOverAccordingToTheEndsPitch)
{
	const FVector Start(0, 0, 20000);
	const FRotator Facing(60, 0, 0);
	AKRHologram* const Hologram = Route(Host, PutPort(Start, FRotator::ZeroRotator), PutPort(Start + FVector(2000, 0, 1500), Facing), RiserMode);

	// The riser stands one lead and one radius in front of the end, less the room for the turn.
	const FVector Foot(2000 + (100 + 199) * Facing.Vector().X - 2 * 199 * Facing.Vector().Z, 0, 199);
	// With a pitch of 60 degrees the foot lies at 2000 + 299 * 0.5 - 398 * 0.866, or about 1805,
	// along X. Its height is one radius, as the first bend ends there. Points are relative to the
	// start of the pipe.
	EXPECT_TRUE(PointsOf(Hologram).ContainsByPredicate([&](const FSplinePointData& Point) { return Point.Location.Equals(Foot, 1.0); }));
}

TEST_F(Pipes, TheCurvedModeWidensATightTurnWithOnePointForEachEnd)
{
	const FVector Start(0, 0, 20000);
	AKRHologram* const Hologram = Route(Host, PutPort(Start, FRotator::ZeroRotator), PutPort(Start + FVector(-900, 250, 0), FRotator(0, 180, 0)), Modes[2]);
	EXPECT_EQ(ReasonsOf(Hologram), TEXT(""));
	// The end lies behind the start and both ports face outwards, so the pipe has to turn back on
	// itself. More than four points show that the turn was widened, and six is four plus one for
	// either end.
	EXPECT_GT(PointsOf(Hologram).Num(), 4);
	EXPECT_LE(PointsOf(Hologram).Num(), 6);
}

TEST_F(Pipes, MixedFluidsTakenOrMissingPortsAndForgedShapesAreRefused)
{
	UKRPipeConnectionComponent* const From = PutPort(Site + FVector(0, 0, 500), FRotator::ZeroRotator);
	UKRPipeConnectionComponent* const To = PutPort(Site + FVector(1500, 0, 500), FRotator(0, 180, 0));
	Replicate();
	AKRHologram* const Hologram = Route(Ada, From, To);
	EXPECT_EQ(Ada.Send(), TEXT(""));

	// The server's own hologram is still in its first step, in which bends are not tested.
	const TArray<FSplinePointData> Honest = PointsOf(Hologram);
	// The extra point lies 600 units to the side and has a tangent of just 5, which forces a sharp
	// bend into a straight pipe. The ends stay where they were, so the refusal must come from the
	// shape.
	PointsOf(Hologram).Insert(FSplinePointData(FVector(700, 600, 0), FVector(5, 0, 0)), 1);
	EXPECT_EQ(Ada.Send(), TEXT("PipeInvalidShape"));
	PointsOf(Hologram)[1].Location.Y = 1e12;
	EXPECT_TRUE(Ada.Send().Contains(TEXT("PipeTooLong")));
	PointsOf(Hologram) = Honest;

	// One port with water and one without a fluid still fit together. Two different fluids do not,
	// and that refusal is lifted again before the port is taken and then destroyed.
	From->SetFluidDescriptor(Water);
	EXPECT_EQ(Ada.Send(), TEXT(""));
	To->SetFluidDescriptor(LoadContentClass(TEXT("Items/Desc_MarshGas")));
	EXPECT_EQ(Ada.Send(), TEXT("PipeFluidTypeMismatch"));
	To->SetFluidDescriptor(Water);
	To->SetConnection(SpawnFluidSink(Server, To->GetComponentLocation()));
	EXPECT_EQ(Ada.Send(), TEXT("InvalidPlacement"));
	To->GetOwner()->Destroy();
	EXPECT_EQ(Ada.Send(), TEXT("InvalidPlacement"));

	// The array holds one entry for either end of the pipe. With one missing the message cannot be
	// read at all, so no reasons come back.
	ValueOf<TArray<TObjectPtr<AKRBuildablePassthrough>>>(Hologram, TEXT("mSnappedPassthroughs")).Pop();
	EXPECT_EQ(Ada.Send(), TEXT("malformed"));
}

TEST_F(Pipes, InTheOpenAPipeBringsItsSupportsAndMeetsTheirTops)
{
	StartOnSupport();
	const FVector Foot = Site + FVector(-1400, 800, 0);
	Ada.Gun->AimAt(Foot);
	EXPECT_FALSE(Ada.GetHologram()->DoMultiStepPlacement(true));
	EXPECT_FALSE(Ada.Click());
	Ada.GetHologram()->SetSnapToGuideLines(true);
	// With guide lines on, the aimed 390 becomes a length of 400. The notch tilts the top by 22.5
	// degrees, and the aim is repeated so that a frame applies it.
	Ada.AimAtHeight(Foot, 390);
	Ada.GetHologram()->Scroll(1);
	Ada.AimAtHeight(Foot, 390);
	EXPECT_TRUE(Ada.Click());
	const int32 Clay = Ada.GetHologram()->GetCost(true)[0].Amount;

	const AKRBuildablePipeline* const Pipe = Build<AKRBuildablePipeline>();
	// A unit of pipe costs two and either support one. The cost is read before the build, while
	// the hologram still has its supports as children.
	EXPECT_EQ(Clay, 2 * Pipe->GetDismantleRefundReturnsMultiplier() + 2);
	const TArray<AKRBuildablePipelineSupport*> Supports = FindStanding<AKRBuildablePipelineSupport>(Server);
	ASSERT_EQ(Supports.Num(), 2);
	EXPECT_EQ(Supports[1]->mLength, 400.f);
	EXPECT_EQ(Supports[1]->mVerticalAngle, 22.5f);
	for (const auto& [End, Support] : { std::pair(Pipe->GetConnection0(), Supports[0]), std::pair(Pipe->GetConnection1(), Supports[1]) })
	{
		EXPECT_TRUE(IsNear(End->GetComponentLocation(), Support->mSnapOnly0->GetComponentLocation()));
		EXPECT_GT(End->GetForwardVector() | Support->mSnapOnly0->GetForwardVector(), 0.999);
		EXPECT_GT(Support->GetActorUpVector().Z, 0.9999);
	}
}

TEST_F(Pipes, TheEndSupportFollowsThePipeUntilItIsScrolledAndKeepsThatInAnotherRecipe)
{
	StartOnSupport();
	const auto YawOfEndAt = [this](const FVector& Offset)
	{
		Ada.Gun->AimAt(Site + Offset);
		return GetEndSupport()->GetActorRotation().Yaw;
	};

	// The end faces away from the point two bend radii ahead of the start.
	EXPECT_NEAR(YawOfEndAt(FVector(-1398, 1000, 0)), 135, 0.1);
	// The start faces -X and a bend has a radius of 199, so the point lies at -398. An end at
	// -398, 1500 is straight to its side, at 90 degrees. The end at -1398, 1000 is 1000 away in
	// both directions, at 135 degrees.
	EXPECT_NEAR(YawOfEndAt(FVector(-398, 1500, 0)), 90, 0.1);
	Ada.GetHologram()->Scroll(2);
	// Two notches turn the support from 90 to 110 degrees. The aim is back where it gave 135
	// before, so the support has stopped following.
	EXPECT_NEAR(YawOfEndAt(FVector(-1398, 1000, 0)), 110, 0.1);

	AKRHologram* const Old = Ada.GetHologram();
	AKRHologram* const New = AKRHologram::SpawnHologramFromRecipe(LoadContentClass(TinPipeRecipe), Ada.Gun, FVector::ZeroVector);
	New->ReplaceHologram(Old, true);
	// The new hologram gets a frame with the same aim, so an equal length shows that it took over
	// the start and the scrolled heading.
	RunHologramFrame(*New, TraceAim(Ada.GetWorld(), Site + FVector(-1398, 1000, 1000), Site + FVector(-1398, 1000, 0)), Ada.Gun->GetBuilderInventory());
	EXPECT_EQ(ReasonsOf(New), TEXT(""));
	EXPECT_NEAR(CastChecked<AKRPipelineHologram>(New)->GetSplineLength(), CastChecked<AKRPipelineHologram>(Old)->GetSplineLength(), 0.1);
}

TEST_F(Pipes, AnUnchangedAimKeepsTheMarkersAroundTheEndSupportAndAPortPutsTheSupportAway)
{
	const FVector PumpLocation = Site + FVector(-4500, 600, 200);
	Put(TEXT("Pipes/Build_Pump"), PumpLocation);
	Replicate();
	StartOnSupport();
	const USceneComponent* const Port = PipePort(FindBuildingAt(Ada.GetWorld(), PumpLocation), 1);
	const auto AimBesidePump = [&]
	{
		Ada.Gun->AimAt(PumpLocation + FVector(700, -500, -200));
		return TArray<TObjectPtr<USceneComponent>>(Port->GetAttachChildren());
	};

	const TArray<TObjectPtr<USceneComponent>> Markers = AimBesidePump();
	ASSERT_FALSE(GetEndSupport()->IsDisabled());
	ASSERT_EQ(Markers.Num(), 1);
	// The children are copied on each call, so equal arrays mean that the very same marker
	// component survived the second frame and was not made anew.
	EXPECT_TRUE(AimBesidePump() == Markers);

	Ada.AimAtPort(Port);
	EXPECT_TRUE(GetEndSupport()->IsDisabled());
}

TEST_F(Pipes, ASupportWithoutASecondStepDoesNotFinishAPipeThatHasNoShape)
{
	SetValue<UClass*>(ChangeDefaults<UObject>(LoadContentClass(TEXT("Pipes/Holo_Pipe"))), TEXT("mDefaultPipelineSupportRecipe"),
		LoadContentClass(TEXT("Pipes/Recipe_PipeRack")));
	const USceneComponent* const Port = PutPort(Site + FVector(0, 0, 500), FRotator(90, 0, 0));
	Host.Gun->Hold(ClayPipeRecipe);
	AimInto(Host, Port);
	EXPECT_FALSE(Host.Click());

	// The level mode cannot leave a port that faces up.
	for (const int32 ModeIndex : { 1, 0 })
	{
		Host.SetMode(Modes[ModeIndex]);
		Host.Gun->AimAt(Site + FVector(1500, 0, 0));
		// A rack has no second step, so its click would end the placement. The click in the level
		// mode must be refused without losing the fixed start, because the automatic mode then
		// finishes the same pipe.
		EXPECT_EQ(Host.Click(), ModeIndex == 0);
	}
}

TEST_F(Pipes, ALockedEndSupportKeepsItsHeadingAndThePipeFollowsItsNudges)
{
	StartOnSupport();
	const FVector Foot = Site + FVector(-398, 1500, 0);
	Ada.Gun->AimAt(Foot);
	Ada.GetHologram()->LockHologramPosition(true);
	ASSERT_EQ(Ada.GetHologram()->GetNudgeHologramTarget(), GetEndSupport());
	for (int32 Nudge = 0; Nudge < 3; ++Nudge)
	{
		// Each nudge moves the support by 100 units. The aim far away after each one must neither
		// move the locked support nor undo the nudge, so the three add up to 300.
		EXPECT_EQ(GetEndSupport()->NudgeTowardsWorldDirection(FVector(-1, 0, 0)), ENudgeFailReason::NFR_Success);
		Ada.Gun->AimAt(Site + FVector(2000, 0, 0));
	}

	const USceneComponent* const End = Build<AKRBuildablePipeline>()->GetConnection1();
	EXPECT_TRUE(IsNear(End->GetComponentLocation(), Foot + FVector(-300, 0, 200)));
	// The heading is still the 90 degrees from the moment of locking. Had it followed the pipe
	// after the nudges, it would be about 101 degrees, and the Y part of the direction would be
	// 0.981.
	EXPECT_GT(End->GetForwardVector().Y, 0.999);
	EXPECT_TRUE(FindBuildingAt<AKRBuildablePipelineSupport>(Server, Foot + FVector(-300, 0, 0)));
}

TEST_F(Pipes, BuildingOnReleaseLetsTheEndSupportTiltWithThePipeExceptOnFoundations)
{
	const USceneComponent* const Port = PutPort(Site + FVector(0, 0, 1200), FRotator::ZeroRotator);
	const FVector Ground = Site + FVector(1500, 0, 0);
	const FVector Slab = Site + FVector(1500, 1200, 100);
	Put(TEXT("Architecture/Build_SolidSlab"), Slab - FVector(0, 0, 50));
	Replicate();
	// The pipe falls from a port at 1200 to the ground, so a support that follows it gets a
	// negative vertical angle. That takes building on release, bare ground and the other option
	// switched off. The support itself stays upright in all cases, since just its top tilts.
	const struct
	{
		bool bBuildOnRelease, bTiltOnlyWhileSnapping;
		FVector Aim;
		bool bTilts;
	} Cases[] = { { false, false, Ground, false }, { true, false, Ground, true }, { true, false, Slab, false }, { true, true, Ground, false } };
	for (const auto& Case : Cases)
	{
		SetOptions(Case.bBuildOnRelease, Case.bTiltOnlyWhileSnapping);
		Ada.Gun->Hold(ClayPipeRecipe);
		AimInto(Ada, Port);
		EXPECT_FALSE(Ada.Click());
		Ada.Gun->AimAt(Case.Aim);
		EXPECT_EQ(GetEndSupport()->GetVerticalAngle() < -10.f, Case.bTilts) << &Case - Cases;
		EXPECT_GT(GetEndSupport()->GetActorUpVector().Z, 0.9999);
	}
}

TEST_F(Pipes, AStartOnASnapPointTurnsTowardsTheAimExceptInTheFrameOfAChangeOfMode)
{
	Put(TEXT("Pipes/Build_PipeProp"), Site);
	AKRHologram* const Hologram = Host.Gun->Hold(ClayPipeRecipe);
	Host.SetMode(Modes[0]);
	const auto LeavesAlongX = [&](const FVector& Offset)
	{
		Host.Gun->AimAt(Site + Offset);
		return FMath::RoundToInt32(PointsOf(Hologram)[0].LeaveTangent.GetSafeNormal().X);
	};
	EXPECT_EQ(LeavesAlongX(FVector(-100, 0, 0)), -1);
	EXPECT_EQ(LeavesAlongX(FVector(100, 0, 0)), 1);
	EXPECT_FALSE(Host.Click());
	EXPECT_EQ(LeavesAlongX(FVector(1500, 900, 0)), 1);
	EXPECT_EQ(LeavesAlongX(FVector(-1500, 900, 0)), -1);
	Host.SetMode(Modes[2]);
	// Two frames with the same aim differ here. In the first one after the change of mode the
	// start faces +X again although the aim lies at -X, and in the next it turns towards the aim.
	EXPECT_EQ(LeavesAlongX(FVector(-1500, 900, 0)), 1);
	EXPECT_EQ(LeavesAlongX(FVector(-1500, 900, 0)), -1);
}

TEST_F(Pipes, APipeOrTubeJoinsAnotherThatHasNotYetReachedTheClientFromEitherSideOfASupport)
{
	const struct
	{
		const TCHAR* Recipe;
		const TCHAR* Support;
		bool bEndsThere;
	} Cases[] = {
		{ ClayPipeRecipe, TEXT("Pipes/Build_PipeProp"), false },
		{ ClayPipeRecipe, TEXT("Pipes/Build_PipeProp"), true },
		{ TEXT("Pipes/Recipe_Tube"), TEXT("Pipes/Build_TubeProp"), false },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		const FVector Middle = Site + FVector(0, (&Case - Cases) * 2000.0, 0);
		const FVector Left = Middle + FVector(-1500, 0, 0);
		const FVector Right = Middle + FVector(1500, 0, 0);
		for (const FVector& Location : { Left, Middle, Right })
		{
			Put(Case.Support, Location);
		}
		Replicate();

		// The client does not receive the first pipe, because no time passes.
		const auto Place = [&](const FVector& From, const FVector& To)
		{
			// Both aims are moved 50 units towards the other end, so the middle support is
			// approached from opposite sides by the two pipes.
			const FVector Inwards = (To - From).GetSafeNormal() * 50;
			Ada.Gun->Hold(Case.Recipe);
			Ada.Gun->AimAt(From + Inwards);
			EXPECT_FALSE(Ada.Click());
			Ada.Gun->AimAt(To - Inwards);
			EXPECT_TRUE(Ada.Click());
		};
		const auto Lay = [&](const FVector& From, const FVector& To)
		{
			Place(From, To);
			return Ada.Build<AKRBuildablePipeBase>();
		};
		const AKRBuildablePipeBase* const First = Lay(Left, Middle);
		// A pipe laid from the right towards the middle meets the first with its connection 1, one
		// laid from the middle with its connection 0.
		const AKRBuildablePipeBase* const Second = Case.bEndsThere ? Lay(Right, Middle) : Lay(Middle, Right);
		EXPECT_EQ(NeighbourAt(First->GetConnection1()), Second);
		EXPECT_EQ(NeighbourAt(Second->GetConnectionAt(Case.bEndsThere ? 1 : 0)), First);
		Place(Left, Middle);
		EXPECT_NE(Ada.Send().Find(TEXT("InvalidPlacement")), INDEX_NONE) << "The same pipe stands there already.";
	}
}

TEST_F(Pipes, ARequestBuildsThePipeAndAPlayerWhoJoinsLaterSeesTheServersPreview)
{
	StartOnSupport();
	Ada.Gun->AimAt(Site + FVector(-1400, 800, 0));
	Ada.Gun->RequestBuild();
	Replicate();
	EXPECT_EQ(FindStanding<AKRBuildablePipeline>(Ada.GetWorld()).Num(), 1);
	EXPECT_EQ(FindStanding<AKRBuildablePipelineSupport>(Ada.GetWorld()).Num(), 2);

	Host.Gun->Hold(ClayPipeRecipe);
	Host.Gun->AimAt(Site + FVector(0, -2000, 0));
	Host.Click();
	// The two clicks fix the start support and its height, and the end is left as an aim. Bo joins
	// after that, so his copy must get its shape from the replicated state and not from a later
	// change.
	Host.Click();
	Host.Gun->AimAt(Site + FVector(-1400, -3000, 0));
	const FRemoteBuilder Bo = AddBuilder(TEXT("?Name=Bo"));
	const AKRPipelineHologram* const Seen = FindActor<AKRPipelineHologram>(Bo.GetWorld());
	ASSERT_TRUE(Seen);
	EXPECT_NEAR(Seen->GetSplineLength(), CastChecked<AKRPipelineHologram>(Host.GetHologram())->GetSplineLength(), 1);
	EXPECT_EQ(TInlineComponentArray<USplineMeshComponent*>(Seen).Num(), FMath::RoundToInt32(Seen->GetSplineLength() / 200));
}

TEST_F(Pipes, AnEndOnAWallGetsABracketThatRunsAlongTheWall)
{
	BuildLightweight(Server, TEXT("Wall"), Site + FVector(-2000, 1000, 0));
	Replicate();
	StartOnSupport();
	Ada.Gun->AimAt(Site + FVector(-2000, 1000, 200), Site + FVector(-1000, 1000, 200));
	EXPECT_TRUE(Ada.Click());

	const AKRBuildablePipeline* const Pipe = Build<AKRBuildablePipeline>();
	const AKRBuildable* const Bracket = FindBuildingAt(Server, Site + FVector(-1975, 1000, 200));
	ASSERT_TRUE(Bracket);
	const USceneComponent* const SnapPoint = Bracket->FindComponentByClass<UKRPipeConnectionComponent>();
	EXPECT_TRUE(IsNear(Pipe->GetConnection1()->GetComponentLocation(), SnapPoint->GetComponentLocation()));
	EXPECT_GT(Pipe->GetConnection1()->GetForwardVector().Y, 0.999);
	EXPECT_GT(SnapPoint->GetForwardVector().Y, 0.999);
	// Just the support at the start is counted, because the bracket on the wall is not a pipeline
	// support.
	EXPECT_EQ(FindStanding<AKRBuildablePipelineSupport>(Server).Num(), 1);
}

TEST_F(Pipes, TwoPipesMeetInAHoleAndAnUpgradeKeepsItsPlaceWhateverTheMessageSays)
{
	AKRBuildablePassthrough* const Hole = PutHole(Site + FVector(1200, 0, 1500));
	UKRPipeConnectionComponent* const Above = PutPort(Site + FVector(0, 0, 2400), FRotator::ZeroRotator);
	UKRPipeConnectionComponent* const Below = PutPort(Site + FVector(0, 0, 600), FRotator::ZeroRotator);
	UKRPipeConnectionComponent* const Rival = PutPort(Site + FVector(2400, 0, 2400), FRotator(0, 180, 0));
	Replicate();

	// Both later requests are written while the hole is still empty.
	RouteIntoHole(Rival, Hole);
	const FConstructHologramMessage Late = Ada.Gun->MakeMessage();
	RouteIntoHole(Below, Hole);
	const FConstructHologramMessage FromBelow = Ada.Gun->MakeMessage();
	RouteIntoHole(Above, Hole);
	AKRBuildablePipeline* const Upper = Build<AKRBuildablePipeline>();
	ASSERT_TRUE(Ada.OnServer->Receive(Late));
	// The pipe from above has taken the upper side of the hole, which this message also asks for.
	// The one from below wants the free side and is still accepted, although it was written just
	// as early.
	EXPECT_TRUE(ReasonsOf(Host.GetHologram()).Contains(TEXT("InvalidPlacement")));
	const AKRBuildablePipeline* const Lower = Ada.Request<AKRBuildablePipeline>(FromBelow);
	ASSERT_TRUE(Lower);
	EXPECT_EQ(Hole->GetTopSnappedConnection(), Upper->GetConnection1());
	EXPECT_EQ(Hole->GetBottomSnappedConnection(), Lower->GetConnection1());
	EXPECT_EQ(NeighbourAt(Lower->GetConnection1()), Upper);
	Replicate();

	AKRBuildablePipeline* Old = Upper;
	for (const bool bForged : { false, true })
	{
		const float Length = Old->GetLength();
		// The first round turns the clay pipe into tin, so the second goes back to clay. Old is
		// replaced at the end of a round, and the aim has to follow the pipe that stands now.
		AKRHologram* const Hologram = Ada.Gun->Hold(bForged ? ClayPipeRecipe : TinPipeRecipe);
		Ada.Gun->AimAt(Old->GetSplineComponent()->GetWorldLocationAtDistanceAlongSpline(500));
		ASSERT_TRUE(Hologram->GetUpgradedActor());
		EXPECT_TRUE(Ada.Click());
		if (bForged)
		{
			EXPECT_TRUE(Ada.Send(nullptr).Contains(TEXT("InvalidPlacement")));
			EXPECT_TRUE(Ada.Send(Hole).Contains(TEXT("InvalidPlacement")));
			// These changes give the message another shape, place, hole and connection than the
			// old pipe has. The results below are the same as in the round without them, so the
			// server must take these values from the pipe that is upgraded.
			PointsOf(Hologram).Last().Location *= 3;
			Hologram->SetActorLocation(Site);
			ValueOf<TArray<TObjectPtr<AKRBuildablePassthrough>>>(Hologram, TEXT("mSnappedPassthroughs"))[1] = nullptr;
			SetValue<UObject*>(Hologram, TEXT("mSnappedConnectionComponents"), nullptr);
		}

		AKRBuildablePipeline* const New = Build<AKRBuildablePipeline>(Old);
		EXPECT_EQ(New->GetLength(), Length);
		EXPECT_TRUE(IsNear(New->GetActorLocation(), Above->GetComponentLocation()));
		EXPECT_EQ(Hole->GetTopSnappedConnection(), New->GetConnection1());
		EXPECT_EQ(New->GetSnappedPassthrough(1), Hole);
		EXPECT_EQ(NeighbourAt(Above), New);
		EXPECT_EQ(NeighbourAt(Lower->GetConnection1()), New);
		EXPECT_TRUE(NetworksMatchConnections(Server));
		Old = New;
	}
}

TEST_F(Pipes, APipeLeavesAHoleOnItsFreeSideAndJoinsThePipeOnTheOther)
{
	const AKRBuildablePassthrough* const Hole = PutHole(Site + FVector(1200, 0, 1500));
	const USceneComponent* const Above = PutPort(Site + FVector(0, 0, 2400), FRotator::ZeroRotator);
	const USceneComponent* const Below = PutPort(Site + FVector(0, 0, 600), FRotator::ZeroRotator);
	Replicate();
	RouteIntoHole(Above, Hole);
	const AKRBuildablePipeline* const Upper = Build<AKRBuildablePipeline>();

	Ada.Gun->Hold(ClayPipeRecipe);
	Ada.Gun->AimAt(Hole->GetActorLocation() - FVector(0, 0, 60), Hole->GetActorLocation() + FVector(0, -500, -60));
	EXPECT_FALSE(Ada.Click());
	AimInto(Ada, Below);
	const AKRBuildablePipeline* const Lower = Build<AKRBuildablePipeline>();
	// The lower pipe starts in the hole this time, so it is its connection 0 that is entered there
	// and linked to the end of the upper one.
	EXPECT_EQ(Hole->GetBottomSnappedConnection(), Lower->GetConnection0());
	EXPECT_EQ(NeighbourAt(Lower->GetConnection0()), Upper);
	EXPECT_TRUE(IsNear(Lower->GetSplineComponent()->GetWorldLocationAtSplinePoint(0), Hole->GetActorLocation() - FVector(0, 0, 75)));
}

TEST_F(Pipes, ARackIsChargedForExactlyTheCopiesThatAreBuilt)
{
	// Racks stand 200 apart, so a length of 650 has room for three above the first, which makes
	// four. A huge length stops at ten and a negative one still leaves one rack. Outside the
	// stacking mode the length does not count. The top rack stands at 200 * (4 - 1) = 600 in the
	// first case.
	const struct
	{
		const TCHAR* Mode;
		float Length;
		int32 NumRacks;
	} Cases[] = { { TEXT("Conveyors/BuildMode_Stack"), 650.f, 4 }, { TEXT("Conveyors/BuildMode_Stack"), 1e30f, 10 },
		{ TEXT("Conveyors/BuildMode_Stack"), -900.f, 1 }, { TEXT("Hologram/BuildMode_Default"), 650.f, 1 } };
	for (const auto& Case : Cases)
	{
		const FVector Foot = Site + FVector((&Case - Cases) * 500.0, 0, 0);
		AKRPipelineSupportHologram* const Hologram = CastChecked<AKRPipelineSupportHologram>(Ada.Gun->Hold(TEXT("Pipes/Recipe_PipeRack")));
		Ada.SetMode(Case.Mode);
		Ada.Gun->AimAt(Foot);
		Hologram->SetSupportLength(Case.Length);
		SetValue(Hologram, TEXT("mVerticalAngle"), 500.f);

		const int32 NumBefore = FindStanding<AKRBuildablePipelineSupport>(Server).Num();
		EXPECT_EQ(Build<AKRBuildablePipelineSupport>()->mVerticalAngle, 90.f);
		EXPECT_EQ(PlatesFor(Hologram), Case.NumRacks);
		EXPECT_EQ(FindStanding<AKRBuildablePipelineSupport>(Server).Num() - NumBefore, Case.NumRacks);
		EXPECT_TRUE(FindBuildingAt(Server, Foot + FVector(0, 0, 200.0 * (Case.NumRacks - 1))));
	}
}

TEST_F(Pipes, AimingSidewaysTiltsASupportInStepsIfTheOptionAndTheGuidelineKeyAgree)
{
	// Offset is turned into a small yaw of the gun: 42.5 / 140.625 is 0.302 in radians, or about
	// 17 degrees, and gives a tilt of 45. Tilts come in steps of 22.5 and end at 90. With option
	// and key both on, a smaller offset is enough: 12.5 already gives a step, while 29 gives none
	// without them.
	const struct
	{
		bool bTiltOnlyWhileSnapping, bIsSnapping;
		double Offset;
		float Tilt;
	} Cases[] = { { false, false, 29, 0.f }, { false, false, 31, 22.5f }, { false, false, 42.5, 45.f }, { false, false, -42.5, -45.f },
		{ false, false, 200, 90.f }, { false, true, 42.5, 0.f }, { true, true, 12.5, 22.5f }, { true, true, 6, 0.f }, { true, false, 42.5, 0.f } };
	for (const auto& Case : Cases)
	{
		SetOptions(false, Case.bTiltOnlyWhileSnapping);
		AKRPipelineSupportHologram* const Hologram = CastChecked<AKRPipelineSupportHologram>(Host.Gun->Hold(TEXT("Pipes/Recipe_PipeProp")));
		Host.Gun->AimAt(Site);
		EXPECT_FALSE(Host.Click());

		const FVector Eye = Site + FVector(-1000, 0, 500);
		Hologram->SetSnapToGuideLines(Case.bIsSnapping);
		Host.Gun->AimAt(Eye + FRotator(0, -FMath::RadiansToDegrees(Case.Offset / 140.625), 0).Vector() * 500, Eye);
		EXPECT_EQ(Hologram->GetVerticalAngle(), Case.Tilt) << &Case - Cases;
	}
}

TEST_F(Pipes, ATankStacksOnAnotherThatHasAStackingHeight)
{
	AKRBuildablePipeReservoir* const Lower = Put<AKRBuildablePipeReservoir>(TEXT("Pipes/Build_Cistern"), Site, FRotator(0, 30, 0));
	Replicate();
	Ada.Gun->Hold(TEXT("Pipes/Recipe_Cistern"));
	Ada.Gun->AimAt(Site + FVector(50, 50, 400));
	const AKRBuildable* const Upper = Build();
	EXPECT_TRUE(IsNear(Upper->GetActorLocation(), Site + FVector(0, 0, 400)));
	EXPECT_NEAR(Upper->GetActorRotation().Yaw, 30, 0.1);

	Lower->mStackingHeight = 0.f;
	// Host is Ada's builder on the server, whose gun still holds the tank from her message, so no
	// Hold is needed. It has to be this gun, because the height was changed in the server's world.
	Host.Gun->AimAt(Site + FVector(0, 0, 200), Site + FVector(1000, 0, 200));
	EXPECT_EQ(ReasonsOf(Host.GetHologram()), TEXT("InvalidAimLocation"));
}

TEST_F(Pipes, AClientsTankHasFeetOnTheGroundAndNoneOnAnotherTank)
{
	SetValue<UClass*>(ChangeDefaults<UObject>(LoadContentClass(TEXT("Pipes/Desc_Cistern"))), TEXT("mBuildableClass"),
		LoadContentClass(TEXT("/Tests/Hologram/Build_LeggedTank")));
	// The rounds depend on each other: the first tank is built on the bare ground, and the same
	// aim then meets that tank, on which the second one needs no feet.
	for (const int32 NumFeet : { 4, 0 })
	{
		Ada.Gun->Hold(TEXT("Pipes/Recipe_Cistern"));
		Ada.Gun->AimAt(Site);
		EXPECT_EQ(Ada.Send(), TEXT(""));
		EXPECT_EQ(Host.GetHologram()->FindComponentByClass<UKRFactoryLegsComponent>()->GetFeetOffsets().Num(), NumFeet);
		Build();
	}
}
