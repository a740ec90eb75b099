#include "Conveyors/KRConveyorItemSubSystem.h"

#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRConveyorItemSubSystem)

AKRConveyorItemSubsystem* AKRConveyorItemSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mConveyorItemSubsystem );
}

AKRConveyorItemSubsystem* AKRConveyorItemSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mConveyorItemSubsystem );
}
