#pragma once

#include "Representation/KRActorRepresentation.h"
#include "KRResourceNodeRepresentation.generated.h"

class AKRResourceNodeBase;

/** The record of a revealed resource node. Each machine makes its own. */
UCLASS()
class TESSELLARIS_API UKRResourceNodeRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	// TODO(Representation): clusters, the occupied look, and the texts and effects of the map and the compass.
	/** Binds the record to a node, and copies its place and the compass texture of its resource. */
	void SetupResourceNodeRepresentation( AKRResourceNodeBase* resourceNode );

	UFUNCTION( BlueprintPure, Category = "Representation" )
	AKRResourceNodeBase* GetResourceNode() const { return mResourceNode; }

private:
	UPROPERTY()
	TObjectPtr<AKRResourceNodeBase> mResourceNode;
};
