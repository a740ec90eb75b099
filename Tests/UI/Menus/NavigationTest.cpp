// Arrow keys on grids whose cells do not line up, and on trees.

#include "Components/CanvasPanel.h"
#include "MenuFixture.h"
#include "UI/KRTreeNavigationHelper.h"
#include "SeedOf.h"

using EStyle = EKRGridNavigationStyle;

// Compares the navigation helpers with plain searches over the same boxes. There is no layout, so
// a test gives each button its geometry through Place; Boxes holds the same numbers by the same
// index as Buttons. Turned reduces the four directions to one, which lets the searches below know
// only "to the right".
class WidgetNavigation : public FMenuFixture
{
public:
	static constexpr EUINavigation Directions[] = { EUINavigation::Left, EUINavigation::Right, EUINavigation::Up, EUINavigation::Down };

	struct FBox
	{
		FVector2f Min, Size;

		FVector2f Center() const { return Min + Size * 0.5f; }
		/** Looks at the box as if the direction were to the right. */
		FBox Turned(EUINavigation Direction) const
		{
			switch (Direction)
			{
			// Mirrors the box, so its right edge becomes the near one: a box from 100 to 130 comes
			// to lie from -130 to -100.
			case EUINavigation::Left: return { FVector2f(-Min.X - Size.X, Min.Y), Size };
			// The vertical axis becomes the forward one and is negated, because Y grows downwards
			// on the screen. Width and height change places.
			case EUINavigation::Up: return { FVector2f(-Min.Y - Size.Y, Min.X), FVector2f(Size.Y, Size.X) };
			case EUINavigation::Down: return { FVector2f(Min.Y, Min.X), FVector2f(Size.Y, Size.X) };
			default: return *this;
			}
		}
	};

	void AddButtons(int32 Num)
	{
		for (int32 Index = 0; Index < Num; ++Index)
		{
			UButton* const Button = Canvas->GetTypedOuter<UUserWidget>()->WidgetTree->ConstructWidget<UButton>();
			Canvas->AddChild(Button);
			Buttons.Add(Button);
		}
	}
	// All numbers are multiples of 10, so boxes often touch, overlap or line up exactly, which
	// brings about ties. One button in eight, on average, is hidden and must not be found.
	void PlaceAtRandom(FRandomStream& Random)
	{
		Boxes.Reset();
		for (UWidget* const Button : Buttons)
		{
			const FBox Box = { FVector2f(float(Random.RandHelper(40)), float(Random.RandHelper(40))) * 10.f,
				FVector2f(float(Random.RandRange(1, 8)), float(Random.RandRange(1, 8))) * 10.f };
			Boxes.Add(Box);
			Place(Button, Box.Min, Box.Size);
			Button->SetVisibility(Random.RandHelper(8) == 0 ? ESlateVisibility::Hidden : ESlateVisibility::Visible);
		}
	}
	/** Returns the index of the cell that a plain search over the visible ones finds. */
	int32 SearchGrid(int32 From, EUINavigation Direction, EStyle Style) const
	{
		const FBox Pivot = Boxes[From].Turned(Direction);
		// The values are compared in order, so that a later one counts only when the earlier ones
		// are equal. MAX_flt lets the first fitting cell win.
		TArray<float> Best = { MAX_flt, MAX_flt, MAX_flt };
		int32 Found = INDEX_NONE;
		for (int32 Index = 0; Index < Boxes.Num(); ++Index)
		{
			const FBox Cell = Boxes[Index].Turned(Direction);
			// The gap between the far edge of the pivot and the near edge of the cell. With a
			// pivot from 0 to 40, a cell that starts at 40 gives 0 and counts; one that starts at
			// 30 gives -10 and is skipped. The pivot itself gives minus its own length, so it
			// never finds itself.
			const float Ahead = Cell.Min.X - Pivot.Min.X - Pivot.Size.X;
			if (!Buttons[Index]->IsVisible() || Ahead < -1.f)
			{
				continue;
			}
			// Zero as long as the two overlap sideways, otherwise the gap between them.
			const float Aside = FMath::Max3(0.f, Cell.Min.Y - Pivot.Min.Y - Pivot.Size.Y, Pivot.Min.Y - Cell.Min.Y - Cell.Size.Y);
			// The longer reach from a side of one box to the opposite side of the other, which
			// grows as they get out of line. For a pivot from 0 to 20, a cell from 0 to 20 gives
			// 20 and one from 10 to 30 gives 30.
			const float Span = FMath::Max(Cell.Min.Y + Cell.Size.Y - Pivot.Min.Y, Pivot.Min.Y + Pivot.Size.Y - Cell.Min.Y);
			const float Centers = (Cell.Center() - Pivot.Center()).SizeSquared();
			// The one style asks for the smallest gap ahead first, the other for the straightest
			// way. The closing 0 only fills the third place and decides nothing.
			const TArray<float> Measures = Style == EStyle::PreferLeastNavigationDistance ? TArray<float>{ FMath::Max(0.f, Ahead), Centers, 0.f }
																						  : TArray<float>{ Aside, Span, Centers };
			int32 Differing = 0;
			// Edges differ by at least 10 and squared center distances by at least 25 if they
			// differ at all, so a tolerance of 1 takes up rounding alone. On a full tie the cell
			// with the lower index stays.
			while (Differing < 3 && FMath::Abs(Measures[Differing] - Best[Differing]) < 1.f)
			{
				++Differing;
			}
			if (Differing < 3 && Measures[Differing] < Best[Differing])
			{
				Best = Measures;
				Found = Index;
			}
		}
		return Found;
	}

	UCanvasPanel* const Canvas = ShowPlain<UCanvasPanel>();
	TArray<UWidget*> Buttons;
	TArray<FBox> Boxes;
};

TEST_F(WidgetNavigation, FindsTheSameCellsAsAPlainSearchOfRandomGrids)
{
	AddButtons(25);
	UKRGridNavigationHelper* const Grid = Make<UKRGridNavigationHelper>();
	// Called once, while places, visibility and styles change in each round. The helper must
	// therefore look at them at every search.
	Grid->SetupNavigation(Buttons);
	FRandomStream Random(SeedOf(3));
	int32 NumFound = 0;
	for (int32 Round = 0; Round < 200; ++Round)
	{
		PlaceAtRandom(Random);
		Grid->mHorizontalNavigationStyle = EStyle(Random.RandHelper(2));
		Grid->mVerticalNavigationStyle = EStyle(Random.RandHelper(2));
		for (const EUINavigation Direction : Directions)
		{
			const int32 From = Random.RandHelper(Buttons.Num());
			const bool bIsHorizontal = Direction == EUINavigation::Left || Direction == EUINavigation::Right;
			const int32 Expected = SearchGrid(From, Direction, bIsHorizontal ? Grid->mHorizontalNavigationStyle : Grid->mVerticalNavigationStyle);
			// Find returns INDEX_NONE for a null widget, so "nothing found" is compared as well.
			ASSERT_EQ(Buttons.Find(Grid->FindNextGridWidget(Buttons[From], Direction)), Expected) << Round;
			NumFound += Expected != INDEX_NONE;
		}
	}
	// Makes sure that the 800 searches did not agree merely by finding nothing.
	EXPECT_GT(NumFound, 500);
}

TEST_F(WidgetNavigation, ArrowKeysKeepTheColumnOfAGridAndStopAtItsBorder)
{
	// Two narrow cells above a wide one, and below them three narrow ones.
	AddButtons(6);
	const FBox Layout[] = { { { 0, 0 }, { 40, 20 } }, { { 80, 0 }, { 40, 20 } }, { { 0, 30 }, { 120, 20 } }, { { 0, 60 }, { 40, 20 } },
		{ { 40, 60 }, { 40, 20 } }, { { 80, 60 }, { 40, 20 } } };
	for (int32 Index = 0; Index < Buttons.Num(); ++Index)
	{
		Place(Buttons[Index], Layout[Index].Min, Layout[Index].Size);
	}
	UKRGridNavigationHelper* const Grid = Show<UKRGridNavigationHelper>();
	Grid->mOnNavigateBorder.AddDynamic(Log.Get(), &UMenuLog::OnBorder);
	Grid->SetupNavigation(Buttons);
	// Each call starts at button 0 and returns the index of the button that ends up with the
	// focus, or INDEX_NONE.
	const auto Press = [this](const TCHAR* Keys)
	{
		Buttons[0]->SetKeyboardFocus();
		Type(Keys);
		return Buttons.IndexOfByPredicate([](const UWidget* Each) { return Each->HasKeyboardFocus(); });
	};
	// The keys lead over buttons 1 and 2. From the wide cell, whose center is at 60, the
	// straightest way down is button 4, from 40 to 80.
	EXPECT_EQ(Press(TEXT("+Right +Down +Down")), 4);
	Grid->mKeepColumn = true;
	// The column now comes from button 1, from 80 to 120, and outlasts the wide cell, so the way
	// ends at button 5.
	EXPECT_EQ(Press(TEXT("+Right +Down +Down")), 5);
	EXPECT_EQ(UMenuLog::Take(), TEXT(""));
	EXPECT_EQ(Press(TEXT("+Up")), 0);
	EXPECT_EQ(UMenuLog::Take(), TEXT("border "));

	// A click forgets the column. A cell that has been destroyed is skipped.
	Buttons[0]->SetKeyboardFocus();
	Type(TEXT("+Right +Down"));
	// Button 2 already has the focus from the keys. Going by way of button 0 makes focusing it
	// with the mouse a real change.
	Slate().SetKeyboardFocus(Buttons[0]->GetCachedWidget(), EFocusCause::Mouse);
	Slate().SetKeyboardFocus(Buttons[2]->GetCachedWidget(), EFocusCause::Mouse);
	Type(TEXT("+Down"));
	EXPECT_TRUE(Buttons[4]->HasKeyboardFocus());
	UWidget* const Removed = Buttons[2];
	Removed->RemoveFromParent();
	Removed->MarkAsGarbage();
	// Without the wide cell, button 3 is the next one straight below button 0.
	EXPECT_EQ(Press(TEXT("+Down")), 3);
}

TEST_F(WidgetNavigation, TheRuleOfAPanelDecidesWhereAnArrowKeyLeadsFromItsEnd)
{
	AddButtons(3);
	// This button sits in a frame of its own, outside the canvas. If it gets the focus, the key
	// has led out of the panel.
	Buttons.Add(ShowPlain<UButton>());
	for (int32 Index = 0; Index < Buttons.Num(); ++Index)
	{
		Place(Buttons[Index], FVector2f(50.f * Index, 0), FVector2f(40, 20));
	}
	const auto PressRight = [this](int32 From)
	{
		Buttons[From]->SetKeyboardFocus();
		Type(TEXT("+Right -Right"));
		return Buttons.IndexOfByPredicate([](const UWidget* Each) { return Each->HasKeyboardFocus(); });
	};
	EXPECT_EQ(PressRight(2), 3) << "The focus leaves a panel without a rule.";
	Canvas->SetNavigationRuleBase(EUINavigation::Right, EUINavigationRule::Stop);
	// A rule matters at the end of the panel; between its children the key moves as before.
	EXPECT_EQ(PressRight(0), 1);
	EXPECT_EQ(PressRight(2), 2);
	Canvas->SetNavigationRuleBase(EUINavigation::Right, EUINavigationRule::Wrap);
	EXPECT_EQ(PressRight(2), 0);
	Canvas->SetNavigationRuleExplicit(EUINavigation::Right, Buttons[2]);
	// An explicit target wins even over a neighbor: button 1 is passed over.
	EXPECT_EQ(PressRight(0), 2);
}

TEST_F(WidgetNavigation, PrefersNearAndStraightNodesOfATree)
{
	AddButtons(20);
	UKRTreeNavigationHelper* const Tree = Make<UKRTreeNavigationHelper>();
	Tree->mOnNavigateBorder.AddDynamic(Log.Get(), &UMenuLog::OnBorder);
	Tree->SetupNavigation(Buttons);
	Slate().ClearKeyboardFocus();
	// Without a focus there is no node to start from. The log is not emptied before the first
	// round, so a border event told here would fail that round.
	EXPECT_FALSE(Tree->DoNavigation(EUINavigation::Left));

	FRandomStream Random(SeedOf(9));
	for (int32 Round = 0; Round < 300; ++Round)
	{
		PlaceAtRandom(Random);
		const float Factor = Round % 2 ? 1.3f : 3.f;
		// The console variable and Factor have to hold the same number, because GetScore repeats
		// the sum of the helper.
		SetConsoleVariable(TEXT("UI.TreeNavigationClosenessFactor"), Round % 2 ? TEXT("1.3") : TEXT("3"));
		const int32 From = Random.RandHelper(Buttons.Num());
		// PlaceAtRandom may have hidden this button, and a hidden one cannot take the focus.
		Buttons[From]->SetVisibility(ESlateVisibility::Visible);
		Buttons[From]->SetKeyboardFocus();
		const EUINavigation Direction = Directions[Random.RandHelper(4)];

		const auto GetScore = [&](int32 Index)
		{
			const FVector2f Offset = Boxes[Index].Turned(Direction).Center() - Boxes[From].Turned(Direction).Center();
			// The lowest score wins. With a factor of 1.3, a node straight ahead at (100, 0)
			// scores 130 - 100 = 30 and beats one at (30, 40) with 65 - 30 = 35. With 3 they score
			// 200 and 120, so the nearer one wins. The start has an offset of 0 and is left out.
			return Offset.X > 0.f && Buttons[Index]->IsVisible() ? Factor * Offset.Size() - Offset.X : MAX_flt;
		};
		float Best = MAX_flt;
		for (int32 Index = 0; Index < Buttons.Num(); ++Index)
		{
			Best = FMath::Min(Best, GetScore(Index));
		}
		const UWidget* const Found = Tree->DoNavigation(Direction);
		ASSERT_EQ(Found != nullptr, Best < MAX_flt) << Round;
		ASSERT_EQ(UMenuLog::Take(), Found ? TEXT("") : TEXT("border ")) << Round;
		// Several nodes may share the best score, so the scores are compared and not the indexes.
		ASSERT_TRUE(!Found || FMath::IsNearlyEqual(GetScore(Buttons.Find(const_cast<UWidget*>(Found))), Best, 0.01f)) << Round;
	}
	EXPECT_FALSE(Tree->DoNavigation(EUINavigation::Next));
}
