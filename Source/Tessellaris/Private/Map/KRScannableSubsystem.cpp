/*
 * Holds the lists of pickups, drop pods and creature spawners for scans, and records which pickups
 * were destroyed and which pods were looted. The lists come from a generator through
 * AssignScannableData. The events here do not shorten them; the two records state what is gone,
 * and the radar towers are told of each new loss.
 */
#include "Map/KRScannableSubsystem.h"

#include "Buildables/KRBuildableRadarTower.h"
#include "Creature/KRCreature.h"
#include "Engine/World.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Save/KRSaveSession.h"
#include "World/KRDropPod.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRScannableSubsystem )

/** Returns the session that reports destroyed actors; null anywhere but on the server. */
static UKRSaveSession* FindSaveSession( const UWorld& world )
{
	const AKRGameMode* const GameMode = world.GetAuthGameMode<AKRGameMode>();
	return GameMode ? GameMode->GetSaveSession() : nullptr;
}

AKRScannableSubsystem* AKRScannableSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mScannableSubsystem ); }

AKRScannableSubsystem* AKRScannableSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mScannableSubsystem );
}

void AKRScannableSubsystem::BeginPlay()
{
	Super::BeginPlay();
	if( UKRSaveSession* const SaveSession = FindSaveSession( *GetWorld() ) )
	{
		// The delegate takes a single binding, so this replaces an earlier one, and the Unbind in
		// EndPlay clears it.
		SaveSession->mOnLevelPlacedActorDestroyedDelegate.BindUObject( this, &AKRScannableSubsystem::OnLevelPlacedActorDestroyed );
	}
}

void AKRScannableSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( UKRSaveSession* const SaveSession = FindSaveSession( *GetWorld() ) )
	{
		SaveSession->mOnLevelPlacedActorDestroyedDelegate.Unbind();
	}
	Super::EndPlay( endPlayReason );
}

void AKRScannableSubsystem::AssignScannableData( const AKRWorldScannableDataGenerator* generator )
{
	check( generator );
	mAvailableItemPickups = generator->mItemPickups;
	mAvailableDropPods = generator->mDropPods;
	mAvailableCreatureSpawners = generator->mCreatureSpawners;
	// Comes after the lists are replaced, so that the towers recount with the new ones.
	for( AKRBuildableRadarTower* const Tower : mRadarTowers )
	{
		if( IsValid( Tower ) )
		{
			Tower->RecountObjects();
		}
	}
}

void AKRScannableSubsystem::OnLevelPlacedActorDestroyed( AActor* destroyedActor )
{
	const AKRItemPickup* const Pickup = Cast<AKRItemPickup>( destroyedActor );
	// The cast turns null away too. Spawnable pickups also end here, before they could be reported
	// as missing from the lists.
	if( !Pickup || Pickup->IsA<AKRItemPickup_Spawnable>() )
	{
		return;
	}
	const FGuid& Guid = Pickup->GetItemPickupGuid();
	const bool IsListed = mAvailableItemPickups.ContainsByPredicate( [ & ]( const FWorldScannableData& data ) { return data.ActorGuid == Guid; } );
	// A valid GUID that is not listed is reported as outdated, any other as invalid. Both cases
	// leave the towers and the record unchanged.
	if( !Guid.IsValid() || !IsListed )
	{
		UE_LOG( LogScannableSubsystem, Error,
			TEXT(
				"AKRScannableSubsystem::OnLevelPlacedActorDestroyed - Found ItemPickup with %s GUID: \"%s\". WorldScannableData may need to be regenerated." ),
			Guid.IsValid() ? TEXT( "outdated" ) : TEXT( "invalid" ), *Pickup->GetName() );
		return;
	}
	// A pickup that already counts as gone is not reported to the towers again.
	if( !DoesPickupExist( Guid ) )
	{
		return;
	}
	for( AKRBuildableRadarTower* const Tower : mRadarTowers )
	{
		Tower->TryRemovePickup( destroyedActor );
	}
	mDestroyedPickups.Add( Guid );
}

void AKRScannableSubsystem::OnDropPodLooted( AKRDropPod* dropPod )
{
	if( HasDropPodBeenLooted( dropPod->GetDropPodGuid() ) )
	{
		return;
	}
	for( AKRBuildableRadarTower* const Tower : mRadarTowers )
	{
		Tower->TryRemoveDropPod( dropPod );
	}
	// The pod stays in mAvailableDropPods, so a search has to ask HasDropPodBeenLooted as well, as
	// UKRScannableDetailsHarddrive does.
	mLootedDropPods.Add( dropPod->GetDropPodGuid() );
}
