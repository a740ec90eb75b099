/*
 * Wraps one FRichCurve as an asset, and lets a property use either such an asset or its own inline
 * keys. Evaluation and range queries go straight to the rich curve.
 */
#pragma once

#include "Curves/CurveBase.h"
#include "Curves/RichCurve.h"
#include "CurveFloat.generated.h"

UCLASS(BlueprintType)
class ENGINE_API UCurveFloat : public UCurveBase
{
	GENERATED_BODY()

public:
	UPROPERTY()
	FRichCurve FloatCurve;

	UFUNCTION(BlueprintCallable)
	float GetFloatValue(float InTime) const { return FloatCurve.Eval(InTime); }

	void GetValueRange(float& MinValue, float& MaxValue) const override { FloatCurve.GetValueRange(MinValue, MaxValue); }
	void PostLoad() override;
};

/** A float curve that is either stored inline or taken from a curve asset. */
USTRUCT(BlueprintType)
struct ENGINE_API FRuntimeFloatCurve
{
	GENERATED_BODY()

	UPROPERTY()
	FRichCurve EditorCurveData;

	UPROPERTY(EditAnywhere)
	TObjectPtr<UCurveFloat> ExternalCurve;

	/* An assigned asset wins over the inline keys. Writing through this pointer then changes the
	   asset itself, for everything that uses it. */
	FRichCurve* GetRichCurve() { return ExternalCurve ? &ExternalCurve->FloatCurve : &EditorCurveData; }
	const FRichCurve* GetRichCurveConst() const { return ExternalCurve ? &ExternalCurve->FloatCurve : &EditorCurveData; }
};
