#pragma once

#include "Styling/ISlateStyle.h"

/** The styles that every application has. */
class SLATE_API FCoreStyle
{
public:
	static const ISlateStyle& Get();
};
