#pragma once

#include "Components/ContentWidget.h"
#include "NamedSlot.generated.h"

/** The place in a user widget that whoever uses the widget fills. */
UCLASS()
class UMG_API UNamedSlot : public UContentWidget
{
	GENERATED_BODY()
};
