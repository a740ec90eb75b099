/*
 * Keeps the track's membership of a signal block and draws that block as a coloured strip along
 * the rails. A change of block moves the vehicles on the track from the old block to the new one
 * and then stores the block's ID. The ID is replicated, so a client can colour the strip without
 * having the block itself. The strip's segments exist only while it is shown, and an empty list of
 * them means that it is hidden.
 */
#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Components/SplineComponent.h"
#include "Components/SplineMeshComponent.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"

void AKRBuildableRailroadTrack::SetSignalBlock( const TWeakPtr<FKRRailroadSignalBlock>& block )
{
	// Pinning keeps both blocks alive during the move. A block that has already gone pins to null
	// and is told nothing.
	const TSharedPtr<FKRRailroadSignalBlock> OldBlock = mSignalBlock.Pin();
	const TSharedPtr<FKRRailroadSignalBlock> NewBlock = block.Pin();
	UE_LOG( LogRailroad, Verbose, TEXT( "SetSignalBlock, '%s' got a new block. Block is valid: %d" ), *GetName(), NewBlock.IsValid() );
	if( NewBlock != OldBlock ) // Otherwise, only the ID of the block has changed.
	{
		for( AKRRailroadVehicle* const Vehicle : mVehicles )
		{
			if( OldBlock )
			{
				OldBlock->BlockExited( Vehicle );
			}
			if( NewBlock )
			{
				NewBlock->BlockEntered( Vehicle );
			}
		}
	}

	mSignalBlock = block;
	const int32 OldID = mSignalBlockID;
	mSignalBlockID = NewBlock ? NewBlock->GetBlockID() : INDEX_NONE;
	// The ID is compared separately, because the same block can come back with a new one.
	if( mSignalBlockID != OldID )
	{
		// Rep notifies do not run on the server by themselves, so it updates its own colour here.
		UpdateBlockVisualizationColor();
		// Without this, a dormant track would not send the new ID to clients.
		FlushNetDormancy();
	}
}

void AKRBuildableRailroadTrack::LeaveSignals()
{
	if( !HasAuthority() )
	{
		return;
	}
	for( UKRRailroadTrackConnectionComponent* const Connection : mConnections )
	{
		for( AKRBuildableRailroadSignal* const Signal : { Connection->GetFacingSignal(), Connection->GetTrailingSignal() } )
		{
			if( Signal )
			{
				Signal->RemoveConnection( Connection );
			}
		}
	}
}

void AKRBuildableRailroadTrack::OnRep_SignalBlockID() { UpdateBlockVisualizationColor(); }

void AKRBuildableRailroadTrack::ShowBlockVisualization()
{
	// A strip that is already shown is not built twice, and the mesh length must be above zero
	// because it is a divisor below.
	if( mBlockVisualizationComponents.IsEmpty() && !mSplineData.IsEmpty() && mMeshLength > 0.f )
	{
		const float Length = mSplineComponent->GetSplineLength();
		// The count is rounded up and the segments share the length equally. A track of 2500 with
		// a mesh of 1200 gives 3699 / 1200, cut to 3 segments of about 833 each.
		const int32 NumSegments = int32( FMath::Max( 1.f, ( Length + mMeshLength - 1.f ) / mMeshLength ) );
		for( int32 Index = 0; Index < NumSegments; ++Index )
		{
			AddBlockVisualizationSegment( Index * Length / NumSegments, Length / NumSegments );
		}
	}
	UpdateBlockVisualizationColor();
}

void AKRBuildableRailroadTrack::AddBlockVisualizationSegment( float start, float length )
{
	const auto GetLocation = [ this ]( float distance )
	{ return mSplineComponent->GetLocationAtDistanceAlongSpline( distance, ESplineCoordinateSpace::Local ); };
	// A spline mesh takes the length of its tangents into account. Scaling them to the segment's
	// length keeps the mesh evenly stretched.
	const auto GetTangent = [ this, length ]( float distance )
	{ return mSplineComponent->GetTangentAtDistanceAlongSpline( distance, ESplineCoordinateSpace::Local ).GetSafeNormal() * length; };

	USplineMeshComponent* const Segment = NewObject<USplineMeshComponent>( this );
	Segment->SetupAttachment( GetRootComponent() );
	Segment->SetMobility( EComponentMobility::Static );
	Segment->SetCanEverAffectNavigation( false );
	Segment->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Segment->SetCastShadow( false );
	Segment->SetStaticMesh( mBlockVisualizationMesh );
	Segment->SetStartAndEnd( GetLocation( start ), GetTangent( start ), GetLocation( start + length ), GetTangent( start + length ) );
	mBlockVisualizationComponents.Add( Segment );
	// Registration comes last, because a registered static component refuses a new mesh during
	// play.
	Segment->RegisterComponent();
}

void AKRBuildableRailroadTrack::StopBlockVisualization()
{
	for( USplineMeshComponent* const Segment : mBlockVisualizationComponents )
	{
		if( Segment )
		{
			Segment->DestroyComponent();
		}
	}
	// ShowBlockVisualization builds new segments only if this list is empty.
	mBlockVisualizationComponents.Empty();
}

void AKRBuildableRailroadTrack::UpdateBlockVisualizationColor()
{
	const AKRRailroadSubsystem* const Subsystem = mBlockVisualizationComponents.IsEmpty() ? nullptr : AKRRailroadSubsystem::Get( GetWorld() );
	// Without a block, the segments keep the colour they had.
	if( !Subsystem || mSignalBlockID == INDEX_NONE )
	{
		return;
	}
	const FLinearColor Color = Subsystem->GetBlockVisualizationColor( mSignalBlockID );
	for( USplineMeshComponent* const Segment : mBlockVisualizationComponents )
	{
		// Red, green and blue take three consecutive floats, and the material has to read them
		// from the same start index.
		Segment->SetCustomPrimitiveDataFloat( mBlockVisualizationColorDataStartIndex, Color.R );
		Segment->SetCustomPrimitiveDataFloat( mBlockVisualizationColorDataStartIndex + 1, Color.G );
		Segment->SetCustomPrimitiveDataFloat( mBlockVisualizationColorDataStartIndex + 2, Color.B );
		Segment->MarkRenderStateDirty();
	}
}
