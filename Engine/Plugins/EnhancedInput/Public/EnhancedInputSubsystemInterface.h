#pragma once

#include "InputActionValue.h"
#include "InputCoreTypes.h"
#include "UObject/WeakObjectPtr.h"

class UEnhancedInputUserSettings;
class UEnhancedPlayerInput;
class UInputAction;
class UInputMappingContext;
struct FActiveKeyMapping;
struct FEnhancedActionKeyMapping;

/** How a change of the mappings takes effect. */
struct FModifyContextOptions
{
	/** A mapping that the change adds ignores a button that is held at the time of the change, until it is released. */
	bool bIgnoreAllPressedKeysUntilRelease = true;
	/** Rebuilds the mappings at once, and not at the start of the next frame. */
	bool bForceImmediately = false;
	/** Registers an added context with the user settings. */
	bool bNotifyUserSettings = false;
};

enum class EInputMappingRebuildType : uint8
{
	None,
	/** Mappings that stay keep their state. */
	Rebuild,
	/** The state of all mappings is reset. */
	RebuildWithFlush
};

/**
 * Manages the mapping contexts of a player, and builds the player input's key mappings from them and from the player's own keys.
 *
 * A mapping takes its key from the contexts of lower priority, and a chord takes only the same chord. Contexts of equal priority share their keys.
 * The contexts belong to the player input, so a new controller starts without any; the player's own keys stay.
 */
class ENHANCEDINPUT_API IEnhancedInputSubsystemInterface
{
public:
	virtual ~IEnhancedInputSubsystemInterface() = default;

	/** Returns null while the player has no controller with enhanced input. */
	virtual UEnhancedPlayerInput* GetPlayerInput() const = 0;
	virtual UEnhancedInputUserSettings* GetUserSettings() const = 0;

	/** Adds a context, or gives it a new priority. */
	void AddMappingContext(const UInputMappingContext* MappingContext, int32 Priority, const FModifyContextOptions& Options = FModifyContextOptions());
	void RemoveMappingContext(const UInputMappingContext* MappingContext, const FModifyContextOptions& Options = FModifyContextOptions());
	bool HasMappingContext(const UInputMappingContext* MappingContext) const;
	bool HasMappingContext(const UInputMappingContext* MappingContext, int32& OutFoundPriority) const;
	void RequestRebuildControlMappings(
		const FModifyContextOptions& Options = FModifyContextOptions(), EInputMappingRebuildType RebuildType = EInputMappingRebuildType::Rebuild);

	/** Returns the keys that act on the action at present, by the priority of their mappings. */
	TArray<FKey> QueryKeysMappedToAction(const UInputAction* Action) const;

	/** Replaces the key of the keyboard and mouse mappings with this name. A key that is not valid leaves them without one. */
	void AddPlayerMappedKey(const FName MappingName, const FKey NewKey, const FModifyContextOptions& Options = FModifyContextOptions());
	void RemoveAllPlayerMappedKeys(const FModifyContextOptions& Options = FModifyContextOptions());

	/** Replaces the modifier chords of the keyboard and mouse mappings with this name. It takes effect at the next rebuild, like the removal. */
	void QVT_AddPlayerMappedChordedActions(const FName MappingName, const TArray<TWeakObjectPtr<const UInputAction>>& ChordedActions);
	void QVT_RemoveAllPlayerMappedChordedActions() { PlayerMappedChordedActions.Reset(); }

	/** Gives an action a value for the next frame, as if a key had it. */
	void InjectInputForAction(const UInputAction* Action, FInputActionValue RawValue);
	/** Gives an action a value in each frame until the injection is stopped. */
	void StartContinuousInputInjectionForAction(const UInputAction* Action, FInputActionValue RawValue);
	void StopContinuousInputInjectionForAction(const UInputAction* Action);

	/** The actions of the modifier keys. A player's chord replaces the default chords on these actions, and leaves other chords in place. */
	TArray<TWeakObjectPtr<const UInputAction>> QVT_ChordModifierActions;

protected:
	/** Called when the mappings have been rebuilt. */
	virtual void ControlMappingsRebuiltThisFrame() {}

private:
	friend class UEnhancedPlayerInput;

	/** Builds the player input's mappings, if that has been requested. */
	void RebuildControlMappings();
	/** Returns the mapping with the key and the chord that the player has chosen for it. */
	FActiveKeyMapping MakeActiveMapping(const FEnhancedActionKeyMapping& Default) const;

	TMap<FName, TArray<TWeakObjectPtr<const UInputAction>>> PlayerMappedChordedActions;
};
