/*
 * Holds what a building wants from and offers to its power circuit, along with the results that
 * come back through UpdateSimulationData. The figures are stored, marked dirty under their
 * property names and sent by the property replicator, while the circuit ID is an ordinary
 * push-based property. A relevancy owner, if set, decides which connections get the figures.
 */
#include "Power/KRPowerInfoComponent.h"

#include "Engine/Canvas.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRBatteryInfo.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerCircuit.h"
#include "Replication/KRRelevancyOwner.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerInfoComponent )

/** The names of the conditionally replicated properties. */
namespace PowerInfoProperty
{
	// Each name must match the spelling of its property, as it serves both to register the
	// property and to mark it dirty.
	static const FName TargetConsumption = TEXT( "mTargetConsumption" );
	static const FName MaximumTargetConsumption = TEXT( "mMaximumTargetConsumption" );
	static const FName ActualConsumption = TEXT( "mActualConsumption" );
	static const FName BaseProduction = TEXT( "mBaseProduction" );
	static const FName DynamicProductionCapacity = TEXT( "mDynamicProductionCapacity" );
	static const FName DynamicProductionDemandFactor = TEXT( "mDynamicProductionDemandFactor" );
	static const FName IsFuseTriggered = TEXT( "mIsFuseTriggered" );
	static const FName IsFullBlast = TEXT( "mIsFullBlast" );
	static const FName HasPower = TEXT( "mHasPower" );
	static const FName ProductionBoostFactor = TEXT( "mProductionBoostFactor" );
	static const FName ActualProductionBoost = TEXT( "mActualProductionBoost" );
}

UKRPowerInfoComponent::UKRPowerInfoComponent() { SetIsReplicatedByDefault( true ); }

// ---------------------------------------------------------------------------------------------------------------------
// What the building wants and offers

void UKRPowerInfoComponent::SetTargetConsumption( float consumption )
{
	mTargetConsumption = consumption;
	// The replicator has to be told of a change, so the mark follows each time a figure is stored.
	mPropertyReplicator.MarkPropertyDirty( PowerInfoProperty::TargetConsumption );
}

void UKRPowerInfoComponent::SetMaximumTargetConsumption( float consumption )
{
	mMaximumTargetConsumption = consumption;
	mPropertyReplicator.MarkPropertyDirty( PowerInfoProperty::MaximumTargetConsumption );
}

void UKRPowerInfoComponent::SetBaseProduction( float production )
{
	mBaseProduction = production;
	mPropertyReplicator.MarkPropertyDirty( PowerInfoProperty::BaseProduction );
}

void UKRPowerInfoComponent::SetDynamicProductionCapacity( float capacity )
{
	mDynamicProductionCapacity = capacity;
	mPropertyReplicator.MarkPropertyDirty( PowerInfoProperty::DynamicProductionCapacity );
}

void UKRPowerInfoComponent::SetFullBlast( bool isFullBlast )
{
	mIsFullBlast = isFullBlast;
	mPropertyReplicator.MarkPropertyDirty( PowerInfoProperty::IsFullBlast );
}

void UKRPowerInfoComponent::SetProductionBoostFactor( float factor )
{
	// A negative factor is reported and replaced, so -0.5 is stored as 0; 0 itself passes without
	// a warning.
	if( factor < 0.f )
	{
		UE_LOG( LogPower, Warning, TEXT( "Power production boost factor must be a positive number" ) );
		factor = 0.f;
	}
	mProductionBoostFactor = factor;
	mPropertyReplicator.MarkPropertyDirty( PowerInfoProperty::ProductionBoostFactor );
}

// The battery info gets the circuit subsystem as its outer, not this component. Without a
// subsystem nothing is created, and a second call replaces the earlier object.
void UKRPowerInfoComponent::InitializeBatteryInfo( float powerStoreCapacity, float powerInputCapacity )
{
	if( AKRCircuitSubsystem* const Circuits = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		mBatteryInfo = NewObject<UKRBatteryInfo>( Circuits );
		mBatteryInfo->mPowerStoreCapacity = powerStoreCapacity;
		mBatteryInfo->mPowerInputCapacity = powerInputCapacity;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The circuit

UKRPowerCircuit* UKRPowerInfoComponent::GetPowerCircuit() const { return UKRPowerCircuit::Find( this, mCircuitID ); }

// Moves the power info to another circuit, or to none with INDEX_NONE. The results of the old
// circuit are cleared, even if the ID stays the same.
void UKRPowerInfoComponent::SetCircuitID( int32 circuitID )
{
	UE_LOG( LogPower, Log, TEXT( "%s::SetCircuitID, old circuit is '%i', new circuit is '%i'" ), *GetName(), mCircuitID, circuitID );
	mCircuitID = circuitID;
	MARK_PROPERTY_DIRTY_FROM_NAME( UKRPowerInfoComponent, mCircuitID, this );
	// If the building had power, this also tells the listeners that it is lost.
	UpdateSimulationData( 0.f, 0.f, false, false, 0.f );
}

void UKRPowerInfoComponent::UpdateSimulationData(
	float demandFactor, float actualConsumption, bool isFuseTriggered, bool hasPower, float actualProductionBoost )
{
	// A figure that only jitters is not worth sending to the clients again.
	const auto StoreIfChanged = [ this ]( float& stored, float value, FName property )
	{
		constexpr float SmallestChange = 0.0001f;
		// The comparison is with the stored value, so slow drift still gets through: of two steps
		// of 0.00006 the first is skipped, and the second makes a difference of 0.00012 and is
		// stored.
		if( FMath::Abs( value - stored ) >= SmallestChange )
		{
			stored = value;
			mPropertyReplicator.MarkPropertyDirty( property );
		}
	};
	StoreIfChanged( mDynamicProductionDemandFactor, demandFactor, PowerInfoProperty::DynamicProductionDemandFactor );
	StoreIfChanged( mActualConsumption, actualConsumption, PowerInfoProperty::ActualConsumption );
	StoreIfChanged( mActualProductionBoost, actualProductionBoost, PowerInfoProperty::ActualProductionBoost );

	if( mIsFuseTriggered != isFuseTriggered )
	{
		mIsFuseTriggered = isFuseTriggered;
		mPropertyReplicator.MarkPropertyDirty( PowerInfoProperty::IsFuseTriggered );
		// With a relevancy owner there is no flush, as the figures then go only to the connections
		// that the owner selects.
		if( AActor* const Owner = mReplicationRelevancyOwner ? nullptr : GetOwner() )
		{
			Owner->FlushNetDormancy(); // All clients receive the figures, also of a dormant building such as a lamp that is off.
		}
	}
	if( mHasPower != hasPower )
	{
		mHasPower = hasPower;
		// Listeners get this component and not the value, so the new state must be stored before
		// the broadcast.
		mOnHasPowerChanged.Broadcast( this );
		mPropertyReplicator.MarkPropertyDirty( PowerInfoProperty::HasPower );
	}
}

void UKRPowerInfoComponent::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) const
{
	FString Text = GetName() + TEXT( "\n" );
	Text += FString::Printf( TEXT( "  Circuit: %s\n" ), IsConnected() ? *FString::FromInt( mCircuitID ) : TEXT( "Not connected" ) );
	if( mTargetConsumption > 0.f )
	{
		Text += FString::Printf(
			TEXT( "  Power Consumption (Target/Max/Actual): %.2f/%.2f/%.2f\n" ), mTargetConsumption, mMaximumTargetConsumption, mActualConsumption );
	}
	if( mBaseProduction > 0.f || mDynamicProductionCapacity > 0.f )
	{
		// The fuse is shown as OK, the inverse of mIsFuseTriggered, and the total adds the
		// regulated dynamic production to the base.
		Text += FString::Printf( TEXT( "  Power Production (Base/Dynamic/Demand/FullBlast/FuseOK/ Total): %.2f/%.2f/%.2f/%s/%s/ %.2f\n" ), mBaseProduction,
			mDynamicProductionCapacity, mDynamicProductionDemandFactor, mIsFullBlast ? TEXT( "true" ) : TEXT( "false" ),
			mIsFuseTriggered ? TEXT( "false" ) : TEXT( "true" ), mBaseProduction + GetRegulatedDynamicProduction() );
	}
	canvas->DisplayDebugManager.DrawString( Text );
}

void UKRPowerInfoComponent::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects )
{
	// The ensure reports the call but does not stop the game, and the list stays as it was.
	ensureMsgf( false, TEXT( "Unexpected call: a power info has no save dependencies." ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Replication

void UKRPowerInfoComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );

	FDoRepLifetimeParams Pushed;
	// Push-based properties are considered for sending only once marked dirty, as SetCircuitID
	// does for the ID. The single figures are registered in GetConditionalReplicatedProps instead.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS( UKRPowerInfoComponent, mPropertyReplicator, Pushed );
	DOREPLIFETIME_WITH_PARAMS( UKRPowerInfoComponent, mCircuitID, Pushed );
}

void UKRPowerInfoComponent::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	// A new conditional property needs an entry here as well as a mark wherever it is written.
	UClass* const Class = StaticClass();
	outProps.Emplace( Class, PowerInfoProperty::TargetConsumption );
	outProps.Emplace( Class, PowerInfoProperty::MaximumTargetConsumption );
	outProps.Emplace( Class, PowerInfoProperty::ActualConsumption );
	outProps.Emplace( Class, PowerInfoProperty::BaseProduction );
	outProps.Emplace( Class, PowerInfoProperty::DynamicProductionCapacity );
	outProps.Emplace( Class, PowerInfoProperty::DynamicProductionDemandFactor );
	outProps.Emplace( Class, PowerInfoProperty::IsFuseTriggered );
	outProps.Emplace( Class, PowerInfoProperty::IsFullBlast );
	outProps.Emplace( Class, PowerInfoProperty::HasPower );
	outProps.Emplace( Class, PowerInfoProperty::ProductionBoostFactor );
	outProps.Emplace( Class, PowerInfoProperty::ActualProductionBoost );
}

// The answer is the same for all properties, since the owner is asked with null in place of the
// property. Without an owner, or once it is no longer valid, the figures are relevant to every
// connection.
bool UKRPowerInfoComponent::IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const
{
	const bool HasOwner = mReplicationRelevancyOwner && ::IsValid( mReplicationRelevancyOwner.GetObject() );
	return !HasOwner || mReplicationRelevancyOwner->IsPropertyRelevantForConnection( connection, nullptr );
}

void UKRPowerInfoComponent::SetReplicationRelevancyOwner( UObject* owner )
{
	// The flag is set while an object is under construction, when its properties may still be
	// overwritten with the defaults, so an owner set that early could be lost.
	checkf( !HasAnyFlags( RF_NeedInitialization ),
		TEXT( "UKRPowerInfoComponent::SetReplicationRelevancyOwner should not be called in the Object Constructor. Call it in PostInitProperties instead." ) );
	ChangeRelevancyOwner( *this, mReplicationRelevancyOwner, owner, &UKRPowerInfoComponent::OnRelevancyOwnerInvalidatedRelevantPropertiesCache );
}

// SetReplicationRelevancyOwner passes this on as the callback. When the owner's answers change,
// cached ones must go, or connections would keep the old selection.
void UKRPowerInfoComponent::OnRelevancyOwnerInvalidatedRelevantPropertiesCache() { mPropertyReplicator.InvalidateRelevantPropertiesCache(); }
