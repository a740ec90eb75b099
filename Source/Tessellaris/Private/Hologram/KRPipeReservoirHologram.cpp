/*
 * Lets a reservoir be stacked on another, directly above it and with its feet cleared.
 * TrySnapToActor places it, and PostConstructMessageDeserialization clears the feet again for a
 * hologram restored from a message.
 */
#include "Hologram/KRPipeReservoirHologram.h"

#include "Buildables/KRBuildablePipeReservoir.h"
#include "Buildables/KRFactoryLegsComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeReservoirHologram )

void AKRPipeReservoirHologram::BeginPlay()
{
	Super::BeginPlay();
	if( const AKRBuildablePipeReservoir* const Defaults = GetDefaultBuildable<AKRBuildablePipeReservoir>() )
	{
		mReservoirStackingHeight = Defaults->mStackingHeight;
	}
}

bool AKRPipeReservoirHologram::CanStackOn( const AKRBuildablePipeReservoir& reservoir ) const
{
	// Both reservoirs need a height above zero; otherwise the upper one would be placed inside the
	// lower one.
	return mReservoirStackingHeight > UE_KINDA_SMALL_NUMBER && reservoir.mStackingHeight > UE_KINDA_SMALL_NUMBER;
}

bool AKRPipeReservoirHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	const AKRBuildablePipeReservoir* const Below = Cast<AKRBuildablePipeReservoir>( hitResult.GetActor() );
	// A reservoir that cannot be stacked on is refused outright, without asking the base class.
	return IsValid( Below ) ? CanStackOn( *Below ) : Super::IsValidHitResult( hitResult );
}

bool AKRPipeReservoirHologram::TrySnapToActor( const FHitResult& hitResult )
{
	AKRBuildablePipeReservoir* const Below = Cast<AKRBuildablePipeReservoir>( hitResult.GetActor() );
	if( !IsValid( Below ) || !CanStackOn( *Below ) )
	{
		return false;
	}

	const float Yaw = ApplyScrollRotationTo( static_cast<float>( Below->GetActorRotation().Yaw ) );
	// A lower reservoir at Z 100 with a stacking height of 400 puts this one at Z 500.
	SetActorLocationAndRotation( Below->GetActorLocation() + FVector::UpVector * Below->mStackingHeight, FRotator( 0.0, Yaw, 0.0 ) );
	ClearFeet();
	mSnappedBuilding = Below;
	return true;
}

void AKRPipeReservoirHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	if( Cast<AKRBuildablePipeReservoir>( mSnappedBuilding ) )
	{
		ClearFeet();
	}
}

void AKRPipeReservoirHologram::ClearFeet()
{
	if( mLegs )
	{
		mLegs->ClearFeetOffsets();
	}
}
