/*
 * Sets the defaults of a particle component, which starts active but without ticking or collision,
 * and handles its deactivation.
 */
#include "Particles/ParticleSystemComponent.h"

#include "Particles/ParticleSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(ParticleEmitter)
#include UE_INLINE_GENERATED_CPP_BY_NAME(ParticleLODLevel)
#include UE_INLINE_GENERATED_CPP_BY_NAME(ParticleModuleTypeDataBase)
#include UE_INLINE_GENERATED_CPP_BY_NAME(ParticleModuleTypeDataGpu)
#include UE_INLINE_GENERATED_CPP_BY_NAME(ParticleSystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(ParticleSystemComponent)

UParticleSystemComponent::UParticleSystemComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	PrimaryComponentTick.bCanEverTick = true;
	PrimaryComponentTick.bStartWithTickEnabled = false;
	bAutoActivate = true;
	BodyInstance.SetCollisionProfileName(TEXT("NoCollision"));
}

void UParticleSystemComponent::Deactivate()
{
	Super::Deactivate();
	// Nothing may touch the component's state after this, so the base class is deactivated first.
	// With bAutoDestroy, deactivating is final.
	if (bAutoDestroy)
	{
		DestroyComponent();
	}
}
