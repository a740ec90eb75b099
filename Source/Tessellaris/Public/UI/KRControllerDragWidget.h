#pragma once

#include "Blueprint/UserWidget.h"
#include "KRControllerDragWidget.generated.h"

/** Shows what the player drags with a gamepad. It follows the focus, which takes the place of the mouse pointer. */
UCLASS()
class TESSELLARIS_API UKRControllerDragWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void NativeDestruct() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Drag" )
	void DragStarted();
	UFUNCTION( BlueprintImplementableEvent, Category = "Drag" )
	void DragEnded();
	/** Called for every change of the focus while the widget is on the screen. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Drag" )
	void HandleFocusChanged();

private:
	void HandleSlateFocusChanging( const FFocusEvent& focusEvent, const FWeakWidgetPath& oldPath, const TSharedPtr<SWidget>& oldWidget,
		const FWidgetPath& newPath, const TSharedPtr<SWidget>& newWidget );

	FDelegateHandle mFocusChangingHandle;
};
