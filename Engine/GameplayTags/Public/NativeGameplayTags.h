/*
 * Lets code declare a gameplay tag as a global object that converts to FGameplayTag wherever one
 * is expected. The macros fill in the module name and the token, and the constructor and
 * destructor do the registering.
 */
#pragma once

#include "GameplayTagContainer.h"

/* A required constructor argument whose only value tells callers to go through the macros below. */
enum class ENativeGameplayTagToken
{
	PRIVATE_USE_MACRO_INSTEAD
};

/** Registers a tag that code refers to, for as long as this object exists. It may be a static object that is created before the engine. */
class GAMEPLAYTAGS_API FNativeGameplayTag
{
public:
	FNativeGameplayTag(FName PluginName, FName ModuleName, FName TagName, const FString& TagDevComment, ENativeGameplayTagToken);
	~FNativeGameplayTag();
	/* The registry stores the address of each object, so a copy would be an unregistered twin. */
	FNativeGameplayTag(const FNativeGameplayTag&) = delete;
	FNativeGameplayTag& operator=(const FNativeGameplayTag&) = delete;

	operator FGameplayTag() const { return InternalTag; }
	const FGameplayTag& GetTag() const { return InternalTag; }
	const FString& GetComment() const { return DeveloperComment; }

	static const TArray<const FNativeGameplayTag*>& GetRegisteredNativeTags();

private:
	FGameplayTag InternalTag;
	FString DeveloperComment;
	FName PluginName;
	FName ModuleName;
};

#define UE_DECLARE_GAMEPLAY_TAG_EXTERN(TagName) extern FNativeGameplayTag TagName;
/* Comment must be a string literal, because TEXT puts a prefix on it. */
#define UE_DEFINE_GAMEPLAY_TAG_COMMENT(TagName, Tag, Comment) \
	FNativeGameplayTag TagName(FName(), UE_MODULE_NAME, Tag, TEXT(Comment), ENativeGameplayTagToken::PRIVATE_USE_MACRO_INSTEAD);
#define UE_DEFINE_GAMEPLAY_TAG(TagName, Tag) UE_DEFINE_GAMEPLAY_TAG_COMMENT(TagName, Tag, "")
#define UE_DEFINE_GAMEPLAY_TAG_STATIC(TagName, Tag) \
	static FNativeGameplayTag TagName(FName(), UE_MODULE_NAME, Tag, TEXT(""), ENativeGameplayTagToken::PRIVATE_USE_MACRO_INSTEAD);
