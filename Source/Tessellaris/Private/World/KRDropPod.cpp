/*
 * Runs a drop pod that a player opens for items, for power or for free, and that then holds a
 * reward in its inventory. Using the pod only opens its widget; OpenDropPod does the opening, with
 * authority, and the removal of the reward marks the pod as looted and reports it. Players
 * registered as interacting decide which connections the conditional properties are relevant for.
 * When the pod gains significance it starts its effects and, with authority, spawns its debris and
 * restores cached wires; when it loses significance it stops the effects and caches the wires
 * anew.
 */
#include "World/KRDropPod.h"

#include "Algo/Count.h"
#include "Buildables/KRBuildableWire.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRGameplayEventTags.h"
#include "KRLogCategories.h"
#include "Map/KRScannableSubsystem.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Rendering/KROutlineComponent.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"
#include "World/KRCrashSiteDebris.h"
#include "World/KRNearbyEffects.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDropPod )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDropPodSettings )

AKRDropPod::AKRDropPod()
{
	PrimaryActorTick.bCanEverTick = false;
	PrimaryActorTick.bStartWithTickEnabled = false;
	bReplicates = true;

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	mPowerInfoComponent = CreateDefaultSubobject<UKRPowerInfoComponent>( TEXT( "PowerInfo2" ) );
	mPowerConnectionComponent = CreateDefaultSubobject<UKRPowerConnectionComponent>( TEXT( "PowerConnection2" ) );
	mPowerConnectionComponent->SetupAttachment( RootComponent );
	mInventoryComponent = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "Inventory2" ) );
	// One slot is enough, as the pod holds nothing but the single reward item.
	mInventoryComponent->SetDefaultSize( 1 );
}

void AKRDropPod::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDropPod, mHasBeenOpened );
	FDoRepLifetimeParams Pushed;
	Pushed.bIsPushBased = true;
	// Push-based properties are compared only after they have been marked dirty, which saves work
	// for a pod that seldom changes.
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRDropPod, mPropertyReplicator, Pushed );
}

void AKRDropPod::BeginPlay()
{
	constexpr float SecondsUntilDismantledPodIsGone = 0.1f;
	Super::BeginPlay();
	mPowerInfoComponent->SetReplicationRelevancyOwner( this );
	mInventoryComponent->SetReplicationRelevancyOwner( this );
	mInventoryComponent->OnItemRemovedDelegate.AddUniqueDynamic( this, &AKRDropPod::OnInventoryItemRemoved );
	SetupPower();
	UKRBlueprintFunctionLibrary::ApplyDefaultColorPrimitiveData( this );
	if( mIsDismantled )
	{
		// The pod still goes through the rest of BeginPlay and vanishes shortly after. The value
		// must stay above 0, because a life span of 0 means that the actor does not expire.
		SetLifeSpan( SecondsUntilDismantledPodIsGone );
	}
	if( mHasBeenLooted )
	{
		// If the pod was looted before play began, no removal from the inventory will report it,
		// so the scannable subsystem is told here.
		ReportLooted();
	}
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRDropPod::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
}

void AKRDropPod::SetupPower()
{
	const bool NeedsPower = mUnlockCost.CostType == EKRDropPodUnlockCostType::Power;
	if( HasAuthority() )
	{
		// On a client, a new circuit of the connection would reset the figures that the power info has received.
		mPowerConnectionComponent->SetPowerInfo( mPowerInfoComponent );
	}
	// Runs on clients too, so that the connection is shown only on pods that are opened with
	// power.
	mPowerConnectionComponent->SetIsHidden( !NeedsPower );
	if( NeedsPower )
	{
		// Maximum and target are the same, so the pod asks for its full consumption from the start
		// and not just when somebody opens it.
		mPowerInfoComponent->SetMaximumTargetConsumption( mUnlockCost.PowerConsumption );
		mPowerInfoComponent->SetTargetConsumption( mUnlockCost.PowerConsumption );
	}
}

bool AKRDropPod::GetHasPower() const { return mPowerInfoComponent->HasPower(); }

// ---------------------------------------------------------------------------------------------------------------------
// Opening and looting

bool AKRDropPod::CanPlayerOpen( AKRCharacterPlayer* player ) const
{
	if( !IsValid( player ) || mHasBeenOpened )
	{
		return false;
	}
	const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	// The cheat is checked before the cost, so it also opens a pod that lacks power.
	if( GameState && GameState->GetCheatNoCost() )
	{
		return true;
	}
	switch( mUnlockCost.CostType )
	{
	case EKRDropPodUnlockCostType::Item:
		return player->GetInventory() && player->GetInventory()->HasItems( mUnlockCost.ItemCost.ItemClass, mUnlockCost.ItemCost.Amount );
	case EKRDropPodUnlockCostType::Power: return GetHasPower();
	// Any other cost type means that the pod opens for free.
	default: return true;
	}
}

bool AKRDropPod::OpenDropPod( AKRCharacterPlayer* player )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogGame, Warning, TEXT( "KRDropPod::OpenDropPod called on non-authority side for DropPod '%s'" ), *GetFullName() );
		return false;
	}
	// CanPlayerOpen would turn down an opened pod as well. The separate check gives the log the
	// exact reason.
	if( mHasBeenOpened )
	{
		UE_LOG( LogGame, Warning, TEXT( "KRDropPod::OpenDropPod called for already opened DropPod '%s'" ), *GetFullName() );
		return false;
	}
	if( !CanPlayerOpen( player ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "KRDropPod::OpenDropPod called when the player did not meet the requirements to open the drop pod for DropPod '%s'" ),
			*GetFullName() );
		return false;
	}
	ConsumeOpenCost( player );
	// The reward goes in before the pod counts as opened. An opened pod with an empty inventory is
	// taken for a looted one in PostLoadGame, and listeners to the broadcast can already find the
	// item.
	mInventoryComponent->AddStack( FInventoryStack( 1, mUnlockRewardClass.Get() ), false );
	mHasBeenOpened = true;
	mOnDropPodOpened.Broadcast();
	// Asks for an early network update, so that clients do not wait for the next regular one to
	// see the pod opened.
	ForceNetUpdate();
	return true;
}

void AKRDropPod::ConsumeOpenCost( AKRCharacterPlayer* player ) const
{
	// Only items are taken away. Power is a condition for opening and nothing is deducted for it
	// here.
	if( mUnlockCost.CostType == EKRDropPodUnlockCostType::Item && player && player->GetInventory() )
	{
		player->GetInventory()->Remove( mUnlockCost.ItemCost.ItemClass, mUnlockCost.ItemCost.Amount );
	}
}

void AKRDropPod::OnInventoryItemRemoved( TSubclassOf<UKRItemDescriptor> itemClass, int32 numRemoved, UKRInventoryComponent* targetInventory )
{
	// Only the first removal counts. Later ones must not raise the statistics or dispatch the
	// event again.
	if( mHasBeenLooted )
	{
		return;
	}
	// Statistics and event need a player who received the item. If it went elsewhere, the pod is
	// still reported as looted below.
	if( AKRPlayerState* const Player = itemClass && targetInventory ? targetInventory->GetOwningPlayerState() : nullptr )
	{
		AKRStatisticsSubsystem* const Statistics = HasAuthority() ? AKRStatisticsSubsystem::Get( GetWorld() ) : nullptr;
		if( Statistics )
		{
			Statistics->Stat_ItemsPickedUp( itemClass, Player, numRemoved );
		}
		// The amount is 1 whatever numRemoved is, since a pod is one collected drive. The
		// statistics above get the real number.
		KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::HardDriveCollected, Player->GetPlayerController(), 1 );
	}
	ReportLooted();
}

void AKRDropPod::ReportLooted()
{
	// Set even without a subsystem, because OnInventoryItemRemoved relies on the flag to ignore
	// later removals.
	mHasBeenLooted = true;
	if( AKRScannableSubsystem* const Subsystem = AKRScannableSubsystem::Get( GetWorld() ) )
	{
		Subsystem->OnDropPodLooted( this );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Use

void AKRDropPod::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// The pod can be used in any state, even when it is opened or the cost cannot be paid. The
	// cost matters only in OpenDropPod.
	out_useState.SetUseState( UKRUseState_Valid::StaticClass() );
}

void AKRDropPod::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	check( byCharacter );
	if( AKRHUD* const HUD = AKRHUD::GetOfLocalPawn( *byCharacter ); HUD && !mInteractWidgetClass.IsNull() && !mIsDismantled )
	{
		// The widget class is a soft reference and is loaded on the spot, so the first use may
		// take a moment.
		HUD->OpenInteractUI( mInteractWidgetClass.LoadSynchronous(), this );
	}
}

void AKRDropPod::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( byCharacter && byCharacter->IsLocallyControlled() && byCharacter->GetOutline() )
	{
		byCharacter->GetOutline()->ShowOutline( this, EOutlineColor::OC_USABLE, true, false );
	}
}

void AKRDropPod::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// Local control is not asked for, unlike at the start, so the outline also goes if control was
	// lost while the player looked at the pod.
	if( byCharacter && byCharacter->GetOutline() )
	{
		byCharacter->GetOutline()->HideOutline( this );
	}
}

FText AKRDropPod::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	return FText::Format( LOCTABLE( "General_UI", "World/DropPod/LookAtDescription/Open/Pattern" ), KRUseKey::GetName( byCharacter ) );
}

void AKRDropPod::RegisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	if( player )
	{
		mInteractingPlayers.AddUnique( player );
		// The new player changes the answer of IsPropertyRelevantForConnection, so cached answers
		// must be dropped.
		mPropertyReplicator.InvalidateRelevantPropertiesCache();
	}
}

void AKRDropPod::UnregisterInteractingPlayer_Implementation( AKRCharacterPlayer* player )
{
	// Remove returns how many entries went. If the player was not registered, the cached answers
	// still hold.
	if( mInteractingPlayers.Remove( player ) > 0 )
	{
		mPropertyReplicator.InvalidateRelevantPropertiesCache();
	}
}

int32 AKRDropPod::GetNumInteractingPlayers() const
{
	// Dead or destroyed characters may still be in the list and are left out, so the result can be
	// smaller than the list.
	return Algo::CountIf( mInteractingPlayers, []( const AKRCharacterPlayer* player ) { return IsValid( player ) && player->IsAliveAndWell(); } );
}

bool AKRDropPod::IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const
{
	const APlayerController* const Controller = connection ? connection->PlayerController : nullptr;
	AKRCharacterPlayer* const Player = Controller ? Cast<AKRCharacterPlayer>( Controller->GetPawn() ) : nullptr;
	// The answer is the same for each property. It is no while the controller has no pawn or
	// possesses something other than a player character, such as a vehicle.
	return Player && mInteractingPlayers.Contains( Player );
}

// ---------------------------------------------------------------------------------------------------------------------
// Significance and saves

void AKRDropPod::GainedSignificance_Implementation()
{
	KRNearbyEffects::Start( *this );
	if( HasAuthority() )
	{
		// Debris waits until the pod first matters to somebody and is then spawned once. If no
		// crash site was available, the flag stays false and the next gain of significance tries
		// again.
		if( !mSpawnedDebris )
		{
			SpawnDebrisAroundDropPod();
		}
		ReconnectCachedWires();
	}
}

void AKRDropPod::LostSignificance_Implementation()
{
	KRNearbyEffects::Stop( *this );
	if( HasAuthority() )
	{
		CacheAndDisconnectWires();
	}
}

void AKRDropPod::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	ReconnectCachedWires();
	// Looted is derived from the saved state: the reward was put in on opening, so an empty
	// inventory means that it has been taken.
	if( mHasBeenOpened && mInventoryComponent->GetFirstIndexWithItem() == INDEX_NONE )
	{
		mHasBeenLooted = true;
	}
	// A save does not store the owner of an actor.
	for( AKRItemPickup_Spawnable* const Pickup : mSpawnedPickups )
	{
		if( IsValid( Pickup ) )
		{
			Pickup->SetOwner( this );
		}
	}
}

void AKRDropPod::CacheAndDisconnectWires()
{
	// The list is built anew from the wires the connection has now, each with the connection at
	// its far end, which ReconnectCachedWires needs to restore the link.
	mCachedConnectedWires.Empty();
	for( AKRBuildableWire* const Wire : mPowerConnectionComponent->GetWires() )
	{
		if( IsValid( Wire ) )
		{
			mCachedConnectedWires.Add( { Wire, Wire->GetOppositeConnection( mPowerConnectionComponent ) } );
		}
	}
}

void AKRDropPod::ReconnectCachedWires()
{
	for( const FKRCachedConnectedWire& Cached : mCachedConnectedWires )
	{
		AKRBuildableWire* const Wire = Cached.mConnectedWire;
		UKRCircuitConnectionComponent* const Other = Cached.mOtherConnection;
		// Either end may have been destroyed since the wire was cached. Such an entry is dropped
		// with the rest of the list.
		if( !IsValid( Wire ) || !IsValid( Other ) )
		{
			continue;
		}
		// Connecting a wire again would swap its ends if it was drawn towards the pod.
		const bool IsConnected = Wire->GetOppositeConnection( Other ) == mPowerConnectionComponent
			&& Wire->GetOppositeConnection( mPowerConnectionComponent ) == Other;
		if( !IsConnected )
		{
			Wire->Connect( mPowerConnectionComponent, Other );
		}
	}
	// A second call finds nothing to do, so both loading and gaining significance may call this.
	mCachedConnectedWires.Empty();
}
