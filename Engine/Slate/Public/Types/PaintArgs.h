#pragma once

/** What a paint call passes on to all widgets. A shell: it holds nothing. */
class FPaintArgs
{};
