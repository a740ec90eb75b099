#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRPipeIndicatorData.generated.h"

/** Packs the fractions that gauges show into bytes, and smooths them again. Halves are rounded up, and what is not a number becomes the least value. */
namespace KRPipeIndicator
{
	inline int32 Pack( float fraction, float least, float steps )
	{
		return FMath::FloorToInt( ( fraction > least ? FMath::Min( fraction, 1.f ) : least ) * steps + 0.5f );
	}
	inline uint8 PackUnsigned( float fraction ) { return static_cast<uint8>( Pack( fraction, 0.f, 255.f ) ); }

	/** Moves a shown value towards the received one, for a frame of dt seconds. */
	inline void Smooth( float& value, float target, float dt )
	{
		const float Alpha = dt * 0.5f;
		value = target * Alpha + value * ( 1.f - Alpha );
	}
}

/** The flow and the fill of a pipeline, as clients receive them. */
USTRUCT()
struct TESSELLARIS_API FQuantizedPipelineIndicatorData
{
	GENERATED_BODY()

	void SetFlowPct( float flowPct ) { PackedFlow = static_cast<int8>( KRPipeIndicator::Pack( flowPct, -1.f, 127.f ) ); }
	float GetFlowPct() const { return PackedFlow / 127.f; }
	void SetContentPct( float contentPct ) { PackedContent = KRPipeIndicator::PackUnsigned( contentPct ); }
	float GetContentPct() const { return PackedContent / 255.f; }

	bool operator==( const FQuantizedPipelineIndicatorData& other ) const { return PackedFlow == other.PackedFlow && PackedContent == other.PackedContent; }

	/** Negative for a flow from connection 1 towards connection 0. */
	UPROPERTY()
	int8 PackedFlow = 0;

	UPROPERTY()
	uint8 PackedContent = 0;
};

/** The flow and the head lift of a pump, as clients receive them. */
USTRUCT()
struct TESSELLARIS_API FQuantizedPumpIndicatorData
{
	GENERATED_BODY()

	/** A negative flow is packed as 0. */
	void SetFlowPct( float flowPct ) { PackedFlow = static_cast<int8>( KRPipeIndicator::Pack( flowPct, 0.f, 127.f ) ); }
	float GetFlowPct() const { return PackedFlow / 127.f; }
	void SetPressurePct( float pressurePct ) { PackedPressure = KRPipeIndicator::PackUnsigned( pressurePct ); }
	float GetPressurePct() const { return PackedPressure / 255.f; }

	UPROPERTY()
	int8 PackedFlow = 0;

	UPROPERTY()
	uint8 PackedPressure = 0;
};

/** The inflow, the outflow and the fill of a tank, as clients receive them. */
USTRUCT()
struct TESSELLARIS_API FQuantizedReservoirIndicatorData
{
	GENERATED_BODY()

	void SetFlowFillPct( float flowPct ) { PackedFlowFill = KRPipeIndicator::PackUnsigned( flowPct ); }
	float GetFlowFillPct() const { return PackedFlowFill / 255.f; }
	void SetFlowDrainPct( float flowPct ) { PackedFlowDrain = KRPipeIndicator::PackUnsigned( flowPct ); }
	float GetFlowDrainPct() const { return PackedFlowDrain / 255.f; }
	void SetContentPct( float contentPct ) { PackedContent = KRPipeIndicator::PackUnsigned( contentPct ); }
	float GetContentPct() const { return PackedContent / 255.f; }
	bool operator==( const FQuantizedReservoirIndicatorData& ) const = default;

	UPROPERTY()
	uint8 PackedFlowFill = 0;

	UPROPERTY()
	uint8 PackedFlowDrain = 0;

	UPROPERTY()
	uint8 PackedContent = 0;
};
