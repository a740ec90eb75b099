#pragma once

#include "Components/Widget.h"
#include "RichTextBlock.generated.h"

/** A widget that shows a text with markup. A shell. */
UCLASS()
class UMG_API URichTextBlock : public UWidget
{
	GENERATED_BODY()
};
