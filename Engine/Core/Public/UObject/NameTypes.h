#pragma once

#include "Containers/StringView.h"
#include "UObject/UnrealNames.h"

#include <iosfwd>

class FArchive;
class FString;

enum
{
	NAME_SIZE = 1024
};

enum EFindName
{
	FNAME_Find, // returns the none name if the name does not exist yet
	FNAME_Add,
};

enum class ENameCase : uint8
{
	CaseSensitive,
	IgnoreCase
};

// "Light_0" is stored as "Light" with the number 1, because 0 stands for a name without a number.
#define NAME_INTERNAL_TO_EXTERNAL(Number) ((Number) - 1)
#define NAME_EXTERNAL_TO_INTERNAL(Number) ((Number) + 1)
#define NAME_NO_NUMBER_INTERNAL 0

// The names of objects, packages and groups must not contain these characters.
#define INVALID_NAME_CHARACTERS TEXT("\"' ,\n\r\t")
#define INVALID_OBJECTNAME_CHARACTERS TEXT("\"' ,/.:|&!~\n\r\t@#(){}[]=;^%$`")
#define INVALID_LONGPACKAGE_CHARACTERS TEXT("\\:*?\"<>|' ,.&!~\n\r\t@#")

/** Identifies one spelling in the name table of the process. It stays valid, because entries are never removed. */
struct FNameEntryId
{
	constexpr bool IsNone() const { return Value == 0; }
	constexpr uint32 ToUnstableInt() const { return Value; }
	friend constexpr bool operator==(FNameEntryId, FNameEntryId) = default;
	friend constexpr uint32 GetTypeHash(FNameEntryId Id) { return static_cast<uint32>((Id.Value * 0x9e3779b97f4a7c15ull) >> 32); }

	uint32 Value = 0;
};

/**
 * A text that is stored once for the whole process, so it is cheap to copy, compare and hash.
 *
 * Comparisons ignore case, but each name keeps its own spelling. A number at the end, as in "Light_12", is stored apart from the
 * text. Any thread may create and read names, also before main, and reading takes no lock. A text is cut after 1023 characters.
 */
class CORE_API FName
{
public:
	static constexpr int32 StringBufferSize = NAME_SIZE + 12;

	constexpr FName() = default;
	FName(EName Name)
	{
		if (Name != EName::None)
		{
			*this = FName(Name, NAME_NO_NUMBER_INTERNAL);
		}
	}
	FName(EName Name, int32 InNumber);
	FName(const TCHAR* Text, EFindName FindType = FNAME_Add)
		: FName(FStringView(Text), FindType)
	{}
	FName(const ANSICHAR* Text, EFindName FindType = FNAME_Add)
		: FName(FAnsiStringView(Text), FindType)
	{}
	FName(int32 Length, const TCHAR* Text, EFindName FindType = FNAME_Add)
		: FName(FStringView(Text, Length), FindType)
	{}
	explicit FName(FStringView Text, EFindName FindType = FNAME_Add);
	explicit FName(FAnsiStringView Text, EFindName FindType = FNAME_Add);
	/** Keeps a number at the end of Text as a part of the text. InNumber is in the internal form, which is higher by 1. */
	FName(const TCHAR* Text, int32 InNumber);
	FName(FStringView Text, int32 InNumber);
	FName(FName Other, int32 InNumber)
		: FName(Other)
	{
		Number = static_cast<uint32>(InNumber);
	}

	bool IsNone() const { return ComparisonIndex == 0 && Number == 0; }
	bool IsValid() const { return true; }
	int32 GetNumber() const { return static_cast<int32>(Number); }
	void SetNumber(int32 NewNumber) { Number = static_cast<uint32>(NewNumber); }
	FNameEntryId GetComparisonIndex() const { return { ComparisonIndex }; }
	FNameEntryId GetDisplayIndex() const { return { DisplayIndex }; }

	FString ToString() const;
	void ToString(FString& Out) const;
	void AppendString(FString& Out) const;
	/** Writes the text with its terminator. @return the length of the text */
	uint32 ToString(TCHAR* Out, uint32 OutSize) const;
	template<int32 Size> uint32 ToString(TCHAR (&Out)[Size]) const { return ToString(Out, Size); }
	/** Returns the text without the number. */
	FString GetPlainNameString() const;
	FStringView GetPlainNameView() const;
	uint32 GetStringLength() const;

	friend bool operator==(const FName& A, const FName& B) { return A.Key() == B.Key(); }
	friend bool operator==(const FName& A, EName B) { return A == FName(B); }
	friend bool operator==(const FName& A, const TCHAR* B) { return A.IsEqualToText(B); }
	bool IsEqual(const FName& Other, ENameCase Case = ENameCase::IgnoreCase, bool bCompareNumber = true) const
	{
		return (Case == ENameCase::IgnoreCase ? ComparisonIndex == Other.ComparisonIndex : DisplayIndex == Other.DisplayIndex)
			&& (!bCompareNumber || Number == Other.Number);
	}

	/** Compares by the alphabet, and then by the number. */
	int32 Compare(const FName& Other) const;
	bool LexicalLess(const FName& Other) const { return Compare(Other) < 0; }

	bool IsValidXName(const FString& InvalidChars = DefaultInvalidCharacters(), class FText* OutReason = nullptr) const;
	bool IsValidObjectName(class FText& OutReason) const;
	static bool IsValidXName(const FName& Name, const FString& InvalidChars, class FText* OutReason = nullptr);
	static bool IsValidXName(FStringView Name, FStringView InvalidChars, class FText* OutReason = nullptr);

	/** Turns "bUseLargeBox" into "Use Large Box". */
	static FString NameToDisplayString(const FString& Name, bool bIsBool);

	friend uint32 GetTypeHash(const FName& Name) { return static_cast<uint32>((Name.Key() * 0x9e3779b97f4a7c15ull) >> 32); }

private:
	uint64 Key() const
	{
		uint64 Result;
		__builtin_memcpy(&Result, this, sizeof(Result));
		return Result;
	}
	bool IsEqualToText(const TCHAR* Text) const;
	static const FString& DefaultInvalidCharacters();

	// Key() reads the first two members as one integer.
	uint32 ComparisonIndex = 0;
	uint32 Number = 0;
	uint32 DisplayIndex = 0;
};

CORE_API void PrintTo(const FName& Name, std::ostream* Out);
CORE_API FString LexToString(const FName& Name);
CORE_API void LexFromString(FName& Out, const TCHAR* Text);
