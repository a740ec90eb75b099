/*
 * Hands its lists to the scannable subsystem as soon as that is there, which may be after this
 * actor begins play.
 */
#include "Map/KRWorldScannableDataGenerator.h"

#include "Creature/KRCreature.h"
#include "KRWhenReady.h"
#include "Map/KRScannableSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldScannableDataGenerator )

void AKRWorldScannableDataGenerator::BeginPlay()
{
	Super::BeginPlay();
	UKRWhenReady::Call( this, [ this ]( AKRScannableSubsystem& scannables ) { scannables.AssignScannableData( this ); } );
}
