#pragma once

#include "Buildables/KRBuildable.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildableConveyorBase.generated.h"

class AKRConveyorChainActor;

/** An item on a conveyor. */
struct FConveyorBeltItem
{
	FInventoryItem Item;
	/** The distance from the input end. */
	float Offset = 0.f;
};

/** The items on a conveyor, front first. */
struct FConveyorBeltItems
{
	TArray<FConveyorBeltItem> Items;
};

/** A belt or a lift: it carries items from its input port to its output port. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableConveyorBase : public AKRBuildable, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	void GainedSignificance_Implementation() override { mIsSignificant = true; }
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	bool GetIsSignificant() const { return mIsSignificant; }

	// The bits of mConveyorChainFlags, which tell the conveyor's place in its run.
	static constexpr uint8 ChainFlagFirst = 1; // The output end.
	static constexpr uint8 ChainFlagMiddle = 2;
	static constexpr uint8 ChainFlagLast = 4; // The input end.

	AKRBuildableConveyorBase();

	UKRFactoryConnectionComponent* GetConnection0() const { return mConnection0; }
	UKRFactoryConnectionComponent* GetConnection1() const { return mConnection1; }
	float GetLength() const { return mLength; }
	bool GetIsConveyorLift() const { return mIsLift; }

	int32 GetConveyorBucketID() const { return mConveyorBucketID; }
	uint8 GetConveyorChainFlags() const { return mConveyorChainFlags; }
	AKRBuildableConveyorBase* GetNextTickConveyor() const { return mNextConveyor; }
	AKRConveyorChainActor* GetConveyorChainActor() const { return mConveyorChainActor; }
	void SetConveyorChainActor( AKRConveyorChainActor* chainActor ) { mConveyorChainActor = chainActor; }

	// TODO(Conveyors): moving, handing over, saving and replicating the items.

protected:
	friend class AKRBuildableSubsystem;

	/** Whether none of the items moved in the last tick. */
	bool mIsStalled = false;
	/** Whether the factory tick may leave the conveyor out while it is stalled. */
	bool mCanSkipWhenStalled = true;
	/** The seconds for which the conveyor has been left out. */
	float mStalledTime = 0.f;

	float mLength = 0.f;
	FConveyorBeltItems mItems;

	/** The input end. */
	UPROPERTY( VisibleAnywhere, Category = "Conveyor" )
	TObjectPtr<UKRFactoryConnectionComponent> mConnection0;

	/** The output end. */
	UPROPERTY( VisibleAnywhere, Category = "Conveyor" )
	TObjectPtr<UKRFactoryConnectionComponent> mConnection1;

	/** The upstream neighbour in the run. */
	AKRBuildableConveyorBase* mNextConveyor = nullptr;
	uint8 mConveyorChainFlags = 0;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRConveyorChainActor> mConveyorChainActor;

	bool mIsSignificant = false;
	bool mIsLift = false;
	/** The index of the conveyor's run in the buildable subsystem, or -1. */
	int32 mConveyorBucketID = INDEX_NONE;
};
