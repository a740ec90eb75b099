#pragma once

#include "CoreMinimal.h"

#include <cstdlib>

/** The levels of vector instructions that a processor can have. Each kernel is built for SSE4, AVX, AVX2 and AVX512Skylake. */
namespace EKRInstructionSetLevel
{
	enum Type : int32
	{
		Unknown = -1,
		SSE2,
		SSE4,
		AVX,
		AVX2,
		/** AVX-512 without the Skylake server extensions. It runs the AVX2 variants. */
		AVX512Basic,
		AVX512Skylake,
	};
}

/** What the processor and the operating system report about their vector instructions. */
struct FKRProcessorFlags
{
	uint32 Leaf1Ecx = 0;
	uint32 Leaf1Edx = 0;
	uint32 Leaf7Ebx = 0;
	/** The register state that the operating system saves (XCR0). */
	uint64 EnabledState = 0;
};

/** Returns the highest level that the flags allow, or Unknown if they lack even SSE2. */
TESSELLARIS_API int32 GetInstructionSetLevelForFlags( const FKRProcessorFlags& flags );

/** Asks the processor for its level. Ends the process if it lacks SSE2. */
TESSELLARIS_API int32 DetectInstructionSetLevel();

/** Detects and stores the level unless that has been done. Safe on any thread. */
TESSELLARIS_API void EnsureInstructionSetLevel();

/** Returns the stored level, detecting it on first use. Safe on any thread. */
TESSELLARIS_API int32 GetInstructionSetLevel();

/** Returns the variant for the processor's level. Ends the process if it lacks SSE4.1. */
template<class KernelType> KernelType* SelectKernelVariant( KernelType* sse4, KernelType* avx, KernelType* avx2, KernelType* avx512skx )
{
	switch( GetInstructionSetLevel() )
	{
	case EKRInstructionSetLevel::AVX512Skylake: return avx512skx;
	case EKRInstructionSetLevel::AVX512Basic:
	case EKRInstructionSetLevel::AVX2: return avx2;
	case EKRInstructionSetLevel::AVX: return avx;
	case EKRInstructionSetLevel::SSE4: return sse4;
	default: std::abort();
	}
}

/** Declares a kernel: its dispatcher under the plain name, and one variant for each level. A variant may be called only if the processor has its level. */
#define KR_DECLARE_KERNEL( Name, ... ) \
	TESSELLARIS_API void Name( __VA_ARGS__ ); \
	TESSELLARIS_API void Name##_sse4( __VA_ARGS__ ); \
	TESSELLARIS_API void Name##_avx( __VA_ARGS__ ); \
	TESSELLARIS_API void Name##_avx2( __VA_ARGS__ ); \
	TESSELLARIS_API void Name##_avx512skx( __VA_ARGS__ )

/** The variant of the kernel for this processor. */
#define KR_BEST_KERNEL( Name ) SelectKernelVariant( &Name##_sse4, &Name##_avx, &Name##_avx2, &Name##_avx512skx )
