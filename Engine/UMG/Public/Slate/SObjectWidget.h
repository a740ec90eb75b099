/*
 * Ties a UUserWidget, which the garbage collector manages, to Slate's tree, whose widgets live by
 * shared references. One object is both an SWidget, to take Slate's ticks, focus, key and mouse
 * events, and an FGCObject, to report the user widget to the collector.
 */
#pragma once

#include "UObject/GCObject.h"
#include "UObject/ObjectPtr.h"
#include "Widgets/SWidget.h"

class UUserWidget;

/** The Slate side of a user widget. It keeps the user widget alive, and destructs it at its own end. */
class UMG_API SObjectWidget : public SWidget, public FGCObject
{
public:
	/* Takes a reference, so a null user widget cannot be passed without a dereference at the call. */
	explicit SObjectWidget(UUserWidget& InWidgetObject);
	virtual ~SObjectWidget() override;

	UUserWidget* GetWidgetObject() const { return WidgetObject; }

	/* The collector does not look into Slate widgets, so WidgetObject has to be reported here. */
	virtual void AddReferencedObjects(FReferenceCollector& Collector) override;
	virtual FString GetReferencerName() const override { return TEXT("SObjectWidget"); }

	virtual FString ToString() const override;
	virtual bool SupportsKeyboardFocus() const override;
	virtual void Tick(const FGeometry& AllottedGeometry, const double InCurrentTime, const float InDeltaTime) override;
	virtual void OnFocusChanging(const FWeakWidgetPath& PreviousFocusPath, const FWidgetPath& NewWidgetPath, const FFocusEvent& InFocusEvent) override;
	virtual FReply OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent) override;
	virtual void OnFocusLost(const FFocusEvent& InFocusEvent) override;
	/* Slate sends preview events from the root down to the focused widget, before OnKeyDown goes
	   from there up. */
	virtual FReply OnPreviewKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnKeyChar(const FGeometry& MyGeometry, const FCharacterEvent& InCharacterEvent) override;
	virtual FNavigationReply OnNavigation(const FGeometry& MyGeometry, const FNavigationEvent& InNavigationEvent) override;
	virtual FReply OnPreviewMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;
	virtual FReply OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;
	virtual FReply OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;

protected:
	/* No UPROPERTY can guard this pointer, as the class is no UObject. */
	TObjectPtr<UUserWidget> WidgetObject;
};
