/*
 * Adapts foundation placement to ramps: it compares their shape flags and facing, and lets a row
 * of them descend like stairs.
 */
#include "Hologram/KRRampHologram.h"

#include "Buildables/KRBuildableRamp.h"
#include "KRArchitectureGeometry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRampHologram )

// Packs the shape into one number for comparison. A double ramp that is a roof gives 1 + 2 = 3.
static uint8 GetRampFlags( const AKRBuildableRamp& ramp ) { return ( ramp.mIsDoubleRamp ? 1 : 0 ) | ( ramp.mIsRoof ? 2 : 0 ) | ( ramp.mIsInverted ? 4 : 0 ); }

void AKRRampHologram::BeginPlay()
{
	Super::BeginPlay();
	if( const AKRBuildableRamp* const Defaults = GetDefaultBuildable<AKRBuildableRamp>() )
	{
		mDefaultRampFlags = GetRampFlags( *Defaults );
	}
}

bool AKRRampHologram::HasUsableSize() const { return Super::HasUsableSize() && mBuildClass->IsChildOf( AKRBuildableRamp::StaticClass() ); }

bool AKRRampHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	const AKRBuildableRamp* const Other = Cast<AKRBuildableRamp>( actor );
	return Other && Super::IsHologramIdenticalToActor( actor, hologramLocationOffset ) && GetRampFlags( *Other ) == mDefaultRampFlags
		&& KRArchitectureGeometry::GetFacingDot( *this, *Other ) > KRArchitectureGeometry::AlignedDot;
}

FKRZoopLayout AKRRampHologram::GetZoopLayout() const
{
	// Each step forward also goes down by the elevation. With depth 800 and elevation 400, two
	// steps lead to ( 1600, 0, -800 ).
	return { .Steps = { FVector( mFoundationDepth, 0.0, -mFoundationElevation ), FVector::RightVector * mFoundationWidth, FVector::ZeroVector },
		.IsLineOnly = mOnlyAllowLineZoop };
}
