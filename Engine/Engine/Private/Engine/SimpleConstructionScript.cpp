#include "Engine/SimpleConstructionScript.h"

#include "Components/ActorComponent.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Engine/SCS_Node.h"

/** Returns whether a content base of the class adds a component of this name. */
static bool IsAddedByContentBase(const UClass& Class, FName VariableName)
{
	for (const UContentClass* Base = Cast<UContentClass>(Class.GetSuperClass()); Base; Base = Cast<UContentClass>(Base->GetSuperClass()))
	{
		if (Base->FindConstructionNode(VariableName))
		{
			return true;
		}
	}
	return false;
}

USCS_Node* USimpleConstructionScript::FindSCSNode(FName InName) const
{
	USCS_Node* const* Found = GetAllNodes().FindByPredicate([InName](const USCS_Node* Node) { return Node->GetVariableName() == InName; });
	return Found ? *Found : nullptr;
}

USCS_Node* USimpleConstructionScript::FindParentNode(USCS_Node* InNode) const
{
	USCS_Node* const* Found = GetAllNodes().FindByPredicate([InNode](const USCS_Node* Node) { return Node->GetChildNodes().Contains(InNode); });
	return Found ? *Found : nullptr;
}

void USimpleConstructionScript::CreateNodes(const UBlueprintGeneratedClass& Class)
{
	for (const FConstructionNode& Source : Class.GetConstructionNodes())
	{
		UActorComponent* const Template = Cast<UActorComponent>(Source.Template);
		if (!Template || IsAddedByContentBase(Class, Source.VariableName))
		{
			continue;
		}
		USCS_Node* const Node = NewObject<USCS_Node>(this);
		Node->ComponentClass = Template->GetClass();
		Node->ComponentTemplate = Template;
		Node->AttachToName = Source.AttachToName;
		Node->InternalVariableName = Source.VariableName;
		if (USCS_Node* const Parent = FindSCSNode(Source.ParentName))
		{
			Parent->ChildNodes.Add(Node);
		}
		else
		{
			Node->ParentComponentOrVariableName = Source.ParentName;
			Node->bIsParentComponentNative = !Source.ParentName.IsNone() && !IsAddedByContentBase(Class, Source.ParentName);
			RootNodes.Add(Node);
		}
		AllNodes.Add(Node);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(SimpleConstructionScript)
