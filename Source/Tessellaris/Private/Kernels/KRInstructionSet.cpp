#include "Kernels/KRInstructionSet.h"

#include <atomic>
#include <cpuid.h>

namespace
{
	/** Threads that probe at the same time store the same level, so no ordering is needed. */
	std::atomic<int32> GInstructionSetLevel = EKRInstructionSetLevel::Unknown;

	constexpr uint64 AvxRegisterState = 0b110; // The 128-bit and 256-bit registers.
	constexpr uint64 Avx512RegisterState = 0b11100110; // Also the mask registers and all 512-bit registers.

	// Flags of leaf 7 that newer compilers no longer name.
	constexpr uint32 PrefetchFlag = 1u << 26;
	constexpr uint32 ExponentialFlag = 1u << 27;

	constexpr bool HasAll( uint64 flags, uint64 wanted ) { return ( flags & wanted ) == wanted; }

	FKRProcessorFlags ReadProcessorFlags()
	{
		FKRProcessorFlags Flags;
		uint32 Unused = 0;
		__get_cpuid( 1, &Unused, &Unused, &Flags.Leaf1Ecx, &Flags.Leaf1Edx );
		__get_cpuid_count( 7, 0, &Unused, &Flags.Leaf7Ebx, &Unused, &Unused );

		// Without OSXSAVE, xgetbv is an illegal instruction.
		if( HasAll( Flags.Leaf1Ecx, bit_OSXSAVE ) )
		{
			uint32 Low = 0;
			uint32 High = 0;
			asm volatile( "xgetbv" : "=a"( Low ), "=d"( High ) : "c"( 0 ) );
			Flags.EnabledState = static_cast<uint64>( High ) << 32 | Low;
		}
		return Flags;
	}
}

int32 GetInstructionSetLevelForFlags( const FKRProcessorFlags& flags )
{
	// The AVX2 and AVX-512 variants use fused multiply-add, which has a flag of its own.
	const bool HasAvx2AndFma = HasAll( flags.Leaf7Ebx, bit_AVX2 ) && HasAll( flags.Leaf1Ecx, bit_FMA );

	if( HasAvx2AndFma && HasAll( flags.Leaf1Ecx, bit_OSXSAVE ) && HasAll( flags.Leaf7Ebx, bit_AVX512F ) && HasAll( flags.EnabledState, Avx512RegisterState ) )
	{
		if( HasAll( flags.Leaf7Ebx, static_cast<uint32>( bit_AVX512DQ | bit_AVX512CD | bit_AVX512BW | bit_AVX512VL ) ) )
		{
			return EKRInstructionSetLevel::AVX512Skylake;
		}
		if( HasAll( flags.Leaf7Ebx, PrefetchFlag | ExponentialFlag | bit_AVX512CD ) )
		{
			return EKRInstructionSetLevel::AVX512Basic;
		}
	}
	if( HasAll( flags.Leaf1Ecx, bit_OSXSAVE | bit_AVX ) && HasAll( flags.EnabledState, AvxRegisterState ) )
	{
		return HasAvx2AndFma && HasAll( flags.Leaf1Ecx, bit_F16C | bit_RDRND ) ? EKRInstructionSetLevel::AVX2 : EKRInstructionSetLevel::AVX;
	}
	if( HasAll( flags.Leaf1Ecx, bit_SSE4_1 ) )
	{
		return EKRInstructionSetLevel::SSE4;
	}
	return HasAll( flags.Leaf1Edx, bit_SSE2 ) ? EKRInstructionSetLevel::SSE2 : EKRInstructionSetLevel::Unknown;
}

int32 DetectInstructionSetLevel()
{
	const int32 Level = GetInstructionSetLevelForFlags( ReadProcessorFlags() );
	if( Level == EKRInstructionSetLevel::Unknown )
	{
		std::abort();
	}
	return Level;
}

void EnsureInstructionSetLevel()
{
	if( GInstructionSetLevel.load( std::memory_order_relaxed ) == EKRInstructionSetLevel::Unknown )
	{
		GInstructionSetLevel.store( DetectInstructionSetLevel(), std::memory_order_relaxed );
	}
}

int32 GetInstructionSetLevel()
{
	EnsureInstructionSetLevel();
	return GInstructionSetLevel.load( std::memory_order_relaxed );
}
