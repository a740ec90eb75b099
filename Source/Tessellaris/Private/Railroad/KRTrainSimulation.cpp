/*
 * Packs a train's speed and its three effort shares into one 32-bit word, one byte each with the
 * speed lowest, and blends the unpacked values into running ones on the receiving side.
 */
#include "Railroad/KRTrainSimulation.h"

#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrain.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainSimulation )

void FClientTrainData::Pack( float speed, float tractiveShare, float airBrakingShare, float dynamicBrakingShare )
{
	PackedData = 0;
	int32 Shift = 0;
	for( const float Share : { speed / MaxSpeed, tractiveShare, airBrakingShare, dynamicBrakingShare } )
	{
		// Without vehicles, a share is not a number.
		const uint32 Byte = Share > 0.f ? uint32( FMath::Min( Share, 1.f ) * 255.f + 0.5f ) : 0;
		PackedData |= Byte << Shift;
		Shift += 8;
	}
}

void FClientTrainData::SmoothInto( float deltaTime, float& speed, float& tractiveShare, float& airBrakingShare, float& dynamicBrakingShare ) const
{
	constexpr float SmoothingPerSecond = 5.f;
	const float Weight = deltaTime * SmoothingPerSecond;
	// Closes a part of the gap per call: at 0.02 seconds Weight is 0.1, so a value of 0 with
	// target 10 becomes 1.
	const auto Smooth = [ Weight ]( float& value, float target ) { value = Weight * target + ( 1.f - Weight ) * value; };
	Smooth( speed, GetSpeed() );
	Smooth( tractiveShare, GetTractiveShare() );
	Smooth( airBrakingShare, GetAirBrakingShare() );
	Smooth( dynamicBrakingShare, GetDynamicBrakingShare() );
}
