/*
 * Changes the surroundings of the players: foliage, world events, time of day, planets, weather,
 * map, highlighted actors, starting points and gameplay tests. The two foliage cheats with a limit
 * share ForEachFoliage, which works out the number for each component and leaves the removal to a
 * callback. Highlighting keeps its state in mHighlightedActorClasses and redraws itself through a
 * timer for as long as that list has entries. Revealing and hiding the map go from the server to
 * all machines, since each has its map manager to update. Numbers are often tested or clamped
 * before they reach a subsystem.
 */
#include "Atmosphere/KRPlanet.h"
#include "Atmosphere/KRSkySphere.h"
#include "Atmosphere/KRWeatherReaction.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Debug/KRCheatHelpers.h"
#include "Debug/KRCheatManager.h"
#include "DrawDebugHelpers.h"
#include "Engine/HitResult.h"
#include "EngineUtils.h"
#include "GameFramework/PlayerStart.h"
#include "InstancedFoliageActor.h"
#include "Inventory/KRItemPickup.h"
#include "KRFiniteNumbers.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "Map/KRMapManager.h"
#include "Player/KRPlayerController.h"
#include "Tests/KRGameplayTest.h"
#include "Tests/KRTestManager.h"
#include "TimerManager.h"
#include "World/KRDropPod.h"
#include "World/KREventSubsystem.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRGiftRainSpawner.h"
#include "World/KRTimeSubsystem.h"
#include "World/KRWorldEventSubsystem.h"

// ---------------------------------------------------------------------------------------------------------------------
// Foliage

namespace
{
	/** Calls the function for each foliage component of the world that has instances, with the number of instances that a limit lets go. */
	void ForEachFoliage( UWorld* world, int32 maxNumInstances,
		TFunctionRef<void( AKRFoliageRemovalSubsystem& subsystem, UHierarchicalInstancedStaticMeshComponent& component, int32 num )> function )
	{
		// Looked up once, ahead of the walk, so the callback can rely on a reference.
		AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( world );
		if( !Subsystem )
		{
			UE_LOG( LogCheatManager, Log, TEXT( "Didn't find any KRFoliageRemovalSubsystem" ) );
			return;
		}
		for( AInstancedFoliageActor* const FoliageActor : TActorRange<AInstancedFoliageActor>( world ) )
		{
			FoliageActor->ForEachFoliageInfo(
				[ & ]( UFoliageType*, FFoliageInfo& info )
				{
					UHierarchicalInstancedStaticMeshComponent* const Component = info.GetComponent();
					// A foliage type without a component counts as having none, so the callback
					// gets only components with at least one instance.
					const int32 NumInstances = Component ? Component->GetInstanceCount() : 0;
					if( NumInstances > 0 )
					{
						// The limit stops the removal only after two more instances.
						const bool IsLimited = maxNumInstances >= 1 && maxNumInstances < NumInstances - 2;
						// The limit holds for each component, not for the world. Of 10 instances,
						// a limit of 3 lets 5 go. A limit of 8 is not below 10 - 2, so all 10 go.
						// Zero and negative limits also mean all.
						function( *Subsystem, *Component, IsLimited ? maxNumInstances + 2 : NumInstances );
					}
					// Returning true keeps the walk going to the next foliage type.
					return true;
				} );
		}
	}
}

void UKRCheatManager::Server_Foliage_RemoveOneByOne_Implementation( int32 maxNumInstances )
{
	ForEachFoliage( GetWorld(), maxNumInstances,
		[]( AKRFoliageRemovalSubsystem& subsystem, UHierarchicalInstancedStaticMeshComponent& component, int32 num )
		{
			const int32 NumInstances = component.GetInstanceCount();
			// Runs from the last instance downwards, because a removal can change the indices of
			// the instances behind it but not those still to come. With 10 instances and num at 5
			// it removes 9 down to 5. The count is read before the loop, as it falls with each
			// removal.
			for( int32 Index = NumInstances - 1; Index >= NumInstances - num; --Index )
			{
				subsystem.RemoveFoliageInstance( &component, Index );
			}
		} );
}

void UKRCheatManager::Server_Foliage_RemoveInBulk_Implementation( int32 maxNumInstances )
{
	ForEachFoliage( GetWorld(), maxNumInstances,
		[]( AKRFoliageRemovalSubsystem& subsystem, UHierarchicalInstancedStaticMeshComponent& component, int32 num )
		{
			// Takes the instances from the front, 0 to num - 1, where the one-by-one cheat takes
			// them from the end. They go in a single call, so all the indices refer to the
			// component as it is before the removal.
			TArray<int32> Instances;
			for( int32 Index = 0; Index < num; ++Index )
			{
				Instances.Add( Index );
			}
			subsystem.RemoveFoliageInstances( nullptr, &component, Instances, nullptr );
		} );
}

void UKRCheatManager::Server_Foliage_RemoveByTarget_Implementation( float radius )
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	AKRFoliageRemovalSubsystem* const Subsystem = AKRFoliageRemovalSubsystem::Get( GetWorld() );
	FHitResult Hit;
	if( !Character || !Subsystem || !AreNumbersFinite( radius ) || !KRCheats::TraceView( *Character, KRCheats::ViewDistance, ECC_Visibility, Hit ) )
	{
		return;
	}
	TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>> Foliage;
	// Gathers the instances around the point looked at, grouped by component, and removes nothing
	// yet. The removal then needs one call for each component.
	Subsystem->GetFoliageWithinRadius( Hit.Location, radius, Foliage );
	for( const auto& [ Component, Instances ] : Foliage )
	{
		Subsystem->RemoveFoliageInstances( nullptr, Component, Instances, nullptr );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Events

void UKRCheatManager::Server_TriggerRandomWorldEvent_Implementation()
{
	if( AKRWorldEventSubsystem* const Subsystem = AKRWorldEventSubsystem::Get( GetWorld() ) )
	{
		Subsystem->TriggerRandomWorldEvent( false );
	}
}

void UKRCheatManager::Server_SpawnFallingGiftBundle_Implementation()
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	const AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() );
	// Non-null only if the character exists too, so testing Rain below is enough to dereference
	// both.
	AKRGiftRainSpawner* const Rain = Character && Events ? Events->GetRandomActiveGiftRainSpawner() : nullptr;
	FHitResult Hit;
	if( Rain && KRCheats::TraceView( *Character, KRCheats::ViewDistance, ECC_Visibility, Hit ) )
	{
		Rain->SpawnRandomGiftAtLocation( Hit.Location );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Time

void UKRCheatManager::Server_SetTimeOfDay_Implementation( int32 hour, int32 minute )
{
	// The clock takes back one day in each frame. Beyond this limit, days would go by for minutes.
	constexpr float MaxSeconds = 100.f * 24.f * 3600.f;
	// Hour and minute are not limited one by one; only their sum is tested. 13 and 30 give 48600
	// seconds, 25 and 0 are accepted as 90000, and 2 and -30 give 5400. A negative sum is refused.
	const float Seconds = hour * 3600.f + minute * 60.f;
	AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() );
	if( Time && Seconds >= 0.f && Seconds <= MaxSeconds )
	{
		Time->SetDaySeconds( Seconds );
	}
}

int32 UKRCheatManager::SetTimeOfDay_hour_Get()
{
	const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() );
	// The cast cuts off the fraction: 48600 seconds are 13.5 hours and give 13. Without a clock
	// the answer is 0.
	return Time ? int32( Time->GetDaySeconds() / 3600.f ) : 0;
}

int32 UKRCheatManager::SetTimeOfDay_minute_Get()
{
	const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() );
	// Counts the minutes of the whole day, then drops the full hours: 48600 seconds are 810
	// minutes, and 810 % 60 is 30.
	return Time ? int32( Time->GetDaySeconds() / 60.f ) % 60 : 0;
}

void UKRCheatManager::Server_SetTimeSpeedMultiplier_Implementation( float speed )
{
	constexpr float MaxSpeed = 10000.f; // A faster clock would pass whole days in one frame.
	AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() );
	// NaN fails both comparisons and infinity fails the second, so no separate test for finite
	// numbers is needed. Zero is allowed.
	if( Time && speed >= 0.f && speed <= MaxSpeed )
	{
		Time->SetTimeSpeedMultiplier( speed );
	}
}

void UKRCheatManager::Server_SetTimeSpeedMultiplierResetTime_Implementation( int32 resetHour )
{
	if( AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() ) )
	{
		Time->SetTimeSpeedMultiplierResetTime( resetHour );
	}
}

void UKRCheatManager::Server_SetNumberOfDaysSinceLastDeath_Implementation( int32 newNumberOfDaysSinceLastDeath )
{
	if( AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() ) )
	{
		Time->SetNumberOfDaysSinceLastDeath( newNumberOfDaysSinceLastDeath );
	}
}

void UKRCheatManager::Server_SetSlomo_Implementation( float slomo )
{
	AKRPlayerController* const Caller = GetCaller();
	// The number becomes part of a command's text, so NaN and infinity must not get that far. 0.5
	// turns into "slomo 0.500000".
	if( Caller && AreNumbersFinite( slomo ) )
	{
		Caller->ConsoleCommand( FString::Printf( TEXT( "slomo %f" ), slomo ), true );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Planets and weather

void UKRCheatManager::Server_SetPlanetPosition_Implementation( float value )
{
	for( AKRPlanet* const Planet : TActorRange<AKRPlanet>( AreNumbersFinite( value ) ? GetWorld() : nullptr ) )
	{
		// Positions run from 0 to 1, and anything outside ends up at the nearer end.
		Planet->SetPosition( FMath::Clamp( value, 0.f, 1.f ) );
	}
}

// Turns degrees into a fraction of a circle: 90 becomes 0.25. Angles are not wrapped, as the
// called cheat clamps: 450 becomes 1.25 and then 1, and -90 ends at 0.
void UKRCheatManager::Server_SetPlanetPositionDeg_Implementation( int32 value ) { Server_SetPlanetPosition_Implementation( value / 360.f ); }

void UKRCheatManager::Server_SetPlanetMovementEnabled_Implementation( bool enabled )
{
	for( AKRPlanet* const Planet : TActorRange<AKRPlanet>( GetWorld() ) )
	{
		Planet->EnableMovement( enabled );
	}
}

void UKRCheatManager::Server_SetPlanetSpeedMultiplier_Implementation( float multiplier )
{
	for( AKRPlanet* const Planet : TActorRange<AKRPlanet>( AreNumbersFinite( multiplier ) ? GetWorld() : nullptr ) )
	{
		Planet->SetMovementMultiplier( multiplier );
	}
}

void UKRCheatManager::ForceSetWeatherType( TSubclassOf<AKRWeatherReaction> Reaction )
{
	for( AKRSkySphere* const Sky : TActorRange<AKRSkySphere>( GetWorld() ) )
	{
		// The sky is told its weather by index, so the reaction is looked up in the list of that
		// same sky.
		const int32 State = Sky->GetWeatherStates().IndexOfByPredicate(
			[ Reaction ]( const FWeatherChanceEntry& entry ) { return entry.mWeatherBehaviour == Reaction; } );
		if( State != INDEX_NONE )
		{
			Sky->SetWeatherState( State );
			// Stops at the first sky that knows this reaction. If none does, the weather stays as
			// it is.
			return;
		}
	}
}

void UKRCheatManager::LockWeather( bool bState )
{
	for( AKRSkySphere* const Sky : TActorRange<AKRSkySphere>( GetWorld() ) )
	{
		Sky->SetWeatherLocked( bState );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The map, and what is marked in the world

void UKRCheatManager::HighlightPickupable( TSubclassOf<AKRItemPickup> pickupClass ) { ToggleHighlight( pickupClass.Get() ); }

void UKRCheatManager::HighlightCrashSites() { ToggleHighlight( AKRDropPod::StaticClass() ); }

void UKRCheatManager::ToggleHighlight( TSubclassOf<AActor> actorClass )
{
	// Remove returns how many entries it took out. Zero means that the class was not highlighted,
	// so it is added; otherwise the call has just switched it off. A null class changes nothing.
	if( actorClass && mHighlightedActorClasses.Remove( actorClass ) == 0 )
	{
		mHighlightedActorClasses.Add( actorClass );
	}
	Internal_HighlightPickupables();
}

void UKRCheatManager::Internal_HighlightPickupables()
{
	UWorld* const World = GetWorld();
	for( const TSubclassOf<AActor> Class : mHighlightedActorClasses )
	{
		// Includes actors of derived classes.
		for( const AActor* const Actor : TActorRange<AActor>( World, Class ) )
		{
			const AKRDropPod* const Pod = Cast<AKRDropPod>( Actor );
			constexpr double BeamHeight = 10000.0;
			// A line without a lifetime lasts a single frame, which is why this function has to
			// run again in every tick. Only a looted drop pod gets a red beam; everything else is
			// green.
			DrawDebugLine( World, Actor->GetActorLocation(), Actor->GetActorLocation() + FVector( 0.0, 0.0, BeamHeight ),
				Pod && Pod->HasBeenLooted() ? FColor::Red : FColor::Green );
		}
	}

	// Each cheat that changes the list comes here too, and must not start a second series of calls.
	World->GetTimerManager().ClearTimer( mHighlightTimer );
	// With an empty list no new call is scheduled, and the drawing ends by itself.
	if( !mHighlightedActorClasses.IsEmpty() )
	{
		mHighlightTimer = World->GetTimerManager().SetTimerForNextTick( this, &UKRCheatManager::Internal_HighlightPickupables );
	}
}

// The server passes the request on as a multicast, which runs on the server itself and on the
// connected clients.
void UKRCheatManager::Server_Map_Reveal_Implementation() { NetMulticast_Map_Reveal(); }

void UKRCheatManager::NetMulticast_Map_Reveal_Implementation()
{
	if( AKRMapManager* const Map = AKRMapManager::Get( GetWorld() ) )
	{
		Map->RevealMap();
	}
}

void UKRCheatManager::Server_Map_Hide_Implementation() { NetMulticast_Map_Hide(); }

void UKRCheatManager::NetMulticast_Map_Hide_Implementation()
{
	if( AKRMapManager* const Map = AKRMapManager::Get( GetWorld() ) )
	{
		Map->HideMap();
	}
}

void UKRCheatManager::Map_RemoveMarker( int32 index )
{
	if( AKRMapManager* const Map = AKRMapManager::Get( GetWorld() ) )
	{
		TArray<FMapMarker> Markers;
		Map->GetMapMarkers( Markers );
		// The index counts in the list as the map manager returns it now, so it should be taken
		// from a fresh list. Negative and too large numbers are ignored.
		if( Markers.IsValidIndex( index ) )
		{
			Map->RemoveMapMarker( Markers[ index ] );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Starting points and gameplay tests

namespace
{
	/** Returns the tags of the world's player starts, each once. */
	TArray<FName> GetStartingPointTags( const UWorld* world )
	{
		TArray<FName> Tags;
		for( const APlayerStart* const Start : TActorRange<APlayerStart>( world ) )
		{
			// Player starts without a tag share the name "None", which therefore appears at most
			// once.
			Tags.AddUnique( Start->PlayerStartTag );
		}
		return Tags;
	}
}

void UKRCheatManager::ListDebugStartingPoint()
{
	const FString Tags = FString::JoinBy( GetStartingPointTags( GetWorld() ), TEXT( "\n" ), []( FName tag ) { return tag.ToString(); } );
	UE_LOG( LogCheatManager, Log, TEXT( "======== ListDebugStartingPoint ========\n%s" ), *Tags );
}

void UKRCheatManager::SetDebugStartingPoint( FName startingPoint )
{
	UE_LOG( LogCheatManager, Log, TEXT( "SetDebugStartingPoint: %s" ), *startingPoint.ToString() );
	// Only the server has a game mode. On a client the lines above still write to the log, but
	// nothing is set.
	if( AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>() )
	{
		GameMode->SetDebugStartingPoint( startingPoint );
	}
}

void UKRCheatManager::SetRandomDebugStartingPoint()
{
	const TArray<FName> Tags = GetStartingPointTags( GetWorld() );
	// An empty list has no valid index to draw. Otherwise RandHelper returns a number from 0 to
	// one less than the count.
	if( !Tags.IsEmpty() )
	{
		SetDebugStartingPoint( Tags[ FMath::RandHelper( Tags.Num() ) ] );
	}
}

void UKRCheatManager::Server_RunGameplayTest_Implementation( TSubclassOf<UKRGameplayTest> gameplayTest )
{
	if( AKRTestManager* const Manager = AKRTestManager::Get( GetWorld() ) )
	{
		Manager->RunGameplayTest( gameplayTest );
	}
	else if( AKRPlayerController* const Caller = GetCaller() )
	{
		// Answers the player who asked, since the test manager exists only when the game was
		// started with that option. Without a caller the request ends silently.
		Caller->ClientMessage(
			TEXT( "KRTestManager is not initialized. Run a game with -KREnableTestManager or load a World with ?KREnableTestManager option." ) );
	}
}
