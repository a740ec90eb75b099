#pragma once

#include "Containers/Array.h"
#include "Containers/EnumAsByte.h"
#include "UObject/ObjectMacros.h"
#include "RichCurve.generated.h"

/** How a curve is interpolated from one key to the next. */
UENUM()
enum ERichCurveInterpMode : int
{
	RCIM_Linear,
	RCIM_Constant,
	RCIM_Cubic,
	RCIM_None,
};

/** How the tangents of a cubic key are set. */
UENUM()
enum ERichCurveTangentMode : int
{
	RCTM_Auto,
	RCTM_User,
	RCTM_Break, // The arrive and leave tangents may differ.
	RCTM_None,
};

/** How a curve continues before its first and after its last key. */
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

	/** The slopes on both sides of the key, in value per unit of time. */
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

/** A value that changes over time, defined by keys that are sorted by time. Reading is safe on any thread. */
USTRUCT()
struct ENGINE_API FRichCurve
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	TEnumAsByte<ERichCurveExtrapolation> PreInfinityExtrap = RCCE_Constant;

	UPROPERTY(SaveGame)
	TEnumAsByte<ERichCurveExtrapolation> PostInfinityExtrap = RCCE_Constant;

	/** The value of a curve without keys; MAX_flt if it is not set. */
	UPROPERTY(SaveGame)
	float DefaultValue = 3.402823466e+38f;

	UPROPERTY(SaveGame)
	TArray<FRichCurveKey> Keys;

	float Eval(float InTime, float InDefaultValue = 0.f) const;

	/** Inserts a key at its sorted position and returns its index. */
	int32 AddKey(float InTime, float InValue);
	int32 UpdateOrAddKey(float InTime, float InValue, float KeyTimeTolerance = 1.e-4f);
	void SetKeyInterpMode(int32 Index, ERichCurveInterpMode NewInterpMode);
	void SetKeys(const TArray<FRichCurveKey>& InKeys);
	void Reset() { Keys.Empty(); }

	int32 GetNumKeys() const { return Keys.Num(); }
	bool IsEmpty() const { return Keys.Num() == 0; }
	const TArray<FRichCurveKey>& GetConstRefOfKeys() const { return Keys; }
	TArray<FRichCurveKey> GetCopyOfKeys() const { return Keys; }
	/** Gives the smallest and the largest value of the curve, including the values between its keys. */
	void GetValueRange(float& MinValue, float& MaxValue) const;

	/** Computes the tangents of all keys whose tangent mode is automatic. */
	void AutoSetTangents(float Tension = 0.f);

	bool operator==(const FRichCurve& Other) const = default;

private:
	float EvalBetween(const FRichCurveKey& From, const FRichCurveKey& To, float InTime) const;
	/** Maps a time outside the keys to the equivalent time within them, and gives the offset to add to the value there. */
	float Fold(float InTime, float& OutValueOffset) const;
};

/** A curve of content that is only read, in a compact form. The stand-in keeps the keys as they are. */
USTRUCT()
struct ENGINE_API FCompressedRichCurve : public FRichCurve
{
	GENERATED_BODY()

	FCompressedRichCurve() { PreInfinityExtrap = PostInfinityExtrap = RCCE_None; }
};
