/*
 * Rebuilds a junction's list of paths from its spline components, whose names tell which two
 * connections each of them joins.
 */
#include "TubeEvents.h"

#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Components/SplineComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( TubeEvents )

void UTubeEvents::CollectJunctionPaths( AKRBuildablePipeHyperJunction* junction )
{
	const auto FindConnection = [ junction ]( const FString& number )
	{ return FindObject<UKRPipeConnectionComponentBase>( junction, *( TEXT( "Connection" ) + number ) ); };

	junction->JunctionPaths.Reset();
	for( USplineComponent* const Spline : TInlineComponentArray<USplineComponent*>( junction ) )
	{
		// A spline whose name ends in "02" joins Connection0 and Connection2. An end stays null if
		// the junction has no connection of that name.
		const FString Numbers = Spline->GetName().Right( 2 );
		junction->JunctionPaths.Add( { FindConnection( Numbers.Left( 1 ) ), FindConnection( Numbers.Right( 1 ) ), Spline } );
	}
}
