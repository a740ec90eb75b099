#include "AI/KRNoise.h"
#include "BrainComponent.h"
#include "Creature/KRAttachedLootComponent.h"
#include "CreatureFixture.h"
#include "Engine/DamageEvents.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Lightweights.h"
#include "Math/RandomStream.h"
#include "MindTypes.h"
#include "SeedOf.h"

class Minds : public FCreatureFixture
{
public:
	static AKRCreatureController* MindOf(const AKRCreature* Creature) { return Creature->GetCreatureController(); }
	static void Hurt(AKRCreature* Creature, AActor* Causer, AController* Instigator, float Damage)
	{
		Creature->TakeDamage(Damage, FDamageEvent(LoadContentClass(TEXT("DamageTypes/DamageType_Hit"))), Instigator, Causer);
	}
};

TEST_F(Minds, ChooseTheirStateByWhatTheyPerceiveAndMay)
{
	using EMode = EPlayerHostilityMode;
	using EState = ECreatureState;
	const FVector Here(0, 10000, 0), Away(0, 17000, 0);
	const struct
	{
		const char* Name;
		FVector Player;
		EMode Mode;
		bool bShouts, bShoots;
		double Seconds;
		EState State;
	} Cases[] = {
		{ "nobody near", Away, EMode::PHM_Default, false, false, 3, EState::CS_Roam },
		{ "a player close by", { 350, 0, 0 }, EMode::PHM_Default, false, false, 3, EState::CS_Fight },
		{ "a player at some distance", { 2000, 0, 0 }, EMode::PHM_Default, false, false, 3, EState::CS_Alert },
		{ "a player behind it", { -900, 0, 0 }, EMode::PHM_Default, false, false, 3, EState::CS_Roam },
		{ "a player whom it may not attack", { 350, 0, 0 }, EMode::PHM_Passive, true, false, 3, EState::CS_Roam },
		{ "a player who has done nothing yet", { 350, 0, 0 }, EMode::PHM_Retaliate, true, false, 3, EState::CS_Roam },
		{ "a player who has shot at it", { 350, 0, 0 }, EMode::PHM_Retaliate, false, true, 3, EState::CS_Fight },
		{ "a noise close behind it", { -900, 0, 0 }, EMode::PHM_Default, true, false, 0.5, EState::CS_Alert },
		{ "a noise far behind it", { -2000, 0, 0 }, EMode::PHM_Default, true, false, 0.5, EState::CS_Investigate },
		{ "a noise out of earshot", { -4000, 0, 0 }, EMode::PHM_Default, true, false, 0.5, EState::CS_Roam },
	};
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Away);
	UClass* const Shout = LoadContentClass(TEXT("Weapons/Noise_Shot"));
	for (const auto& Case : Cases)
	{
		Stand(Ada, Away);
		Ada->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(Case.Mode);
		AKRCreature* const Creature = SpawnCreature(World, Boar, Here);
		SetValue(Creature, TEXT("mRoamingWaitTime"), FFloatInterval(60.f, 60.f));
		Advance(0.5);
		Creature->SetActorRotation(FRotator::ZeroRotator);
		MindOf(Creature)->SetControlRotation(FRotator::ZeroRotator);
		MindOf(Creature)->BrainComponent->StopLogic(TEXT("It shall not turn"));
		Stand(Ada, Case.Player == Away ? Away : Here + Case.Player);
		if (Case.bShouts)
		{
			UKRNoise::MakeNoiseOfType(Shout, Ada, Ada->GetActorLocation());
		}
		if (Case.bShoots)
		{
			Hurt(Creature, Ada, Ada->GetController(), 1.f);
		}
		Advance(Case.Seconds);
		EXPECT_EQ(MindOf(Creature)->GetCurrentCreatureState(), Case.State) << Case.Name;
		EXPECT_EQ(Creature->GetCurrentBehaviorState(), Case.State) << Case.Name;
		Creature->Destroy();
	}
}

TEST_F(Minds, TreatOtherCreaturesByTheirFamilies)
{
	FTestWorld& World = OpenWorld(PlainMap);
	const FVector Here(0, 10000, 0);
	const struct
	{
		const TCHAR *Watcher, *Other;
		bool bCanAttack;
		ECreatureState State;
	} Cases[] = {
		{ Spider, Boar, true, ECreatureState::CS_Fight },
		{ Spider, Boar, false, ECreatureState::CS_Roam },
		{ Spider, Hen, true, ECreatureState::CS_Roam },
		{ Spider, TEXT("Creature/Char_MudCrawler"), true, ECreatureState::CS_Roam },
		{ Boar, Spider, true, ECreatureState::CS_Fight },
	};
	for (const auto& Case : Cases)
	{
		SubsystemOf(World).SetCreaturesCanAttackEachother(Case.bCanAttack);
		AKRCreature* const Watcher = SpawnCreature(World, Case.Watcher, Here);
		AKRCreature* const Other = SpawnCreature(World, Case.Other, Here + FVector(300, 0, 0));
		Advance(2.0);
		EXPECT_EQ(MindOf(Watcher)->GetCurrentCreatureState(), Case.State)
			<< testing::PrintToString(FString(Case.Watcher)) << testing::PrintToString(FString(Case.Other));
		Watcher->Destroy();
		Other->Destroy();
	}
}

TEST_F(Minds, ShareTheirAngerWithTheirPack)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, FVector(-2500, 10000, 0));
	AKRCreature* const Hit = SpawnCreature(World, Boar, FVector(600, 10000, 0));
	Hurt(Hit, Ada, Ada->GetController(), 1.f);
	AKRCreature* const Friend = SpawnCreature(World, Boar, FVector(0, 10000, 0)); // It sees the other one, but not the player.
	EXPECT_TRUE(AdvanceUntil([&] { return MindOf(Friend)->GetAggroForTarget(Ada) > 0.f; }, 5.0));
}

TEST_F(Minds, WaitWithANewStateForAnActionThatMustNotBeCancelled)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, FVector(0, 17000, 0));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(0, 10000, 0));
	AKRCreatureController* const Mind = MindOf(Creature);
	UEndlessAction* const Action = NewObject<UEndlessAction>(Creature);
	ASSERT_TRUE(Action->InitializeAction(Mind, Creature));
	ASSERT_TRUE(Action->ExecuteAction());
	EXPECT_EQ(Mind->GetCurrentAction(), Action);

	Mind->SetAggroForTarget(Ada, 75.f, true);
	Action->FinishAction(true);
	Advance(0.1);
	EXPECT_NE(Mind->GetCurrentCreatureState(), ECreatureState::CS_Fight) << "a fight needs more than the threshold";

	ASSERT_TRUE(Action->ExecuteAction());
	Mind->SetAggroForTarget(Ada, 90.f, true);
	Advance(5.0);
	EXPECT_NE(Mind->GetCurrentCreatureState(), ECreatureState::CS_Fight);
	EXPECT_EQ(Mind->GetAggroForTarget(Ada), 90.f) << "it does not calm down during an action";
	Action->FinishAction(true);
	Advance(0.1);
	EXPECT_EQ(Mind->GetCurrentCreatureState(), ECreatureState::CS_Fight);
	EXPECT_LT(Mind->GetAggroForTarget(Ada), 90.f);
}

TEST_F(Minds, GoOnAfterAnInterruptAlsoWhenItsActionRefuses)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(0, 10000, 0));
	AKRCreatureController* const Mind = MindOf(Creature);
	UEndlessAction* const Action = NewObject<UEndlessAction>(Creature);
	UArmedTest* const Test = NewObject<UArmedTest>(Creature);
	ASSERT_TRUE(Action->InitializeAction(Mind, Creature));
	FCreatureActionInterrupt Interrupt;
	Interrupt.StateInterrupt = uint8(ECreatureState::CS_Roam);
	Interrupt.Interrupts = { nullptr, Test };
	Interrupt.Action = Action;
	SetValue(Creature, TEXT("mCreatureActionInterrupts"), TArray<FCreatureActionInterrupt>{ FCreatureActionInterrupt(), Interrupt });

	for (const bool bRefuses : { false, true, false })
	{
		Action->bRefuses = bRefuses;
		Test->bIsArmed = true;
		Advance(0.2);
		EXPECT_EQ(Action->IsActionExecuting(), !bRefuses);
		EXPECT_EQ(Mind->BrainComponent->IsRunning(), bRefuses);
		Action->FinishAction(true);
		Advance(0.2);
		EXPECT_TRUE(Mind->BrainComponent->IsRunning());
	}

	Test->bIsArmed = true;
	Advance(0.2);
	Creature->BeginStun(1.f);
	Action->FinishAction(true);
	Advance(0.2);
	EXPECT_FALSE(Mind->BrainComponent->IsRunning()) << "it is still stunned";
	Advance(1.0);
	EXPECT_TRUE(Mind->BrainComponent->IsRunning());
}

TEST_F(Minds, KeepAnEyeOnPlayersWhoBecomeTargetsInTheirSight)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, FVector(350, 10000, 0));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(0, 10000, 0));
	AKRCreatureController* const Mind = MindOf(Creature);
	Mind->BrainComponent->StopLogic(TEXT("It shall not turn"));
	Ada->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Retaliate);
	const auto VisibleTarget = [&] { return Mind->GetHighestAggroTarget(ETargetVisibilityRequirement::TVR_Visible, 0.f); };
	ASSERT_TRUE(AdvanceUntil([&] { return Mind->IsTargetFullyVisible(Ada); }, 2.0));
	Advance(0.2);
	EXPECT_EQ(VisibleTarget(), nullptr);
	Hurt(Creature, Ada, Ada->GetController(), 1.f);
	EXPECT_EQ(VisibleTarget(), Ada);
	EXPECT_TRUE(Ada->GetPerceptionInfoForActor(Creature));

	// A body that nobody controls is no target until its player returns.
	AController* const Player = Ada->GetController();
	Ada->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Default);
	Player->UnPossess();
	Advance(0.3);
	EXPECT_FALSE(Mind->IsTargetFullyVisible(Ada));
	Player->Possess(Ada);
	Advance(0.3);
	EXPECT_EQ(VisibleTarget(), Ada);
}

TEST_F(Minds, LetHitsAddUpToAStunUnlessOneHasJustEnded)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, FVector(0, 17000, 0));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(0, 10000, 0)); // It takes 20 points to stun it for a second.
	const struct
	{
		double Pause;
		float Damage;
		bool bIsStunned;
	} Hits[] = { { 0.0, 8.f, false }, { 1.0, 8.f, false }, { 1.0, 8.f, true }, { 1.1, 8.f, false }, { 5.0, 4.f, false } };
	for (const auto& Hit : Hits)
	{
		Advance(Hit.Pause);
		Hurt(Creature, Ada, Ada->GetController(), Hit.Damage);
		EXPECT_EQ(Creature->IsStunned(), Hit.bIsStunned) << &Hit - Hits;
	}
	Hurt(Creature, nullptr, nullptr, 1.f); // Nobody has done it, which is no reason to fail.
	Creature->BeginStun(5.f);
	Creature->BeginStun(2.f);
	Advance(4.0);
	EXPECT_TRUE(Creature->IsStunned()) << "a shorter stun does not end a longer one";
	Advance(1.5);
	EXPECT_FALSE(Creature->IsStunned());
}

TEST_F(Minds, AndBodiesLookTheSameToClients)
{
	FTestWorld& World = OpenWorld(PlainMap);
	FTestWorld& Client = OpenClient(World, TEXT("?Name=Ada"));
	ACharacter* const Ada = CastChecked<ACharacter>(FindActor<AKRCharacterPlayer>(World));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(2000, 0, 0));
	const TWeakObjectPtr<AKRCreatureController> Mind = MindOf(Creature);
	Creature->FindComponentByClass<UKRAttachedLootComponent>()->SpawnAttachedItemDrop(FInventoryStack(1, LoadContentClass(TEXT("Items/Desc_TorchReed"))));
	Mind->SetAggroForTarget(Ada, 100.f, true);
	Advance(2.0);
	AKRCreature* const Copy = FindActor<AKRCreature>(Client);
	ASSERT_TRUE(Copy);
	EXPECT_EQ(Copy->GetCurrentBehaviorState(), ECreatureState::CS_Fight);
	EXPECT_LT(FVector::Dist(Copy->GetActorLocation(), Creature->GetActorLocation()), 100.0);
	const AKRItemPickup_Spawnable* const Loot = FindActor<AKRItemPickup_Spawnable>(Client);
	ASSERT_TRUE(Loot);
	EXPECT_LT(Loot->GetDistanceTo(Copy), 100.f);

	Creature->BeginStun(1.f);
	Advance(0.5);
	EXPECT_TRUE(Copy->IsStunned());
	Creature->SetEnabled(EEnabled::E_Disabled);
	Advance(0.7);
	EXPECT_TRUE(Copy->IsHidden() && !Copy->IsStunned());
	Creature->SetEnabled(EEnabled::E_Enabled);
	Advance(0.5);
	EXPECT_FALSE(Copy->IsHidden());

	Kill(Creature);
	Advance(0.5);
	EXPECT_TRUE(!Copy->IsAliveAndWell() && Copy->IsRagdolled());
	EXPECT_FALSE(IsValid(Mind.Get()));
	UClass* const Tusk = LoadContentClass(TEXT("Creature/Pickup_Tusk"));
	TActorIterator<AKRItemPickup> Drop(Client, Tusk);
	EXPECT_TRUE(Drop && Drop->GetNumItems() == 1);
}

TEST_F(Minds, ForgetAShotFromNowhere)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, FVector(-3200, 10000, 0));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(0, 10000, 0));
	Hurt(Creature, Ada, Ada->GetController(), 1.f);
	Stand(Ada, FVector(0, 17000, 0));
	EXPECT_TRUE(AdvanceUntil([&] { return MindOf(Creature)->GetCurrentCreatureState() == ECreatureState::CS_Fight; }, 1.0));
	EXPECT_TRUE(AdvanceUntil([&] { return MindOf(Creature)->GetCurrentCreatureState() == ECreatureState::CS_Roam; }, 40.0));
}

TEST_F(Minds, WorkExactlyWhileTheCreatureIsOnAndNotStunned)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Reedmarsh"));
	const FVector Loaded(-1500, 500, 0), Unloaded(30000, 0, 0);
	FRandomStream Random(SeedOf(5));
	for (int32 Round = 0; Round < 40; ++Round)
	{
		AKRCreature* const Creature = SpawnCreature(World, Boar, Loaded);
		const TWeakObjectPtr<AKRCreatureController> Mind = MindOf(Creature);
		const bool bIsPersistent = Round % 4 != 0;
		Creature->SetIsPersistent(bIsPersistent);
		bool bIsLoaded = true;
		for (int32 Step = 0; Step < 8 && IsValid(Creature) && Creature->IsAliveAndWell(); ++Step)
		{
			switch (Random.RandRange(0, 6))
			{
			case 0:
			case 1: Creature->BeginStun(Random.FRandRange(0.05f, 1.f)); break;
			case 2: Creature->EndStun(); break;
			case 3: Kill(Creature); break;
			default:
				bIsLoaded = !bIsLoaded;
				Creature->SetActorLocation((bIsLoaded ? Loaded : Unloaded) + FVector(0, 0, 60));
				break;
			}
			Advance(0.1);
			if (!IsValid(Creature))
			{
				EXPECT_FALSE(bIsPersistent || bIsLoaded);
			}
			else if (!Creature->IsAliveAndWell())
			{
				EXPECT_FALSE(IsValid(Mind.Get()));
				EXPECT_FALSE(Creature->IsStunned());
			}
			else
			{
				EXPECT_EQ(Creature->GetIsEnabled(), bIsLoaded);
				EXPECT_EQ(Creature->IsHidden(), !bIsLoaded);
				EXPECT_EQ(Mind->IsActorTickEnabled(), bIsLoaded && !Creature->IsStunned());
				EXPECT_EQ(Mind->BrainComponent->IsRunning(), bIsLoaded && !Creature->IsStunned());
			}
		}
		if (IsValid(Creature))
		{
			Creature->Destroy();
		}
	}
}

TEST_F(Minds, StayWhereTheMapHasNothingToLoad)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Reedmarsh"));
	const TWeakObjectPtr<AKRCreature> Creature = SpawnCreature(World, Boar, FVector(5000, 5500, 0));
	Advance(0.5);
	EXPECT_TRUE(IsValid(Creature.Get()));
}

TEST_F(Minds, WalkAroundAWallThatIsBuiltInTheirWay)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, FVector(0, 12000, 0));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(-2000, 12000, 0));
	Advance(3.0);
	MindOf(Creature)->SetAggroForTarget(Ada, 100.f, true);
	Advance(0.7);
	ASSERT_EQ(MindOf(Creature)->GetCurrentCreatureState(), ECreatureState::CS_Fight);
	for (int32 Index = -2; Index <= 2; ++Index)
	{
		BuildLightweight(World, TEXT("Wall"), FTransform(FVector(-700, 12000 + 800 * Index, 0)));
	}
	double Detour = 0.0;
	EXPECT_TRUE(AdvanceUntil(
		[&]
		{
			Detour = FMath::Max(Detour, FMath::Abs(Creature->GetActorLocation().Y - 12000.0));
			return Creature->GetDistanceTo(Ada) < 250.f;
		},
		40.0));
	EXPECT_GT(Detour, 1900.0);
	EXPECT_TRUE(AdvanceUntil([&] { return Ada->GetHealthComponent()->GetCurrentHealth() < Ada->GetHealthComponent()->GetMaxHealth(); }, 10.0)) << "it bites";
}

TEST_F(Minds, ComeThroughAGapThatIsOpenedByDismantling)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, FVector(0, 12000, 0));
	TArray<FLightweightBuildableInstanceRef> Walls;
	for (int32 Side = 0; Side < 4; ++Side)
	{
		const FRotator Rotation(0, 90 * Side, 0);
		for (const double Along : { -400.0, 400.0 })
		{
			Walls.Add(BuildLightweight(World, TEXT("Wall"), FTransform(Rotation, FVector(0, 12000, 0) + Rotation.RotateVector(FVector(800, Along, 0)))));
		}
	}
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(-2500, 12000, 0));
	Advance(3.0);
	const auto IsNear = [&]
	{
		MindOf(Creature)->SetAggroForTarget(Ada, 100.f, true); // It cannot see her, and would calm down.
		return Creature->GetDistanceTo(Ada) < 250.f;
	};
	EXPECT_FALSE(AdvanceUntil(IsNear, 10.0));
	EXPECT_LT(Creature->GetDistanceTo(Ada), 1600.f) << "it waits at the wall";
	Walls[0].Remove();
	EXPECT_TRUE(AdvanceUntil(IsNear, 20.0));
}

TEST_F(Minds, PutTheirCreatureBackOntoTheGroundWhenItIsStuck)
{
	FTestWorld& World = OpenWorld(PlainMap);
	Enter(World, FVector(0, 17000, 0));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(0, 12000, 0));
	MindOf(Creature)->BrainComponent->StopLogic(TEXT("It shall stay"));
	Advance(3.0);
	EXPECT_FALSE(MindOf(Creature)->TryUnstuckCreature()) << "it stands well";
	World->SpawnActor<AActor>(
		LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(FRotator::ZeroRotator, FVector(60, 12000, 90), FVector(2, 2, 1.8)));
	// The creature also frees itself in its movement, as soon as the mesh knows of the block.
	EXPECT_TRUE(AdvanceUntil([&] { return FVector::Dist2D(Creature->GetActorLocation(), FVector(60, 12000, 0)) > 130.0; }, 5.0));
	Advance(0.5);
	EXPECT_LT(Creature->GetNavAgentLocation().Z, 10.0);
	EXPECT_FALSE(MindOf(Creature)->TryUnstuckCreature());
}

TEST_F(Minds, AdmitThatNeitherAPushNorTheNavigationFreesTheirCreature)
{
	FTestWorld& World = OpenWorld(PlainMap);
	Enter(World, FVector(0, 17000, 0));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(0, 12000, 0));
	Advance(3.0);
	// Without collision there is no free place to look for, and the push leads through the ground.
	Creature->SetActorEnableCollision(false);
	EXPECT_FALSE(Creature->GetCharacterMovement()->ResolvePenetration(FVector(0, 0, -300), FHitResult(), FQuat::Identity));
	EXPECT_TRUE(MindOf(Creature)->IsStuck());
	EXPECT_GT(Creature->GetActorLocation().Z, 0.0);
}

TEST_F(Minds, FleeFromAShooterWhomTheyCannotReach)
{
	FTestWorld& World = OpenWorld(PlainMap);
	World->SpawnActor<AActor>(
		LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(FRotator::ZeroRotator, FVector(0, 12000, 300), FVector(3, 3, 6)));
	AKRCharacterPlayer* const Ada = Enter(World, FVector(0, 12000, 600));
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(-1500, 12000, 0));
	ASSERT_TRUE(AdvanceUntil([&] { return MindOf(Creature)->IsTargetFullyVisible(Ada); }, 10.0));
	for (int32 Shot = 0; Shot < 6 && !MindOf(Creature)->IsFleeing(); ++Shot)
	{
		Hurt(Creature, Ada, Ada->GetController(), 6.f);
		Advance(0.5);
	}
	ASSERT_EQ(MindOf(Creature)->GetCurrentCreatureState(), ECreatureState::CS_Flee);
	const float Before = Creature->GetDistanceTo(Ada);
	// Its way may lead past her first. It may also get so far away that it is removed.
	EXPECT_TRUE(AdvanceUntil([&] { return !IsValid(Creature) || Creature->GetDistanceTo(Ada) > Before + 500.f; }, 10.0));
	ASSERT_TRUE(AdvanceUntil([&] { return !IsValid(Creature) || MindOf(Creature)->GetCurrentCreatureState() != ECreatureState::CS_Flee; }));
	const bool bHasCalmedDown = !IsValid(Creature) || MindOf(Creature)->GetAggroForTarget(Ada) == 0.f;
	EXPECT_TRUE(bHasCalmedDown || MindOf(Creature)->IsTargetFullyVisible(Ada)) << "it has run away from its anger too";
}
