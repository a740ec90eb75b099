#pragma once

#include "Components/SceneComponent.h"
#include "Save/KRSaveInterface.h"
#include "KRAttachedLootComponent.generated.h"

class AKRItemPickup_Spawnable;
struct FInventoryStack;

/** Holds an item pickup on a creature's body. The pickup goes with the creature, unless somebody takes it first. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRAttachedLootComponent : public USceneComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override;

	/** Creates a pickup with the items, and attaches it. Does nothing, with an error, if there is one already or if the stack holds nothing. */
	UFUNCTION( BlueprintCallable, Category = "Loot" )
	void SpawnAttachedItemDrop( const FInventoryStack& itemStack );

	UFUNCTION( BlueprintPure, Category = "Loot" )
	AKRItemPickup_Spawnable* GetAttachedItemPickup() const { return mAttachedItemPickup; }

private:
	void AttachItemPickup();

	UPROPERTY( SaveGame )
	TObjectPtr<AKRItemPickup_Spawnable> mAttachedItemPickup;
};
