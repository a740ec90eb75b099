// The path on a square map.

#include "Components/SplineComponent.h"
#include "Map/KRMapFunctionLibrary.h"
#include "Map/KRMinimapCaptureActor.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRTargetPoint.h"

namespace
{
	/** Relates the normalised map to a square widget that shows a part of it. */
	struct FPathMapWindow
	{
		// Corner of the window in normalised map coordinates; ToDisplay() maps it to (0, 0).
		FVector2D Origin = FVector2D::ZeroVector;
		float Zoom = 1.f;
		float DisplaySize = 0.f;

		/** Puts the box of the path into the middle of a window of twice its size. */
		FPathMapWindow( const FBox2D& bounds, float displaySize )
			: DisplaySize( displaySize )
		{
			// For a box from (0.4, 0.4) to (0.6, 0.5) the side is 0.2, the origin (0.3, 0.25) and
			// the zoom 2.5, so the window covers 0.4 of the map and the centre of the box lands at
			// half the display size. The side must not be zero, which GetMapData() makes sure of.
			const double Side = bounds.GetSize().GetMax();
			Origin = bounds.GetCenter() - FVector2D( Side, Side );
			Zoom = float( 1.0 / ( 2.0 * Side ) );
		}

		FVector2D ToDisplay( const FVector2D& position ) const { return ( position - Origin ) * ( DisplaySize * Zoom ); }
		/** Returns the transform that shows the window when the widget draws the whole map with it. */
		FWidgetTransform GetMapTransform() const
		{
			FWidgetTransform Transform;
			Transform.Scale = FVector2D( Zoom, Zoom );
			// A widget scales about its centre, so the first term brings its corner back to zero
			// and the second moves the window's origin there. With a zoom of 2.5, a size of 400
			// and the origin above, this is 300 - 300 = 0 and 300 - 250 = 50.
			Transform.Translation = FVector2D( 1.0, 1.0 ) * ( ( Zoom - 1.f ) * DisplaySize / 2.f ) - Origin * ( Zoom * DisplaySize );
			return Transform;
		}
	};
}

// The output is emptied first and stays empty without a path, a minimap or a positive number of
// points. CreatePath() has to have built mPath before.
void AKRDrivingTargetList::GetMapData( float displaySize, int32 numberOfPoints, FDrivingTargetListMapData& out_data )
{
	out_data = FDrivingTargetListMapData();
	if( !mCachedMinimapCaptureActor )
	{
		mCachedMinimapCaptureActor = UKRMapFunctionLibrary::GetMinimapCaptureActor( this );
	}
	if( !mPath || !mCachedMinimapCaptureActor || numberOfPoints <= 0 )
	{
		return;
	}
	const auto Normalize = [ this ]( const FVector& location ) { return UKRMapFunctionLibrary::GetNormalizedPosition( mCachedMinimapCaptureActor, location ); };

	FBox2D Bounds( ForceInit );
	for( int32 Index = 0; Index <= numberOfPoints; ++Index )
	{
		// Key 0 is the first target and key mTargetCount is the first one again, so the line
		// closes. Eight targets and four steps give the keys 0, 2, 4, 6 and 8, one point more than
		// steps.
		const float Key = float( Index ) * mTargetCount / numberOfPoints;
		out_data.PathPoints.Add( Normalize( mPath->GetLocationAtSplineInputKey( Key, ESplineCoordinateSpace::World ) ) );
		Bounds += out_data.PathPoints.Last();
	}
	// If all points fall together, the window would have no size and the zoom would divide by
	// zero.
	if( Bounds.GetSize().IsZero() )
	{
		out_data = FDrivingTargetListMapData();
		return;
	}
	const FPathMapWindow Window( Bounds, displaySize );
	out_data.MapTransform = Window.GetMapTransform();
	for( FVector2D& Point : out_data.PathPoints )
	{
		Point = Window.ToDisplay( Point );
	}

	TArray<FVector> StationLocations;
	const AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() );
	for( const AKRTargetPoint* Target = Manager ? mFirst.Get() : nullptr; Target; Target = Target->GetNext() )
	{
		AKRDockingStationInfo* const Station = Target->GetHostStation();
		const auto StandsForStation = [ Station ]( const UKRActorRepresentation* representation )
		{ return representation && representation->GetRealActor() == Station; };
		if( const TObjectPtr<UKRActorRepresentation>* const Found = Station ? Manager->GetAllRepresentations().FindByPredicate( StandsForStation ) : nullptr )
		{
			out_data.Stations.Add( { *Found, Window.ToDisplay( Normalize( Target->GetActorLocation() ) ) } );
			// Each point at a station adds an entry to the output, but the station's location is
			// needed only once for placing the arrows.
			StationLocations.AddUnique( Station->GetRealActorLocation() );
		}
	}

	// The arrows are half a lap apart, where they are far from each other and from the stations.
	const AKRTargetPoint* Arrows[ 2 ] = {};
	double LargestGapSq = 0.0;
	// Both pointers advance together and Opposite wraps around: with eight targets it starts at
	// index 4, and when Target is at 5 it is at 1.
	const AKRTargetPoint* Opposite = mTargetCount >= 2 ? FindTargetByIndex( mTargetCount / 2 ) : mFirst.Get();
	for( const AKRTargetPoint* Target = mFirst; Target; Target = Target->GetNext(), Opposite = GetNextTarget( Opposite ) )
	{
		double GapSq = FVector::DistSquared( Target->GetActorLocation(), Opposite->GetActorLocation() );
		for( const FVector& Station : StationLocations )
		{
			GapSq = FMath::Min( GapSq, FVector::DistSquared( Target->GetActorLocation(), Station ) );
			GapSq = FMath::Min( GapSq, FVector::DistSquared( Opposite->GetActorLocation(), Station ) );
		}
		// The smallest of the distances decides, and the pair with the largest such value wins. A
		// single target is its own opposite with a gap of zero, so it gets no arrows.
		if( GapSq > LargestGapSq )
		{
			LargestGapSq = GapSq;
			Arrows[ 0 ] = Target;
			Arrows[ 1 ] = Opposite;
		}
	}
	for( const AKRTargetPoint* const Arrow : Arrows )
	{
		if( Arrow )
		{
			FWidgetTransform& Transform = out_data.ArrowTransforms.AddDefaulted_GetRef();
			Transform.Translation = Window.ToDisplay( Normalize( Arrow->GetActorLocation() ) );
			Transform.Angle = float( Arrow->GetActorRotation().Yaw );
		}
	}
}
