/*
 * Joins a user widget to Slate: this is the Slate widget that UUserWidget::RebuildWidget makes,
 * and it passes ticks, focus, key, navigation and mouse events to the matching Native method of
 * WidgetObject. The replies go back to Slate unchanged. Its lifetime drives the user widget's: it
 * keeps the object from being collected while it exists, and its destructor starts NativeDestruct.
 */
#include "Slate/SObjectWidget.h"

#include "Blueprint/UserWidget.h"

SObjectWidget::SObjectWidget(UUserWidget& InWidgetObject)
	: WidgetObject(&InWidgetObject)
{
	SetTypeName(TEXT("SObjectWidget"));
}

SObjectWidget::~SObjectWidget()
{
	// The object may already be marked as garbage when the last reference to this Slate widget
	// goes, and then it gets no more calls. Otherwise NativeDestruct runs first, so the Destruct
	// event comes before the release of the widgets inside.
	if (IsValid(WidgetObject))
	{
		WidgetObject->NativeDestruct();
		WidgetObject->ReleaseSlateResources(true);
	}
}

// Slate's shared pointers mean nothing to the garbage collector, so without this a user widget
// that only the screen refers to could be collected while it is shown.
void SObjectWidget::AddReferencedObjects(FReferenceCollector& Collector) { Collector.AddReferencedObject(WidgetObject); }

FString SObjectWidget::ToString() const { return FString::Printf(TEXT("%s [%s]"), *GetTypeAsString(), *WidgetObject->GetName()); }

// Asked anew each time, so SetIsFocusable works without a rebuild of the Slate widget.
bool SObjectWidget::SupportsKeyboardFocus() const { return WidgetObject->NativeSupportsKeyboardFocus(); }

void SObjectWidget::Tick(const FGeometry& AllottedGeometry, const double InCurrentTime, const float InDeltaTime)
{
	WidgetObject->NativeTick(AllottedGeometry, InDeltaTime);
}

void SObjectWidget::OnFocusChanging(const FWeakWidgetPath& PreviousFocusPath, const FWidgetPath& NewWidgetPath, const FFocusEvent& InFocusEvent)
{
	WidgetObject->NativeOnFocusChanging(PreviousFocusPath, NewWidgetPath, InFocusEvent);
}

FReply SObjectWidget::OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent)
{
	return WidgetObject->NativeOnFocusReceived(MyGeometry, InFocusEvent);
}

void SObjectWidget::OnFocusLost(const FFocusEvent& InFocusEvent) { WidgetObject->NativeOnFocusLost(InFocusEvent); }

FReply SObjectWidget::OnPreviewKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	return WidgetObject->NativeOnPreviewKeyDown(MyGeometry, InKeyEvent);
}

FReply SObjectWidget::OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return WidgetObject->NativeOnKeyDown(MyGeometry, InKeyEvent); }

FReply SObjectWidget::OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return WidgetObject->NativeOnKeyUp(MyGeometry, InKeyEvent); }

FReply SObjectWidget::OnKeyChar(const FGeometry& MyGeometry, const FCharacterEvent& InCharacterEvent)
{
	return WidgetObject->NativeOnKeyChar(MyGeometry, InCharacterEvent);
}

FNavigationReply SObjectWidget::OnNavigation(const FGeometry& MyGeometry, const FNavigationEvent& InNavigationEvent)
{
	// The base class works out the reply from the navigation rules first, and the user widget may
	// return that reply or replace it.
	return WidgetObject->NativeOnNavigation(MyGeometry, InNavigationEvent, SWidget::OnNavigation(MyGeometry, InNavigationEvent));
}

FReply SObjectWidget::OnPreviewMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	return WidgetObject->NativeOnPreviewMouseButtonDown(MyGeometry, MouseEvent);
}

FReply SObjectWidget::OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	return WidgetObject->NativeOnMouseButtonDown(MyGeometry, MouseEvent);
}

FReply SObjectWidget::OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	return WidgetObject->NativeOnMouseButtonUp(MyGeometry, MouseEvent);
}
