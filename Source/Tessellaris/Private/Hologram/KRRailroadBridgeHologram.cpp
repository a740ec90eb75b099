/*
 * Spans a bridge between two foundations, one picked in each build step, and hands the resulting
 * spline to the built bridge.
 */
#include "Hologram/KRRailroadBridgeHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableRailroadBridge.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadBridgeHologram )

void AKRRailroadBridgeHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// This is a reference to the slot of the current step, so the comparison below still sees the
	// last aim before it is overwritten.
	TObjectPtr<AKRBuildableFoundation>& Snapped = mSnappedFoundation[ mCurrentFoundationIndex ];
	AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( hitResult.GetActor() );
	if( Foundation && Foundation != Snapped )
	{
		OnSnap();
	}
	Snapped = Foundation;
	OnRep_SplineData();
}

bool AKRRailroadBridgeHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	SetIsChanged( true );
	// The index goes from 0 to 1 on the first call, which returns false; the second call returns
	// true and leaves it at 1, within the two steps.
	if( mCurrentFoundationIndex > 0 )
	{
		return true;
	}
	++mCurrentFoundationIndex;
	return false;
}

void AKRRailroadBridgeHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	ResetSplineData();
}

void AKRRailroadBridgeHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	CastChecked<AKRBuildableRailroadBridge>( inBuildable )->mSplineData.Append( mSplineData );
}
