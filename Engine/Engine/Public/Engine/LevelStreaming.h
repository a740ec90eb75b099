#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "UObject/Object.h"
#include "UObject/ScriptDelegates.h"
#include "UObject/SoftObjectPtr.h"
#include "LevelStreaming.generated.h"

class ULevel;
class UWorld;

DECLARE_DYNAMIC_MULTICAST_DELEGATE(FLevelStreamingLoadedStatus);
DECLARE_DYNAMIC_MULTICAST_DELEGATE(FLevelStreamingVisibilityStatus);

UENUM()
enum class EStreamingStatus : uint8
{
	LEVEL_Unloaded,
	LEVEL_UnloadedButStillAround,
	LEVEL_Loading,
	LEVEL_Loaded,
	LEVEL_MakingVisible,
	LEVEL_Visible,
	LEVEL_Preloading,
	LEVEL_FailedToLoad,
	LEVEL_MakingInvisible,
};
using enum EStreamingStatus;

/** Streams one level into and out of a world on request. The world updates it once per frame. */
UCLASS(Abstract, EditInlineNew, BlueprintType, Within=World)
class ENGINE_API ULevelStreaming : public UObject
{
	GENERATED_BODY()

public:
	ULevelStreaming(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=LevelStreaming)
	FTransform LevelTransform;

	/** The package to load the level from, if the level's own package was renamed for this world; otherwise the same as WorldAsset. */
	UPROPERTY()
	FName PackageNameToLoad;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=LevelStreaming)
	uint8 bShouldBlockOnLoad : 1;

	UPROPERTY(Transient, BlueprintReadWrite, Category=LevelStreaming)
	uint8 bShouldBlockOnUnload : 1;

	UPROPERTY(BlueprintAssignable)
	FLevelStreamingLoadedStatus OnLevelLoaded;

	UPROPERTY(BlueprintAssignable)
	FLevelStreamingLoadedStatus OnLevelUnloaded;

	UPROPERTY(BlueprintAssignable)
	FLevelStreamingVisibilityStatus OnLevelShown;

	UPROPERTY(BlueprintAssignable)
	FLevelStreamingVisibilityStatus OnLevelHidden;

	virtual UWorld* GetWorld() const override final;
	/** Returns the level, or null while it is not in memory. */
	UFUNCTION(BlueprintCallable, Category=Game)
	ULevel* GetLoadedLevel() const { return LoadedLevel; }
	bool HasLoadedLevel() const { return LoadedLevel != nullptr; }
	UFUNCTION(BlueprintCallable, Category=Game)
	bool IsLevelVisible() const;
	bool IsStreamingStatePending() const;
	EStreamingStatus GetLevelStreamingStatus() const;

	const TSoftObjectPtr<UWorld>& GetWorldAsset() const { return WorldAsset; }
	void SetWorldAsset(const TSoftObjectPtr<UWorld>& NewWorldAsset);
	FString GetWorldAssetPackageName() const;
	FName GetWorldAssetPackageFName() const;

	virtual bool ShouldBeAlwaysLoaded() const { return false; }
	virtual bool ShouldBeLoaded() const { return bShouldBeLoaded; }
	virtual bool ShouldBeVisible() const { return bShouldBeVisible; }
	UFUNCTION(BlueprintCallable, Category=LevelStreaming)
	void SetShouldBeLoaded(bool bInShouldBeLoaded);
	UFUNCTION(BlueprintCallable, Category=LevelStreaming)
	void SetShouldBeVisible(bool bInShouldBeVisible);
	bool GetIsRequestingUnloadAndRemoval() const { return bIsRequestingUnloadAndRemoval; }

	/** Takes the next step towards the requested state. Returns whether more steps are needed. */
	bool UpdateStreamingState();

	static ULevelStreaming* FindStreamingLevel(const ULevel* Level);

protected:
	/** Creates the level without adding it to the world. The default implementation loads the map that WorldAsset names. */
	virtual ULevel* CreateLevel();

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=LevelStreaming)
	TSoftObjectPtr<UWorld> WorldAsset;

	UPROPERTY(Category=LevelStreaming, BlueprintReadWrite)
	uint8 bShouldBeVisible : 1;

	UPROPERTY(Category=LevelStreaming, BlueprintReadWrite)
	uint8 bShouldBeLoaded : 1;

	uint8 bIsRequestingUnloadAndRemoval : 1;

private:
	void Unload();

	UPROPERTY(Transient)
	TObjectPtr<ULevel> LoadedLevel;

	ELevelStreamingState CurrentState = ELevelStreamingState::Unloaded;
};
