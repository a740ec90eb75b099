#pragma once

#include "Factory/KRFactoryCustomization.h"
#include "GameFramework/PlayerState.h"
#include "Misc/Variant.h"
#include "Online/KRClientIdentity.h"
#include "Player/KRInventoryToRespawnWith.h"
#include "Player/KRPlayerCustomizationDesc.h"
#include "Player/KRPlayerHotbar.h"
#include "Player/KRPlayerRules.h"
#include "Player/KRPlayerSettings.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Save/KRSaveInterface.h"
#include "ShoppingList/KRShoppingListComponent.h"
#include "KRPlayerState.generated.h"

class AKREquipment;
class AKRHUD;
class AKRPlayerController;
class AKRPlayerState;
class UKRFactoryClipboardSettings;
class UKRGameUI;
class UKRItemCategory;
class UKRMapArea;
class UKRMessage;
class UKRSchematic;
class UKRSchematicCategory;
class USessionInformation;
class UUserWidget;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnPlayerStateEvent );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPlayerConstructedBuildable, TSubclassOf<UKRItemDescriptor>, itemDescriptor );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnHotbarUpdatedForMaterial, TSubclassOf<UKRFactoryCustomizationDescriptor_Material>, materialDesc );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPlayerColorDataUpdated, AKRPlayerState*, playerState );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnActiveHotbarIndexChanged, UKRPlayerHotbar*, hotbar, int32, index );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPlayerCustomizationDataChanged, const FPlayerCustomizationData&, customizationData );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnPlayerAdminStateChanged, AKRPlayerState*, playerState, bool, isAdmin );
DECLARE_MULTICAST_DELEGATE_OneParam( FOnPlayerStateReplaced, AKRPlayerState* /*replacement*/ );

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

/**
 * What the world remembers of one player: his body, hotbars, rules, preferences, progress and look.
 *
 * While the player is away, a copy stays in the game mode's inactive array, and it is saved with the world. Unless a comment says otherwise, a setter
 * on the owning client changes the client's copy at once and sends the change to the server. Preferences replicate back only once, when the player joins.
 */
UCLASS()
class TESSELLARIS_API AKRPlayerState : public APlayerState, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** A client can make some saved lists and texts grow at will. These limits bound how much the server keeps, and sends to everyone who joins. */
	static constexpr int32 MaxPreferenceEntries = 256;
	static constexpr int32 MaxMapCategoryNameLength = 128;
	static constexpr int32 MaxTodoListLength = 16 * 1024;

	AKRPlayerState();

	void BeginPlay() override;
	void ClientInitialize( AController* controller ) override;
	void CopyProperties( APlayerState* playerState ) override;
	/** Makes the inactive copy of a leaving player's state, and hands the player's statistics and belongings over to it. */
	APlayerState* Duplicate() override;
	void RegisterPlayerWithSession( bool wasFromInvite ) override;
	void UnregisterPlayerWithSession() override;
	void Serialize( FArchive& Ar ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override;

	/** Connects the state to this machine's settings and events, if its player sits here and it has begun play. It may be called repeatedly. */
	void SetupLocalPlayer();

	// --- The player ---

	UFUNCTION( BlueprintPure, Category = "Player" )
	FUniqueNetIdRepl GetUniqueNetId() const { return GetUniqueId(); }
	UFUNCTION( BlueprintPure, Category = "Player" )
	FString GetUserName() const { return GetPlayerName(); }
	/** Returns the player's user id at the store; empty if there is none. */
	UFUNCTION( BlueprintPure, Category = "Player" )
	FString GetUserID() const;
	const FClientIdentityInfo& GetClientIdentity() const { return mClientIdentityInfo; }
	void SetClientIdentity( const FClientIdentityInfo& info ) { mClientIdentityInfo = info; }

	/** Returns null on a client for the state of another player. */
	UFUNCTION( BlueprintPure, Category = "Player" )
	AKRPlayerController* GetOwningController() const;
	UFUNCTION( BlueprintPure, Category = "Player" )
	AKRHUD* GetHUD() const;
	UFUNCTION( BlueprintPure, Category = "Player" )
	UKRGameUI* GetGameUI() const;
	/** Returns whether the game state lists the player as active. */
	UFUNCTION( BlueprintPure, Category = "Player" )
	bool IsInPlayerArray() const;

	/** Returns the player's body, also while he is away or drives. Server only. */
	APawn* GetOwnedPawn() const { return mOwnedPawn; }
	void SetOwnedPawn( APawn* pawn ) { mOwnedPawn = pawn; }
	bool HasReceivedInitialItems() const { return mHasReceivedInitialItems; }
	void SetHasReceivedInitialItems( bool hasReceived ) { mHasReceivedInitialItems = hasReceived; }
	FInventoryToRespawnWith& GetInventoryToRespawnWith() { return mInventoryToRespawnWith; }

	UFUNCTION( BlueprintPure, Category = "Player" )
	bool IsServerAdmin() const { return mIsServerAdmin; }
	/** Only the player controller calls this, on the server. */
	void SetIsServerAdmin( bool isAdmin );

	/** Returns the player's slot number; -1 while none is assigned. */
	UFUNCTION( BlueprintPure, Category = "Player" )
	int32 GetSlotNum() const { return mSlotNum; }
	/** Only the game state calls this, on the server. */
	void SetSlotNum( int32 slotNum ) { mSlotNum = slotNum; }
	UFUNCTION( BlueprintPure, Category = "Player" )
	FLinearColor GetPingColor() const { return mPlayerColorData.PingColor; }
	UFUNCTION( BlueprintPure, Category = "Player" )
	FLinearColor GetNametagColor() const { return mPlayerColorData.NametagColor; }
	const FPlayerColorData& GetPlayerColorData() const { return mPlayerColorData; }
	/** Sets the player's colours. Server only. */
	void SetPlayerColorData( const FPlayerColorData& newColorData );
	/** Refreshes the pawn's entry on the map and the compass, if it has one. */
	UFUNCTION( BlueprintCallable, Category = "Player" )
	void UpdateOwningPawnActorRepresentation();

	// --- Hotbars, in KRPlayerState_Hotbars.cpp ---

	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	int32 GetNumHotbars() const { return mPlayerHotbars.Num(); }
	/** Appends to the array. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	void GetAllHotbars( TArray<UKRPlayerHotbar*>& out_hotbars ) const;
	/** Returns null for an index out of range. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	UKRPlayerHotbar* GetHotbarAtIndex( int32 hotbarIndex ) const;
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	UKRPlayerHotbar* GetActiveHotbar() const { return GetHotbarAtIndex( mCurrentHotbarIndex ); }
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	int32 GetActiveHotbarIndex() const { return mCurrentHotbarIndex; }
	/** Returns -1 for a hotbar that is not this player's. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	int32 FindHotbarIndex( UKRPlayerHotbar* hotbar ) const { return mPlayerHotbars.IndexOfByKey( hotbar ); }
	/** Changes this machine's copy of the index, without checking it. */
	void SetHotbarIndex( int32 newHotbarIndex );
	/** Changes the recipe of a recipe shortcut on one of this player's hotbars. */
	UFUNCTION( Server, Reliable )
	void Server_UpdateRecipeShortcut( UKRPlayerHotbar* hotbar, int32 shortcutIndex, TSubclassOf<UKRRecipe> newRecipe );
	/** Writes all hotbars to the log. */
	void DumpHotbars() const;

	// --- Rules, in KRPlayerState_Rules.cpp ---

	const FPlayerRules& GetPlayerRules() const { return mPlayerRules; }
	UFUNCTION( BlueprintCallable, Category = "Rules" )
	void SetNoBuildCost( bool noBuildCost );
	UFUNCTION( BlueprintCallable, Category = "Rules" )
	void SetFlightMode( bool flightMode );
	UFUNCTION( BlueprintCallable, Category = "Rules" )
	void SetGodMode( bool godMode );
	/** Shows the rules in this machine's advanced game settings, if the player sits here. Sends nothing to the server. */
	void PushPlayerRulesToAdvancedGameSettings();

	// These two come from the player's own user settings. They are neither saved nor replicated.
	UFUNCTION( BlueprintPure, Category = "Rules" )
	EPlayerHostilityMode GetCreatureHostility() const { return mCreatureHostilityMode; }
	UFUNCTION( BlueprintPure, Category = "Rules" )
	EPlayerKeepInventoryMode GetKeepInventoryMode() const { return mKeepInventoryMode; }
	UFUNCTION( BlueprintCallable, Category = "Rules" )
	void SetCreatureHostility( EPlayerHostilityMode hostility );
	/** Changes only the server's copy. */
	UFUNCTION( BlueprintCallable, Category = "Rules" )
	void SetKeepInventory( EPlayerKeepInventoryMode keepInventoryMode );

	UFUNCTION( Server, Reliable )
	void Server_SetNoBuildCost( bool noBuildCost );
	UFUNCTION( Server, Reliable )
	void Server_SetFlightMode( bool flightMode );
	UFUNCTION( Server, Reliable )
	void Server_SetGodMode( bool godMode );
	UFUNCTION( Server, Reliable )
	void Server_SetCreatureHostility( EPlayerHostilityMode hostility );
	UFUNCTION( Server, Reliable )
	void Server_SetKeepInventory( EPlayerKeepInventoryMode keepInventoryMode );

	// --- Preferences, in KRPlayerState_Preferences.cpp ---

	UFUNCTION( BlueprintPure, Category = "Preferences" )
	bool GetOnlyShowAffordableRecipes() const { return mOnlyShowAffordableRecipes; }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetOnlyShowAffordableRecipes( bool enabled );
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	TArray<TSubclassOf<UKRItemCategory>> GetCollapsedItemCategories() const { return mCollapsedItemCategories; }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetItemCategoryCollapsed( TSubclassOf<UKRItemCategory> itemCategory, bool collapsed );

	/** Returns whether the player pays costs from his inventory first, and not from central storage first. */
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	bool GetTakeFromInventoryBeforeCentralStorage() const { return mTakeFromInventoryBeforeCentralStorage; }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetTakeFromInventoryBeforeCentralStorage( bool takeFromInventoryBeforeCentralStorage );
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	bool IsCentralStorageInventoryWidgetExpanded() const { return mCentralStorageInventoryWidgetExpanded; }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetCentralStorageInventoryWidgetExpanded( bool centralStorageInventoryWidgetExpanded );
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	bool IsCentralStorageItemPinned( TSubclassOf<UKRItemDescriptor> itemDescriptor ) const;
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetCentralStorageItemPinned( TSubclassOf<UKRItemDescriptor> itemDescriptor, bool pinned );

	// A type that is hidden twice is listed twice. Showing it once removes both entries.
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	TArray<ERepresentationType> GetFilteredOutMapTypes() const { return mFilteredOutMapTypes; }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetMapFilter( ERepresentationType representationType, bool visible );
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	TArray<ERepresentationType> GetFilteredOutCompassTypes() const { return mFilteredOutCompassTypes; }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetCompassFilter( ERepresentationType representationType, bool visible );

	UFUNCTION( BlueprintPure, Category = "Preferences" )
	TArray<ERepresentationType> GetCollapsedMapCategories() const { return mCollapsedMapCategories; }
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	bool GetMapCategoryCollapsed( ERepresentationType mapCategory ) const { return mCollapsedMapCategories.Contains( mapCategory ); }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetMapCategoryCollapsed( ERepresentationType mapCategory, bool collapsed );

	// The names of the player's own map categories are compared without regard to case.
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	TArray<FString> GetCollapsedCustomMapCategories() const { return mCollapsedCustomMapCategories; }
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	bool GetCustomMapCategoryCollapsed( const FString& customMapCategory ) const { return mCollapsedCustomMapCategories.Contains( customMapCategory ); }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetCustomMapCategoryCollapsed( const FString& customMapCategory, bool collapsed );

	/** Returns whether an opening of the widget was ever saved. */
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	bool GetWidgetHasBeenOpened( TSubclassOf<UUserWidget> widget, bool& out_openedThisSession ) const;
	/** Records an opening for this session, and with save also on the server and for good. */
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetWidgetHasBeenOpened( TSubclassOf<UUserWidget> widget, bool save );

	UFUNCTION( BlueprintPure, Category = "Preferences" )
	FShoppingListSettings GetShoppingListSettings() const { return mShoppingListSettings; }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetShoppingListSettings( const FShoppingListSettings& newShoppingListSettings );

	// Both to-do lists are cut off at MaxTodoListLength characters.
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	FString GetPrivateTodoList() const { return mPrivateTodoList; }
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetPrivateTodoList( const FString& newTodoList );
	/** Returns the to-do list that all players share. The game state keeps it. */
	UFUNCTION( BlueprintPure, Category = "Preferences" )
	FString GetPublicTodoList() const;
	UFUNCTION( BlueprintCallable, Category = "Preferences" )
	void SetPublicTodoList( const FString& newTodoList );

	UFUNCTION( Server, Reliable )
	void Server_SetOnlyShowAffordableRecipes( bool enabled );
	UFUNCTION( Server, Reliable )
	void Server_SetTakeFromInventoryBeforeCentralStorage( bool takeFromInventoryBeforeCentralStorage );
	UFUNCTION( Server, Reliable )
	void Server_SetCentralStorageInventoryWidgetExpanded( bool centralStorageInventoryWidgetExpanded );
	UFUNCTION( Server, Reliable )
	void Server_SetCentralStorageItemPinned( TSubclassOf<UKRItemDescriptor> itemDescriptor, bool pinned );
	UFUNCTION( Server, Reliable )
	void Server_SetItemCategoryCollapsed( TSubclassOf<UKRItemCategory> itemCategory, bool collapsed );
	UFUNCTION( Server, Reliable )
	void Server_SetMapFilter( ERepresentationType representationType, bool visible );
	UFUNCTION( Server, Reliable )
	void Server_SetCompassFilter( ERepresentationType representationType, bool visible );
	UFUNCTION( Server, Reliable )
	void Server_SetMapCategoryCollapsed( ERepresentationType mapCategory, bool collapsed );
	UFUNCTION( Server, Reliable )
	void Server_SetCustomMapCategoryCollapsed( const FString& customMapCategory, bool collapsed );
	UFUNCTION( Server, Reliable )
	void Server_SetShoppingListSettings( const FShoppingListSettings& newShoppingListSettings );
	UFUNCTION( Server, Reliable )
	void Server_SetPrivateTodoList( const FString& newTodoList );
	UFUNCTION( Server, Reliable )
	void Server_SetWidgetHasBeenOpened( TSubclassOf<UUserWidget> widget );
	UFUNCTION( Server, Reliable )
	void Server_SetPublicTodoList( const FString& newTodoList );
	UFUNCTION( Client, Reliable )
	void Client_UpdatePublicTodoList( const FString& updatedTodoList );

	// --- The shop, in KRPlayerState_Preferences.cpp. These change only this machine's copy ---

	UFUNCTION( BlueprintPure, Category = "Shop" )
	bool IsShopFavorite( TSubclassOf<UKRSchematic> schematic ) const;
	UFUNCTION( BlueprintPure, Category = "Shop" )
	TArray<TSubclassOf<UKRSchematic>> GetShopFavorites() const { return mFavoriteShopSchematics; }
	UFUNCTION( BlueprintCallable, Category = "Shop" )
	void SaveAsShopFavorite( TSubclassOf<UKRSchematic> schematic );
	UFUNCTION( BlueprintCallable, Category = "Shop" )
	void RemoveAsShopFavorite( TSubclassOf<UKRSchematic> schematic );
	UFUNCTION( BlueprintCallable, Category = "Shop" )
	void RemoveAllShopFavorites() { mFavoriteShopSchematics.Empty(); }
	UFUNCTION( BlueprintPure, Category = "Shop" )
	TMap<TSubclassOf<UKRSchematic>, int32> GetShoppingCart() const;
	UFUNCTION( BlueprintCallable, Category = "Shop" )
	void SetShoppingCart( const TMap<TSubclassOf<UKRSchematic>, int32>& shoppingCart );
	UFUNCTION( BlueprintPure, Category = "Shop" )
	TSubclassOf<UKRSchematicCategory> GetLastSelectedResourceSinkShopCategory() const { return mLastSelectedResourceSinkShopCategory; }
	UFUNCTION( BlueprintCallable, Category = "Shop" )
	void SetLastSelectedResourceSinkShopCategory( TSubclassOf<UKRSchematicCategory> selectedCategory )
	{
		mLastSelectedResourceSinkShopCategory = selectedCategory;
	}

	// --- Default materials, in KRPlayerState_Materials.cpp ---

	/** Returns the player's material for a sub-category of buildings. Without one, remembers and returns the default material, or returns null. */
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetSavedMatDescForBuildableCategory(
		TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory );
	/** Sets the material of a sub-category of buildings. With skipRep, a client does not tell the server. */
	void SetSavedMatDescForBuildableCategory(
		TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool skipRep );
	TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetSavedMatDescForMaterialCategory( TSubclassOf<UKRCategory> category ) const;
	/** Sets the material of a category of materials, and of every sub-category of buildings that the material covers. */
	void SetSavedMatDescForMaterialCategory(
		TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool updateHotbarShortcuts );
	/** Swaps the recipes on all hotbars for those that build the same buildings in this material. */
	void UpdateHotbarShortcutsForMaterialDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> newDefaultMaterialDesc );

	UFUNCTION( Server, Reliable )
	void Server_SetSavedMatDescForBuildableCategory( TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc );
	UFUNCTION( Server, Reliable )
	void Server_SetSavedMatDescForMaterialCategory( TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc );

	// --- The factory clipboard, in KRPlayerState_Clipboard.cpp. It exists only on the player's own machine ---

	/** Files the object's settings under its mapping class, in place of earlier ones. */
	UFUNCTION( BlueprintCallable, Category = "Factory Clipboard" )
	void CopyFactoryClipboard( UObject* object );
	/** Gives the object a copy of the settings that are filed under its mapping class. */
	UFUNCTION( BlueprintCallable, Category = "Factory Clipboard" )
	void PasteFactoryClipboard( UObject* object );
	void Native_OnFactoryClipboardCopied( UObject* object, UKRFactoryClipboardSettings* settings );
	void Native_OnFactoryClipboardPasted( UObject* object, UKRFactoryClipboardSettings* settings );

	// --- Progress, in KRPlayerState_Progress.cpp ---

	/** Marks a recipe as unlocked but not yet looked at. Server only. */
	void AddNewRecipe( TSubclassOf<UKRRecipe> recipe );
	/** Appends to the array. */
	UFUNCTION( BlueprintPure, Category = "Progress" )
	void GetNewRecipes( TArray<TSubclassOf<UKRRecipe>>& out_newRecipes ) const { out_newRecipes.Append( mNewRecipes ); }
	/** Takes the mark off a new recipe. A client's copy changes only when the server's replicates. */
	UFUNCTION( BlueprintCallable, Category = "Progress" )
	void RemoveRecipe( TSubclassOf<UKRRecipe> recipe );

	bool HasMessageBeenPlayed( const UKRMessage* message ) const;
	/** Records a message as heard. A client's copy changes only when the server's replicates. */
	UFUNCTION( BlueprintCallable, Category = "Progress" )
	void MarkMessageAsPlayed( UKRMessage* message );

	/** Returns true the first time for each class of equipment. Changes only this machine's copy. */
	UFUNCTION( BlueprintCallable, Category = "Progress" )
	bool GetAndSetFirstTimeEquipped( AKREquipment* equipment );
	UFUNCTION( BlueprintPure, Category = "Progress" )
	int32 GetNumArmSlots() const { return mNumArmSlots; }
	/** Adds slots for hand equipment. On a client, logs and does nothing. */
	UFUNCTION( BlueprintCallable, Category = "Progress" )
	void AddArmSlots( int32 slotsToAdd );

	/** Returns how many inventory slots the player had when he last looked. */
	UFUNCTION( BlueprintPure, Category = "Progress" )
	int32 GetNumObservedInventorySlots() const { return mNumObservedInventorySlots; }
	UFUNCTION( BlueprintCallable, Category = "Progress" )
	void UpdateNumObservedInventorySlots();

	UFUNCTION( BlueprintPure, Category = "Progress" )
	TArray<TSubclassOf<UKRMapArea>> GetVisitedAreas() const { return mVisitedAreas; }
	/** Records that the player has entered a map area. Changes only this machine's copy. */
	void AddVisitedArea( TSubclassOf<UKRMapArea> area );

	/** Records a purchase. Only the schematic manager calls it. */
	void GiveAccessToPlayerSpecificSchematic( TSubclassOf<UKRSchematic> schematic );
	/** Returns whether this player owns the schematic. Takes the checkmark schematic away from a player who is not listed as having the checkmark. */
	bool IsPlayerSpecificSchematicPurchased( TSubclassOf<UKRSchematic> schematic );

	UFUNCTION( Server, Reliable )
	void Server_RemoveRecipe( TSubclassOf<UKRRecipe> recipe );
	UFUNCTION( Server, Reliable )
	void Server_MarkMessageAsPlayed( UKRMessage* message );
	UFUNCTION( Server, Reliable )
	void Server_UpdateNumObservedInventorySlots();

	// --- The shopping list, in KRPlayerState_Progress.cpp. What the player builds, crafts or buys is taken off it ---

	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	UKRShoppingListComponent* GetShoppingListComponent() const { return mShoppingListComponent; }
	void Native_OnRecipeConstructed( TSubclassOf<UKRRecipe> recipe, int32 numConstructed );
	UFUNCTION( Client, Reliable )
	void Client_OnRecipeConstructed( TSubclassOf<UKRRecipe> recipe, int32 numConstructed );
	void Native_OnBlueprintConstructed( const FString& blueprintName, int32 numConstructed );
	UFUNCTION()
	void Native_OnSchematicPurchased( TSubclassOf<UKRSchematic> schematic );
	/** Takes a deleted blueprint off the lists of all active players. */
	UFUNCTION( Server, Reliable )
	void Server_OnBlueprintRemoved( const FString& blueprintName );
	UFUNCTION( Client, Reliable )
	void Client_OnBlueprintRemoved( const FString& blueprintName );

	// --- The player's look, in KRPlayerState_Customization.cpp ---

	const FPlayerCustomizationData& GetPlayerCustomizationData() const { return mPlayerCustomizationData; }
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	void SetPlayerCustomizationData( const FPlayerCustomizationData& newCustomizationData );
	/** Returns the first chosen skin that supports the equipment, or null. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> GetCurrentSkinDescForEquipment( TSubclassOf<AKREquipment> equipmentType ) const;
	/** Replaces the equipment's skin, or adds one. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	void SetPlayerEquipmentCustomizationData( TSubclassOf<AKREquipment> equipmentType, TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> newSkin );

	/** Returns the paint that the player has mixed for the custom swatch. */
	const FFactoryCustomizationColorSlot& GetCustomColorData() const { return mCustomColorData; }
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	void SetPlayerCustomizationSlotData( const FFactoryCustomizationColorSlot& customColorData );

	UFUNCTION( Server, Reliable )
	void Server_SetPlayerCustomizationData( const FPlayerCustomizationData& newCustomizationData );
	UFUNCTION( Server, Reliable )
	void Server_SetPlayerCustomizationSlotData( const FFactoryCustomizationColorSlot& customColorData );

	// --- Events ---

	/** The build gun broadcasts this when the player has constructed a building. */
	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnPlayerConstructedBuildable BuildableConstructedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnHotbarUpdatedForMaterial mOnHotbarUpdatedForMaterialDescriptor;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnPlayerStateEvent mOnPublicTodoListUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnShoppingListChanged mOnShoppingListUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnPlayerColorDataUpdated mOnColorDataUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnActiveHotbarIndexChanged mOnActiveHotbarIndexChanged;

	/** Broadcast when all hotbars exist and may be read. */
	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnPlayerStateEvent mOnHotbarsAvailable;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnPlayerCustomizationDataChanged mOnPlayerCustomizationDataChanged;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnPlayerAdminStateChanged mOnAdminStateChanged;

	/** Broadcast on the server when the player leaves. This state is about to be destroyed, so whoever refers to the player must take the replacement. */
	FOnPlayerStateReplaced mOnReplaced;

protected:
	/** Returns the shopping list that the content class of an old save kept, and clears it. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Shopping List" )
	TArray<FShoppingListRecipeEntry> GetAndClearShoppingListForMigration();

private:
	/** Returns the number of slots in the pawn's inventory; no value unless the pawn is a player character. */
	TOptional<int32> GetNumPawnInventorySlots() const;
	/** Returns the local user's online session, if this player has an account id with which to be a member of it. */
	USessionInformation* GetOnlineSessionForMembership() const;
	void RegisterPlayerWithSessionAuthoritative();
	void RegisterPlayerWithSessionRemote();
	/** Turns the unique id of an old save into an account id, and makes that the identity of a player who has none. */
	void ConvertLoadedUniqueId();
	void Native_OnPlayerColorDataUpdated();

	void CreateDefaultHotbars();
	/** Gives a loaded player the configured number of hotbars, and converts those of an old save. */
	void RepairLoadedHotbars();
	/** Replicates a hotbar and its present and future shortcuts as sub-objects. */
	void SubscribeToHotbar( UKRPlayerHotbar* hotbar );
	/** Ends that, and marks the hotbar for destruction. */
	void UnsubscribeFromHotbar( UKRPlayerHotbar* hotbar );
	void OnShortcutConstructed( UKRHotbarShortcut* shortcut );
	void OnShortcutDestroyed( UKRHotbarShortcut* shortcut );
	void UpdateActiveHotbarState();

	/** Gives a new player the session's player rules, and makes a local player's rules follow the advanced game settings. */
	void SetupPlayerRules();
	/** Makes a local player's hostility and keep-inventory modes follow his user settings. */
	void SetupPlayerSettings();
	bool ShouldSendRuleToServer() const { return !HasAuthority() && !mIsPushingRules; }
	/** Stores a rule, and shows a change in the advanced game settings. */
	void StoreRule( bool& rule, const TCHAR* key, bool value );
	void PushRule( const TCHAR* key, bool value );
	void OnNoBuildCostUpdated( FString key, FVariant value );
	void OnFlightModeUpdated( FString key, FVariant value );
	void OnGodModeUpdated( FString key, FVariant value );
	void OnCreatureHostilityModeUpdated( FString key, FVariant value );
	void OnKeepInventoryUpdated( FString key, FVariant value );

	/** Marks the important messages that the world has already played as heard. */
	void FetchImportantMessages();
	/** Binds to the schematic manager, and tries again each tick until it exists. */
	void ListenForSchematicPurchased();

	UFUNCTION()
	void OnRep_PlayerHotbars();
	UFUNCTION()
	void OnRep_CurrentHotbarIndex() { UpdateActiveHotbarState(); }
	UFUNCTION()
	void OnRep_PlayerColorData() { Native_OnPlayerColorDataUpdated(); }
	UFUNCTION()
	void OnRep_PlayerRules() { PushPlayerRulesToAdvancedGameSettings(); }
	UFUNCTION()
	void OnRep_IsServerAdmin();
	UFUNCTION()
	void OnRep_PlayerCustomizationData();
	UFUNCTION()
	void OnRep_PlayerSpecificSchematics( const TArray<TSubclassOf<UKRSchematic>>& previousPlayerSpecificSchematics );

	UPROPERTY( SaveGame )
	FInventoryToRespawnWith mInventoryToRespawnWith;

	/** The hotbars of an old save. It is empty after the load. */
	UPROPERTY( SaveGame )
	TArray<FHotbar> mHotbars;

	/** The hotbar that was last announced as active. */
	UPROPERTY( Transient )
	TWeakObjectPtr<UKRPlayerHotbar> mLastActivePlayerHotbar;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_PlayerHotbars )
	TArray<TObjectPtr<UKRPlayerHotbar>> mPlayerHotbars;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CurrentHotbarIndex )
	int32 mCurrentHotbarIndex = 0;

	UPROPERTY( SaveGame, Replicated )
	TArray<FSubCategoryMaterialDefault> mBuildableSubCategoryDefaultMatDesc;

	UPROPERTY( SaveGame, Replicated )
	TArray<FSubCategoryMaterialDefault> mMaterialSubCategoryDefaultMatDesc;

	/** The recipes on the first hotbar of a new player, by slot. */
	UPROPERTY( EditDefaultsOnly, Category = "Defaults" )
	TArray<TSubclassOf<UKRRecipe>> mDefaultRecipeShortcuts;

	/** The emote in the first slot of the last hotbar of a new player. */
	UPROPERTY( EditDefaultsOnly, Category = "Defaults" )
	TSubclassOf<UKREmote> mDefaultEmoteShortcut;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRRecipe>> mNewRecipes;

	UPROPERTY( Replicated )
	int32 mSlotNum = INDEX_NONE;

	UPROPERTY( ReplicatedUsing=OnRep_PlayerColorData )
	FPlayerColorData mPlayerColorData;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_PlayerRules )
	FPlayerRules mPlayerRules;

	UPROPERTY( Transient )
	EPlayerHostilityMode mCreatureHostilityMode = EPlayerHostilityMode::PHM_Passive;

	UPROPERTY( Transient )
	EPlayerKeepInventoryMode mKeepInventoryMode = EPlayerKeepInventoryMode::Keep_Equipment;

	UPROPERTY( SaveGame )
	TObjectPtr<APawn> mOwnedPawn;

	/** Holds the body while the world is saved, if the body itself is not saved: a save must not refer to what it lacks. */
	UPROPERTY( Transient )
	TObjectPtr<APawn> mUnsavedPawn;

	UPROPERTY( SaveGame )
	bool mHasReceivedInitialItems = false;

	UPROPERTY( ReplicatedUsing=OnRep_IsServerAdmin )
	bool mIsServerAdmin = false;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRMapArea>> mVisitedAreas;

	UPROPERTY( SaveGame, Replicated )
	FFactoryCustomizationColorSlot mCustomColorData;

	UPROPERTY( SaveGame, Replicated, EditDefaultsOnly, Category = "Defaults" )
	FShoppingListSettings mShoppingListSettings;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_PlayerCustomizationData, EditDefaultsOnly, Category = "Defaults" )
	FPlayerCustomizationData mPlayerCustomizationData;

	UPROPERTY( SaveGame )
	FClientIdentityInfo mClientIdentityInfo;

	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<UKRMessage>> mPlayedMessages;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<AKREquipment>> mRememberedFirstTimeEquipmentClasses;

	UPROPERTY( SaveGame, Replicated )
	int32 mNumArmSlots = 1;

	UPROPERTY( SaveGame, Replicated )
	bool mOnlyShowAffordableRecipes = false;

	UPROPERTY( SaveGame, Replicated )
	bool mTakeFromInventoryBeforeCentralStorage = false;

	UPROPERTY( SaveGame, Replicated )
	bool mCentralStorageInventoryWidgetExpanded = true;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRItemCategory>> mCollapsedItemCategories;

	UPROPERTY( SaveGame, Replicated )
	TArray<ERepresentationType> mFilteredOutMapTypes;

	UPROPERTY( SaveGame, Replicated )
	TArray<ERepresentationType> mFilteredOutCompassTypes;

	UPROPERTY( SaveGame, Replicated )
	TArray<ERepresentationType> mCollapsedMapCategories;

	UPROPERTY( SaveGame, Replicated )
	TArray<FString> mCollapsedCustomMapCategories;

	UPROPERTY( Transient )
	TSubclassOf<UKRSchematicCategory> mLastSelectedResourceSinkShopCategory;

	UPROPERTY( SaveGame, Replicated )
	int32 mNumObservedInventorySlots = 0;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRSchematic>> mFavoriteShopSchematics;

	UPROPERTY( Transient )
	TMap<TSubclassOf<UKRSchematic>, int32> mShoppingCart;

	UPROPERTY( SaveGame, Replicated )
	FString mPrivateTodoList;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<UKRShoppingListComponent> mShoppingListComponent;

	/** The copied settings, by their mapping class. */
	UPROPERTY( Transient )
	TMap<TSubclassOf<UObject>, TObjectPtr<UKRFactoryClipboardSettings>> mFactoryClipboard;

	UPROPERTY( Transient )
	TArray<TSubclassOf<UUserWidget>> mOpenedWidgetsThisSession;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UUserWidget>> mOpenedWidgetsPersistent;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_PlayerSpecificSchematics )
	TArray<TSubclassOf<UKRSchematic>> mPlayerSpecificSchematics;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRItemDescriptor>> mCentralStoragePinnedItems;

	/** True while a rule is written into the advanced game settings, whose handlers must not send it back to the server. */
	bool mIsPushingRules = false;
};
