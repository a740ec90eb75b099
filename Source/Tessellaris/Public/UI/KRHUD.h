#pragma once

#include "GameFramework/HUD.h"
#include "KRHUD.generated.h"

class APawn;
class UKRGameUI;
class UKRInteractWidget;

/** The player's heads-up display. */
UCLASS()
class TESSELLARIS_API AKRHUD : public AHUD
{
	GENERATED_BODY()

public:
	/** Returns the HUD of the player who controls the pawn, or null unless that player sits at this machine. */
	static AKRHUD* GetOfLocalPawn( const APawn& pawn );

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
