#pragma once

#include "GameFramework/NavigationObjectBase.h"
#include "PlayerStart.generated.h"

/** A location at which players spawn. */
UCLASS(ClassGroup=Common, hidecategories=Collision)
class ENGINE_API APlayerStart : public ANavigationObjectBase
{
	GENERATED_BODY()

public:
	APlayerStart(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** The name by which the portal of a URL selects this start. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Object)
	FName PlayerStartTag;
};
