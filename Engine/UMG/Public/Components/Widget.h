#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Widgets/SWidget.h"
#include "Widget.generated.h"

class APlayerController;

/** Whether a widget is drawn, takes up space and can be clicked. */
enum class ESlateVisibility : uint8
{
	Visible,
	Collapsed,
	Hidden,
	HitTestInvisible,
	SelfHitTestInvisible,
};

/** A part of the user interface. */
UCLASS(Abstract, BlueprintType, Blueprintable)
class UMG_API UWidget : public UObject
{
	GENERATED_BODY()

public:
	virtual void RemoveFromParent() {}

	ESlateVisibility GetVisibility() const { return Visibility; }
	virtual void SetVisibility(ESlateVisibility InVisibility) { Visibility = InVisibility; }
	void SetRenderScale(FVector2D Scale) { RenderScale = Scale; }

	/** Returns the controller that the widget, or the widget around it, was created for; null if there is none. */
	APlayerController* GetOwningPlayer() const;

	/** Returns the widget that does the drawing, and builds it if nobody holds one. */
	TSharedRef<SWidget> TakeWidget();
	/** Lets go of the widgets that RebuildWidget has built. */
	virtual void ReleaseSlateResources(bool bReleaseChildren) {}

protected:
	virtual TSharedRef<SWidget> RebuildWidget() { return MakeShared<SWidget>(); }

private:
	TWeakPtr<SWidget> MyWidget;
	ESlateVisibility Visibility = ESlateVisibility::Visible;
	FVector2D RenderScale = FVector2D(1, 1);
};
