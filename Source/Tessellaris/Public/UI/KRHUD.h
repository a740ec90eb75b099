#pragma once

#include "GameFramework/HUD.h"
#include "KRHUD.generated.h"

class UKRGameUI;
class UKRInteractWidget;

/** The player's heads-up display. */
UCLASS()
class TESSELLARIS_API AKRHUD : public AHUD
{
	GENERATED_BODY()

public:
	/** Opens the screen through which the player works with an object. */
	virtual void OpenInteractUI( TSubclassOf<UKRInteractWidget> widgetClass, UObject* interactObject );

	/** In Tavri mode the HUD and all outlines are hidden, for screenshots. */
	bool GetTavriMode() const { return mTavriMode; }
	void SetTavriMode( bool tavriMode ) { mTavriMode = tavriMode; }

	/** Returns null until the game UI has been created. */
	UKRGameUI* GetGameUI() const { return mGameUI; }

private:
	// TODO(UI): create the game UI.
	UPROPERTY()
	TObjectPtr<UKRGameUI> mGameUI;

	bool mTavriMode = false;
};
