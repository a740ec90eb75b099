#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "CheatManager.generated.h"

class APlayerController;

/** Console commands for trying things out, where the game mode allows them. */
UCLASS(Blueprintable, Within=PlayerController)
class ENGINE_API UCheatManager : public UObject
{
	GENERATED_BODY()

public:
	virtual void InitCheatManager() {}
	APlayerController* GetOuterAPlayerController() const;
	APlayerController* GetPlayerController() const { return GetOuterAPlayerController(); }
	virtual UWorld* GetWorld() const override;
};
