/*
 * Removes fluid from its own fluid box on each producing tick while it is enabled and both content
 * and pressure exceed their minimums. It also keeps a smoothed rate of what was really removed.
 * Each setter marks its property dirty under the name registered in GetConditionalReplicatedProps,
 * so a new property needs its name in both places.
 */
#include "Buildables/KRBuildableCheatFluidSink.h"

#include "Buildables/KRCheatFluid.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCheatFluidSink )

/** The names of the properties that replicate only to the players who interact. */
namespace FluidSinkReadout
{
	// These texts must match the names of the members, because the properties are identified by
	// name.
	static const FName IsEnabled( TEXT( "mIsEnabled" ) );
	static const FName SinkRate( TEXT( "mSinkRate" ) );
	static const FName MeasuredSinkRate( TEXT( "mMeasuredSinkRate" ) );
	static const FName MinimumContent( TEXT( "mMinimumContent" ) );
	static const FName MinimumPressure( TEXT( "mMinimumPressure" ) );
}

void AKRBuildableCheatFluidSink::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), FluidSinkReadout::IsEnabled );
	outProps.Emplace( StaticClass(), FluidSinkReadout::SinkRate );
	outProps.Emplace( StaticClass(), FluidSinkReadout::MeasuredSinkRate );
	outProps.Emplace( StaticClass(), FluidSinkReadout::MinimumContent );
	outProps.Emplace( StaticClass(), FluidSinkReadout::MinimumPressure );
}

void AKRBuildableCheatFluidSink::BeginPlay()
{
	Super::BeginPlay();
	KRCheatFluid::SetUp( *this, mInputConnection );
}

void AKRBuildableCheatFluidSink::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( mInputConnection )
	{
		AKRPipeSubsystem::OnBuildableEndPlay( *this, endPlayReason );
	}
}

TArray<UKRPipeConnectionComponent*> AKRBuildableCheatFluidSink::GetPipeConnections() { return KRCheatFluid::ListOf( mInputConnection ); }

void AKRBuildableCheatFluidSink::SetEnabled( bool isEnabled )
{
	mIsEnabled = isEnabled;
	mPropertyReplicator.MarkPropertyDirty( FluidSinkReadout::IsEnabled );
}

void AKRBuildableCheatFluidSink::SetSinkRate( float sinkRate )
{
	mSinkRate = sinkRate;
	mPropertyReplicator.MarkPropertyDirty( FluidSinkReadout::SinkRate );
}

void AKRBuildableCheatFluidSink::SetMinimumContent( float minimumContent )
{
	mMinimumContent = minimumContent;
	mPropertyReplicator.MarkPropertyDirty( FluidSinkReadout::MinimumContent );
}

void AKRBuildableCheatFluidSink::SetMinimumPressure( float minimumPressure )
{
	mMinimumPressure = minimumPressure;
	mPropertyReplicator.MarkPropertyDirty( FluidSinkReadout::MinimumPressure );
}

void AKRBuildableCheatFluidSink::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	if( !mIsEnabled )
	{
		return;
	}
	const float OldContent = mFluidBox.Content;
	// The minimums decide whether to drain, not how far. With a content of 10, a minimum of 8 and
	// 5 to remove in this tick, 5 remains.
	if( OldContent > mMinimumContent && mFluidBox.Pressure > mMinimumPressure )
	{
		// A rate below LeastLimitedRate means no limit and empties the box in one tick. Otherwise
		// the rate is scaled by dt and the content stops at zero.
		mFluidBox.Content = mSinkRate < KRCheatFluid::LeastLimitedRate ? 0.f : FMath::Max( OldContent - mSinkRate * dt, 0.f );
	}
	// Also runs when nothing was drained, so the difference is then zero and the measured rate can
	// fall.
	mMeasuredSinkRate = KRCheatFluid::SmoothRate( mMeasuredSinkRate, OldContent - mFluidBox.Content, dt );
	mPropertyReplicator.MarkPropertyDirty( FluidSinkReadout::MeasuredSinkRate );
}
