/*
 * Runs the engine's own notify handling first, then broadcasts the notify and the mesh's owning
 * actor to whatever is bound to the delegate.
 */
#include "Character/KRAnimNotify.h"

#include "Components/SkeletalMeshComponent.h"
#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimNotify )

void UKRAnimNotify::Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference )
{
	check( meshComp );
	Super::Notify( meshComp, animation, eventReference );
	mOnNotifyTriggered.Broadcast( this, meshComp->GetOwner() );
}
