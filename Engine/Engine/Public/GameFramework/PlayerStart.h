#pragma once

#include "GameFramework/NavigationObjectBase.h"
#include "PlayerStart.generated.h"

/** A place where players come into the game. */
UCLASS(ClassGroup=Common, hidecategories=Collision)
class ENGINE_API APlayerStart : public ANavigationObjectBase
{
	GENERATED_BODY()

public:
	APlayerStart(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** The portal of a URL names a start by this. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Object)
	FName PlayerStartTag;
};
