/*
 * Speeds up players who pass the middle of a short pipe while the machine is producing. Entering
 * adds the player to mTravelingPlayers and leaving removes them, and the power use is recalculated
 * after each change. The producing tick also drops travellers who vanished without leaving
 * properly. The list is shared between these calls, so mTravellersLock guards every access.
 * Movement itself follows the spline through GetWay.
 */
#include "Buildables/KRBuildablePipeHyperBooster.h"

#include "Buildables/KRPipeHyperWay.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Misc/ScopeLock.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipeHyperBooster )

AKRBuildablePipeHyperBooster::AKRBuildablePipeHyperBooster()
{
	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetupAttachment( RootComponent );
}

// --- Power ---

bool AKRBuildablePipeHyperBooster::CanProduce_Implementation() const
{
	// One connected end is enough, so a booster can stand at the open end of a line.
	return Super::CanProduce_Implementation() && IsConfigured() && HasPower() && ( mConnection0->IsConnected() || mConnection1->IsConnected() );
}

void AKRBuildablePipeHyperBooster::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	{
		// The inner scope releases the lock before the power use is recalculated, so a calculation
		// that asks HasTravellers does not take it a second time.
		const FScopeLock Lock( &mTravellersLock );
		if( mTravelingPlayers.IsEmpty() )
		{
			return;
		}
		// Destroyed players turn into null through their weak pointers and are dropped too.
		mTravelingPlayers.RemoveAllSwap( [ this ]( const TWeakObjectPtr<AKRCharacterPlayer>& player ) { return !IsTravellingHere( player.Get() ); } );
	}
	UpdateTargetConsumption();
}

bool AKRBuildablePipeHyperBooster::HasTravellers() const
{
	const FScopeLock Lock( &mTravellersLock );
	return !mTravelingPlayers.IsEmpty();
}

bool AKRBuildablePipeHyperBooster::IsTravellingHere( const AKRCharacterPlayer* player ) const
{
	UKRCharacterMovementComponent* const Movement = player ? player->GetKRMovementComponent() : nullptr;
	// Being in some pipe is not enough: the player must still be possessed, and the pipe being
	// travelled must be this one.
	return Movement && player->IsPossessed() && Movement->IsInHyperPipe() && Movement->GetPipeHyperDataRef().mTravelingPipeHyperReal == this;
}

void AKRBuildablePipeHyperBooster::UpdateTargetConsumption()
{
	// Only the authority sets the power use; on clients this does nothing.
	if( HasAuthority() )
	{
		RecalculateProducingPowerConsumption();
	}
}

// --- Travelling ---

EPipeHyperEnterResult AKRBuildablePipeHyperBooster::OnPipeEnterReal(
	AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough, FPipeData& out_pipeData, const FPipeData& predictedPipeData )
{
	// The server has let a simulated traveller in already.
	if( !IsProducing() && charPlayer->GetLocalRole() != ROLE_SimulatedProxy )
	{
		return EPipeHyperEnterResult::PHER_Reverse;
	}
	{
		const FScopeLock Lock( &mTravellersLock );
		// Added before the update below, so that the new traveller is already counted.
		mTravelingPlayers.Add( charPlayer );
	}
	UpdateTargetConsumption();
	return EPipeHyperEnterResult::PHER_Enter;
}

void AKRBuildablePipeHyperBooster::OnPipeMoveStep(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float step, const FPlayerPipeHyperData& travel, float& speed, float& tempMinSpeed )
{
	const float Middle = 0.5f * travel.mPipeLengthReal;
	// True if the last and the present step lie on different sides of the middle, in either
	// direction. With a length of 1000, a step from 480 to 530 crosses, while one from 510 to 530
	// does not. The exact middle counts as the far side, so no crossing is counted twice.
	const bool HasCrossedMiddle = ( travel.mPipeProgressLast < Middle ) != ( travel.mPipeProgressReal < Middle );
	if( HasCrossedMiddle && IsProducing() )
	{
		// The sign keeps the direction of travel: with an impulse of 500, a speed of -800 becomes
		// -1300. A speed of 0 gets no push.
		speed += FMath::Sign( speed ) * PipeVelocityBoostImpulse;
		OnPlayerBoosted_Cosmetic( charPlayer );
	}
}

void AKRBuildablePipeHyperBooster::OnPipeExitReal( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData )
{
	{
		const FScopeLock Lock( &mTravellersLock );
		// Removed before the update, so that the last player to leave no longer counts.
		mTravelingPlayers.Remove( charPlayer );
	}
	UpdateTargetConsumption();
}

IKRPipeHyperInterface::FExits AKRBuildablePipeHyperBooster::GetPossibleConnectionsToTransitionThrough(
	AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough ) const
{
	return GetWay().GetExits( connectionEnteredThrough );
}

float AKRBuildablePipeHyperBooster::GetLengthAlongPipe( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData )
{
	return mSplineComponent->GetSplineLength();
}

void AKRBuildablePipeHyperBooster::GetLocationAndRotationAlongPipe(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, FVector& out_location, FVector& out_direction )
{
	GetWay().GetLocationAndDirection( distance, out_location, out_direction );
}

bool AKRBuildablePipeHyperBooster::FindDistanceClosestToWorldLocation(
	AKRCharacterPlayer* charPlayer, const FVector& location, const FVector& velocity, FPipeData& out_pipeData, float& out_distance ) const
{
	out_distance = mSplineComponent->FindDistanceClosestToWorldLocation( location );
	return true;
}

UKRPipeConnectionComponentBase* AKRBuildablePipeHyperBooster::GetConnectionToTransitThrough(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, float& out_exitOffset )
{
	return GetWay().GetEndAt( distance );
}

FPipeHyperWay AKRBuildablePipeHyperBooster::GetWay() const { return { *mSplineComponent, mConnection0, mConnection1 }; }
