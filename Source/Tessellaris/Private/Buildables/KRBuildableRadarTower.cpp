/*
 * Counts the scannable objects and holds the resource nodes inside a tower's reveal radius, and
 * passes the counts on to its map representation. The server does the scanning: a pass over the
 * known objects runs at the start and after an unlock, and the TryAdd and TryRemove calls adjust
 * the counts in between. Counts outlive a stop in production and are merely withheld from the
 * representation, whereas resource nodes are released at the stop and scanned afresh at the next
 * start. A class listed in mScanClassToDescriptor is taken as already counted in
 * mScannedDescriptorCounts, so the two must be reset together.
 */
#include "Buildables/KRBuildableRadarTower.h"

#include "Creature/KRCreature.h"
#include "Creature/KRCreatureSpawner.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "KRActorIndex.h"
#include "KRGameThread.h"
#include "Map/KRScannableSettings.h"
#include "Map/KRScannableSubsystem.h"
#include "Materials/MaterialInterface.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRRadarTowerRepresentation.h"
#include "Resources/KRResourceDeposit.h"
#include "World/KRDropPod.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRadarTower )

void AKRBuildableRadarTower::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	if( AKRScannableSubsystem* const Subsystem = AKRScannableSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RegisterRadarTower( this );
		ScanForObjects();
	}
	if( AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		UnlockSubsystem->mOnNewScannableObjectUnlocked.AddUniqueDynamic( this, &AKRBuildableRadarTower::OnNewScannableObjectUnlocked );
	}
	// A tower that was saved at work gets its power back without starting to produce anew.
	mOnHasPowerChanged.AddUniqueDynamic( this, &AKRBuildableRadarTower::OnPowerChanged );
	// ScanForObjects ran before the representation existed, so its own update had no target.
	// AddAsRepresentation pushes those counts now.
	AddAsRepresentation();
	// Does nothing unless the tower is already producing. Otherwise the nodes wait for
	// OnProductionStarted.
	ScanForResources();
}

void AKRBuildableRadarTower::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( HasAuthority() )
	{
		if( AKRScannableSubsystem* const Subsystem = AKRScannableSubsystem::Get( GetWorld() ) )
		{
			Subsystem->UnRegisterRadarTower( this );
		}
		RemoveAsRepresentation();
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildableRadarTower::Factory_StartProducing()
{
	Super::Factory_StartProducing();
	// The follow-up touches other actors and the representation, so it is posted to the game
	// thread instead of being done within this factory call.
	KRGameThread::Post( this, &AKRBuildableRadarTower::OnProductionStarted );
}

void AKRBuildableRadarTower::Factory_StopProducing()
{
	Super::Factory_StopProducing();
	KRGameThread::Post( this, &AKRBuildableRadarTower::OnProductionStopped );
}

void AKRBuildableRadarTower::OnProductionStarted()
{
	ScanForResources();
	UpdateRepresentationValues();
}

void AKRBuildableRadarTower::OnProductionStopped()
{
	ClearScannedResources();
	UpdateRepresentationValues();
}

bool AKRBuildableRadarTower::IsLocationWithinRevealRadius( const FVector& location ) const
{
	// Compares squares to avoid a root, and ignores height. With a radius of 1000, a node 600 away
	// on X and 700 on Y gives 850000 against 1000000 and is inside, however far above or below the
	// tower it lies.
	return static_cast<float>( FVector::DistSquaredXY( GetActorLocation(), location ) ) <= FMath::Square( mRevealRadius );
}

void AKRBuildableRadarTower::OnNewScannableObjectUnlocked( TSubclassOf<UKRItemDescriptor> itemDescriptor )
{
	// The nodes are released and gathered again under the new unlocks, while ScanForObjects adds
	// counts for newly known classes alone. A tower that is not producing ends up holding no
	// nodes, because ScanForResources returns early.
	ClearScannedResources();
	ScanForObjects();
	ScanForResources();
}

// ---------------------------------------------------------------------------------------------------------------------
// The representation

bool AKRBuildableRadarTower::AddAsRepresentation()
{
	mRadarTowerRepresentation = Cast<UKRRadarTowerRepresentation>( AddAsRepresentationOfClass( UKRRadarTowerRepresentation::StaticClass() ) );
	UpdateRepresentationValues();
	return mRadarTowerRepresentation != nullptr;
}

UKRRadarTowerRepresentation* AKRBuildableRadarTower::FindRadarTowerRepresentation()
{
	// The server relies on the representation it created itself. A client looks it up through the
	// manager, and does so again as long as the cached pointer is missing or no longer valid.
	if( !HasAuthority() && !IsValid( mRadarTowerRepresentation ) )
	{
		const AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() );
		mRadarTowerRepresentation = Manager ? Cast<UKRRadarTowerRepresentation>( Manager->FindActorRepresentation( this ) ) : nullptr;
	}
	return mRadarTowerRepresentation;
}

void AKRBuildableRadarTower::UpdateRepresentationValues()
{
	if( HasAuthority() && IsValid( mRadarTowerRepresentation ) )
	{
		// A tower that is not producing reports an empty map but keeps its counts, so they
		// reappear without a new scan once production resumes.
		mRadarTowerRepresentation->UpdateScannedActors( IsProducing() ? mScannedDescriptorCounts : TMap<TSubclassOf<UKRItemDescriptor>, int32>() );
		UpdateRepresentation();
	}
}

FVector AKRBuildableRadarTower::GetRealActorLocation() { return GetActorLocation() + FVector( 0.0, 0.0, GetTowerHeight() ); }

EFogOfWarRevealType AKRBuildableRadarTower::GetActorFogOfWarRevealType()
{
	return HasPower() ? EFogOfWarRevealType::FOWRT_StaticNoGradient : EFogOfWarRevealType::FOWRT_None;
}

// ---------------------------------------------------------------------------------------------------------------------
// Resource nodes

void AKRBuildableRadarTower::ScanForResources()
{
	// Folds three conditions into one pointer: it is null on a client, while the tower is not
	// producing, and when there is no unlock subsystem.
	const AKRUnlockSubsystem* const UnlockSubsystem = HasAuthority() && IsProducing() ? AKRUnlockSubsystem::Get( GetWorld() ) : nullptr;
	if( !UnlockSubsystem )
	{
		return;
	}
	TArray<AKRResourceNodeBase*> Nodes;
	for( AKRResourceNodeBase* const Node : UKRActorIndex::Find<AKRResourceNodeBase>( GetWorld() ) )
	{
		if( !Node->IsA<AKRResourceDeposit>() && UnlockSubsystem->IsNodeScannable( { Node->GetResourceClass(), Node->GetResourceNodeType() } )
			&& IsLocationWithinRevealRadius( Node->GetActorLocation() ) && !mScannedResourceNodes.Contains( Node ) )
		{
			Nodes.Add( Node );
		}
	}
	AddResourceNodes( Nodes );
}

void AKRBuildableRadarTower::AddResourceNodes( const TArray<AKRResourceNodeBase*>& nodes )
{
	for( AKRResourceNodeBase* const Node : nodes )
	{
		// The list is checked again for each node, so a node that occurs twice in the argument is
		// still scanned once. That keeps one scan call matched by one removal in
		// ClearScannedResources.
		if( HasAuthority() && IsValid( Node ) && !mScannedResourceNodes.Contains( Node ) )
		{
			mScannedResourceNodes.Add( Node );
			Node->ScanResourceNodeScan_Server();
		}
	}
}

void AKRBuildableRadarTower::ClearScannedResources()
{
	for( AKRResourceNodeBase* const Node : mScannedResourceNodes )
	{
		// A node may have been destroyed since it was scanned; it is skipped here and dropped with
		// the rest of the list below.
		if( IsValid( Node ) )
		{
			Node->RemoveResourceNodeScan_Server();
		}
	}
	mScannedResourceNodes.Empty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Counting

TArray<TSubclassOf<UKRItemDescriptor>> AKRBuildableRadarTower::GetAvailableScannableDescriptors() const
{
	TArray<TSubclassOf<UKRItemDescriptor>> Descriptors;
	if( const AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		Descriptors = UnlockSubsystem->GetScannableObjects( this );
	}
	for( const TSubclassOf<UKRItemDescriptor> Descriptor : GetDefault<UKRScannableSettings>()->GetStartingScannableObjects( this ) )
	{
		// An unlocked descriptor may also be a starting one, so duplicates are left out.
		Descriptors.AddUnique( Descriptor );
	}
	return Descriptors;
}

void AKRBuildableRadarTower::ScanForObjects()
{
	if( !HasAuthority() )
	{
		return;
	}
	// Collects the classes first met in this call, so that a repeated scan does not count known
	// ones twice. If the first scan found 5 objects of one class and an unlock adds a second
	// class, the next scan counts the second and leaves the 5 alone.
	TMap<UClass*, TSubclassOf<UKRItemDescriptor>> NewClasses;
	for( const TSubclassOf<UKRItemDescriptor> Descriptor : GetAvailableScannableDescriptors() )
	{
		const TSubclassOf<AActor> ClassToScanFor = Descriptor ? UKRItemDescriptor::GetClassToScanFor( Descriptor ) : nullptr;
		// If two descriptors name the same class, the first one keeps it.
		if( ClassToScanFor && !mScanClassToDescriptor.Contains( ClassToScanFor ) )
		{
			mScanClassToDescriptor.Add( ClassToScanFor, Descriptor );
			NewClasses.Add( ClassToScanFor, Descriptor );
		}
	}

	const auto Count = [ & ]( const UClass* foundClass )
	{
		for( const auto& [ ClassToScanFor, Descriptor ] : NewClasses )
		{
			if( foundClass && foundClass->IsChildOf( ClassToScanFor ) )
			{
				++mScannedDescriptorCounts.FindOrAdd( Descriptor );
			}
		}
	};
	// Without new classes the subsystem is not even fetched and the lists are not walked.
	if( const AKRScannableSubsystem* const Subsystem = NewClasses.IsEmpty() ? nullptr : AKRScannableSubsystem::Get( GetWorld() ) )
	{
		for( const FWorldScannableData& Pickup : Subsystem->GetAvailableItemPickups() )
		{
			if( IsLocationWithinRevealRadius( Pickup.ActorLocation ) && Subsystem->DoesPickupExist( Pickup.ActorGuid ) )
			{
				Count( Pickup.ActorClass );
			}
		}
		for( const FWorldScannableData& DropPod : Subsystem->GetAvailableDropPods() )
		{
			if( IsLocationWithinRevealRadius( DropPod.ActorLocation ) && !Subsystem->HasDropPodBeenLooted( DropPod.ActorGuid ) )
			{
				Count( DropPod.ActorClass );
			}
		}
		for( const FCreatureSpawnerWorldScannableData& Spawner : Subsystem->GetAvailableCreatureSpawners() )
		{
			if( IsLocationWithinRevealRadius( Spawner.ActorLocation ) )
			{
				// The creature class is loaded on the spot, since IsChildOf needs the real class.
				Count( Spawner.CreatureClass.LoadSynchronous() );
			}
		}
	}
	UpdateRepresentationValues();
}

void AKRBuildableRadarTower::RecountObjects()
{
	// Both maps have to go. With the classes kept, ScanForObjects would find nothing new to count;
	// with just the counts kept, it would add everything on top of them.
	mScanClassToDescriptor.Empty();
	mScannedDescriptorCounts.Empty();
	ScanForObjects();
}

TSubclassOf<UKRItemDescriptor> AKRBuildableRadarTower::FindDescriptorForClass( const UClass* foundClass ) const
{
	// An exact entry wins over an inherited one, so a subclass with its own descriptor is not
	// booked under its parent. A null class matches neither way and yields null, which ChangeCount
	// ignores.
	if( const TSubclassOf<UKRItemDescriptor>* const Exact = mScanClassToDescriptor.Find( const_cast<UClass*>( foundClass ) ) )
	{
		return *Exact;
	}
	for( const auto& [ ClassToScanFor, Descriptor ] : mScanClassToDescriptor )
	{
		if( foundClass && foundClass->IsChildOf( ClassToScanFor ) )
		{
			return Descriptor;
		}
	}
	return nullptr;
}

void AKRBuildableRadarTower::ChangeCount( TSubclassOf<UKRItemDescriptor> itemDescriptor, int32 change )
{
	if( !itemDescriptor )
	{
		return;
	}
	int32& Count = mScannedDescriptorCounts.FindOrAdd( itemDescriptor );
	Count += change;
	// An entry is dropped as soon as it reaches zero. Taking 1 from an unknown descriptor goes
	// from 0 to -1 and is dropped as well, so no negative count stays behind. Count refers into
	// the map and must not be used after Remove.
	if( Count <= 0 )
	{
		mScannedDescriptorCounts.Remove( itemDescriptor );
	}
	UpdateRepresentationValues();
}

void AKRBuildableRadarTower::TryRemovePickup( AActor* pickup )
{
	if( IsLocationWithinRevealRadius( pickup->GetActorLocation() ) )
	{
		ChangeCount( FindDescriptorForClass( pickup->GetClass() ), -1 );
	}
}

void AKRBuildableRadarTower::TryRemoveDropPod( AKRDropPod* dropPod )
{
	if( !IsLocationWithinRevealRadius( dropPod->GetActorLocation() ) )
	{
		return;
	}
	// Takes the first scan class that is a kind of drop pod, without looking at the class of the
	// given pod. If no such class is known, nothing was counted and nothing is taken away.
	for( const auto& [ ClassToScanFor, Descriptor ] : mScanClassToDescriptor )
	{
		if( ClassToScanFor->IsChildOf<AKRDropPod>() )
		{
			ChangeCount( Descriptor, -1 );
			return;
		}
	}
}

void AKRBuildableRadarTower::TryAddCreatureSpawner( AKRCreatureSpawner* creatureSpawner )
{
	if( IsLocationWithinRevealRadius( creatureSpawner->GetActorLocation() ) )
	{
		// A spawner whose creature matches no known scan class gives a null descriptor and changes
		// nothing.
		ChangeCount( FindDescriptorForClass( creatureSpawner->GetCreatureToSpawn() ), 1 );
	}
}

void AKRBuildableRadarTower::TryRemoveCreatureSpawner( AKRCreatureSpawner* creatureSpawner )
{
	if( IsLocationWithinRevealRadius( creatureSpawner->GetActorLocation() ) )
	{
		ChangeCount( FindDescriptorForClass( creatureSpawner->GetCreatureToSpawn() ), -1 );
	}
}
