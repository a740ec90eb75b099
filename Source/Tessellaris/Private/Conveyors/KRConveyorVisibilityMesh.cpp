#include "Conveyors/KRConveyorVisibilityMesh.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRConveyorItemSubSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorVisibilityMesh )

UKRConveyorVisibilityMesh::UKRConveyorVisibilityMesh()
{
	// The conveyor makes the box static once it has fitted it to its shape.
	SetMobility( EComponentMobility::Movable );
	SetCollisionEnabled( ECollisionEnabled::NoCollision );
	SetCanEverAffectNavigation( false );
	ComponentTags = { TEXT( "HologramIgnore" ), TEXT( "BuildEffectIgnore" ), TEXT( "OutlineIgnore" ) };

	// The box takes part in the visibility tests of a view, but in none of its passes.
	SetCastShadow( false );
	bRenderInMainPass = false;
	bRenderInDepthPass = false;
	bVisibleInRayTracing = false;
	bAffectDistanceFieldLighting = false;
	bAffectDynamicIndirectLighting = false;
}

void UKRConveyorVisibilityMesh::BeginPlay()
{
	Super::BeginPlay();
	mOwnerConveyor = FindOwnerConveyor();
}

void UKRConveyorVisibilityMesh::ReportVisibility() const
{
	if( mIsReported || !mOwnerConveyor || mOwnerConveyor->GetBlueprintDesigner() )
	{
		return;
	}
	AKRConveyorItemSubsystem* const Subsystem = AKRConveyorItemSubsystem::Get( GetWorld() );
	if( Subsystem && !mIsReported.exchange( true ) )
	{
		Subsystem->AddVisibleConveyor( *this );
	}
}
