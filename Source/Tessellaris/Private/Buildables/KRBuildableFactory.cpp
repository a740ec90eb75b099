/*
 * Sets up a production building, takes it through begin play, loading and end of play, and
 * declares what it replicates. The constructor finds out once which hooks content answers, and the
 * tick and effect code reads those flags later. Replication takes two routes: a few push-based
 * states that do not depend on interacting players, and the readouts in mPropertyReplicator, which
 * go to connections whose player is interacting with the building. The OnRep functions turn
 * arriving values into broadcasts, and several setters call them too, so listeners on the server
 * hear the same changes.
 */
#include "Buildables/KRBuildableFactory.h"

#include "AkComponent.h"
#include "Buildables/KRFactoryReadouts.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/NetConnection.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/KRFactoryHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameThread.h"
#include "Net/UnrealNetwork.h"
#include "NiagaraComponent.h"
#include "NiagaraSystem.h"
#include "Power/KRPowerInfoComponent.h"
#include "Resources/KRResourceSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableFactory )

/** Saves up to this version do not say whether the productivity monitor runs. */
static constexpr int32 LastSaveVersionWithoutProductivityMonitor = 34;

/** Longer than any minimum time, so that a new or loaded building may start at once. */
static constexpr float FactoryTimeOfNoRecentChange = 3.4e38f;

/** Differs from both values of a state, so that the first tick broadcasts either of them. */
static constexpr uint8 FactoryStateToBroadcast = 2;

AKRBuildableFactory::AKRBuildableFactory( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	// The names are static, so they are built once for all buildings. Callers use the flags to
	// skip a hook that content does not answer, or to go straight to its native implementation.
	// The compiler does not check these strings against the functions, so a rename has to be made
	// here as well.
	static const FName StartProducingName( TEXT( "Factory_ReceiveStartProducing" ) );
	static const FName TickProducingName( TEXT( "Factory_ReceiveTickProducing" ) );
	static const FName StopProducingName( TEXT( "Factory_ReceiveStopProducing" ) );
	static const FName UpdateEffectsName( TEXT( "ReceiveUpdateEffects" ) );
	static const FName CanProduceName( TEXT( "CanProduce" ) );
	static const FName HasPowerChangedName( TEXT( "OnHasPowerChanged" ) );
	static const FName IsProducingChangedName( TEXT( "OnIsProducingChanged" ) );
	static const FName CollectInputName( TEXT( "Factory_CollectInput" ) );
	static const FName PullPipeInputName( TEXT( "Factory_PullPipeInput" ) );
	static const FName PushPipeOutputName( TEXT( "Factory_PushPipeOutput" ) );
	mHasScriptStartProducing = IsAnsweredByContent( StartProducingName );
	mHasScriptTickProducing = IsAnsweredByContent( TickProducingName );
	mHasScriptStopProducing = IsAnsweredByContent( StopProducingName );
	mHasScriptUpdateEffects = IsAnsweredByContent( UpdateEffectsName );
	mHasScriptCanProduce = IsAnsweredByContent( CanProduceName );
	mHasScriptHasPowerChanged = IsAnsweredByContent( HasPowerChangedName );
	mHasScriptIsProducingChanged = IsAnsweredByContent( IsProducingChangedName );
	mHasScriptCollectInput = IsAnsweredByContent( CollectInputName );
	mHasScriptPullPipeInput = IsAnsweredByContent( PullPipeInputName );
	mHasScriptPushPipeOutput = IsAnsweredByContent( PushPipeOutputName );

	mFactoryTickFunction.bCanEverTick = true;
	// In this class the actor tick serves ReceiveUpdateEffects, so a building whose content does
	// not answer that hook gets no actor tick. Production runs on mFactoryTickFunction and does
	// not depend on this.
	PrimaryActorTick.bCanEverTick = mHasScriptUpdateEffects;
	PrimaryActorTick.bStartWithTickEnabled = true;
	NetDormancy = DORM_Awake;
	mHologramClass = AKRFactoryHologram::StaticClass();

	mInventoryPotential = CreateDefaultSubobject<UKRInventoryComponent>( PotentialInventoryName );
	mInventoryPotential->SetDefaultSize( 3 );
	mInventoryPotential->SetCanBeRearranged( false );
	mPowerInfo = CreateDefaultSubobject<UKRPowerInfoComponent>( TEXT( "PowerInfo" ) );
}

// The stack size, the potential inventory and the mesh list are ready before the parent begins
// play. Power and the overclocking flags come after it, and only on the server.
void AKRBuildableFactory::BeginPlay()
{
	mCachedFluidStackSize = GetDefault<UKRResourceSettings>()->GetStackSizeFromEnum( mFluidStackSizeDefault );
	PreparePotentialInventory();
	if( mPowerInfo )
	{
		mPowerInfo->SetReplicationRelevancyOwner( this );
	}
	for( USkeletalMeshComponent* const Mesh : TInlineComponentArray<USkeletalMeshComponent*>( this ) )
	{
		// AddUnique matters because a building can begin play more than once, and the list is not
		// emptied in between.
		mCachedSkeletalMeshes.AddUnique( Mesh );
	}
	if( mAddToSignificanceManager )
	{
		UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	}

	Super::BeginPlay();

	if( HasAuthority() )
	{
		InitializePower();
		LayOutPotentialInventory();
		// Adding the dt of a tick to a float this large leaves it unchanged, so it neither
		// overflows nor drops below a minimum time until the next start or stop sets it to 0.
		mTimeSinceStartStopProducing = FactoryTimeOfNoRecentChange;
		// A potential of exactly 1 is not overclocked, and a boost counts only above the base
		// value. The flags are written directly here; the setters would also post flushes and
		// effect updates.
		mIsOverclocked = mCurrentPotential > 1.f;
		mIsAlienOverclocked = mCurrentProductionBoost > mBaseProductionBoost;
	}
	// Needs the mesh list filled above. It runs on clients too, so that a building that is already
	// producing appears in motion.
	SetMeshAnimationsPaused( !IsProducing() );

	// The meshes show these states from now on. A client may receive the end of one together with the building, before the first tick.
	// A building begins play again when its level is shown again, and must then still tell the end of a state that it broadcast before.
	mLastBroadcastHasPower = mHasPower ? FactoryStateToBroadcast : mLastBroadcastHasPower;
	// A producing building stores 2, so the next comparison differs whether mIsProducing is then 1
	// or 0. With a remembered 0, a stop that arrived before the first tick would compare equal,
	// and the meshes would run on.
	mLastBroadcastIsProducing = mIsProducing ? FactoryStateToBroadcast : mLastBroadcastIsProducing;
}

void AKRBuildableFactory::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( mAddToSignificanceManager )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	// The effects belong to the world, and would outlive a building that is destroyed without being dismantled.
	if( mAlienOverclockingEffectsActive && endPlayReason == EEndPlayReason::Destroyed )
	{
		// Once Dismantle_Implementation has stopped the effects, the flag tested above is false
		// and this is passed over.
		StopAlienOverclockingEffects();
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildableFactory::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// A save of version 34 still takes this path, while one of version 35 keeps the monitor state
	// it was loaded with. Turning the monitor on here starts it with a full reading.
	if( saveVersion <= LastSaveVersionWithoutProductivityMonitor )
	{
		SetProductivityMonitorEnabled( mIsProducing );
	}
}

bool AKRBuildableFactory::ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const
{
	// Guidelines appear for a hologram of this building's own class or of a class derived from it,
	// but not for one of a parent class. An invalid hologram gives a null class and so false.
	const UClass* const BuildClass = IsValid( hologram ) ? hologram->GetBuildClass().Get() : nullptr;
	return BuildClass && BuildClass->IsChildOf( GetClass() );
}

TArray<UKRFactoryConnectionComponent*> AKRBuildableFactory::GetConnectionComponents() const
{
	TArray<UKRFactoryConnectionComponent*> Connections;
	GetComponents( Connections );
	return Connections;
}

void AKRBuildableFactory::ScheduleTaskOnMainThread( FSimpleDelegate task )
{
	// The lambda owns the delegate, so it outlives this call until the task runs. An unbound
	// delegate does nothing.
	KRGameThread::Post( this, [ Task = MoveTemp( task ) ]( AKRBuildableFactory& ) { Task.ExecuteIfBound(); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Replication

void AKRBuildableFactory::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );

	// A push-based property is considered for sending once it is marked dirty. Code that writes
	// one of these fields must therefore mark it as well, as the setters do, or clients may keep
	// the old value.
	FDoRepLifetimeParams Pushed;
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableFactory, mPropertyReplicator, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableFactory, mIsProductionPaused, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableFactory, mIsProducing, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableFactory, mHasPower, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableFactory, mIsOverclocked, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableFactory, mIsAlienOverclocked, Pushed );
}

void AKRBuildableFactory::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	// Pairs each readout with the name of the function that handles its arrival. StaticClass()
	// names this class even when the building is of a subclass.
	UClass* const Class = StaticClass();
	outProps.Emplace( Class, FactoryReadout::CurrentPotential, TEXT( "OnRep_CurrentPotential" ) );
	outProps.Emplace( Class, FactoryReadout::PendingPotential, TEXT( "OnRep_PendingPotential" ) );
	outProps.Emplace( Class, FactoryReadout::CurrentProductivity, TEXT( "OnRep_CurrentProductivity" ) );
	outProps.Emplace( Class, FactoryReadout::CurrentProductionBoost, TEXT( "OnRep_CurrentProductionBoost" ) );
	outProps.Emplace( Class, FactoryReadout::PendingProductionBoost, TEXT( "OnRep_PendingProductionBoost" ) );
}

bool AKRBuildableFactory::IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const
{
	// Goes from the connection to its controller and on to the pawn; if one is missing, or the
	// pawn is not a player character, the answer is false. The property itself is not looked at,
	// so the readouts are relevant together or not at all.
	const APlayerController* const Controller = connection ? connection->PlayerController : nullptr;
	AKRCharacterPlayer* const Player = Controller ? Cast<AKRCharacterPlayer>( Controller->GetPawn() ) : nullptr;
	return Player && mInteractingPlayers.Contains( Player );
}

void AKRBuildableFactory::RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	Super::RegisterInteractingPlayer_Implementation( player );
	// Relevance depends on mInteractingPlayers, so a cached answer is out of date as soon as a
	// player is added or removed.
	mPropertyReplicator.InvalidateRelevantPropertiesCache();
}

void AKRBuildableFactory::UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	Super::UnregisterInteractingPlayer_Implementation( player );
	mPropertyReplicator.InvalidateRelevantPropertiesCache();
}

void AKRBuildableFactory::PostFlushIfDormant()
{
	// Awake buildings send their changes anyway and need no flush. The flush is posted because the
	// setters that call this run in the factory tick, which need not be on the game thread.
	if( NetDormancy >= DORM_DormantAll )
	{
		KRGameThread::Post( this, &AActor::FlushNetDormancy );
	}
}

void AKRBuildableFactory::OnRep_CurrentPotential()
{
	// SetCurrentPotential also leads here on the server, even when the value stayed the same, so
	// listeners must accept a repeated value.
	OnCurrentPotentialChanged( mCurrentPotential );
	mOnCurrentPotentialChangedNative.Broadcast( mCurrentPotential );
}

void AKRBuildableFactory::OnRep_IsProductionPaused() { mOnHasStandbyChanged.Broadcast( mIsProductionPaused ); }

void AKRBuildableFactory::OnRep_CurrentProductionBoost() { OnCurrentProductionBoostChanged( mCurrentProductionBoost ); }

void AKRBuildableFactory::OnRep_PendingPotential() { mOnPendingPotentialChanged.Broadcast( mPendingPotential ); }

void AKRBuildableFactory::OnRep_PendingProductionBoost() { mOnPendingProductionBoostChanged.Broadcast( mPendingProductionBoost ); }

void AKRBuildableFactory::OnRep_CurrentProductivity() { mOnCurrentProductivityChanged.Broadcast( GetProductivity() ); }

// This flag and mIsProducing may reach a client in either order. A change of either one checks the
// whole condition again, so the later arrival starts the effects.
void AKRBuildableFactory::OnRep_IsAlienOverclocked() { UpdateAlienOverclockingEffects(); }
