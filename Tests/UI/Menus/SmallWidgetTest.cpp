// Lists, hint bars, the crafting button, the camera sequencer and other small widgets.

#include "Components/BoxComponent.h"
#include "Components/SceneCaptureComponent2D.h"
#include "Components/VerticalBox.h"
#include "EnhancedInputSubsystems.h"
#include "FindActor.h"
#include "InputAction.h"
#include "InputMappingContext.h"
#include "KRBlueprintFunctionLibrary.h"
#include "LogLines.h"
#include "MenuFixture.h"
#include "Player/KRPhotoModeManager.h"
#include "SetValue.h"
#include "Signs/KRSignTypeDescriptor.h"
#include "SKRMinimalLoadingScreen.h"
#include "UI/KRButtonHintFunctionLibrary.h"
#include "UI/KRButtonWidget.h"
#include "UI/KRGenericListModel.h"
#include "UI/KRListView.h"
#include "UI/KRLoadingScreen.h"
#include "UI/KRManufacturingButton.h"
#include "UI/KRMultiplayerVerticalBox.h"
#include "UI/KRPlayerNameTagWidget.h"
#include "UI/KRRenderTargetStage.h"
#include "Widgets/Views/STableViewBase.h"

// Each test builds one small widget, drives it with keys, clicks or direct calls and checks the
// widget or what it told to UMenuLog. The helpers here make key hints and turn lists of them into
// short texts.
class SmallWidgets : public FMenuFixture
{
public:
	static FKRKeyHint Hint(const FKey& Key, const FKey& ComboKey = FKey(), EKRKeyHintVariant Variant = EKRKeyHintVariant::Default)
	{
		return { Key, ComboKey, FText::FromString(Key.ToString()), Variant, FGameplayTag() };
	}
	// Gives the keys alone, in their order; combo keys and variants do not show.
	static FString Describe(const TArray<FKRKeyHint>& Hints)
	{
		FString Text;
		for (const FKRKeyHint& Each : Hints)
		{
			Text += Each.Key.ToString() + TEXT(" ");
		}
		return Text;
	}
};

TEST_F(SmallWidgets, AGenericListShowsEachItemInTheWidgetThatItNames)
{
	UKRGenericListView* const List = ShowPlain<UKRGenericListView>();
	// Items that name no usable class of their own get an entry of this one.
	SetValue<TSubclassOf<UUserWidget>>(List, TEXT("EntryWidgetClass"), UNameEntry::StaticClass());
	const TSharedPtr<SScrollBar> ScrollBar = StaticCastSharedPtr<STableViewBase>(List->GetCachedWidget())->GetScrollBar();
	// Compares addresses: the scroll bar must use the property of the list itself, not an equal
	// copy.
	EXPECT_EQ(ScrollBar->GetRecordedStyle(), &ValueOf<FScrollBarStyle>(List, TEXT("mWidgetBarStyle")));
	TArray<UObject*> Items;
	for (int32 Index = 0; Index < 60; ++Index)
	{
		UKRGenericListItemDescriptor* const Item = NewObject<UKRGenericListItemDescriptor>(List);
		// Item 1 names another entry class, item 2 a class that is no widget, and the others none.
		// All but item 1 have to fall back to UNameEntry.
		Item->mWidgetClass = Index == 1 ? UOtherNameEntry::StaticClass() : Index == 2 ? AActor::StaticClass() : nullptr;
		Items.Add(Item);
	}
	List->SetListItems(Items);
	Advance(0.1);
	const TArray<UUserWidget*> Entries = List->GetDisplayedEntryWidgets();
	ASSERT_GT(Entries.Num(), 3);
	EXPECT_LT(Entries.Num(), 60);
	// UOtherNameEntry derives from UNameEntry, so the class of entry 2 is compared exactly.
	EXPECT_TRUE(Entries[1]->IsA<UOtherNameEntry>() && Entries[2]->GetClass() == UNameEntry::StaticClass());
	EXPECT_EQ(CastChecked<UNameEntry>(List->GetEntryWidgetForItem(Items[2]))->Shown, Items[2]);
	// An item out of view has no entry, and neither has null.
	EXPECT_FALSE(List->GetEntryWidgetForItem(Items[59]) || List->GetEntryWidgetForItem(nullptr));

	// The entries that leave the view show the items that come into it.
	List->BP_ScrollItemIntoView(Items[59]);
	Advance(0.1);
	UUserWidget* const Last = List->GetEntryWidgetForItem(Items[59]);
	ASSERT_TRUE(Last);
	// An entry that is used again must have been told about its new item.
	EXPECT_EQ(CastChecked<UNameEntry>(Last)->Shown, Items[59]);
	EXPECT_TRUE(Last->IsConstructed());
	Click(Last->TakeWidget());
	EXPECT_EQ(List->GetSelectedItem(), Items[59]);
	List->RemoveItem(Items[59]);
	// An item that leaves the list must not stay selected.
	EXPECT_FALSE(List->GetSelectedItem());
}

TEST_F(SmallWidgets, AListEntryTellsItsChangesAndIsFoundThroughItsDescriptor)
{
	UKRGenericListEntryModel* const Entry = NewObject<UKRGenericListEntryModel>(Log.Get());
	for (const TCHAR* const Field : { TEXT("Title"), TEXT("Icon") })
	{
		// Each field gets a delegate of its own that logs the name of the field, so the log shows
		// which one changed and in what order.
		Entry->AddFieldValueChangedDelegate(UE::FieldNotification::FFieldId(Field),
			UMVVMViewModelBase::FFieldValueChangedDelegate::CreateLambda([Field](UObject*, UE::FieldNotification::FFieldId) { UMenuLog::Add(Field); }));
	}
	const FText Title = FText::FromString(TEXT("tin"));
	// No asset is needed, because the entry only compares and keeps the path.
	const TSoftObjectPtr<UTexture2D> Icon(FSoftObjectPath(TEXT("/Game/Tests/NoSuchIcon.NoSuchIcon")));
	Entry->SetTitle(Title);
	Entry->SetTitle(Title);
	Entry->SetIcon(Icon);
	Entry->SetIcon(Icon);
	// Title was set twice with the same FText, and the second call told nothing. This one has
	// equal characters but is another FText, so it tells again.
	Entry->SetTitle(FText::FromString(TEXT("tin")));
	EXPECT_EQ(UMenuLog::Take(), TEXT("Title Icon Title ")) << "An equal text that was made anew counts as a change.";

	using FDescriptor = UKRGenericListItemDescriptor;
	FDescriptor* const Descriptor = NewObject<FDescriptor>(Log.Get());
	// A descriptor without an object is itself what gets cast.
	EXPECT_EQ(FDescriptor::CastGenericListItemDescriptor(Descriptor, FDescriptor::StaticClass()), Descriptor);
	Descriptor->mObject = Entry;
	EXPECT_EQ(FDescriptor::CastGenericListItemDescriptor(Descriptor, Entry->GetClass()), Entry);
	// Once mObject is set, the object takes the place of the descriptor, so asking for the class
	// of the descriptor finds nothing.
	EXPECT_EQ(FDescriptor::CastGenericListItemDescriptor(Descriptor, FDescriptor::StaticClass()), nullptr);
	// An object that is no descriptor is cast directly.
	EXPECT_EQ(FDescriptor::CastGenericListItemDescriptor(Entry, Entry->GetClass()), Entry);
	EXPECT_EQ(FDescriptor::CastGenericListItemDescriptor(nullptr, Entry->GetClass()), nullptr);
}

TEST_F(SmallWidgets, AHintBarShowsTheInnermostHintsUpToAPopup)
{
	UHintingWidget* const Outer = Make<UHintingWidget>();
	UHintingWidget* const Inner = Outer->WidgetTree->ConstructWidget<UHintingWidget>();
	// Inner lies within Outer, so focusing Inner puts both on the focus path.
	Outer->WidgetTree->RootWidget = Inner;
	Outer->Hints = { Hint(EKeys::A), Hint(EKeys::B) };
	Inner->Hints = { Hint(EKeys::A), Hint(EKeys::B, FKey(), EKRKeyHintVariant::LongPress), Hint(EKeys::C) };
	Outer->AddToViewport();

	UKRButtonHintBar* const Bar = Show<UKRButtonHintBar>(MakeContentClass(
		TEXT("LoggingHintBar"), UKRButtonHintBar::StaticClass(), { { TEXT("OnKeyHintsUpdated"), TEXT("/Script/TestMenus.MenuLog:OnHintsUpdated") } }));
	Inner->SetKeyboardFocus();
	EXPECT_EQ(UMenuLog::Take(), TEXT("")) << "The bar waits for the next tick.";
	Advance(0.1);
	// The three hints of Inner come first. The A of Outer is dropped because Inner has the same
	// one; its B stays, because the B of Inner is a long press and so another hint.
	EXPECT_EQ(Describe(Bar->mCurrentKeyHints), TEXT("A B C B "));
	// A popup ends the search outwards, which leaves the three hints of Inner.
	Inner->SetPopup(true);
	UMenuLog::Take();
	UKRBlueprintFunctionLibrary::NotifyKeyHintsChanged(Bar);
	// An explicit notice updates the bar at once, without a tick.
	EXPECT_EQ(UMenuLog::Take(), TEXT("3 "));

	TArray<FKRKeyHintGroup> Groups;
	const TArray<FKRKeyHint> Hints = { Hint(EKeys::A, EKeys::X), Hint(EKeys::B), Hint(EKeys::C, EKeys::X) };
	UKRButtonHintFunctionLibrary::GroupAndSortKeyHints(Hints, Groups);
	// The second call adds to the groups that are there and does not empty them, so each key
	// appears twice below.
	UKRButtonHintFunctionLibrary::GroupAndSortKeyHints(Hints, Groups);
	ASSERT_EQ(Groups.Num(), 2);
	// Hints with the same combo key share a group: A and C go with X, and B, which has none,
	// stands apart.
	EXPECT_EQ(Describe(Groups[0].KeyHints), TEXT("A C A C "));
	EXPECT_EQ(Describe(Groups[1].KeyHints), TEXT("B B "));
}

TEST_F(SmallWidgets, AHintBarFollowsTheMappingsOfAController)
{
	UInputAction* const Jump = LoadObject<UInputAction>(nullptr, TEXT("/Game/Input/Actions.IA_Jump"));
	ASSERT_TRUE(Jump);
	FKRButtonHintDescription ForAction, ForKey;
	ForAction.InputAction = Jump;
	ForKey.Key = EKeys::Q;
	FLogLines Lines(TEXT("LogGame"));
	UKRButtonHintBar* const Bar = Make<UKRButtonHintBar>();
	Bar->mMode = EKRButtonHintBarMode::EnhancedInput;
	Bar->AddToViewport();
	// Nothing in this test has mapped the action yet. The bar has to pick up the mapping that is
	// added further down without another call.
	Bar->UpdateButtonHints({ ForAction, ForKey });

	auto& Input = *Player->GetLocalPlayer()->GetSubsystem<UEnhancedInputLocalPlayerSubsystem>();
	UInputMappingContext* const Context = NewObject<UInputMappingContext>();
	Context->MapKey(Jump, EKeys::J);
	Context->MapKey(Jump, EKeys::Gamepad_FaceButton_Top);
	// The high priority puts this context ahead of those that the game may have added itself.
	Input.AddMappingContext(Context, 1000);
	// Enhanced Input rebuilds its mappings in a later tick, not within AddMappingContext.
	Advance(0.2);
	// Of the two keys for the action, the bar shows the one of the controller. A hint given by key
	// is shown as it is, here Q.
	EXPECT_EQ(Describe(Bar->mCurrentKeyHints), TEXT("Gamepad_FaceButton_Top Q "));
}

TEST_F(SmallWidgets, AButtonWidgetPassesTheFocusOnToItsButton)
{
	UKRButtonWidget* const Widget = Make<UKRButtonWidget>();
	Widget->SetIsFocusable(true);
	UButton* const Button = Widget->WidgetTree->ConstructWidget<UButton>();
	Widget->WidgetTree->RootWidget = Button;
	Widget->AddToViewport();
	Widget->SetKeyboardFocus();
	// Without a button to pass it to, the widget keeps the focus.
	EXPECT_TRUE(Widget->HasKeyboardFocus());
	// Takes the focus away, so that the next call gives it anew and not to a widget that already
	// has it.
	Slate().ClearKeyboardFocus();
	Widget->SetButton(Button);
	Widget->SetKeyboardFocus();
	EXPECT_TRUE(Button->HasKeyboardFocus());
}

TEST_F(SmallWidgets, TheCraftingButtonFiresWhileItIsHeld)
{
	UKRManufacturingButton* const Crafting = Make<UKRManufacturingButton>();
	UButton* const Button = Crafting->WidgetTree->ConstructWidget<UButton>();
	Crafting->WidgetTree->RootWidget = Button;
	Crafting->SetButton(Button);
	Crafting->OnManufacturePressed.AddDynamic(Log.Get(), &UMenuLog::OnManufactured);
	Crafting->AddToViewport();
	Advance(0.3, 0.05f);
	EXPECT_EQ(UMenuLog::Take(), TEXT("")) << "Nobody holds the button.";

	Crafting->SetHoldTime(0.24f);
	Slate().GetCursorUser()->SetWidgetUnderCursor(Button->GetCachedWidget());
	Slate().ProcessMouseButtonDownEvent(FPointerEvent(EKeys::LeftMouseButton));
	// With steps of 0.05 seconds, a hold time of 0.24 is reached at about 0.25 and again at about
	// 0.5. A third time needs at least 0.72, so 0.7 seconds give two events.
	Advance(0.7, 0.05f);
	EXPECT_EQ(UMenuLog::Take(), TEXT("0.24 0.24 "));
	// The cursor leaves before the mouse button goes up, so the release does not reach the button
	// by way of the cursor. Holding has to end all the same.
	Slate().GetCursorUser()->SetWidgetUnderCursor(nullptr);
	Slate().ProcessMouseButtonUpEvent(FPointerEvent(EKeys::LeftMouseButton));
	// Long enough for two more events if the button still counted as held.
	Advance(0.7, 0.05f);
	EXPECT_EQ(UMenuLog::Take(), TEXT("")) << "It was released beside the button.";
}

TEST_F(SmallWidgets, AMultiplayerListIsSortedInPlace)
{
	UKRMultiplayerVerticalBox* const Box = ShowPlain<UKRMultiplayerVerticalBox>();
	const auto Add = [this, Box](const TCHAR* Title, bool bIsOnline, bool bIsPlaying)
	{
		// The title also becomes the object name, which is what the test reads back from the box.
		UKRWidgetMultiplayer* const Entry = Make<UKRWidgetMultiplayer>(UKRWidgetMultiplayer::StaticClass(), Title);
		Entry->mTitle = Title;
		Entry->mIsOnline = bIsOnline;
		Entry->mIsPlayingBrassmeadows = bIsPlaying;
		Box->AddChild(Entry);
	};
	Add(TEXT("gamma"), true, false);
	Box->AddChild(NewObject<UTextBlock>(Box, TEXT("Line")));
	Add(TEXT("beta"), true, false);
	Add(TEXT("delta"), false, false);
	Add(TEXT("zeta"), false, true);
	Add(TEXT("Alpha"), true, false);
	Box->AddChild(NewObject<UTextBlock>(Box, TEXT("Footer")));
	Box->Sort();

	FString Names;
	for (const UWidget* Child : Box->GetAllChildren())
	{
		// Sorting has to move the Slate children along with the slots; otherwise the box would
		// show another order than it reports.
		EXPECT_EQ(Child->GetCachedWidget(), Box->GetCachedWidget()->GetChildWidgets()[Box->GetChildIndex(Child)]);
		// Each slot must still point to the widget that points to it.
		EXPECT_EQ(Child->Slot->Content, Child);
		Names += Child->GetName() + TEXT(" ");
	}
	// The player in the game comes first although marked offline, then those online by title, then
	// the offline one. Widgets that are no entries go to the end and keep their order.
	EXPECT_EQ(Names, TEXT("zeta Alpha beta gamma delta Line Footer "));
}

TEST_F(SmallWidgets, TheSequencerMovesItsCursorAndAddsKeysWithTheKeyboard)
{
	AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get(World.Get());
	// Frame 4 is as far as the cursor can go.
	Manager->SetCurrentSequenceEnd(4);
	UKRSequencerWidget* const Sequencer = Show<UKRSequencerWidget>(MakeContentClass(TEXT("LoggingSequencer"), UKRSequencerWidget::StaticClass(),
		{ { TEXT("OnCursorMoved"), TEXT("/Script/TestMenus.MenuLog:OnCursorMoved") },
			{ TEXT("OnSequencerUpdated"), TEXT("/Script/TestMenus.MenuLog:OnSequencerUpdated") } }));
	Type(TEXT("+Right 0.1 ~Right 0.1 ~Right 0.1 -Right 0.1 +H 0.1 -H 0.1 +Right 0.1 ~Right 0.1 -Right 0.1 +Left 0.1 -Left 0.1 +J 0.1 -J 0.1"));
	// One press and two repeats lead to frame 3, where H adds keys. The next press reaches 4; its
	// repeat stays at 4 but is still told. Left goes back to 3, and J adds keys there.
	EXPECT_EQ(UMenuLog::Take(), TEXT("1 2 3 keys 4 4 3 keys "));
	const FKRSequence Sequence = Manager->GetCurrentSequence();
	EXPECT_EQ(Sequence.LocationTrack.Sections.Num(), 1);
	EXPECT_EQ(Sequence.FOVTrack.Sections.Num(), 1);

	Sequencer->SetCurrentFrameTime(FFrameTime(1, 0.5f));
	Sequencer->MoveCursorForward();
	// A step is one whole frame and keeps the fraction: 1.5 becomes 2.5.
	EXPECT_EQ(Sequencer->GetCurrentFrameTime(), FFrameTime(2, 0.5f));
	const bool bCursorWasShown = Player->ShouldShowMouseCursor();
	Sequencer->ToggleMouseControl();
	EXPECT_NE(Player->ShouldShowMouseCursor(), bCursorWasShown);
	// The look input is ignored exactly while the cursor is shown. Comparing with the state before
	// the toggle spares the test an assumption about how the player starts.
	EXPECT_EQ(Player->IsLookInputIgnored(), !bCursorWasShown);
	// Puts cursor and look input back before the sequencer is closed.
	Sequencer->ToggleMouseControl();

	Sequencer->RemoveFromParent();
	// Drops what the steps above have told, so that only the keys after closing count.
	UMenuLog::Take();
	Type(TEXT("+Right 0.1 -Right 0.1"));
	EXPECT_EQ(UMenuLog::Take(), TEXT("")) << "A closed sequencer takes no keys.";
}

TEST_F(SmallWidgets, ANameTagIsHiddenWithTheHUD)
{
	UKRPlayerNameTagWidget* const Tag = Show<UKRPlayerNameTagWidget>();
	AKRHUD* const HUD = Player->GetHUD<AKRHUD>();
	HUD->SetHiddenHUDMode(true);
	EXPECT_EQ(Tag->GetVisibility(), ESlateVisibility::Hidden);
	// A new tag must ask for the current state, as it has missed the change.
	EXPECT_EQ(Show<UKRPlayerNameTagWidget>()->GetVisibility(), ESlateVisibility::Hidden) << "It came while the HUD was hidden.";
	HUD->SetHiddenHUDMode(false);
	EXPECT_EQ(Tag->GetVisibility(), ESlateVisibility::Visible);
}

TEST_F(SmallWidgets, ASignEditorOffersTheLayoutsOfItsSign)
{
	USignEditor* const Editor = Make<USignEditor>();
	TArray<TSoftClassPtr<UUserWidget>> Layouts = { UNameEntry::StaticClass() };
	Editor->GetAvailablePrefabLayouts(Layouts);
	// Without a sign, the list that was passed in stays as it was.
	EXPECT_EQ(Layouts.Num(), 1);
	AActor* const Sign = World->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Game/Signs/Build_NoticeBoard.Build_NoticeBoard_C")));
	Editor->SetSign(Sign);
	Editor->GetAvailablePrefabLayouts(Layouts);
	ASSERT_FALSE(Layouts.IsEmpty());
	// With a sign, the old content is replaced and not added to.
	EXPECT_NE(Layouts[0].Get(), UNameEntry::StaticClass());
}

TEST_F(SmallWidgets, ALoadingScreenKeepsItsStatusText)
{
	UKRLoadingScreen* const Screen = NewObject<UKRLoadingScreen>(Make<UUserWidget>(MakeContentClass(TEXT("Frame"), UUserWidget::StaticClass(), {})));
	// No Slate widget exists yet, so the screen has to remember the text until TakeWidget builds
	// one.
	Screen->SetStatusText(FText::FromString(TEXT("before")));
	const TSharedRef<SWidget> Widget = Screen->TakeWidget();
	EXPECT_EQ(StaticCastSharedRef<SKRMinimalLoadingScreen>(Widget)->GetText().ToString(), TEXT("before"));
	// Now the text must reach the widget that has already been built.
	Screen->SetStatusText(FText::FromString(TEXT("after")));
	EXPECT_EQ(StaticCastSharedRef<SKRMinimalLoadingScreen>(Widget)->GetText().ToString(), TEXT("after"));
}

TEST_F(SmallWidgets, AStagePointsItsCameraAndResizesItsPicture)
{
	// Spawning is deferred because the property has to be set before the stage starts up and makes
	// its picture.
	AKRRenderTargetStage* const Stage = World->SpawnActorDeferred<AKRRenderTargetStage>(AKRRenderTargetStage::StaticClass(), FTransform::Identity);
	SetValue<bool>(Stage, TEXT("mDynamicRenderTarget"), true);
	Stage->FinishSpawning(FTransform::Identity);
	const auto* const Camera = Stage->FindComponentByClass<USceneCaptureComponent2D>();
	UTextureRenderTarget2D* const Picture = Stage->GetRenderTarget();
	ASSERT_TRUE(Picture);
	EXPECT_TRUE(Picture->SizeX == 512 && Picture->GetFormat() == PF_B8G8R8A8 && Picture->ClearColor == FLinearColor::Transparent);
	Stage->SetRenderTargetSizeAndFormat(512, 512, PF_B8G8R8A8);
	// Asking for the size and format that the picture already has must not initialize it again.
	EXPECT_EQ(Picture->NumRecordedInits, 1);
	// A change of one side alone is enough for a new size.
	Stage->SetRenderTargetSizeAndFormat(64, 512, PF_B8G8R8A8);
	EXPECT_EQ(Picture->SizeX, 64);

	Stage->SetPreviewDistance(300.f);
	// The place keeps the distance: the root of 224.2² + 199.3² is about 300.
	EXPECT_TRUE(Camera->GetRelativeLocation().Equals(FVector(224.2, 0, 199.3), 0.1));
	FItemView View;
	View.FocalOffset = FVector(0, 0, 50);
	Stage->SetView(View);
	const FVector ToFocus = View.FocalOffset - Camera->GetRelativeLocation();
	// The camera looks straight at the focal point from 200 units away; the view has replaced the
	// 300 set before. At a pitch of -35 degrees it stands 200 * sin(35°), about 115, above that
	// point.
	EXPECT_TRUE(ToFocus.Equals(Camera->GetRelativeRotation().Vector() * 200.0, 0.1));
	EXPECT_NEAR(Camera->GetRelativeRotation().Pitch, -35.0, 0.01);

	UBoxComponent* const Content = NewObject<UBoxComponent>(Stage);
	Content->SetupAttachment(Stage->GetStage());
	Content->RegisterComponent();
	Stage->UpdateRenderedComponents();
	// The second call must not list the same component twice.
	Stage->UpdateRenderedComponents();
	EXPECT_EQ(Camera->ShowOnlyComponents.Num(), 1);
	Stage->CaptureOnce();
	EXPECT_EQ(Camera->NumRecordedCaptures, 1);

	// A stage without a picture has nothing to resize.
	World->SpawnActor<AKRRenderTargetStage>()->SetRenderTargetSizeAndFormat(8, 8, PF_G8);
}
