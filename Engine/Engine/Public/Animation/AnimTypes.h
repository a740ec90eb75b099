#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"
#include "AnimTypes.generated.h"

class UAnimNotify;
class UAnimNotifyState;

/** A notify at a time of an animation, or a notify state that begins there. */
USTRUCT(BlueprintType)
struct ENGINE_API FAnimNotifyEvent
{
	GENERATED_BODY()

	/** In seconds from the start of the animation. */
	UPROPERTY(EditAnywhere, Category=AnimNotifyEvent)
	float TriggerTime = 0.f;

	UPROPERTY(EditAnywhere, Instanced, Category=AnimNotifyEvent)
	TObjectPtr<UAnimNotify> Notify;

	UPROPERTY(EditAnywhere, Instanced, Category=AnimNotifyEvent)
	TObjectPtr<UAnimNotifyState> NotifyStateClass;

	/** The length of the notify state, in seconds. */
	UPROPERTY(EditAnywhere, Category=AnimNotifyEvent)
	float Duration = 0.f;

	UPROPERTY(EditAnywhere, Category=AnimNotifyEvent)
	bool bTriggerOnDedicatedServer = true;

	float GetDuration() const { return Duration; }
};

/** Tells a notify which event of its animation has triggered it. */
USTRUCT(BlueprintType)
struct ENGINE_API FAnimNotifyEventReference
{
	GENERATED_BODY()

	FAnimNotifyEventReference() = default;
	explicit FAnimNotifyEventReference(const FAnimNotifyEvent* InNotify)
		: Notify(InNotify)
	{}

private:
	const FAnimNotifyEvent* Notify = nullptr;
};
