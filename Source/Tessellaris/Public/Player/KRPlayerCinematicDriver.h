#pragma once

#include "Character/KRCameraMode.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPtr.h"
#include "KRPlayerCinematicDriver.generated.h"

class AKRCharacterPlayer;
class UKRPlayerCinematicDriver;

/** How a cinematic plays a player character. */
// TODO(Character): the default inventory items.
USTRUCT( BlueprintType )
struct FKRCinematicPlayerSettings
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	ECameraMode CinematicCameraMode = ECameraMode::ECM_ThirdPerson;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	FString PlayerName = TEXT( "Cinematic Player" );

	/** Turns the actor's movement into movement input. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool bInterpolateTransform = true;

	/** Faces the direction of the acceleration. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool bUseMovementYawRotation = true;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool bAutoEquipEquipments = true;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	bool bShowNameTag = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	TSoftClassPtr<UKRPlayerCinematicDriver> CinematicDriverClass;
};

/** Plays a player character, which is its outer, in place of a player. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRPlayerCinematicDriver : public UObject
{
	GENERATED_BODY()

public:
	// TODO(Character): the cinematic player state, the default items, and turning the wishes of the sequence into input.
	virtual void AttachToOwner() {}
	virtual void OwnerBeginPlay();
	virtual void UpdateCinematicDriver( float deltaTime ) {}
	virtual void DestroyCinematicDriver() {}

	AKRCharacterPlayer* GetOwner() const;
	/** Returns the rotation that the character should have, given the one that it has. */
	FRotator GetDesiredRotation( const FRotator& currentRotation ) const;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Cinematic" )
	FRotator mViewRotation = FRotator::ZeroRotator;
};
