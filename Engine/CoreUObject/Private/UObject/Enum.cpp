/*
 * Finds enumerators by value, name or text, and supplies their metadata and display names.
 * Searches yield an index, which the getters turn into a value, a name or a text, so Names,
 * ShortNames and Enumerators must keep the same order. A failed search yields INDEX_NONE, which
 * the getters accept and answer with their own empty result.
 */
#include "Containers/StringConv.h"
#include "Internationalization/Text.h"
#include "Math/UnrealMathUtility.h"
#include "Misc/CString.h"
#include "UObject/Class.h"

int64 UEnum::GetMaxEnumValue() const
{
	int64 Max = 0;
	for (int32 Index = 0; Index < Names.Num(); ++Index)
	{
		// Starts from the first value instead of 0, so that -5 and -2 give -2. An enum without
		// entries gives 0.
		Max = Index == 0 ? Names[0].Value : FMath::Max(Max, Names[Index].Value);
	}
	return Max;
}

// If several enumerators share a value, the first one wins, also for the names looked up by value.
int32 UEnum::GetIndexByValue(int64 InValue) const
{
	return Names.IndexOfByPredicate([InValue](const TPair<FName, int64>& Entry) { return Entry.Value == InValue; });
}

int32 UEnum::GetIndexByName(FName InName, int32 Flags) const
{
	const int32 Index = Names.IndexOfByPredicate([InName](const TPair<FName, int64>& Entry) { return Entry.Key == InName; });
	// A name that is not stored in exactly this form, such as one without its prefix, gets a
	// second chance as text.
	return Index != INDEX_NONE || InName.IsNone() ? Index : GetIndexByNameString(InName.ToString(), Flags);
}

int32 UEnum::GetIndexByNameString(const FString& SearchString, int32 Flags) const
{
	// "EColor::Red" is cut at 6 into "EColor" and, from 8 on, "Red". Searching from the end leaves
	// earlier colons in the prefix, which must equal the name of this enum or CppType; otherwise
	// the search fails even if the short name exists.
	const int32 Colons = SearchString.Find(TEXT("::"), ESearchCase::CaseSensitive, ESearchDir::FromEnd);
	const FString Short = Colons == INDEX_NONE ? SearchString : SearchString.Mid(Colons + 2);
	if (Colons != INDEX_NONE && !SearchString.Left(Colons).Equals(GetName(), ESearchCase::IgnoreCase)
		&& !SearchString.Left(Colons).Equals(CppType, ESearchCase::IgnoreCase))
	{
		return INDEX_NONE;
	}
	return ShortNames.IndexOfByPredicate([&Short](const FString& Name) { return Name.Equals(Short, ESearchCase::IgnoreCase); });
}

// The result for a bad index is -1, which an enumerator may also have as its value. Callers that
// must tell them apart have to check the index.
int64 UEnum::GetValueByIndex(int32 Index) const { return Names.IsValidIndex(Index) ? Names[Index].Value : INDEX_NONE; }

int64 UEnum::GetValueByName(FName InName, int32 Flags) const { return GetValueByIndex(GetIndexByName(InName, Flags)); }

int64 UEnum::GetValueByNameString(const FString& SearchString, int32 Flags) const { return GetValueByIndex(GetIndexByNameString(SearchString, Flags)); }

FName UEnum::GetNameByIndex(int32 Index) const { return Names.IsValidIndex(Index) ? Names[Index].Key : FName(); }

FName UEnum::GetNameByValue(int64 InValue) const { return GetNameByIndex(GetIndexByValue(InValue)); }

FString UEnum::GetNameStringByIndex(int32 Index) const { return ShortNames.IsValidIndex(Index) ? ShortNames[Index] : FString(); }

FString UEnum::GetNameStringByValue(int64 InValue) const { return GetNameStringByIndex(GetIndexByValue(InValue)); }

// Returns the stored text itself, not a copy, and null for a bad index or an unknown key.
const char* UEnum::FindMetaData(const TCHAR* Key, int32 Index) const
{
	if (Index < 0 || Index >= NumEnumerators)
	{
		return nullptr;
	}
	const ReflectedTypes::FEnumerator& Enumerator = Enumerators[Index];
	for (uint16 Entry = 0; Entry < Enumerator.NumMeta; ++Entry)
	{
		if (FString(Enumerator.Meta[Entry].Key).Equals(Key, ESearchCase::IgnoreCase))
		{
			return Enumerator.Meta[Entry].Value;
		}
	}
	return nullptr;
}

FString UEnum::GetMetaData(const TCHAR* Key, int32 Index) const
{
	const char* Value = FindMetaData(Key, Index);
	return Value ? FString(UTF8_TO_TCHAR(Value)) : FString();
}

FText UEnum::GetDisplayNameTextByIndex(int32 Index) const
{
	const FString Given = GetMetaData(TEXT("DisplayName"), Index);
	return FText::FromString(Given.IsEmpty() ? FName::NameToDisplayString(GetNameStringByIndex(Index), false) : Given);
}

FText UEnum::GetDisplayNameTextByValue(int64 InValue) const { return GetDisplayNameTextByIndex(GetIndexByValue(InValue)); }

FString UEnum::GenerateFullEnumName(const TCHAR* InEnumName) const
{
	return CppForm == ECppForm::Regular ? FString(InEnumName) : GetName() + TEXT("::") + InEnumName;
}
