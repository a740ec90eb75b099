#pragma once

#include "Save/KRSaveInterface.h"
#include "UObject/Object.h"
#include "KRHotbarShortcut.generated.h"

class AKRBuildGun;
class AKRCharacterPlayer;
class AKRPlayerController;
class UKRHotbarShortcut;
class UKRPlayerHotbar;
class UTexture2D;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnHotbarShortcutEvent, UKRHotbarShortcut*, shortcut );

/** What one slot of a hotbar holds. Its outer is the hotbar; the server creates it, and it replicates with the player state. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRHotbarShortcut : public UObject, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UWorld* GetWorld() const override;
	bool IsSupportedForNetworking() const override { return true; }
	int32 GetFunctionCallspace( UFunction* Function, FFrame* Stack ) override;
	bool CallRemoteFunction( UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	int32 GetShortcutIndex() const { return mShortcutIndex; }

	/** Does what the shortcut stands for, on the machine where the player sits. */
	UFUNCTION( BlueprintNativeEvent, Category = "Shortcut" )
	void Execute( AKRPlayerController* playerController );

	/** Returns whether the shortcut can be executed now. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Shortcut" )
	bool IsValidShortcut( AKRPlayerController* playerController ) const;

	/** Returns whether the player is using what the shortcut selects, so that its slot can be highlighted. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Shortcut" )
	bool IsActive( AKRPlayerController* playerController ) const;

	/** Returns the icon of the slot, or null. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Shortcut" )
	UTexture2D* GetDisplayImage() const;

	/** Broadcasts a change of the active state, and lets a new listener hear that the shortcut was just bound. Runs in every frame on the active hotbar. */
	virtual void UpdateActiveShortcut( AKRPlayerController* playerController );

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

	/** Broadcast when the result of IsActive has changed. */
	UPROPERTY( BlueprintAssignable, Category = "Shortcut" )
	FOnHotbarShortcutEvent mOnActiveStatusChanged;

	/** Broadcast once after the player has bound the shortcut, as soon as somebody listens. */
	UPROPERTY( BlueprintAssignable, Category = "Shortcut" )
	FOnHotbarShortcutEvent mOnShortcutBound;

protected:
	UFUNCTION( BlueprintNativeEvent, Category = "Shortcut" )
	void InitializeShortcut();
	UFUNCTION( BlueprintNativeEvent, Category = "Shortcut" )
	void DestroyShortcut();
	/** Called after InitializeShortcut, once this machine has all subsystems of the game state. */
	UFUNCTION()
	virtual void OnClientSubsystemsValid() {}

	/** These two return null unless the controller has a player character that is alive and well. */
	static AKRCharacterPlayer* GetValidPlayerCharacter( const AKRPlayerController* playerController );
	static AKRBuildGun* GetBuildGun( const AKRPlayerController* playerController );

	/** Tells the hotbar that the shortcut's value has changed. */
	void NotifyShortcutChanged();
	/** Does the same after a setter, and marks the shortcut as just bound unless the change is silent. */
	void NotifyValueSet( bool silent );

private:
	friend UKRPlayerHotbar;

	UFUNCTION()
	void OnRep_ShortcutBound() { TryFireShortcutBoundDelegate(); }
	void TryFireShortcutBoundDelegate();
	UFUNCTION( Client, Unreliable )
	void Client_ResetShortcutJustBound();
	/** Calls OnClientSubsystemsValid now or when the subsystems arrive. */
	void TryInitializeWithGameState();
	/** Returns the hotbar, or null for a class default object or archetype. */
	UKRPlayerHotbar* GetOwningHotbar() const;
	AActor* GetOwningActor() const;

	UPROPERTY( SaveGame, Replicated )
	int32 mShortcutIndex = 0;

	UPROPERTY( ReplicatedUsing=OnRep_ShortcutBound )
	bool mShortcutJustBound = false;

	// What the last UpdateActiveShortcut found.
	bool mCachedIsActive = false;
	bool mCachedHasBoundListeners = false;

	bool mIsShortcutInitialized = false;
	bool mHasInitializedWithGameState = false;
};
