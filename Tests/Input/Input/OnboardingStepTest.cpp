// The steps of the onboarding, which say what inputs a new player may not use yet.

#include "InputFixture.h"

#include "AssetRegistry/AssetRegistryModule.h"
#include "Progression/KROnboardingStep.h"

using FOnboardingSteps = FInputFixture;

TEST_F(FOnboardingSteps, AreFoundInTheRegistryAndSortByPriority)
{
	IAssetRegistry::GetChecked().ScanPathsSynchronous({ TEXT("/InputTests/") }, true);
	TArray<UKROnboardingStep*> Steps = UKROnboardingStep::GetAllOnboardingStepAssets();
	Steps.RemoveAll([](const UKROnboardingStep* Step) { return !Step->GetPathName().StartsWith(TEXT("/InputTests/")); });
	Steps.Sort();

	FCallRecord Names;
	for (const UKROnboardingStep* Step : Steps)
	{
		Names.Add(Step->GetName());
	}
	ASSERT_EQ(Names.Take(), TEXT("Step_Land Step_Mine Step_Build"));
	EXPECT_TRUE(Steps[0]->mDisabledInputGate.mHotbar && !Steps[0]->mDisabledInputGate.mJump);
}
