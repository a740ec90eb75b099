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

private:
	static bool ShouldUpdateWorld( const UWorld* World );
	void UpdateWorld( UWorld* World );

	bool mIsStillnessLogged = false;
};
