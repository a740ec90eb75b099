/*
 * Plays a character from a cinematic sequence as if a person were at the controls. Attaching gives
 * the character a player state of its own and lets movement turn the body. Then each update turns
 * the sequence's changes of place into movement input and the wished stance, jump and held fire
 * into actions on the character. At begin play the authority also fills the inventory and equips
 * from it. The driver finds its character through its outer object, and blueprint hooks run after
 * the native work of each stage.
 */
#include "Player/KRPlayerCinematicDriver.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KRWeapon.h"
#include "GameFramework/GameModeBase.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRGameState.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerState.h"
#include "Resources/KREquipmentDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCinematicPlayerSettings )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerCinematicDriver )

AKRCharacterPlayer* UKRPlayerCinematicDriver::GetOwner() const { return Cast<AKRCharacterPlayer>( GetOuter() ); }

UWorld* UKRPlayerCinematicDriver::GetWorld() const
{
	// Default objects and archetypes do not belong to a character in a world, so they answer null
	// before the owner is asked for.
	const AKRCharacterPlayer* const Character = HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) ? nullptr : GetOwner();
	return Character ? Character->GetWorld() : nullptr;
}

AKREquipment* UKRPlayerCinematicDriver::GetHeldEquipment() const { return GetOwner() ? GetOwner()->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) : nullptr; }

// ---------------------------------------------------------------------------------------------------------------------
// The driver's life

void UKRPlayerCinematicDriver::AttachToOwner()
{
	if( AKRCharacterPlayer* const Character = GetOwner() )
	{
		// The player state comes first, so that the blueprint hook finds it in place, though it
		// can still be null on a client or after a failed spawn.
		SpawnCinematicPlayerState( *Character );
		SetDrivesMovement( true );
		K2_OnAttachToCharacter();
	}
}

void UKRPlayerCinematicDriver::SpawnCinematicPlayerState( AKRCharacterPlayer& character )
{
	// The game mode exists only with authority, so clients spawn no state of their own.
	const AGameModeBase* const GameMode = GetWorld()->GetAuthGameMode();
	if( !GameMode )
	{
		return;
	}
	check( GameMode->PlayerStateClass );
	FActorSpawnParameters Parameters;
	Parameters.Name = FName( character.GetName() + TEXT( "_CinematicPlayerState" ) );
	// The name is derived from the character, so a second state for the same one would clash. This
	// mode then makes the spawn return null instead of stopping the game or choosing another name.
	Parameters.NameMode = FActorSpawnParameters::ESpawnActorNameMode::Required_ReturnNull;
	Parameters.Instigator = &character;
	mCinematicPlayerState = Cast<AKRPlayerState>( GetWorld()->SpawnActor<APlayerState>( GameMode->PlayerStateClass, Parameters ) );
	if( !mCinematicPlayerState )
	{
		return;
	}
	// Name, hostility and colour are set before the character receives the state, so whatever
	// reacts to the new state sees it complete.
	mCinematicPlayerState->SetPlayerName( character.mCinematicPlayerSettings.PlayerName );
	mCinematicPlayerState->SetCreatureHostility( EPlayerHostilityMode::PHM_Retaliate );
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->ClaimPlayerColor( mCinematicPlayerState );
	}
	character.SetPlayerState( mCinematicPlayerState );
}

void UKRPlayerCinematicDriver::DestroyCinematicDriver()
{
	if( IsValid( mCinematicPlayerState ) )
	{
		// The colour must be given back while the state still exists, and the character must let
		// go of the state before it is destroyed. Clearing the pointer makes a second call
		// harmless.
		if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
		{
			GameState->ReleasePlayerColor( mCinematicPlayerState );
		}
		GetOwner()->SetPlayerState( nullptr );
		mCinematicPlayerState->Destroy();
		mCinematicPlayerState = nullptr;
	}
	SetDrivesMovement( false );
}

void UKRPlayerCinematicDriver::SetDrivesMovement( bool drives )
{
	if( UCharacterMovementComponent* const Movement = GetOwner() ? GetOwner()->GetCharacterMovement() : nullptr )
	{
		Movement->bOrientRotationToMovement = drives;
	}
}

void UKRPlayerCinematicDriver::OwnerBeginPlay()
{
	const AKRCharacterPlayer* const Character = GetOwner();
	// The first update measures its step from this location. Without it, the distance would be
	// taken from an old or zero position and could be mistaken for movement or a cut.
	mViewRotation = Character->GetActorRotation();
	mLastActorLocation = Character->GetActorLocation();
	// Only the authority may change the inventory, but the view and the blueprint hook are needed
	// on each machine.
	if( Character->HasAuthority() )
	{
		Internal_RefreshInventoryItems();
	}
	K2_OnCharacterBegunPlay();
}

// ---------------------------------------------------------------------------------------------------------------------
// Each frame

void UKRPlayerCinematicDriver::UpdateCinematicDriver( float deltaTime )
{
	AKRCharacterPlayer* const Character = GetOwner();
	if( UKRCharacterMovementComponent* const Movement = Character->GetKRMovementComponent() )
	{
		FollowSequence( *Character, deltaTime );
		Movement->SetWantsToSprintAndHoldSprint( mWantsToSprint, true, false );
	}

	// The wish is compared with the actual stance, so Crouch and UnCrouch are called only when
	// they differ, and again in the next frame if the character could not follow, as under a low
	// ceiling.
	if( mWantsToCrouch && !Character->bIsCrouched )
	{
		Character->Crouch();
	}
	else if( !mWantsToCrouch && Character->bIsCrouched )
	{
		Character->UnCrouch();
	}
	// While the jump key counts as pressed, no second press is sent.
	if( mWantsToJump && !Character->bPressedJump )
	{
		Character->Jump();
	}
	CountDownFire( EDefaultEquipmentAction::PrimaryFire, deltaTime, mPrimaryFireTimeLeft );
	CountDownFire( EDefaultEquipmentAction::SecondaryFire, deltaTime, mSecondaryFireTimeLeft );
	K2_UpdateCinematicDriver( deltaTime );
}

void UKRPlayerCinematicDriver::FollowSequence( AKRCharacterPlayer& character, float deltaTime )
{
	constexpr double MaxStep = 500.0; // A larger step is a cut.
	constexpr double MinStep = 1.0;
	// The character has walked since the sequence placed it. Counted in, that step would keep it from ever standing still.
	const FVector Location = character.GetActorLocation() - character.GetVelocity() * deltaTime;
	const FVector Step = Location - mLastActorLocation;
	// Stored before the tests below, so that after a cut the next step is measured from the new
	// place and following goes on.
	mLastActorLocation = Location;
	// A step of 600 across the ground is ignored as a cut, and one with no axis above 1 as
	// standing still. The time must be above zero because it is divided by below.
	if( character.mCinematicPlayerSettings.bInterpolateTransform && deltaTime > 0.f && Step.Size2D() <= MaxStep && !Step.IsNearlyZero( MinStep ) )
	{
		// Only the horizontal direction counts, so a purely vertical step gives no input. The
		// scale is large, 50 for a frame of 0.02 s, and the engine's character movement by default
		// limits input to length 1, so even a short step asks for full acceleration.
		character.AddMovementInput( Step.GetSafeNormal2D(), 1.f / deltaTime );
	}
}

FRotator UKRPlayerCinematicDriver::GetDesiredRotation( const FRotator& currentRotation ) const
{
	const AKRCharacterPlayer* const Character = GetOwner();
	if( !Character || !Character->mCinematicPlayerSettings.bUseMovementYawRotation )
	{
		return mViewRotation;
	}
	const FVector Acceleration = Character->GetCharacterMovement()->GetCurrentAcceleration();
	// Without acceleration there is no direction, and its yaw would come out as 0 and snap the
	// character round, so the current rotation stays. With an acceleration along positive Y the
	// yaw is 90, while pitch and roll come from the view.
	return Acceleration.SizeSquared() < UE_KINDA_SMALL_NUMBER ? currentRotation
															  : FRotator( mViewRotation.Pitch, Acceleration.Rotation().Yaw, mViewRotation.Roll );
}

// ---------------------------------------------------------------------------------------------------------------------
// Items

void UKRPlayerCinematicDriver::Internal_RefreshInventoryItems()
{
	// The items must be in the inventory before equipping, which takes them from there.
	UpdateDefaultInventoryItems();
	EquipItemsFromInventory();
}

void UKRPlayerCinematicDriver::UpdateDefaultInventoryItems()
{
	UKRInventoryComponent* const Inventory = GetOwner() ? GetOwner()->GetInventory() : nullptr;
	if( !Inventory )
	{
		return;
	}
	for( const FItemAmount& Item : GetOwner()->mCinematicPlayerSettings.DefaultInventoryItems )
	{
		// Only the shortfall is added: with 50 wanted and 20 present, 30 come in, and a second
		// refresh adds none. An entry without a class counts as nothing missing.
		const int32 NumMissing = Item.ItemClass ? Item.Amount - Inventory->GetNumItems( Item.ItemClass ) : 0;
		if( NumMissing > 0 )
		{
			Inventory->AddStack( FInventoryStack( NumMissing, Item.ItemClass ), true );
		}
	}
}

void UKRPlayerCinematicDriver::EquipItemsFromInventory()
{
	const UKRInventoryComponent* const Inventory = GetOwner() ? GetOwner()->GetInventory() : nullptr;
	if( !Inventory || !GetOwner()->mCinematicPlayerSettings.bAutoEquipEquipments )
	{
		return;
	}
	TArray<FInventoryStack> Stacks;
	// The loop walks over a copy, because equipping moves items out of the inventory while it
	// runs.
	Inventory->GetInventoryStacks( Stacks );
	for( const FInventoryStack& Stack : Stacks )
	{
		// The conversion gives null for a class that is no equipment descriptor, so ordinary items
		// are passed over.
		const TSubclassOf<UKREquipmentDescriptor> Descriptor = Stack.Item.ItemClass.Get();
		if( Descriptor && UKREquipmentDescriptor::GetEquipmentClass( Descriptor ) )
		{
			EquipItemFromInventory( Descriptor, true );
		}
	}
}

void UKRPlayerCinematicDriver::EquipItemFromInventory( TSubclassOf<UKREquipmentDescriptor> equipmentDescriptor, bool makeIndexActive )
{
	const AKRCharacterPlayer* const Character = GetOwner();
	const TSubclassOf<AKREquipment> EquipmentClass = equipmentDescriptor ? UKREquipmentDescriptor::GetEquipmentClass( equipmentDescriptor ) : nullptr;
	UKRInventoryComponentEquipment* const Slot = Character && EquipmentClass ? Character->GetEquipmentSlot( AKREquipment::GetEquipmentSlot( EquipmentClass ) )
																			 : nullptr;
	// Without a character, an equipment class or a fitting slot the source stays INDEX_NONE, and
	// the test below returns before it touches the slot.
	const int32 Source = Slot ? Character->GetInventory()->FindFirstIndexWithItemType( equipmentDescriptor ) : INDEX_NONE;
	if( Source == INDEX_NONE || Slot->GetSizeLinear() == 0 )
	{
		return;
	}
	const int32 EmptyIndex = Slot->FindEmptyIndex();
	// When all places are taken, the last one is the target: index 2 in a slot of three.
	const int32 Target = EmptyIndex != INDEX_NONE ? EmptyIndex : Slot->GetSizeLinear() - 1;
	UKRInventoryLibrary::MoveInventoryItem( Character->GetInventory(), Source, Slot, Target );
	// A slot with a single place has nothing to choose between. In a larger one each equipped item
	// becomes active in turn, so the last one stays selected.
	if( Slot->GetSizeLinear() >= 2 && makeIndexActive )
	{
		Slot->SetActiveIndex( Target );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Actions

void UKRPlayerCinematicDriver::PlayEmote( TSubclassOf<UKREmote> emote )
{
	if( AKRCharacterPlayer* const Character = GetOwner() )
	{
		Character->PlayEmote( emote );
	}
}

void UKRPlayerCinematicDriver::ToggleEquipmentHolster()
{
	if( AKRCharacterPlayer* const Character = GetOwner() )
	{
		Character->ToggleEquipment();
		// The countdown of a held shot is dropped, so that no release is sent later to whatever is
		// in hand by then. SetSelectedEquipmentIndex does the same.
		mPrimaryFireTimeLeft = 0.f;
	}
}

void UKRPlayerCinematicDriver::SetSelectedEquipmentIndex( int32 index )
{
	if( const AKRCharacterPlayer* const Character = GetOwner() )
	{
		Character->GetEquipmentSlot( EEquipmentSlot::ES_ARMS )->SetActiveIndex( index );
		mPrimaryFireTimeLeft = 0.f;
	}
}

// Presses the trigger of the held equipment. With a duration above zero the release is left to
// CountDownFire, which the update calls each frame; otherwise press and release follow each other
// in this call.
void UKRPlayerCinematicDriver::PressFire( EDefaultEquipmentAction action, float holdDuration, float& timeLeft )
{
	AKREquipment* const Equipment = GetHeldEquipment();
	if( !Equipment )
	{
		return;
	}
	Equipment->TriggerDefaultEquipmentActionEvent( action, EDefaultEquipmentActionEvent::Pressed );
	if( holdDuration > 0.f )
	{
		timeLeft = holdDuration;
	}
	else
	{
		Equipment->TriggerDefaultEquipmentActionEvent( action, EDefaultEquipmentActionEvent::Released );
	}
}

void UKRPlayerCinematicDriver::CountDownFire( EDefaultEquipmentAction action, float deltaTime, float& timeLeft )
{
	// With nothing in hand the time does not run on, so the countdown resumes when there is
	// equipment again.
	AKREquipment* const Equipment = timeLeft > 0.f ? GetHeldEquipment() : nullptr;
	if( !Equipment )
	{
		return;
	}
	// The lower limit makes the last value exactly 0, so the comparison below is reliable. A hold
	// of 0.05 s at 0.02 s a frame goes to 0.03, 0.01 and 0, with the release in the third update.
	timeLeft = FMath::Max( timeLeft - deltaTime, 0.f );
	if( timeLeft == 0.f )
	{
		Equipment->TriggerDefaultEquipmentActionEvent( action, EDefaultEquipmentActionEvent::Released );
	}
}

void UKRPlayerCinematicDriver::EquipmentPrimaryFire( float holdDuration )
{
	PressFire( EDefaultEquipmentAction::PrimaryFire, holdDuration, mPrimaryFireTimeLeft );
}

void UKRPlayerCinematicDriver::EquipmentSecondaryFire( float holdDuration )
{
	PressFire( EDefaultEquipmentAction::SecondaryFire, holdDuration, mSecondaryFireTimeLeft );
}

void UKRPlayerCinematicDriver::EquipmentReload()
{
	// The cast lets equipment that is no weapon, and empty hands, pass without effect. The change
	// of ammunition below relies on the same test.
	if( AKRWeapon* const Weapon = Cast<AKRWeapon>( GetHeldEquipment() ) )
	{
		Weapon->Reload();
	}
}

void UKRPlayerCinematicDriver::EquipmentChangeAmmoType( TSubclassOf<UKRAmmoType> ammoClass )
{
	if( AKRWeapon* const Weapon = Cast<AKRWeapon>( GetHeldEquipment() ) )
	{
		Weapon->SetDesiredAmmoClass( ammoClass );
	}
}
