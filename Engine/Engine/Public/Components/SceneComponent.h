/*
 * Places components in a tree and works out where each one is in the world. The relative location,
 * rotation and scale, with three flags that switch a part to world space, are the stored input,
 * and ComponentToWorld is derived from them and read by the world getters without recomputing it.
 * Some setters write only the input, so the world getters keep returning the former result until
 * an update runs. Attachment is recorded on both sides, as AttachParent in the child and
 * AttachChildren in the parent, and the two have to be kept in step. Subclasses supply collision,
 * sockets and bounds through virtual methods.
 */
#pragma once

#include "CoreMinimal.h"
#include "Components/ActorComponent.h"
#include "Engine/HitResult.h"
#include "Math/BoxSphereBounds.h"
#include "SceneComponent.generated.h"

class APhysicsVolume;
class USceneComponent;
struct FOverlapInfo;

// A native delegate, so only C++ code can bind to it. The volume delegate below is dynamic, which
// lets Blueprints bind too.
DECLARE_MULTICAST_DELEGATE_ThreeParams(FTransformUpdated, USceneComponent*, EUpdateTransformFlags, ETeleportType);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FPhysicsVolumeChanged, APhysicsVolume*, NewVolume);

/** A component with a transform, which is relative to the component that it is attached to. */
UCLASS(ClassGroup=(Utility, Common), BlueprintType, hideCategories=(Trigger, PhysicsVolume), meta=(BlueprintSpawnableComponent))
class ENGINE_API USceneComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	USceneComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	// Blueprints can only read this and change it through SetMobility, so a subclass that
	// overrides SetMobility sees their changes.
	UPROPERTY(Category=Mobility, EditAnywhere, BlueprintReadOnly)
	TEnumAsByte<EComponentMobility::Type> Mobility;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bHiddenInGame : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Rendering)
	uint8 bUseAttachParentBound : 1;

	// Not a property, so it is neither saved nor editable, and a class that wants it has to set it
	// in code. None of these bit flags has an initial value here; a default other than zero has to
	// come from a constructor.
	uint8 bWantsOnUpdateTransform : 1;

	/** Whether the component tracks and reports which physics volume it is in. Set for components that a movement component moves. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, AdvancedDisplay, Category=Physics)
	uint8 bShouldUpdatePhysicsVolume : 1;

	/** World bounds, kept up to date with the transform. */
	FBoxSphereBounds Bounds;

	FTransformUpdated TransformUpdated;

	UPROPERTY(BlueprintAssignable, Category=PhysicsVolume, meta=(DisplayName="Physics Volume Changed"))
	FPhysicsVolumeChanged PhysicsVolumeChangedDelegate;

	// --- World transform ---

	const FTransform& GetComponentTransform() const { return ComponentToWorld; }
	FVector GetComponentLocation() const { return ComponentToWorld.GetLocation(); }
	// Converted from the quaternion, so the angles can differ from those that were set: a yaw of
	// 270 comes back as -90. GetComponentQuat avoids the conversion.
	FRotator GetComponentRotation() const { return ComponentToWorld.Rotator(); }
	FQuat GetComponentQuat() const { return ComponentToWorld.GetRotation(); }
	FVector GetComponentScale() const { return ComponentToWorld.GetScale3D(); }
	// The axis vectors ignore scale and have length 1. With a yaw of 90 degrees, forward is (0, 1,
	// 0).
	FVector GetForwardVector() const { return ComponentToWorld.GetUnitAxis(EAxis::X); }
	FVector GetRightVector() const { return ComponentToWorld.GetUnitAxis(EAxis::Y); }
	FVector GetUpVector() const { return ComponentToWorld.GetUnitAxis(EAxis::Z); }
	// Returns the stored field and measures nothing, so it is only as current as the last write to
	// ComponentVelocity.
	virtual FVector GetComponentVelocity() const { return ComponentVelocity; }

	// With bSweep the component can stop short of NewLocation. Nothing is returned, so a caller
	// that needs to know passes OutSweepHitResult or reads the location back.
	void SetWorldLocation(FVector NewLocation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetWorldRotation(FRotator NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetWorldRotation(const FQuat& NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetWorldLocationAndRotation(
		FVector NewLocation, FRotator NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetWorldLocationAndRotation(FVector NewLocation, const FQuat& NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr,
		ETeleportType Teleport = ETeleportType::None);
	// Takes no sweep arguments, unlike the setters for location and rotation, so growing the
	// component reports no blocking hit.
	void SetWorldScale3D(FVector NewScale);
	void SetWorldTransform(
		const FTransform& NewTransform, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void AddWorldOffset(FVector DeltaLocation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);

	// --- Relative transform ---

	FTransform GetRelativeTransform() const { return FTransform(GetRelativeQuat(), RelativeLocation, RelativeScale3D); }
	// The relative getters return the stored input. If the matching absolute flag is set, that
	// value is in world space in spite of the name.
	FVector GetRelativeLocation() const { return RelativeLocation; }
	FRotator GetRelativeRotation() const { return RelativeRotation; }
	FVector GetRelativeScale3D() const { return RelativeScale3D; }
	void SetRelativeLocation(FVector NewLocation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetRelativeRotation(FRotator NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetRelativeRotation(
		const FQuat& NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetRelativeLocationAndRotation(
		FVector NewLocation, FRotator NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetRelativeLocationAndRotation(FVector NewLocation, const FQuat& NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr,
		ETeleportType Teleport = ETeleportType::None);
	virtual void SetRelativeScale3D(FVector NewScale3D);
	void SetRelativeTransform(
		const FTransform& NewTransform, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void AddRelativeLocation(FVector DeltaLocation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	/** These only set the value; the world transform follows at the next update. */
	void SetRelativeLocation_Direct(const FVector& NewLocation) { RelativeLocation = NewLocation; }
	// Leaves RelativeQuatCache alone, which then still belongs to the former rotation. Until the
	// next update GetRelativeRotation returns the new angles and GetComponentRotation the old
	// ones.
	void SetRelativeRotation_Direct(const FRotator& NewRotation) { RelativeRotation = NewRotation; }
	/** Sets whether location, rotation and scale are in world space instead of relative to the parent. */
	void SetAbsolute(bool bNewAbsoluteLocation = false, bool bNewAbsoluteRotation = false, bool bNewAbsoluteScale = false);
	bool IsUsingAbsoluteRotation() const { return bAbsoluteRotation; }
	// These three change only how the stored value is read; they neither convert it nor update the
	// world transform. With a relative X of 10 under an unrotated, unscaled parent at X = 100, the
	// component is at 110, and the next update after setting the flag puts it at 10.
	void SetUsingAbsoluteLocation(bool bInAbsoluteLocation) { bAbsoluteLocation = bInAbsoluteLocation; }
	void SetUsingAbsoluteRotation(bool bInAbsoluteRotation) { bAbsoluteRotation = bInAbsoluteRotation; }
	void SetUsingAbsoluteScale(bool bInAbsoluteScale) { bAbsoluteScale = bInAbsoluteScale; }

	/** Moves the component; every movement goes through here. A sweep stops at the first blocking hit. Returns whether the component moved. */
	bool MoveComponent(const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult* Hit = nullptr, EMoveComponentFlags MoveFlags = MOVECOMP_NoFlags,
		ETeleportType Teleport = ETeleportType::None);
	// Location is passed as a change but rotation as the final value, so a pure move has to pass
	// the current rotation, not zero.
	bool MoveComponent(const FVector& Delta, const FRotator& NewRotation, bool bSweep, FHitResult* Hit = nullptr,
		EMoveComponentFlags MoveFlags = MOVECOMP_NoFlags, ETeleportType Teleport = ETeleportType::None);
	void UpdateComponentToWorld(EUpdateTransformFlags UpdateTransformFlags = EUpdateTransformFlags::None, ETeleportType Teleport = ETeleportType::None);
	void ConditionalUpdateComponentToWorld();

	// --- Attachment ---

	/** Sets the parent from within a constructor. The attachment takes effect when the component is registered. */
	void SetupAttachment(USceneComponent* InParent, FName InSocketName = NAME_None);
	bool AttachToComponent(USceneComponent* InParent, const FAttachmentTransformRules& AttachmentRules, FName InSocketName = NAME_None);
	virtual void DetachFromComponent(const FDetachmentTransformRules& DetachmentRules);
	UFUNCTION(BlueprintCallable, Category="Utilities|Transformation")
	USceneComponent* GetAttachParent() const { return AttachParent; }
	FName GetAttachSocketName() const { return AttachSocketName; }
	// A reference to the live array, not a copy. Attaching or detaching a child changes it, so
	// copy it before a loop that does either.
	const TArray<TObjectPtr<USceneComponent>>& GetAttachChildren() const { return AttachChildren; }
	void GetChildrenComponents(bool bIncludeAllDescendants, TArray<USceneComponent*>& Children) const;
	bool IsAttachedTo(const USceneComponent* TestComp) const;
	USceneComponent* GetAttachmentRoot() const;
	AActor* GetAttachmentRootActor() const;
	AActor* GetAttachParentActor() const;
	virtual void OnAttachmentChanged() {}

	// The base class has no sockets. A subclass that has some must override this,
	// GetAllSocketNames and GetSocketTransform together, or their answers disagree.
	virtual bool DoesSocketExist(FName InSocketName) const { return false; }
	virtual TArray<FName> GetAllSocketNames() const { return {}; }
	/** Returns the transform of a socket, or of the component itself if there is no such socket. */
	virtual FTransform GetSocketTransform(FName InSocketName, ERelativeTransformSpace TransformSpace = RTS_World) const;
	// An unknown socket gives the component's own location, with no sign of failure. Call
	// DoesSocketExist first where the difference matters.
	FVector GetSocketLocation(FName InSocketName) const { return GetSocketTransform(InSocketName).GetLocation(); }
	FQuat GetSocketQuaternion(FName InSocketName) const { return GetSocketTransform(InSocketName).GetRotation(); }

	// --- Bounds, visibility and collision ---

	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const;
	// Reuses CalcBounds with the identity transform. An override of CalcBounds must therefore work
	// from its argument and not from the current world transform, or the local bounds come out
	// wrong.
	FBoxSphereBounds CalcLocalBounds() const { return CalcBounds(FTransform::Identity); }
	virtual void UpdateBounds();
	virtual void CalcBoundingCylinder(float& CylinderRadius, float& CylinderHalfHeight) const;
	// Computed anew at each call, whereas the world-space Bounds is stored.
	FBoxSphereBounds GetLocalBounds() const { return CalcLocalBounds(); }

	UFUNCTION(BlueprintCallable, Category=Rendering)
	bool IsVisible() const;
	// The component's own flag alone, without regard to bHiddenInGame or the parents.
	bool GetVisibleFlag() const { return bVisible; }
	UFUNCTION(BlueprintCallable, Category=Rendering)
	virtual void SetVisibility(bool bNewVisibility, bool bPropagateToChildren = false);
	UFUNCTION(BlueprintCallable, Category=Rendering)
	virtual void SetHiddenInGame(bool NewHidden, bool bPropagateToChildren = false);

	UFUNCTION(BlueprintCallable, Category=Mobility)
	virtual void SetMobility(EComponentMobility::Type NewMobility);
	// Gives the same answer for every bone. It is not virtual, so a subclass changes the result by
	// overriding IsAnySimulatingPhysics.
	bool IsSimulatingPhysics(FName BoneName = NAME_None) const { return IsAnySimulatingPhysics(); }
	virtual bool IsAnySimulatingPhysics() const { return false; }
	// These defaults describe a component without collision. None is derived from another here, so
	// a subclass with collision has to override them consistently.
	virtual bool IsQueryCollisionEnabled() const { return false; }
	virtual bool IsPhysicsCollisionEnabled() const { return false; }
	virtual bool IsCollisionEnabled() const { return false; }
	virtual ECollisionEnabled::Type GetCollisionEnabled() const { return ECollisionEnabled::NoCollision; }
	virtual ECollisionChannel GetCollisionObjectType() const { return ECC_WorldStatic; }
	/** Recomputes the overlaps of this component and of its children. */
	void UpdateOverlaps(
		const TArray<FOverlapInfo>* PendingOverlaps = nullptr, bool bDoNotifies = true, const TArray<FOverlapInfo>* OverlapsAtEndLocation = nullptr);
	virtual APhysicsVolume* GetPhysicsVolume() const;
	virtual void UpdatePhysicsVolume(bool bTriggerNotifiers);
	void SetShouldUpdatePhysicsVolume(bool bInShouldUpdatePhysicsVolume) { bShouldUpdatePhysicsVolume = bInShouldUpdatePhysicsVolume; }

	virtual void DestroyComponent(bool bPromoteChildren = false) override;
	// ReplicatedUsing alone does not send a property; it must also be registered here.
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	FVector ComponentVelocity;

protected:
	virtual void OnRegister() override;
	virtual void OnUnregister() override;
	virtual void OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport = ETeleportType::None);
	virtual void OnChildAttached(USceneComponent* ChildComponent) {}
	virtual void OnChildDetached(USceneComponent* ChildComponent) {}
	virtual void OnVisibilityChanged() {}
	virtual void OnHiddenInGameChanged() {}
	// MoveComponent is not virtual, so this is where a subclass changes how it moves.
	// UpdateOverlaps and UpdateOverlapsImpl are split in the same way.
	virtual bool MoveComponentImpl(const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult* Hit = nullptr,
		EMoveComponentFlags MoveFlags = MOVECOMP_NoFlags, ETeleportType Teleport = ETeleportType::None);
	virtual bool UpdateOverlapsImpl(
		const TArray<FOverlapInfo>* PendingOverlaps = nullptr, bool bDoNotifies = true, const TArray<FOverlapInfo>* OverlapsAtEndLocation = nullptr);
	bool InternalSetWorldLocationAndRotation(FVector NewLocation, const FQuat& NewQuat, bool bNoPhysics = false, ETeleportType Teleport = ETeleportType::None);
	// Const, so it can work out where a relative transform would lead without moving the
	// component.
	FTransform CalcNewComponentToWorld(const FTransform& NewRelativeTransform) const;

	// Shared by location, rotation, scale and the three absolute flags, and takes no argument, so
	// it cannot tell which of them changed.
	UFUNCTION()
	virtual void OnRep_Transform();
	// Replication has already overwritten AttachParent when this runs. The former parent is then
	// known only from ListedBy, which is why that is kept separately.
	UFUNCTION()
	virtual void OnRep_AttachParent();
	UFUNCTION()
	virtual void OnRep_AttachSocketName();
	// bVisible already holds the new value here, so the former one is passed in for comparison.
	UFUNCTION()
	virtual void OnRep_Visibility(bool OldValue);

private:
	friend class AActor;

	void UpdateToWorld(const FQuat& RelativeQuat, EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport);
	FQuat GetRelativeQuat() const;
	void KeepRelativeQuat(const FQuat& NewQuat);
	// The reverse of the usual direction: under an unrotated, unscaled parent at X = 100, a world
	// X of 250 becomes a relative X of 150.
	void SetRelativeFromWorld(const FTransform& NewWorldTransform);
	/** Updates the AttachChildren of the old and the new parent to match AttachParent. */
	void JoinParent();
	void LeaveParent();

	// Derived and not a property, so it is neither saved nor replicated; each machine rebuilds it
	// from the relative values. For example, a child at relative (10, 0, 0) under an unscaled
	// parent at (100, 0, 0) with a yaw of 90 is at (100, 10, 0).
	FTransform ComponentToWorld;
	// Being weak, it also reads as null once the reported volume is destroyed.
	TWeakObjectPtr<APhysicsVolume> ToldPhysicsVolume; // The volume last reported; null for the world's default volume.

	// Caches the quaternion that RelativeRotation was last set from, because converting it to angles and back loses precision.
	FQuat RelativeQuatCache;
	// The angles that RelativeQuatCache belongs to. RelativeRotation can change without the cache,
	// by a direct write or replication, and comparing the two shows whether the cache still
	// applies.
	FRotator RelativeQuatCacheOf;

	UPROPERTY(ReplicatedUsing=OnRep_AttachParent)
	TObjectPtr<USceneComponent> AttachParent;

	UPROPERTY(ReplicatedUsing=OnRep_AttachSocketName)
	FName AttachSocketName;

	// Transient, because it can be rebuilt from the AttachParent of the children, which is the
	// side that is saved and replicated.
	UPROPERTY(Transient)
	TArray<TObjectPtr<USceneComponent>> AttachChildren;

	/** The component whose AttachChildren currently lists this one. */
	UPROPERTY(Transient)
	TObjectPtr<USceneComponent> ListedBy;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, ReplicatedUsing=OnRep_Transform, Category=Transform, meta=(AllowPrivateAccess="true"))
	FVector RelativeLocation;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, ReplicatedUsing=OnRep_Transform, Category=Transform, meta=(AllowPrivateAccess="true"))
	FRotator RelativeRotation;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, ReplicatedUsing=OnRep_Transform, Category=Transform, meta=(AllowPrivateAccess="true"))
	FVector RelativeScale3D;

	// Each part has its own flag. With only bAbsoluteRotation set, the component still follows its
	// parent's location but does not turn with it.
	UPROPERTY(EditAnywhere, BlueprintReadWrite, ReplicatedUsing=OnRep_Transform, Category=Transform, meta=(AllowPrivateAccess="true"))
	uint8 bAbsoluteLocation : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, ReplicatedUsing=OnRep_Transform, Category=Transform, meta=(AllowPrivateAccess="true"))
	uint8 bAbsoluteRotation : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, ReplicatedUsing=OnRep_Transform, Category=Transform, meta=(AllowPrivateAccess="true"))
	uint8 bAbsoluteScale : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, ReplicatedUsing=OnRep_Visibility, Category=Rendering, meta=(AllowPrivateAccess="true"))
	uint8 bVisible : 1;
};
