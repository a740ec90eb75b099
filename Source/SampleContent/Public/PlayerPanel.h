#pragma once

#include "Blueprint/UserWidget.h"
#include "PlayerPanel.generated.h"

class UTexture2D;

/** What the player sees while he walks: the compass and the crosshair. */
UCLASS()
class SAMPLECONTENT_API UPlayerPanel : public UUserWidget
{
	GENERATED_BODY()

protected:
	void NativeConstruct() override;

private:
	UFUNCTION()
	void OnCrosshairUpdated( bool visible, UTexture2D* texture, FLinearColor color );
};
