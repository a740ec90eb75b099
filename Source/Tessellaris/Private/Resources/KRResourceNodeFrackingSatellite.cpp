/*
 * Switches a satellite on and off and passes changes of activity and occupation to the extractor,
 * the core and the activator. An activation request travels from Factory_SetActive through
 * KRGameThread to SetActive, which stores the state and calls OnRep_State. That function compares
 * it with mPreviousState to recognize the first activation. Occupation goes through the base
 * class, whose setter calls the overridden OnRep_IsOccupied. Registration with the core happens in
 * BeginPlay, and a satellite without a core logs an error but keeps working.
 */
#include "Resources/KRResourceNodeFrackingSatellite.h"

#include "Buildables/KRBuildableFrackingActivator.h"
#include "Buildables/KRBuildableFrackingExtractor.h"
#include "KRGameThread.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRResourceNodeFrackingCore.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceNodeFrackingSatellite )

AKRResourceNodeFrackingSatellite::AKRResourceNodeFrackingSatellite()
{
	mResourceNodeType = EResourceNodeType::FrackingSatellite;
	// The highlight starts switched off, because a satellite is worth marking only once it is
	// active and free.
	mDoSpawnParticle = false;
	mCanPlacePortableMiner = false;
}

void AKRResourceNodeFrackingSatellite::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRResourceNodeFrackingSatellite, mState );
}

void AKRResourceNodeFrackingSatellite::OnConstruction( const FTransform& transform )
{
	Super::OnConstruction( transform );
	// The result is not needed. The call is made for its log message, so a missing core shows up
	// as soon as the actor is constructed.
	GetCoreOrLog();
}

void AKRResourceNodeFrackingSatellite::BeginPlay()
{
	Super::BeginPlay();
	// OnRep_State ignores changes before play begins, so the starting point is taken here. A
	// satellite that starts out active is therefore not announced as activated for the first time.
	mPreviousState = mState;
	if( AKRResourceNodeFrackingCore* const Core = GetCoreOrLog() )
	{
		Core->RegisterSatellite( this );
	}
}

AKRResourceNodeFrackingCore* AKRResourceNodeFrackingSatellite::GetCore() const { return IsValid( mCore ) ? mCore.Get() : nullptr; }

AKRResourceNodeFrackingCore* AKRResourceNodeFrackingSatellite::GetCoreOrLog() const
{
	AKRResourceNodeFrackingCore* const Core = GetCore();
	UE_CLOG( !Core, LogTemp, Error, TEXT( "Fracking satellite %s has no core" ), *GetName() );
	return Core;
}

// ---------------------------------------------------------------------------------------------------------------------
// Activation

void AKRResourceNodeFrackingSatellite::Factory_SetActive( bool active )
{
	// A producing activator asks again in every tick, so a queued switch-off cannot leave the satellite off for good. It asks only once to switch off,
	// so that request is always posted: a switch-on may still be queued.
	if( !active || !IsActive() )
	{
		KRGameThread::Post( this, [ active ]( AKRResourceNodeFrackingSatellite& self ) { self.SetActive( active ); } );
	}
}

void AKRResourceNodeFrackingSatellite::SetActive( bool active )
{
	// Switching off an untouched satellite changes nothing, so it stays untouched and its first
	// activation is still recognized later.
	if( active != IsActive() )
	{
		mState = active ? EFrackingSatelliteState::FSS_Active : EFrackingSatelliteState::FSS_Inactive;
		FlushNetDormancy();
		OnRep_State();
	}
}

void AKRResourceNodeFrackingSatellite::OnRep_State()
{
	if( HasActorBegunPlay() )
	{
		// Going from untouched to active counts as the first time, and going from inactive to
		// active does not. The previous state must be updated after this call, or the comparison
		// would see the new state twice.
		OnStateChanged_Native( mState, mPreviousState == EFrackingSatelliteState::FSS_Untouched && IsActive() );
		mPreviousState = mState;
	}
}

void AKRResourceNodeFrackingSatellite::OnStateChanged_Native( EFrackingSatelliteState state, bool isFirstTimeActivated )
{
	OnStateChanged( state, isFirstTimeActivated );
	if( AKRBuildableFrackingExtractor* const Extractor = GetExtractor() )
	{
		// The extractor hears of the change after the satellite's own event has run. A satellite
		// without an extractor skips this step.
		Extractor->OnNodeStateChanged_Native( state );
	}
	UpdateHighlight();
}

void AKRResourceNodeFrackingSatellite::UpdateHighlight()
{
	// Both conditions are read afresh, so the order in which activation and occupation change does
	// not matter.
	mDoSpawnParticle = IsActive() && !IsOccupied();
	UpdateHighlightParticleSystem();
}

// ---------------------------------------------------------------------------------------------------------------------
// Occupation

void AKRResourceNodeFrackingSatellite::SetIsOccupied( bool occupied )
{
	Super::SetIsOccupied( occupied );
	if( !occupied )
	{
		// The extractor is dropped even if the satellite was already free, because this does not
		// depend on the base class finding a change.
		SetExtractor( nullptr );
	}
}

void AKRResourceNodeFrackingSatellite::OnRep_IsOccupied()
{
	// The base class clears the flag only where a highlight exists, and a dedicated server has none.
	if( IsOccupied() )
	{
		UpdateHighlight();
	}
	Super::OnRep_IsOccupied();
	if( AKRResourceNodeFrackingCore* const Core = GetCore() )
	{
		// The server reaches this through SetIsOccupied and clients through replication, so the
		// core is told on both.
		Core->OnSatelliteIsOccupiedChanged( this );
	}
}

AKRBuildableFrackingExtractor* AKRResourceNodeFrackingSatellite::GetExtractor() const { return mExtractor.Get(); }

void AKRResourceNodeFrackingSatellite::SetExtractor( AKRBuildableFrackingExtractor* extractor )
{
	// The extractor is stored before the activator is told, so the activator finds the new value
	// if it looks. Clearing it with null sends the same notice.
	mExtractor = extractor;
	const AKRResourceNodeFrackingCore* const Core = GetCoreOrLog();
	if( AKRBuildableFrackingActivator* const Activator = Core ? Core->GetActivator() : nullptr )
	{
		Activator->OnExtractorSet();
	}
}
