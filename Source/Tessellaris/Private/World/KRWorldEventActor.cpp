/*
 * Holds the state of a world event, which is inactive, active or finished, and carries out what a
 * change brings with it. Triggering, resetting and finishing all go through SetWorldEventState,
 * which accepts changes on the server alone. The server then calls OnRep_WorldEventState itself,
 * and clients reach the same method through replication. That method switches the data layer,
 * calls the hook, broadcasts to listeners and informs the behaviors, in this order.
 */
#include "World/KRWorldEventActor.h"

#include "Components/SceneComponent.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "World/KRWorldEventBehavior.h"
#include "World/KRWorldEventSubsystem.h"
#include "WorldPartition/DataLayer/DataLayerAsset.h"
#include "WorldPartition/DataLayer/DataLayerManager.h"
#include "WorldPartition/DataLayer/DataLayerSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldEventActor )

AKRWorldEventActor::AKRWorldEventActor()
{
	bReplicates = true;
	// Clients receive the state however far they are from the event.
	bAlwaysRelevant = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Static );
}

void AKRWorldEventActor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRWorldEventActor, mState );
}

void AKRWorldEventActor::BeginPlay()
{
	Super::BeginPlay();
	if( AKRWorldEventSubsystem* const Subsystem = AKRWorldEventSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RegisterWorldEventActor( this );
	}
	for( UKRWorldEventBehavior* const Behavior : mWorldEventBehaviors )
	{
		if( IsValid( Behavior ) )
		{
			// The behavior gets its actor first, so that Initialize can already use it.
			Behavior->SetWorldEventActor( this );
			Behavior->Initialize();
		}
	}
	// No change of state has happened yet, so the layer is brought into line with the initial
	// state here.
	SetDataLayerActive( mState != EWorldEventState::Inactive );
	mLastFinishTimestamp = 0.f;
}

void AKRWorldEventActor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( AKRWorldEventSubsystem* const Subsystem = AKRWorldEventSubsystem::Get( GetWorld() ) )
	{
		Subsystem->UnregisterWorldEventActor( this );
	}
}

// Reaching this version is an error: a class whose dependencies are gathered has to override it.
void AKRWorldEventActor::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) { checkNoEntry(); }

bool AKRWorldEventActor::IsFarFromPlayers() const
{
	// Starts at the largest value, so with no pawn in the world the event counts as far from
	// players.
	float Distance = TNumericLimits<float>::Max();
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		if( const APawn* const Pawn = It->IsValid() ? It->Get()->GetPawn() : nullptr )
		{
			Distance = FMath::Min( Distance, static_cast<float>( FVector::Dist( Pawn->GetActorLocation(), GetActorLocation() ) ) );
		}
	}
	// The nearest pawn decides. With a radius of 1000 and pawns at 800 and 5000, the event is not
	// far. A pawn exactly at the radius is not far either.
	return Distance > mEventRadius;
}

// ---------------------------------------------------------------------------------------------------------------------
// Changing the state

bool AKRWorldEventActor::CanTrigger_Implementation() { return mState == EWorldEventState::Inactive; }

bool AKRWorldEventActor::TriggerWorldEvent()
{
	// Tested apart from CanTrigger, since an override of that may leave out the state.
	if( mState != EWorldEventState::Inactive )
	{
		UE_LOG( LogWorldEvent, Warning, TEXT( "AKRWorldEventActor::TriggerWorldEvent - Could not trigger world event \"%s\". World Event is not inactive." ),
			*GetName() );
		return false;
	}
	if( !CanTrigger() )
	{
		UE_LOG( LogWorldEvent, Warning,
			TEXT( "AKRWorldEventActor::TriggerWorldEvent - Could not trigger world event \"%s\". World Event can't be triggered right now." ), *GetName() );
		return false;
	}
	// Can still fail here, for instance on a client or during another change. SetWorldEventState
	// logs the reason in both cases.
	if( !SetWorldEventState( EWorldEventState::Active ) )
	{
		return false;
	}
	UE_LOG( LogWorldEvent, Log, TEXT( "AKRWorldEventActor::TriggerWorldEvent - \"%s\" was triggered." ), *GetName() );
	return true;
}

void AKRWorldEventActor::ResetWorldEvent()
{
	// Works from the active and the finished state. An event that is already inactive is left
	// alone without a message.
	if( SetWorldEventState( EWorldEventState::Inactive ) )
	{
		UE_LOG( LogWorldEvent, Log, TEXT( "AKRWorldEventActor::ResetWorldEvent - \"%s\" was reset." ), *GetName() );
	}
}

void AKRWorldEventActor::FinishWorldEvent()
{
	// An event cannot go from inactive straight to finished.
	if( mState != EWorldEventState::Active )
	{
		UE_LOG(
			LogWorldEvent, Error, TEXT( "AKRWorldEventActor::FinishWorldEvent - Can't finish World Event \"%s\". World Event is not active." ), *GetName() );
	}
	else if( SetWorldEventState( EWorldEventState::Finished ) )
	{
		UE_LOG( LogWorldEvent, Log, TEXT( "AKRWorldEventActor::FinishWorldEvent - \"%s\" was finished." ), *GetName() );
	}
}

bool AKRWorldEventActor::SetWorldEventState( EWorldEventState newState )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogWorldEvent, Error,
			TEXT(
				"AKRWorldEventActor::SetWorldEventState - Can't change state of World Event \"%s\". State changes should only be instigated from the server." ),
			*GetName() );
		return false;
	}
	// Asking for the present state is no error, so it returns quietly, but also without notifying
	// anyone.
	if( mState == newState )
	{
		return false;
	}
	// A hook, listener or behavior may try to change the state while it is being told of a change.
	// Allowing that would tell the remaining listeners of the newer state first and the older one
	// afterwards.
	if( mIsChangingState )
	{
		UE_LOG( LogWorldEvent, Error,
			TEXT(
				"AKRWorldEventActor::SetWorldEventState - Can't change state of World Event \"%s\". Attempting to change World Event state in the middle of another state change." ),
			*GetName() );
		return false;
	}
	// The guard resets the flag when the method returns, after all notifications have run.
	TGuardValue<bool> Guard( mIsChangingState, true );
	mState = newState;
	// Replication does not call this on the server in C++, so the server calls it directly.
	OnRep_WorldEventState();
	return true;
}

void AKRWorldEventActor::OnRep_WorldEventState()
{
	// Finished counts as active here, so the layer stays loaded until the event is reset.
	SetDataLayerActive( mState != EWorldEventState::Inactive );
	switch( mState )
	{
	case EWorldEventState::Finished:
		// Each machine notes its own world time, so the values on server and client can differ.
		mLastFinishTimestamp = static_cast<float>( GetWorld()->GetTimeSeconds() );
		OnWorldEventFinished();
		mOnWorldEventFinished.Broadcast( this );
		break;
	case EWorldEventState::Active:
		OnWorldEventTriggered();
		mOnWorldEventTriggered.Broadcast( this );
		break;
	default:
		OnWorldEventReset();
		mOnWorldEventReset.Broadcast( this );
		break;
	}
	// The behaviors come last, after the actor's own hook and the listeners. Empty entries in the
	// list are skipped.
	for( UKRWorldEventBehavior* const Behavior : mWorldEventBehaviors )
	{
		if( IsValid( Behavior ) )
		{
			Behavior->NotifyStateChanged( mState );
		}
	}
}

void AKRWorldEventActor::SetDataLayerActive( bool active )
{
	// The server decides on the layer's state. Clients also arrive here through
	// OnRep_WorldEventState and return at once, as do events without a layer.
	if( !HasAuthority() || !mDataLayer )
	{
		return;
	}
	if( !mDataLayer->IsRuntime() )
	{
		UE_LOG( LogWorldEvent, Error,
			TEXT( "AKRWorldEventActor::SetDataLayerState - Could not update Data Layer State of World Event \"%s\". Data Layer \"%s\" is not runtime." ),
			*GetName(), *mDataLayer->GetName() );
		return;
	}
	const UDataLayerManager* const Manager = UDataLayerManager::GetDataLayerManager( this );
	// Without a manager the subsystem is not looked up, and the layer stays as it is.
	if( UDataLayerSubsystem* const Subsystem = Manager ? GetWorld()->GetSubsystem<UDataLayerSubsystem>() : nullptr )
	{
		Subsystem->SetDataLayerRuntimeState(
			Manager->GetDataLayerInstanceFromAsset( mDataLayer ), active ? EDataLayerRuntimeState::Activated : EDataLayerRuntimeState::Unloaded );
	}
}

// The three hooks do nothing by default, so a subclass overrides just those it needs.
void AKRWorldEventActor::OnWorldEventTriggered_Implementation() {}
void AKRWorldEventActor::OnWorldEventReset_Implementation() {}
void AKRWorldEventActor::OnWorldEventFinished_Implementation() {}
