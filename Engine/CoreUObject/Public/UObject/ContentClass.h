#pragma once

#include "Containers/Array.h"
#include "Templates/Function.h"
#include "UObject/Class.h"
#include "ContentClass.generated.h"

/** A component that content adds to the objects of a class: its template, its name, and the component that it is attached to. */
USTRUCT()
struct COREUOBJECT_API FConstructionNode
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UObject> Template;

	UPROPERTY()
	FName VariableName;

	/** The name of another node, or of a component that the constructor creates; None for the root. */
	UPROPERTY()
	FName ParentName;

	/** The socket of the parent to attach to. */
	UPROPERTY()
	FName AttachToName;
};

/** A class made from content data. Its values, components and event implementations are applied on top of its native base class. */
UCLASS()
class COREUOBJECT_API UContentClass : public UClass
{
	GENERATED_BODY()

public:
	/** Returns this class's own nodes, without those of a content base class. A parent always comes before its children. */
	const TArray<FConstructionNode>& GetConstructionNodes() const { return ConstructionNodes; }
	const FConstructionNode* FindConstructionNode(FName VariableName) const;
	UObject* FindArchetype(const UClass* ArchetypeClass, FName ArchetypeName) const override;

protected:
	UObject* CreateDefaultObject() override;

	/** Called once, when the class has all its construction nodes. */
	virtual void PostConstructionNodesAdded() {}

private:
	UPROPERTY()
	TArray<FConstructionNode> ConstructionNodes;

	friend class FContentClassBuilder;
};

/**
 * Builds a content class step by step: first the functions, then the components, then the default values.
 *
 *     FContentClassBuilder Builder(CreatePackage(TEXT("/Game/Smelter")), TEXT("Smelter_C"), AFactory::StaticClass());
 *     Builder.AddFunction(TEXT("CanProduce"), TEXT("/Script/SampleContent.SmelterEvents:CanProduce"), Error);
 *     UContentClass* Class = Builder.Finish([&](UObject* Defaults) { ... });
 */
class COREUOBJECT_API FContentClassBuilder
{
public:
	/** @param MetaClass the class of the new class object: UContentClass or a subclass of it. */
	FContentClassBuilder(UObject* Outer, FName Name, UClass* Parent, UClass* MetaClass = UContentClass::StaticClass());

	UContentClass* GetClass() const { return Class; }

	/**
	 * Implements an event of the parent class. The body is a static native function that takes the object followed by the event's parameters, and has
	 * the event's return type. Returns false, with the reason in OutError, if the event or the body is missing or their signatures do not match.
	 */
	bool AddFunction(FName EventName, const FString& BodyPath, FString& OutError);

	/** Adds a component. Creates its template inside the class and returns it, so that its values can be set. Returns null if the name is taken. */
	UObject* AddConstructionNode(FName VariableName, UClass* PartClass, FName ParentName = FName(), FName AttachToName = FName());

	/**
	 * Overrides a component that a content base class adds. Creates and returns its template, which the caller gives the base's values and then its
	 * own. Returns null if no base class adds such a component.
	 */
	UObject* OverrideConstructionNode(FName VariableName);

	/** Declares that the class implements an interface with its content functions. */
	void AddInterface(UClass* Interface);

	/** Completes the class. ApplyDefaults sets the content's values on the default object, when that is first asked for. */
	UContentClass* Finish(TFunction<void(UObject* DefaultObject)> ApplyDefaults = nullptr);

private:
	UContentClass* Class;
};
