#pragma once

#include "Subsystems/WorldSubsystem.h"
#include "RestartWarning.generated.h"

/** Tells the local player when the server is about to load its session anew. */
UCLASS()
class SAMPLECONTENT_API URestartWarning : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	void OnWorldBeginPlay( UWorld& world ) override;

private:
	UFUNCTION()
	void Show( float secondsLeft );
};
