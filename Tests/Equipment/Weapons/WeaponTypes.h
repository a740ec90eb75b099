#pragma once

#include "Character/KRHealthComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRCreature.h"
#include "Engine/SkeletalMesh.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRWeapon.h"
#include "Equipment/KRWeaponChild.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "WeaponTypes.generated.h"

/** A creature that stands where it is put. It has 1000 health and the body of a player. */
UCLASS()
class ATestPrey : public AKRCreature
{
	GENERATED_BODY()

public:
	ATestPrey()
	{
		bAlwaysRelevant = true;
		mHealthComponent->SetMaxHealth(1000.f);
		/* Has to follow the new maximum, or the current health would stay at the old one and
		   GetDamage would not start at 0. */
		mHealthComponent->ResetHealth();
		/* The prey has no controller, and without this flag its movement component would neither
		   let it fall nor use movement input. */
		GetCharacterMovement()->bRunPhysicsWithNoController = true;
		GetMesh()->SetRelativeLocation(FVector(0, 0, -88));
	}

	virtual void PostInitializeComponents() override
	{
		Super::PostInitializeComponents();
		/* Done here and not in the constructor, which also runs for the class default object. */
		GetMesh()->SetSkeletalMesh(LoadObject<USkeletalMesh>(nullptr, TEXT("/Game/Character/Meshes.SK_Body")));
	}

	float GetDamage() const { return mHealthComponent->GetMaxHealth() - mHealthComponent->GetCurrentHealth(); }
};

/** Counts what a player is told of his hits. */
UCLASS()
class UHitMarkCounter : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnHit(AKRCharacterBase* Character, AActor* Causer) { ++Num; }

	int32 Num = 0;
};

/** Ammunition that ticks, and writes down what is done to it. */
UCLASS()
class UTestTickingAmmo : public UKRAmmoType
{
	GENERATED_BODY()

public:
	UTestTickingAmmo()
	{
		mMagazineSize = 5;
		mAmmoTickFunction.bCanEverTick = true;
		mAmmoTickFunction.bStartWithTickEnabled = true;
	}

	virtual void AmmoTick_Implementation(float DeltaSeconds) override { Time += DeltaSeconds; }
	virtual void OnBeginFire_Implementation() override { Calls += TEXT("begin "); }
	/* The base function is not called, so a shot leaves a word in Calls and does nothing else
	   here. A single shot would read "begin fire end ". */
	virtual void FireAmmunition_Implementation() override { Calls += TEXT("fire "); }
	virtual void OnEndFire_Implementation() override { Calls += TEXT("end "); }

	float Time = 0.f;
	FString Calls;
};

UCLASS()
class ATestWeaponWithChild : public AKRWeapon
{
	GENERATED_BODY()

public:
	ATestWeaponWithChild() { mChildEquipmentClass = AKRWeaponChild::StaticClass(); }
};
