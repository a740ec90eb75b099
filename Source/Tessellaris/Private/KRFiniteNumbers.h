#pragma once

#include "CoreMinimal.h"
#include "Engine/HitResult.h"

/**
 * AreNumbersFinite returns whether all numbers of all its arguments are finite. A server call asks this before it uses, stores or passes on what a
 * client has sent: one NaN spreads to everything that is computed from it, to the other players and into the save.
 */
inline bool AreNumbersFinite( double value ) { return FMath::IsFinite( value ); }
inline bool AreNumbersFinite( const FVector& value ) { return !value.ContainsNaN(); }
inline bool AreNumbersFinite( const FRotator& value ) { return !value.ContainsNaN(); }
inline bool AreNumbersFinite( const FQuat& value ) { return !value.ContainsNaN(); }
inline bool AreNumbersFinite( const FTransform& value ) { return !value.ContainsNaN(); }

template<class FirstType, class SecondType, class... OtherTypes>
bool AreNumbersFinite( const FirstType& first, const SecondType& second, const OtherTypes&... others )
{
	return AreNumbersFinite( first ) && AreNumbersFinite( second, others... );
}

inline bool AreNumbersFinite( const FLinearColor& value ) { return AreNumbersFinite( value.R, value.G, value.B, value.A ); }
inline bool AreNumbersFinite( const FHitResult& value )
{
	return AreNumbersFinite( value.Location, value.ImpactPoint, value.Normal, value.ImpactNormal, value.TraceStart, value.TraceEnd )
		&& AreNumbersFinite( value.Time, value.Distance, value.PenetrationDepth );
}
