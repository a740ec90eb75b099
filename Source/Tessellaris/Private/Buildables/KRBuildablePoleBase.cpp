/*
 * Holds what poles have in common: height variants from one data object, looked up by height or by
 * index, and the choice of holograms that get centre guidelines. A missing data object or a wrong
 * index gives a default FPoleHeightMesh, so callers have to expect one without a mesh.
 */
#include "Buildables/KRBuildablePoleBase.h"

#include "Hologram/KRConveyorLiftHologram.h"
#include "Hologram/KRPipelineSupportHologram.h"
#include "Hologram/KRPoleHologram.h"
#include "Hologram/KRSignPoleHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePoleBase )

void AKRBuildablePoleBase::PostLoad()
{
	Super::PostLoad();
	if( mPoleLightweightDataCDO && !mPoleLightweightDataCDO->IsRooted() )
	{
		// Rooting keeps the garbage collector from taking the data object.
		mPoleLightweightDataCDO->AddToRoot();
	}
}

void AKRBuildablePoleBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// A pole that is merely dismantled must not unroot the object, because other poles may still
	// use it. At quit the first pole releases it and the rest find it unrooted.
	if( endPlayReason == EEndPlayReason::Quit && mPoleLightweightDataCDO && mPoleLightweightDataCDO->IsRooted() )
	{
		mPoleLightweightDataCDO->RemoveFromRoot();
	}
}

bool AKRBuildablePoleBase::ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const
{
	return LinesUpWithPoles( hologram ) || Super::ShouldShowCenterGuidelinesForHologram( hologram );
}

bool AKRBuildablePoleBase::LinesUpWithPoles( const AKRHologram* hologram )
{
	// The sign pole is ruled out first, so it gets no match here even if its hologram also passes
	// one of the casts below.
	return !Cast<AKRSignPoleHologram>( hologram )
		&& ( Cast<AKRPoleHologram>( hologram ) || Cast<AKRPipelineSupportHologram>( hologram ) || Cast<AKRConveyorLiftHologram>( hologram ) );
}

FPoleHeightMesh AKRBuildablePoleBase::FindBestHeightMesh( float height ) const
{
	return mPoleLightweightDataCDO ? FPoleHeightMesh::FindNearest( mPoleLightweightDataCDO->mPoleVariations, height ) : FPoleHeightMesh();
}

FPoleHeightMesh AKRBuildablePoleBase::GetHeightMesh( int32 index ) const
{
	return mPoleLightweightDataCDO && mPoleLightweightDataCDO->mPoleVariations.IsValidIndex( index ) ? mPoleLightweightDataCDO->mPoleVariations[ index ]
																									 : FPoleHeightMesh();
}
