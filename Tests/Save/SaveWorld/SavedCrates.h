#pragma once

#include "Components/ActorComponent.h"
#include "GameFramework/Actor.h"
#include "KRDynamicStruct.h"
#include "KRGameState.h"
#include "Save/KRSaveHeader.h"
#include "Save/KRSaveInterface.h"
#include "SavedCrates.generated.h"

/** Something that a crate makes while the game runs. */
UCLASS()
class UCrateLabel : public UObject, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	FString Text;

	virtual bool ShouldSave_Implementation() const override { return true; }
};

/** Saved with what it refers to. Tells what happens to it. */
UCLASS()
class ACrate : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	ACrate();

	UPROPERTY(SaveGame)
	int32 Number = 0;

	UPROPERTY(SaveGame)
	TObjectPtr<AActor> Friend;

	UPROPERTY(SaveGame)
	TObjectPtr<UCrateLabel> Label;

	bool bIsSaved = true;
	/** Destroys its friend when it ends. */
	bool bIsJealous = false;
	int32 NumPreSaves = 0;
	int32 NumPostSaves = 0;

	/** "Name loaded 46", "Name begins play" of all crates. */
	static TArray<FString> Events;
	/** Called when a crate is told that it is loaded. */
	static TFunction<void(ACrate&)> OnLoaded;
	/** Called when a crate prepares for a save. */
	static TFunction<void(ACrate&)> OnPreSave;

	virtual void BeginPlay() override;
	virtual void EndPlay(const EEndPlayReason::Type Reason) override;
	virtual bool ShouldSave_Implementation() const override { return bIsSaved; }
	virtual bool NeedTransform_Implementation() override { return true; }
	virtual void PreSaveGame_Implementation(int32 saveVersion, int32 gameVersion) override;
	virtual void PostSaveGame_Implementation(int32 saveVersion, int32 gameVersion) override;
	virtual void PostLoadGame_Implementation(int32 saveVersion, int32 gameVersion) override;
};

USTRUCT()
struct FCrateStock
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	int32 Amount = 0;

	/** Is not saved: only the spawn sets it. */
	UPROPERTY()
	int32 Capacity = 0;
};

UCLASS()
class UCrateLid : public UActorComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	bool bIsSealed = false;

	virtual bool ShouldSave_Implementation() const override { return true; }
};

/** A crate that fills itself and seals its lid while it is spawned, so that it starts with other values than its archetype. */
UCLASS()
class AStockedCrate : public ACrate
{
	GENERATED_BODY()

public:
	AStockedCrate();

	UPROPERTY(SaveGame)
	FCrateStock Stock;

	UPROPERTY(SaveGame)
	TSet<int32> Seals = { 1, 2 };

	UPROPERTY(SaveGame)
	TObjectPtr<UCrateLid> Lid;

	/** A class, an asset or what a session makes for itself. None of them is saved. */
	UPROPERTY(SaveGame)
	TObjectPtr<UObject> Pattern;

	virtual void PostActorCreated() override;
};

/** A reference within a value, and maybe more values within it. */
USTRUCT()
struct FCrateTag
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	TObjectPtr<AActor> Sender;

	UPROPERTY(SaveGame)
	int32 Weight = 0;

	UPROPERTY(SaveGame)
	FKRDynamicStruct More;
};

/** A crate that refers to others in all ways there are. */
UCLASS()
class ATaggedCrate : public ACrate
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	TArray<TObjectPtr<UObject>> Objects;

	UPROPERTY(SaveGame)
	TSubclassOf<AActor> Type;

	UPROPERTY(SaveGame)
	TWeakObjectPtr<AActor> Weak;

	UPROPERTY(SaveGame)
	TArray<TSoftObjectPtr<AActor>> Soft;

	UPROPERTY(SaveGame)
	TSoftClassPtr<AActor> SoftType;

	UPROPERTY(SaveGame)
	TSet<TObjectPtr<AActor>> Set;

	UPROPERTY(SaveGame)
	TMap<TObjectPtr<AActor>, FCrateTag> Map;

	UPROPERTY(SaveGame)
	TArray<FCrateTag> Tags;
};

/** A crate that writes by hand, and goes back to fill in what it knows only at the end. */
UCLASS()
class AListingCrate : public ACrate
{
	GENERATED_BODY()

public:
	TArray<UObject*> Listed;
	/** The end of the list in the data of the crate. Only a crate with a number notes it. */
	int64 EndOfList = 0;

	virtual void Serialize(FArchive& Ar) override;
};

/** A class that the game no longer has when the save is loaded. */
UCLASS()
class ABygoneCrate : public ACrate
{
	GENERATED_BODY()
};

/** Hears what players are told about autosaves. */
UCLASS()
class UAutosaveListener : public UObject
{
	GENERATED_BODY()

public:
	TArray<FString> Heard;

	UFUNCTION()
	void OnWarning(float TimeLeft);
	UFUNCTION()
	void OnFinished();
};

/** Hears the answers of a save manager. */
UCLASS()
class USaveManagerListener : public UObject
{
	GENERATED_BODY()

public:
	TArray<bool> Results;
	FString Error;
	TArray<FSessionSaveStruct> Sessions;
	int32 CurrentSession = INDEX_NONE;

	UFUNCTION()
	void OnDeleted(bool bSuccess) { Results.Add(bSuccess); }
	UFUNCTION()
	void OnWritten(bool bSuccess, const FText& ErrorMessage);
	UFUNCTION()
	void OnListed(bool bSuccess, const TArray<FSessionSaveStruct>& InSessions, int32 InCurrentSession);
};
