#pragma once

#include "Misc/Char.h"

/** Check sums that are the same on every machine and in every version: fit for what is stored and sent. */
struct CORE_API FCrc
{
	/** The sum of zlib. Pass the last result to go on. */
	static uint32 MemCrc32(const void* Data, int32 Length, uint32 Crc = 0);

	/** Every character counts as four bytes, so narrow and wide texts agree. */
	template<typename CharType> static uint32 StrCrc32(const CharType* Text, uint32 Crc = 0)
	{
		for (; *Text; ++Text)
		{
			const uint32 Char = TChar<CharType>::ToUnsigned(*Text);
			Crc = MemCrc32(&Char, sizeof(Char), Crc);
		}
		return Crc;
	}

	// The older sums, with the highest bit first.
	static uint32 MemCrc_DEPRECATED(const void* Data, int32 Length, uint32 Crc = 0);
	/** Without regard to case. */
	static uint32 Strihash_DEPRECATED(const TCHAR* Text);
	static uint32 Strihash_DEPRECATED(int32 Length, const TCHAR* Text);
};
