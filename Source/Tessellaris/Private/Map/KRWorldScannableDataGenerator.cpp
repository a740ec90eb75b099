#include "Map/KRWorldScannableDataGenerator.h"

#include "Creature/KRCreature.h"
#include "Map/KRScannableSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldScannableDataGenerator )

void AKRWorldScannableDataGenerator::BeginPlay()
{
	Super::BeginPlay();
	if( AKRScannableSubsystem* const Subsystem = AKRScannableSubsystem::Get( GetWorld() ) )
	{
		Subsystem->AssignScannableData( this );
	}
}
