#pragma once

#include "Containers/Map.h"
#include "CoreMinimal.h"

class AActor;

/** The audio engine. A process without sound has none: Get gives null. */
class AKAUDIO_API FAkAudioDevice
{
public:
	static FAkAudioDevice* Get() { return Device; }
	/** For processes that play, and tests of them. */
	static void SetDevice(FAkAudioDevice* InDevice) { Device = InDevice; }

	void StopAllSounds(bool bInShouldStopUISounds = false) { ++NumStops; }
	int32 GetNumStops() const { return NumStops; }

	/** Sets a parameter that sounds follow: all of them when no actor is given. */
	void SetRTPCValue(const TCHAR* Name, float Value, int32 InterpolationTimeMs, AActor* Actor) { GlobalParameters.Add(Name, Value); }
	const TMap<FString, float>& GetGlobalParameters() const { return GlobalParameters; }

	struct FLocatedEvent
	{
		FName EventName;
		FVector Location;
		FRotator Orientation;
	};

	/** Plays an event once at a place, and returns its playing id. */
	int32 PostEventAtLocation(FName EventName, const FVector& Location, const FRotator& Orientation)
	{
		LastLocatedEvent = { EventName, Location, Orientation };
		return ++NumLocatedEvents;
	}
	int32 GetNumLocatedEvents() const { return NumLocatedEvents; }
	const FLocatedEvent& GetLastLocatedEvent() const { return LastLocatedEvent; }

private:
	static FAkAudioDevice* Device;

	int32 NumStops = 0;
	int32 NumLocatedEvents = 0;
	FLocatedEvent LastLocatedEvent;
	TMap<FString, float> GlobalParameters;
};
