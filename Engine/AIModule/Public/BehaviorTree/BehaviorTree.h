#pragma once

#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "BehaviorTree.generated.h"

class UBTTaskNode;
class UBlackboardData;

/** The asset that describes what an AI does. The stand-in has no tree of nodes: one native task is the whole body, and starts again when it ends. */
UCLASS(BlueprintType)
class AIMODULE_API UBehaviorTree : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=BehaviorTree)
	TSubclassOf<UBTTaskNode> BodyClass;

	UPROPERTY(EditAnywhere, Category=BehaviorTree)
	TObjectPtr<UBlackboardData> BlackboardAsset;
};
