/*
 * Decides which input device the game reports and keeps the pointer in step with it. Two console
 * variables can force the answer, and SetInputDeviceMode sets them from the chosen mode. While one
 * is on, device changes from Slate are ignored, so listeners are not told of a device that
 * GetActiveInputDeviceType would deny. Focus changes, the debug overlay and the first launch
 * screen are handled here as well.
 */
#include "KRGameInstance.h"

#include "Blueprint/UserWidget.h"
#include "Engine/World.h"
#include "Framework/Application/SlateApplication.h"
#include "HAL/IConsoleManager.h"
#include "Settings/KRGameUserSettings.h"
#include "TimerManager.h"
#include "UI/KRDebugOverlayWidget.h"
#include "UI/KRUISettings.h"

// This is on by default, so mouse and keyboard are reported until SetInputDeviceMode or a console
// setting turns it off.
static TAutoConsoleVariable<bool> CVarForceMouseAndKeyboardDeviceType(
	TEXT( "kr.ForceMouseAndKeyboardDeviceType" ), true, TEXT( "Forces the device type to be Mouse and Keyboard rather than gamepad.\n" ) );

static TAutoConsoleVariable<bool> CVarForceGamepadDeviceType(
	TEXT( "kr.ForceGamepadDeviceType" ), false, TEXT( "Forces the device type to be only Gamepad rather than Keyboard and Mouse.\n" ) );

EInputDeviceType UKRGameInstance::GetActiveInputDeviceType()
{
	// The order decides when both variables are on: mouse and keyboard win. Without Slate they are
	// the answer too.
	if( CVarForceMouseAndKeyboardDeviceType.GetValueOnGameThread() )
	{
		return EInputDeviceType::MouseAndKeyboard;
	}
	if( CVarForceGamepadDeviceType.GetValueOnGameThread() )
	{
		return EInputDeviceType::Gamepad;
	}
	return FSlateApplication::IsInitialized() ? FSlateApplication::Get().GetLastInputDeviceType() : EInputDeviceType::MouseAndKeyboard;
}

void UKRGameInstance::OnLastInputDeviceTypeChanged( EInputDeviceType NewType )
{
	if( CVarForceMouseAndKeyboardDeviceType.GetValueOnGameThread() || CVarForceGamepadDeviceType.GetValueOnGameThread() )
	{
		return;
	}

	mOnActiveInputDeviceTypeChanged.Broadcast( NewType );

	// Touch counts as a pointer here, since just the gamepad is excluded. Hover events and the
	// cursor are switched together, so a hidden cursor does not highlight widgets.
	const bool IsPointerUsed = NewType != EInputDeviceType::Gamepad;
	FSlateApplication::Get().SetMouseHoverEventsEnabled( IsPointerUsed );
	FSlateApplication::Get().GetCursorUser()->SetCursorVisibility( IsPointerUsed );
}

void UKRGameInstance::AddAndCallDeviceTypeChangedCallback( FKRInputDeviceTypeChangedDelegate Delegate )
{
	if( Delegate.IsBound() )
	{
		// The new listener is called at once and so needs no separate query for the first state.
		// AddUnique keeps a repeated subscription from being called twice per change.
		Delegate.Execute( GetActiveInputDeviceType() );
		mOnActiveInputDeviceTypeChanged.AddUnique( Delegate );
	}
}

void UKRGameInstance::SetInputDeviceMode( EInputDeviceMode Mode )
{
	// A request for mouse and keyboard alone is stored as the mode that also accepts a gamepad.
	// The other modes are kept as given.
	mInputDeviceMode = Mode == EInputDeviceMode::InputDeviceMode_MouseAndKeyboard ? EInputDeviceMode::InputDeviceMode_MouseAndKeyboardAndGamepad : Mode;
	if( IsDedicatedServerInstance() )
	{
		return;
	}

	// This one must be off for the gamepad variable to count, as GetActiveInputDeviceType asks it
	// first.
	SetConsoleVariable( "kr.ForceMouseAndKeyboardDeviceType", false );
	SetConsoleVariable( "kr.ForceGamepadDeviceType", mInputDeviceMode == EInputDeviceMode::InputDeviceMode_Gamepad );
	SetConsoleVariable( "QVT.ForceControllerUI", true );
	SetConsoleVariable( "QVT.TabAndKeyNavigation", true );
}

void UKRGameInstance::SetConsoleVariable( const char* Name, bool Value )
{
	if( IConsoleVariable* Variable = IConsoleManager::Get().FindConsoleVariable( *FString( Name ) ) )
	{
		// The value is set at the priority the variable already has. A fixed lower priority would
		// be refused after a change from the console. A name that is not registered is ignored.
		Variable->SetWithCurrentPriority( Value );
	}
}

bool UKRGameInstance::GetConsoleVariableBool( const char* Name )
{
	const IConsoleVariable* Variable = IConsoleManager::Get().FindConsoleVariable( *FString( Name ) );
	// A variable that does not exist reads as false, just like one that is off.
	return Variable && Variable->GetBool();
}

void UKRGameInstance::OnFocusChanged( const FFocusEvent& FocusEvent, const FWeakWidgetPath& OldPath, const TSharedPtr<SWidget>& OldWidget,
	const FWidgetPath& NewPath, const TSharedPtr<SWidget>& NewWidget )
{
	if( const UWorld* World = GetWorld() )
	{
		// Slate calls this while the focus is still changing. The broadcast waits for the next
		// tick, when listeners can query the new focus.
		World->GetTimerManager().SetTimerForNextTick( this, &UKRGameInstance::BroadcastFocusChanged );
	}
}

UKRDebugOverlayWidget* UKRGameInstance::GetDebugOverlayWidget()
{
	// The widget is created on first use and then kept. If no suitable class is configured the
	// result is null, and the next call tries again.
	if( mDebugOverlayWidget )
	{
		return mDebugOverlayWidget;
	}
	UClass* OverlayClass = GetDefault<UKRUISettings>()->mDebugOverlayWidgetClass.LoadSynchronous();
	if( OverlayClass && OverlayClass->IsChildOf( UKRDebugOverlayWidget::StaticClass() ) )
	{
		mDebugOverlayWidget = CreateWidget<UKRDebugOverlayWidget>( this, OverlayClass );
	}
	return mDebugOverlayWidget;
}

bool UKRGameInstance::ShouldShowAlphaInfoScreen() const
{
	const UKRGameUserSettings* UserSettings = UKRGameUserSettings::GetKRGameUserSettings();
	// Without user settings the screen is shown unless it was already seen in this instance.
	return !mHasSeenAlphaInfoScreen && ( !UserSettings || UserSettings->ShouldShowFirstLaunchPopUpScreen() );
}

void UKRGameInstance::SetHasSeenAlphaInfoScreen()
{
	if( UKRGameUserSettings* UserSettings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		UserSettings->MarkFirstLaunchPopUpScreenAccepted();
	}
	// The flag is set even without user settings, so the screen does not return while this
	// instance lives.
	mHasSeenAlphaInfoScreen = true;
}
