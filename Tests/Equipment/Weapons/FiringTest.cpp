/*
 * Tests the firing, reloading and ammunition of weapons, mostly by pressing a client's keys and
 * comparing the server's weapon with its copies at the shooter and at other players. Shots are
 * counted through the noises they report to the hearing sense, independently of the magazine, so
 * that ammunition can be balanced against them. Several tests make the line slow and lossy, or
 * change the reload time on the server, to reach states that a good connection passes over.
 * Weapons load themselves when they are in hand, so many tests first wait 2.5 seconds for that.
 */
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "ArmsFixture.h"
#include "Containers/StringConv.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Perception/AISense_Hearing.h"
#include "SetValue.h"
#include "UI/KRHUD.h"
#include "UObject/StrongObjectPtr.h"
#include "SeedOf.h"

class Firing : public FArmsFixture
{
public:
	/** Records the shots of all classes of ammunition, by their noise. */
	struct FShotCounter
	{
		FShotCounter()
		{
			// The delegate is static and the lambda keeps a pointer to this counter. The counter
			// must therefore not be copied or moved, and the destructor has to remove the handle.
			// In return it goes on counting when the server is restarted.
			Handle = UAISense_Hearing::OnNoiseReported.AddLambda(
				[this](const FAINoiseEvent& Noise)
				{
					// The shot is credited to the ammunition of the weapon that the noise's
					// instigator holds at that moment. Noises from anyone without a weapon in hand
					// are ignored.
					const AKRWeapon* const Weapon = WeaponOf(Cast<AKRCharacterPlayer>(Noise.Instigator.Get()));
					if (Noise.Tag == TEXT("Noise_Shot_C") && Weapon)
					{
						++Shots.FindOrAdd(Weapon->GetAmmoTypeDescriptor()->GetClass());
						Times.Add(Weapon->GetWorld()->GetTimeSeconds());
					}
				});
		}
		~FShotCounter() { UAISense_Hearing::OnNoiseReported.Remove(Handle); }

		TMap<UClass*, int32> Shots;
		TArray<double> Times;
		FDelegateHandle Handle;
	};

	/** Counts the items of a class in a stack, and those that the stack's item has in its magazine. */
	static int32 CountInStack(const FInventoryStack& Stack, UClass* AmmoClass)
	{
		// The state is null for items that are not weapons, which then count as having an empty
		// magazine.
		const FKRWeaponItemState* const State = Stack.Item.ItemState.GetValueAs<FKRWeaponItemState>();
		const int32 NumInMagazine = State && State->CurrentAmmunitionClass == AmmoClass ? State->CurrentAmmoCount : 0;
		// A rifle with 12 shots in its magazine counts as 12 of that class, and a stack of 28
		// loose shots as 28.
		return Stack.NumItems * NumInMagazine + (Stack.Item.ItemClass == AmmoClass ? Stack.NumItems : 0);
	}

	/** Counts the ammunition of a class that the player carries or that lies on the ground. */
	int32 CountEverywhere(const FPlayer& Player, UClass* AmmoClass)
	{
		int32 Num = 0;
		// The weapon lies in the hands' own inventory, so both have to be searched. The cast gives
		// the two entries of the list the same pointer type.
		for (const UKRInventoryComponent* Inventory : { Player.OnServer->GetInventory(), static_cast<UKRInventoryComponent*>(&HandsOf(Player.OnServer)) })
		{
			for (int32 Index = 0; Index < Inventory->GetSizeLinear(); ++Index)
			{
				Num += CountInStack(Inventory->GetStackFromIndex(Index), AmmoClass);
			}
		}
		// Pickups matter because a magazine that finds no free slot is dropped on the ground.
		for (TActorIterator<AKRItemPickup> It(*Server); It; ++It)
		{
			Num += CountInStack(It->GetPickupItems(), AmmoClass);
		}
		return Num;
	}

	/** Takes the weapon out of the player's hands, lays it down, picks it up and holds it again. */
	void DropAndTakeUp(const FPlayer& Player)
	{
		UKRInventoryComponentEquipment& Hands = HandsOf(Player.OnServer);
		// The stack is copied with its item state, and thus with the magazine, before the slot is
		// emptied.
		const FInventoryStack Weapon = Hands.GetStackFromIndex(0);
		Hands.RemoveAllFromIndex(0);
		AKRItemPickup* const Drop = AKRItemPickup_Spawnable::CreateItemDrop(
			nullptr, *Server, Weapon, Player.OnServer->GetActorLocation(), FRotator::ZeroRotator);
		Advance(0.5);
		// The items are read before the pickup is destroyed. No time passes between the two calls,
		// so a count made afterwards finds the weapon only once.
		Slot(Player.OnServer, Drop->GetPickupItems());
		Drop->Destroy();
		Advance(0.5);
	}
};

TEST_F(Firing, AClientShootsReloadsAndRunsDryWhileTheServerCounts)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -6000, 0));
	ATestPrey* const Prey = SpawnPrey(FVector(1000, -5000, 0));
	const AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("TinShot"), 40);
	const AKRWeapon* const Own = WeaponOf(Ada.Own);
	const AKRWeapon* const Seen = WeaponOf(FindBody(*Ben.Client, TEXT("Ada")));
	LookAt(Ada, Prey->GetActorLocation());
	Advance(2.5);
	EXPECT_EQ(Rifle->GetCurrentAmmo(), 12) << "it has loaded itself";
	EXPECT_EQ(CountAmmo(Ada.OnServer, Ammo(TEXT("TinShot"))), 28);

	// The strong pointer keeps the counter from being garbage collected, since a local variable
	// alone would not.
	TStrongObjectPtr<UHitMarkCounter> HitMarks(NewObject<UHitMarkCounter>());
	Ada.Client->GetPlayer()->GetHUD<AKRHUD>()->mOnHitFeedbackNormal.AddDynamic(HitMarks.Get(), &UHitMarkCounter::OnHit);

	// Shots at 0, 0.2, 0.4, 0.6 and 0.8 seconds.
	HoldTrigger(Ada, 0.9);
	// Five shots leave 12 - 5 = 7 in the magazine. The prey stands 1000 units away, a tenth of the
	// range, so each shot of 8 does 7.6 and all of them 38.
	EXPECT_EQ(HitMarks->Num, 5);
	EXPECT_EQ(Rifle->GetCurrentAmmo(), 7);
	EXPECT_NEAR(Prey->GetDamage(), 5 * 8 * 0.95f, 0.5f) << "a tenth of the range costs a twentieth of the damage";
	// Looks for a component of the actor that is playing the sound. On a weapon it must also sit
	// at the muzzle, so the right sound at the wrong place counts as not heard.
	const auto Hears = [](const AActor* Actor, const TCHAR* Sound)
	{
		for (const UAkComponent* const Source : TInlineComponentArray<UAkComponent*>(Actor))
		{
			if (Source->GetActiveEvents().ContainsByPredicate([&](const UAkAudioEvent* Event) { return Event->GetName() == Sound; }))
			{
				return !Actor->IsA<AKRWeapon>() || Source->GetAttachSocketName() == TEXT("Muzzle");
			}
		}
		return false;
	};
	EXPECT_TRUE(Hears(Own, TEXT("Sound_ShotClose")) && !Hears(Own, TEXT("Sound_Shot")));
	EXPECT_TRUE(Hears(Seen, TEXT("Sound_Shot")) && !Hears(Seen, TEXT("Sound_ShotClose")));
	EXPECT_TRUE(Hears(FindActor<ATestPrey>(*Ben.Client), TEXT("Sound_Thud")));

	KeysOf(Ada).Press(EKeys::W);
	KeysOf(Ada).Press(EKeys::LeftShift);
	// The first pass shows that he sprints with these keys, the second that the trigger ends the
	// sprint while they are still held.
	for (const bool bFires : { false, true })
	{
		if (bFires)
		{
			KeysOf(Ada).Press(EKeys::LeftMouseButton);
		}
		Advance(0.3);
		EXPECT_EQ(Ada.OnServer->GetKRMovementComponent()->GetIsSprinting(), !bFires);
	}
	for (const FKey& Key : { EKeys::W, EKeys::LeftShift, EKeys::LeftMouseButton })
	{
		KeysOf(Ada).Release(Key);
	}
	Advance(0.3);

	// Pressing faster than the fire rate gains nothing.
	FShotCounter Counter;
	for (int32 Press = 0; Press < 10; ++Press)
	{
		KeysOf(Ada).Tap(EKeys::LeftMouseButton);
	}
	Advance(0.3);
	ASSERT_GT(Counter.Times.Num(), 3);
	for (int32 Shot = 1; Shot < Counter.Times.Num(); ++Shot)
	{
		// Shots are 0.2 seconds apart, and the limit is slightly lower to allow for rounding of
		// the times.
		EXPECT_GE(Counter.Times[Shot] - Counter.Times[Shot - 1], 0.19);
	}

	Reload(Ada);
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	ASSERT_TRUE(AdvanceUntil([&] { return !Rifle->HasAmmunition(); }, 3.0));
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	Advance(0.2);
	// Ben's copy must learn that the magazine is empty before the weapon reloads by itself.
	EXPECT_EQ(Seen->GetWeaponState(), EWeaponState::EWS_NeedReload);
	Advance(2.5);
	for (const AKRWeapon* Weapon : { Rifle, Own, Seen })
	{
		EXPECT_EQ(Weapon->GetCurrentAmmo(), 12);
		EXPECT_EQ(Weapon->GetWeaponState(), EWeaponState::EWS_Standby);
	}
}

TEST_F(Firing, AmmunitionAddsUpThroughRandomShotsReloadsChangesDropsAndLoads)
{
	const FString Names[] = { TEXT("TinShot"), TEXT("GlintCell"), TEXT("WaspShot") };
	FPlayer Ada = Enter(TEXT("Ada"));
	FShotCounter Counter;
	// The inventory has just enough slots, so that a magazine that is handed back does not always fit.
	for (const FString& Name : Names)
	{
		Ada.OnServer->GetInventory()->AddStack(FInventoryStack(100, Ammo(Name)));
	}
	// Fills each remaining slot with a mallet.
	for (int32 Index; (Index = Ada.OnServer->GetInventory()->FindEmptyIndex()) != INDEX_NONE;)
	{
		Ada.OnServer->GetInventory()->AddStackToIndex(Index, FInventoryStack(1, Item(TEXT("Mallet"))));
	}
	Arm(Ada, TEXT("HeronRifle"));

	FRandomStream Random(SeedOf(52));
	for (int32 Step = 0; Step < 150; ++Step)
	{
		// Fetched anew in each step, because dropping, putting away and restarting replace or
		// remove the weapon. It is null while his hands are empty, and the actions that need it
		// are then skipped.
		AKRWeapon* const Own = WeaponOf(Ada.Own);
		const int32 Action = Random.RandRange(0, 12);
		switch (Action)
		{
		// Both ends of the range are included, so this case covers 0 to 4, five of thirteen
		// actions.
		default: HoldTrigger(Ada, Random.FRandRange(0.f, 1.f)); break;
		case 5:
		case 6: Tap(Ada, EKeys::R); break;
		case 7:
		case 8:
			if (Own)
			{
				Own->SetDesiredAmmoClass(Ammo(Names[Random.RandRange(0, 2)]));
				Tap(Ada, EKeys::R);
			}
			break;
		case 9:
			if (Own)
			{
				Own->Server_CycleDesiredAmmunitionType();
			}
			break;
		case 10: Tap(Ada, EKeys::H); break;
		case 11: DropAndTakeUp(Ada); break;
		case 12:
			// The step number thins out the restarts to about one step in 52, a quarter of a
			// thirteenth.
			if (Step % 4 == 0)
			{
				CloseWorld(*Ada.Client);
				RestartServer();
				Ada = Enter(TEXT("Ada"));
			}
			break;
		}
		Advance(Random.FRandRange(0.f, 1.f));
		for (const FString& Name : Names)
		{
			// Each class must add up to the 100 it began with, for example 85 in the inventory, 12
			// in the magazine and 3 shot. FindRef gives 0 for a class that has not been shot. It
			// is checked after each step, so a failure names the action that lost or doubled
			// something.
			ASSERT_EQ(CountEverywhere(Ada, Ammo(Name)) + Counter.Shots.FindRef(Ammo(Name)), 100)
				<< TCHAR_TO_UTF8(*Name) << ", step " << Step << ", action " << Action;
		}
	}
	// Without these two checks the balance would also hold if he had hardly shot at all.
	EXPECT_GT(Counter.Times.Num(), 20);
	EXPECT_GT(Counter.Shots.Num(), 1) << "He has shot with one kind only.";
}

TEST_F(Firing, ASlowAndLossyLineLeavesCounterAndStateEqual)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("TinShot"), 200);
	AKRWeapon* const Own = WeaponOf(Ada.Own);
	FRandomStream Random(SeedOf(7));
	const FTestKeys Keys = KeysOf(Ada);
	// The same play is repeated at 10, 30 and 90 frames per second.
	for (const float Step : { 1.f / 10.f, 1.f / 30.f, 1.f / 90.f })
	{
		NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.05, .Loss = 0.2, .Seed = SeedOf(1) });
		for (int32 Round = 0; Round < 25; ++Round)
		{
			// The supply is topped up in each round so that reloading does not end for lack of
			// ammunition.
			Ada.OnServer->GetInventory()->AddStack(FInventoryStack(10, Ammo(TEXT("TinShot"))), true);
			const FKey Key = Random.RandRange(0, 2) == 0 ? EKeys::R : EKeys::LeftMouseButton;
			Keys.Press(Key);
			Advance(Random.FRandRange(0.f, 0.8f), Step);
			Keys.Release(Key);
			Advance(Random.FRandRange(0.f, 0.5f), Step);
			// Client and server may differ while messages are under way, so they are compared only
			// in each fifth round, after four quiet seconds.
			if (Round % 5 == 4)
			{
				Advance(4.0, Step);
				// What was lost many times waits longer.
				AdvanceUntil([&] { return Own->GetCurrentAmmo() == Rifle->GetCurrentAmmo() && Own->GetWeaponState() == Rifle->GetWeaponState(); });
				// The result of the wait above is not used. If the two never agree, these checks
				// report which value differs.
				EXPECT_EQ(Own->GetCurrentAmmo(), Rifle->GetCurrentAmmo()) << Step << ", round " << Round;
				EXPECT_EQ(Own->GetWeaponState(), Rifle->GetWeaponState()) << Step << ", round " << Round;
			}
		}
		// A second on a good line lets outstanding messages arrive before the next frame rate
		// starts.
		NetSockets::SetLocalConditions({});
		Advance(1.0);
	}
}

TEST_F(Firing, AChosenClassIsLoadedByTheNextReloadAndAnInterruptedReloadLoadsNothing)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	UKRInventoryComponent* const Inventory = Ada.OnServer->GetInventory();
	UClass* const Shot = Ammo(TEXT("TinShot"));
	UClass* const Cell = Ammo(TEXT("GlintCell"));
	AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("TinShot"), 12);
	AKRWeapon* const Own = WeaponOf(Ada.Own);
	Advance(2.5);
	Inventory->AddStack(FInventoryStack(30, Cell));
	Advance(0.3);

	Own->SetDesiredAmmoClass(Cell);
	Advance(0.3);
	// The choice reaches the server at once, but the magazine in use stays as it is until a
	// reload.
	EXPECT_EQ(Rifle->GetDesiredAmmoClass(), Cell);
	EXPECT_EQ(Rifle->GetCurrentAmmunitionClass(), Shot);
	HoldTrigger(Ada, 0.1);
	EXPECT_EQ(Rifle->GetCurrentAmmo(), 11);

	// The old magazine does not fit, so it falls to the ground.
	for (int32 Index; (Index = Inventory->FindEmptyIndex()) != INDEX_NONE;)
	{
		Inventory->AddStackToIndex(Index, FInventoryStack(1, Item(TEXT("Mallet"))));
	}
	Tap(Ada, EKeys::R);
	EXPECT_TRUE(Rifle->GetIsReloading() && Own->GetIsReloading());
	EXPECT_EQ(CountAmmo(Ada.OnServer, Shot), 0);
	TActorIterator<AKRItemPickup> Drop(*Server);
	ASSERT_TRUE(Drop);
	EXPECT_EQ(CountInStack(Drop->GetPickupItems(), Shot), 11);

	// Putting the rifle away interrupts the reload. The 30 cells must still be in the inventory,
	// as they are taken only when a reload completes.
	Tap(Ada, EKeys::H);
	Advance(3.0);
	EXPECT_EQ(Rifle->GetCurrentAmmo(), 0);
	EXPECT_EQ(CountAmmo(Ada.OnServer, Cell), 30);
	Tap(Ada, EKeys::H);
	Advance(2.5);
	// All 30 cells go in, fewer than the 40 that a full magazine of them holds.
	EXPECT_EQ(Rifle->GetCurrentAmmo(), 30) << "once it is in his hands again, it loads itself";

	FLogLines Log;
	// The request goes straight to the server, which must refuse a class that the weapon does not
	// allow and keep the earlier choice.
	Own->Server_SetDesiredAmmoClass(Ammo(TEXT("GravelCharge")));
	Advance(0.3);
	EXPECT_TRUE(Log.Contains(TEXT("Trying to set desired ammo type \"Desc_GravelCharge_C\". Ammo type isn't allowed by weapon.")));
	EXPECT_EQ(Rifle->GetDesiredAmmoClass(), Cell);
}

TEST_F(Firing, ShotsSpreadAndRecoverAndALaserGetsFasterAndStronger)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	ATestPrey* const Prey = SpawnPrey(FVector(1000, -5000, 0));
	AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("TinShot"), 12);
	LookAt(Ada, Prey->GetActorLocation());
	Advance(2.5);
	EXPECT_FLOAT_EQ(Rifle->GetWeaponCurrentDispersion(), 0.2f);
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	Advance(2.0);
	const FVector Aim = Rifle->GetAmmoTypeDescriptor()->GetFiringDirection();
	const FVector Shot = Rifle->GetAmmoTypeDescriptor()->GetFiringTransform().GetUnitAxis(EAxis::X);
	// For unit vectors the product is the cosine of the angle between them, so the shot strays
	// less than 3 degrees from the aim. It must not equal the aim either, or there would be no
	// spread.
	EXPECT_GT(Aim | Shot, FMath::Cos(FMath::DegreesToRadians(3.0)));
	EXPECT_NE(Aim, Shot);
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	Advance(1.2);
	EXPECT_FLOAT_EQ(Rifle->GetWeaponCurrentDispersion(), 0.2f);

	Ada.OnServer->GetInventory()->AddStack(FInventoryStack(40, Ammo(TEXT("GlintCell"))));
	Rifle->SetDesiredAmmoClass(Ammo(TEXT("GlintCell")));
	Reload(Ada);
	ASSERT_EQ(Rifle->GetCurrentAmmo(), 40);
	FShotCounter Counter;
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	float FirstDamage = 0.f;
	float LastDamage = 0.f;
	while (Rifle->GetCurrentAmmo() > 0 && Counter.Times.Num() < 40)
	{
		// The damage of a shot is the prey's gain during the tick in which the shot was counted.
		// This needs the hit and the noise to fall into the same tick.
		const float Before = Prey->GetDamage();
		const int32 ShotsBefore = Counter.Times.Num();
		Tick();
		if (Counter.Times.Num() > ShotsBefore)
		{
			LastDamage = Prey->GetDamage() - Before;
			FirstDamage = FirstDamage > 0.f ? FirstDamage : LastDamage;
		}
	}
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	EXPECT_NEAR(FirstDamage, 3.f, 0.1f);
	EXPECT_GT(LastDamage, 1.5f * FirstDamage);
	// The last pause must be shorter than three quarters of the first. The indices need all 40
	// shots, a whole magazine.
	EXPECT_LT(Counter.Times[39] - Counter.Times[38], 0.75 * (Counter.Times[1] - Counter.Times[0]));
}

TEST_F(Firing, AScatterGunsPelletsEachDamageWhatTheyHit)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	ATestPrey* const Prey = SpawnPrey(FVector(300, -5000, 0));
	AKRWeapon* const Gun = Arm(Ada, TEXT("Pepperpot"), TEXT("GravelCharge"), 10);
	LookAt(Ada, Prey->GetActorLocation());
	Tap(Ada, EKeys::LeftMouseButton);
	EXPECT_TRUE(Gun->GetIsReloading()) << "the trigger of an empty gun reloads it";
	Advance(3.0);
	HoldTrigger(Ada, 0.1);
	EXPECT_EQ(Gun->GetCurrentAmmo(), 1);
	// Between 6 and 9 pellets of 5 damage each have to hit, which is 30 to 45. A few may miss, but
	// counting only one hit per shot would fail.
	EXPECT_GE(Prey->GetDamage(), 6 * 5.f);
	EXPECT_LE(Prey->GetDamage(), 9 * 5.f);
}

TEST_F(Firing, AMagazineTicksAndHearsOfTheTriggerOnEveryMachineUntilItIsReplaced)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Gun = Arm(Ada, TEXT("Pepperpot"));
	SetValue(Gun, TEXT("mAllowedAmmoClasses"), TArray<TSubclassOf<UKRAmmoType>>{ UTestTickingAmmo::StaticClass() });
	Ada.OnServer->GetInventory()->AddStack(FInventoryStack(5, UTestTickingAmmo::StaticClass()));
	// Putting the gun away and taking it out again gives it a new magazine, which is made from the
	// changed list of classes.
	Tap(Ada, EKeys::H);
	Tap(Ada, EKeys::H);
	Reload(Ada);
	TArray<UTestTickingAmmo*> Magazines;
	for (const AKRWeapon* Weapon : { Gun, WeaponOf(Ada.Own) })
	{
		Magazines.Add(Cast<UTestTickingAmmo>(Weapon->GetAmmoTypeDescriptor()));
		ASSERT_TRUE(Magazines.Last());
		// Both clocks are set to zero so that they measure only the trigger test. It lasts the 1.2
		// seconds of the hold and the 0.3 that HoldTrigger waits afterwards, 1.5 in all.
		Magazines.Last()->Time = 0.f;
	}
	HoldTrigger(Ada, 1.2);
	for (const UTestTickingAmmo* Magazine : Magazines)
	{
		EXPECT_EQ(Magazine->Calls, TEXT("begin fire fire end "));
		EXPECT_NEAR(Magazine->Time, 1.5f, 0.1f);
	}

	// A weak pointer does not keep the magazine alive, and neither do the raw pointers in the
	// local array. If it survives the collection, something else still holds it.
	const TWeakObjectPtr<UTestTickingAmmo> Old(Magazines[0]);
	SetValue(Gun, TEXT("mAllowedAmmoClasses"), TArray<TSubclassOf<UKRAmmoType>>{ Ammo(TEXT("GravelCharge")) });
	Tap(Ada, EKeys::H);
	Tap(Ada, EKeys::H);
	CollectGarbage(RF_NoFlags);
	Advance(0.5);
	EXPECT_FALSE(Old.IsValid());
}

TEST_F(Firing, TheChildOfAWeaponIsHiddenEverywhereWhileItIsNotLoaded)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKREquipment* const Weapon = Ada.OnServer->SpawnEquipment(ATestWeaponWithChild::StaticClass(), Ada.OnServer);
	Ada.OnServer->EquipEquipment(Weapon);
	Advance(0.5);
	const AKRWeaponChild* const Seen = FindActor<AKRWeaponChild>(*Ada.Client);
	ASSERT_TRUE(Seen);
	for (const bool bIsLoaded : { false, true })
	{
		CastChecked<AKRWeaponChild>(Weapon->GetChildEquipment())->SetIsLoaded(bIsLoaded);
		Advance(0.2);
		// Hidden must be the opposite of loaded, on the server and at the client, and it must
		// change in both directions.
		EXPECT_NE(Weapon->GetChildEquipment()->IsHidden(), bIsLoaded);
		EXPECT_NE(Seen->IsHidden(), bIsLoaded);
	}
}

TEST_F(Firing, AReloadThatIsOverBeforeAClientHearsOfItDoesNotBlockTheClient)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("TinShot"), 50); // too few for a lucky reload, which loads 69
	Advance(2.5);
	// Only the server's weapon is changed. Its reload ends at once, so the client may receive the
	// finished state without ever having seen the reload.
	SetValue(Rifle, TEXT("mReloadTime"), 0.f);
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.3, .Seed = SeedOf(1) });
	for (int32 Round = 0; Round < 5; ++Round)
	{
		// A hold of 0.3 seconds gives two shots, at 0 and 0.2. Five rounds use about 10 of the 50,
		// which leaves enough to fill the magazine to 12.
		HoldTrigger(Ada, 0.3);
		Tap(Ada, EKeys::R);
		Advance(1.0);
		// The line may lose the key several times in a row.
		EXPECT_TRUE(AdvanceUntil([&] { return Rifle->GetCurrentAmmo() == 12 && WeaponOf(Ada.Own)->GetWeaponState() == EWeaponState::EWS_Standby; }, 5.0))
			<< Round;
	}
	NetSockets::SetLocalConditions({});
}

TEST_F(Firing, APlayerWhoJoinsDuringAReloadSeesIt)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Rifle = Arm(Ada, TEXT("HeronRifle"), TEXT("TinShot"), 100);
	Advance(2.5);
	HoldTrigger(Ada, 0.3);
	// Set after the first loading is over. Ten seconds are long enough for Ben to join while this
	// reload is still running.
	SetValue(Rifle, TEXT("mReloadTime"), 10.f);
	Tap(Ada, EKeys::R);
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -6000, 0));
	const AKRWeapon* const Seen = WeaponOf(FindBody(*Ben.Client, TEXT("Ada")));
	EXPECT_EQ(Rifle->GetWeaponState(), EWeaponState::EWS_Reloading);
	EXPECT_EQ(Seen->GetWeaponState(), EWeaponState::EWS_Reloading);
	Advance(10.0);
	EXPECT_EQ(Seen->GetWeaponState(), EWeaponState::EWS_Standby);
}

TEST_F(Firing, TheReloadKeyDoesNotReloadAfterItHasOpenedTheMenuOfAmmunition)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWeapon* const Gun = Arm(Ada, TEXT("Pepperpot"), TEXT("GravelCharge"), 10);
	for (const bool bUsesMenu : { true, false })
	{
		KeysOf(Ada).Press(EKeys::R);
		Advance(0.2);
		// The flag is set while the key is down, because the choice between menu and reload is
		// made on release.
		WeaponOf(Ada.Own)->mAmmoSwitchUsedRadialMenu = bUsesMenu;
		Advance(0.2);
		KeysOf(Ada).Release(EKeys::R);
		Advance(0.2);
		EXPECT_NE(Gun->GetIsReloading(), bUsesMenu);
		// The release must also clear the flag, or the next press of the key would not reload.
		EXPECT_FALSE(WeaponOf(Ada.Own)->mAmmoSwitchUsedRadialMenu);
	}
}
