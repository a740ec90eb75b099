#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Progression/KRRecipeProducerInterface.h"
#include "KRBuildableManufacturer.generated.h"

class UKRPipeConnectionComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnRecipeChanged, TSubclassOf<UKRRecipe>, newRecipe );

/**
 * A machine that turns the ingredients of a recipe into its products. Both change hands at the end of a cycle.
 *
 * Input slot i belongs to ingredient i, and output slot i to product i. The output inventory has one spare slot at its end, from which the belt
 * outputs read that have no product. Any belt input may feed any solid ingredient.
 *
 * The spare slot and the slots that the recipe does not use have UKRItemDescriptor itself as their allowed item. Filters match classes exactly, so these
 * slots take nothing. That protects the players' items: every recipe change and every load destroys what lies in such a slot.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableManufacturer : public AKRBuildableFactory, public IKRRecipeProducerInterface
{
	GENERATED_BODY()

public:
	AKRBuildableManufacturer( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void BeginPlay() override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// AKRBuildableFactory
	bool CanProduce_Implementation() const override;
	bool IsConfigured() const override;
	float GetProductionProgress() const override { return mCurrentManufacturingProgress; }
	float GetProductionCycleTime() const override;
	float GetDefaultProductionCycleTime() const override { return GetProductionCycleTimeForRecipe( mCurrentRecipe ); }
	float GetProductionCycleTimeForRecipe( TSubclassOf<UKRRecipe> recipe ) const override;
	float CalcProductionCycleTimeForPotential( float potential ) const override;
	void SetPendingProductionBoost( float newPendingProductionBoost ) override;

	// IKRFactoryClipboardInterface
	bool CanUseFactoryClipboard_Implementation() override { return true; }
	UKRFactoryClipboardSettings* CopySettings_Implementation() override;
	/** Works out what the local player's shards can reach, stores that in the settings, and asks the server to apply them. */
	bool PasteSettings_Implementation( UKRFactoryClipboardSettings* settings ) override;

	// IKRRecipeProducerInterface
	TSubclassOf<UKRItemDescriptor> GetRecipeProducerItemDescriptor_Implementation( UObject* worldContext ) const override;

	// The recipe

	UFUNCTION( BlueprintPure, Category = "Recipe" )
	TSubclassOf<UKRRecipe> GetCurrentRecipe() const { return mCurrentRecipe; }

	/**
	 * Changes the recipe and starts its first cycle from the beginning; null clears it. Server only.
	 *
	 * A new recipe is refused while the input inventory holds items. One that needs more connections than the machine has leaves it without a recipe.
	 * Output items that do not suit the new recipe are destroyed, so a change by a player first calls the two MoveOrDrop functions.
	 */
	UFUNCTION( BlueprintCallable, Category = "Recipe" )
	void SetRecipe( TSubclassOf<UKRRecipe> recipe );

	/** Appends the available recipes that this class of machine can run. */
	UFUNCTION( BlueprintCallable, Category = "Recipe" )
	void GetAvailableRecipes( TArray<TSubclassOf<UKRRecipe>>& out_recipes ) const;

	UFUNCTION( BlueprintPure, Category = "Production" )
	float GetManufacturingSpeed() const { return mManufacturingSpeed; }

	// The inventories

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponent* GetInputInventory() const { return mInputInventory; }
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponent* GetOutputInventory() const { return mOutputInventory; }

	/** Merge the contents of an inventory into out_items. */
	void GetInputInventoryItems( TArray<FInventoryStack>& out_items ) const;
	void GetOutputInventoryItems( TArray<FInventoryStack>& out_items ) const;
	void ClearInputInventoryItems();
	/** Also discards the fluid that waits in the pipe outputs. */
	void ClearOutputInventoryItems();

	/** Hand the contents of an inventory to the player, as MoveOrDropInventory does. Return false, and do nothing, for a player without an inventory. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	virtual bool MoveOrDropInputInventory( AKRCharacterPlayer* player );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	virtual bool MoveOrDropOutputInventory( AKRCharacterPlayer* player );

	UPROPERTY( BlueprintAssignable, Category = "Recipe" )
	FOnRecipeChanged mCurrentRecipeChanged;

protected:
	// AKRBuildableFactory
	void Factory_CollectInput_Implementation() override;
	void Factory_PullPipeInput_Implementation( float dt ) override;
	void Factory_PushPipeOutput_Implementation( float dt ) override;
	void Factory_TickProducing( float dt ) override;
	void SetCurrentProductionBoost( float newProductionBoost ) override;

	/** Gathers the connections and gives the inventories their slots. Server only. */
	virtual void CreateInventories();
	/** Does the work of CreateInventories. The input inventory gets one slot for each input, and at least minInputSlots. */
	void CreateInventoriesWithInputSlots( int32 minInputSlots );

	UFUNCTION()
	virtual void OnRep_CurrentRecipe();

	/** Restricts each slot to its item of the current recipe, and destroys the items that do not match. */
	virtual void SetUpInventoryFilters();
	/** Give each ingredient, or each product, a connection that suits its form. Return false, and log why, if the recipe does not fit. */
	virtual bool AssignInputAccessIndices( TSubclassOf<UKRRecipe> recipe );
	virtual bool AssignOutputAccessIndices( TSubclassOf<UKRRecipe> recipe );

	virtual void Factory_ConsumeIngredients();
	virtual bool HasRequiredIngredients() const;
	/** Returns whether this product of the cached recipe, boosted and rounded up, fits into its output slot. */
	bool HasSpaceForProduct( int32 productIndex ) const;

	// Each of these evaluates its cached flag only if the change can have flipped it.
	void InvalidateCacheCanProduce_InputItemAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 num, UKRInventoryComponent* otherInventory );
	void InvalidateCacheCanProduce_InputItemRemoved( TSubclassOf<UKRItemDescriptor> itemClass, int32 num, UKRInventoryComponent* otherInventory );
	void InvalidateCacheCanProduce_OutputItemAdded( TSubclassOf<UKRItemDescriptor> itemClass, int32 num, UKRInventoryComponent* otherInventory );
	void InvalidateCacheCanProduce_OutputItemRemoved( TSubclassOf<UKRItemDescriptor> itemClass, int32 num, UKRInventoryComponent* otherInventory );

	/** Divides the duration of every recipe. */
	UPROPERTY( EditDefaultsOnly, Category = "Production" )
	float mManufacturingSpeed = 1.f;

	/** A cycle is complete at 1. What a step adds beyond that is kept for the next cycle. */
	UPROPERTY( SaveGame )
	float mCurrentManufacturingProgress = 0.f;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInputInventory;

	// The four lists of connections exist on the server only.
	UPROPERTY()
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mFactoryInputConnections;

	UPROPERTY()
	TArray<TObjectPtr<UKRPipeConnectionComponent>> mPipeInputConnections;

	UPROPERTY()
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mFactoryOutputConnections;

	UPROPERTY()
	TArray<TObjectPtr<UKRPipeConnectionComponent>> mPipeOutputConnections;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mOutputInventory;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CurrentRecipe )
	TSubclassOf<UKRRecipe> mCurrentRecipe;

	/** For each product, the fraction of an item that boosted cycles have made so far. */
	UPROPERTY( SaveGame )
	TArray<float> mCurrentRecipeRemnants;

	/** The default object of mCurrentRecipe, or null. */
	UPROPERTY( Transient )
	TObjectPtr<UKRRecipe> mCachedRecipe;

private:
	/** What the intake needs to know about an ingredient in every sub-step. */
	struct FIngredientInfo
	{
		int32 Capacity; // A stack, or the amount of the recipe if that is more.
		EResourceForm Form;
	};

	void GatherConnections();
	/** Assigns the connections to a recipe. If it does not fit, resets all of them and returns false. */
	bool TryAssignConnections( TSubclassOf<UKRRecipe> recipe );
	/** Lets a slot hold a stack of the item, or what one cycle takes or makes of it if that is more. */
	void SizeSlot( UKRInventoryComponent& inventory, int32 slot, TSubclassOf<UKRItemDescriptor> itemClass, int32 numPerCycle ) const;
	void SizeOutputSlots( const TArray<FItemAmount>& products ) const;
	int32 GetSpareOutputSlot() const;
	/** Restricts the slots of one inventory to the items of a list. side is "input" or "output", for the log. */
	void FilterSlots( UKRInventoryComponent& inventory, const TArray<FItemAmount>& items, const TCHAR* side ) const;

	void ClearRecipe();
	void CacheRecipe();
	void UpdateCachedFlags();
	void SubmitRecipeTelemetry() const;

	bool HasOutputSpace() const;
	void Factory_AddProducts();

	/** One entry for each ingredient of the cached recipe. Most recipes fit without a second allocation, which the tick would have to fetch. */
	TArray<FIngredientInfo, TInlineAllocator<4>> mCachedIngredientInfo;
	bool mCachedHasIngredients = false;
	bool mCachedHasOutputSpace = false;
	bool mHasLoggedInvalidProgress = false;
};
