#pragma once

#include "UObject/Object.h"
#include "Skeleton.generated.h"

/** Tells which animations fit which meshes: those that name the same skeleton. The bones are kept by the meshes. */
UCLASS(BlueprintType)
class ENGINE_API USkeleton : public UObject
{
	GENERATED_BODY()

public:
	/** Other skeletons whose animations fit this one. */
	UPROPERTY(EditAnywhere, Category=CompatibleSkeletons)
	TArray<TObjectPtr<USkeleton>> CompatibleSkeletons;

	/** Returns whether a mesh with this skeleton can play the animations of another one. */
	bool IsCompatibleForEditor(const USkeleton* InSkeleton) const { return InSkeleton == this || CompatibleSkeletons.Contains(InSkeleton); }
};
