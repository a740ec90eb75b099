#pragma once

#include "Containers/Map.h"
#include "CoreMinimal.h"
#include "UObject/WeakObjectPtr.h"
#include "Wwise/API/WwiseSoundEngineAPI.h"

class AActor;
class UCanvas;
class IAkBusMeteringInterface;
class UAkAudioEvent;
class UWorld;
enum class EAkMeteringFlags : uint8;
struct FAkBusMeteringInfo;

/** The audio engine. In a process without sound, there is none, and Get returns null. */
class AKAUDIO_API FAkAudioDevice
{
public:
	static FAkAudioDevice* Get() { return Device; }
	/** Sets the device, for processes with sound and their tests. */
	static void SetDevice(FAkAudioDevice* InDevice) { Device = InDevice; }

	/** Lists the components of a world that play something, with their attenuation on request. */
	static void DisplayDebug(const UWorld* World, UCanvas* Canvas, bool bShowAttenuations);

	void StopAllSounds(bool bInShouldStopUISounds = false) { ++NumStops; }
	int32 GetNumStops() const { return NumStops; }

	/** Sets a parameter that sounds follow: those of the sound component at the actor's root or, without an actor, all of them. */
	void SetRTPCValue(const TCHAR* Name, float Value, int32 InterpolationTimeMs, AActor* Actor);
	const TMap<FString, float>& GetGlobalParameters() const { return GlobalParameters; }

	IWwiseSoundEngineAPI& GetSoundEngine() { return SoundEngine; }

	/** Returns whether a listener in the world would hear an event that is posted at a location. All events are audible until a test says otherwise. */
	bool IsEventAudible(const UAkAudioEvent* Event, const FVector& Location, const UWorld* World) const { return bAreEventsAudible; }
	void SetAreEventsAudible(bool bInAreEventsAudible) { bAreEventsAudible = bInAreEventsAudible; }

	/** Sends the readings of a bus to a receiver for as long as its owner lives. A new registration replaces the receiver's earlier one. */
	void RegisterBusMetering(const FString& BusName, EAkMeteringFlags MeteringFlags, UObject* Owner, IAkBusMeteringInterface* MeteringInterface);
	/** Delivers a reading to the receivers of a bus. The shell measures nothing, so it comes from a test. */
	void SendBusMetering(const FString& BusName, const FAkBusMeteringInfo& MeteringInfo) const;

	/** Plays an event once at a place, and returns its playing id. */
	int32 PostEventAtLocation(FName EventName, const FVector& Location, const FRotator& Orientation) { return ++NumLocatedEvents; }
	int32 GetNumLocatedEvents() const { return NumLocatedEvents; }

private:
	static FAkAudioDevice* Device;

	struct FBusMetering
	{
		FString BusName;
		EAkMeteringFlags MeteringFlags;
		FWeakObjectPtr Owner;
		IAkBusMeteringInterface* MeteringInterface;
	};

	IWwiseSoundEngineAPI SoundEngine;
	TArray<FBusMetering> BusMeterings;
	bool bAreEventsAudible = true;
	int32 NumStops = 0;
	int32 NumLocatedEvents = 0;
	TMap<FString, float> GlobalParameters;
};
