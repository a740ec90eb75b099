#pragma once

#include "Inventory/KRCrate.h"
#include "Inventory/KRItemPickup.h"
#include "KRItemPickup_Spawnable.generated.h"

class AKRItemPickupMarker;
class UKRInventoryComponent;
class ULevel;
class UStaticMeshComponent;

/**
 * An item drop: a pickup that is spawned at run time and drawn with the mesh of its item.
 *
 * Its static functions are the one way to put items into the world. They run on the server's game thread. Where they take a drop class
 * or a crate class, null stands for the one of the settings.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRItemPickup_Spawnable : public AKRItemPickup
{
	GENERATED_BODY()

public:
	AKRItemPickup_Spawnable();

	// --- Putting items into the world ---

	/** Spawns one drop for the stack, or returns null. The inventory may be null; it names the player who dropped the items. */
	static AKRItemPickup_Spawnable* CreateItemDrop( UKRInventoryComponent* inventoryComponent, UWorld* world, const FInventoryStack& item,
		const FVector& spawnLocation, const FRotator& spawnRotation, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass = nullptr,
		ULevel* spawnLevelOverride = nullptr, FName spawnNameOverride = NAME_None );
	/** Does the same in the world of the inventory. */
	UFUNCTION( BlueprintCallable, Category = "Item Drop" )
	static AKRItemPickup_Spawnable* CreateItemDrop( UKRInventoryComponent* inventoryComponent, const FInventoryStack& item, const FVector& spawnLocation,
		const FRotator& spawnRotation, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass = nullptr, ULevel* spawnLevelOverride = nullptr,
		FName spawnNameOverride = NAME_None );

	/** Adds the stack to a drop at the location that has room for all of it, or spawns a new one. Returns the drop that holds it, or null. */
	UFUNCTION( BlueprintCallable, Category = "Item Drop" )
	static AKRItemPickup_Spawnable* AddItemToWorldStackAtLocation( UKRInventoryComponent* inventoryComponent, const FInventoryStack& item,
		const FVector& spawnLocation, const FRotator& spawnRotation, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass = nullptr );

	/** Scatters one drop for each stack on the ground around a point, and appends them. A spawn that failed appends null. */
	UFUNCTION( BlueprintCallable, Category = "Item Drop" )
	static void CreateItemDropsInCylinder( UWorld* world, const TArray<FInventoryStack>& items, FVector aroundLocation, float sphereRadius,
		const TArray<AActor*>& actorsToIgnore, TArray<AKRItemPickup_Spawnable*>& out_itemDrops, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass = nullptr );

	/** Puts all stacks into one crate on the ground below the location. */
	UFUNCTION( BlueprintCallable, Category = "Item Drop" )
	static void SpawnInventoryCrate( UWorld* world, const TArray<FInventoryStack>& items, FVector location, const TArray<AActor*>& actorsToIgnore,
		AKRCrate*& out_crate, EKRCrateType crateType = EKRCrateType::CT_None, TSubclassOf<AKRCrate> crateClass = nullptr );

	// --- Finding where items land ---

	/** Finds the ground below a point. Without ground it gives the point itself, and leaves the rotation as it is. */
	static void FindGroundLocationAndRotation(
		UWorld* world, const FVector& fromLocation, const TArray<AActor*>& actorsToIgnore, FVector& out_location, FRotator& out_rotation );
	UFUNCTION( BlueprintCallable, Category = "Item Drop", meta=(WorldContext="worldContext") )
	static void FindGroundLocationAndRotation(
		const UObject* worldContext, const FVector& fromLocation, const TArray<AActor*>& actorsToIgnore, FVector& out_location, FRotator& out_rotation );

	/** Finds where a stack lands that an actor drops in front of itself: on a nearby drop that can take it, or else on the ground. */
	UFUNCTION( BlueprintCallable, Category = "Item Drop" )
	static void FindGroundLocationInfrontOfActor(
		const AActor* sourceActor, float offsetLength, const FInventoryStack& item, FVector& out_location, FRotator& out_rotation );

	/** Appends the centres of spheres that are packed into a horizontal disc. Returns false when a sphere is larger than the disc. */
	static bool GenerateSpheresInCapsule( const FVector& center, float radius, float sphereRadius, TArray<FVector>& out_locations );

	// --- The drop ---

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	bool ShouldSave_Implementation() const override { return mPickupItems.Item.IsValid(); }
	bool NeedTransform_Implementation() override { return true; }

	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	bool CanEverRespawn() const override { return false; }

	/** Shows the mesh of the stack's item, and lets players walk through it. */
	virtual void ConfigureMeshComponent( const FInventoryStack& item );
	/** Returns whether physics may move the mesh. */
	virtual bool GetCanMove() const { return mCanMove; }
	virtual void SetCanMove( bool canMove );

	/** Paints dropped equipment in the colours of building colour slot 0. Other slots are ignored. */
	UFUNCTION()
	void OnColorUpdated( int32 index );

	UFUNCTION( BlueprintImplementableEvent, Category = "Item Drop" )
	void PlaySpawnEffect();

	UAkAudioEvent* GetPickupSound() const { return mPickupSound; }

protected:
	bool ShouldBeRegisteredForPickup() const override;
	void PlayPickupEffectImpl() override;

	/** The sound of picking this up; null for that of the default drop class. */
	UPROPERTY( EditDefaultsOnly, Category = "Sound" )
	TObjectPtr<UAkAudioEvent> mPickupSound;

	UPROPERTY( EditDefaultsOnly, Category = "Item Drop" )
	TObjectPtr<UStaticMeshComponent> mMeshComponent;

private:
	/** Begins the deferred spawn of a drop that holds the stack. The caller finishes it. */
	static AKRItemPickup_Spawnable* BeginSpawnDrop( UWorld* world, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass, const FInventoryStack& item,
		const FTransform& transform, ULevel* level = nullptr, FName name = NAME_None );
	/** Finds the first drop in a sphere that can take the whole stack. Items with a state never merge. */
	static AKRItemPickup_Spawnable* FindDropToMergeWith( const UWorld* world, const FInventoryStack& item, const FVector& center, float radius );

	/** Spawns the map marker if the item needs one, and tells the marker its item. */
	void SetupPickupMarker();
	void ApplyMobility();

	UPROPERTY( SaveGame )
	TObjectPtr<AKRItemPickupMarker> mPickupMarker;

	/** Whether the next BeginPlay plays the spawn effect. */
	UPROPERTY( SaveGame )
	bool mPlaySpawnEffect = false;

	bool mCanMove = false;
};
