#pragma once

#include "Styling/CoreStyle.h"

/** The styles of the running application. A shell: they are the core styles. */
class SLATE_API FAppStyle
{
public:
	static const ISlateStyle& Get() { return FCoreStyle::Get(); }
};
