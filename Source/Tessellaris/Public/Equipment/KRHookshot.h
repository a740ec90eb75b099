#pragma once

#include "Equipment/KREquipment.h"
#include "KRHookshot.generated.h"

/** Hand equipment that pulls its holder towards a hook. */
// TODO(Equipment): firing and releasing the hook, and calling UpdateHookshot in each tick.
UCLASS()
class TESSELLARIS_API AKRHookshot : public AKREquipment
{
	GENERATED_BODY()

public:
	/** The acceleration towards the hook. */
	UPROPERTY( EditDefaultsOnly, Category = "Hookshot" )
	float mAccelRate = 0.f;

	/** The additional acceleration while the holder moves straight away from the hook. */
	UPROPERTY( EditDefaultsOnly, Category = "Hookshot" )
	float mBrakeAccelRate = 0.f;
};
