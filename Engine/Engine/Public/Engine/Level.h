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

/** A set of actors that comes into a world and leaves it as one. */
UCLASS()
class ENGINE_API ULevel : public UObject
{
	GENERATED_BODY()

public:
	ULevel(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** In the order of their arrival, the world settings first. The places of destroyed actors are empty until they are swept up. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<AActor>> Actors;

	/** The world that the level takes part in; its own one holds it as an object. */
	UPROPERTY(Transient)
	TObjectPtr<UWorld> OwningWorld;

	FURL URL;

	/** Part of the play of its world. */
	uint8 bIsVisible : 1;
	uint8 bIsAssociatingLevel : 1;
	uint8 bIsBeingRemoved : 1;
	uint8 bAreComponentsCurrentlyRegistered : 1;
	uint8 bAlreadyInitializedActors : 1;

	UFUNCTION(BlueprintCallable, Category=Level)
	bool IsPersistentLevel() const;
	bool IsCurrentLevel() const;
	bool IsInstancedLevel() const { return false; }
	virtual UWorld* GetWorld() const override final { return OwningWorld; }
	AWorldSettings* GetWorldSettings(bool bChecked = true) const;
	void SetWorldSettings(AWorldSettings* NewWorldSettings);
	class ALevelScriptActor* GetLevelScriptActor() const { return nullptr; }

	/** The cell of the partitioned world that this level holds the actors of, or null. */
	const UWorldPartitionRuntimeCell* GetWorldPartitionRuntimeCell() const { return WorldPartitionRuntimeCell; }
	bool IsWorldPartitionRuntimeCell() const { return WorldPartitionRuntimeCell != nullptr; }
	void SetWorldPartitionRuntimeCell(UWorldPartitionRuntimeCell* Cell) { WorldPartitionRuntimeCell = Cell; }
	/** What streams this level in and out; null for the persistent one. */
	ULevelStreaming* GetLevelStreaming() const { return LevelStreaming; }

	void UpdateLevelComponents(bool bRerunConstructionScripts = false);
	/** Runs the initialisation of every actor that had none, in the order that their world's start prescribes. */
	void RouteActorInitialize();
	void InitializeNetworkActors();
	void ResetRouteActorInitializationState();
	/** Gives the level and its actors up; its package's name is free at once. */
	void Discard();
	bool HasAnyActors() const { return Actors.Num() > 0; }

	/** Makes an actor as part of the level: it counts as loaded with it. The function sets its values before PostLoad. Null if the class cannot be placed. */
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
