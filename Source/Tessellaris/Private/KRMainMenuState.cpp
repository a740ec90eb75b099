/*
 * Sets up an actor that never ticks and owns a frontend state component.
 */
#include "KRMainMenuState.h"

#include "Online/KRFrontendStateComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMainMenuState )

AKRMainMenuState::AKRMainMenuState()
{
	PrimaryActorTick.bCanEverTick = false;
	mFrontendState = CreateDefaultSubobject<UKRFrontendStateComponent>( TEXT( "FrontendState" ) );
}
