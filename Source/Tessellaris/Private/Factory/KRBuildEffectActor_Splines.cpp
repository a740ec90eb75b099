/*
 * Orders joined belts and pipes for the reveal and builds their effect segments in that order.
 * CreateSplineVisuals runs the whole path: the two ordering functions walk from the sources along
 * the connections and list each building with its spline, then CreateSplineSegments makes the
 * meshes and CopySpline duplicates the paths. Belts come before pipes, because both walks append
 * to one building array. The order matters, since each segment carries its running number as a
 * material parameter.
 */
#include "Factory/KRBuildEffectActor.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildablePipeBase.h"
#include "Components/SplineComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildEffectParameters.h"
#include "Pipes/KRPipeConnectionComponent.h"

namespace BuildEffectSplines
{
	/** Returns the belt at the other side of a port, or null. */
	static AKRBuildableConveyorBelt* GetLinkedBelt( const UKRFactoryConnectionComponent* port )
	{
		// The port itself must not be null. An open end and a neighbour that is no belt both give
		// null.
		const UKRFactoryConnectionComponent* const Other = port->GetConnection();
		return IsValid( Other ) ? Cast<AKRBuildableConveyorBelt>( Other->GetOuterBuildable() ) : nullptr;
	}

	static bool IsLinked( const UKRPipeConnectionComponentBase* connection ) { return connection && connection->IsConnected(); }

	static AKRBuildablePipeBase* GetLinkedPipe( const UKRPipeConnectionComponentBase* connection )
	{
		return IsLinked( connection ) ? Cast<AKRBuildablePipeBase>( connection->GetConnection()->GetOwner() ) : nullptr;
	}

	/** Returns the belts that a building feeds; if there are none, those that nothing feeds. A client does not know what feeds a belt, and takes all of them. */
	static TArray<AKRBuildableConveyorBelt*> FindSources( const TArray<AKRBuildableConveyorBelt*>& belts )
	{
		if( !belts.IsEmpty() && !belts[ 0 ]->HasAuthority() )
		{
			return belts;
		}
		const auto HasFreeInput = []( const AKRBuildableConveyorBelt* belt ) { return !belt->GetConnection0()->IsConnected(); };
		const TArray<AKRBuildableConveyorBelt*> Fed = belts.FilterByPredicate(
			[ & ]( const AKRBuildableConveyorBelt* belt ) { return !HasFreeInput( belt ) && !GetLinkedBelt( belt->GetConnection0() ); } );
		return Fed.IsEmpty() ? belts.FilterByPredicate( HasFreeInput ) : Fed;
	}

	/** Returns the pipes that begin at a building; if there are none, those with an open end; and failing that, the first pipe. */
	static TArray<AKRBuildablePipeBase*> FindSources( const TArray<AKRBuildablePipeBase*>& pipes )
	{
		TArray<AKRBuildablePipeBase*> Sources = pipes.FilterByPredicate(
			[]( const AKRBuildablePipeBase* pipe ) { return IsLinked( pipe->GetConnection0() ) && !GetLinkedPipe( pipe->GetConnection0() ); } );
		if( Sources.IsEmpty() )
		{
			Sources = pipes.FilterByPredicate( []( const AKRBuildablePipeBase* pipe ) { return !IsLinked( pipe->GetConnection1() ); } );
		}
		// A closed ring of pipes has neither a building nor an open end, so the first pipe has to
		// serve as the start.
		if( Sources.IsEmpty() && !pipes.IsEmpty() )
		{
			Sources.Add( pipes[ 0 ] );
		}
		return Sources;
	}

	/** Lists each building once, with its spline. */
	struct FRevealOrder
	{
		/** Returns false for null, and for a building that is listed already. */
		template<class T> bool Add( T* buildable )
		{
			// The false for a building that is listed already ends the walks below, on rings and
			// where two walks meet.
			if( !buildable || Listed.Contains( buildable ) )
			{
				return false;
			}
			Listed.Add( buildable );
			Buildables.Add( buildable );
			Splines.Add( buildable->GetSplineComponent() );
			return true;
		}

		TArray<AKRBuildable*>& Buildables;
		TArray<USplineComponent*> Splines = {};
		TSet<const AKRBuildable*> Listed = {};
	};
}

TArray<USplineComponent*> AKRBuildEffectActor::GetBeltSourceSplinesOrdered(
	const TArray<AKRBuildableConveyorBelt*>& belts, TArray<AKRBuildable*>& out_buildables )
{
	BuildEffectSplines::FRevealOrder Order{ out_buildables };
	// A lone belt skips the search for sources. With belts joined to both its ends it has neither
	// a building nor a gap at its input, so on the server FindSources would return nothing for it.
	if( belts.Num() == 1 )
	{
		Order.Add( belts[ 0 ] );
		return Order.Splines;
	}

	for( AKRBuildableConveyorBelt* Belt : BuildEffectSplines::FindSources( belts ) )
	{
		// On a client each belt is a source. For a line A, B, C that is passed as B, A, C, the
		// first walk adds B and C, and the second adds A and stops at B. The result is B, C, A.
		while( Order.Add( Belt ) )
		{
			Belt = BuildEffectSplines::GetLinkedBelt( Belt->GetConnection1() );
		}
	}
	return Order.Splines;
}

TArray<USplineComponent*> AKRBuildEffectActor::GetPipeSourceSplineOrdered( const TArray<AKRBuildablePipeBase*>& pipes, TArray<AKRBuildable*>& out_buildables )
{
	BuildEffectSplines::FRevealOrder Order{ out_buildables };
	if( pipes.Num() == 1 )
	{
		Order.Add( pipes[ 0 ] );
		return Order.Splines;
	}

	// Holds pipes whose neighbours are still to be visited. A pipe is listed when it is pushed, so
	// it enters the stack only once.
	TArray<const AKRBuildablePipeBase*> Stack;
	const auto Reach = [ &Order, &Stack ]( AKRBuildablePipeBase* pipe )
	{
		if( Order.Add( pipe ) )
		{
			Stack.Push( pipe );
		}
	};
	for( AKRBuildablePipeBase* const Source : BuildEffectSplines::FindSources( pipes ) )
	{
		Reach( Source );
		while( !Stack.IsEmpty() )
		{
			const AKRBuildablePipeBase* const Pipe = Stack.Pop();
			// Both ends are followed, as a pipe can be reached from either. The neighbour pushed
			// last is popped first, so the walk continues at connection 1 before it returns to
			// connection 0.
			Reach( BuildEffectSplines::GetLinkedPipe( Pipe->GetConnection0() ) );
			Reach( BuildEffectSplines::GetLinkedPipe( Pipe->GetConnection1() ) );
		}
	}
	return Order.Splines;
}

void AKRBuildEffectActor::CreateSplineVisuals( const TArray<AKRBuildableConveyorBelt*>& belts, const TArray<AKRBuildablePipeBase*>& pipes )
{
	TArray<AKRBuildable*> Buildables;
	TArray<USplineComponent*> Splines = GetBeltSourceSplinesOrdered( belts, Buildables );
	Splines.Append( GetPipeSourceSplineOrdered( pipes, Buildables ) );

	for( AKRBuildable* const Buildable : Buildables )
	{
		CreateSplineSegments( *Buildable );
	}
	// The total is known only once the last segment has been made.
	SetScalarOnProxies( mSplineBuildableComponents, BuildEffectParameter::NumInstances, mSplineBuildableComponents.Num() );

	// The copies keep the reveal going when a belt or a pipe is dismantled in the meantime.
	for( const USplineComponent* const Spline : Splines )
	{
		CopySpline( *Spline );
	}
}

void AKRBuildEffectActor::CreateSplineSegments( AKRBuildable& buildable )
{
	TArray<TObjectPtr<UMaterialInterface>> OverrideMaterials;
	if( const AKRBuildablePipeBase* const Pipe = Cast<AKRBuildablePipeBase>( &buildable ) )
	{
		OverrideMaterials.Add( Pipe->GetSplineMeshMaterial() );
	}

	FProxyList& Proxies = mComponentsByBuildable.FindOrAdd( &buildable );
	for( USplineMeshComponent* const Segment : Cast<IKRSplineBuildableInterface>( &buildable )->CreateEffectSegments( this ) )
	{
		Segment->SetCollisionEnabled( ECollisionEnabled::NoCollision );
		ResolveMaterial( Segment, OverrideMaterials );
		SetCustomDataOnProxy( *Segment, buildable.GetCustomizationData_Native().Data );
		// Must follow ResolveMaterial, which replaces the materials that hold this value. The
		// count before the add is the index: with three segments listed, the new one gets 3.
		Segment->SetScalarParameterValueOnMaterials( BuildEffectParameter::Index, mSplineBuildableComponents.Num() );
		Segment->RegisterComponent();
		mSplineBuildableComponents.Add( Segment );
		Proxies.Add( Segment );
	}
}

void AKRBuildEffectActor::CopySpline( const USplineComponent& spline )
{
	USplineComponent* const Copy = NewObject<USplineComponent>( this );
	Copy->SetMobility( EComponentMobility::Movable );
	Copy->SplineCurves = spline.SplineCurves;
	// Both sides use local space, because the copy does not have its world transform yet.
	Copy->SetDefaultUpVector( spline.GetDefaultUpVector( ESplineCoordinateSpace::Local ), ESplineCoordinateSpace::Local );
	Copy->AttachToComponent( RootComponent, FAttachmentTransformRules::KeepWorldTransform );
	Copy->SetWorldTransform( spline.GetComponentTransform() );
	Copy->RegisterComponent();
	mOrganizedSplines.Add( Copy );
}
