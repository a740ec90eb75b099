/*
 * Cleans up saved worlds, updates the online session and presence, writes reports to the log and
 * measures performance. The purges first gather their actors, then log the total, and destroy only
 * at the end, so that the world is not changed while it is being walked. The client purge starts
 * on the caller's machine, which knows its local character, and goes on at the server. The reports
 * only read the world and write to the log. Where a game mode, manager or player is missing, the
 * cheat that needs it does nothing or leaves that part out.
 */
#include "Buildables/KRBuildableFactory.h"
#include "Buildables/KRBuildableFactoryBuilding.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRDeathMarker.h"
#include "Debug/KRCheatHelpers.h"
#include "Debug/KRCheatManager.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/GameState.h"
#include "GameFramework/PlayerState.h"
#include "HAL/PlatformProcess.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "Map/KRBeacon.h"
#include "Online/KRGameSessionOnline.h"
#include "Particles/ParticleEmitter.h"
#include "Particles/ParticleLODLevel.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Particles/TypeData/ParticleModuleTypeDataGpu.h"
#include "Player/KRLocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KRSignificanceManager.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Settings/KRGameUserSettings.h"
#include "UObject/UObjectIterator.h"
#include "WheeledVehicles/KRVehicle.h"

// ---------------------------------------------------------------------------------------------------------------------
// Cleaning up a save

void UKRCheatManager::PurgeInactiveClientsFromSave( bool fetchInventories )
{
	AKRCharacterPlayer* Receiver = nullptr;
	// The search runs on the machine of the caller, because a character is locally controlled only
	// there. If none is found, the server gets null: it then still purges, but fetches no items.
	for( AKRCharacterPlayer* const Character : TActorRange<AKRCharacterPlayer>( GetWorld() ) )
	{
		if( Character->IsLocallyControlled() )
		{
			Receiver = Character;
			break;
		}
	}
	Server_PurgeInactiveClientsFromSave( Receiver, fetchInventories );
}

namespace
{
	/** Moves all items of the bodies to a character. What he cannot carry falls to the ground around him. */
	void FetchInventories( const TArray<AKRCharacterPlayer*>& bodies, AKRCharacterPlayer& receiver )
	{
		TArray<FInventoryStack> Stacks;
		for( const AKRCharacterPlayer* const Body : bodies )
		{
			for( UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>( Body ) )
			{
				Inventory->GetInventoryStacks( Stacks );
				// Emptying the inventory once its stacks are read keeps the same items from
				// existing both in the body and in the list.
				Inventory->Empty();
			}
		}
		UKRInventoryLibrary::ConsolidateInventoryItems( Stacks );
		UE_LOG( LogCheatManager, Log, TEXT( "%i stacks fetched." ), Stacks.Num() );

		// Runs backwards because RemoveAt shifts the later entries down. With three stacks,
		// removing index 1 moves the old index 2 there, and that one has already been tried. A
		// forward loop would skip a stack after each removal.
		for( int32 Index = Stacks.Num() - 1; Index >= 0; --Index )
		{
			if( receiver.GetInventory()->HasEnoughSpaceForStack( Stacks[ Index ] ) )
			{
				receiver.GetInventory()->AddStack( Stacks[ Index ] );
				Stacks.RemoveAt( Index );
			}
		}
		UE_LOG( LogCheatManager, Log, TEXT( "%i stacks could not be added to server inventory and is put on the ground." ), Stacks.Num() );
		constexpr float DropRadius = 800.f;
		TArray<AKRItemPickup_Spawnable*> Drops;
		// Stacks now holds just what did not fit, since each stack that was added has left the
		// list.
		AKRItemPickup_Spawnable::CreateItemDropsInCylinder( receiver.GetWorld(), Stacks, receiver.GetActorLocation(), DropRadius, { &receiver }, Drops );
	}
}

void UKRCheatManager::Server_PurgeInactiveClientsFromSave_Implementation( AKRCharacterPlayer* characterToReceiveInventories, bool fetchInventories )
{
	// The pointer arrives with the remote call, so it counts only if it is a valid actor of this
	// world. Otherwise it is treated as null, which turns off the fetching but not the purge.
	AKRCharacterPlayer* const Receiver = IsInWorld( characterToReceiveInventories ) ? characterToReceiveInventories : nullptr;
	TArray<AKRCharacterPlayer*> Bodies;
	for( AKRCharacterPlayer* const Character : TActorRange<AKRCharacterPlayer>( GetWorld() ) )
	{
		// The receiver is spared even if nobody controls him at this moment. He would otherwise be
		// emptied into himself and then destroyed.
		if( Character != Receiver && KRCheats::IsAbandoned( *Character ) )
		{
			UE_LOG( LogCheatManager, Log, TEXT( "Inactive client found: %s" ), *Character->GetName() );
			Bodies.Add( Character );
		}
		else
		{
			UE_LOG( LogCheatManager, Log, TEXT( "Skipping active client: %s" ), *Character->GetName() );
		}
	}
	// Must happen before the loop that destroys the bodies, because their inventories go with
	// them.
	if( Receiver && fetchInventories )
	{
		FetchInventories( Bodies, *Receiver );
	}
	UE_LOG( LogCheatManager, Log, TEXT( "%i inactive client characters purged." ), Bodies.Num() );
	for( AKRCharacterPlayer* const Body : Bodies )
	{
		// Has to come before Destroy, while the body is still a valid driver that can leave the
		// vehicle in the normal way.
		KRCheats::TakeOutOfVehicle( *Body );
		Body->Destroy();
	}
}

void UKRCheatManager::Server_PurgeAllBeaconsFromSave_Implementation()
{
	// The beacons are gathered first, so no actor is destroyed while the range still iterates over
	// the world. The purge of death markers below works alike.
	TArray<AActor*> Beacons;
	for( AKRBeacon* const Beacon : TActorRange<AKRBeacon>( GetWorld() ) )
	{
		UE_LOG( LogCheatManager, Log, TEXT( "Beacon found: %s" ), *Beacon->GetName() );
		Beacons.Add( Beacon );
	}
	UE_LOG( LogCheatManager, Log, TEXT( "%i beacons purged." ), Beacons.Num() );
	for( AActor* const Beacon : Beacons )
	{
		Beacon->Destroy();
	}
}

void UKRCheatManager::Server_PurgeDeathMarkersFromSave_Implementation()
{
	TArray<AActor*> Markers;
	// Walks every kind of actor and not just AKRDeathMarker, because the test by name must also
	// see actors of other classes. An actor that passes both tests is still added once.
	for( AActor* const Actor : TActorRange<AActor>( GetWorld() ) )
	{
		// Content may also make markers that do not derive from the native class. They are known by their name.
		if( Actor->IsA<AKRDeathMarker>() || Actor->GetName().StartsWith( TEXT( "BP_DeathMarker" ), ESearchCase::CaseSensitive ) )
		{
			UE_LOG( LogCheatManager, Log, TEXT( "Marker found: %s" ), *Actor->GetName() );
			Markers.Add( Actor );
		}
	}
	UE_LOG( LogCheatManager, Log, TEXT( "%i markers purged." ), Markers.Num() );
	for( AActor* const Marker : Markers )
	{
		Marker->Destroy();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The online session

void UKRCheatManager::Online_UpdateGameSession()
{
	// Clients have no game mode, so there this ends up null and the cheat does nothing. The same
	// holds on a server whose session is not an AKRGameSessionOnline.
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	if( AKRGameSessionOnline* const Session = GameMode ? Cast<AKRGameSessionOnline>( GameMode->GameSession ) : nullptr )
	{
		Session->UpdateGameSession();
	}
}

void UKRCheatManager::Online_TriggerPresenceUpdate()
{
	const AKRPlayerController* const Caller = GetCaller();
	// On a server, the Player of a remote player's controller is a net connection and not a local
	// player. The cast then gives null, so presence is updated only on the player's own machine.
	if( UKRLocalPlayer* const LocalPlayer = Caller ? Cast<UKRLocalPlayer>( Caller->Player ) : nullptr )
	{
		LocalPlayer->UpdatePresence();
	}
}

void UKRCheatManager::Online_DumpConnectionString()
{
	// The online service of this build gives no such values.
	UE_LOG( LogTemp, Log, TEXT( "Userid: %s, SessionId: %s\nConenctionString: EOS.%s%s" ), TEXT( "" ), TEXT( "" ), TEXT( "" ), TEXT( "" ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Reports

void UKRCheatManager::DumpComponentCounts()
{
	struct FClassCount
	{
		int32 NumBuilt = 0;
		// Starts at the largest value so that the first actor sets it. For actors with 12 and then
		// 8 components, the minimum goes from 12 to 8, the maximum stays 12 and the total becomes
		// 20.
		int32 MinComponents = MAX_int32;
		int32 MaxComponents = 0;
		int32 NumComponents = 0;
	};
	TMap<FString, FClassCount> Classes;
	int32 NumFactories = 0, NumVehicles = 0, NumCosmetics = 0;
	const auto Count = [ & ]( const AActor& actor )
	{
		// IsA gives a bool, which adds 1 or 0. These three counters feed the summary, while the
		// map below feeds the table.
		NumFactories += actor.IsA<AKRBuildableFactory>();
		NumVehicles += actor.IsA<AKRVehicle>();
		NumCosmetics += actor.IsA<AKRBuildableFactoryBuilding>();
		const int32 NumComponents = actor.GetComponents().Num();
		// The key is the class name without its path, so two classes of the same name in different
		// packages share a row.
		FClassCount& Class = Classes.FindOrAdd( actor.GetClass()->GetName() );
		++Class.NumBuilt;
		Class.MinComponents = FMath::Min( Class.MinComponents, NumComponents );
		Class.MaxComponents = FMath::Max( Class.MaxComponents, NumComponents );
		Class.NumComponents += NumComponents;
	};

	TArray<AActor*> FactoryActors;
	if( const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Buildables->DebugGetFactoryActors( FactoryActors );
	}
	for( const AActor* const Actor : FactoryActors )
	{
		// The list may hold null or destroyed entries and actors that are not buildables, and
		// these are passed over.
		if( IsValid( Actor ) && Actor->IsA<AKRBuildable>() )
		{
			Count( *Actor );
		}
	}
	for( const AKRVehicle* const Vehicle : TActorRange<AKRVehicle>( GetWorld() ) )
	{
		Count( *Vehicle );
	}
	// Puts the classes with the most components in total first. Many small actors can therefore
	// outrank a large one: 100 actors with 5 components make 500 and come before 3 actors with 40,
	// which make 120.
	Classes.ValueStableSort( []( const FClassCount& left, const FClassCount& right ) { return left.NumComponents > right.NumComponents; } );

	FString Report = TEXT( "=========================== Component Stats ========================\n" );
	Report += FString::Printf( TEXT( "Actors Built: %i\n" ), NumFactories + NumVehicles + NumCosmetics );
	Report += FString::Printf( TEXT( "Factories Built: %i\nVehicles Built: %i\nCosmetics Built: %i\n" ), NumFactories, NumVehicles, NumCosmetics );
	Report += TEXT( "----------------------------- Begin CSV-----------------------------\n" );
	Report += TEXT( "Buildable, Built, Components Min, Components Max, Total Components\n" );
	for( const auto& [ Name, Class ] : Classes )
	{
		Report += FString::Printf( TEXT( "%s, %i, %i, %i, %i\n" ), *Name, Class.NumBuilt, Class.MinComponents, Class.MaxComponents, Class.NumComponents );
	}
	Report += TEXT( "----------------------------- End CSV -----------------------------\n" );
	UE_LOG( LogGame, Log, TEXT( "%s" ), *Report );
}

// Counts the replicated actors that are awake, by class and with the largest number first. Awake
// actors are the ones that the server keeps considering for replication, so the top rows show
// where dormancy could save the most.
void UKRCheatManager::DumpNonDormantActors()
{
	TMap<const UClass*, int32> Classes;
	for( const AActor* const Actor : TActorRange<AActor>( GetWorld() ) )
	{
		if( Actor->GetIsReplicated() && Actor->NetDormancy == DORM_Awake )
		{
			// A class that is met for the first time starts at 0, so this makes it 1.
			++Classes.FindOrAdd( Actor->GetClass() );
		}
	}
	Classes.ValueStableSort( []( int32 left, int32 right ) { return left > right; } );
	for( const auto& [ Class, NumActors ] : Classes )
	{
		UE_LOG( LogCheatManager, Log, TEXT( "%s: %i" ), *Class->GetName(), NumActors );
	}
}

void UKRCheatManager::DumpActiveGPUParticles()
{
	// One GPU type module in one level of detail of one emitter is enough. Null entries in the
	// arrays and a null system count as no.
	const auto RunsOnGPU = []( const UParticleSystem* system )
	{
		return system
			&& system->Emitters.ContainsByPredicate(
				[]( const UParticleEmitter* emitter )
				{
					return emitter
						&& emitter->LODLevels.ContainsByPredicate(
							[]( const UParticleLODLevel* level ) { return level && Cast<UParticleModuleTypeDataGpu>( level->TypeDataModule ); } );
				} );
	};
	UE_LOG( LogCheatManager, Log, TEXT( "ActiveParticles with GPU:emitters" ) );
	for( TObjectIterator<UParticleSystemComponent> Component; Component; ++Component )
	{
		// The iterator finds components of all worlds in the process, such as those of other play
		// sessions in the editor, so the world must match. The test of GetWorld for null keeps
		// components without a world from matching a missing one. RunsOnGPU also rejects a null
		// template, which the log line below relies on.
		if( GetWorld() && Component->GetWorld() == GetWorld() && Component->IsActive() && RunsOnGPU( Component->Template ) )
		{
			UE_LOG( LogCheatManager, Log, TEXT( "[%s]: (%s)" ), *Component->Template->GetFullName(), *Component->GetFullName() );
		}
	}
}

void UKRCheatManager::DumpPlayerStates()
{
	// Serves both lists, as the active and the inactive states are kept in arrays of the same
	// type.
	const auto Dump = []( const TArray<TObjectPtr<APlayerState>>& states )
	{
		for( const APlayerState* const State : states )
		{
			if( State )
			{
				UE_LOG( LogGame, Display, TEXT( "%s [%s] (Inactive: %d)" ), *State->GetPlayerName(), *State->GetUniqueId().ToDebugString(),
					State->IsInactive() ? 1 : 0 );
			}
		}
	};
	if( const AGameStateBase* const GameState = GetWorld()->GetGameState() )
	{
		UE_LOG( LogGame, Display, TEXT( "********** ACTIVE ************" ) );
		Dump( GameState->PlayerArray );
	}
	// Only the server has a game mode, and with it the states of players who have left. On a
	// client the report ends after the active ones.
	if( const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>() )
	{
		UE_LOG( LogGame, Display, TEXT( "********** INACTIVE ************" ) );
		Dump( GameMode->InactivePlayerArray );
	}
}

void UKRCheatManager::DumpItemPickups()
{
	int32 Index = 0;
	for( const AActor* const Actor : TActorRange<AActor>( GetWorld() ) )
	{
		// The number counts all actors and not just pickups, so it is raised before the others are
		// skipped. If the first and the fourth actor are pickups, they are listed as 0 and 3.
		const int32 ActorIndex = Index++;
		const AKRItemPickup* const Pickup = Cast<AKRItemPickup>( Actor );
		if( !Pickup )
		{
			continue;
		}
		UE_LOG( LogCheatManager, Log, TEXT( "%i: %s" ), ActorIndex, *Pickup->GetName() );
		const FInventoryStack Items = Pickup->GetPickupItems();
		// A pickup without an item class is still listed, but marked as invalid, because there is
		// no class whose name could be printed.
		if( Items.Item.ItemClass )
		{
			UE_LOG( LogCheatManager, Log, TEXT( "    %ix %s %s" ), Items.NumItems, *Items.Item.ItemClass->GetName(),
				Items.Item.HasState() ? TEXT( "(has state)" ) : TEXT( "" ) );
		}
		else
		{
			UE_LOG( LogCheatManager, Log, TEXT( "    Invalid Item" ) );
		}
	}
}

void UKRCheatManager::DumpActorRepresentations()
{
	if( const AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() ) )
	{
		Manager->DumpActorRepresentations();
	}
}

void UKRCheatManager::DumpSignificanceManagedObjects()
{
	if( const UKRSignificanceManager* const Manager = UKRBlueprintFunctionLibrary::GetSignificanceManager( GetWorld() ) )
	{
		Manager->DumpSignificanceManagedObjects();
		UE_LOG( LogTemp, Warning, TEXT( "Static entries" ) );
		Manager->DumpSignificanceDebugData();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Measuring

void UKRCheatManager::HitchNow( float ms )
{
	constexpr float MaxMs = 60000.f;
	// NaN fails both comparisons and infinity fails the second, so neither reaches Sleep. Exactly
	// 60000 still passes and blocks for a minute.
	if( ms > 0.f && ms <= MaxMs )
	{
		// Sleep takes seconds, so 250 becomes 0.25.
		FPlatformProcess::Sleep( ms / 1000.f );
	}
}

void UKRCheatManager::RunHardwareBenchmark( int32 WorkScale, float CPUMultiplier, float GPUMultiplier )
{
	UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	// A multiplier that is NaN or infinite stops the benchmark from running at all, so such a
	// value cannot enter its results.
	if( Settings && FMath::IsFinite( CPUMultiplier ) && FMath::IsFinite( GPUMultiplier ) )
	{
		Settings->RunHardwareBenchmark( WorkScale, CPUMultiplier, GPUMultiplier );
	}
}
