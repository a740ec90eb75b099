/*
 * Checks that a hypertube is long enough to take an attachment, and joins the finished building to
 * its surroundings. ConfigureComponents either links it to the snapped connection or cuts the
 * snapped tube and ties both pieces to it, and then links whatever other connections touch it. The
 * length cut out of the tube comes from the building's defaults in BeginPlay, and both the check
 * and the cut use it, so they agree on the space needed.
 */
#include "Hologram/KRPipeHyperAttachmentHologram.h"

#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildables/KRBuildablePipeHyperAttachment.h"
#include "Buildables/KRConnectionSearch.h"
#include "GameFramework/Pawn.h"
#include "Hologram/KRPipeSnapping.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeHyperAttachmentHologram )

AKRPipeHyperAttachmentHologram::AKRPipeHyperAttachmentHologram()
{
	mBasePipeClass = AKRBuildablePipeHyper::StaticClass();
	mPipeAttachmentInterfaceClass = UKRPipeHyperAttachmentSnapTargetInterface::StaticClass();
}

void AKRPipeHyperAttachmentHologram::BeginPlay()
{
	Super::BeginPlay();
	// If the build class is of another type, the cast gives null and the splice length keeps the
	// value it had.
	if( const AKRBuildablePipeHyperAttachment* const Defaults = Cast<AKRBuildablePipeHyperAttachment>( mBuildClass.GetDefaultObject() ) )
	{
		mPipeSpliceLength = Defaults->mAttachmentLength;
	}
}

void AKRPipeHyperAttachmentHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// A soft disqualifier lets the building through, so only a hard one makes this check needless.
	if( mSnappedConnectionComponent || !mSnappedPipe || !CanConstruct() )
	{
		return;
	}
	// Half of the cut lies on each side of the offset, and a minimum piece has to remain beyond
	// it. With a splice length of 200 and a minimum of 50 the margin is 150, so a tube of 1000
	// accepts offsets between 150 and 850, both limits excluded.
	const float Margin = 0.5f * mPipeSpliceLength + mMinimumPipeSplitRemnantLength;
	if( mSnappedPipeOffset <= Margin || mSnappedPipeOffset + Margin >= mSnappedPipe->GetLength() )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

void AKRPipeHyperAttachmentHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	Super::ConfigureComponents( inBuildable );
	// The connection comes first because a snapped tube can be set along with it, and that tube
	// must then not be cut.
	if( mSnappedConnectionComponent )
	{
		LinkToSnappedConnection( *inBuildable );
	}
	else if( IsValid( mSnappedPipe ) )
	{
		InsertIntoSnappedTube( *inBuildable );
	}
	// Runs last, so that the links made above are already in place and are left alone.
	LinkTouchingConnections( *inBuildable );
}

void AKRPipeHyperAttachmentHologram::LinkTouchingConnections( AKRBuildable& building )
{
	constexpr float TouchingDistance = 10.f;
	for( UKRPipeConnectionComponentBase* const Own : TInlineComponentArray<UKRPipeConnectionComponentBase*>( &building ) )
	{
		// The building is in the world already, so a search for the nearest connection would find each of its own.
		const FVector Location = Own->GetConnectorLocation();
		const TArray<FOverlapResult> Overlaps = KRConnectionSearch::FindOverlaps( building.GetWorld(), Location, TouchingDistance );
		// The limit is a squared distance, 100 for 10 units, to match the squared distances
		// offered below.
		KRConnectionSearch::TNearest<UKRPipeConnectionComponentBase> Nearest{ nullptr, FMath::Square( TouchingDistance ) };
		for( UKRPipeConnectionComponentBase* const Other : KRConnectionSearch::GetOverlappedConnections<UKRPipeConnectionComponentBase>( Overlaps, true ) )
		{
			// The connections of two attachments that stand in each other face the same way.
			const bool IsFacing = ( Other->GetForwardVector() | Own->GetForwardVector() ) < 0.0;
			if( Other->GetOwner() != &building && IsFacing && KRPipeSnapping::IsAvailableTo( Own, Other ) && !KRPipeSnapping::IsSnapOnly( Other ) )
			{
				Nearest.Offer( Other, static_cast<float>( FVector::DistSquared( Location, Other->GetConnectorLocation( true ) ) ) );
			}
		}
		if( Nearest.Connection && !Own->IsConnected() )
		{
			Own->SetConnection( Nearest.Connection );
		}
	}
}

void AKRPipeHyperAttachmentHologram::InsertIntoSnappedTube( AKRBuildable& building ) const
{
	UKRPipeConnectionComponentBase* Near = FindObjectFast<UKRPipeConnectionComponentBase>( &building, mConnection0 );
	UKRPipeConnectionComponentBase* Far = FindObjectFast<UKRPipeConnectionComponentBase>( &building, mConnection1 );
	if( !Near || !Far )
	{
		UE_LOG( LogGame, Warning, TEXT( "Connection0 or Connection1 are not found on the attachment buildable %s" ), *building.GetClass()->GetPathName() );
		return;
	}
	// Afterwards Near is the connection towards the start of the tube and Far the one towards its
	// end, whichever way the building was turned.
	if( FacesAgainstSnappedPipe( Near, Far ) )
	{
		Swap( Near, Far );
	}

	// Read before the cut, while the tube is still whole.
	const int32 WholeCost = mSnappedPipe->GetDismantleRefundReturnsMultiplier();
	const TArray<AKRBuildablePipeBase*> Pieces = AKRBuildablePipeBase::Splice( mSnappedPipe, mSnappedPipeOffset, mPipeSpliceLength, mConstructionInstigator );
	// If the tube could not be cut, there are no pieces to link or to share the cost with.
	if( Pieces.IsEmpty() )
	{
		return;
	}
	if( AKRBuildablePipeHyperAttachment* const Attachment = Cast<AKRBuildablePipeHyperAttachment>( &building ) )
	{
		// Each piece is rounded and costs at least one recipe, so the two together can cost more than the whole did.
		const int32 RemainingCost = Pieces[ 0 ]->GetDismantleRefundReturnsMultiplier() + Pieces[ 1 ]->GetDismantleRefundReturnsMultiplier();
		Attachment->mBuiltWithPipelineRecipe = Pieces[ 0 ]->GetBuiltWithRecipe();
		// The attachment takes over what the pieces no longer account for. A whole of 5 with
		// pieces of 2 and 2 leaves 1; pieces of 3 and 3 would leave -1, which becomes 0.
		Attachment->mBuiltWithPipelineCostMultiplier = FMath::Max( WholeCost - RemainingCost, 0 );
	}
	// The first piece ends at the attachment and the second begins there, hence the opposite
	// connections.
	Pieces[ 0 ]->GetConnection1()->SetConnection( Near );
	Pieces[ 1 ]->GetConnection0()->SetConnection( Far );
}
