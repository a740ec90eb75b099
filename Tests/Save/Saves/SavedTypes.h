/*
 * Declares the small reflected types that are saved and loaded: an actor, a component, a plain
 * object and a structure, with references between them. Properties marked SaveGame are the ones
 * that an archive with ArIsSaveGame set takes. The actor also has unsaved members, with which a
 * test can steer a load or see what it did.
 */
#pragma once

#include "Components/ActorComponent.h"
#include "Components/SceneComponent.h"
#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "SavedTypes.generated.h"

/** References within a structure. */
USTRUCT()
struct FSavedNote
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	FName Title;

	UPROPERTY(SaveGame)
	TObjectPtr<UObject> Subject;
};

/** An object that is made while the game runs. */
UCLASS()
class USavedThing : public UObject, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	int32 Number = 0;

	UPROPERTY(SaveGame)
	TObjectPtr<UObject> Owner;
};

/** A part that comes with its actor. */
UCLASS()
class USavedPart : public UActorComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	int32 Number = 0;
};

/** An actor with references of every kind. */
UCLASS()
class ASavedActor : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	ASavedActor();

	UPROPERTY(SaveGame)
	FString Text;

	UPROPERTY(SaveGame)
	FName Name;

	UPROPERTY(SaveGame)
	TObjectPtr<AActor> Actor;

	UPROPERTY(SaveGame)
	TObjectPtr<USavedThing> Thing;

	UPROPERTY(SaveGame)
	TObjectPtr<UActorComponent> PartOfOther;

	UPROPERTY(SaveGame)
	TSubclassOf<UObject> NativeClass;

	UPROPERTY(SaveGame)
	TSubclassOf<UObject> ContentClass;

	UPROPERTY(SaveGame)
	TWeakObjectPtr<AActor> Weak;

	UPROPERTY(SaveGame)
	TSoftObjectPtr<AActor> Soft;

	UPROPERTY(SaveGame)
	FSavedNote Note;

	UPROPERTY(SaveGame)
	TArray<FSavedNote> Notes;

	UPROPERTY(SaveGame)
	TMap<FName, TObjectPtr<AActor>> ByName;

	UPROPERTY(SaveGame)
	TSet<TObjectPtr<AActor>> Several;

	/* Without the SaveGame mark, an archive for saved games passes over this property, so its
	   value does not come back. */
	UPROPERTY()
	int32 NotSaved = 0;

	/* Needs no SaveGame mark to exist after a load, since the actor's constructor makes it. */
	UPROPERTY()
	TObjectPtr<USavedPart> Part;

	/* Stays 0 until PreLoadGame hands over the version of the save. */
	int32 LoadedVersion = 0;
	/* A test clears this to have the actor answer that it needs no transform. */
	bool bNeedsTransform = true;

	virtual void PreLoadGame_Implementation(int32 saveVersion, int32 gameVersion) override { LoadedVersion = saveVersion; }
	virtual bool NeedTransform_Implementation() override { return bNeedsTransform; }
};

/** An actor without a place of its own. */
UCLASS()
class ARootlessActor : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	virtual bool NeedTransform_Implementation() override { return true; }
};
