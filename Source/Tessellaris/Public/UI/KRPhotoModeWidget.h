#pragma once

#include "Framework/Commands/InputChord.h"
#include "UI/KRInteractWidget.h"
#include "KRPhotoModeWidget.generated.h"

struct FInputActionValue;

/** The screen of photo mode. It has input bindings of its own. */
UCLASS( config=Game )
class TESSELLARIS_API UKRPhotoModeWidget : public UKRInteractWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void NativeDestruct() override;

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Photo Mode" )
	void TakePhoto();
	/** Opens the sequencer of the camera, or closes it. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Photo Mode" )
	void ToggleSequencer();

	/** Switches the player between his own view and the cinema camera. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void ToggleAdvancedPhotoMode();
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void TogglePhotoModeDebug();
	/** Switches the mouse between looking around and pointing at the screen. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void ToggleMouseControl();

	/** Calls back at each event of the chord's key, while the chord's modifier keys are held. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void ListenForInput( FInputChord chord, TEnumAsByte<EInputEvent> inputEvent, bool consume, FOnInputAction callback );
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void StopListeningForAllInputs();

protected:
	virtual void Input_ToggleAdvancedPhotoMode( const FInputActionValue& actionValue );
	virtual void Input_TogglePhotoModeDebug( const FInputActionValue& actionValue );
	virtual void Input_ToggleSequencer( const FInputActionValue& actionValue );
	virtual void Input_ToggleMouseControl( const FInputActionValue& actionValue );
	virtual void Input_TakePhoto( const FInputActionValue& actionValue );
};
