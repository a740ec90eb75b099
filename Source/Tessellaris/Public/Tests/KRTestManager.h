#pragma once

#include "KRSubsystem.h"
#include "KRTestManager.generated.h"

/** Runs gameplay tests in a living world. There only when asked for. */
UCLASS()
class TESSELLARIS_API AKRTestManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRTestManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTestManager* Get( const UObject* worldContext );

	/** Whether the command line or the world's URL asks for gameplay tests. */
	static bool ShouldSpawnForWorld( const UWorld* world );

	void BeginPlay() override;
};
