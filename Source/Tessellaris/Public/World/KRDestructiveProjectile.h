#pragma once

#include "Equipment/KRProjectile.h"
#include "KRDestructiveProjectile.generated.h"

/** A projectile whose explosion clears the world around it. */
// TODO(World): removing the foliage and the destroyable actors in the sphere, and the effects of that.
UCLASS()
class TESSELLARIS_API AKRDestructiveProjectile : public AKRProjectile
{
	GENERATED_BODY()

public:
	AKRDestructiveProjectile();

protected:
	/** What the explosion reaches. */
	UPROPERTY( VisibleDefaultsOnly, Category = "Destruction" )
	TObjectPtr<USphereComponent> mDestructionCollisionComp;
};
