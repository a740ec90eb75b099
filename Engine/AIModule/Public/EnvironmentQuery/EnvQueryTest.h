#pragma once

#include "DataProviders/AIDataProvider.h"
#include "EnvironmentQuery/EnvQueryNode.h"
#include "EnvironmentQuery/Items/EnvQueryItemType.h"
#include "EnvQueryTest.generated.h"

/** Filters and scores the items of a query. */
UCLASS(EditInlineNew, Abstract, meta=(Category="Tests"))
class AIMODULE_API UEnvQueryTest : public UEnvQueryNode
{
	GENERATED_BODY()

public:
	UPROPERTY(EditDefaultsOnly, Category=Test)
	TEnumAsByte<EEnvTestPurpose::Type> TestPurpose = EEnvTestPurpose::FilterAndScore;

	UPROPERTY(EditDefaultsOnly, Category=Filter)
	TEnumAsByte<EEnvTestFilterType::Type> FilterType = EEnvTestFilterType::Range;

	/** The value that a Boolean test expects, for tests that let designers choose it. */
	UPROPERTY(EditDefaultsOnly, Category=Filter)
	FAIDataProviderBoolValue BoolValue;

	/** The factor by which the test counts in an item's score. */
	UPROPERTY(EditDefaultsOnly, Category=Score)
	FAIDataProviderFloatValue ScoringFactor;

	/** Only items of this type are tested. */
	UPROPERTY()
	TSubclassOf<UEnvQueryItemType> ValidItemType;

	UEnvQueryTest();

	virtual void RunTest(FEnvQueryInstance& QueryInstance) const PURE_VIRTUAL(UEnvQueryTest::RunTest, );
	bool GetWorkOnFloatValues() const { return bWorkOnFloatValues; }
	/** Returns the item's actor, or null. */
	AActor* GetItemActor(FEnvQueryInstance& QueryInstance, int32 ItemIndex) const;
	/** Describes what a Boolean test expects, for designers. */
	FText DescribeBoolTestParams(const FString& ConditionDesc) const;

protected:
	/** Chooses between tests of numbers and Boolean ones. The filter type follows. */
	void SetWorkOnFloatValues(bool bWorkOnFloats);

private:
	UPROPERTY()
	bool bWorkOnFloatValues = true;
};
