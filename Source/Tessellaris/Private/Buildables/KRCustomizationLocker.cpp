/*
 * Outlines just the part of the locker that the player looks at, by giving an outline proxy the
 * mesh and world transform of the component in the use state. Nothing is added if that component
 * is not a static mesh or the character has no outline.
 */
#include "Buildables/KRCustomizationLocker.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/StaticMeshComponent.h"
#include "Rendering/KROutlineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCustomizationLocker )

void AKRCustomizationLocker::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	Super::StartIsLookedAt_Implementation( byCharacter, state );

	const UStaticMeshComponent* const LookedAt = Cast<UStaticMeshComponent>( state.UseComponent );
	UKROutlineComponent* const Outline = byCharacter->GetOutline();
	if( UStaticMeshComponent* const Proxy = LookedAt && Outline ? Outline->FindOrAddOutlineProxy( this, TEXT( "Locker" ) ) : nullptr )
	{
		Proxy->SetWorldTransform( LookedAt->GetComponentTransform() );
		Proxy->SetStaticMesh( LookedAt->GetStaticMesh() );
	}
}
