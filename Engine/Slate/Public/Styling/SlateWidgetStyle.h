#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "SlateWidgetStyle.generated.h"

/** The base of the structures that describe how a kind of widget looks. A shell: nothing is drawn with them. */
USTRUCT()
struct SLATE_API FSlateWidgetStyle
{
	GENERATED_BODY()

	virtual ~FSlateWidgetStyle() = default;
	virtual const FName GetTypeName() const { return NAME_None; }
};
