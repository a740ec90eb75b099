/*
 * Shows parts of buildings as instances in shared mesh components and leads a hit on an instance
 * back to its owner. Each data entry passes through SetInstanceFromDataStatic, which finds or
 * spawns the manager of the world, picks the group with the same looks and adds an instance
 * together with a new handle. Handle number i of a group must describe instance number i of its
 * component. Adding and Free change both lists together to keep this true, and Resolve relies on
 * it to turn the item index of a hit into a copy of the handle.
 */
#include "AbstractInstanceManager.h"

#include "AbstractInstanceInterface.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"

// ---------------------------------------------------------------------------------------------------------------------
// Data and handles

FInstanceHandleMetadata::~FInstanceHandleMetadata() = default;

UStaticMeshComponent* FInstanceData::CreateStaticMeshComponent(UObject* Outer, FName Name) const
{
	UStaticMeshComponent* Component = NewObject<UStaticMeshComponent>(Outer, Name);
	Component->SetMobility(EComponentMobility::Movable);
	Component->SetStaticMesh(StaticMesh);
	for (int32 Index = 0; Index < OverridenMaterials.Num(); ++Index)
	{
		Component->SetMaterial(Index, OverridenMaterials[Index]);
	}
	// A single component has no data per instance, so the same values go to its custom primitive
	// data, under the same indices.
	for (int32 Index = 0; Index < DefaultPerInstanceCustomData.Num(); ++Index)
	{
		Component->SetCustomPrimitiveDataFloat(Index, DefaultPerInstanceCustomData[Index]);
	}
	// This places the component only within the building, so the caller has to attach it to the
	// building to get the final position.
	Component->SetRelativeTransform(RelativeTransform);
	Component->SetCollisionProfileName(CollisionProfileName);
	Component->SetCastShadow(bCastShadows);
	return Component;
}

FTransform FInstanceHandle::GetInstanceTransform() const
{
	// Stays the identity if the component is gone, so check IsValid first where that matters.
	FTransform Transform;
	if (const UHierarchicalInstancedStaticMeshComponent* Component = InstancedComponent.Get())
	{
		Component->GetInstanceTransform(InstanceIndex, Transform, true);
	}
	return Transform;
}

void FInstanceHandle::SetInstanceTransform(const FTransform& WorldTransform)
{
	if (UHierarchicalInstancedStaticMeshComponent* Component = InstancedComponent.Get())
	{
		Component->UpdateInstanceTransform(InstanceIndex, WorldTransform, true);
	}
}

void FInstanceHandle::SetInstanceScale(const FVector& Scale)
{
	// Goes through the world transform, so the new scale replaces the whole world scale, including
	// any part that came from the building.
	FTransform Transform = GetInstanceTransform();
	Transform.SetScale3D(Scale);
	SetInstanceTransform(Transform);
}

TArray<float> FInstanceHandle::GetCustomData() const
{
	const UHierarchicalInstancedStaticMeshComponent* Component = InstancedComponent.Get();
	// Values in the handle itself take precedence over those in the component.
	if (CustomData.Num() > 0 || !Component || InstanceIndex == INDEX_NONE)
	{
		return CustomData;
	}
	// The component keeps the values of all instances in one flat array. With 20 floats per
	// instance, those of instance 3 start at 3 * 20 = 60 and end at 79.
	return TArray<float>(Component->PerInstanceSMCustomData.GetData() + InstanceIndex * NumCustomDataFloats, NumCustomDataFloats);
}

// ---------------------------------------------------------------------------------------------------------------------
// The manager

AAbstractInstanceManager::AAbstractInstanceManager(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
	// The group components are static, and the engine does not attach a static component to a
	// movable parent.
	RootComponent->SetMobility(EComponentMobility::Static);
	PrimaryActorTick.bCanEverTick = false;
}

AAbstractInstanceManager::~AAbstractInstanceManager()
{
	// The manager owns the handles, so pointers to them that are kept elsewhere must not be read
	// after this. RemoveInstances only drops such pointers when it finds no manager.
	for (const FGroup& Group : Groups)
	{
		for (FInstanceHandle* Handle : Group.Handles)
		{
			delete Handle;
		}
	}
}

AAbstractInstanceManager* AAbstractInstanceManager::GetInstanceManager(const UObject* WorldContext)
{
	const UWorld* World = WorldContext ? WorldContext->GetWorld() : nullptr;
	const UAbstractInstanceSubsystem* Subsystem = World ? World->GetSubsystem<UAbstractInstanceSubsystem>() : nullptr;
	// IsValid also rejects a manager that is already being destroyed but is still referenced.
	return Subsystem && IsValid(Subsystem->Manager.Get()) ? Subsystem->Manager.Get() : nullptr;
}

AAbstractInstanceManager* AAbstractInstanceManager::FindOrCreate(const UObject* WorldContext)
{
	if (AAbstractInstanceManager* Manager = GetInstanceManager(WorldContext))
	{
		return Manager;
	}
	UWorld* World = WorldContext ? WorldContext->GetWorld() : nullptr;
	// A world that is being torn down gets no new manager, so late calls add nothing.
	UAbstractInstanceSubsystem* Subsystem = World && !World->bIsTearingDown ? World->GetSubsystem<UAbstractInstanceSubsystem>() : nullptr;
	if (!Subsystem)
	{
		return nullptr;
	}
	FActorSpawnParameters Parameters;
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	Parameters.ObjectFlags |= RF_Transient;
	// The persistent level stays as long as the world, so the manager does not vanish when a
	// streamed level is unloaded.
	Parameters.OverrideLevel = World->PersistentLevel;
	Subsystem->Manager = World->SpawnActor<AAbstractInstanceManager>(Parameters);
	return Subsystem->Manager;
}

AAbstractInstanceManager::FGroup& AAbstractInstanceManager::FindOrAddGroup(const FInstanceData& Data)
{
	// The hash only narrows the search. Shadow casting and draw distance are not part of it, so
	// data that differs just in these lands in the same candidate list and is told apart by the
	// full comparison below.
	uint32 Hash = HashCombine(
		GetTypeHash(Data.StaticMesh.Get()), HashCombine(GetTypeHash(Data.CollisionProfileName), static_cast<uint32>(Data.NumCustomDataFloats)));
	for (const TObjectPtr<UMaterialInterface>& Material : Data.OverridenMaterials)
	{
		Hash = HashCombine(Hash, GetTypeHash(Material.Get()));
	}
	// This reference stays valid until the new index is added to it below, because nothing else is
	// added to the map in between.
	TArray<int32>& Candidates = GroupsByHash.FindOrAdd(Hash);
	for (const int32 Index : Candidates)
	{
		const UHierarchicalInstancedStaticMeshComponent* Component = Components[Index];
		if (Component->GetStaticMesh() == Data.StaticMesh && Component->GetCollisionProfileName() == Data.CollisionProfileName
			&& Component->NumCustomDataFloats == Data.NumCustomDataFloats && Component->OverrideMaterials == Data.OverridenMaterials
			&& Component->CastShadow == Data.bCastShadows && Component->LDMaxDrawDistance == Data.MaxDrawDistance)
		{
			return Groups[Index];
		}
	}

	UHierarchicalInstancedStaticMeshComponent* Component = NewObject<UHierarchicalInstancedStaticMeshComponent>(this);
	// The properties are set before the component is registered, so its render and physics state
	// are first created with the final values.
	Component->SetStaticMesh(Data.StaticMesh);
	Component->SetMobility(EComponentMobility::Static);
	Component->OverrideMaterials = Data.OverridenMaterials;
	Component->SetNumCustomDataFloats(Data.NumCustomDataFloats);
	Component->SetCollisionProfileName(Data.CollisionProfileName);
	Component->SetCastShadow(Data.bCastShadows);
	Component->LDMaxDrawDistance = Data.MaxDrawDistance;
	Component->SetGenerateOverlapEvents(true); // detectors find buildings by their overlaps
	Component->SetupAttachment(RootComponent);
	Component->RegisterComponent();

	// Both arrays grow together and never shrink here, so one index serves for both, and an
	// emptied group is reused later. Components keeps the component alive for the garbage
	// collector, as the group refers to it only weakly.
	const int32 Index = Components.Add(Component);
	Groups.AddDefaulted();
	Groups[Index].Component = Component;
	Candidates.Add(Index);
	GroupsByComponent.Add(Component, Index);
	// Points into the Groups array, so the reference must not be kept beyond the next call that
	// may add a group.
	return Groups[Index];
}

void AAbstractInstanceManager::SetInstancedStatic(AActor* OwnerActor, const FTransform& ActorTransform, const UAbstractInstanceDataObject* InstanceData,
	TArray<FInstanceHandle*>& OutHandles, bool bInitializeHidden)
{
	if (InstanceData)
	{
		for (const FInstanceData& Data : InstanceData->GetInstanceData())
		{
			FInstanceHandle* Handle = nullptr;
			SetInstanceFromDataStatic(OwnerActor, ActorTransform, Data, Handle, bInitializeHidden);
			// An entry without a mesh yields no handle, so the positions in OutHandles need not
			// match those in the data.
			if (Handle)
			{
				OutHandles.Add(Handle);
			}
		}
	}
}

void AAbstractInstanceManager::SetInstanceFromDataStatic(
	AActor* OwnerActor, const FTransform& ActorTransform, const FInstanceData& Data, FInstanceHandle*& OutHandle, bool bInitializeHidden)
{
	OutHandle = nullptr;
	// The mesh is tested first, so that data without one does not spawn a manager.
	AAbstractInstanceManager* Manager = Data.StaticMesh ? FindOrCreate(OwnerActor) : nullptr;
	if (!Manager)
	{
		return;
	}
	// Shared by the managers of all worlds and raised before use, so the first ID is 1.
	static int32 LastHandleID = 0;
	FGroup& Group = Manager->FindOrAddGroup(Data);
	UHierarchicalInstancedStaticMeshComponent* Component = Group.Component.Get();
	OutHandle = new FInstanceHandle;
	OutHandle->Owner = OwnerActor;
	OutHandle->InstancedComponent = Component;
	// The left transform applies first. A part at (100, 0, 0) in a building at (1000, 0, 0) that
	// is turned by a yaw of 90 degrees ends up at (1000, 100, 0).
	OutHandle->InstanceIndex = Component->AddInstance(Data.RelativeTransform * ActorTransform, true);
	OutHandle->HandleID = ++LastHandleID;
	OutHandle->NumCustomDataFloats = Component->NumCustomDataFloats;
	Component->SetCustomData(OutHandle->InstanceIndex, Data.DefaultPerInstanceCustomData);
	if (bInitializeHidden)
	{
		OutHandle->HideInstance();
	}
	Group.Handles.Add(OutHandle);
	// The new instance is the last one in both lists. If the counts differed, later hits would
	// lead to the wrong handle.
	check(Group.Handles.Num() == Component->GetInstanceCount());
}

void AAbstractInstanceManager::Free(FInstanceHandle* Handle)
{
	const int32* GroupIndex = Handle ? GroupsByComponent.Find(Handle->InstancedComponent.Get()) : nullptr;
	// Frees a handle only if it is the very object stored in the slot it names. A copy that came
	// from a hit has another address and is ignored.
	if (!GroupIndex || !Groups[*GroupIndex].Handles.IsValidIndex(Handle->InstanceIndex) || Groups[*GroupIndex].Handles[Handle->InstanceIndex] != Handle)
	{
		return;
	}
	FGroup& Group = Groups[*GroupIndex];
	const int32 Index = Handle->InstanceIndex;
	Group.Component->RemoveInstance(Index);
	Group.Handles.RemoveAtSwap(Index, 1, EAllowShrinking::No); // the component has moved its last instance to this index, too
	// Of five instances, removing index 1 moves the handle from index 4 to 1, so its index must
	// follow. Removing index 4 moves nothing, and the index is then no longer valid.
	if (Group.Handles.IsValidIndex(Index))
	{
		Group.Handles[Index]->InstanceIndex = Index;
	}
	delete Handle;
}

void AAbstractInstanceManager::RemoveInstances(const UObject* WorldContext, TArray<FInstanceHandle*>& Handles, bool bUpdate)
{
	if (AAbstractInstanceManager* Manager = GetInstanceManager(WorldContext))
	{
		for (FInstanceHandle* Handle : Handles)
		{
			Manager->Free(Handle);
		}
	}
	// The list is emptied even without a manager, whose destructor has deleted the handles by
	// then.
	Handles.Empty();
}

void AAbstractInstanceManager::RemoveInstance(const UObject* WorldContext, FInstanceHandle*& Handle, bool bUpdate)
{
	if (AAbstractInstanceManager* Manager = GetInstanceManager(WorldContext))
	{
		Manager->Free(Handle);
	}
	Handle = nullptr;
}

void AAbstractInstanceManager::SetCustomPrimitiveDataOnHandle(FInstanceHandle* Handle, const TArray<float>& Data, bool bMarkRenderStateDirty)
{
	if (UHierarchicalInstancedStaticMeshComponent* Component = Handle ? Handle->InstancedComponent.Get() : nullptr)
	{
		Component->SetCustomData(Handle->InstanceIndex, Data, bMarkRenderStateDirty);
	}
}

void AAbstractInstanceManager::SetCustomPrimitiveDataOnHandles(const TArray<FInstanceHandle*>& Handles, const TArray<float>& Data, bool bMarkRenderStateDirty)
{
	for (FInstanceHandle* Handle : Handles)
	{
		SetCustomPrimitiveDataOnHandle(Handle, Data, bMarkRenderStateDirty);
	}
}

bool AAbstractInstanceManager::Resolve(const AActor* HitActor, const UPrimitiveComponent* Component, int32 Item, FInstanceHandle& OutHandle)
{
	const AAbstractInstanceManager* Manager = Cast<AAbstractInstanceManager>(HitActor);
	const int32* GroupIndex = Manager ? Manager->GroupsByComponent.Find(Component) : nullptr;
	// An item of INDEX_NONE, as in a hit on something without instances, fails this test as well.
	if (!GroupIndex || !Manager->Groups[*GroupIndex].Handles.IsValidIndex(Item))
	{
		return false;
	}
	// Written even if the owner is gone and the result is false, so callers must look at the
	// result before they use the handle.
	OutHandle = *Manager->Groups[*GroupIndex].Handles[Item];
	return OutHandle.Owner.IsValid();
}

bool AAbstractInstanceManager::ResolveHit(const FHitResult& Result, FInstanceHandle& OutHandle)
{
	return Resolve(Result.GetActor(), Result.GetComponent(), Result.Item, OutHandle);
}
bool AAbstractInstanceManager::ResolveOverlap(const FOverlapResult& Result, FInstanceHandle& OutHandle)
{
	return Resolve(Result.GetActor(), Result.GetComponent(), Result.ItemIndex, OutHandle);
}

int32 AAbstractInstanceManager::GetNumInstances() const
{
	int32 Num = 0;
	for (const FGroup& Group : Groups)
	{
		Num += Group.Handles.Num();
	}
	return Num;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(AbstractInstanceInterface)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AbstractInstanceManager)
#include UE_INLINE_GENERATED_CPP_BY_NAME(InstanceData)
