#pragma once

#include "Engine/TimerHandle.h"
#include "KRSubsystem.h"
#include "Math/Interval.h"
#include "World/KRWorldEventActor.h"
#include "KRWorldEventSubsystem.generated.h"

/** Triggers events in the world from time to time, away from the players, and resets those that are over. Only the server does so. */
UCLASS()
class TESSELLARIS_API AKRWorldEventSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRWorldEventSubsystem();

	static AKRWorldEventSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRWorldEventSubsystem* Get( const UObject* worldContext );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaTime ) override;

	// The event actors call these.
	void RegisterWorldEventActor( AKRWorldEventActor* worldEventActor );
	void UnregisterWorldEventActor( AKRWorldEventActor* worldEventActor );

	/**
	 * Triggers an event that no player is near. Those that have not finished for the longest time are the most likely. Returns null if none has started.
	 * @param bIncludeManual Whether events that are not triggered automatically take part.
	 */
	UFUNCTION( BlueprintCallable, Category = "World Event" )
	AKRWorldEventActor* TriggerRandomWorldEvent( bool bIncludeManual );

	UFUNCTION( BlueprintCallable, Category = "World Event" )
	void SetAutomaticWorldEventsEnabled( bool enabled );
	UFUNCTION( BlueprintCallable, Category = "World Event" )
	bool IsAutomaticWorldEventsEnabled() const { return mAllowAutomaticWorldEvents; }
	UFUNCTION( BlueprintCallable, Category = "World Event" )
	TArray<AKRWorldEventActor*> GetAllWorldEventActors() const { return TArray<AKRWorldEventActor*>( mWorldEventActors ); }

	// These pass on the delegates of all events. Server only.

	UPROPERTY( BlueprintAssignable, Category = "World Event" )
	FWorldEventDelegate mOnAnyWorldEventTriggered;

	UPROPERTY( BlueprintAssignable, Category = "World Event" )
	FWorldEventDelegate mOnAnyWorldEventReset;

	UPROPERTY( BlueprintAssignable, Category = "World Event" )
	FWorldEventDelegate mOnAnyWorldEventFinished;

private:
	UFUNCTION()
	void OnAnyWorldEventTriggered( AKRWorldEventActor* worldEventActor ) { mOnAnyWorldEventTriggered.Broadcast( worldEventActor ); }
	UFUNCTION()
	void OnAnyWorldEventReset( AKRWorldEventActor* worldEventActor ) { mOnAnyWorldEventReset.Broadcast( worldEventActor ); }
	UFUNCTION()
	void OnAnyWorldEventFinished( AKRWorldEventActor* worldEventActor ) { mOnAnyWorldEventFinished.Broadcast( worldEventActor ); }

	/** Triggers an event unless enough are active, and starts the timer again. */
	UFUNCTION()
	void AutomaticallyTriggerWorldEvent();

	/** Starts the timer to the next event. Without forceRestart, a running one goes on. */
	void StartAutomaticWorldEventTimer( bool forceRestart );
	void StopAutomaticWorldEventTimer();

	/** Resets the finished events that no player is near, and forgets actors that are gone. */
	void ManageWorldEventActors();
	void UpdateWorldEventActor( AKRWorldEventActor* worldEventActor );

	/** The time to the next event, in seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "World Event" )
	FFloatInterval mWorldEventInterval = FFloatInterval( 10.f, 20.f );

	UPROPERTY( EditDefaultsOnly, Category = "World Event" )
	bool mAllowAutomaticWorldEvents = true;

	/** No event is triggered automatically while this many are active. With 0 or less, there is no limit. */
	UPROPERTY( EditDefaultsOnly, Category = "World Event" )
	int32 mAutomaticWorldEventActiveLimit = 3;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRWorldEventActor>> mWorldEventActors;

	FTimerHandle mAutomaticWorldEventTimerHandle;
};
