/*
 * Works out where the lift of a pump ends along connected pipelines, and uses those points to
 * preview the pump being placed and to snap it to where an existing pump's lift ends. Each tick
 * walks on from the snapped pipeline in the hologram's forward direction, while a snap searches
 * the pipes around the aimed pipeline and walks from the pumps that push into them. Both use the
 * same walk, which samples splines until a target height is reached, passes from pipeline to
 * pipeline and recurses at junctions. It yields one distance for each pipeline where the height is
 * reached, and a tree of stretches that can be queried by distance.
 */
#include "Hologram/KRPipelinePumpHologram.h"

#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildablePipelineJunction.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipelinePumpHologram )

namespace HeadLift
{
	/** Returns the height by which a pump lifts, in world units. */
	static float GetHeight( const AKRBuildablePipelinePump& pump ) { return pump.GetDesignHeadLift() * 100.f; }

	static FTransform GetTransformAt( const USplineComponent& spline, float distance )
	{
		return spline.GetTransformAtDistanceAlongSpline( distance, ESplineCoordinateSpace::World );
	}

	static double GetHeightAt( const USplineComponent& spline, float distance ) { return spline.GetWorldLocationAtDistanceAlongSpline( distance ).Z; }

	/** Returns whether something that heads along a direction at a location on the pipeline moves towards the pipeline's start. */
	static bool IsAgainst( const AKRBuildablePipeline& pipeline, const FVector& location, const FVector& direction )
	{
		// The sign of the dot product decides. A direction at a right angle to the pipeline gives
		// zero and counts as against it.
		return ( pipeline.GetSplineComponent()->FindDirectionClosestToWorldLocation( location, ESplineCoordinateSpace::World ) | direction ) <= 0.0;
	}

	static const TCHAR* GetNetModeName( ENetMode netMode )
	{
		switch( netMode )
		{
		case NM_DedicatedServer: return TEXT( "DedicatedServer" );
		case NM_ListenServer: return TEXT( "ListenServer" );
		case NM_Client: return TEXT( "Client" );
		default: return TEXT( "Standalone" );
		}
	}

	/** Returns the building that a connection is linked to, or null. */
	static AActor* GetNeighbour( const UKRPipeConnectionComponentBase& connection )
	{
		return connection.IsConnected() ? connection.GetConnection()->GetOwner() : nullptr;
	}
}

// --- The path ---

void FPumpHeadLiftLocationPath::SetData( const USplineComponent* spline, float startDistance, float endDistance, bool reverse )
{
	// Both distances are measured from the spline's own start, so a reversed stretch runs from the
	// larger to the smaller one, for example from 800 down to 300.
	Spline = spline;
	StartDistance = startDistance;
	EndDistance = endDistance;
	bReverse = reverse;
}

FPumpHeadLiftLocationPath& FPumpHeadLiftLocationPath::AddNextPath( const USplineComponent* spline, float startDistance, float endDistance, bool reverse )
{
	// The returned reference points into NextPaths. Adding another path to the same parent may
	// move the elements, so finish with one before adding the next.
	FPumpHeadLiftLocationPath& Next = NextPaths.AddDefaulted_GetRef();
	Next.SetData( spline, startDistance, endDistance, reverse );
	return Next;
}

float FPumpHeadLiftLocationPath::GetLongestPathLength() const
{
	// Only the longest branch counts: a stretch of 300 followed by branches of 200 and 500 gives
	// 800.
	float LongestNext = 0.f;
	for( const FPumpHeadLiftLocationPath& Next : NextPaths )
	{
		LongestNext = FMath::Max( LongestNext, Next.GetLongestPathLength() );
	}
	return GetLength() + LongestNext;
}

// Returns one transform for each branch that is long enough, so a fork gives several and a
// distance beyond the end gives none. A stretch whose spline is gone also cuts off the stretches
// behind it.
TArray<FTransform> FPumpHeadLiftLocationPath::GetTransformsAtDistance( float distance ) const
{
	TArray<FTransform> Transforms;
	if( !Spline.IsValid() )
	{
		return Transforms;
	}
	if( distance >= 0.f && distance <= GetLength() )
	{
		Transforms.Add( HeadLift::GetTransformAt( *Spline, StartDistance + ( bReverse ? -distance : distance ) ) );
		return Transforms;
	}
	for( const FPumpHeadLiftLocationPath& Next : NextPaths )
	{
		// The rest of the distance is measured from the start of the next stretch: 450 on a
		// stretch of 300 becomes 150 on each of its successors.
		Transforms.Append( Next.GetTransformsAtDistance( distance - GetLength() ) );
	}
	return Transforms;
}

// --- The hologram ---

AKRPipelinePumpHologram::AKRPipelinePumpHologram()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
}

TArray<FTransform> AKRPipelinePumpHologram::GetTransformsAtDistanceAlongPath( const FPumpHeadLiftLocationPath& path, float distance )
{
	return path.GetTransformsAtDistance( distance );
}

TArray<FTransform> AKRPipelinePumpHologram::GetTransformsAtNormalizedDistanceAlongPath( const FPumpHeadLiftLocationPath& path, float normalizedDistance )
{
	// The fraction refers to the longest way through the tree. If that is 800, then 0.5 asks for
	// 400, and branches that end before 400 add nothing.
	return path.GetTransformsAtDistance( FMath::Clamp( normalizedDistance, 0.f, 1.f ) * path.GetLongestPathLength() );
}

void AKRPipelinePumpHologram::Tick( float dt )
{
	Super::Tick( dt );

	// Emptied before the early returns below, so that no end points of an earlier tick stay
	// visible when there is nothing to walk.
	mHeadLiftEndTransforms.Reset();
	UE_LOG( LogTemp, VeryVerbose, TEXT( "%s: %s" ), HeadLift::GetNetModeName( GetNetMode() ), mSnappedPipe ? TEXT( "Exists" ) : TEXT( "Null" ) );

	// A client may receive a pipeline a moment before that has its spline.
	AKRBuildablePipeline* const Pipeline = Cast<AKRBuildablePipeline>( mSnappedPipe );
	if( !IsValid( Pipeline ) || !Pipeline->HasActorBegunPlay() )
	{
		// TrySnapToActor filled these, and they lose their meaning together with the pipeline.
		mHeadLiftSnapTransforms.Reset();
		mCurrentHeadLiftPath.Clear();
		return;
	}
	const AKRBuildablePipelinePump* const Pump = GetDefaultBuildable<AKRBuildablePipelinePump>();
	if( !Pump )
	{
		return;
	}

	FHeadLiftPoints Points;
	Points.Reserve( 3 * mMaxJunctionRecursions );
	const bool IsReversed = HeadLift::IsAgainst( *Pipeline, GetActorLocation(), GetActorForwardVector() );
	FindLocationsWithHeightDifferenceOnPipeline(
		Points, mCurrentHeadLiftPath, Pipeline, GetActorLocation(), HeadLift::GetHeight( *Pump ), IsReversed, mMaxJunctionRecursions, 0.f );
	for( const auto& Point : Points )
	{
		mHeadLiftEndTransforms.Add( HeadLift::GetTransformAt( *Point.Key->GetSplineComponent(), Point.Value ) );
	}
}

bool AKRPipelinePumpHologram::TrySnapToActor( const FHitResult& hitResult )
{
	constexpr double SnapDistance = 200.0;

	AKRBuildablePipeline* const Aimed = Cast<AKRBuildablePipeline>( hitResult.GetActor() );
	if( !Aimed || mBuildStep == EPipeAttachmentBuildStep::PABS_AdjustRotation )
	{
		return Super::TrySnapToActor( hitResult );
	}

	FHeadLiftPoints Points;
	TArray<FPumpHeadLiftLocationPath> Paths;
	FindHeadLiftSnappingLocations( Aimed, Points, Paths );

	// The hit lies on the pipe's surface but the points lie on its spline, so the aim is moved
	// onto the spline before the two are compared.
	const FVector Aim = Aimed->GetSplineComponent()->FindLocationClosestToWorldLocation( hitResult.Location, ESplineCoordinateSpace::World );
	bool IsSnapped = false;
	mHeadLiftSnapTransforms.Reset( Points.Num() );
	for( const auto& Point : Points )
	{
		const FTransform Transform = HeadLift::GetTransformAt( *Point.Key->GetSplineComponent(), Point.Value );
		// Only a point on the aimed pipeline itself can catch the hologram, and only within 200
		// units along a straight line. The other points are kept as transforms to show where else
		// a pump would fit.
		if( Point.Key == Aimed && FVector::DistSquared( Transform.GetLocation(), Aim ) <= FMath::Square( SnapDistance ) )
		{
			SnapToHeadLiftPoint( *Aimed, Point.Value );
			IsSnapped = true;
		}
		else
		{
			mHeadLiftSnapTransforms.Add( Transform );
		}
	}
	// The base class must not place the hologram again once a lift point has caught it.
	return IsSnapped || Super::TrySnapToActor( hitResult );
}

void AKRPipelinePumpHologram::SnapToHeadLiftPoint( AKRBuildablePipeline& pipeline, float distance )
{
	constexpr double VerticalCosine = 0.9999;

	ClearSnap();
	mSnappedPipe = &pipeline;
	mSnappedPipeOffset = distance;
	mSnappedBuilding = &pipeline;

	FVector Location, Direction;
	pipeline.GetLocationAndDirectionAtOffset( distance, Location, Direction );
	// A rotation needs an up vector that is not parallel to the direction. Within about 0.8
	// degrees of vertical, up or down, the world's forward axis takes its place.
	const FVector Up = FMath::Abs( Direction.Z ) >= VerticalCosine ? FVector::ForwardVector : FVector::UpVector;
	SetActorLocationAndRotation( Location, GetRotationOnPipe( Direction, Up, true ) );
}

// --- Walking the pipes ---

void AKRPipelinePumpHologram::FindHeadLiftSnappingLocations(
	AKRBuildablePipeline* pipeline, FHeadLiftPoints& out_points, TArray<FPumpHeadLiftLocationPath>& out_paths ) const
{
	// Searches the connected pipes with a stack instead of recursion. Found holds pipelines and
	// junctions alike, so each is handled once and the search ends even when the pipes form a
	// loop.
	TArray<AKRBuildablePipeline*> Stack;
	TSet<const AActor*> Found;
	const auto IsNew = [ &Found ]( const AActor* actor )
	{
		bool WasFound = false;
		Found.Add( actor, &WasFound );
		return !WasFound;
	};
	const auto PushIfNewPipeline = [ & ]( AActor* actor )
	{
		if( AKRBuildablePipeline* const Next = Cast<AKRBuildablePipeline>( actor ); Next && IsNew( Next ) )
		{
			Stack.Add( Next );
		}
	};

	PushIfNewPipeline( pipeline );
	while( !Stack.IsEmpty() )
	{
		AKRBuildablePipeline* const Pipeline = Stack.Pop( EAllowShrinking::No );
		for( const UKRPipeConnectionComponentBase* const End : { Pipeline->GetConnection0(), Pipeline->GetConnection1() } )
		{
			AActor* const Neighbour = HeadLift::GetNeighbour( *End );
			PushIfNewPipeline( Neighbour );

			if( AKRBuildablePipelineJunction* const Junction = Cast<AKRBuildablePipelineJunction>( Neighbour ); Junction && IsNew( Junction ) )
			{
				// A junction is passed through at once by pushing the pipelines on its arms. The
				// pipeline that led here is already in Found and is not pushed again.
				for( const UKRPipeConnectionComponent* const Arm : Junction->GetPipeConnections() )
				{
					PushIfNewPipeline( HeadLift::GetNeighbour( *Arm ) );
				}
			}

			const AKRBuildablePipelinePump* const Pump = Cast<AKRBuildablePipelinePump>( Neighbour );
			// A connection faces out of its pipeline, so a negative product means that the pump
			// pushes into this pipeline. A pump that pushes away from it lifts nothing here.
			if( Pump && ( End->GetForwardVector() | Pump->GetActorForwardVector() ) < 0.0 )
			{
				FPumpHeadLiftLocationPath Path;
				const bool IsReversed = HeadLift::IsAgainst( *Pipeline, End->GetConnection()->GetComponentLocation(), Pump->GetActorForwardVector() );
				FindLocationsWithHeightDifferenceOnPipeline(
					out_points, Path, Pipeline, Pump->GetActorLocation(), HeadLift::GetHeight( *Pump ), IsReversed, mMaxJunctionRecursions, 0.f );
				if( !out_points.IsEmpty() )
				{
					out_paths.Add( MoveTemp( Path ) );
				}
			}
		}
	}
}

// Follows the pipes from the point nearest to the location until they reach the location's height
// plus heightDifference: a location at 1000 and a difference of 2000 give a target of 3000. Each
// turn of the loop handles one pipeline and hangs its stretch below the previous one. The walk
// ends when the height is reached, the permitted distance is used up or no pipeline follows.
void AKRPipelinePumpHologram::FindLocationsWithHeightDifferenceOnPipeline( FHeadLiftPoints& points, FPumpHeadLiftLocationPath& out_path,
	AKRBuildablePipeline* pipeline, const FVector& location, float heightDifference, bool reverse, int32 junctionsLeft, float walkedDistance ) const
{
	out_path.Clear();
	FPumpHeadLiftLocationPath* Stretch = nullptr;
	FWalk Walk{ pipeline, reverse, location.Z + heightDifference, junctionsLeft, walkedDistance };

	float Start = pipeline->FindOffsetClosestToLocation( location );
	float End = 0.f;
	bool HasReachedHeight = false;
	while( WalkPipeline( Walk, Start, End, HasReachedHeight ) )
	{
		const USplineComponent& Spline = *Walk.Pipeline->GetSplineComponent();
		const float* const Known = HasReachedHeight ? points.Find( Walk.Pipeline ) : nullptr;
		// Several walks can end on the same pipeline, which keeps one point. The higher one wins:
		// with a known point at 1200, a walk that ends at 1000 stops without adding its stretch.
		if( Known && HeadLift::GetHeightAt( Spline, End ) < HeadLift::GetHeightAt( Spline, *Known ) )
		{
			return;
		}

		Stretch = Stretch ? &Stretch->NextPaths.AddDefaulted_GetRef() : &out_path;
		Stretch->SetData( &Spline, Start, End, Walk.IsReversed );
		if( HasReachedHeight )
		{
			points.Add( Walk.Pipeline, End );
			return;
		}

		// Connection 0 sits at the spline's start and connection 1 at its end, so a reversed walk
		// leaves through connection 0.
		const UKRPipeConnectionComponentBase* const Exit = Walk.IsReversed ? Walk.Pipeline->GetConnection0() : Walk.Pipeline->GetConnection1();
		AActor* const Neighbour = HeadLift::GetNeighbour( *Exit );
		if( AKRBuildablePipelineJunction* const Junction = Cast<AKRBuildablePipelineJunction>( Neighbour ); Junction && Walk.JunctionsLeft > 0 )
		{
			BranchAtJunction( points, *Stretch, *Junction, Exit, Walk );
		}

		// A loop of pipelines without length would never use up the walk's distance.
		Walk.Pipeline = Cast<AKRBuildablePipeline>( Neighbour );
		if( !Walk.Pipeline || Walk.Pipeline->GetLength() < 1.f )
		{
			return;
		}
		// Neighbouring pipelines may be laid in opposite directions. The two splines are compared,
		// not the walk with a spline, so the result flips the direction rather than setting it. A
		// forward walk that enters a pipeline at its far end becomes reversed and starts at that
		// pipeline's full length. Spline still belongs to the pipeline just left.
		if( HeadLift::IsAgainst( *Walk.Pipeline, Spline.GetWorldLocationAtDistanceAlongSpline( End ), Spline.GetWorldDirectionAtDistanceAlongSpline( End ) ) )
		{
			Walk.IsReversed = !Walk.IsReversed;
		}
		Start = Walk.IsReversed ? Walk.Pipeline->GetLength() : 0.f;
	}
}

// Returns true if the target height or the exit was reached, with out_endDistance set to that
// place. Returns false once mMaxTraversalDistance is used up, and the caller then leaves out this
// pipeline's stretch.
bool AKRPipelinePumpHologram::WalkPipeline( FWalk& walk, float startDistance, float& out_endDistance, bool& out_hasReachedHeight ) const
{
	constexpr float SampleStep = 50.f;

	const USplineComponent& Spline = *walk.Pipeline->GetSplineComponent();
	const float Length = walk.Pipeline->GetLength();
	out_endDistance = walk.IsReversed ? 0.f : Length;

	float Below = startDistance;
	do
	{
		// The clamp makes the last step land exactly on the exit, on which the float comparison
		// that ends the loop relies. A pipeline of 120 is sampled at 50, 100 and 120.
		float Next = FMath::Clamp( Below + ( walk.IsReversed ? -SampleStep : SampleStep ), 0.f, Length );
		out_hasReachedHeight = HeadLift::GetHeightAt( Spline, Next ) >= walk.TargetHeight;
		if( out_hasReachedHeight )
		{
			// Halves the last step again and again, keeping Below under the target and Next above
			// it. These are roles, not an order along the spline, so it works for reversed walks
			// too. Five divisions of a 50 unit step leave about 1.6 units, and taking the middle
			// halves the possible error once more.
			for( int32 Division = 0; Division < mOffsetEstimationBinaryDivisionCount; ++Division )
			{
				const float Middle = 0.5f * ( Below + Next );
				( HeadLift::GetHeightAt( Spline, Middle ) > walk.TargetHeight ? Next : Below ) = Middle;
			}
			out_endDistance = 0.5f * ( Below + Next );
			return true;
		}

		walk.WalkedDistance += FMath::Abs( Next - Below );
		if( walk.WalkedDistance >= mMaxTraversalDistance )
		{
			return false;
		}
		Below = Next;
	} while( Below != out_endDistance );
	return true;
}

void AKRPipelinePumpHologram::BranchAtJunction( FHeadLiftPoints& points, FPumpHeadLiftLocationPath& stretch, AKRBuildablePipelineJunction& junction,
	const UKRPipeConnectionComponentBase* arrivedFrom, const FWalk& walk ) const
{
	for( const UKRPipeConnectionComponent* const Arm : junction.GetPipeConnections() )
	{
		AKRBuildablePipeline* const Branch = Cast<AKRBuildablePipeline>( HeadLift::GetNeighbour( *Arm ) );
		// Compares connections rather than pipelines, so a pipeline with both ends on this
		// junction is still entered through its other end.
		if( Branch && Arm->GetConnection() != arrivedFrom )
		{
			const FVector Start = Arm->GetConnection()->GetComponentLocation();
			// The callee adds the start's height again, so the target is passed as a difference:
			// for a target of 3000 and a start at 1200 it is 1800. Each arm gets the same distance
			// walked so far and one junction less, which bounds the recursion.
			FindLocationsWithHeightDifferenceOnPipeline( points, stretch.NextPaths.AddDefaulted_GetRef(), Branch, Start,
				static_cast<float>( walk.TargetHeight - Start.Z ), HeadLift::IsAgainst( *Branch, Start, Arm->GetForwardVector() ), walk.JunctionsLeft - 1,
				walk.WalkedDistance );
		}
	}
}
