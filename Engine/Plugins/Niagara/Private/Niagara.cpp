/*
 * Spawns and ends particle effects as components. A spawn configures a component, registers it
 * and, if asked, activates it with a timer whose expiry calls Deactivate. Deactivation is also the
 * point at which an auto-destroying component removes itself.
 */
#include "Engine/World.h"
#include "GameFramework/WorldSettings.h"
#include "NiagaraComponent.h"
#include "NiagaraDataInterfaceArrayFunctionLibrary.h"
#include "NiagaraFunctionLibrary.h"
#include "NiagaraSystem.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(NiagaraComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NiagaraDataInterfaceArrayFunctionLibrary)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NiagaraFunctionLibrary)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NiagaraSystem)

UNiagaraComponent::UNiagaraComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	bAutoActivate = true;
	SetCollisionEnabled(ECollisionEnabled::NoCollision);
}

void UNiagaraComponent::Deactivate()
{
	Super::Deactivate();
	if (bAutoDestroy)
	{
		DestroyComponent();
	}
}

UNiagaraComponent* UNiagaraFunctionLibrary::SpawnSystemAtLocation(const UObject* WorldContextObject, UNiagaraSystem* SystemTemplate, FVector Location,
	FRotator Rotation, FVector Scale, bool bAutoDestroy, bool bAutoActivate, ENCPoolMethod PoolingMethod, bool bPreCullCheck)
{
	UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	if (!World || !SystemTemplate)
	{
		return nullptr;
	}
	// The world settings actor is the outer, so the component has an owner through which it can be
	// registered with the world.
	UNiagaraComponent* const Component = NewObject<UNiagaraComponent>(World->GetWorldSettings());
	Component->SetAsset(SystemTemplate);
	Component->SetAutoDestroy(bAutoDestroy);
	Component->SetRelativeTransform(FTransform(Rotation, Location, Scale));
	// Set before registration, because the constructor turned automatic activation on and
	// registering could otherwise start an effect that the caller wanted idle.
	Component->bAutoActivate = bAutoActivate;
	Component->RegisterComponent();
	if (bAutoActivate)
	{
		Component->Activate();
		FTimerHandle Finish;
		// A duration of 2 deactivates the effect after two seconds. A duration of 0 starts no
		// timer, so the effect runs until someone deactivates it. The timer does not need the
		// local handle to keep running.
		World->GetTimerManager().SetTimer(Finish, Component, &UNiagaraComponent::Deactivate, SystemTemplate->EffectDuration);
	}
	return Component;
}

void UNiagaraDataInterfaceArrayFunctionLibrary::SetNiagaraArrayVector(UNiagaraComponent* NiagaraSystem, FName OverrideName, const TArray<FVector>& ArrayData)
{
	if (NiagaraSystem)
	{
		NiagaraSystem->RecordedVectorArrays.Add(OverrideName, ArrayData);
	}
}
