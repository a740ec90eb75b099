#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "UObject/Object.h"
#include "Level.generated.h"

class AActor;
class AWorldSettings;
class ULevelStreaming;
class UWorld;
class UWorldPartitionRuntimeCell;

/** A set of actors that is added to a world and removed from it as a whole. */
UCLASS()
class ENGINE_API ULevel : public UObject
{
	GENERATED_BODY()

public:
	ULevel(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** The actors in the order in which they were added, world settings first. Destroyed actors leave null entries until the array is compacted. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<AActor>> Actors;

	/** The world that the level plays in. It can differ from the world that is the level's outer. */
	UPROPERTY(Transient)
	TObjectPtr<UWorld> OwningWorld;

	FURL URL;

	/** Whether the level has been added to its world and takes part in play. */
	uint8 bIsVisible : 1;
	uint8 bIsAssociatingLevel : 1;
	uint8 bIsBeingRemoved : 1;
	uint8 bAreComponentsCurrentlyRegistered : 1;
	uint8 bAlreadyInitializedActors : 1;

	UFUNCTION(BlueprintCallable, Category=Level)
	bool IsPersistentLevel() const;
	virtual UWorld* GetWorld() const override final { return OwningWorld; }
	AWorldSettings* GetWorldSettings(bool bChecked = true) const;
	void SetWorldSettings(AWorldSettings* NewWorldSettings);

	/** Returns the world partition cell whose actors this level holds, or null. */
	const UWorldPartitionRuntimeCell* GetWorldPartitionRuntimeCell() const { return WorldPartitionRuntimeCell; }
	void SetWorldPartitionRuntimeCell(UWorldPartitionRuntimeCell* Cell) { WorldPartitionRuntimeCell = Cell; }
	/** Returns the object that streams this level in and out; null for the persistent level. */
	ULevelStreaming* GetLevelStreaming() const { return LevelStreaming; }

	void UpdateLevelComponents(bool bRerunConstructionScripts = false);
	/** Initialises all actors that are not initialised yet, in the same order as at the start of a world. */
	void RouteActorInitialize();
	void InitializeNetworkActors();
	void ResetRouteActorInitializationState();
	/** Discards the level and its actors. The name of its package can be reused at once. */
	void Discard();

	/** Creates an actor as if it had been loaded with the level. SetValues runs before PostLoad. Returns null if the class cannot be placed. */
	AActor* PlaceActor(UClass* Class, FName Name, const FTransform& Transform, TFunctionRef<void(AActor*)> SetValues);

private:
	friend class AActor;
	friend class UWorld;
	friend class ULevelStreaming;

	void AddActor(AActor* Actor);
	void RemoveActor(AActor* Actor);
	void CompactActors();

	UPROPERTY(Transient)
	TObjectPtr<AWorldSettings> WorldSettings;

	UPROPERTY(Transient)
	TObjectPtr<UWorldPartitionRuntimeCell> WorldPartitionRuntimeCell;

	UPROPERTY(Transient)
	TObjectPtr<ULevelStreaming> LevelStreaming;

	int32 NumEmptyPlaces = 0;
};
