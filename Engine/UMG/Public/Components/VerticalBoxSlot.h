#pragma once

#include "Components/PanelSlot.h"
#include "Components/SlateWrapperTypes.h"
#include "Layout/Margin.h"
#include "Widgets/SBoxPanel.h"
#include "VerticalBoxSlot.generated.h"

/** The place of one widget in a vertical box, with its layout. */
UCLASS()
class UMG_API UVerticalBoxSlot : public UPanelSlot
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category="Layout|Vertical Box Slot")
	FSlateChildSize Size = FSlateChildSize(ESlateSizeRule::Automatic);

	UPROPERTY(EditAnywhere, Category="Layout|Vertical Box Slot")
	FMargin Padding;

	/** Puts the content at the end of a Slate box. */
	void BuildSlot(TSharedRef<SVerticalBox> InVerticalBox);
};
