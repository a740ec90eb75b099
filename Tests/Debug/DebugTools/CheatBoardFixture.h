#pragma once

#include "AssetRegistry/IAssetRegistry.h"
#include "Builders.h"
#include "CheatTypes.h"
#include "Debug/KRCheatBoardWidget.h"
#include "Debug/KRCheatManager.h"
#include "Engine/GameInstance.h"
#include "Engine/GameViewportClient.h"
#include "Input/Events.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "SlateFixture.h"
#include "Widgets/Input/SEditableTextBox.h"
#include "Widgets/SViewport.h"
#include "Widgets/Text/STextBlock.h"

/** Ada plays at a client and has cheats. She uses the cheat board with her keyboard, and reads what it shows. */
class FCheatBoardFixture : public FSlateScope, public FBuildingFixture
{
public:
	static void SetUpTestSuite()
	{
		FPackageName::RegisterMountPoint(TEXT("/DebugTests/"), FPaths::ProjectDir() + TEXT("Tests/Debug/DebugTools/Content/"));
		IAssetRegistry::GetChecked().ScanPathsSynchronous({ TEXT("/DebugTests/") }, true);
	}

	FCheatBoardFixture()
	{
		ForgetAll();
		AKRPlayerController* const OnServer = Cast<AKRPlayerController>(Ada.ServerCharacter->GetController());
		OnServer->AddCheats(true);
		AdvanceUntil([this] { return Player().GetReplicatedCheatManager() != nullptr; }, 5.0);
	}
	virtual ~FCheatBoardFixture() override
	{
		SKRCheatBoardWidget::GetCheatObjects.Clear();
		ForgetAll();
	}

	AKRPlayerController& Player() const { return *CastChecked<AKRPlayerController>(Ada.World.GetPlayer()); }

	/** Empties the memory of the cheat board, also in the configuration. */
	static void ForgetAll()
	{
		UKRCheatManager* const Defaults = GetMutableDefault<UKRCheatManager>();
		Defaults->mLastRememberedFunctionSelections.Empty();
		Defaults->mCheatBoardLastFilterValue = FCheatBoardParamSelectionData();
		Defaults->SaveConfig();
	}

	/** Does what a restart of the program does to the memory of the board. */
	static void Restart()
	{
		UKRCheatManager* const Defaults = GetMutableDefault<UKRCheatManager>();
		Defaults->mLastRememberedFunctionSelections.Empty();
		Defaults->mCheatBoardLastFilterValue = FCheatBoardParamSelectionData();
		Defaults->LoadConfig();
	}

	/** Adds an object whose cheats the board lists. */
	UTestCheats* AddTestCheats()
	{
		UTestCheats* const Cheats = NewObject<UTestCheats>(Player().GetReplicatedCheatManager());
		Player().GetReplicatedCheatManager()->AddCheatManagerExtension(Cheats);
		return Cheats;
	}

	/** Opens the board, or closes it. */
	void Toggle()
	{
		Player().ToggleCheatBoard();
		Advance(0.1);
	}

	void Press(const FKey& Key, bool bAlt = false)
	{
		const FModifierKeysState Modifiers(false, false, false, false, bAlt, false, false, false, false);
		FSlateApplication::Get().ProcessKeyDownEvent(FKeyEvent(Key, Modifiers));
		FSlateApplication::Get().ProcessKeyUpEvent(FKeyEvent(Key, Modifiers));
		Advance(0.1);
	}
	/** Types a text where the focus is, and presses Enter. */
	void Enter(const TCHAR* Text)
	{
		Type(Text);
		Press(EKeys::Enter);
	}
	void Type(const TCHAR* Text)
	{
		TypeCharacters(Text);
		Advance(0.1);
	}

	/** Replaces the text of the filter box. */
	void Search(const TCHAR* Text)
	{
		FilterBox()->SetText(FText::FromString(Text));
		Advance(0.1);
	}
	/** Opens the board and begins with the cheat that the search finds first. */
	void Begin(const TCHAR* Text)
	{
		if (!Board())
		{
			Toggle();
		}
		else if (ReadTitle() != TEXT("Cheat Board"))
		{
			Press(EKeys::Escape);
		}
		Search(Text);
		Press(EKeys::Enter);
		Press(EKeys::Enter);
	}
	/** Presses the left mouse button over a widget. */
	void Click(const TSharedRef<SWidget>& Widget)
	{
		ClickWidget(Widget);
		Slate().GetCursorUser()->SetWidgetUnderCursor(nullptr);
		Advance(0.1);
	}

	/** Returns the widgets of a type that are visible below the widget, in the order in which they are read. */
	static TArray<TSharedRef<SWidget>> FindAll(const TSharedRef<SWidget>& Widget, const TCHAR* Type)
	{
		TArray<TSharedRef<SWidget>> Found;
		if (Widget->GetVisibility().IsVisible())
		{
			if (Widget->GetTypeAsString() == Type)
			{
				Found.Add(Widget);
			}
			for (const TSharedRef<SWidget>& Child : Widget->GetChildWidgets())
			{
				Found.Append(FindAll(Child, Type));
			}
		}
		return Found;
	}

	/** Returns null unless the board is open. */
	TSharedPtr<SKRCheatBoardWidget> Board() const
	{
		const UGameViewportClient* const Viewport = Ada.World.GetGameInstance()->GetGameViewportClient();
		const TArray<TSharedRef<SWidget>> Found = FindAll(Viewport->GetGameViewportWidget().ToSharedRef(), TEXT("SKRCheatBoardWidget"));
		return Found.IsEmpty() ? nullptr : StaticCastSharedRef<SKRCheatBoardWidget>(Found[0]).ToSharedPtr();
	}
	TSharedRef<SCheatTreeView> Tree() const { return StaticCastSharedRef<SCheatTreeView>(FindAll(Board().ToSharedRef(), TEXT("SCheatTreeView"))[0]); }

	/** Returns the texts below a widget, separated by "|". */
	static FString Read(const TSharedRef<SWidget>& Widget)
	{
		TArray<FString> Texts;
		for (const TSharedRef<SWidget>& Each : FindAll(Widget, TEXT("STextBlock")))
		{
			Texts.Add(StaticCastSharedRef<STextBlock>(Each)->GetText().ToString());
		}
		return FString::Join(Texts, TEXT("|"));
	}
	FString ReadTitle() const { return StaticCastSharedRef<STextBlock>(FindAll(Board().ToSharedRef(), TEXT("STextBlock"))[0])->GetText().ToString(); }
	/** Returns the rows of the list, each in a line of its own. */
	FString ReadList() const
	{
		const TSharedRef<SCheatTreeView> List = Tree();
		List->SetNumRowsInView(1000);
		List->Tick(FGeometry(), 0.0, 0.f);
		FString Text;
		for (const TSharedRef<SWidget>& Row : List->GetChildWidgets())
		{
			Text += Read(Row) + TEXT("\n");
		}
		return Text;
	}
	FString ReadSelected() const
	{
		const TArray<TSharedPtr<FCheatMenuElement>> Selected = Tree()->GetSelectedItems();
		return Selected.IsEmpty() ? FString() : Selected[0]->Name;
	}
	/** Returns the first box that the player can type into. */
	TSharedRef<SEditableTextBox> FilterBox() const
	{
		return StaticCastSharedRef<SEditableTextBox>(FindAll(Board().ToSharedRef(), TEXT("SEditableTextBox"))[0]);
	}
	FString ReadBox() const { return FilterBox()->GetText().ToString(); }

	FTestWorld& Server = Open();
	FTestBuilder Ada{ *this, Server, OpenClient(Server, TEXT("?Name=Ada")), FVector::ZeroVector };
};
