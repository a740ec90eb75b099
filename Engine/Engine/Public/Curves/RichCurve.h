#pragma once

#include "Containers/Array.h"
#include "Containers/EnumAsByte.h"
#include "UObject/ObjectMacros.h"
#include "RichCurve.generated.h"

/** How a curve runs from a key to the next. */
UENUM()
enum ERichCurveInterpMode : int
{
	RCIM_Linear,
	RCIM_Constant,
	RCIM_Cubic,
	RCIM_None,
};

/** Who sets the tangents of a cubic key. */
UENUM()
enum ERichCurveTangentMode : int
{
	RCTM_Auto,
	RCTM_User,
	RCTM_Break, // the two sides may differ
	RCTM_None,
};

/** What holds before the first and behind the last key. */
UENUM()
enum ERichCurveExtrapolation : int
{
	RCCE_Cycle,
	RCCE_CycleWithOffset,
	RCCE_Oscillate,
	RCCE_Linear,
	RCCE_Constant,
	RCCE_None,
};

USTRUCT()
struct ENGINE_API FRichCurveKey
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	TEnumAsByte<ERichCurveInterpMode> InterpMode = RCIM_Linear;

	UPROPERTY(SaveGame)
	TEnumAsByte<ERichCurveTangentMode> TangentMode = RCTM_Auto;

	UPROPERTY(SaveGame)
	float Time = 0.f;

	UPROPERTY(SaveGame)
	float Value = 0.f;

	/** Slopes on both sides, in value for a unit of time. */
	UPROPERTY(SaveGame)
	float ArriveTangent = 0.f;

	UPROPERTY(SaveGame)
	float LeaveTangent = 0.f;

	FRichCurveKey() = default;
	FRichCurveKey(float InTime, float InValue)
		: Time(InTime)
		, Value(InValue)
	{}
	FRichCurveKey(float InTime, float InValue, float InArriveTangent, float InLeaveTangent, ERichCurveInterpMode InInterpMode)
		: InterpMode(InInterpMode)
		, Time(InTime)
		, Value(InValue)
		, ArriveTangent(InArriveTangent)
		, LeaveTangent(InLeaveTangent)
	{}
	bool operator==(const FRichCurveKey& Other) const = default;
};

/** A number that changes over time, given by keys in the order of time. Reading is safe on any thread. */
USTRUCT()
struct ENGINE_API FRichCurve
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	TEnumAsByte<ERichCurveExtrapolation> PreInfinityExtrap = RCCE_Constant;

	UPROPERTY(SaveGame)
	TEnumAsByte<ERichCurveExtrapolation> PostInfinityExtrap = RCCE_Constant;

	/** Value of a curve without keys; MAX_flt if it has none. */
	UPROPERTY(SaveGame)
	float DefaultValue = 3.402823466e+38f;

	UPROPERTY(SaveGame)
	TArray<FRichCurveKey> Keys;

	float Eval(float InTime, float InDefaultValue = 0.f) const;

	/** Puts a key in its place, and returns its index. */
	int32 AddKey(float InTime, float InValue);
	int32 UpdateOrAddKey(float InTime, float InValue, float KeyTimeTolerance = 1.e-4f);
	void SetKeyInterpMode(int32 Index, ERichCurveInterpMode NewInterpMode);
	void SetKeys(const TArray<FRichCurveKey>& InKeys);
	void Reset() { Keys.Empty(); }

	int32 GetNumKeys() const { return Keys.Num(); }
	bool HasAnyData() const { return Keys.Num() > 0 || DefaultValue < 3.402823466e+38f; }
	bool IsEmpty() const { return Keys.Num() == 0; }
	const TArray<FRichCurveKey>& GetConstRefOfKeys() const { return Keys; }
	TArray<FRichCurveKey> GetCopyOfKeys() const { return Keys; }
	const FRichCurveKey& GetFirstKey() const { return Keys[0]; }
	const FRichCurveKey& GetLastKey() const { return Keys.Last(); }
	void GetTimeRange(float& MinTime, float& MaxTime) const;
	/** Of the curve between its keys, not only of the keys. */
	void GetValueRange(float& MinValue, float& MaxValue) const;

	/** Sets the tangents of all keys that leave them to the curve. */
	void AutoSetTangents(float Tension = 0.f);

	bool operator==(const FRichCurve& Other) const = default;

private:
	float EvalBetween(const FRichCurveKey& From, const FRichCurveKey& To, float InTime) const;
	/** The time within the keys that stands for one outside of them, and what to add to the value there. */
	float Fold(float InTime, float& OutValueOffset) const;
};
