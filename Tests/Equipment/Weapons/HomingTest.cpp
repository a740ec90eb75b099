/*
 * Checks how homing ammunition picks its target and how a launched squib follows one. The first
 * test asks the ammunition directly: for each row of a table it places actors relative to a fixed
 * muzzle, writes the override and protection lists, compares the chosen actor and clears the range
 * again. The second test goes the whole way from a mouse click to the explosion, and looks at it
 * on the server and on the client.
 */
#include "ArmsFixture.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Equipment/KRAmmoTypeHomingBase.h"
#include "Equipment/KRProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "SetValue.h"

using Homing = FArmsFixture;

TEST_F(Homing, ChoosesByKindAndThenByDistanceAndNeverThroughAWall)
{
	enum EKind
	{
		Prey,
		DeadPrey,
		Player,
		Squib,
		Wall, // has no health
	};
	struct FThing
	{
		EKind Kind;
		FVector Place; // relative to the muzzle, which aims along X
	};
	const FVector Far(2000, 0, 0);
	// Lies atan(100 / 1000), about 5.7 degrees, beside the aim and so within ten degrees. The row
	// with 200 to the side lies at 11.3 degrees, which is too far.
	const FVector Near(1000, 100, 0);
	// Two rows depend on what stands in the line of fire. With the wall, the prey at 1500 ranks
	// first and is blocked, and the free one at 2000 does not take its place. In the last row the
	// creature at 2000 ranks first, but the player at 1500 stands in the same line and becomes the
	// target, not the nearer player beside it.
	const struct
	{
		const char* Name;
		TArray<FThing> Things;
		// An index into Things. Actors is filled in the same order, so the index holds there too.
		int32 Chosen;
		TArray<TPair<EKind, EHomingPriority>> Overrides = {};
		bool bIsPreyProtected = false;
	} Cases[] = {
		{ "nothing", {}, INDEX_NONE },
		{ "one creature beside the aim", { { Prey, Near } }, 0 },
		{ "one more than ten degrees away", { { Prey, FVector(1000, 200, 0) } }, INDEX_NONE },
		{ "the nearer of two", { { Prey, Far }, { Prey, Near } }, 1 },
		{ "no corpse", { { Prey, Far }, { DeadPrey, Near } }, 0 },
		{ "a creature before a player who is nearer", { { Player, Near }, { Prey, FVector(2000, -100, 0) } }, 1 },
		{ "a player if there is nobody else", { { Player, Near } }, 0 },
		{ "a player before a protected creature that is farther", { { Player, Near }, { Prey, FVector(2000, -100, 0) } }, 0, {}, true },
		{ "a squib that may be targeted", { { Squib, Near }, { Prey, Far } }, 0 },
		{ "what has no health only if it is listed", { { Wall, Near } }, INDEX_NONE },
		{ "what is listed, above all others", { { Prey, Near }, { Wall, Far } }, 1, { { Wall, EHomingPriority::HP_High } } },
		{ "nobody who is listed without priority", { { Prey, Near } }, INDEX_NONE, { { Prey, EHomingPriority::HP_None } } },
		{ "nobody if the best one stands behind a wall", { { Prey, FVector(1500, 150, 0) }, { Wall, FVector(750, 75, 0) }, { Prey, Far } }, INDEX_NONE },
		{ "whom the best one hides behind", { { Prey, FVector(2000, 0, 0) }, { Player, Near }, { Player, FVector(1500, 0, 0) } }, 2 },
	};

	const FPlayer Ada = Enter(TEXT("Ada"));
	// Rows take their players from here by count, so a row can have two at most.
	const FPlayer Others[] = { Enter(TEXT("Ben"), FVector(0, -9000, 0)), Enter(TEXT("Cid"), FVector(0, -9500, 0)) };
	AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("WaspShot"), 6);
	Rifle->SetDesiredAmmoClass(Ammo(TEXT("WaspShot")));
	Reload(Ada);
	auto* const Magazine = CastChecked<UKRAmmoTypeHomingBase>(Rifle->GetAmmoTypeDescriptor());
	const FVector Muzzle = Ada.OnServer->GetActorLocation();
	// No shot is fired in this test, so the start and the direction of the search are set by hand.
	Magazine->SetFiringTransform(FTransform(Muzzle));
	Magazine->SetFiringDirection(FVector::ForwardVector);

	UClass* const WallClass = LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C"));
	for (const auto& Case : Cases)
	{
		TArray<AActor*> Actors;
		int32 NumPlayers = 0;
		for (const FThing& Thing : Case.Things)
		{
			const FVector Place = Muzzle + Thing.Place;
			switch (Thing.Kind)
			{
			case Player:
				Actors.Add(Others[NumPlayers++].OnServer);
				Actors.Last()->SetActorLocation(Place);
				break;
			case Squib: Actors.Add(Server->Get()->SpawnActor<AActor>(Find(TEXT("Projectile_Squib")), Place, FRotator::ZeroRotator)); break;
			case Wall: Actors.Add(SpawnBlock(*Server, Place, FVector(0.5, 0.5, 2))); break;
			default:
				Actors.Add(SpawnPrey(Place - FVector(0, 0, 90)));
				Actors.Last()->SetActorLocation(Place);
				if (Thing.Kind == DeadPrey)
				{
					Actors.Last()->FindComponentByClass<UKRHealthComponent>()->Kill();
				}
			}
		}
		TArray<FKRHomingTarget> Overrides;
		for (const TPair<EKind, EHomingPriority>& Override : Case.Overrides)
		{
			Overrides.Add({ Override.Key == Wall ? WallClass : ATestPrey::StaticClass(), Override.Value });
		}
		// Both lists are written for every row, even when empty, or those of the row before would
		// still apply.
		SetValue(Magazine, TEXT("mHomingOverrideTargets"), Overrides);
		TArray<TSubclassOf<AKRCreature>> Protected;
		if (Case.bIsPreyProtected)
		{
			Protected.Add(ATestPrey::StaticClass());
		}
		SetValue(AKRCreatureSubsystem::Get(Server->Get()), TEXT("mProtectedCreatures"), Protected);

		FHitResult Hit;
		EXPECT_EQ(Magazine->GetNewHomingTarget(Hit), Case.Chosen != INDEX_NONE) << Case.Name;
		if (Case.Chosen != INDEX_NONE)
		{
			EXPECT_EQ(Actors.IndexOfByKey(Hit.GetActor()), Case.Chosen) << Case.Name;
		}
		for (AActor* Actor : Actors)
		{
			if (Actor->IsA<AKRCharacterPlayer>())
			{
				// The players are needed by later rows, so they are moved out of the aim and not
				// destroyed.
				Actor->SetActorLocation(FVector(0, -9000, 100));
			}
			else
			{
				Actor->Destroy();
			}
		}
	}
}

TEST_F(Homing, ASquibTurnsTowardsARunningCreatureAndExplodesThere)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	// The prey starts 300 beside the line of aim and runs further away from it, so a squib that
	// flew straight would miss.
	ATestPrey* const Prey = SpawnPrey(FVector(3000, -4700, 0));
	AKRWeapon* const Trough = Arm(Ada, TEXT("SquibTrough"), TEXT("SeekerSquib"), 2);
	Reload(Ada);
	ASSERT_EQ(Trough->GetCurrentAmmo(), 1);
	LookAt(Ada, FVector(3000, -5000, 100));
	KeysOf(Ada).Tap(EKeys::LeftMouseButton);
	for (int32 Frame = 0; Frame < 100 && Prey->GetDamage() == 0.f; ++Frame)
	{
		Prey->AddMovementInput(FVector::RightVector);
		Tick();
	}
	EXPECT_GE(Prey->GetDamage(), 10.f);
	const AKRProjectile* const Squib = FindActor<AKRProjectile>(*Server);
	ASSERT_TRUE(Squib);
	// The squib is expected to be destroyed during the last wait, after which the plain pointer
	// must not be used.
	const TWeakObjectPtr<const AKRProjectile> Weak(Squib);
	Advance(0.3);
	EXPECT_TRUE(Squib->HasExploded());
	EXPECT_GT(Prey->GetDamage(), 50.f);
	EXPECT_TRUE(FindActor<AKRProjectile>(*Ada.Client)->HasExploded());
	Advance(5.5);
	EXPECT_FALSE(Weak.IsValid());
}
