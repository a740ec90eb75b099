#pragma once

#include "Components/SceneComponent.h"
#include "ChildActorComponent.generated.h"

/** Spawns a child actor that moves with the component and is destroyed with it. */
UCLASS(ClassGroup=Utility, hidecategories=(Object, LOD, Physics, Lighting, TextureStreaming, Activation, "Components|Activation", Collision), meta=(BlueprintSpawnableComponent))
class ENGINE_API UChildActorComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	AActor* GetChildActor() const { return ChildActor; }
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
