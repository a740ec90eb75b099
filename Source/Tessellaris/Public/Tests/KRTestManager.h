#pragma once

#include "KRSubsystem.h"
#include "Templates/SubclassOf.h"
#include "KRTestManager.generated.h"

class UKRGameplayTest;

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

	/** Starts a test, and returns it; null if the class is none that can be run. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Gameplay Test" )
	UKRGameplayTest* RunGameplayTest( TSubclassOf<UKRGameplayTest> gameplayTest );

private:
	// TODO(Tests): ticking the tests, logging their results, and removing those that have ended.
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRGameplayTest>> mActiveGameplayTests;
};
