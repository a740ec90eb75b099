/*
 * Gives the wearer another fall damage curve and makes the item known to the movement component
 * for as long as it is worn. Equip also stores the lowest damaging key of that curve, and UnEquip
 * undoes the registration before the base class runs, since the movement component is reached
 * through mPlayerCharacter.
 */
#include "Equipment/KRJumpingStilts.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Curves/CurveFloat.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRJumpingStilts )

/** Returns the time of the first key with a positive value; 0 if there is none. */
static float FindFirstDamagingFallSpeed( const UCurveFloat* curve )
{
	const auto HasDamage = []( const FRichCurveKey& key ) { return key.Value > 0.f; };
	// Keys are sorted by time, so the first match is the lowest speed: keys (0, 0), (1000, 0) and
	// (2000, 40) give 2000.
	const FRichCurveKey* const Key = curve ? curve->FloatCurve.GetConstRefOfKeys().FindByPredicate( HasDamage ) : nullptr;
	return Key ? Key->Time : 0.f;
}

void AKRJumpingStilts::Equip( AKRCharacterPlayer* character )
{
	Super::Equip( character );
	character->SetFallDamageOverride( mFallDamageCurveOverride );
	mMaxFallSpeedBeforeDamage = FindFirstDamagingFallSpeed( mFallDamageCurveOverride );
	if( UKRCharacterMovementComponent* const Movement = GetWearerMovement() )
	{
		Movement->SetCachedJumpingStilts( this );
	}
}

void AKRJumpingStilts::UnEquip()
{
	if( UKRCharacterMovementComponent* const Movement = GetWearerMovement() )
	{
		Movement->SetCachedJumpingStilts( nullptr );
		mPlayerCharacter->SetFallDamageOverride( nullptr );
	}
	Super::UnEquip();
}

UKRCharacterMovementComponent* AKRJumpingStilts::GetWearerMovement() const { return mPlayerCharacter ? mPlayerCharacter->GetKRMovementComponent() : nullptr; }

float AKRJumpingStilts::GetCurrentFallSpeed() const
{
	const UKRCharacterMovementComponent* const Movement = GetWearerMovement();
	return Movement ? float( FMath::Abs( Movement->Velocity.Z ) ) : 0.f;
}
