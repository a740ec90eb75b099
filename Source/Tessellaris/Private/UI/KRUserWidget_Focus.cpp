/*
 * Reacts to focus moving through a widget: keeps navigation from leaving a popup, cancels waiting
 * long presses and recolours or shows the widgets named as highlights. NativeOnFocusChanging
 * decides whether the change is let through, and ForwardFocusChange then hands it to the nested
 * user widgets and to the widget itself. HandleFocusChange compares the old and the new focus path
 * for each configured pair of focus and highlight widget, and leaves the visible change to
 * ShowFocusHighlight.
 */
#include "Blueprint/WidgetTree.h"
#include "Components/Border.h"
#include "Components/TextBlock.h"
#include "Framework/Application/SlateApplication.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "UI/KRUserWidget.h"

static const FLinearColor FocusedColor( 0.784314f, 0.290196f, 0.058824f, 1.f );

void UKRUserWidget::NativeOnFocusChanging( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent )
{
	const TSharedPtr<SWidget> Widget = GetCachedWidget();
	const bool KeepsFocus = Widget && newPath.ContainsWidget( Widget.Get() );
	if( bIsPopup && !KeepsFocus && focusEvent.GetCause() == EFocusCause::Navigation )
	{
		// Returning here also skips the cancelling of long presses and the highlights, as the
		// focus is to stay where it was. The cause SetDirectly keeps the restoring change from
		// entering this branch again.
		FSlateApplication::Get().SetUserFocus( 0, previousPath.ToWidgetPath(), EFocusCause::SetDirectly );
		return;
	}
	if( !KeepsFocus )
	{
		CancelLongPresses();
	}
	Super::NativeOnFocusChanging( previousPath, newPath, focusEvent );
	if( UKRBlueprintFunctionLibrary::ShouldShowControllerUI() )
	{
		ForwardFocusChange( previousPath, newPath, focusEvent );
	}
}

void UKRUserWidget::ForwardFocusChange( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent )
{
	if( WidgetTree )
	{
		// The walk also enters the trees of nested user widgets, so HandleFocusChange is called on
		// them directly; forwarding again from there would handle deeper widgets several times.
		// This widget isn't part of its own tree and gets its call after the walk.
		WidgetTree->ForEachWidgetAndDescendants(
			[ & ]( UWidget* widget )
			{
				if( UKRUserWidget* const UserWidget = Cast<UKRUserWidget>( widget ) )
				{
					UserWidget->HandleFocusChange( previousPath, newPath, focusEvent );
				}
			} );
	}
	HandleFocusChange( previousPath, newPath, focusEvent );
}

/** Shows on a widget that another one has gained or lost the focus. */
static void ShowFocusHighlight( const FKRFocusHighlight& highlight, UWidget& widget, bool isGained )
{
	const FLinearColor Color = isGained ? FocusedColor : FLinearColor::White;
	if( highlight.HasMethod( EFocusHighlightMethod::SetColorAndOpacity ) && widget.IsA<UUserWidget>() )
	{
		CastChecked<UUserWidget>( &widget )->SetColorAndOpacity( Color );
	}
	if( highlight.HasMethod( EFocusHighlightMethod::SetVisibility ) )
	{
		widget.SetVisibility( isGained ? ESlateVisibility::SelfHitTestInvisible : ESlateVisibility::Collapsed );
	}
	if( highlight.HasMethod( EFocusHighlightMethod::SetBorderColor ) && widget.IsA<UBorder>() )
	{
		// The brush is copied so that its image and margins survive and just the tint changes.
		FSlateBrush Brush = CastChecked<UBorder>( &widget )->Background;
		Brush.TintColor = Color;
		CastChecked<UBorder>( &widget )->SetBrush( Brush );
	}
	if( highlight.HasMethod( EFocusHighlightMethod::SetTextColor ) && widget.IsA<UTextBlock>() )
	{
		CastChecked<UTextBlock>( &widget )->SetColorAndOpacity( Color );
	}
}

void UKRUserWidget::HandleFocusChange( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent )
{
	// The pairs come from the class defaults, so changes to FocusHighlights on an instance have no
	// effect here. The names are resolved in the tree of this instance.
	for( FKRFocusHighlight& Highlight : GetClass()->GetDefaultObject<UKRUserWidget>()->FocusHighlights )
	{
		if( Highlight.FocusWidget.WidgetName.IsNone() )
		{
			continue;
		}
		const UWidget* const FocusWidget = Highlight.FocusWidget.Resolve( WidgetTree );
		UWidget* const HighlightWidget = Highlight.HighlightWidget.Resolve( WidgetTree );
		UE_CLOG( !FocusWidget, LogUI, Warning, TEXT( "NativeOnFocusChanging [%s] Can't Resolve Focus Widget %s" ), *GetName(),
			*Highlight.FocusWidget.WidgetName.ToString() );
		UE_CLOG( !HighlightWidget, LogUI, Warning, TEXT( "NativeOnFocusChanging [%s] Can't Resolve Highlight Widget %s" ), *GetName(),
			*Highlight.HighlightWidget.WidgetName.ToString() );
		if( !FocusWidget )
		{
			UE_LOG( LogUI, Warning, TEXT( "NO FocusHighlight.FocusWidget" ) );
			continue;
		}
		const TSharedPtr<SWidget> SlateWidget = FocusWidget->GetCachedWidget();
		UE_CLOG( !SlateWidget, LogUI, Warning, TEXT( "HandleFocusChange NO CachedWidget? %d" ), FocusWidget->IsConstructed() );
		const bool IsGained = SlateWidget && newPath.ContainsWidget( SlateWidget.Get() );
		const bool IsLost = SlateWidget && previousPath.ContainsWidget( SlateWidget.Get() );
		if( !HighlightWidget )
		{
			UE_LOG( LogUI, Warning, TEXT( "NO FocusHighlight.HighlightWidget" ) );
			continue;
		}
		// Both are true when the focus moves between two children of the focus widget; gaining
		// then wins and the highlight stays. When neither is true, the highlight is left alone.
		if( IsGained || IsLost )
		{
			ShowFocusHighlight( Highlight, *HighlightWidget, IsGained );
		}
	}
}
