/*
 * Adds energy to a limited store while carrying its float rounding error along.
 */
#include "Power/KRBatteryInfo.h"

#include "Math/UnrealMath.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBatteryInfo )

void UKRBatteryInfo::AddEnergy( float energy )
{
	// Drawing the whole visible store also drops the remainder, leaving exactly zero.
	const bool TakesEverything = -energy >= mPowerStore;
	const double Sum = static_cast<double>( mPowerStore ) + mPowerStoreRemainder + energy;
	const double ExactStore = TakesEverything ? 0.0 : FMath::Clamp<double>( Sum, 0.0, mPowerStoreCapacity );
	mPowerStore = static_cast<float>( ExactStore );
	mPowerStoreRemainder = static_cast<float>( ExactStore - mPowerStore );
}
