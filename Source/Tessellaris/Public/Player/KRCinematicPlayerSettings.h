#pragma once

#include "Character/KRCameraMode.h"
#include "Inventory/ItemAmount.h"
#include "UObject/SoftObjectPtr.h"
#include "KRCinematicPlayerSettings.generated.h"

class UKRPlayerCinematicDriver;

/** How a cinematic plays a player character. */
USTRUCT( BlueprintType )
struct FKRCinematicPlayerSettings
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	ECameraMode CinematicCameraMode = ECameraMode::ECM_ThirdPerson;

	/** The name of the cinematic player state. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	FString PlayerName = TEXT( "Cinematic Player" );

	/** The least that the character's inventory contains. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	TArray<FItemAmount> DefaultInventoryItems;

	/** Turns the actor's movement into movement input. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool bInterpolateTransform = true;

	/** Faces the direction of the acceleration. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool bUseMovementYawRotation = true;

	/** Equips all equipment that lies in the inventory. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool bAutoEquipEquipments = true;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool bShowNameTag = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	TSoftClassPtr<UKRPlayerCinematicDriver> CinematicDriverClass;
};
