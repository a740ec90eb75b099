#pragma once

#include "Character/KRUseState.h"
#include "Engine/LatentActionManager.h"
#include "Factory/KRFactoryCustomization.h"
#include "Fonts/SlateFontInfo.h"
#include "Input/Events.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Layout/Geometry.h"
#include "Map/KRMapMarker.h"
#include "Misc/FrameTime.h"
#include "Progression/KRSchematic.h"
#include "Rendering/KROutlineColor.h"
#include "UI/KRFocusableWidget.h"
#include "UI/KRPopupData.h"
#include "UObject/ScriptMacros.h"
#include "KRBlueprintFunctionLibrary.generated.h"

class AKRCharacterPlayer;
class AKRHUD;
class AKRPlayerController;
class AKRPlayerState;
class APawn;
class APlayerController;
class AVolume;
class UActorComponent;
class UAnimationAsset;
class UDirectionalLightComponent;
class UFXSystemAsset;
class UKRBuildDescriptor;
class UKRGameInstance;
class UKRGameUI;
class UKRItemCategory;
class UKRQuickSwitchGroup;
class UKRSignificanceManager;
class ULevel;
class ULocalPlayer;
class UMeshComponent;
class UPanelWidget;
class UPrimitiveComponent;
class USceneComponent;
class UScrollBox;
class USkeletalMeshComponent;
class UStaticMeshComponent;
struct FKRDynamicStruct;
struct FOverlapResult;
struct FSaveHeader;
struct FSessionSaveStruct;

DECLARE_DYNAMIC_DELEGATE_RetVal( bool, FLatentActionPredicate );

/** Says where a scene component is attached. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRComponentParentAttachmentInfo
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Components" )
	TObjectPtr<USceneComponent> ParentComponent;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Components" )
	FName AttachToSocketName;
};

/** General functions of the game, for code and content. Bad input gives an empty, null or false result. */
UCLASS()
class TESSELLARIS_API UKRBlueprintFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Returns whether the player at this machine has last used a gamepad; always false on a dedicated server. */
	UFUNCTION( BlueprintPure, Category = "Input", meta=(WorldContext="WorldContextObject") )
	static bool IsUsingController( const UObject* WorldContextObject );

	/** Returns to the main menu. A host takes all players with it; a client leaves alone. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void TravelToMainMenu( APlayerController* playerController );
	static void SendLocalPlayerToMainMenu( UWorld* world );

	/** Returns null if the context has no world, or a game instance of another class. */
	UFUNCTION( BlueprintPure, Category = "Game", meta=(WorldContext="WorldContextObject") )
	static UKRGameInstance* GetKRGameInstance( const UObject* WorldContextObject );

	UFUNCTION( BlueprintPure, Category = "Menu" )
	static bool ShouldShowUnstableSaveVersionWarning() { return true; }
	UFUNCTION( BlueprintPure, Category = "Menu" )
	static bool ShouldShowOfflineSessionWarning() { return true; }

	/** Returns the world's significance manager, or null if it has none of the game's class. */
	static UKRSignificanceManager* GetSignificanceManager( UWorld* world );

	/** Registers an object that does not move. From the next update on, it gains and loses significance as players enter and leave its range. */
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddStaticSignificance( UObject* WorldContextObject, UObject* Object );
	/** Ends the registration of a static object, without a loss event. */
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveStaticSignificance( UObject* WorldContextObject, UObject* Object );

	/**
	 * These functions register an object that implements IKRSignificanceInterface under a type. An enabled manager sets it up but does not
	 * track it, so it gets no events. Without an enabled manager, it gains significance at once.
	 */
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddGenericTickObjectToSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddFactoryObjectToSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddConveyorBeltToSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddPipelineToSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddAudioVolumeToSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddAmbientSoundSplineToSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddTrainToSignificanceManager( UObject* WorldContextObject, UObject* obj );
	/** Like the functions above, with the distance band as the type: the object's own range if it has one, else the band nearest to the distance. */
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddGainSignificanceObjectToSignificanceManager( UObject* WorldContextObject, UObject* obj, float desiredGainDistance );

	/** These functions all do the same: they end a registration by type, without a loss event. */
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveFromSignificanceManagerGeneric( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveGenericTickObjectFromSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveFactoryObjectFromSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveConveyorBeltFromSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveGainSignificanceObjectFromSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveAudioVolumeFromSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveAmbientSoundSplineFromSignificanceManager( UObject* WorldContextObject, UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveTrainFromSignificanceManager( UObject* WorldContextObject, UObject* obj );

	/** Adds the object to the network pass, which gives it net significance while a player is near. */
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void AddToServerSideSignificanceOctTree( UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Significance" )
	static void RemoveFromServerSideSignificanceOctTree( UObject* obj );

	/**
	 * Returns whether an impact effect is worth spawning: a local player caused it, or is within the cull distance and either closer than
	 * alwaysSuccessDistance or looking towards it with a free line of sight.
	 */
	UFUNCTION( BlueprintCallable, Category = "Effects" )
	static bool ImpactEffectIsRelevant(
		UObject* worldContext, APawn* instigator, FVector spawnLocation, float visibleCullDistance, float alwaysSuccessDistance, bool skipLOSCheck );
	/** Returns whether a local player caused the impact, or is closer to it than the cull distance. */
	UFUNCTION( BlueprintCallable, Category = "Effects" )
	static bool ImpactEffectIsWithinDistance( UObject* worldContext, APawn* instigator, FVector spawnLocation, float visibleCullDistance );
	/** Returns whether a player at this machine controls the pawn. */
	UFUNCTION( BlueprintPure, Category = "Effects" )
	static bool IsLocallyHumanControlled( APawn* pawn );
	/** Returns the world's first local player controller. Returns null if there is none, or if it is of another class. */
	static AKRPlayerController* GetLocalPlayerController( const UObject* worldContext );
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	static void ShowOutline( UPrimitiveComponent* comp, EOutlineColor color );
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	static void HideOutline( UPrimitiveComponent* comp );

	/** Make primitives hide the outlines behind them, or stop that. */
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	static void OccludeOutlineByActor( AActor* actor, bool occlude );
	UFUNCTION( BlueprintCallable, Category = "Outline" )
	static void OccludeOutlineByComponent( UPrimitiveComponent* comp, bool occlude );

	// --- Customizations on meshes, in KRBlueprintFunctionLibrary_PrimitiveData.cpp ---

	/**
	 * Writes an initialized customization to the actor's abstract instances and to its meshes that draw themselves, or of those only to
	 * onlyApplyToComponent. colorSlotFallback is the colour slot of a customization without a swatch.
	 */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void ApplyCustomizationPrimitiveData( AActor* actor, const FFactoryCustomizationData& customizationData, int32 colorSlotFallback = 0,
		UMeshComponent* onlyApplyToComponent = nullptr, bool isLightweightTemporary = false );

	/** Writes the default colours of the factory settings to all meshes of the actor. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void ApplyDefaultColorPrimitiveData( AActor* actor );

	/** Gives each mesh the materials that the skin lists under its name. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void ApplySkinDataToMeshArray( const TArray<UMeshComponent*>& compArr, const FFactorySkinComponentGroup& groupData );

	/** Returns the descriptor's ID; -1 for a null class. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static int32 GetIDForCustomizationDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc );

	// --- Customizations, in KRBlueprintFunctionLibrary_Customization.cpp ---

	/** Adds, once each, the available customizations that derive from customizationClass. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void GetAllAvailableCustomizations( UObject* worldContext, TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>>& out_customizations,
		TSubclassOf<UKRFactoryCustomizationDescriptor> customizationClass );

	/** Return the first available material that has a recipe whose first product is this building, or null. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetMaterialDescriptorForBuildableClass(
		UObject* worldContext, TSubclassOf<AKRBuildable> buildable );
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetMaterialDescriptorForBuildingDescriptor(
		UObject* worldContext, TSubclassOf<UKRBuildDescriptor> buildingDesc );

	/** Makes a material the player's default for a sub-category of buildings. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void SetDefaultMatDescForBuildableCategory(
		APlayerController* playerController, TSubclassOf<UKRCategory> category, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc );

	/** Returns the player's default material for a category of materials, or null. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetGlobalDefaultMatDescForMaterialCategory(
		APlayerController* playerController, TSubclassOf<UKRCategory> category );

	/** Makes a material the player's default for its own first sub-category. Does nothing for a material without one. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void SetGlobalDefaultMaterialDescriptor(
		APlayerController* playerController, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc, bool updateHotbarShortcuts );

	/** Makes the player's hotbar shortcuts build in this material. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void UpdateHotbarShortcutsForSpecifiedMaterialDescriptor(
		APlayerController* playerController, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc );

	UFUNCTION( BlueprintPure, Category = "Customization" )
	static void BreakCustomizationColorSlot( const FFactoryCustomizationColorSlot& customData, FLinearColor& primaryColor, FLinearColor& secondaryColor,
		TSubclassOf<UKRFactoryCustomizationDescriptor_PaintFinish>& Finish );
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static FFactoryCustomizationColorSlot MakeCustomizationColorSlot(
		FLinearColor primaryColor, FLinearColor secondaryColor, TSubclassOf<UKRFactoryCustomizationDescriptor_PaintFinish> Finish );

	/** Returns the icon if it is in memory. Never loads it. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static UTexture2D* GetIconForCustomizationDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc );
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static void GetDescriptionForCustomizationDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc, FText& out_description );

	/** Appends the buildings that the customization applies to. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static void GetValidBuildablsForCustomization(
		TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc, TArray<TSubclassOf<AKRBuildable>>& out_buildables );

	/** Replaces the array with the members of the collection. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void GetCustomizationsFromCollectionClass(
		TSubclassOf<UKRFactoryCustomizationCollection> collectionClass, TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>>& out_customizaitons );

	/** Gives the paint of a swatch; for the custom swatch, that of the first player. Leaves the output alone if there is none. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void GetSlotDataForSwatchDesc(
		TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatchDesc, AActor* worldContext, FFactoryCustomizationColorSlot& out_SlotData );

	UFUNCTION( BlueprintPure, Category = "Customization" )
	static bool GetIsCategoryDefaultForMaterialDesc( TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc );

	/** Sorts by the ascending menu priority of the customizations. An entry without one has the priority 0; equal ones end up in no particular order. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	static void SortCustomizationRecipes( UPARAM( ref ) TArray<TSubclassOf<UKRCustomizationRecipe>>& recipes );

	/** Returns the item that stands for a class of recipe producers in menus, or null. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static TSubclassOf<UKRItemDescriptor> GetRecipeProducerItemDescriptor( TSubclassOf<UObject> recipeProducer, UObject* worldContext );

	// --- What menus list, in KRBlueprintFunctionLibrary_Categories.cpp. No output array is cleared first, and a null category matches what has none ---

	/** Appends every loaded item class that is not abstract, and sorts the whole array by name. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void Cheat_GetAllDescriptors( TArray<TSubclassOf<UKRItemDescriptor>>& out_descriptors );
	/** Returns false for heat, buildings, decor and vehicles. Fluids count as able. */
	UFUNCTION( BlueprintPure, Category = "Menu" )
	static bool CanBeOnConveyor( TSubclassOf<UKRItemDescriptor> inClass );
	/** Adds what the available recipes use and make, as far as it can be on a conveyor, and sorts the whole array by name. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetAllDescriptorsSorted( UObject* worldContext, TArray<TSubclassOf<UKRItemDescriptor>>& out_descriptors );
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static TArray<TSubclassOf<UKRItemDescriptor>> GetAllItemsInCategory( UObject* worldContext, TSubclassOf<UKRItemCategory> itemCategory );
	/** Adds the items that any schematic gives or has a recipe for, as far as players can pick them up. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetAllPickupableItemDescriptors( UObject* WorldContextObject, TArray<TSubclassOf<UKRItemDescriptor>>& out_itemDescriptors );

	/** These two insert recipes by the menu priority of their first product. Customization recipes follow all others. */
	static void GetAvailableRecipesInCategory( UObject* worldContext, TSubclassOf<UKRCategory> category, TArray<TSubclassOf<UKRRecipe>>& out_recipes );
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetAvailableRecipesInSubCategory(
		UObject* worldContext, TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory, TArray<TSubclassOf<UKRRecipe>>& out_recipes );
	/** Adds the recipes of the sub-category that build in the material or do not come in materials; all of them for a null material. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetAvailableRecipesForMaterialDescriptorInSubCategory( APlayerController* playerController, TSubclassOf<UKRCategory> category,
		TSubclassOf<UKRCategory> subCategory, TSubclassOf<UKRFactoryCustomizationDescriptor_Material> materialDesc,
		TArray<TSubclassOf<UKRRecipe>>& out_recipes );
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetAvailableRecipesWithDefaultMaterialInSubCategory( APlayerController* playerController, TSubclassOf<UKRCategory> category,
		TSubclassOf<UKRCategory> subCategory, TArray<TSubclassOf<UKRRecipe>>& out_recipes );
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static TSubclassOf<UKRFactoryCustomizationDescriptor_Material> GetDefaultMatDescForBuildableCategory(
		APlayerController* playerController, TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory );
	/** Adds the available material recipes that can restyle a building of the sub-category. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetValidMaterialRecipesSubCategory( UObject* worldContext, TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> subCategory,
		TArray<TSubclassOf<UKRCustomizationRecipe>>& out_matRecipes );
	UFUNCTION( BlueprintPure, Category = "Menu" )
	static void GetMaterialCustomizationBuildableMap(
		TSubclassOf<UKRFactoryCustomizationDescriptor> materialCustomization, TMap<TSubclassOf<AKRBuildable>, TSubclassOf<UKRRecipe>>& out_buildableMap );

	/** Returns the sub-categories that derive from the output class, sorted by name. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static TArray<TSubclassOf<UKRCategory>> GetAvailableSubCategoriesForCategory(
		UObject* worldContext, TSubclassOf<UKRCategory> category, TSubclassOf<UKRCategory> outputSubCategoryClass );
	/** Returns the categories that derive from the output class, in the order of their first appearance. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static TArray<TSubclassOf<UKRCategory>> GetAllCategoriesFromRecipes(
		const TArray<TSubclassOf<UKRRecipe>>& recipes, TSubclassOf<UKRCategory> outputCategoryClass );
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static TArray<TSubclassOf<UKRItemCategory>> GetCategoriesWithAffordableRecipes( AKRCharacterPlayer* playerPawn, TSubclassOf<UObject> forProducer );
	/** Adds the sub-categories of the available shop entries in the category. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetSubCategoriesForSchematicCategory(
		UObject* worldContext, TSubclassOf<UKRSchematicCategory> category, TArray<TSubclassOf<UKRSchematicCategory>>& out_subCategories );
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetVisibleSubCategoriesForSchematicCategory( UObject* worldContext, TSubclassOf<UKRSchematicCategory> category, ESchematicType schematicType,
		TArray<TSubclassOf<UKRSchematicCategory>>& out_subCategories );

	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static TSubclassOf<UKRQuickSwitchGroup> GetQuickSwitchGroupFromRecipe( TSubclassOf<UKRRecipe> recipe );
	/** Appends the candidates that are in the recipe's group or, if it has none, in no group either. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void GetMatchingQuickSwitchGroupRecipes(
		TSubclassOf<UKRRecipe> recipe, const TArray<TSubclassOf<UKRRecipe>>& recipesToMatchAgainst, TArray<TSubclassOf<UKRRecipe>>& out_recipes );

	/** Returns whether the interface is set up for a game controller, which it never is on this platform. */
	UFUNCTION( BlueprintPure, Category = "Menu" )
	static bool ShouldShowControllerUI() { return false; }

	// --- Widget trees, in KRBlueprintFunctionLibrary_Widgets.cpp. No output array is cleared first, and a null widget or class finds nothing ---

	/** Appends the widgets of a class, as far as they are in the same user widget as the context: level by level, from the topmost panel downward. */
	UFUNCTION( BlueprintCallable, Category = "Widget" )
	static void GetAllWidgetsOfClassInHierarchy( UWidget* hierarchyContext, TSubclassOf<UWidget> widgetClass, TArray<UWidget*>& foundWidgets );
	/** These go through the widget, its panels and the user widgets inside it, parents first. */
	UFUNCTION( BlueprintCallable, Category = "Widget" )
	static void GetAllChildWidgetsOfClass( UWidget* rootWidget, TSubclassOf<UWidget> widgetClass, TArray<UWidget*>& foundWidgets );
	UFUNCTION( BlueprintCallable, Category = "Widget" )
	static void GetAllChildWidgetsOfAnyClass( UWidget* rootWidget, const TArray<TSubclassOf<UWidget>>& widgetClasses, TArray<UWidget*>& foundWidgets );
	/** Without bUseIsReallyVisible, the visibility of the widgets around does not count. */
	UFUNCTION( BlueprintCallable, Category = "Widget" )
	static void GetVisibleChildWidgetsOfClass(
		UWidget* rootWidget, TSubclassOf<UWidget> widgetClass, bool bUseIsReallyVisible, TArray<UWidget*>& foundWidgets );
	UFUNCTION( BlueprintCallable, Category = "Widget" )
	static UWidget* GetFirstChildWidgetOfClass( UWidget* rootWidget, TSubclassOf<UWidget> widgetClass );
	/** Returns the nearest panel or user widget of the class around the widget, or null. */
	UFUNCTION( BlueprintCallable, Category = "Widget" )
	static UWidget* GetFirstParentWidgetOfClass( UWidget* childWidget, TSubclassOf<UWidget> widgetClass );
	/** Returns whether the widget and everything around it is constructed and visible. */
	UFUNCTION( BlueprintPure, Category = "Widget" )
	static bool IsReallyVisible( const UWidget* Widget );
	UFUNCTION( BlueprintPure, Category = "Widget" )
	static bool HasAnyVisibleChildren( const UPanelWidget* Parent );
	/** These two return a neighbour in the widget's panel, or null. */
	UFUNCTION( BlueprintPure, Category = "Widget" )
	static UWidget* GetPreviousChild( const UWidget* widget );
	UFUNCTION( BlueprintPure, Category = "Widget" )
	static UWidget* GetNextChild( const UWidget* widget );
	/** These two also give user widgets back to the HUD's widget pool. */
	UFUNCTION( BlueprintCallable, Category = "Widget" )
	static void RemoveAndReleaseAllChildsFromPanel( AKRHUD* hud, UPanelWidget* panelWidget );
	UFUNCTION( BlueprintCallable, Category = "Widget" )
	static void RemoveAndReleaseChildFromPanel( AKRHUD* hud, UPanelWidget* panelWidget, int32 index );

	// --- Popups, in KRBlueprintFunctionLibrary_Widgets.cpp. They go to the base UI of the controller's HUD, and do nothing if there is none ---

	UFUNCTION( BlueprintCallable, Category = "Popup" )
	static void AddPopup( APlayerController* controller, FText Title, FText Body, const FPopupConfirmClicked& ConfirmClickDelegate, EPopupId PopupID,
		TSubclassOf<UUserWidget> popupClass, UObject* popupInstigator );
	/** With restoreFocusOnClose, the widget that now has the focus gets it back when a button of the popup is clicked. */
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	static void AddPopupWithCloseDelegate( APlayerController* controller, FText Title, FText Body, const FPopupClosed& CloseDelegate, EPopupId PopupID,
		TSubclassOf<UUserWidget> popupClass, UObject* popupInstigator, bool restoreFocusOnClose );
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	static void AddPopupWithContent( APlayerController* controller, FText Title, FText Body, const FPopupClosed& CloseDelegate, UKRPopupWidgetContent* Content,
		EPopupId PopupID, UObject* popupInstigator, bool restoreFocusOnClose );
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	static void ClosePopup( APlayerController* controller );
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	static void ClearPopupQueueOfClass( APlayerController* controller, TSubclassOf<UUserWidget> widgetClass );
	UFUNCTION( BlueprintCallable, Category = "Popup" )
	static void ClearPopupQueueOfContentClass( APlayerController* controller, TSubclassOf<UUserWidget> contentClass );

	// --- Focus, in KRBlueprintFunctionLibrary_Focus.cpp ---

	/** Returns the widget that gets the focus when a user moves to this one: itself, the one that it names, or the first inside it that can have it. */
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static UWidget* FindWidgetToFocus( UWidget* Widget, EKRFocusReason FocusReason );
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static FGeometry GetFocusedWidgetGeometry();
	/** These return the innermost user widget around the focus that fits, or null. */
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static UUserWidget* GetFocusedUserWidget();
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static UUserWidget* GetFirstFocusedUserWidgetOfClass( TSubclassOf<UUserWidget> widgetClass );
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static UUserWidget* GetFirstFocusedUserWidgetOfAnyClass( const TArray<TSubclassOf<UUserWidget>>& widgetClasses );
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static UUserWidget* GetFirstFocusedUserWidgetOfInterface( TSubclassOf<UInterface> widgetInterface );
	/** Returns the gap between two rectangles on each axis; 0 where they overlap. */
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static FVector2D GetShortestDistance( const FGeometry& fromGeometry, const FGeometry& toGeometry );
	/** Returns the distance between the far edges of two rectangles on each axis. */
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static FVector2D GetLongestDistance( const FGeometry& fromGeometry, const FGeometry& toGeometry );
	/** Returns the widget with the smallest gap to the geometry and, among equal ones, the nearest centre. */
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static UWidget* FindClosestWidget( const FGeometry& geometry, const TArray<UWidget*>& widgets, bool bOnlyVisible, bool bOnlyFocusable );
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static UWidget* FindClosestChild( const FGeometry& geometry, const UPanelWidget* parentWidget );
	/** Returns the widget at the far end of the column that is nearest to the geometry. */
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static UWidget* FindOppositeWidgetY( const FGeometry& geometry, const TArray<UWidget*>& widgets, bool bOnlyVisible, bool bOnlyFocusable );
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static bool IsNavigationEvent( const FFocusEvent& inEvent ) { return inEvent.GetCause() == EFocusCause::Navigation; }
	UFUNCTION( BlueprintPure, Category = "Focus" )
	static bool IsWidgetUnderCursor( const ULocalPlayer* localPlayer, const UUserWidget* widget );

	// --- Keys, in KRBlueprintFunctionLibrary_Focus.cpp ---

	/** These two pass on a key event as if the user had pressed or released the key. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void SimulateKeyDownEvent( const FKeyEvent& keyEvent );
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void SimulateKeyUpEvent( const FKeyEvent& keyEvent );
	/** Returns whether the key is held in the window of the context's game. */
	UFUNCTION( BlueprintPure, Category = "Input", meta = ( WorldContext = "WorldContextObject" ) )
	static bool GetKeyState( const UObject* WorldContextObject, FKey Key );
	/** Tells the hint bars to ask for the key hints again. */
	UFUNCTION( BlueprintCallable, Category = "Input", meta = ( WorldContext = "WorldContextObject" ) )
	static void NotifyKeyHintsChanged( const UObject* WorldContextObject );

	// --- Waits for scripts, in KRBlueprintFunctionLibrary_Waits.cpp ---
	// A wait resumes its script in a later update of the world, never inside the call. While it is pending, the same script node starts no second one.

	/** Waits until the game state has all its subsystems. Ends without resuming if the game state goes. */
	UFUNCTION( BlueprintCallable, Category = "Wait", meta = ( Latent, LatentInfo = "LatentInfo", WorldContext = "WorldContextObject" ) )
	static void WaitForValidSubsystems( const UObject* WorldContextObject, FLatentActionInfo LatentInfo );

	/** Waits until the controller has its player state. Ends without resuming if the controller goes. */
	UFUNCTION( BlueprintCallable, Category = "Wait", meta = ( Latent, LatentInfo = "LatentInfo", WorldContext = "WorldContextObject" ) )
	static void WaitForPlayerState(
		const UObject* WorldContextObject, AKRPlayerController* PlayerController, FLatentActionInfo LatentInfo, AKRPlayerState*& out_playerState );

	/** Wait for the HUD of the first player, and for its game UI. They end without resuming if that player is missing or not local. */
	UFUNCTION( BlueprintCallable, Category = "Wait", meta = ( Latent, LatentInfo = "LatentInfo", WorldContext = "WorldContextObject" ) )
	static void WaitForKRHud( const UObject* WorldContextObject, FLatentActionInfo LatentInfo, AKRHUD*& out_HUD );
	UFUNCTION( BlueprintCallable, Category = "Wait", meta = ( Latent, LatentInfo = "LatentInfo", WorldContext = "WorldContextObject" ) )
	static void WaitForGameUI( const UObject* WorldContextObject, FLatentActionInfo LatentInfo, UKRGameUI*& out_GameUI );

	/** Waits until the predicate is true, and ends without resuming if its object goes. Despite its name, ExecuteOnDedicatedServer suppresses the wait there. */
	UFUNCTION( BlueprintCallable, Category = "Wait", meta = ( Latent, LatentInfo = "LatentInfo", WorldContext = "WorldContextObject" ) )
	static void WaitForCondition(
		const UObject* WorldContextObject, FLatentActionInfo LatentInfo, const FLatentActionPredicate& Predicate, bool ExecuteOnDedicatedServer );

	/** Scrolls to the end two frames from now, when the layout has taken new children into account. */
	UFUNCTION( BlueprintCallable, Category = "Wait" )
	static void ScrollToEndAfterTwoTicks( UScrollBox* scrollBox );

	// --- Structures for scripts, in KRBlueprintFunctionLibrary_Structs.cpp ---

	/** Packs a value of any structure. It can only be called by reflection, like BreakDynamicStruct. */
	UFUNCTION( BlueprintPure, CustomThunk, Category = "Dynamic Struct", meta=(CustomStructureParam="structureValue") )
	static FKRDynamicStruct MakeDynamicStruct( const int32& structureValue );
	DECLARE_FUNCTION( execMakeDynamicStruct );
	/** Copies out the value, or the part of it that its base structure has. Returns false if it holds a value of another structure, or none. */
	UFUNCTION( BlueprintPure, CustomThunk, Category = "Dynamic Struct", meta=(CustomStructureParam="out_structureValue") )
	static bool BreakDynamicStruct( const FKRDynamicStruct& inDynamicStruct, int32& out_structureValue );
	DECLARE_FUNCTION( execBreakDynamicStruct );

	/** These return a new object that holds the structure, for lists that can only show objects. */
	UFUNCTION( BlueprintPure, Category = "Save" )
	static UObject* Conv_SaveHeaderToObject( const FSaveHeader& inSaveHeader );
	UFUNCTION( BlueprintPure, Category = "Save" )
	static UObject* Conv_SessionSaveStructToObject( const FSessionSaveStruct& inSessionSaveStruct );

	// --- The components of a class, without spawning it, in KRBlueprintFunctionLibrary_PrimitiveData.cpp ---

	/**
	 * Appends the component templates of a kind that an actor class has: the native ones, then those of content from the most derived class upward.
	 * The map gets the parent of every native scene component, and of every content component that is attached to a native or inherited one.
	 */
	UFUNCTION( BlueprintCallable, Category = "Components" )
	static void GetAllComponentsInClass( TSubclassOf<AActor> inClass, TSubclassOf<UActorComponent> inActorComponentClass,
		TArray<UActorComponent*>& out_components, TMap<USceneComponent*, FKRComponentParentAttachmentInfo>& out_parentComponentMap );
	UFUNCTION( BlueprintCallable, Category = "Components" )
	static void GetAllMeshComponentsInClass( TSubclassOf<AActor> inClass, TArray<UMeshComponent*>& out_components );

	// --- Maps, in KRBlueprintFunctionLibrary_Maps.cpp, and the language ---

	/** Finds the world asset of a map by its short or its full name. If there is none, logs an error and returns false. */
	static bool TryConvertShortMapNameToTopLevelAssetPath( const FString& mapName, FTopLevelAssetPath& out_path );

	/** Switches to a culture such as "en-US". The name is stored in the configuration even if there is no such culture. */
	UFUNCTION( BlueprintCallable, Category = "Localization" )
	static void ChangeLanguage( FString target );
	UFUNCTION( BlueprintPure, Category = "Localization" )
	static FString GetLanguage();

	// --- Objects, levels and the build, in KRBlueprintFunctionLibrary_World.cpp ---

	UFUNCTION( BlueprintPure, Category = "Utilities" )
	static bool HasActorBegunPlay( AActor* InActor );
	/** Returns the nearest outer that is an actor, which is never the object itself. */
	UFUNCTION( BlueprintPure, Category = "Utilities" )
	static AActor* GetOuterActor( UObject* obj );
	UFUNCTION( BlueprintCallable, Category = "Utilities" )
	static void UpdateUseState( UPARAM( ref ) FUseState& state, TSubclassOf<UKRUseState> newState ) { state.SetUseState( newState ); }
	/** Returns the tag of a component on which a fall does no harm. */
	UFUNCTION( BlueprintPure, Category = "Utilities" )
	static FName GetComponentFlagSoftLanding() { return TEXT( "SoftLanding" ); }
	/** These two return whether the level is the persistent one, or a streaming level that is never unloaded. */
	UFUNCTION( BlueprintPure, Category = "Utilities" )
	static bool IsInAlwaysLoadedLevel( AActor* actor );
	static bool IsAlwaysLoadedLevel( const ULevel* level );
	UFUNCTION( BlueprintPure, Category = "Utilities" )
	static FString GetVersionString();
	/** Returns whether this is a public build, despite its name. */
	UFUNCTION( BlueprintPure, Category = "Utilities" )
	static bool IsAlphaBuild();

	// --- What is near, in KRBlueprintFunctionLibrary_World.cpp ---

	/**
	 * Returns whether enough buildings that count towards a base stand within the distance; a large building reaches further. A distance of 0 or less
	 * selects that of the buildable subsystem, which also says how many are enough.
	 */
	UFUNCTION( BlueprintPure, Category = "World" )
	static bool IsLocationNearABase( const UObject* worldContext, FVector inLocation, float closeDistance );
	/** Does the same with the buildings of an overlap query that the caller has made, and logs nothing. */
	static bool IsLocationNearABaseFromResult( const UObject* worldContext, FVector inLocation, float closeDistance, const TArray<FOverlapResult>& overlaps );
	/** Appends, once each, the actors of the class whose collision overlaps the sphere. */
	UFUNCTION( BlueprintCallable, Category = "World" )
	static void GetActorsInRadius( UObject* WorldContextObject, FVector inLocation, float inRadius, TSubclassOf<AActor> inActorClass, TArray<AActor*>& result );
	/** Returns the squared distance to the nearest player's eyes; without a player, the square of the largest world coordinate. */
	UFUNCTION( BlueprintPure, Category = "World" )
	static float FindClosestPlayerSq( AActor* source );
	UFUNCTION( BlueprintPure, Category = "World" )
	static bool VolumeEncompassesPoint( AVolume* volume, const FVector& inPoint, float& outDistanceToPoint, float sphereRadius = 0.f );
	/** Returns whether two segments cross when seen from above. */
	UFUNCTION( BlueprintCallable, Category = "World" )
	static bool SegmentIntersection( const FVector& SegmentBeginA, const FVector& SegmentEndA, const FVector& SegmentBeginB, const FVector& SegmentEndB );
	/** Returns the controllers of all players on the server, and only its own on a client. */
	UFUNCTION( BlueprintPure, Category = "World" )
	static TArray<AKRPlayerController*> GetAllPlayerControllersInSession( const UObject* worldContextObject );

	// --- Effects and the settings of components, in KRBlueprintFunctionLibrary_World.cpp ---

	/** Spawns an effect of either particle system, which destroys itself when it is done. Always returns null. */
	UFUNCTION( BlueprintCallable, Category = "Components" )
	static UFXSystemAsset* SpawnParticleSystemAtLocationFromFXSystem(
		UObject* WorldContext, UFXSystemAsset* Asset, FVector Location, FRotator Rotation, FVector Scale );
	/** These return a value of the custom primitive data, as it is now or as the content has set it; -1 if there is no such value. */
	UFUNCTION( BlueprintPure, Category = "Components" )
	static float GetPrimitiveDataFromIndex( int32 Index, UPrimitiveComponent* Component );
	UFUNCTION( BlueprintPure, Category = "Components" )
	static float GetPrimitiveDefaultDataFromIndex( int32 Index, UPrimitiveComponent* Component );
	/** Sets how far the light's distance field shadows are traced. */
	UFUNCTION( BlueprintCallable, Category = "Components" )
	static void SetTraceDistance( UDirectionalLightComponent* DirectionalLight, float Value );
	/** Makes a water surface count for navigation, although pawns do not collide with it. */
	UFUNCTION( BlueprintCallable, Category = "Components" )
	static void SetWaterCollisionSettings( UStaticMeshComponent* Target );
	/** Sets the distance without refreshing the render state. */
	UFUNCTION( BlueprintCallable, Category = "Components" )
	static void ED_SetMinDrawDistance( UStaticMeshComponent* Comp, float Distance );

	// --- Numbers, colours and texts, in KRBlueprintFunctionLibrary_Values.cpp ---

	UFUNCTION( BlueprintPure, Category = "Values" )
	static float LogX( float base, float value );
	/** Rounds to steps of 1 / (10 * digits), so that two digits give steps of 0.05. With 0 digits or fewer, rounds to a whole number. */
	UFUNCTION( BlueprintPure, Category = "Values" )
	static float RoundFloatWithPrecision( float value, int32 MaximumFractionalDigits );
	/** Returns RRGGBBAA, with the colour encoded as sRGB. */
	UFUNCTION( BlueprintPure, Category = "Values" )
	static FString LinearColorToHex( FLinearColor inColor );
	/** Divides each byte by 255. It does not decode sRGB, so it is not the inverse of LinearColorToHex. */
	UFUNCTION( BlueprintCallable, Category = "Values" )
	static FLinearColor HexToLinearColor( const FString& inHex );
	/** Evaluates arithmetic such as "60 / (2 + 3)". On an error, returns false and leaves the result alone. */
	UFUNCTION( BlueprintCallable, Category = "Values" )
	static bool EvaluateMathExpression( const FString& expression, FText& out_Result );
	/** Returns hours, minutes and seconds as in "01:02:03". The seconds are clamped to the range of an int32, and count as 0 if they are not a number. */
	UFUNCTION( BlueprintPure, Category = "Values" )
	static FString SecondsToTimeString( float inSeconds );
	UFUNCTION( BlueprintPure, Category = "Values" )
	static FString Conv_IntToString( int64 InInt );
	/** Sorts without regard to the case of ASCII letters. Digits compare as characters, so "10" comes before "2". */
	UFUNCTION( BlueprintCallable, Category = "Values" )
	static void SortStrings( UPARAM( ref ) TArray<FString>& strings, bool sortAscending );
	/** Shortens a text that is wider than so many pixels, so that it fits together with the suffix. A process without a user interface cuts nothing. */
	UFUNCTION( BlueprintPure, Category = "Values" )
	static FText CutTextByPixelOffset( const FText& text, const FSlateFontInfo& inFontInfo, int32 horizontalOffset, const FString& suffix );
	UFUNCTION( BlueprintCallable, Category = "Values" )
	static void CopyTextToClipboard( FText textToCopy );
	UFUNCTION( BlueprintCallable, Category = "Values" )
	static FText CopyTextFromClipboard();
	UFUNCTION( BlueprintPure, Category = "Values" )
	static FString BuildSourceString( const FText& inText ) { return inText.BuildSourceString(); }

	UFUNCTION( BlueprintPure, Category = "Values" )
	static bool EqualEqual_FrameTimeFrameTime( FFrameTime frameTimeA, FFrameTime frameTimeB ) { return frameTimeA == frameTimeB; }
	UFUNCTION( BlueprintPure, Category = "Values" )
	static bool NotEqual_FrameTimeFrameTime( FFrameTime frameTimeA, FFrameTime frameTimeB ) { return frameTimeA != frameTimeB; }
	UFUNCTION( BlueprintPure, Category = "Values" )
	static FFrameTime Conv_IntToFrameTime( int32 frameCount ) { return FFrameTime( frameCount ); }
	UFUNCTION( BlueprintPure, Category = "Values" )
	static int32 Conv_FrameTimeToInt( FFrameTime frameTime ) { return frameTime.FrameNumber.Value; }
	/** Compares the IDs. A marker without an ID equals nothing. */
	UFUNCTION( BlueprintPure, Category = "Values" )
	static bool EqualEqual_FMapMarkerFMapMarker( const FMapMarker& mapMarkerA, const FMapMarker& mapMarkerB ) { return mapMarkerA == mapMarkerB; }
	UFUNCTION( BlueprintPure, Category = "Values" )
	static int32 GetMapMarkerID( const FMapMarker& mapMarker, bool& out_hasValidID );

	// --- For the editor's scripts, in KRBlueprintFunctionLibrary_Values.cpp. In the game they do nothing, and return false, zero or an empty value ---

	UFUNCTION( BlueprintPure, Category = "Editor" )
	static bool IsEditorWorld( UObject* worldContext ) { return false; }
	UFUNCTION( BlueprintPure, Category = "Editor" )
	static bool IsGameWorld( UObject* worldContext ) { return false; }
	UFUNCTION( BlueprintPure, Category = "Editor" )
	static bool GetGIsEditor() { return false; }
	UFUNCTION( BlueprintPure, Category = "Editor" )
	static int64 GetFrameNumber() { return 0; }
	UFUNCTION( BlueprintPure, Category = "Editor" )
	static FVector GetEditorCameraLocation() { return FVector::ZeroVector; }
	UFUNCTION( BlueprintCallable, Category = "Editor" )
	static FString GetActorGridStringRuntTime( AActor* InActor ) { return FString(); }
	UFUNCTION( BlueprintCallable, Category = "Editor" )
	static void ForceReRunConstructionScript( AActor* Actor ) {}
	UFUNCTION( BlueprintCallable, Category = "Editor" )
	static void QVT_SetAnimationAsset( USkeletalMeshComponent* Comp, UAnimationAsset* AnimationAsset ) {}
	UFUNCTION( BlueprintCallable, Category = "Editor" )
	static void SetMetadataTag( UObject* object, FName tag, const FString& value ) {}
	UFUNCTION( BlueprintCallable, Category = "Editor" )
	static FString GetMetadataTag( UObject* object, FName tag ) { return FString(); }
	UFUNCTION( BlueprintPure, Category = "Editor" )
	static bool FileLoadString( FString AbsoluteFilePath, FString& String );
};
