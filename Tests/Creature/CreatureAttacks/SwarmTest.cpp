/*
 * Checks the flying crabs of a mound: when they come out, whom they hunt, how they move and that
 * each bursts once. The crabs are of a class made for the tests, whose explosion event leads to
 * UCrabLedger, which counts by name on the server and as one sum on clients. The tests hurt a
 * mound or spawn crabs directly, let time pass and compare the ledger, the living crabs and the
 * health of the players. The last test plays the same swarm twice, with and without free worker
 * threads, and demands equal results.
 */
#include "BusyWorkers.h"
#include "ContentClass.h"
#include "CrabLedger.h"
#include "Creature/KRCrabHatcher.h"
#include "CreatureFixture.h"
#include "Engine/DamageEvents.h"
#include "GameFramework/ProjectileMovementComponent.h"

class CrabSwarms : public FCreatureFixture
{
public:
	static inline const FVector Here = FVector(0, 10000, 0);

	// The ledger is static and outlives a test, so each test has to begin by clearing it.
	CrabSwarms()
	{
		UCrabLedger::Explosions.Empty();
		UCrabLedger::NumOnClients = 0;
	}

	static UClass* GetCrabClass()
	{
		return MakeContentClass(TEXT("CountedCrab_C"), LoadContentClass(TEXT("Creature/MoundCrab")),
			{ { TEXT("OnExplode"), TEXT("/Script/TestCreatureAttacks.CrabLedger:Count") } });
	}
	// The mound gets the counting class right after it is spawned, before anything can make it
	// release a crab.
	AKRCrabHatcher* SpawnMound(UWorld* World, const FVector& Location)
	{
		AKRCrabHatcher* const Mound = World->SpawnActor<AKRCrabHatcher>(LoadContentClass(TEXT("Creature/CrabMound")), FTransform(Location));
		SetValue(Mound, TEXT("mBabyClass"), TSubclassOf<AActor>(GetCrabClass()));
		return Mound;
	}
	static void Hurt(AActor* Victim, AKRCharacterPlayer* Attacker)
	{
		Victim->TakeDamage(5.f, FDamageEvent(LoadContentClass(TEXT("DamageTypes/DamageType_Hit"))), Attacker->GetController(), Attacker);
	}
	static TArray<AKRFlyingBabyCrab*> GetCrabs(UWorld* World)
	{
		TArray<AKRFlyingBabyCrab*> Crabs;
		for (TActorIterator<AKRFlyingBabyCrab> It(World); It; ++It)
		{
			Crabs.Add(*It);
		}
		return Crabs;
	}
	static float HealthOf(const AKRCharacterBase* Character) { return Character->GetHealthComponent()->GetCurrentHealth(); }
	static void SetMode(AKRCharacterPlayer* Player, EPlayerHostilityMode Mode) { Player->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(Mode); }
};

// Both players are in the mode that makes them a target only after they have done harm, and only
// Ada does. Bert must therefore keep his full 100 points.
TEST_F(CrabSwarms, LeaveTheMoundThatIsHurtAndBurstOnTheCulprit)
{
	FTestWorld& World = OpenWorld(PlainMap);
	FTestWorld& Client = OpenClient(World, TEXT("?Name=Watcher"));
	AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(1500, 0, 0));
	AKRCharacterPlayer* const Bert = Enter(World, Here + FVector(-1500, 0, 0), TEXT("Bert"));
	SetMode(Ada, EPlayerHostilityMode::PHM_Retaliate);
	SetMode(Bert, EPlayerHostilityMode::PHM_Retaliate);
	AKRCrabHatcher* const Mound = SpawnMound(World, Here);
	Advance(1.0);
	EXPECT_TRUE(GetCrabs(World).IsEmpty());

	Hurt(Mound, Ada);
	ASSERT_EQ(GetCrabs(World).Num(), 4);
	Advance(0.4);
	const TArray<AKRFlyingBabyCrab*> Copies = GetCrabs(Client);
	EXPECT_EQ(Copies.Num(), 4);
	// Names may differ between machines, so a copy is matched by place. The 150 units allow for
	// the flight during the time a message takes.
	for (const AKRFlyingBabyCrab* const Copy : Copies)
	{
		EXPECT_TRUE(GetCrabs(World).ContainsByPredicate(
			[Copy](const AKRFlyingBabyCrab* Crab) { return FVector::Dist(Crab->GetActorLocation(), Copy->GetActorLocation()) < 150.0; }));
	}
	EXPECT_TRUE(AdvanceUntil([&] { return GetCrabs(World).IsEmpty(); }, 30.0));
	EXPECT_LT(HealthOf(Ada), 100.f);
	EXPECT_EQ(HealthOf(Bert), 100.f);
	// The ledger has one entry for each name, so this counts the crabs that burst, not the
	// explosions.
	EXPECT_EQ(UCrabLedger::Explosions.Num(), 4);
	Advance(0.5);
	EXPECT_TRUE(GetCrabs(Client).IsEmpty());
	EXPECT_EQ(UCrabLedger::NumOnClients, 4);

	// Ends only because each blow takes health from the mound. Once it has none left, a further
	// blow must release no more crabs.
	while (Mound->mCurrentHealth > 0.f)
	{
		Hurt(Mound, Ada);
	}
	const int32 NumCrabs = GetCrabs(World).Num();
	Hurt(Mound, Ada);
	EXPECT_EQ(GetCrabs(World).Num(), NumCrabs) << "the mound is empty";
}

// A client also loses its copy of a crab when the player is too far away for it to be sent. That
// must not be taken for an explosion, while a real one after the return counts once.
TEST_F(CrabSwarms, DoNotExplodeForAPlayerWhoLosesSightOfThem)
{
	FTestWorld& World = OpenWorld(PlainMap);
	FTestWorld& Client = OpenClient(World, TEXT("?Name=Watcher"));
	AKRCharacterPlayer* const Watcher = FindActor<AKRCharacterPlayer>(World);
	// A passive watcher is not hunted, so the crab does not burst on him before the test is done.
	SetMode(Watcher, EPlayerHostilityMode::PHM_Passive);
	Stand(Watcher, Here);
	AKRFlyingBabyCrab* const Crab = World->SpawnActor<AKRFlyingBabyCrab>(GetCrabClass(), FTransform(Here + FVector(0, 0, 2000)));
	ASSERT_TRUE(AdvanceUntil([&] { return GetCrabs(Client).Num() == 1; }));

	Stand(Watcher, Here + FVector(80000, 0, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return GetCrabs(Client).IsEmpty(); }, 30.0));
	EXPECT_EQ(UCrabLedger::NumOnClients, 0);

	Stand(Watcher, Here);
	ASSERT_TRUE(AdvanceUntil([&] { return GetCrabs(Client).Num() == 1; }, 30.0));
	Crab->Explode();
	ASSERT_TRUE(AdvanceUntil([&] { return GetCrabs(Client).IsEmpty(); }));
	EXPECT_EQ(UCrabLedger::NumOnClients, 1);
}

TEST_F(CrabSwarms, AreNotSavedButTheHealthOfTheirMoundIs)
{
	FTestWorld* World = &OpenWorld(TEXT("/Game/Maps/Start"));
	// The lambda holds World by reference, so after the reload it searches the new world and not
	// the closed one.
	const auto FindMound = [&] { return *TActorIterator<AKRCrabHatcher>(*World); };
	FindMound()->TakeDamage(5.f, FDamageEvent(), nullptr, nullptr);
	EXPECT_EQ(GetCrabs(*World).Num(), 4);
	Save(*World);
	CloseWorld(*World);
	World = &OpenWorld(TEXT("/Game/Maps/Start?loadgame=Restart"));
	// One blow of 5 leaves 15, and that value has to come back with the saved game. The four crabs
	// that the blow released must not.
	EXPECT_EQ(FindMound()->mCurrentHealth, 15.f);
	EXPECT_TRUE(GetCrabs(*World).IsEmpty());
}

// Whichever way a crab ends, it has to burst exactly once, even if it is told to twice or is
// simply destroyed. Only the two roads that end in a collision may hurt Ada, by 4 points; on the
// others she is too far away.
TEST_F(CrabSwarms, ExplodeOnceOnEveryRoad)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here);
	const TPair<const char*, TFunction<void(AKRFlyingBabyCrab*)>> Roads[] = {
		{ "explodes twice",
			[](AKRFlyingBabyCrab* Crab)
			{
				Crab->Explode();
				Crab->Explode();
			} },
		{ "is shot", [&](AKRFlyingBabyCrab* Crab) { Hurt(Crab, Ada); } },
		{ "is destroyed", [](AKRFlyingBabyCrab* Crab) { Crab->Destroy(); } },
		{ "flies into a player", [&](AKRFlyingBabyCrab* Crab) { Crab->SetActorLocation(Ada->GetActorLocation(), true); } },
		{ "is run into", [&](AKRFlyingBabyCrab* Crab) { Ada->SetActorLocation(Crab->GetActorLocation() + FVector(5, 0, 0), true); } },
	};
	for (const auto& [Name, Go] : Roads)
	{
		SCOPED_TRACE(Name);
		Stand(Ada, Here);
		AKRFlyingBabyCrab* const Crab = World->SpawnActor<AKRFlyingBabyCrab>(GetCrabClass(), FTransform(Here + FVector(300, 0, 100)));
		const FName CrabName = Crab->GetFName();
		const float Health = HealthOf(Ada);
		Go(Crab);
		EXPECT_TRUE(Crab->IsActorBeingDestroyed());
		// FindRef gives zero for an unknown name, so a crab that never burst fails here just as
		// one that burst twice.
		EXPECT_EQ(UCrabLedger::Explosions.FindRef(CrabName), 1);
		// The expected loss hangs on the word "into" in the name of the road, so a new or renamed
		// road has to keep to that.
		EXPECT_EQ(Health - HealthOf(Ada), FString(Name).Contains(TEXT("into")) ? 4.f : 0.f);
		Advance(0.5);
	}
}

TEST_F(CrabSwarms, BrakeAtTheirHome)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRFlyingBabyCrab* const Crab = World->SpawnActor<AKRFlyingBabyCrab>(GetCrabClass(), FTransform(Here + FVector(0, 0, 2000)));
	// With the idle and the erratic movement switched off, only the pull of the home is left to
	// change the velocity. Half a weight over half a second takes away a quarter, from 100 to 75.
	SetValue(Crab, TEXT("mIdleMovementWeight"), 0.f);
	SetValue(Crab, TEXT("mErraticMovementWeight"), FFloatInterval(0.f, 0.f));
	Crab->SetHomeLocation(Crab->GetActorLocation());
	Crab->GetProjectileMovementComp()->Velocity = FVector(100, 0, 0);
	Crab->TickMovement(0.5f);
	EXPECT_NEAR(Crab->GetProjectileMovementComp()->Velocity.X, 75.0, 0.01); // The weight at home is a half.
}

// Ada keeps the default mode and is hunted, Bert is passive and left alone. Cleo and Dora both
// have to give cause first, and only Dora is registered as hostile, so the targets must be Ada and
// Dora and nobody else.
TEST_F(CrabSwarms, HuntOnlyWhomTheyMayAndInTheSameWayOnOneThreadAndOnAll)
{
	constexpr int32 NumCrabs = 120;
	TArray<FVector> PlacesOnOneThread;
	// The round on one thread has to come first, since it supplies the places that the other is
	// compared with.
	for (const bool bIsAlone : { true, false })
	{
		SetSeed(5);
		UCrabLedger::Explosions.Empty();
		FTestWorld& World = OpenWorld(PlainMap);
		AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(2500, 0, 0));
		AKRCharacterPlayer* const Bert = Enter(World, Here + FVector(1200, 1200, 0), TEXT("Bert"));
		AKRCharacterPlayer* const Cleo = Enter(World, Here + FVector(1200, -1200, 0), TEXT("Cleo"));
		AKRCharacterPlayer* const Dora = Enter(World, Here + FVector(-2500, 0, 0), TEXT("Dora"));
		SetMode(Bert, EPlayerHostilityMode::PHM_Passive);
		SetMode(Cleo, EPlayerHostilityMode::PHM_Retaliate);
		SetMode(Dora, EPlayerHostilityMode::PHM_Retaliate);
		AKRCrabHatcher* const Mound = SpawnMound(World, Here);
		Mound->RegisterHostilePlayer(Dora);
		// Seeding again here gives both rounds the same random numbers for the crabs, however many
		// were drawn while the world was set up.
		SetSeed(6);
		for (int32 Index = 0; Index < NumCrabs; ++Index)
		{
			ASSERT_TRUE(Mound->SpawnBabyCrab());
		}

		TSet<AActor*> Targets;
		const auto Play = [&]
		{
			for (int32 Frame = 0; Frame < 240; ++Frame)
			{
				Tick();
				for (const AKRFlyingBabyCrab* const Crab : GetCrabs(World))
				{
					Targets.Add(Crab->GetCurrentTarget());
				}
			}
		};
		if (bIsAlone)
		{
			WhileAllWorkersAreBusy(Play);
		}
		else
		{
			Play();
		}
		// Crabs without a target have added a null, which must not count as a third one.
		Targets.Remove(nullptr);
		EXPECT_TRUE(Targets.Contains(Ada) && Targets.Contains(Dora));
		EXPECT_EQ(Targets.Num(), 2);
		EXPECT_GT(UCrabLedger::Explosions.Num(), 10);

		TArray<FVector> Places;
		for (const AKRFlyingBabyCrab* const Crab : GetCrabs(World))
		{
			Places.Add(Crab->GetActorLocation());
		}
		if (bIsAlone)
		{
			PlacesOnOneThread = Places;
		}
		// The comparison is exact and includes the order of the crabs, so it fails even if the
		// threads merely add up numbers in another order. In the first round it compares the list
		// with itself.
		EXPECT_EQ(Places, PlacesOnOneThread);
		CloseWorld(World);
	}
}
