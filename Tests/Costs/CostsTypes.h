#pragma once

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Character/KRCharacterPlayer.h"
#include "Player/KRPlayerState.h"
#include "Save/KRSaveInterface.h"
#include "CostsTypes.generated.h"

class UTexture2D;

/** A character that is saved with its inventories. */
UCLASS()
class ASavedCharacter : public AKRCharacterPlayer, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	virtual bool ShouldSave_Implementation() const override { return true; }
	virtual bool NeedTransform_Implementation() override { return true; }
};

/** A player state that is saved, and that starts with an entry on its shopping list if its defaults name one. */
UCLASS()
class ASavedPlayerState : public AKRPlayerState, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	virtual bool ShouldSave_Implementation() const override { return true; }
	virtual void PostActorCreated() override;

	UPROPERTY()
	TSubclassOf<UObject> FirstWish;
};

UCLASS()
class UTestBlueprint : public UKRBlueprintDescriptor
{
	GENERATED_BODY()

public:
	void Init(const TCHAR* Name, const FItemAmount& Cost)
	{
		mDisplayName = FText::FromString(Name);
		mCost = { Cost };
	}
};

/** Writes down the events that it is bound to. */
UCLASS()
class UCostsListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnEvent() { ++NumEvents; }
	UFUNCTION()
	void OnNewItem(TSubclassOf<UKRItemDescriptor> ItemClass) { ++NumEvents; }
	UFUNCTION()
	void OnLimitReached(TSubclassOf<UKRItemDescriptor> ItemClass, bool bReached) { Limits.Add(bReached); }
	UFUNCTION()
	void OnTexture(UTexture2D* Texture) { Textures.Add(Texture); }

	int32 NumEvents = 0;
	TArray<bool> Limits;
	TArray<UTexture2D*> Textures;
};
