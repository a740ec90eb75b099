#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "InputActionValue.generated.h"

/** How many components the value of an action has. */
UENUM(BlueprintType)
enum class EInputActionValueType : uint8
{
	Boolean,
	Axis1D,
	Axis2D,
	Axis3D
};

/** The value of an input action. It can be read as any of its types; the components that its own type lacks are zero. */
USTRUCT(BlueprintType)
struct ENHANCEDINPUT_API FInputActionValue
{
	GENERATED_BODY()

	FInputActionValue() = default;
	FInputActionValue(bool bInValue)
		: FInputActionValue(EInputActionValueType::Boolean, FVector(bInValue ? 1.0 : 0.0, 0.0, 0.0))
	{}
	FInputActionValue(float InValue)
		: FInputActionValue(EInputActionValueType::Axis1D, FVector(InValue, 0.0, 0.0))
	{}
	FInputActionValue(const FVector2D& InValue)
		: FInputActionValue(EInputActionValueType::Axis2D, FVector(InValue.X, InValue.Y, 0.0))
	{}
	FInputActionValue(const FVector& InValue)
		: FInputActionValue(EInputActionValueType::Axis3D, InValue)
	{}
	FInputActionValue(EInputActionValueType InValueType, const FVector& InValue)
		: Value(InValue.X, InValueType >= EInputActionValueType::Axis2D ? InValue.Y : 0.0, InValueType == EInputActionValueType::Axis3D ? InValue.Z : 0.0)
		, ValueType(InValueType)
	{}

	/** Returns the value as a bool, float, FVector2D or FVector. */
	template<class T> T Get() const
	{
		if constexpr (std::is_same_v<T, bool>)
		{
			return IsNonZero();
		}
		else if constexpr (std::is_same_v<T, float>)
		{
			return static_cast<float>(Value.X);
		}
		else if constexpr (std::is_same_v<T, FVector2D>)
		{
			return FVector2D(Value.X, Value.Y);
		}
		else
		{
			return Value;
		}
	}

	bool IsNonZero(float Tolerance = UE_KINDA_SMALL_NUMBER) const { return GetMagnitudeSq() >= Tolerance * Tolerance; }
	float GetMagnitudeSq() const { return static_cast<float>(Value.SizeSquared()); }
	float GetMagnitude() const { return static_cast<float>(Value.Size()); }
	EInputActionValueType GetValueType() const { return ValueType; }

private:
	FVector Value = FVector::ZeroVector;
	EInputActionValueType ValueType = EInputActionValueType::Boolean;
};
