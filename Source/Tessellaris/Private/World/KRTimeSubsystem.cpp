/*
 * Runs the clock of the game's day on the server and on clients. Each machine advances mDaySeconds
 * in its own tick, and the server's replicated time reaches a client as mDaySecondsOffset, so the
 * running counter is not overwritten. The tick first settles the day count, then updates the audio
 * parameter, the day or night state and the material parameters, which therefore see the time
 * after midnight has been handled. The day count replicates as well, so a client can begin a day
 * by its own clock or by the server's count.
 */
#include "World/KRTimeSubsystem.h"

#include "AkAudioDevice.h"
#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Materials/MaterialParameterCollection.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Net/UnrealNetwork.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTimeSubsystem )

AKRTimeOfDaySubsystem::AKRTimeOfDaySubsystem() { PrimaryActorTick.bCanEverTick = true; }

AKRTimeOfDaySubsystem* AKRTimeOfDaySubsystem::Get( UWorld* world ) { return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mTimeOfDaySubsystem ); }

AKRTimeOfDaySubsystem* AKRTimeOfDaySubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mTimeOfDaySubsystem );
}

void AKRTimeOfDaySubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTimeOfDaySubsystem, mSpeedMultiplier );
	DOREPLIFETIME( AKRTimeOfDaySubsystem, mReplicatedDaySeconds );
	DOREPLIFETIME( AKRTimeOfDaySubsystem, mNumberOfPassedDays );
	DOREPLIFETIME( AKRTimeOfDaySubsystem, mNumberOfDaysSinceLastDeath );

	// These values are sent once, when the actor first replicates to a client. Later changes on
	// the server do not follow.
	DOREPLIFETIME_CONDITION( AKRTimeOfDaySubsystem, mDayLengthMinutes, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRTimeOfDaySubsystem, mNightLengthMinutes, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRTimeOfDaySubsystem, mDayStartTime, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRTimeOfDaySubsystem, mNightStartTime, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRTimeOfDaySubsystem, mRTPCInterval, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRTimeOfDaySubsystem, mUpdateTime, COND_InitialOnly );
}

void AKRTimeOfDaySubsystem::BeginPlay()
{
	Super::BeginPlay();
	ChoosePhaseLengths();
	if( HasAuthority() && GetWorld()->IsGameWorld() )
	{
		StartServerClock();
	}
	// Without this, the first tick could take a count that was already there for a new day.
	mLastTickPassedDays = mNumberOfPassedDays;
	FindMaterialParameters();
	UpdateAudioParameter();
}

void AKRTimeOfDaySubsystem::ChoosePhaseLengths()
{
	// A positive length from the game mode wins, then a positive length set on this actor, then
	// the native default with a warning. The negated comparison also catches a value that is not a
	// number.
	const auto Choose = [ this ]( float& minutes, float fromURL, float nativeDefault, const TCHAR* phase )
	{
		if( fromURL > 0.f )
		{
			minutes = fromURL;
		}
		else if( !( minutes > 0.f ) )
		{
			UE_LOG(
				LogGame, Warning, TEXT( "The %s of %s cannot last %g minutes, and lasts %g instead" ), phase, *GetClass()->GetName(), minutes, nativeDefault );
			minutes = nativeDefault;
		}
	};
	// Clients have no game mode, so they pass 0 and keep the length they already hold.
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	Choose( mDayLengthMinutes, GameMode ? GameMode->GetDayLength() : 0.f, DefaultDayLengthMinutes, TEXT( "day" ) );
	Choose( mNightLengthMinutes, GameMode ? GameMode->GetNightLength() : 0.f, DefaultNightLengthMinutes, TEXT( "night" ) );
}

void AKRTimeOfDaySubsystem::StartServerClock()
{
	// A negative count marks a clock that has not started. With a count of zero or more, the time
	// already in mDaySeconds is kept.
	if( mNumberOfPassedDays < 0 )
	{
		mNumberOfPassedDays = 0;
		if( const AKRWorldSettings* const Settings = AKRWorldSettings::Get( GetWorld() ) )
		{
			mDaySeconds = Settings->mStartTimeOfDay * SecondsPerHour;
		}
	}
	StartRegularPushes();
}

void AKRTimeOfDaySubsystem::StartRegularPushes()
{
	UpdateServerDaySeconds();
	if( mSyncronizeTimeOfDayInterval > 0.f )
	{
		// Setting the timer again on the same handle replaces the running one, so a push at
		// midnight also starts a full new interval. With an interval of zero or less, no timer is
		// set.
		GetWorldTimerManager().SetTimer( mSyncTimerHandle, this, &AKRTimeOfDaySubsystem::UpdateServerDaySeconds, mSyncronizeTimeOfDayInterval, true );
	}
}

void AKRTimeOfDaySubsystem::ForceReplicateTimeToClients()
{
	UpdateServerDaySeconds();
	// Asks for replication soon, without waiting for the actor's usual update rate.
	ForceNetUpdate();
}

void AKRTimeOfDaySubsystem::SetNumberOfDaysSinceLastDeath( int32 numDays )
{
	// Clients ignore the call, as their count comes from the server.
	if( HasAuthority() )
	{
		mNumberOfDaysSinceLastDeath = numDays;
		mOnNumberOfDaysSinceLastDeathChanged.Broadcast( numDays );
		ForceNetUpdate();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

float AKRTimeOfDaySubsystem::GetAdjustedDaySeconds() const
{
	// The sum can drop below zero when a client is ahead of the server at midnight. A counter of
	// 100 and an offset of -400 give -300, which becomes 86100 in a day of 86400 seconds.
	const float Seconds = mDaySeconds + mDaySecondsOffset;
	return Seconds < 0.f ? Seconds + SecondsPerDay : Seconds;
}

bool AKRTimeOfDaySubsystem::IsDay() const
{
	const float Now = GetDaySeconds();
	const float DayStart = mDayStartTime * SecondsPerHour;
	const float NightStart = mNightStartTime * SecondsPerHour;
	// When night starts at a later hour than day, day is the span between them. Otherwise day runs
	// across midnight: with day from 18 and night from 4, both 20 and 2 are day.
	return NightStart > DayStart ? Now > DayStart && Now < NightStart : Now >= DayStart || Now <= NightStart;
}

float AKRTimeOfDaySubsystem::GetPhaseSeconds( float startHour, float endHour )
{
	// A phase from 18 to 6 crosses midnight and lasts 24 + 6 - 18 = 12 hours. Equal hours give a
	// full day.
	return ( startHour < endHour ? endHour - startHour : 24.f + endHour - startHour ) * SecondsPerHour;
}

float AKRTimeOfDaySubsystem::GetPhasePct( float startHour, float phaseSeconds ) const
{
	const float SinceStart = GetDaySeconds() - startHour * SecondsPerHour;
	// The sine rises from 0 at the start of the phase to 1 halfway and falls back to 0 at its end.
	// For a phase of 12 hours from 18, the hour 3 lies -15 hours from the start, which wraps to 9
	// and gives about 0.71.
	return FMath::Sin( UE_PI * ( SinceStart < 0.f ? SinceStart + SecondsPerDay : SinceStart ) / phaseSeconds );
}

// ---------------------------------------------------------------------------------------------------------------------
// The running clock

void AKRTimeOfDaySubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !mUpdateTime )
	{
		return;
	}

	mDaySeconds += GetGameDeltaTime( deltaSeconds );
	UpdateDayCount();

	// This timer counts frame time, not game time, so the audio interval does not depend on how
	// fast the day passes.
	mRTPCTimer += deltaSeconds;
	if( mRTPCTimer >= mRTPCInterval )
	{
		UpdateAudioParameter();
		mRTPCTimer = 0.f;
	}
	UpdateDayState();
	UpdateMaterialParameters();
}

void AKRTimeOfDaySubsystem::UpdateDayCount()
{
	const bool IsMidnight = GetDaySeconds() >= SecondsPerDay;
	// A client whose clock lags behind learns of the new day from the server, and then never passes midnight itself.
	const bool HasServerBegunDay = !HasAuthority() && mLastTickPassedDays >= 0 && mNumberOfPassedDays > mLastTickPassedDays;
	if( IsMidnight )
	{
		mDaySeconds -= SecondsPerDay;
		++mNumberOfPassedDays;
	}
	else if( HasServerBegunDay )
	{
		// The time stays the same. A counter that grew from day to day would become too coarse for the step of one frame.
		mDaySeconds -= SecondsPerDay;
		// Take a client at 86390 that receives the new count with a time of 0: its offset is
		// -86390. The shift makes the counter -10 and the offset 10, and the sum remains 0.
		mDaySecondsOffset += SecondsPerDay;
	}
	// Taken after both cases, so a midnight that this machine counted itself is not mistaken for
	// the server's on the next tick.
	mLastTickPassedDays = mNumberOfPassedDays;
	if( IsMidnight || HasServerBegunDay )
	{
		mOnNewDayDelegate.Broadcast( mNumberOfPassedDays );
	}
	if( IsMidnight && HasAuthority() )
	{
		// The time travels with the new count. Otherwise a lagging client would add its own midnight to that count. The next push must not overtake both.
		StartRegularPushes();
		SetNumberOfDaysSinceLastDeath( mNumberOfDaysSinceLastDeath + 1 );
	}
}

void AKRTimeOfDaySubsystem::OnRep_ReplicatedDaySeconds()
{
	const float Change = mReplicatedDaySeconds - ( mDaySeconds + mDaySecondsOffset );
	// The whole correction goes into the offset, and the counter keeps running undisturbed.
	mDaySecondsOffset = mReplicatedDaySeconds - mDaySeconds;

	// A time from before midnight can arrive after this client has begun the new day. It must not begin that day again.
	if( HasActorBegunPlay() && mNumberOfPassedDays == mLastTickPassedDays && Change > SecondsPerDay / 2.f )
	{
		// A client at 100 that receives 86100 sees a jump of 86000, more than half a day, and so
		// knows the time is from yesterday. The offset becomes -400 instead of 86000, which keeps
		// the sum below midnight. The jump is accepted before play begins, or while a new count
		// still waits for the tick.
		mDaySecondsOffset -= SecondsPerDay;
	}
}

void AKRTimeOfDaySubsystem::UpdateDayState()
{
	if( mIsDayCached != IsDay() )
	{
		// Flipping is enough, as the two values are known to differ. Listeners hear of changes
		// only.
		mIsDayCached = !mIsDayCached;
		mOnDayStateDelegate.Broadcast( mIsDayCached );
	}
}

void AKRTimeOfDaySubsystem::UpdateAudioParameter() const
{
	if( FAkAudioDevice* const AudioDevice = FAkAudioDevice::Get() )
	{
		// The null object makes the value global instead of tied to one sound source.
		AudioDevice->SetRTPCValue( TEXT( "TimeOfDay" ), GetTimeOfDayHours(), 0, nullptr );
	}
}

UMaterialParameterCollectionInstance* AKRTimeOfDaySubsystem::FindMaterialParameters()
{
	// The lookup is repeated on later calls until it yields an instance, and is skipped from then
	// on.
	if( !mCachedTimeOfDayMaterialParameterCollection && mTimeOfDayMaterialParameterCollection )
	{
		mCachedTimeOfDayMaterialParameterCollection = GetWorld()->GetParameterCollectionInstance( mTimeOfDayMaterialParameterCollection );
	}
	return mCachedTimeOfDayMaterialParameterCollection;
}

void AKRTimeOfDaySubsystem::UpdateMaterialParameters()
{
	static const FName CyclePctName( TEXT( "TimeOfDayCyclePct" ) ), DayPctName( TEXT( "DayPct" ) ), NightPctName( TEXT( "NightPct" ) );
	if( UMaterialParameterCollectionInstance* const Parameters = FindMaterialParameters() )
	{
		Parameters->SetScalarParameterValue( CyclePctName, GetNormalizedTimeOfDay() );
		Parameters->SetScalarParameterValue( DayPctName, GetDayPct() );
		Parameters->SetScalarParameterValue( NightPctName, GetNightPct() );
	}
}

void AKRTimeOfDaySubsystem::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	Display.SetDrawColor( FColor::Cyan );
	Display.DrawString( TEXT( "KRTimeOfDaySubsystem Debug:" ) );
	Display.DrawString( FString::Printf( TEXT( "Day Seconds: %d; Time Multiplier: %.2f" ), FMath::RoundToInt32( mDaySeconds ), mSpeedMultiplier ) );
	Display.DrawString( FString::Printf( TEXT( "Number of Passed Days: %d" ), mNumberOfPassedDays ) );
	Display.DrawString( FString::Printf( TEXT( "Is Day: %d; Is Night: %d" ), IsDay() ? 1 : 0, IsNight() ? 1 : 0 ) );
	Display.DrawString( FString::Printf( TEXT( "Days Since Last Death: %d" ), mNumberOfDaysSinceLastDeath ) );
}
