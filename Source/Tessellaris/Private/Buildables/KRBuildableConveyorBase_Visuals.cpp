/*
 * Draws the items of a conveyor and reports the radioactive ones as emitters. A ticking conveyor
 * rebuilds its emitters and places its own items each tick in instanced meshes, one component per
 * key, then trims what was not used. Frozen items are a separate set of static components, built
 * once and kept until destroyed. Radioactive items come from the chain if there is one, otherwise
 * from mItems, and both the tick and the factory path visit them through the same function.
 */
#include "Buildables/KRBuildableConveyorBase.h"

#include "Components/InstancedStaticMeshComponent.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Engine/World.h"
#include "TimerManager.h"
#include "World/KRRadioactivitySubsystem.h"

float AKRBuildableConveyorBase::GetLastRenderTime() const
{
	if( GetActiveBuildEffect() )
	{
		return static_cast<float>( GetWorld()->GetTimeSeconds() - 0.0001 ); // The conveyor counts as just rendered.
	}
	const UPrimitiveComponent* const VisibilityMesh = GetVisibilityMesh();
	return VisibilityMesh ? VisibilityMesh->GetLastRenderTime() : Super::GetLastRenderTime();
}

// Returns the component unregistered, so that callers can still set mobility, shadows or cull
// distance. Each caller has to register it.
UInstancedStaticMeshComponent& AKRBuildableConveyorBase::CreateItemMeshes( UStaticMesh* mesh )
{
	UInstancedStaticMeshComponent* const Meshes = NewObject<UInstancedStaticMeshComponent>( this );
	Meshes->SetCanEverAffectNavigation( false );
	Meshes->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Meshes->SetStaticMesh( mesh );
	Meshes->SetupAttachment( RootComponent );
	return *Meshes;
}

// ---------------------------------------------------------------------------------------------------------------------
// Moving items

void AKRBuildableConveyorBase::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	TickItemTransforms( deltaTime );
}

// Old emitters are cleared before the current ones are set, so an item that has left stops
// radiating. Counts starts empty on each call and tells TrimItemMeshes how many instances were
// placed under each key.
void AKRBuildableConveyorBase::TickItemTransforms( float deltaTime )
{
	if( AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get( GetWorld() ) )
	{
		Radioactivity->ClearEmitters( this );
	}
	TickRadioactivity();

	FItemInstanceCounts Counts;
	for( const FConveyorBeltItem& Item : mItems.Items )
	{
		if( Item.Item.IsValid() )
		{
			TickSingleItemTransform( Item, Counts );
		}
	}
	TrimItemMeshes( Counts );
}

// Reuses instances by order, not by item: the first item of a key takes instance 0, the next takes
// instance 1. The mesh and cull distance count only when the component is created, so a key must
// always stand for the same mesh.
void AKRBuildableConveyorBase::PlaceItemInstance( FName key, UStaticMesh* mesh, float cullDistance, const FTransform& transform, FItemInstanceCounts& counts )
{
	TObjectPtr<UInstancedStaticMeshComponent>& Meshes = mItemMeshMap.FindOrAdd( key );
	if( !IsValid( Meshes ) )
	{
		Meshes = &CreateItemMeshes( mesh );
		Meshes->SetCullDistance( cullDistance );
		Meshes->RegisterComponent();
	}

	// The count before the increment is this item's index. With three instances from the last tick
	// and two items now, indices 0 and 1 are updated and the third instance is left for
	// TrimItemMeshes to remove.
	const int32 Index = counts.FindOrAdd( key )++;
	if( Index < Meshes->GetInstanceCount() )
	{
		Meshes->UpdateInstanceTransform( Index, transform );
	}
	else
	{
		Meshes->AddInstance( transform );
	}
}

// Has to run after all items are placed. Keys without a count lose their component altogether, so
// empty counts remove everything, which is how DestroyVisualItems works.
void AKRBuildableConveyorBase::TrimItemMeshes( const FItemInstanceCounts& counts )
{
	for( auto It = mItemMeshMap.CreateIterator(); It; ++It )
	{
		UInstancedStaticMeshComponent* const Meshes = It.Value();
		if( const int32* const NumPlaced = counts.Find( It.Key() ) )
		{
			// Removing from the end keeps the indices of the remaining instances unchanged.
			while( Meshes->GetInstanceCount() > *NumPlaced )
			{
				Meshes->RemoveInstance( Meshes->GetInstanceCount() - 1 );
			}
			// UpdateInstanceTransform does not refresh the render state by default, so it is done
			// here once per component instead of once per item.
			Meshes->MarkRenderStateDirty();
			continue;
		}
		if( IsValid( Meshes ) )
		{
			Meshes->ClearInstances();
			Meshes->DestroyComponent();
		}
		// Removing through the iterator keeps the loop valid while the map shrinks.
		It.RemoveCurrent();
	}
}

void AKRBuildableConveyorBase::DestroyVisualItems() { TrimItemMeshes( {} ); }

// ---------------------------------------------------------------------------------------------------------------------
// Frozen items

void AKRBuildableConveyorBase::BuildStaticItemInstances()
{
	DestroyStaticItemInstances();

	TMap<const UClass*, UInstancedStaticMeshComponent*> MeshesByClass;
	for( const FConveyorBeltItem& Item : mItems.Items )
	{
		if( !Item.Item.IsValid() )
		{
			continue;
		}
		// This is a reference into the map, so the component assigned below is found again by the
		// next item of the class.
		UInstancedStaticMeshComponent*& Meshes = MeshesByClass.FindOrAdd( Item.Item.ItemClass.Get() );
		if( !Meshes )
		{
			Meshes = &AddFrozenItemMeshes( UKRItemDescriptor::GetItemMesh( Item.Item.ItemClass ) );
		}
		Meshes->AddInstance( GetItemTransform( Item.Offset ) );
	}
}

UInstancedStaticMeshComponent& AKRBuildableConveyorBase::AddFrozenItemMeshes( UStaticMesh* mesh )
{
	UInstancedStaticMeshComponent& Meshes = CreateItemMeshes( mesh );
	Meshes.SetCastShadow( false );
	Meshes.SetMobility( EComponentMobility::Static );
	Meshes.RegisterComponent();
	mFrozenItemsInstancedStaticMeshComponents.Add( &Meshes );
	return Meshes;
}

// Components may already be gone when this runs, hence the check. Emptying the list makes a second
// call harmless.
void AKRBuildableConveyorBase::DestroyStaticItemInstances()
{
	for( UInstancedStaticMeshComponent* const Meshes : mFrozenItemsInstancedStaticMeshComponents )
	{
		if( IsValid( Meshes ) )
		{
			Meshes->DestroyComponent();
		}
	}
	mFrozenItemsInstancedStaticMeshComponents.Empty();
}

// The frozen items stay visible until the next tick.
void AKRBuildableConveyorBase::DestroyStaticItemInstancesNextFrame()
{
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableConveyorBase::DestroyStaticItemInstances );
}

// ---------------------------------------------------------------------------------------------------------------------
// Radioactivity

void AKRBuildableConveyorBase::ForEachRadioactiveItem( TFunctionRef<void( TSubclassOf<UKRItemDescriptor>, const FVector& )> visit ) const
{
	const auto VisitIfRadioactive = [ this, &visit ]( const FConveyorBeltItem& item )
	{
		constexpr float NegligibleDecay = 0.0001f;
		if( !item.Item.IsValid() || UKRItemDescriptor::GetRadioactiveDecay( item.Item.ItemClass ) <= NegligibleDecay )
		{
			return;
		}
		if( mConveyorChainActor )
		{
			// On a chain the offset runs along the chain's spline, not this conveyor's, so the
			// location goes through world space.
			const FVector InWorld = mConveyorChainActor->GetLocationAtDistanceAlongSpline( item.Offset, ESplineCoordinateSpace::World );
			visit( item.Item.ItemClass, GetActorTransform().InverseTransformPosition( InWorld ) );
		}
		else
		{
			visit( item.Item.ItemClass, GetItemTransform( item.Offset ).GetLocation() );
		}
	};

	if( mConveyorChainActor )
	{
		mConveyorChainActor->ForEachItemOnConveyor( this, VisitIfRadioactive );
		return;
	}
	for( const FConveyorBeltItem& Item : mItems.Items )
	{
		VisitIfRadioactive( Item );
	}
}

void AKRBuildableConveyorBase::TickRadioactivity()
{
	if( AKRRadioactivitySubsystem* const Subsystem = AKRRadioactivitySubsystem::Get( GetWorld() ) )
	{
		ForEachRadioactiveItem( [ this, Subsystem ]( TSubclassOf<UKRItemDescriptor> itemClass, const FVector& location )
			{ Subsystem->SetEmitter( this, RootComponent, location, itemClass, 1, INDEX_NONE ); } );
	}
}

// Collects all items first and queues them as one batch. Without radioactive items nothing is
// queued, so old emitters have to be cleared by the caller, as Factory_RenewEmitters does.
void AKRBuildableConveyorBase::Factory_UpdateRadioactivity( AKRRadioactivitySubsystem* subsystem )
{
	TArray<FVector> Locations;
	TArray<TSubclassOf<UKRItemDescriptor>> ItemClasses;
	ForEachRadioactiveItem(
		[ &Locations, &ItemClasses ]( TSubclassOf<UKRItemDescriptor> itemClass, const FVector& location )
		{
			Locations.Add( location );
			ItemClasses.Add( itemClass );
		} );
	if( !Locations.IsEmpty() )
	{
		subsystem->QueueSetEmitters( this, RootComponent, Locations, ItemClasses, 1, INDEX_NONE );
	}
}

void AKRBuildableConveyorBase::Factory_RenewEmitters()
{
	// A conveyor that ticks renews its emitters there. A batch on top of them would make every item radiate twice.
	if( !mIsSignificant || ( PrimaryActorTick.bCanEverTick && IsActorTickEnabled() ) )
	{
		return;
	}
	if( AKRRadioactivitySubsystem* const Subsystem = AKRRadioactivitySubsystem::Get( GetWorld() ) )
	{
		Subsystem->ClearEmitters( this );
		Factory_UpdateRadioactivity( Subsystem );
	}
}
