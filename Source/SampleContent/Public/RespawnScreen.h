#pragma once

#include "Blueprint/UserWidget.h"
#include "RespawnScreen.generated.h"

/** Covers the game while the player is between two bodies, and asks for the new one. */
UCLASS()
class SAMPLECONTENT_API URespawnScreen : public UUserWidget
{
	GENERATED_BODY()

protected:
	void NativeOnInitialized() override;

private:
	UFUNCTION()
	void OnFinishRespawn();
};
