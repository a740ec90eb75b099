/*
 * Tests the stun spear and the charged sling over a connection and for a player without one. The
 * first test presses the button at several intervals and delays and counts the damage. The second
 * calls the server functions from the client's own weapon with made-up arguments, and expects the
 * server to accept only what a real player could do. The last runs server and player in one world,
 * where each press must still count once. Spear hits are counted in steps of 12 damage.
 */
#include "ArmsFixture.h"
#include "Equipment/KRChargedWeapon.h"
#include "Equipment/KREquipmentStunSpear.h"
#include "Equipment/KRProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "Net/NetSocket.h"
#include "SeedOf.h"

class Melee : public FArmsFixture
{
public:
	/** Makes a hit on the client's copy of a creature. */
	FHitResult MakeHit(const FPlayer& Player, const ATestPrey* Prey, const FVector& Location)
	{
		// The hit is sent from the client, so it must name the client's actor. The copy is
		// recognized by its place, which has to be within 100 of the server's prey.
		TActorIterator<ATestPrey> Copy(*Player.Client);
		while (Copy && Copy->GetDistanceTo(Prey) > 100.f)
		{
			++Copy;
		}
		FHitResult Hit(*Copy, nullptr, Location, FVector::BackwardVector);
		Hit.bBlockingHit = true;
		return Hit;
	}
};

TEST_F(Melee, TwoThrustsInQuickSuccessionHitAlsoOverASlowLine)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	ATestPrey* const Prey = SpawnPrey(FVector(130, -5000, 0));
	Arm<AKREquipmentStunSpear>(Ada, TEXT("EelSpear"));
	LookAt(Ada, Prey->GetActorLocation() + FVector(0, 0, 60));
	for (const double Delay : { 0.0, 0.1 })
	{
		// The jitter is half the delay, and its seed is the same for each delay, so a run can be
		// repeated.
		NetSockets::SetLocalConditions({ .Delay = Delay, .Jitter = Delay / 2, .Seed = SeedOf(1) });
		for (const double Pause : { 0.2, 0.4, 0.5, 1.0 })
		{
			const float Before = Prey->GetDamage();
			for (int32 Press = 0; Press < 3; ++Press)
			{
				KeysOf(Ada).Tap(EKeys::LeftMouseButton);
				Advance(Pause);
				// Without this the prey would drift out of reach, and later presses would miss for
				// the wrong reason.
				Prey->SetActorLocation(FVector(130, -5000, 90)); // The hit has pushed it.
			}
			// Lets the last thrust end and its delayed messages arrive before damage is compared
			// and the next pause is tried.
			Advance(2.0);
			// Up to half a second apart, the third press comes too soon and is lost, which leaves
			// 24 damage. At one second all three count, which makes 36.
			const int32 NumHits = Pause < 1.0 ? 2 : 3;
			EXPECT_EQ(Prey->GetDamage() - Before, 12.f * NumHits) << "a press every " << Pause << " seconds, delay " << Delay;
		}
	}
	NetSockets::SetLocalConditions({});
}

TEST_F(Melee, TheServerRefusesForgedSwingsHitsAndThrows)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	ATestPrey* const Near = SpawnPrey(FVector(130, -5000, 0));
	ATestPrey* const Far = SpawnPrey(FVector(3000, -5000, 0));
	Arm<AKREquipmentStunSpear>(Ada, TEXT("EelSpear"));
	AKREquipmentStunSpear* const Spear = WeaponOf<AKREquipmentStunSpear>(Ada.Own);
	const FVector Eyes = Ada.OnServer->GetPawnViewLocation();
	const FVector InReach = Eyes + FVector(100, 0, 0);
	const double Nan = std::numeric_limits<double>::quiet_NaN();
	// The constructor writes one place to both Location and ImpactPoint. Changing the second alone
	// gives a hit that is in reach by one and out of reach by the other.
	FHitResult FarImpact = MakeHit(Ada, Near, InReach);
	FarImpact.ImpactPoint = Far->GetActorLocation();
	// One swing is good for two attacks, so a third does nothing. A first swing 0.3 seconds after
	// another is refused and grants no new attacks, which keeps that row at 2 hits. An attack with
	// NaN is dropped before it is counted, so the two after it still hit.
	const struct
	{
		const char* Name;
		TArray<TPair<bool, double>> Swings; // whether it is a second swing, and how long after the one before
		TArray<TArray<FHitResult>> Attacks;
		int32 NumHits;
	} Cases[] = {
		{ "an honest hit", { { false, 0.0 } }, { { MakeHit(Ada, Near, InReach) } }, 1 },
		{ "no swing", {}, { { MakeHit(Ada, Near, InReach) } }, 0 },
		{ "one actor twice", { { false, 0.0 } }, { { MakeHit(Ada, Near, InReach), MakeHit(Ada, Near, Eyes) } }, 1 },
		{ "a third attack", { { false, 0.0 } }, { { MakeHit(Ada, Near, InReach) }, { MakeHit(Ada, Near, InReach) }, { MakeHit(Ada, Near, InReach) } }, 2 },
		{ "a first swing too early", { { false, 0.0 }, { false, 0.3 } },
			{ { MakeHit(Ada, Near, InReach) }, { MakeHit(Ada, Near, InReach) }, { MakeHit(Ada, Near, InReach) } }, 2 },
		{ "a place out of reach", { { false, 0.0 } }, { { MakeHit(Ada, Near, Eyes + FVector(300, 0, 0)) } }, 0 },
		{ "an actor out of reach", { { false, 0.0 } }, { { MakeHit(Ada, Far, InReach) } }, 0 },
		{ "a point of impact out of reach", { { false, 0.0 } }, { { FarImpact } }, 0 },
		{ "a number that is not finite costs no attack", { { false, 0.0 } },
			{ { MakeHit(Ada, Near, FVector(Nan)) }, { MakeHit(Ada, Near, InReach) }, { MakeHit(Ada, Near, InReach) } }, 2 },
	};
	for (const auto& Case : Cases)
	{
		// Both creatures are summed, so damage to the wrong one would show as well.
		const float Before = Near->GetDamage() + Far->GetDamage();
		for (const TPair<bool, double>& Swing : Case.Swings)
		{
			Advance(Swing.Value);
			Spear->Server_ProcessPlayerSwing(Swing.Key);
		}
		for (const TArray<FHitResult>& Attack : Case.Attacks)
		{
			Spear->Server_ProcessAttack(Attack);
		}
		Advance(0.3);
		EXPECT_EQ(Near->GetDamage() + Far->GetDamage() - Before, 12.f * Case.NumHits) << Case.Name;
		for (int32 Left = 0; Left < 2; ++Left)
		{
			// The honest hit leaves one attack of its swing unused. If it stayed, the next row,
			// which has no swing, would hit with it.
			Spear->Server_ProcessAttack({}); // uses up what is left
		}
		Near->SetActorLocation(FVector(130, -5000, 90));
		// Also keeps the first swing of the next row from being too early.
		Advance(2.0);
	}

	HandsOf(Ada.OnServer).RemoveAllFromIndex(0);
	AKRWeapon* const Sling = Arm(Ada, TEXT("PitchSling"), TEXT("PitchPot"), 3);
	Reload(Ada);
	AKRChargedWeapon* const Own = WeaponOf<AKRChargedWeapon>(Ada.Own);
	Own->Server_SpawnChargedProjectile(FTransform(FVector(Nan)), 1000);
	Advance(0.3);
	EXPECT_EQ(Sling->GetCurrentAmmo(), 3);
	for (const int32 Force : { MAX_int32, -5000 })
	{
		// The rotation is identity, so the whole speed lies along X. The start is 500 above the
		// eyes, and the scale of 100 must not reach the pot.
		Own->Server_SpawnChargedProjectile(FTransform(FQuat::Identity, Eyes + FVector(0, 0, 500), FVector(100)), Force);
		ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AKRProjectile>(*Server) != nullptr; }, 1.0));
		AKRProjectile* const Pot = FindActor<AKRProjectile>(*Server);
		// A force beyond either end is limited to the range: the huge one gives 2400, the negative
		// one 600.
		EXPECT_NEAR(Pot->GetProjectileMovement()->Velocity.X, Force > 0 ? 2400.0 : 600.0, 1.0);
		EXPECT_EQ(Pot->GetActorScale3D(), FVector::OneVector);
		// Must go before the next round, where FindActor would otherwise find this pot again.
		Pot->Destroy();
	}
	Tap(Ada, EKeys::H);
	Own->Server_SpawnChargedProjectile(FTransform(Eyes), 1000);
	Own->Server_Reload();
	Advance(2.0);
	// Two of the three pots were thrown in the loop. An accepted throw would leave 0, and an
	// accepted reload would fill the sling again.
	EXPECT_EQ(Sling->GetCurrentAmmo(), 1) << "nobody holds it";
}

TEST_F(Melee, APlayerAloneShootsThrowsAndThrustsOncePerPress)
{
	Server = &OpenCourse();
	// One world and one character stand for both server and client. A shot that ran once for each
	// role would use two rounds, so the exact counts below matter.
	const FPlayer Ada{ Server, Walker, Walker };
	MoveTo(Ada, FVector(0, -5000, 0));
	ATestPrey* const Prey = SpawnPrey(FVector(130, -5000, 0));

	AKRWeapon* const Sling = Arm(Ada, TEXT("PitchSling"), TEXT("PitchPot"), 3);
	Reload(Ada);
	ASSERT_EQ(Sling->GetCurrentAmmo(), 3);
	LookAt(Ada, FVector(3000, -5000, 1500));
	HoldTrigger(Ada, 0.5);
	EXPECT_EQ(Sling->GetCurrentAmmo(), 2);
	const AKRProjectile* const Pot = FindActor<AKRProjectile>(*Server);
	ASSERT_TRUE(Pot);
	Advance(0.5);
	Tap(Ada, EKeys::RightMouseButton);
	EXPECT_TRUE(Pot->HasExploded());

	// Empties the hand before the next weapon is given.
	HandsOf(Walker).RemoveAllFromIndex(0);
	AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("TinShot"), 12);
	LookAt(Ada, Prey->GetActorLocation());
	// Reload is not called for the rifle; the wait is long enough for its 12 rounds to be loaded.
	Advance(2.5);
	Tap(Ada, EKeys::LeftMouseButton);
	EXPECT_EQ(Rifle->GetCurrentAmmo(), 11);
	EXPECT_GT(Prey->GetDamage(), 0.f);

	HandsOf(Walker).RemoveAllFromIndex(0);
	Arm<AKREquipmentStunSpear>(Ada, TEXT("EelSpear"));
	LookAt(Ada, Prey->GetActorLocation() + FVector(0, 0, 60));
	const float Before = Prey->GetDamage();
	Tap(Ada, EKeys::LeftMouseButton);
	Advance(1.0);
	EXPECT_EQ(Prey->GetDamage() - Before, 12.f);
}
