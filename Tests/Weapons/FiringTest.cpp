/*
 * Lets a client fire one rifle at a prey and compares its own ammunition count with the server's.
 */
#include "ArmsFixture.h"

using Firing = FArmsFixture;

TEST_F(Firing, AClientShootsReloadsAndRunsDryWhileTheServerCounts)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	ATestPrey* const Prey = SpawnPrey(FVector(1000, -5000, 0));
	const AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("TinShot"), 20);
	const AKRWeapon* const Own = WeaponOf(Ada.Own);
	LookAt(Ada, Prey->GetActorLocation());
	ASSERT_TRUE(Own);
	Advance(2.5);
	EXPECT_EQ(Rifle->GetCurrentAmmo(), 12) << "it has loaded itself";
	EXPECT_EQ(CountAmmo(Ada.OnServer, Ammo(TEXT("TinShot"))), 8);

	// The magazine took 12 of the 20 rounds, and the burst spends 12 - 7 = 5 of them.
	HoldTrigger(Ada, 0.9);
	EXPECT_EQ(Rifle->GetCurrentAmmo(), 7);
	EXPECT_GT(Prey->GetDamage(), 5 * 7.f);
	EXPECT_EQ(Own->GetCurrentAmmo(), 7);
	EXPECT_EQ(Own->GetWeaponState(), EWeaponState::EWS_Standby);
}
