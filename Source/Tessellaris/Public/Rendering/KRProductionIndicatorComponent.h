#pragma once

#include "Components/ActorComponent.h"
#include "Factory/KRProductionStatus.h"
#include "KRProductionIndicatorComponent.generated.h"

class AKRBuildableFactory;
class UMeshComponent;

/**
 * The older production indicator. It polls its factory every tick and shows the status through material parameters of the factory's main
 * meshes. It must belong to a factory or a factory hologram. New content uses UKRProductionIndicatorInstanceComponent.
 */
UCLASS( meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRProductionIndicatorComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	UKRProductionIndicatorComponent();

	void TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction ) override;

	/** Makes the next tick paint the status again. */
	void ResetIndicatorStatus() { mCachedStatus = EProductionStatus::IS_NONE; }

protected:
	void OnRegister() override;
	void OnUnregister() override;

private:
	/** The factory that the component belongs to while it is registered; null in a hologram. */
	UPROPERTY( Transient )
	TObjectPtr<AKRBuildableFactory> mOwningFactory;

	/** The status and the power state that the meshes show. */
	EProductionStatus mCachedStatus = EProductionStatus::IS_NONE;
	bool mCachedHasPower = false;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UMeshComponent>> mMainMeshes;
};
