#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRFirstPersonMaterials.generated.h"

class UMaterialInterface;
class UMeshComponent;

/** The materials of a mesh component, by the index of their slots. */
USTRUCT( BlueprintType )
struct FFirstPersonMaterialArray
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Materials" )
	TArray<TObjectPtr<UMaterialInterface>> FirstPersonMaterials;
};

namespace KRFirstPersonMaterials
{
	/**
	 * Gives a mesh its first-person materials, or the ones that it had before it first got those. Both maps are keyed by the component's name, and
	 * swappedOut keeps the original materials. A mesh without first-person materials is left alone.
	 */
	void Apply( UMeshComponent& mesh, bool isFirstPerson, const TMap<FName, FFirstPersonMaterialArray>& firstPerson,
		TMap<FName, FFirstPersonMaterialArray>& swappedOut );
}
