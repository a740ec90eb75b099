#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRSaveSystem.generated.h"

/** Looks after the save files of the process: finds, sorts, backs up and removes them. */
UCLASS()
class TESSELLARIS_API UKRSaveSystem : public UObject
{
	GENERATED_BODY()

public:
	/** Once, right after it was made. */
	void Init() {}
};
