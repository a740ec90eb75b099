#include "WheeledVehicles/KRWheeledVehicleAIController.h"

#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRWheeledVehicleAIController)

AKRWheeledVehicleAIController::AKRWheeledVehicleAIController() { PrimaryActorTick.bCanEverTick = true; }

// TODO(WheeledVehicles): driving along the path.
void AKRWheeledVehicleAIController::Tick( float deltaTime ) { Super::Tick( deltaTime ); }

void AKRWheeledVehicleAIController::OnPossess( APawn* pawn ) { Super::OnPossess( pawn ); }

void AKRWheeledVehicleAIController::OnUnPossess() { Super::OnUnPossess(); }
