#pragma once

#include "Engine/TimerHandle.h"
#include "UObject/Object.h"
#include "KRWorldEventBehavior.generated.h"

class AKRWorldEventActor;
enum class EWorldEventState : uint8;

/** Logic that world events have in common. Each event has its own instances. */
UCLASS( Abstract, Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRWorldEventBehavior : public UObject
{
	GENERATED_BODY()

public:
	/** Called when the event begins play, in whatever state it is. */
	UFUNCTION( BlueprintNativeEvent, Category = "World Event" )
	void Initialize();

	// Called on the server and on clients when the event's state has changed.
	UFUNCTION( BlueprintNativeEvent, Category = "World Event" )
	void OnWorldEventTriggered();
	UFUNCTION( BlueprintNativeEvent, Category = "World Event" )
	void OnWorldEventReset();
	UFUNCTION( BlueprintNativeEvent, Category = "World Event" )
	void OnWorldEventFinished();

	/** Calls the event above that belongs to the state. */
	void NotifyStateChanged( EWorldEventState newState );

	/** Returns the event that the behavior belongs to; null before that event has begun play. */
	UFUNCTION( BlueprintPure, Category = "World Event" )
	AKRWorldEventActor* GetWorldEventActor() const { return mWorldEventActor; }
	void SetWorldEventActor( AKRWorldEventActor* worldEventActor ) { mWorldEventActor = worldEventActor; }

	bool HasAuthority() const;

private:
	UPROPERTY( Transient )
	TObjectPtr<AKRWorldEventActor> mWorldEventActor;
};

/** Runs a timer on the server while the event is active. An event that is loaded active gets the full time again. */
UCLASS( Abstract )
class TESSELLARIS_API UKRWorldEventBehavior_Timer : public UKRWorldEventBehavior
{
	GENERATED_BODY()

public:
	void Initialize_Implementation() override;
	void OnWorldEventTriggered_Implementation() override { StartTimer(); }
	void OnWorldEventReset_Implementation() override { StopTimer(); }
	void OnWorldEventFinished_Implementation() override { StopTimer(); }

	/** Starts the timer, or restarts it. */
	UFUNCTION( BlueprintCallable, Category = "World Event" )
	void StartTimer();
	UFUNCTION( BlueprintCallable, Category = "World Event" )
	void StopTimer();

	UFUNCTION( BlueprintNativeEvent, Category = "World Event" )
	void OnTimerTriggered();

private:
	/** Seconds. With 0 or less, the timer never runs. */
	UPROPERTY( EditAnywhere, Category = "World Event" )
	float mDuration = 5.f;

	FTimerHandle mTimerHandle;
};

/** Finishes the event when its time is over. */
UCLASS()
class TESSELLARIS_API UKRWorldEventBehavior_FinishAfterDuration : public UKRWorldEventBehavior_Timer
{
	GENERATED_BODY()

public:
	void OnTimerTriggered_Implementation() override;
};
