/*
 * Tests the connection components of buildings: item ports, pipe connectors and power connections.
 * Item tests link depots, take items through an input and compare each grab with the peek before
 * it, while others check refused links, saves, clients and the search for ports by place. Pipe
 * tests cover pairing and parting, and power tests feed simulation results into a power info and
 * watch what it stores and announces. After a restart the old actors are gone, so tests look
 * buildings up again by location.
 */
#include "Blueprints.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "FactoryFixture.h"
#include "Inventory/KRInventoryComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Resources/KRItemDescriptor.h"
#include "SetValue.h"

using enum EFactoryConnectionDirection;

class ItemPorts : public FFactoryFixture
{
public:
	AKRBuildable* SpawnDepot(const FVector& Location = FVector::ZeroVector) const { return SpawnBuilding(*World, TEXT("Buildables/Build_Depot"), Location); }
	// The building must have an inventory component, because the result is dereferenced unchecked.
	static UKRInventoryComponent& InventoryOf(const AActor* Building) { return *Building->FindComponentByClass<UKRInventoryComponent>(); }

	/** Returns the class of the item that the port hands out, or null. A peek must foretell it. */
	static UClass* Grab(UKRFactoryConnectionComponent* Port, UClass* Type = nullptr)
	{
		TArray<FInventoryItem> Peeked;
		// The peek has to come first, since a successful grab takes the item out of the inventory.
		const bool bPeeked = Port->Factory_PeekOutput(Peeked, Type);
		FInventoryItem Item;
		// A recognisable start value, which shows that the grab leaves the offset untouched
		// whether it succeeds or not.
		float Offset = 5.f;
		EXPECT_EQ(Port->Factory_GrabOutput(Item, Offset, Type), bPeeked);
		EXPECT_EQ(Offset, 5.f);
		EXPECT_TRUE(bPeeked ? Peeked.Num() == 1 && Peeked[0].ItemClass == Item.ItemClass : Peeked.IsEmpty());
		// The item keeps its empty class when the grab yields nothing, which gives the null
		// result.
		return Item.ItemClass;
	}

	UKRFactoryConnectionComponent* FindPort(const FVector& Location, float Radius, EFactoryConnectionDirection Direction, const AActor* Preferred = nullptr,
		const TArray<TSubclassOf<AKRBuildable>>& Allowed = {}) const
	{
		return UKRFactoryConnectionComponent::FindOverlappingConnections(
			*World, Location, Preferred, Radius, EFactoryConnectionConnector::FCC_CONVEYOR, Direction, Allowed);
	}

	UClass* const Ore = LoadContentClass(TEXT("Items/Desc_TinOre"));
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
};

TEST_F(ItemPorts, HandOutFromTheLastSlotToTheFirstOrFromTheirOwnSlot)
{
	AKRBuildable* Depot = SpawnDepot();
	// Slots 0 and 2 are filled and slot 1 stays empty, so the search from the end meets clay first
	// and has to pass over a gap to reach ore.
	InventoryOf(Depot).AddStackToIndex(0, FInventoryStack(3, Ore));
	InventoryOf(Depot).AddStackToIndex(2, FInventoryStack(2, Clay));
	UKRFactoryConnectionComponent* Input = GetInput(SpawnDepot());
	EXPECT_EQ(Grab(Input), nullptr);

	LinkPorts(GetOutput(Depot), Input);
	EXPECT_EQ(Grab(Input), Clay);
	EXPECT_EQ(Grab(Input, Ore), Ore);

	// The port is now bound to slot 0. The clay left in slot 2 is out of its reach, even when
	// asked for by type.
	GetOutput(Depot)->SetInventoryAccessIndex(0);
	EXPECT_EQ(Grab(Input, Clay), nullptr);
	EXPECT_EQ(Grab(Input), Ore);
	// Of 3 ore, one went to the request by type and one to the request from slot 0.
	EXPECT_EQ(InventoryOf(Depot).GetNumItems(Ore), 1);

	FLogLines Log;
	// A slot index outside the inventory yields nothing and logs a line, instead of falling back
	// to a search of the other slots.
	GetOutput(Depot)->SetInventoryAccessIndex(4);
	EXPECT_EQ(Grab(Input), nullptr);
	EXPECT_TRUE(Log.Contains(TEXT("Output0::GrabOutput failed to grab output, specified mInventoryAccessIndex [ 4 ] is invalid.")));
	GetOutput(Depot)->SetInventory(nullptr);
	EXPECT_EQ(Grab(Input), nullptr);
	EXPECT_TRUE(Log.Contains(TEXT("Output0::PeekOutput failed to peek, has no inventory, override PeekOutput or create an inventory.")));

	// SetConnection accepts two inputs, so the direction has to be checked again when an item is
	// taken.
	GetInput(Depot)->SetConnection(GetInput(Input->GetOwner(), 1));
	EXPECT_EQ(Grab(GetInput(Input->GetOwner(), 1)), nullptr) << "an input that is linked to an input yields nothing";
}

TEST_F(ItemPorts, RefuseALinkWithALogLineAndChangeNothing)
{
	AKRBuildable* Depot = SpawnDepot();
	AKRBuildable* Other = SpawnDepot();
	// This link must survive the attempts below, one of which aims at its input.
	LinkPorts(GetOutput(Depot, 1), GetInput(Other));
	UKRFactoryConnectionComponent* Undecided = GetInput(Other, 1);
	Undecided->SetDirection(FCD_ANY);
	AKRBuildable* Designed = SpawnDepot();
	// The class default object serves as a designer, so that this depot belongs to a different one
	// than the others, which have none.
	MoveIntoDesigner(Designed, GetMutableDefault<AKRBuildableBlueprintDesigner>());

	UKRFactoryConnectionComponent* Port = GetOutput(Depot);
	const TPair<UKRFactoryConnectionComponent*, const TCHAR*> Cases[] = {
		{ nullptr, TEXT("to None!") },
		{ Port, TEXT("to itself!") },
		{ GetInput(Other), TEXT("already connected!") },
		{ Undecided, TEXT("snap only (or any)") },
		{ GetInput(Designed), TEXT("missmatched blueprint designers") },
	};
	for (const auto& Case : Cases)
	{
		// A new log for each case, so that the count covers this one attempt.
		FLogLines Log;
		Port->SetConnection(Case.Key);
		EXPECT_EQ(Log.Count(Case.Value), 1);
		EXPECT_FALSE(Port->IsConnected());
	}
	EXPECT_EQ(GetInput(Other)->GetConnection(), GetOutput(Depot, 1));
	// A port of any direction can be snapped to but not linked, so the two questions have
	// different answers here.
	EXPECT_TRUE(Port->CanSnapTo(Undecided) && !Port->CanConnectTo(Undecided));
	EXPECT_FALSE(Port->CanSnapTo(GetInput(Designed)) || Port->CanSnapTo(GetOutput(Other)));
	// With the depot out of the designer the same pair may link, so the designer was the sole
	// obstacle.
	MoveIntoDesigner(Designed, nullptr);
	EXPECT_TRUE(Port->CanConnectTo(GetInput(Designed)));

	// Unregistering one port must clear the link on both sides; otherwise the output would still
	// point to a port that is gone.
	GetInput(Other)->UnregisterComponent();
	EXPECT_FALSE(GetInput(Other)->IsConnected() || GetOutput(Depot, 1)->IsConnected());
}

TEST_F(ItemPorts, KeepTheirLinksAndItemsInASaveAndShowAsLinkedToALateClient)
{
	const FVector DepotPlace(0, 0, 0), OtherPlace(400, 0, 0);
	AKRBuildable* Depot = SpawnDepot(DepotPlace);
	InventoryOf(Depot).AddStack(FInventoryStack(10, Ore));
	LinkBuildings(Depot, SpawnDepot(OtherPlace));
	// Two sub-steps move some of the 10 ore but not all, so the save falls in the middle of a
	// transfer.
	RunSubStep();
	RunSubStep();

	World = &Restart(*World);
	Depot = FindBuildingAt(*World, DepotPlace);
	AKRBuildable* Other = FindBuildingAt(*World, OtherPlace);
	EXPECT_EQ(GetOutput(Depot)->GetConnection(), GetInput(Other));
	// A lower bound, as the loaded world may already have moved more. Ore left in the first depot
	// proves that the later transfer runs over the restored link.
	EXPECT_GE(InventoryOf(Other).GetNumItems(Ore), 2);
	EXPECT_GT(InventoryOf(Depot).GetNumItems(Ore), 0);
	Advance(0.5);
	EXPECT_EQ(InventoryOf(Other).GetNumItems(Ore), 10);
	EXPECT_TRUE(InventoryOf(Depot).IsEmpty());

	FTestWorld& Client = OpenClient(*World);
	ASSERT_TRUE(AdvanceUntil([&] { return FindBuildingAt(Client, DepotPlace) && GetOutput(FindBuildingAt(Client, DepotPlace))->IsConnected(); }, 5.0));
	UKRFactoryConnectionComponent* Seen = GetOutput(FindBuildingAt(Client, DepotPlace));
	// The client knows that the port is taken, but not by which port. Code that runs on a client
	// must therefore ask IsConnected and not compare the connection with null.
	EXPECT_EQ(Seen->GetConnection(), nullptr);
	Seen->ClearConnection();
	EXPECT_TRUE(Seen->IsConnected()) << "only the server changes links";

	Advance(5.0);
	Other->Destroy();
	EXPECT_TRUE(AdvanceUntil([Seen] { return !Seen->IsConnected(); }, 5.0));
}

TEST_F(ItemPorts, DropAOneSidedLinkOfASaveOnAllPortsThatItTouches)
{
	const FVector Places[] = { FVector(0, 0, 0), FVector(1000, 0, 0), FVector(2000, 0, 0) };
	AKRBuildable* Depots[] = { SpawnDepot(Places[0]), SpawnDepot(Places[1]), SpawnDepot(Places[2]) };
	LinkBuildings(Depots[0], Depots[1]);
	// Writing the property directly bypasses SetConnection, so the third depot points to an input
	// that itself points back to the first.
	SetValue(GetOutput(Depots[2]), TEXT("mConnectedComponent"), GetInput(Depots[1]));

	World = &Restart(*World);
	for (const FVector& Place : Places)
	{
		const AKRBuildable* Depot = FindBuildingAt(*World, Place);
		// The valid link between the first two depots goes as well, since it shares the disputed
		// input. The pointer is checked besides the flag, so that neither is left behind.
		EXPECT_FALSE(GetInput(Depot)->IsConnected() || GetOutput(Depot)->IsConnected() || GetOutput(Depot)->GetConnection());
	}
}

TEST_F(ItemPorts, AreFoundByDistanceDirectionAndClass)
{
	// The outputs' connector points lie at (300, -100) and (300, 100), the inputs' at X = -300.
	const FVector Origin(0, 0, 20000);
	AKRBuildable* Depot = SpawnDepot(Origin);
	UKRFactoryConnectionComponent *Far = GetOutput(Depot, 0), *Near = GetOutput(Depot, 1);
	// Near is 50 away in Y and Far 150, both 50 away in X. The inputs are 550 away in X, well
	// beyond the radius of 250.
	const FVector Aim = Origin + FVector(250, 50, 100);
	EXPECT_EQ(FindPort(Aim, 250.f, FCD_OUTPUT), Near);
	EXPECT_EQ(FindPort(Aim, 250.f, FCD_INPUT), nullptr);
	// The ports of the preferred building are considered even outside the radius.
	EXPECT_EQ(FindPort(Aim, 250.f, FCD_INPUT, Depot), GetInput(Depot, 1));
	EXPECT_EQ(FindPort(Aim, 250.f, FCD_ANY, nullptr, { ATickProbe::StaticClass() }), nullptr);
	// The search derives the wanted direction from the given port: an input looks for an output.
	EXPECT_EQ(UKRFactoryConnectionComponent::FindCompatibleOverlappingConnections(GetInput(Depot), Aim, nullptr, 250.f), Near);

	LinkPorts(Near, GetInput(Depot));
	EXPECT_EQ(FindPort(Aim, 250.f, FCD_OUTPUT), Far) << "a linked port is taken";
	TArray<UKRFactoryConnectionComponent*> All;
	// Unlike the search for a single port, this one also returns linked ports.
	EXPECT_EQ(UKRFactoryConnectionComponent::FindAllOverlappingConnections(All, *World, Aim, 250.f, Near->GetConnector(), FCD_OUTPUT), 2);

	Near->ClearConnection();
	Near->SetDirection(FCD_SNAP_ONLY);
	EXPECT_EQ(FindPort(Aim, 250.f, FCD_OUTPUT), Near);
	// With Y = 0 both outputs are 100 away sideways, so the distance cannot decide.
	EXPECT_EQ(FindPort(Origin + FVector(250, 0, 100), 250.f, FCD_OUTPUT), Far) << "a port wins a tie with a snap point";
	// A registered component that is not movable would refuse the new location.
	Far->SetMobility(EComponentMobility::Movable);
	// Far is now 80 from the aim in Y and Near 50, so distance alone would not choose Far.
	Far->SetRelativeLocation(FVector(200, 130, 100));
	EXPECT_EQ(FindPort(Aim, 250.f, FCD_OUTPUT), Far) << "a port next to the snap point blocks it";
}

TEST_F(ItemPorts, SortByTheNumberAtTheEndOfTheirNames)
{
	ATickProbe* Owner = SpawnProbe();
	TInlineComponentArray<UKRFactoryConnectionComponent*> Ports;
	for (const TCHAR* Name : { TEXT("Out10"), TEXT("Out2"), TEXT("Mesh"), TEXT("In2"), TEXT("Out_0") })
	{
		Ports.Add(NewObject<UKRFactoryConnectionComponent>(Owner, Name));
	}
	UKRFactoryConnectionComponent::SortComponentList(Ports);
	// Numbers compare as numbers, so 2 comes before 10, and a name without one comes first. Out2
	// and In2 are equal and keep the order in which they were added.
	EXPECT_EQ(FString::JoinBy(Ports, TEXT(" "), [](const UObject* Port) { return Port->GetName(); }), TEXT("Mesh Out_0 Out2 In2 Out10"));
}

using PipePorts = FFactoryFixture;

TEST_F(PipePorts, PairOnceAndPartWhenOneIsDestroyed)
{
	const auto MakeConnector = [this]
	{
		// Each connector gets a probe of its own, so that destroying the owner of A leaves B in
		// place.
		UKRPipeConnectionComponent* Connector = NewObject<UKRPipeConnectionComponent>(SpawnProbe());
		Connector->RegisterComponent();
		return Connector;
	};
	UKRPipeConnectionComponent *A = MakeConnector(), *B = MakeConnector(), *Third = MakeConnector();
	EXPECT_TRUE(A->CanConnectTo(B));
	A->SetConnection(B);
	EXPECT_FALSE(Third->CanConnectTo(B));

	FLogLines Log;
	// The refused attempt must leave the existing pair as it was.
	Third->SetConnection(B);
	EXPECT_TRUE(Log.Contains(TEXT("already connected!")));
	EXPECT_EQ(B->GetConnection(), A);

	A->GetOwner()->Destroy();
	EXPECT_EQ(B->GetConnection(), nullptr);
}

using PowerPorts = FFactoryFixture;

TEST_F(PowerPorts, StoreOnlyRealChangesAndLoseTheirPowerOnAnotherCircuit)
{
	ATickProbe* Probe = SpawnProbe();
	UKRPowerInfoComponent& Info = *Probe->PowerInfo;
	Probe->PowerConnection->SetPowerInfo(&Info);
	int32 NumChanges = 0;
	Info.mOnHasPowerChanged.AddLambda([&NumChanges](UKRPowerInfoComponent*) { ++NumChanges; });

	Info.SetDynamicProductionCapacity(30.f);
	// A consumption of 0.00009 is too small a change to be stored, while 0.0001 below is just
	// enough. The demand factor of 1.5 gives no more than the full capacity of 30.
	Info.UpdateSimulationData(1.5f, 0.00009f, false, true, 2.f);
	EXPECT_EQ(Info.GetActualConsumption(), 0.f);
	EXPECT_EQ(Info.GetRegulatedDynamicProduction(), 30.f);
	Info.UpdateSimulationData(0.5f, 0.0001f, false, true, 2.f);
	EXPECT_EQ(Info.GetActualConsumption(), 0.0001f);
	// The second update leaves the power on, so it announces nothing.
	EXPECT_EQ(NumChanges, 1);

	// Results of the old circuit mean nothing on a new one, so they are reset, and the loss of
	// power is announced as the second change.
	Probe->PowerConnection->SetCircuitID(7);
	EXPECT_EQ(Info.GetCircuitID(), 7);
	EXPECT_FALSE(Info.HasPower());
	EXPECT_EQ(Info.GetActualConsumption() + Info.GetActualProductionBoost() + Info.GetDynamicProductionDemandFactor(), 0.f);
	EXPECT_EQ(NumChanges, 2);

	FLogLines Log;
	Info.SetProductionBoostFactor(-0.5f);
	// A negative factor is replaced by zero, not just reported.
	EXPECT_EQ(Info.GetProductionBoostFactor(), 0.f);
	EXPECT_TRUE(Log.Contains(TEXT("must be a positive number")));

	ATickProbe* Other = SpawnProbe();
	Other->PowerConnection->SetPowerInfo(Other->PowerInfo);
	Other->PowerConnection->SetCircuitID(9);
	// Info still belongs to circuit 7. The conflict is logged, but the new connection wins: Info
	// moves to circuit 9 and the info it replaces is left without a circuit.
	Other->PowerConnection->SetPowerInfo(&Info);
	EXPECT_TRUE(Log.Contains(TEXT("already connected to circuit '7'")));
	EXPECT_EQ(Info.GetCircuitID(), 9);
	EXPECT_FALSE(Other->PowerInfo->IsConnected());
}

TEST_F(PowerPorts, ReachAClientAndSaveOnlyWhatTheBuildingWrote)
{
	ATickProbe* Probe = SpawnProbe();
	Probe->PowerInfo->SetTargetConsumption(4.f);
	Probe->PowerInfo->SetFullBlast(true);
	GivePower(Probe);

	FTestWorld& Client = OpenClient(*World);
	// Looks the building up at each call, since it does not exist on the client until it has been
	// replicated.
	const auto Seen = [&Client] { return FindBuildingAt<ATickProbe>(Client, FVector::ZeroVector); };
	ASSERT_TRUE(AdvanceUntil([&] { return Seen() && Seen()->PowerInfo->HasPower(); }, 5.0));
	EXPECT_EQ(Seen()->PowerInfo->GetActualConsumption(), 4.f);
	CloseWorld(Client);

	World = &Restart(*World);
	const UKRPowerInfoComponent& Loaded = *FindBuildingAt<ATickProbe>(*World, FVector::ZeroVector)->PowerInfo;
	// Settings made by the building come back from the save, whereas power is a result of the
	// simulation and has to be given anew.
	EXPECT_EQ(Loaded.GetTargetConsumption(), 4.f);
	EXPECT_TRUE(Loaded.IsFullBlast());
	EXPECT_FALSE(Loaded.HasPower());
}
