#pragma once

#include "CoreMinimal.h"
#include "Factory/KRFactoryCustomization.h"
#include "InstanceData.h"
#include "Templates/SubclassOf.h"
#include "KRLightweightBuildableTypes.generated.h"

class AActor;
class AKRBlueprintProxy;
class AKRBuildable;
class UKRRecipe;

/** The custom version of the block in which the lightweight buildings are saved. */
struct TESSELLARIS_API FRuntimeBuildableInstanceDataVersion
{
	enum Type
	{
		InitialVersion = 1,
		LatestVersion = InitialVersion
	};

	static const FGuid GUID;
};

/** One building without an actor, called a lightweight. Its position in the array of its class is its runtime index. */
struct TESSELLARIS_API FRuntimeBuildableInstanceData
{
	/** Returns whether the slot holds a building. A lightweight without a recipe is an empty slot. */
	bool HasRecipe() const;
	/** Returns whether the slot holds a building that has its instances. A loaded lightweight gets them when play begins. */
	bool IsValid() const { return !InstanceHandles.IsEmpty() && HasRecipe(); }

	/** Shows the instances of a lightweight that was created hidden. */
	void ShowInstances();

	/** Makes the lightweight an empty slot, which keeps only its transform. The instances are not removed. */
	void Reset();

	FTransform Transform;
	FFactoryCustomizationData CustomizationData;
	TSubclassOf<UKRRecipe> BuiltWithRecipe;
	/** The blueprint placement that the building belongs to, if any. */
	TWeakObjectPtr<AKRBlueprintProxy> BlueprintProxy;
	/** One handle for each mesh. The instance manager owns them; temporaries and effect actors hold copies of these pointers. */
	TArray<FInstanceHandle*> InstanceHandles;
};

/** Names one lightweight. An index is never reused while the world runs, but the indices close up when a save is loaded. */
struct FLightweightBuildableKey
{
	UClass* BuildableClass = nullptr;
	int32 RuntimeIndex = INDEX_NONE;

	bool operator==( const FLightweightBuildableKey& other ) const = default;
	friend uint32 GetTypeHash( const FLightweightBuildableKey& key ) { return HashCombine( GetTypeHash( key.BuildableClass ), uint32( key.RuntimeIndex ) ); }
};

/** Shared by all instance handles of one lightweight, so that a hit on an instance leads back to the lightweight. */
struct TESSELLARIS_API FLightweightBuildableInstanceHandleMetadata : public FInstanceHandleMetadata
{
	TSubclassOf<AKRBuildable> BuildableClass;
	int32 RuntimeIndex = INDEX_NONE;
};

/** An actor that stands in for a lightweight while something needs one. Every machine makes its own temporaries. */
struct FInstanceToTemporaryBuildable
{
	FLightweightBuildableKey GetKey() const { return { BuildableClass, RuntimeIndex }; }

	UClass* BuildableClass = nullptr;
	int32 RuntimeIndex = INDEX_NONE;
	TWeakObjectPtr<AKRBuildable> Buildable;
	/** The blueprint that keeps the temporary while it is hovered for dismantling. */
	TWeakObjectPtr<AKRBlueprintProxy> BlueprintProxy;
	/** Whether the actor came from the pool, and so goes back to it. */
	bool IsPooled = false;
};

/** An instance converter, which turns the lightweights around an actor into temporaries. */
struct FInstanceConverterInstigator
{
	/** The actor that the converter follows. */
	TWeakObjectPtr<AActor> Instigator;
	float InfluenceRadius = 0.f;
	/** Where that actor was at the last search. */
	FVector LastLocation = FVector::ZeroVector;
	/** Whether a lightweight was added near that place since then. */
	bool HasNewLightweight = false;
	/** What the last search found. */
	TSet<FInstanceToTemporaryBuildable*> Temporaries;
};

/** The runtime indices of some lightweights of one class. */
USTRUCT()
struct TESSELLARIS_API FBuildableClassLightweightIndices
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TSubclassOf<AKRBuildable> BuildableClass;

	UPROPERTY( SaveGame )
	TArray<int32> Indices;
};

/** A lightweight as it is sent to a client. Its class and its recipe travel with the bundle. */
USTRUCT()
struct TESSELLARIS_API FLightweightBuildableReplicationItem
{
	GENERATED_BODY()

	UPROPERTY()
	FTransform Transform;

	UPROPERTY()
	FFactoryCustomizationData CustomizationData;

	/** The lightweight's runtime index on the server. */
	UPROPERTY()
	int32 Index = INDEX_NONE;

	/** 0 for an empty slot, which the client skips; otherwise 1. */
	UPROPERTY()
	uint8 IsValid = 0;
};
