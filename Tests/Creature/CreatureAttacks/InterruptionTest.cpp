/*
 * Breaks off attacks of a bull at various moments and checks that neither the creature nor its
 * victim keeps anything of them. Nine attacks, six moments and six events give 324 runs, each with
 * a fresh bull whose body is recorded before, during and after. A listener on the action counts
 * how often its end is reported. A second test lets the duration of an action run out during its
 * start montage and checks that the action which follows is not disturbed.
 */
#include "AttackFixture.h"
#include "Components/SceneComponent.h"
#include "FinishCounter.h"
#include "UObject/StrongObjectPtr.h"

namespace
{
	/** What an attack changes for its time. */
	struct FBodyState
	{
		double RotationRate;
		float GravityScale, WalkSpeed;
		int32 NumCaptives;

		// Every attached actor counts as a captive, so the number is only meaningful for a
		// creature that carries nothing else.
		static FBodyState Of(const AKRCreature* Creature)
		{
			const UCharacterMovementComponent* const Movement = Creature->GetCharacterMovement();
			TArray<AActor*> Captives;
			Creature->GetAttachedActors(Captives);
			return { Movement->RotationRate.Yaw, Movement->GravityScale, Movement->MaxWalkSpeed, Captives.Num() };
		}
	};
}

class AttackInterruptions : public FAttackFixture
{
public:
	enum class EEvent
	{
		Stun,
		Death,
		Despawn,
		Water,
		ChangeOfState,
		SwitchedOff,
	};

	// Each event goes straight to the creature, its movement or its controller, so the plain map
	// needs no water and no enemy to cause it.
	static void Interrupt(AKRCreature* Creature, EEvent Event)
	{
		switch (Event)
		{
		case EEvent::Stun: Creature->BeginStun(1.f); break;
		case EEvent::Death: Kill(Creature); break;
		case EEvent::Despawn: Creature->Destroy(); break;
		case EEvent::Water: Creature->GetCharacterMovement()->SetMovementMode(MOVE_Swimming); break;
		case EEvent::ChangeOfState: Creature->GetCreatureController()->SetCurrentCreatureState(ECreatureState::CS_Flee); break;
		case EEvent::SwitchedOff: Creature->SetEnabled(EEnabled::E_Disabled); break;
		}
	}
};

TEST_F(AttackInterruptions, LeaveTheCreatureAndItsVictimAsTheyWere)
{
	const FVector Target = Here + FVector(700, 0, 0);
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Target);
	Toughen(Ada);
	// These gather over all runs whether an event ever met a carried victim, a raised gravity or a
	// charge. Without them the checks for leftovers could pass merely because the attacks never
	// got that far.
	bool bWasCarried = false, bWasAirborne = false, bWasCharging = false;
	for (const TCHAR* const Name :
		{ TEXT("Horns"), TEXT("Leap"), TEXT("Seize"), TEXT("Stampede"), TEXT("Fetch"), TEXT("Spit"), TEXT("Call"), TEXT("Hop"), TEXT("Roar") })
	{
		for (const double Time : { 0.0, 0.3, 0.65, 0.75, 0.95, 1.3 })
		{
			for (const EEvent Event : { EEvent::Stun, EEvent::Death, EEvent::Despawn, EEvent::Water, EEvent::ChangeOfState, EEvent::SwitchedOff })
			{
				SCOPED_TRACE(testing::Message() << testing::PrintToString(FString(Name)) << " after " << Time << " seconds, event " << int(Event));
				Stand(Ada, Target);
				AKRCreature* const Creature = SpawnBull(World);
				UKRCreatureAction* const Action = Prepare(Creature, Name, Ada);
				// The change of state is expected to end the action like the other events, which
				// calls for this switch.
				SetValue(Action, TEXT("mCancelsOnStateChange"), true);
				// A dynamic delegate holds its listener only weakly, so the strong pointer keeps
				// the counter from being collected before it is read.
				const TStrongObjectPtr<UFinishCounter> Counter(NewObject<UFinishCounter>(Creature));
				Action->OnActionFinished.AddDynamic(Counter.Get(), &UFinishCounter::OnFinished);
				Tick();
				const FBodyState Before = FBodyState::Of(Creature);
				ASSERT_TRUE(Action->ExecuteAction());
				Advance(Time);

				const FBodyState During = FBodyState::Of(Creature);
				bWasCarried |= During.NumCaptives > 0;
				bWasAirborne |= During.GravityScale > Before.GravityScale;
				bWasCharging |= During.WalkSpeed == 1500.f;
				// A short action may be over before the event comes. It may then report success,
				// but one that was still running must report failure.
				const bool bWasRunning = Action->IsActionExecuting();
				Interrupt(Creature, Event);
				Tick();
				// After a despawn this reads a destroyed actor, whose memory Unreal keeps until
				// the next garbage collection. Nothing may collect garbage between the event and
				// the last use of the creature.
				const FBodyState After = FBodyState::Of(Creature);
				EXPECT_FALSE(Action->IsActionExecuting());
				// Exactly one report is due in either case: an event after the natural end must
				// not add a second.
				EXPECT_EQ(Counter->NumFinished, 1);
				EXPECT_TRUE(!bWasRunning || !Counter->bSuccess);
				EXPECT_EQ(After.GravityScale, Before.GravityScale);
				EXPECT_EQ(After.NumCaptives, 0);
				// The event may itself alter the walking speed, so only the speed of the charge is
				// ruled out, not every difference from before.
				EXPECT_NE(After.WalkSpeed, 1500.f);
				// The turning rate is checked only for a creature that is still alive and enabled.
				// It depends on the state the event has led to, 360 in a fight and 90 otherwise,
				// so it is not compared with the earlier value.
				if (Event != EEvent::Death && Event != EEvent::Despawn && Event != EEvent::SwitchedOff)
				{
					EXPECT_EQ(After.RotationRate, Creature->GetCurrentBehaviorState() == ECreatureState::CS_Fight ? 360.0 : 90.0);
				}
				EXPECT_FALSE(Ada->GetRootComponent()->GetAttachParent());
				// A victim set free must also be able to move again; being detached is not enough.
				EXPECT_NE(Ada->GetCharacterMovement()->MovementMode, MOVE_None);
				for (TActorIterator<AKRCreature> It(World); It; ++It)
				{
					It->Destroy(); // It may have called others.
				}
			}
		}
	}
	EXPECT_TRUE(bWasCarried);
	EXPECT_TRUE(bWasAirborne);
	EXPECT_TRUE(bWasCharging);
}

// The action ends after 0.2 seconds while its start montage still plays, and the post action takes
// over for one second. At 1.0 seconds the post action is therefore still running, until about 1.2,
// and the montage must not have set off the leap or the charge by then.
TEST_F(AttackInterruptions, OfTheStartKeepTheRestOfTheRunFromLeapingOrCharging)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(1200, 0, 0));
	for (const TCHAR* const Name : { TEXT("Leap"), TEXT("Stampede") })
	{
		SCOPED_TRACE(testing::PrintToString(FString(Name)));
		AKRCreature* const Creature = SpawnBull(World);
		UKRCreatureAction* const Action = Find(Creature, Name);
		UKRCreatureAction* const Rest = NewObject<UKRCreatureAction>(Creature);
		SetValue(Rest, TEXT("mActionDuration"), FFloatInterval(1.f, 1.f));
		// The parent is set before the action is initialized, and only then is it hung in as the
		// post action.
		SetValue(Rest, TEXT("mParentAction"), TObjectPtr<UKRAction>(Action));
		ASSERT_TRUE(Rest->InitializeAction(Creature->GetController(), Creature));
		SetValue(Action, TEXT("mPostAction"), TObjectPtr<UKRAction>(Rest));
		SetValue(Action, TEXT("mActionDuration"), FFloatInterval(0.2f, 0.2f)); // The start montage takes longer.
		Prepare(Creature, Name, Ada);
		const FBodyState Before = FBodyState::Of(Creature);
		ASSERT_TRUE(Action->ExecuteAction());
		Advance(1.0);
		EXPECT_EQ(Action->GetActionState(), EKRActionState::EAS_RunningPostAction);
		EXPECT_TRUE(Creature->GetCharacterMovement()->IsMovingOnGround());
		EXPECT_EQ(FBodyState::Of(Creature).GravityScale, Before.GravityScale);
		EXPECT_EQ(FBodyState::Of(Creature).WalkSpeed, Before.WalkSpeed);
		Creature->Destroy();
	}
}
