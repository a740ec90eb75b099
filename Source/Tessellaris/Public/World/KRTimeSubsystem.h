#pragma once

#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "KRTimeSubsystem.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FDayStateDelegate, bool, isDayTime );

/** Keeps the world's time of day. */
UCLASS()
class TESSELLARIS_API AKRTimeOfDaySubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRTimeOfDaySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRTimeOfDaySubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns how many in-game days are over. */
	UFUNCTION( BlueprintPure, Category = "Time" )
	int32 GetPassedDays() const { return mNumberOfPassedDays; }
	// TODO(World): the running clock, which ends each day by itself.
	void SetPassedDays( int32 passedDays ) { mNumberOfPassedDays = passedDays; }

	/** Called on the server when a player dies. */
	void ResetNumberOfDaysSinceLastDeath() { mNumberOfDaysSinceLastDeath = 0; }

	/** Replicates the time to the clients now instead of at the next regular update. */
	void ForceReplicateTimeToClients() { ForceNetUpdate(); }

	// TODO(World): the clock, from which IsDay answers and which calls UpdateDayState in every tick. Until then it is night unless a caller says otherwise.
	UFUNCTION( BlueprintPure, Category = "Time" )
	bool IsDay() const { return mIsDayCached; }

	/** Stores whether it is day, and broadcasts mOnDayStateDelegate if that is a change. */
	void UpdateDayState( bool isDay );

	/** Broadcast when day turns into night or back. */
	UPROPERTY( BlueprintAssignable, Category = "Time" )
	FDayStateDelegate mOnDayStateDelegate;

private:
	/** The day state that was last broadcast. */
	bool mIsDayCached = false;

	/** In-game seconds since midnight. */
	UPROPERTY( SaveGame )
	float mDaySeconds = 0.f;

	/** It is -1 until the world has begun play for the first time. */
	UPROPERTY( SaveGame, Replicated )
	int32 mNumberOfPassedDays = INDEX_NONE;

	UPROPERTY( SaveGame )
	int32 mNumberOfDaysSinceLastDeath = 0;
};
