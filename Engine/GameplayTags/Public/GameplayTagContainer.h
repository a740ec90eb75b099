#pragma once

#include "Containers/Array.h"
#include "UObject/Class.h"
#include "UObject/NameTypes.h"
#include "GameplayTagContainer.generated.h"

class UPackageMap;
struct FGameplayTagContainer;
struct FGameplayTagQuery;
struct FGameplayTagQueryExpression;

/** A name in a tree, written "Input.Equipment.Reload": it counts as each of its parents, here "Input.Equipment" and "Input". */
USTRUCT(BlueprintType)
struct GAMEPLAYTAGS_API FGameplayTag
{
	GENERATED_BODY()

	static const FGameplayTag EmptyTag;

	constexpr FGameplayTag() = default;

	/** The tag of that name if it was added; else none, and with ErrorIfNotFound a message. */
	static FGameplayTag RequestGameplayTag(const FName& TagName, bool ErrorIfNotFound = true);
	static bool IsValidGameplayTagString(const FString& TagString, FText* OutError = nullptr, FString* OutFixedString = nullptr);

	bool IsValid() const { return !TagName.IsNone(); }
	const FName& GetTagName() const { return TagName; }
	FString ToString() const { return TagName.ToString(); }
	void ToString(FString& Out) const { TagName.ToString(Out); }

	/** "A.B" matches "A", and not the other way round. */
	bool MatchesTag(const FGameplayTag& TagToCheck) const;
	bool MatchesTagExact(const FGameplayTag& TagToCheck) const { return IsValid() && TagName == TagToCheck.TagName; }
	/** How many parts both begin with. */
	int32 MatchesTagDepth(const FGameplayTag& TagToCheck) const;
	bool MatchesAny(const FGameplayTagContainer& ContainerToCheck) const;
	bool MatchesAnyExact(const FGameplayTagContainer& ContainerToCheck) const;

	/** The tag itself, and its parents. */
	FGameplayTagContainer GetGameplayTagParents() const;
	FGameplayTagContainer GetSingleTagContainer() const;
	FGameplayTag RequestDirectParent() const;

	bool operator==(const FGameplayTag& Other) const { return TagName == Other.TagName; }
	bool operator<(const FGameplayTag& Other) const { return TagName.LexicalLess(Other.TagName); }
	friend uint32 GetTypeHash(const FGameplayTag& Tag) { return GetTypeHash(Tag.TagName); }
	friend FArchive& operator<<(FArchive& Ar, FGameplayTag& Tag);

	bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess);
	/** A bare name, "name" or (TagName="name"). */
	bool ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText);
	void FromExportString(const FString& ExportString, int32 PortFlags = 0);

protected:
	explicit FGameplayTag(const FName& InTagName)
		: TagName(InTagName)
	{}

	UPROPERTY(EditAnywhere, BlueprintReadOnly, SaveGame)
	FName TagName;

	friend class UGameplayTagsManager;
	friend struct FGameplayTagContainer;
};

template<> struct TStructOpsTypeTraits<FGameplayTag> : public TStructOpsTypeTraitsBase2<FGameplayTag>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithNetSerializer = true,
		WithImportTextItem = true
	};
};

/** A set of tags, in the order in which they were added. */
USTRUCT(BlueprintType)
struct GAMEPLAYTAGS_API FGameplayTagContainer
{
	GENERATED_BODY()

	static const FGameplayTagContainer EmptyContainer;

	FGameplayTagContainer() = default;
	explicit FGameplayTagContainer(const FGameplayTag& Tag) { AddTag(Tag); }
	static FGameplayTagContainer CreateFromArray(const TArray<FGameplayTag>& SourceTags);

	/** True if one of the tags is this one or below it. */
	bool HasTag(const FGameplayTag& TagToCheck) const;
	bool HasTagExact(const FGameplayTag& TagToCheck) const { return TagToCheck.IsValid() && GameplayTags.Contains(TagToCheck); }
	/** Any of none is false, all of none is true. */
	bool HasAny(const FGameplayTagContainer& ContainerToCheck) const;
	bool HasAnyExact(const FGameplayTagContainer& ContainerToCheck) const;
	bool HasAll(const FGameplayTagContainer& ContainerToCheck) const;
	bool HasAllExact(const FGameplayTagContainer& ContainerToCheck) const;
	bool MatchesQuery(const FGameplayTagQuery& Query) const;

	/** Those that match one of the others. */
	FGameplayTagContainer Filter(const FGameplayTagContainer& OtherContainer) const;
	FGameplayTagContainer FilterExact(const FGameplayTagContainer& OtherContainer) const;
	/** All tags and all their parents. */
	FGameplayTagContainer GetGameplayTagParents() const;

	void AddTag(const FGameplayTag& TagToAdd);
	void AddTagFast(const FGameplayTag& TagToAdd) { GameplayTags.Add(TagToAdd); }
	/** Adds a tag in the place of its parents. False, and nothing changes, if only tags below it are there. */
	bool AddLeafTag(const FGameplayTag& TagToAdd);
	bool RemoveTag(const FGameplayTag& TagToRemove, bool bDeferParentTags = false) { return GameplayTags.Remove(TagToRemove) > 0; }
	void RemoveTags(const FGameplayTagContainer& TagsToRemove);
	void AppendTags(const FGameplayTagContainer& Other);
	void AppendMatchingTags(const FGameplayTagContainer& OtherA, const FGameplayTagContainer& OtherB);
	void Reset(int32 Slack = 0) { GameplayTags.Reset(Slack); }

	int32 Num() const { return GameplayTags.Num(); }
	bool IsValid() const { return GameplayTags.Num() > 0; }
	bool IsEmpty() const { return GameplayTags.Num() == 0; }
	bool IsValidIndex(int32 Index) const { return GameplayTags.IsValidIndex(Index); }
	FGameplayTag GetByIndex(int32 Index) const { return IsValidIndex(Index) ? GameplayTags[Index] : FGameplayTag(); }
	FGameplayTag First() const { return GetByIndex(0); }
	FGameplayTag Last() const { return GetByIndex(Num() - 1); }
	const TArray<FGameplayTag>& GetGameplayTagArray() const { return GameplayTags; }
	void GetGameplayTagArray(TArray<FGameplayTag>& Out) const { Out = GameplayTags; }
	auto begin() const { return GameplayTags.begin(); }
	auto end() const { return GameplayTags.end(); }

	FString ToStringSimple(bool bQuoted = false) const;
	FString ToString() const;

	/** The same tags, in any order. */
	bool operator==(const FGameplayTagContainer& Other) const { return Num() == Other.Num() && HasAllExact(Other); }
	bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess);
	/** A list of tags, or (GameplayTags=(…)). */
	bool ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText);

protected:
	UPROPERTY(EditAnywhere, BlueprintReadWrite, SaveGame)
	TArray<FGameplayTag> GameplayTags;
};

template<> struct TStructOpsTypeTraits<FGameplayTagContainer> : public TStructOpsTypeTraitsBase2<FGameplayTagContainer>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithNetSerializer = true,
		WithImportTextItem = true
	};
};

UENUM()
enum class EGameplayTagQueryExprType : uint8
{
	Undefined,
	AnyTagsMatch,
	AllTagsMatch,
	NoTagsMatch,
	AnyExprMatch,
	AllExprMatch,
	NoExprMatch,
};

/** A condition on the tags of a container. Made of expressions, kept as a short program. */
USTRUCT(BlueprintType)
struct GAMEPLAYTAGS_API FGameplayTagQuery
{
	GENERATED_BODY()

	static const FGameplayTagQuery EmptyQuery;

	FGameplayTagQuery() = default;

	/** An empty query matches nothing. */
	bool Matches(const FGameplayTagContainer& Tags) const;
	bool IsEmpty() const { return QueryTokenStream.Num() == 0; }
	void Clear() { *this = EmptyQuery; }

	static FGameplayTagQuery BuildQuery(const FGameplayTagQueryExpression& RootQueryExpr, const FString& InDescription = FString());
	static FGameplayTagQuery MakeQuery_MatchAnyTags(const FGameplayTagContainer& InTags);
	static FGameplayTagQuery MakeQuery_MatchAllTags(const FGameplayTagContainer& InTags);
	static FGameplayTagQuery MakeQuery_MatchNoTags(const FGameplayTagContainer& InTags);
	static FGameplayTagQuery MakeQuery_MatchTag(const FGameplayTag& InTag);

	const TArray<FGameplayTag>& GetGameplayTagArray() const { return TagDictionary; }
	const FString& GetDescription() const { return UserDescription; }

private:
	struct FReader;

	UPROPERTY(SaveGame)
	TArray<FGameplayTag> TagDictionary;

	/** Each expression: its type, the number of its parts, and these: places in the dictionary, or expressions. */
	UPROPERTY(SaveGame)
	TArray<uint8> QueryTokenStream;

	UPROPERTY(SaveGame)
	FString UserDescription;

	friend struct FGameplayTagQueryExpression;
};

/** Builds a query: FGameplayTagQueryExpression().AllTagsMatch().AddTag(A).AddTag(B) */
struct GAMEPLAYTAGS_API FGameplayTagQueryExpression
{
	EGameplayTagQueryExprType ExprType = EGameplayTagQueryExprType::Undefined;
	TArray<FGameplayTagQueryExpression> ExprSet;
	TArray<FGameplayTag> TagSet;

	FGameplayTagQueryExpression& AnyTagsMatch() { return SetType(EGameplayTagQueryExprType::AnyTagsMatch); }
	FGameplayTagQueryExpression& AllTagsMatch() { return SetType(EGameplayTagQueryExprType::AllTagsMatch); }
	FGameplayTagQueryExpression& NoTagsMatch() { return SetType(EGameplayTagQueryExprType::NoTagsMatch); }
	FGameplayTagQueryExpression& AnyExprMatch() { return SetType(EGameplayTagQueryExprType::AnyExprMatch); }
	FGameplayTagQueryExpression& AllExprMatch() { return SetType(EGameplayTagQueryExprType::AllExprMatch); }
	FGameplayTagQueryExpression& NoExprMatch() { return SetType(EGameplayTagQueryExprType::NoExprMatch); }

	FGameplayTagQueryExpression& AddTag(const FGameplayTag& Tag)
	{
		TagSet.Add(Tag);
		return *this;
	}
	FGameplayTagQueryExpression& AddTag(FName TagName) { return AddTag(FGameplayTag::RequestGameplayTag(TagName)); }
	FGameplayTagQueryExpression& AddTags(const FGameplayTagContainer& Tags)
	{
		TagSet.Append(Tags.GetGameplayTagArray());
		return *this;
	}
	FGameplayTagQueryExpression& AddExpr(const FGameplayTagQueryExpression& Expr)
	{
		ExprSet.Add(Expr);
		return *this;
	}

	bool UsesTagSet() const { return ExprType >= EGameplayTagQueryExprType::AnyTagsMatch && ExprType <= EGameplayTagQueryExprType::NoTagsMatch; }

private:
	FGameplayTagQueryExpression& SetType(EGameplayTagQueryExprType Type)
	{
		ExprType = Type;
		return *this;
	}
	void Emit(FGameplayTagQuery& Query) const;
	friend struct FGameplayTagQuery;
};
