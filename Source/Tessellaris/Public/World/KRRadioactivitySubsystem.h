#pragma once

#include "Containers/Queue.h"
#include "KRSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "KRRadioactivitySubsystem.generated.h"

class FDebugDisplayInfo;
class FDisplayDebugManager;
class UCanvas;
class UKRDamageType;
class USceneComponent;

/** One point that emits radiation. */
struct FRadioactiveEmitter
{
	int32 ID = INDEX_NONE; // Unique within its source; -1 for an anonymous emitter.
	float Decay = 0.f; // The decay of one item.
	int32 Amount = 0; // The number of items.
	FVector RelativeLocation = FVector::ZeroVector; // Relative to the source's attach root, if it has one.
	FVector WorldLocation = FVector::ZeroVector;
};

/** All emitters of one object. */
USTRUCT()
struct TESSELLARIS_API FRadioactiveSource
{
	GENERATED_BODY()

	/** The emitters follow it if it is movable. When it is gone, they stay where they last were. */
	UPROPERTY()
	TObjectPtr<USceneComponent> AttachRoot;

	TArray<FRadioactiveEmitter> Emitters;
};

/**
 * Tracks all sources of radiation, and exposes the actors that implement IKRRadiationInterface to their sum in every frame. Nothing shields, and
 * there is no range limit. It works on the server only, and saves nothing: the owners of the emitters register them again after a load.
 *
 * The subsystem ticks before physics, so never during the factory tick, whose workers call ClearEmitters.
 */
UCLASS()
class TESSELLARIS_API AKRRadioactivitySubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRRadioactivitySubsystem();

	static AKRRadioactivitySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRRadioactivitySubsystem* Get( const UObject* worldContext );

	void PostActorCreated() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;

	/** Lists the sources and exposures in the category "Radiation", and draws the emitters in the category "RadiationSpheres". */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	/** Adds or changes an emitter of a source. An amount of 0 or an invalid item class removes it. The id -1 always adds a new emitter. */
	void SetEmitter( UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id );
	/** Like the above, for an emitter that is no item. A decay below the radiation threshold removes it. */
	void SetEmitter( UObject* source, USceneComponent* attachRoot, const FVector& location, float decay, int32 id );
	void RemoveEmitter( UObject* source, int32 id );
	/** Removes a source with all its emitters, the anonymous ones too. */
	void RemoveSource( UObject* source ) { mSources.Remove( source ); }

	/** Removes all emitters of a source, also the anonymous ones. A worker of the factory tick may call this for the building that it ticks. */
	void ClearEmitters( UObject* source );

	// Thread-safe forms of SetEmitter and RemoveEmitter. The next tick carries the requests out in the order of the calls.
	void QueueSetEmitter(
		UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id );
	/** Queues one emitter for each location. The two arrays must be of the same length. */
	void QueueSetEmitters( UObject* source, USceneComponent* attachRoot, const TArray<FVector>& locations,
		const TArray<TSubclassOf<UKRItemDescriptor>>& itemClasses, int32 amount, int32 id );
	void QueueRemoveEmitter( UObject* source, int32 id );

	UFUNCTION( BlueprintCallable, Category = "Radioactivity" )
	void SetEmitter_Blueprint( UObject* sourceObject, USceneComponent* attachRoot, FVector attachLocation, float decay );
	UFUNCTION( BlueprintCallable, Category = "Radioactivity" )
	void SetEmitterByID_Blueprint( UObject* sourceObject, USceneComponent* attachRoot, FVector attachLocation, float decay, int32 UID );
	/** Removes all emitters of the object. */
	UFUNCTION( BlueprintCallable, Category = "Radioactivity" )
	void RemoveEmitter_Blueprint( UObject* sourceObject ) { RemoveSource( sourceObject ); }

	/** Finds the emitters of an object; null if it never had any. */
	const FRadioactiveSource* FindSource( const UObject* source ) const { return mSources.Find( const_cast<UObject*>( source ) ); }

	/** Returns the intensity of a number of items at a distance in metres, which must be greater than 0. */
	static float calculateIntensity( int32 amount, float decay, float distance, float falloff )
	{
		return static_cast<float>( amount ) * decay / ( 4.f * UE_PI * distance * distance ) * FMath::Exp( -falloff * distance );
	}

	/** Returns the index of the emitter with an id, or -1. The id -1 finds none. */
	static int32 FindEmitter( const TArray<FRadioactiveEmitter>& emitters, int32 id );
	static FRadioactiveEmitter& FindOrAddEmitter( TArray<FRadioactiveEmitter>& emitters, int32 id );

private:
	/** A queued call of SetEmitter for each of the items. */
	struct FRequest
	{
		struct FItem
		{
			FVector Location = FVector::ZeroVector;
			TWeakObjectPtr<UClass> ItemClass;
		};

		TWeakObjectPtr<UObject> Source;
		TWeakObjectPtr<USceneComponent> AttachRoot;
		TArray<FItem, TInlineAllocator<1>> Items;
		int32 Amount = 0; // 0 removes the emitter.
		int32 ID = INDEX_NONE;
	};

	void StoreEmitter( UObject* source, USceneComponent* attachRoot, const FVector& location, float decay, int32 amount, int32 id );
	void CarryOutRequests();
	/** Drops the sources whose owner is gone, and moves the emitters on movable attach roots. */
	void UpdateSources();
	void CollectReceivers();
	void SumExposures();
	void ExposeReceivers( float deltaSeconds );

	UFUNCTION()
	void OnActorSpawned( AActor* spawnedActor );
	UFUNCTION()
	void OnActorDestroyed( AActor* destroyedActor );

	void DisplaySourcesAndExposures( FDisplayDebugManager& display ) const;
	void DrawEmitters() const;

	// Copies of UKRRadiationSettings, taken when the subsystem is spawned.
	float mMinRadiationThreshold = 0.f;
	float mRadiationFalloffByDistance = 0.f;
	float mMinDistanceToSource = 0.f;
	float mMaxIntensity = 0.f;

	UPROPERTY( Transient )
	TSubclassOf<UKRDamageType> mRadiationDamageType;

	UPROPERTY()
	TMap<TObjectPtr<UObject>, FRadioactiveSource> mSources;

	/** One queue for all kinds of requests, so that an emitter that is removed and set again in one frame stays. */
	TQueue<FRequest, EQueueMode::Mpsc> mPendingRequests;

	/** Every actor that implements IKRRadiationInterface. */
	UPROPERTY()
	TArray<TObjectPtr<AActor>> mPotentiallyAffectedActors;

	/** The receivers of the last tick. Only the tick changes this array and the three parallel ones, because a receiver may die while it walks them. */
	UPROPERTY()
	TArray<TObjectPtr<AActor>> mAffectedActors;

	TArray<FVector> mAffectedActorLocations;
	TArray<float> mAffectedActorIntensities;
	TArray<FVector> mAffectedActorDirections;

	FDelegateHandle mActorSpawnedHandle;
};
