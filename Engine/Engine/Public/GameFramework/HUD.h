#pragma once

#include "GameFramework/Actor.h"
#include "HUD.generated.h"

/**
 * The base class of a player's heads-up display.
 *
 * Nothing is rendered, so nobody draws it in each frame. A test gives it a canvas and calls PostRender.
 */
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

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=HUD)
	uint8 bShowDebugInfo : 1;

	/** The categories of debug information that are shown, and those of their sections that have been switched from their default. */
	UPROPERTY(globalconfig)
	TArray<FName> DebugDisplay;

	UPROPERTY(globalconfig)
	TArray<FName> ToggledDebugCategories;

	APlayerController* GetOwningPlayerController() const { return PlayerOwner; }
	APawn* GetOwningPawn() const;
	virtual void PostInitializeComponents() override;

	/** Switches a category of debug information on or off; without a name, the whole debug display. */
	UFUNCTION(Exec)
	virtual void ShowDebug(FName DebugType = NAME_None);
	/** Says where the HUD and its debug information are drawn. */
	void SetCanvas(UCanvas* InCanvas, UCanvas* InDebugCanvas);
	/** Draws the HUD, and below it the debug information if that is shown. */
	virtual void PostRender();
	virtual void DrawHUD() {}
	/** Draws what the view target says of itself. YPos is where the text begins, and then where it ends. */
	virtual void ShowDebugInfo(float& YL, float& YPos);

protected:
	UPROPERTY()
	TObjectPtr<UCanvas> Canvas;

	UPROPERTY()
	TObjectPtr<UCanvas> DebugCanvas;
};
