#pragma once

#include "GameFramework/Actor.h"
#include "KRBuildable.generated.h"

class AKRHologram;

/** The base of all that players build and that stays where it was built. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildable : public AActor
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Buildable" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Buildable" )
	FText mDescription;

	/** What shows where it will stand. */
	UPROPERTY( EditDefaultsOnly, Category = "Buildable" )
	TSubclassOf<AKRHologram> mHologramClass;
};
