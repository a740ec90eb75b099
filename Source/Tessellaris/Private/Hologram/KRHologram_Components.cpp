/*
 * Gives the hologram its looks by copying the mesh components of the class to be built, and
 * recolours them as placement changes. SetupComponents hands SetupComponent to the duplicator as a
 * callback, which makes, attaches and registers one mesh at a time. SetMaterial and
 * SetMaterialState later find the meshes by HOLOGRAM_MESH_TAG, so a mesh without that tag keeps
 * its material and stencil.
 */
#include "Hologram/KRHologram.h"

#include "Buildables/KRBuildable.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRComponentHelpers.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KROutlineColor.h"

// The function is only referenced, not stored, so lambdas that capture locals are fine here.
// Passing false leaves out components of child actors.
static void ForEachHologramMesh( const AKRHologram& hologram, TFunctionRef<void( UMeshComponent& )> function )
{
	hologram.ForEachComponent<UMeshComponent>( false,
		[ &function ]( UMeshComponent* mesh )
		{
			if( mesh->ComponentHasTag( AKRHologram::HOLOGRAM_MESH_TAG ) )
			{
				function( *mesh );
			}
		} );
}

void AKRHologram::SetupComponents()
{
	KRComponentHelpers::DuplicateComponents( mBuildClass, RootComponent,
		KRComponentHelpers::FComponentDuplicator::CreateUObject( this, &AKRHologram::SetupComponent ), &mGeneratedAbstractComponents );
}

USceneComponent* AKRHologram::DuplicateSceneComponent( USceneComponent& templateComponent, FName componentName )
{
	// The template is passed as the archetype, so the copy starts with its property values but
	// belongs to the hologram.
	USceneComponent* const Copy = NewObject<USceneComponent>( this, templateComponent.GetClass(), componentName, RF_NoFlags, &templateComponent );
	Copy->SetMobility( EComponentMobility::Movable );
	// Every machine makes its own copies, and does so only after the hologram's first values have arrived.
	Copy->SetIsReplicated( false );
	return Copy;
}

// Returns null when no mesh is made: for a static mesh with the ignore tag, and for a component
// that is neither a static nor a skeletal mesh.
USceneComponent* AKRHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	UMeshComponent* Mesh = nullptr;
	if( UStaticMeshComponent* const StaticTemplate = Cast<UStaticMeshComponent>( componentTemplate ) )
	{
		if( StaticTemplate->ComponentHasTag( FHologramHelpers::HologramIgnoreTag ) )
		{
			return nullptr;
		}
		Mesh = DuplicateComponent( attachParent, StaticTemplate, componentName );
		if( UKRColoredInstanceMeshProxy* const Proxy = Cast<UKRColoredInstanceMeshProxy>( Mesh ) )
		{
			Proxy->mBlockInstancing = true;
		}
	}
	else if( USkeletalMeshComponent* const SkeletalTemplate = Cast<USkeletalMeshComponent>( componentTemplate ) )
	{
		USkeletalMeshComponent* const Skeletal = DuplicateComponent( attachParent, SkeletalTemplate, componentName );
		// A simulating body would come loose from its parent and no longer follow the hologram.
		// Clearing the animation as well leaves the mesh without anything to play.
		Skeletal->BodyInstance.bSimulatePhysics = false;
		Skeletal->SetAnimation( nullptr );
		Skeletal->SetAnimInstanceClass( nullptr );
		Mesh = Skeletal;
	}

	if( Mesh )
	{
		// Must come before the mesh is registered, as SetupAttachment is meant for unregistered
		// components.
		Mesh->SetupAttachment( attachParent, attachSocketName );
		FHologramHelpers::RegisterAsHologramMesh( *Mesh );
	}
	return Mesh;
}

TArray<UStaticMeshComponent*> AKRHologram::SpawnLightWeightInstanceData( USceneComponent* attachParent )
{
	TArray<UStaticMeshComponent*> Meshes;
	// Instances are read from the class defaults, since no buildable exists yet. For a class that
	// is not a buildable the result is empty.
	if( AKRBuildable* const Defaults = Cast<AKRBuildable>( mBuildClass.GetDefaultObject() ) )
	{
		KRComponentHelpers::CreateHologramMeshesForInstances( *Defaults, *this, *attachParent, &Meshes );
	}
	return Meshes;
}

void AKRHologram::SetMaterial( UMaterialInterface* material )
{
	ForEachHologramMesh( *this,
		[ material ]( UMeshComponent& mesh )
		{
			// A mesh can have several material slots, and a slot left out would keep its original
			// look.
			for( int32 Slot = 0; Slot < mesh.GetNumMaterials(); ++Slot )
			{
				mesh.SetMaterial( Slot, material );
			}
		} );
}

void AKRHologram::SetMaterialState( EHologramMaterialState state )
{
	const uint8 Stencil = GetStencilForHologramMaterialState( state );
	ForEachHologramMesh( *this,
		[ Stencil ]( UMeshComponent& mesh )
		{
			// The stencil value is drawn only in the custom depth pass, so that pass has to be on.
			mesh.SetRenderCustomDepth( true );
			mesh.SetCustomDepthStencilValue( Stencil );
		} );
}

uint8 AKRHologram::GetStencilForHologramMaterialState( EHologramMaterialState state ) const
{
	switch( state )
	{
	case EHologramMaterialState::HMS_WARNING: return static_cast<uint8>( EOutlineColor::OC_SOFTCLEARANCE );
	case EHologramMaterialState::HMS_ERROR: return static_cast<uint8>( EOutlineColor::OC_INVALIDHOLOGRAM );
	// HMS_OK ends up here, as does a state without a case of its own.
	default: return static_cast<uint8>( EOutlineColor::OC_HOLOGRAM );
	}
}
