/*
 * Turns a foot contact in an animation into a footstep effect on the character that owns the mesh,
 * passing on the foot index and whether to play a sound.
 */
#include "Character/KRAnimNotify_FootDown.h"

#include "Character/KRCharacterBase.h"
#include "Components/SkeletalMeshComponent.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimNotify_FootDown )

void UKRAnimNotify_FootDown::Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference )
{
	Super::Notify( meshComp, animation, eventReference );
	// The templated GetOwner casts, so a missing owner and one of another class both end in the
	// log branch.
	if( AKRCharacterBase* const Character = meshComp->GetOwner<AKRCharacterBase>() )
	{
		Character->PlayFootstepEffect( mFootIndex, mPlaySound );
	}
	else
	{
		UE_LOG( LogGame, Verbose, TEXT( "KRAnimNotify_FootDown: Trying to play footstep for actor (%s) which doesn't inherit from KRCharacterBase" ),
			*GetFullNameSafe( meshComp->GetOwner() ) );
	}
}

FString UKRAnimNotify_FootDown::GetNotifyName_Implementation() const { return FString::Printf( TEXT( "Foot %i down" ), mFootIndex ); }
