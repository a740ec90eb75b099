#pragma once

#include "Save/KRSaveInterface.h"
#include "UObject/Object.h"
#include "KRHotbarShortcut.generated.h"

class UKRHotbarShortcut;
class UKRPlayerHotbar;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnHotbarShortcutEvent, UKRHotbarShortcut*, shortcut );

/** What one slot of a hotbar holds. Its outer is the hotbar; the server creates it, and it replicates with the player state. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRHotbarShortcut : public UObject, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	// TODO(Player): executing a shortcut, its validity, active state and image, and Client_ResetShortcutJustBound.
	UWorld* GetWorld() const override;
	bool IsSupportedForNetworking() const override { return true; }
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	int32 GetShortcutIndex() const { return mShortcutIndex; }

	/** Returns whether both shortcuts bind the same thing. The base class compares the classes. */
	UFUNCTION( BlueprintNativeEvent, Category = "Shortcut" )
	bool IsSame( UKRHotbarShortcut* other ) const;

	/** Returns a text for logs. */
	UFUNCTION( BlueprintNativeEvent, Category = "Shortcut" )
	FString DescribeShortcut() const;

	/** Marks the shortcut as just bound, which the owning client shows as feedback. */
	void SetShortcutJustBound();
	bool IsShortcutJustBound() const { return mShortcutJustBound; }

	/** Calls InitializeShortcut, unless that has been done. The hotbar calls this when the shortcut enters a slot. */
	void Internal_TryInitializeShortcut();
	/** Calls DestroyShortcut, if the shortcut was initialised. The hotbar calls this when the shortcut leaves its slot. */
	void Internal_ConditionalDestroyShortcut();

	/** Broadcast once after the player has bound the shortcut. */
	UPROPERTY( BlueprintAssignable, Category = "Shortcut" )
	FOnHotbarShortcutEvent mOnShortcutBound;

protected:
	UFUNCTION( BlueprintNativeEvent, Category = "Shortcut" )
	void InitializeShortcut();
	UFUNCTION( BlueprintNativeEvent, Category = "Shortcut" )
	void DestroyShortcut();

	/** Tells the hotbar that the shortcut's value has changed. */
	void NotifyShortcutChanged();
	/** Does the same after a setter, and marks the shortcut as just bound unless the change is silent. */
	void NotifyValueSet( bool silent );

private:
	friend UKRPlayerHotbar;

	UFUNCTION()
	void OnRep_ShortcutBound() { TryFireShortcutBoundDelegate(); }
	void TryFireShortcutBoundDelegate();

	UPROPERTY( SaveGame, Replicated )
	int32 mShortcutIndex = 0;

	UPROPERTY( ReplicatedUsing=OnRep_ShortcutBound )
	bool mShortcutJustBound = false;

	bool mIsShortcutInitialized = false;
};
