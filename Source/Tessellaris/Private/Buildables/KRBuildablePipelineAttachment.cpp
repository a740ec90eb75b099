/*
 * Joins two or more pipes through a small fluid box of its own. BeginPlay sorts the connections,
 * registers with the pipe subsystem and sizes the box, whose geometry comes from the first two
 * connections. On dismantling, the two neighbours are connected directly to each other and, if
 * they are matching pipelines that nearly touch, merged into one.
 */
#include "Buildables/KRBuildablePipelineAttachment.h"

#include "Algo/Sort.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Factory/KRSwatchGroup.h"
#include "Hologram/KRConveyorAttachmentHologram.h"
#include "Hologram/KRPipelineAttachmentHologram.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipelineAttachment )

AKRBuildablePipelineAttachment::AKRBuildablePipelineAttachment()
{
	NetDormancy = DORM_Awake;
	PrimaryActorTick.bCanEverTick = true;
	mFactoryTickFunction.bCanEverTick = false;
	mSwatchGroup = UKRSwatchGroup_Pipeline::StaticClass();
	mHologramClass = AKRPipelineAttachmentHologram::StaticClass();
}

void AKRBuildablePipelineAttachment::BeginPlay()
{
	Super::BeginPlay();

	GetComponents( mPipeConnections );
	if( mPipeConnections.Num() < 2 )
	{
		UE_LOG( LogPipes, Error, TEXT( "%s joins no pipes: it needs two pipe connections, and its class gives it %d" ), *GetName(), mPipeConnections.Num() );
		return;
	}
	// Indices 0 and 1 are used as fixed positions later on, so the order must follow from the
	// names and not from the order in which the components were found.
	Algo::SortBy( mPipeConnections, []( const UKRPipeConnectionComponent* connection ) { return connection->GetName(); } );

	if( AKRPipeSubsystem* const Subsystem = AKRPipeSubsystem::GetForSimulating( *this ) )
	{
		Subsystem->RegisterFluidIntegrant( this );
	}
	SetupFluidBox();
}

void AKRBuildablePipelineAttachment::SetupFluidBox()
{
	// The tolerance keeps a volume set to exactly the minimum from causing a warning through
	// rounding.
	if( mFluidBoxVolume < FFluidBox::MinVolume - UE_KINDA_SMALL_NUMBER )
	{
		UE_LOG( LogPipes, Warning, TEXT( "%s fluid volume (%.2f m3) is below the minimum required volume (%.2f m3) for fluid stability." ), *GetName(),
			mFluidBoxVolume, FFluidBox::MinVolume );
	}
	mFluidBoxVolume = FMath::Max( mFluidBoxVolume, FFluidBox::MinVolume );

	mFluidBox.SetTubeGeometry( mPipeConnections[ 0 ]->GetComponentLocation(), mPipeConnections[ 1 ]->GetComponentLocation(), mRadius );
	// Each connection adds half the volume: with 2 m3, two connections give 2 and four give 4.
	mFluidBox.MaxContent = mFluidBoxVolume * mPipeConnections.Num() * 0.5f;
}

void AKRBuildablePipelineAttachment::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	AKRPipeSubsystem::OnBuildableEndPlay( *this, endPlayReason );
	Super::EndPlay( endPlayReason );
}

bool AKRBuildablePipelineAttachment::ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const
{
	return Cast<AKRConveyorAttachmentHologram>( hologram ) || Cast<AKRPipelineAttachmentHologram>( hologram )
		|| Super::ShouldShowCenterGuidelinesForHologram( hologram );
}

void AKRBuildablePipelineAttachment::Dismantle_Implementation()
{
	// Has to come first, while the connections still lead to the neighbours.
	JoinNeighbours();
	Super::Dismantle_Implementation();
}

void AKRBuildablePipelineAttachment::JoinNeighbours()
{
	constexpr double MaxGapBetweenPipelines = 1.0;
	constexpr double MaxGap = 101.0; // The hologram lets an attachment stand up to 50 units before or behind the joint of two pipelines.

	const auto FindPartner = [ this ]( FName connectionName )
	{
		const UKRPipeConnectionComponentBase* const Own = FindObjectFast<UKRPipeConnectionComponentBase>( this, connectionName );
		return Own && Own->IsConnected() ? Own->GetConnection() : nullptr;
	};
	UKRPipeConnectionComponentBase* const Partner0 = FindPartner( AKRPipeAttachmentHologram::mConnection0 );
	UKRPipeConnectionComponentBase* const Partner1 = FindPartner( AKRPipeAttachmentHologram::mConnection1 );
	// A missing partner counts as a gap of MaxGap, so a single test covers it and neighbours that
	// are too far apart.
	const double Gap = Partner0 && Partner1 ? FVector::Dist( Partner0->GetComponentLocation(), Partner1->GetComponentLocation() ) : MaxGap;
	if( Gap >= MaxGap )
	{
		return;
	}
	// Both ends are freed from their old connection before they are connected to each other.
	Partner1->ClearConnection();
	Partner0->ClearConnection();
	Partner1->SetConnection( Partner0 );

	// The pipeline that ends here comes first.
	const bool IsPartner0First = Partner0->GetFName() == AKRBuildablePipeline::mConnectionName1;
	AKRBuildablePipeline* const First = Cast<AKRBuildablePipeline>( ( IsPartner0First ? Partner0 : Partner1 )->GetOwner() );
	AKRBuildablePipeline* const Second = Cast<AKRBuildablePipeline>( ( IsPartner0First ? Partner1 : Partner0 )->GetOwner() );
	// A gap from 1 up to 101 units leaves two separate pipelines that are connected; only a
	// smaller one allows a merge.
	if( !First || !Second || Gap >= MaxGapBetweenPipelines )
	{
		return;
	}
	if( !IKRDismantleInterface::Execute_CanDismantle( First ) || !IKRDismantleInterface::Execute_CanDismantle( Second ) )
	{
		// Players often dismantle the pipelines with their attachment.
		UE_LOG( LogHologram, Log, TEXT( "%s::Dismantle, failed to merge pipelines, '%s' to '%s', CanDismantle returned false." ), *GetName(), *First->GetName(),
			*Second->GetName() );
	}
	else if( First->GetClass() == Second->GetClass() && First->GetActiveSkin_Native() == Second->GetActiveSkin_Native() )
	{
		// Merging makes one pipeline of two, so class and skin have to agree.
		AKRBuildablePipeline::Merge( { First, Second }, this );
	}
}
