#pragma once

// <cmath> without its special functions (Bessel and the like): nobody here needs them, and every file would pay for them.
#include <cstddef>
#pragma push_macro("_GLIBCXX_USE_STD_SPEC_FUNCS")
#undef _GLIBCXX_USE_STD_SPEC_FUNCS
#include <cmath>
#pragma pop_macro("_GLIBCXX_USE_STD_SPEC_FUNCS")
