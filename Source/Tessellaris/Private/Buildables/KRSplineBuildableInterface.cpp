/*
 * Gives buildings along a spline their bounds, their spline component and the mesh segments for
 * effects, all from what the implementing class returns through its getters.
 */
#include "Buildables/KRSplineBuildableInterface.h"

#include "Components/SplineMeshComponent.h"
#include "GameFramework/Actor.h"
#include "Rendering/KRSplineMeshGenerationLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSplineBuildableInterface )

FBox IKRSplineBuildableInterface::GetSplineBoundingBox() const
{
	const USplineComponent* const SplineComponent = GetSplineComponent();
	check( SplineComponent );
	// No place on the spline is farther from its middle than half its length, however it bends.
	// For a length of 800, the box reaches 400 from the middle along each axis, which is simple
	// but often much too large.
	const float HalfLength = 0.5f * SplineComponent->GetSplineLength();
	const FVector Middle = SplineComponent->GetLocationAtDistanceAlongSpline( HalfLength, ESplineCoordinateSpace::World );
	return FBox( Middle - FVector( HalfLength ), Middle + FVector( HalfLength ) );
}

void IKRSplineBuildableInterface::PopulateSplineComponentFromSplinePointsData()
{
	USplineComponent* const Spline = GetSplineComponent();
	// The false here and below puts off the rebuilding of the spline's tables, which UpdateSpline
	// then does once for all points.
	Spline->ClearSplinePoints( false );
	for( const FSplinePointData& Point : GetSplinePointData() )
	{
		Spline->AddSplinePointFromData( Point, ESplineCoordinateSpace::Local, false );
	}
	Spline->UpdateSpline();
}

TArray<USplineMeshComponent*> IKRSplineBuildableInterface::CreateEffectSegments( AActor* owner ) const
{
	TArray<USplineMeshComponent*> Segments;
	for( const FSplineMeshPiece& Piece :
		UKRSplineMeshGenerationLibrary::DivideSplineEvenly( GetSplineComponent(), GetMeshLength(), ESplineCoordinateSpace::World ) )
	{
		USplineMeshComponent* const Segment = NewObject<USplineMeshComponent>( owner );
		Segment->SetMobility( EComponentMobility::Movable );
		Segment->SetStaticMesh( GetSplineMesh() );
		// The pieces are in world space, but a spline mesh reads them in its own. A segment
		// therefore only fits if it stands unrotated at the world origin. Attaching and
		// registering it is left to the caller.
		Segment->SetStartAndEnd( Piece.Start, Piece.StartTangent, Piece.End, Piece.EndTangent, true );
		Segment->SetForcedLodModel( 1 );
		Segments.Add( Segment );
	}
	return Segments;
}
