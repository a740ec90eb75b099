#pragma once

#include "CoreMinimal.h"

/** A part of the user interface below the level of objects. */
class SLATE_API SWidget : public TSharedFromThis<SWidget>
{
public:
	virtual ~SWidget() = default;
};
