#pragma once

#include "CoreTypes.h"

#include <initializer_list>
#include <type_traits>

/** One argument of a function like printf, with its type. */
struct FPrintfArgument
{
	enum EKind : uint8
	{
		None,
		Signed,
		Unsigned,
		Float,
		String,
		AnsiString,
		Pointer
	};

	EKind Kind = None;
	uint8 Size = 0; // the size of an integer in bytes
	union
	{
		uint64 Integer = 0; // the value of an integer, extended to 64 bits with its sign
		double Real;
		const TCHAR* Text;
		const ANSICHAR* Ansi;
		const void* Address;
	};

	template<typename T> static constexpr EKind KindOf()
	{
		if constexpr (std::is_same_v<T, TCHAR*> || std::is_same_v<T, const TCHAR*>)
		{
			return String;
		}
		else if constexpr (std::is_same_v<T, ANSICHAR*> || std::is_same_v<T, const ANSICHAR*>)
		{
			return AnsiString;
		}
		else if constexpr (std::is_pointer_v<T> || std::is_null_pointer_v<T>)
		{
			return Pointer;
		}
		else if constexpr (std::is_floating_point_v<T>)
		{
			return Float;
		}
		else if constexpr (std::is_enum_v<T>)
		{
			return std::is_signed_v<std::underlying_type_t<T>> ? Signed : Unsigned;
		}
		else
		{
			static_assert(
				std::is_integral_v<T>, "Only numbers, enumerations and pointers can be formatted: pass *String for an FString, *Name.ToString() for an FName");
			return std::is_signed_v<T> ? Signed : Unsigned;
		}
	}

	FPrintfArgument() = default;

	template<typename T>
	FPrintfArgument(T Value)
		: Kind(KindOf<T>())
		, Size(sizeof(T))
	{
		constexpr EKind MyKind = KindOf<T>();
		if constexpr (MyKind == Signed)
		{
			Integer = static_cast<uint64>(static_cast<int64>(Value));
		}
		else if constexpr (MyKind == Unsigned)
		{
			Integer = static_cast<uint64>(Value);
		}
		else if constexpr (MyKind == Float)
		{
			Real = static_cast<double>(Value);
		}
		else if constexpr (MyKind == String)
		{
			Text = Value;
		}
		else if constexpr (MyKind == AnsiString)
		{
			Ansi = Value;
		}
		else if constexpr (std::is_function_v<std::remove_pointer_t<T>>)
		{
			Address = reinterpret_cast<const void*>(Value);
		}
		else
		{
			Address = Value;
		}
	}
};

/** One directive of a format, such as "%5.2f". */
struct FPrintfDirective
{
	static constexpr int32 FromArgument = -2;

	const TCHAR* End = nullptr; // the position behind the conversion letter
	int32 Width = -1;
	int32 Precision = -1;
	bool bLeft = false, bPlus = false, bSpace = false, bAlternate = false, bZero = false;
	bool bAnsi = false; // the directive is %hs or %S
	TCHAR Conversion = 0; // 0 if the format ends before the conversion letter

	static constexpr const TCHAR* ReadNumber(const TCHAR* At, int32& Number)
	{
		if (*At == u'*')
		{
			Number = FromArgument;
			return At + 1;
		}
		for (; *At >= u'0' && *At <= u'9'; ++At)
		{
			Number = (Number < 0 ? 0 : Number) * 10 + (*At - u'0');
			Number = Number > 9999 ? 9999 : Number;
		}
		return At;
	}

	/** @param At the position behind the '%' */
	static constexpr FPrintfDirective Read(const TCHAR* At)
	{
		FPrintfDirective Result;
		for (;; ++At)
		{
			if (*At == u'-')
			{
				Result.bLeft = true;
			}
			else if (*At == u'+')
			{
				Result.bPlus = true;
			}
			else if (*At == u' ')
			{
				Result.bSpace = true;
			}
			else if (*At == u'#')
			{
				Result.bAlternate = true;
			}
			else if (*At == u'0')
			{
				Result.bZero = true;
			}
			else
			{
				break;
			}
		}
		At = ReadNumber(At, Result.Width);
		if (*At == u'.')
		{
			Result.Precision = 0;
			At = ReadNumber(At + 1, Result.Precision);
		}
		for (; *At == u'l' || *At == u'h' || *At == u'z' || *At == u't' || *At == u'j' || *At == u'L'; ++At)
		{
			Result.bAnsi = *At == u'h';
		}
		Result.Conversion = *At;
		if (Result.Conversion == u'S')
		{
			Result.Conversion = u's';
			Result.bAnsi = true;
		}
		Result.End = *At ? At + 1 : At;
		return Result;
	}

	constexpr bool Fits(FPrintfArgument::EKind Kind) const
	{
		switch (Conversion)
		{
		case u'd':
		case u'i':
		case u'u':
		case u'x':
		case u'X':
		case u'o':
		case u'c': return Kind == FPrintfArgument::Signed || Kind == FPrintfArgument::Unsigned;
		case u'f':
		case u'F':
		case u'e':
		case u'E':
		case u'g':
		case u'G':
		case u'a':
		case u'A': return Kind == FPrintfArgument::Float;
		case u's': return Kind == (bAnsi ? FPrintfArgument::AnsiString : FPrintfArgument::String);
		case u'p': return Kind >= FPrintfArgument::String;
		default: return false;
		}
	}
};

/**
 * A printf-like format for arguments of the given types. A literal is checked when it is compiled; any other text when it is
 * used, where an argument that does not fit leaves a mark in the result.
 *
 *	template<typename... Types>
 *	void Logf(TFormatString<std::type_identity_t<Types>...> Format, Types... Args)
 *	{
 *		const FString Line = FString::Printf<Types...>(Format, Args...);
 *	}
 */
template<typename... Types> struct TFormatString
{
	const TCHAR* Text;

	template<SIZE_T Num>
	consteval TFormatString(const TCHAR (&Literal)[Num])
		: Text(Literal)
	{
		constexpr FPrintfArgument::EKind Kinds[] = { FPrintfArgument::KindOf<std::remove_cv_t<Types>>()..., FPrintfArgument::None };
		SIZE_T Next = 0;
		for (const TCHAR* At = Literal; *At;)
		{
			if (*At++ != u'%')
			{
				continue;
			}
			if (*At == u'%')
			{
				++At;
				continue;
			}
			const FPrintfDirective Directive = FPrintfDirective::Read(At);
			for (const int32 Number : { Directive.Width, Directive.Precision })
			{
				if (Number == FPrintfDirective::FromArgument && Kinds[Next] != FPrintfArgument::Signed && Kinds[Next] != FPrintfArgument::Unsigned)
				{
					FormatDoesNotFitItsArguments();
				}
				Next += Number == FPrintfDirective::FromArgument;
			}
			if (Next >= sizeof...(Types) || !Directive.Fits(Kinds[Next++]))
			{
				FormatDoesNotFitItsArguments();
			}
			At = Directive.End;
		}
		if (Next != sizeof...(Types))
		{
			FormatHasTooManyArguments();
		}
	}

	template<typename T>
		requires(std::is_same_v<T, const TCHAR*> || std::is_same_v<T, TCHAR*>)
	TFormatString(T Runtime)
		: Text(Runtime)
	{}

private:
	// These functions are not constexpr. A format with an error calls one of them, so the compiler stops there and shows its name.
	static void FormatDoesNotFitItsArguments() {}
	static void FormatHasTooManyArguments() {}
};
