#pragma once

#include "Engine/DataAsset.h"
#include "Input/KRDisabledInputGate.h"
#include "KROnboardingStep.generated.h"

/** The numbered steps of the older tutorial. Saves hold these values. */
UENUM( BlueprintType )
enum class EIntroTutorialSteps : uint8
{
	ITS_NONE,
	ITS_INTRO,
	ITS_DISMANTLE_POD,
	ITS_OPEN_CODEX,
	ITS_STUN_SPEAR,
	ITS_IRON_ORE,
	ITS_HUB,
	ITS_HUB_LVL1,
	ITS_HUB_LVL1_5,
	ITS_HUB_LVL2,
	ITS_HUB_LVL3,
	ITS_HUB_LVL4,
	ITS_HUB_LVL5,
	ITS_DONE,
	ITS_DEPRECATED
};

/** One step of the onboarding, which guides the player through the start of a new game. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKROnboardingStep : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	/** Loads all steps, in the order of the asset registry. */
	static TArray<UKROnboardingStep*> GetAllOnboardingStepAssets();

	/** Returns whether this step comes before the other one. */
	bool operator<( const UKROnboardingStep& other ) const { return mPriority < other.mPriority; }

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Onboarding" )
	FText Title;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Onboarding" )
	TArray<FText> Objectives;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Onboarding" )
	TArray<FText> Hints;

	/** The step's place among the sorted steps. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Onboarding" )
	float mIndex = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Onboarding" )
	bool mExcludeFromOnboarding = false;

	/** A step with a smaller priority comes earlier. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Onboarding" )
	float mPriority = 0.f;

	/** The inputs that are disabled during this step. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Onboarding" )
	FDisabledInputGate mDisabledInputGate;

	/** The step of the older tutorial that this one replaces, or ITS_DEPRECATED for none. */
	UPROPERTY( EditDefaultsOnly, Category = "Onboarding" )
	EIntroTutorialSteps LegacyID = EIntroTutorialSteps::ITS_DEPRECATED;
};
