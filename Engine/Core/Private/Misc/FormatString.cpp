/*
 * Builds text from a printf format and a list of typed arguments. AppendFormatted copies plain
 * text, reads one directive at a time, takes "*" numbers from the arguments and checks the kind of
 * the value before AppendArgument prints it. Numbers mostly go through the C library, while text,
 * characters and padding are handled here. A missing or unsuitable argument leaves a mark in the
 * output, and formatting goes on behind it.
 */
#include "Misc/FormatString.h"

#include "Containers/UnrealString.h"

#include <cstdio>

namespace
{
	void AppendPadded(FString& Out, const FPrintfDirective& Directive, int32 Length, const auto& Append)
	{
		// Length must match what Append writes. Width 5 and Length 3 give two spaces; a width of
		// -1, meaning none, gives a negative result and so no padding.
		const int32 Padding = Directive.Width - Length;
		if (Padding > 0 && !Directive.bLeft)
		{
			Out.Append(FString::ChrN(Padding, u' '));
		}
		Append();
		if (Padding > 0 && Directive.bLeft)
		{
			Out.Append(FString::ChrN(Padding, u' '));
		}
	}

	template<typename CharType> void AppendText(FString& Out, const FPrintfDirective& Directive, const CharType* Text)
	{
		if (!Text)
		{
			return AppendText(Out, Directive, TEXT("(null)"));
		}
		// With a precision the search stops after that many characters, so such a text needs no
		// terminator.
		const int32 Length = Directive.Precision >= 0 ? TCString<CharType>::Strnlen(Text, Directive.Precision) : TCString<CharType>::Strlen(Text);
		AppendPadded(Out, Directive, Length, [&] { Out.Append(Text, Length); });
	}

	/** Formats a number with the C library, by a directive of the same form for the widest type. */
	template<typename ValueType> void AppendNumber(FString& Out, const FPrintfDirective& Directive, const char* Modifier, ValueType Value)
	{
		// At most 13 are used: the percent sign, five flags, "*.*", two letters of Modifier, the
		// conversion and the terminator.
		char Format[24];
		char* At = Format;
		*At++ = '%';
		if (Directive.bLeft)
		{
			*At++ = '-';
		}
		if (Directive.bPlus)
		{
			*At++ = '+';
		}
		if (Directive.bSpace)
		{
			*At++ = ' ';
		}
		if (Directive.bAlternate)
		{
			*At++ = '#';
		}
		if (Directive.bZero)
		{
			*At++ = '0';
		}
		*At++ = '*';
		*At++ = '.';
		*At++ = '*';
		while (*Modifier)
		{
			*At++ = *Modifier++;
		}
		*At++ = static_cast<char>(Directive.Conversion);
		*At = 0;

		// The longest double has 309 digits before the point.
		char Small[512];
		// The C library reads a negative width as a wish for left alignment, so a missing width
		// becomes 0. A negative precision already counts as missing there and can be passed on.
		const int32 Width = Directive.Width < 0 ? 0 : Directive.Width;
		const int32 Length = std::snprintf(Small, sizeof(Small), Format, Width, Directive.Precision, Value);
		// The result is the full length even if the text was cut, so a longer one is printed again
		// into a buffer of exactly that size plus the terminator.
		if (Length < static_cast<int32>(sizeof(Small)))
		{
			Out.Append(Small, Length);
			return;
		}
		TArray<ANSICHAR> Large;
		Large.SetNumUninitialized(Length + 1);
		std::snprintf(Large.GetData(), Length + 1, Format, Width, Directive.Precision, Value);
		Out.Append(Large.GetData(), Length);
	}

	// Removes the bits above the argument's own size, so that a one-byte -1 prints as ff in
	// hexadecimal. Eight bytes are left out because a shift by 64 is undefined.
	uint64 CutToSize(const FPrintfArgument& Arg) { return Arg.Size >= 8 ? Arg.Integer : Arg.Integer & ((1ull << (Arg.Size * 8)) - 1); }

	int64 SignedValue(const FPrintfArgument& Arg)
	{
		switch (Arg.Size)
		{
		case 1: return static_cast<int8>(Arg.Integer);
		// A two-byte value of another kind than Signed is not sign-extended: a stored 0xffff gives
		// 65535 and not -1.
		case 2: return Arg.Kind == FPrintfArgument::Signed ? static_cast<int16>(Arg.Integer) : static_cast<int64>(Arg.Integer);
		case 4: return static_cast<int32>(Arg.Integer);
		default: return static_cast<int64>(Arg.Integer);
		}
	}

	void AppendArgument(FString& Out, const FPrintfDirective& Directive, const FPrintfArgument& Arg)
	{
		switch (Directive.Conversion)
		{
		case u'd':
		case u'i':
			// A short way for the plain case. The flags for zeros and left alignment need no test,
			// as they have no effect without a width.
			if (Directive.Width < 0 && Directive.Precision < 0 && !Directive.bPlus && !Directive.bSpace)
			{
				Out.Append(LexToString(SignedValue(Arg)));
				return;
			}
			return AppendNumber(Out, Directive, "ll", SignedValue(Arg));
		case u'u':
		case u'x':
		case u'X':
		case u'o': return AppendNumber(Out, Directive, "ll", CutToSize(Arg));
		case u'c': return AppendPadded(Out, Directive, 1, [&] { Out.AppendChar(static_cast<TCHAR>(Arg.Integer)); });
		case u's': return Directive.bAnsi ? AppendText(Out, Directive, Arg.Ansi) : AppendText(Out, Directive, Arg.Text);
		case u'p':
		{
			ANSICHAR Address[24];
			std::snprintf(Address, sizeof(Address), "0x%016llx", reinterpret_cast<uint64>(Arg.Address));
			return AppendText(Out, Directive, Address);
		}
		// The conversions left over are those for real numbers. Arg.Real may be read because Fits
		// has approved the kind before.
		default: return AppendNumber(Out, Directive, "", Arg.Real);
		}
	}

	/** Writes an error into the text itself, because a faulty log line must not end the process. */
	void AppendMark(FString& Out, const TCHAR* Begin, const TCHAR* End, const TCHAR* Fault)
	{
		Out += TEXT("<");
		Out.Append(Begin, static_cast<int32>(End - Begin));
		Out += TEXT(": ");
		Out += Fault;
		Out += TEXT(">");
	}
}

FString& FString::AppendFormatted(const TCHAR* Format, const FPrintfArgument* Args, int32 NumArgs)
{
	if (IsEmpty() && Format)
	{
		// An estimate of eight characters per argument, to avoid repeated growth.
		Reserve(FCString::Strlen(Format) + NumArgs * 8);
	}
	int32 Next = 0;
	// Replaces a "*" by the next argument, which must be an integer. Width comes before precision
	// and both before the value, as printf orders them.
	const auto TakeNumber = [&](int32& Number)
	{
		if (Number != FPrintfDirective::FromArgument)
		{
			return true;
		}
		if (Next >= NumArgs || (Args[Next].Kind != FPrintfArgument::Signed && Args[Next].Kind != FPrintfArgument::Unsigned))
		{
			return false;
		}
		const int64 Value = SignedValue(Args[Next++]);
		// The limit keeps a wrong argument from asking for enormous padding.
		Number = static_cast<int32>(Value < -9999 ? -9999 : Value > 9999 ? 9999 : Value);
		return true;
	};

	for (const TCHAR* At = Format ? Format : TEXT(""); *At;)
	{
		const TCHAR* Plain = At;
		while (*At && *At != u'%')
		{
			++At;
		}
		Append(Plain, static_cast<int32>(At - Plain));
		if (!*At)
		{
			break;
		}
		if (At[1] == u'%')
		{
			AppendChar(u'%');
			At += 2;
			continue;
		}

		FPrintfDirective Directive = FPrintfDirective::Read(At + 1);
		const bool bHasNumbers = TakeNumber(Directive.Width) && TakeNumber(Directive.Precision);
		// -1 means no width. A lower number came from an argument, and as in printf -8 means width
		// 8 with left alignment.
		if (Directive.Width < -1)
		{
			Directive.bLeft = true;
			Directive.Width = -Directive.Width;
		}
		if (!bHasNumbers || Next >= NumArgs)
		{
			AppendMark(*this, At, Directive.End, TEXT("no argument"));
		}
		else if (!Directive.Fits(Args[Next++].Kind))
		{
			// The check has already moved Next on, so the directives that follow still get their
			// own arguments.
			AppendMark(*this, At, Directive.End, TEXT("argument of another kind"));
		}
		else
		{
			AppendArgument(*this, Directive, Args[Next - 1]);
		}
		At = Directive.End;
	}
	return *this;
}
