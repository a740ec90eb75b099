/*
 * Computes checksums of memory with zlib and, for the deprecated functions, with a table built at
 * compile time that takes the highest bit first.
 */
#include "Misc/Crc.h"

#include "Misc/CString.h"

#include <zlib.h>

#include <array>

namespace
{
	constexpr std::array<uint32, 256> MakeTable()
	{
		std::array<uint32, 256> Table{};
		for (uint32 Index = 0; Index < 256; ++Index)
		{
			uint32 Value = Index << 24;
			for (int32 Bit = 0; Bit < 8; ++Bit)
			{
				Value = Value & 0x80000000u ? Value << 1 ^ 0x04c11db7u : Value << 1;
			}
			Table[Index] = Value;
		}
		return Table;
	}

	constexpr std::array<uint32, 256> HighestBitFirst = MakeTable();
}

uint32 FCrc::MemCrc32(const void* Data, int32 Length, uint32 Crc)
{
	return static_cast<uint32>(crc32(Crc, static_cast<const Bytef*>(Data), static_cast<uInt>(Length)));
}

uint32 FCrc::MemCrc_DEPRECATED(const void* Data, int32 Length, uint32 Crc)
{
	const uint8* Bytes = static_cast<const uint8*>(Data);
	Crc = ~Crc;
	for (int32 Index = 0; Index < Length; ++Index)
	{
		// The top byte of Crc picks the entry and leaves by the shift. The inversions around the
		// loop cancel out when one result is passed on as Crc for the next block.
		Crc = Crc << 8 ^ HighestBitFirst[Crc >> 24 ^ Bytes[Index]];
	}
	return ~Crc;
}

uint32 FCrc::Strihash_DEPRECATED(const TCHAR* Text) { return Strihash_DEPRECATED(FCString::Strlen(Text), Text); }

uint32 FCrc::Strihash_DEPRECATED(int32 Length, const TCHAR* Text)
{
	uint32 Hash = 0;
	for (int32 Index = 0; Index < Length; ++Index)
	{
		const TCHAR Char = FChar::ToUpper(Text[Index]);
		// Low byte first, then the high one. The right shift with a table made for left shifts is
		// part of the result, so changing either alters the hash.
		Hash = Hash >> 8 ^ HighestBitFirst[(Hash ^ Char) & 0xff];
		Hash = Hash >> 8 ^ HighestBitFirst[(Hash ^ Char >> 8) & 0xff];
	}
	return Hash;
}
