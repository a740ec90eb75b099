#pragma once

#include "KRSubsystem.h"
#include "KRRailroadSubsystem.generated.h"

class AKRTrainScheduler;

/** Looks after tracks, trains and their stations. */
UCLASS()
class TESSELLARIS_API AKRRailroadSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRRailroadSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRRailroadSubsystem* Get( const UObject* worldContext );

	/** Initialises the subsystem. Called once, before play begins. */
	void Init();

private:
	UPROPERTY()
	TObjectPtr<AKRTrainScheduler> mTrainScheduler;
};
