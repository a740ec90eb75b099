#pragma once

#include "Blueprint/UserWidget.h"
#include "Engine/EngineBaseTypes.h"
#include "Misc/FrameTime.h"
#include "KRSequencerWidget.generated.h"

class AKRPhotoModeManager;
struct FInputChord;

/**
 * Edits the camera sequence of photo mode with the keyboard. It has a cursor, which is a frame of the sequence, and adds keys of what the player sees.
 *
 * The arrow keys move the cursor. H adds all three keys, J the location, K the rotation and L the field of view. O shows the mouse, and Delete asks
 * content to remove what is selected.
 */
UCLASS()
class TESSELLARIS_API UKRSequencerWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void NativeDestruct() override;

	// --- The cursor. It stays inside the sequence when it moves ---

	UFUNCTION( BlueprintCallable, Category = "Sequencer" )
	void MoveCursorForward() { MoveCursor( 1 ); }
	UFUNCTION( BlueprintCallable, Category = "Sequencer" )
	void MoveCursorBackward() { MoveCursor( -1 ); }
	UFUNCTION( BlueprintPure, Category = "Sequencer" )
	FFrameTime GetCurrentFrameTime() const { return mCurrentFrameTime; }
	UFUNCTION( BlueprintCallable, Category = "Sequencer" )
	void SetCurrentFrameTime( FFrameTime newFrameTime ) { mCurrentFrameTime = newFrameTime; }

	// --- What the keys do. These add their keys at the cursor ---

	UFUNCTION()
	void AddCurrentPlayerLocRotFOV();
	UFUNCTION()
	void AddCurrentPlayerLocation();
	UFUNCTION()
	void AddCurrentPlayerRotation();
	UFUNCTION()
	void AddCurrentPlayerFOV();
	/** Switches between looking around and using the mouse as a pointer. */
	UFUNCTION()
	void ToggleMouseControl();
	/** Keeps an event of a key from the game. */
	UFUNCTION()
	void DiscardInput() {}

	// --- Events for content ---

	UFUNCTION( BlueprintImplementableEvent, Category = "Sequencer" )
	void OnCursorMoved();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sequencer" )
	void OnSequencerUpdated();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sequencer" )
	void DeleteSelectedNodes();

	// --- Input ---

	/** Calls back at an event of a key, from the top of the player's input stack. Does nothing without an owning player. */
	void ListenForInput( const FInputChord& chord, EInputEvent inputEvent, bool consume, FOnInputAction callback );
	/** Listens for all events of a key. With repeat, a key that is held calls pressed again and again. */
	void ListenForInputActionHelper(
		const FInputChord& chord, bool unused, FOnInputAction pressed, FOnInputAction released, FOnInputAction doubleClick, bool repeat );
	void StopListeningForAllInputs();

private:
	void MoveCursor( int32 numFrames );
	/** Calls the function on the photo mode manager of the owning player, if there is one. Returns whether there is. */
	bool AddKey( void ( AKRPhotoModeManager::*addKey )( FFrameTime ) );

	FFrameTime mCurrentFrameTime;

	UPROPERTY( Transient )
	TObjectPtr<AKRPhotoModeManager> mCachedPhotoModeManager;
};
