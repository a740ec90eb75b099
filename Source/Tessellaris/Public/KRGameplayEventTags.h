#pragma once

#include "NativeGameplayTags.h"

/** Tags of the gameplay events that drive achievements and statistics. The instigator is the player's controller. */
namespace KRGameplayEventTags
{
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FoundationPlaced ) // The magnitude is a count.
		TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( ConveyorBeltPlaced ) // The magnitude is in metres.
		TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PipelinePlaced ) // The magnitude is in metres.
		TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( RailroadPlaced ) // The magnitude is in metres.
		TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PlacedPortableMiner ) TESSELLARIS_API
		UE_DECLARE_GAMEPLAY_TAG_EXTERN( HardDriveCollected ) TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FoliageInstancesRemoved ) TESSELLARIS_API
		UE_DECLARE_GAMEPLAY_TAG_EXTERN( AlternativeRecipeUnlocked ) TESSELLARIS_API
		UE_DECLARE_GAMEPLAY_TAG_EXTERN( SpeedTargetReachedForAchievement ) TESSELLARIS_API
		UE_DECLARE_GAMEPLAY_TAG_EXTERN( LoggedInToSecondaryBackend ) TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PickedUpBoomboxTape ) TESSELLARIS_API
		UE_DECLARE_GAMEPLAY_TAG_EXTERN( FuseSuccessfullyReset )
}
