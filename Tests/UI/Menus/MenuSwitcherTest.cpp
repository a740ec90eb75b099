// Menu pages that enter and leave with animations.

#include "Engine/World.h"
#include "MenuFixture.h"
#include "SeedOf.h"

namespace
{
	/** The pages of the switcher are numbered from 0. The first two are menus. */
	struct FSwitcherModel
	{
		// Lies outside the page numbers, so that Pending can tell "no page waits" from page 0.
		static constexpr int32 None = -1;
		// Seconds after which an enter or exit that nobody has ended counts as done.
		static constexpr double Patience = 3.0;

		static bool IsMenu(int32 Page) { return Page == 0 || Page == 1; }
		void Tell(const TCHAR* What, int32 Page) { Events += FString::Printf(TEXT("%s%d "), What, Page); }

		// MAX_dbl stands for a timer that does not run. Wait takes the smaller of the two times,
		// so a stopped timer never wins against a running one.
		void Finish()
		{
			Pending = None;
			EnterEnd = ExitEnd = MAX_dbl;
		}
		void Show(int32 Page)
		{
			Finish();
			Shown = Page;
			if (IsMenu(Page))
			{
				EnterEnd = Now + Patience;
				Tell(TEXT("enter:Page"), Page);
			}
		}
		// A menu is not replaced at once. Set(2) on page 0 only notes page 2 and tells "exit:Page0
		// Page0>Page0 "; Shown changes when the exit ends. Another Set before that replaces the
		// noted page and starts the 3 seconds anew.
		void Set(int32 Page)
		{
			const int32 Old = Shown;
			if (IsMenu(Old))
			{
				EnterEnd = MAX_dbl;
				Pending = Page;
				ExitEnd = Now + Patience;
				Tell(TEXT("exit:Page"), Old);
			}
			else
			{
				Show(Page);
			}
			Events += FString::Printf(TEXT("Page%d>Page%d "), Old, Shown);
		}
		void ExitDone()
		{
			// Finish clears Pending, so the page has to be read first.
			const int32 Page = Pending;
			Finish();
			if (Page != None)
			{
				Show(Page);
			}
		}
		/** Means nothing for a menu that is being left. */
		void EnterDone() { EnterEnd = MAX_dbl; }
		// Now stops at the end of each timer, so that a timer started there counts from that
		// moment. After Set(1) on page 0 at time 0, Wait(3.35) shows page 1 at 3.0; its enter
		// timer would end at 6.0, which is left for a later wait.
		void Wait(double Seconds)
		{
			const double End = Now + Seconds;
			while (FMath::Min(EnterEnd, ExitEnd) <= End)
			{
				Now = FMath::Min(EnterEnd, ExitEnd);
				// At most one timer runs at a time: Set stops the enter timer before it starts the
				// other, and Show stops both.
				ExitEnd <= EnterEnd ? ExitDone() : EnterDone();
			}
			Now = End;
		}

		FString Events;
		int32 Shown = 0, Pending = None;
		double Now = 0.0, EnterEnd = MAX_dbl, ExitEnd = MAX_dbl;
	};
}

class MenuSwitcher : public FMenuFixture
{
public:
	MenuSwitcher()
	{
		UClass* const MenuClass = MakeContentClass(TEXT("LoggingMenu"), UKRMenuBase::StaticClass(),
			{ { TEXT("OnMenuEnter"), TEXT("/Script/TestMenus.MenuLog:OnMenuEnter") }, { TEXT("OnMenuExit"), TEXT("/Script/TestMenus.MenuLog:OnMenuExit") } });
		for (int32 Index = 0; Index < 4; ++Index)
		{
			// The log prints object names, so these must match the "Page%d" that the model writes.
			const FName Name = *FString::Printf(TEXT("Page%d"), Index);
			Pages.Add(Make<UUserWidget>(Index < 2 ? MenuClass : UStubbornPage::StaticClass(), Name));
			Switcher->AddChild(Pages.Last());
		}
		Switcher->mOnWidgetSet.AddDynamic(Log.Get(), &UMenuLog::OnWidgetSet);
	}

	UKRMenuBase* Menu(int32 Index) const { return CastChecked<UKRMenuBase>(Pages[Index]); }

	UKRWidgetSwitcher* const Switcher = ShowPlain<UKRWidgetSwitcher>();
	TArray<UUserWidget*> Pages;
};

TEST_F(MenuSwitcher, FollowsItsModelThroughRandomSwitches)
{
	FSwitcherModel Model;
	FRandomStream Random(SeedOf(21));
	for (int32 Step = 0; Step < 1500; ++Step)
	{
		const int32 Page = Random.RandHelper(4);
		switch (Random.RandHelper(6))
		{
		case 0:
			// This may be the menu that is not shown. The model does not ask which menu reports,
			// so the switcher must not care either.
			Menu(Page % 2)->OnMenuExitDone();
			Model.ExitDone();
			break;
		case 1:
			Menu(Page % 2)->OnMenuEnterDone();
			Model.EnterDone();
			break;
		case 2:
		{
			// The timers never end close to the end of a wait.
			const double Seconds = Random.RandHelper(3) == 0 ? 3.35 : 0.7;
			// A wait of 3.35 outlasts a timer of 3 seconds, one of 0.7 does not: four short waits
			// reach 2.8 and the fifth 3.5, both several steps of 0.05 away from the end.
			Advance(Seconds, 0.05f);
			Model.Wait(Seconds);
			break;
		}
		case 3:
			Switcher->SetActiveWidget(Pages[Page]);
			Model.Set(Page);
			break;
		default: Switcher->SetActiveWidgetIndex(Page); Model.Set(Page);
		}
		ASSERT_EQ(UMenuLog::Take(), std::exchange(Model.Events, FString())) << Step;
		ASSERT_EQ(Switcher->GetActiveWidget(), Pages[Model.Shown]) << Step;
	}
}

TEST_F(MenuSwitcher, SkipsAPageThatIsRemovedOrDestroyedWhileTheOldOneLeaves)
{
	Switcher->SetActiveWidgetIndex(2);
	Pages[2]->RemoveFromParent();
	UMenuLog::Take();
	Menu(0)->OnMenuExitDone();
	EXPECT_EQ(Switcher->GetActiveWidget(), Pages[0]);
	// Page3 moved up to index 2 when Page2 was removed, so it is asked for by pointer.
	Switcher->SetActiveWidget(Pages[3]);
	// Unlike the removed page, this one is still a child of the switcher when the exit ends.
	Pages[3]->MarkAsGarbage();
	UMenuLog::Take();
	Menu(0)->OnMenuExitDone();
	EXPECT_EQ(Switcher->GetActiveWidget(), Pages[0]);
	EXPECT_EQ(UMenuLog::Take(), TEXT(""));

	Switcher->RemoveFromParent();
	// The log writes "cut:" for an exit without animation: a switcher that goes away cannot wait
	// for one.
	EXPECT_EQ(UMenuLog::Take(), TEXT("cut:Page0 "));
}

TEST_F(MenuSwitcher, FadesOutAndAsksThePageWhetherAButtonMayLeaveIt)
{
	EXPECT_TRUE(Switcher->CanSwitchWidget(nullptr));
	Switcher->SetActiveWidgetIndex(3);
	// Until the exit of Page0 is done, Page0 is still the active page and Page3 would not be
	// asked.
	Menu(0)->OnMenuExitDone();
	EXPECT_TRUE(Switcher->CanSwitchWidget(nullptr));
	CastChecked<UStubbornPage>(Pages[3])->bStays = true;
	EXPECT_FALSE(Switcher->CanSwitchWidget(nullptr));

	UMenuLog::Take();
	Switcher->SetActiveWidget(nullptr);
	EXPECT_EQ(UMenuLog::Take(), TEXT("Page3>None "));
	Advance(0.12, 0.01f);
	EXPECT_TRUE(Switcher->IsFadingOut());
	// A linear fade of 0.3 seconds would give 1 - 0.12 / 0.3 = 0.6 here. The wait of 0.4 further
	// down goes past such an end.
	EXPECT_NEAR(Switcher->GetRenderOpacity(), 0.6f, 0.1f);
	Switcher->SetActiveWidgetIndex(3);
	EXPECT_FALSE(Switcher->IsFadingOut());
	EXPECT_EQ(Switcher->GetRenderOpacity(), 1.f);

	Switcher->SetActiveWidget(nullptr);
	Advance(0.4, 0.01f);
	EXPECT_FALSE(Switcher->IsFadingOut());
	EXPECT_EQ(Switcher->GetRenderOpacity(), 0.f);
	EXPECT_EQ(Switcher->GetActiveWidget(), Pages[0]);
}
