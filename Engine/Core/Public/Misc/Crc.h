#pragma once

#include "Misc/Char.h"

/** Checksums that are the same on every machine and in every version, so they may be stored and sent. */
struct CORE_API FCrc
{
	/** Returns the CRC-32 that zlib computes. To continue a checksum, pass the last result as Crc. */
	static uint32 MemCrc32(const void* Data, int32 Length, uint32 Crc = 0);

	/** Each character counts as four bytes, so that narrow and wide texts give the same result. */
	template<typename CharType> static uint32 StrCrc32(const CharType* Text, uint32 Crc = 0)
	{
		for (; *Text; ++Text)
		{
			const uint32 Char = TChar<CharType>::ToUnsigned(*Text);
			Crc = MemCrc32(&Char, sizeof(Char), Crc);
		}
		return Crc;
	}

	// An older form of the checksum, which processes the highest bit first.
	static uint32 MemCrc_DEPRECATED(const void* Data, int32 Length, uint32 Crc = 0);
	/** Returns the older checksum of a text, and ignores its case. */
	static uint32 Strihash_DEPRECATED(const TCHAR* Text);
	static uint32 Strihash_DEPRECATED(int32 Length, const TCHAR* Text);
};
