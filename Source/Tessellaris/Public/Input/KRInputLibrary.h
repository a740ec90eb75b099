#pragma once

#include "EnhancedActionKeyMapping.h"
#include "GameFramework/PlayerInput.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Settings/KRInputSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRInputLibrary.generated.h"

class APlayerController;
class UKRInputMappingContext;
class UUserWidget;

/** Shows players which keys are bound to which input actions, and rebinds them. An action name is the player-mappable name of a mapping. */
UCLASS()
class TESSELLARIS_API UKRInputLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	// --- Texts ---

	/** Returns the short name of a mouse button or wheel direction, and the display name of any other key. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FText GetAbbreviatedKeyName( const FKey& key );

	/** Returns the keys of an action, as in "Left Ctrl + C"; an empty text if the controller has no UKRPlayerInput. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FText GetInputActionNameAsText( APlayerController* playerController, const FName& inActionName, bool abbreviateKeyNames );

	/** Replaces the action names in braces, as in "Hold {PlayerActions_Use}", with their keys. It stops at a closing brace that has no opening one. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FText FormatStringWithInputActionNames( APlayerController* playerController, const FText& textToFormat, bool abbreviateKeyNames );

	/** Returns the action's first legacy mapping for a gamepad, or for mouse and keyboard; an empty mapping if there is none. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FInputActionKeyMapping GetKeyMappingForAction( APlayerController* playerController, FName inAction, bool getGamepadKey );

	// --- Glyphs and tags. Without an entry in the input settings, these return null, false or a zero margin ---

	UFUNCTION( BlueprintPure, Category = "Input" )
	static UTexture2D* GetTextureFromKey( const FKey& key );
	UFUNCTION( BlueprintPure, Category = "Input" )
	static UTexture2D* GetTextureFromTag( const FGameplayTag& tag );
	UFUNCTION( BlueprintPure, Category = "Input" )
	static bool GetTexturePaddingFromKey( const FKey& key, FMargin& out_Padding );
	/** Returns the padding of the glyph of the gamepad's bottom face button. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FMargin GetReferenceKeyTexturePadding();
	UFUNCTION( BlueprintPure, Category = "Input" )
	static FMargin GetKeyVariantTexturePadding();
	UFUNCTION( BlueprintPure, Category = "Input" )
	static bool GetKeyTextureBinding( const FKey& key, FKRKeyTextureBinding& out_Binding );
	UFUNCTION( BlueprintPure, Category = "Input" )
	static TSoftObjectPtr<UInputAction> FindInputActionByTag( const FGameplayTag& tag );

	/** Removes the widget's bindings from the input component of its owning player. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void ClearBindingsForWidget( UUserWidget* widget );

	// --- Mapping contexts and rebinding ---

	/** Appends the contexts that have a player-mappable mapping, and sorts the whole array by menu priority. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void GetPlayerRebindableMappingContexts( TArray<UKRInputMappingContext*>& out_MappingContexts );

	/** Adds a pair of parent and child for each context whose parent is in memory. */
	static void FindAllChildMappingContexts( TMultiMap<TSoftObjectPtr<UKRInputMappingContext>, TSoftObjectPtr<UKRInputMappingContext>>& out_children );

	/** Returns the action that has a mapping of this name, also if it is a gamepad mapping that is in effect; null if there is none. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static TSoftObjectPtr<UInputAction> FindInputActionByMappingName( APlayerController* playerController, FName mappingName );

	/**
	 * Lists the mappings of other actions that are bound to these keys. A hard conflict shares a context with the action, and a soft one does not. Returns
	 * whether any mapping is bound to the keys, also if it is only the action's own.
	 */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static bool GetOverlappingEnhancedKeyMappings( APlayerController* playerController, const FName& inActionName, const FKey& primaryKey,
		const TArray<FKey>& modifierKeys, TArray<FEnhancedActionKeyMapping>& out_HardConflicts, TArray<FEnhancedActionKeyMapping>& out_SoftConflicts );

	UFUNCTION( BlueprintCallable, Category = "Input" )
	static bool GetCurrentMappingForAction(
		APlayerController* playerController, const FName& inActionName, FKey& out_primaryKey, TArray<FKey>& out_modifierKeys );

	/**
	 * Unbinds the hard conflicts of these keys, and binds the action to them. Each change is saved and announced; in the main menu it does not reach the
	 * running input. An invalid primary key unbinds the action. Nothing changes if the controller's chord context lacks one of the modifiers.
	 */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void RebindEnhancedKeyMapping(
		APlayerController* playerController, const FName& inActionName, const FKey& primaryKey, const TArray<FKey>& modifierKeys );

	/** Restores all default keys, and announces each action that had been rebound. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void ResetAllEnhancedKeyBindings( APlayerController* playerController );
};
