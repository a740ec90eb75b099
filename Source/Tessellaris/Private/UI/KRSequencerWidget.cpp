/*
 * Lets the keyboard move a cursor along a photo mode sequence and add keys for the player's
 * location, rotation and FOV at that cursor. NativeConstruct binds the keys by function name to
 * the widget's input component, which ListenForInput creates on first use and
 * StopListeningForAllInputs discards. The sequence itself belongs to the photo mode manager; the
 * widget holds the cursor time and announces changes through OnCursorMoved and OnSequencerUpdated.
 */
#include "UI/KRSequencerWidget.h"

#include "Components/InputComponent.h"
#include "GameFramework/PlayerController.h"
#include "Player/KRPhotoModeManager.h"
#include "UI/KRWidgetInput.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSequencerWidget )

void UKRSequencerWidget::NativeConstruct()
{
	Super::NativeConstruct();
	mCachedPhotoModeManager = AKRPhotoModeManager::Get( GetWorld() );

	// Functions are bound by name, so renaming one must be repeated here. Repeats is true for the
	// cursor keys alone: holding Right keeps moving, while holding H adds its keys once.
	static const struct
	{
		FKey Key;
		FName Function;
		bool Repeats;
	} Keys[] = {
		{ EKeys::Right, "MoveCursorForward", true },
		{ EKeys::Left, "MoveCursorBackward", true },
		{ EKeys::H, "AddCurrentPlayerLocRotFOV", false },
		{ EKeys::J, "AddCurrentPlayerLocation", false },
		{ EKeys::K, "AddCurrentPlayerRotation", false },
		{ EKeys::L, "AddCurrentPlayerFOV", false },
		{ EKeys::O, "ToggleMouseControl", false },
		{ EKeys::Delete, "DeleteSelectedNodes", false },
	};
	// Release and double click need a handler as well, so that they are consumed along with the
	// press.
	FOnInputAction Discard;
	Discard.BindUFunction( this, "DiscardInput" );
	for( const auto& Each : Keys )
	{
		FOnInputAction Pressed;
		Pressed.BindUFunction( this, Each.Function );
		ListenForInputActionHelper( FInputChord( Each.Key ), false, Pressed, Discard, Discard, Each.Repeats );
	}
}

void UKRSequencerWidget::NativeDestruct()
{
	Super::NativeDestruct();
	StopListeningForAllInputs();
}

// ---------------------------------------------------------------------------------------------------------------------
// Input

void UKRSequencerWidget::ListenForInput( const FInputChord& chord, EInputEvent inputEvent, bool consume, FOnInputAction callback )
{
	if( !InputComponent )
	{
		InitializeInputComponent();
	}
	// The component stays null without an owning player; nothing is bound then.
	if( InputComponent )
	{
		KRWidgetInput::ListenForKey( *InputComponent, chord, inputEvent, consume, callback );
	}
}

void UKRSequencerWidget::ListenForInputActionHelper(
	const FInputChord& chord, bool unused, FOnInputAction pressed, FOnInputAction released, FOnInputAction doubleClick, bool repeat )
{
	// Right gets four bindings, since a repeat calls the pressed handler again; H gets three. The
	// bool parameter has no effect, as the bindings here always consume.
	ListenForInput( chord, IE_Pressed, true, pressed );
	if( repeat )
	{
		ListenForInput( chord, IE_Repeat, true, pressed );
	}
	ListenForInput( chord, IE_Released, true, released );
	ListenForInput( chord, IE_DoubleClick, true, doubleClick );
}

void UKRSequencerWidget::StopListeningForAllInputs()
{
	if( !InputComponent )
	{
		return;
	}
	InputComponent->KeyBindings.Empty();
	if( APlayerController* const Player = GetOwningPlayer() )
	{
		// The player must let go of the component before it is marked as garbage. Clearing the
		// pointer afterwards makes a second call harmless and lets ListenForInput create a new
		// one.
		Player->PopInputComponent( InputComponent );
	}
	InputComponent->ClearActionBindings();
	InputComponent->MarkAsGarbage();
	InputComponent = nullptr;
}

void UKRSequencerWidget::ToggleMouseControl() { KRWidgetInput::ToggleMouseControl( *this ); }

// ---------------------------------------------------------------------------------------------------------------------
// The sequence

void UKRSequencerWidget::MoveCursor( int32 numFrames )
{
	if( !IsValid( mCachedPhotoModeManager ) )
	{
		return;
	}
	const FFrameTime Moved = mCurrentFrameTime + FFrameTime( numFrames );
	const FFrameTime Start = mCachedPhotoModeManager->GetCurrentSequenceStart();
	const FFrameTime End = mCachedPhotoModeManager->GetCurrentSequenceEnd();
	// Only the bound that lies ahead is applied. With a sequence from 0 to 100, moving 5 frames on
	// from 98 gives 103 and stops at 100; moving 5 back from 3 stops at 0.
	mCurrentFrameTime = numFrames > 0 ? ( Moved >= End ? End : Moved ) : ( Moved <= Start ? Start : Moved );
	OnCursorMoved();
}

// Returns whether there is a manager to call, not whether the manager added a key.
bool UKRSequencerWidget::AddKey( void ( AKRPhotoModeManager::*addKey )( FFrameTime ) )
{
	AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get( GetOwningPlayer() );
	if( Manager )
	{
		( Manager->*addKey )( mCurrentFrameTime );
	}
	return Manager != nullptr;
}

void UKRSequencerWidget::AddCurrentPlayerLocation()
{
	if( AddKey( &AKRPhotoModeManager::AddCurrentPlayerLocation ) )
	{
		OnSequencerUpdated();
	}
}

void UKRSequencerWidget::AddCurrentPlayerRotation()
{
	if( AddKey( &AKRPhotoModeManager::AddCurrentPlayerRotation ) )
	{
		OnSequencerUpdated();
	}
}

void UKRSequencerWidget::AddCurrentPlayerFOV()
{
	if( AddKey( &AKRPhotoModeManager::AddCurrentPlayerFOV ) )
	{
		OnSequencerUpdated();
	}
}

void UKRSequencerWidget::AddCurrentPlayerLocRotFOV()
{
	// The three keys share one cursor time and one update. Without a manager the first call ends
	// the chain.
	if( AddKey( &AKRPhotoModeManager::AddCurrentPlayerLocation ) && AddKey( &AKRPhotoModeManager::AddCurrentPlayerRotation )
		&& AddKey( &AKRPhotoModeManager::AddCurrentPlayerFOV ) )
	{
		OnSequencerUpdated();
	}
}
