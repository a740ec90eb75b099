#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRSettings.generated.h"

/** Base of settings that content holds: a class of content gives the values, its default object is read. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSettings : public UObject
{
	GENERATED_BODY()
};
