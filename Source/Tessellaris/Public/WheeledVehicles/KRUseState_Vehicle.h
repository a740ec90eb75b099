#pragma once

#include "Character/KRUseState.h"
#include "KRUseState_Vehicle.generated.h"

/** The state of a vehicle whose workbench the player looks at. */
UCLASS()
class TESSELLARIS_API UKRUseState_WorkBench : public UKRUseState
{
	GENERATED_BODY()

public:
	UKRUseState_WorkBench() { mIsUsableState = true; }
};

/** The state of a railroad vehicle that has left its track. */
UCLASS()
class TESSELLARIS_API UKRUseState_VehicleDerailed : public UKRUseState
{
	GENERATED_BODY()

public:
	UKRUseState_VehicleDerailed() { mIsUsableState = true; }
};

/** The state of a vehicle that has a driver, but can still be used. */
UCLASS()
class TESSELLARIS_API UKRUseState_VehicleHasDriver : public UKRUseState
{
	GENERATED_BODY()

public:
	UKRUseState_VehicleHasDriver() { mIsUsableState = true; }
};

/** The state of a vehicle that cannot be entered because it lies in water. */
UCLASS()
class TESSELLARIS_API UKRUseState_VehicleInWater : public UKRUseState
{
	GENERATED_BODY()
};

/** The state of a vehicle that has no room for the player. */
UCLASS()
class TESSELLARIS_API UKRUseState_VehicleOccupied : public UKRUseState
{
	GENERATED_BODY()
};
