/*
 * Tests how creature spawners fill, remember their dead and find their creatures again after
 * restarts and the unloading of their level cell. A long random run keeps a plain model beside the
 * real spawners and compares both after each round, while the other tests stage one situation
 * apiece. They place a player, kill creatures or pass days, and mostly wait with AdvanceUntil,
 * because spawning needs simulated time. A restart replaces the world, so pointers to its actors
 * have to be looked up again afterwards.
 */
#include "BehaviorTree/BlackboardComponent.h"
#include "Components/MaterialBillboardComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRAttachedLootComponent.h"
#include "Creature/KRCreatureDescriptor.h"
#include "CreatureFixture.h"
#include "Engine/Texture2D.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "LogLines.h"
#include "Math/RandomStream.h"
#include "Rendering/KRProximitySubsystem.h"
#include "Rendering/KRSplinePath.h"
#include "Settings/KRGameUserSettings.h"
#include "SeedOf.h"

// Adds the model to the common fixture. KillOne is what enters deaths into it, so a test that
// calls Kill directly can't use CompareWithModel afterwards.
class Nests : public FCreatureFixture
{
public:
	static AKRCreatureSpawner* Nest(UWorld* World, int32 Number) { return FindActor<AKRCreatureSpawner>(World, *FString::Printf(TEXT("Nest%d"), Number)); }

	/** The history of one creature's place, as a plain list knows it. */
	struct FPlace
	{
		// Keeps growing over the whole run, since a respawn does not take kills back.
		int32 NumKilled = 0;
		// INDEX_NONE means that the place is not waiting for a respawn, either because nobody died
		// there or because the wait is over.
		int32 KilledOn = INDEX_NONE;
	};
	// Keyed by actor name and not by pointer, so that the history outlives the worlds that
	// restarts replace. The index in the list is the index in GetSpawnData.
	TMap<FString, TArray<FPlace>> Model;
	// One less than the two nearest nests hold together, so that the limit really takes effect in
	// the random run.
	static constexpr int32 MaxNumCreatures = 4;

	// Brings the model up to the current day and then checks each spawner against it. A failed
	// ASSERT leaves just this function, so callers wrap the call in ASSERT_NO_FATAL_FAILURE to
	// stop as well.
	void CompareWithModel(UWorld* World, const FString& When)
	{
		ASSERT_LE(SubsystemOf(World).GetNumActiveCreatures(false), MaxNumCreatures) << testing::PrintToString(When);
		const int32 Day = AKRTimeOfDaySubsystem::Get(World)->GetPassedDays();
		for (TActorIterator<AKRCreatureSpawner> It(World); It; ++It)
		{
			TArray<FPlace>& Places = Model.FindOrAdd(It->GetName());
			// A spawner that has not drawn its number yet reports zero and leaves the list empty,
			// so a later call sizes it. Once the list has a size, the total has to stay the same,
			// also across restarts.
			if (Places.IsEmpty())
			{
				Places.SetNum(It->GetTotalNumCreatures());
			}
			ASSERT_EQ(Places.Num(), It->GetTotalNumCreatures()) << testing::PrintToString(When);
			for (int32 Index = 0; Index < Places.Num(); ++Index)
			{
				FPlace& Place = Places[Index];
				// With a respawn time of 3 days, a creature killed on day 5 frees its place on day
				// 8, because 8 - 5 >= 3. A negative respawn time never frees it.
				if (It->GetRespawnTimeInDays() >= 0 && Place.KilledOn != INDEX_NONE && Day - Place.KilledOn >= It->GetRespawnTimeInDays())
				{
					Place.KilledOn = INDEX_NONE;
				}
				const FSpawnData& Data = It->GetSpawnData()[Index];
				ASSERT_EQ(Data.NumTimesKilled, Place.NumKilled) << testing::PrintToString(When);
				ASSERT_EQ(Data.KilledOnDayNr, Place.KilledOn) << testing::PrintToString(When);
				ASSERT_EQ(Data.WasKilled, Place.KilledOn != INDEX_NONE) << testing::PrintToString(When);
				// A dead place must have let go of its creature, or the spawner would count a
				// corpse as an inhabitant.
				ASSERT_FALSE(Data.WasKilled && Data.Creature) << testing::PrintToString(When);
				// An empty place is fine here, because creatures also vanish without dying. One
				// that is present must point back to this very spawner.
				ASSERT_TRUE(!IsValid(Data.Creature) || Data.Creature->GetSpawner() == *It) << testing::PrintToString(When);
			}
		}
	}

	// Kills one creature and enters the death into the model. CompareWithModel must have run
	// before, since it creates the entry that is looked up here, and each creature must belong to
	// a spawner.
	void KillOne(UWorld* World, int32 Choice)
	{
		const TArray<TObjectPtr<AKRCreature>> Creatures = SubsystemOf(World).GetAllCreatures();
		if (Creatures.IsEmpty())
		{
			return;
		}
		// The remainder maps any choice from zero up onto the list: choice 7 among 3 creatures
		// takes index 1.
		AKRCreature* const Victim = Creatures[Choice % Creatures.Num()];
		const AKRCreatureSpawner* const Home = Victim->GetSpawner();
		// The place is found through its pointer to the victim, so this has to happen before the
		// kill, after which the place is expected to be empty.
		const int32 Index = Home->GetSpawnData().IndexOfByPredicate([&](const FSpawnData& Data) { return Data.Creature == Victim; });
		FPlace& Place = Model[Home->GetName()][Index];
		++Place.NumKilled;
		Place.KilledOn = AKRTimeOfDaySubsystem::Get(World)->GetPassedDays();
		Kill(Victim);
	}
};

TEST_F(Nests, FillWhenPlayersComeAndRememberTheirDead)
{
	// Set on the class defaults before the world opens, because the subsystem takes its initial
	// values from them when it is created.
	SetValue(ChangeDefaults<AKRCreatureSubsystem>(LoadContentClass(TEXT("Subsystems/CreatureSubsystem"))), TEXT("mMaxNumCreatures"), MaxNumCreatures);
	FTestWorld* World = &OpenWorld(PlainMap);
	AKRCharacterPlayer* Ada = Enter(*World, FVector(12000, 0, 0)); // between two nests, which have five creatures together
	Advance(2.0, 0.1f);
	EXPECT_EQ(SubsystemOf(*World).GetNumActiveCreatures(false), MaxNumCreatures);
	// This first comparison also fills the model, which KillOne relies on.
	ASSERT_NO_FATAL_FAILURE(CompareWithModel(*World, TEXT("start")));
	FRandomStream Random(SeedOf(3));
	int32 NumKills = 0;
	for (int32 Round = 0; Round < 250; ++Round)
	{
		const FString When = FString::Printf(TEXT("round %d"), Round);
		// Both ends are included: 0 to 3 moves the player, 4 to 8 kills, and 9 lets days pass.
		const int32 Choice = Random.RandRange(0, 9);
		// Restarts in the rounds 59, 119, 179 and 239, whatever was drawn.
		if (Round % 60 == 59)
		{
			// One that has just vanished is not in the save.
			if (!SubsystemOf(*World).GetAllCreatures().IsEmpty())
			{
				// Destroying is not killing, so the model stays as it is and the comparison shows
				// that no death was counted.
				SubsystemOf(*World).GetAllCreatures()[0]->Destroy();
			}
			World = &RestartPlain(*World);
			// The former player went with the old world, so the variable must be set anew before
			// the next round moves her.
			Ada = Enter(*World, FVector(8000, 0, 0));
		}
		else if (Choice < 4)
		{
			Stand(Ada, FVector(Random.FRandRange(-20000.0, 20000.0), Random.FRandRange(-4000.0, 4000.0), 0));
			Advance(2.0, 0.1f);
		}
		else if (Choice < 9)
		{
			KillOne(*World, Random.RandRange(0, 100));
			++NumKills;
			Advance(0.5, 0.1f);
		}
		else
		{
			PassDays(*World, Random.RandRange(1, 2));
		}
		// The model frees a place as soon as the day count allows it, so the spawners get a moment
		// to do the same before they are compared.
		Advance(0.1);
		ASSERT_NO_FATAL_FAILURE(CompareWithModel(*World, When));
	}
	// Half of the draws in the 246 rounds without a restart ask for a kill, about 123. A far lower
	// number would mean that deaths were hardly tested.
	EXPECT_GT(NumKills, 50);
}

// Buildings near a nest do not hinder its first filling, but they keep a killed creature from
// being replaced. Creatures that merely vanished with distance still return.
TEST_F(Nests, NearABaseStayEmptyOnceTheirCreaturesAreKilled)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreatureSpawner* const Home = Nest(World, 2);
	for (int32 Index = 0; Index < 10; ++Index)
	{
		AKRProximitySubsystem::GetProximitySubsystem(World.Get())
			->RegisterFactoryBuildingToProximitySystem(Home->GetActorLocation() + FVector(1000, 0, 0), 1.f);
	}
	AKRCharacterPlayer* const Ada = Enter(World, Home->GetActorLocation() + FVector(3000, 0, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return Home->GetTotalNumCreatures() > 0 && Home->GetNumUnspawnedCreatures() == 0; }))
		<< "the base only matters after a kill";
	Advance(31.0, 0.1f);
	const int32 Num = Home->GetTotalNumCreatures();
	Kill(Home->GetCreatures()[0]);
	PassDays(World, 3);
	// Leaves ample time for a replacement, so that the count below is not right just because it
	// was taken too early.
	Advance(35.0, 0.1f);
	EXPECT_TRUE(Home->IsNearBase());
	EXPECT_EQ(Home->GetCreatures().Num(), Num - 1);

	// The others come back, because they have only vanished.
	Stand(Ada, FVector(20000, 20000, 0));
	// The nest has to be empty first. Otherwise the old creatures would fulfil the last wait at
	// once, and nothing would show that they came back.
	ASSERT_TRUE(AdvanceUntil([&] { return Home->GetCreatures().IsEmpty(); }));
	Stand(Ada, Home->GetActorLocation() + FVector(3000, 0, 0));
	EXPECT_TRUE(AdvanceUntil([&] { return Home->GetCreatures().Num() == Num - 1; }));
}

// A persistent creature outlives the unloading of its nest. The nest that returns has to adopt it
// in its old place instead of spawning a second one there.
TEST_F(Nests, KnowTheirCreaturesAgainWhenTheirCellReturns)
{
	FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/NestCells"));
	const FVector Near(4000, 2000, 0);
	// Looks the nest up on each call, because the actor goes away with its cell and another one
	// takes its place.
	const auto FindNest = [&] { return FindActor<AKRCreatureSpawner>(World, TEXT("Nest")); };
	AKRCharacterPlayer* const Ada = Enter(World, Near);
	Ada->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Passive);
	ASSERT_TRUE(AdvanceUntil([&] { return FindNest() && FindNest()->GetCreatures().Num() == 3; }));
	Kill(FindNest()->GetCreatures()[2]);
	AKRCreature* const Tame = FindNest()->GetCreatures()[1];
	Tame->SetIsPersistent(true);

	Stand(Ada, FVector(-25000, 2000, 0));
	// The one creature still counted is the persistent one; the other living one has left with the
	// nest.
	ASSERT_TRUE(AdvanceUntil([&] { return !FindNest() && SubsystemOf(World).GetNumActiveCreatures(true) == 1; }));
	// Frees what is left of the unloaded cell, so that the checks below cannot succeed through
	// remains of the old nest.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	EXPECT_FALSE(Tame->GetIsEnabled());

	Stand(Ada, Near);
	// Two of three, since the place of the killed one stays empty. A nest that had forgotten the
	// death would reach three.
	ASSERT_TRUE(AdvanceUntil([&] { return FindNest() && FindNest()->GetCreatures().Num() == 2; }));
	EXPECT_TRUE(FindNest()->GetSpawnData()[2].WasKilled);
	EXPECT_EQ(FindNest()->GetSpawnData()[1].Creature, Tame);
	// The link must hold in both directions, because the kill below is reported to the nest
	// through the creature.
	EXPECT_EQ(Tame->GetSpawner(), FindNest());
	Kill(Tame);
	EXPECT_TRUE(FindNest()->GetSpawnData()[1].WasKilled);
}

TEST_F(Nests, KnowTheirCreaturesAgainWhenTheirCellIsLoadedFromASave)
{
	const FString Map = TEXT("/Tests/Maps/NestCells");
	FTestWorld* World = &OpenWorld(Map);
	// Enters a player and waits for the nest to fill. It captures the World variable by reference,
	// so after the reload it works on the new world.
	const auto AwaitCreatures = [&](int32 Num)
	{
		Enter(*World, FVector(4000, 2000, 0))->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Passive);
		const auto FindNest = [&] { return FindActor<AKRCreatureSpawner>(*World, TEXT("Nest")); };
		EXPECT_TRUE(AdvanceUntil([&] { return FindNest() && FindNest()->GetCreatures().Num() == Num; }));
		return FindNest();
	};
	AKRCreatureSpawner* Nest = AwaitCreatures(3);
	Kill(Nest->GetCreatures()[2]);
	// Holds names and not pointers, because the paths themselves are gone once the world is
	// closed.
	TArray<FString> Paths;
	for (const AKRCreature* const Creature : Nest->GetCreatures())
	{
		Paths.Add(GetNameSafe(Creature->GetSplinePath()));
	}
	Save(*World);
	CloseWorld(*World);
	// Clears away the closed world, so that the loaded one has to rebuild its links from the save
	// alone.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);

	World = &OpenWorld(Map + TEXT("?loadgame=Restart")); // The creatures are there before the cell of their nest.
	Nest = AwaitCreatures(2);
	for (int32 Index = 0; Index < 2; ++Index)
	{
		AKRCreature* const Creature = Nest->GetSpawnData()[Index].Creature;
		ASSERT_TRUE(Creature);
		EXPECT_EQ(Creature->GetSpawner(), Nest);
		EXPECT_EQ(GetNameSafe(Creature->GetSplinePath()), Paths[Index]);
		// The path is kept in two spots, the creature and the blackboard of its controller, and
		// both must point to the reloaded one.
		EXPECT_EQ(Creature->GetCreatureController()->GetBlackboardComponent()->GetValueAsObject(TEXT("Spline")), Creature->GetSplinePath());
		// With the one killed before the save, this makes all three places dead.
		Kill(Creature);
	}
	Advance(40.0, 0.1f);
	EXPECT_TRUE(Nest->GetCreatures().IsEmpty()) << "They never come back.";
}

// A creature dies while its nest is unloaded, so the death has to be kept elsewhere until the nest
// returns. The second pass adds a restart before and after the death, which shows that this note
// is saved too.
TEST_F(Nests, LearnOfTheDeathsInTheAbsenceOfTheirCell)
{
	const FString Map = TEXT("/Tests/Maps/NestCells");
	const FVector Near(4000, 2000, 0), Far(-25000, 2000, 0);
	for (const bool bRestarts : { false, true })
	{
		SCOPED_TRACE(bRestarts ? "after a restart" : "in one session");
		FTestWorld* World = &OpenWorld(Map);
		const auto FindNest = [&] { return FindActor<AKRCreatureSpawner>(*World, TEXT("Nest")); };
		const auto EnterPeacefully = [&](const FVector& Place)
		{
			AKRCharacterPlayer* const Body = Enter(*World, Place);
			Body->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Passive);
			return Body;
		};
		AKRCharacterPlayer* Ada = EnterPeacefully(Near);
		ASSERT_TRUE(AdvanceUntil([&] { return FindNest() && FindNest()->GetCreatures().Num() == 3; }));
		AKRCreature* const Tame = FindNest()->GetCreatures()[1];
		Tame->SetIsPersistent(true);

		// Ada leads her animal away from its nest.
		Stand(Ada, Far);
		// Moved by hand, so that the death will happen far from the nest and its cell stays
		// unloaded.
		Stand(Tame, Far + FVector(500, 0, 0));
		ASSERT_TRUE(AdvanceUntil([&] { return !FindNest() && SubsystemOf(*World).GetNumActiveCreatures(true) == 1; }));
		// Does nothing in the first pass. In the second it replaces World and Ada, which the other
		// lambdas see because they capture by reference.
		const auto MaybeRestart = [&]
		{
			if (bRestarts)
			{
				Save(*World);
				CloseWorld(*World);
				CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
				World = &OpenWorld(Map + TEXT("?loadgame=Restart"));
				Ada = EnterPeacefully(Far);
				Advance(1.0);
			}
		};
		MaybeRestart();
		// Just the persistent animal is left. It is fetched from the subsystem below, since Tame
		// belongs to the world before the restart.
		ASSERT_EQ(SubsystemOf(*World).GetAllCreatures().Num(), 1);
		ASSERT_FALSE(FindNest());
		// A damaged save may have lost the days that have passed, and then the death lies in the future.
		const auto SetDay = [&](int32 Day) { SetValue(AKRTimeOfDaySubsystem::Get(World->Get()), TEXT("mNumberOfPassedDays"), Day); };
		// The kill is noted on day 9 and the clock then goes back to day 1, so the death lies 8
		// days ahead.
		SetDay(9);
		Kill(SubsystemOf(*World).GetAllCreatures()[0]);
		SetDay(1);
		MaybeRestart();

		Stand(Ada, Near);
		ASSERT_TRUE(AdvanceUntil([&] { return FindNest() && FindNest()->GetCreatures().Num() == 2; }));
		// The day of death has been brought down from 9 to the current day 1. Left at 9, the
		// difference would be 1 - 9 = -8 and the wait for a respawn would be 8 days too long.
		EXPECT_TRUE(FindNest()->GetSpawnData().ContainsByPredicate([](const FSpawnData& Place) { return Place.KilledOnDayNr == 1; }));
		Advance(40.0, 0.1f);
		EXPECT_EQ(FindNest()->GetCreatures().Num(), 2) << "The dead animal never comes back.";
		CloseWorld(*World);
	}
}

// Swapping a species with DESTROY leaves the kill count alone, while KILL raises it. In both cases
// the nest refills without any days having to pass.
TEST_F(Nests, FollowTheRulesForArachnidsAndReplacements)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreatureSubsystem& Subsystem = SubsystemOf(World);
	AKRCreatureSpawner* const Hollow = Nest(World, 4);
	Enter(World, Hollow->GetActorLocation() + FVector(3000, 0, 0));
	UClass* const Spiders = LoadContentClass(Spider);
	UClass* const Crawlers = LoadContentClass(TEXT("Creature/Char_MudCrawler"));
	UClass* const Hens = LoadContentClass(Hen);
	// Compares the exact class, so a derived one does not count. The number is checked as well,
	// because an empty nest would otherwise pass for any class.
	const auto LivesThere = [&](const UClass* Class)
	{
		const TArray<AKRCreature*> Creatures = Hollow->GetCreatures();
		return Creatures.Num() == 2 && !Creatures.ContainsByPredicate([Class](const AKRCreature* Creature) { return Creature->GetClass() != Class; });
	};
	ASSERT_TRUE(AdvanceUntil([&] { return LivesThere(Spiders); }));

	Subsystem.SetArachnidCreaturesDisabled(true, ECreatureReplaceAction::DESTROY);
	EXPECT_TRUE(Hollow->GetCreatures().IsEmpty());
	EXPECT_TRUE(AdvanceUntil([&] { return LivesThere(Crawlers); }));
	Subsystem.SetArachnidCreaturesDisabled(false, ECreatureReplaceAction::DESTROY);
	EXPECT_TRUE(AdvanceUntil([&] { return LivesThere(Spiders); }));
	// Two swaps have happened by now, and neither was entered as a death.
	EXPECT_EQ(Hollow->GetSpawnData()[0].NumTimesKilled, 0);

	Subsystem.AddCreatureClassOverride(Spiders, Hens, ECreatureReplaceAction::KILL);
	EXPECT_EQ(Hollow->GetSpawnData()[0].NumTimesKilled, 1);
	EXPECT_TRUE(AdvanceUntil([&] { return LivesThere(Hens); })) << "they come back at once";
	// Checked without any waiting: had the rule been applied again, the hens would have been
	// killed at this moment.
	Subsystem.AddCreatureClassOverride(Spiders, Hens, ECreatureReplaceAction::KILL);
	EXPECT_TRUE(LivesThere(Hens)) << "a rule that is in force is not applied again";
	// Mapping a class to itself ends the replacement, and the spiders return.
	Subsystem.AddCreatureClassOverride(Spiders, Spiders, ECreatureReplaceAction::KILL);
	EXPECT_TRUE(AdvanceUntil([&] { return LivesThere(Spiders); }));
}

TEST_F(Nests, GiveTheirCreaturesLootThatIsSavedWithThem)
{
	FTestWorld* World = &OpenWorld(PlainMap);
	AKRCreatureSpawner* Wallow = Nest(*World, 3);
	UClass* const Reed = LoadContentClass(TEXT("Items/Desc_TorchReed"));
	// Must be set before the player comes near, because the loot is given to the creatures when
	// they spawn.
	SetValue(Wallow, TEXT("mAttachedItemLootTable"), TArray<FInventoryStack>{ FInventoryStack(3, Reed) });
	Enter(*World, Wallow->GetActorLocation() + FVector(3000, 0, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return Wallow->GetCreatures().Num() == 3; }));
	const auto LootOf = [](const AKRCreature* Creature) { return Creature->FindComponentByClass<UKRAttachedLootComponent>()->GetAttachedItemPickup(); };
	// A lambda without a result, because ASSERT_TRUE returns from the function around it. Here
	// that skips the checks that would use a null pickup.
	const auto ExpectLoot = [&](const AKRCreature* Creature)
	{
		const AKRItemPickup_Spawnable* const Loot = LootOf(Creature);
		ASSERT_TRUE(Loot);
		EXPECT_EQ(Loot->GetPickupItems().Item.ItemClass, Reed);
		EXPECT_LT(Loot->GetDistanceTo(Creature), 100.f);
	};
	// Gives the creatures time to walk about, so the distance check also shows that the loot goes
	// with them.
	Advance(10.0);
	for (const AKRCreature* Creature : Wallow->GetCreatures())
	{
		ExpectLoot(Creature);
	}

	World = &RestartPlain(*World);
	Wallow = Nest(*World, 3);
	Enter(*World, Wallow->GetActorLocation() + FVector(3000, 0, 0));
	Advance(5.0);
	ASSERT_EQ(Wallow->GetCreatures().Num(), 3);
	const UBlackboardComponent* const Blackboard = Wallow->GetCreatures()[0]->GetCreatureController()->GetBlackboardComponent();
	// The blackboard has to name the nest of the new world, not just any spawner.
	EXPECT_EQ(Blackboard->GetValueAsObject(TEXT("Spawner")), Wallow);
	ExpectLoot(Wallow->GetCreatures()[0]);
	ExpectLoot(Wallow->GetCreatures()[2]);
	// A weak pointer can tell that its actor has gone, while a plain one would be left dangling
	// after the next line.
	const TWeakObjectPtr<AActor> Loot = LootOf(Wallow->GetCreatures()[1]);
	// Destroyed and not killed, so the loot has to vanish too. After a kill it stays behind, as
	// the next test shows.
	Wallow->GetCreatures()[1]->Destroy();
	EXPECT_FALSE(IsValid(Loot.Get()));
}

TEST_F(Nests, TheLootOfADeadCreatureIsSavedWithoutIt)
{
	FTestWorld* World = &OpenWorld(PlainMap);
	AKRCreatureSpawner* const Wallow = Nest(*World, 3);
	SetValue(Wallow, TEXT("mAttachedItemLootTable"), TArray<FInventoryStack>{ FInventoryStack(3, LoadContentClass(TEXT("Items/Desc_TorchReed"))) });
	FTestWorld& Client = OpenClient(*World);
	Stand(FindActor<AKRCharacterPlayer>(*World), Wallow->GetActorLocation() + FVector(3000, 0, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return Wallow->GetCreatures().Num() == 3; }));
	Advance(1.0);
	const AKRItemPickup_Spawnable* Loot = Wallow->GetCreatures()[0]->FindComponentByClass<UKRAttachedLootComponent>()->GetAttachedItemPickup();
	Kill(Wallow->GetCreatures()[0]);
	Advance(1.0);
	// The place is the one thing by which the pickup can be recognised after the restart, when the
	// old pointer is worthless.
	const FVector Place = Loot->GetActorLocation();
	CloseWorld(Client);

	// Has to exist before the restart in order to catch what is logged while loading.
	const FLogLines Log;
	World = &RestartPlain(*World);
	EXPECT_FALSE(Log.Contains(TEXT("objects are missing")));
	// Cleared, so that the final check cannot succeed with the pickup of the old world.
	Loot = nullptr;
	for (TActorIterator<AKRItemPickup_Spawnable> It(*World); It; ++It)
	{
		// Accepts a pickup within one unit of the remembered place and keeps an earlier match when
		// later ones lie elsewhere.
		Loot = It->GetActorLocation().Equals(Place, 1.0) ? *It : Loot;
	}
	EXPECT_TRUE(Loot);
}

TEST_F(Nests, DrawTheirNumberOnceEvenIfItIsZero)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreatureSpawner* const Wallow = Nest(World, 3);
	SetValue(Wallow, TEXT("mNumberOfCreatures"), FInt32Interval(0, 0));
	const FLogLines Log;
	Enter(World, Wallow->GetActorLocation() + FVector(3000, 0, 0));
	Advance(2.0);
	// Exactly one message in two seconds. If zero were taken for a number not drawn yet, the nest
	// would draw and complain again and again.
	EXPECT_EQ(Log.Count(TEXT("Nest3 spawner has no spawn data")), 1);
	EXPECT_FALSE(Wallow->IsSpawnerActive());
}

TEST_F(Nests, WakeAtTheirTimeOfTheDay)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get(World);
	AKRCreatureSpawner* const Hollow = Nest(World, 4); // For loom spiders, the first and the last part of the day are night.
	// Seconds since midnight: 21600 for six o'clock and 64800 for eighteen o'clock.
	const float Dawn = 6 * 3600, Dusk = 18 * 3600;
	// The three clocks are 43200 (noon), 23760 (06:36, day by the clock but still night for these
	// spiders) and 65400 (18:10, night for everyone). Each is tried with a setting that allows it
	// and one that does not.
	const struct
	{
		float Clock;
		bool bByDay, bByNight, bIsReady;
	} Cases[] = {
		{ (Dawn + Dusk) / 2, true, false, true },
		{ (Dawn + Dusk) / 2, false, true, false },
		{ Dawn + (Dusk - Dawn) / 20, false, true, true },
		{ Dawn + (Dusk - Dawn) / 20, false, false, false },
		{ Dusk + 600, false, true, true },
		{ Dusk + 600, true, false, false },
	};
	for (const auto& Case : Cases)
	{
		Time->SetDaySeconds(Case.Clock);
		SetValue(Hollow, TEXT("mCanSpawnDuringDay"), Case.bByDay);
		SetValue(Hollow, TEXT("mCanSpawnDuringNight"), Case.bByNight);
		// The loop goes by reference, so this difference of pointers is the index of the failing
		// case.
		EXPECT_EQ(Hollow->IsReadyToSpawn(), Case.bIsReady) << &Case - Cases;
	}
}

TEST_F(Nests, SendTheirCreaturesAlongTheirPath)
{
	FTestWorld& World = Open();
	AKRCharacterPlayer* const Ada = Enter(World, FVector(15000, -25000, 0));
	Ada->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Passive);
	const AKRCreatureSpawner* const Wallow = FindActor<AKRCreatureSpawner>(World, TEXT("BoarWallow"));
	ASSERT_TRUE(AdvanceUntil([&] { return !Wallow->GetCreatures().IsEmpty(); }));
	// The corners must be reached in this order. Neighbours are about 2828 units apart, so circles
	// of 700 around them do not overlap and one position cannot count for two corners.
	for (const FVector2D Corner : { FVector2D(2000, 0), FVector2D(0, 2000), FVector2D(-2000, 0), FVector2D(0, -2000) })
	{
		const FVector Place = Wallow->GetActorLocation() + FVector(Corner, 0);
		EXPECT_TRUE(AdvanceUntil([&] { return FVector::Dist2D(Wallow->GetCreatures()[0]->GetActorLocation(), Place) < 700.0; }, 200.0, 0.1f));
	}
}

TEST_F(Nests, HideArachnidsFromThoseWhoFearThem)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreature* const Creature = SpawnCreature(World, Spider, FVector(0, 10000, 0));
	const UMaterialBillboardComponent* const Picture = Creature->FindComponentByClass<UMaterialBillboardComponent>();
	ASSERT_TRUE(Picture);

	// Changes the class defaults, which outlast this world. They are therefore cleared again
	// below, or later tests would see the icon.
	UKRCreatureDescriptor* const Descriptor = GetMutableDefault<UKRCreatureDescriptor>();
	UTexture2D* const Kettle = NewObject<UTexture2D>();
	SetValue<TSubclassOf<AKRCreature>>(Descriptor, TEXT("mCreatureClass"), Creature->GetClass());
	SetValue<TObjectPtr<UTexture2D>>(Descriptor, TEXT("mSmallIconArachnophobiaMode"), Kettle);
	// Starts from a known state, and ends with the mode off, which also shows that switching back
	// restores the mesh.
	for (const bool bIsOn : { false, true, false })
	{
		UKRGameUserSettings::GetKRGameUserSettings()->ForceSetOptionValue(TEXT("KR.ArachnophobiaMode"), FVariant(bIsOn), nullptr);
		EXPECT_EQ(Picture->IsVisible(), bIsOn);
		EXPECT_EQ(Creature->GetMesh3P()->IsVisible(), !bIsOn);
		EXPECT_EQ(Descriptor->GetSmallIconFromInstance() == Kettle, bIsOn);
	}
	SetValue<TSubclassOf<AKRCreature>>(Descriptor, TEXT("mCreatureClass"), nullptr);
	SetValue<TObjectPtr<UTexture2D>>(Descriptor, TEXT("mSmallIconArachnophobiaMode"), nullptr);

	// A billboard without elements draws nothing, even when it is visible.
	EXPECT_FALSE(Picture->Elements.IsEmpty());
	EXPECT_FALSE(SpawnCreature(World, Boar, FVector(0, 11000, 0))->FindComponentByClass<UMaterialBillboardComponent>());
}
