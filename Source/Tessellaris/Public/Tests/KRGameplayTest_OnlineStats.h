#pragma once

#include "Tests/KRGameplayTest.h"
#include "KRGameplayTest_OnlineStats.generated.h"

/** Checks that every online statistic of the game can be read from the local user's platform backend. */
UCLASS()
class TESSELLARIS_API UKRGameplayTest_OnlineStats : public UKRGameplayTest
{
	GENERATED_BODY()

protected:
	void OnTestStarted() override;

private:
	/** Adds an error for each name among the outcomes of the queries, and finishes the test. */
	void ReportMissingStats( FName backendName, const TArray<TOptional<FString>>& outcomes );
};
