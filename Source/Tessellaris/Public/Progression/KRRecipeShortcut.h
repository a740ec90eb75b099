#pragma once

#include "Player/KRHotbarShortcut.h"
#include "Templates/SubclassOf.h"
#include "KRRecipeShortcut.generated.h"

class UKRRecipe;

/** A hotbar shortcut that selects a recipe for the build gun. */
UCLASS()
class TESSELLARIS_API UKRRecipeShortcut : public UKRHotbarShortcut
{
	GENERATED_BODY()

public:
	// TODO(Player): executing the shortcut, its validity, active state and image.
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool IsSame_Implementation( UKRHotbarShortcut* other ) const override;
	FString DescribeShortcut_Implementation() const override;

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	TSubclassOf<UKRRecipe> GetRecipe() const { return mRecipeToActivate; }
	/** Changes what the shortcut binds. Server only. */
	void SetRecipe( TSubclassOf<UKRRecipe> recipe, bool silent );

private:
	UFUNCTION()
	void OnRep_Recipe() { NotifyShortcutChanged(); }

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Recipe )
	TSubclassOf<UKRRecipe> mRecipeToActivate;
};
