#pragma once

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"

/** Returns whether the character drives and his vehicle has his player. Whoever gets out has his body back before he leaves the vehicle. */
inline bool IsAtTheWheel( const AKRCharacterPlayer& character ) { return character.GetDrivenVehicle() && !character.IsPossessed(); }

/** Returns whether the character can hold neither a tool nor the build gun, because he swims, travels or drives. */
inline bool MustKeepHandsEmpty( const AKRCharacterPlayer& character )
{
	const UKRCharacterMovementComponent* const Movement = character.GetKRMovementComponent();
	return IsAtTheWheel( character ) || character.IsInPortal() || ( Movement && ( Movement->IsSwimming() || Movement->IsInHyperPipe() ) );
}
