#include "Equipment/KRBuildGun.h"

#include "Equipment/KRBuildGunBuild.h"
#include "Equipment/KRBuildGunModeDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildGun )

AKRBuildGun::AKRBuildGun() { mCurrentState = CreateDefaultSubobject<UKRBuildGunStateBuild>( TEXT( "BuildState" ) ); }

bool AKRBuildGun::IsCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode ) const { return mode && mode == mCurrentBuildGunMode; }
