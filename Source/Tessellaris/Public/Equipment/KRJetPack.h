#pragma once

#include "Equipment/KREquipment.h"
#include "KRJetPack.generated.h"

/** Back equipment that burns fuel for thrust. */
// TODO(Equipment): fuel types, effects and noise, and replicating the thrust.
UCLASS()
class TESSELLARIS_API AKRJetPack : public AKREquipment
{
	GENERATED_BODY()

public:
	bool GetIsThrusting() const { return mIsThrusting; }
	void SetIsThrusting( bool isThrusting ) { mIsThrusting = isThrusting; }

	// TODO(Equipment): both of these depend on the selected fuel type. Without one they change nothing.
	/** Adds the thrust of one move to the velocity. */
	virtual void CalculateVelocityWhenThrusting( FVector& velocity, float deltaTime ) {}
	/** Returns the air control of a character that wears the jetpack. */
	virtual float BoostAirControl( float deltaTime, float tickAirControl, const FVector& fallAcceleration ) { return tickAirControl; }

private:
	bool mIsThrusting = false;
};
