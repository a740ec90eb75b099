/*
 * Derives the heights of a fluid box from its geometry and moves whole items into and out of its
 * content. Ends are given in centimetres and heights kept in metres. The methods ending in
 * _Threadsafe may run at the same time as one another, but Flush and Serialize access Content
 * plainly and must not overlap with them.
 */
#include "Pipes/KRFluidBox.h"

#include <atomic>

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFluidBox )

float FFluidBox::OVERFILL_USED_FOR_PRESSURE_PCT = 0.75f;
float FFluidBox::PRESSURE_LOSS = 0.98f;

// Has to stay the reciprocal of ItemsPerVolume, or the volume moved would not match the items
// counted.
static constexpr float FluidVolumeOfOneItem = 0.001f;

/** Returns how many whole items the volume holds, from 0 to maxNumItems. */
static int32 CountFluidItems( float volume, int32 maxNumItems )
{
	const float NumItems = volume * FFluidBox::ItemsPerVolume;
	// Comparing with the maximum first keeps a huge volume from overflowing the conversion to an
	// integer. The outer Max turns a negative maximum into 0.
	return FMath::Max( NumItems >= maxNumItems ? maxNumItems : FMath::FloorToInt( FMath::Max( NumItems, 0.f ) ), 0 );
}

void FFluidBox::SetHeightsBetween( const FVector& end0, const FVector& end1 )
{
	const float Z0 = static_cast<float>( end0.Z ) / 100.f;
	const float Z1 = static_cast<float>( end1.Z ) / 100.f;
	Height = ( Z0 + Z1 ) / 2.f;
	LowZ = FMath::Min( Z0, Z1 );
	HighZ = FMath::Max( Z0, Z1 );
}

void FFluidBox::SetTubeGeometry( const FVector& end0, const FVector& end1, float radius )
{
	SetHeightsBetween( end0, end1 );

	// The Z of a unit vector is the sine of the slope, and the clamp keeps rounding errors within
	// the domain of Asin. Ends that coincide count as level.
	const float Slope = FMath::Asin( FMath::Clamp( static_cast<float>( ( end1 - end0 ).GetSafeNormal().Z ), -1.f, 1.f ) );
	const float Diameter = 2.f * radius / 100.f;
	// With a radius of 50 the diameter is 1. A level tube has a column of 1, and an upright one of
	// 300 cm has 0 + 3 = 3 with an opening of 1.
	ColumnHeight = Diameter * FMath::Cos( Slope ) + ( HighZ - LowZ );
	OpeningHeight = FMath::Min( Diameter, ColumnHeight );
}

void FFluidBox::Flush()
{
	Content = 0.f;
	FlowThrough = FlowFill = FlowDrain = 0.f;
	Pressure = DeltaPressure = 0.f;
	PressureGroup = DebugPressureGroup = INDEX_NONE;
}

// atomic_ref needs a mutable object, but the load does not write to it.
float FFluidBox::GetContent_Threadsafe() const { return std::atomic_ref<float>( const_cast<float&>( Content ) ).load( std::memory_order_relaxed ); }

int32 FFluidBox::AddItems_Threadsafe( int32 maxNumItems )
{
	const std::atomic_ref<float> SharedContent( Content );
	float Before = SharedContent.load( std::memory_order_relaxed );
	int32 NumItems = 0;
	do
	{
		// If another thread changes the content before the exchange, the exchange fails, puts the
		// new value into Before, and the items are counted again. Thus two callers cannot fill the
		// same space.
		NumItems = CountFluidItems( GetMaxContentWithOverfill() - Before, maxNumItems );
	} while( !SharedContent.compare_exchange_weak( Before, Before + NumItems * FluidVolumeOfOneItem, std::memory_order_relaxed ) );
	return NumItems;
}

int32 FFluidBox::RemoveItems_Threadsafe( int32 maxNumItems )
{
	const std::atomic_ref<float> SharedContent( Content );
	float Before = SharedContent.load( std::memory_order_relaxed );
	int32 NumItems = 0;
	do
	{
		// The product can come out slightly above the content through rounding, so the new content
		// is held at 0 or more.
		NumItems = CountFluidItems( Before, maxNumItems );
	} while( !SharedContent.compare_exchange_weak( Before, FMath::Max( Before - NumItems * FluidVolumeOfOneItem, 0.f ), std::memory_order_relaxed ) );
	return NumItems;
}

bool FFluidBox::Serialize( FArchive& ar )
{
	if( ar.IsSaveGame() )
	{
		ar << Content;
		// A loaded content that is negative, infinite or not a number becomes an empty box.
		if( ar.IsLoading() && !( FMath::IsFinite( Content ) && Content >= 0.f ) )
		{
			Content = 0.f;
		}
	}
	return true;
}
