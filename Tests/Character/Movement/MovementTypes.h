#pragma once

#include "GameFramework/Character.h"
#include "MovementTypes.generated.h"

/** Records the velocity that a character has when it is told of a landing. */
UCLASS()
class ULandingRecorder : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnLanded(const FHitResult& Hit) { Speeds.Add(CastChecked<ACharacter>(GetOuter())->GetVelocity().Z); }

	TArray<double> Speeds;
};
