/*
 * Flies projectiles through a course and checks where they end. Two tests launch them on the
 * server alone, without a player or weapon, to look at collision and bouncing; the third fires a
 * squib from a weapon and compares the scattered burrs on server and client. Launch uses the
 * fixture's Server, so a test must open a world and set it first.
 */
#include "ArmsFixture.h"
#include "Equipment/KRProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "GameFramework/ProjectileMovementComponent.h"
#include "SetValue.h"

class Projectiles : public FArmsFixture
{
public:
	AKRProjectile* Launch(const TCHAR* Class, const FVector& From, const FVector& Velocity)
	{
		AKRProjectile* const Projectile = Server->Get()->SpawnActor<AKRProjectile>(Find(Class), From, FRotator::ZeroRotator);
		Projectile->SetInitialVelocity(Velocity);
		return Projectile;
	}
};

TEST_F(Projectiles, PassThroughNothingAtAnyFrameLength)
{
	Server = &OpenWorld(CourseMap);
	SpawnBlock(*Server, FVector(1000, -5000, 200), FVector(0.02, 4, 4));
	// At a speed of 3000 these steps cover 25, 100, 1200 and 6000 units. The last two would carry
	// the squib past the wall at 1000 in a single frame if its path were not swept.
	for (const float Step : { 1.f / 120.f, 1.f / 30.f, 0.4f, 2.f })
	{
		const AKRProjectile* const Squib = Launch(TEXT("Projectile_Squib"), FVector(0, -5000, 200), FVector(3000, 0, 0));
		Advance(4.0, Step);
		EXPECT_NEAR(Squib->GetActorLocation().X, 989.0, 6.0) << Step;
		// Leaves time for this squib to disappear, so that it is not in the way of the next one.
		// Its position has to be read before.
		Advance(6.0);
	}
}

TEST_F(Projectiles, BounceUntilTheyAreSlowAndThenStop)
{
	Server = &OpenWorld(CourseMap);
	AKRProjectile* const Burr = Launch(TEXT("Projectile_Burr"), FVector(0, -5000, 500), FVector(200, 0, 0));
	Burr->GetProjectileMovement()->bShouldBounce = true;
	double Highest = 0.0;
	bool bHasBounced = false;
	while (!Burr->GetProjectileMovement()->HasStoppedSimulation() && Burr->GetGameTimeSinceCreation() < 9.f)
	{
		const double SpeedBefore = Burr->GetProjectileMovement()->Velocity.Z;
		Tick();
		// A bounce shows as a vertical speed that turns from falling to rising within one tick.
		bHasBounced |= SpeedBefore < 0.0 && Burr->GetProjectileMovement()->Velocity.Z > 0.0;
		// Stays 0 until the first bounce, or the 500 of the launch would count as the highest
		// point.
		Highest = bHasBounced ? FMath::Max(Highest, Burr->GetActorLocation().Z) : 0.0;
	}
	// Height goes with the square of the speed: 0.6 * 0.6 = 0.36, so the burr rises to about 180.
	EXPECT_NEAR(Highest, 500.0 * 0.36, 20.0) << "the bounce keeps 60 percent of the speed";
	EXPECT_NEAR(Burr->GetActorLocation().Z, 5.0, 1.0);
	// The loop also ends at 9 seconds, so this tells a burr that came to rest from one that ran
	// out of time.
	EXPECT_LT(Burr->GetGameTimeSinceCreation(), 9.f);
}

TEST_F(Projectiles, ABurrSquibScattersBurrsWhichEachClientSeesWhereTheyAre)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	ATestPrey* const Prey = SpawnPrey(FVector(2000, -5000, 0));
	Arm(Ada, TEXT("SquibTrough"), TEXT("BurrSquib"), 1);
	Reload(Ada);
	LookAt(Ada, Prey->GetActorLocation());
	HoldTrigger(Ada, 0.1);
	const auto CountBurrs = [](UWorld* World)
	{
		int32 Num = 0;
		for (TActorIterator<AKRProjectile> It(World, Find(TEXT("Projectile_Burr"))); It; ++It)
		{
			++Num;
		}
		return Num;
	};
	ASSERT_TRUE(AdvanceUntil([&] { return CountBurrs(*Server) > 0; }, 3.0));
	EXPECT_GE(CountBurrs(*Server), 4);
	EXPECT_LE(CountBurrs(*Server), 6);
	EXPECT_EQ(Prey->GetDamage(), 10.f);
	Advance(0.4);
	ASSERT_EQ(CountBurrs(*Ada.Client), CountBurrs(*Server));
	for (TActorIterator<AKRProjectile> It(*Server, Find(TEXT("Projectile_Burr"))); It; ++It)
	{
		const AKRProjectile* Nearest = nullptr;
		for (TActorIterator<AKRProjectile> Seen(*Ada.Client, Find(TEXT("Projectile_Burr"))); Seen; ++Seen)
		{
			// The condition is the whole "no candidate yet, or closer than the last one". Nearest
			// is set after the loop, because the counts were found equal and the server has at
			// least this burr.
			Nearest = !Nearest || Seen->GetSquaredDistanceTo(*It) < Nearest->GetSquaredDistanceTo(*It) ? *Seen : Nearest;
		}
		EXPECT_LT(Nearest->GetDistanceTo(*It), 100.f);
	}
	// However the burrs scatter, one of them comes down beside the prey.
	const AKRProjectile* const Burr = *TActorIterator<AKRProjectile>(*Server, Find(TEXT("Projectile_Burr")));
	// Gravity is left out of the estimate, which does no harm because only X and Y are used.
	const FVector Landing = Burr->GetActorLocation() + Burr->GetProjectileMovement()->Velocity * 0.6;
	Prey->SetActorLocation(FVector(Landing.X, Landing.Y, Prey->GetActorLocation().Z));
	Advance(3.0);
	// The direct hit of the squib gave 10, so the burrs must add more than 10.
	EXPECT_GT(Prey->GetDamage(), 20.f);
	Advance(6.0);
	EXPECT_EQ(CountBurrs(*Server) + CountBurrs(*Ada.Client), 0);
}
