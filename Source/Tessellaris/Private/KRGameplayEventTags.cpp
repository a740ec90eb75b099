#include "KRGameplayEventTags.h"

namespace KRGameplayEventTags
{
	UE_DEFINE_GAMEPLAY_TAG( FoundationPlaced, "Stats.Gameplay.FoundationPlaced" )
	UE_DEFINE_GAMEPLAY_TAG( ConveyorBeltPlaced, "Stats.Gameplay.ConveyorBeltPlaced" )
	UE_DEFINE_GAMEPLAY_TAG( PipelinePlaced, "Stats.Gameplay.PipelinePlaced" )
	UE_DEFINE_GAMEPLAY_TAG( RailroadPlaced, "Stats.Gameplay.RailroadPlaced" )
	UE_DEFINE_GAMEPLAY_TAG( PlacedPortableMiner, "Stats.Gameplay.PlacedPortableMiner" )
	UE_DEFINE_GAMEPLAY_TAG( HardDriveCollected, "Stats.Gameplay.HardDriveCollected" )
	UE_DEFINE_GAMEPLAY_TAG( FoliageInstancesRemoved, "Stats.Gameplay.FoliageInstancesRemoved" )
	UE_DEFINE_GAMEPLAY_TAG( AlternativeRecipeUnlocked, "Stats.Gameplay.AlternativeRecipeUnlocked" )
	UE_DEFINE_GAMEPLAY_TAG( SpeedTargetReachedForAchievement, "Stats.Gameplay.SpeedTargetReachedForAchievement" )
	UE_DEFINE_GAMEPLAY_TAG( PickedUpBoomboxTape, "Stats.Gameplay.PickedUpBoomboxTape" )
	UE_DEFINE_GAMEPLAY_TAG( FuseSuccessfullyReset, "Stats.Gameplay.FuseSuccessfullyReset" )
	UE_DEFINE_GAMEPLAY_TAG( LoggedInToSecondaryBackend, "Online.User.LoggedInToSecondaryBackend" )
}
