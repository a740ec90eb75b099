/*
 * Checks that removed foliage stays away on the server, on clients and after a restart. Plants are
 * noted as pairs of component name and location hash, which outlast changes of index, and what
 * stands is compared with what was planted less what was removed. The server hands removals to a
 * player through the bundles of that player's proxy, and a bundle occupies a slot until it is
 * confirmed. Other tests pin the hash and cell values and the radius within which a player is told
 * of removals.
 */
#include "FoliageFixture.h"
#include "Net/NetSocket.h"
#include "SetValue.h"
#include "World/KRFoliageStateRepProxy.h"
#include "SeedOf.h"

class FoliageRemovals : public FFoliageFixture
{
public:
	// Runs even after a failed ASSERT has left a test early, so that delay and loss do not carry
	// over into the next test.
	virtual ~FoliageRemovals() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	static AKRFoliageStateRepProxy* ProxyOf(const FPlayer& Player) { return Player.OnServer->GetKRPlayerController()->GetFoliageStateRepProxy(); }
};

TEST_F(FoliageRemovals, LocationsHaveTheHashesAndCellsOfTheSaveFormat)
{
	const auto Hash = [](double X, double Y, double Z) { return AKRFoliageRemovalSubsystem::HashFoliageInstanceLocation(FVector(X, Y, Z)); };
	// Fixed values, because a changed hash would no longer match the removals in existing saves.
	EXPECT_EQ(Hash(0, 0, 0), 0x052a6a0du);
	EXPECT_EQ(Hash(-51200.5, 25600, 300.75), 0xf26baed4u);
	// Coordinates are cut toward zero: a floor would part -0.004 from 0.004. The next pair lies on
	// two sides of a step and must differ.
	EXPECT_EQ(Hash(10.004, 0, -0.004), Hash(10.009, 0, 0.004));
	EXPECT_NE(Hash(0.999, 0, 0), Hash(1.001, 0, 0));

	// Cells are found by rounding down, so -0.5 lies in cell -1, 99.99 in cell 0 and 100 in cell
	// 1. Quotients beyond int32 are clamped to its limits instead of wrapping, as the next line
	// checks.
	EXPECT_EQ(AKRFoliageRemovalSubsystem::GetFoliageCellForLocation(FVector(-0.5, 99.99, 100), 100), FIntVector(-1, 0, 1));
	EXPECT_EQ(AKRFoliageRemovalSubsystem::GetFoliageCellForLocation(FVector(1e300, -1e300, 0), 100), FIntVector(MAX_int32, MIN_int32, 0));
}

TEST_F(FoliageRemovals, WhatWasRemovedStaysAwayThroughStreamingSavesAndForEverybodyWhoJoins)
{
	const FPlants Planted = Standing(*Server);
	FPlants Removed;
	FRandomStream Random(SeedOf(11));
	const FPlayer Ada = Enter(TEXT("Ada"));
	SetValue<int32>(ProxyOf(Ada), TEXT("mMaxPendingBundles"), 2); // Most bundles must wait until others are confirmed.
	const auto GetExpected = [&] { return Planted.Difference(Removed); };
	// Gives replication up to 30 seconds and returns as soon as the client's plants equal the
	// expected ones.
	const auto IsInStep = [&](const FPlayer& Player) { return AdvanceUntil([&] { return AreEqual(Standing(*Player.Client), GetExpected()); }, 30.0); };

	for (int32 Round = 0; Round < 12; ++Round)
	{
		AKRFoliageRemovalSubsystem& Removals = RemovalsOf(*Server);
		const TArray<UHierarchicalInstancedStaticMeshComponent*> Components = ComponentsOf(*Server);
		for (UHierarchicalInstancedStaticMeshComponent* const Component : Components)
		{
			const int32 Instance = Random.RandHelper(Component->GetInstanceCount());
			// Noted before the removal, after which the index may stand for another plant.
			Removed.Add({ Component->GetFName(), HashOf(Component, Instance) });
			// The rounds take turns between three ways to remove: by component and index, by
			// stable id alone, and by stable id while the plant's cell is streamed out.
			if (Round % 3 == 0)
			{
				EXPECT_TRUE(Removals.RemoveFoliageInstance(Component, Instance));
			}
			else if (Round % 3 == 1)
			{
				EXPECT_TRUE(Removals.RemoveFoliageInstance(nullptr, Removals.GetStableInstanceId(Component, Instance)));
			}
			else
			{
				// The cell streams out before the removal, and in again after it.
				const FFoliageInstanceStableId Id = Removals.GetStableInstanceId(Component, Instance);
				const bool bIsBeyond = Id.FoliageCell == FIntVector(1, 0, 0);
				if (bIsBeyond)
				{
					ShowBeyond(*Server, false);
				}
				EXPECT_TRUE(Removals.RemoveFoliageInstance(nullptr, Id));
				if (bIsBeyond)
				{
					ShowBeyond(*Server, true);
					// Components was gathered before the cell streamed out, so the rest of the
					// list is not used after it has come back.
					break;
				}
			}
		}
		TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>> InRange;
		Removals.GetFoliageWithinRadius(FVector(Random.FRandRange(2000.0, 8000.0), Random.FRandRange(2000.0, 8000.0), 0), 400.f, InRange);
		for (const auto& [Component, Instances] : InRange)
		{
			for (const int32 Instance : Instances)
			{
				// The hashes of a component's whole batch are read before the batch is removed,
				// while its indices still hold.
				Removed.Add({ Component->GetFName(), HashOf(Component, Instance) });
			}
			EXPECT_TRUE(Removals.RemoveFoliageInstances(nullptr, Component, Instances, nullptr));
		}
		ASSERT_TRUE(AreEqual(Standing(*Server), GetExpected())) << Round;
	}
	EXPECT_TRUE(IsInStep(Ada));
	// Equal numbers show that no removal was counted twice or lost.
	EXPECT_EQ(RemovalsOf(*Server).Stat_NumRemovedInstances(), Removed.Num());
	EXPECT_GT(Removed.Num(), 60);

	// So many hashes do not fit into a packet.
	TArray<int32> Mown;
	UHierarchicalInstancedStaticMeshComponent* const Sedge = Near(*Server, TEXT("Sedge"));
	for (int32 Instance = 0; Instance < 3000; ++Instance)
	{
		Mown.Add(Instance);
		Removed.Add({ Sedge->GetFName(), HashOf(Sedge, Instance) });
	}
	EXPECT_TRUE(RemovalsOf(*Server).RemoveFoliageInstances(nullptr, Sedge, Mown, nullptr));
	EXPECT_TRUE(IsInStep(Ada));

	// Ben must receive the whole history while a tenth of the packets is lost and some arrive
	// twice or out of order.
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.03, .Loss = 0.1, .Duplicates = 0.05, .Seed = SeedOf(1) });
	const FPlayer Ben = Enter(TEXT("Ben"));
	EXPECT_TRUE(IsInStep(Ben));
	NetSockets::SetLocalConditions(FNetLineConditions());
	CloseWorld(*Ada.Client);
	CloseWorld(*Ben.Client);

	RestartWood();
	ShowBeyond(*Server, true);
	EXPECT_TRUE(AreEqual(Standing(*Server), GetExpected()));
	EXPECT_EQ(RemovalsOf(*Server).Stat_NumRemovedInstances(), Removed.Num());
	// Cleo joins after the restart, so her removals can come only from what was saved.
	EXPECT_TRUE(IsInStep(Enter(TEXT("Cleo"))));
}

TEST_F(FoliageRemovals, APlayerGetsTheRemovalsOfTheCellsAroundHim)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	SetValue<float>(ProxyOf(Ada), TEXT("mReplicationRadius"), 2000.f);
	const FPlants Planted = Standing(*Server);
	AKRFoliageRemovalSubsystem& Removals = RemovalsOf(*Server);
	const TArray<UHierarchicalInstancedStaticMeshComponent*> Components = ComponentsOf(*Server);
	for (UHierarchicalInstancedStaticMeshComponent* const Component : Components)
	{
		// The three indices go in one call. In separate calls, the first removal could change what
		// 3 and 5 stand for.
		EXPECT_TRUE(Removals.RemoveFoliageInstances(nullptr, Component, { 0, 3, 5 }, nullptr));
	}
	const auto GetNumMissing = [&] { return Planted.Num() - Standing(*Ada.Client).Num(); };
	Advance(2.0);
	// Four components lie in cells within reach, with three removals each. After the move it is
	// six, because what Ada learned before stays removed when she walks away.
	EXPECT_EQ(GetNumMissing(), 4 * 3);
	MoveTo(Ada, FVector(24000, 5000, 0));
	Advance(2.0);
	EXPECT_EQ(GetNumMissing(), 6 * 3);
}

TEST_F(FoliageRemovals, ABundleKeepsItsSlotUntilItsOwnPlayerConfirmsIt)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"));
	EXPECT_TRUE(RemovalsOf(*Server).RemoveFoliageInstance(Near(*Server, TEXT("Alder")), 0));
	// One tick is enough to fill the slot, but not for a confirmation to come back.
	Tick();
	ASSERT_EQ(ProxyOf(Ada)->GetPendingBundles().Num(), 1);
	UKRFoliageRemovalBundle* const Bundle = ProxyOf(Ada)->GetPendingBundles()[0];
	// Ben confirms a bundle that belongs to Ada, and Ada confirms null. Neither may free a slot of
	// either player.
	ProxyOf(Ben)->Server_ConfirmFullyReplicated(Bundle);
	ProxyOf(Ada)->Server_ConfirmFullyReplicated(nullptr);
	EXPECT_EQ(ProxyOf(Ada)->GetPendingBundles().Num(), 1);
	EXPECT_EQ(ProxyOf(Ben)->GetPendingBundles().Num(), 1);
	// Within this second the clients confirm their own bundles, which empties both lists.
	Advance(1.0);
	EXPECT_EQ(ProxyOf(Ada)->GetPendingBundles().Num(), 0);
	EXPECT_EQ(ProxyOf(Ben)->GetPendingBundles().Num(), 0);
}
