/*
 * Keeps a tree of components, each with a transform relative to its parent and a world transform
 * derived from it. Setters of location and rotation turn their input into a world move for
 * MoveComponent, which converts it back to relative values; UpdateComponentToWorld then recomputes
 * the world transform here and in everything attached below. AttachParent names the wanted parent
 * and ListedBy the one whose AttachChildren holds this component, and JoinParent brings the two
 * into line. Registration, attachment and replication all rely on that step before they update the
 * transform. Overlaps and the physics volume are refreshed after a move.
 */
#include "Components/SceneComponent.h"

#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/PhysicsVolume.h"
#include "Misc/WorldAccessCheck.h"
#include "Net/Core/PushModel/PushModel.h"
#include "UObject/UnrealType.h"

DEFINE_LOG_CATEGORY_STATIC(LogSceneComponent, Log, All);

// The last argument of the attachment rules is bWeldSimulatedBodies, and that of the detachment
// rules is bCallModify.
FAttachmentTransformRules FAttachmentTransformRules::KeepRelativeTransform(EAttachmentRule::KeepRelative, false);
FAttachmentTransformRules FAttachmentTransformRules::KeepWorldTransform(EAttachmentRule::KeepWorld, false);
FAttachmentTransformRules FAttachmentTransformRules::SnapToTargetNotIncludingScale(
	EAttachmentRule::SnapToTarget, EAttachmentRule::SnapToTarget, EAttachmentRule::KeepWorld, false);
FAttachmentTransformRules FAttachmentTransformRules::SnapToTargetIncludingScale(EAttachmentRule::SnapToTarget, false);
FDetachmentTransformRules FDetachmentTransformRules::KeepRelativeTransform(EDetachmentRule::KeepRelative, true);
FDetachmentTransformRules FDetachmentTransformRules::KeepWorldTransform(EDetachmentRule::KeepWorld, true);

// Detachment has no target to snap to, so SnapToTarget becomes KeepWorld like any rule other than
// KeepRelative.
FDetachmentTransformRules::FDetachmentTransformRules(const FAttachmentTransformRules& AttachmentRules, bool bInCallModify)
	: LocationRule(AttachmentRules.LocationRule == EAttachmentRule::KeepRelative ? EDetachmentRule::KeepRelative : EDetachmentRule::KeepWorld)
	, RotationRule(AttachmentRules.RotationRule == EAttachmentRule::KeepRelative ? EDetachmentRule::KeepRelative : EDetachmentRule::KeepWorld)
	, ScaleRule(AttachmentRules.ScaleRule == EAttachmentRule::KeepRelative ? EDetachmentRule::KeepRelative : EDetachmentRule::KeepWorld)
	, bCallModify(bInCallModify)
{}

// RelativeQuatCache and RelativeQuatCacheOf start as a matching pair, identity and zero, so
// GetRelativeQuat can use the cache from the beginning.
USceneComponent::USceneComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, Mobility(EComponentMobility::Movable)
	, bHiddenInGame(false)
	, bUseAttachParentBound(false)
	, bWantsOnUpdateTransform(false)
	, bShouldUpdatePhysicsVolume(false)
	, Bounds(FVector::ZeroVector, FVector::ZeroVector, 0.0)
	, ComponentVelocity(FVector::ZeroVector)
	, RelativeQuatCache(FQuat::Identity)
	, RelativeQuatCacheOf(FRotator::ZeroRotator)
	, RelativeLocation(FVector::ZeroVector)
	, RelativeRotation(FRotator::ZeroRotator)
	, RelativeScale3D(FVector::OneVector)
	, bAbsoluteLocation(false)
	, bAbsoluteRotation(false)
	, bAbsoluteScale(false)
	, bVisible(true)
{}

// ---------------------------------------------------------------------------------------------------------------------
// Transform

FQuat USceneComponent::GetRelativeQuat() const { return RelativeRotation == RelativeQuatCacheOf ? RelativeQuatCache : RelativeRotation.Quaternion(); }

// Sets the rotation as a quaternion and as the rotator made from it. GetRelativeQuat returns the
// exact quaternion while RelativeRotation still equals that rotator, which avoids rounding from
// repeated conversion. When replication writes RelativeRotation directly, the two differ and the
// cache is passed over without being reset.
void USceneComponent::KeepRelativeQuat(const FQuat& NewQuat)
{
	RelativeQuatCache = NewQuat.GetNormalized();
	RelativeRotation = RelativeQuatCacheOf = RelativeQuatCache.Rotator();
}

FTransform USceneComponent::CalcNewComponentToWorld(const FTransform& NewRelativeTransform) const
{
	// Without a parent the relative values are the world values, and the bAbsolute flags make no
	// difference.
	if (!AttachParent)
	{
		return NewRelativeTransform;
	}
	const FTransform ParentToWorld = AttachParent->GetSocketTransform(AttachSocketName);
	// The left transform is applied first. With a relative location of (100, 0, 0) and an
	// unrotated parent at (50, 0, 0) with scale 2, the result is 100 * 2 + 50 = 250 on X. With
	// bAbsoluteLocation it is 100.
	FTransform Result = NewRelativeTransform * ParentToWorld;
	if (bAbsoluteLocation)
	{
		Result.SetLocation(NewRelativeTransform.GetLocation());
	}
	if (bAbsoluteRotation)
	{
		Result.SetRotation(NewRelativeTransform.GetRotation());
	}
	if (bAbsoluteScale)
	{
		Result.SetScale3D(NewRelativeTransform.GetScale3D());
	}
	return Result;
}

/** Marks the relative transform, the attachment and the visibility for replication. The net driver sends those of them that have changed. */
static void MarkScenePropertiesDirty(const USceneComponent* Component)
{
	if (!Component->GetIsReplicated() || !Component->IsRegistered())
	{
		return;
	}
	// EFieldIterationFlags::None leaves out the properties of base classes, so only those declared
	// by USceneComponent itself are marked.
	for (TFieldIterator<FProperty> It(USceneComponent::StaticClass(), EFieldIterationFlags::None); It; ++It)
	{
		if (It->HasAnyPropertyFlags(CPF_Net))
		{
			MARK_PROPERTY_DIRTY(Component, *It);
		}
	}
}

// Recomputes the world transform of this component and then of its whole subtree. A child reads
// its parent's world transform, so the parent has to be finished before the recursion.
void USceneComponent::UpdateToWorld(const FQuat& RelativeQuat, EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport)
{
	CheckWorldAccessIf(IsRegistered(), TEXT("Moving a component"));
	const FTransform NewTransform = CalcNewComponentToWorld(FTransform(RelativeQuat, RelativeLocation, RelativeScale3D));
	// Differences within the tolerance count as no move, which spares the bounds and the listeners
	// an update.
	const bool bChanged = !ComponentToWorld.Equals(NewTransform, UE_SMALL_NUMBER);
	if (bChanged)
	{
		// The transform and the bounds are both stored before anyone is told, so that listeners
		// read the new values.
		ComponentToWorld = NewTransform;
		UpdateBounds();
		if (IsRegistered())
		{
			OnUpdateTransform(UpdateTransformFlags, Teleport);
			TransformUpdated.Broadcast(this, UpdateTransformFlags, Teleport);
		}
	}
	// The children are updated even if this component has not moved. One that was not registered may have missed an earlier change.
	for (USceneComponent* Child : AttachChildren)
	{
		if (Child)
		{
			// PropagateFromParent lets OnUpdateTransform tell a move of the parent from a move of
			// the child itself.
			Child->UpdateToWorld(Child->GetRelativeQuat(), UpdateTransformFlags | EUpdateTransformFlags::PropagateFromParent, Teleport);
		}
	}
}

void USceneComponent::UpdateComponentToWorld(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport)
{
	// Only this component is marked. When a parent moves, the relative values of its children stay
	// the same, so the recursion in UpdateToWorld has nothing to replicate.
	MarkScenePropertiesDirty(this);
	UpdateToWorld(GetRelativeQuat(), UpdateTransformFlags, Teleport);
}

void USceneComponent::ConditionalUpdateComponentToWorld() { UpdateComponentToWorld(); }

void USceneComponent::OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport) {}

// Turns a world location and rotation into relative values, stores them and updates the subtree.
// Returns true only if the relative values changed, which MoveComponentImpl uses to decide whether
// overlaps need a refresh.
bool USceneComponent::InternalSetWorldLocationAndRotation(FVector NewLocation, const FQuat& NewQuat, bool bNoPhysics, ETeleportType Teleport)
{
	CheckWorldAccessIf(IsRegistered(), TEXT("Moving a component"));
	FTransform NewWorld(NewQuat, NewLocation, ComponentToWorld.GetScale3D());
	FVector NewRelativeLocation = NewLocation;
	FQuat NewRelativeQuat = NewQuat;
	if (AttachParent)
	{
		// The reverse of the product in CalcNewComponentToWorld. For an unrotated parent at (50,
		// 0, 0) with scale 2, a world X of 250 gives (250 - 50) / 2 = 100. Parts marked absolute
		// keep the world value.
		const FTransform Relative = NewWorld.GetRelativeTransform(AttachParent->GetSocketTransform(AttachSocketName));
		if (!bAbsoluteLocation)
		{
			NewRelativeLocation = Relative.GetLocation();
		}
		if (!bAbsoluteRotation)
		{
			NewRelativeQuat = Relative.GetRotation();
		}
	}
	if (NewRelativeLocation == RelativeLocation && NewRelativeQuat == GetRelativeQuat())
	{
		if (!ComponentToWorld.GetLocation().Equals(NewLocation, UE_SMALL_NUMBER) || !ComponentToWorld.GetRotation().Equals(NewQuat, UE_SMALL_NUMBER))
		{
			UpdateComponentToWorld(EUpdateTransformFlags::None, Teleport); // the replicated values were already set, but had no effect yet
		}
		return false;
	}
	RelativeLocation = NewRelativeLocation;
	KeepRelativeQuat(NewRelativeQuat);
	// SkipPhysicsUpdate only travels along as a flag for OnUpdateTransform. The transforms of this
	// component and its children are updated either way.
	UpdateComponentToWorld(bNoPhysics ? EUpdateTransformFlags::SkipPhysicsUpdate : EUpdateTransformFlags::None, Teleport);
	return true;
}

bool USceneComponent::MoveComponent(
	const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult* Hit, EMoveComponentFlags MoveFlags, ETeleportType Teleport)
{
	return MoveComponentImpl(Delta, NewRotation, bSweep, Hit, MoveFlags, Teleport);
}

bool USceneComponent::MoveComponent(
	const FVector& Delta, const FRotator& NewRotation, bool bSweep, FHitResult* Hit, EMoveComponentFlags MoveFlags, ETeleportType Teleport)
{
	return MoveComponentImpl(Delta, NewRotation.Quaternion(), bSweep, Hit, MoveFlags, Teleport);
}

bool USceneComponent::MoveComponentImpl(
	const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult* OutHit, EMoveComponentFlags MoveFlags, ETeleportType Teleport)
{
	if (OutHit)
	{
		*OutHit = FHitResult(1.f); // a component without a shape is never blocked
	}
	// The move is a plain placement at the current world location plus Delta. NewRotation is the
	// final world rotation, not a difference.
	const bool bMoved = InternalSetWorldLocationAndRotation(
		GetComponentLocation() + Delta, NewRotation, EnumHasAnyFlags(MoveFlags, MOVECOMP_SkipPhysicsMove), Teleport);
	if (bMoved && IsRegistered())
	{
		UpdateOverlaps();
	}
	return bMoved;
}

void USceneComponent::SetWorldLocation(FVector NewLocation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetWorldLocationAndRotation(NewLocation, GetComponentQuat(), bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetWorldRotation(FRotator NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetWorldRotation(NewRotation.Quaternion(), bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetWorldRotation(const FQuat& NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetWorldLocationAndRotation(GetComponentLocation(), NewRotation, bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetWorldLocationAndRotation(FVector NewLocation, FRotator NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetWorldLocationAndRotation(NewLocation, NewRotation.Quaternion(), bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetWorldLocationAndRotation(
	FVector NewLocation, const FQuat& NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	// MoveComponent takes an offset, so the target is expressed as one from the current world
	// location. The rotation is passed on as it is.
	MoveComponent(NewLocation - GetComponentLocation(), NewRotation, bSweep, OutSweepHitResult, MOVECOMP_NoFlags, Teleport);
}

void USceneComponent::SetWorldScale3D(FVector NewScale)
{
	FVector Relative = NewScale;
	if (AttachParent && !bAbsoluteScale)
	{
		// Divides by the parent's scale on each axis: a world scale of 4 below a parent scale of 2
		// gives 2. The safe reciprocal yields 0 for an axis whose parent scale is about zero,
		// instead of dividing by it.
		Relative = NewScale * FTransform::GetSafeScaleReciprocal(AttachParent->GetSocketTransform(AttachSocketName).GetScale3D());
	}
	SetRelativeScale3D(Relative);
}

void USceneComponent::SetWorldTransform(const FTransform& NewTransform, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	// Before registration the world transform may be out of date, so an offset from it would be of
	// no use. The relative values are computed directly from the target, and all three parts take
	// effect in one update.
	if (!bSweep && !IsRegistered())
	{
		SetRelativeFromWorld(NewTransform);
		UpdateComponentToWorld(EUpdateTransformFlags::None, Teleport);
		return;
	}
	// Location and rotation take effect before the scale, so listeners to the first update see the
	// new place with the old scale.
	SetWorldLocationAndRotation(NewTransform.GetLocation(), NewTransform.GetRotation(), bSweep, OutSweepHitResult, Teleport);
	SetWorldScale3D(NewTransform.GetScale3D());
}

void USceneComponent::AddWorldOffset(FVector DeltaLocation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	MoveComponent(DeltaLocation, GetComponentQuat(), bSweep, OutSweepHitResult, MOVECOMP_NoFlags, Teleport);
}

void USceneComponent::SetRelativeLocation(FVector NewLocation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	// Passes the cached quaternion instead of RelativeRotation, so that a mere change of location
	// does not round the rotation.
	SetRelativeLocationAndRotation(NewLocation, GetRelativeQuat(), bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetRelativeRotation(FRotator NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetRelativeLocationAndRotation(RelativeLocation, NewRotation.Quaternion(), bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetRelativeRotation(const FQuat& NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetRelativeLocationAndRotation(RelativeLocation, NewRotation, bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetRelativeLocationAndRotation(
	FVector NewLocation, FRotator NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetRelativeLocationAndRotation(NewLocation, NewRotation.Quaternion(), bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetRelativeLocationAndRotation(
	FVector NewLocation, const FQuat& NewRotation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	if (!IsRegistered())
	{
		ConditionalUpdateComponentToWorld(); // The move is measured from the world transform, which SetupAttachment has left out of date.
	}
	// Converts the relative target to world space with the same rules for parent, socket and
	// absolute parts as a normal update. Relative moves can then take the same path through
	// MoveComponent as world moves, sweep included.
	const FTransform Desired = CalcNewComponentToWorld(FTransform(NewRotation, NewLocation, RelativeScale3D));
	MoveComponent(Desired.GetLocation() - GetComponentLocation(), Desired.GetRotation(), bSweep, OutSweepHitResult, MOVECOMP_NoFlags, Teleport);
}

void USceneComponent::SetRelativeScale3D(FVector NewScale3D)
{
	if (NewScale3D != RelativeScale3D)
	{
		// Scale does not pass through MoveComponent and is not swept, so this method does the
		// update and the overlap refresh itself.
		RelativeScale3D = NewScale3D;
		UpdateComponentToWorld();
		if (IsRegistered())
		{
			UpdateOverlaps();
		}
	}
}

void USceneComponent::SetRelativeTransform(const FTransform& NewTransform, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetRelativeLocationAndRotation(NewTransform.GetLocation(), NewTransform.GetRotation(), bSweep, OutSweepHitResult, Teleport);
	SetRelativeScale3D(NewTransform.GetScale3D());
}

void USceneComponent::AddRelativeLocation(FVector DeltaLocation, bool bSweep, FHitResult* OutSweepHitResult, ETeleportType Teleport)
{
	SetRelativeLocation(RelativeLocation + DeltaLocation, bSweep, OutSweepHitResult, Teleport);
}

void USceneComponent::SetAbsolute(bool bNewAbsoluteLocation, bool bNewAbsoluteRotation, bool bNewAbsoluteScale)
{
	bAbsoluteLocation = bNewAbsoluteLocation;
	bAbsoluteRotation = bNewAbsoluteRotation;
	bAbsoluteScale = bNewAbsoluteScale;
	// The relative values stay as they are and are only read differently. With a relative X of 100
	// below an unscaled, unrotated parent at 50, switching on bAbsoluteLocation moves the
	// component from 150 to 100.
	UpdateComponentToWorld();
}

// ---------------------------------------------------------------------------------------------------------------------
// Attachment

void USceneComponent::SetupAttachment(USceneComponent* InParent, FName InSocketName)
{
	if (ensureMsgf(!IsRegistered(),
			TEXT(
				"SetupAttachment should only be used to initialize AttachParent and AttachSocketName for a future AttachToComponent. Once a component is registered you must use AttachToComponent. (%s)"),
			*GetFullName())
		&& ensureMsgf(InParent != this, TEXT("Cannot attach a component to itself. (%s)"), *GetFullName()))
	{
		// Only notes the wish. The parent's AttachChildren does not contain this component until
		// OnRegister calls JoinParent.
		AttachParent = InParent;
		AttachSocketName = InSocketName;
	}
}

// Moves this component from the child list of ListedBy to that of AttachParent and tells both
// parents. The relative and world transforms are untouched, so callers have to update them
// afterwards.
void USceneComponent::JoinParent()
{
	// When both already agree nothing happens, so repeated calls neither add a child twice nor
	// repeat the notices.
	if (ListedBy != AttachParent)
	{
		if (ListedBy)
		{
			ListedBy->AttachChildren.Remove(this); // AttachParent was changed directly, as replication does
			ListedBy->OnChildDetached(this);
		}
		ListedBy = AttachParent;
		if (ListedBy)
		{
			ListedBy->AttachChildren.Add(this);
			ListedBy->OnChildAttached(this);
		}
	}
}

void USceneComponent::LeaveParent()
{
	// Cleared first, because JoinParent removes the component from its old parent only when
	// ListedBy differs from AttachParent. A parent that was merely set up, but never joined, gets
	// no notice.
	AttachParent = nullptr;
	AttachSocketName = FName();
	JoinParent();
}

// The counterpart of CalcNewComponentToWorld: picks the relative values that give this world
// transform under the current parent and socket. It only stores them, and the caller must follow
// with UpdateComponentToWorld.
void USceneComponent::SetRelativeFromWorld(const FTransform& NewWorldTransform)
{
	const FTransform Relative = AttachParent ? NewWorldTransform.GetRelativeTransform(AttachParent->GetSocketTransform(AttachSocketName)) : NewWorldTransform;
	RelativeLocation = bAbsoluteLocation ? NewWorldTransform.GetLocation() : Relative.GetLocation();
	KeepRelativeQuat(bAbsoluteRotation ? NewWorldTransform.GetRotation() : Relative.GetRotation());
	RelativeScale3D = bAbsoluteScale ? NewWorldTransform.GetScale3D() : Relative.GetScale3D();
}

/** Marks a changed attachment for replication. That of an actor's root component is replicated as a part of the actor. */
static void MarkAttachmentDirty(const USceneComponent* Component)
{
	const AActor* Actor = Component->GetOwner();
	if (Actor && Actor->GetRootComponent() == Component)
	{
		MARK_PROPERTY_DIRTY_FROM_NAME(AActor, AttachmentReplication, Actor);
	}
}

bool USceneComponent::AttachToComponent(USceneComponent* InParent, const FAttachmentTransformRules& AttachmentRules, FName InSocketName)
{
	if (!InParent || InParent == this || !IsValid(InParent))
	{
		return false;
	}
	// Attaching below one's own descendant would close a loop, and the walks up the parents and
	// the recursion down the children would never end.
	if (InParent->IsAttachedTo(this))
	{
		UE_LOG(LogSceneComponent, Warning, TEXT("AttachTo: '%s' already has '%s' below it: cannot attach it there"), *GetFullName(), *InParent->GetFullName());
		return false;
	}
	// Already in place, and no rule asks for a snap. ListedBy is compared too, since after
	// SetupAttachment the parent and socket match although the component has not joined yet.
	if (AttachParent == InParent && AttachSocketName == InSocketName && ListedBy == InParent && AttachmentRules.LocationRule != EAttachmentRule::SnapToTarget
		&& AttachmentRules.RotationRule != EAttachmentRule::SnapToTarget && AttachmentRules.ScaleRule != EAttachmentRule::SnapToTarget)
	{
		return true;
	}

	if (AttachmentRules.bWeldSimulatedBodies && IsAnySimulatingPhysics())
	{
		CastChecked<UPrimitiveComponent>(this)->SetSimulatePhysics(false); // A welded body moves with its parent.
	}

	// Both transforms are taken before the parent changes, because the steps below overwrite the
	// relative values.
	const FTransform OldWorld = ComponentToWorld;
	const FTransform OldRelative = GetRelativeTransform();
	LeaveParent();
	AttachParent = InParent;
	AttachSocketName = InSocketName;
	JoinParent();

	// Starts as if all three rules were KeepWorld, then replaces the parts with another rule. With
	// a world X of 250, an old relative X of 10 and a new unscaled, unrotated parent at 50,
	// KeepWorld gives 200, KeepRelative 10 and SnapToTarget 0.
	SetRelativeFromWorld(OldWorld);
	if (AttachmentRules.LocationRule != EAttachmentRule::KeepWorld)
	{
		RelativeLocation = AttachmentRules.LocationRule == EAttachmentRule::SnapToTarget ? FVector::ZeroVector : OldRelative.GetLocation();
	}
	if (AttachmentRules.RotationRule != EAttachmentRule::KeepWorld)
	{
		KeepRelativeQuat(AttachmentRules.RotationRule == EAttachmentRule::SnapToTarget ? FQuat::Identity : OldRelative.GetRotation());
	}
	if (AttachmentRules.ScaleRule != EAttachmentRule::KeepWorld)
	{
		RelativeScale3D = AttachmentRules.ScaleRule == EAttachmentRule::SnapToTarget ? FVector::OneVector : OldRelative.GetScale3D();
	}
	UpdateComponentToWorld(EUpdateTransformFlags::None, ETeleportType::TeleportPhysics);
	OnAttachmentChanged();
	MarkAttachmentDirty(this);
	if (IsRegistered())
	{
		UpdateOverlaps();
	}
	return true;
}

void USceneComponent::DetachFromComponent(const FDetachmentTransformRules& DetachmentRules)
{
	if (!AttachParent)
	{
		return;
	}
	// Once the parent is gone, relative values are world values, so KeepWorld only has to copy the
	// old world transform. KeepRelative leaves the numbers alone and the component may jump: a
	// relative X of 10 below an unscaled, unrotated parent at 50 goes from 60 to 10.
	const FTransform OldWorld = ComponentToWorld;
	LeaveParent();
	if (DetachmentRules.LocationRule == EDetachmentRule::KeepWorld)
	{
		RelativeLocation = OldWorld.GetLocation();
	}
	if (DetachmentRules.RotationRule == EDetachmentRule::KeepWorld)
	{
		KeepRelativeQuat(OldWorld.GetRotation());
	}
	if (DetachmentRules.ScaleRule == EDetachmentRule::KeepWorld)
	{
		RelativeScale3D = OldWorld.GetScale3D();
	}
	UpdateComponentToWorld();
	OnAttachmentChanged();
	MarkAttachmentDirty(this);
	// A component that is being destroyed has no use for new overlaps.
	if (IsRegistered() && !IsBeingDestroyed())
	{
		UpdateOverlaps();
	}
}

void USceneComponent::GetChildrenComponents(bool bIncludeAllDescendants, TArray<USceneComponent*>& Children) const
{
	// Whatever the caller had in the array is dropped.
	Children.Reset();
	for (USceneComponent* Child : AttachChildren)
	{
		Children.Add(Child);
	}
	// The result doubles as the work queue: Num() is read again on each pass and grows as
	// descendants are added. The order is level by level, direct children first and then their
	// children.
	for (int32 Index = 0; bIncludeAllDescendants && Index < Children.Num(); ++Index)
	{
		for (USceneComponent* Child : Children[Index]->AttachChildren)
		{
			Children.Add(Child);
		}
	}
}

// Walks up the parents, so it covers indirect attachment as well. A component does not count as
// attached to itself, and null gives false.
bool USceneComponent::IsAttachedTo(const USceneComponent* TestComp) const
{
	for (const USceneComponent* Parent = AttachParent; Parent && TestComp; Parent = Parent->AttachParent)
	{
		if (Parent == TestComp)
		{
			return true;
		}
	}
	return false;
}

// Returns the component itself when it has no parent, so the result is never null.
USceneComponent* USceneComponent::GetAttachmentRoot() const
{
	const USceneComponent* Top = this;
	while (Top->AttachParent)
	{
		Top = Top->AttachParent;
	}
	return const_cast<USceneComponent*>(Top);
}

AActor* USceneComponent::GetAttachmentRootActor() const { return GetAttachmentRoot()->GetOwner(); }

AActor* USceneComponent::GetAttachParentActor() const { return AttachParent ? AttachParent->GetOwner() : nullptr; }

// The socket name is not looked at here: any name stands for the component's own origin. That is
// why the transform is the identity in component and parent bone space.
FTransform USceneComponent::GetSocketTransform(FName InSocketName, ERelativeTransformSpace TransformSpace) const
{
	switch (TransformSpace)
	{
	// Without an owner there is no actor space, and the relative transform takes its place.
	case RTS_Actor: return GetOwner() ? ComponentToWorld.GetRelativeTransform(GetOwner()->GetTransform()) : GetRelativeTransform();
	case RTS_Component:
	case RTS_ParentBoneSpace: return FTransform::Identity;
	default: return ComponentToWorld;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Life

void USceneComponent::OnRegister()
{
	// Completes what SetupAttachment or a replicated parent left pending. It comes before the
	// transform update so that the parent also has this component in its list.
	JoinParent();
	UpdateComponentToWorld();
	// UpdateToWorld refreshes the bounds only if the transform changed. A component that stays at
	// the identity would otherwise keep the empty bounds from the constructor.
	UpdateBounds();
	Super::OnRegister();
}

void USceneComponent::OnUnregister() { Super::OnUnregister(); }

void USceneComponent::DestroyComponent(bool bPromoteChildren)
{
	if (IsBeingDestroyed())
	{
		return;
	}
	AActor* Owner = GetOwner();
	// A copy, because attaching and detaching the children below changes AttachChildren during the
	// loops.
	const TArray<TObjectPtr<USceneComponent>> Children = AttachChildren;
	if (bPromoteChildren && Owner)
	{
		// The heir takes over the children. It is the parent, unless this component is the actor's
		// root and a child of the same actor can replace it.
		USceneComponent* Heir = AttachParent;
		if (Owner->GetRootComponent() == this)
		{
			// The first child component of the same actor becomes the new root.
			for (USceneComponent* Child : Children)
			{
				if (Child && Child->GetOwner() == Owner)
				{
					Heir = Child;
					Child->DetachFromComponent(FDetachmentTransformRules::KeepWorldTransform);
					if (AttachParent)
					{
						// The new root takes the old root's place at the same parent and socket,
						// so that the actor stays attached to what it was attached to.
						Child->AttachToComponent(AttachParent, FAttachmentTransformRules::KeepWorldTransform, AttachSocketName);
					}
					Owner->SetRootComponent(Child);
					break;
				}
			}
		}
		for (USceneComponent* Child : Children)
		{
			// Without an heir the children stay here for now and are detached by the loop below.
			if (Child && Child != Heir && Heir)
			{
				Child->AttachToComponent(Heir, FAttachmentTransformRules::KeepWorldTransform);
			}
		}
	}
	// Handles the children that were not promoted: all of them without bPromoteChildren, or those
	// left for want of an owner or an heir. They keep their place in the world.
	for (USceneComponent* Child : TArray<TObjectPtr<USceneComponent>>(AttachChildren))
	{
		if (Child)
		{
			Child->DetachFromComponent(FDetachmentTransformRules::KeepWorldTransform);
		}
	}
	Super::DestroyComponent(bPromoteChildren);
	// Comes last, so that AttachParent is still set while the base class does its part.
	LeaveParent();
}

// ---------------------------------------------------------------------------------------------------------------------
// Bounds, visibility and collision

FBoxSphereBounds USceneComponent::CalcBounds(const FTransform& LocalToWorld) const
{
	// Without a shape the bounds are a single point at the component's location.
	return FBoxSphereBounds(LocalToWorld.GetLocation(), FVector::ZeroVector, 0.0);
}

// Borrowed bounds are copied from the parent, which UpdateToWorld has already updated by the time
// it reaches the children.
void USceneComponent::UpdateBounds() { Bounds = bUseAttachParentBound && AttachParent ? AttachParent->Bounds : CalcBounds(ComponentToWorld); }

void USceneComponent::CalcBoundingCylinder(float& CylinderRadius, float& CylinderHalfHeight) const
{
	// The distance from the centre to a corner of the box in the XY plane, so the cylinder
	// encloses the whole box: extents of 30 and 40 give a radius of 50.
	CylinderRadius = static_cast<float>(FMath::Sqrt(FMath::Square(Bounds.BoxExtent.X) + FMath::Square(Bounds.BoxExtent.Y)));
	CylinderHalfHeight = static_cast<float>(Bounds.BoxExtent.Z);
}

// The parent's state is not asked. Hiding a whole subtree therefore needs bPropagateToChildren in
// the setters.
bool USceneComponent::IsVisible() const { return bVisible && !bHiddenInGame; }

void USceneComponent::SetVisibility(bool bNewVisibility, bool bPropagateToChildren)
{
	if (bVisible != bNewVisibility)
	{
		bVisible = bNewVisibility;
		MarkScenePropertiesDirty(this);
		OnVisibilityChanged();
		MarkRenderStateDirty();
	}
	// Runs even if this component did not change, since its children may still differ.
	for (int32 Index = 0; bPropagateToChildren && Index < AttachChildren.Num(); ++Index)
	{
		AttachChildren[Index]->SetVisibility(bNewVisibility, true);
	}
}

void USceneComponent::SetHiddenInGame(bool NewHidden, bool bPropagateToChildren)
{
	if (bHiddenInGame != NewHidden)
	{
		bHiddenInGame = NewHidden;
		OnHiddenInGameChanged();
		MarkRenderStateDirty();
	}
	for (int32 Index = 0; bPropagateToChildren && Index < AttachChildren.Num(); ++Index)
	{
		AttachChildren[Index]->SetHiddenInGame(NewHidden, true);
	}
}

void USceneComponent::SetMobility(EComponentMobility::Type NewMobility)
{
	if (Mobility != NewMobility)
	{
		Mobility = NewMobility;
		// A component that cannot move must not be attached to one that can.
		for (USceneComponent* Child : AttachChildren)
		{
			// Mobility is ordered from Static over Stationary to Movable. Making this component
			// Movable raises a Static child as well, while making it Static leaves a Movable child
			// alone.
			if (Child && Child->Mobility < NewMobility)
			{
				Child->SetMobility(NewMobility);
			}
		}
		// Registers the component again with its new mobility, after the children have been
		// raised.
		ReregisterComponent();
	}
}

void USceneComponent::UpdateOverlaps(const TArray<FOverlapInfo>* PendingOverlaps, bool bDoNotifies, const TArray<FOverlapInfo>* OverlapsAtEndLocation)
{
	UpdateOverlapsImpl(PendingOverlaps, bDoNotifies, OverlapsAtEndLocation);
}

bool USceneComponent::UpdateOverlapsImpl(const TArray<FOverlapInfo>* PendingOverlaps, bool bDoNotifies, const TArray<FOverlapInfo>* OverlapsAtEndLocation)
{
	bool bCanSkip = true;
	// Notices sent during the update can attach or detach components, so the loop runs over a
	// copy. Up to 16 children fit in it without a heap allocation.
	for (USceneComponent* Child : TArray<TObjectPtr<USceneComponent>, TInlineAllocator<16>>(AttachChildren))
	{
		if (Child)
		{
			// The &= operator always evaluates the call, so each child is updated even after
			// another has returned false. The pending overlaps belong to this component and are
			// not handed down.
			bCanSkip &= Child->UpdateOverlapsImpl(nullptr, bDoNotifies);
		}
	}
	UpdatePhysicsVolume(bDoNotifies);
	// This component has no overlaps of its own here, so the answer depends on the children alone
	// and is true without any.
	return bCanSkip;
}

// Finds the volume that applies at the component's place, or the world's default volume if no
// other one does. Returns null without a world.
APhysicsVolume* USceneComponent::GetPhysicsVolume() const
{
	const UWorld* World = GetWorld();
	APhysicsVolume* Result = World ? World->GetDefaultPhysicsVolume() : nullptr;
	if (World)
	{
		// Adding a point to a box extends the box to contain it, so the component's own location
		// is covered even if the bounds do not reach it.
		const FBox Box = Bounds.GetBox() + GetComponentLocation();
		for (FConstPhysicsVolumeIterator It = World->GetNonDefaultPhysicsVolumeIterator(); It; ++It)
		{
			APhysicsVolume* Volume = It->Get();
			// The default volume gives way to any overlapping one, whatever its priority. After
			// that only a higher priority wins: with -5 found first, another -5 is ignored and -3
			// takes over. The box test comes before the more exact IsOverlapInVolume.
			if ((!Result || Volume->Priority > Result->Priority || Result == World->GetDefaultPhysicsVolume())
				&& Volume->GetRootComponent()->Bounds.GetBox().Intersect(Box) && Volume->IsOverlapInVolume(*this))
			{
				Result = Volume;
			}
		}
	}
	return Result;
}

void USceneComponent::UpdatePhysicsVolume(bool bTriggerNotifiers)
{
	// Components that have not asked for it through bShouldUpdatePhysicsVolume skip the search.
	const UWorld* World = bShouldUpdatePhysicsVolume ? GetWorld() : nullptr;
	if (!World)
	{
		return;
	}
	// A volume that was never recorded, or has since been destroyed, counts as the default one. A
	// first update outside all other volumes thus sends no notice.
	APhysicsVolume* const Old = ToldPhysicsVolume.IsValid() ? ToldPhysicsVolume.Get() : World->GetDefaultPhysicsVolume();
	APhysicsVolume* const New = GetPhysicsVolume();
	if (New == Old)
	{
		return;
	}
	// Recorded before the notices, so that a handler which moves the component again is compared
	// with the new volume. Without bTriggerNotifiers the change is recorded silently and not
	// announced later.
	ToldPhysicsVolume = New;
	if (bTriggerNotifiers)
	{
		// Only the root component reports its actor to the volumes, so one actor does not enter or
		// leave once for each of its components.
		AActor* const Mover = GetOwner() && GetOwner()->GetRootComponent() == this ? GetOwner() : nullptr;
		if (Mover && Old)
		{
			Old->ActorLeavingVolume(Mover);
		}
		PhysicsVolumeChangedDelegate.Broadcast(New);
		// Checked again, because the handlers called above may have destroyed the actor or the
		// volume.
		if (IsValid(Mover) && IsValid(New))
		{
			New->ActorEnteredVolume(Mover);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Replicated values

void USceneComponent::OnRep_Transform() { UpdateComponentToWorld(); }

void USceneComponent::OnRep_AttachParent()
{
	// Replication has written AttachParent directly, so the old parent still lists this component.
	// JoinParent moves it over before the transform is derived from the new parent.
	JoinParent();
	UpdateComponentToWorld();
	OnAttachmentChanged();
}

void USceneComponent::OnRep_AttachSocketName() { UpdateComponentToWorld(); }

void USceneComponent::OnRep_Visibility(bool OldValue)
{
	// Replication has already stored the new value, and SetVisibility would see no change. The old
	// value is put back first so that the setter runs its notices: on a change from true to false,
	// bVisible returns to true and SetVisibility(false) then takes effect.
	const bool bNewValue = bVisible;
	bVisible = OldValue;
	SetVisibility(bNewValue);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(SceneComponent)
