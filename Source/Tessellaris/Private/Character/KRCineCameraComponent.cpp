#include "Character/KRCineCameraComponent.h"

#include "Engine/World.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCineCameraComponent )

void UKRCineCameraComponent::StartDelayedDestruction()
{
	constexpr float Delay = 10.f;
	UWorld* const World = GetWorld();
	if( World && !World->GetTimerManager().IsTimerActive( mDestructionTimerHandle ) )
	{
		World->GetTimerManager().SetTimer( mDestructionTimerHandle, FTimerDelegate::CreateWeakLambda( this, [ this ] { DestroyComponent(); } ), Delay, false );
	}
}

void UKRCineCameraComponent::StopDelayedDestruction()
{
	if( UWorld* const World = GetWorld() )
	{
		World->GetTimerManager().ClearTimer( mDestructionTimerHandle );
	}
}
