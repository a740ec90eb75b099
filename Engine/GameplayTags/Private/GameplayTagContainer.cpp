#include "GameplayTagContainer.h"

#include "GameplayTagsManager.h"
#include "Internationalization/Text.h"
#include "Math/UnrealMathUtility.h"
#include "Serialization/Archive.h"
#include "UObject/PropertyText.h"

const FGameplayTag FGameplayTag::EmptyTag;
const FGameplayTagContainer FGameplayTagContainer::EmptyContainer;
const FGameplayTagQuery FGameplayTagQuery::EmptyQuery;

namespace
{
	/** A tag's text on the stack. */
	struct FTagText
	{
		TCHAR Text[FName::StringBufferSize];
		int32 Length;

		explicit FTagText(const FName& Name)
			: Length(int32(Name.ToString(Text)))
		{}
	};

	/** Two parts separated by dots, none of them empty. */
	bool IsWellFormed(const FString& Text)
	{
		return !Text.IsEmpty() && !Text.StartsWith(TEXT(".")) && !Text.EndsWith(TEXT(".")) && !Text.Contains(TEXT(".."))
			&& FName::IsValidXName(FStringView(*Text, Text.Len()), TEXT("\"',()= \t\r\n"));
	}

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
	return Own.Length > Parent.Length && Own.Text[Parent.Length] == '.' && FCString::Strnicmp(Own.Text, Parent.Text, Parent.Length) == 0;
}

int32 FGameplayTag::MatchesTagDepth(const FGameplayTag& TagToCheck) const
{
	int32 Depth = 0;
	for (const FGameplayTag& Parent : GetGameplayTagParents())
	{
		Depth += TagToCheck.MatchesTag(Parent);
	}
	return Depth;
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

bool FGameplayTag::MatchesAnyExact(const FGameplayTagContainer& ContainerToCheck) const { return ContainerToCheck.HasTagExact(*this); }

FGameplayTagContainer FGameplayTag::GetGameplayTagParents() const
{
	FGameplayTagContainer Result;
	for (FGameplayTag Tag = *this; Tag.IsValid(); Tag = Tag.RequestDirectParent())
	{
		Result.AddTagFast(Tag);
	}
	return Result;
}

FGameplayTagContainer FGameplayTag::GetSingleTagContainer() const { return FGameplayTagContainer(*this); }

FGameplayTag FGameplayTag::RequestDirectParent() const
{
	const FTagText Text(TagName);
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
	if (Ar.IsLoading())
	{
		// A peer can only name tags that exist.
		*this = Text.IsEmpty() || Text.Len() >= NAME_SIZE ? FGameplayTag() : RequestGameplayTag(FName(*Text, FNAME_Find), false);
	}
	bOutSuccess = !Ar.IsError();
	return true;
}

bool FGameplayTag::ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
{
	FString Name;
	const TCHAR* const End = ReadTagName(Buffer, Name);
	if (!End || (!Name.IsEmpty() && (!IsWellFormed(Name) || Name.Len() >= NAME_SIZE)))
	{
		return false;
	}
	// Also a tag that no code has added yet: who adds it may come later.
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

FGameplayTagContainer FGameplayTagContainer::CreateFromArray(const TArray<FGameplayTag>& SourceTags)
{
	FGameplayTagContainer Result;
	for (const FGameplayTag& Tag : SourceTags)
	{
		Result.AddTag(Tag);
	}
	return Result;
}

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

bool FGameplayTagContainer::HasAnyExact(const FGameplayTagContainer& ContainerToCheck) const
{
	return ContainerToCheck.GameplayTags.ContainsByPredicate([this](const FGameplayTag& Tag) { return HasTagExact(Tag); });
}

bool FGameplayTagContainer::HasAll(const FGameplayTagContainer& ContainerToCheck) const
{
	return !ContainerToCheck.GameplayTags.ContainsByPredicate([this](const FGameplayTag& Tag) { return !HasTag(Tag); });
}

bool FGameplayTagContainer::HasAllExact(const FGameplayTagContainer& ContainerToCheck) const
{
	return !ContainerToCheck.GameplayTags.ContainsByPredicate([this](const FGameplayTag& Tag) { return !HasTagExact(Tag); });
}

bool FGameplayTagContainer::MatchesQuery(const FGameplayTagQuery& Query) const { return Query.Matches(*this); }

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

FGameplayTagContainer FGameplayTagContainer::FilterExact(const FGameplayTagContainer& OtherContainer) const
{
	FGameplayTagContainer Result;
	for (const FGameplayTag& Tag : GameplayTags)
	{
		if (OtherContainer.HasTagExact(Tag))
		{
			Result.AddTagFast(Tag);
		}
	}
	return Result;
}

FGameplayTagContainer FGameplayTagContainer::GetGameplayTagParents() const
{
	FGameplayTagContainer Result;
	for (const FGameplayTag& Tag : GameplayTags)
	{
		Result.AppendTags(Tag.GetGameplayTagParents());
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

bool FGameplayTagContainer::AddLeafTag(const FGameplayTag& TagToAdd)
{
	if (HasTag(TagToAdd))
	{
		return HasTagExact(TagToAdd);
	}
	GameplayTags.RemoveAll([&](const FGameplayTag& Tag) { return TagToAdd.MatchesTag(Tag); });
	AddTag(TagToAdd);
	return true;
}

void FGameplayTagContainer::RemoveTags(const FGameplayTagContainer& TagsToRemove)
{
	GameplayTags.RemoveAll([&](const FGameplayTag& Tag) { return TagsToRemove.HasTagExact(Tag); });
}

void FGameplayTagContainer::AppendTags(const FGameplayTagContainer& Other)
{
	for (const FGameplayTag& Tag : TArray<FGameplayTag>(Other.GameplayTags))
	{
		AddTag(Tag);
	}
}

void FGameplayTagContainer::AppendMatchingTags(const FGameplayTagContainer& OtherA, const FGameplayTagContainer& OtherB) { AppendTags(OtherA.Filter(OtherB)); }

FString FGameplayTagContainer::ToStringSimple(bool bQuoted) const
{
	return FString::JoinBy(
		GameplayTags, TEXT(", "), [bQuoted](const FGameplayTag& Tag) { return bQuoted ? TEXT("\"") + Tag.ToString() + TEXT("\"") : Tag.ToString(); });
}

FString FGameplayTagContainer::ToString() const
{
	return TEXT("(GameplayTags=(")
		+ FString::JoinBy(GameplayTags, TEXT(","), [](const FGameplayTag& Tag) { return TEXT("(TagName=\"") + Tag.ToString() + TEXT("\")"); }) + TEXT("))");
}

bool FGameplayTagContainer::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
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
	if (Ar.IsLoading())
	{
		GameplayTags.RemoveAll([](const FGameplayTag& Tag) { return !Tag.IsValid(); }); // unknown here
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
	// (GameplayTags=(…)) has its list one level deeper.
	FString Member;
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
	FGameplayTagContainer Result;
	for (At = FPropertyTextReader::SkipSpace(At + 1); *At != ')';)
	{
		FGameplayTag Tag;
		const TCHAR* const Begin = At;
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
// Queries

void FGameplayTagQueryExpression::Emit(FGameplayTagQuery& Query) const
{
	constexpr int32 MaxParts = 255;

	Query.QueryTokenStream.Add(uint8(ExprType));
	if (UsesTagSet())
	{
		const int32 Num = FMath::Min(TagSet.Num(), MaxParts);
		Query.QueryTokenStream.Add(uint8(Num));
		for (int32 Index = 0; Index < Num; ++Index)
		{
			Query.QueryTokenStream.Add(uint8(Query.TagDictionary.AddUnique(TagSet[Index])));
		}
		return;
	}
	const int32 Num = FMath::Min(ExprSet.Num(), MaxParts);
	Query.QueryTokenStream.Add(uint8(Num));
	for (int32 Index = 0; Index < Num; ++Index)
	{
		ExprSet[Index].Emit(Query);
	}
}

FGameplayTagQuery FGameplayTagQuery::BuildQuery(const FGameplayTagQueryExpression& RootQueryExpr, const FString& InDescription)
{
	FGameplayTagQuery Query;
	Query.UserDescription = InDescription;
	RootQueryExpr.Emit(Query);
	return Query;
}

FGameplayTagQuery FGameplayTagQuery::MakeQuery_MatchAnyTags(const FGameplayTagContainer& InTags)
{
	return BuildQuery(FGameplayTagQueryExpression().AnyTagsMatch().AddTags(InTags));
}

FGameplayTagQuery FGameplayTagQuery::MakeQuery_MatchAllTags(const FGameplayTagContainer& InTags)
{
	return BuildQuery(FGameplayTagQueryExpression().AllTagsMatch().AddTags(InTags));
}

FGameplayTagQuery FGameplayTagQuery::MakeQuery_MatchNoTags(const FGameplayTagContainer& InTags)
{
	return BuildQuery(FGameplayTagQueryExpression().NoTagsMatch().AddTags(InTags));
}

FGameplayTagQuery FGameplayTagQuery::MakeQuery_MatchTag(const FGameplayTag& InTag)
{
	return BuildQuery(FGameplayTagQueryExpression().AllTagsMatch().AddTag(InTag));
}

/** Runs the program. It may come from a file: what does not make sense matches nothing. */
struct FGameplayTagQuery::FReader
{
	const FGameplayTagQuery& Query;
	const FGameplayTagContainer& Tags;
	int32 At = 0;
	bool bBroken = false;

	uint8 Next()
	{
		bBroken |= At >= Query.QueryTokenStream.Num();
		return bBroken ? 0 : Query.QueryTokenStream[At++];
	}

	/** All parts are read even when the answer is known: the next expression lies behind them. */
	bool Evaluate(int32 Depth)
	{
		const EGameplayTagQueryExprType Type = EGameplayTagQueryExprType(Next());
		const int32 Num = Next();
		const bool bTags = Type >= EGameplayTagQueryExprType::AnyTagsMatch && Type <= EGameplayTagQueryExprType::NoTagsMatch;
		const bool bExpressions = Type >= EGameplayTagQueryExprType::AnyExprMatch && Type <= EGameplayTagQueryExprType::NoExprMatch;
		bBroken |= (!bTags && !bExpressions) || Depth > 64;

		int32 NumTrue = 0;
		for (int32 Index = 0; Index < Num && !bBroken; ++Index)
		{
			if (bExpressions)
			{
				NumTrue += Evaluate(Depth + 1);
				continue;
			}
			const uint8 Tag = Next();
			bBroken |= !Query.TagDictionary.IsValidIndex(Tag);
			NumTrue += !bBroken && Tags.HasTag(Query.TagDictionary[Tag]);
		}
		switch (Type)
		{
		case EGameplayTagQueryExprType::AnyTagsMatch:
		case EGameplayTagQueryExprType::AnyExprMatch: return NumTrue > 0;
		case EGameplayTagQueryExprType::AllTagsMatch:
		case EGameplayTagQueryExprType::AllExprMatch: return NumTrue == Num;
		default: return NumTrue == 0;
		}
	}
};

bool FGameplayTagQuery::Matches(const FGameplayTagContainer& Tags) const
{
	if (IsEmpty())
	{
		return false;
	}
	FReader Reader{ *this, Tags };
	const bool bResult = Reader.Evaluate(0);
	return bResult && !Reader.bBroken;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameplayTagContainer)
