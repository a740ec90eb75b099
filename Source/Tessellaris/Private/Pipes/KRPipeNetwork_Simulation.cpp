#include "Pipes/KRPipeNetwork.h"

#include "Algo/Reverse.h"
#include "KRLogCategories.h"

namespace
{
	constexpr int32 MaxPressureGroupHops = 100;
	/** The share of its fluid that a box gives through one junction in one step, at most. */
	constexpr float MaxShareMovedPerJunction = 0.25f;
	constexpr float PressureOfFullGasBox = 200.f;

	bool IsBoxFull( const FFluidBox& box ) { return box.GetFill() >= 1.f; }

	/** Returns the height of the liquid's surface. */
	float GetBoxLevel( const FFluidBox& box ) { return box.GetFill() * box.ColumnHeight + box.LowZ; }

	float GetBoxTop( const FFluidBox& box ) { return box.LowZ + box.ColumnHeight; }

	/** Returns the height to which a full box can press its liquid. */
	float GetBoxHead( const FFluidBox& box ) { return GetBoxTop( box ) + box.AddedPressure * box.AddedPressureScale; }

	template<class FunctionType> void ForEachBoxOfJunction( PipeJunction& junction, FunctionType&& function )
	{
		function( *junction.CurrentFluidBox );
		if( junction.PreviousFluidBox )
		{
			function( *junction.PreviousFluidBox );
		}
	}

	/** Returns the pressure difference that drives fluid from the previous to the current box, given the head on each side. */
	float GetDrivingPressure( const PipeJunction& junction, float previousHead, float currentHead )
	{
		return ( junction.bPreviousIsLiftInlet ? 0.f : previousHead ) - ( junction.bCurrentIsLiftInlet ? 0.f : currentHead );
	}

	/** Returns the share of the flow limit that remains for a box that gives liquid: how much of its opening at that height the liquid covers. */
	float GetCoveredShareOfOpening( const FFluidBox& giver, float offsetZ )
	{
		const float Opening = offsetZ > UE_KINDA_SMALL_NUMBER ? FMath::Min( giver.OpeningHeight, giver.ColumnHeight - offsetZ ) : giver.OpeningHeight;
		if( Opening < UE_KINDA_SMALL_NUMBER )
		{
			return 1.f;
		}
		return FMath::Clamp( ( FMath::Min( giver.GetFill(), 1.f ) * giver.ColumnHeight - offsetZ ) / Opening, 0.f, 1.f );
	}

	/** Returns the largest volume that may move in this step. Only the fluid above the connection, which lies at offsetZ, can leave. */
	float GetMoveLimit( const PipeJunction& junction, const FFluidBox& giver, float offsetZ, const FFluidBox& receiver, float dt )
	{
		float Available = MaxShareMovedPerJunction * FMath::Max( 0.f, giver.Content - offsetZ / giver.ColumnHeight * giver.MaxContent );
		if( junction.bCapsSummedOutflow )
		{
			// FlowDrain holds what the earlier junctions of this step are going to take.
			Available = FMath::Min( Available, FMath::Max( 0.f, giver.Content - giver.FlowDrain * dt ) );
		}
		return FMath::Min( Available, FMath::Max( 0.f, receiver.GetMaxContentWithOverfill() - receiver.Content ) );
	}

	void TracePipeJunction( const PipeJunction& junction, float wantedFlow )
	{
		const FFluidBox& A = *junction.PreviousFluidBox;
		const FFluidBox& B = *junction.CurrentFluidBox;
		UE_LOG( LogPipes, Verbose, TEXT( "%s" ), *junction.DebugName() );
		UE_LOG( LogPipes, Verbose, TEXT( "FLOWS wanted %.4f, limit %.4f, flow %.4f, move limit %.4f, amount %.4f" ), wantedFlow, B.EffectiveFlowLimit,
			junction.Flow, B.MoveLimit, junction.FlowAmount );
		UE_LOG( LogPipes, Verbose, TEXT( "COLUMNS pressure %.4f / %.4f, difference %.4f, pump inlet %i, lift inlet %i / %i, valve inlet %i / %i" ), A.Pressure,
			B.Pressure, B.DeltaPressure, junction.bAtPumpConsumer, junction.bPreviousIsLiftInlet, junction.bCurrentIsLiftInlet, junction.bPreviousIsValveInlet,
			junction.bCurrentIsValveInlet );
		UE_LOG( LogPipes, Verbose, TEXT( "Z low %.2f / %.2f, high %.2f / %.2f, offset %.2f / %.2f" ), A.LowZ, B.LowZ, A.HighZ, B.HighZ,
			junction.PreviousOffsetZ, junction.CurrentOffsetZ );
		UE_LOG(
			LogPipes, Verbose, TEXT( "HEIGHTS column %.2f / %.2f, opening %.2f / %.2f" ), A.ColumnHeight, B.ColumnHeight, A.OpeningHeight, B.OpeningHeight );
		UE_LOG( LogPipes, Verbose, TEXT( "CONTENTS %.4f of %.4f / %.4f of %.4f" ), A.Content, A.MaxContent, B.Content, B.MaxContent );
	}

	/**
	 * Limits the flow that the pressure asks for, and books it on the junction and both boxes. The fluid moves in a later pass.
	 * limitShare is the share of the flow limit that applies, and giverOffsetZ the height of the connection in the box that gives.
	 */
	void SetJunctionFlow( PipeJunction& junction, float wantedFlow, float deltaPressure, float limitShare, float giverOffsetZ, float dt )
	{
		FFluidBox& Previous = *junction.PreviousFluidBox;
		FFluidBox& Current = *junction.CurrentFluidBox;
		if( wantedFlow > 0.f ? junction.bPreviousIsValveInlet : junction.bCurrentIsValveInlet )
		{
			wantedFlow = deltaPressure = 0.f; // The pressure behind a valve slows down what flows in, but drives nothing back out of the inlet.
		}
		const bool IsForward = wantedFlow > 0.f;
		FFluidBox& Giver = IsForward ? Previous : Current;
		FFluidBox& Receiver = IsForward ? Current : Previous;

		const float FlowLimit = FMath::Min( Previous.FlowLimit, Current.FlowLimit ) * limitShare;
		const float MoveLimit = GetMoveLimit( junction, Giver, giverOffsetZ, Receiver, dt );
		const float Amount = FMath::Min( FMath::Min( FMath::Abs( wantedFlow ), FlowLimit ) * dt, MoveLimit );
		const float Rate = Amount / dt;

		junction.FlowAmount = IsForward ? Amount : -Amount;
		junction.Flow = IsForward ? Rate : -Rate;
		Current.FlowThrough += junction.CurrentFlowDirection * junction.Flow * 0.5f;
		Previous.FlowThrough += junction.PreviousFlowDirection * junction.Flow * 0.5f;
		Receiver.FlowFill += Rate;
		Giver.FlowDrain += Rate;

		Current.DeltaPressure = deltaPressure;
		Current.EffectiveFlowLimit = FlowLimit;
		Current.MoveLimit = MoveLimit;
		if( Previous.bTraceFlow && Current.bTraceFlow )
		{
			TracePipeJunction( junction, wantedFlow );
		}
	}
}

void AKRPipeNetwork::UpdateSimulation( float dt )
{
	if( !( dt > 0.f ) )
	{
		return;
	}
	if( mFluidForm == EResourceForm::RF_LIQUID )
	{
		TickPhysics( dt );
	}
	else if( mFluidForm == EResourceForm::RF_GAS )
	{
		TickPhysics_Gas( dt );
	}
}

void AKRPipeNetwork::TickPhysics( float dt )
{
	mPressureGroups.Reset();
	for( PipeJunction& Junction : mUpdateList )
	{
		UpdatePressureGroups( Junction );
	}
	PassHeadsThroughValves();
	for( PipeJunction& Junction : mUpdateList )
	{
		UpdatePressure( Junction );
		PreUpdateFlow( Junction );
	}
	for( PipeJunction& Junction : mUpdateList )
	{
		UpdateFlow( Junction, dt );
	}
	for( PipeJunction& Junction : mUpdateList )
	{
		UpdateContent( Junction );
		PostUpdatePressureGroups( Junction );
	}
}

void AKRPipeNetwork::TickPhysics_Gas( float dt )
{
	for( PipeJunction& Junction : mUpdateList )
	{
		UpdatePressure_Gas( Junction );
		PreUpdateFlow( Junction );
	}
	for( PipeJunction& Junction : mUpdateList )
	{
		UpdateFlow_Gas( Junction, dt );
	}
	for( PipeJunction& Junction : mUpdateList )
	{
		UpdateContent( Junction );
	}
}

int32 AKRPipeNetwork::FindTopMostPressureGroupIndex( int32 index ) const
{
	check( index != INDEX_NONE );
	for( int32 Hop = 0; Hop < MaxPressureGroupHops && mPressureGroups[ index ].ParentIndex >= 0; ++Hop )
	{
		index = mPressureGroups[ index ].ParentIndex;
	}
	return index;
}

void AKRPipeNetwork::UpdatePressureGroups( PipeJunction& junction )
{
	if( !junction.PreviousFluidBox )
	{
		return;
	}
	FFluidBox& Previous = *junction.PreviousFluidBox;
	FFluidBox& Current = *junction.CurrentFluidBox;
	const bool IsPreviousFull = IsBoxFull( Previous );
	const bool IsCurrentFull = IsBoxFull( Current );

	if( IsPreviousFull && IsCurrentFull && !junction.bAtPumpConsumer )
	{
		JoinPressureGroups( Current, Previous );
	}
	else if( IsPreviousFull || IsCurrentFull )
	{
		// The group ends here, and the liquid of the neighbour presses on it with its own level.
		const float NeighbourLevel = GetBoxLevel( IsCurrentFull ? Previous : Current );
		RaiseOwnPressureGroup( IsCurrentFull ? Current : Previous ).RaiseHeads( NeighbourLevel, NeighbourLevel );
		if( IsPreviousFull )
		{
			RaiseOwnPressureGroup( Previous ); // Without a group, a machine right at a valve could not pass its head on.
		}
	}
}

PressureGroup& AKRPipeNetwork::RaiseOwnPressureGroup( FFluidBox& fullBox )
{
	if( fullBox.PressureGroup < 0 )
	{
		fullBox.PressureGroup = CreatePressureGroup();
	}
	PressureGroup& Top = GetTopPressureGroup( fullBox.PressureGroup );
	Top.RaiseHeads( GetBoxHead( fullBox ), GetBoxTop( fullBox ) );
	return Top;
}

void AKRPipeNetwork::JoinPressureGroups( FFluidBox& current, FFluidBox& previous )
{
	const int32 Secondary = current.PressureGroup >= 0 ? previous.PressureGroup : INDEX_NONE;
	int32 Primary = current.PressureGroup >= 0 ? current.PressureGroup : previous.PressureGroup;
	if( Primary < 0 )
	{
		Primary = CreatePressureGroup();
	}

	const int32 TopIndex = FindTopMostPressureGroupIndex( Primary );
	PressureGroup& Top = mPressureGroups[ TopIndex ];
	if( Secondary >= 0 )
	{
		PressureGroup& OtherTop = GetTopPressureGroup( Secondary );
		if( &OtherTop != &Top )
		{
			Top.RaiseHeads( OtherTop.MaxPressureHead, OtherTop.MaxLiquidHead );
			OtherTop = { TopIndex, 0.f, 0.f };
		}
	}

	current.PressureGroup = previous.PressureGroup = Primary;
	Top.RaiseHeads( GetBoxHead( current ), GetBoxTop( current ) );
	Top.RaiseHeads( GetBoxHead( previous ), GetBoxTop( previous ) );
}

void AKRPipeNetwork::PassHeadsThroughValves()
{
	// The list follows the pipes, so one pass in each direction raises all heads. Only where pipes form a ring can it take more.
	bool HasRisen = !mValveInlets.IsEmpty();
	while( HasRisen )
	{
		HasRisen = false;
		for( const int32 Index : mValveInlets )
		{
			HasRisen |= UpdatePropagatedPressure( mUpdateList[ Index ] );
		}
		Algo::Reverse( mValveInlets );
	}
}

bool AKRPipeNetwork::UpdatePropagatedPressure( const PipeJunction& junction )
{
	const FFluidBox& Valve = junction.bCurrentIsValveInlet ? *junction.CurrentFluidBox : *junction.PreviousFluidBox;
	const FFluidBox& Upstream = junction.bCurrentIsValveInlet ? *junction.PreviousFluidBox : *junction.CurrentFluidBox;
	if( Valve.PressureGroup < 0 )
	{
		return false;
	}
	const PressureGroup Source = Upstream.PressureGroup >= 0 ? GetTopPressureGroup( Upstream.PressureGroup )
															 : PressureGroup{ INDEX_NONE, PressureGroup::NoHead, GetBoxLevel( Upstream ) };
	return GetTopPressureGroup( Valve.PressureGroup ).RaiseHeads( Source.MaxPressureHead, Source.MaxLiquidHead );
}

float AKRPipeNetwork::GetPressureHead( const FFluidBox& box ) const
{
	return box.PressureGroup >= 0 ? mPressureGroups[ FindTopMostPressureGroupIndex( box.PressureGroup ) ].MaxPressureHead : GetBoxLevel( box );
}

void AKRPipeNetwork::UpdatePressure( PipeJunction& junction )
{
	ForEachBoxOfJunction( junction,
		[ this ]( FFluidBox& box )
		{
			box.DebugPressureGroup = box.PressureGroup;
			if( box.PressureGroup < 0 )
			{
				box.Pressure = box.LiquidHeight = box.GetFill() * box.ColumnHeight;
				return;
			}
			// A box takes on the head of its group gradually as it overfills, which keeps the pressure from jumping when the box becomes full.
			const PressureGroup& Top = GetTopPressureGroup( box.PressureGroup );
			const float Overfill = FMath::Clamp( ( box.GetFill() - 1.f ) / ( box.MaxOverfillPct * FFluidBox::OVERFILL_USED_FOR_PRESSURE_PCT ), 0.f, 1.f );
			box.Pressure = ( Top.MaxPressureHead - box.LowZ - box.ColumnHeight ) * Overfill * FFluidBox::PRESSURE_LOSS + box.ColumnHeight;
			box.LiquidHeight = Top.MaxLiquidHead - box.LowZ;
		} );
}

void AKRPipeNetwork::UpdatePressure_Gas( PipeJunction& junction )
{
	ForEachBoxOfJunction( junction,
		[]( FFluidBox& box )
		{
			box.Pressure = box.Content * PressureOfFullGasBox / box.MaxContent;
			box.LiquidHeight = 0.f;
		} );
}

void AKRPipeNetwork::PreUpdateFlow( PipeJunction& junction )
{
	ForEachBoxOfJunction( junction, []( FFluidBox& box ) { box.FlowThrough = box.FlowFill = box.FlowDrain = 0.f; } );
}

float AKRPipeNetwork::AccelerateFlow( float flow, float force, float dt ) const
{
	// The square term has the sign of the flow, so a flow keeps itself going until a limit stops it.
	return ( 1.f - mFlowDamping * dt ) * ( flow + dt / mFlowInertia * ( force + 0.5f * mFlowFactor * flow * FMath::Abs( flow ) ) );
}

void AKRPipeNetwork::UpdateFlow( PipeJunction& junction, float dt ) const
{
	if( !junction.PreviousFluidBox )
	{
		return;
	}
	const FFluidBox& Previous = *junction.PreviousFluidBox;
	const FFluidBox& Current = *junction.CurrentFluidBox;
	float DeltaPressure = GetDrivingPressure(
		junction, FMath::Max( 0.f, Previous.Pressure - junction.PreviousOffsetZ ), FMath::Max( 0.f, Current.Pressure - junction.CurrentOffsetZ ) );
	const bool IsForward = DeltaPressure >= 0.f;
	if( ( IsForward ? junction.bPreviousIsValveInlet : junction.bCurrentIsValveInlet )
		&& GetPressureHead( IsForward ? Previous : Current ) <= GetPressureHead( IsForward ? Current : Previous ) )
	{
		DeltaPressure = 0.f; // A full valve throttles what flows in only if the head behind it is higher than the head in front of it.
	}
	const float Flow = AccelerateFlow( junction.Flow, mGravity * mFlowFactor * DeltaPressure, dt );

	const float GiverOffsetZ = Flow > 0.f ? junction.PreviousOffsetZ : junction.CurrentOffsetZ;
	SetJunctionFlow( junction, Flow, DeltaPressure, GetCoveredShareOfOpening( Flow > 0.f ? Previous : Current, GiverOffsetZ ), GiverOffsetZ, dt );
}

void AKRPipeNetwork::UpdateFlow_Gas( PipeJunction& junction, float dt ) const
{
	if( !junction.PreviousFluidBox )
	{
		return;
	}
	const FFluidBox& Previous = *junction.PreviousFluidBox;
	const FFluidBox& Current = *junction.CurrentFluidBox;
	const float DeltaPressure = GetDrivingPressure( junction, Previous.Pressure, Current.Pressure );
	const float Flow = AccelerateFlow( junction.Flow, mFlowFactor * DeltaPressure, dt );

	SetJunctionFlow( junction, Flow, DeltaPressure, FMath::Min( ( Flow > 0.f ? Previous : Current ).GetFill(), 1.f ), 0.f, dt );
}

void AKRPipeNetwork::UpdateContent( PipeJunction& junction )
{
	if( junction.PreviousFluidBox )
	{
		const bool IsPreviousFuller = junction.PreviousFluidBox->Content > junction.CurrentFluidBox->Content;
		float& Fuller = ( IsPreviousFuller ? junction.PreviousFluidBox : junction.CurrentFluidBox )->Content;
		float& Emptier = ( IsPreviousFuller ? junction.CurrentFluidBox : junction.PreviousFluidBox )->Content;
		// The larger content rounds more coarsely. The other changes by the same rounded amount, or a steady flow would create or lose fluid.
		const float FullerBefore = Fuller;
		Fuller += IsPreviousFuller ? -junction.FlowAmount : junction.FlowAmount;
		Emptier -= Fuller - FullerBefore;
		// Written so that a content that is not a number also becomes 0.
		ForEachBoxOfJunction( junction, []( FFluidBox& box ) { box.Content = box.Content > 0.f ? box.Content : 0.f; } );
	}
}

void AKRPipeNetwork::PostUpdatePressureGroups( PipeJunction& junction )
{
	ForEachBoxOfJunction( junction, []( FFluidBox& box ) { box.PressureGroup = INDEX_NONE; } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Tuning

void AKRPipeNetwork::SetGravity( float gravity ) { mGravity = FMath::IsFinite( gravity ) ? gravity : mGravity; }

void AKRPipeNetwork::SetFluidFriction( float fluidFriction ) { mFlowDamping = FMath::IsFinite( fluidFriction ) ? fluidFriction : mFlowDamping; }

void AKRPipeNetwork::SetFluidDensity( float fluidDensity ) { mFlowFactor = FMath::IsFinite( fluidDensity ) ? fluidDensity : mFlowFactor; }

void AKRPipeNetwork::SetFluidViscosity( float fluidViscosity )
{
	mFlowInertia = FMath::IsFinite( fluidViscosity ) && fluidViscosity > 0.f ? fluidViscosity : mFlowInertia;
}
