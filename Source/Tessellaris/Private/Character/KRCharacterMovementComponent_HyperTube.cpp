#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Buildables/KRPipeHyperStart.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeHyperTravel )

// TODO(Pipes): the travel through hypertubes.
bool FKRPipeHyperDynamicPipeData::Serialize( FArchive& ar ) { return true; }

void FKRPipeHyperDynamicPipeData::AddStructReferencedObjects( FReferenceCollector& collector ) {}

bool UKRCharacterMovementComponent::EnterPipeHyper( AKRPipeHyperStart* pipe ) { return false; }

bool UKRCharacterMovementComponent::EnterPipeHyperDirect( UKRPipeConnectionComponentBase* connection, float minSpeedFactor ) { return false; }

bool UKRCharacterMovementComponent::EnterPipeHyperInternal( UKRPipeConnectionComponentBase* connection, float speed, float progress, float accumulatedTime )
{
	return false;
}

void UKRCharacterMovementComponent::PipeHyperForceExit( bool ragdoll ) {}

void UKRCharacterMovementComponent::UpdatePendingJunctionInfo() {}

AActor* UKRCharacterMovementComponent::FindClosestPipeHyper(
	const FVector& location, const FVector& velocity, float& out_distance, FKRPipeHyperDynamicPipeData& out_data ) const
{
	return nullptr;
}

void UKRCharacterMovementComponent::UpdatePipeMovementDataFromCorrectionResult( const FVector& location, const FVector& velocity ) {}

FRotator UKRCharacterMovementComponent::GetPipeCharacterTransform( const FVector& cameraForwardAxis ) const
{
	return FRotationMatrix::MakeFromZX( mPipeData.mPipeDirection, cameraForwardAxis ).Rotator();
}

void UKRCharacterMovementComponent::PhysPipe( float deltaTime ) {}

void UKRCharacterMovementComponent::SmoothCorrection(
	const FVector& oldLocation, const FQuat& oldRotation, const FVector& newLocation, const FQuat& newRotation )
{
	Super::SmoothCorrection( oldLocation, oldRotation, newLocation, newRotation );
}

void UKRCharacterMovementComponent::MoveSmooth( const FVector& inVelocity, const float deltaSeconds, FStepDownResult* out_stepDownResult )
{
	Super::MoveSmooth( inVelocity, deltaSeconds, out_stepDownResult );
}
