/*
 * Builds over the network with the build guns of players on clients, and checks the result on the
 * server. The fixture opens the server, and Join adds a player with 50 of each of three items. One
 * test splits a live power line with the server's hologram correction off and on. The other lets
 * two players ask for the same thing at once and counts who paid.
 */
#include "Builders.h"
#include "Buildings.h"
#include "Hologram/KRHologram.h"
#include "NetworkAudit.h"
#include "PowerGrid.h"
#include "RemoteBuilders.h"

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
		// The rounds use opposite sides of the source, +X without the correction and -X with it,
		// so the second line stays clear of the first.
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
		// The far end of the load's one wire tells whether the line was split: it must be a new
		// pole and no longer the source.
		const AActor* const Pole = GetSocket(Load)->GetWires()[0]->GetOppositeConnection(GetSocket(Load))->GetOwner();
		EXPECT_NE(Pole, Source);
		EXPECT_TRUE(Pole->IsA<AKRBuildablePowerPole>());
		EXPECT_TRUE(Load->HasPower());
		EXPECT_TRUE(NetworksMatchConnections(Server));
	}
}

TEST_F(WithTheBuildGun, OfTwoPlayersWhoTakeTheSameThingInOneFrameOneBuildsAndPays)
{
	const FVector Node(-4000, -9800, 0);
	const FTestBuilder Builders[] = { Join(TEXT("?Name=Ada"), Node + FVector(2000, 0, 0)), Join(TEXT("?Name=Bob"), Node + FVector(2000, 300, 0)) };
	// Both requests are sent before time advances, so neither player can see the other's result
	// first. A payer is a player whose count of the item fell; 2 would mean that both were
	// charged.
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
		// The click has fixed one end of the wire at this player's own pole. Both wires now wait
		// for the same free link, which CountPayers then requests.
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
