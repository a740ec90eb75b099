/*
 * Joins a newly built pipeline attachment to the pipes around it. One that is snapped to a
 * connection is linked there; one that is snapped onto a pipeline goes into a gap, which is made
 * by splitting the pipeline or, near an end, lies between it and its neighbour. Connections that
 * are still free then take pipeline ends that touch and face them, if the fluids agree. The same
 * search tells a hologram whether it meets a given pipe, and lets a junction slide along its
 * pipeline to meet pipes at its sides.
 */
#include "Hologram/KRPipelineAttachmentHologram.h"

#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildablePipelineAttachment.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "Buildables/KRConnectionSearch.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Factory/KRFactorySettings.h"
#include "Hologram/KRPipeSnapping.h"
#include "Materials/MaterialInstance.h"
#include "Pipes/KRPipeAttachmentSnapTargetInterface.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipelineAttachmentHologram )

namespace
{
	/** The two connections between which an attachment goes, in the direction of the pipeline. Either may be null. */
	struct FPipelineGap
	{
		UKRPipeConnectionComponentBase* Before = nullptr;
		UKRPipeConnectionComponentBase* After = nullptr;
	};

	/** Returns the gap at the offset. Unless that is near an end, the pipeline is split for it. */
	FPipelineGap OpenPipelineGap( AKRBuildablePipeline& pipeline, float offset, AKRBuildable& attachment )
	{
		// The pipeline is not cut closer than this to an end. At a length of 400, an offset of 30
		// gives the gap at the start, 370 the one at the end, and 200 splits the pipeline. On very
		// short pipelines, where both tests can hold, the start wins.
		constexpr float MinPieceLength = 50.f;
		// A free end has no partner. The null then leaves that side of the attachment unlinked.
		const auto GetPartner = []( const UKRPipeConnectionComponentBase* end ) { return end->IsConnected() ? end->GetConnection() : nullptr; };

		if( offset < MinPieceLength )
		{
			return { GetPartner( pipeline.GetConnection0() ), pipeline.GetConnection0() };
		}
		if( offset > pipeline.GetLength() - MinPieceLength )
		{
			return { pipeline.GetConnection1(), GetPartner( pipeline.GetConnection1() ) };
		}

		const TArray<AKRBuildablePipeline*> Pieces = AKRBuildablePipeline::Split( &pipeline, offset, false, &attachment );
		if( !ensureMsgf( Pieces.Num() == 2, TEXT( "pipelines[ 0 ] && pipelines[ 1 ]" ) ) )
		{
			return {};
		}
		return { Pieces[ 0 ]->GetConnection1(), Pieces[ 1 ]->GetConnection0() };
	}

	// Moves a partner over to the attachment. If either side is null, nothing changes. Near an end
	// of a pipeline the partner is still joined to the other side of the gap, so that link is cut
	// before the new one is made.
	void RelinkPipeConnection( UKRPipeConnectionComponentBase* own, UKRPipeConnectionComponentBase* partner )
	{
		if( own && partner )
		{
			partner->ClearConnection();
			own->SetConnection( partner );
		}
	}

	/** Returns where a pipeline can be joined at one of its ends: this end itself, or the other side of a pump or valve that stands at it. */
	UKRPipeConnectionComponent* GetOutermostConnection( UKRPipeConnectionComponent& end )
	{
		// On a client, the pump may not have begun play yet, and its own list of connections is empty until then.
		const AKRBuildablePipelinePump* const Pump = end.IsConnected() ? Cast<AKRBuildablePipelinePump>( end.GetConnection()->GetOwner() ) : nullptr;
		const TInlineComponentArray<UKRPipeConnectionComponent*> Sides( Pump );
		UKRPipeConnectionComponent* const* const OtherSide = Sides.FindByPredicate(
			[ &end ]( const UKRPipeConnectionComponent* side ) { return side != end.GetConnection(); } );
		return OtherSide ? *OtherSide : &end;
	}

	/**
	 * Returns where a pipeline that touches and faces the connection can be joined, or null. It must be empty or hold the fluid, if there is one. With a reach,
	 * the connection may still move that far to and fro to touch it.
	 */
	UKRPipeConnectionComponent* FindPipelineEndAt(
		const UKRPipeConnectionComponent& connection, const UClass* fluid, const FVector& reach = FVector::ZeroVector )
	{
		constexpr float MaxGap = 5.f;
		constexpr double FacingDot = -0.99;
		const FVector Location = connection.GetComponentLocation();
		// The search radius covers more than the path along which the connection may move, and the
		// distance to the segment then narrows it. With a reach of 200 the radius is 205, yet an
		// end 50 to the side of the path is refused.
		for( UKRPipeConnectionComponent* const End : KRConnectionSearch::GetOverlappedConnections<UKRPipeConnectionComponent>(
				 KRConnectionSearch::FindOverlaps( connection.GetWorld(), Location, MaxGap + static_cast<float>( reach.Size() ) ), true ) )
		{
			if( End->GetOwner()->IsA<AKRBuildablePipeline>()
				&& FMath::PointDistToSegment( End->GetComponentLocation(), Location - reach, Location + reach ) < MaxGap
				&& ( End->GetForwardVector() | connection.GetForwardVector() ) < FacingDot
				&& ( !fluid || !End->GetFluidDescriptor() || End->GetFluidDescriptor() == fluid ) )
			{
				// Availability is tested at the outermost connection, because an end with a pump
				// at it is itself taken while the pump's other side may be free.
				UKRPipeConnectionComponent* const Outermost = GetOutermostConnection( *End );
				if( KRPipeSnapping::IsAvailableTo( &connection, Outermost ) )
				{
					return Outermost;
				}
			}
		}
		return nullptr;
	}
}

AKRPipelineAttachmentHologram::AKRPipelineAttachmentHologram()
{
	mBasePipeClass = AKRBuildablePipeline::StaticClass();
	mPipeAttachmentInterfaceClass = UKRPipeAttachmentSnapTargetInterface::StaticClass();
	mCreateClearanceSnapMeshVisualization = false;
	mUsePipeConnectionFrameMesh = false;
	mUsePipeConnectionArrowMesh = false;
}

void AKRPipelineAttachmentHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildablePipelineAttachment::StaticClass() );

	for( UKRPipeConnectionComponentBase* const Connection : mPipeConnectionComponents )
	{
		if( mUseProducerDirectionalArrow && Connection->GetPipeConnectionType() == EPipeConnectionType::PCT_PRODUCER )
		{
			CreateProducerArrow( *Connection );
		}
	}
}

void AKRPipelineAttachmentHologram::CreateProducerArrow( UKRPipeConnectionComponentBase& connection )
{
	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	UStaticMeshComponent* const Arrow = NewObject<UStaticMeshComponent>( &connection );
	Arrow->SetupAttachment( &connection );
	Arrow->SetRelativeLocation( mProducerArrowRelativeLocation );
	Arrow->SetStaticMesh( Settings.mDefaultPipeConnectionArrowMesh );
	Arrow->SetMaterial( 0, Settings.mDefaultOutputConnectionMaterial );
	Arrow->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Arrow->SetCollisionResponseToAllChannels( ECR_Ignore );
	Arrow->RegisterComponent();
	mProducerComponentArrows.Add( Arrow );
}

void AKRPipelineAttachmentHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	Super::ConfigureComponents( inBuildable );
	if( !inBuildable->IsA<AKRBuildablePipelineAttachment>() )
	{
		return;
	}
	const UClass* Fluid = nullptr;
	// A snapped connection takes precedence over a snapped pipe. Either way the fluid is noted,
	// because it decides which further ends the loop below may take.
	if( mSnappedConnectionComponent )
	{
		Fluid = CastChecked<UKRPipeConnectionComponent>( mSnappedConnectionComponent )->GetFluidDescriptor();
		LinkToSnappedConnection( *inBuildable );
	}
	else if( const AKRBuildablePipeline* const Pipeline = Cast<AKRBuildablePipeline>( mSnappedPipe ); IsValid( Pipeline ) )
	{
		Fluid = Pipeline->GetFluidDescriptor();
		InsertIntoSnappedPipeline( *inBuildable );
	}

	// A junction that is put back where one stood also takes the other pipelines that were left there.
	for( UKRPipeConnectionComponent* const Connection : TInlineComponentArray<UKRPipeConnectionComponent*>( inBuildable ) )
	{
		if( UKRPipeConnectionComponent* const End = Connection->IsConnected() ? nullptr : FindPipelineEndAt( *Connection, Fluid ) )
		{
			// The first fluid found binds the connections that follow. If the loop meets an empty
			// pipeline, then one with water, then one with oil, it joins the first two and refuses
			// the third.
			Fluid = Fluid ? Fluid : End->GetFluidDescriptor().Get();
			Connection->SetConnection( End );
		}
	}
}

bool AKRPipelineAttachmentHologram::MeetsEndOf( const AKRBuildablePipeBase& pipe ) const
{
	// The connections are tested where the hologram stands now, and any fluid is accepted. If a
	// pump is joined to the pipe's end, the search returns the pump's other side, whose owner is
	// not the pipe, so that does not count as meeting it.
	return mPipeConnectionComponents.ContainsByPredicate(
		[ &pipe ]( const UKRPipeConnectionComponentBase* own )
		{
			const UKRPipeConnectionComponent* const End = FindPipelineEndAt( *CastChecked<UKRPipeConnectionComponent>( own ), nullptr );
			return End && End->GetOwner() == &pipe;
		} );
}

void AKRPipelineAttachmentHologram::InsertIntoSnappedPipeline( AKRBuildable& building ) const
{
	// The connections are looked up by name on the building, since it gets the links and not the
	// hologram. A name that is not found gives null, which RelinkPipeConnection ignores.
	UKRPipeConnectionComponentBase* const Connection0 = FindObjectFast<UKRPipeConnectionComponentBase>( &building, mConnection0 );
	UKRPipeConnectionComponentBase* const Connection1 = FindObjectFast<UKRPipeConnectionComponentBase>( &building, mConnection1 );
	const bool IsTurned = FacesAgainstSnappedPipe( Connection0, Connection1 );

	const FPipelineGap Gap = OpenPipelineGap( *CastChecked<AKRBuildablePipeline>( mSnappedPipe ), mSnappedPipeOffset, building );
	// An attachment that faces against the pipeline has its first connection on the far side of
	// the gap, so the two sides change places.
	RelinkPipeConnection( Connection0, IsTurned ? Gap.After : Gap.Before );
	RelinkPipeConnection( Connection1, IsTurned ? Gap.Before : Gap.After );
}

AKRPipelineJunctionHologram::AKRPipelineJunctionHologram()
{
	mRotationAxis = EAxis::Y;
	mIncrementSnappedConnectionOnScroll = false;
	mUseGradualFoundationRotations = true;
	mHasPipeRotationBuildStep = false;
}

void AKRPipelineJunctionHologram::MoveToSidePipes()
{
	const AKRBuildablePipeline* const Pipeline = Cast<AKRBuildablePipeline>( mSnappedPipe );
	if( !Pipeline )
	{
		return;
	}
	FVector Location, Direction;
	Pipeline->GetLocationAndDirectionAtOffset( mSnappedPipeOffset, Location, Direction );
	// The pipeline's fluid limits the search, so that a pipe holding another one does not draw the
	// junction to it.
	const auto FindEnd = [ Pipeline ]( const UKRPipeConnectionComponentBase& own, const FVector& reach )
	{ return FindPipelineEndAt( *CastChecked<UKRPipeConnectionComponent>( &own ), Pipeline->GetFluidDescriptor(), reach ); };
	const double Shift = KRConnectionSearch::FindShiftToSide( mPipeConnectionComponents, Direction, FindEnd );
	// The offset must move with the hologram, because InsertIntoSnappedPipeline opens the gap
	// there. From an offset of 400, a shift of -30 puts the cut at 370.
	mSnappedPipeOffset = FMath::Clamp( mSnappedPipeOffset + static_cast<float>( Shift ), 0.f, Pipeline->GetLength() );
	SetActorLocation( GetActorLocation() + Direction * Shift );
}
