#pragma once

#include "Containers/Map.h"
#include "CoreMinimal.h"

using AkGameObjectID = uint64;

/** Stands for all game objects. */
inline constexpr AkGameObjectID AK_INVALID_GAME_OBJECT = ~AkGameObjectID(0);

/** How a parameter approaches its new value. */
enum AkCurveInterpolation
{
	AkCurveInterpolation_Linear = 4,
};

/** Whether a call to the sound engine has worked. */
enum AKRESULT
{
	AK_Success = 1,
	AK_Fail = 2,
};

/**
 * What the audio device plays on: game objects that callers register under numbers of their own.
 * This is a shell: it makes no sound, and keeps what each game object was given.
 */
class AKAUDIO_API IWwiseSoundEngineAPI
{
public:
	/** Returns null in a process without sound. */
	static IWwiseSoundEngineAPI* Get();

	void RegisterGameObj(AkGameObjectID GameObject, const char* Name);
	void UnregisterGameObj(AkGameObjectID GameObject) { GameObjects.Remove(GameObject); }

	/** Sets a parameter by its number or by its name. */
	void SetRTPCValue(uint32 Rtpc, float Value, AkGameObjectID GameObject, int32 InterpolationTimeMs, AkCurveInterpolation Curve, bool bBypassInterpolation);
	void SetRTPCValue(
		const char* Rtpc, float Value, AkGameObjectID GameObject, int32 InterpolationTimeMs, AkCurveInterpolation Curve, bool bBypassInterpolation);

	/** Sets a switch by the numbers or by the names of its group and its state. */
	void SetSwitch(uint32 SwitchGroup, uint32 SwitchState, AkGameObjectID GameObject);
	void SetSwitch(const char* SwitchGroup, const char* SwitchState, AkGameObjectID GameObject);

	struct FGameObject
	{
		FString Name;
		TMap<uint32, float> Parameters;
		TMap<uint32, uint32> Switches;
		TArray<FName> PostedEvents;
	};

	/** Returns null for a game object that was never given anything, or was unregistered. */
	const FGameObject* FindGameObject(AkGameObjectID GameObject) const { return GameObjects.Find(GameObject); }

	/**
	 * Tells how many milliseconds of a sound have been played. Fails if the playing id is unknown.
	 * The shell plays nothing, so every position comes from a test.
	 */
	AKRESULT GetSourcePlayPosition(uint32 PlayingId, int32* Position, bool bExtrapolate = true) const;
	void SetSourcePlayPosition(uint32 PlayingId, int32 Position) { PlayPositions.Add(PlayingId, Position); }

	/** Plays an event on a registered game object, and returns the playing id; 0 if the object is not registered. */
	int32 PostEvent(FName EventName, AkGameObjectID GameObject);

private:
	TMap<AkGameObjectID, FGameObject> GameObjects;
	TMap<uint32, int32> PlayPositions;
	int32 LastPlayingId = 0;
};
