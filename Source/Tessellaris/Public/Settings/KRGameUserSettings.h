#pragma once

#include "GameFramework/GameUserSettings.h"
#include "Misc/Variant.h"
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

	/** 0 for an option that nobody has set. */
	float GetFloatOptionValue( const FString& CVar ) const { return 0.f; }
	/** Called with the option's name and value whenever that changes. */
	void SubscribeToOptionUpdate( const FString& CVar, const TDelegate<void( FString, FVariant )>& Delegate ) {}

	// What the settings change in a world that begins play
	void ApplyHologramColoursToCollectionParameterInstance( UWorld* World ) {}
	void UpdateFoliageLoadingDistance( UWorld* World ) {}
	void UpdatePaniniFOVScaling() {}

	bool ShouldShowFirstLaunchPopUpScreen() const;
	void MarkFirstLaunchPopUpScreenAccepted();

private:
	UPROPERTY( config )
	bool mHasAcceptedFirstLaunchPopUp = false;
};
