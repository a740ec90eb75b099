/*
 * Checks a stick-driven pointer and two widgets loaded from content. The fixture opens a
 * standalone world, adds a local player and keeps the controller in Player, which the tests pass
 * on to the cursor and to CreateWidget. One test feeds analog events into Slate and reads the
 * pointer through a probe; the other moves the focus between text boxes and counts what a dragged
 * widget hears of it.
 */
#include "Buildings.h"
#include "Engine/GameInstance.h"
#include "GamepadKinds.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "UI/KRGamepadCursor.h"
#include "WidgetFixture.h"

class FGamepadWidgets : public FSlateScope, public FBuildingFixture
{
public:
	FGamepadWidgets()
	{
		SetConsoleVariable(TEXT("kr.ForceMouseAndKeyboardDeviceType"), TEXT("0"));
		// Must precede Show, since the class paths it loads start with this root.
		FPackageName::RegisterMountPoint(TEXT("/WidgetTests/"), FPaths::ProjectDir() + TEXT("Tests/UI/Widgets/Content/"));
		FTestWorld& World = Open(FString(), { NM_Standalone });
		FString Error;
		World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
		Player = World.GetPlayer();
	}
	// Slate outlives the test, so a cursor left enabled would reach the next one.
	virtual ~FGamepadWidgets() override { FKRGamepadCursor::DisableAnalogCursor(Player); }

	// "TextForm" becomes /WidgetTests/TextForm.TextForm_C, the class generated for that blueprint.
	template<class T> T* Show(const TCHAR* Name)
	{
		T* const Widget = CreateWidget<T>(Player, LoadClass<T>(nullptr, *FString::Printf(TEXT("/WidgetTests/%s.%s_C"), Name, Name)));
		Widget->AddToViewport();
		return Widget;
	}

	APlayerController* Player = nullptr;
};

/** Sees where the pointer is. */
class FPointerProbe : public IInputProcessor
{
public:
	virtual void Tick(const float DeltaTime, FSlateApplication& SlateApp, TSharedRef<ICursor> Cursor) override { Position = Cursor->GetPosition(); }

	FVector2D Position = FVector2D::ZeroVector;
};

TEST_F(FGamepadWidgets, TheLeftStickMovesThePointerWhileTheCursorIsEnabled)
{
	FSlateApplication& Slate = FSlateApplication::Get();
	for (int32 Round = 1; Round <= 2; ++Round)
	{
		FKRGamepadCursor::EnableAnalogCursor(Player, nullptr);
		// The repeated call must not stack a second cursor: one disabling below has to end it.
		FKRGamepadCursor::EnableAnalogCursor(Player, nullptr);
		EXPECT_EQ(Slate.GetCursorRadius(), 32.f);
		EXPECT_EQ(FKRGamepadCursor::GetInstalled()->GetLocalPlayer(), Player->GetLocalPlayer());
		const TSharedRef<FPointerProbe> Probe = MakeShared<FPointerProbe>();
		Slate.RegisterInputPreProcessor(Probe);
		EXPECT_TRUE(Slate.ProcessAnalogInputEvent(FAnalogInputEvent(EKeys::Gamepad_LeftX, 1.f)));
		EXPECT_TRUE(Slate.ProcessAnalogInputEvent(FAnalogInputEvent(EKeys::Gamepad_LeftY, -0.5f)));
		for (int32 Frame = 0; Frame < 100; ++Frame)
		{
			Slate.TickPreProcessors(0.01f);
		}
		// 100 frames of 0.01 s make one second, so full deflection gives 500 units and -0.5 on Y
		// gives 250 downwards. Round 2 goes on from there to 1000 and 500.
		EXPECT_NEAR(Probe->Position.X, 500.0 * Round, 3.0);
		EXPECT_NEAR(Probe->Position.Y, 250.0 * Round, 3.0);
		Slate.UnregisterInputPreProcessor(Probe);

		FKRGamepadCursor::DisableAnalogCursor(Player);
		EXPECT_EQ(Slate.GetCursorRadius(), 0.f);
		EXPECT_FALSE(Slate.ProcessAnalogInputEvent(FAnalogInputEvent(EKeys::Gamepad_LeftX, 1.f)));
	}
	EXPECT_EQ(FKRGamepadCursor(*Player, 3.f).GetCursorRadius(), 16.f);
}

TEST_F(FGamepadWidgets, ATextBoxSelectsItsTextAndADraggedWidgetFollowsTheFocus)
{
	UTextForm* const Form = Show<UTextForm>(TEXT("TextForm"));
	UCountingDragWidget* const Dragged = Show<UCountingDragWidget>(TEXT("DragWidget"));
	const auto GetSelected = [](const UKREditableText* Text)
	{ return StaticCastSharedPtr<SEditableText>(Text->GetCachedWidget())->GetSelectedText().ToString(); };

	Form->Name->SetKeyboardFocusAndSelectAllText();
	EXPECT_TRUE(Form->Name->HasKeyboardFocus());
	EXPECT_EQ(GetSelected(Form->Name), TEXT("tin"));
	Form->Note->SetKeyboardFocus();
	// One change for Name and one for Note.
	EXPECT_EQ(Dragged->NumChanges, 2);
	Dragged->RemoveFromParent();
	Form->Name->SetKeyboardFocus();
	EXPECT_EQ(Dragged->NumChanges, 2);
}
