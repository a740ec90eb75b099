#pragma once

#include "Components/ContentWidget.h"
#include "NamedSlot.generated.h"

/** A place in a user widget that other widgets which use it can fill. */
UCLASS()
class UMG_API UNamedSlot : public UContentWidget
{
	GENERATED_BODY()
};
