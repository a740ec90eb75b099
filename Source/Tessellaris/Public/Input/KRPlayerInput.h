#pragma once

#include "EnhancedPlayerInput.h"
#include "Framework/Application/IInputProcessor.h"
#include "UObject/ScriptInterface.h"
#include "KRPlayerInput.generated.h"

class IKRBlueprintInputPreprocessor;
class UKRPlayerInput;

/** The default mappings of one action in one mapping context. */
USTRUCT()
struct TESSELLARIS_API FKRCachedActionMapping
{
	GENERATED_BODY()

	/** Returns the player-mappable mapping of that name, or else the default mapping. */
	FEnhancedActionKeyMapping FindMappingForActionName( FName mappableName ) const;

	/** The last mapping of the action in the context. */
	UPROPERTY()
	FEnhancedActionKeyMapping DefaultKeyMapping;

	/** Holds no mappings of gamepad keys. */
	UPROPERTY()
	TMap<FName, FEnhancedActionKeyMapping> MappingsByPlayerMappableName;
};

/** The default mappings of one action in all mapping contexts that map it. */
USTRUCT()
struct TESSELLARIS_API FKRCachedActionMappingContextMap
{
	GENERATED_BODY()

	UPROPERTY()
	TMap<TObjectPtr<const UInputMappingContext>, FKRCachedActionMapping> Mappings;
};

/** Shows a player input the key and mouse button events before any widget sees them, and drops gamepad input while mouse and keyboard are forced. */
class UKRPlayerInputPreProcessor : public IInputProcessor
{
public:
	explicit UKRPlayerInputPreProcessor( UKRPlayerInput* owner );

	void Tick( const float deltaTime, FSlateApplication& slateApp, TSharedRef<ICursor> cursor ) override {}
	bool HandleKeyDownEvent( FSlateApplication& slateApp, const FKeyEvent& keyEvent ) override;
	bool HandleKeyUpEvent( FSlateApplication& slateApp, const FKeyEvent& keyEvent ) override;
	bool HandleAnalogInputEvent( FSlateApplication& slateApp, const FAnalogInputEvent& analogEvent ) override;
	bool HandleMouseButtonDownEvent( FSlateApplication& slateApp, const FPointerEvent& mouseEvent ) override;
	bool HandleMouseButtonUpEvent( FSlateApplication& slateApp, const FPointerEvent& mouseEvent ) override;

private:
	TWeakObjectPtr<UKRPlayerInput> mOwner;
};

/**
 * The player input of the game's controllers. It releases keys whose release went to a widget, and answers which keys the actions are bound to.
 *
 * The queries cover all mapping context assets, whether they are bound or not. The first query loads and caches them, so later assets are not seen.
 * Game thread only.
 */
UCLASS( config=Input )
class TESSELLARIS_API UKRPlayerInput : public UEnhancedPlayerInput
{
	GENERATED_BODY()

public:
	/** Returns the controller's player input; null if the controller is null or its player input is of another class. */
	static UKRPlayerInput* Get( const APlayerController* playerController );

	void PostInitProperties() override;
	void BeginDestroy() override;
	/** After the engine's pass, releases each key that is still down although Slate has reported its release. */
	void ProcessInputStack( const TArray<UInputComponent*>& inputComponentStack, const float deltaTime, const bool gamePaused ) override;
	/** Smooths only if the player has turned that on. */
	float SmoothMouse( float mouseDelta, uint8& sampleCount, int32 index ) override;

	// --- Events from Slate ---

	/** These two return whether a blueprint pre-processor or a widget has consumed the event. */
	bool HandleKeyDownEvent( const FKeyEvent& keyEvent );
	bool HandleKeyUpEvent( const FKeyEvent& keyEvent );
	void HandleMouseButtonDownEvent( const FPointerEvent& mouseEvent );
	void HandleMouseButtonUpEvent( const FPointerEvent& mouseEvent );

	/** Adds an object that is asked first about each key event, unless it has been added before. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void AddBlueprintInputPreprocessor( APlayerController* playerController, TScriptInterface<IKRBlueprintInputPreprocessor> preprocessor );
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void RemoveBlueprintInputPreprocessor( APlayerController* playerController, TScriptInterface<IKRBlueprintInputPreprocessor> preprocessor );

	/** Releases the left and the right mouse button. */
	void FlushMouseKeys();
	/** Logs the state of each key. */
	void DumpKeyStates() const;

	// --- Mappings ---

	/** Copies the mappings that are in effect. Leaves out_KeyMappings as it is if the controller has no player input of this class. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	static void GetActionMappings( APlayerController* playerController, TArray<FEnhancedActionKeyMapping>& out_KeyMappings );
	void Native_GetActionMappings( TArray<FEnhancedActionKeyMapping>& out_keyMappings ) const { out_keyMappings = GetEnhancedActionMappings(); }

	/** Returns the action that has a keyboard or mouse mapping with this player-mappable name, or null. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	const UInputAction* FindActionByMappableActionName( FName actionName ) const;

	/**
	 * Finds an action's default mapping in the given context. If that context is null or does not map the action, and searchAllContexts is set, it takes
	 * the first context that has the mappable name, or else the action's first context.
	 */
	bool FindDefaultKeyMappingForInputAction( const UInputAction* inputAction, FName mappableName, const UInputMappingContext* context, bool searchAllContexts,
		FEnhancedActionKeyMapping& out_mapping, const UInputMappingContext** out_context = nullptr ) const;

	/**
	 * Finds the keys of an action. The player's own binding replaces out_modifierKeys; the modifiers of a default chord are appended to it. Returns false,
	 * and changes nothing, if no context maps the action.
	 */
	bool GetCurrentMappingForInputAction(
		const UInputAction* inputAction, FKey& out_key, TArray<FKey>* out_modifierKeys, FName mappableName, const UInputMappingContext* context ) const;
	/** Does the same for the action with this player-mappable name. */
	bool GetCurrentMappingForAction( FName actionName, FKey& out_key, TArray<FKey>& out_modifierKeys ) const;

	/** Adds the player-mappable mappings that are now bound to the key with exactly these modifiers, in this order. The mappings hold their default keys. */
	void FindKeysMappedTo(
		const FKey& key, const TArray<FKey>& modifierKeys, TMap<const UInputMappingContext*, TArray<FEnhancedActionKeyMapping>>& out_mappings ) const;

	/**
	 * Adds the mappings of other actions that are bound to these keys, divided by whether their context also maps the action. Returns whether any mapping
	 * is bound to the keys, also if it is only the action's own.
	 */
	bool GetOverlappingEnhancedKeyMappings( const UInputAction* inputAction, const FKey& key, const TArray<FKey>& modifierKeys,
		TArray<FEnhancedActionKeyMapping>& out_sameContext, TArray<FEnhancedActionKeyMapping>& out_otherContext ) const;
	/** Does the same for the action with this player-mappable name; false if there is none. */
	bool GetOverlappingEnhancedKeyMappings( FName actionName, const FKey& key, const TArray<FKey>& modifierKeys,
		TArray<FEnhancedActionKeyMapping>& out_sameContext, TArray<FEnhancedActionKeyMapping>& out_otherContext ) const;

	/** Lists the contexts that map the action. Returns false, and changes nothing, if there is none. */
	bool FindAllMappedContextsForInputAction( const UInputAction* inputAction, TArray<const UInputMappingContext*>& out_contexts ) const;

private:
	/** Offers a key event to the blueprint pre-processors, until one consumes it. */
	bool AskBlueprintPreprocessors( bool ( *handler )( UObject*, const FKeyEvent& ), const FKeyEvent& keyEvent ) const;
	/** Removes the keys that are not down from mPendingReleasedKeys. */
	void PrunePendingReleasedKeys();
	void SimulateRelease( const FKey& key );

	void TryCacheDefaultKeyMappings() const;
	void GatherKeyMappingsFromInputContext( UInputMappingContext* context ) const;

	/** The cached contexts are in the root set, which keeps all objects of these two maps alive. */
	mutable TMap<const UInputAction*, FKRCachedActionMappingContextMap> mDefaultKeyMappings;
	mutable TMap<FName, const UInputAction*> mInputActionNameLookupMap;

	/** Empty where there is no Slate application. */
	TSharedPtr<UKRPlayerInputPreProcessor> mInputPreProcessor;

	/** The keys whose release Slate has reported in this frame. */
	TArray<FKey> mPendingReleasedKeys;

	UPROPERTY()
	TArray<TObjectPtr<UObject>> mBlueprintPreprocessors;
};
