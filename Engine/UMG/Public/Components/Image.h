#pragma once

#include "Components/Widget.h"
#include "Image.generated.h"

/** A widget that shows a picture. A shell. */
UCLASS()
class UMG_API UImage : public UWidget
{
	GENERATED_BODY()
};
