/*
 * Checks how the entries of the cheat menu are searched, sorted and hidden, without a world or
 * widgets. The tests build small trees by hand, sort them, then filter them, and write what is
 * still visible as one line of text.
 */
#include "Containers/StringConv.h"
#include "Debug/KRCheatBoardMenuElements.h"

#include <gtest/gtest.h>

namespace
{
	// A null Parent makes a root. The link goes both ways, and the downward one has to be added by
	// hand.
	TSharedRef<FCheatMenuCategory> AddCategory(const TSharedPtr<FCheatMenuCategory>& Parent, const TCHAR* Name, int16 SortValue = 0)
	{
		const TSharedRef<FCheatMenuCategory> Category = MakeShared<FCheatMenuCategory>(Parent, Name);
		Category->SortValue = SortValue;
		if (Parent)
		{
			Parent->Children.Add(Category);
		}
		return Category;
	}

	void AddOption(const TSharedRef<FCheatMenuCategory>& Parent, const TCHAR* Name, int16 SortValue = 0)
	{
		Parent->Children.Add(MakeShared<FCheatMenuParam>(Parent, Name));
		Parent->Children.Last()->SortValue = SortValue;
	}

	/** Lists the visible elements of a category, those of its categories in parentheses. */
	FString Describe(const FCheatMenuCategory& Category)
	{
		// Goes down only through categories that are not filtered themselves, so a hidden category
		// hides its contents too.
		FString Text;
		for (const TSharedPtr<FCheatMenuElement>& Child : Category.Children)
		{
			if (!Child->bIsFiltered)
			{
				Text += (Text.IsEmpty() ? TEXT("") : TEXT(" ")) + Child->Name;
				if (Child->GetType() == ECheatMenuElementType::Category)
				{
					Text += TEXT("(") + Describe(static_cast<const FCheatMenuCategory&>(*Child)) + TEXT(")");
				}
			}
		}
		return Text;
	}
}

TEST(CheatMenu, TheSearchForgivesSlipsOfTyping)
{
	// One slip is forgiven, two at once are not: "nocost" lacks the blank and "no cst" a letter,
	// and both match, but "nocst" lacks both and fails. Where the slip sits matters as well: "giev
	// item" matches, "gvie" does not.
	const struct
	{
		const TCHAR *Name, *Search;
		bool bMatches;
	} Cases[] = {
		{ TEXT("Give Item Stacks"), TEXT("em"), true },
		{ TEXT("Give Item Stacks"), TEXT("IT"), true },
		{ TEXT("Give Item Stacks"), TEXT("g"), true },
		{ TEXT("Give Item Stacks"), TEXT("giveitem"), true },
		{ TEXT("Give Item Stacks"), TEXT("giev item"), true },
		{ TEXT("Give Item Stacks"), TEXT("givve"), true },
		{ TEXT("Give Item Stacks"), TEXT("give itm"), true },
		{ TEXT("Give Item Stacks"), TEXT("gvie"), false },
		{ TEXT("Give Item Stacks"), TEXT("gixe"), false },
		{ TEXT("Give Item Stacks"), TEXT("giv item"), false },
		{ TEXT("Give Item Stacks"), TEXT("give item stacks "), false },
		{ TEXT("Give Item Stacks"), TEXT("stakcs"), true },
		{ TEXT("No Cost"), TEXT("nocost"), true },
		{ TEXT("No Cost"), TEXT("no cst"), true },
		{ TEXT("No Cost"), TEXT("nocst"), false },
		{ TEXT("No Cost"), TEXT("noocst"), false },
	};
	for (const auto& Case : Cases)
	{
		// Needs no parent, as the match depends on the name alone.
		const FCheatMenuParam Element(nullptr, Case.Name);
		EXPECT_EQ(Element.IsMatchingSearchString(Case.Search), Case.bMatches) << TCHAR_TO_UTF8(Case.Search);
	}
}

TEST(CheatMenu, CategoriesComeFirstAndAreVisibleOnlyThroughWhatIsInThem)
{
	const TSharedRef<FCheatMenuCategory> Root = AddCategory(nullptr, TEXT("Root"));
	AddOption(Root, TEXT("tin"), 3);
	AddOption(Root, TEXT("Copper"), 3);
	AddOption(Root, TEXT("Last"), 4);
	// The expected order goes by rising sort value: First has -501, Ores 0, Copper and tin 3, Last
	// 4. Between equal values the name decides.
	AddOption(Root, TEXT("First"), -501);
	const TSharedRef<FCheatMenuCategory> Ores = AddCategory(Root, TEXT("Ores"));
	// This category shares its name with an option, for the two lookups below.
	AddOption(AddCategory(Ores, TEXT("Copper")), TEXT("Malachite"));
	AddCategory(Root, TEXT("Empty"));

	Root->SortRecursive();
	// An empty search shows each option, yet the category without one stays hidden.
	Root->FilterElementRecursive(FString());
	EXPECT_EQ(Describe(*Root), TEXT("First Ores(Copper(Malachite)) Copper tin Last"));
	// The flag chooses between categories and options, and case is ignored.
	EXPECT_EQ(Root->FindElement(TEXT("copper"), true)->GetType(), ECheatMenuElementType::Category);
	EXPECT_EQ(Root->FindElement(TEXT("copper"), false)->GetType(), ECheatMenuElementType::Param);

	Root->FilterElementRecursive(TEXT("mala"));
	EXPECT_EQ(Describe(*Root), TEXT("Ores(Copper(Malachite))"));
	// Passes over the categories on the way and returns the option itself.
	EXPECT_EQ(Root->GetFirstNonFilteredSubItem()->Name, TEXT("Malachite"));
	Root->FilterElementRecursive(TEXT("ores"));
	// With nothing left below it, even the root is filtered.
	EXPECT_TRUE(Root->bIsFiltered) << "The name of a category is not searched.";
	EXPECT_EQ(Root->GetFirstNonFilteredSubItem(), nullptr);
}
