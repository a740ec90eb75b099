#pragma once

#include "EnvironmentQuery/EnvQueryTypes.h"
#include "EnvQueryItemType.generated.h"

/** What the items of a query are. */
UCLASS(Abstract)
class AIMODULE_API UEnvQueryItemType : public UObject
{
	GENERATED_BODY()
};

/** Anything with a place. */
UCLASS(Abstract)
class AIMODULE_API UEnvQueryItemType_VectorBase : public UEnvQueryItemType
{
	GENERATED_BODY()
};

/** Anything that is an actor. */
UCLASS(Abstract)
class AIMODULE_API UEnvQueryItemType_ActorBase : public UEnvQueryItemType_VectorBase
{
	GENERATED_BODY()
};

UCLASS()
class AIMODULE_API UEnvQueryItemType_Actor : public UEnvQueryItemType_ActorBase
{
	GENERATED_BODY()

public:
	using FValueType = AActor*;
	static FEnvQueryItem MakeItem(AActor* Actor);
};

UCLASS()
class AIMODULE_API UEnvQueryItemType_Point : public UEnvQueryItemType_VectorBase
{
	GENERATED_BODY()

public:
	using FValueType = FNavLocation;
	static FEnvQueryItem MakeItem(const FNavLocation& Point);
};
