#pragma once

#include "EnvironmentQuery/EnvQueryTypes.h"
#include "EnvQueryNode.generated.h"

UCLASS(Abstract)
class AIMODULE_API UEnvQueryNode : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the name of the node's class as designers read it. */
	virtual FText GetDescriptionTitle() const;
	virtual FText GetDescriptionDetails() const { return FText(); }
};
