/*
 * Creates particle components, either at a place in the world or attached to another component.
 * Both public functions go through SpawnEmitter, which builds, registers and optionally starts the
 * component. They return null without a template or an owner, and on a dedicated server, so
 * callers must check the result.
 */
#include "Engine/World.h"
#include "GameFramework/WorldSettings.h"
#include "Kismet/GameplayStatics.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "TimerManager.h"

static UParticleSystemComponent* SpawnEmitter(
	AActor* Owner, UParticleSystem* Template, const FTransform& Transform, bool bAutoDestroy, EPSCPoolMethod PoolingMethod, bool bAutoActivate)
{
	if (!Template || !Owner || Owner->IsNetMode(NM_DedicatedServer))
	{
		return nullptr;
	}
	UParticleSystemComponent* const Emitter = NewObject<UParticleSystemComponent>(Owner);
	Emitter->SetTemplate(Template);
	// Each call creates a new component, so one that should return to a pool by itself is
	// destroyed instead.
	Emitter->bAutoDestroy = bAutoDestroy || PoolingMethod == EPSCPoolMethod::AutoRelease;
	// Registration must not start the system. It starts below, and only if the caller wants that.
	Emitter->bAutoActivate = false;
	Emitter->SetRelativeTransform(Transform);
	Emitter->RegisterComponent();
	if (bAutoActivate)
	{
		Emitter->ActivateSystem();
		FTimerHandle Finish;
		// The timer ends the emission after the template's duration. A system that the caller
		// activates later gets no such timer here.
		Owner->GetWorldTimerManager().SetTimer(Finish, Emitter, &UParticleSystemComponent::DeactivateSystem, Template->EmitterDuration);
	}
	return Emitter;
}

UParticleSystemComponent* UGameplayStatics::SpawnEmitterAtLocation(const UObject* WorldContextObject, UParticleSystem* EmitterTemplate, FVector Location,
	FRotator Rotation, FVector Scale, bool bAutoDestroy, EPSCPoolMethod PoolingMethod, bool bAutoActivateSystem)
{
	// A bare location has no actor to own the component, so the world settings do.
	const UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	return SpawnEmitter(
		World ? World->GetWorldSettings() : nullptr, EmitterTemplate, FTransform(Rotation, Location, Scale), bAutoDestroy, PoolingMethod, bAutoActivateSystem);
}

UParticleSystemComponent* UGameplayStatics::SpawnEmitterAttached(UParticleSystem* EmitterTemplate, USceneComponent* AttachToComponent, FName AttachPointName,
	FVector Location, FRotator Rotation, FVector Scale, EAttachLocation::Type LocationType, bool bAutoDestroy, EPSCPoolMethod PoolingMethod, bool bAutoActivate)
{
	UParticleSystemComponent* const Emitter = SpawnEmitter(AttachToComponent ? AttachToComponent->GetOwner() : nullptr, EmitterTemplate,
		FTransform(Rotation, Location, Scale), bAutoDestroy, PoolingMethod, bAutoActivate);
	if (Emitter)
	{
		// The emitter is not attached yet, so its relative transform is also its world transform.
		// KeepWorld preserves that, while KeepRelative reads the same numbers as an offset from
		// the attach point.
		const EAttachmentRule Rule = LocationType == EAttachLocation::KeepWorldPosition ? EAttachmentRule::KeepWorld : EAttachmentRule::KeepRelative;
		Emitter->AttachToComponent(AttachToComponent, FAttachmentTransformRules(Rule, false), AttachPointName);
	}
	return Emitter;
}
