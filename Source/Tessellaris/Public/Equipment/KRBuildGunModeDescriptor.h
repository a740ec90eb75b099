#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRBuildGunModeDescriptor.generated.h"

/** Describes a mode that a player can choose in a state of the build gun. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRBuildGunModeDescriptor : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Build Gun" )
	FText mDisplayName;
};
