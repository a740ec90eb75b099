#pragma once

#include "Blueprint/UserWidget.h"
#include "KRControllerDragWidget.generated.h"

/** Shows what the player drags with a gamepad. */
// TODO(UI): telling the content of each change of the focus.
UCLASS()
class TESSELLARIS_API UKRControllerDragWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintImplementableEvent, Category = "Drag" )
	void DragStarted();
	UFUNCTION( BlueprintImplementableEvent, Category = "Drag" )
	void DragEnded();
};
