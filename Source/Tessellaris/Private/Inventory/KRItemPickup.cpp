/*
 * Holds a stack of items in the world that players can take, at once or after a collecting time,
 * and that can come back after a number of game days. A use ends in the character's PickUpItem(),
 * directly or through the collect timer, and PickUpByCharacter() hands out what fits. The rest
 * stays in mPickupItems, the state that nearly everything here reads. Code that changes it must
 * also refresh the radiation emitter, the visuals and the clients. Taking or clearing the items
 * notes the day in mUpdatedOnDayNr, from which Grow() counts until it refills the stack.
 */
#include "Inventory/KRItemPickup.h"

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemRegrowSubsystem.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRTelemetryEvent.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Particles/ParticleSystemComponent.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Save/KRCustomVersions.h"
#include "TimerManager.h"
#include "World/KRRadioactivitySubsystem.h"
#include "World/KRTimeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRItemPickup )

void AKRItemPickup::Serialize( FArchive& ar )
{
	// The version is registered before the properties are serialized, so that code running within
	// Super::Serialize() can ask the archive for it.
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	Super::Serialize( ar );
}

void AKRItemPickup::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		// The emitter is set up from the stack that the actor starts with, which may come from the
		// level or from a save.
		UpdateRadioactivity();
		if( CanEverRespawn() )
		{
			RegisterToRegrowSystem();
		}
	}
	// Unlike the steps above, this does not depend on authority, because particles and sound are
	// handled on each machine.
	if( bShouldAddToSignificanceManager )
	{
		UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	}
}

void AKRItemPickup::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Each removal searches the whole list, which is wasted when the subsystem ends with the world.
	if( HasAuthority() && CanEverRespawn() && !GetWorld()->bIsTearingDown )
	{
		if( AKRItemRegrowSubsystem* const Regrowth = AKRItemRegrowSubsystem::Get( GetWorld() ) )
		{
			Regrowth->RemovePickup( this );
		}
	}
	if( bShouldAddToSignificanceManager )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRItemPickup::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Clients get the stack, the growth state and the collector, which they need to show the
	// pickup. The respawn day and count are not registered here.
	DOREPLIFETIME( AKRItemPickup, mPickupItems );
	DOREPLIFETIME( AKRItemPickup, mItemState );
	DOREPLIFETIME( AKRItemPickup, mCollector );
}

void AKRItemPickup::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	mPickupItems.Item.Internal_ConvertLegacyItemState();
	mPickupItems.Item.LegacyItemStateActor = nullptr;
	if( mDestroyOnPickup && IsPickedUp() && !CanEverRespawn() )
	{
		Destroy(); // It was taken just before the save, and would have gone a moment later.
	}
}

bool AKRItemPickup::IsEquipment() const
{
	return mPickupItems.Item.IsValid() && mPickupItems.Item.ItemClass->IsChildOf( UKREquipmentDescriptor::StaticClass() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Looking and collecting

bool AKRItemPickup::CanBePickedUp( AKRCharacterPlayer* character ) const
{
	if( !IsValid( character ) )
	{
		return false;
	}
	// The question is about one item of the class and not about the whole stack. A pickup of 20
	// counts as available when there is room for one, because GiveItemsTo() leaves behind what
	// does not fit.
	const FInventoryItem Item( mPickupItems.Item.ItemClass );
	const UKRInventoryComponent* const Inventory = character->GetInventory();
	return ( Inventory && Inventory->HasEnoughSpaceForItem( Item ) )
		|| character->GetEquipmentSlot( EEquipmentSlot::ES_ARMS )->ContainsItemTypeAndHasEnoughSpaceForItem( Item );
}

void AKRItemPickup::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// Whoever looks at the pickup gets this state while someone collects it, not just the
	// collector.
	if( mTimeToPickUp > 0.f && mCollector )
	{
		out_useState.SetUseState( UKRUseState_Collecting::StaticClass() );
	}
	else
	{
		out_useState.SetUseState( CanBePickedUp( byCharacter ) ? UKRUseState_Valid::StaticClass() : UKRUseState_FullInventory::StaticClass() );
	}
}

FText AKRItemPickup::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	const FText ItemName = UKRItemDescriptor::GetItemName( mPickupItems.Item.ItemClass );
	if( state.State == UKRUseState_Valid::StaticClass() )
	{
		const FText KeyName = KRUseKey::GetName( byCharacter );
		return FText::Format(
			FText::FromStringTable( TEXT( "General_UI" ), TEXT( "Shared/Item/LookAtDescription/PickUp/Pattern" ) ), KeyName, ItemName, GetNumItems() );
	}
	if( state.State == UKRUseState_Collecting::StaticClass() )
	{
		return FText::Format( FText::FromStringTable( TEXT( "General_UI" ), TEXT( "World/CollectableItems/LookAtDescription" ) ), ItemName );
	}
	// Any other state ends here. An emptied pickup has no valid item and shows no text, so it does
	// not complain about missing space.
	if( mPickupItems.Item.IsValid() )
	{
		return FText::Format( FText::FromStringTable( TEXT( "Messages_UI" ), TEXT( "Warnings/NoSpaceForItems/Pattern" ) ), ItemName, GetNumItems() );
	}
	return FText::GetEmpty();
}

void AKRItemPickup::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	check( byCharacter );
	if( mTimeToPickUp <= 0.f )
	{
		byCharacter->PickUpItem( this );
	}
	else if( !mCollector )
	{
		// While someone collects, another player's use does not get here and changes nothing. A
		// timer still running from an earlier attempt is replaced, since the handle is the same,
		// so collecting starts over with the full time.
		GetWorldTimerManager().SetTimer( mCollectingTimerHandle, this, &AKRItemPickup::OnCollectTimerComplete, mTimeToPickUp );
		SetCollector( byCharacter );
	}
}

void AKRItemPickup::OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( mTimeToPickUp > 0.f )
	{
		SetCollector( nullptr );
		GetWorldTimerManager().ClearTimer( mCollectingTimerHandle );
	}
}

void AKRItemPickup::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( mCollector == byCharacter )
	{
		SetCollector( nullptr );
	}
}

// Changes the collector and tells both characters, the old one first. Setting the same one again
// does nothing, so neither is notified twice.
void AKRItemPickup::SetCollector( AKRCharacterPlayer* collector )
{
	AKRCharacterPlayer* const OldCollector = mCollector;
	if( collector == OldCollector )
	{
		return;
	}
	// The member is set before the characters are told, so they already see the new collector if
	// they ask. The flush lets the change reach clients even if the actor is dormant.
	mCollector = collector;
	FlushNetDormancy();
	if( OldCollector )
	{
		OldCollector->SetPickupToCollect( nullptr );
	}
	if( collector )
	{
		collector->SetPickupToCollect( this );
	}
}

void AKRItemPickup::OnCollectTimerComplete()
{
	// The timer can fire without a collector, because StopIsLookedAt clears the collector and
	// leaves the timer running. Nothing is taken then.
	if( mCollector && mCollector->IsAliveAndWell() )
	{
		mCollector->PickUpItem( this );
	}
}

// Goes from 0 to 1 while the timer runs: with 2 seconds to pick up and 0.5 left, it is ( 2 - 0.5 )
// / 2 = 0.75. Without an active timer, it is 0.
float AKRItemPickup::GetNormalizedCollectionProgress() const
{
	const FTimerManager& Timers = GetWorldTimerManager();
	if( mTimeToPickUp <= 0.f || !Timers.IsTimerActive( mCollectingTimerHandle ) )
	{
		return 0.f;
	}
	return ( mTimeToPickUp - Timers.GetTimerRemaining( mCollectingTimerHandle ) ) / mTimeToPickUp;
}

// ---------------------------------------------------------------------------------------------------------------------
// Taking items

void AKRItemPickup::PickUpByCharacter( AKRCharacterPlayer* byCharacter )
{
	check( byCharacter );
	// This comes before the checks, so it also runs without authority and for a pickup that is
	// already empty.
	OnPickup( byCharacter );

	// A request for an empty pickup comes too late. It must not restart the respawn time.
	if( !HasAuthority() || IsPickedUp() )
	{
		return;
	}
	// The respawn time starts again with each request that finds items, even if none of them fit.
	RestartRegrowthTime();

	// The class and count are saved because an emptied stack loses both. The number taken is the
	// difference: 20 before and 5 after make 15.
	const FItemAmount Before( mPickupItems.Item.ItemClass, GetNumItems() );
	GiveItemsTo( byCharacter );
	if( mSendTelemetryOnPickup && GetNumItems() < Before.Amount )
	{
		SubmitPickupTelemetry( Before.ItemClass, Before.Amount - GetNumItems() );
	}
	OnItemsTaken();
}

// Tops up the stacks already held in the arms slot first and offers the remainder to the
// inventory. Each step subtracts what was accepted from mPickupItems, so the next one offers only
// what is left.
void AKRItemPickup::GiveItemsTo( AKRCharacterPlayer* character )
{
	UKRInventoryComponentEquipment* const Arms = character->GetEquipmentSlot( EEquipmentSlot::ES_ARMS );
	for( const int32 Index : Arms->GetStackIndexesToTopUp( mPickupItems.Item.ItemClass ) )
	{
		// The inventory would refuse, with a warning, to stack items that have a state.
		if( !IsPickedUp() && !mPickupItems.Item.HasState() && !Arms->GetStackFromIndex( Index ).Item.HasState() )
		{
			RemoveItems( Arms->AddStackToIndex( Index, mPickupItems, true ) );
		}
	}

	UKRInventoryComponent* const Inventory = character->GetInventory();
	if( !Inventory || IsPickedUp() )
	{
		return;
	}
	AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() );
	if( Statistics && ShouldBeRegisteredForPickup() )
	{
		Statistics->Stat_ItemsPickedUp( mPickupItems.Item.ItemClass, character->GetPlayerState<AKRPlayerState>(), GetNumItems() );
	}
	RemoveItems( Inventory->AddStack( mPickupItems, true ) );
}

void AKRItemPickup::RemoveItems( int32 num )
{
	mPickupItems.NumItems -= num;
	if( mPickupItems.NumItems < 1 )
	{
		// The whole stack is reset and not just the count, so an emptied pickup has neither a
		// class nor a state. Code that needs the class afterwards must copy it before.
		mPickupItems = FInventoryStack();
	}
}

// Publishes a change that was already made to the stack, so it must follow RemoveItems(). It also
// runs when nothing fitted. With items left over, the actor stays.
void AKRItemPickup::OnItemsTaken()
{
	// The actor outlives its items for a moment, so that the effect reaches the clients.
	constexpr float SecondsUntilDestroyed = 0.3f;

	ForceNetUpdate();
	Multicast_PlayPickupEffect();
	if( mDestroyOnPickup && GetNumItems() < 1 )
	{
		SetLifeSpan( SecondsUntilDestroyed );
	}
	UpdateRadioactivity();
	UpdateVisuals();
}

void AKRItemPickup::Multicast_PlayPickupEffect_Implementation() { PlayPickupEffectImpl(); }

void AKRItemPickup::SubmitPickupTelemetry( TSubclassOf<UKRItemDescriptor> itemClass, int32 numTaken ) const
{
	SubmitTelemetryEvent( GetWorld(), TEXT( "exploration_award_acquired" ),
		[ & ]( UDJSONObject& event )
		{
			event.AddStringField( TEXT( "item_id" ), itemClass ? itemClass->GetName() : FString( TEXT( "NULL" ) ) );
			event.AddIntegerField( TEXT( "amount" ), numTaken );
			AddPlayDurationField( event, GetWorld() );
		} );
}

// Takes the full amount or nothing: with 3 items and an amount of 5, the pickup stays as it is.
// The result is the controller of the player who last held the item. Null does not mean failure,
// since items nobody held are eaten too.
AKRPlayerController* AKRItemPickup::EatenByCreature( int32 amount )
{
	if( amount <= 0 || !HasAuthority() || GetNumItems() < amount )
	{
		return nullptr;
	}
	RemoveItems( amount );
	OnItemsTaken();

	const AKRCharacterPlayer* const Feeder = mLastPlayerToHoldThisItem ? Cast<AKRCharacterPlayer>( mLastPlayerToHoldThisItem->GetPawn() ) : nullptr;
	return Feeder ? Feeder->GetKRPlayerController() : nullptr;
}

void AKRItemPickup::SetNumItems( int32 numItems )
{
	if( !HasAuthority() || numItems < 0 )
	{
		return;
	}
	ForceNetUpdate();
	// Remembered so that RespawnItems() brings back this number and not the default of the class.
	mSavedNumItems = numItems;
	mPickupItems.NumItems = numItems;
	UpdateRadioactivity();
}

void AKRItemPickup::UpdateRadioactivity()
{
	constexpr float MinDecay = 0.0001f;
	constexpr int32 EmitterId = 1337;

	if( AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get( GetWorld() ) )
	{
		// An emptied pickup has no item class any more. The amount 0 removes the emitter that it had.
		const TSubclassOf<UKRItemDescriptor> ItemClass = mPickupItems.Item.ItemClass;
		// The count is reported only for items that decay noticeably. The fixed id makes each call
		// address the same emitter, so a new count replaces the old one.
		const int32 Amount = UKRItemDescriptor::GetRadioactiveDecay( ItemClass ) > MinDecay ? GetNumItems() : 0;
		Radioactivity->SetEmitter( this, GetRootComponent(), FVector::ZeroVector, ItemClass, Amount, EmitterId );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Regrowth

void AKRItemPickup::RegisterToRegrowSystem()
{
	UKRWhenReady::Call( this, [ this ]( AKRItemRegrowSubsystem& regrowth ) { regrowth.AddPickup( this ); } );
}

// Sets the day from which Grow() counts, for seeds and for emptied pickups alike. Without the time
// subsystem, the old day stays.
void AKRItemPickup::RestartRegrowthTime()
{
	if( const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() ) )
	{
		mUpdatedOnDayNr = Time->GetPassedDays();
	}
}

// Empties the pickup without giving the items to anyone. The saved count and the number of
// respawns are kept, so it can grow back as before.
void AKRItemPickup::ClearPickup()
{
	if( HasAuthority() )
	{
		mPickupItems = FInventoryStack();
		RestartRegrowthTime();
		UpdateRadioactivity();
	}
	UpdateVisuals();
	ForceNetUpdate();
}

void AKRItemPickup::PlantPickup()
{
	if( HasAuthority() )
	{
		// Set before ClearPickup(), which updates the visuals and starts the day count, so both
		// already apply to a seed.
		mItemState = EItemState::ES_SEED;
	}
	ClearPickup();
}

// Moves the pickup on by at most one stage per call: a seed becomes normal, and a normal one gets
// its items. Planted on day 3 with 2 days to grow and 4 to respawn, and called daily, it turns
// normal on day 5 and bears items on day 9.
void AKRItemPickup::Grow()
{
	// INDEX_NONE as the day means that no countdown is running. As the maximum, it means that
	// there is no limit to the respawns.
	if( mUpdatedOnDayNr == INDEX_NONE || ( mMaxRespawns != INDEX_NONE && mNumRespawns >= mMaxRespawns ) )
	{
		return;
	}
	const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() );
	if( !Time )
	{
		return;
	}

	const int64 NumDays = int64( Time->GetPassedDays() ) - mUpdatedOnDayNr;
	if( mItemState == EItemState::ES_NORMAL && NumDays >= mRespawnTimeInDays )
	{
		RespawnItems();
	}
	else if( mItemState == EItemState::ES_SEED && NumDays >= mGrowTimeInDays )
	{
		// The respawn time counts from here. Without the restart, the days spent as a seed would
		// count towards it as well.
		RestartRegrowthTime();
		mItemState = EItemState::ES_NORMAL;
		UpdateVisuals();
		ForceNetUpdate();
	}
}

void AKRItemPickup::RespawnItems()
{
	if( !HasAuthority() )
	{
		return;
	}
	// The items come from the defaults of the class, so a different item set on this one actor
	// does not return. Only a number given to SetNumItems() is carried over.
	mPickupItems = GetClass()->GetDefaultObject<AKRItemPickup>()->mPickupItems;
	if( mSavedNumItems != INDEX_NONE )
	{
		mPickupItems.NumItems = mSavedNumItems;
	}
	// Stops the countdown. Otherwise Grow() would refill the stack again, and use up a respawn,
	// although nobody took anything.
	mUpdatedOnDayNr = INDEX_NONE;
	++mNumRespawns;
	UpdateRadioactivity();
	UpdateVisuals();
	ForceNetUpdate();
}

// ---------------------------------------------------------------------------------------------------------------------
// Significance

void AKRItemPickup::GainedSignificance_Implementation()
{
	SetParticlesActive( true );
	if( !mAudioEvent )
	{
		return;
	}
	// The sound component is created when it is first needed and kept for later. Pickups without a
	// sound never have one.
	if( !IsValid( mSoundComponent ) )
	{
		mSoundComponent = NewObject<UAkComponent>( this );
		mSoundComponent->SetupAttachment( GetRootComponent() );
		mSoundComponent->AkAudioEvent = mAudioEvent;
	}
	// LostSignificance unregisters the component but keeps the object, so it has to be registered
	// again before it can play.
	if( !mSoundComponent->IsRegistered() )
	{
		mSoundComponent->RegisterComponent();
	}
	mSoundComponent->Activate();
	mSoundComponent->PostAssociatedAkEvent();
}

void AKRItemPickup::LostSignificance_Implementation()
{
	SetParticlesActive( false );
	if( IsValid( mSoundComponent ) )
	{
		mSoundComponent->Stop();
		mSoundComponent->Deactivate();
		mSoundComponent->UnregisterComponent();
	}
}

void AKRItemPickup::SetParticlesActive( bool active )
{
	for( UParticleSystemComponent* Particles : TInlineComponentArray<UParticleSystemComponent*>( this ) )
	{
		Particles->SetActive( active );
		// The tick is switched separately, so that particles out of significance cost no update
		// time.
		Particles->SetComponentTickEnabled( active );
	}
}
