/*
 * Offers each pickup in the world of the query, whatever its distance, so that the tests of the
 * query alone decide which remain.
 */
#pragma once

#include "EngineUtils.h"
#include "EnvironmentQuery/EnvQueryGenerator.h"
#include "Inventory/KRItemPickup.h"
#include "PickupGenerator.generated.h"

/** Finds all items that lie in the world. */
UCLASS()
class UPickupGenerator : public UEnvQueryGenerator
{
	GENERATED_BODY()

public:
	/* Must name the type that GenerateItems stores, since the query reads its items through it. */
	UPickupGenerator() { ItemType = UEnvQueryItemType_Actor::StaticClass(); }

	virtual void GenerateItems(FEnvQueryInstance& QueryInstance) const override
	{
		for (TActorIterator<AKRItemPickup> It(QueryInstance.World.Get()); It; ++It)
		{
			QueryInstance.AddItemData<UEnvQueryItemType_Actor>(*It);
		}
	}
};
