#pragma once

#include "Animation/AnimInstance.h"
#include "Components/SkinnedMeshComponent.h"
#include "SkeletalMeshComponent.generated.h"

/** Whether a mesh is animated by an animation instance or plays a single animation. */
namespace EAnimationMode
{
	enum Type : uint8
	{
		AnimationBlueprint,
		AnimationSingleNode,
	};
}

/**
 * A mesh with bones that can be animated and simulated.
 *
 * Animation is time without poses, so the bones keep their reference pose and all their bodies are simulated together as one rigid body. The
 * component ticks only while it has an animation instance, or once its tick was enabled.
 */
UCLASS(Blueprintable, ClassGroup=(Rendering, Common), hidecategories=Object, config=Engine, editinlinenew, meta=(BlueprintSpawnableComponent))
class ENGINE_API USkeletalMeshComponent : public USkinnedMeshComponent
{
	GENERATED_BODY()

public:
	USkeletalMeshComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** Holds the animation at its current pose. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Animation)
	bool bPauseAnims = false;

	/** Whether the pose follows the simulated bodies. It is only stored. */
	UPROPERTY(Transient)
	bool bBlendPhysics = false;

	/** The class of the animation instance, which is created when the component is registered. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Animation)
	TSubclassOf<UAnimInstance> AnimClass;

	/** The single animation that the mesh plays in the mode AnimationSingleNode. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Animation)
	TObjectPtr<UObject> AnimToPlay;

	void SetAnimation(UObject* NewAnimToPlay) { AnimToPlay = NewAnimToPlay; }

	// --- The single animation. It has a position but triggers no notifies, and moves on while the component ticks and is not paused ---

	void SetAnimationMode(EAnimationMode::Type InAnimationMode, bool bForceInitAnimScriptInstance = true) { AnimationMode = InAnimationMode; }
	/** Plays an animation from its start. */
	void PlayAnimation(UAnimationAsset* NewAnimToPlay, bool bLooping);
	void SetPlayRate(float Rate) { SinglePlayRate = Rate; }
	void SetPosition(float InPos, bool bFireNotifies = true) { SinglePosition = InPos; }
	float GetPosition() const { return SinglePosition; }

	/** The bodies of the mesh's physics asset, in its order. They exist while the component has a physics state. */
	TArray<FBodyInstance*> Bodies;

	/** Replaces the animation instance, unless it is of this class already. */
	void SetAnimInstanceClass(UClass* NewClass);
	UClass* GetAnimClass() const { return AnimClass; }
	UAnimInstance* GetAnimInstance() const { return AnimScriptInstance; }

	USkeletalMesh* GetSkeletalMeshAsset() const { return GetSkinnedAsset(); }
	virtual void SetSkeletalMesh(USkeletalMesh* NewMesh, bool bReinitPose = true) override;

	/** Returns the body of a bone, or the first body for None. Returns null if there is no such body. */
	virtual FBodyInstance* GetBodyInstance(FName BoneName = NAME_None, bool bGetWelded = true, int32 Index = INDEX_NONE) const override;
	/** Unlike other components, a skeletal mesh stays attached to its parent. */
	virtual void SetSimulatePhysics(bool bSimulate) override;
	/** Lets all bodies move again if they have come to rest. */
	void WakeAllRigidBodies() { WakeRigidBody(); }
	/** Sets whether the bodies of a bone and of those below it take part in the simulation. It is only stored. */
	void SetAllBodiesBelowSimulatePhysics(const FName& InBoneName, bool bNewSimulate, bool bIncludeSelf = true);
	/** Sets how much of the pose comes from physics instead of animation, from 0 to 1. It has no effect. */
	void SetAllBodiesPhysicsBlendWeight(float InPhysicsBlendWeight) {}

	virtual void BeginPlay() override;
	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;

protected:
	virtual void OnRegister() override;
	virtual void OnUnregister() override;
	virtual void OnCreatePhysicsState() override;
	virtual void OnDestroyPhysicsState() override;

private:
	void AdvanceSingleAnimation(float DeltaTime);
	void CreateAnimInstance();
	void DestroyAnimInstance();
	/** Makes Bodies match the mesh and the physics state. */
	void UpdateBoneBodies();

	UPROPERTY(Transient)
	TObjectPtr<UAnimInstance> AnimScriptInstance;

	TArray<FBodyInstance> BoneBodies; // What Bodies points to.

	float SinglePosition = 0.f;
	float SinglePlayRate = 1.f;
	bool bLoopSingleAnimation = false;
	EAnimationMode::Type AnimationMode = EAnimationMode::AnimationBlueprint;
};
