#pragma once

#include "Misc/AssertionMacros.h"
#include "Player/KRHotbarShortcut.h"
#include "Templates/SubclassOf.h"
#include "KRClassShortcut.generated.h"

class UKRRecipe;

/** The base of the shortcuts that bind one class of content. Each subclass keeps that class in a saved property of its own. */
UCLASS( Abstract )
class TESSELLARIS_API UKRClassShortcut : public UKRHotbarShortcut
{
	GENERATED_BODY()

public:
	bool IsSame_Implementation( UKRHotbarShortcut* other ) const override;
	FString DescribeShortcut_Implementation() const override;

protected:
	/** Returns null if the shortcut binds nothing, or a class of the wrong kind. */
	virtual UClass* GetBoundClass() const PURE_VIRTUAL( UKRClassShortcut::GetBoundClass, return nullptr; );
	/** Returns the word with which the description begins. */
	virtual const TCHAR* GetKindName() const PURE_VIRTUAL( UKRClassShortcut::GetKindName, return nullptr; );
};

/** The base of the shortcuts whose class is a recipe. It tells the hotbar when that recipe is unlocked. */
UCLASS( Abstract )
class TESSELLARIS_API UKRUnlockableShortcut : public UKRClassShortcut
{
	GENERATED_BODY()

protected:
	void OnClientSubsystemsValid() override;
	void DestroyShortcut_Implementation() override;

private:
	UFUNCTION()
	void OnRecipeUnlocked( TSubclassOf<UKRRecipe> recipeClass );
};
