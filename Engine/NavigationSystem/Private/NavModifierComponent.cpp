/*
 * Keeps a modifier known to the navigation builder while its component is in play. The box is
 * worked out anew at each use, and is marked dirty when the modifier appears, changes its area or
 * goes away.
 */
#include "NavModifierComponent.h"

#include "GameFramework/Actor.h"
#include "NavMesh/NavMeshBuilder.h"
#include "NavigationSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(NavModifierComponent)

FBox UNavModifierComponent::GetNavigationBounds() const
{
	const AActor* const Owner = GetOwner();
	const FBox Collision = Owner ? Owner->GetComponentsBoundingBox() : FBox(ForceInit);
	// Without an owner the result is an invalid box. The failsafe box is centred on the actor's
	// location.
	return Owner && !Collision.IsValid ? FBox::BuildAABB(Owner->GetActorLocation(), FailsafeExtent) : Collision;
}

void UNavModifierComponent::SetAreaClass(TSubclassOf<UNavArea> NewAreaClass)
{
	AreaClass = NewAreaClass;
	// Before play starts only the class is stored, since BeginPlay marks the box anyway.
	if (UNavigationSystemV1* const System = HasBegunPlay() ? UNavigationSystemV1::GetCurrent(this) : nullptr)
	{
		System->AddDirtyArea(GetNavigationBounds());
	}
}

void UNavModifierComponent::BeginPlay()
{
	Super::BeginPlay();
	if (UNavigationSystemV1* const System = UNavigationSystemV1::GetCurrent(this))
	{
		System->Builder->AddModifier(*this);
		System->AddDirtyArea(GetNavigationBounds());
	}
}

void UNavModifierComponent::EndPlay(const EEndPlayReason::Type EndPlayReason)
{
	if (UNavigationSystemV1* const System = UNavigationSystemV1::GetCurrent(this))
	{
		System->Builder->RemoveModifier(*this);
		System->AddDirtyArea(GetNavigationBounds());
	}
	Super::EndPlay(EndPlayReason);
}
