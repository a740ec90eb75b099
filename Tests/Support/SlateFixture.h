#pragma once

#include "Blueprint/WidgetTree.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "Framework/Application/SlateApplication.h"
#include "LocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "WorldFixture.h"

/** Gives the process a user interface. It is the first base of a fixture, and so outlives the fixture's worlds. */
struct FSlateScope
{
	FSlateScope() { FSlateApplication::Create(); }
	~FSlateScope() { FSlateApplication::Shutdown(); }

	static FSlateApplication& Slate() { return FSlateApplication::Get(); }
	static TSharedPtr<SWidget> Focused() { return Slate().GetKeyboardFocusedWidget(); }

	/** Types a text where the focus is. */
	static void TypeCharacters(const TCHAR* Text)
	{
		for (; *Text; ++Text)
		{
			Slate().ProcessKeyCharEvent(FCharacterEvent(*Text));
		}
	}
	/** Clicks a widget with the left mouse button. */
	static void ClickWidget(const TSharedRef<SWidget>& Widget)
	{
		Slate().GetCursorUser()->SetWidgetUnderCursor(Widget);
		Slate().ProcessMouseButtonDownEvent(FPointerEvent(EKeys::LeftMouseButton));
		Slate().ProcessMouseButtonUpEvent(FPointerEvent(EKeys::LeftMouseButton));
	}
};

/** Types keys as a keyboard does: "+E" presses, "~E" repeats and "-E" releases a key, and a number lets seconds pass. */
inline void TypeKeys(FWorldFixture& Fixture, const FString& Script)
{
	TArray<FString> Steps;
	Script.ParseIntoArrayWS(Steps);
	for (const FString& Step : Steps)
	{
		const FKey Key(*Step.Mid(1));
		switch (Step[0])
		{
		case '+': FSlateScope::Slate().ProcessKeyDownEvent(FKeyEvent(Key)); break;
		case '~': FSlateScope::Slate().ProcessKeyDownEvent(FKeyEvent(Key, FModifierKeysState(), 0, true)); break;
		case '-': FSlateScope::Slate().ProcessKeyUpEvent(FKeyEvent(Key)); break;
		default: Fixture.Advance(FCString::Atod(*Step)); break;
		}
	}
}

/** Plays alone, with the sample game's user interface. */
class FWidgetFixture : public FSlateScope, public FWorldFixture
{
public:
	FWidgetFixture()
		: World(OpenWorld(TEXT("/Game/Maps/Start?sessionName=Alone"), { NM_Standalone }))
	{
		Player = CastChecked<AKRPlayerController>(AddLocalPlayer(World));
		Advance(0.2);
	}

	void Type(const TCHAR* Script) { TypeKeys(*this, Script); }

	UKRGameUI& GameUI() const { return *Player->GetHUD<AKRHUD>()->GetGameUI(); }

	/** Makes a widget and shows it over the game. */
	template<class T> T* Show(UClass* Class = T::StaticClass())
	{
		T* const Widget = CreateWidget<T>(Player, Class);
		Widget->AddToViewport();
		return Widget;
	}

	FTestWorld& World;
	AKRPlayerController* Player = nullptr;
};
