#pragma once

#include "GameFramework/Actor.h"
#include "InstanceData.h"
#include "Subsystems/WorldSubsystem.h"
#include "AbstractInstanceManager.generated.h"

struct FHitResult;
struct FOverlapResult;

/**
 * Holds the mesh instances of all buildings of a world, grouped by their looks and their collision. A trace or overlap that finds an instance
 * reports this actor; ResolveHit and ResolveOverlap then find the building. Only these two may be called outside of the game thread.
 */
UCLASS(NotBlueprintable, Transient)
class ABSTRACTINSTANCE_API AAbstractInstanceManager : public AActor
{
	GENERATED_BODY()

public:
	AAbstractInstanceManager(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
	virtual ~AAbstractInstanceManager() override;

	/** Returns null until the world has its first instance. */
	static AAbstractInstanceManager* GetInstanceManager(const UObject* WorldContext);

	/** Adds an instance for each entry of the data, and appends their handles. */
	static void SetInstancedStatic(AActor* OwnerActor, const FTransform& ActorTransform, const UAbstractInstanceDataObject* InstanceData,
		TArray<FInstanceHandle*>& OutHandles, bool bInitializeHidden = false);
	/** Adds one instance. Without a mesh, adds nothing and sets the handle to null. */
	static void SetInstanceFromDataStatic(
		AActor* OwnerActor, const FTransform& ActorTransform, const FInstanceData& InstanceData, FInstanceHandle*& OutHandle, bool bInitializeHidden = false);
	/** Removes the instances, deletes the handles and empties the list. The handles may belong to a world that no longer exists. */
	static void RemoveInstances(const UObject* WorldContext, TArray<FInstanceHandle*>& Handles, bool bUpdate = true);
	static void RemoveInstance(const UObject* WorldContext, FInstanceHandle*& Handle, bool bUpdate = true);

	static void SetCustomPrimitiveDataOnHandle(FInstanceHandle* Handle, const TArray<float>& Data, bool bMarkRenderStateDirty = false);
	static void SetCustomPrimitiveDataOnHandles(const TArray<FInstanceHandle*>& Handles, const TArray<float>& Data, bool bMarkRenderStateDirty = false);

	/** Returns false if the hit is not on an instance, or if the instance has no owner any more. */
	static bool ResolveHit(const FHitResult& Result, FInstanceHandle& OutHandle);
	static bool ResolveOverlap(const FOverlapResult& Result, FInstanceHandle& OutHandle);

	int32 GetNumInstances() const;

private:
	/** Instances that differ only in their transform and their custom data. */
	struct FGroup
	{
		TWeakObjectPtr<UHierarchicalInstancedStaticMeshComponent> Component;
		TArray<FInstanceHandle*> Handles; // the handle of each instance, by the index of the instance
	};

	static AAbstractInstanceManager* FindOrCreate(const UObject* WorldContext);
	static bool Resolve(const AActor* HitActor, const UPrimitiveComponent* Component, int32 Item, FInstanceHandle& OutHandle);
	FGroup& FindOrAddGroup(const FInstanceData& Data);
	void Free(FInstanceHandle* Handle);

	UPROPERTY(Transient)
	TArray<TObjectPtr<UHierarchicalInstancedStaticMeshComponent>> Components;

	TArray<FGroup> Groups; // in the same order as the components
	TMap<uint32, TArray<int32>> GroupsByHash;
	TMap<TWeakObjectPtr<const UPrimitiveComponent>, int32> GroupsByComponent;
};

/** Finds the instance manager of a world. */
UCLASS()
class ABSTRACTINSTANCE_API UAbstractInstanceSubsystem : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	UPROPERTY(Transient)
	TObjectPtr<AAbstractInstanceManager> Manager;
};
