#pragma once

#include "Player/KRHotbarShortcut.h"
#include "Templates/SubclassOf.h"
#include "KRFactoryCustomizationShortcut.generated.h"

class UKRCustomizationRecipe;

/** A hotbar shortcut that selects a customization for the paint tool. */
UCLASS()
class TESSELLARIS_API UKRFactoryCustomizationShortcut : public UKRHotbarShortcut
{
	GENERATED_BODY()

public:
	// TODO(Player): executing the shortcut, its validity, active state and image.
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool IsSame_Implementation( UKRHotbarShortcut* other ) const override;
	FString DescribeShortcut_Implementation() const override;

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	TSubclassOf<UKRCustomizationRecipe> GetCustomizationRecipe() const { return mCustomizationRecipeToActivate; }
	/** Changes what the shortcut binds. Server only. */
	void SetCustomizationRecipe( TSubclassOf<UKRCustomizationRecipe> customization, bool silent );

private:
	UFUNCTION()
	void OnRep_Customization() { NotifyShortcutChanged(); }

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Customization )
	TSubclassOf<UKRCustomizationRecipe> mCustomizationRecipeToActivate;
};
