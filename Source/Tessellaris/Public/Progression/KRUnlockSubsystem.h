#pragma once

#include "KRSubsystem.h"
#include "KRUnlockSubsystem.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnCentralStorageUnlocked );

/** Remembers what the session has unlocked. */
UCLASS()
class TESSELLARIS_API AKRUnlockSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRUnlockSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRUnlockSubsystem* Get( const UObject* worldContext );

	// TODO(Progression): adding what has been unlocked to the central storage values, and broadcasting the two events.
	/** Returns how many stacks of each item class central storage can hold. */
	int32 GetCentralStorageItemStackLimit() const;
	/** Returns the seconds that the upload of one item takes. */
	float GetCentralStorageTimeToUpload() const;
	int32 GetCentralStorageNumUploadSlots() const;

	UPROPERTY( BlueprintAssignable, Category = "Central Storage" )
	FOnCentralStorageUnlocked mOnCentralStorageItemStackLimitUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Central Storage" )
	FOnCentralStorageUnlocked mOnCentralStorageUploadSpeedUnlocked;

	/** Initialises the subsystem. Called once, when the schematic manager exists. */
	void Init();

	/** Return whether machines accept overclock shards, and production boost shards. */
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool GetIsBuildingOverclockUnlocked() const { return mIsBuildingOverclockUnlocked; }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool GetIsBuildingProductionBoostUnlocked() const { return mIsBuildingProductionBoostUnlocked; }

	// TODO(Progression): the unlocks that call these two, and saving and replicating the flags.
	void UnlockBuildOverclock() { mIsBuildingOverclockUnlocked = true; }
	void UnlockBuildProductionBoost() { mIsBuildingProductionBoostUnlocked = true; }

private:
	UPROPERTY()
	bool mIsBuildingOverclockUnlocked = false;

	UPROPERTY()
	bool mIsBuildingProductionBoostUnlocked = false;
};
