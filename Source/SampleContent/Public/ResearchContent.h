#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Progression/KRResearchTree.h"
#include "ResearchContent.generated.h"

class AKRBuildableResearchStation;
class UKRSchematic;

/** A research node that names its schematic in a property. */
UCLASS( Abstract )
class SAMPLECONTENT_API USchematicResearchNode : public UKRResearchTreeNode
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, Category = "Research" )
	TSubclassOf<UKRSchematic> mSchematic;
};

/** The bodies of the events that the research nodes and the study desk answer. */
UCLASS()
class SAMPLECONTENT_API UResearchEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static TSubclassOf<UKRSchematic> GetNodeSchematic( USchematicResearchNode* node );

	/** Lets the desk's research machine show the researched item on the component "Specimen". */
	UFUNCTION()
	static void ConnectSpecimen( AKRBuildableResearchStation* desk );
};
