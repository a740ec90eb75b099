#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "CheatManager.generated.h"

class APlayerController;
class UCheatManager;

/** Adds console commands to a cheat manager, which is its outer. */
UCLASS(Blueprintable, Within=CheatManager)
class ENGINE_API UCheatManagerExtension : public UObject
{
	GENERATED_BODY()

public:
	virtual void AddedToCheatManager() {}
};

/** Console commands for trying things out, where the game mode allows them. */
UCLASS(Blueprintable, Within=PlayerController)
class ENGINE_API UCheatManager : public UObject
{
	GENERATED_BODY()

public:
	virtual void InitCheatManager() {}

	/** Sets the speed at which the world's time passes; 1 is the normal one. Does nothing on a client. */
	UFUNCTION(Exec, BlueprintCallable, Category="Cheat Manager")
	virtual void Slomo(float NewTimeDilation);

	/** Builds the console command that moves a player to a view point, and the URL options that do the same. */
	void BugItStringCreator(FVector ViewLocation, FRotator ViewRotation, FString& GoString, FString& LocString) const
	{
		GoString = FString::Printf(
			TEXT("BugItGo %f %f %f %f %f %f"), ViewLocation.X, ViewLocation.Y, ViewLocation.Z, ViewRotation.Pitch, ViewRotation.Yaw, ViewRotation.Roll);
		LocString = FString::Printf(TEXT("?BugLoc=%s?BugRot=%s"), *ViewLocation.ToString(), *ViewRotation.ToString());
	}
	APlayerController* GetOuterAPlayerController() const;
	APlayerController* GetPlayerController() const { return GetOuterAPlayerController(); }
	virtual UWorld* GetWorld() const override;

	void AddCheatManagerExtension(UCheatManagerExtension* CheatObject)
	{
		CheatManagerExtensions.Add(CheatObject);
		CheatObject->AddedToCheatManager();
	}
	/** Offers the command to the extensions first. */
	virtual bool ProcessConsoleExec(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor) override
	{
		return CheatManagerExtensions.ContainsByPredicate([&](UCheatManagerExtension* Each) { return Each->ProcessConsoleExec(Cmd, Ar, Executor); })
			|| UObject::ProcessConsoleExec(Cmd, Ar, Executor);
	}

protected:
	UPROPERTY(Transient)
	TArray<TObjectPtr<UCheatManagerExtension>> CheatManagerExtensions;
};
