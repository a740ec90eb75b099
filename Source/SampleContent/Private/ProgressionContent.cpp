/*
 * Tells the story subsystem, if the world has one, that the space elevator is fully built.
 */
#include "ProgressionContent.h"

#include "Buildables/KRBuildableSpaceElevator.h"
#include "Narrative/KRStorySubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( ProgressionContent )

void UProgressionEvents::OnSkyHoistBuilt( AKRBuildableSpaceElevator* hoist )
{
	if( AKRStorySubsystem* const Story = AKRStorySubsystem::Get( hoist->GetWorld() ) )
	{
		Story->OnSpaceElevatorFullyBuilt();
	}
}
