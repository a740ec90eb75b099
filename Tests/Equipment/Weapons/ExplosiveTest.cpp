/*
 * Tests sticky pots that a charged weapon throws, and a keg that is detonated directly. Most tests
 * press a client's keys, let the throw reach the server, and then examine the pots in the server's
 * world, in some cases also the clients' copies. Prey placed nearby measures the damage. Pots and
 * kegs are also followed through a restart of the server, after which actors have to be looked up
 * again, because the old pointers belong to the closed world.
 */
#include "ArmsFixture.h"
#include "Equipment/KRC4Explosive.h"
#include "Equipment/KRChargedWeapon.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "Equipment/KRStickyExplosive.h"
#include "Net/NetSocket.h"
#include "SetValue.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

class Explosives : public FArmsFixture
{
public:
	/** Returns the explosives in the order in which they were thrown. */
	static TArray<AKRStickyExplosive*> GetPots(UWorld* World)
	{
		TArray<AKRStickyExplosive*> Pots;
		for (TActorIterator<AKRStickyExplosive> It(World); It; ++It)
		{
			Pots.Add(*It);
		}
		return Pots;
	}

	// Charges for the given time, releases, and waits up to a second for the server to have one
	// more pot. The count is taken after the release but before time advances, so a pot that
	// appears in response is the new one. Returns null if none appears.
	AKRStickyExplosive* Throw(const FPlayer& Player, double Seconds)
	{
		KeysOf(Player).Press(EKeys::LeftMouseButton);
		Advance(Seconds);
		KeysOf(Player).Release(EKeys::LeftMouseButton);
		const int32 NumBefore = GetPots(*Server).Num();
		return AdvanceUntil([&] { return GetPots(*Server).Num() > NumBefore; }, 1.0) ? GetPots(*Server).Last() : nullptr;
	}
};

TEST_F(Explosives, FlyAlsoIfTheThrowerPutsHisWeaponAwayAtOnce)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Sling = Arm(Ada, TEXT("PitchSling"), TEXT("PitchPot"), 6);
	Reload(Ada);
	const int32 NumLoaded = Sling->GetCurrentAmmo();
	// The delay keeps the release and the key that puts the weapon away on the line together, so
	// the server hears of both shortly after each other and must still throw the pot.
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	Advance(0.5);
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	KeysOf(Ada).Tap(EKeys::H);
	Advance(1.0);
	EXPECT_FALSE(HeldBy(Ada.OnServer));
	EXPECT_EQ(GetPots(*Server).Num(), 1);
	EXPECT_EQ(Sling->GetCurrentAmmo(), NumLoaded - 1);

	KeysOf(Ada).Tap(EKeys::H);
	Advance(1.0);
	// The weapon is looked up again after it was put away and taken out, and must still lack the
	// one pot that was thrown.
	EXPECT_EQ(WeaponOf(Ada.OnServer)->GetCurrentAmmo(), NumLoaded - 1);
	NetSockets::SetLocalConditions({});
}

TEST_F(Explosives, AreThrownWithTheForceOfTheHoldAndTheSpeedOfTheThrower)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Sling = Arm(Ada, TEXT("PitchSling"), TEXT("PitchPot"), 6);
	Reload(Ada);
	LookAt(Ada, FVector(100000, -5000, 164));
	const struct
	{
		double Seconds;
		float Force;
		bool bRuns;
	} Cases[] = { { 0.05, 700.f, false }, { 0.5, 1500.f, false }, { 1.5, 2400.f, false }, { 1.5, 2400.f, true } };
	TArray<FRotator> Rotations;
	for (const auto& Case : Cases)
	{
		// A magazine holds three pots, so the fourth case needs a reload. It has to be over before
		// the charge begins, since reloading breaks off a charge.
		if (!Sling->HasAmmunition())
		{
			Reload(Ada);
		}
		if (Case.bRuns)
		{
			KeysOf(Ada).Press(EKeys::W);
		}
		const AKRStickyExplosive* const Pot = Throw(Ada, Case.Seconds);
		ASSERT_TRUE(Pot);
		EXPECT_FALSE(Rotations.Contains(Pot->GetThrowRotation())) << "each one tumbles in its own way";
		Rotations.Add(Pot->GetThrowRotation());
		// The thrower's own speed is added to the force. The runner is faster than 400, so his pot
		// should exceed 2800. The tolerance of 200 is too small to hide a missing share of the
		// runner.
		const float Expected = Case.Force + float(Ada.OnServer->GetVelocity().X);
		EXPECT_NEAR(Pot->GetProjectileMovement()->Velocity.X, Expected, 200.f) << Case.Seconds;
		EXPECT_EQ(Ada.OnServer->GetVelocity().X > 400.0, Case.bRuns);
		KeysOf(Ada).Release(EKeys::W);
		Advance(0.6);
	}
}

TEST_F(Explosives, AreNotThrownIfAReloadBreaksOffTheCharge)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Sling = Arm(Ada, TEXT("PitchSling"), TEXT("PitchPot"), 6);
	Reload(Ada);
	LookAt(Ada, FVector(100000, -5000, 164));
	// This throw shows that a hold of half a second does throw, and leaves room in the magazine
	// for the reload below.
	ASSERT_TRUE(Throw(Ada, 0.5));
	Advance(1.0);
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	Advance(0.5);
	Reload(Ada);
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	Advance(0.5);
	// The throw left two pots in the magazine and the reload made it three again. Had the late
	// release thrown one, only two would be left.
	EXPECT_EQ(Sling->GetCurrentAmmo(), 3);
	for (const AKRWeapon* Weapon : { Sling, WeaponOf(Ada.Own) })
	{
		EXPECT_EQ(CastChecked<AKRChargedWeapon>(Weapon)->GetChargePct(), 0.f);
	}
}

TEST_F(Explosives, StickToAWallAWalkerAndAVehicleThroughALoadAndGoOffOneAfterTheOther)
{
	// The tower's wall is at X = 1005.
	FPlayer Ada = Enter(TEXT("Ada"), FVector(400, TowerLane, 0));
	ATestPrey* const Prey = SpawnPrey(FVector(0, TowerLane - 500, 0));
	auto* const Barrow = Server->Get()->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Barrow")), FVector(400, TowerLane - 700, 50), FRotator::ZeroRotator);
	Advance(1.0);
	Arm(Ada, TEXT("PitchSling"), TEXT("PitchPot"), 3);
	Reload(Ada);

	LookAt(Ada, FVector(1005, TowerLane, 250));
	const AKRStickyExplosive* const OnWall = Throw(Ada, 1.2);
	Advance(1.0);
	LookAt(Ada, Prey->GetActorLocation() + FVector(0, 0, 60));
	const AKRStickyExplosive* const OnPrey = Throw(Ada, 1.2);
	Advance(1.5);
	LookAt(Ada, Barrow->GetActorLocation() + FVector(0, 0, 130));
	const AKRStickyExplosive* const OnBarrow = Throw(Ada, 1.2);
	Advance(1.5);
	ASSERT_TRUE(OnWall && OnPrey && OnBarrow);
	EXPECT_NEAR(OnWall->GetActorLocation().X, 1000.0, 3.0);
	EXPECT_EQ(OnPrey->GetAttachParentActor(), Prey);
	// A socket name shows that the pot hangs on a part of the prey's mesh and not merely on the
	// actor.
	EXPECT_FALSE(OnPrey->GetAttachParentSocketName().IsNone());
	EXPECT_EQ(OnBarrow->GetAttachParentActor(), Barrow);

	const FVector Before = OnPrey->GetActorLocation() - Prey->GetActorLocation();
	for (int32 Frame = 0; Frame < 30; ++Frame)
	{
		// Movement input is used up by each tick, so it has to be added again in every frame.
		Prey->AddMovementInput(FVector::ForwardVector);
		Tick();
	}
	Advance(1.0);
	EXPECT_TRUE((OnPrey->GetActorLocation() - Prey->GetActorLocation()).Equals(Before, 1.0));
	// Ben joins when the pots already stick, so his client has seen no flight and must learn their
	// places from replication alone.
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(-500, TowerLane, 0));
	Advance(1.0);
	const auto ExpectSameAtClient = [&](const FPlayer& Player)
	{
		const TArray<AKRStickyExplosive*> Seen = GetPots(*Player.Client);
		ASSERT_EQ(Seen.Num(), 3);
		for (const AKRStickyExplosive* Pot : GetPots(*Server))
		{
			// Pots are matched by place, within 5 units, because the order of actors at a client
			// need not be that of the server.
			const auto IsThere = [&](const AKRStickyExplosive* Each) { return FVector::Dist(Each->GetActorLocation(), Pot->GetActorLocation()) < 5.0; };
			EXPECT_TRUE(Seen.ContainsByPredicate(IsThere)) << Pot->GetActorLocation().X;
		}
	};
	ExpectSameAtClient(Ada);
	ExpectSameAtClient(Ben);

	// The places are copied, as the pots themselves do not outlive the restart.
	TArray<FVector> Places;
	for (const AKRStickyExplosive* Pot : GetPots(*Server))
	{
		Places.Add(Pot->GetActorLocation());
	}
	CloseWorld(*Ada.Client);
	CloseWorld(*Ben.Client);
	RestartServer();
	Ada = Enter(TEXT("Ada"));
	Advance(3.0);
	TArray<AKRStickyExplosive*> Pots = GetPots(*Server);
	ASSERT_EQ(Pots.Num(), 3);
	for (const AKRStickyExplosive* Pot : Pots)
	{
		EXPECT_TRUE(Places.ContainsByPredicate([&](const FVector& Place) { return Place.Equals(Pot->GetActorLocation(), 1.0); }));
	}
	ExpectSameAtClient(Ada);

	for (const AKRStickyExplosive* Pot : Pots)
	{
		EXPECT_EQ(Pot->GetOwner(), WeaponOf(Ada.OnServer)) << "the weapon multiplies the damage";
		EXPECT_EQ(Pot->GetInstigator(), Ada.OnServer);
	}

	// Subtracting the pot's own height puts the prey's feet at Z = 0, 150 units beside the pot.
	ATestPrey* const Bystander = SpawnPrey(Places[0] - FVector(150, 0, Places[0].Z));
	Tap(Ada, EKeys::RightMouseButton);
	const auto CountExploded = [&] { return Pots.FilterByPredicate([](const AKRStickyExplosive* Pot) { return Pot->HasExploded(); }).Num(); };
	// Right after the key one or two pots have gone off, and 0.3 seconds later all three. This
	// fails both if they explode together and if the chain stops. Exploded pots must remain as
	// actors this long, since the count asks them.
	EXPECT_GE(CountExploded(), 1);
	EXPECT_LE(CountExploded(), 2);
	Advance(0.3);
	EXPECT_EQ(CountExploded(), 3);
	EXPECT_GT(Bystander->GetDamage(), 30.f);
}

TEST_F(Explosives, GoOffWhenTheyAreShotToExactlyNothingAndAnEmptyPlaceKeepsItsStep)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Sling = Arm(Ada, TEXT("PitchSling"), TEXT("PitchPot"), 3);
	Reload(Ada);
	LookAt(Ada, FVector(300, -5000, 0));
	AKRStickyExplosive* Pots[3];
	for (AKRStickyExplosive*& Pot : Pots)
	{
		Pot = Throw(Ada, 0.3);
		ASSERT_TRUE(Pot);
		Advance(0.8);
	}
	// The first hit of 4 is returned as damage taken and leaves the pot whole. The next 6 bring
	// the sum to 10 and its health to exactly nothing. That hit returns 0, yet must set the pot
	// off.
	EXPECT_EQ(Pots[1]->TakeDamage(4.f, FDamageEvent(), nullptr, nullptr), 4.f);
	Tick();
	EXPECT_FALSE(Pots[1]->HasExploded());
	EXPECT_EQ(Pots[1]->TakeDamage(6.f, FDamageEvent(), nullptr, nullptr), 0.f);
	Advance(0.1);
	EXPECT_TRUE(Pots[1]->HasExploded());
	EXPECT_FALSE(Pots[0]->HasExploded() || Pots[2]->HasExploded()) << "its like do not set each other off";

	// A weapon that is taken out again has a new magazine. The pots keep the damage of the old one.
	ATestPrey* const Prey = SpawnPrey(Pots[0]->GetActorLocation() * FVector(1, 1, 0) + FVector(0, 150, 0));
	Sling->UnEquip();
	Sling->Equip(Ada.OnServer);
	// Collects the old magazine unless something still refers to it, so that the damage below
	// cannot depend on an object that merely had not been cleaned up yet.
	CollectGarbage(RF_NoFlags);
	// This leaves a gap in the middle of the chain. The third pot must still wait for its own
	// turn: it is whole after 0.4 seconds and has exploded after 0.6.
	Pots[1]->Destroy();
	CastChecked<AKRChargedWeapon>(Sling)->ExecuteSecondaryFire();
	Advance(0.4);
	EXPECT_TRUE(Pots[0]->HasExploded());
	EXPECT_FALSE(Pots[2]->HasExploded());
	EXPECT_GT(Prey->GetDamage(), 30.f);
	Advance(0.2);
	EXPECT_TRUE(Pots[2]->HasExploded());
}

TEST_F(Explosives, AKegHurtsAllAroundItOnceAndIsGoneSoonAlsoAfterALoad)
{
	FPlayer Ada = Enter(TEXT("Ada"));
	ATestPrey* const Near = SpawnPrey(FVector(1200, -5000, 0));
	ATestPrey* const Far = SpawnPrey(FVector(1700, -5000, 0));
	ATestPrey* const Outside = SpawnPrey(FVector(2500, -5000, 0));
	const auto GetKeg = [&](FTestWorld& World) { return FindActor<AKRC4Explosive>(World); };
	Server->Get()->SpawnActor<AActor>(LoadContentClass(TEXT("/Tests/Weapons/PowderKeg")), FVector(1000, -5000, 30), FRotator::ZeroRotator);
	Advance(0.5);
	GetKeg(*Server)->Detonate();
	// The second call must add nothing, which the upper limit of 120 for the nearest prey checks.
	// The three stand 200, 700 and 1500 units from the keg, so the damage must fall with distance
	// and end before the last.
	GetKeg(*Server)->Detonate();
	EXPECT_GT(Near->GetDamage(), Far->GetDamage());
	EXPECT_LT(Near->GetDamage(), 120.f);
	EXPECT_GT(Far->GetDamage(), 0.f);
	EXPECT_EQ(Outside->GetDamage(), 0.f);
	Advance(0.3);
	// The keg is hidden at first and not destroyed, so the client still has the actor.
	ASSERT_TRUE(GetKeg(*Ada.Client));
	EXPECT_TRUE(GetKeg(*Ada.Client)->IsHidden());

	CloseWorld(*Ada.Client);
	RestartServer();
	ASSERT_TRUE(GetKeg(*Server));
	EXPECT_TRUE(GetKeg(*Server)->IsHidden());
	// The world was saved while the exploded keg was waiting to be removed. The loaded keg must
	// stay hidden and still vanish, rather than remain forever.
	Advance(6.0);
	EXPECT_FALSE(GetKeg(*Server));
}
