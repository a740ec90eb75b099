#pragma once

#include "Containers/EnumAsByte.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "KismetMathLibrary.generated.h"

/** How something moves from its start to its end. */
UENUM(BlueprintType)
namespace EEasingFunc
{
	enum Type : int
	{
		Linear,
		Step,
		SinusoidalIn,
		SinusoidalOut,
		SinusoidalInOut,
		EaseIn,
		EaseOut,
		EaseInOut,
		ExpoIn,
		ExpoOut,
		ExpoInOut,
		CircularIn,
		CircularOut,
		CircularInOut,
	};
}

/** Mathematics in the form in which scripts use it. */
UCLASS(meta=(BlueprintThreadSafe, ScriptName="MathLibrary"))
class ENGINE_API UKismetMathLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Between A and B, for an alpha from 0 to 1. The exponent is that of EaseIn, EaseOut and EaseInOut; Step stands still that many times. */
	UFUNCTION(BlueprintPure)
	static double Ease(double A, double B, double Alpha, TEnumAsByte<EEasingFunc::Type> EasingFunc, double BlendExp = 2, int32 Steps = 2);
};
