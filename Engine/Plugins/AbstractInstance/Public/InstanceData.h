#pragma once

#include "CoreMinimal.h"
#include "Engine/DataAsset.h"
#include "UObject/WeakObjectPtr.h"
#include "InstanceData.generated.h"

class AActor;
class UHierarchicalInstancedStaticMeshComponent;
class UMaterialInterface;
class UStaticMesh;
class UStaticMeshComponent;

/** One mesh that stands for a part of a building, without a component of its own. */
USTRUCT(BlueprintType)
struct ABSTRACTINSTANCE_API FInstanceData
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	TObjectPtr<UStaticMesh> StaticMesh = nullptr;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	TArray<TObjectPtr<UMaterialInterface>> OverridenMaterials;

	/** To the building. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	FTransform RelativeTransform;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	FName CollisionProfileName = TEXT("BlockAll");

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	int32 NumCustomDataFloats = 20;

	/** Missing ones are zero. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	TArray<float> DefaultPerInstanceCustomData;

	/** From there on it is not drawn; below zero the mesh's own distance counts. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	float MaxDrawDistance = -1.f;

	/** The farthest that the quality settings may stretch it to. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	float MaxScalableDrawDistance = -1.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	bool bCastShadows = true;

	/** A plain mesh component that looks like the instance: neither attached nor registered. */
	UStaticMeshComponent* CreateStaticMeshComponent(UObject* Outer, FName Name = NAME_None) const;
};

/** The instances of a class of buildings. */
UCLASS(BlueprintType, EditInlineNew, DefaultToInstanced)
class ABSTRACTINSTANCE_API UAbstractInstanceDataObject : public UDataAsset
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	TArray<FInstanceData> Instances;

	const TArray<FInstanceData>& GetInstanceData() const { return Instances; }
};

/** What the maker of an instance wants to find again on a hit. Handles share it. */
struct ABSTRACTINSTANCE_API FInstanceHandleMetadata
{
	virtual ~FInstanceHandleMetadata();
};

/** An instance in the world. The manager makes and frees it. A copy, as a hit gives it, tells how things were at that moment. */
struct ABSTRACTINSTANCE_API FInstanceHandle
{
	/** Whom a hit on the instance resolves to. May change at any time. */
	TWeakObjectPtr<AActor> Owner;
	/** The component that holds the instance, at this place. The place changes when others go. */
	TWeakObjectPtr<UHierarchicalInstancedStaticMeshComponent> InstancedComponent;
	int32 InstanceIndex = INDEX_NONE;
	/** Never used twice in the life of the process. */
	int32 HandleID = INDEX_NONE;
	int32 NumCustomDataFloats = 0;
	/** Only while the instance has none in its component. */
	TArray<float> CustomData;

	bool IsValid() const { return InstanceIndex != INDEX_NONE && InstancedComponent.IsValid(); }
	AActor* GetOwner() const { return Owner.Get(); }
	template<class T> T* GetOwner() const { return Cast<T>(Owner.Get()); }
	void SetOwner(AActor* NewOwner) { Owner = NewOwner; }
	UHierarchicalInstancedStaticMeshComponent* GetInstanceComponent() const { return InstancedComponent.Get(); }

	FTransform GetInstanceTransform() const;
	void SetInstanceTransform(const FTransform& WorldTransform);
	void SetInstanceScale(const FVector& Scale);

	/** Hidden instances are not drawn; they still stand in the way. */
	void HideInstance(bool bMarkRenderStateDirty = true) { bHidden = true; }
	void UnHideInstance(bool bMarkRenderStateDirty = true) { bHidden = false; }
	bool IsHidden() const { return bHidden; }
	/** All floats of the instance, wherever they are kept. */
	TArray<float> GetCustomData() const;

	void SetInstanceMetadata(TSharedPtr<FInstanceHandleMetadata> NewMetadata) { Metadata = MoveTemp(NewMetadata); }
	/** Null where there is none, or one of another kind. */
	template<class T> TSharedPtr<T> GetInstanceMetadata() const { return dynamic_cast<T*>(Metadata.Get()) ? StaticCastSharedPtr<T>(Metadata) : nullptr; }

private:
	TSharedPtr<FInstanceHandleMetadata> Metadata;
	bool bHidden = false;
};
