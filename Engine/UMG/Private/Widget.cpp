/*
 * Ties a widget object to the Slate widget that shows it. The object holds the settings, and the
 * Slate widget is built only when TakeWidget is first called. Setters store the value and pass it
 * on if there is a Slate widget; SynchronizeProperties passes on the stored values after a build,
 * so settings made earlier are not lost. Queries without a Slate widget return false or an empty
 * geometry.
 */
#include "Components/Widget.h"

#include "Blueprint/UserWidget.h"
#include "Components/PanelWidget.h"
#include "Engine/LocalPlayer.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(Widget)

/** A Slate widget that can have the focus, but does nothing with its events. */
class SFocusableShell : public SWidget
{
public:
	virtual bool SupportsKeyboardFocus() const override { return true; }
};

UPanelWidget* UWidget::GetParent() const { return Slot ? Slot->Parent : nullptr; }

void UWidget::RemoveFromParent()
{
	if (UPanelWidget* const Parent = GetParent())
	{
		// The panel clears Slot on the way, so GetParent returns null afterwards.
		Parent->RemoveChild(this);
	}
}

EVisibility UWidget::ConvertSerializedVisibilityToRuntime(ESlateVisibility Input)
{
	switch (Input)
	{
	case ESlateVisibility::Collapsed: return EVisibility::Collapsed;
	case ESlateVisibility::Hidden: return EVisibility::Hidden;
	case ESlateVisibility::HitTestInvisible: return EVisibility::HitTestInvisible;
	case ESlateVisibility::SelfHitTestInvisible: return EVisibility::SelfHitTestInvisible;
	default: return EVisibility::Visible;
	}
}

void UWidget::SetVisibility(ESlateVisibility InVisibility)
{
	Visibility = InVisibility;
	if (const TSharedPtr<SWidget> Widget = GetCachedWidget())
	{
		Widget->SetVisibility(ConvertSerializedVisibilityToRuntime(InVisibility));
	}
}

void UWidget::SetIsEnabled(bool bInIsEnabled)
{
	bIsEnabled = bInIsEnabled;
	if (const TSharedPtr<SWidget> Widget = GetCachedWidget())
	{
		Widget->SetEnabled(bInIsEnabled);
	}
}

bool UWidget::IsVisible() const
{
	const TSharedPtr<SWidget> Widget = GetCachedWidget();
	// Looks at this widget's own visibility only; a collapsed parent does not change the answer.
	return Widget && Widget->GetVisibility().IsVisible();
}

APlayerController* UWidget::GetOwningPlayer() const
{
	// The player belongs to the nearest user widget in the outer chain. A widget outside any user
	// widget has none.
	const UUserWidget* const UserWidget = GetTypedOuter<UUserWidget>();
	return UserWidget ? UserWidget->GetOwningPlayer() : nullptr;
}

ULocalPlayer* UWidget::GetOwningLocalPlayer() const
{
	const UUserWidget* const UserWidget = GetTypedOuter<UUserWidget>();
	return UserWidget ? UserWidget->GetOwningLocalPlayer() : nullptr;
}

TSharedRef<SWidget> UWidget::TakeWidget()
{
	if (const TSharedPtr<SWidget> Existing = GetCachedWidget())
	{
		return Existing.ToSharedRef();
	}
	const TSharedRef<SWidget> Widget = RebuildWidget();
	// This must come before the two calls below. SynchronizeProperties reaches the Slate widget
	// through GetCachedWidget and would change nothing, and a child added during OnWidgetRebuilt
	// would not be put into its panel.
	MyWidget = Widget;
	SynchronizeProperties();
	OnWidgetRebuilt();
	return Widget;
}

TSharedRef<SWidget> UWidget::RebuildWidget() { return MakeSlateShell(TEXT("SWidget")); }

TSharedRef<SWidget> UWidget::MakeSlateShell(FName Type, bool bCanHaveFocus)
{
	// The two shells have different types, so one branch is converted explicitly to give the
	// conditional a common type.
	const TSharedRef<SWidget> Widget = bCanHaveFocus ? TSharedRef<SWidget>(MakeShared<SFocusableShell>()) : MakeShared<SWidget>();
	Widget->SetTypeName(Type);
	return Widget;
}

void UWidget::SynchronizeProperties()
{
	// Setting each property to its own value looks idle, but it is what passes the value to a new
	// Slate widget.
	SetVisibility(Visibility);
	SetIsEnabled(bIsEnabled);
	BuildNavigation();
}

const FGeometry& UWidget::GetTickSpaceGeometry() const
{
	// Static because the method returns a reference, which has to outlive the call.
	static const FGeometry NoGeometry;
	const TSharedPtr<SWidget> Widget = GetCachedWidget();
	return Widget ? Widget->GetTickSpaceGeometry() : NoGeometry;
}

void UWidget::SetKeyboardFocus()
{
	if (FSlateApplication::IsInitialized())
	{
		FSlateApplication::Get().SetKeyboardFocus(GetCachedWidget());
	}
}

void UWidget::SetUserFocus(APlayerController* PlayerController)
{
	const ULocalPlayer* const Player = PlayerController ? PlayerController->GetLocalPlayer() : nullptr;
	if (Player && FSlateApplication::IsInitialized())
	{
		// Slate tells its users apart by number, and the player's controller id serves as that
		// number.
		FSlateApplication::Get().SetUserFocus(uint32(Player->GetControllerId()), GetCachedWidget());
	}
}

bool UWidget::HasKeyboardFocus() const
{
	const TSharedPtr<SWidget> Widget = GetCachedWidget();
	return Widget && Widget->HasKeyboardFocus();
}

bool UWidget::HasFocusedDescendants() const
{
	const TSharedPtr<SWidget> Widget = GetCachedWidget();
	return Widget && Widget->HasFocusedDescendants();
}
