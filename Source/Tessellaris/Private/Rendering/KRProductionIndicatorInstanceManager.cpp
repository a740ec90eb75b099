/*
 * Draws the indicator lights through one hierarchical instanced mesh component per production
 * status and tracks which handle owns which instance. The handle array of a status runs parallel
 * to the instances of its component, so that a HandleID is an index into both. Adding appends to
 * both, and removing moves the last entry into the gap in both. SetupInstanceLists has to run
 * first, because AddInstance does nothing without the components.
 */
#include "Rendering/KRProductionIndicatorInstanceManager.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "KRProductionStatusColor.h"
#include "Rendering/KROptimizationSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProductionIndicatorInstanceManager )

void UKRProductionIndicatorInstanceManager::SetupInstanceLists( UStaticMesh* mesh )
{
	checkf( mInstanceComponents.IsEmpty(), TEXT( "The indicator lists are set up already." ) );
	const FCullSettings* const Distances = GetDefault<UKROptimizationSettings>()->mCullDistances.Find( EDistanceCullCategory::KRDDC_ProductionIndicators );

	// Creating the components in the order of the enum makes the array index equal to the status
	// value, which GetInstanceComponent relies on.
	for( int32 Status = 0; Status < int32( EProductionStatus::IS_MAX ); ++Status )
	{
		UHierarchicalInstancedStaticMeshComponent* const Instances = NewObject<UHierarchicalInstancedStaticMeshComponent>( GetOuter() );
		Instances->SetupAttachment( this );
		Instances->SetStaticMesh( mesh );
		Instances->SetCastShadow( false );
		Instances->SetCullDistances( Distances ? Distances->mMinDistance : -1, Distances ? Distances->mMaxDistance : -1 );
		// The mesh has to be set before this, since the parameter goes to the materials that come
		// with it.
		Instances->SetVectorParameterValueOnMaterials( TEXT( "Emissive Color" ), GetProductionStatusColor( EProductionStatus( Status ) ) );
		Instances->RegisterComponent();
		mInstanceComponents.Add( Instances );
	}
}

UHierarchicalInstancedStaticMeshComponent* UKRProductionIndicatorInstanceManager::GetInstanceComponent( EProductionStatus status ) const
{
	return mInstanceComponents.IsValidIndex( int32( status ) ) ? mInstanceComponents[ int32( status ) ].Get() : nullptr;
}

void UKRProductionIndicatorInstanceManager::AddInstance( const FTransform& transform, InstanceHandle& handle, EProductionStatus status )
{
	UHierarchicalInstancedStaticMeshComponent* const Instances = GetInstanceComponent( status );
	if( !Instances )
	{
		return;
	}
	checkf( !handle.IsInstanced(), TEXT( "The indicator handle is registered already." ) );
	handle.HandleID = Instances->AddInstance( transform );
	handle.Status = status;
	// The array keeps the address of the handle, so the handle must neither move nor be destroyed
	// until it is removed.
	const int32 Position = mHandles[ int32( status ) ].Add( &handle );
	check( Position == handle.HandleID );
	Instances->MarkRenderStateDirty();
}

void UKRProductionIndicatorInstanceManager::RemoveInstance( InstanceHandle& handle )
{
	TArray<InstanceHandle*>& Handles = mHandles[ int32( handle.Status ) ];
	const int32 Index = handle.HandleID;
	checkf( Handles.IsValidIndex( Index ) && Handles[ Index ] == &handle, TEXT( "The indicator handle is not registered." ) );
	// The last handle takes over the freed index, as the last instance does. With three handles
	// and Index 0, handle 2 gets ID 0 and moves to slot 0. If the removed handle is itself the
	// last, this line changes nothing, and the reset below still has the final word.
	Handles.Last()->HandleID = Index;
	Handles.RemoveAtSwap( Index, 1, EAllowShrinking::No );
	handle.HandleID = INDEX_NONE;

	UHierarchicalInstancedStaticMeshComponent* const Instances = GetInstanceComponent( handle.Status );
	Instances->RemoveInstance( Index );
	if( Handles.IsEmpty() )
	{
		// An emptied list gets its tree rebuilt at once, forced and not asynchronously.
		Instances->ClearInstances();
		Instances->BuildTreeIfOutdated( false, true );
	}
	else
	{
		Instances->MarkRenderStateDirty();
	}
}

void UKRProductionIndicatorInstanceManager::MoveInstance( const FTransform& transform, InstanceHandle& handle, EProductionStatus newStatus )
{
	if( handle.Status != newStatus )
	{
		// Another status means another component, so the handle gets a new HandleID. It must be
		// registered, or the check in RemoveInstance fails.
		RemoveInstance( handle );
		AddInstance( transform, handle, newStatus );
	}
}

void UKRProductionIndicatorInstanceManager::ClearInstances()
{
	for( int32 Status = 0; Status < mInstanceComponents.Num(); ++Status )
	{
		mInstanceComponents[ Status ]->ClearInstances();
		for( InstanceHandle* const Handle : mHandles[ Status ] )
		{
			// The handles outlive their instances, so each is marked as unregistered before the
			// array forgets it.
			Handle->HandleID = INDEX_NONE;
		}
		mHandles[ Status ].Reset();
	}
}
