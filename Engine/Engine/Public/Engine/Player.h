#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Player.generated.h"

class APlayerController;

/** A player, either on this machine or at the other end of a connection. */
UCLASS(MinimalAPI, transient, config=Engine)
class ENGINE_API UPlayer : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(Transient)
	TObjectPtr<APlayerController> PlayerController;

	UPROPERTY()
	int32 CurrentNetSpeed = 0;

	UPROPERTY(GlobalConfig)
	int32 ConfiguredInternetSpeed = 100000;

	UPROPERTY(GlobalConfig)
	int32 ConfiguredLanSpeed = 100000;

	/** Executes a command in the player's world and returns its output. */
	FString ConsoleCommand(const FString& Cmd, bool bWriteToLog = true);
	virtual void SwitchController(APlayerController* PC);
	APlayerController* GetPlayerController(const UWorld* InWorld) const;
	virtual bool Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar);
};
