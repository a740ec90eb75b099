/*
 * Checks how gameplay tags form a hierarchy, how containers hold and read them, and how a manager
 * stops taking native tags. Two tags are registered by static objects and used by the first two
 * tests; their parent TagTest.Ore comes into being only through its child. The last test makes a
 * manager of its own and walks it from open to done.
 */
#include "GameplayTagsManager.h"
#include "NativeGameplayTags.h"

#include <gtest/gtest.h>

// Before main, and so before the manager exists
static FNativeGameplayTag TagIronOre(
	FName(), TEXT("TestContent"), TEXT("TagTest.Ore.Iron"), TEXT("(Native) Iron"), ENativeGameplayTagToken::PRIVATE_USE_MACRO_INSTEAD);
static FNativeGameplayTag TagWood(FName(), TEXT("TestContent"), TEXT("TagTest.Wood"), TEXT(""), ENativeGameplayTagToken::PRIVATE_USE_MACRO_INSTEAD);

TEST(GameplayTags, ParentsMatch)
{
	const FGameplayTag Iron = TagIronOre;
	const FGameplayTag Ore = FGameplayTag::RequestGameplayTag(TEXT("TagTest.Ore"));
	EXPECT_TRUE(Ore.IsValid());
	EXPECT_TRUE(Iron.MatchesTag(Ore));
	// Matching goes from a tag up to its ancestors, never down.
	EXPECT_FALSE(Ore.MatchesTag(Iron));
	EXPECT_FALSE(Iron.MatchesTagExact(Ore));
	EXPECT_FALSE(Iron.MatchesTag(TagWood));
	EXPECT_EQ(Iron.RequestDirectParent(), Ore);
	// TagTest.Or is a prefix in letters but no whole segment, so it names no tag. The false asks
	// for an invalid tag instead of a complaint.
	EXPECT_FALSE(FGameplayTag::RequestGameplayTag(TEXT("TagTest.Or"), false).IsValid());

	const FGameplayTagNode* const Node = UGameplayTagsManager::Get().FindTagNode(Iron);
	ASSERT_TRUE(Node);
	EXPECT_TRUE(Node->IsNative() && Node->IsExplicitTag());
	EXPECT_EQ(Node->GetDevComment(), TEXT("(Native) Iron"));
	// Ore has a node as the parent of Iron, but nobody declared it.
	EXPECT_FALSE(UGameplayTagsManager::Get().FindTagNode(Ore)->IsExplicitTag());
}

TEST(GameplayTags, ContainersKeepEachTagOnce)
{
	const FGameplayTag Ore = FGameplayTag::RequestGameplayTag(TEXT("TagTest.Ore"));
	FGameplayTagContainer Tags;
	// Over an empty container "all" holds and "any" does not.
	EXPECT_TRUE(Tags.HasAll(FGameplayTagContainer()) && !Tags.HasAny(FGameplayTagContainer()));
	Tags.AddTag(TagIronOre);
	Tags.AddTag(TagIronOre);
	EXPECT_EQ(Tags.Num(), 1);
	EXPECT_TRUE(Tags.HasTag(Ore) && !Tags.HasTagExact(Ore));
	Tags.AddTag(TagWood);

	// Both ways to write them
	for (const TCHAR* Text :
		{ TEXT("(TagTest.Ore.Iron,\"TagTest.Wood\")"), TEXT("(GameplayTags=((TagName=\"TagTest.Ore.Iron\"),(TagName=\"TagTest.Wood\")))") })
	{
		FGameplayTagContainer Read;
		EXPECT_TRUE(FGameplayTagContainer::StaticStruct()->ImportText(Text, &Read, nullptr, 0, nullptr, TEXT("Tags")));
		EXPECT_TRUE(Read == Tags);
	}
}

TEST(GameplayTags, DoneIsToldOnce)
{
	UGameplayTagsManager& Manager = *NewObject<UGameplayTagsManager>(); // that of the process is done only once
	int32 NumCalls = 0;
	const FSimpleDelegate Count = FSimpleDelegate::CreateLambda([&NumCalls] { ++NumCalls; });
	Manager.CallOrRegister_OnDoneAddingNativeTagsDelegate(Count);
	EXPECT_EQ(NumCalls, 0);
	EXPECT_TRUE(Manager.AddNativeGameplayTag(TEXT("TagTest.Late")).IsValid());
	Manager.DoneAddingNativeTags();
	Manager.DoneAddingNativeTags();
	EXPECT_EQ(NumCalls, 1);
	// Whoever registers after the end is called at once, which makes the count 2.
	Manager.CallOrRegister_OnDoneAddingNativeTagsDelegate(Count);
	EXPECT_EQ(NumCalls, 2);
	EXPECT_FALSE(Manager.AddNativeGameplayTag(TEXT("TagTest.TooLate")).IsValid());
}
