/*
 * Connects a game instance to its Slate window. Init nests a viewport widget in a window and puts
 * a scene viewport behind it, which reports back to this client; DetachViewportClient takes the
 * chain apart again. Keys go from here to the controller of the matching local player. Widgets
 * laid over the game are children of the viewport widget, and ZOrders runs parallel to that child
 * list, so the two must change together.
 */
#include "Engine/GameViewportClient.h"

#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerInput.h"
#include "Misc/Parse.h"
#include "Slate/SceneViewport.h"
#include "Widgets/SViewport.h"
#include "Widgets/SWindow.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameViewportClient)

void UGameViewportClient::Init(FWorldContext& WorldContext, UGameInstance* OwningGameInstance, bool bCreateNewAudioDevice)
{
	GameInstance = OwningGameInstance;
	Window = MakeShared<SWindow>();
	Window->SetTypeName(TEXT("SWindow"));
	ViewportWidget = MakeShared<SViewport>();
	ViewportWidget->SetTypeName(TEXT("SViewport"));
	Window->SetContent(ViewportWidget.ToSharedRef());
	SceneViewport = MakeShared<FSceneViewport>(this, ViewportWidget.ToSharedRef());
	ViewportWidget->SetViewportInterface(SceneViewport.ToSharedRef());
	// A plain pointer into the object that SceneViewport owns, so it is cleared before that object
	// is released.
	Viewport = SceneViewport.Get();

	// Focus is taken only when no widget has it, so an open text field, for example, keeps its
	// input.
	if (FSlateApplication::IsInitialized() && !FSlateApplication::Get().GetKeyboardFocusedWidget())
	{
		FSlateApplication::Get().SetKeyboardFocus(ViewportWidget);
	}
}

void UGameViewportClient::DetachViewportClient()
{
	Viewport = nullptr;
	if (SceneViewport)
	{
		// Somebody else may still share the scene viewport after the reset below, so its way back
		// to this client is cut.
		SceneViewport->SetViewportClient(nullptr);
	}
	// Has to run before ViewportWidget is reset, because the widgets are found and removed through
	// it.
	RemoveAllViewportWidgets();
	SceneViewport.Reset();
	ViewportWidget.Reset();
	Window.Reset();
}

void UGameViewportClient::BeginDestroy()
{
	DetachViewportClient();
	Super::BeginDestroy();
}

UWorld* UGameViewportClient::GetWorld() const { return GameInstance ? GameInstance->GetWorld() : nullptr; }

void UGameViewportClient::TickWidgets(float DeltaTime)
{
	Time += DeltaTime;
	// The local pointer keeps the window alive for the whole tick, even if a widget detaches the
	// viewport meanwhile.
	if (const TSharedPtr<SWindow> Ticked = Window)
	{
		Ticked->TickTree(Time, DeltaTime);
	}
}

bool UGameViewportClient::InputKey(const FInputKeyEventArgs& EventArgs)
{
	const ULocalPlayer* const Player = GEngine->GetLocalPlayerFromControllerId(GetWorld(), EventArgs.ControllerId);
	APlayerController* const Controller = Player ? Player->PlayerController : nullptr;
	if (IgnoreInput() || !Controller || !Controller->InputKey({ EventArgs.Key, EventArgs.Event, FVector(EventArgs.AmountDepressed, 0.0, 0.0) }))
	{
		return false;
	}
	// A press counts as handled only if an action is bound to the key. Other events, such as a
	// release, count as soon as the controller accepts them.
	return EventArgs.Event != IE_Pressed || Controller->PlayerInput->IsKeyHandledByAction(EventArgs.Key);
}

void UGameViewportClient::LostFocus(FViewport* InViewport)
{
	if (!GetWorld() || GetWorld()->bIsTearingDown)
	{
		return;
	}
	for (FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		// On a server the list also has the controllers of remote players, whose keys are not
		// affected by this window. A local key held down now would otherwise seem held for good,
		// as its release goes elsewhere.
		if (APlayerController* const Controller = It->Get(); Controller && Controller->GetLocalPlayer())
		{
			Controller->FlushPressedKeys();
		}
	}
}

bool UGameViewportClient::Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar)
{
	// A recognised command still counts as unhandled if the handler returns false.
	return (FParse::Command(&Cmd, TEXT("FULLSCREEN")) || FParse::Command(&Cmd, TEXT("TOGGLE_FULLSCREEN"))) && HandleToggleFullscreenCommand();
}

void UGameViewportClient::AddViewportWidgetContent(TSharedRef<SWidget> ViewportContent, const int32 ZOrder)
{
	if (!ViewportWidget)
	{
		return;
	}
	// A widget that is already shown moves to its new order instead of appearing twice.
	RemoveViewportWidgetContent(ViewportContent);
	int32 Index = ZOrders.Num();
	// Walks down past the higher orders, so a widget lands after those of equal order. With orders
	// 0, 5, 5, 10 and a new 5, the index goes from 4 to 3.
	while (Index > 0 && ZOrders[Index - 1] > ZOrder)
	{
		--Index;
	}
	ZOrders.Insert(ZOrder, Index);
	ViewportWidget->AddChildWidget(ViewportContent, Index);
}

void UGameViewportClient::RemoveViewportWidgetContent(TSharedRef<SWidget> ViewportContent)
{
	// Without a viewport widget, or for a widget that is not a child, nothing happens.
	const int32 Index = ViewportWidget ? ViewportWidget->GetChildWidgets().Find(ViewportContent) : INDEX_NONE;
	if (Index != INDEX_NONE)
	{
		ZOrders.RemoveAt(Index);
		ViewportWidget->RemoveChildWidget(ViewportContent);
	}
}

void UGameViewportClient::RemoveWidgetsOfWorld()
{
	// Loops over a copy, because each removal changes the child list itself.
	for (const TSharedRef<SWidget>& Widget : ViewportWidget ? TArray<TSharedRef<SWidget>>(ViewportWidget->GetChildWidgets()) : TArray<TSharedRef<SWidget>>())
	{
		if (!Widget->OutlivesWorld())
		{
			RemoveViewportWidgetContent(Widget);
		}
	}
}

void UGameViewportClient::RemoveAllViewportWidgets()
{
	while (ViewportWidget && !ViewportWidget->GetChildWidgets().IsEmpty())
	{
		// Going through this method empties ZOrders along with the children, and each pass takes
		// one away, so the loop ends.
		RemoveViewportWidgetContent(ViewportWidget->GetChildWidgets().Last());
	}
}
