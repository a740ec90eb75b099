#pragma once

#include "Subsystems/Subsystem.h"
#include "EngineSubsystem.generated.h"

/** A subsystem of the process. */
UCLASS(Abstract)
class ENGINE_API UEngineSubsystem : public UDynamicSubsystem
{
	GENERATED_BODY()
};
