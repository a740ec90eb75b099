#pragma once

#include "CoreGlobals.h"
#include "Curves/CurveFloat.h"
#include "Engine/AssetUserData.h"
#include "Factory/KRLightweightBuildableTypes.h"
#include "GameFramework/Actor.h"
#include "Inventory/ItemAmount.h"
#include "KRBuildEffectActor.generated.h"

class AKRBuildableConveyorBelt;
class AKRBuildablePipeBase;
class AKRPipeBuilderTrail;
class UMaterialInterface;
class UMeshComponent;
class USkeletalMeshComponent;
class USplineComponent;
class UStaticMeshComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FBuildEffectEnded );

/** Attached to a material, it names the material that the proxies of a build effect show in its place. */
UCLASS()
class TESSELLARIS_API UKRBuildEffectMaterialSwapAssetData : public UAssetUserData
{
	GENERATED_BODY()

public:
	UPROPERTY( EditAnywhere, Category = "Build Effect" )
	TObjectPtr<UMaterialInterface> mBuildEffect;
};

/** A lightweight in the batch of a build effect actor. */
USTRUCT()
struct TESSELLARIS_API FBuildEffectLightweightEntry
{
	GENERATED_BODY()

	FLightweightBuildableKey GetKey() const { return { BuildableClass, RuntimeIndex }; }

	UPROPERTY()
	TSubclassOf<AKRBuildable> BuildableClass;

	/** A copy of the lightweight as it was when it joined. */
	FRuntimeBuildableInstanceData RuntimeData;

	UPROPERTY()
	TObjectPtr<UAbstractInstanceDataObject> AbstractInstanceData;

	int32 RuntimeIndex = INDEX_NONE;
};

/**
 * Materialises a batch: the buildings and lightweights that were placed in one frame, or one blueprint.
 * Get one from AKRBuildableSubsystem::RequestBuildEffectActor.
 *
 * The buildings hide themselves, and the actor shows proxies of their meshes. It throws the batch's cost at them, plays the generic stage for ordinary
 * buildings and the spline stage for belts and pipes, broadcasts its end and destroys itself. The progress of a stage runs from 0 to 1 while
 * its proxies appear, and from 1 to 2 while they glow. Every machine, also a dedicated server, plays its own effect.
 *
 * A batch with a cost ends only if content answers SpawnCostEffectActor and raises the materialize amount for each item that arrives.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRBuildEffectActor : public AActor
{
	GENERATED_BODY()

public:
	AKRBuildEffectActor();

	// AActor
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;

	// --- The batch. It must be complete when the effect starts, 0.1 seconds after the spawn. ---

	/** Returns whether the actor was spawned in the current frame, so that more buildings can still join it. */
	bool IsSpawnedThisFrame() const { return mSpawnFrame == GFrameCounter; }

	/** Adds a building and its cost. The building binds its own handler to GetBind. */
	void AddBuildable( AKRBuildable* buildable );

	/** Adds a lightweight and its cost. The actor shows the lightweight's hidden instances when it ends. */
	void AddAbstractDataEntry( TSubclassOf<AKRBuildable> buildableClass, const FRuntimeBuildableInstanceData& runtimeData,
		UAbstractInstanceDataObject* abstractInstanceData, int32 runtimeIndex );
	/** Takes a lightweight that is being removed out of the batch, with its proxies. */
	void RemoveAbstractDataEntry( TSubclassOf<AKRBuildable> buildableClass, int32 runtimeIndex );

	/** Adds the recipe's ingredients to the cost; for a beam, once for each default length that it has begun. Both may be null. */
	void SetRecipe( TSubclassOf<UKRRecipe> recipe, AKRBuildable* buildable );

	/** A blueprint's batch is always swept upwards, and its proxies get no shadow copies. */
	void SetIsBlueprint( bool isBlueprint ) { mIsBlueprint = isBlueprint; }

	/** Returns the end delegate for buildings of this class. Each is broadcast once, also if the actor is destroyed early, but not when the world ends. */
	FBuildEffectEnded& GetBind( UClass* buildableClass );

	/** Switches the dismantle outline of all proxies on or off. */
	void SetDismantle( bool dismantle );

	/** Ends the effect early, by destroying the actor. */
	UFUNCTION( BlueprintCallable, Category = "Build Effect" )
	void Stop();

	// --- For the presentation ---

	/** Throws one item of the cost from the builder to a point in the batch. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Effect" )
	void SpawnCostEffectActor( const FTransform& SpawnLocation, FVector TargetLocation, float TargetExtent, TSubclassOf<UKRItemDescriptor> Item );
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Effect" )
	void PlayThumbSound();
	/** These are given the progress of their stage. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Effect" )
	void UpdateVFX( float duration );
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Effect" )
	void UpdateSplineVFX( float duration );
	/** Only content raises this event. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Build Effect" )
	void PlayBuildFinishedEffect();

	/** Reports that a thrown item has arrived. Only the time of the first arrival is kept. */
	UFUNCTION( BlueprintCallable, Category = "Build Effect" )
	void OnCostActorReachedTarget();

	/** Returns the point of the belts and pipes up to which they are revealed; the identity if there are none. */
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	FTransform GetTransformOnSplines( bool worldSpace ) const;
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	float GetTotalSplineLength() const;
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	bool GetDidStartSplineEffect() const { return mDidStartSplineEffect; }

	/** Returns half the volume of mActorBounds. */
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	float GetVolume() const { return mVolume; }
	/** Computes mActorBounds and the volume from the proxies. */
	UFUNCTION( BlueprintCallable, Category = "Build Effect" )
	void CalculateBuildEffectBounds();

	/** The target that the generic progress follows up to 1. Content raises it by mMaterializeAmountPerThrow for each item that arrives. */
	UPROPERTY( BlueprintReadWrite, Category = "Build Effect" )
	float mCurrentMaterializeAmount = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Build Effect" )
	float mMaterializeAmountPerThrow = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Build Effect" )
	int32 itemsThrown = 0;

	/** The box around the proxies, in the world. */
	UPROPERTY( BlueprintReadOnly, Category = "Build Effect" )
	FBox mBounds = FBox( ForceInit );
	UPROPERTY( BlueprintReadOnly, Category = "Build Effect" )
	FBox mActorBounds = FBox( ForceInit );

	// --- The designer's values ---

	/** The two decal materials, each followed by the material that replaces it on proxies. */
	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TObjectPtr<UMaterialInterface> mDecalMaterial;
	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TObjectPtr<UMaterialInterface> mDecalBuildEffectMaterial;
	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TObjectPtr<UMaterialInterface> mMaskedColorDecalMaterial;
	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TObjectPtr<UMaterialInterface> mMaskedColorDecalEffectMaterial;

	/** Replaces a material without swap data. Each use logs an error. */
	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TObjectPtr<UMaterialInterface> mBuildEffectFallback;

	/** The progress per second while a stage glows. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	float mEndStageSpeed = 1.f;

	/** The curves of the material parameters. The volume curve is evaluated at the batch's volume, the others over the glow, from 0 to 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	FRuntimeFloatCurve mOffsetCurve;
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	FRuntimeFloatCurve mVolumeCurve;
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	FRuntimeFloatCurve mGlowCurve;
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	FRuntimeFloatCurve mFadeCurve;

	/** Whether the spline stage waits until the generic stage is done and the generic progress plus mSplineDelayOffset has reached 2. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	bool mShouldDelayBelts = true;

	/** The metres of spline that are revealed per second. Unless it is above 0, belts and pipes appear at once and only glow. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	float splineBuildEffectSpeed = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	float mSplineDelayOffset = -0.2f;

	/** The generic progress at which PlayThumbSound is raised. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	float mThumbSoundPlayTime = 1.f;

	/** The classes of buildings that bind to the end delegate of the spline stage. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	TArray<TSubclassOf<AActor>> mSplineClasses;

	/** Only content reads it. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Build Effect" )
	int32 mMaxNumParts = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Build Effect" )
	bool mIsBlueprint = false;

private:
	/** What a proxy copies from the mesh or the instance that it stands for. */
	struct FProxySource;
	using FProxyList = TArray<TWeakObjectPtr<UMeshComponent>>;

	void Start();
	void SetupThrowQueue();
	void UpdateCostQueue();
	void TryPlayThumbSound();
	void UpdateGenericBuildables( float deltaSeconds );
	void UpdateSplineBuildables( float deltaSeconds );
	static bool IsRemoved( const AKRBuildable& buildable );
	void CleanupRemovedBuildables();
	void DestroyProxies( const FProxyList& proxies );
	void ShowLightweightInstances();
	void BroadcastEnd();

	// The proxies
	void CreateVisuals();
	void CreateSplineVisuals( const TArray<AKRBuildableConveyorBelt*>& belts, const TArray<AKRBuildablePipeBase*>& pipes );
	void CreateSplineSegments( AKRBuildable& buildable );
	void CopySpline( const USplineComponent& spline );
	void CreateLightweightProxies( const FBuildEffectLightweightEntry& entry );
	void CreateBuildableProxies( AKRBuildable& buildable );
	void CreateStaticProxy( const FProxySource& source, FProxyList& out_proxies );
	void CreateSkeletalProxy( const USkeletalMeshComponent& source, const TArray<float>& customData, FProxyList& out_proxies );

	/** Replaces each material of a proxy by its build effect material. */
	void ResolveMaterial( UMeshComponent* mesh, const TArray<TObjectPtr<UMaterialInterface>>& overrideMaterials );
	/** Gives the build effect material for one slot. Returns false, and leaves out_effectMaterial alone, if nothing remaps the slot. */
	bool FindEffectMaterial( UMaterialInterface* material, UMaterialInterface* overrideMaterial, UMaterialInterface*& out_effectMaterial );

	/** Return the splines in the order of their reveal, and append their buildings. Both follow the links to buildings outside the batch. */
	static TArray<USplineComponent*> GetBeltSourceSplinesOrdered( const TArray<AKRBuildableConveyorBelt*>& belts, TArray<AKRBuildable*>& out_buildables );
	static TArray<USplineComponent*> GetPipeSourceSplineOrdered( const TArray<AKRBuildablePipeBase*>& pipes, TArray<AKRBuildable*>& out_buildables );

	/** Chooses the sweep, fits the slice plane to it, and gives the proxies their first parameters. */
	void SetupSlicePlane();
	bool IsSweptVertically() const;
	FVector FindFarthestSideMidpoint( const FVector& from ) const;

	static void SetCustomDataOnProxy( UMeshComponent& proxy, const TArray<float>& customData );
	static void SetScalarOnProxies( const TArray<TObjectPtr<UMeshComponent>>& proxies, FName parameter, float value );

	bool mIsDismantleMode = false;

	UPROPERTY( Transient )
	TArray<FBuildEffectLightweightEntry> mLightweightEntries;

	FBuildEffectEnded mOnGenericBuildEffectEnded;
	FBuildEffectEnded mOnSplineBuildEffectEnded;

	/** Copies of the splines of the belts and pipes, in the order of their reveal. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<USplineComponent>> mOrganizedSplines;

	UPROPERTY( VisibleAnywhere, Category = "Build Effect" )
	TObjectPtr<UStaticMeshComponent> mSlicePlane;

	bool mGenericStageDone = false;
	bool mThumbSoundPlayed = false;
	bool mDidStartSplineEffect = false;

	/** The proxies of the generic stage with their shadow copies, those shadow copies alone, and the segments of the spline stage. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UMeshComponent>> mMeshComponents;
	UPROPERTY( Transient )
	TArray<TObjectPtr<UMeshComponent>> mMainMeshes;
	UPROPERTY( Transient )
	TArray<TObjectPtr<UMeshComponent>> mSplineBuildableComponents;

	/** One entry for each class of item, in the order in which they first appeared. */
	UPROPERTY( Transient )
	TArray<FItemAmount> mCost;

	TArray<TWeakObjectPtr<AKRBuildable>> mBuildables;
	float mVolume = 0.f;
	float mGenericProgress = 0.f;
	float mSplineProgress = 0.f;

	/** The seconds from the spawn to the first arrival of a thrown item; 0 until then. */
	UPROPERTY( BlueprintReadOnly, Category = "Build Effect", meta = ( AllowPrivateAccess = "true" ) )
	float mFirstArrivalTime = 0.f;

	float mTotalSplineLength = 0.f;

	/** The items that are still to be thrown, the next one first. mCost keeps their classes alive. */
	TArray<TSubclassOf<UKRItemDescriptor>> mThrowQueue;

	/** The proxies of each member of the batch, without the shadow copies. The keys are only compared. */
	TMap<const AKRBuildable*, FProxyList> mComponentsByBuildable;
	TMap<FLightweightBuildableKey, FProxyList> mComponentsByLightweightEntry;

	/** Where the slice plane is at the generic progress 0 and 1. */
	FVector mSliceStart = FVector::ZeroVector;
	FVector mSliceEnd = FVector::ZeroVector;

	uint64 mSpawnFrame = 0;
	/** How many buildings and lightweights have joined. */
	int32 mNumBuildables = 0;

	/** The centres of the four upright sides of the batch's box, in the world. */
	enum ESide
	{
		Front,
		Back,
		Right,
		Left,
		NumSides
	};
	FVector mSideMidpoints[ NumSides ];

	bool mUseSlicePlane = true;
	bool mHasEnded = false;
};

/** Carries the trail of a pipe builder along a pipe that is being built. Content moves it. */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRBuildEffectSpline : public AActor
{
	GENERATED_BODY()

public:
	AKRBuildEffectSpline() { PrimaryActorTick.bCanEverTick = true; }

	UFUNCTION( BlueprintCallable, Category = "Build Effect" )
	void SetupAttachment( AKRPipeBuilderTrail* trail ) { mAttachment = trail; }
	UFUNCTION( BlueprintPure, Category = "Build Effect" )
	AKRPipeBuilderTrail* GetAttachment() const { return mAttachment; }

protected:
	UPROPERTY( BlueprintReadOnly, Category = "Build Effect" )
	TObjectPtr<AKRPipeBuilderTrail> mAttachment;
};
