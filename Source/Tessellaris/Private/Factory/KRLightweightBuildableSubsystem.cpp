#include "Factory/KRLightweightBuildableSubsystem.h"

#include "KRLogCategories.h"
#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRLightweightBuildableSubsystem)

AKRLightweightBuildableSubsystem* AKRLightweightBuildableSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mLightweightBuildableSubsystem );
}

AKRLightweightBuildableSubsystem* AKRLightweightBuildableSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mLightweightBuildableSubsystem );
}

void AKRLightweightBuildableSubsystem::NotifyGamestateReceived() { UE_LOG( LogBuilding, Verbose, TEXT( "The server tells of no buildings without actors" ) ); }
