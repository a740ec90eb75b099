#pragma once

#include "Blueprint/UserWidget.h"
#include "KRAudioMessage.generated.h"

/** Plays a message of the story. */
// TODO(UI): all of it.
UCLASS()
class TESSELLARIS_API UKRAudioMessage : public UUserWidget
{
	GENERATED_BODY()
};
