#include "Factory/KRBuildableSubsystem.h"

#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRBuildableSubsystem)

AKRBuildableSubsystem* AKRBuildableSubsystem::Get( UWorld* world ) { return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mBuildableSubsystem ); }

AKRBuildableSubsystem* AKRBuildableSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mBuildableSubsystem );
}
