#pragma once

#include "Containers/Queue.h"
#include "KRSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "KRRadioactivitySubsystem.generated.h"

class USceneComponent;

/** One place that radiates. */
struct FRadioactiveEmitter
{
	int32 ID = INDEX_NONE; // among those of its source; -1 for one without a name
	float Decay = 0.f; // of one item
	int32 Amount = 0; // items
	FVector RelativeLocation = FVector::ZeroVector; // to the source's attach root, if there is one
};

/** Everything of one object that radiates. */
USTRUCT()
struct TESSELLARIS_API FRadioactiveSource
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<USceneComponent> AttachRoot;

	TArray<FRadioactiveEmitter> Emitters;
};

/** Knows everything that radiates. On the server only. */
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

	/** Sets or changes an emitter of a source. No items, or a class that is none, removes it. The identifier -1 always adds one. */
	void SetEmitter( UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id );
	void RemoveEmitter( UObject* source, int32 id );

	// The same from any thread: it happens with the next tick, in the order of the calls.
	void QueueSetEmitter(
		UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id );
	void QueueRemoveEmitter( UObject* source, int32 id );

	/** Null for an object that never radiated. */
	const FRadioactiveSource* FindSource( const UObject* source ) const { return mSources.Find( const_cast<UObject*>( source ) ); }

private:
	struct FRequest
	{
		TWeakObjectPtr<UObject> Source;
		TWeakObjectPtr<USceneComponent> AttachRoot;
		FVector Location = FVector::ZeroVector;
		TWeakObjectPtr<UClass> ItemClass;
		int32 Amount = 0; // none removes the emitter
		int32 ID = INDEX_NONE;
	};

	UPROPERTY()
	TMap<TObjectPtr<UObject>, FRadioactiveSource> mSources;

	/** One for both kinds of requests: an emitter that goes and comes back in one frame stays. */
	TQueue<FRequest, EQueueMode::Mpsc> mPendingRequests;
};
