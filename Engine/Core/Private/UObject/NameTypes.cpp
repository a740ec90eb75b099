#include "UObject/NameTypes.h"

#include "Internationalization/Text.h"

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <mutex>

namespace
{
	/** One spelling of a name. It never changes or moves. */
	struct FNameEntry
	{
		uint32 ComparisonId; // the id of the first spelling of the same name
		uint32 Hash; // the hash, which ignores case
		uint32 Length;
		TCHAR Text[1]; // the characters with their terminator

		FStringView View() const { return FStringView(Text, static_cast<int32>(Length)); }
	};

	/**
	 * Holds all spellings of all names of the process.
	 *
	 * The entries lie in blocks that are never freed, and an id is a position in these blocks. The index is split into shards.
	 * Each is a hash table of ids from which nothing is ever removed. Readers search it without a lock, and writers take the lock
	 * of the shard. A table that has become too small is replaced by a larger one, but kept for threads that are still reading it.
	 */
	class FNameTable
	{
	public:
		/** An id counts steps of this many bytes. */
		static constexpr uint32 Stride = 8;
		static constexpr uint32 BlockBits = 15;
		static constexpr uint32 BlockSize = Stride << BlockBits;
		static constexpr uint32 MaxBlocks = 1 << 16;
		static constexpr uint32 NumShards = 64;

		struct FFound
		{
			uint32 Display = 0;
			uint32 Comparison = 0;
			bool bExact = false;
			bool bAny = false;
		};

		const FNameEntry& Get(uint32 Id) const
		{
			const uint8* Block = Blocks[Id >> BlockBits].load(std::memory_order_acquire);
			return *reinterpret_cast<const FNameEntry*>(Block + (Id & ((1 << BlockBits) - 1)) * Stride);
		}

		FFound Find(FStringView Text, uint32 Hash) const { return Find(Shards[Hash % NumShards].Slots.load(std::memory_order_acquire), Text, Hash); }

		FFound FindOrAdd(FStringView Text, uint32 Hash)
		{
			FFound Found = Find(Text, Hash);
			if (Found.bExact)
			{
				return Found;
			}
			FShard& Shard = Shards[Hash % NumShards];
			const std::scoped_lock Lock(Shard.Mutex);
			FSlots* Slots = Shard.Slots.load(std::memory_order_relaxed);
			Found = Find(Slots, Text, Hash);
			if (Found.bExact)
			{
				return Found;
			}
			if (!Slots || (Shard.Num + 1) * 4 > (Slots->Mask + 1) * 3)
			{
				Slots = Grow(Slots);
				Shard.Slots.store(Slots, std::memory_order_release);
			}
			Found.Display = Store(Text, Hash, Found.bAny ? &Found.Comparison : nullptr);
			if (!Found.bAny)
			{
				Found.Comparison = Found.Display;
			}
			Found.bExact = Found.bAny = true;
			Insert(*Slots, Hash, Found.Display);
			++Shard.Num;
			return Found;
		}

	private:
		struct FSlots
		{
			const FSlots* Smaller; // the previous table, which other threads may still read
			uint32 Mask;
			std::atomic<uint64> Slots[1]; // the upper half is the hash and the lower half the id + 1; 0 marks a free slot
		};

		struct FShard
		{
			std::atomic<FSlots*> Slots{ nullptr };
			std::mutex Mutex;
			uint32 Num = 0;
		};

		FFound Find(const FSlots* Slots, FStringView Text, uint32 Hash) const
		{
			FFound Found;
			if (!Slots)
			{
				return Found;
			}
			for (uint32 At = Hash / NumShards;; ++At)
			{
				const uint64 Slot = Slots->Slots[At & Slots->Mask].load(std::memory_order_acquire);
				if (!Slot)
				{
					return Found;
				}
				if (Slot >> 32 != Hash)
				{
					continue;
				}
				const uint32 Id = static_cast<uint32>(Slot) - 1;
				const FNameEntry& Entry = Get(Id);
				if (static_cast<int32>(Entry.Length) != Text.Len())
				{
					continue;
				}
				if (std::memcmp(Entry.Text, Text.GetData(), Entry.Length * sizeof(TCHAR)) == 0)
				{
					return { Id, Entry.ComparisonId, true, true };
				}
				if (!Found.bAny && UE::Core::Private::EqualsIgnoringCase(Entry.Text, Text.GetData(), Text.Len()))
				{
					Found = { Entry.ComparisonId, Entry.ComparisonId, false, true };
				}
			}
		}

		static void Insert(FSlots& Slots, uint32 Hash, uint32 Id)
		{
			uint32 At = Hash / NumShards;
			while (Slots.Slots[At & Slots.Mask].load(std::memory_order_relaxed))
			{
				++At;
			}
			Slots.Slots[At & Slots.Mask].store(static_cast<uint64>(Hash) << 32 | (Id + 1), std::memory_order_release);
		}

		FSlots* Grow(const FSlots* Old)
		{
			const uint32 Num = Old ? (Old->Mask + 1) * 2 : 64;
			const SIZE_T Bytes = sizeof(FSlots) + (Num - 1) * sizeof(std::atomic<uint64>);
			FSlots* New = static_cast<FSlots*>(std::calloc(1, Bytes));
			SlotBytes += Bytes;
			New->Smaller = Old;
			New->Mask = Num - 1;
			for (uint32 Index = 0; Old && Index <= Old->Mask; ++Index)
			{
				if (const uint64 Slot = Old->Slots[Index].load(std::memory_order_relaxed))
				{
					Insert(*New, static_cast<uint32>(Slot >> 32), static_cast<uint32>(Slot) - 1);
				}
			}
			return New;
		}

		uint32 Store(FStringView Text, uint32 Hash, const uint32* ComparisonId)
		{
			const uint32 Bytes = static_cast<uint32>(offsetof(FNameEntry, Text) + (Text.Len() + 1) * sizeof(TCHAR) + Stride - 1) / Stride * Stride;
			uint32 Id;
			{
				const std::scoped_lock Lock(StoreMutex);
				if (NumBlocks == 0 || Used + Bytes > BlockSize)
				{
					if (NumBlocks == MaxBlocks)
					{
						std::abort(); // there are 16 GiB of names, so some code must be creating them without end
					}
					Blocks[NumBlocks].store(static_cast<uint8*>(std::malloc(BlockSize)), std::memory_order_release);
					++NumBlocks;
					Used = 0;
				}
				Id = (NumBlocks - 1) << BlockBits | Used / Stride;
				Used += Bytes;
			}
			FNameEntry& Entry = const_cast<FNameEntry&>(Get(Id));
			Entry.ComparisonId = ComparisonId ? *ComparisonId : Id;
			Entry.Hash = Hash;
			Entry.Length = static_cast<uint32>(Text.Len());
			std::memcpy(Entry.Text, Text.GetData(), Text.Len() * sizeof(TCHAR));
			Entry.Text[Text.Len()] = 0;
			return Id;
		}

		std::atomic<uint8*> Blocks[MaxBlocks] = {};
		FShard Shards[NumShards];
		std::mutex StoreMutex;
		std::atomic<uint32> NumBlocks{ 0 };
		uint32 Used = 0;
		std::atomic<SIZE_T> SlotBytes{ 0 };
	};

	// It is never destroyed, and can be used before any constructor has run, because static objects create and read names.
	union FNameTableHolder
	{
		constexpr FNameTableHolder()
			: Table()
		{}
		~FNameTableHolder() {}
		FNameTable Table;
	};
	constinit FNameTableHolder NameTableHolder;
	constexpr FNameTable& Table = NameTableHolder.Table;

	struct FKnownNames
	{
		uint32 Ids[static_cast<uint32>(EName::Num)];

		FKnownNames()
		{
			const TCHAR* const Texts[] = {
#define REGISTER_NAME(Name) TEXT(#Name),
#include "UObject/UnrealNames.inl"
#undef REGISTER_NAME
			};
			for (uint32 Index = 0; Index < static_cast<uint32>(EName::Num); ++Index)
			{
				const FStringView Text(Texts[Index]);
				Ids[Index] = Table.FindOrAdd(Text, GetTypeHash(Text)).Display;
			}
		}
	};

	// Runs before the constructors of all other static objects, so that the none name gets the id 0.
	__attribute__((init_priority(101))) const FKnownNames KnownNames;

	/** Removes a number such as "_12" from the end and returns it. "_012" and numbers of more than 31 bits stay a part of the text. */
	uint32 TakeNumber(FStringView& Text)
	{
		int32 Digits = 0;
		while (Digits < Text.Len() && FChar::IsDigit(Text[Text.Len() - 1 - Digits]))
		{
			++Digits;
		}
		const int32 Underscore = Text.Len() - Digits - 1;
		if (Digits == 0 || Digits > 10 || Underscore < 1 || Text[Underscore] != u'_' || (Digits > 1 && Text[Underscore + 1] == u'0'))
		{
			return NAME_NO_NUMBER_INTERNAL;
		}
		int64 Number = 0;
		for (int32 Index = Underscore + 1; Index < Text.Len(); ++Index)
		{
			Number = Number * 10 + (Text[Index] - u'0');
		}
		if (Number >= 0x7fffffff)
		{
			return NAME_NO_NUMBER_INTERNAL;
		}
		Text = Text.Left(Underscore);
		return static_cast<uint32>(NAME_EXTERNAL_TO_INTERNAL(Number));
	}
}

FName::FName(EName Name, int32 InNumber)
	: ComparisonIndex(KnownNames.Ids[static_cast<uint32>(Name)])
	, Number(static_cast<uint32>(InNumber))
	, DisplayIndex(ComparisonIndex)
{}

FName::FName(FStringView Text, EFindName FindType)
{
	Text = Text.Left(NAME_SIZE - 1);
	if (Text.IsEmpty())
	{
		return;
	}
	const uint32 FoundNumber = TakeNumber(Text);
	const uint32 Hash = GetTypeHash(Text);
	const FNameTable::FFound Found = FindType == FNAME_Add ? Table.FindOrAdd(Text, Hash) : Table.Find(Text, Hash);
	if (Found.bAny)
	{
		ComparisonIndex = Found.Comparison;
		DisplayIndex = Found.Display;
		Number = FoundNumber;
	}
}

FName::FName(FAnsiStringView Text, EFindName FindType)
{
	Text = Text.Left(NAME_SIZE - 1);
	TCHAR Wide[NAME_SIZE];
	for (int32 Index = 0; Index < Text.Len(); ++Index)
	{
		Wide[Index] = static_cast<uint8>(Text[Index]);
	}
	*this = FName(FStringView(Wide, Text.Len()), FindType);
}

FName::FName(const TCHAR* Text, int32 InNumber)
	: FName(FStringView(Text), InNumber)
{}

FName::FName(FStringView Text, int32 InNumber)
{
	Text = Text.Left(NAME_SIZE - 1);
	if (!Text.IsEmpty())
	{
		const FNameTable::FFound Found = Table.FindOrAdd(Text, GetTypeHash(Text));
		ComparisonIndex = Found.Comparison;
		DisplayIndex = Found.Display;
	}
	Number = static_cast<uint32>(InNumber);
}

FStringView FName::GetPlainNameView() const { return Table.Get(DisplayIndex).View(); }

FString FName::GetPlainNameString() const { return FString(GetPlainNameView()); }

void FName::AppendString(FString& Out) const
{
	Out.Append(GetPlainNameView());
	if (Number != NAME_NO_NUMBER_INTERNAL)
	{
		Out.AppendChar(u'_');
		Out.AppendInt(NAME_INTERNAL_TO_EXTERNAL(static_cast<int32>(Number)));
	}
}

FString FName::ToString() const
{
	FString Result;
	Result.Reserve(GetPlainNameView().Len() + (Number ? 11 : 0));
	AppendString(Result);
	return Result;
}

void FName::ToString(FString& Out) const
{
	Out.Reset();
	AppendString(Out);
}

uint32 FName::ToString(TCHAR* Out, uint32 OutSize) const
{
	const FString Text = ToString();
	FCString::Strncpy(Out, *Text, OutSize);
	return OutSize ? FCString::Strlen(Out) : 0;
}

uint32 FName::GetStringLength() const
{
	uint32 Length = GetPlainNameView().Len();
	if (Number != NAME_NO_NUMBER_INTERNAL)
	{
		Length += 2;
		for (uint32 Rest = NAME_INTERNAL_TO_EXTERNAL(Number); Rest >= 10; Rest /= 10)
		{
			++Length;
		}
	}
	return Length;
}

bool FName::IsEqualToText(const TCHAR* Text) const
{
	const FStringView Plain = GetPlainNameView();
	if (FCString::Strnicmp(Plain.GetData(), Text ? Text : TEXT(""), Plain.Len()) != 0)
	{
		return false;
	}
	return FName(Text, FNAME_Find) == *this && (!IsNone() || Plain == Text);
}

int32 FName::Compare(const FName& Other) const
{
	if (ComparisonIndex != Other.ComparisonIndex)
	{
		return GetPlainNameView().Compare(Other.GetPlainNameView(), ESearchCase::IgnoreCase);
	}
	return Number == Other.Number ? 0 : Number < Other.Number ? -1 : 1;
}

FString FName::NameToDisplayString(const FString& Name, bool bIsBool)
{
	FStringView Text = Name;
	if (bIsBool && Text.Len() > 1 && Text[0] == u'b' && FChar::IsUpper(Text[1]))
	{
		Text.RemovePrefix(1);
	}

	FString Result;
	bool bWordStart = true;
	for (int32 Index = 0; Index < Text.Len(); ++Index)
	{
		TCHAR Char = Text[Index];
		if (Char == u'_' || Char == u' ')
		{
			bWordStart = !Result.IsEmpty();
			continue;
		}
		const bool bHasPrevious = Index > 0 && FChar::IsAlnum(Text[Index - 1]);
		const bool bBehindLower = bHasPrevious && FChar::IsLower(Text[Index - 1]);
		const bool bBeforeLower = Index + 1 < Text.Len() && FChar::IsLower(Text[Index + 1]);
		const bool bBehindDigit = bHasPrevious && FChar::IsDigit(Text[Index - 1]);
		// Both "MaxHP" and "HPMax" have two words. Digits belong to the word before them.
		const bool bNewWord = (FChar::IsUpper(Char) && (bBehindLower || (bHasPrevious && !bBehindDigit && bBeforeLower)))
			|| (FChar::IsDigit(Char) && bBehindLower);
		if (!Result.IsEmpty() && (bWordStart || bNewWord))
		{
			Result.AppendChar(u' ');
		}
		if (bWordStart)
		{
			Char = FChar::ToUpper(Char);
		}
		bWordStart = false;
		Result.AppendChar(Char);
	}
	return Result;
}

const FString& FName::DefaultInvalidCharacters()
{
	static const FString Characters(INVALID_NAME_CHARACTERS);
	return Characters;
}

FString LexToString(const FName& Name) { return Name.ToString(); }

void LexFromString(FName& Out, const TCHAR* Text) { Out = FName(Text); }

bool FName::IsValidXName(FStringView Name, FStringView InvalidChars, FText* OutReason)
{
	FString Found;
	for (const TCHAR Char : Name)
	{
		int32 Index;
		if (InvalidChars.FindChar(Char, Index) && !FStringView(Found).FindChar(Char, Index))
		{
			Found.AppendChar(Char);
		}
	}
	if (OutReason && !Found.IsEmpty())
	{
		*OutReason = FText::Format(
			NSLOCTEXT("Core", "NameContainsInvalidCharacters", "Name may not contain the following characters: {0}"), FText::FromString(Found));
	}
	return Found.IsEmpty();
}

bool FName::IsValidXName(const FName& Name, const FString& InvalidChars, FText* OutReason)
{
	return IsValidXName(FStringView(Name.ToString()), FStringView(InvalidChars), OutReason);
}

bool FName::IsValidXName(const FString& InvalidChars, FText* OutReason) const { return IsValidXName(*this, InvalidChars, OutReason); }

bool FName::IsValidObjectName(FText& OutReason) const { return IsValidXName(INVALID_OBJECTNAME_CHARACTERS, &OutReason); }
