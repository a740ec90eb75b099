/*
 * Fills in native classes for five of the subsystems, as defaults of the object that
 * AKRWorldSettings asks for class choices when it spawns its own subsystems. The constructor
 * leaves the classes that AKRWorldSettings reads, such as mBuildableSubsystemClass and
 * mTimeSubsystemClass, untouched. Those need a value from outside this constructor, or the
 * spawning code receives a null class.
 */
#include "KRSubsystemClasses.h"

#include "Audio/KRVoiceChatAudioMeterSubsystem.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Conveyors/KRConveyorItemSubSystem.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Drones/KRDroneSubsystem.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRItemRegrowSubsystem.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Map/KRMapManager.h"
#include "Map/KRScannableSubsystem.h"
#include "Narrative/KRStorySubsystem.h"
#include "Player/KRChatManager.h"
#include "Player/KRPhotoModeManager.h"
#include "Power/KRCircuitSubsystem.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Rendering/KRProximitySubsystem.h"
#include "Server/KRAdminInterface.h"
#include "Signs/KRSignSubsystem.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "World/KREventSubsystem.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRRadioactivitySubsystem.h"
#include "World/KRTimeSubsystem.h"
#include "World/KRWorldEventSubsystem.h"
#include "World/KRWorldGridSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSubsystemClasses )

UKRSubsystemClasses::UKRSubsystemClasses()
{
	// StaticClass() refers to a class compiled into the program, so these defaults load no asset.
	// AKRWorldSettings calls LoadSynchronous() on some of the others, because a soft reference may
	// name an asset that is not loaded yet.
	mAdminInterfaceClass = AKRAdminInterface::StaticClass();
	mSignSubsystemClass = AKRSignSubsystem::StaticClass();
	mScannableSubsystemClass = AKRScannableSubsystem::StaticClass();
	mIconDatabaseSubsystem = AKRIconDatabaseSubsystem::StaticClass();
	mWorldEventSubsystem = AKRWorldEventSubsystem::StaticClass();
}
