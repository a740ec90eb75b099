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

/** A mesh that shows a part of a building, as an instance instead of a component. */
USTRUCT(BlueprintType)
struct ABSTRACTINSTANCE_API FInstanceData
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	TObjectPtr<UStaticMesh> StaticMesh = nullptr;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	TArray<TObjectPtr<UMaterialInterface>> OverridenMaterials;

	/** The transform relative to the building. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	FTransform RelativeTransform;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	FName CollisionProfileName = TEXT("BlockAll");

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	int32 NumCustomDataFloats = 20;

	/** The custom data of the instance. Missing values are 0. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	TArray<float> DefaultPerInstanceCustomData;

	/** The distance from which on it is not drawn. A negative value stands for the distance that the mesh has. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	float MaxDrawDistance = -1.f;

	/** The largest distance to which the quality settings may increase it. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	float MaxScalableDrawDistance = -1.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	bool bCastShadows = true;

	/** Creates a mesh component that looks like the instance. It is neither attached nor registered. */
	UStaticMeshComponent* CreateStaticMeshComponent(UObject* Outer, FName Name = NAME_None) const;
};

/** An asset with the instances of a class of buildings. */
UCLASS(BlueprintType, EditInlineNew, DefaultToInstanced)
class ABSTRACTINSTANCE_API UAbstractInstanceDataObject : public UDataAsset
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Instance)
	TArray<FInstanceData> Instances;

	const TArray<FInstanceData>& GetInstanceData() const { return Instances; }
};

/** Data that the creator of an instance attaches to it, in order to read it on a hit. Copies of a handle share it. */
struct ABSTRACTINSTANCE_API FInstanceHandleMetadata
{
	virtual ~FInstanceHandleMetadata();
};

/** Refers to an instance in the world. The manager creates and deletes it. A hit returns a copy, which keeps the state of that moment. */
struct ABSTRACTINSTANCE_API FInstanceHandle
{
	/** The actor that a hit on the instance leads to. It may change at any time. */
	TWeakObjectPtr<AActor> Owner;
	/** The component that holds the instance, and the index of the instance there. The index changes when other instances are removed. */
	TWeakObjectPtr<UHierarchicalInstancedStaticMeshComponent> InstancedComponent;
	int32 InstanceIndex = INDEX_NONE;
	/** Unique for the whole life of the process. */
	int32 HandleID = INDEX_NONE;
	int32 NumCustomDataFloats = 0;
	/** Is only used while the component has no custom data for the instance. */
	TArray<float> CustomData;

	bool IsValid() const { return InstanceIndex != INDEX_NONE && InstancedComponent.IsValid(); }
	AActor* GetOwner() const { return Owner.Get(); }
	template<class T> T* GetOwner() const { return Cast<T>(Owner.Get()); }
	void SetOwner(AActor* NewOwner) { Owner = NewOwner; }
	UHierarchicalInstancedStaticMeshComponent* GetInstanceComponent() const { return InstancedComponent.Get(); }

	FTransform GetInstanceTransform() const;
	void SetInstanceTransform(const FTransform& WorldTransform);
	void SetInstanceScale(const FVector& Scale);

	/** Hides the instance. It still collides. */
	void HideInstance(bool bMarkRenderStateDirty = true) { bHidden = true; }
	void UnHideInstance(bool bMarkRenderStateDirty = true) { bHidden = false; }
	bool IsHidden() const { return bHidden; }
	/** Returns the custom data of the instance, wherever it is stored. */
	TArray<float> GetCustomData() const;

	void SetInstanceMetadata(TSharedPtr<FInstanceHandleMetadata> NewMetadata) { Metadata = MoveTemp(NewMetadata); }
	/** Returns null if the handle has no metadata of this type. */
	template<class T> TSharedPtr<T> GetInstanceMetadata() const { return dynamic_cast<T*>(Metadata.Get()) ? StaticCastSharedPtr<T>(Metadata) : nullptr; }

private:
	TSharedPtr<FInstanceHandleMetadata> Metadata;
	bool bHidden = false;
};
