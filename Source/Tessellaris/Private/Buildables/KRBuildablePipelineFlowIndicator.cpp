/*
 * Displays the content, flow and fluid colours of a pipeline on a gauge mesh. SetPipeline stores
 * the pipeline, which replicates. The pipeline's Factory_Tick posts UpdateVisuals, which eases the
 * displayed values and hands ten floats to the mesh, either as instance data or as custom
 * primitive data. Tick eases the same two values through SmoothValues.
 */
#include "Buildables/KRBuildablePipelineFlowIndicator.h"

#include "Buildables/KRBuildablePipeline.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipelineFlowIndicator )

AKRBuildablePipelineFlowIndicator::AKRBuildablePipelineFlowIndicator()
{
	mIndicatorComponent = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( TEXT( "Indicator Component" ) );
	mIndicatorComponent->SetMobility( EComponentMobility::Static );
	mIndicatorComponent->SetupAttachment( RootComponent );
	mIndicatorComponent->SetCollisionProfileName( TEXT( "BuildingMesh" ) );
	mIndicatorComponent->SetCullDistance( 50000.f );
}

void AKRBuildablePipelineFlowIndicator::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePipelineFlowIndicator, mOwningPipeline );
}

void AKRBuildablePipelineFlowIndicator::BeginPlay()
{
	// The pipeline that spawned this gauge is its owner. It is set before the base class begins
	// play, so that it is available there.
	if( AKRBuildablePipeline* const Pipeline = Cast<AKRBuildablePipeline>( GetOwner() ) )
	{
		SetPipeline( Pipeline );
	}
	Super::BeginPlay();
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRBuildablePipelineFlowIndicator::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
}

void AKRBuildablePipelineFlowIndicator::Tick( float dt )
{
	Super::Tick( dt );
	SmoothValues( dt );
}

void AKRBuildablePipelineFlowIndicator::SetPipeline( AKRBuildablePipeline* pipeline )
{
	mOwningPipeline = pipeline;
	SetParentBuildableActor( pipeline );
}

// Lets the pipeline skip gauges that have not been drawn within the last second.
bool AKRBuildablePipelineFlowIndicator::WasSeenRecently() const { return GetWorld()->GetTimeSeconds() - mIndicatorComponent->GetLastRenderTime() < 1.0; }

void AKRBuildablePipelineFlowIndicator::SmoothValues( float dt )
{
	if( IsValid( mOwningPipeline ) )
	{
		mOwningPipeline->SmoothValues( mIndicatorFlowPct, mIndicatorContentPct, dt );
	}
	else
	{
		// Without a pipeline the gauge drops to zero at once instead of easing down.
		mIndicatorFlowPct = mIndicatorContentPct = 0.f;
	}
}

void AKRBuildablePipelineFlowIndicator::UpdateVisuals( float dt )
{
	SmoothValues( dt );
	// The last known fluid is kept, so the gauge does not lose its colour when the pipeline no
	// longer reports one.
	if( IsValid( mOwningPipeline ) && mOwningPipeline->GetFluidDescriptor() )
	{
		mCachedFluidDescriptor = mOwningPipeline->GetFluidDescriptor();
	}

	const bool IsGas = mCachedFluidDescriptor && UKRItemDescriptor::GetForm( mCachedFluidDescriptor ) == EResourceForm::RF_GAS;
	const FLinearColor Fluid = mCachedFluidDescriptor ? FLinearColor( UKRItemDescriptor::GetFluidColor( mCachedFluidDescriptor ) ) : FLinearColor::Transparent;
	const FLinearColor Gas = IsGas ? FLinearColor( UKRItemDescriptor::GetGasColor( mCachedFluidDescriptor ) ) : FLinearColor::Transparent;

	constexpr int32 FirstIndex = 12;
	constexpr int32 NumValues = 10;
	// The order is the layout of the data slots: content in 12, flow in 13, fluid colour in 14 to
	// 17 and gas colour in 18 to 21.
	const float Values[ NumValues ] = { mIndicatorContentPct, mIndicatorFlowPct, Fluid.R, Fluid.G, Fluid.B, Fluid.A, Gas.R, Gas.G, Gas.B, Gas.A };

	if( mIndicatorComponent->IsInstanced() )
	{
		TArray<float>& Data = mCustomizationData.Data;
		// Starting from the instance's own data preserves slots 0 to 11. The array grows to at
		// least 22 floats and is never shortened.
		Data = mIndicatorComponent->GetInstanceCustomData();
		Data.SetNumZeroed( FMath::Max( Data.Num(), FirstIndex + NumValues ) );
		FMemory::Memcpy( &Data[ FirstIndex ], Values, sizeof( Values ) );
		mIndicatorComponent->SetCustomizationData( mCustomizationData );
	}
	else if( mIndicatorComponent->WasRecentlyRendered( 0.2f ) )
	{
		const bool HoldsValues = mIndicatorComponent->CustomPrimitiveData.Num() > 20;
		for( int32 Index = 0; Index < NumValues; ++Index )
		{
			// A stored value is left alone until it is off by more than 0.01: 0.5 stays for 0.505
			// and is replaced for 0.52.
			if( !HoldsValues || FMath::Abs( mIndicatorComponent->GetCustomPrimitiveDataFloat( FirstIndex + Index ) - Values[ Index ] ) > 0.01f )
			{
				mIndicatorComponent->SetCustomPrimitiveDataFloat( FirstIndex + Index, Values[ Index ] );
			}
		}
	}
}

void UKRPipelineFlowIndicatorComponent::BeginPlay()
{
	Super::BeginPlay();
	mPipeline = GetTypedOuter<AKRBuildablePipeline>();
}

void UKRPipelineFlowIndicatorComponent::OnFluidDescriptorSet_Implementation( TSubclassOf<UKRItemDescriptor> fluidDescriptor ) {}
