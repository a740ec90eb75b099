#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "AISense_Damage.generated.h"

class AActor;

/** Damage that the damaged actor can perceive. */
struct FAIDamageEvent
{
	float Amount = 0.f;
	FVector Location = FVector::ZeroVector;
	FVector HitLocation = FVector::ZeroVector;
	TWeakObjectPtr<AActor> DamagedActor;
	TWeakObjectPtr<AActor> Instigator;
	FName Tag;
};

/** The sense with which an AI notices that its pawn is hurt. */
UCLASS()
class AIMODULE_API UAISense_Damage : public UObject
{
	GENERATED_BODY()

public:
	static void ReportDamageEvent(UObject* WorldContextObject, AActor* DamagedActor, AActor* Instigator, float DamageAmount, FVector EventLocation,
		FVector HitLocation, FName Tag = NAME_None);
};

/** Keeps the latest damage reports of a world, so that a test can read them. */
// TODO(AI): hand the reports to the perception system instead.
UCLASS()
class AIMODULE_API UAIDamageReports : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	static constexpr int32 MaxEvents = 64;

	/** The oldest report comes first. */
	TArray<FAIDamageEvent> Events;
};
