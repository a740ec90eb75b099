/*
 * Works out from the links between connections, conveyors and tracks which of them belong
 * together, and compares that with the groups that the subsystems keep. Most audits gather their
 * nodes, cut them into pieces with FindPieces, and hold each piece against its circuit, network,
 * run, graph or block. Those that have a list of groups then go the other way and look for groups
 * that no piece uses. All audits write into one FFaults, so a difference in one does not keep the
 * next from running, and the result names them all.
 */
#include "NetworkAudit.h"

#include "Algo/AllOf.h"
#include "Algo/NoneOf.h"
#include "Buildables/KRBuildableAttachmentSplitter.h"
#include "Buildables/KRBuildableCircuitBridge.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "EngineUtils.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeNetwork.h"
#include "Pipes/KRPipeSubsystem.h"
#include "Power/KRCircuit.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

namespace
{
	/** Collects one sentence for each difference. */
	struct FFaults
	{
		TArray<FString> Lines;

		// Hands the condition back, so that a caller can skip checks that would make no sense, or
		// read through null, after this one has failed. Subject is only read on a failure, but
		// must not be null then.
		bool Expect(bool bHolds, const UObject* Subject, const TCHAR* Fault)
		{
			if (!bHolds)
			{
				Lines.Add(Subject->GetPathName(Subject->GetWorld()) + TEXT(" ") + Fault);
			}
			return bHolds;
		}
	};

	template<class T> TArray<T*> GatherComponents(UWorld* World)
	{
		TArray<T*> Components;
		for (TActorIterator<AActor> It(World); It; ++It)
		{
			Components.Append(TInlineComponentArray<T*>(*It));
		}
		return Components;
	}

	/** Cuts a graph into its connected pieces. GetNeighbours may return nulls. */
	template<class T, class TGetNeighbours> TArray<TArray<T*>> FindPieces(const TArray<T*>& Nodes, TGetNeighbours GetNeighbours)
	{
		TArray<TArray<T*>> Pieces;
		// With null already seen, null neighbours are dropped when they are popped and never reach
		// GetNeighbours.
		TSet<T*> Seen = { nullptr };
		for (T* const Start : Nodes)
		{
			TArray<T*> Piece;
			// A node can wait in Open several times, and only its first pop counts. For links A-B
			// and B-C, the start A yields the piece {A, B, C}, and the starts B and C then yield
			// empty pieces, which are left out. Neighbours are followed even if they are not in
			// Nodes. Links must be known from both ends: if only A named B, a start at B would
			// split them.
			for (TArray<T*> Open = { Start }; !Open.IsEmpty();)
			{
				T* const Node = Open.Pop();
				if (!Seen.Contains(Node))
				{
					Seen.Add(Node);
					Piece.Add(Node);
					Open.Append(GetNeighbours(*Node));
				}
			}
			if (!Piece.IsEmpty())
			{
				Pieces.Add(MoveTemp(Piece));
			}
		}
		return Pieces;
	}

	/** Returns whether a list holds exactly the members of the set, each once. */
	template<class T, class TList> bool HasExactly(const TList& List, const TSet<T*>& Members)
	{
		TSet<T*> Listed;
		for (T* const Element : List)
		{
			Listed.Add(Element);
		}
		// The three tests catch different errors. Against {A, B}, the list {A, B, A} fails by its
		// length, {A, A} by its number of distinct elements, and {A, C} because B is not in it.
		return List.Num() == Members.Num() && Listed.Num() == Members.Num() && Listed.Includes(Members);
	}

	/** Returns whether a piece has something to simulate. One that has not may be without a circuit. */
	bool NeedsCircuit(const TArray<UKRCircuitConnectionComponent*>& Piece)
	{
		const auto IsActive = [](const UKRCircuitConnectionComponent* Connection)
		{
			const UKRPowerConnectionComponent* const Socket = Cast<UKRPowerConnectionComponent>(Connection);
			return (Socket && Socket->GetPowerInfo()) || Connection->GetOwner()->IsA<AKRBuildableCircuitBridge>();
		};
		// A lone connection needs no circuit, even if it has power info. In a larger piece, one
		// socket with power info or one connection of a circuit bridge is enough.
		return Piece.Num() > 1 && Piece.ContainsByPredicate(IsActive);
	}

	void AuditCircuits(UWorld* World, FFaults& Faults)
	{
		// Hidden connections join circuits just as wires do. The list starts with them, which
		// counts on GetConnections to add to it and not to empty it.
		const auto GetNeighbours = [](const UKRCircuitConnectionComponent& Connection)
		{
			TArray<UKRCircuitConnectionComponent*> Neighbours(Connection.GetHiddenConnections());
			Connection.GetConnections(Neighbours);
			return Neighbours;
		};
		TSet<int32> UsedIDs;
		for (const TArray<UKRCircuitConnectionComponent*>& Piece : FindPieces(GatherComponents<UKRCircuitConnectionComponent>(World), GetNeighbours))
		{
			// The first connection speaks for the piece: its ID finds the circuit, and the others
			// are compared with it.
			const int32 ID = Piece[0]->GetCircuitID();
			UsedIDs.Add(ID);
			for (const UKRCircuitConnectionComponent* const Connection : Piece)
			{
				Faults.Expect(Connection->GetCircuitID() == ID, Connection, TEXT("has another circuit than the connections that it is wired to"));
			}
			if (const UKRCircuit* const Circuit = AKRCircuitSubsystem::Get(World)->FindCircuit(ID))
			{
				// This also catches two separate pieces with the same ID. If {A, B} and {C, D}
				// both name circuit 3, its members cannot match both.
				Faults.Expect(HasExactly(Circuit->GetComponents(), TSet<UKRCircuitConnectionComponent*>(Piece)), Piece[0],
					TEXT("has a circuit with other members than its wires reach"));
			}
			else
			{
				// Having no circuit is fine only for a piece that has nothing to simulate and also
				// says so by INDEX_NONE. An ID that finds no circuit is a fault even on a lone
				// connection.
				Faults.Expect(ID == INDEX_NONE && !NeedsCircuit(Piece), Piece[0], TEXT("lacks its circuit"));
			}
		}
		for (const auto& Entry : AKRCircuitSubsystem::Get(World)->GetCircuits())
		{
			// The other direction: a circuit that stayed behind after its last connection left
			// would not show in the loop over the pieces.
			Faults.Expect(UsedIDs.Contains(Entry.Key), Entry.Value, TEXT("is the circuit of no connection"));
		}
	}

	void AuditPipeNetworks(UWorld* World, FFaults& Faults)
	{
		// The ports of a train platform fill and drain the pipe beside them, and belong to no network.
		const auto IsOfPlatform = [](const UKRPipeConnectionComponent* Connection)
		{ return Connection && Connection->GetOwner()->IsA<AKRBuildableTrainPlatformCargo>(); };
		const auto GetNeighbours = [IsOfPlatform](const UKRPipeConnectionComponent& Connection)
		{
			IKRFluidIntegrantInterface* const Integrant = Connection.GetFluidIntegrant();
			// All connections of one integrant are neighbours, so a pipe joins what lies at its
			// two ends. The link to the next building is added after them and may be null.
			TArray<UKRPipeConnectionComponent*> Neighbours = Integrant ? Integrant->GetPipeConnections() : TArray<UKRPipeConnectionComponent*>();
			Neighbours.Add(Connection.GetPipeConnection());
			// Taking the platforms out of the nodes alone would not do, because FindPieces follows
			// neighbours that are not among its nodes and would join the pipes on both sides of a
			// platform.
			Neighbours.RemoveAll(IsOfPlatform);
			return Neighbours;
		};
		TArray<UKRPipeConnectionComponent*> Connections = GatherComponents<UKRPipeConnectionComponent>(World);
		Connections.RemoveAll(IsOfPlatform);
		TSet<int32> UsedIDs;
		for (const TArray<UKRPipeConnectionComponent*>& Piece : FindPieces(Connections, GetNeighbours))
		{
			const int32 ID = Piece[0]->GetPipeNetworkID();
			UsedIDs.Add(ID);
			TSet<IKRFluidIntegrantInterface*> Integrants;
			for (const UKRPipeConnectionComponent* const Connection : Piece)
			{
				Faults.Expect(Connection->GetPipeNetworkID() == ID, Connection, TEXT("has another network than the connections that its pipes reach"));
				Integrants.Add(Connection->GetFluidIntegrant());
			}
			// Connections without an integrant have put a null into the set, which would spoil the
			// comparison with the members of the network.
			Integrants.Remove(nullptr);
			if (const AKRPipeNetwork* const Network = AKRPipeSubsystem::Get(World)->FindPipeNetwork(ID))
			{
				Faults.Expect(HasExactly(Network->GetFluidIntegrants(), Integrants), Piece[0], TEXT("has a network with other members than its pipes reach"));
			}
			else
			{
				// One integrant by itself may do without a network, but two that are joined may
				// not. As with circuits, the ID must then be INDEX_NONE.
				Faults.Expect(ID == INDEX_NONE && Integrants.Num() <= 1, Piece[0], TEXT("lacks its pipe network"));
			}
		}
		for (TActorIterator<AKRPipeNetwork> It(World); It; ++It)
		{
			Faults.Expect(UsedIDs.Contains(It->GetPipeNetworkID()), *It, TEXT("is the network of no connection"));
		}
	}

	// Null if the port leads to something other than a conveyor, so a splitter or a machine ends
	// the piece there.
	AKRBuildableConveyorBase* GetConveyorAt(const UKRFactoryConnectionComponent* Port) { return Cast<AKRBuildableConveyorBase>(Port->GetConnectedBuildable()); }

	/** A run lists its downstream end first, and its chain has one segment for each of its conveyors, in the same order. */
	void AuditRun(const FConveyorTickGroup& Run, FFaults& Faults)
	{
		const int32 Num = Run.Conveyors.Num();
		// What follows reads the chain and indexes its segments up to Num, so it must not go on
		// without them. Run.Conveyors[0] exists because AuditConveyors has matched the run with a
		// piece, and pieces are not empty.
		if (!Faults.Expect(IsValid(Run.ChainActor) && Run.ChainActor->GetChainSegments().Num() == Num, Run.Conveyors[0], TEXT("has no chain for its run")))
		{
			return;
		}
		for (int32 Index = 0; Index < Num; ++Index)
		{
			const AKRBuildableConveyorBase* const Conveyor = Run.Conveyors[Index];
			// Connection 0 is the end where items come in. If they move from A over B to C, the
			// run is listed as C, B, A, and connection 0 of C must lead to B. The last conveyor
			// has no follower to compare with.
			Faults.Expect(
				Index == Num - 1 || GetConveyorAt(Conveyor->GetConnection0()) == Run.Conveyors[Index + 1], Conveyor, TEXT("is out of order in its run"));
			// A run of three has the flags first, middle and last. A lone conveyor has first and
			// last together. Middle is not combined with the others, but stands in when neither
			// applies.
			const int32 EndFlags = (Index == 0 ? AKRBuildableConveyorBase::ChainFlagFirst : 0)
				| (Index == Num - 1 ? AKRBuildableConveyorBase::ChainFlagLast : 0);
			Faults.Expect(Conveyor->GetConveyorChainFlags() == (EndFlags ? EndFlags : AKRBuildableConveyorBase::ChainFlagMiddle)
					&& Conveyor->GetNextTickConveyor() == (Index == Num - 1 ? nullptr : Run.Conveyors[Index + 1]),
				Conveyor, TEXT("does not know its place in its run"));
			Faults.Expect(Conveyor->GetConveyorChainActor() == Run.ChainActor, Conveyor, TEXT("has another chain than its run"));
			Faults.Expect(Conveyor->GetChainSegmentIndex() == Index && Run.ChainActor->GetChainSegments()[Index].ConveyorBase == Conveyor, Conveyor,
				TEXT("has the wrong segment of its chain"));
		}
	}

	/** Returns the building that feeds the run if other runs may take from it at the same time, or null. A plain splitter hands its items out by itself. */
	const AKRBuildable* FindSharedSource(const FConveyorTickGroup& Run)
	{
		// The last conveyor of a run is the furthest upstream, so its connection 0 leads to
		// whatever feeds the run.
		const AKRBuildable* const Source = Run.Conveyors.Last()->GetConnection0()->GetConnectedBuildable();
		return Source && !Source->IsA<AKRBuildableAttachmentSplitter>() && Source->GetNumFactoryOuputConnections() > 1 ? Source : nullptr;
	}

	/** Each run is in one worker list. Runs with the same source share a list, in which they tick in the order of its ports. */
	void AuditWorkerLists(const AKRBuildableSubsystem& Subsystem, FFaults& Faults)
	{
		// Kept across all lists, so that a run is found out whether it is twice in one list or in
		// two different ones.
		TSet<const FConveyorTickGroup*> Listed;
		TMap<const AKRBuildable*, int32> ListOfSource;
		for (int32 List = 0; List < Subsystem.GetConveyorWorkerLists().Num(); ++List)
		{
			// Starts afresh for each list, as the order of the ports only matters among runs that
			// one worker ticks.
			TMap<const AKRBuildable*, int32> LastPortOfSource;
			for (const FConveyorTickGroup* const Run : Subsystem.GetConveyorWorkerLists()[List])
			{
				const AKRBuildableConveyorBase* const First = Run->Conveyors[0];
				Faults.Expect(!Listed.Contains(Run), First, TEXT("has a run that ticks twice"));
				Listed.Add(Run);
				if (const AKRBuildable* const Source = FindSharedSource(*Run))
				{
					// FindOrAdd notes the list in which a source first turns up and returns that
					// one later. A source met in list 0 and again in list 2 gives 0 == 2, a fault.
					Faults.Expect(ListOfSource.FindOrAdd(Source, List) == List, First, TEXT("has a run whose source another worker reaches"));
					const int32 Port = TInlineComponentArray<UKRFactoryConnectionComponent*>(Source).Find(
						Run->Conveyors.Last()->GetConnection0()->GetConnection());
					// The exchange returns the last port of this source and stores the new one.
					// Ports 0 and 2 pass in this order, since 0 > -1 and 2 > 0, but 2 before 0
					// fails. A port that is not found is -1 and fails too.
					Faults.Expect(Port > std::exchange(LastPortOfSource.FindOrAdd(Source, INDEX_NONE), Port), First, TEXT("has a run that ticks out of turn"));
				}
			}
		}
		for (const TUniquePtr<FConveyorTickGroup>& Run : Subsystem.GetConveyorGroups())
		{
			Faults.Expect(Listed.Contains(Run.Get()), Run->Conveyors[0], TEXT("has a run that does not tick"));
		}
	}

	void AuditConveyors(UWorld* World, FFaults& Faults)
	{
		TArray<AKRBuildableConveyorBase*> Conveyors;
		for (TActorIterator<AKRBuildableConveyorBase> It(World); It; ++It)
		{
			// A dismantled conveyor has left its run, although it stands until its effect ends. One in a blueprint designer never joins a run.
			if (!It->GetIsDismantled() && !It->GetBlueprintDesigner())
			{
				Conveyors.Add(*It);
			}
		}
		const auto GetNeighbours = [](const AKRBuildableConveyorBase& Conveyor)
		{ return TArray<AKRBuildableConveyorBase*>({ GetConveyorAt(Conveyor.GetConnection0()), GetConveyorAt(Conveyor.GetConnection1()) }); };

		TSet<const AKRConveyorChainActor*> Chains;
		for (const TArray<AKRBuildableConveyorBase*>& Piece : FindPieces(Conveyors, GetNeighbours))
		{
			// Any conveyor of the piece would do to find the run, because the comparison then
			// demands that the run holds them all.
			const FConveyorTickGroup* const Run = AKRBuildableSubsystem::Get(World)->FindConveyorGroup(Piece[0]);
			if (Faults.Expect(Run && HasExactly(Run->Conveyors, TSet<AKRBuildableConveyorBase*>(Piece)), Piece[0],
					TEXT("has a run with other conveyors than its links reach")))
			{
				AuditRun(*Run, Faults);
				// Only chains of runs that match are noted, so the chain of a run that failed
				// above is reported once more below.
				Chains.Add(Run->ChainActor);
			}
		}
		for (TActorIterator<AKRConveyorChainActor> It(World); It; ++It)
		{
			Faults.Expect(Chains.Contains(*It), *It, TEXT("is the chain of no run"));
		}
		AuditWorkerLists(*AKRBuildableSubsystem::Get(World), Faults);
	}

	bool IsDissolving(const AKRBuildableRailroadTrack* Track) { return Track->GetIsDismantled(); }

	void AuditTrackGraphs(UWorld* World, const TArray<AKRBuildableRailroadTrack*>& Tracks, FFaults& Faults)
	{
		const AKRRailroadSubsystem& Railroad = *AKRRailroadSubsystem::Get(World);
		const auto GetNeighbours = [](AKRBuildableRailroadTrack& Track)
		{
			// Crossing tracks belong to one graph even though no joint links them.
			TArray<AKRBuildableRailroadTrack*> Neighbours = Track.GetOverlappingTracks();
			for (const int32 End : { 0, 1 })
			{
				for (const UKRRailroadTrackConnectionComponent* const Joined : Track.GetConnection(End)->GetConnections())
				{
					Neighbours.Add(Joined->GetTrack());
				}
			}
			return Neighbours;
		};
		TSet<int32> UsedIDs;
		for (const TArray<AKRBuildableRailroadTrack*>& Piece : FindPieces(Tracks, GetNeighbours))
		{
			const FTrackGraph* const Graph = Railroad.FindTrackGraph(Piece[0]->GetTrackGraphID());
			UsedIDs.Add(Piece[0]->GetTrackGraphID());
			Faults.Expect(Graph && HasExactly(Graph->Tracks, TSet<AKRBuildableRailroadTrack*>(Piece)), Piece[0],
				TEXT("has a graph with other tracks than its joints and crossings reach"));
		}
		for (const auto& Entry : Railroad.GetTrackGraphs())
		{
			// A graph is no object that a fault could name, so its third rail stands in for it.
			Faults.Expect(UsedIDs.Contains(Entry.Key), Entry.Value.ThirdRail, TEXT("is the third rail of an empty graph"));
		}
	}

	/** Adds the tracks behind a signal. They all belong to the block that it observes. */
	void AddObservedTracks(const AKRBuildableRailroadSignal* Signal, TArray<AKRBuildableRailroadTrack*>& OutTracks)
	{
		// A null signal adds nothing, so callers can pass on what a connection returns without a
		// test.
		for (const UKRRailroadTrackConnectionComponent* const Observed :
			Signal ? Signal->GetObservedConnections() : TArray<UKRRailroadTrackConnectionComponent*>())
		{
			OutTracks.Add(Observed->GetTrack());
		}
	}

	/** Signals cut the tracks into pieces. Those into which a signal leads have a block, which is occupied while a vehicle stands on one of its tracks. */
	void AuditSignalBlocks(const TArray<AKRBuildableRailroadTrack*>& Tracks, FFaults& Faults)
	{
		const auto GetNeighbours = [](AKRBuildableRailroadTrack& Track)
		{
			TArray<AKRBuildableRailroadTrack*> Neighbours = Track.GetOverlappingTracks();
			for (const int32 End : { 0, 1 })
			{
				const UKRRailroadTrackConnectionComponent* const Connection = Track.GetConnection(End);
				// Where a signal stands before a switch, this joins the branches behind it,
				// although the joint itself is cut.
				AddObservedTracks(Connection->GetTrailingSignal(), Neighbours);
				for (const UKRRailroadTrackConnectionComponent* const Joined : Connection->GetConnections())
				{
					// A signal that faces either side cuts the joint. Testing both sides gives the
					// same answer from either track, which FindPieces needs.
					if (!Connection->GetFacingSignal() && !Joined->GetFacingSignal())
					{
						Neighbours.Add(Joined->GetTrack());
					}
				}
			}
			return Neighbours;
		};
		const auto IsEnteredPastSignal = [](const AKRBuildableRailroadTrack* Track)
		{
			// A signal that guards no connection has no track leading up to it, and so calls for
			// no block.
			const auto LeadsIn = [](const AKRBuildableRailroadSignal* Signal) { return Signal && !Signal->GetGuardedConnections().IsEmpty(); };
			return LeadsIn(Track->GetConnection(0)->GetTrailingSignal()) || LeadsIn(Track->GetConnection(1)->GetTrailingSignal());
		};
		TSet<const FKRRailroadSignalBlock*> Blocks;
		for (const TArray<AKRBuildableRailroadTrack*>& Piece : FindPieces(Tracks, GetNeighbours))
		{
			const FKRRailroadSignalBlock* const Block = Piece[0]->GetSignalBlock().Pin().Get();
			const auto HasSameBlock = [Block](const AKRBuildableRailroadTrack* Track) { return Track->GetSignalBlock().Pin().Get() == Block; };
			const auto HasVehicle = [](const AKRBuildableRailroadTrack* Track) { return !Track->GetVehicles().IsEmpty(); };
			Faults.Expect(Algo::AllOf(Piece, HasSameBlock), Piece[0], TEXT("has another signal block than the tracks that no signal cuts off from it"));
			// Checks both directions at once: a block needs a signal that leads in, and such a
			// signal needs a block. The text is chosen by which of the two is there.
			Faults.Expect((Block != nullptr) == Piece.ContainsByPredicate(IsEnteredPastSignal), Piece[0],
				Block ? TEXT("has a signal block without a signal that leads into it") : TEXT("lacks its signal block"));
			if (Block)
			{
				// Each piece has to have a block of its own, so meeting a block for the second
				// time means that it reaches past a signal.
				Faults.Expect(!Blocks.Contains(Block), Piece[0], TEXT("shares its signal block with tracks behind a signal"));
				Faults.Expect(Block->IsOccupied() == Piece.ContainsByPredicate(HasVehicle), Piece[0],
					Block->IsOccupied() ? TEXT("has an occupied signal block without a vehicle") : TEXT("has a free signal block with a vehicle in it"));
				Blocks.Add(Block);
			}
		}
	}

	/** A signal and the connections at its joint name each other, and all of them belong to tracks that stand. */
	void AuditSignals(UWorld* World, FFaults& Faults)
	{
		// Validity comes first, since the track of a connection that is gone must not be read. The
		// checks below rely on the same order before they ask for the signal.
		const auto IsStanding = [](const UKRRailroadTrackConnectionComponent* Connection)
		{ return IsValid(Connection) && !IsDissolving(Connection->GetTrack()); };
		for (const AKRBuildableRailroadSignal* const Signal : TActorRange<AKRBuildableRailroadSignal>(World))
		{
			for (const UKRRailroadTrackConnectionComponent* const Guarded : Signal->GetGuardedConnections())
			{
				Faults.Expect(IsStanding(Guarded) && Guarded->GetFacingSignal() == Signal, Signal, TEXT("guards a connection that does not face it"));
			}
			for (const UKRRailroadTrackConnectionComponent* const Observed : Signal->GetObservedConnections())
			{
				Faults.Expect(IsStanding(Observed) && Observed->GetTrailingSignal() == Signal, Signal, TEXT("observes a connection that does not trail it"));
			}
		}
	}

	void AuditRailroad(UWorld* World, FFaults& Faults)
	{
		// Signals are checked even while a track dissolves, as they must have let go of it by
		// then. Graphs and blocks are skipped altogether in that time, so a success says nothing
		// about them until the track is gone.
		AuditSignals(World, Faults);
		TArray<AKRBuildableRailroadTrack*> Tracks;
		for (const TWeakObjectPtr<AKRBuildableRailroadTrack>& Track : AKRRailroadSubsystem::Get(World)->GetTracks())
		{
			Tracks.Add(Track.Get());
		}
		// A dismantled track holds its graph together until it has dissolved.
		if (Algo::NoneOf(Tracks, IsDissolving))
		{
			AuditTrackGraphs(World, Tracks, Faults);
			AuditSignalBlocks(Tracks, Faults);
		}
	}
}

testing::AssertionResult NetworksMatchConnections(UWorld* World)
{
	FFaults Faults;
	AuditCircuits(World, Faults);
	AuditPipeNetworks(World, Faults);
	AuditConveyors(World, Faults);
	AuditRailroad(World, Faults);
	return Faults.Lines.IsEmpty() ? testing::AssertionSuccess()
								  : testing::AssertionFailure() << testing::PrintToString(FString::Join(Faults.Lines, TEXT("; ")));
}
