#pragma once

#include "KRSubsystem.h"
#include "KRStorySubsystem.generated.h"

/** Tells the story: plays the messages that the players' progress brings. */
UCLASS()
class TESSELLARIS_API AKRStorySubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRStorySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRStorySubsystem* Get( const UObject* worldContext );
};
