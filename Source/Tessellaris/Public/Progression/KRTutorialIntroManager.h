#pragma once

#include "Input/KRDisabledInputGate.h"
#include "KRSubsystem.h"
#include "Progression/KROnboardingStep.h"
#include "Save/KRSaveInterface.h"
#include "KRTutorialIntroManager.generated.h"

class AKRCharacterPlayer;
class AKRPlayerController;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnOnboardingStepUpdated, UKROnboardingStep*, step );

/** Leads new players through their first steps. */
UCLASS()
class TESSELLARIS_API AKRTutorialIntroManager : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRTutorialIntroManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTutorialIntroManager* Get( const UObject* worldContext );

	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Marks the tutorial as completed and grants its schematics. Does nothing on a client. */
	void SkipOnboarding();

	/** Returns whether the tutorial is completed or skipped. Until then, every tech tier above 0 is locked. */
	UFUNCTION( BlueprintPure, Category = "Tutorial" )
	bool GetIsTutorialCompleted() const { return mHasCompletedIntroTutorial; }

	// TODO(Progression): lead the new player through the intro.
	void AddPlayer( AKRCharacterPlayer* player ) {}
	// TODO(Progression): disable the inputs that the tutorial has not reached yet.
	void SetInputGatesFromTutorialLevel( AKRPlayerController* playerController ) {}

	/** Returns null while no onboarding step is under way. */
	UKROnboardingStep* GetCurrentOnboardingStep() const { return mCurrentOnboardingStep; }

	UPROPERTY( BlueprintAssignable, Category = "Onboarding" )
	FOnOnboardingStepUpdated mOnOnboardingStepUpdated;

	/** Returns the inputs that the current onboarding step disables; none without a step. */
	// TODO(Progression): there are no onboarding steps yet.
	FDisabledInputGate GetInputGatesFromTutorialLevel() const { return FDisabledInputGate(); }

private:
	// TODO(Progression): the tutorial and its onboarding steps. Until then, only skipping the onboarding sets this.
	UPROPERTY( SaveGame, Replicated )
	bool mHasCompletedIntroTutorial = false;

	// TODO(Progression): set, save and replicate this, and broadcast its changes.
	UPROPERTY()
	TObjectPtr<UKROnboardingStep> mCurrentOnboardingStep;
};
