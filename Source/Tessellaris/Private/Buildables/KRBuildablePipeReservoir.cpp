/*
 * Stores fluid for a pipe network and shows its fill and flow on an indicator. BeginPlay collects
 * the connections, registers the tank with the pipe subsystem and sizes the fluid box. The
 * server's Factory_Tick then turns the state of the box into quantized indicator data, which
 * replicates, and Tick eases the displayed values towards that data.
 */
#include "Buildables/KRBuildablePipeReservoir.h"

#include "Hologram/KRPipeReservoirHologram.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipeReservoir )

AKRBuildablePipeReservoir::AKRBuildablePipeReservoir()
{
	NetDormancy = DORM_Awake;
	PrimaryActorTick.bCanEverTick = true;
	mFactoryTickFunction.bCanEverTick = true;
	mHologramClass = AKRPipeReservoirHologram::StaticClass();
}

void AKRBuildablePipeReservoir::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	FDoRepLifetimeParams Pushed;
	Pushed.bIsPushBased = true;
	// A push-based property is sent only after it has been marked dirty, which Factory_Tick does.
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildablePipeReservoir, mIndicatorData, Pushed );
}

void AKRBuildablePipeReservoir::BeginPlay()
{
	Super::BeginPlay();

	GetComponents( mPipeConnections );
	// The heights below need two connections, and the capacity becomes a divisor in Factory_Tick,
	// which checks it again because this early return does not stop the tick.
	if( mPipeConnections.Num() < 2 || mStorageCapacity <= 0.f )
	{
		UE_LOG( LogPipes, Error, TEXT( "%s holds no fluid: it needs two pipe connections and an mStorageCapacity above 0, and its class gives it %d and %g" ),
			*GetName(), mPipeConnections.Num(), mStorageCapacity );
		return;
	}
	if( AKRPipeSubsystem* const Subsystem = AKRPipeSubsystem::GetForSimulating( *this ) )
	{
		Subsystem->RegisterFluidIntegrant( this );
	}

	mFluidBox.SetHeightsBetween( mPipeConnections[ 0 ]->GetComponentLocation(), mPipeConnections[ 1 ]->GetComponentLocation() );
	mFluidBox.MaxContent = mStorageCapacity;
	mFluidBox.MaxOverfillPct = 0.01f;
	// Unreal units are centimetres, so a stacking height of 800 becomes 8 metres.
	mFluidBox.ColumnHeight = mStackingHeight / 100.f;
	mFluidBox.OpeningHeight = 1.5f;
}

void AKRBuildablePipeReservoir::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	AKRPipeSubsystem::OnBuildableEndPlay( *this, endPlayReason );
}

TSubclassOf<UKRItemDescriptor> AKRBuildablePipeReservoir::GetFluidDescriptor() const
{
	return mPipeConnections.IsEmpty() ? nullptr : mPipeConnections[ 0 ]->GetFluidDescriptor();
}

void AKRBuildablePipeReservoir::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( HasAuthority() && mStorageCapacity > 0.f && GetFlowLimit() > 0.f )
	{
		// A full tank only passes fluid through, so it shows as much inflow as outflow.
		const float Fill = mFluidBox.GetContent_Threadsafe() / mStorageCapacity;
		const FQuantizedReservoirIndicatorData Before = mIndicatorData;
		// With a capacity of 400, a content of 100 gives a fill of 0.25.
		mIndicatorData.SetContentPct( Fill );
		mIndicatorData.SetFlowFillPct( ( Fill < 1.f ? mFluidBox.FlowFill : mFluidBox.FlowDrain ) / GetFlowLimit() );
		mIndicatorData.SetFlowDrainPct( mFluidBox.FlowDrain / GetFlowLimit() );
		// The comparison is made on quantized values, so a change too small to alter them costs no
		// network traffic.
		if( mIndicatorData != Before )
		{
			MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildablePipeReservoir, mIndicatorData, this );
		}
	}
}

void AKRBuildablePipeReservoir::Tick( float dt )
{
	Super::Tick( dt );
	KRPipeIndicator::Smooth( mIndicatorFlowFillPct, mIndicatorData.GetFlowFillPct(), dt );
	KRPipeIndicator::Smooth( mIndicatorFlowDrainPct, mIndicatorData.GetFlowDrainPct(), dt );
	KRPipeIndicator::Smooth( mIndicatorContentPct, mIndicatorData.GetContentPct(), dt );
}
