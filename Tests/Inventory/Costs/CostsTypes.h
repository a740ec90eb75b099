#pragma once

#include "Character/KRCharacterPlayer.h"
#include "Player/KRPlayerState.h"
#include "CostsTypes.generated.h"

class UTexture2D;

/** A character that tests can tell from the bodies of players. */
UCLASS()
class ASavedCharacter : public AKRCharacterPlayer
{
	GENERATED_BODY()
};

/** A player state that starts with an entry on its shopping list if its defaults name one. */
UCLASS()
class ASavedPlayerState : public AKRPlayerState
{
	GENERATED_BODY()

public:
	virtual void PostActorCreated() override;

	UPROPERTY()
	TSubclassOf<UObject> FirstWish;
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
