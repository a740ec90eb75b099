/*
 * Takes a player's body from death to respawn or revival. Items go into a crate at once if no
 * player controls the body or its vehicle; otherwise they wait for EmptyForRespawn, which splits
 * them into a kept set and a crate. RestoreKeptItems later puts the kept set back into slots.
 * Death crates land on the newest entry of a ring of safe ground positions that TickSafeGround
 * feeds. A revival is timed on the reviver's machine, mirrored on that of the body's player, and
 * completed by a server call that checks both characters again.
 */
#include "Character/KRCharacterPlayer.h"

#include "Character/KRHealthComponent.h"
#include "Character/KRUseKey.h"
#include "Character/KRUseState_Revive.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "Equipment/KREquipment.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameplayEventTags.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Resources/KREquipmentDescriptor.h"
#include "TimerManager.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "World/KRTimeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUseState_Revive )

void AKRCharacterPlayer::Died( AActor* thisActor )
{
	// The crate of a player who is here waits for his respawn, because somebody may revive him.
	const bool IsDrivenByPlayer = IsValid( mDrivenVehicle ) && mDrivenVehicle->GetPlayerState();
	if( !IsPossessed() && !IsDrivenByPlayer )
	{
		mKeepBodyAfterDeath = false;
		// The returned set can be ignored, because Keep_Nothing leaves it empty. Off the server
		// the call changes nothing.
		SpawnDeathCrate( EPlayerKeepInventoryMode::Keep_Nothing, mInventory );
	}
	if( IsOnServer() )
	{
		if( IsValid( mDrivenVehicle ) )
		{
			// The seat is given up before RagdollCharacter below, since a limp body is expected to
			// have left its vehicle.
			mDrivenVehicle->Server_DriverLeave();
		}
		if( AKRTimeOfDaySubsystem* const TimeOfDay = AKRTimeOfDaySubsystem::Get( GetWorld() ) )
		{
			TimeOfDay->ResetNumberOfDaysSinceLastDeath();
		}
	}

	Super::Died( thisActor );
	RagdollCharacter( true );
	UpdatePlayerNameTagLocation();
	UpdateRepresentation();
	mOnDeathGameUIDelegate.Broadcast();
}

// Super is left out because the engine's version destroys the actor. A living player dies through
// the health component instead and so goes through the normal death.
void AKRCharacterPlayer::FellOutOfWorld( const UDamageType& damageType )
{
	// A dead body keeps its belongings until its player respawns, so it must not be destroyed here.
	if( IsOnServer() && IsAliveAndWell() )
	{
		mHealthComponent->Kill();
	}
}

void AKRCharacterPlayer::AbandonDeadBody()
{
	mKeepBodyAfterDeath = false;
	SetupDestroyTimer();
	// Tearing off ends replication. Clients then get TornOff, which clears the flag and starts the
	// timer locally, as no later change would reach them.
	TearOff();
}

void AKRCharacterPlayer::TornOff()
{
	Super::TornOff();
	mKeepBodyAfterDeath = false;
	SetupDestroyTimer();
}

AKRPlayerState* AKRCharacterPlayer::FindOwningState() const
{
	// The game mode's list of inactive players is complete only after the game state's PostLoadGame, which may come later.
	for( AKRPlayerState* const State : TActorRange<AKRPlayerState>( GetWorld() ) )
	{
		if( State->GetOwnedPawn() == this )
		{
			return State;
		}
	}
	return nullptr;
}

// With an owning state, that player's keep mode applies and the kept items wait in the state;
// without one, everything goes into the crate. Either way the items must be out before Destroy.
void AKRCharacterPlayer::ReplaceLoadedDeadBodyWithCrate()
{
	if( AKRPlayerState* const OwningState = FindOwningState() )
	{
		EmptyForRespawn( *OwningState );
	}
	else
	{
		SpawnDeathCrate( EPlayerKeepInventoryMode::Keep_Nothing, mInventory );
	}
	Destroy();
}

// ---------------------------------------------------------------------------------------------------------------------
// The death crate, and the items that are kept

void AKRCharacterPlayer::EmptyForRespawn( AKRPlayerState& playerState )
{
	FInventoryToRespawnWith& Kept = playerState.GetInventoryToRespawnWith();
	// Items still in the kept set have not been handed back yet. Assigning a new set would lose
	// them, so this body's belongings all go into the crate instead.
	if( Kept.HasItems() )
	{
		SpawnDeathCrate( EPlayerKeepInventoryMode::Keep_Nothing, mInventory );
	}
	else
	{
		Kept = SpawnDeathCrate( playerState.GetKeepInventoryMode(), mInventory );
	}
}

static bool IsRadioactiveStack( const FInventoryStack& stack )
{
	return stack.HasItems() && UKRItemDescriptor::GetRadioactiveDecay( stack.Item.ItemClass ) > 0.f;
}

/** Moves the radioactive stacks to the dropped ones, and leaves empty stacks in their places. */
static void DropRadioactiveStacks( TArray<FInventoryStack>& kept, TArray<FInventoryStack>& dropped )
{
	for( FInventoryStack& Stack : kept )
	{
		if( IsRadioactiveStack( Stack ) )
		{
			dropped.Add( Stack );
			// The place must stay in the list, because RestoreStacksToSlots uses the index as the
			// slot number. Removing the entry would shift all later stacks by one slot.
			Stack = FInventoryStack();
		}
	}
}

static const FInventoryStack* FindStackOfKind( const TArray<FInventoryStack>& stacks, const UClass* itemClass )
{
	// Subclasses count as the same kind, and a null class matches nothing.
	return stacks.FindByPredicate(
		[ itemClass ]( const FInventoryStack& stack ) { return itemClass && stack.HasItems() && stack.Item.ItemClass->IsChildOf( itemClass ); } );
}

// Protection needs two things in the kept set: a suit in the body slot, and the first item of that
// suit's mCostToUse in the main inventory. Under Keep_Equipment the main inventory is not kept, so
// the answer is false even with a suit; the two lists searched for radioactive stacks are then
// empty anyway.
bool AKRCharacterPlayer::IsProtectedFromKeptRadiation( const FInventoryToRespawnWith& kept ) const
{
	const FArrayOfInventoryStacksHolder* const Worn = kept.mEquipmentPairs.Find( EEquipmentSlot::ES_BODY );
	const FInventoryStack* const Suit = Worn ? FindStackOfKind( Worn->Stacks, mHazmatSuitClass ) : nullptr;
	const TSubclassOf<AKREquipment> SuitClass = Suit ? UKREquipmentDescriptor::GetEquipmentClass( Suit->Item.ItemClass ) : nullptr;
	if( !SuitClass )
	{
		return false;
	}
	const TArray<FItemAmount>& Filters = SuitClass.GetDefaultObject()->mCostToUse;
	return !Filters.IsEmpty() && FindStackOfKind( kept.mInventoryStacks, Filters[ 0 ].ItemClass );
}

// Empties the equipment slots, the given inventory and the upload inventory, and sorts each one as
// a whole by keepMode: Keep_Equipment, for example, keeps the slots and drops both inventories.
// Off the server or without an inventory, nothing is touched and the returned set is empty.
FInventoryToRespawnWith AKRCharacterPlayer::SpawnDeathCrate( EPlayerKeepInventoryMode keepMode, UKRInventoryComponent* inventory )
{
	FInventoryToRespawnWith Kept;
	if( !IsOnServer() || !inventory )
	{
		return Kept;
	}

	TArray<FInventoryStack> Dropped;
	const auto TakeAll = [ &Dropped ]( UKRInventoryComponent& source, TArray<FInventoryStack>* keptStacks )
	{
		// A kept list holds the empty slots too, so that each stack returns to its place.
		source.GetInventoryStacks( keptStacks ? *keptStacks : Dropped, keptStacks != nullptr );
		// This must follow the copy above, which is then the only place that still holds the
		// stacks.
		source.Empty();
	};

	const bool KeepsEverything = keepMode == EPlayerKeepInventoryMode::Keep_Everything;
	const bool KeepsEquipment = KeepsEverything || keepMode == EPlayerKeepInventoryMode::Keep_Equipment;
	for( UKRInventoryComponentEquipment* const Slot : GetEquipmentSlots() )
	{
		// The pointer into the map is used only within this call. A later FindOrAdd may move the
		// map's storage, so it must not be stored.
		TakeAll( *Slot, KeepsEquipment ? &Kept.mEquipmentPairs.FindOrAdd( Slot->GetEquipmentSlotEnum() ).Stacks : nullptr );
	}
	TakeAll( *inventory, KeepsEverything ? &Kept.mInventoryStacks : nullptr );
	TakeAll( *mUploadInventory, KeepsEverything ? &Kept.mCentralStoragePendingInventoryStacks : nullptr );

	// Radioactive items would kill an unprotected player again as soon as he has respawned.
	if( !IsProtectedFromKeptRadiation( Kept ) )
	{
		DropRadioactiveStacks( Kept.mInventoryStacks, Dropped );
		DropRadioactiveStacks( Kept.mCentralStoragePendingInventoryStacks, Dropped );
	}

	// This comes after the radioactive stacks have moved, so listeners get the final split, and it
	// happens even if nothing was dropped.
	mOnDeathCrateSpawned.Broadcast( keepMode, Kept, Dropped );
	if( !Dropped.IsEmpty() )
	{
		// The place of death is tried first. If it has no ground in reach, or is steep or over
		// water, nothing is added and the crate goes to the newest position recorded earlier.
		CheckAndAddPositionToSafeList( GetActorLocation() );
		DropInDeathCrate( Dropped, GetNewestSafeGroundPosition() );
	}
	return Kept;
}

void AKRCharacterPlayer::DropInDeathCrate( const TArray<FInventoryStack>& stacks, const FVector& location )
{
	AKRCrate* Crate = nullptr;
	AKRItemPickup_Spawnable::SpawnInventoryCrate( GetWorld(), stacks, location, { this }, Crate, EKRCrateType::CT_DeathCrate );
}

/** Puts each stack into the slot of its index, and appends what that slot cannot take. */
static void RestoreStacksToSlots( UKRInventoryComponent& inventory, const TArray<FInventoryStack>& stacks, TArray<FInventoryStack>& out_leftOver )
{
	for( int32 Index = 0; Index < stacks.Num(); ++Index )
	{
		FInventoryStack Stack = stacks[ Index ];
		// The index is checked before the slot is queried, because the kept list may be longer
		// than this inventory. Such stacks fall through to the left-over list.
		if( Stack.HasItems() && inventory.IsValidIndex( Index ) && inventory.IsIndexEmpty( Index ) && inventory.IsItemAllowed( Stack.Item.ItemClass, Index ) )
		{
			// If a stack holds 50 items and the slot takes 30, NumItems becomes 20 and that rest
			// is left over. Stack is a copy, so the kept list stays as it was.
			Stack.NumItems -= inventory.AddStackToIndex( Index, Stack, true );
		}
		if( Stack.HasItems() )
		{
			out_leftOver.Add( MoveTemp( Stack ) );
		}
	}
}

void AKRCharacterPlayer::RestoreKeptItems( const FInventoryToRespawnWith& kept )
{
	// These items are not new to the player.
	mInventory->SetSuppressOnItemAddedDelegate( true );
	mUploadInventory->SetSuppressOnItemAddedDelegate( true );

	TArray<FInventoryStack> LeftOver;
	RestoreStacksToSlots( *mInventory, kept.mInventoryStacks, LeftOver );
	RestoreStacksToSlots( *mUploadInventory, kept.mCentralStoragePendingInventoryStacks, LeftOver );
	for( const TPair<EEquipmentSlot, FArrayOfInventoryStacksHolder>& Pair : kept.mEquipmentPairs )
	{
		if( UKRInventoryComponentEquipment* const Slot = GetEquipmentSlot( Pair.Key ) )
		{
			RestoreStacksToSlots( *Slot, Pair.Value.Stacks, LeftOver );
		}
		else
		{
			// This body has no such slot. The empty stacks that come along are skipped by the
			// HasItems check below and removed before the crate is made.
			LeftOver.Append( Pair.Value.Stacks );
		}
	}
	// Stacks that lost their slot may now go anywhere in the main inventory. This waits until the
	// slots are restored, or a displaced stack could take the place of another kept one.
	for( FInventoryStack& Stack : LeftOver )
	{
		if( Stack.HasItems() && mInventory->IsItemAllowed( Stack.Item.ItemClass ) )
		{
			Stack.NumItems -= mInventory->AddStack( Stack, true );
		}
	}

	mInventory->SetSuppressOnItemAddedDelegate( false );
	mUploadInventory->SetSuppressOnItemAddedDelegate( false );

	// Stacks that found room have a count of zero by now. Left in the list, they would cause a
	// crate with nothing in it.
	LeftOver.RemoveAll( []( const FInventoryStack& stack ) { return !stack.HasItems(); } );
	if( !LeftOver.IsEmpty() )
	{
		DropInDeathCrate( LeftOver, GetActorLocation() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Safe ground

void AKRCharacterPlayer::ResetSafeGround()
{
	// The whole ring is overwritten, so that no position from before the reset can receive a
	// crate.
	for( FVector& Position : mLastSafeGroundPositions )
	{
		Position = GetActorLocation();
	}
	mLastSafeGroundPositionLoopHead = 0;
	mSafeGroundCheckTimer = 0.f;
}

void AKRCharacterPlayer::TickSafeGround( float deltaSeconds )
{
	constexpr float CheckInterval = 1.f;
	// The limit is squared: the body must have moved about 45 units (the root of 2000 is 44.7).
	// Height does not count, so jumping on the spot adds no entries.
	constexpr double MinSquaredDistance = 2000.0;
	mSafeGroundCheckTimer += deltaSeconds;
	if( mSafeGroundCheckTimer > CheckInterval )
	{
		mSafeGroundCheckTimer = 0.f;
		if( ( GetActorLocation() - GetNewestSafeGroundPosition() ).SizeSquared2D() > MinSquaredDistance )
		{
			CheckAndAddPositionToSafeList( GetActorLocation() );
		}
	}
}

void AKRCharacterPlayer::CheckAndAddPositionToSafeList( const FVector& position )
{
	constexpr double StartHeight = 30.0;
	constexpr double MaxDepth = 5000.0;
	// This is the Z of a unit normal. Since acos( 0.7 ) is about 45.6 degrees, ground at that
	// slope or steeper is refused.
	constexpr double SteepNormalZ = 0.7;
	constexpr double GroundClearance = 8.0;

	FHitResult Hit;
	FCollisionQueryParams Params( SCENE_QUERY_STAT( SafeGround ), false, this );
	const auto FindGround = [ & ]
	{
		return GetWorld()->LineTraceSingleByChannel(
			Hit, position + FVector::UpVector * StartHeight, position - FVector::UpVector * MaxDepth, ECC_WorldStatic, Params );
	};
	bool HasGround = FindGround();
	// Each pass ignores one more pawn, so the loop ends at the first other hit or at none.
	// FindGround captures Params by reference and therefore sees the addition.
	while( HasGround && Cast<APawn>( Hit.GetActor() ) )
	{
		Params.AddIgnoredActor( Hit.GetActor() ); // The player may drive a vehicle, or stand on one.
		HasGround = FindGround();
	}
	if( HasGround && !IsPlayerInOrAboveWater( Hit.Location ) && Hit.ImpactNormal.Z > SteepNormalZ )
	{
		// The head moves before the write, so it stays on the newest entry, and the modulo makes a
		// full ring overwrite its oldest one.
		mLastSafeGroundPositionLoopHead = ( mLastSafeGroundPositionLoopHead + 1 ) % NumSafeGroundPositions;
		mLastSafeGroundPositions[ mLastSafeGroundPositionLoopHead ] = Hit.ImpactPoint + FVector::UpVector * GroundClearance;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Reviving

bool AKRCharacterPlayer::IsUseable_Implementation() const { return !IsAliveAndWell(); }

void AKRCharacterPlayer::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// OnUse and the look-at text compare against this class, so the choice made here decides
	// whether a revival can start.
	out_useState.SetUseState( CanBeRevived() ? UKRUseState_ReviveValid::StaticClass() : UKRUseState_ReviveInvalid_PlayerNotDead::StaticClass() );
}

void AKRCharacterPlayer::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( !byCharacter || state.State != UKRUseState_ReviveValid::StaticClass() )
	{
		return;
	}
	// Only the reviver's own machine sets mReviver, and OnReviveTimerComplete relies on this to
	// make the server call from there alone.
	if( byCharacter->IsLocallyControlled() )
	{
		mReviver = byCharacter;
		byCharacter->mPlayerToRevive = this;
		byCharacter->mOnReviveStarted.Broadcast( true );
		StartReviveTimer();
	}
	Client_ReviveStarted();
}

void AKRCharacterPlayer::OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	Client_ReviveEnded();
	// StopReviveTimer returns false once the time has run out, so a completed revival is not
	// reported as broken off too.
	if( byCharacter && byCharacter == mReviver && StopReviveTimer() )
	{
		EndReviveBy( *byCharacter, false );
	}
}

void AKRCharacterPlayer::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	UKRBlueprintFunctionLibrary::ShowOutline( mMesh3P, EOutlineColor::OC_USABLE );
	if( IsValid( mHelmetMesh ) )
	{
		UKRBlueprintFunctionLibrary::ShowOutline( mHelmetMesh, EOutlineColor::OC_USABLE );
	}
}

void AKRCharacterPlayer::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// Looking away counts as letting go, so a revival in progress is broken off.
	IKRUseableInterface::Execute_OnUseStop( this, byCharacter, mCachedUseState );
	UKRBlueprintFunctionLibrary::HideOutline( mMesh3P );
	if( IsValid( mHelmetMesh ) )
	{
		UKRBlueprintFunctionLibrary::HideOutline( mHelmetMesh );
	}
}

FText AKRCharacterPlayer::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	if( GetWorldTimerManager().IsTimerActive( mReviveTimerHandle ) )
	{
		return FText::FromString( TEXT( "Reviving..." ) );
	}
	if( state.State != UKRUseState_ReviveValid::StaticClass() )
	{
		return FText::GetEmpty();
	}
	return FText::Format( FText::FromStringTable( TEXT( "Player_UI" ), TEXT( "Player/LookAtDescription/Revive" ) ), KRUseKey::GetName( byCharacter ) );
}

void AKRCharacterPlayer::StartReviveTimer()
{
	GetWorldTimerManager().SetTimer( mReviveTimerHandle, this, &AKRCharacterPlayer::OnReviveTimerComplete, mReviveDuration );
}

bool AKRCharacterPlayer::StopReviveTimer()
{
	// This has to be read before the timer is cleared, after which it would be false in every
	// case.
	const bool WasRunning = GetWorldTimerManager().IsTimerActive( mReviveTimerHandle );
	GetWorldTimerManager().ClearTimer( mReviveTimerHandle );
	return WasRunning;
}

void AKRCharacterPlayer::EndReviveBy( AKRCharacterPlayer& reviver, bool wasCompleted )
{
	// Listeners are told before the links are cleared, so they can still read the reviver's
	// mPlayerToRevive.
	reviver.mOnReviveEnded.Broadcast( wasCompleted );
	reviver.mPlayerToRevive = nullptr;
	mReviver = nullptr;
}

float AKRCharacterPlayer::GetReviveProgress() const
{
	const FTimerManager& Timers = GetWorldTimerManager();
	// With a duration of 5 seconds and 2 elapsed this gives 0.4. Without a running timer there is
	// no elapsed time to use, hence the 0.
	return Timers.IsTimerActive( mReviveTimerHandle ) ? FMath::Clamp( Timers.GetTimerElapsed( mReviveTimerHandle ) / mReviveDuration, 0.f, 1.f ) : 0.f;
}

void AKRCharacterPlayer::OnReviveTimerComplete()
{
	mOnReviveEnded.Broadcast( true );
	if( AKRCharacterPlayer* const Reviver = mReviver; IsValid( Reviver ) && Reviver->IsLocallyControlled() )
	{
		// The call goes through the reviver because a client may only send server calls on actors
		// it owns, and the dead body belongs to somebody else.
		Reviver->Server_RevivePlayer( this );
		EndReviveBy( *Reviver, true );
	}
}

void AKRCharacterPlayer::Client_ReviveStarted_Implementation()
{
	// A client call made on a client runs right there, so this also runs on the reviver's machine,
	// where the body is not locally controlled and must not signal a start to its own player.
	if( IsLocallyControlled() )
	{
		StartReviveTimer();
		mOnReviveStarted.Broadcast( false );
	}
}

void AKRCharacterPlayer::Client_ReviveEnded_Implementation()
{
	// The order of the two conditions matters. On the reviver's machine the timer has to keep
	// running here, because OnUseStop stops it next and tells the reviver only if it was still
	// active.
	if( IsLocallyControlled() && StopReviveTimer() )
	{
		mOnReviveEnded.Broadcast( false );
	}
}

void AKRCharacterPlayer::Server_RevivePlayer_Implementation( AKRCharacterPlayer* playerToRevive )
{
	// The server checks again, since the reviver may have died or somebody else may have finished
	// first while the timer ran.
	if( IsAliveAndWell() && IsValid( playerToRevive ) && playerToRevive->CanBeRevived() )
	{
		playerToRevive->mHealthComponent->ResetHealthFromDeath();
		playerToRevive->GetUpRevived();
	}
}

void AKRCharacterPlayer::RevivePlayerWithFullHealth()
{
	if( IsOnServer() && CanBeRevived() )
	{
		mHealthComponent->ResetHealth();
		GetUpRevived();
	}
}

void AKRCharacterPlayer::GetUpRevived()
{
	// The body of a player who is away has been waiting for its removal.
	GetWorldTimerManager().ClearTimer( mDestroyTimerHandle );
	// Died clears this for a body without a player, so it is set again for the next death.
	mKeepBodyAfterDeath = true;

	RagdollCharacter( false );
	Client_Revived();
	UpdatePlayerStatus();
}

void AKRCharacterPlayer::Client_Revived_Implementation()
{
	if( AKRPlayerController* const PlayerController = GetKRPlayerController() )
	{
		PlayerController->OnControlledCharacterRevived( this );
	}
	mOnReviveEnded.Broadcast( true );
	UpdatePlayerNameTagLocation();
}

// ---------------------------------------------------------------------------------------------------------------------
// Staying off the floor

bool AKRCharacterPlayer::IsValidMovementModeForFloorIsLava( EMovementMode mode, uint8 customMode ) const
{
	// Falling, swimming, flying and custom modes all count as off the floor, whatever customMode
	// says.
	return mode != MOVE_Walking && mode != MOVE_NavWalking;
}

void AKRCharacterPlayer::SetFloorIsLavaTimerActive( bool active )
{
	if( !HasAuthority() || !GetWorld() )
	{
		return;
	}
	FTimerManager& Timers = GetWorldTimerManager();
	if( !active )
	{
		Timers.ClearTimer( mFloorIsLavaTimerHandle );
	}
	else if( !Timers.IsTimerActive( mFloorIsLavaTimerHandle ) )
	{
		// The timer loops, so staying off the floor for three durations dispatches the event three
		// times. A timer that is already running is left alone, or repeated calls would keep
		// setting it back to zero.
		Timers.SetTimer( mFloorIsLavaTimerHandle, this, &AKRCharacterPlayer::OnFloorIsLavaTimerFinished, mFloorIsLavaAchievementTimerDuration, true );
	}
}

void AKRCharacterPlayer::OnFloorIsLavaTimerFinished()
{
	// Without a controller there is nobody to credit, and this round passes without an event.
	if( AKRPlayerController* const PlayerController = GetKRPlayerController() )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::FloorIsLava, PlayerController );
	}
}
