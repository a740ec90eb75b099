/*
 * Spawns an actor that exists while its component is registered. Registration creates and attaches
 * it; unregistering or destroying the component destroys it. ChildActor holds the one instance:
 * creation does nothing while it is set, and destruction clears it, so both can be called
 * repeatedly.
 */
#include "Components/ChildActorComponent.h"

#include "Engine/World.h"
#include "GameFramework/Actor.h"

void UChildActorComponent::CreateChildActor()
{
	UWorld* World = GetWorld();
	if (!ChildActorClass || ChildActor || !World || World->bIsTearingDown || !GetOwner() || GetOwner()->IsTemplate())
	{
		return;
	}
	if (World->GetNetMode() == NM_Client && GetDefault<AActor>(ChildActorClass)->GetIsReplicated())
	{
		return; // the server replicates its child actor
	}
	FActorSpawnParameters Params;
	Params.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	// Construction waits for FinishSpawning, so ChildActor is already assigned when the new actor
	// is constructed.
	Params.bDeferConstruction = true;
	Params.OverrideLevel = GetOwner()->GetLevel();
	Params.Owner = GetOwner();
	Params.ObjectFlags = EObjectFlags(RF_Transient);
	ChildActor = World->SpawnActor(ChildActorClass, &GetComponentTransform(), Params);
	if (ChildActor)
	{
		ChildActor->FinishSpawning(GetComponentTransform(), true);
		ChildActor->AttachToComponent(this, FAttachmentTransformRules::SnapToTargetNotIncludingScale);
	}
}

void UChildActorComponent::DestroyChildActor()
{
	if (ChildActor && !ChildActor->IsPendingKillPending() && ChildActor->HasAuthority())
	{
		ChildActor->Destroy();
	}
	// Cleared even if the actor was not destroyed above, so that the next registration can spawn
	// another.
	ChildActor = nullptr;
}

void UChildActorComponent::OnRegister()
{
	Super::OnRegister();
	CreateChildActor();
}

void UChildActorComponent::OnUnregister()
{
	Super::OnUnregister();
	DestroyChildActor();
}

void UChildActorComponent::OnComponentDestroyed(bool bDestroyingHierarchy)
{
	Super::OnComponentDestroyed(bDestroyingHierarchy);
	DestroyChildActor();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(ChildActorComponent)
