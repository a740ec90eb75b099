#include "Engine/SimpleConstructionScript.h"

#include "Components/SceneComponent.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Engine/SCS_Node.h"
#include "GameFramework/Actor.h"

/** Returns the content base of the class that adds a component of this name, or null. Bases that only change the component do not count. */
static const UClass* FindAddingContentBase(const UClass& Class, FName VariableName)
{
	const UClass* Adding = nullptr;
	for (const UContentClass* Base = Cast<UContentClass>(Class.GetSuperClass()); Base; Base = Cast<UContentClass>(Base->GetSuperClass()))
	{
		if (Base->FindConstructionNode(VariableName))
		{
			Adding = Base;
		}
	}
	return Adding;
}

/** Returns the name of the root component that actors of the class get: the native root, or else the first scene component that content adds. */
static FName FindRootComponentName(const UClass& Class)
{
	const UContentClass* const ContentClass = Cast<UContentClass>(&Class);
	if (!ContentClass)
	{
		const AActor* const Defaults = Cast<AActor>(Class.GetDefaultObject());
		return Defaults && Defaults->GetRootComponent() ? Defaults->GetRootComponent()->GetFName() : FName();
	}

	const FName Inherited = FindRootComponentName(*Class.GetSuperClass());
	const FConstructionNode* const FirstScene = ContentClass->GetConstructionNodes().FindByPredicate(
		[](const FConstructionNode& Node) { return Cast<USceneComponent>(Node.Template) != nullptr; });
	return Inherited.IsNone() && FirstScene ? FirstScene->VariableName : Inherited;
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
	const FName RootName = FindRootComponentName(Class);
	for (const FConstructionNode& Source : Class.GetConstructionNodes())
	{
		UActorComponent* const Template = Cast<UActorComponent>(Source.Template);
		if (!Template || FindAddingContentBase(Class, Source.VariableName))
		{
			continue;
		}
		USCS_Node* const Node = NewObject<USCS_Node>(this);
		Node->ComponentClass = Template->GetClass();
		Node->ComponentTemplate = Template;
		Node->AttachToName = Source.AttachToName;
		Node->InternalVariableName = Source.VariableName;

		// A scene component that names no parent is attached to the root.
		const bool bTakesRoot = Source.ParentName.IsNone() && Template->IsA<USceneComponent>() && Source.VariableName != RootName;
		const FName ParentName = bTakesRoot ? RootName : Source.ParentName;
		if (USCS_Node* const Parent = FindSCSNode(ParentName))
		{
			Parent->ChildNodes.Add(Node);
		}
		else
		{
			const UClass* const ParentOwner = FindAddingContentBase(Class, ParentName);
			Node->ParentComponentOrVariableName = ParentName;
			Node->ParentComponentOwnerClassName = ParentOwner ? ParentOwner->GetFName() : FName();
			Node->bIsParentComponentNative = !ParentName.IsNone() && !ParentOwner;
			RootNodes.Add(Node);
		}
		AllNodes.Add(Node);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(SimpleConstructionScript)
