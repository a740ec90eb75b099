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
	if( !mMayHaveSignificantConveyor )
	{
		return;
	}
	// A client's conveyors come and go without telling the chain, so it always looks at them.
	mMayHaveSignificantConveyor = !HasAuthority();
	for( const FConveyorChainSplineSegment& Segment : mChainSplineSegments )
	{
		if( Segment.ConveyorBase && Segment.ConveyorBase->GetIsSignificant() )
		{
			mMayHaveSignificantConveyor = true;
			Segment.ConveyorBase->Factory_RenewEmitters();
		}
	}
}
