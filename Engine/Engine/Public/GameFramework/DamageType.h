/*
 * Describes a kind of damage purely through default values, so a new kind is made by subclassing
 * and changing those defaults rather than by writing logic.
 */
#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "DamageType.generated.h"

/** A type of damage. It is never instantiated: the class default object holds all values. */
UCLASS(MinimalAPI, const, Blueprintable, BlueprintType)
class ENGINE_API UDamageType : public UObject
{
	GENERATED_BODY()

public:
	UDamageType(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/* Bit-fields cannot carry an initialiser before C++20, as the floats below do, so a flag that
	   should default to true must be set in the constructor. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=DamageType)
	uint8 bCausedByWorld : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=RigidBody)
	uint8 bScaleMomentumByMass : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=RigidBody)
	uint8 bRadialDamageVelChange : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=RigidBody)
	float DamageImpulse = 800.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Destruction)
	float DestructibleImpulse = 800.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=DamageFalloff)
	float DamageFalloff = 1.f;
};
