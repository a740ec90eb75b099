#pragma once

#include "Containers/Queue.h"
#include "KRSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "KRRadioactivitySubsystem.generated.h"

class USceneComponent;

/** One point that emits radiation. */
struct FRadioactiveEmitter
{
	int32 ID = INDEX_NONE; // Unique within its source; -1 for an anonymous emitter.
	float Decay = 0.f; // The decay of one item.
	int32 Amount = 0; // The number of items.
	FVector RelativeLocation = FVector::ZeroVector; // Relative to the source's attach root, if it has one.
};

/** All emitters of one object. */
USTRUCT()
struct TESSELLARIS_API FRadioactiveSource
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<USceneComponent> AttachRoot;

	TArray<FRadioactiveEmitter> Emitters;
};

/** Tracks all sources of radiation. Exists on the server only. */
UCLASS()
class TESSELLARIS_API AKRRadioactivitySubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRRadioactivitySubsystem();

	static AKRRadioactivitySubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRRadioactivitySubsystem* Get( const UObject* worldContext );

	void Tick( float deltaSeconds ) override;

	/** Adds or changes an emitter of a source. An amount of 0 or an invalid item class removes it. The id -1 always adds a new emitter. */
	void SetEmitter( UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id );
	void RemoveEmitter( UObject* source, int32 id );
	/** Removes a source with all its emitters, the anonymous ones too. */
	void RemoveSource( UObject* source ) { mSources.Remove( source ); }

	/** Removes all emitters of a source, also the anonymous ones. A worker of the factory tick may call this for the building that it ticks. */
	void ClearEmitters( UObject* source );

	// Thread-safe forms of SetEmitter and RemoveEmitter. The requests are carried out in the next tick: the batches first, then the others in the order of the calls.
	void QueueSetEmitter(
		UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id );
	/** Queues one emitter for each location. The two arrays must be of the same length. */
	void QueueSetEmitters( UObject* source, USceneComponent* attachRoot, TArray<FVector> locations, const TArray<TSubclassOf<UKRItemDescriptor>>& itemClasses,
		int32 amount, int32 id );
	void QueueRemoveEmitter( UObject* source, int32 id );

	/** Finds the emitters of an object; null if it never had any. */
	const FRadioactiveSource* FindSource( const UObject* source ) const { return mSources.Find( const_cast<UObject*>( source ) ); }

private:
	struct FRequest
	{
		TWeakObjectPtr<UObject> Source;
		TWeakObjectPtr<USceneComponent> AttachRoot;
		FVector Location = FVector::ZeroVector;
		TWeakObjectPtr<UClass> ItemClass;
		int32 Amount = 0; // 0 removes the emitter.
		int32 ID = INDEX_NONE;
	};

	struct FBatchRequest
	{
		TWeakObjectPtr<UObject> Source;
		TWeakObjectPtr<USceneComponent> AttachRoot;
		TArray<FVector> Locations;
		TArray<TWeakObjectPtr<UClass>> ItemClasses;
		int32 Amount = 0;
		int32 ID = INDEX_NONE;
	};

	void SetQueuedEmitterBatches();

	UPROPERTY()
	TMap<TObjectPtr<UObject>, FRadioactiveSource> mSources;

	/** One queue for both setting and removing, so that an emitter that is removed and set again in one frame stays. */
	TQueue<FRequest, EQueueMode::Mpsc> mPendingRequests;
	TQueue<FBatchRequest, EQueueMode::Mpsc> mPendingEmitterBatches;
};
