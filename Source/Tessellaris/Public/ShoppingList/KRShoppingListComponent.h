#pragma once

#include "Components/ActorComponent.h"
#include "Engine/TimerHandle.h"
#include "Inventory/ItemAmount.h"
#include "Save/KRSaveInterface.h"
#include "ShoppingList/KRShoppingListTypes.h"
#include "KRShoppingListComponent.generated.h"

class APlayerController;
class UKRBlueprintDescriptor;
class UKRShoppingListObject;
class UKRShoppingListObject_Class;
class UKRShoppingListObject_Object;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnShoppingListChanged );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnShoppingListObjectChanged, UKRShoppingListObject*, shoppingListObject );

/**
 * What a player plans to build or unlock, and what that costs together. It belongs to his player state.
 *
 * The entries are saved, and replicated only once. The player's own machine builds a list object for each; he edits those, and every edit is
 * applied to the entries there first and then, by the same code, on the server. A dedicated server builds no list objects.
 */
UCLASS( ClassGroup=( Custom ) )
class TESSELLARIS_API UKRShoppingListComponent : public UActorComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** A client may send any blueprint name, and the server keeps and saves it. This limits how many there can be. */
	static constexpr int32 MaxBlueprintEntries = 1024;

	UKRShoppingListComponent();

	/** Returns the list of the controller's player, or null. */
	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	static UKRShoppingListComponent* GetShoppingListComponent( const APlayerController* playerController );

	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool ShouldSave_Implementation() const override { return true; }

	// --- Queries ---

	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	void GetShoppingListObjects( TArray<UKRShoppingListObject*>& out_objects ) const;
	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	UKRShoppingListObject* GetShoppingListObjectFromClass( TSubclassOf<UObject> objectClass, bool& out_result ) const;
	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	UKRShoppingListObject* GetShoppingListObjectFromObject( UObject* object, bool& out_result ) const;
	/** Sums the costs of all list objects, with one amount for each item class. */
	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	TArray<FItemAmount> GetShoppingListCost() const;

	const TArray<FShoppingListClassEntry>& GetClassEntries() const { return mShoppingListClassEntries; }
	const TArray<FShoppingListBlueprintEntry>& GetBlueprintEntries() const { return mShoppingListBlueprints; }

	// --- Edits ---

	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void ClearShoppingList();
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void RemoveFromShoppingList( TSubclassOf<UObject> objectClass );
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void RemoveAmountFromShoppingList( TSubclassOf<UObject> objectClass, int32 amount );
	/** Lowers the amount of a blueprint, whose name is compared ignoring case. */
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void RemoveBlueprintFromShoppingList( const FString& blueprintName, int32 amount );
	/** Drops a deleted blueprint, whose name is compared exactly. Every machine calls this for itself. */
	void OnBlueprintRemoved( const FString& blueprintName );

	// List objects call these when their amount has changed.
	void UpdateShoppingListObjectClass( UKRShoppingListObject_Class* listObject );
	void UpdateShoppingListObjectBlueprint( UKRShoppingListObject_Object* listObject );

	UFUNCTION( Server, Reliable )
	void Server_ClearShoppingList();
	UFUNCTION( Server, Reliable )
	void Server_SetNumBlueprintsInShoppingList( const FString& blueprintName, int32 totalAmount );
	UFUNCTION( Server, Reliable )
	void Server_SetNumForClassInShoppingList( TSubclassOf<UObject> inClass, int32 totalAmount );

	// --- Notifications ---

	/** Broadcasts an update on the next tick, once for any number of calls. */
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void UpdateShoppingList();
	/** Broadcasts an update now: on the player state first, then here. */
	void BroadcastShoppingListUpdated();

	// --- Setup ---

	/** Builds the list objects for the entries that have arrived, once the owner is known to be this machine's player. */
	void SetupPendingShoppingListObjects();
	void SetupInitialShoppingListObjectForClassEntries();
	/** Builds the objects of the known blueprints, and of the others when they become known. Waits for the blueprint subsystem. */
	void SetupInitialShoppingListObjectForBlueprints();
	void SetupBlueprintFromBlueprintEntry( UKRBlueprintDescriptor* descriptor, int32 amount );
	UFUNCTION()
	void OnBlueprintAvailable( UKRBlueprintDescriptor* descriptor );

	/** Appends the entries of an old save as class entries. */
	void MigrateShoppingList( const TArray<FShoppingListRecipeEntry>& legacyEntries );
	/** Replaces the entries with those of another list. The list objects are not rebuilt. */
	void CopyShoppingListComponent( const UKRShoppingListComponent* other );

	bool OwnerHasAuthority() const;
	bool OwnerHasLocalNetOwner() const;

	// --- Events ---

	UPROPERTY( BlueprintAssignable, Category = "Shopping List" )
	FOnShoppingListChanged mOnShoppingListUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Shopping List" )
	FOnShoppingListChanged mOnShoppingListCleared;

	UPROPERTY( BlueprintAssignable, Category = "Shopping List" )
	FOnShoppingListObjectChanged mOnShoppingListObjectAdded;

	UPROPERTY( BlueprintAssignable, Category = "Shopping List" )
	FOnShoppingListObjectChanged mOnShoppingListObjectUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Shopping List" )
	FOnShoppingListObjectChanged mOnShoppingListObjectRemoved;

private:
	UFUNCTION()
	void OnRep_ShoppingListBlueprints();
	UFUNCTION()
	void OnRep_ShoppingListClassEntries();

	/** Adds, keeps or removes the object as its amount says, and broadcasts which it was. */
	void UpdateObjectMap( UKRShoppingListObject* listObject );
	/** Puts an object that was built from an entry into the map, in place of an earlier one with the same key. */
	void AddInitialObject( UKRShoppingListObject* listObject );

	/** The list objects, by their class or their blueprint descriptor. */
	UPROPERTY( Transient )
	TMap<TObjectPtr<UObject>, TObjectPtr<UKRShoppingListObject>> mShoppingListObjects;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ShoppingListBlueprints )
	TArray<FShoppingListBlueprintEntry> mShoppingListBlueprints;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ShoppingListClassEntries )
	TArray<FShoppingListClassEntry> mShoppingListClassEntries;

	/** The entries of an old save. It is empty after the load. */
	UPROPERTY( SaveGame )
	TArray<FShoppingListRecipeEntry> mShoppingListRecipes;

	FTimerHandle mBroadcastTimerHandle;

	// Entries replicate only once, and may arrive before the controller that makes their owner local.
	bool mBlueprintsNeedObjects = false;
	bool mClassEntriesNeedObjects = false;
};
