/*
 * Ties the controller to the body it plays, through possession, death, portals and blocked input,
 * and gives items to that body. SetPawn is the centre: it hands over the keys, corrects the view
 * after a respawn and ends in UpdateInputOfBody. That method compares the body with the remembered
 * mGatedPlace, mIsBodyDead and mIsMovementDisabled, and acts only on differences, so it can be
 * called at any time. The engine's possession callbacks move the replication proxies and put the
 * build gun away. Killing the character and adding items are done by the server, to which a client
 * sends a request.
 */
#include "Player/KRPlayerController.h"

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRTutorialIntroManager.h"
#include "UI/KRGameUI.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "World/KRFoliageStateRepProxy.h"

// In a vehicle the character is its driver, since the pawn is then the vehicle itself. The result
// is null without a pawn and in a vehicle without a driver.
AKRCharacterBase* AKRPlayerController::GetControlledCharacter() const
{
	const AKRDriveablePawn* const Vehicle = Cast<AKRDriveablePawn>( GetPawn() );
	return Vehicle ? Vehicle->GetDriver() : Cast<AKRCharacterBase>( GetPawn() );
}

AKRCharacterPlayer* AKRPlayerController::GetControlledPlayerCharacter() const { return Cast<AKRCharacterPlayer>( GetControlledCharacter() ); }

bool AKRPlayerController::ControlledCharacterIsAliveAndWell() const
{
	const AKRCharacterBase* const ControlledCharacter = GetControlledCharacter();
	return IsValid( ControlledCharacter ) && ControlledCharacter->IsAliveAndWell();
}

// Without a pawn the result is the world's origin, which a caller cannot tell from a real position
// there.
FVector AKRPlayerController::GetPawnLocation() const { return GetPawn() ? GetPawn()->GetActorLocation() : FVector::ZeroVector; }

bool AKRPlayerController::IsPlayingIntroSequence() const
{
	const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( GetPawn() );
	return Body && Body->IsInStartingPod();
}

// ---------------------------------------------------------------------------------------------------------------------
// Possession

void AKRPlayerController::SetPawn( APawn* newPawn )
{
	// Must come before Super, after which GetPawn() would already return the new pawn.
	StaticOnControlledPawnChanged.Broadcast( this, GetPawn(), newPawn );
	Super::SetPawn( newPawn );
	if( IsLocalController() )
	{
		// The keys change hands before PawnChanged, so that its listeners find them with the new
		// pawn.
		HandOverKeys( newPawn );
		PawnChanged.Broadcast( newPawn );
	}

	if( newPawn && mIsRespawning )
	{
		if( PlayerCameraManager )
		{
			// The view must not blend over from the place of the old body.
			FMinimalViewInfo View = PlayerCameraManager->GetCameraCacheView();
			// Only the location is replaced. The rotation and field of view of the cached view
			// stay.
			View.Location = newPawn->GetActorLocation();
			PlayerCameraManager->FillCameraCache( View );
		}
		// The flag can arrive before the body does, so its handler runs again now that there is
		// one.
		OnRep_IsRespawning();
	}

	if( AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( newPawn ); Body && Body->IsBuildGunEquipped() )
	{
		Body->ToggleBuildGun();
	}
	if( IsLocalController() )
	{
		// Whoever dies in a portal leaves it with a new body.
		const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( newPawn );
		// One step above the priority of the context for the dead, so that the portal's keys win
		// if both are bound.
		SetMappingContextBound( mMappingContextInPortal, Body && Body->IsInPortal(), MODE_CONTEXT_PRIORITY + 1 );
	}
	// Has to follow Super::SetPawn, because all its checks look at GetPawn().
	UpdateInputOfBody();
}

void AKRPlayerController::HandOverKeys( APawn* newPawn )
{
	APawn* const OldPawn = mPawnWithKeys.Get();
	// The same pawn can be set again, and its bindings must then stay as they are.
	if( OldPawn == newPawn )
	{
		return;
	}
	mPawnWithKeys = newPawn;
	if( AKRDriveablePawn* const Vehicle = Cast<AKRDriveablePawn>( OldPawn ) )
	{
		Vehicle->ClearInputBindings( *this );
	}
	// The rest makes up for late or missing replication, which does not concern the side with
	// authority.
	if( HasAuthority() )
	{
		return;
	}
	// If a player gets out and in again within moments, the server has no change of the old pawn's controller to replicate.
	if( OldPawn )
	{
		OldPawn->Controller = nullptr;
		// Replication would call this after changing the controller. Since the change is made by
		// hand, so is the call.
		OldPawn->OnRep_Controller();
	}
	// The pawn that the server has told this player to control may be replaced for a moment by an older one, whose replication was late.
	if( newPawn && newPawn == AcknowledgedPawn && newPawn->GetController() == this )
	{
		newPawn->PawnClientRestart();
	}
}

void AKRPlayerController::TickPossession( float deltaTime )
{
	constexpr float Patience = 0.5f;
	const bool IsUnacknowledged = !HasAuthority() && GetPawn() && GetPawn() != AcknowledgedPawn;
	// The time starts again at 0 as soon as pawn and acknowledgement agree. With frames of 0.2
	// seconds it reaches 0.2, 0.4 and 0.6, so the server is asked on the third frame, and again
	// after three more if nothing has changed.
	mUnacknowledgedPawnTime = IsUnacknowledged ? mUnacknowledgedPawnTime + deltaTime : 0.f;
	if( mUnacknowledgedPawnTime > Patience )
	{
		mUnacknowledgedPawnTime = 0.f;
		if( !IsValid( AcknowledgedPawn ) )
		{
			// This client may have acknowledged a copy of the pawn that it has lost since. The server would not answer the question below.
			ServerAcknowledgePossession( nullptr );
		}
		// This call is unreliable and may get lost. The time was set back to 0 above, so another
		// follows if the mismatch lasts.
		ServerCheckClientPossession();
	}
}

void AKRPlayerController::OnPossess( APawn* pawnToPossess )
{
	Super::OnPossess( pawnToPossess );
	// Super has set the pawn by now, so the proxies leave the old body and follow the new one.
	AttachReplicationProxiesToPawn( false );
	if( mIsRespawning )
	{
		// The engine's restart of the pawn has given it a movement mode again.
		OnRep_IsRespawning();
	}
	else if( AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( GetPawn() ) )
	{
		// Skipped during a respawn, whose handler deals with the movement instead.
		Body->SetPlayerFlyingOnSpawn();
	}
	UpdateShoppingList();
}

/** Makes sure that a pawn which changes hands, or loses its connection, does not keep the build gun out. */
static void PutBuildGunAway( APawn* pawn )
{
	AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( pawn );
	if( !IsValid( Character ) )
	{
		return;
	}
	// On a client this may only send a request, which is why the gun itself is checked again
	// below.
	if( Character->IsBuildGunEquipped() )
	{
		Character->UnequipBuildGun();
	}
	// A client has only asked the server so far, and may never get an answer.
	if( AKRBuildGun* const Gun = Character->GetBuildGun(); IsValid( Gun ) && Gun->IsEquipped() )
	{
		Character->UnequipEquipment( Gun );
	}
}

// Runs on the machine of the player who takes the pawn over, and so covers a body whose gun was
// left out by its last use.
void AKRPlayerController::AcknowledgePossession( APawn* newPawn )
{
	Super::AcknowledgePossession( newPawn );
	PutBuildGunAway( newPawn );
}

bool AKRPlayerController::DestroyNetworkActorHandled()
{
	// Done while the controller still has its pawn, which can stay in the world after the
	// connection is gone.
	PutBuildGunAway( GetPawn() );
	return Super::DestroyNetworkActorHandled();
}

void AKRPlayerController::ClientRestart_Implementation( APawn* newPawn )
{
	Super::ClientRestart_Implementation( newPawn );
	if( mIsRespawning )
	{
		// Super has restarted the pawn, which undoes what the handler did to its movement.
		// OnPossess does the same on the server.
		OnRep_IsRespawning();
	}
}

void AKRPlayerController::ClientSetHUD_Implementation( TSubclassOf<AHUD> newHUDClass )
{
	Super::ClientSetHUD_Implementation( newHUDClass );
	if( AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( GetPawn() ) )
	{
		Body->Client_SetupHUD_Implementation( this ); // On a bad line, the server's call for the body can arrive before there is a HUD.
	}
}

void AKRPlayerController::OnUnPossess()
{
	Super::OnUnPossess();
	// The pawn is gone after Super, so this only detaches the proxies and leaves them where they
	// are.
	AttachReplicationProxiesToPawn( false );
	UpdateShoppingList();
}

// The engine's version destroys the pawn. This one only lets go of it, so the body stays in the
// world.
void AKRPlayerController::PawnLeavingGame()
{
	PonderRemoveDeadPawn();
	UnPossess();
}

void AKRPlayerController::UpdateShoppingList()
{
	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	// The player state may be missing, for instance while a player is leaving.
	if( State && State->GetShoppingListComponent() )
	{
		State->GetShoppingListComponent()->UpdateShoppingList();
	}
}

void AKRPlayerController::SpawnReplicationProxies()
{
	FActorSpawnParameters Parameters;
	Parameters.Owner = this;
	mFoliageStateRepProxy = GetWorld()->SpawnActor<AKRFoliageStateRepProxy>( Parameters );
	mLightweightBuildableRepProxy = GetWorld()->SpawnActor<AKRLightweightBuildableRepProxy>( Parameters );
	// A pawn possessed before BeginPlay found no proxies to attach, so they are attached here.
	AttachReplicationProxiesToPawn( true );
}

TArray<AActor*> AKRPlayerController::GetReplicationProxies() const
{
	TArray<AActor*> Proxies = { mFoliageStateRepProxy.Get(), mLightweightBuildableRepProxy.Get() };
	// A proxy is null on the host's own controller, and on a client until it has been replicated.
	// Callers can use the result without testing each entry.
	Proxies.RemoveAll( []( const AActor* proxy ) { return !IsValid( proxy ); } );
	return Proxies;
}

void AKRPlayerController::AttachReplicationProxiesToPawn( bool weldSimulatedBodies )
{
	for( AActor* const Proxy : GetReplicationProxies() )
	{
		// Detached in any case, so that without a new pawn the proxies do not stay with the old
		// one.
		Proxy->DetachFromActor( FDetachmentTransformRules::KeepWorldTransform );
		if( IsValid( GetPawn() ) )
		{
			Proxy->AttachToActor( GetPawn(), FAttachmentTransformRules( EAttachmentRule::SnapToTarget, weldSimulatedBodies ) );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// What happens to the character

void AKRPlayerController::OnControlledCharacterDied( AKRCharacterBase* character )
{
	if( mIsPhotoMode )
	{
		EnablePhotoMode( false );
	}
	// Set first, so that UpdateInputOfBody finds no difference afterwards and does not report the
	// same death twice.
	mIsBodyDead = true;
	SetMappingContextBound( mMappingContextDead, true, MODE_CONTEXT_PRIORITY );
	Super::OnControlledCharacterDied( character );
}

void AKRPlayerController::OnControlledCharacterRevived( AKRCharacterBase* character )
{
	// The counterpart of the death above. If the flag stayed true, the next UpdateInputOfBody
	// would report the revival again.
	mIsBodyDead = false;
	SetMappingContextBound( mMappingContextDead, false, MODE_CONTEXT_PRIORITY );
	Super::OnControlledCharacterRevived( character );
}

void AKRPlayerController::OnControlledCharacterPortalStateChanged( AKRCharacterPlayer* character, bool inPortal )
{
	if( mMappingContextInPortal )
	{
		SetMappingContextBound( mMappingContextInPortal, inPortal, MODE_CONTEXT_PRIORITY + 1 );
	}
	UpdateInputOfBody();
	// Widgets are closed only on the way in. On leaving, and on a controller that is not local,
	// the pointer is null.
	if( UKRGameUI* const GameUI = inPortal && IsLocalController() ? GetGameUI() : nullptr )
	{
		GameUI->PopAllWidgets();
	}
}

// The engine's count of ignore requests does not touch the mapping contexts. This and the two
// resets below therefore bring the movement context into line after each change.
void AKRPlayerController::SetIgnoreMoveInput( bool newMoveInput )
{
	Super::SetIgnoreMoveInput( newMoveInput );
	UpdateMovementMappingContext();
}

void AKRPlayerController::ResetIgnoreMoveInput()
{
	Super::ResetIgnoreMoveInput();
	UpdateMovementMappingContext();
}

void AKRPlayerController::ResetIgnoreInputFlags()
{
	Super::ResetIgnoreInputFlags();
	UpdateMovementMappingContext();
}

// ---------------------------------------------------------------------------------------------------------------------
// What the body takes from its player

bool AKRPlayerController::IsMoveInputIgnored() const
{
	const AKRCharacterPlayer* const Body = GetPawn<AKRCharacterPlayer>();
	// The state of the body is added to the engine's count without changing it, so no call is
	// needed to undo it once the body is under control again. In a vehicle Body is null and only
	// the count matters.
	return Super::IsMoveInputIgnored() || ( Body && !Body->IsUnderControl() );
}

bool AKRPlayerController::IsLookInputIgnored() const
{
	const AKRCharacterPlayer* const Body = GetPawn<AKRCharacterPlayer>();
	// A body that is out of control can still look around. Only a portal blocks that too.
	return Super::IsLookInputIgnored() || ( Body && Body->IsInPortal() );
}

void AKRPlayerController::UpdateInputOfBody()
{
	// The gate is replaced only when the place changes. Otherwise each call would wipe out the
	// gate that an onboarding step has set.
	if( const EGatedPlace Place = GetGatedPlace(); Place != mGatedPlace )
	{
		mGatedPlace = Place;
		SetDisabledInputGate( MakeInputGateFor( Place ) );
		if( mIsPhotoMode )
		{
			// The new gate has replaced the whole old one, including what photo mode had disabled
			// in it.
			SetInputsDisabledForPhotoMode( true );
		}
	}
	if( !IsLocalController() )
	{
		return;
	}

	AKRCharacterPlayer* const Body = GetPawn<AKRCharacterPlayer>();
	const bool IsDead = Body && !Body->IsAliveAndWell();
	// Catches a death or revival that came with a change of pawn and not as an event. The handlers
	// set mIsBodyDead, so each change is reported once.
	if( IsDead != mIsBodyDead )
	{
		IsDead ? OnControlledCharacterDied( Body ) : OnControlledCharacterRevived( Body );
	}
	if( IsMoveInputIgnored() != mIsMovementDisabled )
	{
		UpdateMovementMappingContext();
	}
}

// The tube is tested first and wins over water. Swimming counts only for a local controller, so
// the server's copy of a remote player knows just the tube.
AKRPlayerController::EGatedPlace AKRPlayerController::GetGatedPlace() const
{
	const AKRCharacterPlayer* const Body = GetPawn<AKRCharacterPlayer>();
	const UKRCharacterMovementComponent* const Movement = Body ? Body->GetKRMovementComponent() : nullptr;
	if( Movement && Movement->IsInHyperPipe() )
	{
		return EGatedPlace::HyperTube;
	}
	return Movement && Movement->IsSwimming() && IsLocalController() ? EGatedPlace::Water : EGatedPlace::None;
}

FDisabledInputGate AKRPlayerController::MakeInputGateFor( EGatedPlace place ) const
{
	// Outside the tutorial the starting point is an empty gate.
	FDisabledInputGate Gate = IsInTutorialMode() ? AKRTutorialIntroManager::Get( this )->GetInputGatesFromTutorialLevel() : FDisabledInputGate();
	if( place == EGatedPlace::None )
	{
		// Only a local controller follows the onboarding steps. The server's copy of a remote one would keep this step's gate for ever.
		return IsLocalController() ? Gate : FDisabledInputGate();
	}
	// True means disabled. These are cleared even where the tutorial had disabled them.
	Gate.mCrouch = Gate.mChat = Gate.mUse = Gate.mVehicleRecording = Gate.mPhotoMode = false;
	Gate.mDismantle = Gate.mResourceScanner = Gate.mBuildGun = true;
	if( place == EGatedPlace::Water )
	{
		Gate.mHotbar = true;
		return Gate;
	}
	// Use was allowed a few lines above and stays so in water. In the tube it is disabled again.
	Gate.mJump = Gate.mUse = true;
	// During the tutorial, the inventory and the flashlight keep what its own gate says.
	if( !IsInTutorialMode() )
	{
		Gate.mInventory = Gate.mFlashLight = true;
	}
	return Gate;
}

void AKRPlayerController::RestoreInputGateOfBody()
{
	// Forgetting the place makes a body in water or in a tube look as if it had just got there, so
	// its gate is built anew. For any other body nothing differs and the current gate stays.
	mGatedPlace = EGatedPlace::None;
	UpdateInputOfBody();
}

void AKRPlayerController::UpdateMovementMappingContext()
{
	// Remembered even without a player character, because UpdateInputOfBody compares against it.
	mIsMovementDisabled = IsMoveInputIgnored();
	if( AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>() )
	{
		PlayerCharacter->SetMappingContextEnabled( EPlayerMappingContextCategory::Movement, !mIsMovementDisabled );
	}
}

void AKRPlayerController::Suicide()
{
	// A client only sends the request. The server's implementation calls this method again, and
	// there it goes past this test.
	if( !HasAuthority() )
	{
		Server_Suicide();
		return;
	}
	const AKRCharacterBase* const Victim = GetControlledCharacter();
	// In a vehicle the driver is the victim. In the starting pod the request is ignored.
	if( IsValid( Victim ) && Victim->GetHealthComponent() && !IsPlayingIntroSequence() )
	{
		Victim->GetHealthComponent()->Kill();
	}
}

void AKRPlayerController::Server_Suicide_Implementation() { Suicide(); }

// ---------------------------------------------------------------------------------------------------------------------
// Giving items

UKRInventoryComponent* AKRPlayerController::GetControlledInventory() const
{
	const AKRCharacterPlayer* const Body = GetControlledPlayerCharacter();
	return Body ? Body->GetInventory() : nullptr;
}

// The result is a forecast from the caller's copy of the inventory. The request is sent even if
// there seems to be no room, since the server adds what fits.
bool AKRPlayerController::GiveItemStacks( TSubclassOf<UKRItemDescriptor> descriptor, int32 numberOfStacks )
{
	const UKRInventoryComponent* const Inventory = GetControlledInventory();
	if( !Inventory || !descriptor )
	{
		return false;
	}
	// One stack more than there are slots fits no better than any greater number.
	TArray<FInventoryStack> Stacks;
	// With 40 slots, a request for 1000 stacks is tested with 41, and a negative one with none.
	// The server still gets the number as it was asked for.
	Stacks.Init(
		FInventoryStack( UKRItemDescriptor::GetStackSize( descriptor ), descriptor ), FMath::Clamp( numberOfStacks, 0, Inventory->GetSizeLinear() + 1 ) );
	const bool HasRoom = Inventory->HasEnoughSpaceForStacks( Stacks );
	Server_GiveItemStacks( descriptor, numberOfStacks );
	return HasRoom;
}

bool AKRPlayerController::GiveItemSingle( TSubclassOf<UKRItemDescriptor> descriptor, int32 numberOfItems )
{
	const UKRInventoryComponent* const Inventory = GetControlledInventory();
	if( !Inventory || !descriptor )
	{
		return false;
	}
	// The whole number is tested as a single stack.
	const bool HasRoom = Inventory->HasEnoughSpaceForStack( FInventoryStack( numberOfItems, descriptor ) );
	Server_GiveItemSingle( descriptor, numberOfItems );
	return HasRoom;
}

void AKRPlayerController::Server_GiveItemStacks_Implementation( TSubclassOf<UKRItemDescriptor> descriptor, int32 numberOfStacks )
{
	// The stack size can only be read from a class, so a null one ends here.
	if( descriptor )
	{
		AddGivenItems( FInventoryStack( UKRItemDescriptor::GetStackSize( descriptor ), descriptor ), numberOfStacks );
	}
}

void AKRPlayerController::Server_GiveItemSingle_Implementation( TSubclassOf<UKRItemDescriptor> descriptor, int32 numberOfItems )
{
	AddGivenItems( FInventoryStack( numberOfItems, descriptor ), 1 );
}

void AKRPlayerController::AddGivenItems( const FInventoryStack& stack, int32 numTimes )
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	// Decided on the server, whatever the client's forecast was. A cheat manager or creative mode
	// is enough.
	const bool IsAllowed = CheatManager || ( GameState && GameState->IsCreativeModeEnabled() );
	UKRInventoryComponent* const Inventory = GetControlledInventory();
	if( !IsAllowed || !Inventory || !stack.HasItems() )
	{
		return;
	}
	// Ends at the first stack of which nothing could be added, so a huge number stops once the
	// inventory is full. If 3 are asked for and 2 fit, the third call adds 0 and ends the loop. A
	// number of 0 or less adds nothing.
	while( numTimes > 0 && Inventory->AddStack( stack, true ) > 0 )
	{
		--numTimes;
	}
}
