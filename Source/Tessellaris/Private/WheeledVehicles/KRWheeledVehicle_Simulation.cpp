#include "WheeledVehicles/KRWheeledVehicle.h"

// TODO(WheeledVehicles): ghosting, and the checks of the place where a vehicle becomes real.
void AKRWheeledVehicle::StartGhosting() {}
void AKRWheeledVehicle::OnSimulationTargetReached( AKRTargetPoint* target ) {}
AActor* AKRWheeledVehicle::IsOverlappingOther( const FTransform& transform ) const { return nullptr; }
bool AKRWheeledVehicle::IsAboveSolidGround( const FTransform& transform ) const { return true; }
