// The power balance with its fuse, batteries and graph, and the buildings that take part in it.

#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableLightsControlPanel.h"
#include "Buildables/KRBuildablePowerBooster.h"
#include "Buildables/KRBuildablePowerStorage.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/GameInstance.h"
#include "GameplayEventsSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRGameplayEventTags.h"
#include "Player/KRPlayerController.h"
#include "Ports.h"
#include "Power/KRBatteryInfo.h"
#include "Power/KRLightSourceClipboard.h"
#include "Power/KRPriorityPowerSwitchInfo.h"
#include "PowerFixture.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Serialization/MemoryReader.h"
#include "SetValue.h"
#include "World/KRTimeSubsystem.h"

using Power = FPowerFixture;

// Builds a grid for each row, runs a single step and compares the result. The grids of earlier
// rows stay in the world but are not wired to the later ones.
TEST_F(Power, BalancesProductionLoadBoostAndBatteries)
{
	struct FCase
	{
		const char* Name;
		// Powers are in megawatts. Boost is added to one, so 0.5 multiplies the production by 1.5.
		float Base, Dynamic, Boost, Load;
		TArray<float> Stores; // Each battery holds up to 1 MWh and charges with up to 36 MW.
		bool bPower, bFuse;
		// Demand is the share of the dynamic capacity that is asked for, from 0 to 1. BatteryFlow
		// is positive while the batteries charge and negative while they discharge.
		float Demand, BatteryFlow;
	};
	// Dynamic production fills the gap before a battery does: (80 - 50) / 40 = 0.75. With a boost,
	// the gap of 100 - 75 = 25 MW is divided by 1.5 first, as the boost also raises what is added.
	// Two batteries take at most 2 * 36 = 72 MW of a surplus. The last store of 0.01 MWh is 36 MJ,
	// which gives 360 MW for 0.1 s: that step still has power, but the fuse blows. A grid without
	// any production stays dark with its fuse intact.
	const FCase Cases[] = {
		{ "surplus", 100, 0, 0, 60, {}, true, false, 0, 0 },
		{ "dynamic covers the deficit only", 50, 40, 0, 80, { 0.5f }, true, false, 0.75f, 0 },
		{ "demand is unboosted", 50, 40, 0.5f, 100, {}, true, false, 25.f / 1.5f / 40.f, 0 },
		{ "overload", 60, 0, 0, 100, {}, false, true, 0, 0 },
		{ "within the tolerance", 1000, 0, 0, 1000.9f, {}, true, false, 0, 0 },
		{ "beyond the tolerance", 1000, 0, 0, 1001.1f, {}, false, true, 0, 0 },
		{ "dead grid", 0, 0, 0, 10, { 0.f }, false, false, 0, 0 },
		{ "batteries share a surplus", 100, 0, 0, 70, { 0.f, 1.f, 0.5f }, true, false, 0, 30 },
		{ "charging is limited", 200, 0, 0, 10, { 0.f, 0.5f }, true, false, 0, 72 },
		{ "batteries cover a deficit", 10, 0, 0, 370, { 0.25f, 0.75f }, true, false, 0, -360 },
		{ "batteries run empty", 10, 0, 0, 1000, { 0.01f }, true, true, 0, -360 },
	};
	constexpr float Step = 0.1f;
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(Case.Name);
		AKRBuildablePowerPole *Supply = Source(Case.Base), *User = Load(Case.Load);
		GetPowerInfo(Supply)->SetDynamicProductionCapacity(Case.Dynamic);
		GetPowerInfo(Supply)->SetProductionBoostFactor(Case.Boost);
		Wire(Supply, User);
		TArray<UKRBatteryInfo*> Batteries;
		for (const float Store : Case.Stores)
		{
			// A battery sits on a pole of its own that produces nothing, so it adds no power apart
			// from its store.
			AKRBuildablePowerPole* const Holder = Source(0.f);
			GetPowerInfo(Holder)->InitializeBatteryInfo(1.f, 36.f);
			Batteries.Add(GetPowerInfo(Holder)->GetBatteryInfo());
			Batteries.Last()->mIsActive = true;
			Batteries.Last()->mPowerStore = Store;
			Wire(Supply, Holder);
		}
		Tick(Step);
		Circuits()->Tick(0.f); // A frame of no length keeps the results.

		const UKRPowerCircuit* const Grid = User->GetPowerCircuit();
		EXPECT_EQ(GetPowerInfo(User)->HasPower(), Case.bPower);
		EXPECT_EQ(Grid->IsFuseTriggered(), Case.bFuse);
		EXPECT_NEAR(GetPowerInfo(Supply)->GetDynamicProductionDemandFactor(), Case.Demand, 1e-4f);
		EXPECT_NEAR(Grid->GetBatterySumPowerInput() - Grid->GetBatterySumPowerOutput(), Case.BatteryFlow, 1e-2f);
		float Gained = 0.f;
		for (int32 Index = 0; Index < Batteries.Num(); ++Index)
		{
			Gained += Batteries[Index]->mPowerStore - Case.Stores[Index];
			if (Case.BatteryFlow < 0.f)
			{
				// Batteries discharge in proportion to what they hold. 0.01 MWh out of 0.25 + 0.75
				// leaves 99 % in both, 0.2475 and 0.7425.
				EXPECT_NEAR(Batteries[Index]->mPowerStore / Case.Stores[Index], Batteries[0]->mPowerStore / Case.Stores[0], 1e-6f);
			}
		}
		// Megawatts times seconds are megajoules, and 3600 of them make a megawatt hour: -360 *
		// 0.1 / 3600 = -0.01.
		EXPECT_NEAR(Gained, Case.BatteryFlow * Step / 3600.f, 1e-6f);
	}
}

// The battery could take twice the production, so it absorbs the whole surplus of 9999.9 MW and
// the grid runs with nothing to spare. Rounding errors at that size must not pass for an overload
// by the small load.
TEST_F(Power, KeepsTheFuseOfASmallLoadOnALargeChargingGrid)
{
	AKRBuildablePowerPole *Supply = Source(10000.f), *User = Load(0.1f);
	GetPowerInfo(Supply)->InitializeBatteryInfo(100.f, 20000.f);
	GetPowerInfo(Supply)->GetBatteryInfo()->mIsActive = true;
	Wire(Supply, User);
	Advance(0.2);
	EXPECT_TRUE(GetPowerInfo(User)->HasPower());
}

TEST_F(Power, CountsFlowsThatAreTinyComparedToTheStore)
{
	// In a frame, half a megawatt moves less energy than a float can add to 90 MWh.
	for (const float Flow : { -0.5f, 0.5f })
	{
		AKRBuildablePowerPole* const Supply = Source(1.f);
		GetPowerInfo(Supply)->InitializeBatteryInfo(100.f, 100.f);
		UKRBatteryInfo* const Battery = GetPowerInfo(Supply)->GetBatteryInfo();
		Battery->mIsActive = true;
		Battery->mPowerStore = 90.f;
		// The source gives 1 MW, so a load of 1.5 draws half a megawatt from the battery and one
		// of 0.5 leaves as much for charging.
		Wire(Supply, Load(1.f - Flow));
		Advance(18.0, 1.f / 60.f);
		// A frame moves 0.5 / 60 / 3600, about 0.0000023 MWh, while floats near 90 lie about
		// 0.0000076 apart. Added one by one, the 1080 steps would all round away. Together they
		// have to make 0.0025 MWh.
		EXPECT_NEAR(Battery->mPowerStore - 90.f, Flow * 18.f / 3600.f, 2e-5f);
	}
}

// The highest number goes first, and switches of equal priority go together. At 35 MW, switching
// off priority 5 leaves 40 MW, which is still too much, so both switches of priority 3 follow and
// 20 MW remain. Priority 0 is not shed: at 5 MW it stays on and the fuse blows.
TEST_F(Power, ShedsTheHighestPrioritiesUntilTheLoadFits)
{
	// Each switch feeds 10 MW.
	const int32 Priorities[] = { 0, 1, 3, 3, 5 };
	for (const auto& [Production, NumLeftOn] : { std::pair(50.f, 5), { 45.f, 4 }, { 35.f, 2 }, { 5.f, 1 } })
	{
		AKRBuildablePowerPole* const Supply = Source(Production);
		TArray<AKRBuildablePriorityPowerSwitch*> Switches;
		for (const int32 Priority : Priorities)
		{
			Switches.Add(SwitchBetween(Supply, Load(10.f), Priority));
		}
		Tick();
		for (int32 Index = 0; Index < Switches.Num(); ++Index)
		{
			// Comparing the index with a count works only because the priorities are listed in
			// ascending order.
			EXPECT_EQ(Switches[Index]->IsSwitchOn(), Index < NumLeftOn) << Production << " MW, switch " << Index;
		}
		EXPECT_EQ(Supply->GetPowerCircuit()->IsFuseTriggered(), Production < 10.f);
	}
}

// The switch splits the grid into two circuits, and a reset on one side also restores the other.
// The success is reported about three seconds after the reset, and only if the fuse has held that
// long.
TEST_F(Power, ReportsAFuseResetForEachCircuitThatStaysUp)
{
	AKRPlayerController* const Ada = CastChecked<AKRPlayerController>(World->Join());
	const auto CountReports = [this]
	{
		const TArray<FGameplayEvent>& Events = World->GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents();
		return Events.FilterByPredicate([](const FGameplayEvent& Event) { return Event.Tag == KRGameplayEventTags::FuseSuccessfullyReset; }).Num();
	};
	AKRBuildablePowerPole *Supply = Source(10.f), *User = Load(20.f);
	SwitchBetween(Supply, User);
	Tick();
	Supply->GetPowerCircuit()->ResetFuse(Ada);
	// Longer than the delay of a report, so the zero below means that none was made and not that
	// it is still to come.
	Advance(4.0);
	EXPECT_TRUE(User->GetPowerCircuit()->IsFuseTriggered());
	EXPECT_EQ(CountReports(), 0);

	GetPowerInfo(User)->SetTargetConsumption(5.f);
	Supply->GetPowerCircuit()->ResetFuse(Ada);
	// Just short of three seconds: power is back, but success is not reported yet. The 0.4 s that
	// follow pass that mark, and both circuits report.
	Advance(2.8);
	EXPECT_TRUE(User->HasPower());
	EXPECT_EQ(CountReports(), 0);
	Advance(0.4);
	EXPECT_EQ(CountReports(), 2);
}

TEST_F(Power, PinsTheOverloadAndFreezesTheGraphUntilTheCheatResetsTheFuse)
{
	AKRBuildablePowerPole *Supply = Source(10.f), *User = Load(7.f);
	Wire(Supply, User);
	Tick(0.25f);
	GetPowerInfo(User)->SetTargetConsumption(20.f);
	Advance(20.0, 0.25f);

	TArray<float> Consumed;
	UKRPowerCircuit::GetConsumedPoints(User->GetPowerCircuit()->GetStats(), Consumed);
	ASSERT_EQ(Consumed.Num(), 60);
	// The graph gets a point for each second, with the newest at index 59. The last good value at
	// 55 is followed by four more points, and then the graph stands still although 20 s have
	// passed.
	EXPECT_EQ(Consumed.FindLast(7.f), 55) << "The fuse blew at 0.5 s, so the pinned point at 1 s is followed only by those at 2 to 5 s.";

	SetValue((*World)->GetGameState(), TEXT("mCheatNoPower"), true);
	// The load still asks for twice the supply. One tick with the cheat has to bring the power
	// back without a call to ResetFuse.
	Tick();
	EXPECT_TRUE(GetPowerInfo(User)->HasPower());
}

// The data after the first two bytes is just enough for two points of six floats. Reading must
// yield two points and a first index of 1, the last that two points allow, although the first byte
// is 100.
TEST_F(Power, BoundsAReceivedGraphByItsCount)
{
	TArray<uint8> Bytes = { 100, 2 };
	Bytes.AddZeroed(2 * 6 * sizeof(float));
	FMemoryReader Reader(Bytes);
	FPowerCircuitStats Stats;
	bool bSuccess = false;
	Stats.NetSerialize(Reader, nullptr, bSuccess);

	TArray<float> Produced;
	UKRPowerCircuit::GetProducedPoints(Stats, Produced);
	EXPECT_EQ(Produced.Num(), 2);
	EXPECT_EQ(Stats.FirstIndex, 1);
}

TEST_F(Power, ChargesAStorageThatKeepsItsEnergyInASave)
{
	auto* Storage = Build<AKRBuildablePowerStorage>(TEXT("CellBank"));
	constexpr int32 StatusIndex = 13;
	EXPECT_EQ(Storage->FindComponentByClass<UKRColoredInstanceMeshProxy>()->GetInstanceCustomData()[StatusIndex], 1.f) << "A new one looks idle.";
	Wire(Source(500.f), Storage);
	Advance(20.0);
	// The source offers 500 MW, but the storage takes only 120. That makes 0.667 MWh in 20 s.
	EXPECT_NEAR(Storage->GetPowerStore(), 120.f * 20.f / 3600.f, 0.01f);
	EXPECT_EQ(Storage->GetBatteryStatus(), EBatteryStatus::BS_PowerIn);
	EXPECT_EQ(Storage->GetIndicatorLevel(), 2);
	// The storage holds 2 MWh, which take 60 s at 120 MW. After 61 s in total it is full.
	Advance(41.0);
	EXPECT_EQ(Storage->GetBatteryStatus(), EBatteryStatus::BS_IdleFull);

	// The place has to be read before the restart, because the old actor goes away with its world.
	// World is set anew as well, since the helpers build in the world that it points to.
	const FVector Place = Storage->GetActorLocation();
	World = &Restart(*World);
	Storage = FindBuildingAt<AKRBuildablePowerStorage>(*World, Place);
	EXPECT_EQ(Storage->GetPowerStore(), 2.f);
	AKRBuildablePowerPole* const User = Load(36.f);
	Wire(Storage, User);
	Advance(10.0);
	EXPECT_TRUE(GetPowerInfo(User)->HasPower());
	EXPECT_EQ(Storage->GetBatteryStatus(), EBatteryStatus::BS_PowerOut);
	// 36 MW for 10 s are 360 MJ, or 0.1 MWh out of 2.
	EXPECT_NEAR(Storage->GetPowerStore(), 1.9f, 0.005f);
}

TEST_F(Power, BoostsMoreWhileFuelLastsAndLeavesOtherItemsOnTheirInput)
{
	auto* const Booster = Build<AKRBuildablePowerBooster>(TEXT("Resonator"));
	// Places a depot with two items and links it to the booster. The returned stock lets the test
	// see later whether the items were taken.
	const auto Feed = [&](const TCHAR* Item)
	{
		AKRBuildable* const Depot = SpawnBuilding(*World, TEXT("Buildables/Build_Depot"), NextPlace());
		UKRInventoryComponent* const Stock = Depot->FindComponentByClass<UKRInventoryComponent>();
		Stock->AddStack(FInventoryStack(2, LoadContentClass(Item)));
		LinkBuildings(Depot, Booster);
		return Stock;
	};
	AKRBuildablePowerPole* const Supply = Source(60.f);
	Wire(Supply, Booster);
	Tick();
	// The booster adds 40 MW of its own to the 60 MW of the source, and 12.5 % on top of the sum.
	// With the salt the boost is 37.5 %, which makes 137.5 MW.
	EXPECT_EQ(Supply->GetPowerCircuit()->GetPowerProductionCapacity(), 112.5f);

	const UKRInventoryComponent* const Clay = Feed(TEXT("Items/Desc_Clay"));
	Feed(TEXT("Power/Desc_SparkSalt"));
	Advance(7.8);
	EXPECT_EQ(Supply->GetPowerCircuit()->GetPowerProductionCapacity(), 137.5f);
	EXPECT_EQ(GetPowerInfo(Booster)->GetActualProductionBoost(), 37.5f);
	Booster->SetIsProductionPaused(true);
	Advance(5.0);
	EXPECT_EQ(Supply->GetPowerCircuit()->GetPowerProductionCapacity(), 112.5f) << "On standby, no fuel burns.";
	Booster->SetIsProductionPaused(false);
	Tick();
	// The boost of the salt comes back at once. Had the fuel burnt during the five seconds of
	// standby, it would have been gone by now. A further 0.6 s of running uses up the rest.
	EXPECT_EQ(Supply->GetPowerCircuit()->GetPowerProductionCapacity(), 137.5f);
	Advance(0.6);
	EXPECT_EQ(Supply->GetPowerCircuit()->GetPowerProductionCapacity(), 112.5f);
	EXPECT_EQ(Clay->GetNumItems(LoadContentClass(TEXT("Items/Desc_Clay"))), 2);
}

TEST_F(Power, AGridThatNeedsItsBoostHasPowerFromTheFirstFrameAfterALoad)
{
	auto* const Booster = Build<AKRBuildablePowerBooster>(TEXT("Resonator"));
	Booster->GetFuelInventory()->AddStack(FInventoryStack(2, LoadContentClass(TEXT("Power/Desc_StormSalt"))));
	AKRBuildable* const Shed = SpawnBuilding(*World, TEXT("Map/Build_WatchSpire"), NextPlace());
	AKRBuildablePriorityPowerSwitch* const Switch = SwitchBetween(Booster, Shed, 1);
	// The grid starts with one spire of 10 MW, which the booster can carry even without salt. The
	// other five come only after it has had time to take in the fuel, so that the switch is not
	// shed early.
	Advance(6.0);
	for (int32 Index = 0; Index < 5; ++Index)
	{
		Wire(Booster, SpawnBuilding(*World, TEXT("Map/Build_WatchSpire"), NextPlace()));
	}
	Advance(6.0);
	ASSERT_TRUE(GetPowerInfo(Shed)->HasPower()) << "The machines take 60 MW. The booster gives 65 with salt, and 45 without.";

	const FVector Place = Switch->GetActorLocation();
	World = &Restart(*World);
	Advance(1.0);
	// Had the booster counted without its salt after loading, 45 MW would have faced a demand of
	// 60, and the switch would have been shed.
	EXPECT_TRUE(FindBuildingAt<AKRBuildablePriorityPowerSwitch>(*World, Place)->IsSwitchOn());
}

TEST_F(Power, LampsFollowPowerDaylightAndTheirColourSlot)
{
	AKRTimeOfDaySubsystem* const Clock = AKRTimeOfDaySubsystem::Get(World->Get());
	Clock->SetDaySeconds(0.f);
	auto* const Lamp = Build<AKRBuildableLightSource>(TEXT("GantryLight"));
	Lamp->SetLightControlData({ 2, 1.f, true });
	// At night the lamp asks for power even while it has none. It is lit only once it is wired.
	EXPECT_EQ(GetPowerInfo(Lamp)->GetTargetConsumption(), 5.f);
	EXPECT_FALSE(Lamp->IsLit());
	Wire(Source(10.f), Lamp);
	Tick();
	EXPECT_TRUE(Lamp->IsLit());

	// At noon a lamp that follows the daylight goes out and asks for nothing, although its circuit
	// still has power.
	Clock->SetDaySeconds(12.f * 3600.f);
	Tick();
	EXPECT_EQ(GetPowerInfo(Lamp)->GetTargetConsumption(), 0.f);
	EXPECT_FALSE(Lamp->IsLit());

	(*World)->GetGameState<AKRGameState>()->Server_SetBuildableLightColorSlot(2, FLinearColor::Blue);
	// No tick comes between, so a change of the slot's colour has to reach the lamp at once.
	EXPECT_EQ(Lamp->GetCurrentLightColor(), FLinearColor::Blue);
	// Slot 99 does not exist, and the lamp has to fall back to black. The false value turns off
	// the link to daylight, so it is lit at noon.
	Lamp->SetLightControlData({ 99, 1.f, false });
	Tick();
	EXPECT_EQ(Lamp->GetCurrentLightColor(), FLinearColor::Black);
	EXPECT_TRUE(Lamp->IsLit());
	// Settings that are not those of a lamp must be refused.
	EXPECT_FALSE(IKRFactoryClipboardInterface::Execute_PasteSettings(Lamp, NewObject<UKRFactoryClipboardSettings>()));
}

// The lamp is switched off before it is wired, and the client joins while the grid is sound. The
// overload comes later, so the client can learn of the blown fuse only through an update from the
// server.
TEST_F(Power, TellsClientsOfABlownFuseAlsoAtALampThatIsOff)
{
	auto* const Lamp = Build<AKRBuildableLightSource>(TEXT("YardLamp"));
	Lamp->SetLightEnabled(false);
	AKRBuildablePowerPole* const Supply = Source(10.f);
	Wire(Supply, Lamp);
	FTestWorld& Client = OpenClient(*World);
	Advance(2.0);
	const auto* const Seen = FindBuildingAt(Client, Lamp->GetActorLocation())->FindComponentByClass<UKRPowerInfoComponent>();
	EXPECT_FALSE(Seen->IsFuseTriggered());

	Wire(Supply, Load(20.f));
	Advance(1.0);
	EXPECT_TRUE(GetPowerInfo(Lamp)->IsFuseTriggered());
	EXPECT_TRUE(Seen->IsFuseTriggered());
}

TEST_F(Power, SendsTheGraphOnlyToTheInteractingClient)
{
	AKRBuildablePowerPole *Supply = Source(10.f), *User = Load(7.f);
	SwitchBetween(Supply, User, 4);
	FTestWorld& Ada = OpenClient(*World, TEXT("?Name=Ada"));
	Advance(1.0);
	// Read before Ben joins, so that the first controller is Ada's.
	auto* const Character = CastChecked<AKRCharacterPlayer>((*World)->GetFirstPlayerController()->GetPawn());
	FTestWorld& Ben = OpenClient(*World, TEXT("?Name=Ben"));
	const auto NewestConsumption = [User](FTestWorld& Client)
	{
		const UKRPowerCircuit* const Grid = FindBuildingAt<AKRBuildablePowerPole>(Client, User->GetActorLocation())->GetPowerCircuit();
		// -1 tells a client without the circuit from one that has it with an empty graph, which
		// gives 0. Index 59 is the newest point.
		return Grid ? Grid->GetStats().GetGraphPoint(59).Consumed : -1.f;
	};

	IKRUseableInterface::Execute_RegisterInteractingPlayer(User, Character);
	Advance(3.0);
	EXPECT_EQ(NewestConsumption(Ada), 7.f);
	EXPECT_EQ(NewestConsumption(Ben), 0.f);
	// Ben gets no graph, but power states and the priorities of switches still have to reach him.
	EXPECT_TRUE(FindBuildingAt<AKRBuildablePowerPole>(Ben, User->GetActorLocation())->HasPower());
	const TArray<AKRPriorityPowerSwitchInfo*> Infos = AKRCircuitSubsystem::Get(Ben.Get())->PowerCircuit_GetPriorityPowerSwitchInfos();
	ASSERT_EQ(Infos.Num(), 1);
	EXPECT_EQ(Infos[0]->GetPriority(), 4);

	// The player follows the pole when its circuit is merged into another.
	AKRBuildablePowerPole* const Other = Load(1.f);
	// The first wire gives Other a circuit of its own, so the second one merges two circuits
	// instead of extending one. The merged demand is 7 + 1 = 8 MW.
	Wire(Other, Pole());
	Wire(Other, User);
	Advance(3.0);
	EXPECT_EQ(NewestConsumption(Ada), 8.f);

	IKRUseableInterface::Execute_UnregisterInteractingPlayer(User, Character);
	GetPowerInfo(User)->SetTargetConsumption(2.f);
	Advance(3.0);
	// The circuit now uses 2 + 1 = 3 MW. Ada still sees the old 8, because nothing more is sent to
	// her once she has stopped interacting.
	EXPECT_EQ(NewestConsumption(Ada), 8.f);
}

// One lamp hangs on the upstream side of the panel and one on the downstream side. Pasting into
// the panel must change only the second, which also gets its power through the panel.
TEST_F(Power, PastesFromAClientIntoTheLampsBehindAPanel)
{
	auto* const Panel = Build<AKRBuildableLightsControlPanel>(TEXT("LampDesk"));
	auto *Before = Build<AKRBuildableLightSource>(TEXT("YardLamp")), *Behind = Build<AKRBuildableLightSource>(TEXT("YardLamp"));
	Wire(Source(10.f), Before);
	Wire(GetSocket(Before), FindComponent<UKRPowerConnectionComponent>(Panel, TEXT("UpstreamConnection")));
	const AKRBuildableWire* const Feed = Wire(FindComponent<UKRPowerConnectionComponent>(Panel, TEXT("DownstreamConnection")), GetSocket(Behind));
	FTestWorld& Client = OpenClient(*World);
	Advance(2.0);

	// A request without a target comes first. The server has to get past it and still carry out
	// the real one that follows.
	UKRClipboardRCO::FindForLocalPlayer<UKRLightSourceClipboardRCO>(Client.Get())->Server_PasteSettingsBuildableLight(nullptr, {});
	// The paste is called on the client's copy of the panel. The result comes back by way of the
	// server, hence the wait before the lamps are read.
	EXPECT_TRUE(IKRFactoryClipboardInterface::Execute_PasteSettings(
		FindBuildingAt(Client, Panel->GetActorLocation()), UKRLightSourceClipboardSettings::Create({ 3, 0.5f, false })));
	Advance(2.0);

	EXPECT_EQ(Before->GetLightControlData().ColorSlotIndex, 0);
	const auto* const Seen = FindBuildingAt<AKRBuildableLightSource>(Client, Behind->GetActorLocation());
	EXPECT_EQ(Seen->GetLightControlData().ColorSlotIndex, 3);
	EXPECT_TRUE(Seen->IsLit());
	// The client has to have the wire in the same length as the server, and with a mesh to show
	// it.
	EXPECT_EQ(GetSocket(Seen)->GetWires()[0]->GetLength(), Feed->GetLength());
	EXPECT_EQ(GetSocket(Seen)->GetWires()[0]->GetWireInstanceMeshes().Num(), 1);
}
