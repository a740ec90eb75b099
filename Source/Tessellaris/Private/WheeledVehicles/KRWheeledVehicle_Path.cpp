#include "Buildables/KRBuildableDockingStation.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

// TODO(WheeledVehicles): recording a path, sharing it, and choosing targets on it.
void AKRWheeledVehicle::Server_ToggleRecording_Implementation() {}
void AKRWheeledVehicle::Server_ClearRecordedPath_Implementation() {}
void AKRWheeledVehicle::Server_SavePath_Implementation( const FString& saveName ) {}
void AKRWheeledVehicle::Server_LoadPath_Implementation( AKRDrivingTargetList* targetList ) {}
void AKRWheeledVehicle::Server_ToggleAutoPilot_Implementation() {}
void AKRWheeledVehicle::Server_TogglePathVisibility_Implementation() {}
bool AKRWheeledVehicle::CanSavePath() const { return false; }
bool AKRWheeledVehicle::CanLoadPath() const { return false; }
AKRDrivingTargetList* AKRWheeledVehicle::GetTargetList( bool createIfNeeded ) { return mTargetList; }
void AKRWheeledVehicle::PickNextTarget() {}
void AKRWheeledVehicle::SetIsAutopilotEnabled( bool isEnabled ) {}
void AKRWheeledVehicle::OnRep_TargetList( AKRDrivingTargetList* previousList ) {}

void AKRWheeledVehicle::OnRep_RecordingStatus()
{
	if( mRecordingStatus == ERecordingStatus::RS_RecordingStarted )
	{
		OnStartRecordingDelegate.Broadcast();
	}
	else if( mRecordingStatus == ERecordingStatus::RS_RecordingCompleted || mRecordingStatus == ERecordingStatus::RS_RecordingAborted )
	{
		OnStopRecordingDelegate.Broadcast( mRecordingStatus == ERecordingStatus::RS_RecordingCompleted );
	}
}
