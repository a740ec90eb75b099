#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UObject/ScriptDelegates.h"
#include "AkGameplayTypes.generated.h"

/** The reasons for a callback. In a callback mask, the bit with this number requests it. */
UENUM(BlueprintType)
enum class EAkCallbackType : uint8
{
	EndOfEvent = 0,
	Marker = 2,
	Duration = 3,
};

/** The scope in which a parameter has a value. */
UENUM(BlueprintType)
enum class ERTPCValueType : uint8
{
	Default,
	Global,
	GameObject,
	PlayingID,
	Unavailable,
};

/** The actions that can be applied to an event that is playing. */
UENUM(BlueprintType)
enum class AkActionOnEventType : uint8
{
	Stop = 0,
};

/** The information that a callback receives about its event. */
UCLASS(BlueprintType)
class AKAUDIO_API UAkCallbackInfo : public UObject
{
	GENERATED_BODY()
};

UCLASS(BlueprintType)
class AKAUDIO_API UAkEventCallbackInfo : public UAkCallbackInfo
{
	GENERATED_BODY()

public:
	UPROPERTY(BlueprintReadOnly, Category=AkCallbackInfo)
	int32 PlayingID = 0;
};

DECLARE_DYNAMIC_DELEGATE_TwoParams(FOnAkPostEventCallback, EAkCallbackType, CallbackType, UAkCallbackInfo*, CallbackInfo);

/** What the metering of a bus measures. */
UENUM(BlueprintType)
enum class EAkMeteringFlags : uint8
{
	None = 0,
	Peak = 1,
	TruePeak = 2,
	RMS = 4,
};

/** One reading of a bus. Values that the receiver has not requested are 0. */
USTRUCT(BlueprintType)
struct FAkBusMeteringInfo
{
	GENERATED_BODY()

	UPROPERTY(BlueprintReadOnly, Category=AkBusMetering)
	float Peak = 0.f;

	UPROPERTY(BlueprintReadOnly, Category=AkBusMetering)
	float TruePeak = 0.f;

	UPROPERTY(BlueprintReadOnly, Category=AkBusMetering)
	float RMS = 0.f;
};

/** Receives the readings of a bus. */
class AKAUDIO_API IAkBusMeteringInterface
{
public:
	virtual ~IAkBusMeteringInterface() = default;
	virtual void OnBusMetering(const FAkBusMeteringInfo& MeteringInfo) = 0;
};
