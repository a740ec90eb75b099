#pragma once

#include "KRSubsystem.h"
#include "KRTestManager.generated.h"

/** Runs gameplay tests in a running world. It is spawned only on request. */
UCLASS()
class TESSELLARIS_API AKRTestManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRTestManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTestManager* Get( const UObject* worldContext );

	/** Returns whether the command line or the world's URL asks for gameplay tests. */
	static bool ShouldSpawnForWorld( const UWorld* world );

	void BeginPlay() override;
};
