/*
 * Looks up the time-of-day subsystem of a world. Both overloads tell
 * AKRWorldSettings::FindSubsystem which member to read by passing a pointer to it.
 */
#include "KRTimeSubsystem.h"

#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTimeSubsystem)

AKRTimeOfDaySubsystem* AKRTimeOfDaySubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mTimeOfDaySubsystem );
}

AKRTimeOfDaySubsystem* AKRTimeOfDaySubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mTimeOfDaySubsystem );
}
