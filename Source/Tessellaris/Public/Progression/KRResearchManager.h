#pragma once

#include "KRSubsystem.h"
#include "KRResearchManager.generated.h"

class UKRSchematic;

/** Whether any research is running. */
UENUM( BlueprintType )
enum class EResearchState : uint8
{
	ERS_NotResearching,
	ERS_Researching
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FResearchStateChanged, EResearchState, researchState );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FResearchResultsClaimed, TSubclassOf<UKRSchematic>, schematic );

/** Runs the players' research. */
UCLASS()
class TESSELLARIS_API AKRResearchManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRResearchManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRResearchManager* Get( const UObject* worldContext );

	// TODO(Progression): the research that broadcasts these two.
	UPROPERTY( BlueprintAssignable, Category = "Research" )
	FResearchStateChanged ResearchStateChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Research" )
	FResearchResultsClaimed ResearchResultsClaimedDelegate;
};
