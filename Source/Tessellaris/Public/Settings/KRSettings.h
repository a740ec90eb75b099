#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRSettings.generated.h"

/** The base class of settings that are defined in content. A content subclass sets the values, and code reads its default object. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSettings : public UObject
{
	GENERATED_BODY()
};
