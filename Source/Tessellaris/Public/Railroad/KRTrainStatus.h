#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRTrainStatus.generated.h"

/** What a train is doing, in short. */
UENUM( BlueprintType )
enum class ETrainStatus : uint8
{
	TS_Parked,
	TS_ManualDriving,
	TS_SelfDriving,
	TS_Derailed,
};

/** Why a self-driving train does not get on. */
UENUM( BlueprintType )
enum class ESelfDrivingLocomotiveError : uint8
{
	SDLE_NoError,
	SDLE_NoPower,
	SDLE_NoTimeTable,
	SDLE_InvalidNextStop,
	SDLE_InvalidLocomotivePlacement,
	SDLE_NoPath,
	SDLE_StationUnreachable,
	SDLE_StationUnreachableWithSignals,
	SDLE_LongWaitAtSignal,
};

/** How far a train has come with docking at a station. */
UENUM( BlueprintType )
enum class ETrainDockingState : uint8
{
	TDS_None,
	TDS_ReadyToDock,
	TDS_Docked,
};
