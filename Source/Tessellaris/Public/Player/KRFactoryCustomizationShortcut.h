/*
 * Binds a customization recipe to a hotbar slot. The recipe is set on the server, saved and
 * replicated, and its arrival on a client is passed on to the hotbar. The unlockable base adds the
 * reaction to the recipe being unlocked.
 */
#pragma once

#include "Player/KRClassShortcut.h"
#include "KRFactoryCustomizationShortcut.generated.h"

class UKRCustomizationRecipe;

/** A hotbar shortcut that selects a customization for the build gun's paint state. */
UCLASS()
class TESSELLARIS_API UKRFactoryCustomizationShortcut : public UKRUnlockableShortcut
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Execute_Implementation( AKRPlayerController* playerController ) override;
	bool IsValidShortcut_Implementation( AKRPlayerController* playerController ) const override;
	/* Polled in every frame while the hotbar is active, because changes are found by comparing
	   with the last result, so it must stay cheap. */
	bool IsActive_Implementation( AKRPlayerController* playerController ) const override;
	UTexture2D* GetDisplayImage_Implementation() const override;

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	TSubclassOf<UKRCustomizationRecipe> GetCustomizationRecipe() const { return mCustomizationRecipeToActivate; }
	/** Changes what the shortcut binds. Server only. */
	void SetCustomizationRecipe( TSubclassOf<UKRCustomizationRecipe> customization, bool silent );

protected:
	UClass* GetBoundClass() const override;
	const TCHAR* GetKindName() const override { return TEXT( "CustomizationRecipe" ); }

private:
	UFUNCTION()
	void OnRep_Customization() { NotifyShortcutChanged(); }

	/* Replicates only if GetLifetimeReplicatedProps registers it too. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Customization )
	TSubclassOf<UKRCustomizationRecipe> mCustomizationRecipeToActivate;
};
