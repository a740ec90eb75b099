#include "KRSubsystemClasses.h"

#include "KRAdminInterface.h"
#include "KRBlueprintSubsystem.h"
#include "KRBuildableSubsystem.h"
#include "KRCentralStorageSubsystem.h"
#include "KRChatManager.h"
#include "KRCircuitSubsystem.h"
#include "KRConveyorItemSubSystem.h"
#include "KRCreatureSubsystem.h"
#include "KRDroneSubsystem.h"
#include "KREventSubsystem.h"
#include "KRFoliageRemovalSubsystem.h"
#include "KRGamePhaseManager.h"
#include "KRIconDatabaseSubsystem.h"
#include "KRItemRegrowSubsystem.h"
#include "KRLightweightBuildableSubsystem.h"
#include "KRMapManager.h"
#include "KRPhotoModeManager.h"
#include "KRProximitySubsystem.h"
#include "KRRadioactivitySubsystem.h"
#include "KRRailroadSubsystem.h"
#include "KRResearchManager.h"
#include "KRResourceSinkSubsystem.h"
#include "KRScannableSubsystem.h"
#include "KRSchematicManager.h"
#include "KRSignSubsystem.h"
#include "KRStatisticsSubsystem.h"
#include "KRStorySubsystem.h"
#include "KRTimeSubsystem.h"
#include "KRTutorialIntroManager.h"
#include "KRUnlockSubsystem.h"
#include "KRVehicleSubsystem.h"
#include "KRVoiceChatAudioMeterSubsystem.h"
#include "KRWorldEventSubsystem.h"
#include "KRWorldGridSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSubsystemClasses)

UKRSubsystemClasses::UKRSubsystemClasses()
{
	mAdminInterfaceClass = AKRAdminInterface::StaticClass();
	mSignSubsystemClass = AKRSignSubsystem::StaticClass();
	mScannableSubsystemClass = AKRScannableSubsystem::StaticClass();
	mIconDatabaseSubsystem = AKRIconDatabaseSubsystem::StaticClass();
	mWorldEventSubsystem = AKRWorldEventSubsystem::StaticClass();
}
