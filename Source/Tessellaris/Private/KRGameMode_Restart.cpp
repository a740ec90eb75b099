#include "KRGameMode.h"

#include "HAL/IConsoleManager.h"
#include "KRConstants.h"
#include "Settings/KRGameUserSettings.h"

static TAutoConsoleVariable<float> CVarMinimumDedicatedServerUptimeBeforeRestart( TEXT( "KRGameMode.MinimumDedicatedServerUptimeBeforeRestart" ), 30.f,
	TEXT( "Minimum uptime the current save game should have before it can be automatically restarted, in minutes. This value is for Dedicated Servers." ) );

static TAutoConsoleVariable<float> CVarMinimumGameUptimeBeforeRestart( TEXT( "KRGameMode.MinimumGameUptimeBeforeRestart" ), 720.f,
	TEXT(
		"Minimum uptime the current save game should have before it can be automatically restarted, in minutes. This value is for Single Player/Listen Server." ) );

/** The minutes come from an operator: more than a year of them does not fit a calendar for sure. */
static FTimespan FromMinutes( double Minutes )
{
	constexpr double Year = 366 * 24 * 60;
	return FTimespan( int64( FMath::FloorToDouble( FMath::Clamp( Minutes, -Year, Year ) * ETimespan::TicksPerMinute + 0.5 ) ) );
}

void AKRGameMode::RecalculateSessionRestartTime()
{
	const float MinimumUptime = mDedicatedServerInterface ? CVarMinimumDedicatedServerUptimeBeforeRestart.GetValueOnGameThread()
														  : CVarMinimumGameUptimeBeforeRestart.GetValueOnGameThread();
	const FDateTime Earliest = FMath::Max( FDateTime::Now(), mSessionStartTime + FromMinutes( MinimumUptime ) );

	const FTimespan Day( ETimespan::TicksPerDay );
	const UKRGameUserSettings* const UserSettings = UKRGameUserSettings::GetKRGameUserSettings();
	const FTimespan Slot = UserSettings ? FromMinutes( UserSettings->GetFloatOptionValue( KRServerRestartTimeSlotKey ) ) : Day;

	// The first such time of a day that is later than the earliest one
	mNextSessionRestartTime = Earliest.GetDate() + Slot;
	if( mNextSessionRestartTime <= Earliest )
	{
		const int64 NumDays = ( Earliest - mNextSessionRestartTime ).GetTicks() / Day.GetTicks();
		mNextSessionRestartTime += FTimespan( ( NumDays + 1 ) * Day.GetTicks() );
	}
}

void AKRGameMode::OnSessionRestartTimeSlotUpdated( FString CVar, FVariant Value ) { RecalculateSessionRestartTime(); }
