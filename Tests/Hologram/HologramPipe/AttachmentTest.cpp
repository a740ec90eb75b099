/*
 * Sets pumps, valves and junctions on pipes and checks which buildings their numbered ports end up
 * joined to. A typical test spawns pipes in the server's world, runs a gun's hologram against an
 * aim, builds the result and follows the ports to their neighbours. Ada's gun works from what her
 * client has received, so server changes need a replication or passing time before she can aim at
 * them, and some tests skip that to give her a stale view. The last two tests also read the
 * head-lift path that a pump's hologram computes along joined pipes.
 */
#include "Buildables/KRBuildablePipelinePump.h"
#include "Hologram/KRPipelinePumpHologram.h"
#include "Lightweights.h"
#include "NetworkAudit.h"
#include "PipeBuilders.h"
#include "PowerGrid.h"

namespace
{
	const FVector PipeStart = Site + FVector(0, 0, 500);

	/** Returns the first point of a line of straight pipes that reaches a height, found in steps of a millimetre. */
	FVector WalkUpTo(double Height, std::initializer_list<FVector> Corners)
	{
		// The walk starts on the first corner, so the loop's first round does nothing. A step is
		// taken only while the corner is more than 0.1 away, which keeps the point from stepping
		// past it and swinging to and fro. If the height is not reached, the result lies near the
		// last corner.
		FVector Point = *Corners.begin();
		for (const FVector& Corner : Corners)
		{
			while (Point.Z < Height && FVector::Dist(Point, Corner) > 0.1)
			{
				Point += (Corner - Point).GetSafeNormal() * 0.1;
			}
		}
		return Point;
	}

	bool HasPointAt(const TArray<FTransform>& Points, const FVector& Location)
	{
		return Points.ContainsByPredicate([&](const FTransform& Point) { return Point.GetLocation().Equals(Location, 0.5); });
	}

	class Attachments : public FPipeBuilders
	{
	public:
		/** Aims at a level pipe that runs along X, from the side. */
		static void AimAtPipe(const FRemoteBuilder& Builder, const FVector& Point) { Builder.Gun->AimAt(Point, Point + FVector(0, -400, 0)); }

		/** Builds what the server's gun sets down where it hits a building. */
		AKRBuildable* BuildOn(AActor* Target, const FVector& Point, const TCHAR* Recipe) const
		{
			// The hit is made up instead of traced, so nothing in front of the target can catch
			// the aim. HitOn takes the point in the target's own space, hence the inverse
			// transform. No click is needed: Build sets down what this one frame has placed.
			AKRHologram* const Hologram = Host.Gun->Hold(Recipe);
			const FVector PointOnTarget = Target->GetActorTransform().InverseTransformPosition(Point);
			RunHologramFrame(*Hologram, HitOn(Target, PointOnTarget, FVector::UpVector), Host.OnServer->GetBuilderInventory());
			return Host.Build<AKRBuildable>();
		}
	};
}

// Nine rounds combine three places on a pipe of 1000 units with three kinds: 0 is a pump, 1 a pump
// turned by a notch, 2 a junction turned by a notch. At 30 and 970 the building meets an end of
// the pipe, while at 400 it cuts the pipe in two.
TEST_F(Attachments, APumpOrJunctionJoinsBothSidesOfAPipeAndFluidMovesAlongThePumpsArrow)
{
	struct FPlaced
	{
		FVector Location;
		bool bIsPump;
	};
	// Locations are kept instead of pointers, because the second flow check must find the
	// buildings again in the world that Restart returns.
	TArray<FPlaced> Placed;
	for (const double Offset : { 30.0, 400.0, 970.0 })
	{
		for (const int32 Kind : { 0, 1, 2 })
		{
			SCOPED_TRACE(testing::Message() << "offset " << Offset << ", kind " << Kind);
			const bool bTurned = Kind == 1;
			const FVector Start = PipeStart + FVector(0, Placed.Num() * 600.0, 0);
			const FVector End = Start + FVector(1000, 0, 0);
			UKRPipeConnectionComponent* const Source = SpawnFluidSource(Server, bTurned ? End : Start, Water);
			UKRPipeConnectionComponent* const Sink = SpawnFluidSink(Server, bTurned ? Start : End);
			// For the turned pump the source sits at the far end, yet the pipe is still laid from
			// Start to End. Water then runs against the pipe's own direction, and the pump has to
			// face along -X.
			LinkByPipe(bTurned ? Sink : Source, bTurned ? Source : Sink);
			Put(TEXT("Pipes/Build_PipeRack"), Start + FVector(400, 0, -200)); // This support only carries the pipe.
			Advance(2, 0.1f);

			AKRHologram* const Hologram = Ada.Gun->Hold(Kind == 2 ? JunctionRecipe : PumpRecipe);
			AimAtPipe(Ada, Start + FVector(Offset, 0, 0));
			Hologram->Scroll(Kind > 0);
			AimAtPipe(Ada, Start + FVector(Offset, 0, 0));
			EXPECT_EQ(Ada.Click(), Kind == 2);

			const int32 NumPipes = FindStanding<AKRBuildablePipeline>(Server).Num();
			AKRBuildable* const Built = Build();
			EXPECT_EQ(FindStanding<AKRBuildablePipeline>(Server).Num() - NumPipes, Offset == 400.0 ? 1 : 0);
			EXPECT_NEAR(Built->GetActorForwardVector().X, bTurned ? -1 : 1, 0.001);
			EXPECT_NEAR(FMath::Abs(Built->GetActorRotation().Roll), Kind == 2 ? 45 : 0, 0.1);
			for (const auto& [Number, Port] : { std::pair(0, Source), std::pair(1, Sink) })
			{
				// At the end where the building stands, its port links straight to the source or
				// sink. Otherwise the two share a pipe, which is then the neighbour of both.
				EXPECT_TRUE(PipePort(Built, Number)->GetConnection() == Port || NeighbourAt(PipePort(Built, Number)) == NeighbourAt(Port));
				EXPECT_TRUE(Port->IsConnected());
			}
			Placed.Add({ Built->GetActorLocation(), Kind != 2 });
		}
	}

	const auto ExpectFlow = [&](UWorld* World)
	{
		Advance(15, 0.1f);
		EXPECT_TRUE(NetworksMatchConnections(World));
		for (const FPlaced& Each : Placed)
		{
			AKRBuildablePipelineAttachment* const Attachment = FindBuildingAt<AKRBuildablePipelineAttachment>(World, Each.Location);
			ASSERT_TRUE(Attachment);
			EXPECT_GT(Attachment->GetFluidBox()->Content, 0.f) << &Each - Placed.GetData();
			EXPECT_TRUE(!Each.bIsPump || FMath::Abs(Attachment->GetFluidBox()->FlowThrough) > 0.5f) << &Each - Placed.GetData();
		}
	};
	ExpectFlow(Server);
	ExpectFlow(Restart(Server));
}

// The side pipeline left at port 2 guides the new junction back to the old place although the aim
// is 25 units off. The gas pipeline ends just as exactly at port 3, but must stay apart because
// the main pipeline carries water.
TEST_F(Attachments, AJunctionThatIsPutBackJoinsTheSidePipelineAgainButNoneOfAnotherFluid)
{
	UKRPipeConnectionComponent* const Source = SpawnFluidSource(Server, PipeStart, Water);
	LinkByPipe(Source, SpawnFluidSink(Server, PipeStart + FVector(1000, 0, 0)));
	const auto Drop = [&](double Error) { return BuildOn(NeighbourAt(Source), PipeStart + FVector(400 + Error, 0, 0), JunctionRecipe); };
	AKRBuildable* const Old = Drop(0);
	UKRPipeConnectionComponent* const Port = PipePort(Old, 2);
	const FVector Start = Port->GetComponentLocation() + Port->GetForwardVector() * 0.001; // The gun also places the end of a pipeline only nearly exactly.
	const AKRBuildablePipeline* const Side = SpawnPipe(Server, Start, Start + Port->GetForwardVector() * 500, Port);
	IKRDismantleInterface::Execute_Dismantle(Old);
	const FVector Opposite = PipePort(Old, 3)->GetComponentLocation();
	const FVector Well = Opposite + PipePort(Old, 3)->GetForwardVector() * 500;
	const AKRBuildablePipeline* const Gas = SpawnPipe(Server, Well, Opposite, SpawnFluidSource(Server, Well, LoadContentClass(TEXT("Items/Desc_MarshGas"))));
	Advance(2, 0.1f);
	AKRBuildable* const New = Drop(25); // A player can only aim by eye.
	EXPECT_TRUE(IsNear(New->GetActorLocation(), Old->GetActorLocation()));
	EXPECT_EQ(NeighbourAt(Side->GetConnection0()), New);
	EXPECT_FALSE(Gas->GetConnection1()->IsConnected());

	// A pump may stand between the junction and the side pipeline.
	AKRBuildable* const Pump = BuildOn(NeighbourAt(PipePort(New, 2)), Start + Port->GetForwardVector() * 20, PumpRecipe);
	IKRDismantleInterface::Execute_Dismantle(New);
	EXPECT_EQ(NeighbourAt(PipePort(Drop(-25), 2)), Pump);
	Advance(0.1);
	EXPECT_TRUE(NetworksMatchConnections(Server));
}

// With tangents half as long as the segment, distance along the spline is not proportional to its
// parameter. Here the speed grows from 2000 at the ends to 5000 in the middle, so the point at 400
// has a parameter of about 0.144 and not 0.1. A cut that ignored this would miss the junction.
TEST_F(Attachments, AJunctionThatIsPutBackByEyeMeetsBothEndsOfALongPipeline)
{
	const FVector Tangent(2000, 0, 0); // The gun, too, draws long segments with tangents that are shorter than they.
	AKRBuildable* const Pipeline = SpawnBuilding<AKRBuildablePipeline>(Server, FastPipe, PipeStart, [&](AKRBuildablePipeline& New)
		{ *New.GetMutableSplinePointData() = { FSplinePointData(FVector::ZeroVector, Tangent), FSplinePointData(Tangent * 2, Tangent) }; });
	const FVector Place = PipeStart + FVector(400, 0, 0);
	AKRBuildable* const Old = BuildOn(Pipeline, Place, JunctionRecipe);
	UKRPipeConnectionComponent* const Port = PipePort(Old, 2);
	SpawnPipe(Server, Port->GetComponentLocation(), Port->GetComponentLocation() + Port->GetForwardVector() * 500, Port);
	IKRDismantleInterface::Execute_Dismantle(Old);
	// The last standing pipeline is taken to be the rejoined main one, so no other pipe may be
	// spawned between the dismantling and this line.
	AKRBuildable* const New = BuildOn(FindStanding<AKRBuildablePipeline>(Server).Last(), Place + FVector(25, 0, 0), JunctionRecipe);
	for (const int32 Number : { 0, 1 })
	{
		const UKRPipeConnectionComponent* const Own = PipePort(New, Number);
		EXPECT_LT(FVector::Dist(Own->GetComponentLocation(), Own->GetConnection()->GetComponentLocation()), 3.0);
	}
}

// The message is written while Ada still sees the halves that met at the old junction, and is
// received after they have gone. The server must cut the pipeline that stands there now, at the
// new junction's place, instead of looking for the vanished end.
TEST_F(Attachments, APipelineIsCutWhereTheNewJunctionStandsEvenIfItsClientSawAnEndThereThatIsGone)
{
	UKRPipeConnectionComponent* const Source = SpawnFluidSource(Server, PipeStart, Water);
	LinkByPipe(Source, SpawnFluidSink(Server, PipeStart + FVector(1000, 0, 0)));
	AKRBuildable* const Old = BuildOn(NeighbourAt(Source), PipeStart + FVector(400, 0, 0), JunctionRecipe);
	Replicate();
	IKRDismantleInterface::Execute_Dismantle(Old);
	Advance(0.1);
	Ada.Gun->Hold(JunctionRecipe);
	AimAtPipe(Ada, PipeStart + FVector(430, 0, 0));
	const FConstructHologramMessage Message = Ada.Gun->MakeMessage();
	Advance(1); // The halves of the old pipeline dissolve while the message is on its way.
	AKRBuildable* const New = Ada.Request<AKRBuildable>(Message);
	ASSERT_TRUE(New);
	// Ports 0 and 1 lie in the middle of a junction, so the end of the cut pipeline has to
	// coincide with the junction's own location.
	EXPECT_TRUE(IsNear(PipePort(New, 0)->GetConnection()->GetComponentLocation(), New->GetActorLocation()));
}

TEST_F(Attachments, APipelineIsWholeAgainWithoutThreeJunctionsRightBehindEachOther)
{
	UKRPipeConnectionComponent* const Source = SpawnFluidSource(Server, PipeStart, Water);
	UKRPipeConnectionComponent* const Sink = SpawnFluidSink(Server, PipeStart + FVector(1500, 0, 0));
	LinkByPipe(Source, Sink);
	TArray<AKRBuildable*> Junctions;
	// The first junction cuts at 700. The piece at the source then takes the one at 655 and the
	// piece at the sink the one at 745, 45 units to either side. They are dismantled in the same
	// order, middle first.
	for (const auto& [Neighbour, Offset] : { std::pair(Source, 700.0), std::pair(Source, 655.0), std::pair(Sink, 745.0) })
	{
		Junctions.Add(BuildOn(NeighbourAt(Neighbour), PipeStart + FVector(Offset, 0, 0), JunctionRecipe));
	}
	for (AKRBuildable* Junction : Junctions)
	{
		IKRDismantleInterface::Execute_Dismantle(Junction);
	}
	EXPECT_EQ(NeighbourAt(Source), NeighbourAt(Sink));
}

TEST_F(Attachments, ScrollingPicksThePortOnAFreeEndAndThenTurnsAroundThePipe)
{
	const AKRBuildablePipeline* const Pipe = SpawnPipe(Server, PipeStart, PipeStart + FVector(1000, 0, 0));
	Replicate();
	AKRHologram* const Hologram = Ada.Gun->Hold(ValveRecipe);
	AimAtPipe(Ada, PipeStart + FVector(980, 0, 0));
	// Before the click, notches switch between the valve's two ports. Three single ones pass 1 and
	// 0 and end at 1, the port that is checked below.
	for (int32 Notch = 0; Notch < 3; ++Notch)
	{
		Hologram->Scroll(-1);
	}
	AimAtPipe(Ada, PipeStart + FVector(980, 0, 0));
	EXPECT_FALSE(Ada.Click());
	EXPECT_FALSE(Hologram->DoMultiStepPlacement(true));
	// After the click the wheel turns the valve about the pipe instead, ten degrees a notch, which
	// gives the 30 degrees checked below.
	Hologram->Scroll(3);
	Ada.AimAtHeight(Site, 5000);
	EXPECT_TRUE(Ada.Click());

	AKRBuildable* const Valve = Build();
	EXPECT_EQ(Pipe->GetConnection1()->GetConnection(), PipePort(Valve, 1));
	EXPECT_TRUE(IsNear(Valve->GetActorLocation(), PipeStart + FVector(1000, 0, 0)));
	EXPECT_NEAR(Valve->GetActorUpVector().Z, FMath::Cos(FMath::DegreesToRadians(30.0)), 0.001);
	EXPECT_NEAR(Valve->GetActorForwardVector().X, -1, 0.001);

	EXPECT_TRUE(Ada.Send().Contains(TEXT("InvalidPlacement")));
	SetValue(Hologram, TEXT("mSnapConnectionIndex"), 2);
	EXPECT_EQ(Ada.Send(), TEXT("malformed"));
}

TEST_F(Attachments, ABendAndAPipeThatCannotBeCutOrHasGoneAreRefused)
{
	AKRBuildablePipeline* const Pipe = SpawnBuilding<AKRBuildablePipeline>(Server, FastPipe, PipeStart,
		[](AKRBuildablePipeline& New)
		{
			*New.GetMutableSplinePointData() = { { FVector::ZeroVector, FVector(600, 0, 0) }, { FVector(1000, 0, 0), FVector(600, 0, 0) },
				{ FVector(1400, 400, 0), FVector(0, 600, 0) } };
		});
	Replicate();
	Ada.Gun->Hold(JunctionRecipe);
	AimAtPipe(Ada, PipeStart + FVector(1000, 0, 0));
	EXPECT_EQ(Ada.Send(), TEXT("PipeAttachmentTooSharpTurn"));
	AimAtPipe(Ada, PipeStart + FVector(300, 0, 0));
	EXPECT_EQ(Ada.Send(), TEXT(""));

	const FLogLines Log;
	IKRDismantleInterface::Execute_Dismantle(Pipe);
	EXPECT_EQ(Ada.Send(), TEXT("InvalidPlacement"));
	EXPECT_EQ(Ada.Send(), TEXT("InvalidPlacement"));
	EXPECT_EQ(Log.Count(TEXT("cannot split")), 1);
	const FConstructHologramMessage Message = Ada.Gun->MakeMessage();
	Pipe->Destroy();
	ASSERT_TRUE(Ada.OnServer->Receive(Message));
	EXPECT_EQ(ReasonsOf(Host.GetHologram()), TEXT("InvalidPlacement"));
}

TEST_F(Attachments, AtASupportAValveJoinsThePipeThatHasNotYetReachedTheClient)
{
	// The values serve twice: they put the rounds in rows 1000 units either side of the site, and
	// they aim the valve two units before or past the middle of the support.
	for (const double Side : { -2.0, 2.0 })
	{
		SCOPED_TRACE(Side);
		const FVector Start = Site + FVector(0, 500 * Side, 0), End = Start + FVector(1600, 0, 0);
		Put(TEXT("Pipes/Build_PipeRack"), Start);
		Put(TEXT("Pipes/Build_PipeRack"), End);
		Replicate();

		// The client does not receive the pipe, because no time passes.
		Ada.Gun->Hold(ClayPipeRecipe);
		Ada.Gun->AimAt(Start + FVector(20, 0, 100));
		EXPECT_FALSE(Ada.Click());
		Ada.Gun->AimAt(End + FVector(-20, 0, 100));
		EXPECT_TRUE(Ada.Click());
		const AKRBuildablePipeline* const Pipe = Ada.Build<AKRBuildablePipeline>();
		Ada.Gun->Hold(ValveRecipe);
		Ada.Gun->AimAt(End + FVector(Side, 0, 100));
		EXPECT_TRUE(Ada.Click());
		const AKRBuildable* const Valve = Ada.Build<AKRBuildable>();
		EXPECT_EQ(NeighbourAt(Pipe->GetConnection1()), Valve);
	}
}

TEST_F(Attachments, AValveNeverStandsUnjoinedInAPipeline)
{
	const FVector Support = PipeStart + FVector(400, 0, 0);
	Put(TEXT("Pipes/Build_PipeRack"), Support - FVector(0, 0, 200));
	Replicate();
	Ada.Gun->Hold(ValveRecipe);
	Ada.Gun->AimAt(Support - FVector(0, 0, 100));
	EXPECT_TRUE(Ada.Click());
	AKRBuildablePipeline* const Pipe = SpawnPipe(Server, PipeStart, PipeStart + FVector(1000, 0, 0)); // The client has not received it yet.
	// The pipe now runs through the top of the support. Built as Ada saw it, the valve would sit
	// inside the pipe without cutting it.
	EXPECT_EQ(Ada.Send(), TEXT("InvalidPlacement"));

	// A valve that is aimed at another one goes to the support near by.
	AKRBuildable* const First = BuildOn(Pipe, Support + FVector(150, 0, 0), ValveRecipe);
	AKRBuildable* const Second = BuildOn(First, First->GetActorLocation(), ValveRecipe);
	EXPECT_TRUE(PipePort(Second, 0)->IsConnected() && PipePort(Second, 1)->IsConnected());

	// One that is aimed at the ground under low pipelines would hover inside them. It goes into the nearest.
	const FVector Ground = Site + FVector(500, 2000, 0);
	for (const double Height : { 130, 200 })
	{
		SpawnPipe(Server, Ground + FVector(-500, 0, Height), Ground + FVector(500, 0, Height));
	}
	Host.Gun->Hold(ValveRecipe);
	// Seen from the ground the pipe at 130 is nearer, yet the one at 200 is expected, because
	// nearness counts from where the valve would hover. At the 175 that a later test expects of a
	// junction, the distances are 45 and 25.
	Host.Gun->AimAt(Ground, Ground + FVector(0, -300, 100));
	AKRBuildable* const Low = Host.Build<AKRBuildable>();
	EXPECT_TRUE(PipePort(Low, 0)->IsConnected() && PipePort(Low, 1)->IsConnected());
	EXPECT_NEAR(Low->GetActorLocation().Z, Ground.Z + 200, 1);
}

TEST_F(Attachments, AValveThatIsPutBackOverTheGroundFacesAsBefore)
{
	const auto Drop = [&]
	{
		Ada.Gun->Hold(ValveRecipe);
		Ada.Gun->AimAt(Site, Site + FVector(0, -300, 100));
		return Build();
	};
	// Both drops use the same target and eye, so the facing should repeat. If it did not, port 1
	// would lie elsewhere and the pipe would stay free.
	AKRBuildable* const Old = Drop();
	const FVector Outlet = PipePort(Old, 1)->GetComponentLocation();
	const AKRBuildablePipeline* const Pipe = SpawnPipe(Server, Outlet, Outlet + Old->GetActorForwardVector() * 600, PipePort(Old, 1));
	IKRDismantleInterface::Execute_Dismantle(Old);
	Replicate();
	EXPECT_EQ(NeighbourAt(Pipe->GetConnection0()), nullptr);
	EXPECT_EQ(NeighbourAt(PipePort(Drop(), 1)), Pipe);
}

TEST_F(Attachments, AwayFromPipesAJunctionHoversOverItsSurfaceOrMeetsThePortOfATank)
{
	BuildLightweight(Server, TEXT("Wall"), Site + FVector(0, 2000, 0));
	Put(TEXT("Architecture/Build_SolidSlab"), Site + FVector(0, 4000, 50));
	AKRBuildable* const Tank = Put(TEXT("Pipes/Build_Cistern"), Site + FVector(0, -2000, 0));
	// Target and Expected are relative to the site, Eye to the target. On bare ground the junction
	// keeps the aimed 30, 30 and rises by 175. On the slab it also falls on a grid: 130, 4030
	// becomes 100, 4000, at a height of 100 + 175 = 275.
	const struct
	{
		FVector Target, Eye, Expected;
	} Cases[] = {
		{ { 30, 30, 0 }, { 0, 0, 1000 }, { 30, 30, 175 } },
		{ { 0, 2110, 190 }, { 800, 0, 0 }, { 200, 2100, 275 } },
		{ { 130, 4030, 100 }, { 0, 0, 1000 }, { 100, 4000, 275 } },
		{ { 200, -2000, 100 }, { 800, 0, 0 }, { 200, -2000, 0 } },
	};
	const AKRHologram* const Hologram = Host.Gun->Hold(JunctionRecipe);
	for (const auto& Case : Cases)
	{
		Host.Gun->AimAt(Site + Case.Target, Site + Case.Target + Case.Eye);
		EXPECT_TRUE(IsNear(Hologram->GetActorLocation(), Site + Case.Expected));
	}
	// The hologram still stands at the last case, the tank's port, so reordering the cases would
	// break the checks below.
	const AKRBuildable* const Junction = Host.Build<AKRBuildable>();
	EXPECT_EQ(NeighbourAt(PipePort(Tank, 1)), Junction);
	Advance(0.1);
	EXPECT_TRUE(NetworksMatchConnections(Server));
}

// The pump lifts to 2000 units above the first pipe. The fork lies at 800, so both slopes have
// 1200 left to climb: the one ahead gets there 1200 along X, the one to the side 2400 along Y. The
// level branch stays too low and adds no end point.
TEST_F(Attachments, HeadLiftEndsAtOneHeightOnEveryBranchAndTheNextPumpSnapsThere)
{
	// The second pipe and one of the branches run against the flow. The third branch stays level.
	const FVector Foot = PipeStart + FVector(1000, 0, 0);
	const FVector Fork = Foot + FVector(1000, 0, 800);
	const FVector Side = Fork + FVector(0, 100, 0);
	const FVector AheadTop = Fork + FVector(2000, 0, 2000);
	const FVector SideTop = Side + FVector(0, 3000, 1500);
	AKRBuildable* const Junction = Put(TEXT("Pipes/Build_Junction"), Fork);
	AKRBuildablePipeline* const First = SpawnPipe(Server, PipeStart, Foot);
	SpawnPipe(Server, Fork, Foot, PipePort(Junction, 0), First->GetPipeConnection1());
	SpawnPipe(Server, Fork, AheadTop, PipePort(Junction, 1));
	SpawnPipe(Server, SideTop, Side, nullptr, PipePort(Junction, 2));
	SpawnPipe(Server, Fork - FVector(0, 100, 0), Fork - FVector(0, 900, 0), PipePort(Junction, 3));
	const FVector AheadPoint = WalkUpTo(PipeStart.Z + 2000, { PipeStart, Foot, Fork, AheadTop });
	const FVector SidePoint = WalkUpTo(PipeStart.Z + 2000, { PipeStart, Foot, Fork, Side, SideTop });
	Replicate();

	const AKRPipelinePumpHologram* Hologram = CastChecked<AKRPipelinePumpHologram>(Ada.Gun->Hold(PumpRecipe));
	AimAtPipe(Ada, PipeStart + FVector(300, 0, 0));
	Tick();
	EXPECT_EQ(Hologram->GetHeadLiftEndTransforms().Num(), 2);
	EXPECT_TRUE(HasPointAt(Hologram->GetHeadLiftEndTransforms(), AheadPoint));
	EXPECT_TRUE(HasPointAt(Hologram->GetHeadLiftEndTransforms(), SidePoint));
	const FPumpHeadLiftLocationPath& Path = Hologram->GetCurrentHeadLiftPath();
	// The pump stands at 300 of a pipe of 1000, so 700 remain, and the slope to the fork adds
	// about 1281. The side branch, the longer one, adds about 2683. The 100 units between the
	// junction's middle and its side port are not counted.
	const double ToFork = 700 + FVector::Dist(Foot, Fork);
	EXPECT_NEAR(Path.GetLongestPathLength(), ToFork + FVector::Dist(Side, SidePoint), 1);
	EXPECT_EQ(Path.GetTransformsAtDistance(ToFork + 100).Num(), 3);
	EXPECT_TRUE(HasPointAt(Path.GetTransformsAtDistance(ToFork + 100), Side + (SideTop - Side).GetSafeNormal() * 100));
	Build();

	// An aim at the free end of a branch leaves a snapped connection behind, which the head-lift point must not keep.
	Hologram = CastChecked<AKRPipelinePumpHologram>(Ada.Gun->Hold(PumpRecipe));
	AimAtPipe(Ada, AheadTop - FVector(20, 0, 20));
	EXPECT_EQ(Hologram->GetHeadLiftSnapTransforms().Num(), 2);
	AimAtPipe(Ada, AheadPoint + FVector(100, 0, 100));
	EXPECT_TRUE(Hologram->GetActorLocation().Equals(AheadPoint, 0.5));
	EXPECT_TRUE(Hologram->GetHeadLiftSnapTransforms().Num() == 1 && HasPointAt(Hologram->GetHeadLiftSnapTransforms(), SidePoint));
	AKRBuildable* const Second = Build();
	EXPECT_TRUE(PipePort(Second, 0)->IsConnected() && PipePort(Second, 1)->IsConnected());
}

TEST_F(Attachments, TheWalkAroundALevelLoopEndsAfterItsDistance)
{
	// Corners sit half a step off the axes. The side from corner 1 at 67.5 degrees to corner 2 at
	// 112.5 therefore runs along X, as AimAtPipe needs.
	const auto Corner = [](int32 Index) { return PipeStart + FRotator(0, Index * 45 + 22.5, 0).Vector() * 1000; };
	AKRBuildablePipeline* const First = SpawnPipe(Server, Corner(1), Corner(2));
	AKRBuildablePipeline* Last = First;
	for (int32 Index = 2; Index <= 8; ++Index)
	{
		Last = SpawnPipe(Server, Corner(Index), Corner(Index + 1), Last->GetPipeConnection1(), Index == 8 ? First->GetPipeConnection0() : nullptr);
	}
	const AKRPipelinePumpHologram* const Hologram = CastChecked<AKRPipelinePumpHologram>(Host.Gun->Hold(PumpRecipe));
	AimAtPipe(Host, (Corner(1) + Corner(2)) / 2);
	Tick();
	EXPECT_TRUE(Hologram->GetHeadLiftEndTransforms().IsEmpty());
	// Eight sides of about 765 make a loop of some 6123 units, so the walk passes its start once
	// before it stops. The tolerance accepts a stop up to one pipe short of 10000.
	EXPECT_NEAR(Hologram->GetCurrentHeadLiftPath().GetLongestPathLength(), 10000 - First->GetLength() / 2, First->GetLength() / 2);
}
