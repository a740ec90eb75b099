#pragma once

#include "Debug/KRDebugMenu.h"
#include "KRDebugFPSGraph.generated.h"

/** The graph of the frame rate in the debug menu. It only joins the menu that exists when it is created: it draws nothing, and takes no samples. */
UCLASS()
class TESSELLARIS_API UDebugFPSGraph : public UObject
{
	GENERATED_BODY()

public:
	UDebugFPSGraph();

	void DrawDebug( FDebugStickyDrawContext context ) {}

private:
	/** The frame rates of the past. */
	TArray<float> Samples;
};
