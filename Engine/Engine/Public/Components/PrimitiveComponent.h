#pragma once

#include "CollisionQueryParams.h"
#include "Components/SceneComponent.h"
#include "Engine/HitResult.h"
#include "Engine/OverlapInfo.h"
#include "PhysicsEngine/BodyInstance.h"
#include "PrimitiveComponent.generated.h"

class FCollisionGeometry;
class FPhysicsScene;
class FPrimitiveSceneProxy;
class FRigidBodySimulation;
class UBodySetup;
class UMaterialInstanceDynamic;
class UMaterialInterface;
class UPrimitiveComponent;
struct FSpatialBodyInfo;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_FiveParams(FComponentHitSignature, UPrimitiveComponent*, HitComponent, AActor*, OtherActor, UPrimitiveComponent*, OtherComp,
	FVector, NormalImpulse, const FHitResult&, Hit);

/** The values that a primitive passes to its materials. */
struct FCustomPrimitiveData
{
	TArray<float> Data;
};

/** Whether a primitive exports geometry of its own to navigation. */
namespace EHasCustomNavigableGeometry
{
	enum Type : uint8
	{
		No,
		Yes,
		EvenIfNotCollidable,
		DontExport,
	};
}

/** The bits of the stencil buffer that custom depth writes. All but the default ignore the depth test. */
UENUM()
enum class ERendererStencilMask : uint8
{
	ERSM_Default,
	ERSM_255,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_SixParams(FComponentBeginOverlapSignature, UPrimitiveComponent*, OverlappedComponent, AActor*, OtherActor,
	UPrimitiveComponent*, OtherComp, int32, OtherBodyIndex, bool, bFromSweep, const FHitResult&, SweepResult);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_FourParams(
	FComponentEndOverlapSignature, UPrimitiveComponent*, OverlappedComponent, AActor*, OtherActor, UPrimitiveComponent*, OtherComp, int32, OtherBodyIndex);

UENUM(BlueprintType)
enum ECanBeCharacterBase : int
{
	ECB_No,
	ECB_Yes,
	ECB_Owner,
	ECB_MAX,
};

/** A component with a shape: it can be seen, hit and overlapped. */
UCLASS(abstract, HideCategories=(Mobility, VirtualTexture), ShowCategories=(PhysicsVolume))
class ENGINE_API UPrimitiveComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	UPrimitiveComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	// --- Rendering settings, which are only stored ---

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Lighting)
	uint8 CastShadow : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Lighting)
	uint8 bCastContactShadow : 1;

	/** Casts a shadow even while the component is hidden. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Lighting)
	uint8 bCastHiddenShadow : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Lighting)
	uint8 bAffectDistanceFieldLighting : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Lighting)
	uint8 bAffectDynamicIndirectLighting : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bRenderInMainPass : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bRenderInDepthPass : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bVisibleInRayTracing : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bUseAsOccluder : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bOnlyOwnerSee : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bOwnerNoSee : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bRenderCustomDepth : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	uint8 bReceivesDecals : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	int32 CustomDepthStencilValue = 0;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	ERendererStencilMask CustomDepthStencilWriteMask = ERendererStencilMask::ERSM_Default;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	float MinDrawDistance = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	float LDMaxDrawDistance = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Rendering)
	float CachedMaxDrawDistance = 0.f;

	UPROPERTY(EditAnywhere, Category=Rendering)
	TArray<float> CustomPrimitiveData;

	void SetCastShadow(bool NewCastShadow) { CastShadow = NewCastShadow; }
	void SetCastHiddenShadow(bool NewCastHiddenShadow) { bCastHiddenShadow = NewCastHiddenShadow; }
	void SetAffectDistanceFieldLighting(bool bValue) { bAffectDistanceFieldLighting = bValue; }
	void SetRenderInMainPass(bool bValue) { bRenderInMainPass = bValue; }
	void SetRenderInDepthPass(bool bValue) { bRenderInDepthPass = bValue; }
	void SetRenderCustomDepth(bool bValue) { bRenderCustomDepth = bValue; }
	void SetCustomDepthStencilValue(int32 Value) { CustomDepthStencilValue = Value; }
	void SetCustomDepthStencilWriteMask(ERendererStencilMask WriteMaskBit) { CustomDepthStencilWriteMask = WriteMaskBit; }
	void SetOwnerNoSee(bool bNewOwnerNoSee) { bOwnerNoSee = bNewOwnerNoSee; }
	void SetOnlyOwnerSee(bool bNewOnlyOwnerSee) { bOnlyOwnerSee = bNewOnlyOwnerSee; }
	void SetReceivesDecals(bool bNewReceivesDecals) { bReceivesDecals = bNewReceivesDecals; }
	void SetCachedMaxDrawDistance(const float NewCachedMaxDrawDistance) { CachedMaxDrawDistance = NewCachedMaxDrawDistance; }
	void SetCullDistance(const float NewCullDistance) { LDMaxDrawDistance = CachedMaxDrawDistance = NewCullDistance; }
	/** Sets one value of the custom data, growing the array as needed. Values that were never set are zero. */
	void SetCustomPrimitiveDataFloat(int32 DataIndex, float Value);
	void SetCustomPrimitiveDataVector2(int32 DataIndex, FVector2D Value);
	void SetCustomPrimitiveDataVector3(int32 DataIndex, FVector Value);
	void SetCustomPrimitiveDataVector4(int32 DataIndex, FVector4 Value);
	float GetCustomPrimitiveDataFloat(int32 DataIndex) const { return CustomPrimitiveData.IsValidIndex(DataIndex) ? CustomPrimitiveData[DataIndex] : 0.f; }
	FCustomPrimitiveData GetCustomPrimitiveData() const { return { CustomPrimitiveData }; }
	/** Returns the custom data of the component's template, which changes at run time leave alone. */
	FCustomPrimitiveData GetDefaultCustomPrimitiveData() const;

	/** Sets the world time at which the component was last rendered. Tests use it, since nothing is rendered. */
	void SetLastRenderTime(float InLastRenderTime) { LastRenderTime = InLastRenderTime; }
	float GetLastRenderTime() const { return LastRenderTime; }
	bool WasRecentlyRendered(float Tolerance = 0.2f) const;
	/** Tells the component that the renderer found it visible in a view. Tests call it, since nothing is rendered. */
	virtual void ReportVisibility() const {}
	virtual bool ShouldCreateRenderState() const override { return true; }

	/** The renderer's copy of the component; null if it has none. */
	FPrimitiveSceneProxy* SceneProxy = nullptr;
	FPrimitiveSceneProxy* GetSceneProxy() const { return SceneProxy; }

	virtual int32 GetNumMaterials() const { return 0; }
	virtual UMaterialInterface* GetMaterial(int32 ElementIndex) const { return nullptr; }
	virtual void SetMaterial(int32 ElementIndex, UMaterialInterface* Material) {}
	/**
	 * Returns the dynamic material instance of a slot, and creates it unless the slot shows one already. A source material is put on
	 * the slot first. Returns null for a slot without a material.
	 */
	UMaterialInstanceDynamic* CreateDynamicMaterialInstance(int32 ElementIndex, UMaterialInterface* SourceMaterial = nullptr);

	// --- Collision ---

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Collision, meta=(ShowOnlyInnerProperties))
	FBodyInstance BodyInstance;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Collision)
	TEnumAsByte<ECanBeCharacterBase> CanCharacterStepUpOn;

	UPROPERTY(BlueprintAssignable, Category=Collision)
	FComponentHitSignature OnComponentHit;

	UPROPERTY(BlueprintAssignable, Category=Collision)
	FComponentBeginOverlapSignature OnComponentBeginOverlap;

	UPROPERTY(BlueprintAssignable, Category=Collision)
	FComponentEndOverlapSignature OnComponentEndOverlap;

	/** The actors that are ignored when this component moves with a sweep. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<AActor>> MoveIgnoreActors;

	UPROPERTY(Transient)
	TArray<TObjectPtr<UPrimitiveComponent>> MoveIgnoreComponents;

	virtual void SetCollisionProfileName(FName InCollisionProfileName, bool bUpdateOverlaps = true);
	FName GetCollisionProfileName() const { return BodyInstance.GetCollisionProfileName(); }
	virtual void SetCollisionEnabled(ECollisionEnabled::Type NewType);
	virtual void SetCollisionObjectType(ECollisionChannel Channel);
	virtual void SetCollisionResponseToChannel(ECollisionChannel Channel, ECollisionResponse NewResponse);
	virtual void SetCollisionResponseToAllChannels(ECollisionResponse NewResponse);
	const FCollisionResponseContainer& GetCollisionResponseToChannels() const { return BodyInstance.GetResponseToChannels(); }
	/** Returns the effective collision setting, which is off if the owner has disabled collision for all its components. */
	virtual ECollisionEnabled::Type GetCollisionEnabled() const override;
	virtual ECollisionChannel GetCollisionObjectType() const override { return BodyInstance.GetObjectType(); }
	virtual bool IsQueryCollisionEnabled() const override { return UE::Space::HasQuery(GetCollisionEnabled()); }
	virtual bool IsPhysicsCollisionEnabled() const override { return UE::Space::HasPhysics(GetCollisionEnabled()); }
	virtual bool IsCollisionEnabled() const override { return GetCollisionEnabled() != ECollisionEnabled::NoCollision; }
	bool GetGenerateOverlapEvents() const { return bGenerateOverlapEvents; }
	virtual void SetGenerateOverlapEvents(bool bInGenerateOverlapEvents);
	void SetNotifyRigidBodyCollision(bool bNewNotifyRigidBodyCollision) { BodyInstance.bNotifyRigidBodyCollision = bNewNotifyRigidBodyCollision; }
	virtual void SetPhysMaterialOverride(UPhysicalMaterial* NewPhysMaterial) { BodyInstance.SetPhysMaterialOverride(NewPhysMaterial); }
	/** Returns the component's own physical material, or else that of its body setup. */
	virtual UPhysicalMaterial* GetPhysicalMaterial() const;
	const FWalkableSlopeOverride& GetWalkableSlopeOverride() const { return BodyInstance.GetWalkableSlopeOverride(); }
	void SetWalkableSlopeOverride(const FWalkableSlopeOverride& NewOverride) { BodyInstance.SetWalkableSlopeOverride(NewOverride); }
	virtual UBodySetup* GetBodySetup() { return nullptr; }
	virtual FBodyInstance* GetBodyInstance(FName BoneName = NAME_None, bool bGetWelded = true, int32 Index = INDEX_NONE) const
	{
		return const_cast<FBodyInstance*>(&BodyInstance);
	}
	virtual bool CanCharacterStepUp(class APawn* Pawn) const;
	void SetCanEverAffectNavigation(bool bRelevant) { bNavigationRelevant = bRelevant; }
	bool CanEverAffectNavigation() const { return bNavigationRelevant; }
	void SetCustomNavigableGeometry(EHasCustomNavigableGeometry::Type InType) { CustomNavigableGeometry = InType; }
	EHasCustomNavigableGeometry::Type HasCustomNavigableGeometry() const { return CustomNavigableGeometry; }

	void IgnoreActorWhenMoving(AActor* Actor, bool bShouldIgnore);
	void IgnoreComponentWhenMoving(UPrimitiveComponent* Component, bool bShouldIgnore);

	// --- Simulation ---
	// A component is simulated as one rigid body, whichever bone is named. While it is not simulated, these getters return zero and the setters of
	// velocities do nothing.

	/** Lets physics move the component, which is detached from its parent for that. It moves only while it has physics collision. */
	virtual void SetSimulatePhysics(bool bSimulate);
	virtual bool IsAnySimulatingPhysics() const override { return FindSimulation() != nullptr; }
	void SetEnableGravity(bool bGravityEnabled);
	float GetMass() const;

	virtual FVector GetComponentVelocity() const override;
	FVector GetPhysicsLinearVelocity(FName BoneName = NAME_None) const;
	FVector GetPhysicsAngularVelocityInRadians(FName BoneName = NAME_None) const;
	FVector GetPhysicsAngularVelocityInDegrees(FName BoneName = NAME_None) const { return GetPhysicsAngularVelocityInRadians() * (180.0 / UE_DOUBLE_PI); }
	void SetPhysicsLinearVelocity(FVector NewVel, bool bAddToCurrent = false, FName BoneName = NAME_None);
	void SetPhysicsAngularVelocityInRadians(FVector NewAngVel, bool bAddToCurrent = false, FName BoneName = NAME_None);
	void SetAllPhysicsLinearVelocity(FVector NewVel, bool bAddToCurrent = false) { SetPhysicsLinearVelocity(NewVel, bAddToCurrent); }
	void SetAllPhysicsAngularVelocityInRadians(const FVector& NewAngVel, bool bAddToCurrent = false)
	{
		SetPhysicsAngularVelocityInRadians(NewAngVel, bAddToCurrent);
	}
	/** Pushes the body at its centre of mass. With bVelChange, the impulse is a change of velocity and the mass does not matter. */
	void AddImpulse(FVector Impulse, FName BoneName = NAME_None, bool bVelChange = false);

	/** Pushes the body at a world location, which also makes it turn. */
	void AddImpulseAtLocation(FVector Impulse, FVector Location, FName BoneName = NAME_None);
	/** Pushes the body at its centre of mass for the length of this frame. With bAccelChange, the force is an acceleration. */
	void AddForce(FVector Force, FName BoneName = NAME_None, bool bAccelChange = false);

	void SetLinearDamping(float InDamping);
	float GetLinearDamping() const { return BodyInstance.LinearDamping; }
	void SetAngularDamping(float InDamping);
	float GetAngularDamping() const { return BodyInstance.AngularDamping; }
	void SetMassOverrideInKg(FName BoneName = NAME_None, float MassInKg = 1.f, bool bOverrideMass = true);
	/** Returns the world location of the centre of mass, or the component's own location while it is not simulated. */
	FVector GetCenterOfMass(FName BoneName = NAME_None) const;

	/** Reads the state of a bone's body. Returns false if the bone has no body, or the component is not simulated. */
	bool GetRigidBodyState(FRigidBodyState& OutState, FName BoneName = NAME_None) const;
	/** Gives a bone's body the state at once, if the state is finite and asks for an update. The component's other bodies move along. */
	void SetRigidBodyReplicatedTarget(const FRigidBodyState& UpdatedState, FName BoneName = NAME_None);

	/** Stops the body, which then rests until something wakes it. */
	void PutRigidBodyToSleep(FName BoneName = NAME_None);
	/** Returns false for a body that has come to rest. */
	bool RigidBodyIsAwake(FName BoneName = NAME_None) const;
	void WakeRigidBody(FName BoneName = NAME_None);

	// --- Collision queries against this component only ---

	virtual bool LineTraceComponent(FHitResult& OutHit, const FVector Start, const FVector End, const FCollisionQueryParams& Params);
	virtual bool OverlapComponent(const FVector& Pos, const FQuat& Rot, const FCollisionShape& CollisionShape) const;
	/** Finds the closest point on the collision and returns its distance: zero inside, negative if the component has no body. */
	float GetClosestPointOnCollision(const FVector& Point, FVector& OutPointOnBody, FName BoneName = NAME_None) const;
	/** Finds the closest point on the collision and its squared distance. Returns false if the component has no body. */
	bool GetSquaredDistanceToCollision(const FVector& Point, float& OutSquaredDistance, FVector& OutClosestPointOnCollision) const;
	/** Returns a simple shape around the component, for sweeps. It is a box unless a subclass overrides it. */
	virtual FCollisionShape GetCollisionShape(float Inflation = 0.f) const;

	// --- Overlaps ---

	UFUNCTION(BlueprintCallable, Category=Collision)
	bool IsOverlappingComponent(const UPrimitiveComponent* OtherComp) const;
	bool IsOverlappingComponent(const FOverlapInfo& Overlap) const { return OverlappingComponents.Contains(Overlap); }
	bool IsOverlappingActor(const AActor* Other) const;
	void GetOverlappingActors(TArray<AActor*>& OverlappingActors, TSubclassOf<AActor> ClassFilter = nullptr) const;
	void GetOverlappingActors(TSet<AActor*>& OverlappingActors, TSubclassOf<AActor> ClassFilter = nullptr) const;
	const TArray<FOverlapInfo>& GetOverlapInfos() const { return OverlappingComponents; }
	void BeginComponentOverlap(const FOverlapInfo& OtherOverlap, bool bDoNotifies);
	void EndComponentOverlap(const FOverlapInfo& OtherOverlap, bool bDoNotifies = true, bool bSkipNotifySelf = false);
	void ClearComponentOverlaps(bool bDoNotifies, bool bSkipNotifySelf);

	/** Returns the component's collision geometry in its local space, without scale; null if it has none. */
	virtual TSharedPtr<const FCollisionGeometry> GetCollisionGeometry() const { return nullptr; }
	/** Returns the world scale of the collision geometry. */
	FVector GetBodyScale() const { return GetBodyTransform().GetScale3D(); }
	/** Returns the bone that an element of the collision geometry belongs to. */
	virtual FName GetBoneOfElement(int32 Element) const { return NAME_None; }

	virtual void OnActorEnableCollisionChanged() override;
	virtual void PostLoad() override;
	virtual bool ShouldCreatePhysicsState() const override { return true; }

protected:
	virtual void OnRegister() override;
	virtual void OnUnregister() override;
	virtual void OnCreatePhysicsState() override;
	virtual void OnDestroyPhysicsState() override;
	virtual void OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport = ETeleportType::None) override;
	virtual bool MoveComponentImpl(const FVector& Delta, const FQuat& NewRotation, bool bSweep, FHitResult* Hit = nullptr,
		EMoveComponentFlags MoveFlags = MOVECOMP_NoFlags, ETeleportType Teleport = ETeleportType::None) override;
	virtual bool UpdateOverlapsImpl(
		const TArray<FOverlapInfo>* PendingOverlaps = nullptr, bool bDoNotifies = true, const TArray<FOverlapInfo>* OverlapsAtEndLocation = nullptr) override;

	/** Updates the component's bodies in the physics scene after its shape or its collision settings have changed. */
	virtual void UpdateBodies(bool bShapeChanged);
	virtual FTransform GetBodyTransform() const { return GetComponentTransform(); }
	/** Returns the description of one of this component's bodies for the spatial scene. */
	FSpatialBodyInfo GetBodyInfo(int32 Item = INDEX_NONE) const;
	FPhysicsScene* GetPhysicsScene() const;
	/** Starts or stops the simulation of the body, as the collision settings and bSimulatePhysics now demand. */
	void UpdateSimulation();
	void CollisionChanged(bool bShapeChanged = false);
	/** Ends the overlaps of a removed instance, and updates the indices of the other instances in the overlapping components. */
	void InstanceRemoved(int32 Item, TFunctionRef<int32(int32)> GetNewItem);

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Collision)
	uint8 bGenerateOverlapEvents : 1;

private:
	friend class FPhysicsScene;

	/** Returns the simulation that moves the body; null if it is not simulated. */
	FRigidBodySimulation* FindSimulation() const;
	void SweepForMove(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, EMoveComponentFlags MoveFlags) const;

	TArray<FOverlapInfo> OverlappingComponents;
	int32 Body = INDEX_NONE; // The id of the body in the world's physics scene.
	float LastRenderTime = -1000.f;

	EHasCustomNavigableGeometry::Type CustomNavigableGeometry = EHasCustomNavigableGeometry::No;
};
