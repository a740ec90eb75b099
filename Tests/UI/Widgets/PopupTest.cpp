// Popups one after the other, how they end, and those that online errors cause.

#include "Components/Button.h"
#include "Components/NamedSlot.h"
#include "Components/TextBlock.h"
#include "ContentClass.h"
#include "GameplayEventsSubsystem.h"
#include "KRBlueprintFunctionLibrary.h"
#include "UI/KRErrorHandlingSubsystem.h"
#include "UI/KRPopupWidget.h"
#include "UI/KRUISettings.h"
#include "UObject/StrongObjectPtr.h"
#include "View/MVVMView.h"
#include "WidgetFixture.h"

// Queues popups in the game UI and reads back what the player sees. MakePopup binds both delegates
// of a popup to the listener, whose string then tells which were called and in which order: C for
// a confirmation, 1 or 0 for a closing with or without one.
class Popups : public FWidgetFixture
{
public:
	using FLibrary = UKRBlueprintFunctionLibrary;

	FPopupData MakePopup(const TCHAR* Title, EPopupId ID = EPopupId::PID_OK_CANCEL, UClass* ContentClass = nullptr) const
	{
		FPopupData Data;
		Data.Title = FText::FromString(Title);
		Data.ID = ID;
		Data.PopupConfirmClickedDelegate.BindDynamic(Listener.Get(), &UPopupListener::OnConfirmed);
		Data.PopupClosedDelegate.BindDynamic(Listener.Get(), &UPopupListener::OnClosed);
		Data.PopupContent = ContentClass ? CreateWidget<UKRPopupWidgetContent>(Player, ContentClass) : nullptr;
		return Data;
	}
	/** Returns the title of the popup on the screen, or nothing. */
	FString GetShown() const
	{
		const UKRPopupWidget* const Popup = GameUI().GetPopup();
		return Popup ? Cast<UTextBlock>(Popup->GetWidgetFromName(TEXT("Title")))->GetText().ToString() : FString();
	}
	// Ticks after the click, because the next popup of the queue appears only with a tick. A popup
	// must be on the screen, as the pointer is not checked.
	void Click(const TCHAR* Button)
	{
		Cast<UButton>(GameUI().GetPopup()->GetWidgetFromName(Button))->OnClicked.Broadcast();
		Tick();
	}

	// The strong pointer keeps the listener from garbage collection, since dynamic delegates hold
	// their object only weakly.
	TStrongObjectPtr<UPopupListener> Listener{ NewObject<UPopupListener>() };
};

TEST_F(Popups, AreShownOneAfterTheOtherAndTellHowTheyEnd)
{
	for (const TCHAR* Title : { TEXT("First"), TEXT("Second"), TEXT("Third"), TEXT("Fourth") })
	{
		GameUI().AddPopupToQueue(MakePopup(Title));
	}
	// Queuing alone shows nothing; the first popup needs a tick.
	EXPECT_EQ(GetShown(), TEXT(""));
	Tick();
	EXPECT_EQ(GetShown(), TEXT("First"));
	EXPECT_TRUE(Player->bShowMouseCursor);
	Click(TEXT("Confirm"));
	// The Confirm button reports the confirmation first and then the closing, while Cancel below
	// reports only a closing without confirmation.
	EXPECT_EQ(Listener->Take(), TEXT("C1"));
	EXPECT_EQ(GetShown(), TEXT("Second"));
	Click(TEXT("Cancel"));
	EXPECT_EQ(Listener->Take(), TEXT("0"));

	// Escape closes the popup, and not the window below it.
	UKRInteractWidget* const Window = CreateWidget<UKRInteractWidget>(Player);
	GameUI().AddInteractWidget(Window);
	EXPECT_EQ(GetShown(), TEXT("Third"));
	GameUI().GetPopup()->OnEscapePressed();
	EXPECT_TRUE(GameUI().HasActiveInteractWidget());
	GameUI().RemoveInteractWidget(Window);
	EXPECT_EQ(Listener->Take(), TEXT("0"));
	// Brings up the fourth popup, the last one in the queue.
	Tick();

	GameUI().GetPopup()->CallPopupClosedClicked(true);
	EXPECT_EQ(Listener->Take(), TEXT("1C")) << "The close call has the other order.";
	GameUI().ClosePopup();
	Tick();
	EXPECT_FALSE(GameUI().GetPopup() || Player->bShowMouseCursor);
}

TEST_F(Popups, GiveTheFocusBackAndMayQueueOrClearOthersWhenTheyEnd)
{
	URecordingWidget* const Focusable = Show<URecordingWidget>();
	Focusable->SetKeyboardFocus();
	FPopupClosed Closed;
	Closed.BindDynamic(Listener.Get(), &UPopupListener::OnClosed);
	FLibrary::AddPopupWithCloseDelegate(Player, FText::FromString(TEXT("A")), FText(), Closed, EPopupId::PID_OK, nullptr, nullptr, true);
	Tick();
	ASSERT_TRUE(GameUI().GetPopup());
	EXPECT_FALSE(Focusable->HasKeyboardFocus());
	// The callback runs while A is still closing, so B joins the queue in the middle of that work
	// and must not get lost.
	Listener->Callback = [this] { GameUI().AddPopupToQueue(MakePopup(TEXT("B"))); };
	Click(TEXT("Confirm"));
	EXPECT_EQ(GetShown(), TEXT("B"));
	GameUI().AddPopupToQueue(MakePopup(TEXT("C")));
	GameUI().AddPopupToQueue(MakePopup(TEXT("D")));

	Listener->Callback = [this] { GameUI().PopPopupQueue(); };
	// Drops the 1 that A left behind. Only the closing of A was bound, so its confirmation added
	// no C.
	Listener->Take();
	// C and D are waiting, and each reports a closing without confirmation, hence 00. The callback
	// calls PopPopupQueue again during the first of these reports, which must neither repeat nor
	// skip one.
	GameUI().PopPopupQueue();
	EXPECT_EQ(Listener->Take(), TEXT("00"));
	Click(TEXT("Cancel"));
	EXPECT_EQ(GetShown(), TEXT(""));
	// With an empty queue the call has nothing to do and must simply return.
	GameUI().PopPopupQueue();

	Focusable->SetKeyboardFocus();
	FLibrary::AddPopupWithContent(Player, FText(), FText(), FPopupClosed(), nullptr, EPopupId::PID_OK, nullptr, true);
	Tick();
	Click(TEXT("Confirm"));
	EXPECT_TRUE(Focusable->HasKeyboardFocus());
}

TEST_F(Popups, CanBeTakenBackByTheClassOfTheirContent)
{
	UClass* const Plain = UKRPopupWidgetContent::StaticClass();
	UClass* const Special = LoadClass<UKRPopupWidgetContent>(nullptr, TEXT("/Game/UI/ErrorPopup.ErrorPopup_C"));
	// Special derives from Plain, so the popups queued here can show that clearing the derived
	// class spares content of the base class.
	GameUI().AddPopupToQueue(MakePopup(TEXT("Shown"), EPopupId::PID_OK, Special));
	Tick();
	EXPECT_EQ(GetShown(), TEXT("Shown"));
	EXPECT_TRUE(GameUI().GetPopup()->GetContent()->IsConstructed());
	GameUI().AddPopupToQueue(MakePopup(TEXT("Queued"), EPopupId::PID_OK, Special));
	GameUI().AddPopupToQueue(MakePopup(TEXT("Plain"), EPopupId::PID_OK, Plain));
	GameUI().AddPopupToQueue(MakePopup(TEXT("Empty")));
	// Neither class may match, although UUserWidget is a base of the content classes and the popup
	// titled Empty has no content at all. That Empty still gets its turn below shows that null
	// does not stand for missing content.
	GameUI().ClearPopupQueueAndPopupOfContentClass(nullptr);
	GameUI().ClearPopupQueueAndPopupOfContentClass(UUserWidget::StaticClass());
	EXPECT_EQ(GetShown(), TEXT("Shown")) << "A class that is no content class matches nothing.";
	// Takes away both the popup on the screen and the waiting one titled Queued, so Plain is next.
	FLibrary::ClearPopupQueueOfContentClass(Player, Special);
	Tick();
	EXPECT_EQ(GetShown(), TEXT("Plain"));
	FLibrary::ClearPopupQueueOfContentClass(Player, Plain);
	Tick();
	EXPECT_EQ(GetShown(), TEXT("Empty"));

	// The class of a popup counts only if it is the same.
	FPopupData Data = MakePopup(TEXT("Recording"));
	Data.PopupClass = UDerivedRecordingWidget::StaticClass();
	GameUI().AddPopupToQueue(Data);
	FLibrary::ClearPopupQueueOfClass(Player, URecordingWidget::StaticClass());
	FLibrary::ClosePopup(Player);
	Tick();
	EXPECT_EQ(GetShown(), TEXT("Recording"));
	// Nothing was taken from the listener before, so this covers the whole test: popups that are
	// cleared by class or closed through the library report no end.
	EXPECT_EQ(Listener->Take(), TEXT(""));
	// Without a context object there is no UI to reach. Nothing is compared here; the call only
	// has to return.
	FLibrary::AddPopup(nullptr, FText(), FText(), FPopupConfirmClicked(), EPopupId::PID_OK, nullptr, nullptr);
}

TEST_F(Popups, CanBeTakenBackWhileTheyAreMade)
{
	// The made class answers CreatePopupWidget with CreateAndClear, so the queue is cleared while
	// the UI is still busy creating the popup.
	UClass* const Class = MakeContentClass(TEXT("TakingBackUI_C"), LoadClass<UKRGameUI>(nullptr, TEXT("/Game/UI/GameUI.GameUI_C")),
		{ { TEXT("CreatePopupWidget"), TEXT("/Script/TestWidgets.PopupListener:CreateAndClear") } });
	UKRGameUI* const BaseUI = Show<UKRGameUI>(Class);
	ASSERT_EQ(Player->GetHUD<AKRHUDBase>()->GetBaseUI(), BaseUI);
	BaseUI->AddPopupToQueue(MakePopup(TEXT("Gone"), EPopupId::PID_OK, UKRPopupWidgetContent::StaticClass()));
	BaseUI->AddPopupToQueue(MakePopup(TEXT("Stays")));
	Tick();
	// The first tick creates the popup titled Gone, which is taken back before it can be shown.
	// Stays has no content, so the clearing spares it and the second tick shows it.
	EXPECT_FALSE(BaseUI->GetPopup());
	Tick();
	EXPECT_TRUE(BaseUI->GetPopup());
}

TEST_F(Popups, TellThePlayerOfOnlineErrorsThatTheTableLists)
{
	// Returns whether a popup is on the screen after the event. One left over from an earlier
	// event would also count, so it must be closed before a refusal can be tested.
	const auto Dispatch = [this](const TCHAR* Tag, const TCHAR* Text)
	{
		FGameplayEvent Event(FGameplayTag::RequestGameplayTag(Tag), Player);
		Event.StringValue = Text;
		World.GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->DispatchGameplayEvent(Event);
		Tick();
		return GameUI().GetPopup() != nullptr;
	};
	EXPECT_FALSE(Dispatch(TEXT("Online.Error"), TEXT("")));
	EXPECT_TRUE(Dispatch(TEXT("Online.Error.FindSessionFailure"), TEXT("No session 12")));
	// The content gets the error as a view model: the code equals the name of the table row, and
	// the details are the string of the event.
	const UMVVMView* const View = GameUI().GetPopup()->GetContent()->GetExtension<UMVVMView>();
	const UKRErrorDescriptor* const Error = Cast<UKRErrorDescriptor>(View->GetViewModel(TEXT("ErrorDescriptor")));
	ASSERT_TRUE(Error);
	EXPECT_EQ(Error->ErrorCode, TEXT("FindSession"));
	EXPECT_EQ(Error->ErrorDetails, TEXT("No session 12"));
	EXPECT_FALSE(Error->ErrorDescription.IsEmpty());
	Click(TEXT("Confirm"));

	// A row answers exactly its own tags, and only online errors. Without a content class, the popup is queued all the same.
	UDataTable* const Table = ChangeDefaults<UKRUISettings>()->mErrorDescriptorTable.LoadSynchronous();
	FErrorDescriptor* const Row = Table->FindRow<FErrorDescriptor>(TEXT("FindSession"), nullptr);
	// The row belongs to a loaded asset that outlives the test, so the guard writes the old value
	// back at the end of the scope, even when an assertion returns early.
	const TGuardValue<FErrorDescriptor> Restored(*Row, *Row);
	// The row now lists the parent of the tag that is sent. A match by hierarchy would show a
	// popup here, an exact one does not.
	Row->ErrorTags = FGameplayTagContainer(FGameplayTag::RequestGameplayTag(TEXT("Online.Error")));
	EXPECT_FALSE(Dispatch(TEXT("Online.Error.FindSessionFailure"), TEXT("")));
	Row->ErrorTags = FGameplayTagContainer(FGameplayTag::RequestGameplayTag(TEXT("Input.Pause")));
	EXPECT_FALSE(Dispatch(TEXT("Input.Pause"), TEXT("")));
	Row->ErrorTags = FGameplayTagContainer(FGameplayTag::RequestGameplayTag(TEXT("Online.Error")));
	Row->bShowPopup = false;
	EXPECT_FALSE(Dispatch(TEXT("Online.Error"), TEXT("")));
	Row->bShowPopup = true;
	GetMutableDefault<UKRUISettings>()->mDefaultErrorPopupClass = nullptr;
	ASSERT_TRUE(Dispatch(TEXT("Online.Error"), TEXT("")));
	EXPECT_FALSE(GameUI().GetPopup()->GetContent());
}
