#pragma once

#include "GameFramework/Actor.h"
#include "KRConveyorChainActor.generated.h"

class AKRBuildableConveyorBase;

/** Simulates a whole run of conveyors. Its subclasses differ in the distance up to which they replicate. */
UCLASS()
class TESSELLARIS_API AKRConveyorChainActor : public AActor
{
	GENERATED_BODY()

public:
	AKRConveyorChainActor();

	/** Sets the output end and the input end of the run, before the spawn is finished. */
	void SetStartAndEndConveyors( AKRBuildableConveyorBase* first, AKRBuildableConveyorBase* last );

	// TODO(Conveyors): the chain holds and moves the items of its run, gives them back when it is reverted, and is saved and replicated.
	virtual void Factory_Tick( float deltaTime ) {}
	void RevertChainActor() { Destroy(); }

private:
	UPROPERTY()
	TObjectPtr<AKRBuildableConveyorBase> mFirstConveyor;

	UPROPERTY()
	TObjectPtr<AKRBuildableConveyorBase> mLastConveyor;
};

UCLASS()
class TESSELLARIS_API AKRConveyorChainActor_RepSizeMedium : public AKRConveyorChainActor
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRConveyorChainActor_RepSizeLarge : public AKRConveyorChainActor
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRConveyorChainActor_RepSizeHuge : public AKRConveyorChainActor
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRConveyorChainActor_RepSizeNoCull : public AKRConveyorChainActor
{
	GENERATED_BODY()
};
