#pragma once

#include "Containers/Array.h"
#include "Templates/Function.h"
#include "UObject/Class.h"
#include "ContentClass.generated.h"

/** A part that content adds to the objects of a class: a template, the name it gets, and the part it hangs on. */
USTRUCT()
struct COREUOBJECT_API FConstructionNode
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UObject> Template;

	UPROPERTY()
	FName VariableName;

	/** Another node, or a part that the constructor made; none for the root. */
	UPROPERTY()
	FName ParentName;

	/** A socket of the parent. */
	UPROPERTY()
	FName AttachToName;
};

/** A class made from content data. Its values, parts and answers to events lie over those of its native base. */
UCLASS()
class COREUOBJECT_API UContentClass : public UClass
{
	GENERATED_BODY()

public:
	/** Own nodes; those of a content base come from its class. A parent always stands before its children. */
	const TArray<FConstructionNode>& GetConstructionNodes() const { return ConstructionNodes; }
	const FConstructionNode* FindConstructionNode(FName VariableName) const;
	UObject* FindArchetype(const UClass* ArchetypeClass, FName ArchetypeName) const override;

protected:
	UObject* CreateDefaultObject() override;

private:
	UPROPERTY()
	TArray<FConstructionNode> ConstructionNodes;

	friend class FContentClassBuilder;
};

/**
 * Makes a content class step by step: functions first, then the parts, then the default values.
 *
 *	FContentClassBuilder Builder(CreatePackage(TEXT("/Game/Smelter")), TEXT("Smelter_C"), AFactory::StaticClass());
 *	Builder.AddFunction(TEXT("CanProduce"), TEXT("/Script/SampleContent.SmelterEvents:CanProduce"), Error);
 *	UContentClass* Class = Builder.Finish([&](UObject* Defaults) { ... });
 */
class COREUOBJECT_API FContentClassBuilder
{
public:
	/** MetaClass: UContentClass or a class derived from it. */
	FContentClassBuilder(UObject* Outer, FName Name, UClass* Parent, UClass* MetaClass = UContentClass::StaticClass());

	UContentClass* GetClass() const { return Class; }

	/**
	 * Lets content answer an event of the parent. The body is a static native function that takes the object, then the parameters
	 * of the event, and returns what the event returns. False, with the reason, if the event or the body is missing or does not fit.
	 */
	bool AddFunction(FName EventName, const FString& BodyPath, FString& OutError);

	/** Adds a part. Its template is made here, inside the class, and returned to have its values set. Null if a part of that name exists. */
	UObject* AddConstructionNode(FName VariableName, UClass* PartClass, FName ParentName = FName(), FName AttachToName = FName());

	/**
	 * Lets the class change a part that a content base adds. Its template is made here, to be given the base's values and then its
	 * own. Null if no base adds such a part.
	 */
	UObject* OverrideConstructionNode(FName VariableName);

	/** Says that the class implements an interface by its content functions. */
	void AddInterface(UClass* Interface);

	/** Completes the class. ApplyDefaults sets the content's values on the default object, when that is first asked for. */
	UContentClass* Finish(TFunction<void(UObject* DefaultObject)> ApplyDefaults = nullptr);

private:
	UContentClass* Class;
};
