#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableConveyorAttachment.generated.h"

class AKRBuildableConveyorBelt;
class UKRInventoryComponent;

/** The base of mergers and splitters: a small building that is set into a belt, and buffers one item in each slot between its inputs and outputs. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableConveyorAttachment : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableConveyorAttachment();

	void BeginPlay() override;
	/** Joins the two conveyors at "Input1" and "Output1" again if their ends touch. */
	void Dismantle_Implementation() override;
	bool ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const override;

protected:
	/** Fills mInputs and mOutputs in the order of the numbers in the ports' names. If the class lacks one of the two kinds, both lists stay empty. */
	void CollectPorts();
	/** Adds slots to the buffer if the class gives it fewer than this. */
	void EnsureBufferSlots( int32 numNeeded );
	/** Logs if the ports do not suit a splitter. */
	void WarnAboutSplitterPorts() const;
	/** Makes an output hand out the item in one slot of the buffer. */
	void BindOutputToSlot( int32 index );
	/** Grabs an item from an input into an empty slot. Returns false if the input has none. */
	bool Factory_GrabIntoSlot( UKRFactoryConnectionComponent& input, int32 slot );
	/** Sorts the buffer of a save from before the slots had a fixed meaning. */
	void SortBufferOfOldSave( int32 saveVersion );

	/** Returns a saved index brought into the range from 0 to num - 1. A negative index becomes 0. */
	static int32 WrapIndex( int32 index, int32 num ) { return num > 0 ? FMath::Max( index, 0 ) % num : 0; }

	/** The number of slots in the buffer. */
	UPROPERTY( EditDefaultsOnly, Category = "Attachment" )
	int32 mInventorySize = 9;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mBufferInventory;

	/** The two lists of ports stay empty on clients. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mInputs;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mOutputs;

	/** The number of slots that the buffer had when the attachment began play. */
	int32 mBufferSlotCount = 0;

private:
	void JoinNeighbours();
	void TryMergeBelts( AKRBuildableConveyorBelt& upstream, AKRBuildableConveyorBelt& downstream ) const;
};

/** An attachment that is drawn through instances. It behaves exactly like its base class. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableConveyorAttachmentLightweight : public AKRBuildableConveyorAttachment
{
	GENERATED_BODY()
};
