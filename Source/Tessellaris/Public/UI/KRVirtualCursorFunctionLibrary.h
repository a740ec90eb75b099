#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRVirtualCursorFunctionLibrary.generated.h"

class APlayerController;

/** Turns the mouse cursor that a gamepad moves on and off. */
UCLASS()
class TESSELLARIS_API UKRVirtualCursorFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Does nothing while the interface is set up for a game controller, which needs no cursor. */
	UFUNCTION( BlueprintCallable, Category = "Virtual Cursor" )
	static void EnableVirtualCursor( APlayerController* playerController );
	UFUNCTION( BlueprintCallable, Category = "Virtual Cursor" )
	static void DisableVirtualCursor( APlayerController* playerController );
};
