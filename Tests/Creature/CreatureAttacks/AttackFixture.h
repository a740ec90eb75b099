#pragma once

#include "BrainComponent.h"
#include "Creature/KRCreatureAction.h"
#include "CreatureFixture.h"
#include "GameFramework/CharacterMovementComponent.h"

/** Lets the mire bull, which knows every attack, do one after the other on an empty plain. */
class FAttackFixture : public FCreatureFixture
{
public:
	static constexpr const TCHAR* Bull = TEXT("Creature/Char_MireBull");
	static inline const FVector Here = FVector(0, 10000, 0);

	/** Spawns a bull that looks along X and does nothing by itself. */
	AKRCreature* SpawnBull(UWorld* World, const FVector& Feet = Here)
	{
		AKRCreature* const Creature = SpawnCreature(World, Bull, Feet);
		Quieten(Creature);
		return Creature;
	}
	static void Quieten(AKRCreature* Creature)
	{
		AKRCreatureController* const Mind = Creature->GetCreatureController();
		Mind->BrainComponent->StopLogic(TEXT("The test decides"));
		Mind->StopMovement();
		Face(Creature, FRotator::ZeroRotator);
	}
	static void Face(AKRCreature* Creature, const FRotator& Rotation)
	{
		Creature->SetActorRotation(Rotation);
		Creature->GetController()->SetControlRotation(Rotation);
	}

	/** Returns an attack by its description. */
	static UKRCreatureAction* Find(const AKRCreature* Creature, const FString& Description)
	{
		TArray<UKRAction*> Actions = Creature->GetAllCreatureActions();
		for (const FCreatureActionInterrupt& Interrupt : Creature->GetCreatureActionInterrupts())
		{
			Actions.Add(Interrupt.Action);
		}
		UKRAction* const* const Found = Actions.FindByPredicate([&](const UKRAction* Action) { return Action->GetActionDescription() == Description; });
		EXPECT_TRUE(Found) << testing::PrintToString(Description);
		return Cast<UKRCreatureAction>(*Found);
	}

	/** Lets an attack choose a target whether the creature sees it or not. */
	static UKRCreatureAction* Prepare(const AKRCreature* Creature, const TCHAR* Description, AActor* Target)
	{
		UKRCreatureAction* const Action = Find(Creature, Description);
		FCreatureActionTargetParams Requirements;
		Requirements.TargetType = ECreatureActionTargetSelectionType::HighestAggro;
		SetValue(Action, TEXT("mTargetRequirements"), Requirements);
		SetValue(Action, TEXT("mActionCooldown"), 0.f);
		SetValue(Action, TEXT("mActionRecoveryTime"), 0.f);
		Creature->GetCreatureController()->NullifyAllAggro(false);
		Creature->GetCreatureController()->SetAggroForTarget(Target, 100.f, true);
		EXPECT_TRUE(Action->SetupAction());
		EXPECT_EQ(Action->GetCurrentTarget(), Target) << testing::PrintToString(FString(Description));
		return Action;
	}
	static UKRCreatureAction* Attack(const AKRCreature* Creature, const TCHAR* Description, AActor* Target)
	{
		UKRCreatureAction* const Action = Prepare(Creature, Description, Target);
		EXPECT_TRUE(Action->ExecuteAction()) << testing::PrintToString(FString(Description));
		return Action;
	}
	void WaitFor(const UKRAction* Action)
	{
		EXPECT_TRUE(AdvanceUntil([=] { return !Action->IsActionExecuting(); }, 12.0));
	}

	static float HealthOf(const AKRCharacterBase* Character) { return Character->GetHealthComponent()->GetCurrentHealth(); }
	/** Lets a character survive everything, and returns how much it can lose. */
	static float Toughen(AKRCharacterBase* Character)
	{
		SetValue(Character->GetHealthComponent(), TEXT("mMaxHealth"), 1e5f);
		Character->GetHealthComponent()->ResetHealth();
		return HealthOf(Character);
	}
};
