/*
 * Decides when equipment receives its holder's keys and turns them into default action events.
 * SetLocalControlActive adds or clears the bindings and the mapping context together, while open
 * widgets and ragdolling switch only the context. A key event passes through OnDefaultActionInput
 * to TriggerDefaultEquipmentActionEvent, which records what is held, forwards the event to the
 * server and calls the handlers. The handlers thus run on the owning client and again on the
 * server.
 */
#include "Equipment/KREquipment.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputMappingContext.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "UI/KROpenWidgets.h"

// A server also lists the controllers of remote players, so each one is tested. With several local
// players the first one found is returned.
static APlayerController* FindFirstLocalController( const UWorld& world )
{
	for( auto It = world.GetPlayerControllerIterator(); It; ++It )
	{
		if( APlayerController* const Controller = It->Get(); Controller && Controller->IsLocalController() )
		{
			return Controller;
		}
	}
	return nullptr;
}

/** Returns whether the holder can use the equipment's keys. Some widgets, such as the map, disable only those of the build gun. */
static bool AreKeysAvailable( const AKREquipment& equipment, const AKRCharacterPlayer& holder )
{
	// The holder's own IsInteractWidgetOpen() is out of date until a driver who gets out has his body back.
	const bool IsGun = equipment.IsA<AKRBuildGun>();
	const bool IsDisabled = IsDisabledByOpenWidget( holder, IsGun ? &UKRInteractWidget::mDisableBuildGunActions : &UKRInteractWidget::mDisablePlayerActions );
	return !IsDisabled && !holder.IsRagdolled();
}

void AKREquipment::SetLocalControlActive( bool active )
{
	// Does nothing once the item is unequipped, so control has to be switched off while it is
	// still equipped; the code below also relies on mPlayerCharacter.
	if( !IsEquipped() || mIsLocalControlActive == active )
	{
		return;
	}
	mIsLocalControlActive = active;
	if( active )
	{
		AddEquipmentActionBindings();
	}
	// On the way in the bindings come before the context, and on the way out the context goes
	// before the bindings.
	SetMappingContextApplied( active && AreKeysAvailable( *this, *mPlayerCharacter ) );
	if( !active )
	{
		ClearEquipmentActionBindings();
	}
	mPlayerCharacter->UpdateHUDCrosshair();
	if( GetNetMode() != NM_DedicatedServer )
	{
		UKRBlueprintFunctionLibrary::OccludeOutlineByActor( this, active );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The mapping context

int32 AKREquipment::GetMappingContextPriority() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// One above the character's own context, so that the equipment's mapping comes first where
	// both use a key: 3 for the character gives 4 here.
	return Character ? Character->GetMappingContextPriority() + 1 : 0;
}

AKRPlayerController* AKREquipment::FindMappingContextController() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !IsValid( Character ) )
	{
		return nullptr;
	}
	if( IsValid( Character->GetKRPlayerController() ) )
	{
		return Character->GetKRPlayerController();
	}
	// A possessed holder without a valid controller of his own falls back on the first local one;
	// an unpossessed holder gets none.
	return Character->IsPossessed() ? Cast<AKRPlayerController>( FindFirstLocalController( *GetWorld() ) ) : nullptr;
}

void AKREquipment::SetMappingContextApplied( bool applied )
{
	// Repeated calls with the same state stop here, so the widget and ragdoll callbacks may call
	// this freely.
	if( mIsMappingContextApplied == applied )
	{
		return;
	}
	mIsMappingContextApplied = applied;
	if( AKRCharacterPlayer* const Character = GetInstigatorCharacter(); Character && mNeedsDefaultEquipmentMappingContext )
	{
		Character->SetMappingContextEnabled( EPlayerMappingContextCategory::EquipmentActions, applied );
	}
	if( applied )
	{
		// Looked up only when applying and then remembered, so that removal reaches the same
		// controller even if the holder has lost it since.
		mMappingContextController = FindMappingContextController();
	}
	if( mMappingContext && mMappingContextController.IsValid() )
	{
		mMappingContextController->SetMappingContextBound( mMappingContext, applied, GetMappingContextPriority() );
	}
}

void AKREquipment::OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added )
{
	if( IsEquipped() )
	{
		// Worked out afresh instead of from the added flag, because another widget may still block
		// the keys when this one closes.
		SetMappingContextApplied( mIsLocalControlActive && AreKeysAvailable( *this, *mPlayerCharacter ) );
	}
}

void AKREquipment::OnCharacterRagdollStateChanged( bool isRagdolled )
{
	if( isRagdolled )
	{
		// Held actions are released first, since the key's own release may not arrive once the
		// context is gone.
		DisableEquipment();
	}
	SetMappingContextApplied( mIsLocalControlActive && AreKeysAvailable( *this, *mPlayerCharacter ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// The bindings and the default actions

void AKREquipment::AddEquipmentActionBindings()
{
	APlayerController* const Controller = FindFirstLocalController( *GetWorld() );
	if( !Controller )
	{
		UE_LOG( LogGame, Warning, TEXT( "%d [%s] Trying to add equipment bindings to a nullptr PlayerController" ), int32( GetNetMode() ), *GetFullName() );
		return;
	}
	// Creates InputComponent if there is none, so it must come before the cast. Subclasses call
	// this base method first for the same reason.
	EnableInput( Controller );
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		// All three events lead to the same handler, which tells a press from a release by the
		// value and not by the event.
		for( const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Canceled, ETriggerEvent::Completed } )
		{
			Component->BindActionByTag( FKRGameplayTags::Input.PlayerActions_PrimaryFire, Event, this, &AKREquipment::Input_DefaultPrimaryFire );
			Component->BindActionByTag( FKRGameplayTags::Input.PlayerActions_SecondaryFire, Event, this, &AKREquipment::Input_DefaultSecondaryFire );
		}
	}
}

void AKREquipment::ClearEquipmentActionBindings()
{
	if( InputComponent )
	{
		// Without a controller the engine takes the component off the input stack of every player
		// controller, which has to happen before it is destroyed.
		DisableInput( nullptr );
		InputComponent->ClearBindingsForObject( this );
		InputComponent->DestroyComponent();
		// Cleared so that the next EnableInput makes a new component instead of reusing the
		// destroyed one.
		InputComponent = nullptr;
	}
}

void AKREquipment::Input_DefaultPrimaryFire( const FInputActionValue& actionValue )
{
	const AKRCharacterPlayer* const Character = GetOwner<AKRCharacterPlayer>();
	if( Character && Character->CanInteractWithEnvironment() )
	{
		OnDefaultActionInput( EDefaultEquipmentAction::PrimaryFire, actionValue );
	}
}

void AKREquipment::Input_DefaultSecondaryFire( const FInputActionValue& actionValue )
{
	OnDefaultActionInput( EDefaultEquipmentAction::SecondaryFire, actionValue );
}

void AKREquipment::DisableEquipment()
{
	if( mHeldDefaultActions != 0 )
	{
		// The mask may hold both actions at once; a single Released event then clears both bits,
		// and the loop in the trigger method handles each in turn.
		TriggerDefaultEquipmentActionEvent( EDefaultEquipmentAction( mHeldDefaultActions ), EDefaultEquipmentActionEvent::Released );
	}
}

void AKREquipment::OnDefaultActionInput( EDefaultEquipmentAction action, const FInputActionValue& actionValue )
{
	// Actions that the equipment hasn't asked for stop here, before they are marked as held or
	// sent to the server.
	if( mDefaultEquipmentActions & uint8( action ) )
	{
		TriggerDefaultEquipmentActionEvent( action, actionValue.IsNonZero() ? EDefaultEquipmentActionEvent::Pressed : EDefaultEquipmentActionEvent::Released );
	}
}

void AKREquipment::TriggerDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	if( actionEvent == EDefaultEquipmentActionEvent::Pressed )
	{
		mHeldDefaultActions |= uint8( action );
	}
	else
	{
		mHeldDefaultActions &= ~uint8( action );
	}
	// The server's own pass has authority and so doesn't send the event again.
	if( action != EDefaultEquipmentAction::None && !HasAuthority() )
	{
		Server_TriggerDefaultEquipmentActionEvent( action, actionEvent );
	}
	for( const EDefaultEquipmentAction Each : { EDefaultEquipmentAction::PrimaryFire, EDefaultEquipmentAction::SecondaryFire } )
	{
		if( uint8( action ) & uint8( Each ) )
		{
			HandleDefaultEquipmentActionEvent( Each, actionEvent );
			DoHandleDefaultEquipmentActionEvent( Each, actionEvent );
		}
	}
}

void AKREquipment::Server_TriggerDefaultEquipmentActionEvent_Implementation( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	// The player may have pressed the key just before he fell into the water, fell over or died. He can no longer use the tool, and so never releases its key.
	const bool IsUsable = IsEquipped() && !mPlayerCharacter->IsRagdolled();
	// A release gets through even when the tool is unusable; otherwise the action would stay
	// marked as held on the server.
	if( IsUsable || actionEvent == EDefaultEquipmentActionEvent::Released )
	{
		TriggerDefaultEquipmentActionEvent( action, actionEvent );
	}
}
