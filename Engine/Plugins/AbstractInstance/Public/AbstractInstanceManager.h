#pragma once

#include "GameFramework/Actor.h"
#include "InstanceData.h"
#include "Subsystems/WorldSubsystem.h"
#include "AbstractInstanceManager.generated.h"

struct FHitResult;
struct FOverlapResult;

/**
 * Holds the instances of all buildings of a world, sorted by what they look like and collide with. A trace or overlap that meets
 * an instance tells this actor; ResolveHit and ResolveOverlap lead on to the building. Game thread, but for the resolving.
 */
UCLASS(NotBlueprintable, Transient)
class ABSTRACTINSTANCE_API AAbstractInstanceManager : public AActor
{
	GENERATED_BODY()

public:
	AAbstractInstanceManager(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
	virtual ~AAbstractInstanceManager() override;

	/** Null until the world has had its first instance. */
	static AAbstractInstanceManager* GetInstanceManager(const UObject* WorldContext);

	/** One instance for each entry of the data; the handles are appended. */
	static void SetInstancedStatic(AActor* OwnerActor, const FTransform& ActorTransform, const UAbstractInstanceDataObject* InstanceData,
		TArray<FInstanceHandle*>& OutHandles, bool bInitializeHidden = false);
	/** Data without a mesh gives no instance and a null handle. */
	static void SetInstanceFromDataStatic(
		AActor* OwnerActor, const FTransform& ActorTransform, const FInstanceData& InstanceData, FInstanceHandle*& OutHandle, bool bInitializeHidden = false);
	/** Frees the handles and empties the list. Handles of a world that has gone are harmless. */
	static void RemoveInstances(const UObject* WorldContext, TArray<FInstanceHandle*>& Handles, bool bUpdate = true);
	static void RemoveInstance(const UObject* WorldContext, FInstanceHandle*& Handle, bool bUpdate = true);

	static void SetCustomPrimitiveDataOnHandle(FInstanceHandle* Handle, const TArray<float>& Data, bool bMarkRenderStateDirty = false);
	static void SetCustomPrimitiveDataOnHandles(const TArray<FInstanceHandle*>& Handles, const TArray<float>& Data, bool bMarkRenderStateDirty = false);

	/** False where no instance was met, or it has no owner any more. */
	static bool ResolveHit(const FHitResult& Result, FInstanceHandle& OutHandle);
	static bool ResolveOverlap(const FOverlapResult& Result, FInstanceHandle& OutHandle);

	int32 GetNumInstances() const;

private:
	/** Instances that differ in nothing but their place and their floats. */
	struct FGroup
	{
		TWeakObjectPtr<UHierarchicalInstancedStaticMeshComponent> Component;
		TArray<FInstanceHandle*> Handles; // by the number of the instance
	};

	static AAbstractInstanceManager* FindOrCreate(const UObject* WorldContext);
	static bool Resolve(const AActor* HitActor, const UPrimitiveComponent* Component, int32 Item, FInstanceHandle& OutHandle);
	FGroup& FindOrAddGroup(const FInstanceData& Data);
	void Free(FInstanceHandle* Handle);

	UPROPERTY(Transient)
	TArray<TObjectPtr<UHierarchicalInstancedStaticMeshComponent>> Components;

	TArray<FGroup> Groups; // beside the components
	TMap<uint32, TArray<int32>> GroupsByHash;
	TMap<TWeakObjectPtr<const UPrimitiveComponent>, int32> GroupsByComponent;
};

/** Leads from a world to its manager. */
UCLASS()
class ABSTRACTINSTANCE_API UAbstractInstanceSubsystem : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	UPROPERTY(Transient)
	TObjectPtr<AAbstractInstanceManager> Manager;
};
