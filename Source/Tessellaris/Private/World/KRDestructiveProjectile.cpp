#include "World/KRDestructiveProjectile.h"

#include "Components/SphereComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDestructiveProjectile )

AKRDestructiveProjectile::AKRDestructiveProjectile()
{
	mDestructionCollisionComp = CreateDefaultSubobject<USphereComponent>( TEXT( "DestructionSphere" ) );
	mDestructionCollisionComp->SetupAttachment( RootComponent );
	mDestructionCollisionComp->InitSphereRadius( 500.f );
	mDestructionCollisionComp->SetCollisionProfileName( TEXT( "ExplosiveDestructionCollision" ) );
	mDestructionCollisionComp->SetGenerateOverlapEvents( true );
}
