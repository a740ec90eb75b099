#pragma once

#include "Perception/AISense.h"
#include "AISense_Damage.generated.h"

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
UCLASS(ClassGroup=AI, config=Engine)
class AIMODULE_API UAISense_Damage : public UAISense
{
	GENERATED_BODY()

public:
	/** Reports damage, which the damaged actor feels in the next frame. EventLocation is where the damage came from. */
	UFUNCTION(BlueprintCallable, Category="AI|Perception", meta=(WorldContext="WorldContextObject"))
	static void ReportDamageEvent(UObject* WorldContextObject, AActor* DamagedActor, AActor* Instigator, float DamageAmount, FVector EventLocation,
		FVector HitLocation, FName Tag = NAME_None);

	virtual void Update(UAIPerceptionSystem& System, float DeltaSeconds) override;

private:
	TArray<FAIDamageEvent> RegisteredEvents;
};
