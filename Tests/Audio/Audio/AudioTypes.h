#pragma once

#include "AkGameplayTypes.h"
#include "Animation/AnimNotifies/AnimNotify.h"
#include "Audio/AudioMeterImpl.h"
#include "Audio/KRVoiceChatAudioMeterSubsystem.h"
#include "HAL/PlatformProcess.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Player/KRPlayerController.h"
#include "World/KRWaterVolume.h"
#include "AudioTypes.generated.h"

/** A meter that hears what a test says. */
class FTestMeter : public AudioMeterImpl
{
public:
	virtual ~FTestMeter() override { ++NumDestroyed; }
	virtual void StartMetering() override { bIsMetering = true; }
	virtual void StopMetering() override { bIsMetering = false; }
	virtual float GetPeak(int32 ProcessSelector, bool bIncludeMicrophone, float DeltaSeconds) override
	{
		/* The count rises before the wait, so a test can tell that a reading has begun while it is
		   still held. */
		++NumPeaks;
		while (bIsHeld)
		{
			FPlatformProcess::Sleep(0.001f);
		}
		return Peak;
	}

	/* These are atomic because a reading can run on another thread while the test changes them. */
	std::atomic<float> Peak = 0.f;
	std::atomic<bool> bIsHeld = false;
	std::atomic<int32> NumPeaks = 0;
	bool bIsMetering = false;
	inline static std::atomic<int32> NumDestroyed = 0;
};

UCLASS()
class ATestMeterSubsystem : public AKRVoiceChatAudioMeterSubsystem
{
	GENERATED_BODY()

public:
	ATestMeterSubsystem()
	{
		PrimaryActorTick.bCanEverTick = true;
		mAudioMeter = MakeShared<FTestMeter>();
	}
	/* The cast is unchecked and holds only while mAudioMeter is the meter made in the constructor. */
	FTestMeter& GetMeter() const { return static_cast<FTestMeter&>(*mAudioMeter); }
};

/** Answers the events of water sounds. */
UCLASS()
class UWaterEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Enter(UKRWaterAudio* Audio, AKRWaterVolume* WaterVolume, FVector EnterLocation, AKRPlayerController* PC) { ++NumEntered; }
	UFUNCTION()
	static void Exit(UKRWaterAudio* Audio, AKRWaterVolume* WaterVolume, FVector ExitLocation, AKRPlayerController* PC) { ++NumExited; }

	inline static int32 NumEntered = 0;
	inline static int32 NumExited = 0;
};

/** Answers the event of an animation notify. */
UCLASS()
class UNotifyEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static bool Receive(UAnimNotify* Notify, USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, const FAnimNotifyEventReference& EventReference)
	{
		++NumReceived;
		return true;
	}

	inline static int32 NumReceived = 0;
};

/** Receives the events of the sound engine. */
UCLASS()
class USoundListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnBusMetering(const FAkBusMeteringInfo& Info) { Peaks.Add(Info.Peak); }

	TArray<float> Peaks;
};
