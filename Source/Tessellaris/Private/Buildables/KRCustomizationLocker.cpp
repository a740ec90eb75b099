#include "Buildables/KRCustomizationLocker.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/StaticMeshComponent.h"
#include "Rendering/KROutlineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCustomizationLocker)

void AKRCustomizationLocker::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	Super::StartIsLookedAt_Implementation( byCharacter, state );

	// TODO(Rendering): if the player looks at a static mesh, move the outline proxy "Locker" to that component and give it the component's mesh.
}
