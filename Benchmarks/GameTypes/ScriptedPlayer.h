#pragma once

#include "CoreMinimal.h"
#include "UObject/WeakObjectPtrTemplates.h"

class AActor;
class AKRBuildGun;
class AKRCharacterPlayer;
class APlayerController;

/**
 * Makes the server calls that the client of a busy player would send. He walks in a circle and looks around with his gun in hand. He builds a
 * foundation, a smelter, a mast, a wire, a belt and a pipe, one every five seconds, dismantles them at the same pace, and begins again.
 */
class FScriptedPlayer
{
public:
	enum class EDeed
	{
		None,
		Built,
		Dismantled,
	};

	static constexpr int32 FramesPerDeed = 150;

	/** Stands the player of a bot in the middle of an empty floor of five by five foundations. His script begins after NumIdleFrames. */
	FScriptedPlayer(APlayerController& InController, const FVector& InFloorCentre, int32 NumIdleFrames);

	/** Makes the calls of one frame. Ends the process if the server refuses one, because the figures would then mean nothing. */
	EDeed Tick(float DeltaSeconds);

private:
	void Walk(float DeltaSeconds, const FRotator& View);
	void Build(TArray<TWeakObjectPtr<AActor>>& OutBuilt) const;
	void Dismantle(const TArray<TWeakObjectPtr<AActor>>& Actors) const;

	APlayerController* Controller;
	AKRCharacterPlayer* Character;
	AKRBuildGun* Gun;
	FVector FloorCentre;
	/** The frame of the script; negative until it begins. */
	int32 Frame;
	/** The actors that each job has left standing. */
	TArray<TArray<TWeakObjectPtr<AActor>>> BuiltByJob;
};
