#include "World/KRDropPod.h"

#include "Buildables/KRBuildableWire.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Map/KRScannableSubsystem.h"
#include "Power/KRCircuitConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDropPod )

void AKRDropPod::BeginPlay()
{
	Super::BeginPlay();
	if( AKRScannableSubsystem* const Subsystem = mHasBeenLooted ? AKRScannableSubsystem::Get( GetWorld() ) : nullptr )
	{
		Subsystem->OnDropPodLooted( this );
	}
}
