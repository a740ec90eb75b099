#pragma once

#include "Subsystems/Subsystem.h"
#include "GameInstanceSubsystem.generated.h"

class UGameInstance;

/** A subsystem that outlives the worlds of its game instance. */
UCLASS(Abstract, Within=GameInstance)
class ENGINE_API UGameInstanceSubsystem : public USubsystem
{
	GENERATED_BODY()

public:
	UGameInstance* GetGameInstance() const;
	virtual UWorld* GetWorld() const override;
};
