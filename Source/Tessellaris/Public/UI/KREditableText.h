#pragma once

#include "Components/EditableText.h"
#include "KREditableText.generated.h"

/** A text box of the game. */
UCLASS()
class TESSELLARIS_API UKREditableText : public UEditableText
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Focus" )
	void SetKeyboardFocusAndSelectAllText();
};
