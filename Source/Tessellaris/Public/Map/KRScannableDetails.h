#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRScannableDetails.generated.h"

/** Decides which of the things that a scanner looks for is the closest one that matters. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRScannableDetails : public UObject
{
	GENERATED_BODY()
};
