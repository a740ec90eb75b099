/*
 * Sets up an actor whose root is a static box without collision, so the box gives a volume but
 * blocks nothing.
 */
#include "World/KRCrashSiteDebrisItemBox.h"

#include "Components/BoxComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCrashSiteDebrisItemBox )

AKRCrashSiteDebrisItemBox::AKRCrashSiteDebrisItemBox()
{
	PrimaryActorTick.bCanEverTick = false;
	mBoxComponent = CreateDefaultSubobject<UBoxComponent>( TEXT( "ItemBox" ) );
	mBoxComponent->SetMobility( EComponentMobility::Static );
	mBoxComponent->SetCollisionProfileName( TEXT( "NoCollision" ) );
	RootComponent = mBoxComponent;
}
