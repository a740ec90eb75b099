#pragma once

#include "Curves/CurveBase.h"
#include "Curves/RichCurve.h"
#include "Math/Color.h"
#include "CurveLinearColor.generated.h"

/** A colour over time: a curve each for red, green, blue and alpha. */
UCLASS(BlueprintType)
class ENGINE_API UCurveLinearColor : public UCurveBase
{
	GENERATED_BODY()

public:
	UPROPERTY()
	FRichCurve FloatCurves[4];

	UFUNCTION(BlueprintCallable)
	FLinearColor GetLinearColorValue(float InTime) const;

	void GetValueRange(float& MinValue, float& MaxValue) const override;
	void PostLoad() override;

	/** Evaluates the four curves at a time. Without alpha keys, the colour is opaque. */
	static FLinearColor Evaluate(const FRichCurve (&Curves)[4], float InTime);
};

/** A colour curve that is either stored inline or taken from a curve asset. */
USTRUCT(BlueprintType)
struct ENGINE_API FRuntimeCurveLinearColor
{
	GENERATED_BODY()

	UPROPERTY()
	FRichCurve ColorCurves[4];

	UPROPERTY(EditAnywhere)
	TObjectPtr<UCurveLinearColor> ExternalCurve;

	FLinearColor GetLinearColorValue(float InTime) const
	{
		return UCurveLinearColor::Evaluate(ExternalCurve ? ExternalCurve->FloatCurves : ColorCurves, InTime);
	}
};
