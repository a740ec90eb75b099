/*
 * Sets up a debris actor that does not tick, with a bare static root and a limited network range.
 */
#include "World/KRCrashSiteDebris.h"

#include "Components/SceneComponent.h"
#include "World/KRDropPod.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCrashSiteDebris )

AKRCrashSiteDebris::AKRCrashSiteDebris()
{
	constexpr float CullDistance = 45000.f;
	PrimaryActorTick.bCanEverTick = false;
	// The engine compares squared distances, hence the product.
	NetCullDistanceSquared = CullDistance * CullDistance;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
	RootComponent->SetMobility( EComponentMobility::Static );
}
