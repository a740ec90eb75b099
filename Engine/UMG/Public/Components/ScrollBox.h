#pragma once

#include "Components/Widget.h"
#include "ScrollBox.generated.h"

/** A widget whose content scrolls. A shell: it only remembers to which end it was last scrolled. */
UCLASS()
class UMG_API UScrollBox : public UWidget
{
	GENERATED_BODY()

public:
	void ScrollToStart() { bIsScrolledToEnd = false; }
	void ScrollToEnd() { bIsScrolledToEnd = true; }

	/** For tests; the real engine has no such function. */
	bool IsScrolledToEnd() const { return bIsScrolledToEnd; }

private:
	bool bIsScrolledToEnd = false;
};
