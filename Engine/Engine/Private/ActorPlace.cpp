// The transform of an actor, its attachment to other actors, and its point of view.

#include "Camera/CameraComponent.h"
#include "Components/PrimitiveComponent.h"
#include "Components/SceneComponent.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Net/Core/PushModel/PushModel.h"

// Places an actor in the world, attaches it to others, and supplies the point from which it sees
// or is viewed. The root component holds the transform if there is one; otherwise
// TransformWithoutRoot does, and ActorToWorld and the absolute setters choose between them.
// Absolute moves, offsets and local rotations end in the quaternion form of
// SetActorLocationAndRotation, while the relative setters go straight to the root. Attachment also
// belongs to the root, so attached actors are found by searching the component tree. CalcCamera
// prefers an active camera component and falls back to the actor's eyes.
const FTransform& AActor::ActorToWorld() const { return RootComponent ? RootComponent->GetComponentTransform() : TransformWithoutRoot; }

FVector AActor::GetVelocity() const { return RootComponent ? RootComponent->GetComponentVelocity() : FVector::ZeroVector; }

bool AActor::SetRootComponent(USceneComponent* NewRootComponent)
{
	// A component of another actor is refused and the present root stays. Null is accepted and
	// leaves the actor without a root.
	if (NewRootComponent && NewRootComponent->GetOwner() != this)
	{
		return false;
	}
	RootComponent = NewRootComponent;
	return true;
}

bool AActor::SetActorLocation(const FVector& NewLocation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	return SetActorLocationAndRotation(NewLocation, GetActorQuat(), bSweep, OutSweepHitResult, Teleport);
}

bool AActor::SetActorRotation(FRotator NewRotation, ETeleportType Teleport) { return SetActorRotation(NewRotation.Quaternion(), Teleport); }

bool AActor::SetActorRotation(const FQuat& NewRotation, ETeleportType Teleport)
{
	return SetActorLocationAndRotation(GetActorLocation(), NewRotation, false, nullptr, Teleport);
}

bool AActor::SetActorLocationAndRotation(FVector NewLocation, FRotator NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	return SetActorLocationAndRotation(NewLocation, NewRotation.Quaternion(), bSweep, OutSweepHitResult, Teleport);
}

bool AActor::SetActorLocationAndRotation(FVector NewLocation, const FQuat& NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	if (RootComponent)
	{
		// MoveComponent takes an offset, not a target: moving from X 100 to X 250 passes 150. With
		// a sweep the root may stop short of the target, so read the location again instead of
		// assuming NewLocation.
		return RootComponent->MoveComponent(NewLocation - GetActorLocation(), NewRotation, bSweep, OutSweepHitResult, MOVECOMP_NoFlags, Teleport);
	}
	TransformWithoutRoot.SetLocation(NewLocation);
	TransformWithoutRoot.SetRotation(NewRotation);
	return true;
}

bool AActor::SetActorTransform(const FTransform& NewTransform, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	// The scale is set even if the move fails, and the result speaks only for location and
	// rotation.
	const bool bMoved = SetActorLocationAndRotation(NewTransform.GetLocation(), NewTransform.GetRotation(), bSweep, OutSweepHitResult, Teleport);
	SetActorScale3D(NewTransform.GetScale3D());
	return bMoved;
}

void AActor::SetActorScale3D(FVector NewScale3D)
{
	if (RootComponent)
	{
		RootComponent->SetWorldScale3D(NewScale3D);
	}
	else
	{
		TransformWithoutRoot.SetScale3D(NewScale3D);
	}
}

void AActor::SetActorRelativeLocation(FVector NewRelativeLocation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	// Without a root there is no parent to be relative to, so nothing happens. SetActorLocation
	// differs here, as it then writes to TransformWithoutRoot.
	if (RootComponent)
	{
		RootComponent->SetRelativeLocation(NewRelativeLocation, bSweep, OutSweepHitResult, Teleport);
	}
}

void AActor::SetActorRelativeRotation(FRotator NewRelativeRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	if (RootComponent)
	{
		RootComponent->SetRelativeRotation(NewRelativeRotation, bSweep, OutSweepHitResult, Teleport);
	}
}

void AActor::SetActorRelativeRotation(const FQuat& NewRelativeRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	if (RootComponent)
	{
		RootComponent->SetRelativeRotation(NewRelativeRotation, bSweep, OutSweepHitResult, Teleport);
	}
}

void AActor::AddActorWorldOffset(FVector DeltaLocation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetActorLocation(GetActorLocation() + DeltaLocation, bSweep, OutSweepHitResult, Teleport);
}

void AActor::AddActorLocalRotation(FRotator DeltaRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	AddActorLocalRotation(DeltaRotation.Quaternion(), bSweep, OutSweepHitResult, Teleport);
}

void AActor::AddActorLocalRotation(const FQuat& DeltaRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	// The delta stands on the right, which turns the actor about its own axes. The reverse order
	// would turn it about the axes of the world.
	SetActorLocationAndRotation(GetActorLocation(), GetActorQuat() * DeltaRotation, bSweep, OutSweepHitResult, Teleport);
}

float AActor::GetSquaredDistanceTo(const AActor* OtherActor) const
{
	// A null actor gives 0, the same as one at this very spot, so a caller looking for the nearest
	// actor has to test for null itself. GetDistanceTo does the same.
	return OtherActor ? static_cast<float>((GetActorLocation() - OtherActor->GetActorLocation()).SizeSquared()) : 0.f;
}

float AActor::GetDistanceTo(const AActor* OtherActor) const
{
	return OtherActor ? static_cast<float>((GetActorLocation() - OtherActor->GetActorLocation()).Size()) : 0.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// Attachment

bool AActor::AttachToActor(AActor* ParentActor, const FAttachmentTransformRules& AttachmentRules, FName SocketName)
{
	return ParentActor && AttachToComponent(ParentActor->GetDefaultAttachComponent(), AttachmentRules, SocketName);
}

bool AActor::AttachToComponent(USceneComponent* Parent, const FAttachmentTransformRules& AttachmentRules, FName SocketName)
{
	return RootComponent && Parent && RootComponent->AttachToComponent(Parent, AttachmentRules, SocketName);
}

void AActor::DetachFromActor(const FDetachmentTransformRules& DetachmentRules)
{
	if (RootComponent)
	{
		RootComponent->DetachFromComponent(DetachmentRules);
	}
}

AActor* AActor::GetAttachParentActor() const
{
	const USceneComponent* Parent = RootComponent ? RootComponent->GetAttachParent() : nullptr;
	return Parent ? Parent->GetOwner() : nullptr;
}

FName AActor::GetAttachParentSocketName() const { return RootComponent ? RootComponent->GetAttachSocketName() : FName(); }

void AActor::GetAttachedActors(TArray<AActor*>& OutActors, bool bResetArray, bool bRecursivelyIncludeAttachedActors) const
{
	if (bResetArray)
	{
		OutActors.Reset();
	}
	// Open holds the components of this actor that are still to be searched, since others may be
	// attached to any component below the root. A child of this actor is searched further; a child
	// of another owner adds that owner and ends the branch.
	TArray<const USceneComponent*, TInlineAllocator<24>> Open;
	if (RootComponent)
	{
		Open.Add(RootComponent);
	}
	while (Open.Num() > 0)
	{
		for (const TObjectPtr<USceneComponent>& Child : Open.Pop()->GetAttachChildren())
		{
			AActor* Owner = Child ? Child->GetOwner() : nullptr;
			if (Owner == this)
			{
				Open.Add(Child);
			}
			else if (Owner && !OutActors.Contains(Owner))
			{
				OutActors.Add(Owner);
				if (bRecursivelyIncludeAttachedActors)
				{
					// The list is passed on without a reset and doubles as the record of visited
					// actors, which also ends a cycle. An actor that the caller put there
					// beforehand, with bResetArray false, is therefore not searched either.
					Owner->GetAttachedActors(OutActors, false, true);
				}
			}
		}
	}
}

// The walk starts at the parent, so an actor does not count as attached to itself. A null Other
// gives false.
bool AActor::IsAttachedTo(const AActor* Other) const
{
	for (const AActor* Parent = GetAttachParentActor(); Parent; Parent = Parent->GetAttachParentActor())
	{
		if (Parent == Other)
		{
			return true;
		}
	}
	return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sight

void AActor::GetActorEyesViewPoint(FVector& OutLocation, FRotator& OutRotation) const
{
	OutLocation = GetActorLocation();
	OutRotation = GetActorRotation();
}

FVector AActor::GetTargetLocation(AActor* RequestedBy) const { return GetActorLocation(); }

static UCameraComponent* FindActiveCamera(const AActor& Actor)
{
	for (UActorComponent* const Component : Actor.GetComponents())
	{
		UCameraComponent* const Camera = Cast<UCameraComponent>(Component);
		if (Camera && Camera->IsActive())
		{
			return Camera;
		}
	}
	return nullptr;
}

bool AActor::HasActiveCameraComponent(bool bForceFindCamera) const
{
	// Forcing overrides the flag of the actor, but an active camera component is still needed.
	return (bFindCameraComponentWhenViewTarget || bForceFindCamera) && FindActiveCamera(*this);
}

void AActor::CalcCamera(float DeltaTime, FMinimalViewInfo& OutResult)
{
	if (UCameraComponent* const Camera = bFindCameraComponentWhenViewTarget ? FindActiveCamera(*this) : nullptr)
	{
		Camera->GetCameraView(DeltaTime, OutResult);
	}
	else
	{
		GetActorEyesViewPoint(OutResult.Location, OutResult.Rotation);
	}
}

void AActor::BecomeViewTarget(APlayerController* PC) {}

void AActor::EndViewTarget(APlayerController* PC) {}

void AActor::SetActorHiddenInGame(bool bNewHidden)
{
	if (bHidden != bNewHidden)
	{
		bHidden = bNewHidden;
		MARK_PROPERTY_DIRTY_FROM_NAME(AActor, bHidden, this);
		// This updates the machine where the call was made. A client does the same in OnRep_Hidden
		// once the replicated value arrives.
		MarkComponentsRenderStateDirty();
	}
}

float AActor::GetLastRenderTime() const
{
	// The start value lies well before the start of the world, so an actor without primitive
	// components does not look freshly rendered in a young world. At a world time of 5,
	// WasRecentlyRendered compares 1005 with the tolerance.
	float Latest = -1000.f;
	for (const UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>(this))
	{
		Latest = FMath::Max(Latest, Primitive->GetLastRenderTime());
	}
	return Latest;
}

bool AActor::WasRecentlyRendered(float Tolerance) const
{
	const UWorld* const World = GetWorld();
	return World && World->GetTimeSeconds() - GetLastRenderTime() <= Tolerance;
}
