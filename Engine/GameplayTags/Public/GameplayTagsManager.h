#pragma once

#include "Containers/Map.h"
#include "Delegates/Delegate.h"
#include "GameplayTagContainer.h"
#include "UObject/Object.h"
#include "GameplayTagsManager.generated.h"

class FNativeGameplayTag;

/** A tag that the configuration adds. */
USTRUCT()
struct FGameplayTagTableRow
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere)
	FName Tag;

	UPROPERTY(EditAnywhere)
	FString DevComment;
};

/** Lists the tags that only content uses. DefaultGameplayTags.ini has them in the form +GameplayTagList=(Tag="A.B",DevComment="…"). */
UCLASS(config=GameplayTags, defaultconfig)
class GAMEPLAYTAGS_API UGameplayTagsSettings : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(config, EditAnywhere)
	TArray<FGameplayTagTableRow> GameplayTagList;
};

/** What the manager knows about a tag. */
struct FGameplayTagNode
{
	FGameplayTag Tag;
	FString DevComment;
	bool bIsNative = false; // set if code has added the tag
	bool bIsExplicit = false; // set if the tag was added itself, and not only one below it

	const FGameplayTag& GetCompleteTag() const { return Tag; }
	const FString& GetDevComment() const { return DevComment; }
	bool IsExplicitTag() const { return bIsExplicit; }
	bool IsNative() const { return bIsNative; }
};

/** Holds all tags of the process. It is created on first use, and any thread may read it. */
UCLASS(config=Engine)
class GAMEPLAYTAGS_API UGameplayTagsManager : public UObject
{
	GENERATED_BODY()

public:
	static UGameplayTagsManager& Get();
	static UGameplayTagsManager* GetIfAllocated() { return SingletonManager; }

	/** Adds a tag that code refers to. It fails after DoneAddingNativeTags. */
	FGameplayTag AddNativeGameplayTag(FName TagName, const FString& TagDevComment = TEXT("(Native)"));
	void AddNativeGameplayTag(const FNativeGameplayTag* TagSource);
	void RemoveNativeGameplayTag(const FNativeGameplayTag* TagSource);

	/** Ends the time in which code can add tags, and runs the delegates that wait for that. */
	void DoneAddingNativeTags();
	/** Runs the delegate when all native tags have been added, or at once if they already have. */
	void CallOrRegister_OnDoneAddingNativeTagsDelegate(const FSimpleDelegate& Delegate);

	FGameplayTag RequestGameplayTag(FName TagName, bool ErrorIfNotFound = true) const;
	bool IsValidGameplayTagString(const FString& TagString, FText* OutError = nullptr, FString* OutFixedString = nullptr) const
	{
		return FGameplayTag::IsValidGameplayTagString(TagString, OutError, OutFixedString);
	}
	/** Returns null if nobody has added the tag. */
	const FGameplayTagNode* FindTagNode(const FGameplayTag& GameplayTag) const { return FindTagNode(GameplayTag.GetTagName()); }
	const FGameplayTagNode* FindTagNode(FName TagName) const;

private:
	void AddTag(FName TagName, const FString& DevComment, bool bIsNative);

	static UGameplayTagsManager* SingletonManager;

	struct FNodes;
	static FNodes& GetNodes();

	FSimpleMulticastDelegate DoneAddingNativeTagsDelegate;
	bool bDoneAddingNativeTags = false;
};
