/*
 * Holds the state of one power circuit: its power infos, its fuse and the statistics behind the
 * power graph. The circuit group sums up the infos, decides on power and fuse for all its circuits
 * together, and writes the results back here each tick. It then calls UpdateStatsGeneral, which
 * copies the current figures, and UpdateStatsGraph, which turns them into a graph point when one
 * is due. The static getters read curves out of such statistics for display.
 */
#include "Power/KRPowerCircuit.h"

#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerCircuitGroup.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerCircuit )

// Registration in GetConditionalReplicatedProps and marking in UpdateStatsGraph must use the same
// name. It is plain text, so the compiler will not notice if the property is renamed.
static const FName PowerStatsPropertyName = TEXT( "mPowerStats" );

/** The graph stops this many seconds after the fuse blew, so that the overload stays in view. */
static constexpr float PowerGraphFreezeDelay = 5.f;

// Returns null if there is no subsystem, or if the ID belongs to no circuit or to one that is not
// a power circuit.
UKRPowerCircuit* UKRPowerCircuit::Find( const UObject* worldContext, int32 circuitID )
{
	const AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( worldContext );
	return Subsystem ? Cast<UKRPowerCircuit>( Subsystem->FindCircuit( circuitID ) ) : nullptr;
}

void UKRPowerCircuit::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRPowerCircuit, mBoostProduced );
	DOREPLIFETIME( UKRPowerCircuit, mMaximumPowerConsumption );
	DOREPLIFETIME( UKRPowerCircuit, mHasPower );
	DOREPLIFETIME( UKRPowerCircuit, mHasBatteries );
	DOREPLIFETIME( UKRPowerCircuit, mBatterySumPowerStore );
	DOREPLIFETIME( UKRPowerCircuit, mBatterySumPowerStoreCapacity );
	DOREPLIFETIME( UKRPowerCircuit, mBatterySumPowerInput );
	DOREPLIFETIME( UKRPowerCircuit, mTimeToBatteriesEmpty );
	DOREPLIFETIME( UKRPowerCircuit, mTimeToBatteriesFull );
	DOREPLIFETIME( UKRPowerCircuit, mIsFuseTriggered );
	DOREPLIFETIME( UKRPowerCircuit, mProductionBoostFactor );
}

void UKRPowerCircuit::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), PowerStatsPropertyName );
}

void UKRPowerCircuit::OnCircuitChanged()
{
	Super::OnCircuitChanged();

	// The list is rebuilt from the members on every change. Several connections can lead to the
	// same info, and the group adds up every entry, so a duplicate would count its consumption and
	// production twice.
	mPowerInfos.Reset();
	TSet<const UKRPowerInfoComponent*> Listed;
	for( UKRCircuitConnectionComponent* Member : mComponents )
	{
		UKRPowerInfoComponent* const Info = Member ? CastChecked<UKRPowerConnectionComponent>( Member )->GetPowerInfo() : nullptr;
		if( !Info )
		{
			continue;
		}
		bool IsDuplicate = false;
		Listed.Add( Info, &IsDuplicate );
		if( IsDuplicate )
		{
			UE_LOG( LogPower, Warning,
				TEXT(
					"%s(CID %i)::OnCircuitRebuilt, found duplicate power info '%s::%s', this could be a building with multiple components or a component added twice." ),
				*GetName(), mCircuitID, *GetNameSafe( Info->GetOwner() ), *Info->GetName() );
			continue;
		}
		mPowerInfos.Add( Info );
	}

	// The first critical depletion after a change is reported at once.
	if( const AKRCircuitSubsystem* const Subsystem = GetOwningCircuitSubsystem() )
	{
		mTimeSinceLastWarning = Subsystem->mMinimumBatteryWarningInterval * 60.f;
	}
}

UKRCircuit* UKRPowerCircuit::SplitCircuit( AKRCircuitSubsystem* subsystem ) const
{
	UKRPowerCircuit* const Sibling = NewObject<UKRPowerCircuit>( subsystem, GetClass() );
	// The new circuit inherits a blown fuse, so splitting a grid does not bring power back to one
	// half. The copied statistics let its graph carry on from the same points and the same fuse
	// time. The power infos are not copied, because OnCircuitChanged gathers them from the
	// members.
	Sibling->mIsFuseTriggered = mIsFuseTriggered;
	Sibling->mPowerStats = mPowerStats;
	return Sibling;
}

UKRCircuitGroup* UKRPowerCircuit::CreateCircuitGroup( AKRCircuitSubsystem* subsystem ) const { return NewObject<UKRPowerCircuitGroup>( subsystem ); }

void UKRPowerCircuit::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent )
{
	Super::DisplayDebug( canvas, debugDisplay, YL, YPos, indent );

	const auto Draw = [ canvas, indent ]( const FString& line ) { canvas->DisplayDebugManager.DrawString( line, indent ); };
	Draw( FString::Printf( TEXT( "PowerProduced %.2f" ), mPowerProduced ) );
	Draw( FString::Printf( TEXT( "PowerConsumed %.2f" ), mPowerConsumed ) );
	if( mHasBatteries )
	{
		Draw( FString::Printf( TEXT( "BatterySumPowerInput %.2f" ), GetBatterySumPowerInput() ) );
		Draw( FString::Printf( TEXT( "BatterySumPowerOutput %.2f" ), GetBatterySumPowerOutput() ) );
		Draw( FString::Printf( TEXT( "BatterySumPowerStore / BatterySumPowerStoreCapacity (BatterySumPowerStorePercent) %.2f/%.2f (%.2f)" ),
			mBatterySumPowerStore, mBatterySumPowerStoreCapacity, GetBatterySumPowerStorePercent() ) );
		Draw( FString::Printf( TEXT( "TimeToBatteriesEmpty %.2f" ), GetTimeToBatteriesEmpty() ) );
		Draw( FString::Printf( TEXT( "TimeToBatteriesFull %.2f" ), GetTimeToBatteriesFull() ) );
	}
	Draw( FString::Printf( TEXT( "MaxPowerConsumption %.2f" ), mMaximumPowerConsumption ) );
	Draw( FString::Printf( TEXT( "Fuse '%s'" ), mIsFuseTriggered ? TEXT( "triggered" ) : TEXT( "ok" ) ) );
	Draw( FString::Printf( TEXT( "PowerInfo count %i" ), mPowerInfos.Num() ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Power and the fuse

void UKRPowerCircuit::SetHasPower( bool hasPower )
{
	// The group calls this every tick, so without this check the members and listeners would be
	// notified each time instead of only on a change.
	if( mHasPower == hasPower )
	{
		return;
	}
	mHasPower = hasPower;

	// The members are told directly: if each were bound to the delegate, unbinding them in a split would take quadratic time.
	// The loop runs backwards and checks its index, because a listener may take members away.
	for( int32 Index = mComponents.Num() - 1; Index >= 0; --Index )
	{
		// For example, if the listener at index 4 of five members takes three away, indices 3 and
		// 2 are skipped and the loop goes on at 1.
		if( UKRPowerConnectionComponent* const Member = mComponents.IsValidIndex( Index ) ? Cast<UKRPowerConnectionComponent>( mComponents[ Index ] )
																						  : nullptr )
		{
			Member->OnCircuitHasPowerChanged( hasPower );
		}
	}
	mOnHasPowerChanged.Broadcast( hasPower );
}

void UKRPowerCircuit::TriggerFuse()
{
	if( !mIsFuseTriggered )
	{
		mIsFuseTriggered = true;
		StatFuseTriggered();
		// The figures must be copied before the point is pinned, since the point is made from the
		// statistics. The group resets the production later in the same tick, so the pin preserves
		// what the circuit showed before the fuse blew.
		UpdateStatsGeneral();
		PinStatsGraphPoint();
	}
}

void UKRPowerCircuit::ResetFuse( AKRPlayerController* instigator )
{
	if( !mIsFuseTriggered )
	{
		return;
	}
	AKRCircuitSubsystem* const Subsystem = GetOwningCircuitSubsystem();
	if( Subsystem && GetCircuitGroupIndex() != INDEX_NONE )
	{
		// The fuses of a group are reset together. If only this one were, the group would still
		// find a triggered fuse among its circuits and blow them all again on its next tick. The
		// group also informs the subsystem, hence the return.
		CastChecked<UKRPowerCircuitGroup>( Subsystem->FindCircuitGroup( GetCircuitGroupIndex() ) )->ResetFuses( instigator );
		return;
	}

	mIsFuseTriggered = false;
	if( Subsystem )
	{
		Subsystem->PowerCircuit_OnFuseReset( { this }, instigator );
	}
}

bool UKRPowerCircuit::IsNoPowerCheatOn() const
{
	const UWorld* const World = GetWorld();
	const AKRGameState* const GameState = World ? World->GetGameState<AKRGameState>() : nullptr;
	return GameState && GameState->GetCheatNoPower();
}

// ---------------------------------------------------------------------------------------------------------------------
// The graph

void UKRPowerCircuit::UpdateStatsGeneral()
{
	mPowerStats.PowerProductionCapacity = mPowerProductionCapacity;
	mPowerStats.PowerProduced = mPowerProduced;
	mPowerStats.PowerConsumed = mPowerConsumed;
	mPowerStats.MaximumPowerConsumption = mMaximumPowerConsumption;
	// This value is signed: above zero the batteries charge, below zero they discharge. The two
	// battery curves at the end of the file rely on that.
	mPowerStats.BatteryPowerInput = mBatterySumPowerInput;
	mPowerStats.BoostProduced = mBoostProduced;
}

void UKRPowerCircuit::PinStatsGraphPoint()
{
	// The point waits here until UpdateStatsGraph is next due. There is room for one, so a second
	// pin before then replaces the first.
	mPowerStats.HasPinnedPoint = true;
	mPowerStats.PinnedPoint = mPowerStats.MakeGraphPoint();
}

void UKRPowerCircuit::StatFuseTriggered() { mPowerStats.FuseTriggeredTime = static_cast<float>( GetWorld()->GetTimeSeconds() ); }

void UKRPowerCircuit::UpdateStatsGraph()
{
	const float Now = static_cast<float>( GetWorld()->GetTimeSeconds() );
	// With an interval of 1 and a last point at 10, a call at 10.5 does nothing and one at 11.2
	// adds a point. The next is then due at 12.2, so a long frame is not made up for with extra
	// points.
	if( Now < mPowerStats.LastStatTime + mPowerStats.StatIntervalTime )
	{
		return;
	}
	mPowerStats.LastStatTime = Now;

	// The pinned point goes first, ahead of the freeze check, so the moment of the overload
	// reaches the graph even if the interval is longer than the freeze delay.
	if( mPowerStats.HasPinnedPoint )
	{
		mPowerStats.HasPinnedPoint = false;
		mPowerStats.AdvanceToNextGraphPoint() = mPowerStats.PinnedPoint;
	}
	else if( mIsFuseTriggered && Now >= mPowerStats.FuseTriggeredTime + PowerGraphFreezeDelay )
	{
		// A fuse that blew at 100 lets points through until just before 105. After that nothing is
		// added or marked for replication until the fuse is reset.
		return;
	}
	else
	{
		mPowerStats.MakeAndAddGraphPoint();
	}
	// Clients receive only the points of the graph, so no other change of these statistics is marked.
	mPropertyReplicator.MarkPropertyDirty( PowerStatsPropertyName );
}

bool UKRPowerCircuit::GetGraphPointAtIndex( const FPowerCircuitStats& stats, int32 index, FPowerGraphPoint& out_point )
{
	// An index outside the graph, negative ones included, gives false and a default point, so
	// out_point never keeps an old value.
	const bool IsInGraph = stats.Items.IsValidIndex( index );
	out_point = IsInGraph ? stats.GetGraphPoint( index ) : FPowerGraphPoint();
	return IsInGraph;
}

/** Replaces out_points with one value of every point of the graph, oldest first. */
static void GetPowerGraphCurve( const FPowerCircuitStats& stats, TArray<float>& out_points, float ( *getValue )( const FPowerGraphPoint& ) )
{
	out_points.Reset( stats.Items.Num() );
	for( int32 Index = 0; Index < stats.Items.Num(); ++Index )
	{
		out_points.Add( getValue( stats.GetGraphPoint( Index ) ) );
	}
}

void UKRPowerCircuit::GetConsumedPoints( const FPowerCircuitStats& stats, TArray<float>& out_points )
{
	GetPowerGraphCurve( stats, out_points, []( const FPowerGraphPoint& point ) { return point.Consumed; } );
}

void UKRPowerCircuit::GetProducedPoints( const FPowerCircuitStats& stats, TArray<float>& out_points )
{
	GetPowerGraphCurve( stats, out_points, []( const FPowerGraphPoint& point ) { return point.Produced; } );
}

void UKRPowerCircuit::GetProductionCapacityPoints( const FPowerCircuitStats& stats, TArray<float>& out_points )
{
	GetPowerGraphCurve( stats, out_points, []( const FPowerGraphPoint& point ) { return point.ProductionCapacity; } );
}

void UKRPowerCircuit::GetMaximumConsumptionPoints( const FPowerCircuitStats& stats, TArray<float>& out_points )
{
	GetPowerGraphCurve( stats, out_points, []( const FPowerGraphPoint& point ) { return point.MaximumConsumption; } );
}

void UKRPowerCircuit::GetBoostProducedPoints( const FPowerCircuitStats& stats, TArray<float>& out_points )
{
	GetPowerGraphCurve( stats, out_points, []( const FPowerGraphPoint& point ) { return point.BoostProduced; } );
}

void UKRPowerCircuit::GetBatteryPowerInputPoints( const FPowerCircuitStats& stats, TArray<float>& out_points )
{
	// The signed battery figure is split into two curves that are never negative. A value of -30
	// gives 0 here and 30 in the output curve.
	GetPowerGraphCurve( stats, out_points, []( const FPowerGraphPoint& point ) { return FMath::Max( point.BatteryPowerInput, 0.f ); } );
}

void UKRPowerCircuit::GetBatteryPowerOutputPoints( const FPowerCircuitStats& stats, TArray<float>& out_points )
{
	GetPowerGraphCurve( stats, out_points, []( const FPowerGraphPoint& point ) { return FMath::Max( -point.BatteryPowerInput, 0.f ); } );
}
