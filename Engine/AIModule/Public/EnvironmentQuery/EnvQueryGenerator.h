/*
 * Leaves it to subclasses how a query instance gets its candidate items.
 */
#pragma once

#include "EnvironmentQuery/EnvQueryNode.h"
#include "EnvironmentQuery/Items/EnvQueryItemType.h"
#include "EnvQueryGenerator.generated.h"

/** Generates the items of a query. */
UCLASS(EditInlineNew, Abstract, meta=(Category="Generators"))
class AIMODULE_API UEnvQueryGenerator : public UEnvQueryNode
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TSubclassOf<UEnvQueryItemType> ItemType;

	/* An override must add its items to QueryInstance; calling this base body is a fatal error. */
	virtual void GenerateItems(FEnvQueryInstance& QueryInstance) const PURE_VIRTUAL(UEnvQueryGenerator::GenerateItems, );
};
