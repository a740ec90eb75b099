/*
 * Times the steps of a drop pod's landing by the length of its level sequence. ScheduleLanding
 * sets three timers on the pod's world, and the first of them leads to AllowSkipping.
 */
#include "TutorialEvents.h"

#include "Blueprint/UserWidget.h"
#include "Buildables/KRBuildableTradingPost.h"
#include "Character/KRCharacterPlayer.h"
#include "LevelSequenceActor.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRStartingPod.h"
#include "Progression/KRTutorialIntroManager.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( TutorialEvents )

/** Lets the player skip the landing, and shows him how. Does nothing on other machines than his. */
static void AllowSkipping( AKRStartingPod& pod )
{
	pod.AllowSkippingOnboarding( true );
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( pod.GetWorld() );
	const AKRCharacterPlayer* const Character = pod.GetOwnerPlayer();
	AKRPlayerController* const Player = Character ? Character->GetController<AKRPlayerController>() : nullptr;
	// A player's controller exists only on the server and on his own machine, so the other clients
	// find none here and show no prompt.
	if( Tutorial && Tutorial->GetCanSkipTutorial() && Player )
	{
		CreateWidget<UUserWidget>( Player, LoadClass<UUserWidget>( nullptr, TEXT( "/Game/Tutorial/SkipPrompt.SkipPrompt_C" ) ) )->AddToViewport();
	}
}

void UTutorialEvents::ScheduleLanding( AKRStartingPod* pod, ALevelSequenceActor* LevelSequenceActor )
{
	const auto CallAfter = [ pod ]( double seconds, const FTimerDelegate& call )
	{
		FTimerHandle Handle;
		// The handle is dropped, so nothing can cancel the call later. The delegates hold the pod
		// weakly instead, and do nothing once it is gone.
		pod->GetWorldTimerManager().SetTimer( Handle, call, static_cast<float>( seconds ), false );
	};
	// A sequence of 20 seconds gives calls after 1, 19 and 19.5 seconds. It must last longer than
	// 1 second, because SetTimer starts no timer for a delay of zero or less.
	const double Duration = LevelSequenceActor->GetSequencePlayer()->GetDuration().AsSeconds();
	CallAfter( 1.0, FTimerDelegate::CreateWeakLambda( pod, [ pod ] { AllowSkipping( *pod ); } ) );
	CallAfter( Duration - 1.0, FTimerDelegate::CreateUObject( pod, &AKRStartingPod::RequestDropPodExit ) );
	CallAfter( Duration - 0.5, FTimerDelegate::CreateUObject( pod, &AKRStartingPod::RequestAllowLookAround ) );
}
