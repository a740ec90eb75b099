#pragma once

#include "Equipment/KREquipment.h"
#include "Resources/KRResourceNode.h"
#include "ResourceTypes.generated.h"

/** A node without components, which lets a test reach what content would set. */
UCLASS()
class ATestNode : public AKRResourceNode
{
	GENERATED_BODY()

public:
	using AKRResourceNode::mAllowDecal;
	using AKRResourceNode::mDoSpawnParticle;
	using AKRResourceNode::mHighlightParticleSystemComponent;
};

/** A tool with a look-at text of its own. */
UCLASS()
class ATestProspectingTool : public AKREquipment
{
	GENERATED_BODY()

public:
	ATestProspectingTool();
};
