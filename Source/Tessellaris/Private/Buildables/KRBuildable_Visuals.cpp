/*
 * Turns the static look of a building into instances of the abstract instance manager, and hides,
 * shows or removes them with the rest of the actor. SetupInstances_Native collects the handles in
 * mInstanceHandles, and ToggleInstanceVisibility and RemoveInstances_Native work from that array
 * alone, so an instance whose handle is not stored there is out of their reach. The cached main
 * meshes and the construction and dismantle sounds are separate from this.
 */
#include "Buildables/KRBuildable.h"

#include "AbstractInstanceManager.h"
#include "AkGameplayStatics.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Factory/KRFactorySettings.h"
#include "Factory/KRLightweightBuildableOptions.h"
#include "KRLogCategories.h"
#include "Rendering/KRBackgroundThread.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

// Valid legs are enough on their own, so a building without instance data can still need
// instances.
bool AKRBuildable::DoesContainLightweightInstances_Native() const
{
	if( mCanContainLightweightInstances && mInstanceDataCDO )
	{
		return true;
	}
	const UKRFactoryLegsComponent* const Legs = FindComponentByClass<UKRFactoryLegsComponent>();
	return Legs && Legs->HasValidLegs();
}

bool AKRBuildable::ManagedByLightweightBuildableSubsystem() const
{
	return mManagedByLightweightBuildableSubsystem && FLightweightBuildableOptions::Read().AllowManagement;
}

TArray<FInstanceData> AKRBuildable::GetActorLightweightInstanceData_Implementation() const
{
	return mInstanceDataCDO ? mInstanceDataCDO->GetInstanceData() : TArray<FInstanceData>();
}

void AKRBuildable::SetupInstances_Implementation( bool bInitializeHidden ) { SetupInstances_Native( bInitializeHidden ); }

void AKRBuildable::RemoveInstances_Implementation() { RemoveInstances_Native(); }

void AKRBuildable::SetupInstances_Native( bool bInitializeHidden )
{
	if( !DoesContainLightweightInstances_Native() || mIsDismantled )
	{
		return;
	}

	TArray<FInstanceData> SingleInstances;
	if( mInstanceDataCDO )
	{
		// The manager gets the handle array itself here, so SingleInstances stays empty and the
		// loop below adds only the legs.
		AAbstractInstanceManager::SetInstancedStatic( this, GetActorTransform(), mInstanceDataCDO, mInstanceHandles, bInitializeHidden );
	}
	else
	{
		// Goes through the interface event, so an override can supply instances for a building
		// that has no mInstanceDataCDO.
		SingleInstances = IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData( this );
	}
	if( const UKRFactoryLegsComponent* const Legs = FindComponentByClass<UKRFactoryLegsComponent>() )
	{
		Legs->CreateLegInstances( SingleInstances );
	}

	for( const FInstanceData& Instance : SingleInstances )
	{
		FInstanceHandle* Handle = nullptr;
		AAbstractInstanceManager::SetInstanceFromDataStatic( this, GetActorTransform(), Instance, Handle, bInitializeHidden );
		// A null handle must not be stored, because ToggleInstanceVisibility dereferences each
		// entry unchecked.
		if( Handle )
		{
			mInstanceHandles.Add( Handle );
		}
	}
}

void AKRBuildable::RemoveInstances_Native()
{
	if( !mInstanceHandles.IsEmpty() )
	{
		AAbstractInstanceManager::RemoveInstances( this, mInstanceHandles );
	}
}

void AKRBuildable::ToggleInstanceVisibility( bool visible )
{
	for( FInstanceHandle* const Handle : mInstanceHandles )
	{
		if( visible )
		{
			Handle->UnHideInstance( true );
		}
		else
		{
			Handle->HideInstance( true );
		}
	}
}

void AKRBuildable::SetBuildableHiddenInGame( bool hide )
{
	// A call from within BeginPlay is accepted, because IsActorBeginningPlay is true by then.
	if( !HasActorBegunPlay() && !IsActorBeginningPlay() )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRBuildable::SetBuildableHiddenInGame called for Buildable '%s' before it BeginPlay!" ), *GetFullName() );
		return;
	}

	SetActorHiddenInGame( hide );
	SetActorEnableCollision( !hide );
	for( UKRColoredInstanceMeshProxy* const Proxy : TInlineComponentArray<UKRColoredInstanceMeshProxy*>( this ) )
	{
		Proxy->SetInstanced( !hide );
		Proxy->SetVisibility( !hide );
	}
	// Showing the building does not simply switch the item on: it returns to its initial state,
	// which may be off. Hiding always passes false.
	FKRBackgroundThread::UpdateItemStateViaHandle( *this, !hide && GetPoolHandleInitialState() );
	ToggleInstanceVisibility( !hide );
}

const TArray<UMeshComponent*>& AKRBuildable::GetMainMeshes()
{
	if( mCachedMainMeshes.IsEmpty() )
	{
		GetComponents( mCachedMainMeshes );
		// The cache first takes every mesh component and then drops those without "MainMesh" in
		// their name. An empty result is not remembered, so a building without such a mesh
		// searches again on each call, while a mesh added after a successful search is not picked
		// up.
		mCachedMainMeshes.RemoveAll( []( const UMeshComponent* mesh ) { return !mesh->GetName().Contains( TEXT( "MainMesh" ), ESearchCase::IgnoreCase ); } );
	}
	return mCachedMainMeshes;
}

void AKRBuildable::PlayConstructSound_Implementation()
{
	if( UAkAudioEvent* const Sound = UKRFactorySettings::Get()->GetRandomConstructionSound() )
	{
		UAkGameplayStatics::PostEvent( Sound, this );
	}
}

void AKRBuildable::PlayDismantleSound_Implementation()
{
	if( UAkAudioEvent* const Sound = UKRFactorySettings::Get()->GetRandomDismantleSound() )
	{
		UAkGameplayStatics::PostEvent( Sound, this );
	}
}

void AKRBuildable::GetAlienOverClockingSourceMesh_Implementation( UStaticMesh*& out_mesh, FTransform& out_transform ) const
{
	out_mesh = nullptr;
	out_transform = FTransform::Identity;
}
