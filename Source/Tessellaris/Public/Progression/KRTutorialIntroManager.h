#pragma once

#include "KRSubsystem.h"
#include "KRTutorialIntroManager.generated.h"

/** Leads new players through their first steps. */
UCLASS()
class TESSELLARIS_API AKRTutorialIntroManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRTutorialIntroManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTutorialIntroManager* Get( const UObject* worldContext );
};
