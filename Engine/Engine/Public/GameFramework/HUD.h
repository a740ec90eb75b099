#pragma once

#include "GameFramework/Actor.h"
#include "HUD.generated.h"

/** The base class of a player's heads-up display. */
UCLASS(config=Game, hidecategories=(Rendering, Actor, Input, Replication), showcategories=("Input|MouseInput", "Input|TouchInput"), notplaceable, transient, BlueprintType, Blueprintable)
class ENGINE_API AHUD : public AActor
{
	GENERATED_BODY()

public:
	AHUD(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY()
	TObjectPtr<APlayerController> PlayerOwner;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=HUD)
	uint8 bShowHUD : 1;

	APlayerController* GetOwningPlayerController() const { return PlayerOwner; }
	APawn* GetOwningPawn() const;
	virtual void ShowHUD() { bShowHUD = !bShowHUD; }
	virtual void PostInitializeComponents() override;
};
