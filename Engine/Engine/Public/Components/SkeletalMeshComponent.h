#pragma once

#include "Animation/AnimInstance.h"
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

	/** The class that animates the mesh. It is only stored. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Animation)
	TSubclassOf<UAnimInstance> AnimClass;

	/** The single animation that the mesh plays without such a class. It is only stored. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Animation)
	TObjectPtr<UObject> AnimToPlay;

	void SetAnimation(UObject* NewAnimToPlay) { AnimToPlay = NewAnimToPlay; }
	void SetAnimInstanceClass(UClass* NewClass) { AnimClass = NewClass; }
	UClass* GetAnimClass() const { return AnimClass; }
	USkeletalMesh* GetSkeletalMeshAsset() const { return GetSkinnedAsset(); }
	void SetSkeletalMeshAsset(USkeletalMesh* NewMesh) { SetSkeletalMesh(NewMesh, false); }
};
