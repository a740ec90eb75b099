#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineTypes.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Particles/WorldPSCPool.h"
#include "UObject/Interface.h"
#include "GameplayStatics.generated.h"

class ACharacter;
class AGameModeBase;
class AGameStateBase;
class APawn;
class APlayerController;
class APlayerState;
class UDecalComponent;
class UGameInstance;
class UMaterialInterface;
class UParticleSystem;
class UParticleSystemComponent;
class USceneComponent;

/** Common gameplay functions that find their world through any object in it. */
UCLASS()
class ENGINE_API UGameplayStatics : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	// --- Game and players ---

	UFUNCTION(BlueprintPure, Category=Game, meta=(WorldContext="WorldContextObject"))
	static UGameInstance* GetGameInstance(const UObject* WorldContextObject);
	UFUNCTION(BlueprintPure, Category=Game, meta=(WorldContext="WorldContextObject"))
	static AGameStateBase* GetGameState(const UObject* WorldContextObject);
	UFUNCTION(BlueprintPure, Category=Game, meta=(WorldContext="WorldContextObject"))
	static APlayerController* GetPlayerController(const UObject* WorldContextObject, int32 PlayerIndex);
	UFUNCTION(BlueprintPure, Category=Game, meta=(WorldContext="WorldContextObject"))
	static APawn* GetPlayerPawn(const UObject* WorldContextObject, int32 PlayerIndex);
	UFUNCTION(BlueprintPure, Category=Game, meta=(WorldContext="WorldContextObject"))
	static ACharacter* GetPlayerCharacter(const UObject* WorldContextObject, int32 PlayerIndex);
	UFUNCTION(BlueprintPure, Category=Game, meta=(WorldContext="WorldContextObject"))
	static APlayerState* GetPlayerState(const UObject* WorldContextObject, int32 PlayerStateIndex);
	UFUNCTION(BlueprintPure, Category=Game, meta=(WorldContext="WorldContextObject"))
	static int32 GetNumPlayerControllers(const UObject* WorldContextObject);

	// --- Time ---

	UFUNCTION(BlueprintPure, Category="Utilities|Time", meta=(WorldContext="WorldContextObject"))
	static double GetTimeSeconds(const UObject* WorldContextObject);
	UFUNCTION(BlueprintPure, Category="Utilities|Time", meta=(WorldContext="WorldContextObject"))
	static double GetRealTimeSeconds(const UObject* WorldContextObject);

	// --- Actors ---

	/** Spawns a decal that is destroyed after LifeSpan seconds, or never with 0. Returns null without a world or a material. */
	static UDecalComponent* SpawnDecalAtLocation(const UObject* WorldContextObject, UMaterialInterface* DecalMaterial, FVector DecalSize, FVector Location,
		FRotator Rotation = FRotator(-90.0, 0.0, 0.0), float LifeSpan = 0.f);

	// --- Particle effects. These return null without a template, and on a dedicated server ---

	static UParticleSystemComponent* SpawnEmitterAtLocation(const UObject* WorldContextObject, UParticleSystem* EmitterTemplate, FVector Location,
		FRotator Rotation = FRotator::ZeroRotator, FVector Scale = FVector(1.0), bool bAutoDestroy = true, EPSCPoolMethod PoolingMethod = EPSCPoolMethod::None,
		bool bAutoActivateSystem = true);
	static UParticleSystemComponent* SpawnEmitterAttached(UParticleSystem* EmitterTemplate, USceneComponent* AttachToComponent,
		FName AttachPointName = NAME_None, FVector Location = FVector::ZeroVector, FRotator Rotation = FRotator::ZeroRotator, FVector Scale = FVector(1.0),
		EAttachLocation::Type LocationType = EAttachLocation::KeepRelativeOffset, bool bAutoDestroy = true, EPSCPoolMethod PoolingMethod = EPSCPoolMethod::None,
		bool bAutoActivate = true);

	// --- Damage ---

	/** Applies damage to an actor and returns the amount that was actually taken. */
	static float ApplyDamage(
		AActor* DamagedActor, float BaseDamage, AController* EventInstigator, AActor* DamageCauser, TSubclassOf<UDamageType> DamageTypeClass);
	static float ApplyPointDamage(AActor* DamagedActor, float BaseDamage, const FVector& HitFromDirection, const FHitResult& HitInfo,
		AController* EventInstigator, AActor* DamageCauser, TSubclassOf<UDamageType> DamageTypeClass);
	/**
	 * Damages each actor with a component in the outer radius once, by the distance of its nearest component. The causer and static parts of the
	 * world are spared, and so is a component that something hides from the origin on the prevention channel. Returns whether anyone was reached.
	 */
	static bool ApplyRadialDamageWithFalloff(const UObject* WorldContextObject, float BaseDamage, float MinimumDamage, const FVector& Origin,
		float DamageInnerRadius, float DamageOuterRadius, float DamageFalloff, TSubclassOf<UDamageType> DamageTypeClass, const TArray<AActor*>& IgnoreActors,
		AActor* DamageCauser = nullptr, AController* InstigatedByController = nullptr, ECollisionChannel DamagePreventionChannel = ECC_Visibility);
	/** Like ApplyRadialDamageWithFalloff, with damage that falls linearly to 0, or not at all with bDoFullDamage. */
	static bool ApplyRadialDamage(const UObject* WorldContextObject, float BaseDamage, const FVector& Origin, float DamageRadius,
		TSubclassOf<UDamageType> DamageTypeClass, const TArray<AActor*>& IgnoreActors, AActor* DamageCauser = nullptr,
		AController* InstigatedByController = nullptr, bool bDoFullDamage = false, ECollisionChannel DamagePreventionChannel = ECC_Visibility);

	// --- Projectiles ---

	/**
	 * Finds the velocity with which a projectile flies from one place to another. The arc goes from 0 for straight towards the end, which gravity makes
	 * impossible, to 1 for straight up. Returns false if there is no such velocity.
	 */
	static bool SuggestProjectileVelocity_CustomArc(
		const UObject* WorldContextObject, FVector& OutLaunchVelocity, FVector StartPos, FVector EndPos, float OverrideGravityZ = 0.f, float ArcParam = 0.5f);

	// --- Levels and travel ---

	static void FlushLevelStreaming(const UObject* WorldContextObject);

	// --- URL options: "?Key=Value?Key". Keys are found without regard to case, values begin after the first '='. ---

	/** Removes the first option from Options and gives it in ResultString. Returns false if there is none. */
	static bool GrabOption(FString& Options, FString& ResultString);
	static void GetKeyValue(const FString& Pair, FString& Key, FString& Value);
	UFUNCTION(BlueprintPure, Category="Game Options")
	static FString ParseOption(FString Options, const FString& Key);
	UFUNCTION(BlueprintPure, Category="Game Options")
	static bool HasOption(FString Options, const FString& InKey);
	UFUNCTION(BlueprintPure, Category="Game Options")
	static int32 GetIntOption(const FString& Options, const FString& Key, int32 DefaultValue);

	static FString GetPlatformName();
};
