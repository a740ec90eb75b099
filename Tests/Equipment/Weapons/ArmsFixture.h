#pragma once

#include "AI/KRNoise.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRWeapon.h"
#include "FindActor.h"
#include "HandsFixture.h"
#include "WeaponTypes.h"

/** Plays with the weapons of Content/Weapons on the obstacle course, south of its lanes. */
class FArmsFixture : public FHandsFixture
{
public:
	/** Returns a class of Content/Weapons, such as "Desc_TinShot". */
	static UClass* Find(const FString& Name) { return LoadContentClass(TEXT("Weapons/") + Name); }
	static UClass* Ammo(const FString& Name) { return Find(TEXT("Desc_") + Name); }

	/** Puts a weapon into the player's hands, and ammunition into his inventory. Returns the weapon on the server. */
	template<class T = AKRWeapon> T* Arm(const FPlayer& Player, const FString& Weapon, const FString& AmmoName = FString(), int32 NumAmmo = 0)
	{
		if (NumAmmo > 0)
		{
			Player.OnServer->GetInventory()->AddStack(FInventoryStack(NumAmmo, Ammo(AmmoName)), true);
		}
		AKREquipment* const Equipment = Slot(Player.OnServer, FInventoryStack(1, Find(TEXT("Desc_") + Weapon)));
		Advance(0.5);
		return Cast<T>(Equipment);
	}
	template<class T = AKRWeapon> static T* WeaponOf(const AKRCharacterPlayer* Character) { return Cast<T>(HeldBy(Character)); }
	static int32 CountAmmo(const AKRCharacterPlayer* Character, UClass* AmmoClass) { return Character->GetInventory()->GetNumItems(AmmoClass); }

	/** Reloads by the player's key, and waits until that is over. */
	void Reload(const FPlayer& Player)
	{
		Tap(Player, EKeys::R);
		ASSERT_TRUE(AdvanceUntil([&] { return !WeaponOf(Player.OnServer)->GetIsReloading(); }, 5.0));
		Advance(0.3);
	}
	void HoldTrigger(const FPlayer& Player, double Seconds)
	{
		KeysOf(Player).Press(EKeys::LeftMouseButton);
		Advance(Seconds);
		KeysOf(Player).Release(EKeys::LeftMouseButton);
		Advance(0.3);
	}

	/** Spawns a creature with its feet at a place. */
	ATestPrey* SpawnPrey(const FVector& Feet)
	{
		FActorSpawnParameters Parameters;
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		ATestPrey* const Prey = Server->Get()->SpawnActor<ATestPrey>(Feet + FVector(0, 0, 90), FRotator::ZeroRotator, Parameters);
		Advance(0.3);
		return Prey;
	}

	AActor* SpawnBlock(UWorld* World, const FVector& Center, const FVector& SizeInMetres)
	{
		UClass* const Block = LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C"));
		return World->SpawnActor<AActor>(Block, FTransform(FRotator::ZeroRotator, Center, SizeInMetres));
	}
};
