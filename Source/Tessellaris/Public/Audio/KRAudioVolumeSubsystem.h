#pragma once

#include "KRSubsystem.h"
#include "KRAudioVolumeSubsystem.generated.h"

class AKRAmbientVolume;
class AKRPlayerController;
class AKRWaterVolume;

/** Tells the ambient and water volumes in each frame where the first local player hears and sees from. Without such a player, it does nothing. */
UCLASS( Config = Engine )
class TESSELLARIS_API AKRAudioVolumeSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRAudioVolumeSubsystem();

	static AKRAudioVolumeSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRAudioVolumeSubsystem* Get( const UObject* worldContext );

	void Tick( float deltaSeconds ) override;

private:
	bool ShouldUpdateWorld( const UWorld* world ) const;
	void UpdateWorld( UWorld* world );

	// These run on any thread. They only measure, and post to the game thread what the volume has to do.
	static void UpdateAmbientVolume( AKRAmbientVolume* volume, const FVector& listener, const FRotator& listenerRotation );
	static void UpdateWaterVolume( AKRWaterVolume* volume, const FVector& eyes, AKRPlayerController* controller );
};
