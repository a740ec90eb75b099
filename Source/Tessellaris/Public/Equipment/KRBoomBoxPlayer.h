#pragma once

#include "GameFramework/Actor.h"
#include "KRDynamicStruct.h"
#include "KRBoomBoxPlayer.generated.h"

class AKRCharacterPlayer;
class AKREquipmentBoomBox;

UENUM( BlueprintType )
enum class EBoomBoxMode : uint8
{
	Undefined,
	EquippedVisible,
	EquippedHidden,
	/** The player has been put down. */
	Static,
};

/** A portable music player. */
UCLASS()
class TESSELLARIS_API AKRBoomBoxPlayer : public AActor
{
	GENERATED_BODY()

public:
	// TODO(Equipment): replicating and saving the mode, the tapes and playback. OnModeChanged arms UpdateOutlineOcclusion for the next tick when the box becomes
	// EquippedVisible, and StartPlayingNoNotify arms a timer that calls SongFinished with the callback type 0 and no information.

	void SetMode( EBoomBoxMode mode ) { mMode = mode; }
	void SetEquipmentActor( AKREquipmentBoomBox* equipment ) { mEquipmentActor = equipment; }
	/** Returns whether the player stands in the world by itself, linked to no equipment. */
	bool IsPutDown() const { return mMode == EBoomBoxMode::Static && !mEquipmentActor; }
	// TODO(Equipment): the tape, the song and the volume. Until the player has those, there is nothing to keep.
	FKRDynamicStruct SaveToItemState() const { return FKRDynamicStruct(); }

	/** Lets the box hide the outlines behind it on its owner's own machine, and on no other. Does nothing without an owner. */
	void UpdateOutlineOcclusion();

	UPROPERTY()
	TObjectPtr<AKRCharacterPlayer> mOwningCharacter;

private:
	UPROPERTY()
	EBoomBoxMode mMode = EBoomBoxMode::Undefined;

	/** The equipment that carries the player, unless it has been put down. */
	UPROPERTY()
	TObjectPtr<AKREquipmentBoomBox> mEquipmentActor;
};
