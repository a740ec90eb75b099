#pragma once

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"

/** Returns whether the character can hold neither a tool nor the build gun, because he swims, travels or drives. */
inline bool MustKeepHandsEmpty( const AKRCharacterPlayer& character )
{
	const UKRCharacterMovementComponent* const Movement = character.GetKRMovementComponent();
	// Whoever gets out has his body back before he leaves the vehicle.
	const bool IsAtTheWheel = character.GetDrivenVehicle() && !character.IsPossessed();
	return IsAtTheWheel || character.IsInPortal() || ( Movement && ( Movement->IsSwimming() || Movement->IsInHyperPipe() ) );
}
