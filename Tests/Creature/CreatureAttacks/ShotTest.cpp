/*
 * Checks the projectiles that a bull spits or fires while it charges: whether they meet a moving
 * target, in which directions they leave, when they stop, and what happens without ammunition.
 * Hits are judged by lost health. Shots of the charge are read from the firing transform of the
 * action's magazine, which is polled on each tick.
 */
#include "AttackFixture.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRProjectile.h"
#include "LogLines.h"
#include "ValueOf.h"

class AttackShots : public FAttackFixture
{
public:
	static UKRAmmoType* GetMagazine(UKRCreatureAction* Action) { return ValueOf<TObjectPtr<UKRAmmoType>>(Action, TEXT("mMagazineObject")); }
	static int32 CountProjectiles(UWorld* World)
	{
		int32 Num = 0;
		for (TActorIterator<AKRProjectile> It(World); It; ++It)
		{
			++Num;
		}
		return Num;
	}
};

// The victim crosses the line of fire at a speed of 300. Aimed at where it is, the shots pass
// behind it and cost nothing; aimed ahead, they cost 20 points.
TEST_F(AttackShots, HitARunningTargetOnlyIfTheyAreAimedAheadOfIt)
{
	FTestWorld& World = OpenWorld(PlainMap);
	for (const bool bPredicts : { false, true })
	{
		AKRCreature* const Victim = SpawnCreature(World, Spider, Here + FVector(1200, -300, 0));
		Quieten(Victim);
		const float Health = Toughen(Victim);
		Victim->GetCharacterMovement()->MaxWalkSpeed = 300.f;
		AKRCreature* const Creature = SpawnBull(World);
		SetValue(Creature, TEXT("mCreatureFamily"), nullptr);
		UKRCreatureAction* const Action = Prepare(Creature, TEXT("Spit"), Victim);
		SetValue(Action, TEXT("mPredictTargetLocation"), bPredicts);
		// Random scatter could turn a miss into a hit or the reverse.
		SetValue(Action, TEXT("mFiringDispersionMultiplier"), 0.f);
		ASSERT_TRUE(Action->ExecuteAction());
		for (int32 Frame = 0; Frame < 60; ++Frame)
		{
			// Movement input is used up by each tick, so it is given anew for every frame.
			Victim->AddMovementInput(FVector(0, 1, 0));
			Tick();
		}
		EXPECT_EQ(Health - HealthOf(Victim), bPredicts ? 20.f : 0.f);
		Creature->Destroy();
		Victim->Destroy();
	}
}

TEST_F(AttackShots, OfAStampedeLeaveTheVentsInTheirRangeOfAnglesAndEndWithIt)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCharacterPlayer* const Ada = Enter(World, Here + FVector(4000, 0, 0));
	AKRCreature* const Creature = SpawnBull(World);
	UKRCreatureAction* const Action = Prepare(Creature, TEXT("Stampede"), Ada);
	SetValue(Action, TEXT("mActiveChargeFiringRate"), 0.1f);
	SetValue(Action, TEXT("mProjectileSpreadAngle"), 40.f);
	SetValue(Action, TEXT("mProjectileVerticalAngle"), FFloatInterval(20.f, 60.f));
	SetValue(Action, TEXT("mActionDuration"), FFloatInterval(2.f, 2.f));
	ASSERT_TRUE(Action->ExecuteAction());
	FVector LastMuzzle = FVector::ZeroVector;
	int32 NumShots = 0;
	while (Action->IsActionExecuting())
	{
		Tick();
		const FTransform Shot = GetMagazine(Action)->GetFiringTransform();
		// A muzzle that has not moved means that no new shot was fired, and one at zero that there
		// was none yet. This relies on the charge carrying the muzzle along between two shots.
		if (Shot.GetLocation() == LastMuzzle || Shot.GetLocation().IsZero())
		{
			continue;
		}
		++NumShots;
		LastMuzzle = Shot.GetLocation();
		// Turned into the frame of the creature, so that the limits hold whichever way it runs.
		const FVector Direction = Creature->GetActorRotation().UnrotateVector(Shot.GetRotation().GetForwardVector());
		EXPECT_GE(Direction.Rotation().Pitch, 19.0);
		EXPECT_LE(Direction.Rotation().Pitch, 61.0);
		// The sideways part of a unit vector is the sine of its angle, so 10.5 degrees allow about
		// 0.18 to either side.
		EXPECT_LE(FMath::Abs(Direction.Y), FMath::Sin(FMath::DegreesToRadians(10.5)));
		EXPECT_NEAR(FMath::Abs(Creature->GetActorTransform().InverseTransformPosition(LastMuzzle).Y), 70.0, 30.0);
	}
	// Two seconds at 0.1 seconds a shot give about 20; half of them is enough, as the charge does
	// not fire from its first moment.
	EXPECT_GE(NumShots, 10);
	Advance(0.1);
	const FVector Muzzle = GetMagazine(Action)->GetFiringTransform().GetLocation();
	Advance(1.0);
	// A charge that still fired would have moved the muzzle many times within this second.
	EXPECT_EQ(GetMagazine(Action)->GetFiringTransform().GetLocation(), Muzzle);
}

TEST_F(AttackShots, NeedAnAmmunitionClassAndAreMissingWithoutIt)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreature* const Creature = SpawnBull(World);
	for (const TCHAR* const Name : { TEXT("Spit"), TEXT("Stampede") })
	{
		// A new object of the same class starts from the defaults of that class and has none of
		// the values set on the bull's own action.
		UKRCreatureAction* const Action = NewObject<UKRCreatureAction>(Creature, Find(Creature, Name)->GetClass());
		// The log is opened before the call whose message it has to catch.
		FLogLines Log(TEXT("LogAction"));
		EXPECT_FALSE(Action->InitializeAction(Creature->GetController(), Creature));
		EXPECT_TRUE(Log.Contains(TEXT("Action does not have a valid ammo type.")));
		EXPECT_FALSE(Action->HasBeenInitialized());
	}
}
