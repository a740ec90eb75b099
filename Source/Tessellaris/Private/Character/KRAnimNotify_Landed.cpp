/*
 * Plays the landing effects of the character that owns the mesh when an animation reaches this
 * notify, and logs a warning for other owners.
 */
#include "Character/KRAnimNotify_Landed.h"

#include "Character/KRCharacterBase.h"
#include "Components/SkeletalMeshComponent.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimNotify_Landed )

void UKRAnimNotify_Landed::Notify( USkeletalMeshComponent* meshComp, UAnimSequenceBase* animation, const FAnimNotifyEventReference& eventReference )
{
	Super::Notify( meshComp, animation, eventReference );
	// The cast yields null for a missing owner too, which is why the log below names it through
	// GetFullNameSafe.
	if( AKRCharacterBase* const Character = meshComp->GetOwner<AKRCharacterBase>() )
	{
		Character->PlayLandEffects();
	}
	else
	{
		UE_LOG( LogGame, Warning, TEXT( "UKRAnimNotify_Landed: Trying to play land effect on actor actor (%s) that doesn't inherit from KRCharacterBase" ),
			*GetFullNameSafe( meshComp->GetOwner() ) );
	}
}

FString UKRAnimNotify_Landed::GetNotifyName_Implementation() const { return TEXT( "Play Land effects" ); }
