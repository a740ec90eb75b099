#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRLightSourceControlData.generated.h"

/** The settings of a light that players can change, copy and paste. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FLightSourceControlData
{
	GENERATED_BODY()

	bool Equals( const FLightSourceControlData& other ) const
	{
		return ColorSlotIndex == other.ColorSlotIndex && IsTimeOfDayAware == other.IsTimeOfDayAware && FMath::IsNearlyEqual( Intensity, other.Intensity );
	}

	/** The light colour slot of the buildable subsystem. An index outside the slots gives black. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, SaveGame, Category = "Light" )
	int32 ColorSlotIndex = 0;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, SaveGame, Category = "Light" )
	float Intensity = 1.f;

	/** Whether the light is off, and draws nothing, by day. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, SaveGame, Category = "Light" )
	bool IsTimeOfDayAware = false;
};
