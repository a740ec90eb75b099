#pragma once

#include "Equipment/KREquipment.h"
#include "KRWeapon.generated.h"

UENUM( BlueprintType )
enum class EWeaponState : uint8
{
	EWS_Unequipped,
	EWS_Standby,
	EWS_NeedReload,
	EWS_Reloading,
	EWS_Firing,
};

/** Hand equipment that fires ammunition. */
// TODO(Equipment): ammunition, firing and reloading.
UCLASS()
class TESSELLARIS_API AKRWeapon : public AKREquipment
{
	GENERATED_BODY()

public:
	EWeaponState GetWeaponState() const { return mWeaponState; }
	virtual bool ShouldBlockSprintWhenFiring() const { return mBlockSprintWhenFiring; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Weapon" )
	bool mBlockSprintWhenFiring = true;

	EWeaponState mWeaponState = EWeaponState::EWS_Unequipped;
};
