/*
 * Describes a hit as an event that tells how damage was dealt, either at one point or spread
 * around an origin. Code that holds only the FDamageEvent base can pass a ClassID to IsOfType
 * before it casts to the concrete event. GetBestHitInfo yields one hit and an impulse direction
 * for either kind without such a cast. The radial event carries its falloff settings in
 * FRadialDamageParams, which turns a distance into a damage scale.
 */
#pragma once

#include "Engine/EngineTypes.h"
#include "Engine/HitResult.h"
#include "DamageEvents.generated.h"

/** Damage that hits at a single point. */
USTRUCT()
struct ENGINE_API FPointDamageEvent : public FDamageEvent
{
	GENERATED_BODY()

	UPROPERTY()
	float Damage = 0.f;

	UPROPERTY()
	FVector ShotDirection = FVector::ZeroVector;

	UPROPERTY()
	FHitResult HitInfo;

	static const int32 ClassID = 1;

	FPointDamageEvent() = default;
	FPointDamageEvent(float InDamage, const FHitResult& InHitInfo, const FVector& InShotDirection, TSubclassOf<UDamageType> InDamageTypeClass)
		: FDamageEvent(InDamageTypeClass)
		, Damage(InDamage)
		, ShotDirection(InShotDirection)
		, HitInfo(InHitInfo)
	{}

	/* Ids that the base accepts match too, so a point event still passes as the general kind.
	   IsOfType(1) is true at once, while IsOfType(2) is left to the base. */
	virtual bool IsOfType(int32 InID) const override { return ClassID == InID || FDamageEvent::IsOfType(InID); }
	virtual void GetBestHitInfo(const AActor* HitActor, const AActor* HitInstigator, FHitResult& OutHitInfo, FVector& OutImpulseDir) const override;
};

/** How damage falls off with the distance. */
USTRUCT(BlueprintType)
struct ENGINE_API FRadialDamageParams
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RadialDamageParams)
	float BaseDamage = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RadialDamageParams)
	float MinimumDamage = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RadialDamageParams)
	float InnerRadius = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RadialDamageParams)
	float OuterRadius = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=RadialDamageParams)
	float DamageFalloff = 1.f;

	FRadialDamageParams() = default;
	/* MinimumDamage keeps its default of 0 here. */
	FRadialDamageParams(float InBaseDamage, float InInnerRadius, float InOuterRadius, float InDamageFalloff)
		: BaseDamage(InBaseDamage)
		, InnerRadius(InInnerRadius)
		, OuterRadius(InOuterRadius)
		, DamageFalloff(InDamageFalloff)
	{}
	/* The minimum comes second, which shifts the radii: (100, 200, 500, 1) has an inner radius of
	   200, as does (100, 10, 200, 500, 1). */
	FRadialDamageParams(float InBaseDamage, float InMinimumDamage, float InInnerRadius, float InOuterRadius, float InDamageFalloff)
		: BaseDamage(InBaseDamage)
		, MinimumDamage(InMinimumDamage)
		, InnerRadius(InInnerRadius)
		, OuterRadius(InOuterRadius)
		, DamageFalloff(InDamageFalloff)
	{}

	/** Returns the damage scale at a distance: 1 within the inner radius, falling to 0 at the outer radius. */
	float GetDamageScale(float DistanceFromEpicenter) const;
};

/** Damage that spreads from an origin within a radius. */
USTRUCT()
struct ENGINE_API FRadialDamageEvent : public FDamageEvent
{
	GENERATED_BODY()

	UPROPERTY()
	FRadialDamageParams Params;

	UPROPERTY()
	FVector Origin = FVector::ZeroVector;

	UPROPERTY()
	TArray<FHitResult> ComponentHits;

	/* Must differ from the ids of other events, such as 1 for point damage, because IsOfType
	   compares nothing else. */
	static const int32 ClassID = 2;

	virtual bool IsOfType(int32 InID) const override { return ClassID == InID || FDamageEvent::IsOfType(InID); }
	virtual void GetBestHitInfo(const AActor* HitActor, const AActor* HitInstigator, FHitResult& OutHitInfo, FVector& OutImpulseDir) const override;
};
