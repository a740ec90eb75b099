/*
 * Represents one component of a construction script, and finds the template that applies to it in
 * a given class.
 */
#include "Engine/SCS_Node.h"

#include "Components/ActorComponent.h"
#include "Engine/BlueprintGeneratedClass.h"

UActorComponent* USCS_Node::GetActualComponentTemplate(UBlueprintGeneratedClass* ActualBPGC) const
{
	// A template found through the given class comes before the node's own one.
	UActorComponent* const Actual = ActualBPGC ? Cast<UActorComponent>(ActualBPGC->FindArchetype(ComponentClass, InternalVariableName)) : nullptr;
	return Actual ? Actual : ComponentTemplate.Get();
}

bool USCS_Node::IsEditorOnly() const { return ComponentTemplate && ComponentTemplate->IsEditorOnly(); }

#include UE_INLINE_GENERATED_CPP_BY_NAME(SCS_Node)
