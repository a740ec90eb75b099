/*
 * Records the name, parameters, switches and events of each game object, and plays nothing. Calls
 * by name are hashed and passed to the overloads that take numbers, so both ways reach the same
 * map entries. Playing ids come from one counter for all game objects, and PostEvent stores no
 * play position for them.
 */
#include "Wwise/API/WwiseSoundEngineAPI.h"

#include "AkAudioDevice.h"
#include "AkAudioType.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AkAudioType)

// 32-bit FNV-1 over the lower-case name: multiply first, then XOR the low byte of the character.
// "A" and "a" both give 0x050C5D7E, and an empty name gives the offset basis.
uint32 UAkAudioType::GetIDFromString(const FString& Name)
{
	constexpr uint32 OffsetBasis = 2166136261u, Prime = 16777619u;
	uint32 Hash = OffsetBasis;
	for (const TCHAR Character : Name.ToLower())
	{
		Hash = (Hash * Prime) ^ static_cast<uint8>(Character);
	}
	return Hash;
}

IWwiseSoundEngineAPI* IWwiseSoundEngineAPI::Get()
{
	FAkAudioDevice* const Device = FAkAudioDevice::Get();
	return Device ? &Device->GetSoundEngine() : nullptr;
}

// A parameter or switch call may have created the entry already. Registering then sets the name
// and keeps the rest.
void IWwiseSoundEngineAPI::RegisterGameObj(AkGameObjectID GameObject, const char* Name) { GameObjects.FindOrAdd(GameObject).Name = FString(Name); }

void IWwiseSoundEngineAPI::SetRTPCValue(
	uint32 Rtpc, float Value, AkGameObjectID GameObject, int32 InterpolationTimeMs, AkCurveInterpolation Curve, bool bBypassInterpolation)
{
	// The value is stored at once; the interpolation arguments have no effect here.
	GameObjects.FindOrAdd(GameObject).Parameters.Add(Rtpc, Value);
}

void IWwiseSoundEngineAPI::SetRTPCValue(
	const char* Rtpc, float Value, AkGameObjectID GameObject, int32 InterpolationTimeMs, AkCurveInterpolation Curve, bool bBypassInterpolation)
{
	SetRTPCValue(UAkAudioType::GetIDFromString(FString(Rtpc)), Value, GameObject, InterpolationTimeMs, Curve, bBypassInterpolation);
}

void IWwiseSoundEngineAPI::SetSwitch(uint32 SwitchGroup, uint32 SwitchState, AkGameObjectID GameObject)
{
	GameObjects.FindOrAdd(GameObject).Switches.Add(SwitchGroup, SwitchState);
}

void IWwiseSoundEngineAPI::SetSwitch(const char* SwitchGroup, const char* SwitchState, AkGameObjectID GameObject)
{
	SetSwitch(UAkAudioType::GetIDFromString(FString(SwitchGroup)), UAkAudioType::GetIDFromString(FString(SwitchState)), GameObject);
}

AKRESULT IWwiseSoundEngineAPI::GetSourcePlayPosition(uint32 PlayingId, int32* Position, bool bExtrapolate) const
{
	// Position is written on failure too, as 0, so it must not be null.
	const int32* const Known = PlayPositions.Find(PlayingId);
	*Position = Known ? *Known : 0;
	return Known ? AK_Success : AK_Fail;
}

int32 IWwiseSoundEngineAPI::PostEvent(FName EventName, AkGameObjectID GameObject)
{
	FGameObject* const Object = GameObjects.Find(GameObject);
	if (!Object)
	{
		return 0;
	}
	Object->PostedEvents.Add(EventName);
	// Incrementing first makes 1 the first id, which leaves 0 free to mean failure.
	return ++LastPlayingId;
}
