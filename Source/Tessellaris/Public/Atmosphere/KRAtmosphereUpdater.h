#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRAtmosphereUpdater.generated.h"

/** Keeps the look of the sky and of the air in line with place and time, in every world of the engine. */
UCLASS()
class TESSELLARIS_API UKRAtmosphereUpdater : public UObject
{
	GENERATED_BODY()

public:
	/** Once per frame, after the worlds. */
	void Tick( float DeltaSeconds );
	void FinishDestroy() override;

	/** The one updater of the process; the engine makes it. */
	static UKRAtmosphereUpdater* AtmosphereUpdaterStatic;

private:
	static bool ShouldUpdateWorld( const UWorld* World );
	void UpdateWorld( UWorld* World );

	bool mIsStillnessLogged = false;
};
