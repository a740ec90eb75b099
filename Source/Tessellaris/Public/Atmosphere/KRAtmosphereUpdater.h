#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRAtmosphereUpdater.generated.h"

/** Updates the sky and the atmosphere for the current location and time of day, in every world of the engine. */
UCLASS()
class TESSELLARIS_API UKRAtmosphereUpdater : public UObject
{
	GENERATED_BODY()

public:
	/** Runs once per frame, after the worlds have ticked. */
	void Tick( float DeltaSeconds );
	void FinishDestroy() override;

	/** The only updater of the process, created by the engine object. */
	static UKRAtmosphereUpdater* AtmosphereUpdaterStatic;

	/** The factor, from 0 to 1, on the intensities of sun and moon. It is set through AKRSkySphere. */
	// TODO(Atmosphere): apply it when the updater blends the sky's settings.
	float mDirectionalLightIntensityMultiplierOverride = 1.f;

private:
	static bool ShouldUpdateWorld( const UWorld* World );
	void UpdateWorld( UWorld* World );

	bool mIsStillnessLogged = false;
};
