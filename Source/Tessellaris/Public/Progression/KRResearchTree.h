#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRResearchTree.generated.h"

UENUM( BlueprintType )
enum class EResearchTreeStatus : uint8
{
	ERTS_Locked,
	ERTS_Unlocked,
	ERTS_StartedResearch,
	ERTS_FinishedAllResearch,
};

/** A tree of research nodes. Each tree is a content class. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRResearchTree : public UObject
{
	GENERATED_BODY()

	// TODO(Progression): the nodes, the dependencies and GetResearchTreeStatus.
};
