/*
 * Keeps a separate music player actor, mBoomBoxPlayer, in step with the equipment that carries it.
 * As the equipment is slotted in, equipped, put away or removed, the server attaches the player
 * actor to the equipment or at the character's eyes, sets its mode, and allows or forbids
 * playback. Clients link themselves to the replicated player actor and play the equip effects.
 * SetBoomBoxPlayer swaps one player actor for another and carries tape, permission and running
 * montage over. The input handlers do nothing while there is no valid player actor.
 */
#include "Equipment/KREquipmentBoomBox.h"

#include "Animation/AnimInstance.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Factory/KRFactorySettings.h"
#include "Input/KREnhancedInputComponent.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentBoomBox )

AKREquipmentBoomBox::AKREquipmentBoomBox()
{
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}

void AKREquipmentBoomBox::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKREquipmentBoomBox, mBoomBoxPlayer );
}

void AKREquipmentBoomBox::BeginPlay()
{
	Super::BeginPlay();
	// On a client the server's player actor may have replicated already. If not, a local one fills
	// in until OnRep_BoomBoxPlayer replaces it.
	if( !IsValid( mBoomBoxPlayer ) )
	{
		mBoomBoxPlayer = SpawnBoomBoxPlayer();
	}
	if( !mBoomBoxPlayer )
	{
		return;
	}
	LinkBoomBoxPlayer();
	if( HasAuthority() )
	{
		// LoadFromItemState can come before there is a player actor. The state it kept is handed
		// over here.
		if( mCachedItemState.IsValid() )
		{
			mBoomBoxPlayer->LoadFromItemState( mCachedItemState );
		}
		PlaceBoomBoxPlayer();
		mBoomBoxPlayer->SetPlaybackAllowedByEquipStatus( true );
	}
}

void AKREquipmentBoomBox::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( IsValid( mBoomBoxPlayer ) )
	{
		mBoomBoxPlayer->Destroy();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The player actor

AKRBoomBoxPlayer* AKREquipmentBoomBox::SpawnBoomBoxPlayer()
{
	const TSubclassOf<AKRBoomBoxPlayer> PlayerClass = UKRFactorySettings::Get()->mBoomBoxPlayerClass;
	if( !PlayerClass )
	{
		UE_LOG( LogEquipment, Error, TEXT( "%s has no music player: the factory settings name no class for it." ), *GetName() );
		return nullptr;
	}
	// Spawning is deferred so that mOwningCharacter is set before the player actor's BeginPlay
	// runs in FinishSpawning.
	AKRBoomBoxPlayer* const Player = GetWorld()->SpawnActorDeferred<AKRBoomBoxPlayer>(
		PlayerClass, FTransform::Identity, GetOwner(), nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	if( Player )
	{
		Player->mOwningCharacter = GetOwner<AKRCharacterPlayer>();
		Player->FinishSpawning( FTransform::Identity );
	}
	return Player;
}

void AKREquipmentBoomBox::LinkBoomBoxPlayer()
{
	mBoomBoxPlayer->SetEquipmentActor( this );
	// The visibility may have been set before this player actor was linked, so it is copied from
	// the equipment's present state.
	mBoomBoxPlayer->GetMesh()->SetHiddenInGame( IsHidden() );
}

void AKREquipmentBoomBox::SetEquipmentVisibility_Implementation( bool isVisible )
{
	Super::SetEquipmentVisibility_Implementation( isVisible );
	if( IsValid( mBoomBoxPlayer ) )
	{
		mBoomBoxPlayer->GetMesh()->SetHiddenInGame( !isVisible );
	}
}

void AKREquipmentBoomBox::AttachToEyes( AKRBoomBoxPlayer& player, AKRCharacterPlayer& character )
{
	FVector Eyes;
	FRotator View;
	character.GetActorEyesViewPoint( Eyes, View );
	// The old attachment has to go before the move, and KeepWorldTransform then holds the player
	// actor at the eye point while it follows the character.
	player.DetachFromActor( FDetachmentTransformRules::KeepWorldTransform );
	player.SetActorLocationAndRotation( Eyes, View );
	player.AttachToActor( &character, FAttachmentTransformRules::KeepWorldTransform );
}

void AKREquipmentBoomBox::PlaceBoomBoxPlayer()
{
	// In the hands, the player actor snaps to the equipment. Put away, it rides at its character's
	// eyes, and without a valid character it stays where it is, but the hidden mode is set all the
	// same.
	if( IsEquipped() )
	{
		mBoomBoxPlayer->AttachToActor( this, FAttachmentTransformRules::SnapToTargetIncludingScale );
	}
	else if( IsValid( mBoomBoxPlayer->mOwningCharacter ) )
	{
		AttachToEyes( *mBoomBoxPlayer, *mBoomBoxPlayer->mOwningCharacter );
	}
	mBoomBoxPlayer->SetMode( IsEquipped() ? EBoomBoxMode::EquippedVisible : EBoomBoxMode::EquippedHidden );
}

void AKREquipmentBoomBox::SetBoomBoxPlayer( AKRBoomBoxPlayer* player )
{
	if( player == mBoomBoxPlayer )
	{
		return;
	}
	// This has to come before the old player actor is destroyed, because the montage and its
	// position are read from that actor's mesh.
	TransferMontagesToNewBoomBoxPlayer( mBoomBoxPlayer, player );
	if( IsValid( mBoomBoxPlayer ) )
	{
		if( IsValid( player ) )
		{
			// The new player actor takes over the tape and the playback permission, so a swap does
			// not change what is allowed.
			player->mNextTape = mBoomBoxPlayer->mNextTape;
			player->SetPlaybackAllowedByEquipStatus( mBoomBoxPlayer->IsPlaybackAllowedByEquippedStatus() );
		}
		mBoomBoxPlayer->Destroy();
	}
	// The member is changed before linking and placing, since LinkBoomBoxPlayer and
	// PlaceBoomBoxPlayer both work on it. With a null player the equipment is simply left without
	// one.
	mBoomBoxPlayer = player;
	if( IsValid( player ) )
	{
		LinkBoomBoxPlayer();
		player->SetOwningCharacter( IsEquipped() ? GetInstigatorCharacter() : GetOwner<AKRCharacterPlayer>() );
		PlaceBoomBoxPlayer();
	}
}

void AKREquipmentBoomBox::OnRep_BoomBoxPlayer( AKRBoomBoxPlayer* oldPlayer )
{
	TransferMontagesToNewBoomBoxPlayer( oldPlayer, mBoomBoxPlayer );
	// A client spawns a player actor of its own if it does not know the server's yet.
	if( IsValid( oldPlayer ) && oldPlayer != mBoomBoxPlayer && oldPlayer->HasAuthority() )
	{
		oldPlayer->Destroy();
	}
	if( IsValid( mBoomBoxPlayer ) )
	{
		LinkBoomBoxPlayer();
	}
}

void AKREquipmentBoomBox::TransferMontagesToNewBoomBoxPlayer( const AKRBoomBoxPlayer* oldPlayer, const AKRBoomBoxPlayer* newPlayer )
{
	const UAnimInstance* const Old = IsValid( oldPlayer ) ? oldPlayer->GetMesh()->GetAnimInstance() : nullptr;
	UAnimInstance* const New = IsValid( newPlayer ) ? newPlayer->GetMesh()->GetAnimInstance() : nullptr;
	// Both animation instances are needed, so nothing is played if either actor or its instance is
	// absent, or if no montage is active.
	if( UAnimMontage* const Montage = Old && New ? Old->GetCurrentActiveMontage() : nullptr )
	{
		// Starting at the old position lets the montage run on: one that was 1.5 seconds in
		// continues from 1.5 seconds.
		New->Montage_Play( Montage, 1.f, EMontagePlayReturnType::MontageLength, Old->Montage_GetPosition( Montage ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The slot

void AKREquipmentBoomBox::WasSlottedIn_Implementation( AKRCharacterPlayer* holder )
{
	// Before BeginPlay there is nothing to do here, because BeginPlay places the player actor and
	// allows playback itself.
	if( !HasAuthority() || !HasActorBegunPlay() || !IsValid( mBoomBoxPlayer ) || !IsValid( holder ) )
	{
		return;
	}
	AttachToEyes( *mBoomBoxPlayer, *holder );
	mBoomBoxPlayer->SetMode( EBoomBoxMode::EquippedHidden );
	mBoomBoxPlayer->SetPlaybackAllowedByEquipStatus( true );
	mBoomBoxPlayer->SetOwningCharacter( holder );
}

void AKREquipmentBoomBox::WasRemovedFromSlot_Implementation()
{
	if( HasAuthority() && IsValid( mBoomBoxPlayer ) )
	{
		// This is the step that forbids playback. Putting the equipment away leaves the permission
		// alone, so the music can go on while the item stays in its slot.
		mBoomBoxPlayer->SetPlaybackAllowedByEquipStatus( false );
		mBoomBoxPlayer->SetOwningCharacter( nullptr );
		mBoomBoxPlayer->DetachFromActor( FDetachmentTransformRules::KeepWorldTransform );
		mBoomBoxPlayer->SetMode( EBoomBoxMode::Undefined );
	}
}

void AKREquipmentBoomBox::WasEquipped_Implementation()
{
	if( !IsValid( mBoomBoxPlayer ) )
	{
		return;
	}
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// Placement and permission are the server's work, but the effects below run on every machine
	// that equips the item.
	if( HasAuthority() )
	{
		mBoomBoxPlayer->SetOwningCharacter( Character );
		PlaceBoomBoxPlayer();
		mBoomBoxPlayer->SetPlaybackAllowedByEquipStatus( true );
	}
	// The stinger is left out while music is playing, and the ordinary equip effects are used
	// instead.
	if( ShouldShowStinger() && !mBoomBoxPlayer->IsCurrentlyPlaying() )
	{
		mBoomBoxPlayer->PlayStingerEffects( Character );
	}
	else
	{
		mBoomBoxPlayer->PlayEquipEffects( Character );
	}
}

void AKREquipmentBoomBox::WasUnEquipped_Implementation()
{
	// UnEquip clears the instigator only after this call, so the character can still be reached
	// here.
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !Character )
	{
		return;
	}
	if( UAnimInstance* const Animation = Character->GetMesh1P()->GetAnimInstance() )
	{
		// A blend time of zero cuts the first person montages off at once, so none runs on after
		// the item has left the hands.
		Animation->StopAllMontages( 0.f );
	}
	if( HasAuthority() && IsValid( mBoomBoxPlayer ) )
	{
		AttachToEyes( *mBoomBoxPlayer, *Character );
		mBoomBoxPlayer->SetMode( EBoomBoxMode::EquippedHidden );
	}
}

FKRDynamicStruct AKREquipmentBoomBox::SaveToItemState_Implementation() const
{
	return IsValid( mBoomBoxPlayer ) ? mBoomBoxPlayer->SaveToItemState() : FKRDynamicStruct();
}

void AKREquipmentBoomBox::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState )
{
	// The state is kept even when it can be passed on at once, as BeginPlay needs it if the player
	// actor does not exist yet.
	mCachedItemState = itemState;
	if( IsValid( mBoomBoxPlayer ) )
	{
		mBoomBoxPlayer->LoadFromItemState( mCachedItemState );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The input

void AKREquipmentBoomBox::AddEquipmentActionBindings()
{
	// The base class adds its own bindings first. With any other type of input component, only
	// those exist.
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		const FKRGameplayTags::FInputTags& Tags = FKRGameplayTags::Input;
		Component->BindActionByTag( Tags.Equipment_BoomBox_PlayPause, ETriggerEvent::Triggered, this, &AKREquipmentBoomBox::Input_PlayPause );
		Component->BindActionByTag( Tags.Equipment_BoomBox_Turbobass, ETriggerEvent::Triggered, this, &AKREquipmentBoomBox::Input_Turbobass );
		Component->BindActionByTag( Tags.Equipment_BoomBox_ToggleMenu, ETriggerEvent::Triggered, this, &AKREquipmentBoomBox::Input_ToggleMenu );
		Component->BindActionByTag( Tags.Equipment_BoomBox_PutDown, ETriggerEvent::Triggered, this, &AKREquipmentBoomBox::Input_PutDown );
	}
}

void AKREquipmentBoomBox::Input_PlayPause( const FInputActionValue& actionValue )
{
	if( !actionValue.IsNonZero() || !IsValid( mBoomBoxPlayer ) )
	{
		return;
	}
	// One key does both jobs, and the state of the player actor at the time of the press decides
	// which sequence begins.
	if( mBoomBoxPlayer->IsCurrentlyPlaying() )
	{
		mBoomBoxPlayer->BeginStopSequence( GetInstigatorCharacter() );
	}
	else
	{
		mBoomBoxPlayer->BeginPlaySequence( GetInstigatorCharacter() );
	}
}

void AKREquipmentBoomBox::Input_Turbobass( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() && IsValid( mBoomBoxPlayer ) )
	{
		mBoomBoxPlayer->BeginTurboBassSequence( GetInstigatorCharacter() );
		OnBeginTurbobassSequence();
	}
}

void AKREquipmentBoomBox::Input_ToggleMenu( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() && IsValid( mBoomBoxPlayer ) )
	{
		OnMenuOpen();
	}
}

void AKREquipmentBoomBox::Input_PutDown( const FInputActionValue& actionValue )
{
	FTransform Place;
	// The look-at test comes last, so it runs only for a real press with a valid player actor. If
	// it finds no place, the boom box stays in the hands.
	if( actionValue.IsNonZero() && IsValid( mBoomBoxPlayer ) && mBoomBoxPlayer->GetCharacterLookAtTransform( Place ) )
	{
		mBoomBoxPlayer->PutDown( Place );
	}
}
