#pragma once

#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRPlayerHotbar.generated.h"

class AActor;
class AKRPlayerController;
class UKRCustomizationRecipe;
class UKREmote;
class UKRHotbarShortcut;
class UKRPlayerHotbar;
class UKRRecipe;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnHotbarSlotUpdated, UKRPlayerHotbar*, hotbar, int32, index );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnHotbarSlotUnbound, int32, index );
DECLARE_MULTICAST_DELEGATE_OneParam( FOnHotbarShortcutLifetime, UKRHotbarShortcut* );

/** A hotbar as old saves hold it. Loading turns it into a UKRPlayerHotbar. */
USTRUCT()
struct TESSELLARIS_API FHotbar
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TArray<TObjectPtr<UKRHotbarShortcut>> HotbarShortcuts;
};

/**
 * One page of a player's shortcut slots. Its outer is the player state, with which it is saved and replicated.
 *
 * Only the server changes a hotbar. Every client knows the pages, but only the owner knows what their slots hold. A silent change gives the player
 * no feedback.
 */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRPlayerHotbar : public UObject, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	void PostInitProperties() override;
	UWorld* GetWorld() const override;
	bool IsSupportedForNetworking() const override { return true; }
	int32 GetFunctionCallspace( UFunction* Function, FFrame* Stack ) override;
	bool CallRemoteFunction( UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Queries ---

	/** Returns the number of slots, filled or not. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	int32 GetNumShortcuts() const { return mShortcuts.Num(); }
	/** Returns null for an empty slot and for an index out of range. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	UKRHotbarShortcut* GetShortcutAtIndex( int32 index ) const { return mShortcuts.IsValidIndex( index ) ? mShortcuts[ index ].Get() : nullptr; }
	/** Appends the shortcuts of the filled slots, in slot order. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	void GetAllShortcuts( TArray<UKRHotbarShortcut*>& out_shortcuts ) const;
	/** Returns all slots, with null for the empty ones. */
	const TArray<TObjectPtr<UKRHotbarShortcut>>& GetShortcutsInSlots() const { return mShortcuts; }
	/** Returns the player state; null for a class default object or archetype. */
	AActor* GetOwningActor() const;
	/** Returns all slots as one line for the log. */
	FString DescribeShortcuts() const;

	// --- Binding. A value is bound at most once on a hotbar, and binding the value that a slot already holds empties the slot ---

	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetRecipeShortcutAtIndex( int32 index, TSubclassOf<UKRRecipe> recipe, bool silent = false );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetFactoryCustomizationShortcutAtIndex( int32 index, TSubclassOf<UKRCustomizationRecipe> customization, bool silent = false );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetEmoteAtIndex( int32 index, TSubclassOf<UKREmote> emote, bool silent = false );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetBlueprintAtIndex( int32 index, const FString& blueprintName, bool silent = false );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void RemoveShortcutAtIndex( int32 index, bool silent = false );

	/** Returns the slot's shortcut, after replacing it with a new one unless it is of the class. Returns null for a bad index or class. */
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	UKRHotbarShortcut* K2_CreateShortcutAtIndex( int32 index, TSubclassOf<UKRHotbarShortcut> inClass, bool silent = false );

	/** Silently empties all other slots that bind the same thing as this one. */
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void CollapseDuplicateShortcuts( int32 index );

	/** Silently makes one slot, or with -1 all slots, a copy of the other hotbar's. */
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void CopyFromHotbar( UKRPlayerHotbar* otherHotbar, int32 filterIndex = -1 );

	/** Updates the active state of all shortcuts. The local controller calls this in every frame for its active hotbar. */
	void UpdateActiveHotbar( AKRPlayerController* playerController );

	/** Broadcasts mOnHotbarSlotUpdated for the shortcut's slot, if it is on this hotbar. */
	void OnShortcutChanged( UKRHotbarShortcut* shortcut );

	// For these two, the caller keeps the index within the slots.
	void Internal_InitializeShortcutAtIndex( int32 index, UKRHotbarShortcut* shortcut, bool silent );
	void Internal_DestroyShortcutAtIndex( int32 index, bool silent );
	/** Empties the slots that a damaged save has filled with the shortcut of another hotbar or slot. */
	void Internal_RemoveForeignShortcuts();
	/** Fills the slots with copies of the shortcuts of an old save's hotbar. */
	void Internal_LoadFromLegacyData( const FHotbar& legacyHotbar );

	// --- Events ---

	/** Broadcast when a slot was filled, emptied or changed. */
	UPROPERTY( BlueprintAssignable, Category = "Hotbar" )
	FOnHotbarSlotUpdated mOnHotbarSlotUpdated;

	/** Broadcast on the owning client when the server has emptied a slot, unless it did so silently. */
	UPROPERTY( BlueprintAssignable, Category = "Hotbar" )
	FOnHotbarSlotUnbound mOnHotbarSlotUnbound;

	FOnHotbarShortcutLifetime mOnShortcutConstructed;
	FOnHotbarShortcutLifetime mOnShortcutDestroyed;

private:
	UFUNCTION( Client, Unreliable )
	void Client_NotifyShortcutUnbound( int32 shortcutIndex );
	UFUNCTION()
	void OnRep_Shortcuts();

	void ResizeToConfiguredSlots();
	/** Silently empties the slot, and fills it with a copy of the source unless that is null. */
	void ReplaceWithCopy( int32 index, UKRHotbarShortcut* source );
	/** Binds a value of any kind of shortcut, given the kind's class, getter and setter. */
	template<class ShortcutType, class ValueType, class GetterType, class SetterType>
	void BindValue( int32 index, TSubclassOf<ShortcutType> shortcutClass, const ValueType& value, bool silent, GetterType getter, SetterType setter );

	/** One entry for each slot; null for an empty one. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Shortcuts )
	TArray<TObjectPtr<UKRHotbarShortcut>> mShortcuts;

	/** On the owning client, what the slots held at the last notify. */
	TArray<TWeakObjectPtr<UKRHotbarShortcut>> mPreviousShortcuts;
};
