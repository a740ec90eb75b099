#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRItemDescriptor.generated.h"

/** Describes an item or a resource. Items are told apart by this class; its default object holds the values. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRItemDescriptor : public UObject
{
	GENERATED_BODY()
};
