#pragma once

#include "Atmosphere/KRExponentialFogSettings.h"
#include "GameFramework/WorldSettings.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "World/KRWorldPartitionValidation.h"
#include "KRWorldSettings.generated.h"

class AExponentialHeightFog;
class AKRAmbientVolume;
class AKRAtmosphereVolume;
class AKRAudioVolumeSubsystem;
class AKRBuildableSubsystem;
class AKRConveyorItemSubsystem;
class AKRFoliageRemovalSubsystem;
class AKRLightweightBuildableSubsystem;
class AKRMinimapCaptureActor;
class AKRPhotoModeManager;
class AKRSkySphere;
class AKRTimeOfDaySubsystem;
class AKRVoiceChatAudioMeterSubsystem;
class AKRWaterVolume;
class ASkyAtmosphere;
class UAkAudioEvent;

/**
 * The game's settings of one map.
 * 
 * The world settings of the persistent level spawn the subsystems that must exist before the game state, under the same names on the server and on
 * every client. A level whose world settings are of another class is not saved.
 */
UCLASS( config=Game )
class TESSELLARIS_API AKRWorldSettings : public AWorldSettings, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** Returns the world settings of the object's world, or null. */
	static AKRWorldSettings* Get( const UObject* worldContext );
	static AKRWorldSettings* Get( const UWorld* world );

	/** Returns a subsystem that the world settings hold, or null. Subsystems implement their static Get with it. */
	template<class T, class ContextType> static T* FindSubsystem( const ContextType* worldContext, TObjectPtr<T> AKRWorldSettings::* subsystem )
	{
		AKRWorldSettings* const Settings = Get( worldContext );
		return Settings ? ( Settings->*subsystem ).Get() : nullptr;
	}

	void PreInitializeComponents() override;
	void NotifyBeginPlay() override;
	void Serialize( FArchive& Ar ) override;

	/** Passes the bounds of the map to the materials that draw it. Called after every map load. */
	UFUNCTION( BlueprintCallable, Category = "World" )
	void UpdateWorldBounds();

	// These return actors of the level, or null while the actor is not loaded.
	AExponentialHeightFog* GetExponentialHeightFog() const;
	ASkyAtmosphere* GetSkyAtmosphere() const;
	AKRSkySphere* GetSkySphere() const;

	UFUNCTION( BlueprintPure, Category = "Audio" )
	UAkAudioEvent* GetLevelStartedAkEvent() const { return mLevelStartedEvent; }

	/** Does nothing outside the editor. */
	UFUNCTION()
	void RenameTimeSubsystem() {}

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// Volumes register and unregister themselves with these functions.

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRAtmosphereVolume>> mFogVolumes;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRAmbientVolume>> mAmbientVolumes;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRWaterVolume>> mWaterVolumes;

	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	FExponentialFogSettings mDefaultHeightFogSettings;

	/** Describes the map's cells. A load compares it with the copy in the save to find the cells that have changed. */
	UPROPERTY( EditAnywhere, Category = "Save" )
	FWorldPartitionValidationData SaveGameValidationData;

	/** The cell that holds each actor, keyed by the actor's name. */
	UPROPERTY( EditAnywhere, Category = "Save" )
	TMap<FString, FWPCellIdentifier> WPActorCellMapping;

	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	TSoftObjectPtr<AExponentialHeightFog> mExponentialHeightFog;

	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	TSoftObjectPtr<ASkyAtmosphere> mSkyAtmosphere;

	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	TSoftObjectPtr<AKRSkySphere> mSkySphere;

	/** Marks the square of the world that the map shows. */
	UPROPERTY( EditAnywhere, Category = "Map" )
	TObjectPtr<AKRMinimapCaptureActor> mMinimapCaptureActor;

	/** The time of day subsystem, which may be placed in the level. */
	UPROPERTY( EditAnywhere, Category = "Time" )
	TObjectPtr<AKRTimeOfDaySubsystem> mTimeOfDaySubsystem;

	UPROPERTY( EditAnywhere, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mLevelStartedEvent;

	/** The save that is loaded when no other is named. */
	UPROPERTY( EditAnywhere, Category = "Save" )
	FString mDefaultLoadSave;

	/** The time of day at which a new session starts, in hours. */
	UPROPERTY( EditAnywhere, Category = "Time" )
	float mStartTimeOfDay = 12.f;

	// --- The subsystems that exist before the game state. Other code finds them through the static Get of their class ---

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableSubsystem> mBuildableSubsystem;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRLightweightBuildableSubsystem> mLightweightBuildableSubsystem;

	UPROPERTY()
	TObjectPtr<AKRAudioVolumeSubsystem> mAudioVolumeSubsystem;

	UPROPERTY()
	TObjectPtr<AKRVoiceChatAudioMeterSubsystem> mVoiceChatAudioMeterSubsystem;

	UPROPERTY()
	TObjectPtr<AKRFoliageRemovalSubsystem> mFoliageRemovalSubsystem;

	UPROPERTY()
	TObjectPtr<AKRConveyorItemSubsystem> mConveyorItemSubsystem;

	UPROPERTY()
	TObjectPtr<AKRPhotoModeManager> mPhotoModeManager;

private:
	/** Spawns a subsystem. Only the world settings of the persistent level spawn any. */
	template<class T> void SpawnSubsystem( TObjectPtr<T>& out_spawnedSubsystem, TSubclassOf<AInfo> spawnClass, FName spawnName );

	mutable TWeakObjectPtr<AExponentialHeightFog> mCachedExponentialHeightFog;
	mutable TWeakObjectPtr<ASkyAtmosphere> mCachedSkyAtmosphere;
	mutable TWeakObjectPtr<AKRSkySphere> mCachedSkySphere;
};
