/*
 * Keeps the lists of creatures and spawners that the rest of the subsystem works on, and sets up
 * navigation and noises at the start. Creatures are kept in one full list and one of the
 * persistent ones, which follows the persistence event of each creature. Spawners enter from their
 * BeginPlay and leave in EndPlay. Deaths are stored by the path of the spawner until that spawner
 * begins play and collects them.
 */
#include "Creature/KRCreatureSubsystem.h"

#include "AssetRegistry/AssetData.h"
#include "Character/KRHealthComponent.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureSpawner.h"
#include "Creature/KRFlyingBabyCrab.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "LoadAssets.h"
#include "NavigationSystem.h"
#include "Perception/AISense_Hearing.h"
#include "Save/KRObjectReference.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureSubsystem )

AKRCreatureSubsystem::AKRCreatureSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
	PrimaryActorTick.TickGroup = TG_EndPhysics;
}

AKRCreatureSubsystem* AKRCreatureSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mCreatureSubsystem ); }

AKRCreatureSubsystem* AKRCreatureSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mCreatureSubsystem );
}

void AKRCreatureSubsystem::BeginPlay()
{
	Super::BeginPlay();
	// Needed on clients as well, so it stands outside the authority check.
	PopulateNoiseClassArray();
	if( HasAuthority() )
	{
		for( const FCreatureClassOverride& Override : mDefaultCreatureClassOverrides )
		{
			// Going through AddCreatureClassOverride drops duplicates and entries that replace a
			// class by itself. Creatures that already exist are left alone.
			AddCreatureClassOverride( Override, ECreatureReplaceAction::NOTHING );
		}
		ApplyNavAgentGenerationProperties();
		FWorldDelegates::PreLevelRemovedFromWorld.AddUObject( this, &AKRCreatureSubsystem::OnLevelRemovedFromWorld );
	}
}

void AKRCreatureSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// This also runs where BeginPlay bound nothing, in which case it has no effect.
	FWorldDelegates::PreLevelRemovedFromWorld.RemoveAll( this );
	Super::EndPlay( endPlayReason );
}

void AKRCreatureSubsystem::PopulateNoiseClassArray() { mAllNoiseClasses = LoadPrimaryAssetClasses<UKRNoise>( TEXT( "noise class" ) ); }

void AKRCreatureSubsystem::ApplyNavAgentGenerationProperties()
{
	UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( GetWorld() );
	if( !IsValid( Navigation ) )
	{
		return;
	}
	for( const FAgentGenerationProperties& Agent : mNavAgentGenerationProperties )
	{
		ARecastNavMesh* const NavMesh = Cast<ARecastNavMesh>( Navigation->GetNavDataForAgentName( Agent.agentName ) );
		// A missing mesh costs only its own agent the settings; the remaining agents are still
		// handled.
		if( !IsValid( NavMesh ) )
		{
			UE_LOG( LogCreature, Error,
				TEXT( "Nav Data for agent %s was not found. This is quite the problem and will likely result in creatures not moving. Sadge." ),
				*Agent.agentName.ToString() );
			continue;
		}
		// A copy, so the computed tile size does not overwrite the configured one. With a cell
		// size of 20 and a multiplier of 64, tiles become 1280 units wide.
		FRecastNavMeshGenerationProperties Properties = Agent.navGenerationProperties;
		if( Agent.autoTileSize )
		{
			Properties.TileSizeUU = Properties.CellSize * Agent.autoTileSizeMultiplier;
		}
		NavMesh->UpdateGenerationProperties( Properties );
		NavMesh->SetNavRenderingEnabled( false );
		UE_LOG( LogCreature, Log, TEXT( "Updated Navigation Generation settings for %s" ), *Agent.agentName.ToString() );
	}
	if( !mNavAgentGenerationProperties.IsEmpty() )
	{
		// Tiles that were already built keep the old settings until they are built again. One
		// build after the loop serves all agents.
		Navigation->Build();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Registration

void AKRCreatureSubsystem::RegisterSpawner( AKRCreatureSpawner* spawner )
{
	// There is no test for duplicates: a spawner must register once, since UnregisterSpawner
	// removes a single entry. The player distance in the new entry means nothing until
	// UpdateSpawners has run.
	mAllSpawners.AddDefaulted_GetRef().Spawner = spawner;
	mOnSpawnerRegistered.Broadcast( spawner );
}

void AKRCreatureSubsystem::UnregisterSpawner( AKRCreatureSpawner* spawner )
{
	const int32 Index = mAllSpawners.IndexOfByPredicate( [ spawner ]( const FSpawnerInfo& info ) { return info.Spawner == spawner; } );
	// A spawner without a creature class never registered, so its EndPlay ends here without an
	// event.
	if( Index != INDEX_NONE )
	{
		mAllSpawners.RemoveAt( Index );
		mOnSpawnerUnregistered.Broadcast( spawner );
	}
}

void AKRCreatureSubsystem::RegisterCreature( AKRCreature* creature )
{
	mAllCreatures.AddUnique( creature );
	creature->mOnCreaturePersistenceChanged.AddUniqueDynamic( this, &AKRCreatureSubsystem::OnCreaturePersistenceUpdated );
	// The event reports only later changes, so the present state is entered by hand. This keeps
	// the persistent list a part of the full one, on which GetNumActiveCreatures relies.
	OnCreaturePersistenceUpdated( creature, creature->IsPersistent() );
}

void AKRCreatureSubsystem::UnregisterCreature( AKRCreature* creature )
{
	mAllCreatures.Remove( creature );
	// If the binding stayed, a later change of persistence could put the creature back into the
	// persistent list.
	creature->mOnCreaturePersistenceChanged.RemoveDynamic( this, &AKRCreatureSubsystem::OnCreaturePersistenceUpdated );
	mAllPersistentCreatures.Remove( creature );
}

// The path stands in for a pointer, so the death can wait for a spawner that does not exist at the
// moment. It must have the form that FObjectReferenceDisc::GetRelativePath gives, or
// TakeUnreportedDeaths will not match it.
void AKRCreatureSubsystem::RememberDeath( const FString& spawnerPath ) { mUnreportedDeaths.Add( { spawnerPath, GetPassedDays() } ); }

TArray<int32> AKRCreatureSubsystem::TakeUnreportedDeaths( const AKRCreatureSpawner& spawner )
{
	FString Path;
	FObjectReferenceDisc::GetRelativePath( &spawner, Path );
	TArray<int32> Days;
	// The predicate collects and removes in one pass, so each death is handed out once. The caller
	// owns the days from then on.
	mUnreportedDeaths.RemoveAll(
		[ & ]( const FUnreportedCreatureDeath& death )
		{
			const bool IsOfSpawner = death.SpawnerPath == Path;
			if( IsOfSpawner )
			{
				Days.Add( death.Day );
			}
			return IsOfSpawner;
		} );
	return Days;
}

void AKRCreatureSubsystem::OnCreaturePersistenceUpdated( AKRCreature* creature, bool isPersistent )
{
	if( isPersistent )
	{
		mAllPersistentCreatures.AddUnique( creature );
	}
	else
	{
		mAllPersistentCreatures.Remove( creature );
	}
}

int32 AKRCreatureSubsystem::GetNumActiveCreatures( bool includePersistent ) const
{
	// With 30 creatures, 4 of them persistent, the result is 26 when persistent ones are left out.
	// That is the number held against the creature limit.
	return mAllCreatures.Num() - ( includePersistent ? 0 : mAllPersistentCreatures.Num() );
}

void AKRCreatureSubsystem::OnLevelRemovedFromWorld( ULevel* level, UWorld* world )
{
	// The delegate is shared by all worlds of the process, so levels of other worlds are filtered
	// out here.
	if( level && world == GetWorld() )
	{
		DespawnCreaturesInlevel( level );
	}
}

void AKRCreatureSubsystem::DespawnCreaturesInlevel( ULevel* level )
{
	// Works on a copy, because DespawnCreature takes creatures out of mAllCreatures.
	for( AKRCreature* const Creature : TArray<TObjectPtr<AKRCreature>>( mAllCreatures ) )
	{
		if( IsValid( Creature ) && Creature->GetLevel() == level && !Creature->IsPersistent() )
		{
			DespawnCreature( *Creature );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Noises

TSubclassOf<UKRNoise> AKRCreatureSubsystem::GetNoiseClassFromFName( FName noiseName ) const
{
	const TSubclassOf<UKRNoise>* const Found = mAllNoiseClasses.FindByPredicate(
		[ noiseName ]( const TSubclassOf<UKRNoise>& noise ) { return noise && noise->GetFName() == noiseName; } );
	return Found ? *Found : nullptr;
}

TSubclassOf<UKRNoise> AKRCreatureSubsystem::GetNoiseClassFromStimulus( const FAIStimulus& stimulus ) const
{
	// A noise travels through the hearing sense as a tag that holds the name of its class. A
	// stimulus of another sense, or a tag that matches no loaded class, gives null.
	return stimulus.Type == UAISense::GetSenseID<UAISense_Hearing>() ? GetNoiseClassFromFName( stimulus.Tag ) : nullptr;
}
