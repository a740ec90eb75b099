/*
 * Gives the building's power info, if it has one, a fixed base production when play begins.
 */
#include "Buildables/KRBuildableWindTurbine.h"

#include "Power/KRPowerInfoComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableWindTurbine )

static constexpr float WindTurbineMegawatts = 50.f;

void AKRBuildableWindTurbine::BeginPlay()
{
	Super::BeginPlay();
	if( mPowerInfo )
	{
		mPowerInfo->SetBaseProduction( WindTurbineMegawatts );
	}
}
