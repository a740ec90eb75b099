/*
 * Holds a table from each world subsystem to the class that is spawned for it, edited in the
 * project settings and stored in the project's default Game config. Code that spawns a subsystem
 * reads its entry through Get. Most entries are soft references, which hold only a path until
 * somebody loads the class; three are hard references. The property names are also the keys in the
 * config file, so renaming one loses its stored value unless the config is changed too.
 */
#pragma once

#include "Engine/DeveloperSettings.h"
#include "Templates/SubclassOf.h"
#include "UObject/SoftObjectPtr.h"
#include "KRSubsystemClasses.generated.h"

/* Forward declarations are enough for the references below. Code that spawns one of these classes,
   or calls its functions, needs the header of that class. */
class AKRAdminInterface;
class AKRBlueprintSubsystem;
class AKRBuildableSubsystem;
class AKRCentralStorageSubsystem;
class AKRChatManager;
class AKRCircuitSubsystem;
class AKRConveyorItemSubsystem;
class AKRCreatureSubsystem;
class AKRDroneSubsystem;
class AKREventSubsystem;
class AKRFoliageRemovalSubsystem;
class AKRGamePhaseManager;
class AKRIconDatabaseSubsystem;
class AKRItemRegrowSubsystem;
class AKRLightweightBuildableSubsystem;
class AKRMapManager;
class AKRPhotoModeManager;
class AKRProximitySubsystem;
class AKRRadioactivitySubsystem;
class AKRRailroadSubsystem;
class AKRResearchManager;
class AKRResourceSinkSubsystem;
class AKRScannableSubsystem;
class AKRSchematicManager;
class AKRSignSubsystem;
class AKRStatisticsSubsystem;
class AKRStorySubsystem;
class AKRTimeOfDaySubsystem;
class AKRTutorialIntroManager;
class AKRUnlockSubsystem;
class AKRVehicleSubsystem;
class AKRVoiceChatAudioMeterSubsystem;
class AKRWorldEventSubsystem;
class AKRWorldGridSubsystem;

/** Names the class to spawn for each world subsystem. Content derives these classes from the native ones to set their values. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Subsystem Classes") )
class TESSELLARIS_API UKRSubsystemClasses : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/* Runs before the config is read into the default object, so a value from the config replaces
	   one that is set here. */
	UKRSubsystemClasses();

	/* Returns the class default object, which holds the config values. It exists without a world,
	   so this works before any subsystem is spawned, and on clients as well as on the server. */
	static const UKRSubsystemClasses& Get() { return *GetDefault<UKRSubsystemClasses>(); }

	/* A soft reference must be loaded before the spawn: its Get returns null while the class is
	   not in memory. LoadSynchronous returns null too if the path is empty or names a class that
	   does not derive from the one in the brackets. */
	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRStorySubsystem> mStorySubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRTimeOfDaySubsystem> mTimeSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRRailroadSubsystem> mRailroadSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRCircuitSubsystem> mCircuitSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRSchematicManager> mSchematicManagerClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRGamePhaseManager> mGamePhaseManagerClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRResearchManager> mResearchManagerClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRTutorialIntroManager> mTutorialIntroManagerClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRRadioactivitySubsystem> mRadioactivitySubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRChatManager> mChatManagerClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRCentralStorageSubsystem> mCentralStorageSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRMapManager> mMapManagerClass;

	/* This and the next two are hard references: reading the config loads the class, and whatever
	   it refers to, along with these settings. The spawning code can then use them without a load
	   of its own. AKRWorldSettings holds all three subsystems, which must exist before the game
	   state. */
	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSubclassOf<AKRBuildableSubsystem> mBuildableSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSubclassOf<AKRVoiceChatAudioMeterSubsystem> mVoiceChatAudioMeterSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSubclassOf<AKRLightweightBuildableSubsystem> mLightweightBuildableSubsystemClass;

	/* AKRWorldSettings holds this subsystem too, but the reference is soft, so the class has to be
	   loaded before the early spawn. The same goes for the conveyor item subsystem and the photo
	   mode manager. */
	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRFoliageRemovalSubsystem> mFoliageRemovalSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRProximitySubsystem> mProximitySubsystemClass;

	/* Holds a class like the others, not a running subsystem, though its name lacks the ending. To
	   reach the actor in a world, use the static Get of its class. */
	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRUnlockSubsystem> mUnlockSubsystem;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRResourceSinkSubsystem> mResourceSinkSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRAdminInterface> mAdminInterfaceClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRItemRegrowSubsystem> mItemRegrowSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRVehicleSubsystem> mVehicleSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKREventSubsystem> mEventSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRWorldGridSubsystem> mWorldGridSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRDroneSubsystem> mDroneSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRConveyorItemSubsystem> mConveyorItemSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRStatisticsSubsystem> mStatisticsSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRSignSubsystem> mSignSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRPhotoModeManager> mPhotoModeManagerClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRCreatureSubsystem> mCreatureSubsystemClass;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRScannableSubsystem> mScannableSubsystemClass;

	/* This and the two below also name classes, not instances. */
	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRBlueprintSubsystem> mBlueprintSubsystem;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRIconDatabaseSubsystem> mIconDatabaseSubsystem;

	UPROPERTY( config, EditAnywhere, Category = "Subsystems" )
	TSoftClassPtr<AKRWorldEventSubsystem> mWorldEventSubsystem;
};
