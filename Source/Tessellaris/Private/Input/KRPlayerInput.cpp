/*
 * Feeds Slate's key and mouse button events to the player's input object before the widgets see
 * them. A pre-processor registered with Slate forwards each event to its owner, which offers key
 * events to the Blueprint pre-processors and then to UKRUserWidget; the first to return true
 * consumes the event. The owner also notes which keys went up. ProcessInputStack later simulates a
 * release for the noted keys that the input still holds as pressed, so that a key-up consumed
 * elsewhere does not leave a key stuck.
 */
#include "Input/KRPlayerInput.h"

#include "Engine/World.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"
#include "Input/KRBlueprintInputPreprocessor.h"
#include "InputMappingContext.h"
#include "KRConstants.h"
#include "KRGameInstance.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRUserWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintInputPreprocessor )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerInput )

static bool IsMouseAndKeyboardForced() { return UKRGameInstance::GetConsoleVariableBool( "kr.ForceMouseAndKeyboardDeviceType" ); }

static bool IsDroppedGamepadKey( const FKeyEvent& keyEvent ) { return keyEvent.GetKey().IsGamepadKey() && IsMouseAndKeyboardForced(); }

UKRPlayerInputPreProcessor::UKRPlayerInputPreProcessor( UKRPlayerInput* owner )
	: mOwner( owner )
{}

bool UKRPlayerInputPreProcessor::HandleKeyDownEvent( FSlateApplication& slateApp, const FKeyEvent& keyEvent )
{
	// A dropped gamepad key counts as handled, so neither the owner nor the widgets get it, and it
	// never enters mPendingReleasedKeys.
	return IsDroppedGamepadKey( keyEvent ) || ( mOwner.IsValid() && mOwner->HandleKeyDownEvent( keyEvent ) );
}

bool UKRPlayerInputPreProcessor::HandleKeyUpEvent( FSlateApplication& slateApp, const FKeyEvent& keyEvent )
{
	return IsDroppedGamepadKey( keyEvent ) || ( mOwner.IsValid() && mOwner->HandleKeyUpEvent( keyEvent ) );
}

bool UKRPlayerInputPreProcessor::HandleAnalogInputEvent( FSlateApplication& slateApp, const FAnalogInputEvent& analogEvent )
{
	// Analog events carry stick and trigger movement, so while mouse and keyboard are forced they
	// are consumed here without asking the owner.
	return IsMouseAndKeyboardForced();
}

bool UKRPlayerInputPreProcessor::HandleMouseButtonDownEvent( FSlateApplication& slateApp, const FPointerEvent& mouseEvent )
{
	if( mOwner.IsValid() )
	{
		mOwner->HandleMouseButtonDownEvent( mouseEvent );
	}
	// The owner just tracks the button; returning false lets the click go on to the widgets and
	// the viewport.
	return false;
}

bool UKRPlayerInputPreProcessor::HandleMouseButtonUpEvent( FSlateApplication& slateApp, const FPointerEvent& mouseEvent )
{
	if( mOwner.IsValid() )
	{
		mOwner->HandleMouseButtonUpEvent( mouseEvent );
	}
	return false;
}

UKRPlayerInput* UKRPlayerInput::Get( const APlayerController* playerController )
{
	// The cast also gives null when the controller has no input object yet or uses another input
	// class.
	return playerController ? Cast<UKRPlayerInput>( playerController->PlayerInput ) : nullptr;
}

void UKRPlayerInput::PostInitProperties()
{
	Super::PostInitProperties();

	// The class default object belongs to no player, and would show each event to the widgets a second time.
	if( FSlateApplication::IsInitialized() && !IsTemplate() )
	{
		mInputPreProcessor = MakeShared<UKRPlayerInputPreProcessor>( this );
		// Index 0 places it ahead of the pre-processors registered so far. Slate keeps its own
		// shared reference, so BeginDestroy has to unregister it; resetting the member alone would
		// leave it active.
		FSlateApplication::Get().RegisterInputPreProcessor( mInputPreProcessor, 0 );
	}
}

void UKRPlayerInput::BeginDestroy()
{
	Super::BeginDestroy();
	// At engine exit Slate can be gone before this object is destroyed.
	if( FSlateApplication::IsInitialized() )
	{
		FSlateApplication::Get().UnregisterInputPreProcessor( mInputPreProcessor );
	}
	mInputPreProcessor.Reset();
}

bool UKRPlayerInput::HandleKeyDownEvent( const FKeyEvent& keyEvent )
{
	UE_LOG( LogInput, Log, TEXT( "KRPlayerInput::HandleKeyDownEvent: %s" ), *keyEvent.GetKey().ToString() );
	// A new press cancels a release that still waits from before. Otherwise ProcessInputStack
	// could release a key that is down again.
	mPendingReleasedKeys.Remove( keyEvent.GetKey() );
	return AskBlueprintPreprocessors( &IKRBlueprintInputPreprocessor::Execute_HandleKeyDownEvent, keyEvent )
		|| UKRUserWidget::PreprocessKeyDownEvent( keyEvent );
}

bool UKRPlayerInput::HandleKeyUpEvent( const FKeyEvent& keyEvent )
{
	UE_LOG( LogInput, Log, TEXT( "KRPlayerInput::HandleKeyUpEvent: %s" ), *keyEvent.GetKey().ToString() );
	// Noted before a handler can consume the event, since a consumed key-up does not reach the
	// normal input path. Two key-ups in one frame still give one entry.
	mPendingReleasedKeys.AddUnique( keyEvent.GetKey() );
	return AskBlueprintPreprocessors( &IKRBlueprintInputPreprocessor::Execute_HandleKeyUpEvent, keyEvent )
		|| UKRUserWidget::PreprocessKeyUpEvent( GetWorld(), keyEvent );
}

void UKRPlayerInput::HandleMouseButtonDownEvent( const FPointerEvent& mouseEvent )
{
	UE_LOG( LogInput, Log, TEXT( "KRPlayerInput::HandleMouseButtonDownEvent: %s" ), *mouseEvent.GetEffectingButton().ToString() );
	mPendingReleasedKeys.Remove( mouseEvent.GetEffectingButton() );
}

void UKRPlayerInput::HandleMouseButtonUpEvent( const FPointerEvent& mouseEvent )
{
	UE_LOG( LogInput, Log, TEXT( "KRPlayerInput::HandleMouseButtonUpEvent: %s" ), *mouseEvent.GetEffectingButton().ToString() );
	mPendingReleasedKeys.AddUnique( mouseEvent.GetEffectingButton() );
}

// Asks the pre-processors in the order they were added and stops at the first that consumes the
// event. The handler is a generated Execute_ function, which works for native and Blueprint
// implementations alike.
bool UKRPlayerInput::AskBlueprintPreprocessors( bool ( *handler )( UObject*, const FKeyEvent& ), const FKeyEvent& keyEvent ) const
{
	// A pre-processor may add or remove pre-processors from its handler.
	const TArray<TObjectPtr<UObject>> Preprocessors = mBlueprintPreprocessors;
	for( UObject* const Preprocessor : Preprocessors )
	{
		if( IsValid( Preprocessor ) && handler( Preprocessor, keyEvent ) )
		{
			return true;
		}
	}
	return false;
}

void UKRPlayerInput::AddBlueprintInputPreprocessor( APlayerController* playerController, TScriptInterface<IKRBlueprintInputPreprocessor> preprocessor )
{
	UKRPlayerInput* const Input = Get( playerController );
	UObject* const Object = preprocessor.GetObject();
	// The class is asked rather than the interface pointer, because that pointer is null for an
	// object that implements the interface in Blueprint.
	if( Input && Object && Object->GetClass()->ImplementsInterface( UKRBlueprintInputPreprocessor::StaticClass() ) )
	{
		Input->mBlueprintPreprocessors.AddUnique( Object );
	}
}

void UKRPlayerInput::RemoveBlueprintInputPreprocessor( APlayerController* playerController, TScriptInterface<IKRBlueprintInputPreprocessor> preprocessor )
{
	if( UKRPlayerInput* const Input = Get( playerController ) )
	{
		Input->mBlueprintPreprocessors.Remove( preprocessor.GetObject() );
	}
}

void UKRPlayerInput::ProcessInputStack( const TArray<UInputComponent*>& inputComponentStack, const float deltaTime, const bool gamePaused )
{
	// Keys are pruned on both sides of Super. The first pass drops keys that were not held to
	// begin with, the second those that Super has just released from events that did arrive. What
	// remains was held before and is held still, although its key-up was seen.
	PrunePendingReleasedKeys();
	Super::ProcessInputStack( inputComponentStack, deltaTime, gamePaused );
	PrunePendingReleasedKeys();

	for( const FKey& Key : mPendingReleasedKeys )
	{
		UE_LOG( LogInput, Log, TEXT( "UKRPlayerInput simulated released key %s" ), *Key.ToString() );
		SimulateRelease( Key );
	}
	mPendingReleasedKeys.Empty();
}

void UKRPlayerInput::PrunePendingReleasedKeys()
{
	mPendingReleasedKeys.RemoveAll( [ this ]( const FKey& key ) { return !key.IsValid() || !IsPressed( key ); } );
}

// Feeds a release through InputKey as if the device had sent it, so bindings see an ordinary
// release. The frame time is a fixed 1/60 s, not the real one.
void UKRPlayerInput::SimulateRelease( const FKey& key )
{
	FInputKeyParams Release;
	Release.Key = key;
	Release.Event = IE_Released;
	Release.NumSamples = 1;
	Release.DeltaTime = 1.f / 60.f;
	InputKey( Release );
}

// Releases the left and right mouse buttons and makes them read as up at once. Without a world
// nothing happens, because the transition time is taken from it.
void UKRPlayerInput::FlushMouseKeys()
{
	const UWorld* const World = GetWorld();
	if( !World )
	{
		return;
	}
	for( const FKey& Button : { EKeys::LeftMouseButton, EKeys::RightMouseButton } )
	{
		// Must be asked before the state below is cleared, or no release would be sent.
		if( IsPressed( Button ) )
		{
			SimulateRelease( Button );
		}
		if( FKeyState* const State = GetKeyState( Button ) )
		{
			State->RawValue = FVector::ZeroVector;
			State->bDown = false;
			// With both flags cleared, the button counts as held neither now nor in the previous
			// frame.
			State->bDownPrevious = false;
			State->LastUpDownTransitionTime = static_cast<float>( World->GetRealTimeSeconds() );
		}
	}
}

float UKRPlayerInput::SmoothMouse( float mouseDelta, uint8& sampleCount, int32 index )
{
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	// Without settings, or with the option off, the raw delta passes through and sampleCount is
	// left as it was.
	return Settings && Settings->GetBoolOptionValue( KRUserSettingName::EnableMouseSmoothing ) ? Super::SmoothMouse( mouseDelta, sampleCount, index )
																							   : mouseDelta;
}

void UKRPlayerInput::DumpKeyStates() const
{
	UE_LOG( LogInput, Log, TEXT( "######################### BEGIN DumpKeyState ############################" ) );
	for( const TPair<FKey, FKeyState>& Entry : GetKeyStateMap() )
	{
		UE_LOG( LogInput, Log, TEXT( "%s - %d (%s)" ), *Entry.Key.ToString(), Entry.Value.bDown ? 1 : 0, *Entry.Value.RawValue.ToString() );
	}
	UE_LOG( LogInput, Log, TEXT( "######################### END DumpKeyState ############################" ) );
}
