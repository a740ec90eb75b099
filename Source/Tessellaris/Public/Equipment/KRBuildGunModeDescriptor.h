#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRBuildGunModeDescriptor.generated.h"

/** Describes a mode that a player can choose in a state of the build gun. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRBuildGunModeDescriptor : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the name of a mode; "N/A" for null. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	static FText GetDisplayName( TSubclassOf<UKRBuildGunModeDescriptor> modeClass );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Build Gun" )
	FText mDisplayName;
};
