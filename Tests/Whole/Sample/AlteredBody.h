#pragma once

#include "Containers/Array.h"
#include "HAL/UnrealMemory.h"
#include "Math/RandomStream.h"
#include "Misc/AssertionMacros.h"

#include <algorithm>
#include <limits>
#include <string_view>
#include <vector>

/**
 * Alters the unpacked body of a save or blueprint at random. Bytes that are changed anywhere mostly damage a size, and the whole file is refused.
 * Therefore most changes hit what lies deeper: the values of properties, the transforms of actors, the names of classes, objects and properties, and what
 * objects write themselves behind their properties.
 */
class FBodyAlterer
{
public:
	/** @param SaveVersion the version in which the objects were written. Only a save names it for each of them. */
	FBodyAlterer(const TArray64<uint8>& InOriginal, uint32 SaveVersion, bool bIsBlueprint)
		: Original(InOriginal)
	{
		int64 NextOfBlueprint = ReadInt(0) + 3 * sizeof(int32); // A blueprint has nothing between its objects.
		for (int64 At = 0; At + Margin < Original.Num(); ++At)
		{
			const bool bHasVersion = At >= 8 && ReadInt(At - 8) == SaveVersion && ReadInt(At - 4) <= 1;
			if (bIsBlueprint ? At == NextOfBlueprint : bHasVersion && ReadInt(At) > 8 && ReadInt(At) < MaxObject)
			{
				NextOfBlueprint += sizeof(int32) + ReadInt(At);
				Objects.push_back(At);
			}
			const std::string_view Text = GetText(At);
			if (Text.empty())
			{
				continue;
			}
			const int64 End = At + sizeof(int32) + Text.size() + 1;
			const bool bIsReference = Text.find("PersistentLevel.") != Text.npos;
			(bIsReference ? References : Text.starts_with("/") ? Content : Texts).push_back({ At + int64(sizeof(int32)), Text.size() });
			if (Text.ends_with("Property"))
			{
				Values.push_back(End + 2 * sizeof(int32) + 1); // The size and the index of the property come first, and a flag.
			}
			else if (Text == "Vector" || Text == "Quat")
			{
				Values.push_back(End + 17); // An identifier and a flag come first.
			}
			else if (Text == "RailroadTrackPosition" || Text == "FluidBox")
			{
				AddOwnData(End + 17, End + 17 + ReadInt(At - 8)); // The size and the index of the property come before the name.
			}
			else if (Objects.empty() && bIsReference && ReadInt(End) <= 1 && GetText(End + sizeof(int32)).empty()) // Behind an outer, the next object begins.
			{
				for (int32 Index = 1; Index < 10; ++Index)
				{
					Values.push_back(End + Index * sizeof(float)); // the transform of an actor, of which the longest number takes two parts
				}
			}
		}
		for (const int64 Object : Objects)
		{
			// The properties end with a None, after which the object says that it has no identifier.
			const int64 End = std::min(Object + int64(sizeof(int32)) + ReadInt(Object), Original.Num() - Margin);
			int64 At = Object + sizeof(int32);
			while (At < End && !(GetText(At) == "None" && ReadInt(At + 9) == 0))
			{
				++At;
			}
			AddOwnData(At + 13, End);
		}
		check(!Objects.empty() && !Values.empty() && !References.empty() && !OwnData.empty());
		std::ranges::stable_sort(Texts, {}, &FPlace::Length);
		std::ranges::stable_sort(Content, {}, &FPlace::Length);
		std::ranges::stable_sort(References, {}, &FPlace::Length);
	}

	/** Returns another body for each seed, with up to 2^MaxPower changes. */
	TArray64<uint8> Alter(int32 Seed, int32 MaxPower) const
	{
		const FRandomStream Random(Seed);
		const bool bKeepSizes = Random.RandHelper(8) != 0;
		const int64 FirstByte = bKeepSizes ? Objects[0] : 0;
		TArray64<uint8> Body = Original;
		for (int32 Num = 1 << Random.RandRange(0, MaxPower); Num > 0; --Num)
		{
			const int32 Kind = Random.RandHelper(240);
			if (Kind == 0)
			{
				Body[Random.RandRange(int32(FirstByte), int32(Body.Num()) - 1)] ^= uint8(1 << Random.RandHelper(8));
			}
			else if (Kind < 120)
			{
				SetNumber(Body, Values[Random.RandHelper(int32(Values.size()))], Random);
			}
			else if (Kind < 160)
			{
				CopyText(Body, Random);
			}
			else if (Kind < 200)
			{
				CopyPath(Body, Kind < 175 ? Content : References, Random);
			}
			else
			{
				ChangeOwnData(Body, Random);
			}
		}
		for (const int64 At : Objects)
		{
			if (bKeepSizes)
			{
				FMemory::Memcpy(&Body[At], &Original[At], sizeof(int32));
			}
		}
		return Body;
	}

private:
	static constexpr uint32 MaxObject = 100'000;
	static constexpr uint32 MaxText = 200;
	/** The longest text with what is read after it. */
	static constexpr int64 Margin = 300;

	struct FPlace
	{
		int64 At;
		size_t Length;
	};

	/** What an object or structure has written itself: where numbers may begin, such as the lengths of texts, and where it ends. */
	struct FOwnData
	{
		std::vector<int64> Numbers;
		int64 End;
	};

	uint32 ReadInt(int64 At) const
	{
		uint32 Value;
		FMemory::Memcpy(&Value, &Original[At], sizeof(Value));
		return Value;
	}

	/** Returns the text that is stored at this place with its length before it, or nothing. */
	std::string_view GetText(int64 At) const
	{
		const uint32 Length = ReadInt(At);
		if (Length < 4 || Length > MaxText || Original[At + sizeof(int32) + Length - 1] != 0)
		{
			return {};
		}
		const std::string_view Text(reinterpret_cast<const char*>(&Original[At + sizeof(int32)]), Length - 1);
		return std::ranges::all_of(Text, [](char Letter) { return Letter >= ' ' && Letter <= '~'; }) ? Text : std::string_view();
	}

	/** Notes the places of the numbers between the texts. */
	void AddOwnData(int64 At, int64 End)
	{
		FOwnData Data{ {}, End };
		for (int64 AfterText = At; At + int64(sizeof(int32)) <= End; ++At)
		{
			const std::string_view Text = GetText(At);
			if (!Text.empty() || (At - AfterText) % sizeof(int32) == 0)
			{
				Data.Numbers.push_back(At);
			}
			if (!Text.empty())
			{
				At += sizeof(int32) + Text.size();
				AfterText = At + 1;
			}
		}
		if (!Data.Numbers.empty())
		{
			OwnData.push_back(std::move(Data));
		}
	}

	/**
	 * Changes what an object has written itself: writes a number, copies the data of another object, or moves a part of it, which is then lost or comes twice.
	 * The data may end too early or too late after that.
	 */
	void ChangeOwnData(TArray64<uint8>& Body, const FRandomStream& Random) const
	{
		const auto Choose = [&Random](const auto& Choices) -> const auto& { return Choices[Random.RandHelper(int32(Choices.size()))]; };
		const FOwnData& Data = Choose(OwnData);
		const FOwnData& Other = Choose(OwnData);
		const int64 From = Choose(Data.Numbers);
		const int64 To = Choose(Data.Numbers);
		switch (Random.RandHelper(4))
		{
		case 0: FMemory::Memmove(&Body[To], &Body[From], Data.End - std::max(From, To)); break;
		case 1: FMemory::Memcpy(&Body[Data.Numbers[0]], &Original[Other.Numbers[0]], std::min(Data.End - Data.Numbers[0], Other.End - Other.Numbers[0])); break;
		default: SetNumber(Body, To, Random);
		}
	}

	/** Writes a number that few expect. */
	static void SetNumber(TArray64<uint8>& Body, int64 At, const FRandomStream& Random)
	{
		static constexpr float Floats[] = { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(), 1e30f, -1e30f, -1.f, 1e7f, 0.f };
		static constexpr int32 Ints[] = { -1, 0, 1, 2, 1000, 1'000'000, MAX_int32, MIN_int32 };
		uint8 Bytes[sizeof(double)] = {};
		int32 Size = 0;
		const auto Take = [&](auto Value)
		{
			Size = sizeof(Value);
			FMemory::Memcpy(Bytes, &Value, Size);
		};
		switch (Random.RandHelper(4))
		{
		case 0: Take(Floats[Random.RandHelper(UE_ARRAY_COUNT(Floats))]); break;
		case 1: Take(double(Floats[Random.RandHelper(UE_ARRAY_COUNT(Floats))])); break;
		case 2: Take(Ints[Random.RandHelper(UE_ARRAY_COUNT(Ints))]); break;
		default: Take(uint8(Random.RandHelper(256)));
		}
		if (At + Size <= Body.Num())
		{
			FMemory::Memcpy(&Body[At], Bytes, Size);
		}
	}

	/** Replaces a text by another one of the same length, so that an object gets another property. */
	void CopyText(TArray64<uint8>& Body, const FRandomStream& Random) const
	{
		const FPlace& Target = Texts[Random.RandHelper(int32(Texts.size()))];
		const auto Others = std::ranges::equal_range(Texts, Target.Length, {}, &FPlace::Length);
		const FPlace& Source = Others[Random.RandHelper(int32(Others.size()))];
		FMemory::Memcpy(&Body[Target.At], &Original[Source.At], Target.Length);
	}

	/** Replaces a path by another one that is no longer, so that an object gets another class, name, outer, part or friend. */
	void CopyPath(TArray64<uint8>& Body, const std::vector<FPlace>& Paths, const FRandomStream& Random) const
	{
		const int32 Index = Random.RandHelper(int32(Paths.size()));
		const FPlace& Target = Paths[Index];
		const FPlace& Source = Paths[Random.RandHelper(Index + 1)];
		FMemory::Memzero(&Body[Target.At], Target.Length);
		FMemory::Memcpy(&Body[Target.At], &Original[Source.At], Source.Length);
	}

	const TArray64<uint8> Original;
	/** Where the objects begin, in order. Each starts with its size. The table of contents comes before them. */
	std::vector<int64> Objects;
	/** The paths of objects in the level, those of native classes and of the content, and all other texts. Each list is sorted by the length. */
	std::vector<FPlace> References, Content, Texts;
	/** Where numbers begin. */
	std::vector<int64> Values;
	std::vector<FOwnData> OwnData;
};
