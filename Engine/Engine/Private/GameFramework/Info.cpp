/*
 * Sets the defaults of invisible info actors and start points, and holds the rules a world runs
 * by: gravity, time dilation, frame time limits and the start of play. NotifyBeginPlay starts the
 * actors once per world, guarded by a flag on the world. The cheat manager reaches the same
 * settings through its player controller and changes the speed of time there.
 */
#include "GameFramework/Info.h"

#include "Components/CapsuleComponent.h"
#include "Engine/PlayerStartPIE.h"
#include "Engine/World.h"
#include "EngineDefines.h"
#include "EngineUtils.h"
#include "GameFramework/CheatManager.h"
#include "GameFramework/DamageType.h"
#include "GameFramework/DefaultPhysicsVolume.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerStart.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/WorldSettings.h"

AInfo::AInfo(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	bHidden = true;
	bReplicateMovement = false;
	SetCanBeDamaged(false);
	NetUpdateFrequency = 10.f;
}

// ---------------------------------------------------------------------------------------------------------------------

AWorldSettings::AWorldSettings(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, KillZ(-HALF_WORLD_MAX1)
	, bEnableWorldBoundsChecks(true)
	, bWorldGravitySet(false)
	, bGlobalGravitySet(false)
	, WorldGravityZ(0.f)
	, GlobalGravityZ(0.f)
	, WorldToMeters(100.f)
	, TimeDilation(1.f)
	, CinematicTimeDilation(1.f)
	, MinGlobalTimeDilation(0.0001f)
	, MaxGlobalTimeDilation(20.f)
	, MinUndilatedFrameTime(0.f)
	, MaxUndilatedFrameTime(0.f)
	, bHighPriorityLoading(false)
{
	KillZDamageType = UDamageType::StaticClass();
	DefaultPhysicsVolumeClass = ADefaultPhysicsVolume::StaticClass();
	bReplicates = true;
	bAlwaysRelevant = true;
}

// A flag marks the override instead of a nonzero value, so a global gravity of 0 can be set and is
// returned as 0.
float AWorldSettings::GetGravityZ() const { return bGlobalGravitySet ? GlobalGravityZ : GetWorld()->GetDefaultGravityZ(); }

float AWorldSettings::SetTimeDilation(float NewTimeDilation)
{
	// With the default limits, 0 is stored as 0.0001 and 50 as 20. The caller gets back the stored
	// value, which may differ from the one passed in.
	TimeDilation = FMath::Clamp(NewTimeDilation, MinGlobalTimeDilation, MaxGlobalTimeDilation);
	return TimeDilation;
}

// A maximum of 0 means no upper limit. The minimum is applied last and wins if the two conflict.
// With limits of 0.01 and 0.05, a delta of 0.2 gives 0.05 and one of 0.005 gives 0.01.
float AWorldSettings::FixupDeltaSeconds(float DeltaSeconds, float RealDeltaSeconds)
{
	// The host program has already limited the time of the frame. It is changed only if the map sets limits of its own.
	return FMath::Max(MaxUndilatedFrameTime > 0.f ? FMath::Min(DeltaSeconds, MaxUndilatedFrameTime) : DeltaSeconds, MinUndilatedFrameTime);
}

void AWorldSettings::NotifyBeginPlay()
{
	UWorld* World = GetWorld();
	if (World->GetBegunPlay())
	{
		return;
	}
	// Actors that were placed in the map begin play before those that were restored or spawned.
	for (const bool bPlaced : { true, false })
	{
		for (FActorIterator It(World); It; ++It)
		{
			if (It->HasAnyFlags(RF_WasLoaded) == bPlaced)
			{
				It->DispatchBeginPlay(bPlaced);
			}
		}
	}
	// Set after both passes, so code run by an actor's begin play still finds the world not yet
	// begun.
	World->SetBegunPlay(true);
}

void AWorldSettings::NotifyMatchStarted()
{
	UWorld* World = GetWorld();
	// Listeners run before the flag is set, so on the first call they still read the match as not
	// started.
	World->OnWorldMatchStarting.Broadcast();
	World->bMatchStarted = true;
}

// ---------------------------------------------------------------------------------------------------------------------

ANavigationObjectBase::ANavigationObjectBase(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	UCapsuleComponent* Capsule = CreateDefaultSubobject<UCapsuleComponent>(TEXT("CollisionCapsule"));
	// The second number is half the height, so the capsule is 184 units tall.
	Capsule->InitCapsuleSize(40.f, 92.f);
	Capsule->SetCollisionProfileName(TEXT("NoCollision"));
	Capsule->Mobility = EComponentMobility::Static;
	RootComponent = Capsule;
	bHidden = true;
	SetCanBeDamaged(false);
}

APlayerStart::APlayerStart(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{}

APlayerController* UCheatManager::GetOuterAPlayerController() const { return GetTypedOuter<APlayerController>(); }

void UCheatManager::Slomo(float NewTimeDilation)
{
	AWorldSettings* Settings = GetWorld() ? GetWorld()->GetWorldSettings() : nullptr;
	// Infinite and NaN values are dropped before they reach the clamp in SetTimeDilation.
	if (Settings && Settings->HasAuthority() && FMath::IsFinite(NewTimeDilation))
	{
		Settings->SetTimeDilation(NewTimeDilation);
	}
}

UWorld* UCheatManager::GetWorld() const
{
	// The world comes from the owning controller, so without one the result is null, which Slomo
	// checks for.
	const APlayerController* Controller = GetOuterAPlayerController();
	return Controller ? Controller->GetWorld() : nullptr;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(Info)
#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldSettings)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationObjectBase)
#include UE_INLINE_GENERATED_CPP_BY_NAME(PlayerStart)
