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
 * What a map of the game says about its world.
 *
 * Those of the persistent level make the subsystems that must be there before the game state: on the server and on every
 * client alike, under the same names. A level with other world settings is not saved.
 */
UCLASS( config=Game )
class TESSELLARIS_API AKRWorldSettings : public AWorldSettings, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** Those of the object's world, or null. */
	static AKRWorldSettings* Get( const UObject* worldContext );
	static AKRWorldSettings* Get( const UWorld* world );

	/** For the static Get of a subsystem that the world settings keep. */
	template<class T, class ContextType> static T* FindSubsystem( const ContextType* worldContext, TObjectPtr<T> AKRWorldSettings::*subsystem )
	{
		AKRWorldSettings* const Settings = Get( worldContext );
		return Settings ? ( Settings->*subsystem ).Get() : nullptr;
	}

	void PreInitializeComponents() override;
	void NotifyBeginPlay() override;
	void Serialize( FArchive& Ar ) override;

	/** Gives the bounds of the map to the materials that draw it. After every map load. */
	UFUNCTION( BlueprintCallable, Category = "World" )
	void UpdateWorldBounds();

	// Actors of the level: null while they are not loaded
	AExponentialHeightFog* GetExponentialHeightFog() const;
	ASkyAtmosphere* GetSkyAtmosphere() const;
	AKRSkySphere* GetSkySphere() const;

	UFUNCTION( BlueprintPure, Category = "Audio" )
	UAkAudioEvent* GetLevelStartedAkEvent() const { return mLevelStartedEvent; }

	/** For the editor. */
	UFUNCTION()
	void RenameTimeSubsystem() {}

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// Volumes add and remove themselves.

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRAtmosphereVolume>> mFogVolumes;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRAmbientVolume>> mAmbientVolumes;

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRWaterVolume>> mWaterVolumes;

	UPROPERTY( EditAnywhere, Category = "Atmosphere" )
	FExponentialFogSettings mDefaultHeightFogSettings;

	/** With these a save finds out which parts of the map have changed since. */
	UPROPERTY( EditAnywhere, Category = "Save" )
	FWorldPartitionValidationData SaveGameValidationData;

	/** By the name of the actor. */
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

	/** May be placed in the level. */
	UPROPERTY( EditAnywhere, Category = "Time" )
	TObjectPtr<AKRTimeOfDaySubsystem> mTimeOfDaySubsystem;

	UPROPERTY( EditAnywhere, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mLevelStartedEvent;

	/** The save that is loaded when nobody names one. */
	UPROPERTY( EditAnywhere, Category = "Save" )
	FString mDefaultLoadSave;

	/** Hours. */
	UPROPERTY( EditAnywhere, Category = "Time" )
	float mStartTimeOfDay = 12.f;

	// --- The world's early subsystems: others find them by the static Get of their class ---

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
	/** Only those of the persistent level make anything. */
	template<class T> void SpawnSubsystem( TObjectPtr<T>& out_spawnedSubsystem, TSubclassOf<AInfo> spawnClass, FName spawnName );

	mutable TWeakObjectPtr<AExponentialHeightFog> mCachedExponentialHeightFog;
	mutable TWeakObjectPtr<ASkyAtmosphere> mCachedSkyAtmosphere;
	mutable TWeakObjectPtr<AKRSkySphere> mCachedSkySphere;
};
