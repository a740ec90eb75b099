#include "Conveyors/KRConveyorChainActor.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRConveyorItemSubSystem.h"

void AKRConveyorChainActor::BuildLUT()
{
	if( GetNetMode() != NM_DedicatedServer && AKRConveyorItemSubsystem::Get( GetWorld() ) )
	{
		AKRConveyorItemSubsystem::AddLookupTable( this, FConveyorLookupTable::Sample( *mSplineComponent ) );
	}
}

void AKRConveyorChainActor::RenewEmitters()
{
	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		if( Segment.ConveyorBase )
		{
			Segment.ConveyorBase->Factory_RenewEmitters();
		}
	}
}
