/*
 * Runs the building on a fracking core that wakes the core's satellites and so lets their
 * extractors work. Setting the resource links core and activator, and production then counts down
 * a startup delay before it switches the satellites on; stopping or releasing the core switches
 * them off. The first producing tick that finds satellites also surveys the site for the
 * replicated counts and rates. Factory methods may run on a worker thread, so notifications to
 * listeners are passed to the game thread.
 */
#include "Buildables/KRBuildableFrackingActivator.h"

#include "Buildables/KRBuildableFrackingExtractor.h"
#include "KRGameThread.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerInfoComponent.h"
#include "Resources/KRResourceNodeFrackingCore.h"
#include "Resources/KRResourceNodeFrackingSatellite.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableFrackingActivator )

void AKRBuildableFrackingActivator::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableFrackingActivator, mSatelliteNodeCount );
	DOREPLIFETIME( AKRBuildableFrackingActivator, mConnectedExtractorCount );
	DOREPLIFETIME( AKRBuildableFrackingActivator, mDefaultPotentialExtractionPerMinute );
}

void AKRBuildableFrackingActivator::BeginPlay()
{
	Super::BeginPlay();

	// A save that was made while a switch-off was still queued holds active satellites, which would then yield without power.
	if( HasAuthority() && !IsProducing() )
	{
		SwitchSatellitesOff();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The site

void AKRBuildableFrackingActivator::OnExtractableResourceSet()
{
	Super::OnExtractableResourceSet();
	mFrackingCore = Cast<AKRResourceNodeFrackingCore>( mExtractableResource.Get() );
	if( mFrackingCore.IsValid() )
	{
		mFrackingCore->SetActivator( this );
	}
}

void AKRBuildableFrackingActivator::OnExtractableResourceReleased()
{
	Super::OnExtractableResourceReleased();
	// This needs the core and therefore has to come before the pointer is reset.
	SwitchSatellitesOff();
	if( mFrackingCore.IsValid() )
	{
		mFrackingCore->SetActivator( nullptr );
	}
	mFrackingCore.Reset();
}

void AKRBuildableFrackingActivator::SwitchSatellitesOff()
{
	// This posts even on the game thread, so that it comes after any switch-on that is still queued.
	if( mFrackingCore.IsValid() )
	{
		mFrackingCore->Factory_SetSatellitesActive( false );
	}
}

// Needs a valid core, which CanProduce_Implementation demands before production. A core without
// satellites also counts as fully activated.
bool AKRBuildableFrackingActivator::AreAllNodesActivated() const
{
	check( mFrackingCore.IsValid() );
	const auto IsUntouched = []( const AKRResourceNodeFrackingSatellite& satellite ) { return satellite.GetState() == EFrackingSatelliteState::FSS_Untouched; };
	return mFrackingCore->CountSatellites( IsUntouched ) == 0;
}

void AKRBuildableFrackingActivator::Factory_SurveySite( const AKRResourceNodeFrackingCore& core )
{
	mSatelliteNodeCount = core.CountSatellites( []( const AKRResourceNodeFrackingSatellite& ) { return true; } );
	// A count of 0 also means that the survey is still due, so Factory_TickProducing repeats it
	// until satellites are found.
	if( mSatelliteNodeCount > 0 )
	{
		CalculateConnectedExtractorCount();
		CalculateDefaultPotentialExtractionPerMinute();
	}
}

void AKRBuildableFrackingActivator::CalculateConnectedExtractorCount()
{
	const auto HasExtractor = []( const AKRResourceNodeFrackingSatellite& satellite ) { return satellite.GetExtractor() != nullptr; };
	const int32 Count = mFrackingCore.IsValid() ? mFrackingCore->CountSatellites( HasExtractor ) : 0;
	if( Count != mConnectedExtractorCount )
	{
		mConnectedExtractorCount = Count;
		// Replication calls the OnRep function only on clients, so the server calls it itself. The
		// new count is stored first because the broadcast reads it.
		KRGameThread::RunOrPost( this, &AKRBuildableFrackingActivator::OnRep_ConnectedExtractorCount );
	}
}

void AKRBuildableFrackingActivator::OnRep_ConnectedExtractorCount() { ConnectedExtractorCountChangedDelegate.Broadcast( mConnectedExtractorCount ); }

// Adds up what an extractor of the default class would yield on each satellite, whether or not one
// is built there. The class default object does the calculation, so no extractor is spawned.
void AKRBuildableFrackingActivator::CalculateDefaultPotentialExtractionPerMinute()
{
	if( !mDefaultExtractor )
	{
		checkf( mExtractorClass, TEXT( "%s has no mExtractorClass." ), *GetClass()->GetName() );
		mDefaultExtractor = mExtractorClass.GetDefaultObject();
	}

	TArray<AKRResourceNodeFrackingSatellite*> Satellites;
	mFrackingCore->GetSatellites( Satellites );
	float Sum = 0.f;
	for( const AKRResourceNodeFrackingSatellite* const Satellite : Satellites )
	{
		Sum += mDefaultExtractor->CalcExtractionPerMinuteOn( *Satellite );
	}
	mDefaultPotentialExtractionPerMinute = Sum;
}

// ---------------------------------------------------------------------------------------------------------------------
// Production

bool AKRBuildableFrackingActivator::CanProduce_Implementation() const { return Super::CanProduce_Implementation() && mFrackingCore.IsValid(); }

void AKRBuildableFrackingActivator::Factory_StartProducing()
{
	Super::Factory_StartProducing();
	// Once set, the flag stays set through later stops, so the delay is served only once. A site
	// whose satellites have all been touched before skips it entirely.
	mSatelliteActivationComplete = mSatelliteActivationComplete || AreAllNodesActivated();

	// A delay that was interrupted goes on where it stopped.
	if( !mSatelliteActivationComplete && mActivationStartupTimer == 0.f )
	{
		mActivationStartupTimer = mActivationStartupTime;
	}
}

void AKRBuildableFrackingActivator::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	AKRResourceNodeFrackingCore* const Core = mFrackingCore.Get();
	if( !Core )
	{
		return;
	}
	if( mSatelliteNodeCount == 0 )
	{
		Factory_SurveySite( *Core );
	}
	if( !mSatelliteActivationComplete )
	{
		mActivationStartupTimer -= dt;
		mSatelliteActivationComplete = mActivationStartupTimer <= 0.f;
	}
	if( mSatelliteActivationComplete )
	{
		// Repeated on every tick after the delay, so the satellites come back on after a stop
		// without any extra state.
		Core->Factory_SetSatellitesActive( true );
	}
}

void AKRBuildableFrackingActivator::Factory_StopProducing()
{
	Super::Factory_StopProducing();
	SwitchSatellitesOff();
}

// Makes a new potential current at once instead of waiting for a production cycle. An idle
// building also gets its consumption target renewed here.
void AKRBuildableFrackingActivator::SetPendingPotential( float newPendingPotential )
{
	Super::SetPendingPotential( newPendingPotential );
	if( !FMath::IsNearlyEqual( mPendingPotential, mCurrentPotential, UE_SMALL_NUMBER ) )
	{
		SetCurrentPotential( mPendingPotential );
		RecalculateProducingPowerConsumption();
		if( mPowerInfo && !IsProducing() )
		{
			mPowerInfo->SetTargetConsumption( GetIdlePowerConsumption() );
		}
	}
}

void AKRBuildableFrackingActivator::OnRep_CurrentPotential()
{
	Super::OnRep_CurrentPotential();
	CurrentPotentialChangedDelegate.Broadcast( mCurrentPotential );
}
