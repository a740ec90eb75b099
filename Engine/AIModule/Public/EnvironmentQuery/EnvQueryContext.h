#pragma once

#include "EnvironmentQuery/EnvQueryTypes.h"
#include "EnvQueryContext.generated.h"

/** Something in the world that a query refers to. */
UCLASS(Abstract, EditInlineNew)
class AIMODULE_API UEnvQueryContext : public UObject
{
	GENERATED_BODY()

public:
	virtual void ProvideContext(FEnvQueryInstance& QueryInstance, FEnvQueryContextData& ContextData) const {}
};
