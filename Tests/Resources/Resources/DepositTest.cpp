/*
 * Plays resource deposits through a real server, and in some tests a client, and checks what is
 * chosen, mined, shown, saved and loaded. A test that needs certain contents writes the settings
 * table first and opens the world afterwards, because deposits make their choice from the table
 * while a world is set up. Strikes then take items out on the server, and the checks read the
 * server's deposit, the client's copy or the world after a restart. A restart replaces the world,
 * so actors have to be looked up again after it.
 */
#include "Components/BoxComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Rendering/KROutlineComponent.h"
#include "ResourceFixture.h"
#include "Resources/KRResourceDeposit.h"

namespace
{
	class ResourceDeposit : public FResourceFixture
	{
	public:
		static AKRResourceDeposit* FindBoulder(UWorld* World, const TCHAR* Name = TEXT("Boulder_Tin")) { return FindActor<AKRResourceDeposit>(World, Name); }

		// The amounts are passed on unchecked, so that a test can also build an entry whose
		// minimum exceeds its maximum.
		static FResourceDepositPackage MakeEntry(UClass* Resource, int32 MinAmount, int32 MaxAmount, float DropChance = 1.f)
		{
			FResourceDepositPackage Entry;
			Entry.DropChance = DropChance;
			Entry.ResourceClass = Resource;
			Entry.MinAmount = MinAmount;
			Entry.MaxAmount = MaxAmount;
			return Entry;
		}

		// A reference into the settings' default object: assigning to it changes what the next
		// opened or restarted world reads, without a further call.
		TArray<FResourceDepositPackage>& Table = ChangeDefaults<UKRResourceSettings>()->mResourceDepositTable;
	};
}

TEST_F(ResourceDeposit, ADepositIsMinedOutByHandSeenByAClientAndStaysEmptyAfterALoad)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClientNear(Server, TEXT("Boulder_Tin"));
	AKRResourceDeposit* const Boulder = FindBoulder(Server);
	AKRResourceDeposit* const Seen = FindBoulder(Client);
	const FVector Place = Boulder->GetActorLocation();
	const int32 Held = CountLeft(Boulder);
	ASSERT_TRUE(Held >= 60 && Held <= 120);
	EXPECT_EQ(Seen->GetResourceClass(), TinOre);
	EXPECT_EQ(Seen->GetMineAmount(), 4);
	EXPECT_EQ(LookDownAt(Client, Place), Seen);

	AKRCharacterPlayer* const Miner = Server->SpawnActor<AKRCharacterPlayer>();
	Strike(Boulder, Miner);
	Advance(1);
	// A strike takes 6, not the 4 that GetMineAmount returns.
	EXPECT_EQ(CountLeft(Seen), Held - 6);
	EXPECT_FALSE(Seen->IsDepositEmpty());

	// With the strike above these make 21, which could take 21 * 6 = 126 items, more than the 120
	// a boulder may hold. The surplus strikes must add nothing, so the miner ends up with exactly
	// Held.
	for (int32 Strikes = 0; Strikes < 20; ++Strikes)
	{
		Strike(Boulder, Miner);
	}
	Advance(1);
	EXPECT_EQ(Miner->GetInventory()->GetNumItems(TinOre), Held);
	EXPECT_TRUE(Seen->IsDepositEmpty());
	// The trace hits only what has collision, so missing the boulder shows that an empty one no
	// longer blocks on either side.
	EXPECT_NE(LookDownAt(Client, Place), Seen);
	EXPECT_NE(LookDownAt(Server, Place), Boulder);

	// A second depleted event would take the collision away again.
	Boulder->SetActorEnableCollision(true);
	Strike(Boulder, Miner);
	EXPECT_TRUE(Boulder->GetActorEnableCollision());

	CloseWorld(Client);
	FTestWorld& Loaded = Restart(Server);
	// This client joins after the load, so it has to learn that the deposit is empty from
	// replicated state and not from witnessing the last strike.
	FTestWorld& Latecomer = OpenClientNear(Loaded, TEXT("Boulder_Tin"));
	for (UWorld* const World : { Loaded.Get(), Latecomer.Get() })
	{
		AKRResourceDeposit* const Empty = FindBoulder(World);
		EXPECT_TRUE(Empty->IsDepositEmpty());
		EXPECT_FALSE(Empty->HasAnyResources());
		EXPECT_NE(LookDownAt(World, Place), Empty);
	}
	EXPECT_EQ(FindBoulder(Loaded)->ExtractResource(10), 0);
}

TEST_F(ResourceDeposit, ALoadKeepsTheChoiceUnlessTheTableHasLostTheEntry)
{
	// A drop chance of 0 keeps clay out of the draw, so the first choice is certain to be tin.
	Table = { MakeEntry(Clay, 3, 3, 0.f), MakeEntry(TinOre, 50, 50) };
	FTestWorld& World = Open();
	FindBoulder(World, TEXT("Boulder_Any"))->ExtractResource(8);
	FindBoulder(World)->ExtractResourceAndGiveToPlayer(World->SpawnActor<AKRCharacterPlayer>(), 50);

	// If the load drew again, clay would now win about 1000 times in 1001. Tin with 50 - 8 = 42
	// left proves that the saved choice was used.
	Table[0].DropChance = 1000.f;
	FTestWorld& Loaded = Restart(World);
	EXPECT_EQ(FindBoulder(Loaded, TEXT("Boulder_Any"))->GetResourceClass(), TinOre);
	EXPECT_EQ(CountLeft(FindBoulder(Loaded, TEXT("Boulder_Any"))), 42);

	// Only the clay entry remains. The saved tin has no entry any more, so the boulder chooses
	// anew and is filled with clay's 3 items.
	Table.SetNum(1);
	FTestWorld& Shrunk = Restart(Loaded);
	EXPECT_EQ(FindBoulder(Shrunk, TEXT("Boulder_Any"))->GetResourceClass(), Clay);
	EXPECT_EQ(CountLeft(FindBoulder(Shrunk, TEXT("Boulder_Any"))), 3);
	EXPECT_FALSE(FindBoulder(Shrunk)->HasAnyResources()) << "an emptied deposit is never filled again";
}

TEST_F(ResourceDeposit, TheChoiceHeedsTheWishesOfTheMap)
{
	SetSeed(7);
	// Clay has about one chance in a million against pitchblende, so getting clay from
	// Boulder_Harmless shows that the radioactive entry was ruled out and not merely unlucky.
	Table = { MakeEntry(Clay, 9, 2, 0.001f), MakeEntry(Pitchblende, 5, 5, 1000.f) };
	FTestWorld& World = Open();
	EXPECT_EQ(FindBoulder(World, TEXT("Boulder_Any"))->GetResourceClass(), Pitchblende);
	EXPECT_EQ(FindBoulder(World, TEXT("Boulder_Harmless"))->GetResourceClass(), Clay);
	EXPECT_EQ(CountLeft(FindBoulder(World, TEXT("Boulder_Harmless"))), 9) << "the minimum wins over a smaller maximum";
	EXPECT_EQ(FindBoulder(World)->GetResourceClass(), Pitchblende) << "the table has no tin, so the choice is random";

	// A drop chance of 0 does not matter to a boulder that wishes for tin: the wish goes before
	// the draw.
	Table.Add(MakeEntry(TinOre, 1, 1, 0.f));
	EXPECT_EQ(FindBoulder(Open())->GetResourceClass(), TinOre);
}

TEST_F(ResourceDeposit, ARadioactiveDepositRadiatesWhatItStillHolds)
{
	Table = { MakeEntry(Clay, 1, 1, 0.f), MakeEntry(Pitchblende, 7, 7) };
	FTestWorld& World = Open();
	AKRResourceDeposit* const Boulder = FindBoulder(World, TEXT("Boulder_Any"));
	AKRCharacterPlayer* const Miner = World->SpawnActor<AKRCharacterPlayer>();
	// Each pass counts before it strikes: 7 - 6 leaves 1, and the next strike takes that last one.
	for (const int32 Left : { 7, 1, 0 })
	{
		Tick();
		EXPECT_EQ(CountRadiating(Boulder), Left);
		Strike(Boulder, Miner);
	}
}

TEST_F(ResourceDeposit, AFaultyTableIsReportedAndGivesNothing)
{
	const struct
	{
		TArray<FResourceDepositPackage> Entries;
		const TCHAR* Warning;
	} Cases[] = { { {}, TEXT("no entry that suits Boulder_Tin") },
		{ { MakeEntry(LoadContentClass(TEXT("Items/Desc_TinPlate")), 5, 5) }, TEXT("Boulder_Tin::SetupResourceInfo, No class set.") } };
	for (const auto& Case : Cases)
	{
		Table = Case.Entries;
		// Created anew for each case and before the world opens, so that it catches the warnings
		// of the setup and counts those of this case alone.
		const FLogLines Log;
		FTestWorld& World = Open();
		EXPECT_EQ(Log.Count(Case.Warning), 1);
		AKRCharacterPlayer* const Miner = World->SpawnActor<AKRCharacterPlayer>();
		FindBoulder(World)->ExtractResourceAndGiveToPlayer(Miner, 5);
		EXPECT_TRUE(Miner->GetInventory()->IsEmpty());
	}
}

TEST_F(ResourceDeposit, ADepositLoadsAResourceThatNothingElseHolds)
{
	Table = { MakeEntry(nullptr, 5, 5) };
	// Given as a path, so that the test itself neither loads the class nor keeps it in memory.
	Table[0].ResourceClass = TSoftClassPtr<UKRResourceDescriptor>(FSoftObjectPath(TEXT("/Game/Items/Desc_MarshGas.Desc_MarshGas_C")));
	FTestWorld& Server = OpenWorld();
	FTestWorld& Client = OpenClient(Server);
	Server->SpawnActor<AKRResourceDeposit>(LoadContentClass(TEXT("Resources/Deposit_Boulder")));
	// Would unload the resource class if the deposit held no hard reference to it.
	CollectGarbage(RF_NoFlags);
	ASSERT_TRUE(AdvanceUntil([&] { return FindBoulder(Client, nullptr) != nullptr; }, 5));
	EXPECT_EQ(FindBoulder(Client, nullptr)->GetResourceName().ToString(), TEXT("Marsh Gas"));
}

TEST_F(ResourceDeposit, ADepositIsOutlinedWhileThePlayerLooksAtIt)
{
	FTestWorld& Client = OpenClientNear(Open(), TEXT("Boulder_Tin"));
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn());
	AKRResourceDeposit* const Boulder = FindBoulder(Client);
	IKRUseableInterface::Execute_StartIsLookedAt(Boulder, Player, FUseState());
	EXPECT_EQ(Player->GetOutline()->GetOutlineStateColorForActor(Boulder), EOutlineColor::OC_USABLE);
	IKRUseableInterface::Execute_StopIsLookedAt(Boulder, Player, FUseState());
	EXPECT_NE(Player->GetOutline()->GetOutlineStateColorForActor(Boulder), EOutlineColor::OC_USABLE);
}

TEST_F(ResourceDeposit, ADepositThatWasPlacedWithTheBoxOfANodeDropsItWhenItIsLoaded)
{
	AKRResourceDeposit* const Boulder = FindBoulder(Open());
	Boulder->ConditionallySetupComponents(true);
	// Without a box at this point the checks after PostLoad would prove nothing.
	ASSERT_TRUE(Boulder->GetRootComponent()->IsA<UBoxComponent>());
	Boulder->PostLoad();
	EXPECT_TRUE(Boulder->GetRootComponent()->IsA<UStaticMeshComponent>());
	EXPECT_FALSE(Boulder->FindComponentByClass<UBoxComponent>());
}
