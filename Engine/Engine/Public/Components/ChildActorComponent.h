#pragma once

#include "Components/SceneComponent.h"
#include "ChildActorComponent.generated.h"

/** Spawns an actor of its own that lives and moves with it. */
UCLASS(ClassGroup=Utility, hidecategories=(Object, LOD, Physics, Lighting, TextureStreaming, Activation, "Components|Activation", Collision), meta=(BlueprintSpawnableComponent))
class ENGINE_API UChildActorComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	AActor* GetChildActor() const { return ChildActor; }
	TSubclassOf<AActor> GetChildActorClass() const { return ChildActorClass; }
	/** Replaces the child when there is one. */
	void SetChildActorClass(TSubclassOf<AActor> InClass);
	virtual void CreateChildActor();
	void DestroyChildActor();

protected:
	virtual void OnRegister() override;
	virtual void OnComponentDestroyed(bool bDestroyingHierarchy) override;
	virtual void OnUnregister() override;

private:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=ChildActorComponent, meta=(OnlyPlaceable, AllowPrivateAccess="true"))
	TSubclassOf<AActor> ChildActorClass;

	UPROPERTY(Replicated, BlueprintReadOnly, Category=ChildActorComponent, Transient, meta=(AllowPrivateAccess="true"))
	TObjectPtr<AActor> ChildActor;
};
