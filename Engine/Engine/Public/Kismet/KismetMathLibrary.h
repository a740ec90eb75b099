#pragma once

#include "Containers/EnumAsByte.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "KismetMathLibrary.generated.h"

/** The easing functions, which shape an interpolation from its start to its end. */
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

/** Math functions for scripts. */
UCLASS(meta=(BlueprintThreadSafe, ScriptName="MathLibrary"))
class ENGINE_API UKismetMathLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Interpolates from A to B for an Alpha from 0 to 1. BlendExp is the exponent of EaseIn, EaseOut and EaseInOut; Steps is the step count of Step. */
	UFUNCTION(BlueprintPure)
	static double Ease(double A, double B, double Alpha, TEnumAsByte<EEasingFunc::Type> EasingFunc, double BlendExp = 2, int32 Steps = 2);
};
