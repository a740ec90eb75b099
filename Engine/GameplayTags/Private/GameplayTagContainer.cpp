/*
 * Reads, writes and matches hierarchical tags, whose levels are separated by dots. Matching is
 * directional: a tag matches itself and its parents, so A.B matches A, but A does not match A.B.
 * The container's HasTag, on which HasAny and HasAll rest, and Filter build on this matching. Tags
 * that arrive over the network are looked up among the known ones, while imported text may name a
 * tag that is not known yet.
 */
#include "GameplayTagContainer.h"

#include "GameplayTagsManager.h"
#include "Internationalization/Text.h"
#include "Math/UnrealMathUtility.h"
#include "Serialization/Archive.h"
#include "UObject/PropertyText.h"

namespace
{
	/** Holds the text of a tag without allocating memory. */
	struct FTagText
	{
		TCHAR Text[FName::StringBufferSize];
		int32 Length;

		explicit FTagText(const FName& Name)
			: Length(int32(Name.ToString(Text)))
		{}
	};

	/** Returns whether a text consists of names that are separated by single dots. */
	bool IsWellFormed(const FString& Text)
	{
		return !Text.IsEmpty() && !Text.StartsWith(TEXT(".")) && !Text.EndsWith(TEXT(".")) && !Text.Contains(TEXT(".."))
			&& FName::IsValidXName(FStringView(*Text, Text.Len()), TEXT("\"',()= \t\r\n"));
	}

	// Reads a tag's name, either as plain text or in the form (TagName="A.B"), and returns the
	// position after it, or null if the text has neither form. The brackets () give an empty name.
	const TCHAR* ReadTagName(const TCHAR* Buffer, FString& OutName)
	{
		Buffer = FPropertyTextReader::SkipSpace(Buffer);
		if (*Buffer != '(')
		{
			return FPropertyTextReader::ReadText(Buffer, OutName);
		}
		FString Member;
		const TCHAR* At = FPropertyTextReader::SkipSpace(FPropertyTextReader::ReadIdentifier(FPropertyTextReader::SkipSpace(Buffer + 1), Member));
		if (*At == ')' && Member.IsEmpty())
		{
			OutName.Reset();
			return At + 1;
		}
		if (*At != '=' || !Member.Equals(TEXT("TagName"), ESearchCase::IgnoreCase))
		{
			return nullptr;
		}
		At = FPropertyTextReader::ReadText(At + 1, OutName);
		At = At ? FPropertyTextReader::SkipSpace(At) : nullptr;
		return At && *At == ')' ? At + 1 : nullptr;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// One tag

FGameplayTag FGameplayTag::RequestGameplayTag(const FName& TagName, bool ErrorIfNotFound)
{
	return UGameplayTagsManager::Get().RequestGameplayTag(TagName, ErrorIfNotFound);
}

bool FGameplayTag::IsValidGameplayTagString(const FString& TagString, FText* OutError, FString* OutFixedString)
{
	// A valid text returns here, with both outputs untouched.
	if (IsWellFormed(TagString))
	{
		return true;
	}
	if (OutError)
	{
		*OutError = FText::FromString(TEXT("A tag consists of names separated by single dots, without blanks, quotes, commas and brackets"));
	}
	if (OutFixedString)
	{
		// Drops leading and repeated dots, turns forbidden characters into underscores, then cuts
		// a trailing dot. The text "..A b..C." becomes A_b.C, and a text of dots alone becomes
		// empty.
		FString Fixed;
		for (int32 Index = 0; Index < TagString.Len(); ++Index)
		{
			const TCHAR Char = TagString[Index];
			const bool bDot = Char == '.';
			if (bDot ? !Fixed.IsEmpty() && !Fixed.EndsWith(TEXT(".")) : true)
			{
				Fixed.AppendChar(FCString::Strchr(TEXT("\"',()= \t\r\n"), Char) ? TCHAR('_') : Char);
			}
		}
		while (Fixed.EndsWith(TEXT(".")))
		{
			Fixed.LeftChopInline(1);
		}
		*OutFixedString = Fixed;
	}
	return false;
}

bool FGameplayTag::MatchesTag(const FGameplayTag& TagToCheck) const
{
	// An empty tag matches nothing, not even another empty tag.
	if (!IsValid() || !TagToCheck.IsValid())
	{
		return false;
	}
	if (TagName == TagToCheck.TagName)
	{
		return true;
	}
	const FTagText Own(TagName);
	const FTagText Parent(TagToCheck.TagName);
	// The dot keeps A.BC from matching A.B: at index 3 it has C, while A.B.C has a dot there. The
	// length is compared first so that the index stays inside the text.
	return Own.Length > Parent.Length && Own.Text[Parent.Length] == '.' && FCString::Strnicmp(Own.Text, Parent.Text, Parent.Length) == 0;
}

bool FGameplayTag::MatchesAny(const FGameplayTagContainer& ContainerToCheck) const
{
	for (const FGameplayTag& Tag : ContainerToCheck)
	{
		if (MatchesTag(Tag))
		{
			return true;
		}
	}
	return false;
}

FGameplayTag FGameplayTag::RequestDirectParent() const
{
	const FTagText Text(TagName);
	// Searches from the end for the last dot. In A.B.C it is at index 3, so the first three
	// characters, A.B, form the parent. A tag without a dot, or an empty one, gives an empty tag.
	for (int32 Index = IsValid() ? Text.Length - 1 : 0; Index > 0; --Index)
	{
		if (Text.Text[Index] == '.')
		{
			return FGameplayTag(FName(Index, Text.Text));
		}
	}
	return FGameplayTag();
}

FArchive& operator<<(FArchive& Ar, FGameplayTag& Tag) { return Ar << Tag.TagName; }

bool FGameplayTag::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
	FString Text = Ar.IsLoading() || !IsValid() ? FString() : TagName.ToString();
	Ar << Text;
	// The length is checked before a name is made, and FNAME_Find adds nothing to the name table,
	// so received text cannot grow it.
	if (Ar.IsLoading())
	{
		// The other end of a connection can only send tags that exist here. Others become empty.
		*this = Text.IsEmpty() || Text.Len() >= NAME_SIZE ? FGameplayTag() : RequestGameplayTag(FName(*Text, FNAME_Find), false);
	}
	bOutSuccess = !Ar.IsError();
	return true;
}

bool FGameplayTag::ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
{
	FString Name;
	const TCHAR* const End = ReadTagName(Buffer, Name);
	// An empty name passes and clears the tag. On failure, neither the tag nor Buffer has changed.
	if (!End || (!Name.IsEmpty() && (!IsWellFormed(Name) || Name.Len() >= NAME_SIZE)))
	{
		return false;
	}
	// The tag may be one that no code has added yet, because its library may be loaded later.
	TagName = FName(*Name);
	Buffer = End;
	return true;
}

void FGameplayTag::FromExportString(const FString& ExportString, int32 PortFlags)
{
	const TCHAR* Buffer = *ExportString;
	if (!ImportTextItem(Buffer, PortFlags, nullptr, nullptr))
	{
		TagName = FName();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Many tags

bool FGameplayTagContainer::HasTag(const FGameplayTag& TagToCheck) const
{
	for (const FGameplayTag& Tag : GameplayTags)
	{
		if (Tag.MatchesTag(TagToCheck))
		{
			return true;
		}
	}
	return false;
}

bool FGameplayTagContainer::HasAny(const FGameplayTagContainer& ContainerToCheck) const
{
	return ContainerToCheck.GameplayTags.ContainsByPredicate([this](const FGameplayTag& Tag) { return HasTag(Tag); });
}

bool FGameplayTagContainer::HasAll(const FGameplayTagContainer& ContainerToCheck) const
{
	// Looks for a tag that is missing, so an empty container to check gives true, whereas HasAny
	// gives false for it.
	return !ContainerToCheck.GameplayTags.ContainsByPredicate([this](const FGameplayTag& Tag) { return !HasTag(Tag); });
}

bool FGameplayTagContainer::HasAllExact(const FGameplayTagContainer& ContainerToCheck) const
{
	// Parents do not count here: a container with only A.B passes HasAll for A, but not this test.
	return !ContainerToCheck.GameplayTags.ContainsByPredicate([this](const FGameplayTag& Tag) { return !HasTagExact(Tag); });
}

FGameplayTagContainer FGameplayTagContainer::Filter(const FGameplayTagContainer& OtherContainer) const
{
	FGameplayTagContainer Result;
	for (const FGameplayTag& Tag : GameplayTags)
	{
		if (Tag.MatchesAny(OtherContainer))
		{
			Result.AddTagFast(Tag);
		}
	}
	return Result;
}

void FGameplayTagContainer::AddTag(const FGameplayTag& TagToAdd)
{
	if (TagToAdd.IsValid())
	{
		GameplayTags.AddUnique(TagToAdd);
	}
}

void FGameplayTagContainer::RemoveTags(const FGameplayTagContainer& TagsToRemove)
{
	// Only equal tags go, so removing A leaves A.B.
	GameplayTags.RemoveAll([&](const FGameplayTag& Tag) { return TagsToRemove.HasTagExact(Tag); });
}

FString FGameplayTagContainer::ToString() const
{
	// This is the named form that ImportTextItem reads; an empty container gives
	// (GameplayTags=()).
	return TEXT("(GameplayTags=(")
		+ FString::JoinBy(GameplayTags, TEXT(","), [](const FGameplayTag& Tag) { return TEXT("(TagName=\"") + Tag.ToString() + TEXT("\")"); }) + TEXT("))");
}

bool FGameplayTagContainer::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
	// The count is a single byte, so of 300 tags only the first 255 are sent.
	uint8 Num = uint8(FMath::Min(GameplayTags.Num(), 255));
	Ar << Num;
	if (Ar.IsLoading())
	{
		GameplayTags.Reset();
		GameplayTags.SetNum(Num);
	}
	bOutSuccess = !Ar.IsError();
	for (int32 Index = 0; Index < Num && bOutSuccess; ++Index)
	{
		GameplayTags[Index].NetSerialize(Ar, Map, bOutSuccess);
	}
	// Elements that were not read because of an error are still empty, and go too.
	if (Ar.IsLoading())
	{
		GameplayTags.RemoveAll([](const FGameplayTag& Tag) { return !Tag.IsValid(); }); // this process does not know these tags
	}
	return true;
}

bool FGameplayTagContainer::ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
{
	const TCHAR* At = FPropertyTextReader::SkipSpace(Buffer);
	if (*At != '(')
	{
		return false;
	}
	// In the form (GameplayTags=(…)), the list of tags is nested one level deeper.
	FString Member;
	// Looks ahead without moving At. In a bare list such as ((TagName="A")), no identifier follows
	// the bracket, so At stays on the bracket that opens the list.
	const TCHAR* const Inner = FPropertyTextReader::SkipSpace(FPropertyTextReader::ReadIdentifier(FPropertyTextReader::SkipSpace(At + 1), Member));
	const bool bNamed = *Inner == '=' && Member.Equals(TEXT("GameplayTags"), ESearchCase::IgnoreCase);
	if (bNamed)
	{
		At = FPropertyTextReader::SkipSpace(Inner + 1);
		if (*At != '(')
		{
			return false;
		}
	}
	// Collects the tags apart, so that a failure further on leaves this container and Buffer as
	// they were.
	FGameplayTagContainer Result;
	for (At = FPropertyTextReader::SkipSpace(At + 1); *At != ')';)
	{
		FGameplayTag Tag;
		const TCHAR* const Begin = At;
		// An item that uses up no characters is an error, because the loop would otherwise never
		// end.
		if (!Tag.ImportTextItem(At, PortFlags, Parent, ErrorText) || At == Begin)
		{
			return false;
		}
		Result.AddTag(Tag);
		At = FPropertyTextReader::SkipSpace(At);
		if (*At == ',')
		{
			At = FPropertyTextReader::SkipSpace(At + 1);
		}
	}
	At = FPropertyTextReader::SkipSpace(At + 1);
	if (bNamed)
	{
		if (*At != ')')
		{
			return false;
		}
		++At;
	}
	*this = MoveTemp(Result);
	Buffer = At;
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameplayTagContainer)
