#pragma once

#include "Engine/TimerHandle.h"
#include "KRRemoteCallObject.h"
#include "KRSubsystem.h"
#include "Progression/KRRecipe.h"
#include "Save/KRSaveInterface.h"
#include "KRRecipeManager.generated.h"

class AKRBuildable;
class UKRBuildingDescriptor;
class UKRFactoryCustomizationDescriptor;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnRecipeAvailableDelegate, TSubclassOf<UKRRecipe>, recipe );

/** Carries the slices in which a client fetches the recipe manager's two lists. A request for an index out of range gets an empty answer. */
UCLASS()
class TESSELLARIS_API UKRRecipeRCO : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	UFUNCTION( Server, Reliable )
	void Server_RequestAvailableRecipeUpdate( int32 currentIndex );
	UFUNCTION( Client, Reliable )
	void Client_RespondAvailableRecipeUpdate( const TArray<TSubclassOf<UKRRecipe>>& recipes );
	UFUNCTION( Server, Reliable )
	void Server_RequestAllRecipeUpdate( int32 currentIndex );
	UFUNCTION( Client, Reliable )
	void Client_RespondAllRecipeUpdate( const TArray<TSubclassOf<UKRRecipe>>& recipes );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRRecipeRemoteCallObject = false;
};

/**
 * Knows which recipes the players have unlocked, and which recipes any schematic can unlock.
 *
 * The two lists are too long to replicate as properties. Only their lengths replicate, and each client fetches the entries in slices through its
 * UKRRecipeRCO. Game thread only.
 */
UCLASS()
class TESSELLARIS_API AKRRecipeManager : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static constexpr int32 MaxRecipesPerSlice = 512;

	static AKRRecipeManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRRecipeManager* Get( const UObject* worldContext );

	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Makes the recipe and its material customization recipe available, if CanAddToAvailableRecipes allows it. Server only. */
	void AddAvailableRecipe( TSubclassOf<UKRRecipe> recipe );
	/** Returns whether the recipe has a producer and is in season. */
	bool CanAddToAvailableRecipes( TSubclassOf<UKRRecipe> recipe ) const;
	/** Empties the lists of available recipes on the server. The replicated count and the buildings stay, so clients keep their lists. */
	void ResetAllRecipes();

	UFUNCTION( BlueprintPure, Category = "Recipe" )
	bool IsRecipeAvailable( TSubclassOf<UKRRecipe> recipeClass ) const { return mAvailableRecipes.Contains( recipeClass ); }
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	bool IsCustomizationRecipeAvailable( TSubclassOf<UKRCustomizationRecipe> recipeClass ) const;
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	bool IsBuildingAvailable( TSubclassOf<AKRBuildable> buildableClass ) const;

	/** Returns every recipe that some schematic can unlock. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	TArray<TSubclassOf<UKRRecipe>> GetAllRecipes() const { return mAllRecipes; }

	// These append to out_recipes.
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	void GetAllAvailableRecipes( TArray<TSubclassOf<UKRRecipe>>& out_recipes ) const { out_recipes.Append( mAvailableRecipes ); }
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	void GetAllAvailableCustomizationRecipes( TArray<TSubclassOf<UKRCustomizationRecipe>>& out_recipes ) const;
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	void GetAvailableRecipesForProducer( TSubclassOf<UObject> forProducer, TArray<TSubclassOf<UKRRecipe>>& out_recipes ) const;
	/** Works like GetAvailableRecipesForProducer, and then removes from the whole array what the player cannot afford. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	void GetAffordableRecipesForProducer( AKRCharacterPlayer* player, TSubclassOf<UObject> forProducer, TArray<TSubclassOf<UKRRecipe>>& out_recipes ) const;

	UFUNCTION( BlueprintPure, Category = "Recipe" )
	TArray<TSubclassOf<UKRRecipe>> FindRecipesByIngredient(
		TSubclassOf<UKRItemDescriptor> ingredient, bool onlyAvailableRecipes = true, bool availableFirst = true ) const;
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	TArray<TSubclassOf<UKRRecipe>> FindRecipesByProduct(
		TSubclassOf<UKRItemDescriptor> product, bool onlyAvailableRecipes = true, bool availableFirst = true ) const;
	/** Returns the descriptor of an available building, or null. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	TSubclassOf<UKRBuildingDescriptor> FindBuildingDescriptorByClass( TSubclassOf<AKRBuildable> buildable ) const;
	/** Returns the first available customization recipe that has this descriptor, or null. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	TSubclassOf<UKRCustomizationRecipe> GetCustomizationRecipeFromDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> desc ) const;

	/** Starts fetching the lists. The game state calls it when its pointer to this manager arrives on a client. */
	void NotifyGameStateReadyOnClient();
	void Debug_DumpStateToLog() const;

	/** Broadcast on the server for each recipe that is added, even again, and on a client for each recipe that is new to it. */
	UPROPERTY( BlueprintAssignable, Category = "Recipe" )
	FKROnRecipeAvailableDelegate mOnRecipeAvailable;

private:
	friend UKRRecipeRCO;

	/** How far a client has come with fetching one list. */
	struct FListTransfer
	{
		/** The remote call that asks for a slice of this list. */
		void ( UKRRecipeRCO::*RequestSlice )( int32 );
		bool IsPending = false;
		/** The replicated count at the time of the last request. */
		int32 CountAtRequest = 0;
	};

	/** Builds the list of all recipes once the game state has all its subsystems. */
	void OnSubsystemsValid();
	void PopulateAllRecipesList();
	void PopulateAvailableBuildings();
	bool ShouldAddRecipeByEvent( TSubclassOf<UKRRecipe> recipe ) const;
	static void FilterRecipesByProducer(
		const TArray<TSubclassOf<UKRRecipe>>& recipes, TSubclassOf<UObject> producer, TArray<TSubclassOf<UKRRecipe>>& out_recipes );
	TArray<TSubclassOf<UKRRecipe>> FindRecipes( TFunctionRef<bool( TSubclassOf<UKRRecipe> )> matches, bool onlyAvailableRecipes, bool availableFirst ) const;

	/** Asks for the entries that follow the local list, unless a request is pending. */
	void RequestNextSlice( UKRRecipeRCO& remoteCalls, FListTransfer& transfer, int32 numLocal, int32 count );
	/** Ends the pending request, and returns whether another slice is worth asking for. */
	static bool ShouldContinueTransfer( FListTransfer& transfer, int32 numLocal, int32 count, bool didAnswerAdd );
	void ReceiveAvailableRecipes( const TArray<TSubclassOf<UKRRecipe>>& recipes );
	void ReceiveAllRecipes( const TArray<TSubclassOf<UKRRecipe>>& recipes );

	UFUNCTION()
	void OnRep_NumAvailableRecipes();
	UFUNCTION()
	void OnRep_NumTotalRecipes();

	UPROPERTY( SaveGame )
	TArray<TSubclassOf<UKRRecipe>> mAvailableRecipes;

	UPROPERTY( ReplicatedUsing=OnRep_NumAvailableRecipes )
	int32 mNumAvailableRecipes = 0;

	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRRecipe>> mAllRecipes;

	UPROPERTY( ReplicatedUsing=OnRep_NumTotalRecipes )
	int32 mNumAllRecipes = 0;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRCustomizationRecipe>> mAvailableCustomizationRecipes;

	UPROPERTY( Transient )
	TArray<TSubclassOf<AKRBuildable>> mAvailableBuildings;

	UPROPERTY( Transient )
	TMap<TSubclassOf<AKRBuildable>, TSubclassOf<UKRBuildingDescriptor>> mBuildingToDescriptorLookup;

	FListTransfer mAvailableTransfer{ &UKRRecipeRCO::Server_RequestAvailableRecipeUpdate };
	FListTransfer mAllTransfer{ &UKRRecipeRCO::Server_RequestAllRecipeUpdate };
};
