#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineTypes.h"
#include "Templates/Function.h"

class AKRCharacterPlayer;
struct FHitResult;

/** What several cheats share. */
namespace KRCheats
{
	/** The most stacks, slots, creatures or vehicles that one call of a cheat gives. */
	constexpr int32 MaxNumAtOnce = 1000;

	/** Returns num, or MaxNumAtOnce with a warning if num is above it. */
	int32 LimitNum( int32 num );

	/** Returns whether the game can have objects of the class; false for null. */
	bool IsConcrete( const UClass* inClass );

	/** How far the character looks for the place of a cheat. */
	constexpr double ViewDistance = 100000.0;

	/** Traces along the character's view, and ignores the character. */
	bool TraceView( const AKRCharacterPlayer& character, double distance, ECollisionChannel channel, FHitResult& out_hit );

	/**
	 * Chooses random places around a center for a number of actors. They keep the spacing from each other, measured horizontally, where ten tries
	 * find such a place.
	 * @param adjust Moves a place that was drawn to one where the actor can stand; may be empty.
	 */
	TArray<FVector> ChooseSpawnPlaces( const FVector& center, int32 num, double spacing, const TFunction<void( FVector& )>& adjust );

	/** Returns whether nobody uses the body: neither a controller, nor a player who drives what the body sits in. */
	bool IsAbandoned( const AKRCharacterPlayer& character );

	/** Takes a body out of the vehicle in which it sits, if any, before it is moved, possessed or destroyed. Otherwise the vehicle keeps it as its driver. */
	void TakeOutOfVehicle( const AKRCharacterPlayer& body );
}
