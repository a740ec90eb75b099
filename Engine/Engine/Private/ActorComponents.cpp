// The components of an actor: storing, finding, registering and initialising them.

#include "AI/NavigationSystemBase.h"
#include "Components/ActorComponent.h"
#include "Components/ChildActorComponent.h"
#include "Components/PrimitiveComponent.h"
#include "Components/SceneComponent.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"

// Keeps the list of components an actor owns, takes them through registration, initialisation and
// teardown, and derives the actor's bounds from them. OwnedComponents is the shared list behind
// the lookups and state changes; loops whose calls may change it walk a copy or use an index.
// Registration goes from parent to child and ends by setting bHasRegisteredAllComponents, and
// InitializeComponents skips what is not registered. The bounding boxes are built from registered
// primitive components, while the simple cylinder comes from the root alone.
UObject* AActor::AsObject(UActorComponent* Component) { return Component; }

void AActor::AddOwnedComponent(UActorComponent* Component)
{
	check(Component->GetOwner() == this);
	OwnedComponents.AddUnique(Component);
}

void AActor::RemoveOwnedComponent(UActorComponent* Component)
{
	OwnedComponents.Remove(Component);
	if (RootComponent == Component)
	{
		// The transform has to be saved before the pointer is cleared. ActorToWorld falls back to
		// this value, so an actor that loses its root stays where it was.
		TransformWithoutRoot = RootComponent->GetComponentTransform();
		RootComponent = nullptr;
	}
}

TArray<UActorComponent*, TInlineAllocator<24>> AActor::GetOwnedComponentsIncludingChildActors(bool bIncludeFromChildActors) const
{
	TArray<UActorComponent*, TInlineAllocator<24>> Result;
	for (const TObjectPtr<UActorComponent>& Component : OwnedComponents)
	{
		Result.Add(Component);
	}
	if (bIncludeFromChildActors)
	{
		// Num is fixed before the loop because the list grows inside it. What is appended for a
		// child actor already includes the components of its own child actors, so visiting those
		// entries too would add them twice.
		for (int32 Index = 0, Num = Result.Num(); Index < Num; ++Index)
		{
			const UChildActorComponent* ChildActorComponent = Cast<UChildActorComponent>(Result[Index]);
			if (const AActor* ChildActor = ChildActorComponent ? ChildActorComponent->GetChildActor() : nullptr)
			{
				Result.Append(ChildActor->GetOwnedComponentsIncludingChildActors(true));
			}
		}
	}
	return Result;
}

// Returns the first match in the order of OwnedComponents. A null class matches nothing.
UActorComponent* AActor::FindComponentByClass(const TSubclassOf<UActorComponent> ComponentClass) const
{
	if (UClass* Class = ComponentClass)
	{
		for (const TObjectPtr<UActorComponent>& Component : OwnedComponents)
		{
			if (Component->IsA(Class))
			{
				return Component;
			}
		}
	}
	return nullptr;
}

TArray<UActorComponent*> AActor::GetComponentsByTag(TSubclassOf<UActorComponent> ComponentClass, FName Tag) const
{
	TArray<UActorComponent*> Result;
	GetComponents(ComponentClass, Result);
	Result.RemoveAll([Tag](const UActorComponent* Component) { return !Component->ComponentHasTag(Tag); });
	return Result;
}

// ---------------------------------------------------------------------------------------------------------------------
// Registration and initialisation

void AActor::RegisterComponentAndParents(UActorComponent* Component)
{
	// RegisterAllComponents can reach the same component as the root, as a parent and by its
	// index. The test for registration makes the later visits harmless.
	if (!Component->IsRegistered() && Component->bAutoRegister && !Component->IsBeingDestroyed() && IsValid(Component))
	{
		const USceneComponent* SceneComponent = Cast<USceneComponent>(Component);
		USceneComponent* Parent = SceneComponent ? SceneComponent->GetAttachParent() : nullptr;
		// A parent is registered before its child, so that the child finds it ready. A parent that
		// belongs to another actor is left to that actor.
		if (Parent && Parent->GetOwner() == this)
		{
			RegisterComponentAndParents(Parent);
		}
		Component->RegisterComponentWithWorld(GetWorld());
	}
}

void AActor::RegisterAllComponents()
{
	PreRegisterAllComponents();
	if (RootComponent)
	{
		RegisterComponentAndParents(RootComponent);
	}
	for (int32 Index = 0; Index < OwnedComponents.Num(); ++Index) // by index, because a component may add others
	{
		RegisterComponentAndParents(OwnedComponents[Index]);
	}
	if (IsPendingKillPending())
	{
		return; // An event of a component has destroyed the actor.
	}
	bHasRegisteredAllComponents = true;
	PostRegisterAllComponents();
	FNavigationSystem::OnActorRegistered(*this);
}

void AActor::UnregisterAllComponents(bool bForReregister)
{
	for (UActorComponent* Component : GetOwnedComponentsIncludingChildActors(false))
	{
		// In a reregistration, components that do not allow it stay registered, and
		// RegisterAllComponents then passes over them.
		if (Component->IsRegistered() && (!bForReregister || Component->AllowReregistration()))
		{
			Component->UnregisterComponent();
		}
	}
	bHasRegisteredAllComponents = false;
	FNavigationSystem::OnActorUnregistered(*this);
	PostUnregisterAllComponents();
}

void AActor::ReregisterAllComponents()
{
	UnregisterAllComponents(true);
	RegisterAllComponents();
}

bool AActor::HasValidRootComponent() const { return RootComponent && RootComponent->IsRegistered(); }

void AActor::InitializeComponents()
{
	for (UActorComponent* Component : GetOwnedComponentsIncludingChildActors(false))
	{
		if (Component->IsRegistered())
		{
			// The two steps have separate guards. A repeated call does not initialise a component
			// twice, but it does activate an auto-activating component that has been switched off
			// in the meantime.
			if (Component->bAutoActivate && !Component->IsActive())
			{
				Component->Activate(true);
			}
			if (Component->bWantsInitializeComponent && !Component->HasBeenInitialized())
			{
				Component->InitializeComponent();
			}
		}
	}
}

void AActor::UninitializeComponents()
{
	for (UActorComponent* Component : GetOwnedComponentsIncludingChildActors(false))
	{
		if (Component->HasBeenInitialized())
		{
			Component->UninitializeComponent();
		}
	}
}

void AActor::MarkComponentsRenderStateDirty()
{
	for (UActorComponent* Component : OwnedComponents)
	{
		Component->MarkRenderStateDirty();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Bounds

FBox AActor::GetComponentsBoundingBox(bool bNonColliding, bool bIncludeFromChildActors) const
{
	// ForceInit marks the box as invalid, and the first box added replaces it, so the world origin
	// does not slip into the bounds. If no component matches, the box stays invalid.
	FBox Box(ForceInit);
	ForEachComponent<UPrimitiveComponent>(bIncludeFromChildActors,
		[&Box, bNonColliding](const UPrimitiveComponent* Component)
		{
			if (Component->IsRegistered() && (bNonColliding || Component->IsCollisionEnabled()))
			{
				Box += Component->Bounds.GetBox();
			}
		});
	return Box;
}

FBox AActor::CalculateComponentsBoundingBoxInLocalSpace(bool bNonColliding, bool bIncludeFromChildActors) const
{
	FBox Box(ForceInit);
	const FTransform ToActor = ActorToWorld().Inverse();
	ForEachComponent<UPrimitiveComponent>(bIncludeFromChildActors,
		[&](const UPrimitiveComponent* Component)
		{
			if (Component->IsRegistered() && (bNonColliding || Component->IsCollisionEnabled()))
			{
				// The bounds are calculated afresh in the space of the actor. Converting the
				// finished world box instead would give a looser box for a rotated actor.
				Box += Component->CalcBounds(Component->GetComponentTransform() * ToActor).GetBox();
			}
		});
	return Box;
}

void AActor::GetActorBounds(bool bOnlyCollidingComponents, FVector& Origin, FVector& BoxExtent, bool bIncludeFromChildActors) const
{
	// The flag is inverted on the way: asking for colliding components only means passing false
	// for bNonColliding.
	GetComponentsBoundingBox(!bOnlyCollidingComponents, bIncludeFromChildActors).GetCenterAndExtents(Origin, BoxExtent);
}

void AActor::GetSimpleCollisionCylinder(float& CollisionRadius, float& CollisionHalfHeight) const
{
	// Both values are zeroed first, so an actor without a registered root has a cylinder of size
	// zero. The three getters below rely on this, as they pass in uninitialised variables.
	CollisionRadius = CollisionHalfHeight = 0.f;
	if (RootComponent && RootComponent->IsRegistered())
	{
		RootComponent->CalcBoundingCylinder(CollisionRadius, CollisionHalfHeight);
	}
}

float AActor::GetSimpleCollisionRadius() const
{
	float Radius, HalfHeight;
	GetSimpleCollisionCylinder(Radius, HalfHeight);
	return Radius;
}

float AActor::GetSimpleCollisionHalfHeight() const
{
	float Radius, HalfHeight;
	GetSimpleCollisionCylinder(Radius, HalfHeight);
	return HalfHeight;
}

FVector AActor::GetSimpleCollisionCylinderExtent() const
{
	float Radius, HalfHeight;
	GetSimpleCollisionCylinder(Radius, HalfHeight);
	return FVector(Radius, Radius, HalfHeight);
}
