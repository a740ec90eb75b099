// How wires, hidden connections and switches form circuits and groups, and how those are saved.

#include "Components/StaticMeshComponent.h"
#include "Components/WidgetComponent.h"
#include "NetworkAudit.h"
#include "Power/KRPriorityPowerSwitchInfo.h"
#include "PowerFixture.h"
#include "SetValue.h"
#include "SeedOf.h"

using Circuit = FPowerFixture;

namespace
{
	using FEdge = TPair<int32, int32>;

	/** Labels each node with the smallest node that the edges lead to. */
	TArray<int32> LabelNetworks(int32 NumNodes, const TArray<FEdge>& Edges)
	{
		TArray<int32> Labels;
		for (int32 Node = 0; Node < NumNodes; ++Node)
		{
			Labels.Add(Node);
		}
		// A label only falls, and each round carries the smallest one at least one edge further,
		// so NumNodes rounds reach the end of the longest chain. With edges 1-2 and 0-1, the first
		// round gives 0, 0, 1 and the second 0, 0, 0.
		for (int32 Round = 0; Round < NumNodes; ++Round)
		{
			for (const FEdge& Edge : Edges)
			{
				Labels[Edge.Key] = Labels[Edge.Value] = FMath::Min(Labels[Edge.Key], Labels[Edge.Value]);
			}
		}
		return Labels;
	}

	/** Returns whether any node with the same label as this one passes the test. */
	bool NetworkHas(const TArray<int32>& Labels, int32 Node, TFunctionRef<bool(int32)> Test)
	{
		// Node itself is among those tested, so a caller that asks about neighbours has to exclude
		// it.
		for (int32 Other = 0; Other < Labels.Num(); ++Other)
		{
			if (Labels[Other] == Labels[Node] && Test(Other))
			{
				return true;
			}
		}
		return false;
	}
}

// Makes random changes to a real grid and to a plain edge list side by side, then checks after
// each tick that the circuits and groups equal what the edge list alone predicts.
TEST_F(Circuit, FollowsRandomWiringCuttingAndSwitching)
{
	// The first two nodes are sources, and the last ones are the sides of the switches.
	TArray<UKRPowerConnectionComponent*> Nodes;
	for (int32 Index = 0; Index < 22; ++Index)
	{
		// Nodes 0 and 1 are sources, 2 to 6 loads and 7 to 21 poles. The loads draw at most 5 in
		// total against 100 from a single source, so no fuse blows and power depends on the wiring
		// alone.
		Nodes.Add(GetSocket(Index < 2 ? Source(100.f) : Index < 7 ? Load(1.f) : Pole()));
	}
	// From here on, switch number i has its sides at FirstSide + 2i and the index after it. The
	// bridged edges below rely on this order.
	const int32 FirstSide = Nodes.Num();
	TArray<AKRBuildableCircuitSwitch*> Switches;
	for (int32 Index = 0; Index < 3; ++Index)
	{
		Switches.Add(Build<AKRBuildableCircuitSwitch>(TEXT("KnifeSwitch")));
		Nodes.Append({ GetSocket(Switches.Last(), 0), GetSocket(Switches.Last(), 1) });
	}

	TArray<FEdge> Edges;
	TArray<AKRBuildableWire*> Wires; // Null for a hidden connection.
	FRandomStream Random(SeedOf(7));
	for (int32 Frame = 0; Frame < 1500; ++Frame)
	{
		// Up to six changes fall between two ticks, so one update has to cope with joins, cuts and
		// switching together.
		for (int32 Change = Random.RandRange(1, 6); Change > 0; --Change)
		{
			const int32 A = Random.RandHelper(Nodes.Num());
			const int32 B = Random.RandHelper(Nodes.Num());
			// The chance of a cut grows with the number of edges: 8 edges give 8 in 32. At 32
			// edges each change cuts, so the grid never grows beyond that.
			if (const int32 Cut = Random.RandHelper(32); Cut < Edges.Num())
			{
				// The cast to void is there because both arms of the conditional must have the
				// same type.
				Wires[Cut] ? void(Wires[Cut]->Destroy()) : Nodes[Edges[Cut].Key]->RemoveHiddenConnection(Nodes[Edges[Cut].Value]);
				// Edges and Wires run in parallel, so both lose the same index.
				Edges.RemoveAt(Cut);
				Wires.RemoveAt(Cut);
			}
			else if (A != B && !Nodes[A]->HasHiddenConnection(Nodes[B]))
			{
				// Two nodes may share several wires, each with its own entry. A pair with a hidden
				// connection gets no further edge, since a second entry for that connection would
				// outlive its removal.
				Edges.Emplace(A, B);
				// Three in four new edges are wires. For the others the comma expression makes the
				// hidden connection and then yields the null that marks it.
				Wires.Add(Random.RandHelper(4) > 0 ? Wire(Nodes[A], Nodes[B]) : (Nodes[A]->AddHiddenConnection(Nodes[B]), nullptr));
			}
			// This reuses the two draws and also runs after a cut. The switch ends up on about two
			// times in three.
			Switches[A % Switches.Num()]->SetSwitchOn(B % 3 > 0);
		}
		Tick();
		ASSERT_TRUE(NetworksMatchConnections(Nodes[0]->GetWorld())) << "frame " << Frame;

		const TArray<int32> Networks = LabelNetworks(Nodes.Num(), Edges);
		// Wires and hidden connections alone decide the circuits. Switches that are on join
		// circuits only into groups, so their edges go into a copy.
		TArray<FEdge> BridgedEdges = Edges;
		for (int32 Index = 0; Index < Switches.Num(); ++Index)
		{
			if (Switches[Index]->IsSwitchOn())
			{
				// Switch 1, for instance, adds the edge 24-25.
				BridgedEdges.Emplace(FirstSide + 2 * Index, FirstSide + 2 * Index + 1);
			}
		}
		const TArray<int32> Groups = LabelNetworks(Nodes.Num(), BridgedEdges);

		for (int32 Node = 0; Node < Nodes.Num(); ++Node)
		{
			SCOPED_TRACE(testing::Message() << "frame " << Frame << ", node " << Node);
			// A circuit needs a second node and, somewhere in the network, a switch side or a node
			// with power info. Bare poles wired together have none.
			const bool bHasCircuit = NetworkHas(Networks, Node, [Node](int32 Other) { return Other != Node; })
				&& NetworkHas(Networks, Node, [&](int32 Other) { return Other >= FirstSide || Nodes[Other]->GetPowerInfo(); });
			const UKRPowerCircuit* const Own = Nodes[Node]->GetPowerCircuit();
			ASSERT_EQ(Own != nullptr, bHasCircuit);
			// Nodes 0 and 1 are the sources, and they count across switches that are on, hence
			// Groups and not Networks.
			ASSERT_EQ(Nodes[Node]->HasPower(), bHasCircuit && NetworkHas(Groups, Node, [](int32 Other) { return Other < 2; }));
			for (int32 Other = 0; Own && Other < Nodes.Num(); ++Other)
			{
				// Checking equality for each other node catches both missing members and
				// strangers.
				ASSERT_EQ(Own->GetComponents().Contains(Nodes[Other]), Networks[Other] == Networks[Node]);
				const UKRPowerCircuit* const Theirs = Nodes[Other]->GetPowerCircuit();
				// Nodes without a circuit have no group to compare. For the others, the same index
				// must mean the same group and a different index a different one.
				ASSERT_TRUE(!Theirs || (Own->GetCircuitGroupIndex() == Theirs->GetCircuitGroupIndex()) == (Groups[Other] == Groups[Node]));
			}
		}
	}
}

TEST_F(Circuit, JoinsAndPartsPolesWithoutPowerWithoutAWarning)
{
	const AKRBuildablePowerPole *A = Pole(), *B = Pole(), *C = Pole();
	const FLogLines Log(TEXT("LogCircuit"));
	AKRBuildableWire* const First = Wire(A, B);
	Advance(0.5);
	Wire(B, C);
	Advance(0.5);
	First->Destroy();
	Advance(0.5);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

// The chain is A, B, Foreign, Behind, and only the socket of Foreign has another circuit type.
TEST_F(Circuit, NeverMixesTypesOfCircuitsThatContentHasLeftJoined)
{
	const AKRBuildablePowerPole *A = Source(10.f), *B = Pole(), *Foreign = Load(1.f), *Behind = Load(1.f);
	// The type changes before any wire exists, so the joins already meet the mismatch.
	SetValue<TSubclassOf<UKRCircuit>>(GetSocket(Foreign), TEXT("mCircuitType"), UKRCircuit::StaticClass());
	Wire(A, B);
	Wire(B, Foreign);
	Wire(Foreign, Behind);
	Advance(0.5);
	// A full rebuild gathers the members anew, so the types must be kept apart there as well as on
	// joining.
	GetSocket(A)->GetPowerCircuit()->MarkForFullRebuild();
	Advance(0.5);
	EXPECT_TRUE(GetSocket(B)->HasPower());
	EXPECT_FALSE(GetSocket(Foreign)->IsConnected());
	// Behind has the ordinary type, but its only wire leads to Foreign, so it is left without a
	// circuit too.
	EXPECT_FALSE(GetSocket(Behind)->IsConnected());
}

TEST_F(Circuit, GivesTheFirstPieceANewIdAndMergesIntoTheFirstAtEqualCounts)
{
	// A load of 5 on a production of 1 blows the fuse before the cut.
	AKRBuildablePowerPole *A = Source(1.f), *B = Pole(), *C = Pole(), *D = Load(5.f);
	Wire(A, B);
	AKRBuildableWire* const Middle = Wire(B, C);
	Wire(C, D);
	Tick();
	const int32 OldID = GetSocket(A)->GetCircuitID();

	// The cut leaves two pieces of two, so size cannot decide which one keeps the id.
	Middle->Destroy();
	Tick();
	const int32 NewID = GetSocket(A)->GetCircuitID();
	EXPECT_NE(NewID, OldID);
	EXPECT_EQ(GetSocket(D)->GetCircuitID(), OldID);
	EXPECT_TRUE(A->GetPowerCircuit()->IsFuseTriggered()) << "A sibling keeps the blown fuse.";

	Wire(B, C);
	// No tick comes in between, so the merge has to renumber the members while the wire connects.
	// Both sides count two, and the side of B, named first, wins.
	EXPECT_EQ(GetSocket(D)->GetCircuitID(), NewID);
}

TEST_F(Circuit, KeepsItsIdInTheLargestPiece)
{
	AKRBuildablePowerPole *A = Source(1.f), *B = Pole(), *C = Pole(), *D = Load(5.f), *E = Pole();
	Wire(A, B);
	Wire(B, C);
	AKRBuildableWire* const Cut = Wire(C, D);
	Wire(D, E);
	Tick();
	const int32 OldID = GetSocket(A)->GetCircuitID();

	// The pieces are A, B, C and D, E. Three members against two keep the old id, whichever end
	// they are on.
	Cut->Destroy();
	Tick();
	EXPECT_EQ(GetSocket(A)->GetCircuitID(), OldID);
	EXPECT_EQ(GetSocket(C)->GetCircuitID(), OldID);
	EXPECT_NE(GetSocket(D)->GetCircuitID(), OldID);
	EXPECT_EQ(GetSocket(D)->GetCircuitID(), GetSocket(E)->GetCircuitID());
}

TEST_F(Circuit, LoadsWithoutBadMembersAndKeepsAShedSwitchOff)
{
	AKRBuildable* const Supply = Build<AKRBuildable>(TEXT("Resonator"));
	AKRBuildablePowerPole* const Hub = Pole();
	AKRBuildable* const Lamp = Build<AKRBuildable>(TEXT("YardLamp"));
	AKRBuildablePowerPole* const Heavy = Load(500.f);
	Wire(Supply, Hub);
	Wire(Hub, Lamp);
	// The switch starts on and nothing here turns it off by hand, so the off state expected after
	// loading comes from shedding.
	IKRBuildingTagInterface* const Tag = SwitchBetween(Hub, Heavy, 2);
	Tag->SetBuildingTag_Implementation(TEXT("Kilns"));
	Tag->SetHasBuildingTag_Implementation(true);
	Tick();
	// Damages the member list in three ways before saving: a null, a second entry for Hub, and a
	// socket that belongs to the circuit behind the switch.
	ValueOf<TArray<TObjectPtr<UKRCircuitConnectionComponent>>>(Hub->GetPowerCircuit(), TEXT("mComponents"))
		.Append({ nullptr, GetSocket(Hub), GetSocket(Heavy) });
	// The actors go away with their world, so their places serve to find them again after the
	// restart.
	const FVector HubPlace = Hub->GetActorLocation(), LampPlace = Lamp->GetActorLocation(), HeavyPlace = Heavy->GetActorLocation();

	const FLogLines Log;
	World = &Restart(*World);
	Tick();

	EXPECT_EQ(Log.Count(TEXT("found 1 nullpointers in mComponents")), 1);
	EXPECT_EQ(Log.Count(TEXT("contains a duplicate")), 1);
	EXPECT_EQ(Log.Count(TEXT("which is also in circuit")), 1);
	const AKRBuildablePowerPole* const LoadedHub = FindBuildingAt<AKRBuildablePowerPole>(*World, HubPlace);
	// The four are Supply, Hub, Lamp and the near side of the switch.
	EXPECT_EQ(LoadedHub->GetPowerCircuit()->GetComponents().Num(), 4);
	// The three wires of the hub must be counted once each after loading, which leaves one place
	// free.
	EXPECT_EQ(GetSocket(LoadedHub)->GetNumFreeConnections(), 1);
	EXPECT_EQ(GetSocket(LoadedHub)->GetWires()[0]->GetWireInstanceMeshes().Num(), 1);
	EXPECT_TRUE(GetPowerInfo(FindBuildingAt(*World, LampPlace))->HasPower());
	EXPECT_FALSE(FindBuildingAt<AKRBuildablePowerPole>(*World, HeavyPlace)->HasPower());

	const TArray<AKRPriorityPowerSwitchInfo*> Infos = Circuits()->PowerCircuit_GetPriorityPowerSwitchInfos();
	ASSERT_EQ(Infos.Num(), 1);
	EXPECT_FALSE(Infos[0]->IsSwitchOn());
	EXPECT_EQ(Infos[0]->GetPriority(), 2);
	EXPECT_EQ(Infos[0]->GetSwitchName(), TEXT("Kilns"));
	EXPECT_NE(Infos[0]->GetCircuitGroupID0(), Infos[0]->GetCircuitGroupID1());
}

TEST_F(Circuit, TakesNoMembersIfADamagedSaveHasMadeItOutsideTheSubsystem)
{
	AKRBuildablePowerPole* const Free = Pole();
	// Its outer is a pole and not the circuit subsystem, which therefore knows no circuit 1000.
	UKRPowerCircuit* const Stray = NewObject<UKRPowerCircuit>(Free);
	ValueOf<int32>(Stray, TEXT("mCircuitID")) = 1000;
	ValueOf<TArray<TObjectPtr<UKRCircuitConnectionComponent>>>(Stray, TEXT("mComponents")).Add(GetSocket(Free));
	IKRSaveInterface::Execute_PostLoadGame(Stray, 0, 0);
	EXPECT_FALSE(GetSocket(Free)->IsConnected()) << "A switch beside it would look for circuit 1000, and stop the server";
}

TEST_F(Circuit, KeepsItsMembersIfADamagedSaveListsItTwice)
{
	AKRBuildablePowerPole* const Supply = Source(10.f);
	Wire(Supply, Load(5.f));
	for (int32 Index = 0; Index < 2; ++Index)
	{
		// On the second call the members already carry this circuit's id, and that must not make
		// them look like members of another circuit.
		IKRSaveInterface::Execute_PostLoadGame(Supply->GetPowerCircuit(), 0, 0);
	}
	Tick();
	EXPECT_TRUE(Supply->HasPower());
}

TEST_F(Circuit, ASwitchStaysApartFromACircuitThatDoesNotExist)
{
	AKRBuildablePowerPole *const Real = Pole(), *const Lost = Pole();
	const AKRBuildablePriorityPowerSwitch* const Switch = SwitchBetween(Real, Lost);
	Tick();
	EXPECT_TRUE(Switch->IsBridgeConnected());
	// No circuit has this id, so the switch must treat that side as unconnected when the new wire
	// changes the other side.
	ValueOf<int32>(Switch->GetConnection1(), TEXT("mCircuitID")) = 1000;
	Wire(Real, Pole());
	Tick();
	EXPECT_FALSE(Switch->IsBridgeConnected());
}

TEST_F(Circuit, DrawsAStrandForEachPairOfAttachmentPoints)
{
	AKRBuildable *First = Build<AKRBuildable>(TEXT("Pylon")), *Second = Build<AKRBuildable>(TEXT("Pylon"));
	const AKRBuildableWire* const Span = Wire(First, Second);
	ASSERT_EQ(Span->GetWireInstances().Num(), 2);
	for (const FWireInstance& Strand : Span->GetWireInstances())
	{
		// NextPlace sets the pylons 500 apart along X. A strand to the opposite point would also
		// differ in another axis.
		EXPECT_EQ(Strand.Locations[1] - Strand.Locations[0], FVector(500, 0, 0)) << "The strands must not cross.";
		EXPECT_TRUE(Strand.WireMesh->GetComponentLocation().Equals(Strand.Locations[0] + FVector(250, 0, 0)));
		// The mesh sits at the middle of the strand and is stretched along X by 5 for a length of
		// 500.
		EXPECT_TRUE(Strand.WireMesh->GetComponentScale().Equals(FVector(5, 1, 1)));
	}
	EXPECT_EQ(Wire(Second, Pole())->GetWireInstances().Num(), 2);
}

TEST_F(Circuit, DismantlesWiresWithTheirPoleAndRefusesDeadEnds)
{
	AKRBuildablePowerPole *Supply = Source(10.f), *Middle = Pole(), *User = Load(5.f);
	Wire(Supply, Middle);
	Wire(Middle, User);
	Tick();
	EXPECT_TRUE(GetPowerInfo(User)->HasPower());
	UKRPowerConnectionComponent* const Socket = GetSocket(Middle);
	Middle->ShowConnectionFeedback(Socket);
	// The repeated call must leave the widget 200 above the socket and not raise it again.
	Middle->ShowConnectionFeedback(Socket);
	EXPECT_EQ(Middle->FindComponentByClass<UWidgetComponent>()->GetComponentLocation().Z, Socket->GetComponentLocation().Z + 200.0);

	// Both wires end at this pole and must go with it, which leaves no connection and so no
	// circuit.
	IKRDismantleInterface::Execute_Dismantle(Middle);
	Tick();
	EXPECT_FALSE(GetPowerInfo(User)->HasPower());
	EXPECT_EQ(GetSocket(User)->GetNumConnections(), 0);
	EXPECT_TRUE(Circuits()->GetCircuits().IsEmpty());
	Advance(3.0);
	EXPECT_FALSE(Build<AKRBuildableWire>(TEXT("TinWire"))->Connect(GetSocket(User), nullptr));
}
