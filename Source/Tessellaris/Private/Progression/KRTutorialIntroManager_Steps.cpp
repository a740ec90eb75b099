/*
 * Moves players through a sorted list of onboarding steps and works out which inputs are closed
 * meanwhile. CacheOnboardingSteps has to run first, because completing and restoring a step both
 * search the list it fills. Every change of step goes through SetCurrentOnboardingStep, which
 * tells listeners on the next tick. Progress in the older numbered steps waits in mPendingTutorial
 * until RestoreOnboardingStep translates it into a step of the list.
 */
#include "Progression/KRTutorialIntroManager.h"

#include "Debug/KRCheatManager.h"
#include "KRGameplayTags.h"
#include "Player/KRPlayerController.h"
#include "Progression/KROnboardingSettings.h"
#include "TimerManager.h"

namespace
{
	/** Returns the gate of a step of the older tutorial. Each step opens more inputs than the one before it. */
	FDisabledInputGate GetGateOfNumberedStep( EIntroTutorialSteps step )
	{
		FDisabledInputGate Gate;
		// True keeps an input closed. The comparison is strict, so an input opens at the named
		// step itself, not at the one after it.
		Gate.mJump = Gate.mCrouch = Gate.mOpenSearch = Gate.mChat = step < EIntroTutorialSteps::ITS_INTRO;
		Gate.mDismantle = Gate.mUse = Gate.mVehicleRecording = Gate.mEmote = Gate.mPhotoMode = Gate.mFlashLight = step < EIntroTutorialSteps::ITS_DISMANTLE_POD;
		Gate.mOpenCodex = step < EIntroTutorialSteps::ITS_OPEN_CODEX;
		Gate.mInventory = step < EIntroTutorialSteps::ITS_STUN_SPEAR;
		Gate.mResourceScanner = step < EIntroTutorialSteps::ITS_IRON_ORE;
		Gate.mBuildGun = Gate.mHotbar = Gate.mToggleMap = step < EIntroTutorialSteps::ITS_HUB;
		return Gate;
	}
}

void AKRTutorialIntroManager::CacheOnboardingSteps()
{
	TArray<UKROnboardingStep*> Steps = UKROnboardingStep::GetAllOnboardingStepAssets();
	// Sorting an array of pointers compares the steps they point to, and the searches below rely
	// on this order to find the earliest match.
	Steps.StableSort();

	float Index = 0.f;
	for( UKROnboardingStep* const Step : Steps )
	{
		mCachedOnboardingSteps.Add( Step );
		if( !Step->mExcludeFromOnboarding )
		{
			// Excluded steps stay in the list without using up a number: if the second of three is
			// excluded, the others get 0 and 1.
			Step->mIndex = Index++;
		}
	}
	SetCurrentOnboardingStep( Steps.IsEmpty() ? nullptr : Steps[ 0 ] );
}

UKROnboardingStep* AKRTutorialIntroManager::GetOnboardingStepFromTag( FGameplayTag tag ) const
{
	return GetDefault<UKROnboardingSettings>()->mOnboardingStepMapping.FindRef( tag ).Get();
}

bool AKRTutorialIntroManager::IsCurrentStep( FGameplayTag tag ) const
{
	// The null check comes first because an unmapped tag also yields null and would otherwise
	// match when there is no current step.
	return mCurrentOnboardingStep && mCurrentOnboardingStep == GetOnboardingStepFromTag( tag );
}

void AKRTutorialIntroManager::SetCurrentOnboardingStep( UKROnboardingStep* step )
{
	if( step )
	{
		mCurrentOnboardingStep = step;
		// The cheat flag is captured now, since it may have changed by the next tick;
		// BroadcastCurrentStep puts it back for the length of the broadcast.
		GetWorldTimerManager().SetTimerForNextTick( FTimerDelegate::CreateUObject( this, &AKRTutorialIntroManager::BroadcastCurrentStep, GCheatNoMessages ) );
	}
}

void AKRTutorialIntroManager::BroadcastCurrentStep( bool noMessages )
{
	const TGuardValue<bool> NoMessages( GCheatNoMessages, noMessages );
	mOnOnboardingStepUpdated.Broadcast( mCurrentOnboardingStep );
}

void AKRTutorialIntroManager::OnRep_CurrentOnboardingStep() { mOnOnboardingStepUpdated.Broadcast( mCurrentOnboardingStep ); }

void AKRTutorialIntroManager::CompleteOnboardingStep( UKROnboardingStep* completedOnboardingStep )
{
	// Only the current step can be completed, so a late or repeated report of an earlier one
	// cannot move progress.
	if( !completedOnboardingStep || !HasAuthority() || completedOnboardingStep != mCurrentOnboardingStep )
	{
		return;
	}
	// There is only one pod. Once it is gone, nothing could complete the step that dismantles it.
	const UKROnboardingStep* const Obsolete = mDidDismantleDropPod ? GetOnboardingStepFromTag( FKRGameplayTags::OnboardingStep.DismantleDropPod ) : nullptr;
	const auto ComesLater = [ = ]( const UKROnboardingStep* step )
	{ return !step->mExcludeFromOnboarding && step != Obsolete && *completedOnboardingStep < *step; };
	if( const TObjectPtr<UKROnboardingStep>* const Next = mCachedOnboardingSteps.FindByPredicate( ComesLater ) )
	{
		SetCurrentOnboardingStep( Next->Get() );
		if( IsCurrentStep( FKRGameplayTags::OnboardingStep.OnboardingComplete ) )
		{
			CompleteTutorial();
		}
	}
}

void AKRTutorialIntroManager::RestoreOnboardingStep()
{
	const FGameplayTag FinalStep = FKRGameplayTags::OnboardingStep.OnboardingComplete;
	if( mHasCompletedIntroTutorial && !IsCurrentStep( FinalStep ) )
	{
		SetCurrentOnboardingStep( FinalStep );
	}
	else if( !mHasCompletedIntroTutorial && mPendingTutorial != EIntroTutorialSteps::ITS_DEPRECATED )
	{
		// Picks the first step whose older number is at or past the pending one. Steps without an
		// older number cannot be compared and are passed over.
		const auto IsStillDue = [ this ]( const UKROnboardingStep* step )
		{ return step->LegacyID != EIntroTutorialSteps::ITS_DEPRECATED && !step->mExcludeFromOnboarding && step->LegacyID >= mPendingTutorial; };
		if( const TObjectPtr<UKROnboardingStep>* const Step = mCachedOnboardingSteps.FindByPredicate( IsStillDue ) )
		{
			SetCurrentOnboardingStep( Step->Get() );
		}
	}
	// Clearing this makes GetInputGatesFromTutorialLevel read the current step again instead of
	// the numbered table.
	mPendingTutorial = EIntroTutorialSteps::ITS_DEPRECATED;
}

void AKRTutorialIntroManager::UpdateTutorial( EIntroTutorialSteps nextTutorialStep )
{
	// Progress only rises, so reports may arrive in any order.
	if( nextTutorialStep > mPendingTutorial )
	{
		mPendingTutorial = nextTutorialStep;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Input gates

FDisabledInputGate AKRTutorialIntroManager::GetGateOfCurrentStep() const
{
	return mCurrentOnboardingStep ? mCurrentOnboardingStep->mDisabledInputGate : FDisabledInputGate();
}

void AKRTutorialIntroManager::SetInputGatesFromTutorialLevel( AKRPlayerController* playerController )
{
	if( playerController )
	{
		playerController->SetDisabledInputGate( GetGateOfCurrentStep() );
	}
}

FDisabledInputGate AKRTutorialIntroManager::GetInputGatesFromTutorialLevel() const
{
	return mPendingTutorial == EIntroTutorialSteps::ITS_DEPRECATED ? GetGateOfCurrentStep() : GetGateOfNumberedStep( mPendingTutorial );
}
