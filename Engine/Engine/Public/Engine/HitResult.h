#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/WeakObjectPtr.h"
#include "HitResult.generated.h"

class AActor;
class UPhysicalMaterial;
class UPrimitiveComponent;

/** Describes where a trace or a sweep hit something, and what it hit. */
USTRUCT(BlueprintType)
struct ENGINE_API FHitResult
{
	GENERATED_BODY()

	/** The fraction of the trace at which the hit occurred, from 0 to 1. */
	UPROPERTY()
	float Time = 1.f;

	UPROPERTY()
	float Distance = 0.f;

	/** Where the centre of the swept shape stopped. For a line trace, it equals ImpactPoint. */
	UPROPERTY()
	FVector Location = FVector::ZeroVector;

	UPROPERTY()
	FVector ImpactPoint = FVector::ZeroVector;

	/** The normal of the swept shape at the hit, pointing against the sweep. */
	UPROPERTY()
	FVector Normal = FVector::ZeroVector;

	/** The normal of the surface that was hit. */
	UPROPERTY()
	FVector ImpactNormal = FVector::ZeroVector;

	UPROPERTY()
	FVector TraceStart = FVector::ZeroVector;

	UPROPERTY()
	FVector TraceEnd = FVector::ZeroVector;

	UPROPERTY()
	float PenetrationDepth = 0.f;

	UPROPERTY()
	int32 MyItem = INDEX_NONE;

	/** The index of the component's instance or body that was hit. */
	UPROPERTY()
	int32 Item = INDEX_NONE;

	UPROPERTY()
	uint8 ElementIndex = 0;

	UPROPERTY()
	uint8 bBlockingHit : 1;

	UPROPERTY()
	uint8 bStartPenetrating : 1;

	UPROPERTY()
	TWeakObjectPtr<UPhysicalMaterial> PhysMaterial;

	UPROPERTY()
	TWeakObjectPtr<AActor> HitObjectHandle;

	UPROPERTY()
	TWeakObjectPtr<UPrimitiveComponent> Component;

	UPROPERTY()
	FName BoneName;

	UPROPERTY()
	FName MyBoneName;

	FHitResult()
		: bBlockingHit(false)
		, bStartPenetrating(false)
	{}
	explicit FHitResult(float InTime)
		: FHitResult()
	{
		Time = InTime;
	}
	explicit FHitResult(EForceInit)
		: FHitResult()
	{}
	FHitResult(const FVector& Start, const FVector& End)
		: FHitResult()
	{
		TraceStart = Start;
		TraceEnd = End;
	}
	FHitResult(AActor* InActor, UPrimitiveComponent* InComponent, const FVector& HitLoc, const FVector& HitNorm);

	void Init() { *this = FHitResult(); }
	void Init(const FVector& Start, const FVector& End) { *this = FHitResult(Start, End); }
	void Reset(float InTime = 1.f, bool bPreserveTraceData = true)
	{
		const FVector Start = TraceStart, End = TraceEnd;
		*this = FHitResult(InTime);
		if (bPreserveTraceData)
		{
			TraceStart = Start;
			TraceEnd = End;
		}
	}

	AActor* GetActor() const { return HitObjectHandle.Get(); }
	UPrimitiveComponent* GetComponent() const { return Component.Get(); }
	bool IsValidBlockingHit() const { return bBlockingHit && !bStartPenetrating; }

	static FHitResult* GetFirstBlockingHit(TArray<FHitResult>& InHits)
	{
		return InHits.FindByPredicate([](const FHitResult& Hit) { return bool(Hit.bBlockingHit); });
	}
	static FHitResult GetReversedHit(const FHitResult& Hit);
};
