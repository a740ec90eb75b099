#pragma once

#include "Containers/Map.h"
#include "Delegates/Delegate.h"
#include "GameplayTagContainer.h"
#include "UObject/Object.h"
#include "GameplayTagsManager.generated.h"

class FNativeGameplayTag;

/** A tag as configuration lists it. */
USTRUCT()
struct FGameplayTagTableRow
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere)
	FName Tag;

	UPROPERTY(EditAnywhere)
	FString DevComment;
};

/** Tags that are no code's but content's: "+GameplayTagList=(Tag="A.B",DevComment="…")" in DefaultGameplayTags.ini. */
UCLASS(config=GameplayTags, defaultconfig)
class GAMEPLAYTAGS_API UGameplayTagsSettings : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(config, EditAnywhere)
	TArray<FGameplayTagTableRow> GameplayTagList;
};

/** What is known of one tag. */
struct FGameplayTagNode
{
	FGameplayTag Tag;
	FString DevComment;
	bool bIsNative = false; // added by code
	bool bIsExplicit = false; // and not only the parent of another

	const FGameplayTag& GetCompleteTag() const { return Tag; }
	const FString& GetDevComment() const { return DevComment; }
	bool IsExplicitTag() const { return bIsExplicit; }
	bool IsNative() const { return bIsNative; }
};

/** All tags of the process. Made on the first use; asking is safe on any thread. */
UCLASS(config=Engine)
class GAMEPLAYTAGS_API UGameplayTagsManager : public UObject
{
	GENERATED_BODY()

public:
	static UGameplayTagsManager& Get();
	static UGameplayTagsManager* GetIfAllocated() { return SingletonManager; }

	/** Adds a tag that code knows. Only until adding is done. */
	FGameplayTag AddNativeGameplayTag(FName TagName, const FString& TagDevComment = TEXT("(Native)"));
	void AddNativeGameplayTag(const FNativeGameplayTag* TagSource);
	void RemoveNativeGameplayTag(const FNativeGameplayTag* TagSource);

	/** From now on no code adds tags by itself; who waits for this is told once. */
	void DoneAddingNativeTags();
	/** Calls at once if adding is done. */
	void CallOrRegister_OnDoneAddingNativeTagsDelegate(const FSimpleDelegate& Delegate);

	FGameplayTag RequestGameplayTag(FName TagName, bool ErrorIfNotFound = true) const;
	bool IsValidGameplayTagString(const FString& TagString, FText* OutError = nullptr, FString* OutFixedString = nullptr) const
	{
		return FGameplayTag::IsValidGameplayTagString(TagString, OutError, OutFixedString);
	}
	/** Null if nobody added the tag. */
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
