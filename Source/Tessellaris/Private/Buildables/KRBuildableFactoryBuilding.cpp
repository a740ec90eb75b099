/*
 * Gives a factory building a colored mesh proxy, and offers a lightweight variant that goes
 * without the component and is marked as managed by the lightweight buildable subsystem.
 */
#include "Buildables/KRBuildableFactoryBuilding.h"

#include "Engine/StaticMesh.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableFactoryBuilding )

const FName AKRBuildableFactoryBuilding::MeshComponentFName( TEXT( "BuildingMeshProxy" ) );

AKRBuildableFactoryBuilding::AKRBuildableFactoryBuilding( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	// Optional, so that a subclass can leave it out by name, as the lightweight class below does.
	// The pointer is then null and has to be tested before use.
	mMeshComponentProxy = CreateOptionalDefaultSubobject<UKRColoredInstanceMeshProxy>( MeshComponentFName );
	if( mMeshComponentProxy )
	{
		mMeshComponentProxy->SetupAttachment( RootComponent );
		mMeshComponentProxy->SetCollisionProfileName( TEXT( "BuildingMesh" ) );
		mMeshComponentProxy->SetGenerateOverlapEvents( false );
	}
}

AKRBuildableFactoryBuildingLightweight::AKRBuildableFactoryBuildingLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{
	mManagedByLightweightBuildableSubsystem = true;
}
