/*
 * Shows the production status of a factory on its main meshes through material parameters.
 * OnRegister looks up the factory and gathers its meshes, the tick compares the factory's status
 * and power with the cached values and writes to the materials only when one differs, and
 * OnUnregister lets go of the factory and the meshes. In a factory hologram without a factory
 * around it no meshes are gathered, so the tick is switched off.
 */
#include "Rendering/KRProductionIndicatorComponent.h"

#include "Buildables/KRBuildableFactory.h"
#include "Components/MeshComponent.h"
#include "Hologram/KRFactoryHologram.h"
#include "KRProductionStatusColor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProductionIndicatorComponent )

UKRProductionIndicatorComponent::UKRProductionIndicatorComponent() { PrimaryComponentTick.bCanEverTick = true; }

void UKRProductionIndicatorComponent::OnRegister()
{
	Super::OnRegister();

	mOwningFactory = GetTypedOuter<AKRBuildableFactory>();
	checkf( mOwningFactory || GetTypedOuter<AKRFactoryHologram>(), TEXT( "A production indicator must belong to a factory or a factory hologram." ) );
	if( mOwningFactory )
	{
		mMainMeshes.Append( mOwningFactory->GetMainMeshes() );
	}
	if( mMainMeshes.IsEmpty() )
	{
		// Without clearing the start flag, the beginning of play would switch the tick on again.
		PrimaryComponentTick.bStartWithTickEnabled = false;
		SetComponentTickEnabled( false );
	}
	UE_LOG(
		LogTemp, Error, TEXT( "[%s]Legacy indicator implemented please replace with `UKRProductionIndicatorInstanceComponent`" ), *GetNameSafe( GetOwner() ) );
}

void UKRProductionIndicatorComponent::OnUnregister()
{
	mOwningFactory = nullptr;
	// Registering again appends the factory's meshes, so without this reset they would be listed
	// twice.
	mMainMeshes.Reset();
	Super::OnUnregister();
}

void UKRProductionIndicatorComponent::TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction )
{
	Super::TickComponent( deltaTime, tickType, thisTickFunction );
	if( !mOwningFactory )
	{
		return;
	}
	// A mesh can be destroyed while this component stays registered, so dead entries are dropped
	// before the loops below call into them.
	mMainMeshes.RemoveAll( []( const UMeshComponent* mesh ) { return !IsValid( mesh ); } );

	if( const EProductionStatus Status = mOwningFactory->GetProductionIndicatorStatus(); Status != mCachedStatus )
	{
		mCachedStatus = Status;
		for( UMeshComponent* const Mesh : mMainMeshes )
		{
			Mesh->SetVectorParameterValueOnMaterials( TEXT( "ProductionIndicator" ), GetProductionStatusColor( Status ) );
		}
	}
	if( mOwningFactory->HasPower() != mCachedHasPower )
	{
		mCachedHasPower = mOwningFactory->HasPower();
		for( UMeshComponent* const Mesh : mMainMeshes )
		{
			// The light stays on when the power goes, so that it can show the error.
			Mesh->SetScalarParameterValueOnMaterials( TEXT( "Light_HasPower" ), 1.f );
		}
	}
}
