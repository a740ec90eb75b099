/*
 * Logs a warning for each configured rate or size that is not above zero, and says what it brings
 * to a halt. The values themselves are left unchanged.
 */
#include "KRConfiguredRates.h"

#include "Factory/KRFactoryTickSettings.h"
#include "KRLogCategories.h"
#include "Resources/KRResourceSettings.h"
#include "UObject/Class.h"

static void WarnUnlessRateIsPositive( const UObject& settings, const FString& key, float value, const TCHAR* consequence )
{
	// Written as a negated comparison so that NaN is reported too, which "value <= 0" would let
	// pass. Integer settings arrive here converted to float.
	UE_CLOG( !( value > 0.f ), LogGame, Warning, TEXT( "%s is %g in [%s] of the configuration: %s" ), *key, value, *settings.GetClass()->GetPathName(),
		consequence );
}

void WarnOfRatesThatStopTheFactory()
{
	const UKRFactoryTickSettings& Tick = *GetDefault<UKRFactoryTickSettings>();
	WarnUnlessRateIsPositive( Tick, TEXT( "mMaxFactoryDeltaTime" ), Tick.mMaxFactoryDeltaTime, TEXT( "the factory stands still" ) );
	WarnUnlessRateIsPositive( Tick, TEXT( "mMaxSubsteps" ), Tick.mMaxSubsteps, TEXT( "the factory stands still" ) );

	const UKRResourceSettings& Resources = *GetDefault<UKRResourceSettings>();
	// The index goes into the key, so the warning points to the exact entry.
	for( int32 Purity = 0; Purity < Resources.mPurityMultiplier.Num(); ++Purity )
	{
		WarnUnlessRateIsPositive( Resources, FString::Printf( TEXT( "mPurityMultiplier[%d]" ), Purity ), Resources.mPurityMultiplier[ Purity ],
			TEXT( "nodes of this purity yield nothing" ) );
	}
	for( const TPair<EStackSize, int32>& StackSize : Resources.mStackSizes )
	{
		// The log shows the enum entry by its name instead of its number.
		const FString Name = StaticEnum<EStackSize>()->GetNameStringByValue( static_cast<int64>( StackSize.Key ) );
		WarnUnlessRateIsPositive(
			Resources, FString::Printf( TEXT( "mStackSizes[%s]" ), *Name ), StackSize.Value, TEXT( "no inventory takes items of this stack size" ) );
	}
}
