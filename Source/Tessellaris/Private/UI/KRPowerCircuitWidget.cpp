/*
 * Asks the bound delegate for the power circuit on each tick, and calls IsPowerCircuitValidChanged
 * only when validity changes, not when one valid circuit replaces another.
 */
#include "UI/KRPowerCircuitWidget.h"

#include "Power/KRPowerCircuit.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerCircuitWidget )

void UKRPowerCircuitWidget::NativeTick( const FGeometry& myGeometry, float deltaTime )
{
	Super::NativeTick( myGeometry, deltaTime );
	if( !mGetPowerCircuitEvent.IsBound() )
	{
		return;
	}
	mPowerCircuit = mGetPowerCircuitEvent.Execute();
	if( mIsPowerCircuitValid != IsValid( mPowerCircuit ) )
	{
		mIsPowerCircuitValid = !mIsPowerCircuitValid;
		IsPowerCircuitValidChanged( mIsPowerCircuitValid );
	}
}
