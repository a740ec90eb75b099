#pragma once

#include "Engine/EngineBaseTypes.h"
#include "KRFactoryTickFunction.generated.h"

class AKRBuildableSubsystem;

/**
 * The engine tick function that drives the factory tick of a buildable subsystem.
 *
 * Every buildable has one too, which is never registered: its bCanEverTick only says whether the buildable joins the factory tick.
 */
USTRUCT()
struct TESSELLARIS_API FFactoryTickFunction : public FTickFunction
{
	GENERATED_BODY()

	void ExecuteTick( float deltaTime, ELevelTick tickType, ENamedThreads::Type currentThread, const FGraphEventRef& completionGraphEvent ) override;
	FString DiagnosticMessage() override;

	AKRBuildableSubsystem* Target = nullptr;
};
