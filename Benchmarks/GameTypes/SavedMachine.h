#pragma once

#include "Components/SceneComponent.h"
#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "SavedMachine.generated.h"

/** What a machine holds. */
UCLASS()
class USavedStore : public UActorComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	TArray<int32> Amounts;

	UPROPERTY(SaveGame)
	TSubclassOf<UObject> Item;

	virtual bool ShouldSave_Implementation() const override { return true; }
};

/** A port of a machine, which is connected to a port of its neighbour. */
UCLASS()
class USavedPort : public USceneComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	TObjectPtr<USavedPort> Connected;

	virtual bool ShouldSave_Implementation() const override { return true; }
};

/** A building of eight components in a row of others: a root, two stores and five ports. */
UCLASS()
class ASavedMachine : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	ASavedMachine();

	UPROPERTY(SaveGame)
	float Progress = 0.f;

	UPROPERTY(SaveGame)
	bool bIsOn = true;

	UPROPERTY(SaveGame)
	double BuildTime = 0.0;

	UPROPERTY(SaveGame)
	TObjectPtr<ASavedMachine> Next;

	UPROPERTY(SaveGame)
	TObjectPtr<USavedStore> Input;

	UPROPERTY(SaveGame)
	TObjectPtr<USavedStore> Output;

	UPROPERTY()
	TArray<TObjectPtr<USavedPort>> Ports;

	virtual bool ShouldSave_Implementation() const override { return true; }
	virtual bool NeedTransform_Implementation() override { return true; }
};
