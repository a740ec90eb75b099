#pragma once

#include "ContentClass.h"
#include "MenuKinds.h"
#include "SlateFixture.h"
#include "UObject/StrongObjectPtr.h"

/** Plays alone. What widgets tell is in UMenuLog. */
class FMenuFixture : public FWidgetFixture
{
public:
	FMenuFixture() { UMenuLog::Take(); }

	/** Makes a widget that stays for the test. */
	template<class T> T* Make(UClass* Class = T::StaticClass(), FName Name = NAME_None) { return CreateWidget<T>(Player, Class, Name); }

	/** Shows a widget that is no user widget over the game. */
	template<class T> T* ShowPlain()
	{
		UUserWidget* const Frame = Make<UUserWidget>(MakeContentClass(TEXT("Frame"), UUserWidget::StaticClass(), {}));
		T* const Widget = Frame->WidgetTree->ConstructWidget<T>();
		Frame->WidgetTree->RootWidget = Widget;
		Frame->AddToViewport();
		return Widget;
	}

	/** Takes the place of the layout. */
	static void Place(UWidget* Widget, const FVector2f& Position, const FVector2f& Size)
	{
		Widget->TakeWidget()->SetCachedGeometry(FGeometry::MakeRoot(Size, FSlateLayoutTransform(Position)));
	}

	void Click(const TSharedRef<SWidget>& Widget)
	{
		ClickWidget(Widget);
		Advance(0.1);
	}
	void TypeText(const TCHAR* Text)
	{
		TypeCharacters(Text);
		Advance(0.1);
	}

	const TStrongObjectPtr<UMenuLog> Log{ NewObject<UMenuLog>() };
};
