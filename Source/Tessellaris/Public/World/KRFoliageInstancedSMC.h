#pragma once

#include "FoliageInstancedStaticMeshComponent.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRFoliageInstancedSMC.generated.h"

/** The instances of one kind of plant or rock in a level. They collide only while a player is near, because a level has thousands of them. */
UCLASS()
class TESSELLARIS_API UKRFoliageInstancedSMC : public UFoliageInstancedStaticMeshComponent, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	bool ShouldCreatePhysicsState() const override { return mHasNetSignificance && Super::ShouldCreatePhysicsState(); }

	// IKRSignificanceInterface
	void GainedNetSignificance_Implementation() override;
	void LostNetSignificance_Implementation() override;

	/** Returns whether the instances have bodies that something can run into. */
	bool ShouldRegisterToSignificanceManager() const { return IsPhysicsCollisionEnabled(); }

protected:
	void OnRegister() override;
	void OnUnregister() override;

private:
	bool mHasNetSignificance = false;
};
