/*
 * Creates user widgets, fills their widget trees from the construction nodes of their classes, and
 * puts them on the screen. CreateUserWidget picks the outer and the player and then calls
 * Initialize, which makes the child objects but no Slate widgets. Those come with the first
 * TakeWidget, for example from AddToViewport, which runs RebuildWidget and then the construct
 * events. Input actions go through one input component, made at the first request and taken off
 * the player's stack in NativeDestruct.
 */
#include "Blueprint/UserWidget.h"

#include "Blueprint/WidgetTree.h"
#include "Components/InputComponent.h"
#include "Components/PanelWidget.h"
#include "Engine/GameInstance.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "Extensions/UserWidgetExtension.h"
#include "GameFramework/InputSettings.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Slate/SObjectWidget.h"
#include "UObject/ContentClass.h"
#include "UObject/UnrealType.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(UserWidget)

DEFINE_LOG_CATEGORY_STATIC(LogUMG, Log, All);

// ---------------------------------------------------------------------------------------------------------------------
// Creation

UUserWidget* CreateWidgetHelpers::CreateUserWidget(UObject* OwningObject, UClass* UserWidgetClass, FName WidgetName)
{
	// An abstract class cannot be instantiated, so it is turned away before NewObject.
	if (!OwningObject || !UserWidgetClass || UserWidgetClass->HasAnyClassFlags(CLASS_Abstract))
	{
		return nullptr;
	}
	APlayerController* const Controller = Cast<APlayerController>(OwningObject);
	UWidget* const OwningWidget = Cast<UWidget>(OwningObject);
	UWorld* const World = OwningObject->GetWorld();
	if (!World || World->GetNetMode() == NM_DedicatedServer || (Controller && !Controller->IsLocalController()))
	{
		// Only a remote controller is logged. A missing world or a dedicated server gives null
		// without a message.
		UE_CLOG(Controller && !Controller->IsLocalController(), LogUMG, Error, TEXT("%s belongs to another machine, and gets no widget here"),
			*Controller->GetName());
		return nullptr;
	}

	UGameInstance* const GameInstance = World->GetGameInstance();
	ULocalPlayer* const FirstPlayer = GameInstance ? GameInstance->GetLocalPlayerByIndex(0) : nullptr;
	// Only a widget becomes the outer itself. For a controller or a world, the game instance is
	// the outer if there is one, so the new widget does not sit inside an object of the level.
	UObject* const Outer = OwningWidget || !GameInstance ? OwningObject : GameInstance;
	// NewObject with a name that is taken in Outer would construct the new object over the old
	// one.
	if (UObject* const Old = WidgetName.IsNone() ? nullptr : StaticFindObjectFast(UUserWidget::StaticClass(), Outer, WidgetName))
	{
		// A widget that was closed keeps its name until it is collected, so it is renamed.
		Old->Rename(*MakeUniqueObjectName(Outer, Old->GetClass()).ToString());
	}
	UUserWidget* const Widget = NewObject<UUserWidget>(Outer, UserWidgetClass, WidgetName, RF_Transient);
	// The player must be set before Initialize, because NativeOnInitialized may already ask for
	// it. A controller's player comes first, then that of the owning widget, then the first local
	// player.
	Widget->SetOwningLocalPlayer(Controller ? Controller->GetLocalPlayer() : OwningWidget ? OwningWidget->GetOwningLocalPlayer() : FirstPlayer);
	Widget->Initialize();
	return Widget;
}

bool UUserWidget::Initialize()
{
	if (bIsInitialized || IsTemplate())
	{
		return false;
	}
	// Set before the tree is made, so a call to Initialize from inside this one returns false and
	// makes nothing twice.
	bIsInitialized = true;
	// A user widget inside another is made by the widget tree and not by CreateUserWidget, so
	// nobody has given it a player. It takes that of the user widget around it.
	if (const UUserWidget* const Owner = GetTypedOuter<UUserWidget>(); Owner && !OwningLocalPlayer.IsValid())
	{
		OwningLocalPlayer = Owner->OwningLocalPlayer;
	}
	if (!WidgetTree)
	{
		WidgetTree = NewObject<UWidgetTree>(this, NAME_None, RF_Transient);
	}
	MakeWidgetsOfClass(GetClass());
	NativeOnInitialized();
	return true;
}

void UUserWidget::MakeWidgetsOfClass(const UClass* Class)
{
	const UContentClass* const ContentClass = Cast<UContentClass>(Class);
	if (!ContentClass)
	{
		return;
	}
	// Base classes go first, so a node can name a panel from a base class as its parent. The
	// recursion ends at the first class that is not a UContentClass.
	MakeWidgetsOfClass(Class->GetSuperClass());

	for (const FConstructionNode& Node : ContentClass->GetConstructionNodes())
	{
		// Names are unique in the tree: if a base class has made "Title", a node "Title" further
		// down makes no second widget.
		if (!Node.Template->IsA<UWidget>() || WidgetTree->FindWidget(Node.VariableName))
		{
			continue;
		}
		UObject* const Template = Class->FindArchetype(Node.Template->GetClass(), Node.VariableName);
		UWidget* const Widget = WidgetTree->ConstructWidgetOfClass(Node.Template->GetClass(), Node.VariableName, Template);
		// The panel must exist by now, so a parent has to come before its children in the nodes or
		// be in a base class.
		UPanelWidget* const Panel = WidgetTree->FindWidget<UPanelWidget>(Node.ParentName);
		// The first widget without a panel becomes the root. With the nodes Box and then Title
		// with Parent=Box, Box is the root and Title goes into it; a third node without a parent
		// is logged and stays out of the layout.
		if (!Panel && !WidgetTree->RootWidget)
		{
			WidgetTree->RootWidget = Widget;
		}
		else if (!Panel || !Panel->AddChild(Widget))
		{
			UE_LOG(LogUMG, Error, TEXT("%s: the widget '%s' needs Parent= and the name of a panel that has room"), *Class->GetName(),
				*Node.VariableName.ToString());
		}
		// The lookup starts at the object's own class, so a property is found at any level. The
		// class test keeps a widget of another type out of a typed pointer.
		if (const FObjectProperty* const Property = CastField<FObjectProperty>(GetClass()->FindPropertyByName(Node.VariableName));
			Property && Widget->IsA(Property->PropertyClass))
		{
			Property->SetObjectPropertyValue_InContainer(this, Widget);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Owner

UWorld* UUserWidget::GetWorld() const
{
	// The player's world wins over that of the outer. A template does not ask its outer, and has
	// no world without a player.
	UWorld* const PlayerWorld = OwningLocalPlayer.IsValid() ? OwningLocalPlayer->GetWorld() : nullptr;
	return PlayerWorld || IsTemplate() ? PlayerWorld : Super::GetWorld();
}

APlayerController* UUserWidget::GetOwningPlayer() const { return OwningLocalPlayer.IsValid() ? OwningLocalPlayer->PlayerController : nullptr; }

ULocalPlayer* UUserWidget::GetOwningLocalPlayer() const { return OwningLocalPlayer.Get(); }

void UUserWidget::SetOwningLocalPlayer(ULocalPlayer* LocalPlayer) { OwningLocalPlayer = LocalPlayer; }

APawn* UUserWidget::GetOwningPlayerPawn() const
{
	const APlayerController* const Controller = GetOwningPlayer();
	return Controller ? Controller->GetPawn() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The screen

/** Returns the window of the widget's game, or null. */
static UGameViewportClient* FindViewport(const UUserWidget& Widget)
{
	const UWorld* const World = Widget.GetWorld();
	const UGameInstance* const GameInstance = World ? World->GetGameInstance() : nullptr;
	return GameInstance ? GameInstance->GetGameViewportClient() : nullptr;
}

bool UUserWidget::IsInViewport() const
{
	const TSharedPtr<SWidget> Widget = GetCachedWidget();
	// Only the direct Slate parent counts, so a user widget inside another one on the screen gives
	// false.
	const TSharedPtr<SWidget> Parent = Widget ? Widget->GetParentWidget() : nullptr;
	return Parent && Parent->IsGameViewport();
}

void UUserWidget::AddToViewport(int32 ZOrder)
{
	if (GetParent())
	{
		UE_LOG(LogUMG, Error, TEXT("%s is inside another widget, and cannot be added to the viewport"), *GetName());
		return;
	}
	UGameViewportClient* const Viewport = FindViewport(*this);
	// A widget that is already on the screen keeps its place, and the new ZOrder is ignored.
	if (Viewport && !IsInViewport())
	{
		Viewport->AddViewportWidgetContent(TakeWidget(), ZOrder);
	}
}

bool UUserWidget::AddToPlayerScreen(int32 ZOrder)
{
	if (!GetOwningLocalPlayer())
	{
		UE_LOG(LogUMG, Error, TEXT("%s has no player, and cannot be added to a player's screen"), *GetName());
		return false;
	}
	AddToViewport(ZOrder); // there is only one player for each window
	// False also when the game has no window or the widget is inside a panel.
	return IsInViewport();
}

void UUserWidget::RemoveFromParent()
{
	if (!IsInViewport())
	{
		Super::RemoveFromParent();
	}
	else if (UGameViewportClient* const Viewport = FindViewport(*this))
	{
		// IsInViewport was true, so the Slate widget exists and TakeWidget returns it without
		// building a new one.
		Viewport->RemoveViewportWidgetContent(TakeWidget());
	}
}

void UUserWidget::ReleaseSlateResources(bool bReleaseChildren)
{
	Super::ReleaseSlateResources(bReleaseChildren);
	// The root is in no panel slot of this widget, so it has to be released here.
	if (UWidget* const Root = bReleaseChildren ? GetRootWidget() : nullptr)
	{
		Root->ReleaseSlateResources(true);
	}
}

TSharedRef<SWidget> UUserWidget::RebuildWidget()
{
	// Does nothing after CreateUserWidget, but a widget that was made in another way gets its tree
	// here.
	Initialize();
	const TSharedRef<SObjectWidget> Widget = MakeShared<SObjectWidget>(*this);
	if (UWidget* const Root = GetRootWidget())
	{
		// Builds everything below the root now. OnWidgetRebuilt of this widget runs later in
		// TakeWidget, so nested user widgets are constructed before the one around them.
		Widget->AddChildWidget(Root->TakeWidget());
	}
	return Widget;
}

void UUserWidget::NativeDestruct()
{
	// Callbacks are unbound before the Destruct event runs.
	StopListeningForAllInputActions();
	Destruct();
}

void UUserWidget::NativeTick(const FGeometry& MyGeometry, float InDeltaTime) { Tick(MyGeometry, InDeltaTime); }

UWidget* UUserWidget::GetWidgetFromName(const FName& Name) const { return WidgetTree ? WidgetTree->FindWidget(Name) : nullptr; }

UWidget* UUserWidget::GetRootWidget() const { return WidgetTree ? WidgetTree->RootWidget : nullptr; }

UUserWidgetExtension* UUserWidget::GetExtension(TSubclassOf<UUserWidgetExtension> InExtensionType) const
{
	// The first match in the array wins, a subclass matches too, and null entries are passed over.
	const TObjectPtr<UUserWidgetExtension>* const Found = Extensions.FindByPredicate(
		[InExtensionType](const UUserWidgetExtension* Extension) { return Extension && Extension->IsA(InExtensionType); });
	return Found ? *Found : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Input

FReply UUserWidget::NativeOnPreviewKeyDown(const FGeometry& InGeometry, const FKeyEvent& InKeyEvent)
{
	return OnPreviewKeyDown(InGeometry, InKeyEvent).NativeReply;
}

FReply UUserWidget::NativeOnKeyDown(const FGeometry& InGeometry, const FKeyEvent& InKeyEvent) { return OnKeyDown(InGeometry, InKeyEvent).NativeReply; }

FReply UUserWidget::NativeOnKeyUp(const FGeometry& InGeometry, const FKeyEvent& InKeyEvent) { return OnKeyUp(InGeometry, InKeyEvent).NativeReply; }

void UUserWidget::InitializeInputComponent()
{
	if (APlayerController* const Controller = GetOwningPlayer())
	{
		InputComponent = NewObject<UInputComponent>(this, UInputSettings::GetDefaultInputComponentClass(), NAME_None, RF_Transient);
		// Blocking and priority are set before the push, so the controller receives a component
		// that is ready.
		InputComponent->bBlockInput = bStopAction;
		InputComponent->Priority = Priority;
		Controller->PushInputComponent(InputComponent);
	}
}

void UUserWidget::ListenForInputAction(FName ActionName, TEnumAsByte<EInputEvent> EventType, bool bConsume, FOnInputAction Callback)
{
	if (!InputComponent)
	{
		InitializeInputComponent();
	}
	// Still null without an owning player, and then the request is dropped without a message.
	if (InputComponent)
	{
		FInputActionBinding Binding(ActionName, EventType);
		Binding.bConsumeInput = bConsume;
		// The binding is tied to this widget and does nothing once the widget is gone;
		// ExecuteIfBound does the same for the callback's own object.
		Binding.ActionDelegate.GetDelegateForManualSet().BindWeakLambda(this, [Callback] { Callback.ExecuteIfBound(); });
		InputComponent->AddActionBinding(MoveTemp(Binding));
	}
}

void UUserWidget::StopListeningForAllInputActions()
{
	if (!InputComponent)
	{
		return;
	}
	InputComponent->ClearActionBindings();
	if (APlayerController* const Controller = GetOwningPlayer())
	{
		Controller->PopInputComponent(InputComponent);
	}
	// Cleared even when the player has gone, so that the next ListenForInputAction makes and
	// pushes a new component.
	InputComponent = nullptr;
}
