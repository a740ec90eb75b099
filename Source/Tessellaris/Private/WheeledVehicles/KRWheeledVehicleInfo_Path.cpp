#include "Buildables/KRBuildableDockingStation.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

// TODO(WheeledVehicles): following a path, and the stay at a station.
AKRDrivingTargetList* AKRWheeledVehicleInfo::GetTargetList() const { return nullptr; }
void AKRWheeledVehicleInfo::SetTarget( AKRTargetPoint* target ) { mTarget = target; }
void AKRWheeledVehicleInfo::UpdateTarget() {}
void AKRWheeledVehicleInfo::OnTargetDestroyed( AKRTargetPoint* target ) {}
void AKRWheeledVehicleInfo::OnSimulationTargetReached( AKRTargetPoint* target ) {}
void AKRWheeledVehicleInfo::TryStartSplinePathMovement() {}
void AKRWheeledVehicleInfo::LeaveCurrentStation() {}
bool AKRWheeledVehicleInfo::ShouldStayAtDock() { return false; }
void AKRWheeledVehicleInfo::SetIsFollowingPath( bool isFollowingPath ) { mIsFollowingPath = isFollowingPath; }
bool AKRWheeledVehicleInfo::IsOnCanonPath() const { return true; }
void AKRWheeledVehicleInfo::ShowGhostingEffect( bool show ) {}
FVector AKRWheeledVehicleInfo::GetRealActorLocation() { return GetVehicleLocation(); }
FRotator AKRWheeledVehicleInfo::GetRealActorRotation() { return GetVehicleRotation(); }
