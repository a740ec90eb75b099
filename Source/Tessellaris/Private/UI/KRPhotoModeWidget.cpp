/*
 * Connects photo mode input to the photo mode manager and to the widget's own toggles.
 * Construction binds input tags to the Input_ handlers, which ignore zero values and call the
 * matching action. Actions meant for the manager do nothing when there is none. Further keys can
 * be added through ListenForInput.
 */
#include "UI/KRPhotoModeWidget.h"

#include "Input/KREnhancedInputComponent.h"
#include "InputActionValue.h"
#include "KRGameplayTags.h"
#include "Player/KRPhotoModeManager.h"
#include "UI/KRWidgetInput.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPhotoModeWidget )

void UKRPhotoModeWidget::NativeConstruct()
{
	Super::NativeConstruct();
	// ListenForInput may have created the component before construction; replacing it would lose
	// those bindings.
	if( !InputComponent )
	{
		InitializeInputComponent();
	}
	UKREnhancedInputComponent* const Input = Cast<UKREnhancedInputComponent>( InputComponent );
	// The component's class comes from the input settings, so the cast can fail. Then none of the
	// tags is bound.
	if( !Input )
	{
		return;
	}
	const FKRGameplayTags::FInputTags& Tags = FKRGameplayTags::Input;
	Input->BindActionByTag( Tags.PhotoMode_ToggleAdvancedPhotoMode, ETriggerEvent::Triggered, this, &ThisClass::Input_ToggleAdvancedPhotoMode );
	Input->BindActionByTag( Tags.PhotoMode_TogglePhotoModeDebug, ETriggerEvent::Triggered, this, &ThisClass::Input_TogglePhotoModeDebug );
	Input->BindActionByTag( Tags.PhotoMode_ToggleSequencer, ETriggerEvent::Triggered, this, &ThisClass::Input_ToggleSequencer );
	Input->BindActionByTag( Tags.PhotoMode_ToggleMouseControl, ETriggerEvent::Triggered, this, &ThisClass::Input_ToggleMouseControl );
	Input->BindActionByTag( Tags.PhotoMode_TakePhoto, ETriggerEvent::Triggered, this, &ThisClass::Input_TakePhoto );
}

void UKRPhotoModeWidget::NativeDestruct()
{
	Super::NativeDestruct();
	StopListeningForAllInputs();
}

void UKRPhotoModeWidget::Input_ToggleAdvancedPhotoMode( const FInputActionValue& actionValue )
{
	// A Released trigger, for one, fires with a value of zero, which must not toggle anything. The
	// other handlers check the same way.
	if( actionValue.IsNonZero() )
	{
		ToggleAdvancedPhotoMode();
	}
}

void UKRPhotoModeWidget::Input_TogglePhotoModeDebug( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		TogglePhotoModeDebug();
	}
}

void UKRPhotoModeWidget::Input_ToggleSequencer( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		ToggleSequencer();
	}
}

void UKRPhotoModeWidget::Input_ToggleMouseControl( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		ToggleMouseControl();
	}
}

void UKRPhotoModeWidget::Input_TakePhoto( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		TakePhoto();
	}
}

void UKRPhotoModeWidget::ToggleAdvancedPhotoMode()
{
	if( AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get( GetWorld() ) )
	{
		Manager->ToggleAdvancedPhotoMode();
	}
}

void UKRPhotoModeWidget::TogglePhotoModeDebug()
{
	if( AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get( GetWorld() ) )
	{
		Manager->Debug_ToggleDebug();
	}
}

void UKRPhotoModeWidget::ToggleMouseControl() { KRWidgetInput::ToggleMouseControl( *this ); }

void UKRPhotoModeWidget::ListenForInput( FInputChord chord, TEnumAsByte<EInputEvent> inputEvent, bool consume, FOnInputAction callback )
{
	// Callers need not wait for NativeConstruct, as the component is created on demand.
	if( !InputComponent )
	{
		InitializeInputComponent();
	}
	if( InputComponent )
	{
		KRWidgetInput::ListenForKey( *InputComponent, chord, inputEvent, consume, callback );
	}
}

void UKRPhotoModeWidget::StopListeningForAllInputs()
{
	if( InputComponent )
	{
		// The key bindings go first, while InputComponent is sure to exist: the engine's
		// StopListeningForAllInputActions deals with action bindings and may release the
		// component.
		InputComponent->KeyBindings.Reset();
		StopListeningForAllInputActions();
	}
}
