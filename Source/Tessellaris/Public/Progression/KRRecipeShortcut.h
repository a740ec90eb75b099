#pragma once

#include "Player/KRClassShortcut.h"
#include "KRRecipeShortcut.generated.h"

class UKRItemDescriptor;

/** A hotbar shortcut that selects a recipe for the build gun. */
UCLASS()
class TESSELLARIS_API UKRRecipeShortcut : public UKRUnlockableShortcut
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Execute_Implementation( AKRPlayerController* playerController ) override;
	bool IsValidShortcut_Implementation( AKRPlayerController* playerController ) const override;
	/** Returns whether the gun's build state holds any recipe for the same product, whichever state the gun is in. */
	bool IsActive_Implementation( AKRPlayerController* playerController ) const override;
	UTexture2D* GetDisplayImage_Implementation() const override;

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	TSubclassOf<UKRRecipe> GetRecipe() const { return mRecipeToActivate; }
	/** Changes what the shortcut binds. Server only. */
	void SetRecipe( TSubclassOf<UKRRecipe> recipe, bool silent );

protected:
	UClass* GetBoundClass() const override;
	const TCHAR* GetKindName() const override { return TEXT( "Recipe" ); }

private:
	/** Returns the first product of the recipe, or null. */
	TSubclassOf<UKRItemDescriptor> GetProduct() const;
	UFUNCTION()
	void OnRep_Recipe() { NotifyShortcutChanged(); }

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Recipe )
	TSubclassOf<UKRRecipe> mRecipeToActivate;
};
