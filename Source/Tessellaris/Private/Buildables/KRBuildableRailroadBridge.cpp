/*
 * Builds the bridge's spline and its meshes from replicated points when play begins, and destroys
 * a bridge whose points are unusable.
 */
#include "Buildables/KRBuildableRailroadBridge.h"

#include "Buildables/KRSplineShape.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRSplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRailroadBridge )

AKRBuildableRailroadBridge::AKRBuildableRailroadBridge()
{
	mSplineComponent = CreateDefaultSubobject<UKRSplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetupAttachment( RootComponent );
}

void AKRBuildableRailroadBridge::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The points travel with the first replication of the actor and not again, so a later change
	// on the server would not reach clients that already have the bridge.
	DOREPLIFETIME_CONDITION( AKRBuildableRailroadBridge, mSplineData, COND_InitialOnly );
}

void AKRBuildableRailroadBridge::BeginPlay()
{
	Super::BeginPlay();
	if( !KRSplineShape::AreUsable( mSplineData ) )
	{
		UE_LOG( LogGame, Error, TEXT( "%s::BeginPlay, the %i spline points are damaged or fewer than 2. The bridge is destroyed." ), *GetName(),
			mSplineData.Num() );
		Destroy();
		return;
	}
	// Passing false here and below puts off the rebuild until the single UpdateSpline call after
	// the last point.
	mSplineComponent->ClearSplinePoints( false );
	for( const FSplinePointData& Point : mSplineData )
	{
		mSplineComponent->AddSplinePointFromData( Point, ESplineCoordinateSpace::Local, false );
	}
	mSplineComponent->UpdateSpline();
	mSplineComponent->UpdateSplineMeshes();
}

float AKRBuildableRailroadBridge::GetLength() const { return mSplineComponent->GetSplineLength(); }
