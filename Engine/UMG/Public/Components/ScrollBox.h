#pragma once

#include "Components/PanelWidget.h"
#include "ScrollBox.generated.h"

/** A panel whose content scrolls. It only remembers to which end it was last scrolled. */
UCLASS()
class UMG_API UScrollBox : public UPanelWidget
{
	GENERATED_BODY()

public:
	void ScrollToEnd() { bIsScrolledToEnd = true; }

	/** For tests; the real engine has no such function. */
	bool IsScrolledToEnd() const { return bIsScrolledToEnd; }

private:
	bool bIsScrolledToEnd = false;
};
