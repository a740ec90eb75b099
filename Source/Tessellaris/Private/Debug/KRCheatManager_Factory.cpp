/*
 * Carries out the cheats that act on the factory: cost, power and fuel rules, ticking, visibility,
 * colors, conveyor belts and power circuits. The rule cheats store nothing here; they write a flag
 * to the game state, and their getters read it back from there. The two tagged visibility cheats
 * split the world's actors into those the buildable subsystem reports and all others, and mark
 * what they hid with an actor tag, which both the undo step and the getters depend on. The belt
 * cheats gather their belts in an array before they split or merge anything, so the world is not
 * being iterated while belts are replaced.
 */
#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Debug/KRCheatManager.h"
#include "EngineUtils.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRFactoryCustomization.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerCircuit.h"

// ---------------------------------------------------------------------------------------------------------------------
// Rules of the game state

void UKRCheatManager::Server_NoCost_Implementation( bool enabled )
{
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->SetCheatNoCost( enabled );
	}
}

bool UKRCheatManager::NoCost_Get()
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	// Without a game state the cheat counts as off, and the setter above does nothing. The power
	// and fuel pairs below follow the same pattern.
	return GameState && GameState->GetCheatNoCost();
}

void UKRCheatManager::Server_NoPower_Implementation( bool enabled )
{
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->SetCheatNoPower( enabled );
	}
}

bool UKRCheatManager::NoPower_Get()
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	return GameState && GameState->GetCheatNoPower();
}

void UKRCheatManager::Server_NoFuel_Implementation( bool enabled )
{
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->SetCheatNoFuel( enabled );
	}
}

bool UKRCheatManager::NoFuel_Get()
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	return GameState && GameState->GetCheatNoFuel();
}

// ---------------------------------------------------------------------------------------------------------------------
// Ticking and hiding

void UKRCheatManager::Server_EnableBuildableTick_Implementation( bool enable )
{
	// The global flag is stored inverted: enable = true makes it false, and
	// EnableBuildableTick_Get inverts it back. The loop then switches the buildables that exist at
	// this moment.
	GCheatBuildableTickDisabled = !enable;
	for( AKRBuildable* const Buildable : TActorRange<AKRBuildable>( GetWorld() ) )
	{
		Buildable->EnablePrimaryTickFunctions( enable );
	}
}

bool UKRCheatManager::EnableBuildableTick_Get() { return !GCheatBuildableTickDisabled; }

namespace
{
	// The tags of the actors that the two cheats have hidden. Actors that were hidden before stay hidden when the cheats end.
	const FName HiddenEnvironmentTag( TEXT( "HiddenByShowFactoryOnly" ) );
	// Each cheat has its own tag, so that ending one does not show actors that the other one has
	// hidden.
	const FName HiddenFactoryTag( TEXT( "HiddenByHideFactoryOnly" ) );

	TArray<AActor*> GetFactoryActors( UWorld* world )
	{
		TArray<AActor*> Actors;
		// Without a subsystem the array stays empty, and GetOtherActors then returns every actor
		// it finds in the world, buildings included.
		if( const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( world ) )
		{
			Buildables->DebugGetFactoryActors( Actors );
		}
		return Actors;
	}

	TArray<AActor*> GetOtherActors( UWorld* world )
	{
		// A set keeps the lookup cheap, because it is done once for each actor in the world.
		const TSet<AActor*> Factory( GetFactoryActors( world ) );
		TArray<AActor*> Actors;
		for( AActor* const Actor : TActorRange<AActor>( world ) )
		{
			if( !Factory.Contains( Actor ) )
			{
				Actors.Add( Actor );
			}
		}
		return Actors;
	}

	/** Hides the actors that are visible and tags them, or shows those again that have the tag. */
	void HideActors( const TArray<AActor*>& actors, FName tag, bool hide )
	{
		for( AActor* const Actor : actors )
		{
			// When hiding, an actor that is already hidden is passed over and gets no tag, so a
			// later call with hide = false finds no tag on it and leaves it alone. Calling twice
			// with the same value changes nothing the second time.
			if( IsValid( Actor ) && ( hide ? !Actor->IsHidden() : Actor->IsHidden() && Actor->ActorHasTag( tag ) ) )
			{
				Actor->SetActorHiddenInGame( hide );
				// A dormant actor does not replicate, so the dormancy is flushed to let the new
				// state reach the clients.
				Actor->FlushNetDormancy();
				// Removing first also clears a tag left on an actor that something else has shown
				// in the meantime; otherwise the array would hold the tag twice.
				Actor->Tags.Remove( tag );
				if( hide )
				{
					Actor->Tags.Add( tag );
				}
			}
		}
	}

	/** Returns whether the first actor that has the tag is hidden. */
	bool AreActorsHidden( const TArray<AActor*>& actors, FName tag )
	{
		// The search yields a pointer to the array element, which is itself a pointer, or null if
		// no actor has the tag. In that case the cheat counts as off.
		AActor* const* const Tagged = actors.FindByPredicate( [ tag ]( const AActor* actor ) { return IsValid( actor ) && actor->ActorHasTag( tag ); } );
		return Tagged && ( *Tagged )->IsHidden();
	}
}

void UKRCheatManager::Server_ShowFactoryOnly_Implementation( bool environmentHidden )
{
	HideActors( GetOtherActors( GetWorld() ), HiddenEnvironmentTag, environmentHidden );
}

bool UKRCheatManager::ShowFactoryOnly_Get() { return AreActorsHidden( GetOtherActors( GetWorld() ), HiddenEnvironmentTag ); }

void UKRCheatManager::Server_HideFactoryOnly_Implementation( bool factoryHidden )
{
	HideActors( GetFactoryActors( GetWorld() ), HiddenFactoryTag, factoryHidden );
}

bool UKRCheatManager::HideFactoryOnly_Get() { return AreActorsHidden( GetFactoryActors( GetWorld() ), HiddenFactoryTag ); }

void UKRCheatManager::Server_HideAllBuildings_Implementation( bool inVisibility )
{
	for( AActor* const Actor : GetFactoryActors( GetWorld() ) )
	{
		// Factory actors that are not buildables are skipped. No tag is set or read here, so
		// passing false reaches every buildable, whatever hid it before.
		if( AKRBuildable* const Buildable = Cast<AKRBuildable>( Actor ); IsValid( Buildable ) )
		{
			Buildable->SetBuildableHiddenInGame( inVisibility );
			Buildable->FlushNetDormancy();
		}
	}
}

bool UKRCheatManager::HideAllBuildings_Get() const
{
	// True as long as no valid buildable is visible, which also holds when there are no buildings
	// at all.
	return !GetFactoryActors( GetWorld() )
				.ContainsByPredicate( []( const AActor* actor ) { return IsValid( actor ) && actor->IsA<AKRBuildable>() && !actor->IsHidden(); } );
}

void UKRCheatManager::RandomizeBuildingsColorSlot( uint8 slotIndex )
{
	constexpr uint8 LastSlot = 17;
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		FFactoryCustomizationColorSlot Colors;
		// The random bytes are divided by 255 without an sRGB conversion, so 128 becomes about
		// 0.5.
		Colors.PrimaryColor = FColor::MakeRandomColor().ReinterpretAsLinear();
		Colors.SecondaryColor = FColor::MakeRandomColor().ReinterpretAsLinear();
		// Slots above 17 are clamped, so 200 changes slot 17. The index is unsigned and needs no
		// lower limit.
		GameState->Server_SetBuildingColorDataForSlot( FMath::Min( slotIndex, LastSlot ), Colors );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Conveyors

namespace
{
	/** Returns the belts that are not being dismantled; none on a client, which must not replace them by itself. */
	TArray<AKRBuildableConveyorBelt*> GetReplaceableBelts( const UWorld* world )
	{
		TArray<AKRBuildableConveyorBelt*> Belts;
		for( AKRBuildableConveyorBelt* const Belt : TActorRange<AKRBuildableConveyorBelt>( world ) )
		{
			if( Belt->HasAuthority() && !Belt->GetIsDismantled() )
			{
				Belts.Add( Belt );
			}
		}
		return Belts;
	}
}

void UKRCheatManager::SplitAllConveyors()
{
	// The list is complete before the first split, so the halves that come out of it are not split
	// again in the same call.
	for( AKRBuildableConveyorBelt* const Belt : GetReplaceableBelts( GetWorld() ) )
	{
		AKRBuildableConveyorBelt::Split( Belt, Belt->GetLength() * 0.5f, true );
	}
}

void UKRCheatManager::MergeAllConveyors()
{
	// The belts of all chains come into one list. The merge refuses it if there is more than one chain.
	TArray<AKRBuildableConveyorBelt*> Belts;
	for( AKRBuildableConveyorBelt* const Head : GetReplaceableBelts( GetWorld() ) )
	{
		// A chain is entered at a belt whose connection 0 is free. With A feeding B and B feeding
		// C, just A qualifies, and the walk below adds A, B and C in that order. A closed ring has
		// no such belt and is left out.
		if( Head->GetConnection0()->IsConnected() )
		{
			continue;
		}
		// The walk follows connection 1 and stops at an open end, at an owner that is not a belt,
		// or at a belt already listed, which keeps it from running in circles.
		for( AKRBuildableConveyorBelt* Belt = Head; Belt && !Belts.Contains( Belt ); )
		{
			Belts.Add( Belt );
			const UKRFactoryConnectionComponent* const Next = Belt->GetConnection1()->GetConnection();
			Belt = Next ? Cast<AKRBuildableConveyorBelt>( Next->GetOwner() ) : nullptr;
		}
	}
	if( Belts.Num() > 1 )
	{
		AKRBuildableConveyorBelt::Merge( Belts );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Power circuits

void UKRCheatManager::Server_Circuit_RebuildAll_Implementation() {}

void UKRCheatManager::Server_Circuit_ResetFuses_Implementation()
{
	constexpr int32 NumCircuits = 100;
	const AKRCircuitSubsystem* const Circuits = AKRCircuitSubsystem::Get( GetWorld() );
	// Tries the ids 0 to 99. The cast drops ids without a circuit as well as circuits that are not
	// power circuits, and a missing subsystem ends the loop before its first round.
	for( int32 Id = 0; Circuits && Id < NumCircuits; ++Id )
	{
		if( UKRPowerCircuit* const Circuit = Cast<UKRPowerCircuit>( Circuits->FindCircuit( Id ) ) )
		{
			Circuit->ResetFuse( GetCaller() );
		}
	}
}

void UKRCheatManager::Circuit_DumpCircuitsToLog()
{
	if( const AKRCircuitSubsystem* const Circuits = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		Circuits->Debug_DumpCircuitsToLog();
	}
}

void UKRCheatManager::Circuit_Bug_InsertDupeComponentIntoCircuit( int32 target ) { Circuit_Bug_InsertDupeComponentIntoAnotherCircuit( target, target ); }

void UKRCheatManager::Circuit_Bug_InsertDupeComponentIntoAnotherCircuit( int32 source, int32 target )
{
	// Both variants end in this log line and leave the circuits as they are. The one-argument
	// variant with target 5 names circuit 5 twice.
	UE_LOG( LogCircuit, Warning, TEXT( "No component of circuit %i is inserted into circuit %i, because that would corrupt the circuit" ), source, target );
}
