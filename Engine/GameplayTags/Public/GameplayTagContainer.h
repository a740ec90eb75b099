#pragma once

#include "Containers/Array.h"
#include "UObject/Class.h"
#include "UObject/NameTypes.h"
#include "GameplayTagContainer.generated.h"

class UPackageMap;
struct FGameplayTagContainer;

/** A name in a hierarchy, such as "Input.Equipment.Reload". It also counts as each of its parents, which here are "Input.Equipment" and "Input". */
USTRUCT(BlueprintType)
struct GAMEPLAYTAGS_API FGameplayTag
{
	GENERATED_BODY()

	constexpr FGameplayTag() = default;

	/** Returns the tag with this name. If nobody has added it, returns an empty tag and, with ErrorIfNotFound, logs an error. */
	static FGameplayTag RequestGameplayTag(const FName& TagName, bool ErrorIfNotFound = true);
	static bool IsValidGameplayTagString(const FString& TagString, FText* OutError = nullptr, FString* OutFixedString = nullptr);

	bool IsValid() const { return !TagName.IsNone(); }
	const FName& GetTagName() const { return TagName; }
	FString ToString() const { return TagName.ToString(); }
	void ToString(FString& Out) const { TagName.ToString(Out); }

	/** Returns whether this tag is the other one or lies below it. "A.B" matches "A", but "A" does not match "A.B". */
	bool MatchesTag(const FGameplayTag& TagToCheck) const;
	bool MatchesTagExact(const FGameplayTag& TagToCheck) const { return IsValid() && TagName == TagToCheck.TagName; }
	bool MatchesAny(const FGameplayTagContainer& ContainerToCheck) const;

	FGameplayTag RequestDirectParent() const;

	bool operator==(const FGameplayTag& Other) const { return TagName == Other.TagName; }
	bool operator<(const FGameplayTag& Other) const { return TagName.LexicalLess(Other.TagName); }
	friend uint32 GetTypeHash(const FGameplayTag& Tag) { return GetTypeHash(Tag.TagName); }
	friend FArchive& operator<<(FArchive& Ar, FGameplayTag& Tag);

	bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess);
	/** Reads a tag that is written as name, "name" or (TagName="name"). */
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

	FGameplayTagContainer() = default;
	explicit FGameplayTagContainer(const FGameplayTag& Tag) { AddTag(Tag); }

	/** Returns whether one of the tags is the given one or lies below it. */
	bool HasTag(const FGameplayTag& TagToCheck) const;
	bool HasTagExact(const FGameplayTag& TagToCheck) const { return TagToCheck.IsValid() && GameplayTags.Contains(TagToCheck); }
	/** Returns whether any tag of the other container matches. HasAll returns true for an empty container, and HasAny false. */
	bool HasAny(const FGameplayTagContainer& ContainerToCheck) const;
	bool HasAll(const FGameplayTagContainer& ContainerToCheck) const;
	bool HasAllExact(const FGameplayTagContainer& ContainerToCheck) const;

	/** Returns the tags that match one of those in the other container. */
	FGameplayTagContainer Filter(const FGameplayTagContainer& OtherContainer) const;

	void AddTag(const FGameplayTag& TagToAdd);
	void AddTagFast(const FGameplayTag& TagToAdd) { GameplayTags.Add(TagToAdd); }
	bool RemoveTag(const FGameplayTag& TagToRemove, bool bDeferParentTags = false) { return GameplayTags.Remove(TagToRemove) > 0; }
	void RemoveTags(const FGameplayTagContainer& TagsToRemove);
	void Reset(int32 Slack = 0) { GameplayTags.Reset(Slack); }

	int32 Num() const { return GameplayTags.Num(); }
	bool IsValid() const { return GameplayTags.Num() > 0; }
	bool IsEmpty() const { return GameplayTags.Num() == 0; }
	bool IsValidIndex(int32 Index) const { return GameplayTags.IsValidIndex(Index); }
	FGameplayTag GetByIndex(int32 Index) const { return IsValidIndex(Index) ? GameplayTags[Index] : FGameplayTag(); }
	FGameplayTag First() const { return GetByIndex(0); }
	FGameplayTag Last() const { return GetByIndex(Num() - 1); }
	auto begin() const { return GameplayTags.begin(); }
	auto end() const { return GameplayTags.end(); }

	FString ToString() const;

	/** Returns whether both have the same tags, in any order. */
	bool operator==(const FGameplayTagContainer& Other) const { return Num() == Other.Num() && HasAllExact(Other); }
	bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess);
	/** Reads a list of tags, or a list that is written as (GameplayTags=(…)). */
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
