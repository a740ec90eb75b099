/*
 * Appends text to a contiguous buffer that is kept terminated after each change. Base and End
 * enclose the text, and Limit marks how far End may move before Append has to call Grow. The
 * stream operators, Join and Appendf all end in the Append that takes a length.
 * TStringBuilderWithBuffer supplies the first buffer as its own member.
 */
#pragma once

#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

/** Builds a text in a given buffer. Allocates memory only if the buffer is too small. */
template<typename CharType> class CORE_API TStringBuilderBase
{
public:
	using ElementType = CharType;
	using ViewType = TStringView<CharType>;

	// Capacity includes the terminator and must be at least 1. With a Capacity of 8, Limit is
	// Buffer + 7, so 7 characters fit.
	TStringBuilderBase(CharType* Buffer, int32 Capacity)
		: Base(Buffer)
		, End(Buffer)
		, Limit(Buffer + Capacity - 1)
		, Fixed(Buffer)
	{
		*End = 0;
	}
	~TStringBuilderBase();
	TStringBuilderBase(const TStringBuilderBase&) = delete;
	TStringBuilderBase& operator=(const TStringBuilderBase&) = delete;
	// Text must not view this builder's own text, because Reset overwrites its first character
	// before the copy.
	TStringBuilderBase& operator=(ViewType Text)
	{
		Reset();
		return Append(Text);
	}

	int32 Len() const { return static_cast<int32>(End - Base); }
	bool IsEmpty() const { return End == Base; }
	const CharType* GetData() const { return Base; }
	CharType* GetData() { return Base; }
	/** Returns the text with its terminator. */
	const CharType* ToString() const { return Base; }
	const CharType* operator*() const { return Base; }
	ViewType ToView() const { return ViewType(Base, Len()); }
	operator ViewType() const { return ToView(); }

	// Keeps the current buffer, so a builder that has grown can be filled again without a new
	// allocation.
	void Reset()
	{
		End = Base;
		*End = 0;
	}
	void RemoveSuffix(int32 Count)
	{
		// A Count above the length empties the text. A negative Count would move End forward and
		// must not be passed.
		End -= Count < Len() ? Count : Len();
		*End = 0;
	}

	TStringBuilderBase& Append(const CharType* Text, int32 Length)
	{
		// With 7 usable places and 5 characters stored, 2 more fit, while 3 call Grow.
		if (Limit - End < Length)
		{
			Grow(Length);
		}
		__builtin_memcpy(End, Text, static_cast<SIZE_T>(Length) * sizeof(CharType));
		End += Length;
		*End = 0;
		return *this;
	}
	TStringBuilderBase& Append(ViewType Text) { return Append(Text.GetData(), Text.Len()); }
	TStringBuilderBase& AppendChar(CharType Char) { return Append(&Char, 1); }
	template<typename... Types>
		requires std::is_same_v<CharType, TCHAR>
	TStringBuilderBase& Appendf(TFormatString<std::type_identity_t<Types>...> Format, Types... Args)
	{
		return Append(FString::Printf<Types...>(Format, Args...));
	}
	// Puts Delimiter before each element except the first, so an empty range adds nothing.
	// Elements need a matching stream operator.
	template<typename RangeType> TStringBuilderBase& Join(const RangeType& Range, ViewType Delimiter)
	{
		bool bFirst = true;
		for (const auto& Element : Range)
		{
			if (!bFirst)
			{
				Append(Delimiter);
			}
			bFirst = false;
			*this << Element;
		}
		return *this;
	}

	friend TStringBuilderBase& operator<<(TStringBuilderBase& Builder, ViewType Text) { return Builder.Append(Text); }
	friend TStringBuilderBase& operator<<(TStringBuilderBase& Builder, const CharType* Text) { return Builder.Append(ViewType(Text)); }
	friend TStringBuilderBase& operator<<(TStringBuilderBase& Builder, CharType Char) { return Builder.AppendChar(Char); }
	// Leaves out CharType, which is appended as a character, and bool.
	template<typename T>
		requires(std::is_integral_v<T> && !std::is_same_v<T, CharType> && !std::is_same_v<T, bool>)
	friend TStringBuilderBase& operator<<(TStringBuilderBase& Builder, T Number)
	{
		for (const TCHAR Char : LexToString(Number))
		{
			Builder.AppendChar(static_cast<CharType>(Char));
		}
		return Builder;
	}

private:
	void Grow(int32 Extra);

	CharType* Base;
	CharType* End;
	CharType* Limit; // the end of the buffer, without the place for the terminator
	CharType* Fixed;
};

extern template class TStringBuilderBase<TCHAR>;
extern template class TStringBuilderBase<ANSICHAR>;

template<typename CharType, int32 BufferSize> class TStringBuilderWithBuffer : public TStringBuilderBase<CharType>
{
public:
	TStringBuilderWithBuffer()
		: TStringBuilderBase<CharType>(Buffer, BufferSize)
	{}
	using TStringBuilderBase<CharType>::operator=;

private:
	// Must stay without an initializer: the base constructor has already written the terminator
	// here before members are initialized.
	CharType Buffer[BufferSize];
};

inline FStringBuilderBase& operator<<(FStringBuilderBase& Builder, const FString& Text) { return Builder.Append(Text); }
CORE_API FStringBuilderBase& operator<<(FStringBuilderBase& Builder, const FName& Name);
