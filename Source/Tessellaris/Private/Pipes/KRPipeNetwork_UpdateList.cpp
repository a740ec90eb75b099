#include "Pipes/KRPipeNetwork.h"

#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"

/** A junction takes at most a quarter of a box in one step, so only a box with more connections than this can be overdrawn. */
static constexpr int32 MaxConnectionsWithoutOverdraw = 4;

namespace
{
	/** What a junction needs to know about one of its two connections. */
	struct FPipeJunctionSide
	{
		FPipeJunctionSide() = default;
		explicit FPipeJunctionSide( const UKRPipeConnectionComponent& connection )
			: Box( connection.GetFluidIntegrant()->GetFluidBox() )
		{
			const AKRBuildablePipelinePump* const Pump = Cast<AKRBuildablePipelinePump>( connection.GetOwner() );
			IsPump = Pump != nullptr;
			if( Pump && connection.GetPipeConnectionType() == EPipeConnectionType::PCT_CONSUMER )
			{
				IsLiftInlet = Pump->GetDesignHeadLift() > UE_KINDA_SMALL_NUMBER;
				IsValveInlet = !IsLiftInlet;
			}
		}

		/** Returns the height of a connection at world height z above the lowest point of the box. */
		float GetOffsetZ( float z ) const { return Box && z >= Box->Height ? Box->HighZ - Box->LowZ : 0.f; }

		FFluidBox* Box = nullptr;
		bool IsPump = false;
		bool IsLiftInlet = false;
		bool IsValveInlet = false;
	};
}

static bool CanBeOverdrawn( const UKRPipeConnectionComponent& connection )
{
	return connection.GetFluidIntegrant()->GetPipeConnections().Num() > MaxConnectionsWithoutOverdraw;
}

/** Returns the sign with which flows into the box through this connection count as flow through the box. */
static float GetFlowDirectionAt( const UKRPipeConnectionComponent& connection )
{
	const AKRBuildablePipeline* const Pipeline = Cast<AKRBuildablePipeline>( connection.GetOwner() );
	return Pipeline && Pipeline->GetConnection0() == &connection ? 1.f : -1.f;
}

static PipeJunction MakePipeJunction( const UKRPipeConnectionComponent* previous, const UKRPipeConnectionComponent* current )
{
	check( current );
	const FPipeJunctionSide Previous = previous ? FPipeJunctionSide( *previous ) : FPipeJunctionSide();
	const FPipeJunctionSide Current( *current );
	const FPipeJunctionSide& PumpSide = Current.IsPump ? Current : Previous;
	const float Z = static_cast<float>( current->GetComponentLocation().Z ) / 100.f;

	PipeJunction Junction;
	Junction.PreviousFluidBox = Previous.Box;
	Junction.CurrentFluidBox = Current.Box;
	Junction.PreviousOffsetZ = Previous.GetOffsetZ( Z );
	Junction.CurrentOffsetZ = Current.GetOffsetZ( Z );
	Junction.CurrentFlowDirection = GetFlowDirectionAt( *current );
	Junction.bAtPumpConsumer = PumpSide.IsLiftInlet || PumpSide.IsValveInlet;
	Junction.bPreviousIsLiftInlet = Previous.IsLiftInlet;
	Junction.bCurrentIsLiftInlet = Current.IsLiftInlet;
	Junction.bPreviousIsValveInlet = Previous.IsValveInlet;
	Junction.bCurrentIsValveInlet = Current.IsValveInlet;
	Junction.bCapsSummedOutflow = previous && ( CanBeOverdrawn( *previous ) || CanBeOverdrawn( *current ) );
	Junction.PreviousConnection = previous;
	Junction.CurrentConnection = current;
	return Junction;
}

/** Call this when every box has its FlowDirection. */
static void SetPreviousFlowDirections( TArray<PipeJunction>& junctions )
{
	for( PipeJunction& Junction : junctions )
	{
		if( const UKRPipeConnectionComponent* const Previous = Junction.PreviousConnection )
		{
			// A pipeline that closes a loop is the previous side at both of its ends, so a single sign for its box would not do.
			const bool IsPipeline = Previous->GetOwner()->IsA<AKRBuildablePipeline>();
			Junction.PreviousFlowDirection = IsPipeline ? -GetFlowDirectionAt( *Previous ) : Junction.PreviousFluidBox->FlowDirection;
		}
	}
}

/** Returns the linked connection if its integrant belongs to the same network. A step must never reach the box of another network. */
static const UKRPipeConnectionComponent* FindPartnerInNetwork( const UKRPipeConnectionComponent& connection )
{
	const UKRPipeConnectionComponent* const Partner = connection.IsConnected() ? connection.GetPipeConnection() : nullptr;
	return Partner && Partner->GetFluidIntegrant() && Partner->GetPipeNetworkID() == connection.GetPipeNetworkID() ? Partner : nullptr;
}

static void LogPipeUpdateList( const AKRPipeNetwork& network )
{
	UE_LOG( LogPipes, Log, TEXT( "RebuildUpdateList, rebuilding update list for network %i." ), network.GetPipeNetworkID() );
	UE_LOG( LogPipes, Log, TEXT( "============== IMIGRANT LIST =================" ) );
	for( const IKRFluidIntegrantInterface* const Integrant : network.GetFluidIntegrants() )
	{
		UE_LOG( LogPipes, Log, TEXT( "%s" ), *Integrant->_getUObject()->GetFullName() );
	}
	UE_LOG( LogPipes, Log, TEXT( "==============================================" ) );

	const IKRFluidIntegrantInterface* const First = network.GetFirstFluidIntegrant();
	UE_LOG( LogPipes, Log, TEXT( "First Integrant: %s" ), *GetFullNameSafe( First ? First->_getUObject() : nullptr ) );
	UE_LOG( LogPipes, Log, TEXT( "================ UPDATE LIST =================" ) );
	for( const PipeJunction& Junction : network.GetUpdateList() )
	{
		UE_LOG( LogPipes, Log, TEXT( "%s %s" ), *Junction.DebugName(), *Junction.DebugDescription() );
	}
	UE_LOG( LogPipes, Log, TEXT( "==============================================" ) );
}

void AKRPipeNetwork::RebuildUpdateList()
{
	mUpdateList.Empty( mFluidIntegrants.Num() + 1 );
	mValveInlets.Reset();
	mPressureGroups.Empty( mFluidIntegrants.Num() );
	if( mFluidDescriptor )
	{
		mUpdateFluidDescriptor = true;
	}

	// Two boxes get one junction, made from the side that is met first. All open ends of a box count as one pair.
	TSet<TPair<UPTRINT, UPTRINT>> JoinedBoxes;
	JoinedBoxes.Reserve( mFluidIntegrants.Num() + 1 );
	for( IKRFluidIntegrantInterface* const Integrant : mFluidIntegrants )
	{
		const TArray<UKRPipeConnectionComponent*> Connections = Integrant->GetPipeConnections();
		check( Connections.Num() > 0 );
		for( const UKRPipeConnectionComponent* const Connection : Connections )
		{
			if( !Connection->GetFluidIntegrant() )
			{
				continue; // A save has brought it back, but the class of the building no longer has it, so it has never begun play.
			}
			const UKRPipeConnectionComponent* const Partner = FindPartnerInNetwork( *Connection );
			const UPTRINT Own = reinterpret_cast<UPTRINT>( Integrant );
			const UPTRINT Other = reinterpret_cast<UPTRINT>( Partner ? Partner->GetFluidIntegrant() : nullptr );
			bool IsJoined = false;
			JoinedBoxes.Add( { FMath::Min( Own, Other ), FMath::Max( Own, Other ) }, &IsJoined );
			if( !IsJoined )
			{
				const PipeJunction& Junction = mUpdateList.Add_GetRef( MakePipeJunction( Partner, Connection ) );
				if( Partner && Junction.bAtPumpConsumer && ( Junction.bCurrentIsValveInlet || Junction.bPreviousIsValveInlet ) )
				{
					mValveInlets.Add( mUpdateList.Num() - 1 );
				}
				Integrant->GetFluidBox()->FlowDirection = Junction.CurrentFlowDirection;
			}
		}
	}
	SetPreviousFlowDirections( mUpdateList );

	if( UE_LOG_ACTIVE( LogPipes, Log ) )
	{
		LogPipeUpdateList( *this );
	}
}

static FString DescribePipeJunctionSide( const UKRPipeConnectionComponent* connection )
{
	if( !connection )
	{
		return TEXT( "None" );
	}
	static constexpr const TCHAR* TypeNames[] = { TEXT( "Any" ), TEXT( "Cons" ), TEXT( "Prod" ), TEXT( "Snap" ) };
	const EPipeConnectionType Type = connection->GetPipeConnectionType();
	const TCHAR* const TypeName = Type < EPipeConnectionType::PCT_MAX ? TypeNames[ static_cast<int32>( Type ) ] : TEXT( "Invalid" );
	return FString::Printf( TEXT( "(%s) %s" ), TypeName, *connection->GetOwner()->GetFullName() );
}

FVector PipeJunction::DebugLocation() const
{
	FVector Centre, Extent;
	CurrentConnection->GetOwner()->GetActorBounds( false, Centre, Extent );
	return Centre;
}

FString PipeJunction::DebugName() const
{
	return FString::Printf( TEXT( "%s @ ID %i" ), *CurrentConnection->GetOwner()->GetName(), CurrentConnection->GetPipeNetworkID() );
}

FString PipeJunction::DebugDescription() const
{
	return FString::Printf(
		TEXT( "{previous: %s, current: %s}" ), *DescribePipeJunctionSide( PreviousConnection ), *DescribePipeJunctionSide( CurrentConnection ) );
}
