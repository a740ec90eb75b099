#pragma once

#include "EnvironmentQuery/EnvQueryTypes.h"
#include "EnvQueryItemType.generated.h"

/** The base of the types that the items of a query can have. */
UCLASS(Abstract)
class AIMODULE_API UEnvQueryItemType : public UObject
{
	GENERATED_BODY()
};

/** The base of all item types with a location. */
UCLASS(Abstract)
class AIMODULE_API UEnvQueryItemType_VectorBase : public UEnvQueryItemType
{
	GENERATED_BODY()
};

/** The base of all item types that are actors. */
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
