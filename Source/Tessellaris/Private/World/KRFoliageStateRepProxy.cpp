#include "World/KRFoliageStateRepProxy.h"

#include "Components/SceneComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRFoliageStateRepProxy)

AKRFoliageStateRepProxy::AKRFoliageStateRepProxy()
{
	bOnlyRelevantToOwner = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}
