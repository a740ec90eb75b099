#pragma once

#include "CoreMinimal.h"

/** The names of the properties that factories replicate only to the players who interact with them. */
namespace FactoryReadout
{
	inline const FName CurrentPotential( TEXT( "mCurrentPotential" ) );
	inline const FName PendingPotential( TEXT( "mPendingPotential" ) );
	inline const FName CurrentProductivity( TEXT( "mCurrentProductivity" ) );
	inline const FName CurrentProductionBoost( TEXT( "mCurrentProductionBoost" ) );
	inline const FName PendingProductionBoost( TEXT( "mPendingProductionBoost" ) );
	inline const FName ManufacturingProgress( TEXT( "mCurrentManufacturingProgress" ) );
}
