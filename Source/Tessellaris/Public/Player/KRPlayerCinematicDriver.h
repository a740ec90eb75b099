#pragma once

#include "UObject/Object.h"
#include "KRPlayerCinematicDriver.generated.h"

class AKRCharacterPlayer;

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
