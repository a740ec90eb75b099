/*
 * Keeps one table of gameplay tags for the process and answers lookups by name. Tags come from
 * FNativeGameplayTag objects in code and from the settings' GameplayTagList. A native tag puts
 * itself on a list when it is constructed; if the manager exists, it is also added at once,
 * otherwise Get picks it up from the list when it creates the manager. Both sources end in AddTag,
 * which makes the nodes, and readers reach them through FindTagNode.
 */
#include "GameplayTagsManager.h"

#include "HAL/CriticalSection.h"
#include "Logging/LogMacros.h"
#include "Misc/ScopeRWLock.h"
#include "NativeGameplayTags.h"
#include "Templates/UniquePtr.h"
#include "UObject/Package.h"

DEFINE_LOG_CATEGORY_STATIC(LogGameplayTags, Log, All);

UGameplayTagsManager* UGameplayTagsManager::SingletonManager = nullptr;

/** The nodes of all tags. They are never moved or destroyed. */
struct UGameplayTagsManager::FNodes
{
	FRWLock Lock;
	// TUniquePtr keeps a node at a fixed address when the map grows, so pointers from FindTagNode
	// survive later additions.
	TMap<FName, TUniquePtr<FGameplayTagNode>> ByName;
};

UGameplayTagsManager::FNodes& UGameplayTagsManager::GetNodes()
{
	// It is never destroyed, because libraries that are unloaded last still use their tags.
	static FNodes* const Nodes = new FNodes;
	return *Nodes;
}

UGameplayTagsManager& UGameplayTagsManager::Get()
{
	if (!SingletonManager)
	{
		SingletonManager = NewObject<UGameplayTagsManager>(GetTransientPackage(), UGameplayTagsManager::StaticClass(), TEXT("GameplayTagsManager"));
		// The garbage collector does not see the static pointer, so rooting is what keeps the
		// manager alive.
		SingletonManager->AddToRoot();
		for (const FNativeGameplayTag* Tag : FNativeGameplayTag::GetRegisteredNativeTags())
		{
			SingletonManager->AddNativeGameplayTag(Tag);
		}
		for (const FGameplayTagTableRow& Row : GetDefault<UGameplayTagsSettings>()->GameplayTagList)
		{
			SingletonManager->AddTag(Row.Tag, Row.DevComment, false);
		}
	}
	return *SingletonManager;
}

// Adding "A.B.C" visits "A.B.C", "A.B" and "A" and creates the nodes that are missing. Parents
// created on the way are neither explicit nor native until they are added themselves.
void UGameplayTagsManager::AddTag(FName TagName, const FString& DevComment, bool bIsNative)
{
	if (!FGameplayTag::IsValidGameplayTagString(TagName.ToString()))
	{
		UE_LOG(LogGameplayTags, Error, TEXT("'%s' cannot be a tag, because a tag consists of names that are separated by single dots"), *TagName.ToString());
		return;
	}
	FNodes& Nodes = GetNodes();
	FWriteScopeLock Lock(Nodes.Lock);
	for (FGameplayTag Tag(TagName); Tag.IsValid(); Tag = Tag.RequestDirectParent())
	{
		TUniquePtr<FGameplayTagNode>& Node = Nodes.ByName.FindOrAdd(Tag.GetTagName());
		if (!Node)
		{
			Node = MakeUnique<FGameplayTagNode>();
			Node->Tag = Tag;
		}
		if (Tag.GetTagName() == TagName)
		{
			Node->bIsExplicit = true;
			// A native tag that the settings also list must stay native, hence the OR.
			Node->bIsNative |= bIsNative;
			Node->DevComment = DevComment.IsEmpty() ? Node->DevComment : DevComment;
		}
	}
}

FGameplayTag UGameplayTagsManager::AddNativeGameplayTag(FName TagName, const FString& TagDevComment)
{
	if (bDoneAddingNativeTags)
	{
		// A library that is unloaded and loaded again finds the tag that it added before.
		const FGameplayTagNode* Known = FindTagNode(TagName);
		if (Known && Known->IsNative())
		{
			return Known->GetCompleteTag();
		}
		UE_LOG(LogGameplayTags, Error, TEXT("The tag %s cannot be added any more, because DoneAddingNativeTags has been called"), *TagName.ToString());
		return FGameplayTag();
	}
	AddTag(TagName, TagDevComment, true);
	return RequestGameplayTag(TagName);
}

// Unlike the overload that takes a name, this one still adds tags after DoneAddingNativeTags, so a
// module that is loaded later can register its static tags.
void UGameplayTagsManager::AddNativeGameplayTag(const FNativeGameplayTag* TagSource)
{
	AddTag(TagSource->GetTag().GetTagName(), TagSource->GetComment(), true);
}

void UGameplayTagsManager::RemoveNativeGameplayTag(const FNativeGameplayTag* TagSource)
{
	FNodes& Nodes = GetNodes();
	FWriteScopeLock Lock(Nodes.Lock);
	// The node stays, because other code may still hold the tag. It is only no longer marked as native.
	if (const TUniquePtr<FGameplayTagNode>* const Node = Nodes.ByName.Find(TagSource->GetTag().GetTagName()))
	{
		(*Node)->bIsNative = false;
	}
}

void UGameplayTagsManager::DoneAddingNativeTags()
{
	if (!bDoneAddingNativeTags)
	{
		// Set before the broadcast, so that a delegate registered while it runs is executed at
		// once instead of joining a list that is about to be cleared.
		bDoneAddingNativeTags = true;
		DoneAddingNativeTagsDelegate.Broadcast();
		DoneAddingNativeTagsDelegate.Clear();
	}
}

void UGameplayTagsManager::CallOrRegister_OnDoneAddingNativeTagsDelegate(const FSimpleDelegate& Delegate)
{
	if (bDoneAddingNativeTags)
	{
		Delegate.ExecuteIfBound();
	}
	else
	{
		DoneAddingNativeTagsDelegate.Add(Delegate);
	}
}

const FGameplayTagNode* UGameplayTagsManager::FindTagNode(FName TagName) const
{
	FNodes& Nodes = GetNodes();
	FReadScopeLock Lock(Nodes.Lock);
	const TUniquePtr<FGameplayTagNode>* const Node = Nodes.ByName.Find(TagName);
	return Node ? Node->Get() : nullptr;
}

FGameplayTag UGameplayTagsManager::RequestGameplayTag(FName TagName, bool ErrorIfNotFound) const
{
	const FGameplayTagNode* const Node = FindTagNode(TagName);
	if (!Node && ErrorIfNotFound)
	{
		UE_LOG(LogGameplayTags, Error, TEXT("Nobody has added the tag '%s'"), *TagName.ToString());
	}
	return Node ? Node->Tag : FGameplayTag();
}

// ---------------------------------------------------------------------------------------------------------------------

namespace
{
	TArray<const FNativeGameplayTag*>& GetNativeTags()
	{
		// Created inside the first tag's constructor, so it is ready whatever order static objects
		// are initialized in, and it is destroyed after that tag.
		static TArray<const FNativeGameplayTag*> Tags;
		return Tags;
	}
}

FNativeGameplayTag::FNativeGameplayTag(FName InPluginName, FName InModuleName, FName TagName, const FString& TagDevComment, ENativeGameplayTagToken)
	: DeveloperComment(TagDevComment)
	, PluginName(InPluginName)
	, ModuleName(InModuleName)
{
	// FGameplayTag's constructor from a name is protected, so the name goes in as text. This needs
	// no manager, which may not exist yet.
	InternalTag.FromExportString(TagName.ToString());
	GetNativeTags().Add(this);
	if (UGameplayTagsManager* const Manager = UGameplayTagsManager::GetIfAllocated())
	{
		Manager->AddNativeGameplayTag(this);
	}
}

FNativeGameplayTag::~FNativeGameplayTag()
{
	// The list holds raw pointers, so the tag has to leave it here. GetIfAllocated then avoids
	// creating a manager just to remove a tag.
	GetNativeTags().Remove(this);
	if (UGameplayTagsManager* const Manager = UGameplayTagsManager::GetIfAllocated())
	{
		Manager->RemoveNativeGameplayTag(this);
	}
}

const TArray<const FNativeGameplayTag*>& FNativeGameplayTag::GetRegisteredNativeTags() { return GetNativeTags(); }

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameplayTagsManager)
