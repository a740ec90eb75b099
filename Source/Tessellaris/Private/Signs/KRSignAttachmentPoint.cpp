/*
 * Lets a point attach to a sign point only if the snap types agree and the sign fits the target's
 * size limit.
 */
#include "Signs/KRSignAttachmentPoint.h"

#include "Hologram/KRStandaloneSignHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignAttachmentPoint )

bool UKRSignAttachmentPoint::CanAttach_Implementation( const FKRAttachmentPoint& point, const FKRAttachmentPoint& targetPoint ) const
{
	if( !Super::CanAttach_Implementation( point, targetPoint ) )
	{
		return false;
	}
	const UKRSignAttachmentPoint* const Target = Cast<UKRSignAttachmentPoint>( targetPoint.Type.GetDefaultObject() );
	if( !Target )
	{
		return true;
	}

	// A limit of 0 or less leaves that axis open: with a limit of (2, 0), a size of (2, 9) fits
	// and (3, 1) does not.
	const auto Fits = [ &Limit = Target->mMaxSignSize ]( const FVector2D& size )
	{ return ( Limit.X <= 0. || size.X <= Limit.X ) && ( Limit.Y <= 0. || size.Y <= Limit.Y ); };
	const AKRStandaloneSignHologram* const Hologram = Cast<AKRStandaloneSignHologram>( point.Owner );
	return mSignSnapType == Target->mSignSnapType && Fits( mMaxSignSize ) && ( !Hologram || Fits( Hologram->GetSignWorldDimensions() ) );
}
