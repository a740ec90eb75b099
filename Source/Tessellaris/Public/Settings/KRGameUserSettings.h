#pragma once

#include "GameFramework/GameUserSettings.h"
#include "KRGameUserSettings.generated.h"

/** What the player, or the server's operator, has chosen on this machine. */
UCLASS()
class TESSELLARIS_API UKRGameUserSettings : public UGameUserSettings
{
	GENERATED_BODY()

public:
	/** Null when the engine has none of this class. */
	static UKRGameUserSettings* GetKRGameUserSettings();

	/** False for an option that nobody has set. */
	bool GetBoolOptionValue( const FString& CVar ) const { return false; }

	bool ShouldShowFirstLaunchPopUpScreen() const;
	void MarkFirstLaunchPopUpScreenAccepted();

private:
	UPROPERTY( config )
	bool mHasAcceptedFirstLaunchPopUp = false;
};
