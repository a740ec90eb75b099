#pragma once

#include "Factory/KRFactoryCustomization.h"
#include "GameFramework/PlayerState.h"
#include "Player/KRPlayerSettings.h"
#include "ShoppingList/KRShoppingListComponent.h"
#include "KRPlayerState.generated.h"

class AKRPlayerState;
class UKRMessage;
class UKRSchematic;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPlayerColorDataUpdated, AKRPlayerState*, playerState );

/** Rules that hold for one player. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPlayerRules
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool HasInitialized = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool NoBuildCost = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool FlightMode = false;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Rules" )
	bool GodMode = false;
};

/** The material that a player has chosen as the default of a category. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSubCategoryMaterialDefault
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Customization" )
	TSubclassOf<UKRCategory> Category;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Customization" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> MaterialDesc;
};

/** The state that the session keeps for one player. */
UCLASS()
class TESSELLARIS_API AKRPlayerState : public APlayerState
{
	GENERATED_BODY()

public:
	AKRPlayerState();

	const FPlayerColorData& GetPlayerColorData() const { return mPlayerColorData; }
	/** Sets the player's colours. Server only. */
	void SetPlayerColorData( const FPlayerColorData& newColorData );

	/** Returns the paint that the player has mixed for the custom swatch. */
	const FFactoryCustomizationColorSlot& GetCustomColorData() const { return mCustomColorData; }

	/** Returns the player's material for a sub-category of buildings. Without one, remembers and returns the default material, or returns null. */
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetSavedMatDescForBuildableCategory(
		TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory );
	/** The player's default materials, for sub-categories of buildings and for categories of materials. */
	void SetSavedMatDescForBuildableCategory(
		TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool skipRep );
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetSavedMatDescForMaterialCategory( TSubclassOf<UKRCategory> category ) const;
	void SetSavedMatDescForMaterialCategory(
		TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool updateHotbarShortcuts );
	void UpdateHotbarShortcutsForMaterialDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> newDefaultMaterialDesc );

	/** Returns the player's slot number; -1 while none is assigned. */
	int32 GetSlotNum() const { return mSlotNum; }

	// TODO(Player): RemoveRecipe and MarkMessageAsPlayed, and taking a purchased schematic off the shopping list.
	/** Marks a recipe as unlocked but not yet looked at. Server only. */
	void AddNewRecipe( TSubclassOf<UKRRecipe> recipe );
	/** Appends to the array. */
	UFUNCTION( BlueprintPure, Category = "Progress" )
	void GetNewRecipes( TArray<TSubclassOf<UKRRecipe>>& out_newRecipes ) const { out_newRecipes.Append( mNewRecipes ); }
	bool HasMessageBeenPlayed( const UKRMessage* message ) const;

	/** Records a purchase. Only the schematic manager calls it. */
	void GiveAccessToPlayerSpecificSchematic( TSubclassOf<UKRSchematic> schematic );
	/** Returns whether this player owns the schematic. Takes the checkmark schematic away from a player who is not listed as having the checkmark. */
	bool IsPlayerSpecificSchematicPurchased( TSubclassOf<UKRSchematic> schematic );

	const FPlayerRules& GetPlayerRules() const { return mPlayerRules; }
	/** Sets the player's rules. Server only. */
	void SetPlayerRules( const FPlayerRules& newRules ) { mPlayerRules = newRules; }

	/** Returns whether the player pays costs from his inventory first, and not from central storage first. */
	UFUNCTION( BlueprintPure, Category = "Central Storage" )
	bool GetTakeFromInventoryBeforeCentralStorage() const { return mTakeFromInventoryBeforeCentralStorage; }
	/** Sets the order of paying here and, from a client, also on the server. */
	UFUNCTION( BlueprintCallable, Category = "Central Storage" )
	void SetTakeFromInventoryBeforeCentralStorage( bool takeFromInventoryBeforeCentralStorage );
	UFUNCTION( Server, Reliable )
	void Server_SetTakeFromInventoryBeforeCentralStorage( bool takeFromInventoryBeforeCentralStorage );

	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	UKRShoppingListComponent* GetShoppingListComponent() const { return mShoppingListComponent; }
	/** Takes what the player has built or crafted off his shopping list. */
	UFUNCTION( Client, Reliable )
	void Client_OnRecipeConstructed( TSubclassOf<UKRRecipe> recipe, int32 numConstructed );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void ClientInitialize( AController* controller ) override;
	void CopyProperties( APlayerState* playerState ) override;

	UPROPERTY( BlueprintAssignable, Category = "Shopping List" )
	FOnShoppingListChanged mOnShoppingListUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Color" )
	FOnPlayerColorDataUpdated mOnColorDataUpdated;

private:
	UFUNCTION()
	void OnRep_PlayerColorData();
	UFUNCTION()
	void OnRep_PlayerSpecificSchematics( const TArray<TSubclassOf<UKRSchematic>>& previousPlayerSpecificSchematics );

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRRecipe>> mNewRecipes;

	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<UKRMessage>> mPlayedMessages;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_PlayerSpecificSchematics )
	TArray<TSubclassOf<UKRSchematic>> mPlayerSpecificSchematics;

	UPROPERTY( ReplicatedUsing=OnRep_PlayerColorData )
	FPlayerColorData mPlayerColorData;

	UPROPERTY( Replicated, SaveGame )
	FPlayerRules mPlayerRules;

	UPROPERTY( Replicated, SaveGame )
	TArray<FSubCategoryMaterialDefault> mBuildableSubCategoryDefaultMatDesc;

	UPROPERTY( Replicated, SaveGame )
	TArray<FSubCategoryMaterialDefault> mMaterialSubCategoryDefaultMatDesc;

	// TODO(Player): SetPlayerCustomizationSlotData, which changes it.
	UPROPERTY( Replicated, SaveGame )
	FFactoryCustomizationColorSlot mCustomColorData;

	// TODO(Player): the game mode assigns the slot numbers.
	UPROPERTY( Replicated )
	int32 mSlotNum = INDEX_NONE;

	// TODO(Player): saving the player state, and with it these two.
	UPROPERTY( Replicated, SaveGame )
	bool mTakeFromInventoryBeforeCentralStorage = false;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRShoppingListComponent> mShoppingListComponent;
};
