/*
 * Builds classes at run time on top of a parent class and looks up the component templates they
 * hold. The builder's constructor makes a class with the parent's layout, the Add and Override
 * calls fill it, and Finish links it and hands it out. Interfaces have to be added before
 * functions, because AddFunction also searches the interfaces of the new class for the event. A
 * lookup of an archetype starts at the class itself and climbs to the superclass, so the nearest
 * template wins.
 */
#include "UObject/ContentClass.h"

#include "TypeRegistry.h"
#include "UObject/Package.h"
#include "UObject/UnrealType.h"

const FConstructionNode* UContentClass::FindConstructionNode(FName VariableName) const
{
	// The result points into the array, so it must not be kept across a call that adds a node.
	return ConstructionNodes.FindByPredicate([VariableName](const FConstructionNode& Node) { return Node.VariableName == VariableName; });
}

UObject* UContentClass::FindArchetype(const UClass* ArchetypeClass, FName ArchetypeName) const
{
	const FConstructionNode* Node = FindConstructionNode(ArchetypeName);
	// A template is only an answer if the wanted class is the template's class or derives from it.
	// A node with the right name but an unrelated class is passed over, and the search goes on in
	// the superclass.
	return Node && ArchetypeClass->IsChildOf(Node->Template->GetClass()) ? Node->Template.Get() : GetSuperClass()->FindArchetype(ArchetypeClass, ArchetypeName);
}

UObject* UContentClass::CreateDefaultObject()
{
	UObject* Object = Super::CreateDefaultObject();
	for (const FConstructionNode& Node : ConstructionNodes)
	{
		Node.Template->ConditionalPostLoad(); // code may have set the values of the template, without a load that would call this
	}
	return Object;
}

FContentClassBuilder::FContentClassBuilder(UObject* Outer, FName Name, UClass* Parent, UClass* MetaClass)
{
	Class = NewObject<UContentClass>(Outer, MetaClass, Name, EObjectFlags(RF_Public | RF_Standalone | RF_WasLoaded));
	Class->SetSuperStruct(Parent);
	// No properties are added here, so the list of properties, the size and the alignment of the
	// parent describe objects of the new class as well.
	Class->PropertyLink = Parent->PropertyLink;
	Class->SaveGameLink = Parent->SaveGameLink;
	Class->PropertiesSize = Parent->PropertiesSize;
	Class->MinAlignment = Parent->MinAlignment;
	Class->ClassFlags = CLASS_CompiledFromBlueprint;
}

bool FContentClassBuilder::AddFunction(FName EventName, const FString& BodyPath, FString& OutError)
{
	const UFunction* Event = Class->GetSuperClass()->FindFunctionByName(EventName);
	for (const FImplementedInterface& Interface : Class->Interfaces)
	{
		// The parent class comes first, then the interfaces in the order they were added. The
		// first event found is kept.
		Event = Event ? Event : Interface.Class->FindFunctionByName(EventName);
	}
	if (!Event || !Event->HasAnyFunctionFlags(FUNC_BlueprintEvent))
	{
		OutError = FString::Printf(TEXT("%s has no event %s that content can answer"), *Class->GetSuperClass()->GetName(), *EventName.ToString());
		return false;
	}
	UFunction* Body = static_cast<UFunction*>(StaticFindObject(UFunction::StaticClass(), nullptr, *BodyPath));
	if (!Body || !Body->HasAllFunctionFlags(EFunctionFlags(FUNC_Static | FUNC_Native)))
	{
		OutError = FString::Printf(TEXT("There is no static native function %s"), *BodyPath);
		return false;
	}

	// The body needs the object as its first parameter, followed by the parameters of the event.
	const FObjectProperty* Self = CastField<FObjectProperty>(Body->ChildProperties);
	// The body may take the new class or any class above it, so one function can serve several
	// content classes.
	if (!Self || !Class->IsChildOf(Self->PropertyClass))
	{
		OutError = FString::Printf(TEXT("The first parameter of %s must take a %s"), *BodyPath, *Class->GetSuperClass()->GetName());
		return false;
	}
	const FField* Given = Self->Next;
	const FField* Wanted = Event->ChildProperties;
	// Walks both lists in step and stops at the first difference. They only fit if both end
	// together: for an event with (float) and a body with (Self, float, int32), Wanted is null
	// while Given stands at the int32, which is reported as too much.
	for (; Given && Wanted && static_cast<const FProperty*>(Wanted)->SameType(static_cast<const FProperty*>(Given)); Given = Given->Next, Wanted = Wanted->Next)
	{
	}
	if (Given || Wanted)
	{
		OutError = FString::Printf(TEXT("%s does not fit the event %s: %s"), *BodyPath, *EventName.ToString(),
			Wanted ? *FString::Printf(TEXT("it needs %s %s here"), *static_cast<const FProperty*>(Wanted)->GetCPPType(), *Wanted->GetName())
				   : *FString::Printf(TEXT("%s is too much"), *Given->GetName()));
		return false;
	}

	UFunction* Function = FTypeRegistry::MakeFunction(*Event->Table, Class, EInternalObjectFlags::None);
	Function->ContentBody = Body;
	// Place points at the link to fill and not at an element, so an empty list needs no case of
	// its own.
	UField** Place = &Class->Children;
	while (*Place)
	{
		Place = &(*Place)->Next;
	}
	*Place = Function;
	return true;
}

UObject* FContentClassBuilder::AddConstructionNode(FName VariableName, UClass* PartClass, FName ParentName, FName AttachToName)
{
	if (Class->FindConstructionNode(VariableName) || Class->GetSuperClass()->FindArchetype(PartClass, VariableName))
	{
		return nullptr;
	}
	const FName TemplateName(*(VariableName.ToString() + TEXT("_GEN_VARIABLE")));
	FConstructionNode& Node = Class->ConstructionNodes.AddDefaulted_GetRef();
	// RF_NeedPostLoad stays set until the values are in; CreateDefaultObject relies on it when it
	// calls ConditionalPostLoad.
	Node.Template = NewObject<UObject>(Class, PartClass, TemplateName, EObjectFlags(RF_Public | RF_ArchetypeObject | RF_WasLoaded | RF_NeedPostLoad));
	Node.VariableName = VariableName;
	Node.ParentName = ParentName;
	Node.AttachToName = AttachToName;
	return Node.Template;
}

UObject* FContentClassBuilder::OverrideConstructionNode(FName VariableName)
{
	const UContentClass* Base = Cast<UContentClass>(Class->GetSuperClass());
	// Climbs to the nearest content class that has the node. The cast gives null at the first
	// native class, which ends the search.
	while (Base && !Base->FindConstructionNode(VariableName))
	{
		Base = Cast<UContentClass>(Base->GetSuperClass());
	}
	if (!Base || Class->FindConstructionNode(VariableName))
	{
		return nullptr;
	}
	// The copy keeps the names for the variable, parent and attachment, and only the template is
	// replaced. The new template does not have the values of the base yet; the caller has to copy
	// them.
	FConstructionNode Node = *Base->FindConstructionNode(VariableName);
	Node.Template = NewObject<UObject>(
		Class, Node.Template->GetClass(), Node.Template->GetFName(), EObjectFlags(RF_Public | RF_ArchetypeObject | RF_WasLoaded | RF_NeedPostLoad));
	Class->ConstructionNodes.Add(Node);
	return Node.Template;
}

void FContentClassBuilder::AddInterface(UClass* Interface)
{
	if (!Class->GetSuperClass()->ImplementsInterface(Interface))
	{
		Class->Interfaces.Add({ Interface, 0, true });
	}
}

UContentClass* FContentClassBuilder::Finish(TFunction<void(UObject* DefaultObject)> ApplyDefaults)
{
	FTypeRegistry::LinkClass(Class);
	Class->PostConstructionNodesAdded();
	// The function is stored and not called here, so the values may refer to objects that are made
	// later.
	Class->ApplyContentDefaults = MoveTemp(ApplyDefaults);
	return Class;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(ContentClass)
