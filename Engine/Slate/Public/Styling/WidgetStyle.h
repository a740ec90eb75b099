#pragma once

/** The colours that a widget inherits from its parents. A shell: it has none. */
class FWidgetStyle
{};
