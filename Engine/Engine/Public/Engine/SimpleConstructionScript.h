#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "SimpleConstructionScript.generated.h"

class UBlueprintGeneratedClass;
class USCS_Node;

/** The tree of components that one content class adds. Components of its base classes are in the scripts of those classes. */
UCLASS()
class ENGINE_API USimpleConstructionScript : public UObject
{
	GENERATED_BODY()

public:
	/** Returns every node, each parent before its children. */
	const TArray<USCS_Node*>& GetAllNodes() const { return AllNodes; }
	/** Returns the nodes whose parent is not a node of this script. */
	const TArray<USCS_Node*>& GetRootNodes() const { return RootNodes; }

	USCS_Node* FindSCSNode(FName InName) const;
	USCS_Node* FindParentNode(USCS_Node* InNode) const;

private:
	/** Creates a node for each component that the class adds. */
	void CreateNodes(const UBlueprintGeneratedClass& Class);

	UPROPERTY()
	TArray<USCS_Node*> RootNodes;

	UPROPERTY()
	TArray<USCS_Node*> AllNodes;

	friend class UBlueprintGeneratedClass;
};
