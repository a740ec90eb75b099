/*
 * Provides the characters, listeners and helpers with which damage and body tests are written.
 * FDamageFixture opens a world and spawns actors around a fixed site; a test hurts or drops an
 * ADummy, whose overrides run the game's own reaction and also record it in public fields that the
 * test reads afterwards. UDamageListener lets a test change the amount of damage with a lambda,
 * and UDummyEvents holds native bodies for events of a content class. Offsets given to the
 * spawning helpers are relative to the site, not to the world.
 */
#pragma once

#include "Buildings.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Components/BoxComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "DamageTypes/KRPointDamageType.h"
#include "Engine/SkeletalMesh.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "GameplayEventsSubsystem.h"
#include "Engine/GameInstance.h"
#include "Kismet/GameplayStatics.h"
#include "WheeledVehicles/KRVehicle.h"
#include "Player/KRPlayerController.h"
#include "DamageFixture.generated.h"

/** A character that is no player. It has 100 health and the sample body, and counts what happens to it. */
UCLASS()
class ADummy : public AKRCharacterBase
{
	GENERATED_BODY()

public:
	ADummy(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get())
		: Super(ObjectInitializer.SetDefaultSubobjectClass<UKRCharacterMovementComponent>(CharacterMovementComponentName))
	{
		/* Clients must receive him wherever he is, even far from their own view. */
		bAlwaysRelevant = true;
		mHealthComponent->SetMaxHealth(100.f);
		/* Fills the health up to the maximum, so it has to come after setting that. */
		mHealthComponent->ResetHealth();
		/* Nobody possesses a dummy, and without this flag a character with no controller would
		   neither fall nor walk. */
		GetCharacterMovement()->bRunPhysicsWithNoController = true;
		GetMesh()->SetRelativeLocation(FVector(0, 0, -88));
	}

	virtual void PostInitializeComponents() override
	{
		Super::PostInitializeComponents();
		/* Loaded for each spawned dummy and not in the constructor, which also runs for the class
		   default object. */
		GetMesh()->SetSkeletalMesh(LoadObject<USkeletalMesh>(nullptr, TEXT("/Game/Character/Meshes.SK_Body")));
	}

	virtual void Died(AActor* ThisActor) override
	{
		++NumDeaths;
		Super::Died(ThisActor);
		if (bGoesLimpWhenDead)
		{
			/* Comes after the base class has handled the death, so that the ragdoll starts from
			   the state of a dead character. */
			RagdollCharacter(true);
		}
	}

	virtual void OnTakeDamage(AActor* Damaged, float Amount, const UDamageType* Type, AController* By, AActor* Causer) override
	{
		Super::OnTakeDamage(Damaged, Amount, Type, By, Causer);
		/* Entries of Losses and Causers with the same index belong to the same hit. */
		Losses.Add(Amount);
		Causers.Add(Causer);
	}

	virtual void OnTakePointDamage(AActor* Damaged, float Amount, AController* By, FVector Location, UPrimitiveComponent* Component, FName Bone, FVector From,
		const UDamageType* Type, AActor* Causer) override
	{
		Super::OnTakePointDamage(Damaged, Amount, By, Location, Component, Bone, From, Type, Causer);
		++NumPointHits;
	}

	virtual void OnTakeRadialDamage(
		AActor* Damaged, float Amount, const UDamageType* Type, FVector Location, const FHitResult& Hit, AController* By, AActor* Causer) override
	{
		Super::OnTakeRadialDamage(Damaged, Amount, Type, Location, Hit, By, Causer);
		++NumRadialHits;
	}

	virtual void LaunchCharacter(FVector Velocity, bool bXYOverride, bool bZOverride) override
	{
		Super::LaunchCharacter(Velocity, bXYOverride, bZOverride);
		/* Records the velocity that was asked for, not the one that results from the overrides. */
		Launches.Add(Velocity);
	}

	using AKRCharacterBase::GetWaterFootstepEffect;
	float GetHealth() const { return mHealthComponent->GetCurrentHealth(); }
	FVector GetPelvis() const { return GetMesh()->GetBoneLocation(TEXT("Pelvis")); }

	/* Off by default: a test that wants a limp corpse sets this before the dummy dies. */
	bool bGoesLimpWhenDead = false;

	int32 NumDeaths = 0;
	int32 NumPointHits = 0;
	int32 NumRadialHits = 0;
	TArray<float> Losses;
	TArray<AActor*> Causers;
	TArray<FVector> Launches;
	/* The words that UDummyEvents appends, in the order of the hits, each with a space after it: a
	   weak one and then a normal one give "weak normal ". */
	FString HitKinds;
};

/** The bodies of the events that Tests/Character/Damage/Content/ToughDummy.txt answers. */
UCLASS()
class UDummyEvents : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void WeakSpot(ADummy* Self, FVector hitLocation) { Self->HitKinds += TEXT("weak "); }
	UFUNCTION()
	static void Armor(ADummy* Self, FVector hitLocation) { Self->HitKinds += TEXT("armour "); }
	UFUNCTION()
	static void Normal(ADummy* Self, FVector hitLocation) { Self->HitKinds += TEXT("normal "); }
	UFUNCTION()
	static int32 Halve(ADummy* Self, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser)
	{
		/* The cast drops the fraction: 25 becomes 12.5 and then 12. */
		return static_cast<int32>(damageAmount / 2.f);
	}
};

/** A vehicle that can be spawned. */
UCLASS()
class ACart : public AKRVehicle
{
	GENERATED_BODY()
};

/** Adjusts damage with a function of the test. */
UCLASS()
class UDamageListener : public UObject
{
	GENERATED_BODY()

public:
	/* Has to be a UFUNCTION with the parameters of the delegate, as it is bound by its name. It
	   passes on just the amount. */
	UFUNCTION()
	float Adjust(AActor* Damaged, float Amount, const UDamageType* Type, AController* By, AActor* Causer) { return Function(Amount); }

	FAdjustDamageDelegate GetDelegate()
	{
		FAdjustDamageDelegate Delegate;
		Delegate.BindUFunction(this, TEXT("Adjust"));
		return Delegate;
	}

	/* Must be set before damage arrives, because calling an empty TFunction fails. Listen does so
	   before it registers the delegate. */
	TFunction<float(float)> Function;
};

/** Plays on the level ground of the start map, away from its player starts. */
class FDamageFixture : public FBuildingFixture
{
public:
	static inline const FVector Site = FVector(3000, 3000, 0);

	template<class T = AActor> static T* Spawn(UWorld* World, UClass* Class, const FTransform& Transform)
	{
		FActorSpawnParameters Parameters;
		/* Spawns exactly at the given place even if something is there. Tests rely on this to put
		   a bystander right into a lying body. */
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		return World->SpawnActor<T>(Class, Transform, Parameters);
	}

	/** Spawns a dummy with its feet at an offset from the site. */
	static ADummy* SpawnDummy(UWorld* World, const FVector& Offset = FVector::ZeroVector)
	{
		/* The mesh hangs 88 below the origin, so 90 leaves a gap of 2 above the ground. */
		return Spawn<ADummy>(World, ADummy::StaticClass(), FTransform(Site + Offset + FVector(0, 0, 90)));
	}

	/** Spawns a solid box whose size is given in metres. */
	static UBoxComponent* SpawnBlock(UWorld* World, const FVector& Offset, const FVector& Size, const FRotator& Rotation = FRotator::ZeroRotator)
	{
		UClass* const Block = LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C"));
		/* The size serves as the scale, and the offset is that of the centre: a height of 1 at an
		   offset of 50 gives a top at 100. */
		return Spawn(World, Block, FTransform(Rotation, Site + Offset, Size))->FindComponentByClass<UBoxComponent>();
	}

	/** Opens a game for one player, and returns his character, which stands at the site and can be hurt. */
	AKRCharacterPlayer* OpenWithPlayer()
	{
		FTestWorld& World = Open(FString(), { NM_Standalone });
		FString Error;
		World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
		/* Damage right after spawning would be held off by the protection, so the test begins when
		   that has ended. */
		EXPECT_TRUE(AdvanceUntil([&] { return !CastChecked<AKRPlayerController>(World.GetPlayer())->IsProtectedByRespawn(); }, 20.0, 0.25f));
		AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(World.GetPlayer()->GetPawn());
		Player->SetActorLocation(Site + FVector(0, 0, 100));
		/* Gives him time to settle on the ground after the move. */
		Advance(1.0);
		return Player;
	}

	static int32 CountEvents(const UWorld* World, const FGameplayTag& Tag)
	{
		const TArray<FGameplayEvent>& Events = World->GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents();
		/* Only the very same tag counts, not one below it in the hierarchy. */
		return Events.FilterByPredicate([&](const FGameplayEvent& Event) { return Event.Tag == Tag; }).Num();
	}

	/* Sends plain damage with neither instigator nor causer, so a dummy records a null causer for
	   it. */
	static void Hurt(AActor* Victim, float Amount) { UGameplayStatics::ApplyDamage(Victim, Amount, nullptr, nullptr, UKRDamageType::StaticClass()); }

	static UDamageListener* Listen(ADummy* Dummy, TFunction<float(float)> Function)
	{
		UDamageListener* const Listener = NewObject<UDamageListener>(Dummy);
		Listener->Function = MoveTemp(Function);
		Dummy->GetHealthComponent()->AddAdjustDamageListener(Listener->GetDelegate());
		/* Returned so that a test can exchange the function later without registering again. */
		return Listener;
	}
};
