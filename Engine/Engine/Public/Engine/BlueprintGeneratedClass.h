#pragma once

#include "UObject/ContentClass.h"
#include "BlueprintGeneratedClass.generated.h"

class USimpleConstructionScript;

/** The class of every class that is defined by content. */
UCLASS()
class ENGINE_API UBlueprintGeneratedClass : public UContentClass
{
	GENERATED_BODY()

public:
	/** Collects the class and its content base classes, most derived first. Always returns true. */
	static bool GetGeneratedClassesHierarchy(const UClass* InClass, TArray<const UBlueprintGeneratedClass*>& OutBPGClasses);

	/** The components that this class adds; null if it neither adds nor changes any. */
	UPROPERTY()
	TObjectPtr<USimpleConstructionScript> SimpleConstructionScript;

protected:
	void PostConstructionNodesAdded() override;
};
