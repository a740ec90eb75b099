/*
 * Defines the gameplay tags for notable moments in play and sends events that carry them to the
 * gameplay events subsystem. The two dispatch functions differ only in whether they name one
 * player or all of them. Both go through one helper, which finds the subsystem by way of the
 * world's game instance.
 */
#include "KRGameplayEventTags.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "GameplayEventsSubsystem.h"

namespace KRGameplayEventTags
{
	// The macro defines the C++ variable and registers the tag under the given string. Renaming
	// the variable affects code only, while a changed string cuts off assets and settings that use
	// the old one. Apart from the last, the tags lie below Stats.Gameplay, so a match against that
	// parent covers them together.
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
	UE_DEFINE_GAMEPLAY_TAG( SurvivedOn1HPAfterFall, "Stats.Gameplay.SurvivedOn1HPAfterFall" )
	UE_DEFINE_GAMEPLAY_TAG( TopOfTheWorldEntered, "Stats.Gameplay.TopOfTheWorldEntered" )
	UE_DEFINE_GAMEPLAY_TAG( PlayerKnockedOverByVehicle, "Stats.Gameplay.PlayerKnockedOverByVehicle" )
	UE_DEFINE_GAMEPLAY_TAG( CreatureKnockedOverByVehicle, "Stats.Gameplay.CreatureKnockedOverByVehicle" )
	UE_DEFINE_GAMEPLAY_TAG( FloorIsLava, "Stats.Gameplay.FloorIsLava" )
	UE_DEFINE_GAMEPLAY_TAG( OnBoardingCompleted, "Stats.Gameplay.OnBoardingCompleted" )
	UE_DEFINE_GAMEPLAY_TAG( FinishedResearchTree, "Stats.Gameplay.FinishedResearchTree" )
	UE_DEFINE_GAMEPLAY_TAG( FinishedAllResearchTrees, "Stats.Gameplay.FinishedAllResearchTrees" )
	UE_DEFINE_GAMEPLAY_TAG( LoggedInToSecondaryBackend, "Online.User.LoggedInToSecondaryBackend" )
}

static void DispatchEvent( const UWorld* world, const FGameplayEvent& event )
{
	const UGameInstance* const GameInstance = world->GetGameInstance();
	// Without a game instance or subsystem the event is dropped and not kept for later. The world
	// itself must not be null.
	if( UGameplayEventsSubsystem* const Events = GameInstance ? GameInstance->GetSubsystem<UGameplayEventsSubsystem>() : nullptr )
	{
		Events->DispatchGameplayEvent( event );
	}
}

void KRGameplayEventTags::Dispatch( const UWorld* world, const FGameplayTag& tag, APlayerController* instigator, int32 magnitude )
{
	DispatchEvent( world, FGameplayEvent( tag, instigator, magnitude ) );
}

// Sends one event that lists all players, not one event for each. With 3 players and magnitude 5,
// a listener is called once with 5.
void KRGameplayEventTags::DispatchForAllPlayers( const UWorld* world, const FGameplayTag& tag, int32 magnitude )
{
	TArray<APlayerController*> Players;
	// On the server this covers every player in the world. A client knows only its own
	// controllers, so the event would name the local players alone.
	for( auto Controller = world->GetPlayerControllerIterator(); Controller; ++Controller )
	{
		Players.Add( Controller->Get() );
	}
	DispatchEvent( world, FGameplayEvent( tag, Players, magnitude ) );
}
