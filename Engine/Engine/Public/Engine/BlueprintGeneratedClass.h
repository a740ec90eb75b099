#pragma once

#include "UObject/ContentClass.h"
#include "BlueprintGeneratedClass.generated.h"

/** The class of all classes that content makes. */
UCLASS()
class ENGINE_API UBlueprintGeneratedClass : public UContentClass
{
	GENERATED_BODY()

public:
	/** The class and its content bases, most derived first. False if one of them is broken. */
	static bool GetGeneratedClassesHierarchy(const UClass* InClass, TArray<const UBlueprintGeneratedClass*>& OutBPGClasses);
};
