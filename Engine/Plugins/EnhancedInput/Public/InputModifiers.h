#pragma once

#include "InputActionValue.h"
#include "UObject/Object.h"
#include "InputModifiers.generated.h"

/** Changes the value of a key or an action before the triggers see it. Modifiers keep no state, so all players share them. */
UCLASS(Abstract, Blueprintable, EditInlineNew)
class ENHANCEDINPUT_API UInputModifier : public UObject
{
	GENERATED_BODY()

public:
	virtual FVector Modify(const FVector& Value) const { return Value; }
};

/** Reverses the chosen components. */
UCLASS()
class ENHANCEDINPUT_API UInputModifierNegate : public UInputModifier
{
	GENERATED_BODY()

public:
	virtual FVector Modify(const FVector& Value) const override { return FVector(bX ? -Value.X : Value.X, bY ? -Value.Y : Value.Y, bZ ? -Value.Z : Value.Z); }

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Settings)
	bool bX = true;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Settings)
	bool bY = true;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Settings)
	bool bZ = true;
};

UENUM()
enum class EInputAxisSwizzle : uint8
{
	YXZ,
	ZYX,
};

/** Swaps X with Y or with Z, so that a button can drive another component of an action. */
UCLASS()
class ENHANCEDINPUT_API UInputModifierSwizzleAxis : public UInputModifier
{
	GENERATED_BODY()

public:
	virtual FVector Modify(const FVector& Value) const override
	{
		return Order == EInputAxisSwizzle::YXZ ? FVector(Value.Y, Value.X, Value.Z) : FVector(Value.Z, Value.Y, Value.X);
	}

	UPROPERTY(EditAnywhere, Category=Settings)
	EInputAxisSwizzle Order = EInputAxisSwizzle::YXZ;
};
