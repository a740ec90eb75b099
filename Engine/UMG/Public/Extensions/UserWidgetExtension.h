#pragma once

#include "UObject/Object.h"
#include "UserWidgetExtension.generated.h"

/** Something that a plugin or content adds to a user widget. */
UCLASS(Abstract, DefaultToInstanced, EditInlineNew)
class UMG_API UUserWidgetExtension : public UObject
{
	GENERATED_BODY()
};
