#include "TutorialEvents.h"

#include "Buildables/KRBuildableTradingPost.h"
#include "LevelSequenceActor.h"
#include "Progression/KRStartingPod.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( TutorialEvents )

void UTutorialEvents::ScheduleLanding( AKRStartingPod* pod, ALevelSequenceActor* LevelSequenceActor )
{
	const auto CallAfter = [ pod ]( double seconds, const FTimerDelegate& call )
	{
		FTimerHandle Handle;
		pod->GetWorldTimerManager().SetTimer( Handle, call, static_cast<float>( seconds ), false );
	};
	const double Duration = LevelSequenceActor->GetSequencePlayer()->GetDuration().AsSeconds();
	CallAfter( 1.0, FTimerDelegate::CreateUObject( pod, &AKRStartingPod::AllowSkippingOnboarding, true ) );
	CallAfter( Duration - 1.0, FTimerDelegate::CreateUObject( pod, &AKRStartingPod::RequestDropPodExit ) );
	CallAfter( Duration - 0.5, FTimerDelegate::CreateUObject( pod, &AKRStartingPod::RequestAllowLookAround ) );
}
