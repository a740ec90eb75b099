#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "TubeEvents.generated.h"

class AKRBuildablePipeHyperJunction;

/** The bodies of the events of the hypertube fork. */
UCLASS()
class SAMPLECONTENT_API UTubeEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Makes a path of each spline of the junction. A spline that is named "Path02" leads from "Connection0" to "Connection2". */
	UFUNCTION()
	static void CollectJunctionPaths( AKRBuildablePipeHyperJunction* junction );
};
