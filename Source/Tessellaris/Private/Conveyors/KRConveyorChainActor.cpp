#include "Conveyors/KRConveyorChainActor.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Components/SceneComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorChainActor )

AKRConveyorChainActor::AKRConveyorChainActor() { RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) ); }

void AKRConveyorChainActor::SetStartAndEndConveyors( AKRBuildableConveyorBase* first, AKRBuildableConveyorBase* last )
{
	mFirstConveyor = first;
	mLastConveyor = last;
}
