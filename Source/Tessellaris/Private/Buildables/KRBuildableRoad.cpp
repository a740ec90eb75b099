/*
 * Builds a road from its saved or replicated spline points. The constructor creates the spline and
 * two unregistered connections; BeginPlay fills the spline, puts a connection at each end and
 * registers both. Damaged or too few points leave the road without pieces, but its connections are
 * still registered.
 */
#include "Buildables/KRBuildableRoad.h"

#include "Buildables/KRRoadConnectionComponent.h"
#include "Buildables/KRSplineShape.h"
#include "Hologram/KRRoadHologram.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRSplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRoad )

AKRBuildableRoad::AKRBuildableRoad( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRRoadHologram::StaticClass();
	mConnection0 = CreateConnection( TEXT( "Connection0" ) );
	mConnection1 = CreateConnection( TEXT( "Connection1" ) );
	mSplineComponent = CreateDefaultSubobject<UKRSplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetupAttachment( RootComponent );
}

UKRRoadConnectionComponent* AKRBuildableRoad::CreateConnection( FName name )
{
	UKRRoadConnectionComponent* const Connection = CreateDefaultSubobject<UKRRoadConnectionComponent>( name );
	Connection->SetupAttachment( RootComponent );
	Connection->SetMobility( EComponentMobility::Static );
	Connection->bAutoRegister = false; // A static component cannot move once it is registered, and BeginPlay has yet to place it.
	return Connection;
}

void AKRBuildableRoad::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Sent only with the actor's first replication, so the points must be final by then; clients
	// do not receive later changes.
	DOREPLIFETIME_CONDITION( AKRBuildableRoad, mSplineData, COND_InitialOnly );
}

void AKRBuildableRoad::BeginPlay()
{
	Super::BeginPlay();
	check( mConnection0 );
	check( mConnection1 );

	// A new spline component comes with default points, which would otherwise remain in front of
	// the road's own.
	mSplineComponent->ClearSplinePoints();
	if( KRSplineShape::AreUsable( mSplineData ) )
	{
		for( const FSplinePointData& Point : mSplineData )
		{
			// The last argument puts off the spline update, so it is rebuilt once after the loop
			// instead of after every point.
			mSplineComponent->AddSplinePointFromData( Point, ESplineCoordinateSpace::Local, false );
		}
		mSplineComponent->UpdateSpline();
		mSplineComponent->UpdateSplineMeshes();

		// Both connections face away from the road. The leave tangent at the start points into the
		// road and is therefore reversed, while the arrive tangent at the end already points out.
		// On a straight road along +X, the first connection faces -X and the second +X.
		mConnection0->SetRelativeLocationAndRotation( mSplineData[ 0 ].Location, ( -mSplineData[ 0 ].LeaveTangent ).Rotation() );
		mConnection1->SetRelativeLocationAndRotation( mSplineData.Last().Location, mSplineData.Last().ArriveTangent.Rotation() );
	}
	else
	{
		UE_LOG( LogGame, Warning, TEXT( "The road %s has %i spline points, which are damaged or fewer than 2. It is left without pieces." ), *GetName(),
			mSplineData.Num() );
	}
	// Registration happens on both branches. Without usable points the connections keep the
	// placement they were created with.
	mConnection0->RegisterComponent();
	mConnection1->RegisterComponent();
}
