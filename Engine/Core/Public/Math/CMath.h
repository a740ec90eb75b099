#pragma once

// Includes <cmath> without its special functions, such as Bessel functions. Nobody here needs them, and they would make every file slower to compile.
#include <cstddef>
#pragma push_macro("_GLIBCXX_USE_STD_SPEC_FUNCS")
#undef _GLIBCXX_USE_STD_SPEC_FUNCS
#include <cmath>
#pragma pop_macro("_GLIBCXX_USE_STD_SPEC_FUNCS")
