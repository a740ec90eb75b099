#pragma once

#include "NativeGameplayTags.h"

class APlayerController;
class UWorld;

/** Tags of the gameplay events that drive achievements and statistics. The instigator is the player's controller. */
namespace KRGameplayEventTags
{
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FoundationPlaced ); // The magnitude is a count.
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( ConveyorBeltPlaced ); // The magnitude is in metres.
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PipelinePlaced ); // The magnitude is in metres.
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( RailroadPlaced ); // The magnitude is in metres.
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PlacedPortableMiner );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( HardDriveCollected );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FoliageInstancesRemoved );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( AlternativeRecipeUnlocked );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( SpeedTargetReachedForAchievement );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( LoggedInToSecondaryBackend );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PickedUpBoomboxTape );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FuseSuccessfullyReset );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( SurvivedOn1HPAfterFall );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( TopOfTheWorldEntered );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FloorIsLava );
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( PlayerKnockedOverByVehicle ); // The instigator is the victim.
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( CreatureKnockedOverByVehicle ); // The instigator is the driver.
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( OnBoardingCompleted ); // The instigators are all players.
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FinishedResearchTree ); // The instigators are all players.
	TESSELLARIS_API UE_DECLARE_GAMEPLAY_TAG_EXTERN( FinishedAllResearchTrees ); // The instigators are all players.

	/** Dispatches an event that one player, or nobody, has caused. Does nothing in a world without a game instance. */
	TESSELLARIS_API void Dispatch( const UWorld* world, const FGameplayTag& tag, APlayerController* instigator, int32 magnitude = 0 );

	/** Dispatches one event whose instigators are all players of the world. Does nothing in a world without a game instance. */
	TESSELLARIS_API void DispatchForAllPlayers( const UWorld* world, const FGameplayTag& tag, int32 magnitude = 0 );
}
