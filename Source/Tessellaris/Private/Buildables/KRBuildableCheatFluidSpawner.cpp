/*
 * Fills its own fluid box with a chosen resource on each producing tick, at a set rate or at once,
 * and adds pressure to it. SetResourceType prepares the pipe network for the fluid, and production
 * waits until the output connection reports that same fluid. The other settings are only stored
 * and marked dirty for replication, and the ticks pick them up.
 */
#include "Buildables/KRBuildableCheatFluidSpawner.h"

#include "Buildables/KRCheatFluid.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCheatFluidSpawner )

/** The names of the properties that replicate only to the players who interact. */
namespace FluidSpawnerReadout
{
	static const FName IsEnabled( TEXT( "mIsEnabled" ) );
	static const FName SpawnRate( TEXT( "mSpawnRate" ) );
	static const FName MeasuredSpawnRate( TEXT( "mMeasuredSpawnRate" ) );
	static const FName Pressure( TEXT( "mPressure" ) );
}

void AKRBuildableCheatFluidSpawner::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The resource replicates as an ordinary property, unlike the settings and the measured rate,
	// which are registered as conditional ones.
	DOREPLIFETIME( AKRBuildableCheatFluidSpawner, mResourceType );
}

void AKRBuildableCheatFluidSpawner::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), FluidSpawnerReadout::IsEnabled );
	outProps.Emplace( StaticClass(), FluidSpawnerReadout::SpawnRate );
	outProps.Emplace( StaticClass(), FluidSpawnerReadout::MeasuredSpawnRate );
	outProps.Emplace( StaticClass(), FluidSpawnerReadout::Pressure );
}

void AKRBuildableCheatFluidSpawner::BeginPlay()
{
	Super::BeginPlay();
	KRCheatFluid::SetUp( *this, mOutputConnection );
	SetResourceType( mResourceType ); // The network of a placed blueprint is new, and has no fluid yet.
}

void AKRBuildableCheatFluidSpawner::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( mOutputConnection )
	{
		AKRPipeSubsystem::OnBuildableEndPlay( *this, endPlayReason );
	}
}

TArray<UKRPipeConnectionComponent*> AKRBuildableCheatFluidSpawner::GetPipeConnections() { return KRCheatFluid::ListOf( mOutputConnection ); }

void AKRBuildableCheatFluidSpawner::SetEnabled( bool isEnabled )
{
	mIsEnabled = isEnabled;
	mPropertyReplicator.MarkPropertyDirty( FluidSpawnerReadout::IsEnabled );
}

void AKRBuildableCheatFluidSpawner::SetSpawnRate( float spawnRate )
{
	mSpawnRate = spawnRate;
	mPropertyReplicator.MarkPropertyDirty( FluidSpawnerReadout::SpawnRate );
}

void AKRBuildableCheatFluidSpawner::SetPressure( float pressure )
{
	mPressure = pressure;
	mPropertyReplicator.MarkPropertyDirty( FluidSpawnerReadout::Pressure );
}

void AKRBuildableCheatFluidSpawner::SetResourceType( TSubclassOf<UKRItemDescriptor> type )
{
	AKRPipeSubsystem* const Subsystem = AKRPipeSubsystem::Get( GetWorld() );
	if( !HasAuthority() || !Subsystem )
	{
		return;
	}
	// Only a change of type flushes the network. BeginPlay passes the type already set, so it
	// skips the flush and merely names the fluid below.
	if( type.Get() != mResourceType.Get() )
	{
		mResourceType = type;
		FlushNetDormancy();
		if( mOutputConnection )
		{
			Subsystem->FlushPipeNetwork( mOutputConnection->GetPipeNetworkID() );
		}
	}
	// Reached after a flush as well as for an unchanged type whose network carries no fluid or
	// another one. A null type sets nothing. Should the attempt fail, Factory_TickProducing sees
	// the mismatch and adds no fluid.
	if( mResourceType.Get() && mOutputConnection && mOutputConnection->GetFluidDescriptor() != mResourceType )
	{
		Subsystem->TrySetNetworkFluidDescriptor( mOutputConnection->GetPipeNetworkID(), mResourceType );
	}
}

void AKRBuildableCheatFluidSpawner::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	// Set on each tick outside the producing step, so it does not depend on mIsEnabled or on the
	// fluid in the network.
	mFluidBox.AddedPressure = mPressure;
}

void AKRBuildableCheatFluidSpawner::Factory_TickProducing( float dt )
{
	// Without the last comparison, content would be added to a network that carries another fluid
	// or none.
	if( !mIsEnabled || !mResourceType.Get() || !mOutputConnection || mOutputConnection->GetFluidDescriptor() != mResourceType )
	{
		return;
	}
	const float OldContent = mFluidBox.Content;
	const float Capacity = mFluidBox.GetMaxContentWithOverfill();
	// A rate below LeastLimitedRate fills the box at once, overfill included. Otherwise a content
	// of 9 with a rate of 4 and a dt of 0.5 would reach 11, and a capacity of 10 cuts it to 10.
	mFluidBox.Content = mSpawnRate < KRCheatFluid::LeastLimitedRate ? Capacity : FMath::Min( OldContent + mSpawnRate * dt, Capacity );
	// Measures the real gain, which in that case is 1 and not 2, so the readout drops as the box
	// fills up.
	mMeasuredSpawnRate = KRCheatFluid::SmoothRate( mMeasuredSpawnRate, mFluidBox.Content - OldContent, dt );
	mPropertyReplicator.MarkPropertyDirty( FluidSpawnerReadout::MeasuredSpawnRate );
}
