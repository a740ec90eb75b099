#pragma once

#include "GameFramework/Actor.h"
#include "KRBoomBoxPlayer.generated.h"

class AKRCharacterPlayer;

/** A portable music player. */
UCLASS()
class TESSELLARIS_API AKRBoomBoxPlayer : public AActor
{
	GENERATED_BODY()

public:
	// TODO(Equipment): its modes, tapes and playback. OnModeChanged arms UpdateOutlineOcclusion for the next tick when the box becomes
	// EquippedVisible, and StartPlayingNoNotify arms a timer that calls SongFinished with the callback type 0 and no information.

	/** Lets the box hide the outlines behind it on its owner's own machine, and on no other. Does nothing without an owner. */
	void UpdateOutlineOcclusion();

	UPROPERTY()
	TObjectPtr<AKRCharacterPlayer> mOwningCharacter;
};
