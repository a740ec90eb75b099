/*
 * Fires a hook along the player's aim and hands the hit point to the character's movement
 * component. The player's machine traces, pays and sets or clears the hook, while the server
 * advances the movement in Tick(). A zero location means that there is no hook, and mIsHooked
 * follows that rule. The audio component can be attached to the character, and then Tick() keeps
 * it ahead of him.
 */
#include "Equipment/KRHookshot.h"

#include "AkComponent.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHookshot )

/** The channel of what shots hit. */
static constexpr ECollisionChannel HookTraceChannel = ECC_GameTraceChannel6;

AKRHookshot::AKRHookshot()
{
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mDefaultEquipmentActions = uint8( EDefaultEquipmentAction::PrimaryFire ) | uint8( EDefaultEquipmentAction::SecondaryFire );
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Scene" ) );
	mHookshotAudio = CreateDefaultSubobject<UAkComponent>( TEXT( "HookshotAudio" ) );
	mHookshotAudio->SetupAttachment( RootComponent );
}

void AKRHookshot::BeginPlay()
{
	Super::BeginPlay();
	// Read once at the start, because attaching with a snap later sets the relative location to
	// zero.
	mAudioDistance = float( mHookshotAudio->GetRelativeLocation().Size() );
}

void AKRHookshot::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	const AKRCharacterPlayer* const Holder = GetInstigatorCharacter();
	if( !Holder )
	{
		return;
	}
	if( UKRCharacterMovementComponent* const Movement = HasAuthority() ? Holder->GetKRMovementComponent() : nullptr )
	{
		Movement->UpdateHookshot( deltaSeconds, Holder->GetActorLocation() );
	}
	if( mHookshotAudio->GetAttachParent() != RootComponent )
	{
		// The sound sits in the direction of movement: with a distance of 100 and a velocity along
		// Y, it is 100 units along Y from the holder. At rest the direction is zero and the sound
		// stays at his location.
		mHookshotAudio->SetWorldLocation( Holder->GetActorLocation() + Holder->GetVelocity().GetSafeNormal() * mAudioDistance );
	}
}

void AKRHookshot::Equip( AKRCharacterPlayer* character )
{
	Super::Equip( character );
	if( HasAuthority() )
	{
		character->LandedDelegate.AddUniqueDynamic( this, &AKRHookshot::OwnerLanded );
	}
}

void AKRHookshot::UnEquip()
{
	// Releases the hook while the holder can still be reached.
	DisableEquipment();
	if( AKRCharacterPlayer* const Holder = GetInstigatorCharacter(); Holder && HasAuthority() )
	{
		Holder->LandedDelegate.RemoveAll( this );
	}
	Super::UnEquip();
}

void AKRHookshot::DisableEquipment()
{
	Super::DisableEquipment();
	WireDetach();
	const AKRCharacterPlayer* const Holder = GetInstigatorCharacter();
	if( UKRCharacterMovementComponent* const Movement = Holder && HasAuthority() ? Holder->GetKRMovementComponent() : nullptr )
	{
		// WireDetach() acts only where mIsHooked was set, which is the player's machine. The
		// server clears its own movement component here.
		Movement->SetHookLocation( FVector::ZeroVector );
	}
}

void AKRHookshot::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	const AKRCharacterPlayer* const Holder = GetInstigatorCharacter();
	mCachedMovementComponent = Holder ? Holder->GetKRMovementComponent() : nullptr;
}

void AKRHookshot::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	// These actions are raised on the server too, where they would pay and set the hook a second time.
	if( !IsLocalInstigator() || actionEvent != EDefaultEquipmentActionEvent::Pressed )
	{
		return;
	}
	if( action == EDefaultEquipmentAction::PrimaryFire )
	{
		OnPrimaryFirePressed();
	}
	else
	{
		OnSecondaryFirePressed();
	}
}

void AKRHookshot::OnPrimaryFirePressed()
{
	const AKRCharacterPlayer* const Holder = GetInstigatorCharacter();
	if( !Holder || !mCachedMovementComponent.IsValid() )
	{
		return;
	}
	// A shot that cannot be paid for also releases a hook that is still set.
	if( !CanAffordUse() )
	{
		DidNotAffordUse();
		WireDetach();
		return;
	}

	const FVector Start = Holder->GetPawnViewLocation();
	const FVector End = Start + Holder->GetBaseAimRotation().Vector() * mMaxHookDistance;
	FHitResult Hit;
	const bool HasHit = GetWorld()->LineTraceSingleByChannel( Hit, Start, End, HookTraceChannel, { SCENE_QUERY_STAT( Hookshot ), false, Holder } )
		&& IsValid( Hit.GetActor() );
	// Only a hit is charged. A miss costs nothing but lets go of the present hook.
	if( HasHit )
	{
		// A hook at the origin must differ from no hook.
		SetHook( Hit.ImpactPoint.IsZero() ? FVector::UpVector : Hit.ImpactPoint );
		ChargeForUse();
	}
	else
	{
		WireDetach();
	}
	OnFire( HasHit, Hit );
}

void AKRHookshot::SetHook( const FVector& location )
{
	mIsHooked = !location.IsZero();
	mCachedMovementComponent->SetHookLocation( location );
}

void AKRHookshot::WireDetach()
{
	// Without this test, OnWireDetach() would also be raised for a miss with no hook set.
	if( mIsHooked && mCachedMovementComponent.IsValid() )
	{
		SetHook( FVector::ZeroVector );
		OnWireDetach();
	}
}

void AKRHookshot::MoveAudioSourceInFrontOfPlayer()
{
	if( const AKRCharacterPlayer* const Holder = GetInstigatorCharacter() )
	{
		mHookshotAudio->AttachToComponent( Holder->GetRootComponent(), FAttachmentTransformRules::SnapToTargetIncludingScale );
	}
}

void AKRHookshot::RestoreAudioSourceToOriginalLocation()
{
	mHookshotAudio->AttachToComponent( RootComponent, FAttachmentTransformRules::SnapToTargetIncludingScale );
}
