#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"
#include "KRPipeHyperJunctionConnectionInfo.generated.h"

class UKRPipeConnectionComponentBase;

/** How one exit of a hypertube junction is presented to travellers, and whether they take it unless they choose another. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRPipeHyperJunctionConnectionInfo
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, SaveGame, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> Connection;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, SaveGame, Category = "Hyper Tube" )
	FText ConnectionLabel;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, SaveGame, Category = "Hyper Tube" )
	int32 ConnectionIconIndex = 0;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, SaveGame, Category = "Hyper Tube" )
	bool bDefaultRoute = false;
};
