/*
 * The tests here build pipe networks in a test world, let the simulation run and compare fluid
 * contents, network membership and shown values with what is expected. The usual path is to open a
 * world, spawn buildings, link their ports, pass time with Tick or Advance and then read the
 * state. The helpers at the top reach boxes and ports through the fluid interface, so pipes,
 * junctions, tanks, valves and pumps are handled alike. Tests that need an exact starting state
 * write contents straight into a box, after the links and the fluid type have been settled by a
 * tick. The randomised tests draw from seeded streams and compare with a total, a route or a
 * simple model instead of fixed numbers.
 */
#include "Algo/Reverse.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePipeReservoir.h"
#include "Buildables/KRBuildablePipelineFlowIndicator.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "Buildables/KRBuildablePipelineSupport.h"
#include "Buildings.h"
#include "Async/ParallelFor.h"
#include "DisplayDebugHelpers.h"
#include "DrawDebugHelpers.h"
#include "Engine/Canvas.h"
#include "EngineUtils.h"
#include "Factory/KRFactorySettings.h"
#include "KRGlobalSettings.h"
#include "Math/RandomStream.h"
#include "NetworkAudit.h"
#include "Pipes.h"
#include "Ports.h"
#include "PowerGrid.h"
#include "Rounds.h"
#include "SeedOf.h"
#include "SetValue.h"
#include "Views.h"
#include "Ways.h"

namespace
{
	using FPipe = AKRBuildablePipeline;
	using FPort = UKRPipeConnectionComponent;

	// A function and not a constant, so that the class is looked up at the time of the call and
	// the save test can loop over Water and Gas themselves.
	UClass* Water() { return LoadContentClass(TEXT("Items/Desc_Water")); }
	UClass* Gas() { return LoadContentClass(TEXT("Items/Desc_MarshGas")); }
	// Places lie on the line Y = 0, 5000 above the origin, in centimetres: At(3000, -1000) is
	// (3000, 0, 4000).
	FVector At(double X, double Z = 0.0) { return FVector(X, 0.0, 5000.0 + Z); }
	// The result refers to the live box, so assigning to its Content changes what the simulation
	// works with. The argument must implement the fluid interface, because the cast is not
	// checked.
	FFluidBox& BoxOf(UObject* Integrant) { return *Cast<IKRFluidIntegrantInterface>(Integrant)->GetFluidBox(); }
	// For valves and pumps, the tests use port 0 as the inlet and port 1 as the outlet.
	FPort* PortOf(AActor* Actor, int32 Index) { return Cast<IKRFluidIntegrantInterface>(Actor)->GetPipeConnections()[Index]; }

	// The order is that of the actor iterator. Two results can be compared only within one world
	// or between worlds that were built in the same way. Buildings without fluid, such as power
	// sources, are left out.
	TArray<float> GetContents(UWorld* World)
	{
		TArray<float> Contents;
		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			if (Cast<IKRFluidIntegrantInterface>(*It))
			{
				Contents.Add(BoxOf(*It).Content);
			}
		}
		return Contents;
	}

	// Summed in double, so that adding up many floats brings in hardly any rounding of its own.
	// The save test allows a relative error of only 1e-5.
	double GetTotal(UWorld* World)
	{
		double Total = 0.0;
		for (const float Content : GetContents(World))
		{
			Total += Content;
		}
		return Total;
	}

	/** Spawns junctions and tanks at random heights, links them at random, and fills and types all networks. */
	void SpawnRandomNetworks(UWorld* World, int32 Seed, UClass* Fluid)
	{
		// All choices below come from this one stream. The parallel test relies on getting the
		// same layout and contents twice from one seed.
		FRandomStream Random(SeedOf(Seed));
		TArray<FPort*> Free;
		for (int32 Index = 0; Index < 20; ++Index)
		{
			// Indices 0, 5, 10 and 15 become tanks, the other sixteen junctions. They stand 7 m
			// apart and up to 6 m above the base height, so that fluid has somewhere to flow.
			AKRBuildable* Node = SpawnBuilding(
				World, Index % 5 ? TEXT("Pipes/Build_Junction") : TEXT("Pipes/Build_Cistern"), At(Index * 700.0, Random.RandRange(0, 600)));
			Free.Append(Cast<IKRFluidIntegrantInterface>(Node)->GetPipeConnections());
		}
		for (int32 Index = 0; Index < 18; ++Index)
		{
			// These are 18 attempts, not 18 pipes. Used ports stay in the list, so a pair with a
			// taken port, or with both ports on one building, is skipped. That leaves networks of
			// different sizes.
			FPort* From = Free[Random.RandHelper(Free.Num())];
			FPort* To = Free[Random.RandHelper(Free.Num())];
			if (From->GetOwner() != To->GetOwner() && !From->IsConnected() && !To->IsConnected())
			{
				FFluidBox& Box = BoxOf(LinkByPipe(From, To));
				// The factor reaches 1.3, so some pipes start with more than their nominal maximum
				// and the simulation has to cope with overfull boxes.
				Box.Content = Box.MaxContent * Random.FRandRange(0.f, 1.3f);
			}
		}
		// The type is set after the last link, when it is settled which pipes and nodes share a
		// network.
		for (const auto& Entry : AKRPipeSubsystem::Get(World)->GetPipeNetworks())
		{
			Entry.Value->TrySetFluidDescriptor(Fluid);
		}
	}

	class Pipes : public FBuildingFixture
	{};
}

TEST_F(Pipes, AMachineClaimsTheTypeAndFeedsAnotherThroughAValve)
{
	FTestWorld& World = Open();
	auto* Valve = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), At(1000));
	FPort* Source = SpawnFluidSource(World, At(0), Water());
	LinkByPipe(Source, PortOf(Valve, 0), SlowPipe);
	FPipe* Pipe = LinkByPipe(PortOf(Valve, 1), SpawnFluidSink(World, At(2000)));

	// Nothing in this test sets the type by hand. It has to come from the source and reach the
	// pipe on the far side of the valve.
	ASSERT_TRUE(AdvanceUntil([&] { return Pipe->GetFluidDescriptor() == Water(); }, 1.0));
	// The five are the source, the slow pipe, the valve, the second pipe and the sink.
	EXPECT_EQ(GetPipeNetwork(Pipe)->NumFluidIntegrants(), 5);
	Advance(40.0);
	EXPECT_NEAR(BoxOf(Valve).FlowDrain, 5.f, 0.3f);
	Valve->SetUserFlowLimit(2.f);
	Advance(40.0);
	EXPECT_NEAR(BoxOf(Valve).FlowDrain, 2.f, 0.1f);

	Pipe->Destroy();
	Source->GetOwner()->Destroy();
	Tick();
	// Without the second pipe the sink is cut off, and the source is gone too. Of the five, the
	// valve and the slow pipe remain.
	EXPECT_EQ(GetPipeNetwork(Valve)->NumFluidIntegrants(), 2);
}

TEST_F(Pipes, ARiserFillsToTheHeightOfItsHead)
{
	// Above its head, only 2 % of a riser's level presses back, and a fast flow keeps itself going against that. These sources give 1 m3 a second.
	ChangeDefaults<UKRFactorySettings>(UKRGlobalSettings::GetFactorySettingsCDO()->GetClass())->mInventoryStackToFluidRate = 1000;
	FTestWorld& World = Open();
	auto* Pump = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Pump"), At(1000));
	LinkByPipe(SpawnFluidSource(World, At(0), Water()), PortOf(Pump, 0));
	// A riser is a vertical pipe of 40 m that stands on the given port, so its level tells how
	// high the head behind that port lifts the fluid.
	const auto SpawnRiser = [&](FPort* Foot)
	{
		const FVector Base = Foot->GetComponentLocation();
		return SpawnPipe(World, Base, Base + FVector(0, 0, 4000), Foot);
	};
	FPipe* Pumped = SpawnRiser(PortOf(Pump, 1));
	FPipe* Direct = SpawnRiser(SpawnFluidSource(World, At(5000), Water()));
	// The fork stands 10 m above its source. Of the roughly 11.3 m that a source reaches in the
	// direct riser, about 1.3 m are left here, which is what the riser beside the pump has to
	// show.
	auto* Fork = SpawnBuilding<AKRBuildable>(World, TEXT("Pipes/Build_Junction"), At(10000, 1000));
	// A pitch of 90 degrees points the pump's forward axis straight up. Its outlet leads nowhere,
	// so the powered pump could show its lift only by wrongly raising the water in the
	// neighbouring riser.
	const FTransform Upright(FRotator(90.0, 0.0, 0.0), PortOf(Fork, 1)->GetComponentLocation());
	auto* UprightPump = SpawnBuilding<AKRBuildablePipelinePump>(World, LoadContentClass(TEXT("Pipes/Build_Pump")), Upright);
	LinkByPipe(SpawnFluidSource(World, At(9000), Water()), PortOf(Fork, 0));
	PortOf(UprightPump, 0)->SetConnection(PortOf(Fork, 1));
	Wire(SpawnPowerSource(World, At(11000), 10.f), UprightPump);
	FPipe* BesidePump = SpawnRiser(PortOf(Fork, 2));
	// The two valves are joined port to port with no pipe between them, so the head has to pass
	// through both before it reaches the riser.
	auto* FirstValve = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), At(15100));
	auto* SecondValve = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), At(15300));
	PortOf(FirstValve, 0)->SetConnection(SpawnFluidSource(World, At(15000), Water()));
	PortOf(SecondValve, 0)->SetConnection(PortOf(FirstValve, 1));
	FPipe* BehindValves = SpawnRiser(PortOf(SecondValve, 1));
	// The filled share times the height of the column gives the level above the foot: a fill of
	// 0.25 in a column of 40 is a level of 10.
	const auto LevelOf = [](FPipe* Riser) { return BoxOf(Riser).GetFill() * BoxOf(Riser).ColumnHeight; };

	Advance(120.0);
	EXPECT_NEAR(LevelOf(Direct), 11.3f, 1.f);
	EXPECT_NEAR(LevelOf(BehindValves), 11.3f, 1.f);
	EXPECT_NEAR(LevelOf(BesidePump), 1.5f, 0.3f) << "A pump does not lift the water beside its inlet, which is 10 m above the source.";
	// Without power the pump holds the water back: its riser stays far below the level that the
	// same kind of source reaches directly.
	EXPECT_LT(LevelOf(Pumped), 3.f);
	EXPECT_EQ(Pump->GetProductionIndicatorStatus(), EProductionStatus::IS_ERROR);

	Pump->SetActorTickEnabled(true); // With no player near, the significance manager has stopped the tick that smooths the indicators.
	AKRBuildableWire* const Cable = Wire(SpawnPowerSource(World, At(-1000), 10.f), Pump);
	Advance(120.0);
	// With power the level is about twice that of the direct riser, as the lift of the pump comes
	// on top of the head of the source.
	EXPECT_NEAR(LevelOf(Pumped), 23.f, 1.5f);
	EXPECT_EQ(GetPowerInfo(Pump)->GetActualConsumption(), 4.f);
	EXPECT_GT(Pump->GetIndicatorHeadLift(), 20.f);

	Cable->Destroy();
	// One second is enough for the added pressure to vanish, but the shown head lift is smoothed
	// and gets 20 more seconds to run down to zero.
	Advance(1.0);
	EXPECT_EQ(BoxOf(Pump).AddedPressureScale, 0.f);
	Advance(20.0);
	EXPECT_NEAR(Pump->GetIndicatorHeadLift(), 0.f, 0.01f);
}

TEST_F(Pipes, PipelinesShowTheirFlowAloneAndInALoopAndATankItsFill)
{
	FTestWorld& World = Open();
	AKRBuildable* Fork = SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(1000));
	AKRBuildable* Join = SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(2000));
	// The tank stands 10 m below the junctions, so that water keeps running into it through the
	// loop.
	auto* Tank = SpawnBuilding<AKRBuildablePipeReservoir>(World, TEXT("Pipes/Build_Cistern"), At(3000, -1000));
	LinkByPipe(SpawnFluidSource(World, At(0), Water()), PortOf(Fork, 0), SlowPipe);
	const FPipe* Forwards = LinkByPipe(PortOf(Fork, 2), PortOf(Join, 2));
	// Laid from the join back to the fork, against the stream. Its flow therefore has to show with
	// the opposite sign of the other branch.
	const FPipe* Backwards = LinkByPipe(PortOf(Join, 3), PortOf(Fork, 3));
	LinkByPipe(PortOf(Join, 1), PortOf(Tank, 0));
	const FPipe* Alone = LinkByPipe(SpawnFluidSource(World, At(10000), Water()), SpawnFluidSink(World, At(11000)));
	Advance(10.0);
	Tank->SetActorTickEnabled(true); // With no player near, the significance manager has stopped the tick that smooths the indicators.
	Advance(50.0);

	// The flow comes in surges, which are the same in both branches.
	EXPECT_GT(Forwards->GetIndicatorFlow(), 1.f);
	EXPECT_GT(Alone->GetIndicatorFlow(), 1.f);
	EXPECT_NEAR(Backwards->GetIndicatorFlow(), -Forwards->GetIndicatorFlow(), 0.1f);
	EXPECT_GT(Tank->GetFlowFill(), Tank->GetFlowDrain() + 1.f);
	EXPECT_GT(BoxOf(Tank).Content, 200.f);
	// A lag of two seconds at an inflow of up to 6 a second makes a difference of up to 12.
	EXPECT_NEAR(Tank->GetFluidContent(), BoxOf(Tank).Content, 12.f) << "The shown fill lags by two seconds.";
}

TEST_F(Pipes, RandomNetworksKeepTheirTotalOverASave)
{
	for (const auto Fluid : { Water, Gas })
	{
		FTestWorld& World = Open();
		SpawnRandomNetworks(World, 7, Fluid());
		const TArray<float> Before = GetContents(World);
		const double Total = GetTotal(World);
		Advance(60.0);
		// A network that stands still would keep its total trivially, so the contents must have
		// moved. The same check is repeated after loading.
		EXPECT_NE(GetContents(World), Before);

		// The capture starts just before the restart, so warnings from loading and from the minute
		// after it are counted, but not those from building the networks.
		FLogLines Log(TEXT("LogPipes"));
		FTestWorld& Loaded = Restart(World);
		const TArray<float> AfterLoad = GetContents(Loaded);
		Advance(60.0);
		EXPECT_TRUE(NetworksMatchConnections(Loaded));
		EXPECT_NE(GetContents(Loaded), AfterLoad);
		// The total was taken before the first minute, so the comparison covers the run before the
		// save, the save itself and the run after it. The tolerance is relative, because floats
		// that move between boxes are rounded.
		EXPECT_NEAR(GetTotal(Loaded), Total, Total * 1e-5);
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
		CloseWorld(Loaded);
	}
}

TEST_F(Pipes, TheParallelStepGivesTheSameContents)
{
	TArray<TArray<float>> Results;
	for (const TCHAR* Parallel : { TEXT("0"), TEXT("1") })
	{
		// Set before the world opens, so that the whole run, including the building of the
		// networks, happens in one mode.
		SetConsoleVariable(TEXT("t.UseParallelPipeSimulation"), Parallel);
		FTestWorld& World = Open();
		SpawnRandomNetworks(World, 3, Water());
		Advance(10.0);
		Tick(0.f);
		Results.Add(GetContents(World));
		CloseWorld(World);
	}
	// Compared exactly and not within a tolerance. The result of float sums depends on their
	// order, so the parallel step has to apply the flows in the same order as the serial one.
	EXPECT_EQ(Results[0], Results[1]);
}

TEST_F(Pipes, NetworksAreTheConnectedPartsWhateverIsBuiltAndRemoved)
{
	FTestWorld& World = Open();
	FRandomStream Random(SeedOf(11));
	TArray<AActor*> Nodes;
	TArray<FPipe*> Links;
	for (int32 Index = 0; Index < 10; ++Index)
	{
		Nodes.Add(SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(Index * 300.0)));
	}
	for (int32 Round = 0; Round < 300; ++Round)
	{
		FPort* From = PortOf(Nodes[Random.RandHelper(10)], Random.RandHelper(4));
		FPort* To = PortOf(Nodes[Random.RandHelper(10)], Random.RandHelper(4));
		if (From->GetOwner() != To->GetOwner() && !From->IsConnected() && !To->IsConnected())
		{
			// When a port is taken or both belong to one junction, the round has an even chance of
			// removing a random pipe instead. Parts are thus both joined and torn apart during the
			// run.
			Links.Add(LinkByPipe(From, To));
		}
		else if (!Links.IsEmpty() && Random.RandHelper(2))
		{
			FPipe* Link = Links[Random.RandHelper(Links.Num())];
			// Taken off the list before it is destroyed, because the model below follows the
			// connections of each pipe in the list.
			Links.Remove(Link);
			Link->Destroy();
		}
		// Only rounds 0, 3, 6 and so on go on to the tick and the checks, so up to three changes
		// have to be worked off together.
		if (Round % 3)
		{
			continue;
		}
		Tick();
		ASSERT_TRUE(NetworksMatchConnections(World)) << "round " << Round;

		// The model: every link gives all nodes of one part the label of the other.
		TArray<int32> Labels = { 0, 1, 2, 3, 4, 5, 6, 7, 8, 9 };
		for (FPipe* Link : Links)
		{
			AActor* First = Link->GetConnection0()->GetConnection()->GetOwner();
			// Both labels are copied first. std::replace takes its values by reference, and a
			// reference into the array would change during the replacement. For links 0-1 and 1-2,
			// node 0 first gets label 1, then nodes 0 and 1 both get label 2.
			const int32 Old = Labels[Nodes.Find(First)];
			const int32 New = Labels[Nodes.Find(Link->GetConnection1()->GetConnection()->GetOwner())];
			std::replace(Labels.GetData(), Labels.GetData() + 10, Old, New);
			ASSERT_EQ(GetPipeNetwork(Link), GetPipeNetwork(First));
		}
		for (int32 Pair = 0; Pair < 100; ++Pair)
		{
			// The tens digit picks one node and the last digit the other: pair 37 compares nodes 3
			// and 7. Equality is checked both ways, so networks that were wrongly joined fail as
			// well as those wrongly kept apart.
			ASSERT_EQ(GetPipeNetwork(Nodes[Pair / 10]) == GetPipeNetwork(Nodes[Pair % 10]), Labels[Pair / 10] == Labels[Pair % 10]);
		}
		// A junction without pipes keeps its own label and counts as a network. An emptied network
		// that was left behind would show up here, though no pair of nodes reveals it.
		ASSERT_EQ(AKRPipeSubsystem::Get(World.Get())->GetPipeNetworks().Num(), TSet<int32>(Labels).Num());
	}
}

TEST_F(Pipes, APipeIsSplitForAJunctionAndMergedAgain)
{
	FTestWorld& World = Open();
	FPort* Sink = SpawnFluidSink(World, At(2000));
	FPipe* Pipe = SpawnPipe(World, At(0), At(2000), nullptr, Sink);
	auto* Hole = SpawnBuilding<AKRBuildablePassthrough>(World, AKRBuildablePassthrough::StaticClass(), FTransform(At(0)));
	// Pipe and passthrough are tied to each other from both sides. After splitting and merging,
	// the passthrough must refer to the start of the merged pipe and not to one that no longer
	// exists.
	Pipe->SetSnappedPassthrough(0, Hole);
	Hole->SetTopSnappedConnection(Pipe->GetConnection0());
	// A cut at the very end would leave a piece without length, so it is refused with an empty
	// result.
	EXPECT_TRUE(FPipe::Split(Pipe, 0.f, false, nullptr).IsEmpty());
	// The gap is centred on the given offset. Here it would reach from 5 to 105 and leave a stump
	// of 5 cm, so this is refused too.
	EXPECT_TRUE(FPipe::Splice(Pipe, 55.f, 100.f, nullptr).IsEmpty());

	const TArray<FPipe*> Pieces = FPipe::Split(Pipe, 800.f, false, nullptr);
	ASSERT_EQ(Pieces.Num(), 2);
	EXPECT_NEAR(Pieces[1]->GetLength(), 1200.f, 2.f);
	EXPECT_NE(Pieces[0]->GetFlowIndicator(), nullptr);
	AKRBuildable* Junction = SpawnBuilding(World, TEXT("Pipes/Build_Junction"), Pieces[1]->GetActorLocation());
	PortOf(Junction, 0)->SetConnection(Pieces[0]->GetConnection1());
	PortOf(Junction, 1)->SetConnection(Pieces[1]->GetConnection0());
	GetPipeNetwork(Junction)->TrySetFluidDescriptor(Water());
	Tick();
	// Written after the tick, and no time passes before the dismantling. No fluid can move in
	// between, and the merged pipe must hold exactly 3 + 2 = 5.
	BoxOf(Pieces[0]).Content = 3.f;
	BoxOf(Pieces[1]).Content = 2.f;

	IKRDismantleInterface::Execute_Dismantle(Junction);
	// The merged pipe is looked up through the sink, which also proves that the connection at the
	// far end was carried over.
	FPipe* Merged = CastChecked<FPipe>(Sink->GetConnection()->GetOwner());
	EXPECT_EQ(BoxOf(Merged).Content, 5.f);
	// Both pieces were straight, so the joint must not stay behind as a third spline point.
	EXPECT_EQ(Merged->GetSplinePointData().Num(), 2);
	EXPECT_NEAR(Merged->GetLength(), 2000.f, 1.f);
	EXPECT_EQ(Hole->GetTopSnappedConnection(), Merged->GetConnection0());
	Tick();
	EXPECT_EQ(Merged->GetFluidDescriptor().Get(), Water());

	const TArray<AKRBuildablePipeBase*> Spliced = FPipe::Splice(Merged, 1000.f, 200.f, nullptr);
	ASSERT_EQ(Spliced.Num(), 2);
	// A gap of 200 around 1000 reaches from 900 to 1100, where the second piece has to begin.
	EXPECT_TRUE(Spliced[1]->GetConnection0()->GetComponentLocation().Equals(At(1100), 2.0));
	// The connection at the start of a pipe looks out of it, so it points against the direction in
	// which the pipe runs.
	EXPECT_TRUE(Spliced[1]->GetConnection0()->GetForwardVector().Equals(-FVector::ForwardVector));
	EXPECT_EQ(Spliced[1]->GetConnection1()->GetConnection(), Sink);
}

TEST_F(Pipes, APipelineThatIsCutAndJoinedAtRandomKeepsItsWay)
{
	const FRounds Rounds(20);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		SCOPED_TRACE(testing::Message() << "round " << Round);
		FRandomStream Random(SeedOf(Round + 1));
		FTestWorld& World = Open();
		TArray<FPipe*> Pieces;
		for (int32 Left = Random.RandRange(1, 3); Left > 0; --Left)
		{
			UKRPipeConnectionComponentBase* const Before = Pieces.IsEmpty() ? nullptr : Pieces.Last()->GetConnection1();
			const FVector Start = Before ? Before->GetComponentLocation() : At(0);
			// A further piece starts where the one before it ends and in the direction of that
			// end, so the line has no kink at the joint.
			const TArray<FSplinePointData> Points = MakeRandomRoute(Random, Before ? Before->GetForwardVector() : FVector::ForwardVector, true);
			Pieces.Add(SpawnBuilding<FPipe>(World, FastPipe, Start,
				[&](FPipe& Pipe)
				{
					*Pipe.GetMutableSplinePointData() = Points;
					if (Before)
					{
						Pipe.GetConnection0()->SetConnection(Before);
					}
				}));
		}
		// The way is recorded once, before the first cut. Deviations that add up over the steps
		// therefore count against the tolerance.
		const FWay Way(Pieces);
		for (int32 Step = 0; Step < 60 && !HasFailure(); ++Step)
		{
			SCOPED_TRACE(testing::Message() << "step " << Step);
			const int32 Index = Random.RandHelper(Pieces.Num());
			const float Cut = Random.FRand() * Pieces[Index]->GetLength();
			// About half of the steps try to cut. If the place is unsuitable or the draw says
			// otherwise, the piece is merged with its successor. The last piece has none, so that
			// step changes nothing.
			if (Random.RandHelper(2) == 0 && IsCleanCut(Pieces[Index]->GetSplineComponent(), Cut))
			{
				const TArray<FPipe*> Halves = FPipe::Split(Pieces[Index], Cut, true, nullptr);
				ASSERT_EQ(Halves.Num(), 2);
				Pieces[Index] = Halves[0];
				// The list must stay in the order of the line, since merging takes neighbours from
				// it and the comparison follows it from piece to piece.
				Pieces.Insert(Halves[1], Index + 1);
			}
			else if (Index + 1 < Pieces.Num())
			{
				Pieces[Index] = FPipe::Merge({ Pieces[Index], Pieces[Index + 1] }, nullptr);
				Pieces.RemoveAt(Index + 1);
				ASSERT_TRUE(Pieces[Index]);
			}
			EXPECT_TRUE(Way.IsFollowedBy(Pieces, 15.f));
		}
		CloseWorld(World);
	}
}

TEST_F(Pipes, PipelinesThatMeetOnAHigherOrTiltedSupportKeepTheirWayWhenTheyAreJoined)
{
	FTestWorld& World = Open();
	const FVector Level(600, 0, 0);
	// In the first case the joint is 50 cm higher and level, in the second it is at the same
	// height and tilted by 45 degrees. The tilted tangent is about 600 long, like the level one,
	// as 424 times the root of 2 is 599.6.
	for (const auto& [Rise, Tangent] : { std::pair(50.0, Level), std::pair(0.0, FVector(424, 0, 424)) })
	{
		const FVector Joint(4000, 0, Rise);
		const auto Lay = [&World](const FVector& Start, const TArray<FSplinePointData>& Points)
		{ return SpawnBuilding<FPipe>(World, FastPipe, Start, [&](FPipe& Pipe) { *Pipe.GetMutableSplinePointData() = Points; }); };
		// Spline points are relative to the start of their pipe. The second piece begins at the
		// joint, so it ends at -Rise to come back to the height of the first start.
		const TArray<FPipe*> Pieces = { Lay(At(0), { { FVector::ZeroVector, Level }, { Joint, Tangent } }),
			Lay(At(0) + Joint, { { FVector::ZeroVector, Tangent }, { FVector(4000, 0, -Rise), Level } }) };
		Pieces[0]->GetConnection1()->SetConnection(Pieces[1]->GetConnection0());
		const FWay Way(Pieces);
		EXPECT_TRUE(Way.IsFollowedBy(TArray<FPipe*>{ FPipe::Merge(Pieces, nullptr) }, 5.f)) << Rise;
	}
}

TEST_F(Pipes, ATankPassesNothingOnWhileItDissolves)
{
	FTestWorld& World = Open();
	AKRBuildable* const Tank = SpawnBuilding(World, TEXT("Pipes/Build_Cistern"), At(3000));
	FPipe* const Before = LinkByPipe(PortOf(SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(0)), 1), PortOf(Tank, 0));
	FPipe* const Behind = LinkByPipe(PortOf(Tank, 1), PortOf(SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(6000)), 0));
	GetPipeNetwork(Before)->TrySetFluidDescriptor(Water());
	Tick();
	// Only the pipe in front of the tank is filled, so whatever turns up in the tank or behind it
	// must have flowed there during the dissolving.
	BoxOf(Before).Content = BoxOf(Before).MaxContent;

	IKRDismantleInterface::Execute_Dismantle(Tank);
	Advance(0.5);
	// The tank must still be there, or the checks below would say nothing about the time in which
	// it dissolves.
	ASSERT_TRUE(IsValid(Tank));
	EXPECT_TRUE(NetworksMatchConnections(World));
	EXPECT_EQ(BoxOf(Tank).Content + BoxOf(Behind).Content, 0.f);
}

TEST_F(Pipes, WhatIsDismantledLeavesTheNetworkToTheOthers)
{
	FTestWorld& World = Open();
	AKRBuildable* const Leaving = SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(3000));
	FPipe* const Staying = LinkByPipe(PortOf(SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(0)), 1), PortOf(Leaving, 0));
	Tick();
	const AKRPipeNetwork* const Network = GetPipeNetwork(Staying);

	IKRDismantleInterface::Execute_Dismantle(Leaving);
	Tick();
	ASSERT_TRUE(IsValid(Leaving));
	EXPECT_EQ(GetPipeNetwork(Staying), Network) << "All pipes of a network that gets a new id are sent to all clients.";
	// The dismantled junction still exists as an actor at this point, but it must not have been
	// given a network of its own.
	EXPECT_EQ(AKRPipeSubsystem::Get(World)->GetPipeNetworks().Num(), 1);
}

TEST_F(Pipes, AClientSeesTheFillOfADormantPipeChange)
{
	FTestWorld& Server = Open();
	FPipe* Pipe = SpawnPipe(Server, At(0), At(1000));
	FTestWorld& Client = OpenClient(Server);
	ASSERT_TRUE(AdvanceUntil([&] { return FindBuildingAt<FPipe>(Client, At(0)) != nullptr; }, 10.0));
	Advance(2.0);

	GetPipeNetwork(Pipe)->TrySetFluidDescriptor(Water());
	Advance(2.0);
	// The content changes only on the server, after the client has had time to receive the pipe,
	// so the new fill has to reach it as a later update.
	BoxOf(Pipe).Content = Pipe->GetMaxContent() / 2.f;
	Advance(2.0);
	const FPipe* Seen = FindBuildingAt<FPipe>(Client, At(0));
	EXPECT_NEAR(Seen->GetIndicatorContentPct(), 0.5f, 0.01f);
	EXPECT_EQ(Seen->GetFluidDescriptor().Get(), Water());
}

TEST_F(Pipes, AClientFindsANetworkByAnIdThatAnotherOneHasJustHad)
{
	FTestWorld& World = Open();
	FPort* End = nullptr;
	for (const double X : { 0.0, 500.0, 1000.0 })
	{
		// Each pipe is linked to the end of the one before it. The three form one network from 0
		// to 1500, and the pipe at 3000 forms the other.
		End = SpawnPipe(World, At(X), At(X + 500), End)->GetPipeConnection1();
	}
	SpawnPipe(World, At(3000), At(3500));
	FTestWorld& Server = Restart(World); // The ids are given out from 0 again.
	FTestWorld& Client = OpenClient(Server);
	Advance(1.0);

	for (const double X : { 500.0, 3000.0 })
	{
		// Removing the middle pipe splits the row in two, and removing the pipe at 3000 frees an
		// id at the same time. The new half can then take over that id.
		FindBuildableAt(Server, At(X))->Destroy();
	}
	Advance(1.0);
	const auto& Networks = AKRPipeSubsystem::Get(Server.Get())->GetPipeNetworks();
	ASSERT_EQ(Networks.Num(), 2);
	for (const auto& [Id, Network] : Networks)
	{
		// An id below 2 shows that the freed one was handed out again. Otherwise the lookup on the
		// client would not be tested with a reused id.
		EXPECT_LT(Id, 2);
		EXPECT_EQ(AKRPipeSubsystem::Get(Client.Get())->FindPipeNetwork(Id), FindOnClient(Client, Network)) << Id;
	}
}

TEST_F(Pipes, ADamagedSaveGetsANewNetworkAndSoundContents)
{
	FTestWorld& World = Open();
	FPipe* Pipe = SpawnPipe(World, At(0), At(1000));
	BoxOf(Pipe).Content = -3.f;
	// The pipe is saved with a negative content and without a network. Loading has to give it a
	// network, and the content has to end up at zero.
	GetPipeNetwork(Pipe)->Destroy();

	FTestWorld& Loaded = Restart(World);
	Tick();
	Pipe = FindBuildingAt<FPipe>(Loaded, At(0));
	EXPECT_NE(GetPipeNetwork(Pipe), nullptr);
	EXPECT_EQ(BoxOf(Pipe).Content, 0.f);
	ASSERT_NE(Pipe->GetFlowIndicator(), nullptr);
	EXPECT_EQ(Pipe->GetFlowIndicator()->GetPipeline(), Pipe);
}

TEST_F(Pipes, TwoNetworksDoNotFightForAPipeThatASaveLinksToOnOneSideOnly)
{
	FTestWorld& World = Open();
	FPipe* Wanted = SpawnPipe(World, At(0), At(1000));
	for (const double X : { 5000.0, 10000.0 })
	{
		// The field is set directly, so that only one side knows of the link. Both pipes name the
		// same port of the wanted pipe, while that port names neither.
		SetValue(PortOf(SpawnPipe(World, At(X), At(X + 1000)), 0), TEXT("mConnectedComponent"), PortOf(Wanted, 0));
	}

	FTestWorld& Loaded = Restart(World);
	Advance(0.2);
	EXPECT_EQ(AKRPipeSubsystem::Get(Loaded.Get())->GetPipeNetworks().Num(), 3);
	EXPECT_FALSE(PortOf(FindBuildingAt<FPipe>(Loaded, At(5000)), 0)->IsConnected());
}

TEST_F(Pipes, NetworksThatWereSavedWithOneIdStayApart)
{
	FTestWorld& World = Open();
	const auto SpawnNetwork = [&World](double X, UClass* Fluid)
	{
		AKRBuildable* Junction = SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(X + 1000));
		AKRPipeNetwork* Network = GetPipeNetwork(SpawnPipe(World, At(X), At(X + 1000), nullptr, PortOf(Junction, 0)));
		Network->TrySetFluidDescriptor(Fluid);
		return Network;
	};
	AKRPipeNetwork *First = SpawnNetwork(0, Water()), *Second = SpawnNetwork(5000, Gas()), *Third = SpawnNetwork(10000, nullptr);
	Tick();
	// The ids are overwritten last, after the tick, so that all three networks go into the save
	// under the id of the first.
	Second->SetPipeNetworkID(First->GetPipeNetworkID());
	Third->SetPipeNetworkID(First->GetPipeNetworkID());

	FTestWorld& Loaded = Restart(World);
	Advance(0.2);
	EXPECT_EQ(AKRPipeSubsystem::Get(Loaded.Get())->GetPipeNetworks().Num(), 3);
	for (const auto& [X, Fluid] : { std::pair<double, UClass*>(0, Water()), { 5000, Gas() }, { 10000, nullptr } })
	{
		FPipe* Pipe = FindBuildingAt<FPipe>(Loaded, At(X));
		// The two are the pipe and its junction. A larger number would mean that networks with the
		// shared id had been mixed on loading.
		EXPECT_EQ(GetPipeNetwork(Pipe)->NumFluidIntegrants(), 2) << X;
		EXPECT_EQ(Pipe->GetFluidDescriptor().Get(), Fluid) << X;
	}
}

TEST_F(Pipes, ABoxWithSixOutletsGivesNoMoreThanItHolds)
{
	FTestWorld& World = Open();
	auto* Hub = SpawnBuilding<AKRBuildable>(World, TEXT("Pipes/Build_Junction"), At(0),
		[](AKRBuildable& Junction)
		{
			for (const TCHAR* Name : { TEXT("Connection4"), TEXT("Connection5") })
			{
				// Two more ports are added to the four of the junction, so that the number of
				// outlets exceeds the quarters that the content is divided into.
				FPort* Port = NewObject<FPort>(&Junction, Name);
				Port->SetupAttachment(Junction.GetRootComponent());
				Port->RegisterComponent();
			}
		});
	for (int32 Index = 0; Index < 6; ++Index)
	{
		SpawnPipe(World, At(0), At(2000) + FVector(0, 500.0 * Index, 0), PortOf(Hub, Index));
	}
	GetPipeNetwork(Hub)->TrySetFluidDescriptor(Gas());
	Tick();

	// In a step this long, every outlet takes its whole quarter.
	BoxOf(Hub).Content = 6.f;
	// Called directly to get a step of a full second. Six outlets that each take a quarter of 6
	// would draw 9, so the outflow has to be limited for the box to end at 0 and the total to stay
	// 6.
	GetPipeNetwork(Hub)->UpdateSimulation(1.f);
	EXPECT_EQ(BoxOf(Hub).Content, 0.f);
	EXPECT_NEAR(GetTotal(World), 6.0, 1e-5);
}

TEST_F(Pipes, ASupportCarriesItsSnapPointAtItsLength)
{
	auto* Support = SpawnBuilding<AKRBuildablePipelineSupport>(
		Open(), TEXT("Pipes/Build_PipeProp"), At(0), [](AKRBuildablePipelineSupport& Prop) { Prop.SetSupportLength(350.f); });
	EXPECT_TRUE(Support->mSnapOnly0->GetComponentLocation().Equals(At(0, 350)));
}

TEST_F(Pipes, TheLaterClaimWinsOnTheGameThreadButNotAmongWorkers)
{
	FTestWorld& World = Open();
	AKRPipeNetwork* Network = GetPipeNetwork(SpawnPipe(World, At(0), At(1000)));
	// Both orders are tried, so that neither fluid can pass merely because it was claimed first or
	// last.
	for (const TArray<UClass*>& Fluids : { TArray<UClass*>{ Water(), Gas() }, TArray<UClass*>{ Gas(), Water() } })
	{
		// The order in which workers arrive is not fixed. The outcome must not depend on it, so
		// gas has to win in both rounds.
		ParallelFor(2, [&](int32 Index) { Network->TrySetFluidDescriptor(Fluids[Index]); });
		Tick();
		EXPECT_EQ(Network->GetFluidDescriptor().Get(), Gas());
		// The network is emptied of its type, so that the next claims do not meet the result of
		// the previous ones.
		Network->FlushNetwork();

		Network->TrySetFluidDescriptor(Fluids[0]);
		Network->TrySetFluidDescriptor(Fluids[1]);
		Tick();
		EXPECT_EQ(Network->GetFluidDescriptor().Get(), Fluids[1]);
		Network->FlushNetwork();
	}
}

TEST_F(Pipes, PushAndPullMoveWholeItemsWithinRoomAndStock)
{
	FTestWorld& World = Open();
	FPipe* Pipe = SpawnPipe(World, At(0), At(100));
	FPort* Port = Pipe->GetPipeConnection0();
	const FInventoryStack Offer(100000, Water());
	// The first push moves nothing, but it claims the pipe for water. After the tick, gas is
	// refused and water is accepted.
	EXPECT_EQ(Port->Factory_PushPipeOutput(1.f, Offer), 0);
	Tick();
	EXPECT_EQ(Port->Factory_PushPipeOutput(1.f, FInventoryStack(10, Gas())), 0);
	EXPECT_EQ(Port->Factory_PushPipeOutput(1.f, Offer), 7000);
	BoxOf(Pipe).Content = 9.f;
	EXPECT_EQ(Port->Factory_PushPipeOutput(1.f, Offer), 0);

	FInventoryStack Taken;
	EXPECT_FALSE(Port->Factory_PullPipeInput(1.f, Taken, Gas(), 50));
	// Without a named fluid and with an amount of -1, the pull takes whatever the pipe holds, and
	// one item of it.
	EXPECT_TRUE(Port->Factory_PullPipeInput(1.f, Taken, nullptr, -1));
	EXPECT_EQ(Taken.NumItems, 1);
	// An item is 0.001 of content, so 0.0009 is not enough for a whole one and the pull has to
	// fail.
	BoxOf(Pipe).Content = 0.0009f;
	EXPECT_FALSE(Port->Factory_PullPipeInput(1.f, Taken, Water(), 50));
}

TEST_F(Pipes, NeighbouringValvesDoNotTakeOverEachOthersLimit)
{
	FTestWorld& World = Open();
	auto* First = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), At(0));
	auto* Second = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), At(200));
	PortOf(First, 1)->SetConnection(PortOf(Second, 0));
	First->SetUserFlowLimit(1.f);
	Advance(0.5);
	// A negative value removes the user's limit. If each valve took the other's limit for its own,
	// the earlier 1 would keep going round between them and neither would return to 10.
	First->SetUserFlowLimit(-1.f);
	Advance(0.5);
	EXPECT_EQ(First->GetFlowLimit(), 10.f);
	EXPECT_EQ(Second->GetFlowLimit(), 10.f);
}

TEST_F(Pipes, ValvesInARowPassTheHeadOnFromWhicheverEndTheLineIsLaid)
{
	for (const bool bFromSink : { false, true })
	{
		FTestWorld& World = Open();
		auto* First = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), At(1000));
		auto* Second = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), At(2000));
		// The ports stand in the order of the flow, and each two of them make one pipe. Reversed,
		// the same pairs come up from the sink's end, and each pipe is also laid the other way
		// round.
		TArray<FPort*> Ports = { SpawnFluidSource(World, At(0), Water()), PortOf(First, 0), PortOf(First, 1), PortOf(Second, 0), PortOf(Second, 1),
			SpawnFluidSink(World, At(2100, 500)) };
		if (bFromSink)
		{
			Algo::Reverse(Ports);
		}
		for (int32 Index = 0; Index < Ports.Num(); Index += 2)
		{
			LinkByPipe(Ports[Index], Ports[Index + 1]);
		}
		Advance(60.0);
		EXPECT_GT(BoxOf(Second).FlowDrain, 5.f) << bFromSink;
	}
}

TEST_F(Pipes, ValvesInAForkDoNotThrottleItNearTheTopOfTheHead)
{
	FTestWorld& World = Open();
	AKRBuildable* Fork = SpawnBuilding(World, TEXT("Pipes/Build_Junction"), At(800));
	LinkByPipe(SpawnFluidSource(World, At(0), Water()), PortOf(Fork, 0));
	TArray<FPipe*> Ends;
	for (const int32 Branch : { 1, 2 })
	{
		// The valve is 5 m above the port of the fork and the sink 5 m above the valve. The sinks
		// thus lie 10 m up, close to the 11.3 m that a source reaches in the riser test.
		const FVector Place = PortOf(Fork, Branch)->GetComponentLocation() + FVector(1100, 0, 500);
		AKRBuildable* Valve = SpawnBuilding(World, TEXT("Pipes/Build_Valve"), Place);
		LinkByPipe(PortOf(Fork, Branch), PortOf(Valve, 0));
		Ends.Add(LinkByPipe(PortOf(Valve, 1), SpawnFluidSink(World, Place + FVector(1000, 0, 500))));
	}
	Advance(60.0);

	constexpr int32 NumFrames = 900; // The flow comes in surges.
	float Flow = 0.f;
	for (int32 Frame = 0; Frame < NumFrames; ++Frame)
	{
		Tick();
		// Each frame adds its share of the mean. A single reading could fall on the peak or the
		// trough of a surge.
		Flow += (BoxOf(Ends[0]).FlowThrough + BoxOf(Ends[1]).FlowThrough) / NumFrames;
	}
	EXPECT_GT(Flow, 5.f);
}

TEST_F(Pipes, AValveAtThePortOfASourcePassesItsHeadOn)
{
	FTestWorld& World = Open();
	auto* const Spring = SpawnBuilding<AKRBuildableCheatFluidSpawner>(World, TEXT("Creative/Build_FluidSpawner"), At(0));
	const FVector Place = PortOf(Spring, 0)->GetComponentLocation();
	auto* const Valve = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), Place);
	PortOf(Valve, 0)->SetConnection(PortOf(Spring, 0));
	SpawnPipe(World, Place, Place + FVector(0, 0, 1000), PortOf(Valve, 1));
	// The links are settled before the spring gets its pressure, so the valve has to follow a head
	// that changes later.
	Tick();
	Spring->SetPressure(20.f);
	Spring->SetResourceType(Water());
	Advance(60.0);
	EXPECT_GT(BoxOf(Valve).Pressure, 15.f);
}

TEST_F(Pipes, AHeadThatIsNoNumberDoesNotKeepValvesPassingHeadsOnForEver)
{
	// Only a damaged save has such a spring. Each of the three feeds the junction through a valve.
	FTestWorld& World = Open();
	auto* Junction = SpawnBuilding<AKRBuildable>(World, TEXT("Pipes/Build_Junction"), At(0));
	// NaN is unequal even to itself, so passing a head on until it stops changing would never end
	// with it. That the test finishes at all is part of the check.
	const float Heads[] = { std::numeric_limits<float>::quiet_NaN(), 30.f, 20.f };
	for (int32 Index = 0; Index < 3; ++Index)
	{
		auto* Spring = SpawnBuilding<AKRBuildableCheatFluidSpawner>(World, TEXT("Creative/Build_FluidSpawner"), At(-4000, Index * 1000));
		auto* Valve = SpawnBuilding<AKRBuildablePipelinePump>(World, TEXT("Pipes/Build_Valve"), At(-2000, Index * 1000));
		Spring->SetPressure(Heads[Index]);
		Spring->SetResourceType(Water());
		LinkByPipe(PortOf(Spring, 0), PortOf(Valve, 0));
		LinkByPipe(PortOf(Valve, 1), PortOf(Junction, Index));
	}
	Advance(20.0);
	// The two springs with proper heads must still overfill the junction, despite the third one at
	// its first port.
	EXPECT_GT(BoxOf(Junction).GetFill(), 1.f);
}

TEST_F(Pipes, TheDebugDisplayListsNetworksAndColoursJunctions)
{
	FTestWorld& World = Open();
	FPipe* Pipe = SpawnPipe(World, At(0), At(1000));
	GetPipeNetwork(Pipe)->TrySetFluidDescriptor(Water());
	BoxOf(Pipe).Content = Pipe->GetMaxContent() * 1.35f;
	Tick();

	TArray<FColor> Colors;
	const FDelegateHandle Handle = FDebugDrawing::OnDrawn.AddLambda([&](const FDebugDrawing& Drawing) { Colors.Add(Drawing.Color); });
	UCanvas* Canvas = NewObject<UCanvas>();
	float LineHeight = 10.f, Y = 0.f;
	AKRPipeSubsystem::Get(World.Get())->DisplayDebug(Canvas, FDebugDisplayInfo({ TEXT("PipeNetworks"), TEXT("PipePressure") }, {}), LineHeight, Y);
	// The lambda writes to a local array, so it has to be unregistered before the test returns.
	FDebugDrawing::OnDrawn.Remove(Handle);
	EXPECT_TRUE(Canvas->DisplayDebugManager.GetDrawnStrings().Contains(TEXT("Integrants 1, Update List 1, Type 'Water'")));
	// Exactly one coloured shape is expected, so a missing or an additional drawing fails as well
	// as a wrong colour.
	EXPECT_EQ(Colors, TArray<FColor>{ FColor::Orange });
}
