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

	/** With each component between 0 and 1. */
	FLinearColor GetClampedLinearColorValue(float InTime) const { return GetLinearColorValue(InTime).GetClamped(); }

	void GetTimeRange(float& MinTime, float& MaxTime) const override;
	void GetValueRange(float& MinValue, float& MaxValue) const override;
	void PostLoad() override;

	/** A curve without alpha keys is opaque. */
	static FLinearColor Evaluate(const FRichCurve (&Curves)[4], float InTime);
};

/** Curves of its own, or those of an asset. */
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
