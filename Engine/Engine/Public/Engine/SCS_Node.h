#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "SCS_Node.generated.h"

class UActorComponent;
class UBlueprintGeneratedClass;

/** One component that a content class adds to its actors. */
UCLASS()
class ENGINE_API USCS_Node : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UClass> ComponentClass;

	/** The template with the values of the class that added the node. */
	UPROPERTY()
	TObjectPtr<UActorComponent> ComponentTemplate;

	/** The socket of the parent to which the component is attached. */
	UPROPERTY()
	FName AttachToName;

	/** For a root node, the inherited or native component to which it is attached; none if the node itself is the actor's root. */
	UPROPERTY()
	FName ParentComponentOrVariableName;

	/** The name of the content class that adds that parent; none for a native parent. */
	UPROPERTY()
	FName ParentComponentOwnerClassName;

	UPROPERTY()
	bool bIsParentComponentNative = false;

	UPROPERTY()
	TArray<USCS_Node*> ChildNodes;

	/** Returns the name that the component has on an actor. */
	FName GetVariableName() const { return InternalVariableName; }
	const TArray<USCS_Node*>& GetChildNodes() const { return ChildNodes; }

	/** Returns the template with the values that ActualBPGC, a subclass of the node's class, gives the component. */
	UActorComponent* GetActualComponentTemplate(UBlueprintGeneratedClass* ActualBPGC) const;

	bool IsEditorOnly() const override;

private:
	UPROPERTY()
	FName InternalVariableName;

	friend class USimpleConstructionScript;
};
