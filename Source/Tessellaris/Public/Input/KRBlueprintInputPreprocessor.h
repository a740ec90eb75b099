#pragma once

#include "Input/Events.h"
#include "UObject/Interface.h"
#include "KRBlueprintInputPreprocessor.generated.h"

UINTERFACE( Blueprintable )
class TESSELLARIS_API UKRBlueprintInputPreprocessor : public UInterface
{
	GENERATED_BODY()
};

/** Lets content see key events before the widgets and the game do. An event that returns true consumes the key event. */
class TESSELLARIS_API IKRBlueprintInputPreprocessor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintImplementableEvent, Category = "Input" )
	bool HandleKeyDownEvent( const FKeyEvent& InKeyEvent );

	UFUNCTION( BlueprintImplementableEvent, Category = "Input" )
	bool HandleKeyUpEvent( const FKeyEvent& InKeyEvent );
};
