#pragma once

#include "NativeGameplayTags.h"

/** Gameplay events that the game sends, with the player's controller as instigator: achievements and statistics follow them. */
namespace KRGameplayEventTags
{
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FoundationPlaced ) // magnitude: number
		TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( ConveyorBeltPlaced ) // metres
		TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PipelinePlaced ) // metres
		TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( RailroadPlaced ) // metres
		TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PlacedPortableMiner ) TESSELLARIS_API
		UE_DECLARE_GAMEPLAY_TAG_EXTERN( HardDriveCollected ) TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FoliageInstancesRemoved ) TESSELLARIS_API
		UE_DECLARE_GAMEPLAY_TAG_EXTERN( AlternativeRecipeUnlocked ) TESSELLARIS_API
		UE_DECLARE_GAMEPLAY_TAG_EXTERN( SpeedTargetReachedForAchievement ) TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( LoggedInToSecondaryBackend )
}
