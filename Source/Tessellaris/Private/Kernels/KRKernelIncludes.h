#pragma once

// The kernels are written once, in the .inl files of this folder, and compiled once for each level by the files KRKernels_<level>.cpp.
//
// Such a file includes this header first and only then switches the compiler to its level. That way the inline functions of shared headers
// stay at the base level, and the linker cannot give everybody an AVX copy of one. So every header that a kernel needs is included here,
// and all code after the switch, except for the variants themselves, is in an anonymous namespace.

#include "Kernels/KRConveyorKernels.h"
#include "Kernels/KRFogOfWarKernels.h"
#include "Kernels/KRProximityKernels.h"

#include <cstddef>
#include <immintrin.h>
