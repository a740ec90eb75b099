#pragma once

#include "Components/SkinnedMeshComponent.h"
#include "SkeletalMeshComponent.generated.h"

/** A mesh with bones that can be animated. */
UCLASS(Blueprintable, ClassGroup=(Rendering, Common), hidecategories=Object, config=Engine, editinlinenew, meta=(BlueprintSpawnableComponent))
class ENGINE_API USkeletalMeshComponent : public USkinnedMeshComponent
{
	GENERATED_BODY()

public:
	USkeletalMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Holds the animation at its current pose. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Animation)
	bool bPauseAnims = false;

	USkeletalMesh* GetSkeletalMeshAsset() const { return GetSkinnedAsset(); }
	void SetSkeletalMeshAsset(USkeletalMesh* NewMesh) { SetSkeletalMesh(NewMesh, false); }
};
