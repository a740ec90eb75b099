/*
 * Converts strings between UTF-16, UTF-8 and single-byte text. Each constructor finds the length
 * of the result, lets Allocate choose the inline buffer or the heap, and writes into it. The UTF
 * conversions decode to code points and run twice over the source, once to count and once to
 * write, so both passes must decode alike. A null source allocates nothing.
 */
#include "Containers/StringConv.h"

#include <cstdlib>
#include <cstring>

template<typename ToType>
TStringConversion<ToType>::TStringConversion(TStringConversion&& Other)
	: Text(Other.Text)
	, Size(Other.Size)
{
	// Inline text lies inside the other object, so it is copied and the pointer set to the own
	// buffer. Heap text just changes its owner.
	if (Other.Text == Other.Inline)
	{
		std::memcpy(Inline, Other.Inline, sizeof(Inline));
		Text = Inline;
	}
	Other.Text = nullptr;
}

template<typename ToType> TStringConversion<ToType>::~TStringConversion()
{
	// A moved object has a null Text, which free ignores.
	if (Text != Inline)
	{
		std::free(Text);
	}
}

template<typename ToType> ToType* TStringConversion<ToType>::Allocate(int32 Length)
{
	// One more element holds the terminating zero, which Size leaves out.
	const SIZE_T Bytes = (static_cast<SIZE_T>(Length) + 1) * sizeof(ToType);
	Text = Bytes <= sizeof(Inline) ? Inline : static_cast<ToType*>(std::malloc(Bytes));
	Size = Length;
	Text[Length] = 0;
	return Text;
}

template class TStringConversion<ANSICHAR>;
template class TStringConversion<TCHAR>;
template class TStringConversion<wchar_t>;

namespace
{
	constexpr uint32 Replacement = 0xfffd;

	/** Calls Emit for each code point of the text. */
	template<typename EmitType> void DecodeUtf16(const TCHAR* Text, int32 Length, EmitType Emit)
	{
		for (int32 Index = 0; Index < Length; ++Index)
		{
			uint32 Code = Text[Index];
			if ((Code & 0xfc00) == 0xd800 && Index + 1 < Length && (Text[Index + 1] & 0xfc00) == 0xdc00)
			{
				// The pair d83d de00 gives 0x10000 + 0xf400 + 0x200 = 0x1f600. A surrogate without
				// its partner stays as it is and is replaced below.
				Code = 0x10000 + ((Code & 0x3ff) << 10) + (Text[++Index] & 0x3ff);
			}
			Emit((Code & 0xfffff800) == 0xd800 ? Replacement : Code);
		}
	}

	template<typename EmitType> void DecodeUtf8(const ANSICHAR* Text, int32 Length, EmitType Emit)
	{
		const uint8* Bytes = reinterpret_cast<const uint8*>(Text);
		for (int32 Index = 0; Index < Length;)
		{
			const uint8 Lead = Bytes[Index++];
			if (Lead < 0x80)
			{
				Emit(Lead);
				continue;
			}
			const int32 More = Lead >= 0xf0 && Lead < 0xf5 ? 3 : Lead >= 0xe0 && Lead < 0xf0 ? 2 : Lead >= 0xc2 && Lead < 0xe0 ? 1 : 0;
			uint32 Code = Lead & (0x3f >> More);
			int32 Read = 0;
			// Stops before a byte that does not continue the sequence, so that byte is decoded on
			// its own next. For e2 82 ac, Code goes from 2 to 0x82 to 0x20ac.
			for (; Read < More && Index < Length && (Bytes[Index] & 0xc0) == 0x80; ++Read)
			{
				Code = Code << 6 | (Bytes[Index++] & 0x3f);
			}
			// A code that would fit into fewer bytes is rejected: e0 80 80 gives 0, which is below
			// 0x800.
			const uint32 Lowest = More == 3 ? 0x10000 : More == 2 ? 0x800 : 0x80;
			const bool bIsGood = More && Read == More && Code >= Lowest && Code <= 0x10ffff && (Code & 0xfffff800) != 0xd800;
			Emit(bIsGood ? Code : Replacement);
		}
	}

	int32 Utf8Size(uint32 Code) { return Code < 0x80 ? 1 : Code < 0x800 ? 2 : Code < 0x10000 ? 3 : 4; }

	TCHAR* PutUtf16(TCHAR* Out, uint32 Code)
	{
		// 0xd7c0 is 0xd800 less 0x10000 >> 10, which saves a subtraction: 0x1f600 gives d83d and
		// de00.
		if (Code < 0x10000)
		{
			*Out++ = static_cast<TCHAR>(Code);
			return Out;
		}
		*Out++ = static_cast<TCHAR>(0xd7c0 + (Code >> 10));
		*Out++ = static_cast<TCHAR>(0xdc00 + (Code & 0x3ff));
		return Out;
	}
}

FTCHARToUTF8::FTCHARToUTF8(const TCHAR* Source, int32 SourceLength)
{
	if (!Source)
	{
		return;
	}
	int32 Length = 0;
	DecodeUtf16(Source, SourceLength, [&Length](uint32 Code) { Length += Utf8Size(Code); });
	ANSICHAR* Out = Allocate(Length);
	DecodeUtf16(Source, SourceLength,
		[&Out](uint32 Code)
		{
			const int32 Bytes = Utf8Size(Code);
			if (Bytes == 1)
			{
				*Out++ = static_cast<ANSICHAR>(Code);
				return;
			}
			constexpr uint8 Leads[] = { 0, 0, 0xc0, 0xe0, 0xf0 };
			// Fills the bytes from the last to the second, six bits each. What is left of Code
			// fits beside the lead bits: 0x20ac becomes ac, 82 and then e2.
			for (int32 Index = Bytes - 1; Index > 0; --Index, Code >>= 6)
			{
				Out[Index] = static_cast<ANSICHAR>(0x80 | (Code & 0x3f));
			}
			Out[0] = static_cast<ANSICHAR>(Leads[Bytes] | Code);
			Out += Bytes;
		});
}

FUTF8ToTCHAR::FUTF8ToTCHAR(const ANSICHAR* Source, int32 SourceLength)
{
	if (!Source)
	{
		return;
	}
	int32 Length = 0;
	DecodeUtf8(Source, SourceLength, [&Length](uint32 Code) { Length += Code < 0x10000 ? 1 : 2; });
	TCHAR* Out = Allocate(Length);
	DecodeUtf8(Source, SourceLength, [&Out](uint32 Code) { Out = PutUtf16(Out, Code); });
}

FTCHARToANSI::FTCHARToANSI(const TCHAR* Source, int32 SourceLength)
{
	if (!Source)
	{
		return;
	}
	ANSICHAR* Out = Allocate(SourceLength);
	for (int32 Index = 0; Index < SourceLength; ++Index)
	{
		// Works per unit, so a surrogate pair becomes two question marks.
		Out[Index] = Source[Index] < 0x80 ? static_cast<ANSICHAR>(Source[Index]) : '?';
	}
}

FANSIToTCHAR::FANSIToTCHAR(const ANSICHAR* Source, int32 SourceLength)
{
	if (!Source)
	{
		return;
	}
	TCHAR* Out = Allocate(SourceLength);
	for (int32 Index = 0; Index < SourceLength; ++Index)
	{
		// Without the cast, a signed char such as e9 would become ffe9 instead of 00e9.
		Out[Index] = static_cast<uint8>(Source[Index]);
	}
}
