/*
 * Lets single attacks of a bull strike placed victims and checks who loses health, how often, and
 * where a blow or a pull sends them. The tests stand the victims, spawn a bull, set values of the
 * chosen action by name, run it, and compare health or movement afterwards. Damage is fixed at 10
 * points a hit, so a loss of health can be read as a number of hits.
 */
#include "AttackFixture.h"
#include "Creature/KRCreatureActionMeleeAttack.h"

class AttackHits : public FAttackFixture
{
public:
	/** Lets each attack hit with one damage type of 10 points. */
	static void SetDamage(UKRCreatureAction* Action, const TCHAR* List)
	{
		// The blow is created inside the action it belongs to, so two calls for two lists, as for
		// a leap and its slam, give two separate objects.
		UKRDamageType* const Blow = NewObject<UKRDamageType>(Action, LoadContentClass(TEXT("DamageTypes/DamageType_Hit")));
		Blow->mDamageAmount = 10.f;
		SetValue(Action, List, TArray<TObjectPtr<UKRDamageType>>{ nullptr, Blow }); // An empty entry is skipped.
	}
};

// Ada is the target straight ahead and must be hit in each case, while Bert stands at the place
// under test. The angle is the whole cone, half of it to each side: with 180 degrees a victim at
// 85 is hit and one at 95 is not, and with 60 degrees the border lies between 28 and 32. The pair
// at 300 and 450 tests the reach instead.
TEST_F(AttackHits, OfABiteReachWhoeverStandsInItsCone)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(250, 0, 0));
	AKRCharacterPlayer* const Bert = Enter(World, Here, TEXT("Bert"));
	const auto Beside = [](double Degrees, double Distance) { return Here + FRotator(0, Degrees, 0).RotateVector(FVector(Distance, 0, 0)); };
	const struct
	{
		float Angle;
		FVector Place;
		bool bIsHit;
	} Cases[] = {
		{ 180.f, Beside(30, 300), true },
		{ 180.f, Beside(30, 450), false },
		{ 180.f, Beside(85, 250), true },
		{ 180.f, Beside(95, 250), false },
		{ 180.f, Beside(180, 250), false },
		{ 60.f, Beside(-28, 250), true },
		{ 60.f, Beside(-32, 250), false },
		{ 360.f, Beside(180, 250), true },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::Message() << "cone of " << Case.Angle << " degrees, victim at " << testing::PrintToString(Case.Place));
		Stand(Ada, Here + FVector(250, 0, 0));
		Stand(Bert, Case.Place);
		// This one value is the starting point for both players, so Toughen has to leave Ada and
		// Bert with equal health.
		const float Health = Toughen(Ada);
		Toughen(Bert);
		AKRCreature* const Creature = SpawnBull(World);
		UKRCreatureAction* const Action = Prepare(Creature, TEXT("Horns"), Ada);
		SetValue(Action, TEXT("mAttackAngle"), Case.Angle);
		// Without knockback the blow does not push the victims out of their places.
		SetValue(Action, TEXT("mKnockbackAmount"), 0.f);
		SetValue(Action, TEXT("mVerticalKnockbackAmount"), 0.f);
		SetDamage(Action, TEXT("mDamageTypes"));
		ASSERT_TRUE(Action->ExecuteAction());
		WaitFor(Action);
		// The exact 10 also rules out a second hit by the same bite, which would cost 20.
		EXPECT_EQ(Health - HealthOf(Ada), 10.f);
		EXPECT_EQ(Health - HealthOf(Bert), Case.bIsHit ? 10.f : 0.f);
		Creature->Destroy();
	}
}

// The blow has to replace the velocity of the victim, not add to it. In the second round the
// victim moves sideways at 500, and a sum would keep that speed in Y, far outside the tolerance of
// 60.
TEST_F(AttackHits, KnockTheVictimAwayWithExactlyTheirSpeed)
{
	FTestWorld& World = OpenWorld(PlainMap);
	const FVector Place = Here + FVector(250, 0, 0);
	AKRCreature* const Victim = SpawnCreature(World, Spider, Place);
	Quieten(Victim);
	Toughen(Victim);
	AKRCreature* const Creature = SpawnBull(World);
	// Attacker and victim are both creatures here, so the attacker gives up its family before it
	// strikes.
	SetValue(Creature, TEXT("mCreatureFamily"), nullptr);
	const FVector Blow(600, 0, 300);
	for (const double Speed : { 0.0, 500.0 })
	{
		Stand(Victim, Place);
		Victim->GetCharacterMovement()->Velocity = FVector(0, Speed, 0);
		Face(Creature, FRotator::ZeroRotator);
		const UKRCreatureAction* const Action = Attack(Creature, TEXT("Horns"), Victim);
		ASSERT_TRUE(AdvanceUntil([&] { return Victim->GetCharacterMovement()->IsFalling(); }, 3.0));
		// The velocity is read a tick after the victim has left the ground, so the tolerances must
		// cover what gravity and steering have changed by then.
		Tick();
		const FVector Velocity = Victim->GetVelocity();
		EXPECT_NEAR(Velocity.X, 600.0, 40.0);
		EXPECT_NEAR(Velocity.Y, 0.0, 60.0);
		EXPECT_NEAR(Velocity.Z, 300.0, 70.0);
		WaitFor(Action);
		// The victim has to be back on the ground before the next round waits for it to fall, or
		// that wait would end at once.
		Advance(2.0);
	}
}

// A leap can hurt twice, 10 points in flight and 10 with the slam. The loss falls from 20 to 10 if
// the slam spares those already hit, or if its radius is zero.
TEST_F(AttackHits, OfALeapComeInTheAirAndWithTheLanding)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here);
	const struct
	{
		const TCHAR* Name;
		bool bSlamsAgain;
		float SlamRadius, Loss;
	} Cases[] = {
		{ TEXT("Leap"), true, 900.f, 20.f },
		{ TEXT("Leap"), false, 900.f, 10.f },
		{ TEXT("Leap"), true, 0.f, 10.f },
		{ TEXT("Seize"), true, 900.f, 20.f },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::Message() << testing::PrintToString(FString(Case.Name)) << ", slams again: " << Case.bSlamsAgain << ", " << Case.SlamRadius);
		Stand(Ada, Here + FVector(900, 0, 0));
		const float Health = Toughen(Ada);
		AKRCreature* const Creature = SpawnBull(World);
		UKRCreatureAction* const Action = Prepare(Creature, Case.Name, Ada);
		SetDamage(Action, TEXT("mLeapAttackDamageTypes"));
		SetDamage(Action, TEXT("mLeapAttackSlamDamageTypes"));
		SetValue(Action, TEXT("mLeapAttackSlamCanHitPreviousTargets"), Case.bSlamsAgain);
		SetValue(Action, TEXT("mLeapAttackSlamRadius"), Case.SlamRadius);
		// A push in flight could carry Ada out of the slam, so all three knockbacks are zero.
		SetValue(Action, TEXT("mLeapAttackKnockbackAmount"), 0.f);
		SetValue(Action, TEXT("mLeapAttackVerticalKnockbackAmount"), 0.f);
		SetValue(Action, TEXT("mLeapAttackSlamKnockbackAmount"), 0.f);
		ASSERT_TRUE(Action->ExecuteAction());
		WaitFor(Action);
		EXPECT_EQ(Health - HealthOf(Ada), Case.Loss);
		Creature->Destroy();
	}
}

// A charge that stops on impact hits once. One that goes on may hit the same victim again after a
// cooldown of half a second, so three to seven hits are accepted, not an exact number.
TEST_F(AttackHits, OfAChargeEndItOrComeAgainAfterAWhile)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here);
	for (const bool bStops : { true, false })
	{
		Stand(Ada, Here + FVector(1500, 0, 0));
		const float Health = Toughen(Ada);
		AKRCreature* const Creature = SpawnBull(World);
		UKRCreatureAction* const Action = Prepare(Creature, TEXT("Stampede"), Ada);
		SetDamage(Action, TEXT("mDamageTypes"));
		// Shots fired during the charge would blur the count of hits.
		SetValue(Action, TEXT("mActiveChargeFiringRate"), 0.f);
		SetValue(Action, TEXT("mStopOnImpact"), bStops);
		SetValue(Action, TEXT("mTargetHitCooldown"), 0.5f);
		SetValue(Action, TEXT("mKnockbackAmount"), 0.f);
		SetValue(Action, TEXT("mVerticalKnockbackAmount"), 0.f);
		SetValue(Action, TEXT("mChargeMovementSpeed"), 300.f); // It stays near its victim.
		// At a speed of 300 the 1500 units to Ada take up to five of these seven seconds, which
		// leaves time for several hits half a second apart.
		SetValue(Action, TEXT("mActionDuration"), FFloatInterval(7.f, 7.f));
		ASSERT_TRUE(Action->ExecuteAction());
		WaitFor(Action);
		const float Loss = Health - HealthOf(Ada);
		EXPECT_TRUE(bStops ? Loss == 10.f : Loss >= 30.f && Loss <= 70.f) << Loss;
		Creature->Destroy();
	}
}

TEST_F(AttackHits, PullThrowsTheTargetToTheFeetOfTheCreature)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreature* const Victim = SpawnCreature(World, Spider, Here + FVector(1200, 0, 0));
	Quieten(Victim);
	Toughen(Victim);
	AKRCreature* const Creature = SpawnBull(World);
	SetValue(Creature, TEXT("mCreatureFamily"), nullptr);
	Attack(Creature, TEXT("Fetch"), Victim);
	// Waiting for the fall first matters: the victim stands on the ground until it is thrown, so
	// the wait for the landing alone would succeed at once.
	ASSERT_TRUE(AdvanceUntil([&] { return Victim->GetCharacterMovement()->IsFalling(); }, 3.0));
	ASSERT_TRUE(AdvanceUntil([&] { return Victim->GetCharacterMovement()->IsMovingOnGround(); }, 5.0));
	EXPECT_NEAR(Victim->GetActorLocation().X, Creature->GetActorLocation().X + 165.0, 60.0);

	// A target without weight cannot be thrown.
	Stand(Victim, Here + FVector(1200, 0, 0));
	Victim->GetCharacterMovement()->GravityScale = 0.f;
	const UKRCreatureAction* const Action = Attack(Creature, TEXT("Fetch"), Victim);
	WaitFor(Action);
	EXPECT_FALSE(Victim->GetVelocity().ContainsNaN());
	// The plain 1200 stands for the place given above, so it holds only while the X of Here is
	// near zero.
	EXPECT_NEAR(Victim->GetActorLocation().X, 1200.0, 60.0);
}
