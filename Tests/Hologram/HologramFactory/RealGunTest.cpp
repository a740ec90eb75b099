#include "Belts.h"
#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Builders.h"
#include "Buildings.h"
#include "Components/WidgetComponent.h"
#include "Engine/GameInstance.h"
#include "FactoryBuilder.h"
#include "Hologram/KRHologram.h"
#include "Machines.h"
#include "NetworkAudit.h"
#include "PowerGrid.h"

namespace
{
	constexpr const TCHAR* TinPlate = TEXT("Items/Desc_TinPlate");

	class WithTheBuildGun : public FBuildingFixture
	{
	public:
		FTestBuilder Join(const TCHAR* Login, const FVector& Feet)
		{
			FTestBuilder Builder(*this, Server, OpenClient(Server, Login), Feet);
			for (const TCHAR* Item : { TinPlate, TEXT("Items/Desc_Clay"), TEXT("Items/Desc_TinOre") })
			{
				Builder.Give(Item, 50);
			}
			return Builder;
		}

		FTestWorld& Server = Open();
	};
}

TEST_F(WithTheBuildGun, AClientSplitsALiveLineWithAndWithoutTheServersOwnAim)
{
	AKRBuildablePowerPole* const Source = SpawnPowerSource(Server, Site, 50);
	const FTestBuilder Ada = Join(TEXT("?Name=Ada"), Site + FVector(1000, -1000, 0));
	Ada.Choose(TEXT("Power/Recipe_Mast"));
	for (const int32 Correction : { 0, 1 })
	{
		SetConsoleVariable(TEXT("KRBuildGunBuild.DebugServerHologramCorrection"), Correction ? TEXT("1") : TEXT("0"));
		const FVector Span(Correction ? -3000 : 3000, 0, 0);
		const AKRBuildablePowerPole* const Load = SpawnPowerLoad(Server, Site + Span, 10);
		Wire(Source, Load);
		Advance(1);

		Ada.LookAt(Site + Span / 2 + FVector(0, 0, 600));
		ASSERT_EQ(ReasonsOf(Ada.Hologram()), TEXT(""));
		Ada.Click();
		Advance(0.5);

		// The aim now passes through the wire, and the second click sets the pole on the ground.
		Ada.LookAt(Site + Span / 2);
		Ada.Click();
		Advance(0.5);

		ASSERT_EQ(GetSocket(Load)->GetNumConnections(), 1);
		const AActor* const Pole = GetSocket(Load)->GetWires()[0]->GetOppositeConnection(GetSocket(Load))->GetOwner();
		EXPECT_NE(Pole, Source);
		EXPECT_TRUE(Pole->IsA<AKRBuildablePowerPole>());
		EXPECT_TRUE(Load->HasPower());
		EXPECT_TRUE(NetworksMatchConnections(Server));
	}
}

TEST_F(WithTheBuildGun, TheHostSplitsALineWithoutAMessage)
{
	FTestWorld& Alone = Open(FString(), { NM_Standalone });
	FString Error;
	Alone.GetGameInstance()->CreateLocalPlayer(0, Error, true);
	const AKRBuildablePowerPole* const Load = SpawnPowerLoad(Alone, Site + FVector(3000, 0, 0), 10);
	const AKRBuildableWire* const Line = Wire(SpawnPowerSource(Alone, Site, 50), Load);
	Advance(1);
	const FTestBuilder Host(*this, Alone, Alone, Site + FVector(1000, -1000, 0));
	Host.Give(TinPlate, 50);

	Host.Choose(TEXT("Power/Recipe_Mast"));
	for (const double Height : { 600, 0 })
	{
		Host.LookAt(Site + FVector(1500, 0, Height));
		Host.Click();
	}
	ASSERT_TRUE(Line->GetIsDismantled());
	EXPECT_FALSE(Line->GetActorEnableCollision()) << "The old wire could be aimed at while it dissolves.";

	Advance(1);
	EXPECT_EQ(FindStanding<AKRBuildableWire>(Alone).Num(), 2);
	EXPECT_TRUE(Load->HasPower());
	EXPECT_TRUE(NetworksMatchConnections(Alone));
}

TEST_F(WithTheBuildGun, OfTwoPlayersWhoTakeTheSameThingInOneFrameOneBuildsAndPays)
{
	const FVector Node(-4000, -9800, 0);
	const FTestBuilder Builders[] = { Join(TEXT("?Name=Ada"), Node + FVector(2000, 0, 0)), Join(TEXT("?Name=Bob"), Node + FVector(2000, 300, 0)) };
	const auto CountPayers = [&](const TCHAR* Item)
	{
		const int32 Before[] = { Builders[0].Count(Item), Builders[1].Count(Item) };
		Builders[0].BuildState().SendConstructRequest();
		Builders[1].BuildState().SendConstructRequest();
		Advance(0.5);
		return (Builders[0].Count(Item) < Before[0] ? 1 : 0) + (Builders[1].Count(Item) < Before[1] ? 1 : 0);
	};

	for (const FTestBuilder& Builder : Builders)
	{
		Builder.Choose(TEXT("Extraction/Recipe_Auger"));
		Builder.LookAt(Node);
	}
	EXPECT_EQ(CountPayers(TinPlate), 1) << "the same node";

	// The miner has room for one wire.
	const UKRPowerConnectionComponent* const LastLink = GetSocket(FindBuildingAt(Server, Node));
	for (const int32 Index : { 0, 1 })
	{
		const FVector Pole = Node + FVector(1200, Index ? 900 : -600, 0);
		SpawnPole(Server, Pole);
		Advance(1);
		Builders[Index].Choose(TEXT("Power/Recipe_TinWire"));
		Builders[Index].LookAt(Pole + FVector(0, 0, 300));
		Builders[Index].Click();
		Builders[Index].LookAt(Node + FVector(0, 0, 250));
	}
	EXPECT_EQ(CountPayers(TinPlate), 1) << "the last link";
	EXPECT_EQ(LastLink->GetNumConnections(), 1);

	for (const int32 Index : { 0, 1 })
	{
		Builders[Index].Choose(TEXT("Tutorial/Recipe_Hub"));
		Builders[Index].LookAt(Node + FVector(4000, Index ? 1200 : -1200, 0));
	}
	EXPECT_EQ(CountPayers(TEXT("Items/Desc_TinOre")), 1) << "the one trading post";
}

TEST_F(WithTheBuildGun, ASorterIsDroppedIntoARunningBeltAndThenReplacedWithoutLosingAnItem)
{
	constexpr int32 NumItems = 100;
	UClass* const Cargo = LoadContentClass(TEXT("Items/Desc_TinOre"));
	const FTestBuilder Ada = Join(TEXT("?Name=Ada"), Site + FVector(1200, -700, 0));
	const int32 Carried = Ada.Count(TEXT("Items/Desc_TinOre"));
	AKRBuildableStorage* const Sink = SpawnStorage(Server, Site + FVector(2400, 0, 0));
	SpawnBeltRun(Server, FastBelt, Site + FVector(200, 0, 100), { 2000 }, GetOutput(SpawnStorage(Server, Site, Cargo, NumItems)), GetInput(Sink));
	Advance(3, 0.1f);

	// A sorter without rules passes nothing on, so it is full when it is replaced.
	for (const TCHAR* Recipe : { TEXT("Conveyors/Recipe_Sorter"), TEXT("Conveyors/Recipe_Splitter") })
	{
		Ada.Choose(Recipe);
		Ada.BuildState().ChangeGuidelineSnapMode(true);
		Ada.LookAt(Site + FVector(1200, 0, 100));
		ASSERT_TRUE(Ada.Hologram()->CanConstruct()) << TCHAR_TO_UTF8(*ReasonsOf(Ada.Hologram()));
		Ada.Click();
		Advance(2, 0.1f);

		const TArray<AKRBuildableConveyorAttachment*> Standing = FindStanding<AKRBuildableConveyorAttachment>(Server);
		ASSERT_EQ(Standing.Num(), 1);
		EXPECT_EQ(Standing[0]->GetBuiltWithRecipe(), LoadContentClass(Recipe));
	}
	Advance(35, 0.1f);

	// What lay inside the replaced sorter is refunded.
	const int32 Refunded = Ada.Count(TEXT("Items/Desc_TinOre")) - Carried;
	EXPECT_EQ(Sink->GetStorageInventory()->GetNumItems(Cargo) + Refunded, NumItems);
	EXPECT_TRUE(NetworksMatchConnections(Server));
}

TEST_F(WithTheBuildGun, OneClickReplacesALiveWireOrPoleForTheDifferenceInCost)
{
	const AKRBuildablePowerPole* const Source = SpawnPowerSource(Server, Site, 50);
	const AKRBuildablePowerPole* const Load = SpawnPowerLoad(Server, Site + FVector(4000, 0, 0), 10);
	AKRBuildablePowerPole* const Middle = SpawnPole(Server, Site + FVector(2000, 0, 0));
	Middle->SetBuiltWithRecipe(LoadContentClass(TEXT("Power/Recipe_Mast")));
	Wire(Source, Middle)->SetBuiltWithRecipe(LoadContentClass(TEXT("Power/Recipe_TinWire")));
	Wire(Middle, Load);
	const FTestBuilder Ada = Join(TEXT("?Name=Ada"), Site + FVector(1000, -1000, 0));

	const struct
	{
		const TCHAR* Recipe;
		const TCHAR* Building;
		FVector Aim;
	} Cases[] = {
		{ TEXT("Power/Recipe_BraidedWire"), TEXT("Power/Build_BraidedWire"), { 1000, 0, 600 } },
		{ TEXT("Power/Recipe_CrossMast"), TEXT("Power/Build_CrossMast"), { 2000, 0, 300 } },
	};
	for (const auto& Case : Cases)
	{
		const int32 Before = Ada.Count(TinPlate);
		Ada.Choose(Case.Recipe);
		Ada.LookAt(Site + Case.Aim);
		Ada.Click();
		Ada.LookAt(Site + FVector(0, -3000, 0));
		Advance(1);

		EXPECT_EQ(FindStanding(Server, Case.Building).Num(), 1);
		EXPECT_EQ(FindStanding<AKRBuildableWire>(Server).Num(), 2);
		EXPECT_EQ(Before - Ada.Count(TinPlate), 2);
		EXPECT_TRUE(Load->HasPower());
		EXPECT_TRUE(NetworksMatchConnections(Server));
	}
}

TEST_F(WithTheBuildGun, ThePoleUnderTheAimShowsItsConnectionsAlsoAfterAWireHasBeenBuiltToIt)
{
	const FVector Poles[] = { Site, Site + FVector(2000, 0, 0) };
	const FTestBuilder Ada = Join(TEXT("?Name=Ada"), Site + FVector(1000, -1000, 0));
	const auto ShowsConnections = [&](int32 Index) { return FindBuildingAt(Ada.World, Poles[Index])->FindComponentByClass<UWidgetComponent>() != nullptr; };
	for (const FVector& Pole : Poles)
	{
		SpawnPole(Server, Pole);
	}
	Advance(1);

	Ada.Choose(TEXT("Power/Recipe_TinWire"));
	for (const int32 Index : { 0, 1 })
	{
		Ada.LookAt(Poles[Index] + FVector(0, 0, 300));
		EXPECT_TRUE(ShowsConnections(Index));
		EXPECT_FALSE(ShowsConnections(1 - Index));
		Ada.Click();
	}
	Advance(1);
	ASSERT_EQ(FindStanding<AKRBuildableWire>(Server).Num(), 1);
	EXPECT_TRUE(ShowsConnections(1)) << "The pending copy of the wire has taken the feedback with it.";

	Ada.LookAt(Site + FVector(0, -3000, 0));
	EXPECT_FALSE(ShowsConnections(1));
}

TEST_F(WithTheBuildGun, ASplitterOnABeltLinesUpWithAPortBesideIt)
{
	SpawnBeltRun(Server, SlowBelt, Site + FVector(0, 0, 100), { 2000 });
	SpawnBuilding<AKRBuildable>(Server, LoadMachineClass(TEXT("Build_Granary")), FTransform(FRotator(0, 90, 0), Site + FVector(1000, 1000, 0)));
	const FTestBuilder Ada = Join(TEXT("?Name=Ada"), Site + FVector(1040, -600, 0));
	Ada.Choose(TEXT("Conveyors/Recipe_Splitter"));
	Ada.LookAt(Site + FVector(1040, 0, 100));
	EXPECT_NEAR(Ada.Hologram()->GetActorLocation().X, Site.X + 1040, 5);

	Ada.BuildState().ChangeGuidelineSnapMode(true);
	Advance(0.5);
	EXPECT_TRUE(IsNear(Ada.Hologram()->GetActorLocation(), Site + FVector(1000, 0, 100)));
}

TEST_F(WithTheBuildGun, APumpLinesUpWithItsNeighbourAndStaysOnTheWater)
{
	const FVector MillPond(-20000, -43000, 250);
	SpawnBuilding<AKRBuildable>(Server, LoadContentClass(TEXT("Extraction/Build_WaterLift")), FTransform(MillPond + FVector(0, 500, 0)));
	SpawnBuilding<AKRBuildable>(Server, LoadContentClass(TEXT("Architecture/Build_SolidBlock")), FTransform(MillPond + FVector(0, -1400, 0)));
	const FTestBuilder Ada = Join(TEXT("?Name=Ada"), MillPond + FVector(40, -1100, 200));
	Ada.Choose(TEXT("Extraction/Recipe_WaterLift"));
	Ada.LookAt(MillPond + FVector(40, -400, 0));
	EXPECT_NEAR(Ada.Hologram()->GetActorLocation().X, MillPond.X + 40, 5);

	Ada.BuildState().ChangeGuidelineSnapMode(true);
	Advance(0.5);
	EXPECT_NEAR(Ada.Hologram()->GetActorLocation().X, MillPond.X, 0.2);
	EXPECT_NEAR(Ada.Hologram()->GetActorLocation().Z, MillPond.Z, 0.2);
}
