#pragma once

#include "Engine/TimerHandle.h"
#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "KRTimeSubsystem.generated.h"

class FDebugDisplayInfo;
class UCanvas;
class UMaterialParameterCollection;
class UMaterialParameterCollectionInstance;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FNewDayDelegate, int32, newDayNr );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FDayStateDelegate, bool, isDayTime );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnNumberOfDaysSinceLastDeathChanged, int32, newDaysSinceLastDeath );

/**
 * The world's clock. It runs at one rate by day and at another at night, and counts the days.
 *
 * Every machine runs the clock itself. The server pushes its time every few seconds, and a client keeps an offset to the last push.
 */
UCLASS()
class TESSELLARIS_API AKRTimeOfDaySubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static constexpr float SecondsPerMinute = 60.f;
	static constexpr float SecondsPerHour = 3600.f;
	static constexpr float SecondsPerDay = 86400.f;

	AKRTimeOfDaySubsystem();

	static AKRTimeOfDaySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTimeOfDaySubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	// IKRSaveInterface
	bool ShouldSave_Implementation() const override { return true; }
	bool NeedTransform_Implementation() override { return false; }

	// The time of day

	/** Returns the in-game seconds since midnight. */
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetDaySeconds() const { return GetAdjustedDaySeconds(); }
	float GetAdjustedDaySeconds() const;
	/** Returns the fraction of the day that is over. */
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetNormalizedTimeOfDay() const { return GetDaySeconds() / SecondsPerDay; }
	/** Returns the hours since midnight, with their fraction. The curves of the sky are evaluated at this value. */
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetTimeOfDayHours() const { return GetDaySeconds() / SecondsPerHour; }
	/** Returns the whole minutes since midnight. */
	UFUNCTION( BlueprintPure, Category = "Time" )
	int32 GetDayMinutes() const { return FMath::FloorToInt32( GetDaySeconds() / SecondsPerMinute ); }

	// These three return the time as a watch shows it.
	UFUNCTION( BlueprintPure, Category = "Time" )
	int32 GetHours() const { return FMath::FloorToInt32( GetTimeOfDayHours() ); }
	UFUNCTION( BlueprintPure, Category = "Time" )
	int32 GetMinutes() const { return static_cast<int32>( GetDaySeconds() - GetHours() * SecondsPerHour ) / 60; }
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetSeconds() const { return GetDaySeconds() - GetDayMinutes() * SecondsPerMinute; }

	// Day and night

	/** Returns whether it is day. The moments at which the phases change count as night, unless the day phase crosses midnight. */
	UFUNCTION( BlueprintPure, Category = "Time" )
	bool IsDay() const;
	UFUNCTION( BlueprintPure, Category = "Time" )
	bool IsNight() const { return !IsDay(); }

	// These two rise from 0 to 1 in the middle of their phase and fall again. They are 0 in the other phase.
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetDayPct() const { return IsDay() ? GetPhasePct( mDayStartTime, GetDaytimeSeconds() ) : 0.f; }
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetNightPct() const { return IsNight() ? GetPhasePct( mNightStartTime, GetNighttimeSeconds() ) : 0.f; }

	// These two return the length of a phase in in-game seconds.
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetDaytimeSeconds() const { return GetPhaseSeconds( mDayStartTime, mNightStartTime ); }
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetNighttimeSeconds() const { return GetPhaseSeconds( mNightStartTime, mDayStartTime ); }

	// These two return the in-game seconds of one real second, without the speed multiplier.
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetDaytimeSpeed() const { return GetDaytimeSeconds() / ( mDayLengthMinutes * SecondsPerMinute ); }
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetNighttimeSpeed() const { return GetNighttimeSeconds() / ( mNightLengthMinutes * SecondsPerMinute ); }

	/** Converts real seconds to in-game seconds, at the rate of the current phase. */
	UFUNCTION( BlueprintPure, Category = "Time" )
	float GetGameDeltaTime( float dt ) const { return ( IsDay() ? GetDaytimeSpeed() : GetNighttimeSpeed() ) * dt * mSpeedMultiplier; }

	// Counting days

	/** Returns how many in-game days are over. */
	UFUNCTION( BlueprintPure, Category = "Time" )
	int32 GetPassedDays() const { return mNumberOfPassedDays; }
	UFUNCTION( BlueprintPure, Category = "Time" )
	int32 GetNumberOfDaysSinceLastDeath() const { return mNumberOfDaysSinceLastDeath; }

	// These two do nothing on a client.
	void SetNumberOfDaysSinceLastDeath( int32 numDays );
	void ResetNumberOfDaysSinceLastDeath() { SetNumberOfDaysSinceLastDeath( 0 ); }

	// Changing the clock

	/** Sets the clock. Clients follow with the next push. */
	void SetDaySeconds( float daySeconds ) { mDaySeconds = daySeconds; }
	UFUNCTION( BlueprintCallable, Category = "Time" )
	void SetTimeSpeedMultiplier( float multiplier ) { mSpeedMultiplier = multiplier; }
	/** Called by a cheat, for content to answer. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Time" )
	void SetTimeSpeedMultiplierResetTime( int32 resetTime );

	/** Pushes the server's time to the clients now, instead of at the next regular push. */
	void ForceReplicateTimeToClients();

	/** Broadcast at midnight, with the new number of passed days. */
	UPROPERTY( BlueprintAssignable, Category = "Time" )
	FNewDayDelegate mOnNewDayDelegate;

	/** Broadcast when day turns into night or back, and in the first tick of a world that starts by day. */
	UPROPERTY( BlueprintAssignable, Category = "Time" )
	FDayStateDelegate mOnDayStateDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Time" )
	FOnNumberOfDaysSinceLastDeathChanged mOnNumberOfDaysSinceLastDeathChanged;

private:
	static constexpr float DefaultDayLengthMinutes = 3.f;
	static constexpr float DefaultNightLengthMinutes = 1.5f;

	static float GetPhaseSeconds( float startHour, float endHour );
	float GetPhasePct( float startHour, float phaseSeconds ) const;

	/** Takes the lengths of day and night from the URL, and replaces those of the content that the clock cannot run with. */
	void ChoosePhaseLengths();
	void StartServerClock();
	/** Pushes the time to the clients, now and then at the regular interval. */
	void StartRegularPushes();
	void UpdateServerDaySeconds() { mReplicatedDaySeconds = mDaySeconds; }

	void UpdateDayCount();
	void UpdateDayState();
	void UpdateAudioParameter() const;
	void UpdateMaterialParameters();
	UMaterialParameterCollectionInstance* FindMaterialParameters();

	UFUNCTION()
	void OnRep_ReplicatedDaySeconds();
	UFUNCTION()
	void OnRep_NumberOfDaysSinceLastDeath() { mOnNumberOfDaysSinceLastDeathChanged.Broadcast( mNumberOfDaysSinceLastDeath ); }

	/** Real seconds between two pushes of the time to the clients. With 0 or less, there are no regular pushes. */
	UPROPERTY( EditDefaultsOnly, Category = "Time" )
	float mSyncronizeTimeOfDayInterval = 5.f;

	/** The real minutes that each phase lasts. The URL options DayLength and NightLength replace them. */
	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Time" )
	float mDayLengthMinutes = DefaultDayLengthMinutes;

	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Time" )
	float mNightLengthMinutes = DefaultNightLengthMinutes;

	/** The hour at which each phase begins. */
	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Time" )
	float mDayStartTime = 6.f;

	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Time" )
	float mNightStartTime = 18.f;

	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Time" )
	float mSpeedMultiplier = 1.f;

	/** What a client adds to mDaySeconds to get the server's time; 0 on the server. */
	float mDaySecondsOffset = 0.f;

	/** In-game seconds since midnight. On a client it is only a counter, and may have any value. */
	UPROPERTY( SaveGame )
	float mDaySeconds = 0.f;

	UPROPERTY( ReplicatedUsing = OnRep_ReplicatedDaySeconds )
	float mReplicatedDaySeconds = 0.f;

	/** It is -1 until the world has begun play for the first time. */
	UPROPERTY( SaveGame, Replicated )
	int32 mNumberOfPassedDays = INDEX_NONE;

	/** The number of passed days at the end of the last tick, or -1. */
	int32 mLastTickPassedDays = INDEX_NONE;

	FTimerHandle mSyncTimerHandle;

	/** Real seconds between two updates of the audio parameter "TimeOfDay". */
	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Audio" )
	float mRTPCInterval = 20.f;

	float mRTPCTimer = 0.f;

	/** Receives the parameters "TimeOfDayCyclePct", "DayPct" and "NightPct" in every tick. */
	UPROPERTY( EditDefaultsOnly, Category = "Time" )
	TObjectPtr<UMaterialParameterCollection> mTimeOfDayMaterialParameterCollection;

	UPROPERTY( Transient )
	TObjectPtr<UMaterialParameterCollectionInstance> mCachedTimeOfDayMaterialParameterCollection;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_NumberOfDaysSinceLastDeath )
	int32 mNumberOfDaysSinceLastDeath = 0;

	/** False stops the clock, with its events and parameters. */
	UPROPERTY( EditAnywhere, Replicated, Category = "Time" )
	bool mUpdateTime = true;

	/** The day state that was last broadcast. */
	bool mIsDayCached = false;
};
