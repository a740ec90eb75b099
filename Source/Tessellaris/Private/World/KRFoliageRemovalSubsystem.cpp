#include "World/KRFoliageRemovalSubsystem.h"

#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRFoliageRemovalSubsystem)

AKRFoliageRemovalSubsystem* AKRFoliageRemovalSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mFoliageRemovalSubsystem );
}

AKRFoliageRemovalSubsystem* AKRFoliageRemovalSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mFoliageRemovalSubsystem );
}
