#pragma once

#include "Widgets/SWidget.h"

/** A widget without children, which paints all that it shows by itself. */
class SLATE_API SLeafWidget : public SWidget
{};
